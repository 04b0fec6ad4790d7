#include "client/promotions/kinds/DailyRules.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

bool Ls_cxhyr_UpdateDateTime(Session &session)
{
    Database &database = session.database();
    if (!session.isOn(u"零售控制"_s, u"启用商品打折"_s)) {
        database.call(u"base_jifen_gl"_s);
        return false;
    }
    if (database.run(u"update Ls_cxhyr_UpdateDateTime set hyrUpdateDateTime = localtimestamp"_s).affected() == 0)
        database.run(u"insert into Ls_cxhyr_UpdateDateTime default values"_s);
    database.call(
        u"base_hyrcxfa"_s, { { u"koul"_s, session.numberSetting(u"零售控制"_s, u"会员日全场折扣扣率"_s, 100) } });
    return true;
}

} // namespace

void refreshPointsRules(Session &session)
{
    const QDate today = session.now().date();
    const Rows pointsDay = session.database().run(
        u"select from CuXiao_jfr where (youxj = 1 and jfr = :day) or (youxj = 2 and jfr = :weekday) limit 1"_s,
        { { u"day"_s, today.day() }, { u"weekday"_s, today.dayOfWeek() } });
    Values rule = session.context();
    rule.set(u"IsNO_JiFenRi"_s, pointsDay.isEmpty() ? u"否"_s : u"是"_s);
    session.database().callDeclared(u"SPRetail_CuXiao_jfbs_Rule"_s, rule);
}

bool refreshDailyRules(Session &session)
{
    refreshPointsRules(session);
    return Ls_cxhyr_UpdateDateTime(session);
}
