/*
 * Prices every second piece of an article at half. The price function sets the full price first
 * and then goes through the pieces one by one; everySecondHalf() describes the sheet.
 */
#include "client/promotions/kinds/Parts.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;
using namespace parts;

// The second costs half, and the fourth.
static void price(Tariff &tariff, const Promotion &offer, const Taken &taken)
{
    if (std::abs(taken.loose()) < 1)
        return;
    const QString text = u"偶数半价"_s;
    tariff.hint = u"此商品正在执行促销买多逢偶数半价"_s;
    tariff.take(offer.price, EverySecondHalf, text);
    // Counts down because each call prices the first pieces anew and must leave the later ones
    // alone. At 9 each, 3 pieces become 9, 4.5 and 9. A negative count skips the loop and keeps
    // the full price.
    for (int piece = int(taken.loose()); piece > 0; --piece)
        tariff.takeFirst(piece, piece % 2 ? offer.price : rounded(offer.price / 2), EverySecondHalf, text);
}

PromotionKind everySecondHalf()
{
    return { .kind = EverySecondHalf,
        .price = price,
        .series = u"CBJ"_s,
        .page = u"买多逢偶数半价"_s,
        .save = u"保存(&S)"_s,
        .note = u"买第1盒原件第2盒半价第3盒原件第4盒半价(逢偶数半价)"_s,
        .needed = { named(u"促销方案名称不能为空！"_s) },
        .startsAtListPrice = true,
        .none = u"礼品促销商品明细项不能为空,请添加商品！"_s,
        .layout = { KeptLayout::Lists, u"BuyEvenHalfPrice"_s, u"买多缝偶数半价"_s },
        .done = u"买多逢偶数半价促销单保存完成"_s };
}
