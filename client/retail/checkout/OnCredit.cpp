#include "client/retail/checkout/PayWay.h"

#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "platform/widgets/Dialog.h"

using namespace Qt::StringLiterals;

namespace {

// Somebody must owe it, and the cashier says who: not always the member, nor who has bought it or pays the rest.
class OnCredit : public PayWay
{
public:
    OnCredit(const Rows::Row &, const PayPlace &place)
        : m_place(place)
    {
    }

    double take(double amount) override
    {
        const double taken = takeable(amount);
        if (taken > 0)
            askWho();
        return taken;
    }

    double change(double amount) override { return m_debtor.isEmpty() ? take(amount) : takeable(amount); }

private:
    double takeable(double amount) const
    {
        if (amount < 0 && m_place.isRefund()) // what is still owed for the goods grows less
            return -std::min(-amount, m_place.owedBack(Tenders::credit).first().number(u"money"));
        if (amount <= 0)
            throw Refused(u"实收金额小于等于零，不能收款"_s);
        return amount;
    }

    void askWho()
    {
        const Dataset &head = m_place.bill.head;
        QStringList likely{ m_debtor, head.text(u"CardName"), head.text(u"idcardName") };
        likely.removeAll(QString());
        const std::optional<QString> name
            = askText(m_place.at, u"欠款"_s, u"欠款人姓名："_s, likely.value(0), [](const QString &typed) {
                  if (typed.isEmpty())
                      throw Refused(u"姓名不能为空,请重新输入!"_s);
              });
        if (!name)
            throw Refused();
        m_debtor = *name;
        Dataset &tenders = m_place.bill.tenders;
        tenders.locate({ { u"kind"_s, Tenders::credit } });
        tenders.set(u"qianzhrxm", m_debtor);
    }

    PayPlace m_place;
    QString m_debtor;
};

} // namespace

PayWayKind onCredit()
{
    return { [](const Rows::Row &method) { return method.text(u"kind") == Tenders::credit; }, makeWay<OnCredit> };
}
