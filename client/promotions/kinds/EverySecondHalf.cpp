#include "client/promotions/kinds/Parts.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;
using namespace parts;

// The second costs half, and the fourth. When they come back in the same bill, they bring no more.
static void price(PricedLine &line, const Promotion &offer, const PriceFacts &)
{
    if (std::abs(line.quantity) < 1)
        return;
    line.hint = u"此商品正在执行促销买多逢偶数半价"_s;
    const auto secondsOf = [](double pieces) { return qint64(std::max(pieces, 0.0)) / 2; };
    const double seconds = double(secondsOf(line.before + line.quantity) - secondsOf(line.before));
    line.take(line.mixed(seconds, rounded(offer.price / 2), offer.price), EverySecondHalf, u"偶数半价"_s);
}

PromotionKind everySecondHalf()
{
    return { .kind = EverySecondHalf,
        .price = price,
        .countsOthers = true,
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
