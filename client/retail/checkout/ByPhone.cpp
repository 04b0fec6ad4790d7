#include "client/retail/checkout/PayWay.h"

#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/SoldBill.h"
#include "client/retail/checkout/PhoneDialogs.h"
#include "client/shell/PaymentService.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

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
        if (!isPaidByPhone(session, m_place.bill.serial())) // else it goes on with that
            requirePayments(session);
        const QString provider = paymentProvider(session, m_place.isRefund() ? origin() : QString());
        if (PaymentGateway(session, provider).merchant().isEmpty())
            throw Refused(u"移动支付商户号不允许为空!请在系统管理的“收钱吧支付设置”里填写"_s);
        if (m_place.isRefund() && m_place.bill.refundedSale.isEmpty())
            throw Refused(u"退款原单号不能为空,请重新退款!"_s);
        if (!m_place.isRefund() && amount <= 0)
            throw Refused(u"正常销售移动支付不能为负数,请重新结账!"_s);
        return m_place.isRefund() ? -std::min(-amount, owed(-amount)) : amount;
    }

    void collect(double amount) override
    {
        m_place.prepare();
        const PayableBill &bill = m_place.bill;
        const int result = m_place.isRefund()
            ? TFrmWXPayRefund(m_place.at, m_place.session, bill.serial(), bill.refundedSale, origin(), amount).exec()
            : TFrmWXPay(m_place.at, m_place.session, bill.serial(), bill.number(), amount).exec();
        if (result == QDialog::Accepted)
            return;
        if (!m_place.isRefund())
            throw Refused(u"支付失败,请重新支付!"_s
                + (isPaidByPhone(m_place.session, bill.serial())
                        ? u"\n还不知道顾客是否已经付款。可以改用其他方式收款，手机付的钱会自动退还。"_s
                        : QString()));
        throw Refused(isPaidByPhone(m_place.session, bill.serial())
                ? u"退款已经提交，还没有结果。系统会继续处理，请不要再用其他方式退款"_s
                : u"取消退款"_s);
    }

    void leave() override
    {
        Database &database = m_place.session.database();
        const Rows rows = database.run(
            u"select * from mobile_order(:lshh) where state = '已付'"_s, { { u"lshh"_s, m_place.bill.serial() } });
        if (rows.isEmpty())
            return;
        const MobileOrder order(rows.first());
        if (order.money < 0)
            throw Refused(u"%1 元已经退到顾客的手机，请按“确定”完成退货"_s.arg(asMoney(-order.money)));
        if (!ask(m_place.at, u"顾客已用手机支付 %1 元。放弃收款，把钱退还顾客吗？"_s.arg(asMoney(order.money))))
            throw Refused();
        database.call(u"give_back_mobile_order"_s, { { u"order_sn"_s, order.number } }); // the till sends it
    }

private:
    // What the provider can still give back; all of it for an older sale, of which nobody knows.
    double owed(double wanted) const
    {
        const Rows rows = m_place.session.database().run(uR"(
            select max(money) as paid, sum(money) as owed,
                   bool_or(money < 0 and state in ('待付', '已付') and lshh <> '') as is_waiting from DAT_MobilePayOrder
            where order_sn = :origin or (origin = :origin and state <> '未付' and lshh <> :lshh))"_s,
            { { u"origin"_s, origin() }, { u"lshh"_s, m_place.bill.serial() } });
        const Rows::Row order = rows.first();
        if (order.number(u"paid") <= 0)
            return wanted;
        if (order.value(u"is_waiting").toBool())
            throw Refused(u"这张小票有一笔手机退款还没有结果，完成以后才能再退"_s);
        if (order.number(u"owed") <= 0)
            throw Refused(u"原单没有用这种方式付款，或者已经退完，请选择其他收款方式!"_s);
        return order.number(u"owed");
    }

    QString origin() const { return paidOrder(m_place.session, m_place.bill.refundedSale); }

    PayPlace m_place;
};

} // namespace

PayWayKind byPhone()
{
    return { [](const Rows::Row &method) { return method.text(u"IsNo_MobilePay") == u"是"; }, makeWay<ByPhone> };
}
