#pragma once

#include <QDate>

// The first and the last day of the month in which a day lies, and the first one after it, each as yyyy-mm-dd.
inline QString firstOfMonth(const QString &day) { return day.left(8) + QStringLiteral("01"); }

inline QString lastOfMonth(const QString &day)
{
    const QDate first = QDate::fromString(firstOfMonth(day), Qt::ISODate);
    return first.addMonths(1).addDays(-1).toString(Qt::ISODate);
}

inline QString firstOfNextMonth(const QString &day)
{
    return QDate::fromString(lastOfMonth(day), Qt::ISODate).addDays(1).toString(Qt::ISODate);
}
