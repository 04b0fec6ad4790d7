#include "client/retail/checkout/PaymentGateway.h"

#include "client/shell/PaymentService.h"
#include "client/shell/Secrets.h"
#include "client/shell/Session.h"

#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const QString service = u"VZ_PayNew"_s;
constexpr auto patience = 10s, patienceWithQuestions = 5s;

QString yuan(double money) { return QString::number(std::abs(money), 'g', 15); }
QString fen(double money) { return QString::number(qRound64(std::abs(money) * 100)); }

TParcel joined(TParcel request, const TParcel &more)
{
    for (const Goods &goods : more)
        request.set(goods.name, goods.value());
    return request;
}

// Whether an answer speaks of this order. It may leave out what we know anyway.
bool isAbout(const QJsonObject &answer, QStringView number, const QString &order, QStringView amount, double money)
{
    const QString said = answer.value(number).toString();
    const QJsonValue sum = answer.value(amount);
    return (said.isEmpty() || said == order)
        && (sum.isUndefined() || sum.isNull() || std::abs(sum.toVariant().toDouble() - money) < 0.001);
}

const QString ofAnother = u"支付平台的应答不是这笔订单的"_s;

QJsonObject objectIn(const TParcel &reply, QStringView name)
{
    return QJsonDocument::fromJson(reply.text(name).toUtf8()).object();
}

} // namespace

MobileOrder::MobileOrder(const Rows::Row &row)
    : number(row.text(u"order_sn"))
    , state(row.text(u"state"))
    , provider(row.text(u"PayName"))
    , origin(row.text(u"origin"))
    , sale(row.text(u"djbh"))
    , money(row.number(u"money"))
{
}

QString paidOrder(const Session &session, const QString &sale)
{
    const Rows paid = session.database().run(
        u"select order_sn from DAT_MobilePayOrder where djbh = :djbh and money > 0 and state = '入账'"_s,
        { { u"djbh"_s, sale } });
    return paid.isEmpty() ? sale : paid.first().text(u"order_sn");
}

QString paymentProvider(const Session &session, const QString &origin)
{
    const Rows paid = session.database().run(uR"(
        select PayName from DAT_MobilePayOrder where order_sn = :origin and PayName <> ''
        union all select PayName from DAT_MobilePayDetail where djbh = :origin and PayMoney > 0 and PayName <> ''
        limit 1)"_s,
        { { u"origin"_s, origin } });
    return paid.isEmpty() ? session.setting(u"支付设置"_s, u"商户支付类型设置"_s) : paid.first().text(u"PayName");
}

PaymentGateway::PaymentGateway(const Session &session, const QString &provider)
    : m_provider(provider)
    , m_user(session.user().name)
{
    placePayments(session);
    if (provider == u"收钱吧") {
        const Rows rows = session.database().run(
            u"select * from S_ConfigPay_shouqianba where clientid = :id"_s, { { u"id"_s, session.clientId() } });
        const Rows::Row till = rows.first();
        m_merchant = till.text(u"shouqianba_store_sn");
        m_account = { { u"terminal_sn"_s, till.text(u"shouqianba_terminal_sn") },
            { u"terminal_key"_s, deciphered(session, till.text(u"shouqianba_terminal_key")) } };
        m_till.set(u"device_id"_s, till.text(u"shouqianba_device_id"));
    } else {
        const Rows rows = session.database().run(
            u"select * from S_ConfigMobilePay where PayName = :name and PayType = '刷卡支付'"_s,
            { { u"name"_s, provider } });
        const Rows::Row shop = rows.first();
        m_merchant = shop.text(u"MerchantID");
        m_account = { { u"app_id"_s, shop.text(u"AppID") },
            { u"app_secret"_s, deciphered(session, shop.text(u"SecretKey")) } };
        m_till = { { u"store_id"_s, m_merchant }, { u"cashier_id"_s, shop.text(u"cashier_id") },
            { u"device_no"_s, QString() } };
    }
}

ServiceCall PaymentGateway::pay(const MobileOrder &order, const QString &code) const
{
    const TParcel all = joined(m_account, m_till);
    if (m_provider == u"收钱吧")
        return { .service = service,
            .function = u"shouqianba_pay"_s,
            .request = joined(all,
                { { u"client_sn"_s, order.number }, { u"total_amount"_s, fen(order.money) }, { u"dynamic_id"_s, code },
                    { u"subject"_s, u"零售POS收款"_s }, { u"operator"_s, m_user } }),
            .limit = patience };
    return { .service = service,
        .function = u"fbpay_order_pay"_s,
        .request = joined(all,
            { { u"merchant_order_sn"_s, order.number }, { u"auth_code"_s, code },
                { u"total_amount"_s, yuan(order.money) } }),
        .limit = patience };
}

