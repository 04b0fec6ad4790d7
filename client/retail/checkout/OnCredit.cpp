#include "client/retail/checkout/PayWay.h"

#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "platform/widgets/Dialog.h"

using namespace Qt::StringLiterals;

namespace {

// Somebody must owe it: the member, or whoever is named.
class OnCredit : public PayWay
{
public:
    OnCredit(const Rows::Row &, const PayPlace &place)
        : m_place(place)
    {
    }

    double take(double amount) override
    {
        if (amount < 0 && m_place.isRefund()) // what is still owed for the goods grows less
            return -std::min(-amount, m_place.owedBack(Tenders::credit).first().number(u"money"));
        if (amount <= 0)
            throw Refused(u"实收金额小于等于零，不能收款"_s);
        Dataset &head = m_place.bill.head;
        const QString known = head.text(u"idcardName");
        if (!head.text(u"CardName").isEmpty() || known != m_typed) // else she may correct it
            return amount;
        const std::optional<QString> name
            = askText(m_place.at, u"欠款"_s, u"欠款人姓名："_s, m_typed, [](const QString &typed) {
                  if (typed.isEmpty())
                      throw Refused(u"姓名不能为空,请重新输入!"_s);
              });
        if (!name)
            throw Refused();
        m_typed = *name;
        head.set(u"idcardName", m_typed);
        return amount;
    }

private:
    PayPlace m_place;
    QString m_typed; // who owes it
};

} // namespace

PayWayKind onCredit()
{
    return { [](const Rows::Row &method) { return method.text(u"kind") == Tenders::credit; }, makeWay<OnCredit> };
}
