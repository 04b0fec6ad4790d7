#pragma once

#include <QByteArray>
#include <QFileDevice>
#include <QString>
#include <optional>

// Nothing where no file can be read. A pipe is none: it would keep the reader waiting.
std::optional<QByteArray> readFile(const QString &name);
// Creates or replaces it whole, and only for its owner where permissions say so; a failure leaves the old one.
bool writeFile(
    const QString &name, QByteArrayView content, QFileDevice::Permissions permissions = {}, QString *why = nullptr);
// Refuses a folder that isn't there, or in which nothing can be kept.
void checkFolder(const QString &path);
// A note of a few lines, in the place that the file has already: there is room for it also when the disk is full.
bool overwriteFile(const QString &name, const QByteArray &content);
// As writeFile. A failure is told after these words, with its reason.
void saveFile(const QString &name, QByteArrayView content, const QString &failure = QStringLiteral("无法写入文件: "),
    QFileDevice::Permissions permissions = {});
