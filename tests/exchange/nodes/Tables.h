#pragma once

#include "exchange/nodes/RemoteDb.h"
#include "tests/exchange/nodes/Client.h"

// Rows of one column n.
inline ParcelTable table(const QList<int> &numbers)
{
    ParcelTable rows({ { QStringLiteral("n"), ftInteger } });
    for (const int number : numbers)
        rows.append({ number });
    return rows;
}

inline QList<int> numbersIn(const ParcelTable &rows)
{
    QList<int> numbers;
    for (const auto row : rows)
        numbers += row.integer(u"n");
    return numbers;
}

// What a MergeError says; empty without one.
inline QString refusalOf(const std::function<void()> &work)
{
    try {
        work();
    } catch (const MergeError &error) {
        return error.text();
    }
    return {};
}
