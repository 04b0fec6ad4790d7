#include "client/retail/checkout/PayWay.h"

#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "platform/widgets/Dialog.h"

using namespace Qt::StringLiterals;

namespace {

// Its window is still to come.
class NotYet : public PayWay
{
public:
    NotYet(const Rows::Row &method, const PayPlace &)
        : m_name(method.text(u"jsfsmch"))
    {
    }

    double take(double) override { throw Refused(u"“%1”收款功能尚未开放，请选择其他收款方式。"_s.arg(m_name)); }

private:
    QString m_name;
};

// Somebody must owe it: the member, or whoever is named.
class Credit : public PayWay
{
public:
    Credit(const Rows::Row &, const PayPlace &place)
        : m_place(place)
    {
    }

    double take(double amount) override
    {
        if (amount <= 0)
            throw Refused(u"实收金额小于等于零，不能收款"_s);
        Dataset &head = m_place.bill.head;
        if (!head.text(u"CardName").isEmpty() || !head.text(u"idcardName").isEmpty())
            return amount;
        const std::optional<QString> name
            = askText(m_place.at, u"欠款"_s, u"欠款人姓名："_s, {}, [](const QString &typed) {
                  if (typed.isEmpty())
                      throw Refused(u"姓名不能为空,请重新输入!"_s);
              });
        if (!name)
            throw Refused();
        head.set(u"idcardName", *name);
        return amount;
    }

private:
    PayPlace m_place;
};

struct Kind
{
    bool (*fits)(const Rows::Row &method);
    std::unique_ptr<PayWay> (*make)(const Rows::Row &method, const PayPlace &place);
};

template <class Way> std::unique_ptr<PayWay> make(const Rows::Row &method, const PayPlace &place)
{
    return std::make_unique<Way>(method, place);
}

bool isMobile(const Rows::Row &method) { return method.text(u"IsNo_MobilePay") == u"是"; }

template <const QString &id> bool has(const Rows::Row &method) { return method.text(u"jsfsid") == id; }

// The first that fits.
const QList<Kind> kinds{ { isMobile, make<NotYet> }, { has<Tenders::storedValue>, make<NotYet> },
    { has<Tenders::points>, make<NotYet> }, { has<Tenders::credit>, make<Credit> } };

} // namespace

std::unique_ptr<PayWay> makePayWay(const Rows::Row &method, const PayPlace &place)
{
    for (const Kind &kind : kinds)
        if (kind.fits(method))
            return kind.make(method, place);
    return {};
}
