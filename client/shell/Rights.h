#pragma once

#include <QStringList>
#include <functional>

class Session;

// Who may do what, where Session::mayDo() alone doesn't tell. Asked where it is done, whatever way leads there, and as
// it stands in the database now.

// By the number of the function, or the table that it is about.
bool hasInMenu(const Session &session, const QString &function);
void checkInMenu(const Session &session, const QString &function); // a window stays open when the right to it is taken
// Everything that the shop knows goes into a backup: for administrators.
bool mayBackUp(const Session &session);
// What papers say is part of how the shop is set up: for whom the menu has 系统设置.
void checkMayDesign(const Session &session);
// Columns with which members and doctors get something off every later bill.
QStringList ratesAtTills(const QString &table);
// What members and doctors get off every later bill, for those who may neither discount one nor let others do it; what
// a customer may owe, for those who don't keep his account.
QStringList withheldRates(const Session &session, const QString &table);
// Into files: by the right to export this window, given by its number or table; where it has none, by that to any
// other.
bool mayExport(const Session &session, const QString &function = {});
// Columns that tell what goods have cost, for those from whom 隐藏进价 and 隐藏含税进价 keep it. No list shows or
// prints them.
QStringList withheldPrices(const Session &session);
bool maySeeCost(const Session &session); // for sentences
void checkMaySeeCost(const Session &session); // for windows that show nothing else

// Changes who may do what, in one transaction. Whoever isn't an administrator gives nobody, also not herself, a right
// that she doesn't have. The function is the one that she does it with.
void changeRights(const Session &session, const QString &function, const std::function<void()> &work);
// Only an administrator makes another one, or takes that from him: refuses anybody else.
void checkMayAppoint(const Session &session, const QString &roleId);
void checkMayTakeLogin(const Session &session, const QString &staffId);
// Who gives somebody a password can log in as him.
void checkMayGivePassword(const Session &session, const QString &staffId);
