#pragma once

#include "client/retail/bill/RetailProfile.h"

#include <QStringList>
#include <functional>
#include <optional>

class BillScreen;
class Session;

// A command of a bill. It works on any screen, so a new one is a function and a line in a list.
struct BillCommand
{
    enum Place { Main, Extras, Bar, Hidden }; // POS主菜单, 辅助功能, the bar itself; Hidden: by its key only

    QString caption;
    QString name;
    QString keys = {};
    std::function<void(BillScreen &screen)> work = {};
    Place place = Main;
    QString right = {}; // the operation that the user must be allowed
};

// Those that every screen has.
QList<BillCommand> billCommands();
QString refundsElsewhere(); // goods come back in a window of their own

// What a screen for retail bills has of its own. The bill, its prices and its checks are the same on all of them.
struct BillScreenKind
{
    RetailProfile profile = {};
    QString function = {}; // of the menu, whose rights count
    QList<BillCommand> commands = billCommands();
    QStringList keys = {}; // names of the commands in the strip at the bottom, before 收款
    QStringList hidden = {}; // boxes of the head and columns that this screen has no room for

    // Ends the bill: takes the money, or hands the slip over. Nothing comes back when it goes on; else the texts for
    // `results`.
    std::function<std::optional<QStringList>(BillScreen &screen)> finish = {};
    QStringList results = {}; // captions of what stays to be seen of the bill before, the last one large
    std::function<void(BillScreen &screen)> onNext = {}; // the head is empty: for the next customer
    std::function<void()> onFirstGoods = {}; // an empty bill is about to get some; may refuse them
    std::function<void()> close = {}; // of the window around it; by default the screen is a window of its own
};
