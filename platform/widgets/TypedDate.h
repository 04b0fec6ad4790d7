#pragma once

#include <QDate>
#include <QString>
#include <optional>

// Dates and times are texts of exactly one form: yyyy-MM-dd, HH:mm:ss, and both with a blank between. People type them
// shorter: 20261231, 261231, 1231, 2026.12.31, 2026/1/5; 0930, 9:30. Nothing comes back for what is none of these;
// empty stays empty.
std::optional<QString> dateText(const QString &typed, const QDate &today = QDate::currentDate());
QString checkedDate(const QString &typed); // the same, but refuses
std::optional<QString> timeText(const QString &typed);
std::optional<QString> dateTimeText(const QString &typed, const QDate &today = QDate::currentDate());
