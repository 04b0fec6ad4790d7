#pragma once

#include "client/shell/Session.h"
#include "platform/widgets/Field.h"

// Stores the setting that the field stands for, if somebody has changed it there; within her transaction. A colleague's
// change is shown, or told first: Field::join.
void keepSetting(Session &session, const QString &section, const QString &name, Field &field, bool isSecret = false);
