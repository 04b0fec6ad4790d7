#pragma once

#include <QHash>

class Session;

// Who may do what, where Session::mayDo() alone doesn't tell. Asked where it is done, whatever way leads there.

// By the number of the function, or the table that it is about.
bool hasInMenu(const Session &session, const QString &function);
// Everything that the shop knows goes into a backup: for whom the menu has the operation log.
bool mayBackUp(const Session &session);
// What a card or a doctor's name takes off every later bill: for those who may discount a bill, or have the list in
// their menu. A till opens its dialog for everybody.
bool mayGiveRates(const Session &session, const QString &table);
// Some operation codes take something away. `columns` says by the code which column of a list and its dialog.
QStringList withheldColumns(const Session &session, const QString &function, const QHash<QString, QString> &columns);
// Into files, from windows that no function of the menu owns: for those who may export some query.
bool mayExport(const Session &session);
// Only an administrator makes another one, or takes that from him: refuses anybody else.
void checkMayAppoint(const Session &session, const QString &roleId);
