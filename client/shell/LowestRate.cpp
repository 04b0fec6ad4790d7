#include "client/shell/LowestRate.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

double lowestRate(const Session &session)
{
    if (!session.isOn(u"零售控制"_s, u"启用零售价最低折扣率拦截"_s))
        return 0;
    const Rows cashier = session.database().recall(
        u"select PermissionType from S_Info_ZhiYuan where ZhyID = :id"_s, { { u"id"_s, session.user().id } });
    const bool sellsHerbs = cashier.first().text(u"PermissionType") == u"中药"_s;
    return session.numberSetting(u"零售控制"_s, sellsHerbs ? u"零售中药最低折扣率"_s : u"零售价最低折扣率"_s, 80);
}
