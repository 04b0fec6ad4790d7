#include "client/basedata/Roles.h"

#include "client/basedata/MasterList.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/administration/GroupRights.h"
#include "client/shell/administration/RoleSettings.h"

using namespace Qt::StringLiterals;

namespace {

template <class Dialog> void openFor(TPublicInfo &list)
{
    if (list.rows().isEmpty())
        return;
    Dialog(list.session(), list.rows().text(list.table().keyColumn()), &list).exec();
}

constexpr auto showRights = openFor<TFrmPermissionSettings_JueSe>;
constexpr auto showMenu = openFor<TFrmPermissionSettings_CaoZuo>;
constexpr auto showOperations = openFor<TFrmPermissionList_gnbh_CaoZuo>;

} // namespace

MasterListKind roles(Session &session)
{
    return { .deletion = MasterListKind::Deletion::Remove,
        .afterEntry = MasterListKind::AfterEntry::SameList,
        .beforeDelete = [&session](const Dataset &) { checkInMenu(session, u"S_Info_JueSe"_s); },
        .commands = [](TPublicInfo &list) -> QList<Command> {
            return { { .caption = u"功能权限(&G)"_s, .work = [&list] { showRights(list); }, .startsGroup = true } };
        },
        .onTaken = showRights };
}

MasterListKind permissionGroups(Session &session)
{
    const auto commands = [](TPublicInfo &list) -> QList<Command> {
        return { { .caption = u"功能菜单设置"_s,
                     .work = [&list] { showMenu(list); },
                     .shortcut = QKeySequence(u"Ctrl+U"_s),
                     .startsGroup = true },
            { .caption = u"功能对应操作项设置"_s, .work = [&list] { showOperations(list); } } };
    };
    return { .deletion = MasterListKind::Deletion::Remove,
        .afterEntry = MasterListKind::AfterEntry::SameList,
        .beforeDelete = [&session](const Dataset &) { checkInMenu(session, u"S_Info_QuanXian"_s); },
        .commands = commands,
        .onTaken = showMenu };
}
