#include "client/promotions/kinds/Parts.h"
#include "client/worksheet/WorkSheet.h"

using namespace Qt::StringLiterals;
using namespace parts;

// Cheaper from one moment to another.
static void price(Tariff &tariff, const Promotion &offer, const Taken &)
{
    tariff.hint = u"此商品正在执行限时促销..."_s;
    tariff.take(offer.price, TimeLimited, u"限时促销价"_s);
}

static void refuseNoPrice(WorkSheet &sheet, const QString &column)
{
    if (column != u"cxjg" || sheet.lines().number(u"cxjg") != 0)
        return;
    const QString what = sheet.lines().text(u"cxjg").isEmpty() ? u"空"_s : u"零"_s;
    throw Refused::titled(u"错误提示！"_s, u"cxjg输入值不能为%1，请重新填写"_s.arg(what));
}

PromotionKind timeLimited()
{
    return { .kind = TimeLimited,
        .price = price,
        .mayBeChanged = true,
        .series = u"CXS"_s,
        .page = u"限时"_s,
        .save = u"保存（限时）(&S)"_s,
        .note = u"限时促销方案制作"_s,
        .head = period + QList{ box(u"koul"_s, u"扣  率"_s) },
        .initial = { { u"cxkssj"_s, u"00:00:01"_s }, { u"cxjssj"_s, u"23:59:59"_s }, { u"koul"_s, u"100"_s } },
        .today = { u"rq"_s, u"cxksrq"_s, u"cxjsrq"_s },
        .needed = QList{ named(u"促销方案名称不能为空！"_s) } + neededPeriod,
        .needsHeadFirst = false,
        .none = u"促销商品明细项不能为空,请添加商品！"_s,
        .notZero = { noPrice },
        .columns = { typed(u"cxjg"_s, u"促销价"_s), listPrice, rate, special },
        .layout = { KeptLayout::OwnColumns, u"cuxfamx_1"_s },
        .typed = { u"cxjg"_s },
        .onTyped = refuseNoPrice,
        .done = u"限时促销单保存完成"_s };
}
