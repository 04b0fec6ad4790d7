#include "client/retail/checkout/PayWay.h"

#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/SoldBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/checkout/CardDialogs.h"
#include "client/retail/checkout/PhoneDialogs.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

bool isRefund(const PayableBill &bill) { return bill.head.text(u"djlx") == u"814"; }

// What the refunded sale has taken in this way, and not yet given back.
Rows owedBack(const PayPlace &place, const QString &kind)
{
    const Rows owed = place.session.database().run(
        u"select * from owed_back(:slip) where jsfsid = book_of(:kind) order by money desc"_s,
        { { u"slip"_s, place.bill.lines.text(u"sale_xiaoph") }, { u"kind"_s, kind } });
    if (owed.isEmpty())
        throw Refused(u"原单没有用这种方式付款，或者已经退完，请选择其他收款方式!"_s);
    return owed;
}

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
        const Rows owed = owedBack(m_place, m_kind);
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
        if (amount < 0 && isRefund(m_place.bill)) // what is still owed for the goods grows less
            return -std::min(-amount, owedBack(m_place, Tenders::credit).first().number(u"money"));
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

// By phone. The order stands in the database whatever happens here, so it is looked up there.
class ByPhone : public PayWay
{
public:
    ByPhone(const Rows::Row &, const PayPlace &place)
        : m_place(place)
    {
    }

    double take(double amount) override
    {
        const Session &session = m_place.session;
        const QString provider = paymentProvider(session, isRefund(m_place.bill) ? origin() : QString());
        if (PaymentGateway(session, provider).merchant().isEmpty())
            throw Refused(u"移动支付商户号不允许为空!"_s);
        if (isRefund(m_place.bill) && m_place.bill.refundedSale.isEmpty())
            throw Refused(u"退款原单号不能为空,请重新退款!"_s);
        if (!isRefund(m_place.bill) && amount <= 0)
            throw Refused(u"正常销售移动支付不能为负数,请重新结账!"_s);
        return isRefund(m_place.bill) ? -std::min(-amount, owed(-amount)) : amount;
    }

    void collect(double amount) override
    {
        m_place.prepare();
        const PayableBill &bill = m_place.bill;
        const int result = isRefund(bill)
            ? TFrmWXPayRefund(m_place.at, m_place.session, bill.lshh(), bill.refundedSale, origin(), amount).exec()
            : TFrmWXPay(m_place.at, m_place.session, bill.lshh(), bill.djbh(), amount).exec();
        if (result == QDialog::Accepted)
            return;
        if (!isRefund(bill))
            throw Refused(u"支付失败,请重新支付!"_s
                + (isPaidByPhone(m_place.session, bill.lshh())
                        ? u"\n还不知道顾客是否已经付款。可以改用其他方式收款，手机付的钱会自动退还。"_s
                        : QString()));
        throw Refused(isPaidByPhone(m_place.session, bill.lshh())
                ? u"退款已经提交，还没有结果。系统会继续处理，请不要再用其他方式退款"_s
                : u"取消退款"_s);
    }

    void leave() override
    {
        Database &database = m_place.session.database();
        const Rows rows = database.run(
            u"select * from mobile_order(:lshh) where state = '已付'"_s, { { u"lshh"_s, m_place.bill.lshh() } });
        if (rows.isEmpty())
            return;
        const MobileOrder order(rows.first());
        if (order.money < 0)
            throw Refused(u"%1 元已经退到顾客的手机，请按“确定”完成退货"_s.arg(formatted(-order.money)));
        if (!ask(m_place.at, u"顾客已用手机支付 %1 元。放弃收款，把钱退还顾客吗？"_s.arg(formatted(order.money))))
            throw Refused();
        database.call(u"give_back_mobile_order"_s, { { u"order_sn"_s, order.number } }); // the till sends it
    }

private:
    // What the provider can still give back; all of it for an older sale, of which nobody knows.
    double owed(double wanted) const
    {
        const Rows rows = m_place.session.database().run(uR"(
            select max(money) as paid, sum(money) as owed from DAT_MobilePayOrder
            where order_sn = :origin or (origin = :origin and state <> '未付' and lshh <> :lshh))"_s,
            { { u"origin"_s, origin() }, { u"lshh"_s, m_place.bill.lshh() } });
        const Rows::Row order = rows.first();
        if (order.number(u"paid") <= 0)
            return wanted;
        if (order.number(u"owed") <= 0)
            throw Refused(u"原单没有用这种方式付款，或者已经退完，请选择其他收款方式!"_s);
        return order.number(u"owed");
    }

    // The provider knows the order that was paid; of an older sale, its number.
    QString origin() const
    {
        const Rows paid = m_place.session.database().run(
            u"select order_sn from DAT_MobilePayOrder where djbh = :djbh and money > 0 and state = '入账'"_s,
            { { u"djbh"_s, m_place.bill.refundedSale } });
        return paid.isEmpty() ? m_place.bill.refundedSale : paid.first().text(u"order_sn");
    }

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

template <const QString &kind> bool has(const Rows::Row &method) { return method.text(u"kind") == kind; }

// The first that fits.
const QList<Kind> kinds{ { isMobile, make<ByPhone> }, { has<Tenders::storedValue>, make<ByCard> },
    { has<Tenders::points>, make<ByCard> }, { has<Tenders::credit>, make<Credit> } };

} // namespace

std::unique_ptr<PayWay> makePayWay(const Rows::Row &method, const PayPlace &place)
{
    for (const Kind &kind : kinds)
        if (kind.fits(method))
            return kind.make(method, place);
    return {};
}
