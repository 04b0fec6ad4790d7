#pragma once

#include "client/basedata/MasterTable.h"

#include <memory>

class Grid;
class QWidget;

// Lines of a quality record or of the sheet that becomes one. What people enter into them stands in the registry.
// A table that isn't complete there is refused.
using LineTable = std::shared_ptr<MasterTable>;
LineTable lineTable(Session &session, const QString &name, const std::function<void(Dataset &line)> &onNewLine = {});
void requireRegistered(Session &session, const QString &table);

// The line in its dialog. False when the user leaves.
bool editLine(QWidget *at, Session &session, MasterTable &table, const Dataset &line);

// Columns that are typed into offer the values that the shop keeps for them. Returns which do.
QStringList offerValues(Grid &grid, Session &session);
