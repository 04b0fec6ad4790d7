#include "client/shell/LowestRate.h"

#include "client/shell/Session.h"
#include "platform/data/Errors.h"
#include "platform/data/Format.h"
#include "platform/widgets/Message.h"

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

void confirmRate(QWidget *at, double rate, double least)
{
    if (rate > 0 && rate < least
        && !ask(at, u"扣率 %1 表示 100 元只算 %1 元（九折是 90），确定吗？"_s.arg(formatted(rate)),
            { .sign = Sign::Warning }))
        throw Refused();
}
