/*
 * Takes a fixed amount off each complete set of pieces. The price function spreads it evenly over
 * the pieces of the set and leaves the rest at the price they had; buyAndSave() describes the
 * sheet.
 */
#include "client/promotions/kinds/Parts.h"

using namespace Qt::StringLiterals;
using namespace parts;

// Of five boxes where two save something, four cost less: those that come first.
static void price(Tariff &tariff, const Promotion &offer, const Taken &taken)
{
    // A quantity below one becomes 0 here and ends the work, as the next step divides by it.
    const qint64 needed = qint64(offer.quantity);
    if (needed <= 0)
        return;
    const QString text = u"买X盒立减Y元"_s;
    tariff.hint = u"此商品正在执行促销买X盒立减Y元"_s;
    // The integer division drops the incomplete set. With 2 pieces, 3 off and a price of 10, 5
    // pieces give 4 at 8.5. An amount above the price of the set gives 0, not a negative price.
    if (const qint64 complete = qint64(taken.pieces) / needed * needed; complete > 0)
        tariff.takeFirst(complete, std::max(offer.price - offer.amount / offer.quantity, 0.0), BuyAndSave, text);
    // The pieces left over are marked, too, so the whole article counts under this promotion.
    for (Tariff::Step &step : tariff.steps) {
        step.kind = BuyAndSave;
        step.text = text;
    }
}

PromotionKind buyAndSave()
{
    return { .kind = BuyAndSave,
        .price = price,
        .series = u"CLJ"_s,
        .page = u"买多立减"_s,
        .save = u"保存(&S)"_s,
        .note = u"买X盒立减Y元"_s,
        .head = { box(u"cxshl"_s, u"购买数量"_s), box(u"cxje"_s, u"立减金额"_s) },
        .initial = { { u"cxshl"_s, u"0"_s }, { u"cxje"_s, u"0"_s } },
        .needed = { named(u"促销方案名称不能为空！"_s) },
        .startsAtListPrice = true,
        .none = u"礼品促销商品明细项不能为空,请添加商品！"_s,
        .notZero
        = { { u"cxshl"_s, u"促销数量填写错误,请重新填写！"_s }, { u"cxje"_s, u"促销金额填写错误,请重新填写！"_s } },
        .isWhole = true,
        .layout = { KeptLayout::Lists, u"SubtractMoney"_s, u"买X盒立减Y元"_s },
        .done = u"买买X盒立减Y元促销单保存完成"_s };
}