ServiceCall PaymentGateway::giveBack(const MobileOrder &order) const
{
    if (m_provider == u"收钱吧")
        return { .service = service,
            .function = u"shouqianba_refund"_s,
            .request = joined(m_account,
                { { u"client_sn"_s, order.origin }, { u"refund_request_no"_s, order.number },
                    { u"refund_amount"_s, fen(order.money) }, { u"operator"_s, m_user } }),
            .limit = patience };
    return { .service = service,
        .function = u"fbpay_order_refund"_s,
        .request = joined(m_account,
            { { u"merchant_order_sn"_s, order.origin }, { u"merchant_refund_sn"_s, order.number },
                { u"refund_amount"_s, yuan(order.money) }, { u"cashier_id"_s, u"0"_s },
                { u"device_no"_s, QString() } }),
        .limit = patience };
}

ServiceCall PaymentGateway::ask(const MobileOrder &order) const
{
    const bool isRefund = order.money < 0;
    if (m_provider == u"收钱吧")
        return { .service = service,
            .function = u"shouqianba_query"_s,
            .request = joined(m_account,
                { { u"client_sn"_s, isRefund ? order.origin : order.number },
                    { u"refund_request_no"_s, isRefund ? order.number : QString() } }),
            .limit = patienceWithQuestions };
    return { .service = service,
        .function = isRefund ? u"fbpay_order_refund_query"_s : u"fbpay_order_query"_s,
        .request = joined(m_account, { { isRefund ? u"merchant_refund_sn"_s : u"merchant_order_sn"_s, order.number } }),
        .limit = patienceWithQuestions };
}

PaymentGateway::Heard PaymentGateway::read(
    const MobileOrder &order, const ServiceCall &call, const TParcel &reply) const
{
    const bool isRefund = order.money < 0, isQuestion = call.function.endsWith(u"query");
    if (m_provider == u"收钱吧") {
        const QJsonObject answer = objectIn(reply, u"result_data");
        const QJsonObject business = answer.value(u"biz_response"_s).toObject();
        const QJsonObject data = business.value(u"data"_s).toObject();
        const QString code = business.value(u"result_code"_s).toString();
        const QString status = data.value(u"order_status"_s).toString();
        if (reply.text(u"msg_code") != u"200" || business.isEmpty())
            return { .text = reply.text(u"msg_info") + answer.value(u"error_message"_s).toString() };
        if (!isAbout(data, isRefund ? u"refund_request_no" : u"client_sn", order.number,
                isRefund ? u"refund_amount" : u"total_amount", std::abs(order.money) * 100))
            return { .text = ofAnother };
        Heard heard{ .said = u"等待"_s,
            .number = data.value(u"trade_no"_s).toString(),
            .channel = data.value(u"payway_name"_s).toString(),
            .text = business.value(u"error_message"_s).toString() };
        if (isRefund ? status == u"REFUNDED" || status == u"PARTIAL_REFUNDED" : status == u"PAID")
            heard.said = u"已付"_s;
        else if (!isQuestion && (code == u"PAY_FAIL" || code == u"REFUND_FAIL" || code == u"FAIL"))
            heard.said = u"未付"_s;
        heard.isUnknown = isQuestion && code != u"SUCCESS";
        return heard;
    }
    const QJsonObject answer = objectIn(reply, u"msg_info"), data = answer.value(u"data"_s).toObject();
    if (answer.isEmpty())
        return { .text = reply.text(u"msg_info") };
    if (!isAbout(data, isRefund ? u"merchant_refund_sn" : u"merchant_order_sn", order.number,
            isRefund ? u"refund_amount" : u"total_amount", std::abs(order.money)))
        return { .text = ofAnother };
    const QString status = data.value(isRefund ? u"refund_status"_s : u"order_status"_s).toString().toUpper();
    const bool isHeard = answer.value(u"result_code"_s).toInt() == 200;
    Heard heard{ .said = isQuestion ? u"等待"_s : u"未付"_s,
        .number = data.value(data.contains(u"refund_sn"_s) ? u"refund_sn"_s : u"order_sn"_s).toString(),
        .channel = simulationNote(service).isEmpty() ? QString() : u"模拟支付"_s, // else this provider names none
        .text = answer.value(u"result_message"_s).toString(),
        .isUnknown = isQuestion && !isHeard };
    if (isHeard && status == (isRefund ? u"REFUND_SUCCESS" : u"SUCCESS"))
        heard.said = u"已付"_s;
    else if (isHeard && status == (isRefund ? u"REFUND_PROCESSING" : u"USERPAYING"))
        heard.said = u"等待"_s;
    return heard;
}
