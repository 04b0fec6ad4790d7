#pragma once

#include "platform/widgets/Dialog.h"

class Session;

// Who belongs to a role, and which groups of rights it holds.
class TFrmPermissionSettings_JueSe : public Dialog
{
public:
    TFrmPermissionSettings_JueSe(Session &session, const QString &roleId, QWidget *at);
};
