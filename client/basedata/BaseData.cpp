#include "client/basedata/BaseData.h"

#include "client/basedata/Goods.h"
#include "client/basedata/MasterList.h"
#include "client/basedata/Partners.h"
#include "client/basedata/Roles.h"
#include "client/basedata/StaffAndBranches.h"
#include "client/basedata/StorageLocations.h"
#include "client/basedata/classes/ClassEditor.h"
#include "client/basedata/maps/LinkMap.h"
#include "client/basedata/tables/TableEditor.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

MasterListKind departments(Session &)
{
    return { .first = MasterListKind::First::Few, .afterEntry = MasterListKind::AfterEntry::SameList };
}

MasterListKind shelves(Session &) { return { .deletion = MasterListKind::Deletion::Remove }; }

MasterListKind anyOther(Session &) { return {}; }

} // namespace

void registerBaseData(Modules &modules)
{
    const auto add = [&modules](const QString &name, MasterListKind (*kind)(Session &)) {
        modules.add(name, [kind](Session &session, const ModuleCall &call) {
            const QString table = call.parameter.trimmed(); // of the function in the menu
            MasterListKind own = table == u"Base_Info_jwh"_s ? shelves(session) : kind(session);
            own.table = table;
            return new TPublicInfo(session, own);
        });
    };
    add(u"PublicInfo"_s, anyOther);
    add(u"FrmBase_Info_BuMen"_s, departments);
    add(u"FrmBase_Info_HuoWei"_s, storageLocations);
    add(u"FrmInfo_ShangPin"_s, goods);
    add(u"FrmInfo_DanWei"_s, partners);
    add(u"FrmInfo_ZhiYuan"_s, staff);
    add(u"FrmInfo_FenDian"_s, branches);
    add(u"PublicRecord"_s, publicRecords);
    add(u"FrmInfo_JueSe"_s, roles);
    add(u"FrmInfo_QuanXian"_s, permissionGroups);
    registerMaps(modules);
    modules.add(u"FrmInfo_Flfa"_s,
        [](Session &session, const ModuleCall &call) { return new TFrmInfo_Flfa(session, call.parameter.trimmed()); });
    modules.add(u"Info_BaseData_Frm"_s, [](Session &session, const ModuleCall &call) {
        return new TInfo_BaseData_Frm(session, call.parameter.trimmed());
    });
}
