#include "client/basedata/BaseData.h"

#include "client/basedata/MasterList.h"
#include "client/basedata/Partners.h"
#include "client/basedata/Roles.h"
#include "client/basedata/StaffAndBranches.h"
#include "client/basedata/StorageLocations.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"

using namespace Qt::StringLiterals;

namespace {

using enum MasterListKind::First;
using enum MasterListKind::Codes;

MasterListKind goods(Session &)
{
    return { .first = Few, .codes = AtOnce, .needsRequired = true, .followsRow = true, .alsoFound = u"sptm = :typed"_s, .onOpened = [](TPublicInfo &list) {
                for (const QStringView price : { u"lshj", u"huiytj", u"huiytj2", u"huiytj3", u"hshjj", u"jj", u"hshsj", u"shj" })
                    list.grid().changeColumn(price, [](GridColumn &column) { column.format = u"0.00##"_s; });
            } };
}

MasterListKind departments(Session &) { return { .first = Few, .afterEntry = MasterListKind::AfterEntry::SameList }; }

MasterListKind anyOther(Session &) { return {}; }

} // namespace

void registerBaseData(Modules &modules)
{
    const auto add = [&modules](const QString &name, MasterListKind (*kind)(Session &)) {
        modules.add(name, [kind](Session &session, const ModuleCall &call) {
            MasterListKind own = kind(session);
            own.table = call.parameter.trimmed(); // of the function in the menu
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
}
