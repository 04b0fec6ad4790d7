#include "client/promotions/kinds/Tariff.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

// As much as would have earned it may have cost less: it brings no more when it comes back without its receipt.
QList<Rebate> rebates(const QList<LargeBill> &offers, double counted)
{
    const bool isBack = counted < 0;
    const double size = std::abs(counted);
    QMap<int, Rebate> best;
    for (const LargeBill &offer : offers) {
        const double money = std::min(rounded(offer.off + size * (100 - offer.rate) / 100), size);
        if (size < offer.reached || money <= std::abs(best.value(offer.priority).money))
            continue;
        const QString text = (isBack ? u"%1：没有小票的退货满 %2 元，少退 %3 元"_s : u"%1：满 %2 元，优惠 %3 元"_s)
                                 .arg(offer.name, asMoney(offer.reached), asMoney(money));
        best[offer.priority] = { offer.priority, isBack ? -money : money, text };
    }
    return best.values();
}
