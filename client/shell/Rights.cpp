#include "client/shell/Rights.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

bool hasInMenu(const Session &session, const QString &function)
{
    return session.user().isAdministrator
        || !session.database()
                .run(uR"(
        select from S_MainMenu m join S_PermissionMenu p using (ID) join S_JueSe_QuanXianList r using (qxID)
        join S_JueSe_UserList u using (jsID) left join S_FunctionModuleList f on f.gnbh = m.gnbh
        where :function in (m.gnbh, f.RunPara) and u.ZhyID = :user limit 1)"_s,
                    { { u"function"_s, function }, { u"user"_s, session.user().id } })
                .isEmpty();
}

bool mayBackUp(const Session &session) { return hasInMenu(session, u"FrmSystemOperationLog"_s); }

bool mayGiveRates(const Session &session, const QString &table)
{
    return hasInMenu(session, table) || session.mayDo(u"Ls_Pos"_s, u"20002"_s)
        || session.mayDo(u"Ls_pos_huajia813"_s, u"20002"_s);
}

QStringList withheldColumns(const Session &session, const QString &function, const QHash<QString, QString> &columns)
{
    QStringList withheld;
    if (!session.user().isAdministrator && !columns.isEmpty())
        for (const QString &code : session.operationCodes(function))
            if (columns.contains(code))
                withheld += columns.value(code);
    return withheld;
}

bool mayExport(const Session &session)
{
    const QString right = u"30001"_s;
    for (const Rows queries = session.database().run(u"select distinct gnbh from S_Info_gnbhVSCaoZuo "
                                                     "join S_Info_CaoZuo using (CaoZuoID) where CaoZuoCode = :right"_s,
             { { u"right"_s, right } });
         const Rows::Row query : queries)
        if (session.mayDo(query.text(u"gnbh"), right))
            return true;
    return false;
}

void checkMayAppoint(const Session &session, const QString &roleId)
{
    if (roleId == u"admin" && !session.user().isAdministrator)
        throw Refused(u"只有系统管理员才能增加或删除管理员!"_s);
}
