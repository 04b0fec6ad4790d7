#include "client/promotions/kinds/Parts.h"
#include "platform/data/Format.h"

#include <cmath>

using namespace Qt::StringLiterals;
using namespace parts;

// This article is the gift, at a price or for nothing: one for each time that so much is spent on the rest of the bill,
// other pieces of it included. A new line gets all that are earned.
static void price(PricedLine &line, const Promotion &offer, const PriceFacts &)
{
    if (offer.amount <= 0 || line.quantity <= 0)
        return;
    const double paid = std::max(line.alike - line.rewardsBefore, 0.0), all = line.alike + line.quantity;
    const double earned = line.isQuantityKept // less when some come back
        ? std::min(std::floor((line.spent + all * line.price) / (offer.amount + line.price)), all)
        : std::floor((line.spent + paid * line.price) / offer.amount);
    const double gifts = earned - line.rewardsBefore;
    if (gifts <= 0)
        return;
    if (!line.isQuantityKept && !line.isPriceKept)
        line.quantity = gifts;
    line.rest = std::max(line.quantity - gifts, 0.0);
    line.takeOffer(offer, u"满送促销价"_s);
    line.hint = u"本次消费金额累计满:%1元,加:%2元,送 %3 %4个"_s.arg(
        formatted(offer.amount), formatted(offer.price), offer.name, formatted(line.quantity - line.rest));
}

PromotionKind spendAndGet()
{
    return { .kind = SpendAndGet,
        .price = price,
        .countsOthers = true,
        .isReward = true,
        .mayBeFree = true,
        .mayBeChanged = true,
        .series = u"CJL"_s,
        .page = u"满加钱送礼"_s,
        .save = u"保存(&S)"_s,
        .note = u"注意：下面填写的品种是礼品。比如客户购物满28元，赠送三黄片1盒，填写成：三黄片 促销价：0元 "
                u"促销金额：28\n"
                "比如客户购物满28元，加1元送阿莫西林颗粒1盒，填写成：阿莫西林颗粒 促销价：1元 促销金额：28"_s,
        .head = { box(u"cxje"_s, u"促销金额"_s) },
        .initial = { { u"cxje"_s, u"28"_s } },
        .needed = { named(u"满足金额送礼品促销方案名称不能为空！"_s), { u"cxje"_s, u"促销金额不能为空！"_s } },
        .none = u"满足金额送礼品促销商品明细项不能为空,请添加商品！"_s,
        .notZero = { { u"cxje"_s, u"促销金额不能为零,请修改促销金额!"_s } },
        .columns = { typed(u"cxjg"_s, u"促销价"_s), { .field = u"cxje"_s, .title = u"促销金额"_s, .width = 80 },
            listPrice, special },
        .layout = { KeptLayout::OwnColumns, u"cuxfamx_5"_s },
        .typed = { u"cxjg"_s },
        .done = u"满足金额送礼品促销单保存完成"_s };
}
