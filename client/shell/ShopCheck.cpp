#include "client/shell/ShopCheck.h"

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"

using namespace Qt::StringLiterals;

namespace {

int count(Database &database, const QString &rows)
{
    return database.run(u"select count(*) as number from "_s + rows).first().integer(u"number");
}

QStringList checkBranches(Session &session)
{
    Database &database = session.database();
    QStringList told;
    const int headOffices = count(database, u"Chain_Info_FenDian where IsNo_ZongDian = '是'"_s);
    if (headOffices > 1)
        told += u"连锁店信息表里总店不能大于1个,请在“连锁分店管理”里更正"_s;
    if (headOffices == 0) {
        told += u"连锁店信息表里没有总店信息,请在“连锁分店管理”里设置总店名称"_s;
        database.run(uR"(
            with known as (update Chain_Info_FenDian set IsNo_ZongDian = '是' where fdbs = 'WWW' returning fdID)
            insert into Chain_Info_FenDian (fdID, fdbs, fdmch, zjm, beactive, IsNo_BenDian, IsNo_ZongDian)
            select 'FDIWWW00001000', 'WWW', '总店', 'zd', '是',
                   case when exists (select from Chain_Info_FenDian where IsNo_BenDian = '是') then '否' else '是' end, '是'
            where not exists (select from known))"_s);
    }
    const int own = count(database, u"Chain_Info_FenDian where IsNo_BenDian = '是'"_s);
    if (own > 1)
        told += u"连锁店信息表里本店不能大于1个,请在“连锁分店管理”里更正"_s;
    if (own == 0)
        told += u"连锁店信息表里没有本店信息,请在“连锁分店管理”里设置本店名称"_s;
    return told;
}

// Only where the file names books; the private database needs none.
QStringList checkBooks(Session &session)
{
    const QString database = session.ini().value(u"数据库登录", u"aliasesname");
    const Values books = session.ini().section(u"数据对象");
    const bool isNamed = std::any_of(books.begin(), books.end(),
        [&](const auto &book) { return book.value.toString().section(u',', 0, 0).trimmed() == database; });
    if (database.isEmpty() || books.isEmpty() || isNamed)
        return {};
    return { u"帐套名称配置错误，请检查software_set.ini文件里的帐套配置！"_s };
}

// What is sold and paid gets the server's day.
QStringList checkClocks(Session &session)
{
    constexpr int minutes = 10;
    const Rows server = session.database().run(
        u"select day_ahead() as ahead, to_char(localtimestamp, 'yyyy-mm-dd\"T\"hh24:mi:ss') as now"_s);
    const QDateTime here = QDateTime::currentDateTime(),
                    there = QDateTime::fromString(server.first().text(u"now"), Qt::ISODate);
    const QString ahead = server.first().text(u"ahead"), day = there.date().toString(Qt::ISODate);
    const auto shown = [](const QDateTime &time) { return time.toString(u"yyyy-MM-dd HH:mm"_s); };
    QStringList told;
    if (std::abs(here.secsTo(there)) > minutes * 60)
        told += u"这台电脑的时间是 %1，服务器的时间是 %2。单据按服务器的时间记账，请校正有误的时间或时区！"_s.arg(
            shown(here), shown(there));
    if (!ahead.isEmpty())
        told
            += u"帐上已有 %1 的业务，服务器的日期却是 %2。请先校正服务器的日期；如果今天就是 %2，请在“月末结转”里更正帐上的日期！"_s
                   .arg(ahead, day);
    if (session.today() > day)
        told += u"服务器的日期早于帐上的第一天，显然有误。校正以前，单据和有效期都按 %1 计算。"_s.arg(session.today());
    return told;
}

QStringList checkMobilePayment(Session &session)
{
    const QString provider = session.setting(u"支付设置"_s, u"商户支付类型设置"_s);
    if (provider == u"付呗"_s
        && count(session.database(), u"S_ConfigMobilePay where PayName = '付呗' and PayType = '刷卡支付'"_s) == 0)
        return { u"没找到移动支付配置,请检查S_ConfigMobilePay表配置!"_s };
    if (provider == u"收钱吧"_s)
        session.database().run(
            u"insert into S_ConfigPay_shouqianba (clientid) values (:client) on conflict do nothing"_s,
            { { u"client"_s, session.clientId() } });
    return {};
}

} // namespace

QStringList checkShop(Session &session)
{
    if (session.setting(u"成本管理"_s, u"缺省成本核算方法"_s).isEmpty())
        throw Refused(u"成本核算方式不能为空!"_s);
    if (count(session.database(), u"S_ConfigList"_s) == 0)
        throw Refused(u"没找到配置信息,请联系系统管理员!"_s);
    return checkClocks(session) + checkBooks(session) + checkBranches(session) + checkMobilePayment(session);
}
