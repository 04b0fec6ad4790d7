/*
 * Has the database work out the rules of the day for points and members' discounts.
 * refreshDailyRules sends the statements for both together, while refreshPointsRules does the
 * points alone.
 */
#include "client/promotions/kinds/DailyRules.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

Query pointsRules(const Session &session)
{
    const QDate today = session.now().date();
    Values rule = session.context();
    // On a Monday the 15th, day is 15 and weekday 1; Sunday is 7. Lines with youxj 1 are compared
    // with the day of the month, those with youxj 2 with the weekday.
    rule.set({ { u"day"_s, today.day() }, { u"weekday"_s, today.dayOfWeek() } });
    return { uR"(
        select from SPRetail_CuXiao_jfbs_Rule(clientid => :clientid, fdbs => :fdbs, mkbh => :mkbh, IsNO_JiFenRi => case when exists (
            select from CuXiao_jfr where (youxj = 1 and jfr = :day) or (youxj = 2 and jfr = :weekday)) then '是' else '否' end))"_s,
        rule };
}

} // namespace

void refreshPointsRules(Session &session) { session.database().runTogether({ pointsRules(session) }); }

bool refreshDailyRules(Session &session)
{
    const bool hasMemberDays = session.isOn(u"零售控制"_s, u"启用商品打折"_s);
    QList<Query> rules{ pointsRules(session) };
    // The update finds nothing in an empty table, and then the insert adds the one row. Without a
    // stored rate 100 is used, which takes nothing off.
    if (hasMemberDays)
        rules += { { u"update Ls_cxhyr_UpdateDateTime set hyrUpdateDateTime = localtimestamp"_s },
            { uR"(insert into Ls_cxhyr_UpdateDateTime (hyrUpdateDateTime)
                  select localtimestamp where not exists (select from Ls_cxhyr_UpdateDateTime))"_s },
            { u"select from base_hyrcxfa(koul => :koul)"_s,
                { { u"koul"_s, session.numberSetting(u"零售控制"_s, u"会员日全场折扣扣率"_s, 100) } } } };
    else
        rules += { u"select from base_jifen_gl()"_s };
    session.database().runTogether(rules);
    return hasMemberDays;
}
