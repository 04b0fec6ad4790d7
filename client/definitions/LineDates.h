#pragma once

#include <QDate>
#include <QString>

// Dates that people type into lines and that labels carry: 2612, 202612, 2026-12, 20261231, 261231, 2026/7/1.
enum class DateForm {
    Day, // 6 digits are yymmdd; the text becomes yyyy-mm-dd
    Month, // 4 digits are a month, 6 when they begin with 20; the text becomes yyyy-mm, or yyyy-mm-dd when it has a day
};

struct LineDate
{
    QString text; // in its stored form
    QDate first; // the day, or the first one of the month
};

// `word` is what the messages call it: 生产日期, 有效期. Refuses what is no date.
LineDate lineDate(const QString &typed, DateForm form, const QString &word = QStringLiteral("有效期"));

// A month as it is found in older rows: 2025.6, 25/06.
QString looseMonth(const QString &text);

// Whether a date is reached, or comes up, within so many days from today.
enum class Expiry { Good, Soon, Over };
Expiry expiryOf(const QDate &date, const QDate &today, int overWithin, int soonWithin);
