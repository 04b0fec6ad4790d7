#include "client/promotions/kinds/Tariff.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

QList<Rebate> rebates(const QList<LargeBill> &offers, double counted)
{
    QMap<int, Rebate> best;
    for (const LargeBill &offer : offers) {
        const double money = std::min(rounded(offer.off + counted * (100 - offer.rate) / 100), counted);
        if (counted < offer.reached || money <= best.value(offer.priority).money)
            continue;
        const QString text = u"%1：满 %2 元，优惠 %3 元"_s.arg(offer.name, asMoney(offer.reached), asMoney(money));
        best[offer.priority] = { offer.priority, money, text };
    }
    return best.values();
}
