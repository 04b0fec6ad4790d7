#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

std::optional<QByteArray> readFile(const QString &name);
// Creates or replaces it; a failure leaves the old one.
bool writeFile(const QString &name, QByteArrayView content);
