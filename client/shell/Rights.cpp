#include "client/shell/Rights.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

static bool isAdministrator(const Session &session, const QString &staffId)
{
    return !session.database()
                .recall(u"select from S_JueSe_UserList join S_Info_ZhiYuan using (ZhyID) "
                        "where ZhyID = :staff and jsID = 'admin' and beactive = '是'"_s,
                    { { u"staff"_s, staffId } })
                .isEmpty();
}

static bool isAdministrator(const Session &session) { return isAdministrator(session, session.user().id); }

bool hasInMenu(const Session &session, const QString &function)
{
    return isAdministrator(session)
        || !session.database()
                .recall(uR"(
        select from S_MainMenu m join S_PermissionMenu p using (ID) join S_JueSe_QuanXianList r using (qxID)
        join S_JueSe_UserList u using (jsID) join S_Info_ZhiYuan z using (ZhyID)
        left join S_FunctionModuleList f on f.gnbh = m.gnbh
        where :function in (m.gnbh, f.RunPara) and z.ZhyID = :user and z.beactive = '是' limit 1)"_s,
                    { { u"function"_s, function }, { u"user"_s, session.user().id } })
                .isEmpty();
}

void checkInMenu(const Session &session, const QString &function)
{
    if (!hasInMenu(session, function))
        throw Refused(u"您没有这个功能的权限了，请与系统管理员联系!"_s);
}

bool mayBackUp(const Session &session) { return isAdministrator(session); }

void checkMayDesign(const Session &session)
{
    if (!hasInMenu(session, u"ShopSettings"_s))
        throw Refused(u"您没有设计打印文件的权限，请有“系统设置”权限的人来设计!"_s);
}

QStringList ratesAtTills(const QString &table)
{
    static const QHash<QString, QStringList> rates{ { u"base_info_card"_s, { u"koul"_s, u"MemberLevel"_s } },
        { u"base_info_yishi"_s, { u"koul"_s } } };
    return rates.value(table.toLower());
}

QStringList withheldRates(const Session &session, const QString &table)
{
    if (table.compare(u"mchk", Qt::CaseInsensitive) == 0)
        return hasInMenu(session, u"FrmDanWei_yfk"_s) ? QStringList() : QStringList{ u"xsxde"_s };
    const QStringList columns = ratesAtTills(table);
    if (columns.isEmpty())
        return {};
    for (const QString &till : { u"Ls_Pos"_s, u"Ls_pos_huajia813"_s })
        for (const QString &right : { u"20002"_s, u"20010"_s })
            if (session.mayDo(till, right))
                return {};
    return columns;
}

bool mayExport(const Session &session, const QString &function)
{
    const QString right = u"30001"_s;
    bool mayAny = false;
    for (const Rows windows
         = session.database().recall(u"select distinct gnbh, RunPara from S_Info_gnbhVSCaoZuo "
                                     "join S_Info_CaoZuo using (CaoZuoID) left join S_FunctionModuleList using (gnbh) "
                                     "where CaoZuoCode = :right"_s,
             { { u"right"_s, right } });
         const Rows::Row window : windows) {
        const QString number = window.text(u"gnbh");
        const bool may = session.mayDo(number, right);
        if (!function.isEmpty() && (function == number || function == window.text(u"RunPara")))
            return may;
        mayAny = mayAny || may;
    }
    return mayAny;
}

QStringList withheldPrices(const Session &session)
{
    static const QStringList withoutTax{ u"jj"_s };
    static const QStringList cost = u"hshjj zhjj zdjj zgjj gebjj rkdj rkje chkje chbdj chbje nchbdj ychbdj bqxscbje "
                                    "hwjcer hwje yhwje hwsj kcje jcje jzje zrjcje jrjcje zhmje shpje psje "
                                    "shqjzdj shqjzhje bqrj cgje ckcb jcdj ml mll maolv xsml bhje syje"_s.split(u' ');
    QStringList withheld;
    for (const Rows codes = session.database().recall(uR"(
            select distinct c.CaoZuoCode as code from S_JueSe_UserList u join S_JueSe_QuanXianList r using (jsID)
            join S_PermissionList_gnbh_CaoZuo p using (qxID) join S_Info_CaoZuo c using (CaoZuoID)
            where u.ZhyID = :user and c.CaoZuoCode in ('10009', '10010')
              and not exists (select from S_JueSe_UserList a where a.ZhyID = :user and a.jsID = 'admin'))"_s,
             { { u"user"_s, session.user().id } });
         const Rows::Row code : codes)
        withheld += code.text(u"code") == u"10009" ? withoutTax : cost;
    return withheld;
}

bool maySeeCost(const Session &session) { return !withheldPrices(session).contains(u"hshjj"); }

void checkMaySeeCost(const Session &session)
{
    if (!maySeeCost(session))
        throw Refused(u"您没有查看进价的权限!"_s);
}

void changeRights(const Session &session, const QString &function, const std::function<void()> &work)
{
    checkInMenu(session, function);
    Database &database = session.database();
    database.transaction([&] {
        const bool mayGiveAll = isAdministrator(session);
        database.run(u"create temp table rights_before on commit drop as select * from staff_rights"_s);
        work();
        const Rows given = database.run(uR"(
            select name from staff_rights r
            where not exists (select from rights_before b where (b.ZhyID, b.gnbh, b.CaoZuoID) = (r.ZhyID, r.gnbh, r.CaoZuoID))
              and not exists (select from rights_before b where (b.ZhyID, b.gnbh, b.CaoZuoID) = (:user, r.gnbh, r.CaoZuoID))
            order by name limit 1)"_s,
            { { u"user"_s, session.user().id } });
        if (!given.isEmpty() && !mayGiveAll)
            throw Refused(
                u"您自己没有“%1”的权限，不能给自己或别人。请系统管理员来设置!"_s.arg(given.first().text(u"name")));
        database.run(u"drop table rights_before"_s); // more may follow in this transaction
    });
}

void checkMayAppoint(const Session &session, const QString &roleId)
{
    if (roleId == u"admin" && !isAdministrator(session))
        throw Refused(u"只有系统管理员才能增加或删除管理员!"_s);
}

void checkMayTakeLogin(const Session &session, const QString &staffId)
{
    if (isAdministrator(session, staffId))
        checkMayAppoint(session, u"admin"_s);
}

void checkMayGivePassword(const Session &session, const QString &staffId)
{
    const Rows more = session.database().run(uR"(
        select name from staff_rights r where ZhyID = :staff and not exists (
            select from staff_rights own where (own.ZhyID, own.gnbh, own.CaoZuoID) = (:user, r.gnbh, r.CaoZuoID))
        order by name limit 1)"_s,
        { { u"staff"_s, staffId }, { u"user"_s, session.user().id } });
    if (!more.isEmpty() && !isAdministrator(session))
        throw Refused(u"这个用户有您没有的权限“%1”，只有系统管理员才能更换其密码!"_s.arg(more.first().text(u"name")));
}
