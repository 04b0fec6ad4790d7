#include "client/shell/administration/Administration.h"

#include "client/shell/ChangePassword.h"
#include "client/shell/Modules.h"
#include "client/shell/administration/About.h"
#include "client/shell/administration/Backup.h"
#include "client/shell/administration/NodeSettings.h"
#include "client/shell/administration/OperationLog.h"
#include "client/shell/administration/PaymentTerminal.h"
#include "client/shell/administration/ShopSettings.h"
#include "client/shell/administration/TraceSettings.h"
#include "client/shell/administration/Users.h"

using namespace Qt::StringLiterals;

void registerAdministration(Modules &modules)
{
    modules.add(u"FrmRights_User"_s, [](Session &session, const ModuleCall &) { return new TFrmRights_User(session); });
    modules.add(u"FrmSystemOperationLog"_s,
        [](Session &session, const ModuleCall &) { return new TFrmSystemOperationLog(session); });
    modules.add(u"Frmshouqianba_Options"_s,
        [](Session &session, const ModuleCall &) { return new TFrmshouqianba_Options(session); });
    modules.add(u"ShopSettings"_s, [](Session &session, const ModuleCall &) { return new ShopSettings(session); });
    modules.add(u"NodeSettings"_s, [](Session &session, const ModuleCall &) { return new NodeSettings(session); });
    modules.add(u"Frmmsfx_set"_s, [](Session &session, const ModuleCall &) { return new TFrmmsfx_set(session); });
    modules.add(
        u"FrmChangePassword"_s,
        [](Session &session, const ModuleCall &) {
            return new TFrmChangePassword(session, TFrmChangePassword::LoggedInUser);
        },
        Opens::Modal);
    modules.add(
        u"VZDataBackupForm"_s, [](Session &session, const ModuleCall &) { return new TVZDataBackupForm(session); },
        Opens::Modal);
    modules.add(
        u"Frmabout"_s, [](Session &session, const ModuleCall &) { return new TFrmabout(session); }, Opens::Modal);
}
