/*
 * Builds the two descriptions by which a master list handles roles and groups of rights. Both
 * follow one pattern: a menu check before deletion, a count of those who would lose something, and
 * a dialog that opens for the current row from a command and from onTaken. The lambdas hold the
 * session by reference, so it has to outlive the kinds made here.
 */
#include "client/basedata/Roles.h"

#include "client/basedata/MasterList.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/administration/GroupRights.h"
#include "client/shell/administration/RoleSettings.h"

using namespace Qt::StringLiterals;

namespace {

// Who loses something by it, and what.
std::function<QString(const Dataset &)> losersIn(
    Session &session, const QString &table, const QString &key, const QString &sentence)
{
    // Table and key are names, which SQL can't bind, so they go into the text itself and must be
    // fixed strings of this program. The id is bound. The table may also be a bracketed subselect
    // with an alias, as roles() passes.
    return [&session, table, key, sentence](const Dataset &row) {
        const int losers
            = session.database()
                  .run(u"select count(*) from %1 where %2 = :id"_s.arg(table, key), { { u"id"_s, row.text(key) } })
                  .first()
                  .value(0)
                  .toInt();
        // An empty sentence means that nobody loses anything; with three losers, %1 becomes 3.
        return losers == 0 ? QString() : sentence.arg(losers);
    };
}

template <class Dialog> void openFor(TPublicInfo &list)
{
    // With no row there is no key for which a dialog could open.
    if (list.rows().isEmpty())
        return;
    Dialog(list.session(), list.rows().text(list.table().keyColumn()), &list).exec();
}

// Each is a plain function pointer, so it serves as onTaken directly and can be called from a
// command without being captured.
constexpr auto showRights = openFor<TFrmPermissionSettings_JueSe>;
constexpr auto showMenu = openFor<TFrmPermissionSettings_CaoZuo>;
constexpr auto showOperations = openFor<TFrmPermissionList_gnbh_CaoZuo>;

} // namespace

MasterListKind roles(Session &session)
{
    // The subselect joins the staff and keeps those with beactive '是', so the count leaves out
    // users who are no longer active.
    return { .deletion = MasterListKind::Deletion::Remove,
        .afterEntry = MasterListKind::AfterEntry::SameList,
        .beforeDelete = [&session](const Dataset &) { checkInMenu(session, u"S_Info_JueSe"_s); },
        .isLost = losersIn(session,
            u"(select jsID from S_JueSe_UserList join S_Info_ZhiYuan using (ZhyID) where beactive = '是') m"_s,
            u"jsID"_s, u"有 %1 个用户会失去这个角色的权限。"_s),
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
        .isLost = losersIn(session, u"S_JueSe_QuanXianList"_s, u"qxID"_s, u"有 %1 个角色会失去这些权限。"_s),
        .commands = commands,
        .onTaken = showMenu };
}
