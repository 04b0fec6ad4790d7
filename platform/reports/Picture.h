#pragma once

#include <QImage>

// Upright, as a phone has taken it. Null when it is none.
QImage pictureIn(const QByteArray &file);
// A damaged one. False also for kinds that this computer can't show.
bool isBrokenPicture(const QByteArray &file, const QString &kind);
