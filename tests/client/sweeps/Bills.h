#pragma once

#include "tests/client/sweeps/Typist.h"

#include <optional>

class Database;

// What somebody does at a counter: she takes goods, corrects a number, and ends the bill while it still stands in its
// box.
struct Cashier
{
    std::function<void()> takeGoods; // until some are on the bill
    std::function<bool()> isDone; // none are left
    QList<Typist::Place> places; // of its numbers
    struct End
    {
        QString name;
        std::function<void()> work;
        bool counts = true; // or what was typed is gone with the goods
    };
    QList<End> ends;
};

// Of a till, a slip station, the clinic, the refunds. Others have none.
std::optional<Cashier> cashierAt(QWidget &window, Database &database);
