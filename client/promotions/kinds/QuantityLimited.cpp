#include "client/promotions/kinds/Parts.h"
#include "platform/data/Format.h"

using namespace Qt::StringLiterals;
using namespace parts;

// Cheaper, but only so many in one bill.
static void price(Tariff &tariff, const Promotion &offer, const Taken &taken)
{
    if (const double asked = taken.pieces - taken.leftOver; asked > offer.quantity) {
        tariff.refusal
            = u"单次销售数量为:%1,不能大于限购数量，限购数量为：%2"_s.arg(formatted(asked), formatted(offer.quantity));
        return;
    }
    tariff.hint = u"此商品正在执行限量促销，限购数量为:"_s + formatted(offer.quantity);
    tariff.takeFirst(offer.quantity, offer.price, QuantityLimited, u"限量促销价"_s);
}

PromotionKind quantityLimited()
{
    return { .kind = QuantityLimited,
        .price = price,
        .mayBeChanged = true,
        .series = u"CXL"_s,
        .page = u"限量"_s,
        .save = u"保存（限量）(&S)"_s,
        .note = u"限购促销方案制作"_s,
        .head = { box(u"cxshl"_s, u"促销数量"_s) },
        .initial = { { u"cxshl"_s, u"2"_s } },
        .needed = { named(u"限量促销方案名称不能为空！"_s), { u"cxshl"_s, u"促销数量不能为空！"_s } },
        .none = u"限量促销商品明细项不能为空,请添加商品！"_s,
        .notZero = { noPrice, { u"cxshl"_s, u"促销数量不能为零,请修改促销数量!"_s } },
        .columns = { typed(u"cxshl"_s, u"限购数量"_s), typed(u"cxjg"_s, u"限购价"_s), listPrice, rate, special },
        .layout = { KeptLayout::OwnColumns, u"cuxfamx_2"_s },
        .typed = { u"cxjg"_s },
        .done = u"限量促销单保存完成"_s };
}
