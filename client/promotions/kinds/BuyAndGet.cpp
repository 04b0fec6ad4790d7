/*
 * Gives free pieces of the same article to those who buy enough of it. The price function counts
 * the gifts and puts the promotion's price on the tariff; buyAndGet() describes the sheet with its
 * quantities to buy and to give.
 */
#include "client/promotions/kinds/Parts.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;
using namespace parts;

// Who buys so many gets some more of the same for nothing.
static void price(Tariff &tariff, const Promotion &offer, const Taken &taken)
{
    // Also keeps the division below from a quantity of zero. Too few pieces, and returned ones
    // with a negative count, leave the tariff as it was.
    if (offer.quantity <= 0 || taken.pieces < offer.quantity)
        return;
    const double times = taken.pieces / offer.quantity;
    // With 2 to buy and 1 as gift, 5 pieces are 2.5 times: 2 gifts, or 2.5 where parts of gifts
    // are given.
    tariff.gifts = rounded((taken.givesPartsOfGifts ? times : std::floor(times)) * offer.gift);
    tariff.hint = u"此商品正在执行买赠促销,买%1送%2"_s.arg(formatted(taken.pieces), formatted(tariff.gifts));
    tariff.take(offer.price, BuyAndGet, u"买赠促销价"_s);
}

PromotionKind buyAndGet()
{
    // The quantities in the head have the names of the line columns they fill, and can still be
    // changed in each line.
    return { .kind = BuyAndGet,
        .price = price,
        .mayBeChanged = true,
        .series = u"CMZ"_s,
        .page = u"买赠"_s,
        .save = u"保存（买赠）(&S)"_s,
        .note = u"买赠促销方案制作"_s,
        .head = { box(u"cxshl"_s, u"购买数量"_s), box(u"zengpshl"_s, u"赠品数量"_s) },
        .initial = { { u"cxshl"_s, u"2"_s }, { u"zengpshl"_s, u"1"_s } },
        .needed = { named(u"买赠促销方案名称不能为空！"_s), { u"cxshl"_s, u"购买数量不能为空！"_s },
            { u"zengpshl"_s, u"赠品数量不能为空！"_s } },
        .none = u"买赠促销商品明细项不能为空,请添加商品！"_s,
        .notZero = { { u"cxshl"_s, u"购买数量不能为零,请修改购买数量!"_s },
            { u"zengpshl"_s, u"赠品数量不能为零,请修改赠品数量!"_s } },
        .columns = { listPrice, typed(u"cxjg"_s, u"促销价"_s), typed(u"cxshl"_s, u"购买数量"_s),
            typed(u"zengpshl"_s, u"赠品数量"_s), special, rate },
        .layout = { KeptLayout::OwnColumns, u"cuxfamx_3"_s },
        .typed = { u"cxjg"_s },
        .done = u"买赠促销单保存完成"_s };
}
