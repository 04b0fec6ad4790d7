#include "client/promotions/kinds/Tariff.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

// The best that so much earns, by priority.
static QMap<int, Rebate> earned(const QList<LargeBill> &offers, double size, const QString &text)
{
    QMap<int, Rebate> best;
    for (const LargeBill &offer : offers) {
        const double money = std::min(rounded(offer.off + size * (100 - offer.rate) / 100), size);
        if (size < offer.reached || money <= best.value(offer.priority).money)
            continue;
        best[offer.priority] = { offer.priority, money, text.arg(offer.name, asMoney(offer.reached), asMoney(money)) };
    }
    return best;
}

// As much as would have earned it may have cost less: it brings no more when it comes back without its receipt. What is
// bought beside it earns what it does on a bill of its own.
QList<Rebate> rebates(const QList<LargeBill> &offers, double bought, double back)
{
    QMap<int, Rebate> all = earned(offers, bought, u"%1：满 %2 元，优惠 %3 元"_s);
    for (const Rebate &less : earned(offers, back, u"%1：没有小票的退货满 %2 元，少退 %3 元"_s)) {
        const Rebate more = all.take(less.priority);
        if (const double money = rounded(more.money - less.money); money != 0)
            all[less.priority]
                = { less.priority, money, more.text.isEmpty() ? less.text : more.text + u'；' + less.text };
    }
    return all.values();
}
