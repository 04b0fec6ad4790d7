#pragma once

#include <QString>
#include <QVariant>

// A value as people read it. Patterns of numbers are "0.00", "0.##" or "#,##0.00"; up to three of them with ";" between
// stand for positive numbers, negative ones and zero. Patterns of dates are "yyyy-MM-dd HH:mm". "@" shows a text up to
// that sign. Without a pattern a number shows the digits that it has. A text that isn't what the pattern is for stays
// as it is.
QString formatted(const QVariant &value, const QString &pattern = {});

// 12.5 yuan are 12.50.
QString asMoney(double amount);

// The same for what is typed over: it keeps all decimals when they are more.
QString withCents(const QString &number);

// How a column or field with money is shown: an amount with two decimals, a price with those that it has, at least two.
// Its title says what it is, or its name. Anything else has no pattern.
QString moneyPattern(const QString &name, const QString &title);

// What somebody has typed, as digits with sign and point: also when it came in the wide ones of an input method, with
// its point, or with commas between thousands. Null when nobody would call it a number, as nan, inf or 1e9.
QString typedNumber(const QString &typed);

// Whether anybody can be so old; 8个月 is as good as 35.
bool isAge(const QString &typed);

// A number as text, without the endless digits of a division: 1.06666666666667 is 1.0667.
QString withoutNoise(const QString &number);
