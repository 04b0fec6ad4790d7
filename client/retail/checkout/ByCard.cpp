#include "client/retail/checkout/PayWay.h"

#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/checkout/CardDialogs.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

namespace {

// With what a card holds. Each way keeps its own card: two may pay one bill. It changes in the step that books the
// sale. A refund goes back onto the card that has paid.
class ByCard : public PayWay
{
public:
    ByCard(const Rows::Row &method, const PayPlace &place)
        : m_kind(method.text(u"kind"))
        , m_place(place)
    {
    }

    double take(double amount) override
    {
        if (amount < 0)
            return giveBack(-amount);
        const auto ask = m_kind == Tenders::points ? payWithPoints : payWithMoney;
        return keep(ask(m_place.at, m_place.session, amount).value_or(CardPayment()));
    }

private:
    double giveBack(double amount)
    {
        const Rows owed = m_place.owedBack(m_kind);
        const Rows::Row card = owed.first();
        const double all = card.number(u"money"), money = std::min(amount, all);
        return keep({ .cardId = card.text(u"cardid"),
            .money = -money,
            .points = -rounded(card.number(u"points") * money / all) });
    }

    double keep(const CardPayment &payment)
    {
        Dataset &tenders = m_place.bill.tenders;
        tenders.locate({ { u"kind"_s, m_kind } });
        tenders.set({ { u"cardid"_s, payment.cardId }, { u"jifen"_s, payment.points } });
        return payment.money;
    }

    const QString m_kind;
    PayPlace m_place;
};

} // namespace

PayWayKind byCard()
{
    return { [](const Rows::Row &method) {
                return method.text(u"kind") == Tenders::storedValue || method.text(u"kind") == Tenders::points;
            },
        makeWay<ByCard> };
}
