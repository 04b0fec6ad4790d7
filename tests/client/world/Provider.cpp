#include "tests/client/world/Provider.h"

using namespace Qt::StringLiterals;

namespace {

// The outer code is 200 even for a refusal; the inner one tells how it went.
QByteArray said(const QString &code, const QJsonObject &data = {})
{
    const QJsonObject business{ { u"result_code"_s, code }, { u"data"_s, data } };
    return QJsonDocument(QJsonObject{ { u"msg_code"_s, u"200"_s },
                             { u"result_data"_s, QJsonObject{ { u"biz_response"_s, business } } } })
        .toJson();
}

} // namespace

Provider::Provider()
{
    m_web.answer = [this](const QString &function, const QJsonObject &question) { return answer(function, question); };
}

qint64 Provider::held() const
{
    qint64 held = 0;
    for (const Transfer &each : m_transfers)
        held += each.mood == Ready ? each.money : 0;
    return held;
}

qint64 Provider::left(const QString &payment) const
{
    qint64 left = 0;
    // A refund counts before it is confirmed, so the same money can't go back twice: 1000 paid and
    // 600 still on the way back leave 400.
    for (const Transfer &each : m_transfers)
        left += each.payment == payment && (each.mood == Ready || each.money < 0) ? each.money : 0;
    return left;
}

std::optional<QByteArray> Provider::answer(const QString &function, const QJsonObject &question)
{
    const QString payment = question.value(u"client_sn"_s).toString(),
                  refund = question.value(u"refund_request_no"_s).toString();
    const bool isRefund = !refund.isEmpty(), isQuestion = function.endsWith(u"query"_s);
    const QString number = isRefund ? refund : payment, sum = isRefund ? u"refund_amount"_s : u"total_amount"_s;
    if (mood == Deaf)
        return QByteArray();
    // A repeated number moves no money again; it gets the state of the first transfer.
    if (!isQuestion && !m_transfers.contains(number)) {
        const qint64 money = question.value(sum).toString().toLongLong();
        if (mood == Refusing || (isRefund && money > left(payment)))
            return said(u"FAIL"_s);
        // With Mute the money has moved and the answer alone is lost, hence Ready.
        m_transfers[number] = { payment, isRefund ? -money : money, mood == Mute ? Ready : mood };
    }
    if (mood == Mute)
        return QByteArray();
    const auto transfer = m_transfers.find(number);
    if (transfer == m_transfers.end())
        return said(u"ORDER_NOT_EXIST"_s);
    if (mood == Ready && (transfer->mood == Slow || isRefund))
        transfer->mood = Ready;
    return said(u"SUCCESS"_s,
        { { isRefund ? u"refund_request_no"_s : u"client_sn"_s, number }, { u"trade_no"_s, u"T"_s + number },
            { sum, QString::number(std::abs(transfer->money)) },
            { u"order_status"_s,
                transfer->mood != Ready ? u"CREATED"_s
                    : isRefund          ? u"REFUNDED"_s
                                        : u"PAID"_s } });
}
