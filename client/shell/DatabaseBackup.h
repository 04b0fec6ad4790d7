#pragma once

#include "platform/data/Database.h"

class QWidget;
class Session;

// Writes the whole database into a new file of this folder, to be read back with pg_restore, and returns its path. A
// failed backup leaves no file and throws with the reason. So does an exception from `whileWaiting`.
QString backUp(const Connection &connection, const QString &folder, const std::function<void()> &whileWaiting = {});
QString backUp(QWidget *at, const Session &session, const QString &folder); // the same, with a window that says so
