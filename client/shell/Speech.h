#pragma once

#include <QString>
#include <functional>

class QObject;

// Says a sentence aloud. The sound comes from a service outside the shop, so it may take a moment, or fail.
void speak(QObject *at, const QString &text, const std::function<void()> &failed);
