#include "client/promotions/kinds/Parts.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <cmath>

using namespace Qt::StringLiterals;
using namespace parts;

// This article is the gift, at a price or for nothing: one for each time that so much is spent on the rest of the bill,
// other pieces of it included. An open line gets all that are earned.
static void price(Tariff &tariff, const Promotion &offer, const Taken &taken)
{
    if (offer.amount <= 0)
        return;
    const double usual = std::min(tariff.steps.last().price, taken.most);
    const auto earned = [&](double pieces) { // all, half a piece among them, or whole ones
        const bool isAll = taken.spent >= offer.amount * std::ceil(pieces);
        return std::max(
            isAll ? pieces : std::floor(rounded((taken.spent + pieces * usual) / (offer.amount + usual), 6)), 0.0);
    };
    double gifts = earned(taken.loose());
    if (taken.isOpen) {
        const double others = taken.loose() - taken.last, given = earned(others);
        tariff.wanted = std::floor(rounded((taken.spent + (others - given) * usual) / offer.amount, 6)) - given;
        if (tariff.wanted > 0)
            gifts = given + tariff.wanted;
    }
    if (gifts <= 0)
        return;
    tariff.takeFirst(gifts, offer.price, SpendAndGet, u"满送促销价"_s);
    tariff.hint = u"本次消费金额累计满:%1元,加:%2元,送 %3 %4个"_s.arg(
        formatted(offer.amount), formatted(offer.price), offer.name, formatted(gifts));
}

PromotionKind spendAndGet()
{
    return { .kind = SpendAndGet,
        .price = price,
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
