#include "client/basedata/Roles.h"

#include "client/basedata/MasterList.h"
#include "client/shell/Session.h"
#include "client/shell/administration/GroupRights.h"
#include "client/shell/administration/RoleSettings.h"

using namespace Qt::StringLiterals;

namespace {

std::function<void(const QString &)> deleteFrom(Session &session, const QString &key, const QStringList &tables)
{
    return [&session, key, tables](const QString &id) {
        for (const QString &table : tables)
            session.database().run(u"delete from %1 where %2 = :id"_s.arg(table, key), { { u"id"_s, id } });
    };
}

template <class Dialog> void openFor(TPublicInfo &list)
{
    if (list.rows().isEmpty())
        return;
    Dialog(list.session(), list.rows().text(list.table().keyColumn()), &list).exec();
}

} // namespace

MasterListKind roles(Session &session)
{
    const auto rights = openFor<TFrmPermissionSettings_JueSe>;
    return { .deletion = MasterListKind::Deletion::Remove,
        .afterEntry = MasterListKind::AfterEntry::SameList,
        .alsoDelete = deleteFrom(session, u"jsID"_s, { u"S_JueSe_QuanXianList"_s, u"S_JueSe_UserList"_s }),
        .commands = [rights](TPublicInfo &list) {
            return QList<Command> { { .caption = u"功能权限(&G)"_s, .work = [&list, rights] { rights(list); }, .startsGroup = true } };
        },
        .onTaken = rights };
}

MasterListKind permissionGroups(Session &session)
{
    const auto menu = openFor<TFrmPermissionSettings_CaoZuo>;
    const auto operations = openFor<TFrmPermissionList_gnbh_CaoZuo>;
    return { .deletion = MasterListKind::Deletion::Remove,
        .afterEntry = MasterListKind::AfterEntry::SameList,
        .alsoDelete = deleteFrom(session, u"qxID"_s,
            { u"S_JueSe_QuanXianList"_s, u"S_QuanXian_FunctionList"_s, u"S_PermissionMenu"_s, u"S_PermissionList_gnbh_CaoZuo"_s }),
        .commands = [menu, operations](TPublicInfo &list) {
            return QList<Command> { { .caption = u"功能菜单设置"_s, .work = [&list, menu] { menu(list); },
                                        .shortcut = QKeySequence(u"Ctrl+U"_s), .startsGroup = true },
                { .caption = u"功能对应操作项设置"_s, .work = [&list, operations] { operations(list); } } };
        },
        .onTaken = menu };
}
