#include "client/retail/checkout/MobilePayment.h"

#include "client/shell/Session.h"
#include "platform/widgets/Guard.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

MobileOrder orderOf(Session &session, const QString &serial, double money, const QString &origin)
{
    const Rows rows = session.database().run(
        u"select * from mobile_order(:lshh) where order_sn is not null"_s, { { u"lshh"_s, serial } });
    if (!rows.isEmpty())
        return MobileOrder(rows.first());
    MobileOrder order;
    order.provider = paymentProvider(session, origin);
    order.money = money;
    order.origin = origin;
    return order;
}

} // namespace

MobilePayment::MobilePayment(Session &session, const QString &serial, double money, const QString &origin)
    : MobilePayment(session, orderOf(session, serial, money, origin))
{
    m_serial = serial;
    if (!m_order.number.isEmpty() && m_order.money != money) {
        m_order.money = money;
        open(); // refuses: the one that is open has to be decided first
    }
}

MobilePayment::MobilePayment(Session &session, const MobileOrder &order)
    : m_session(session)
    , m_order(order)
    , m_gateway(session, order.provider)
{
    m_next.setSingleShot(true);
    QObject::connect(&m_next, &QTimer::timeout, &m_next, [this] { ask(); });
}

// The same order again, or the next one after a refusal.
void MobilePayment::open()
{
    const Rows rows = m_session.database().call(u"open_mobile_order"_s,
        { { u"lshh"_s, m_serial }, { u"money"_s, m_order.money }, { u"PayName"_s, m_order.provider },
            { u"username"_s, m_session.user().name }, { u"origin"_s, m_order.origin } });
    m_order = MobileOrder(rows.first());
}

void MobilePayment::pay(const QString &code)
{
    open();
    send(m_gateway.pay(m_order, code));
}

void MobilePayment::giveBack()
{
    if (!m_serial.isEmpty())
        open();
    send(m_gateway.giveBack(m_order));
}

void MobilePayment::ask() { send(m_gateway.ask(m_order)); }

void MobilePayment::send(const ServiceCall &call)
{
    m_next.stop();
    callService(&m_next, call, [this, call, turn = ++m_turn](const TParcel &reply) {
        if (turn == m_turn)
            hear(m_gateway.read(m_order, call, reply));
    });
}

void MobilePayment::hear(const PaymentGateway::Heard &heard)
{
    if (m_session.database().isBusy()) // a statement that takes long
        return QTimer::singleShot(100ms, &m_next, [this, heard] { hear(heard); });
    const bool isWritten = guarded(nullptr, [&] {
        m_order.state = m_session.database()
                            .call(u"hear_mobile_order"_s,
                                { { u"order_sn"_s, m_order.number }, { u"said"_s, heard.said },
                                    { u"Pay_Order_sn"_s, heard.number }, { u"PayChannel"_s, heard.channel },
                                    { u"message"_s, heard.text } })
                            .first()
                            .value(0)
                            .toString();
    });
    if (m_order.state == u"待付" || !isWritten)
        m_next.start(2s);
    if (m_order.state == u"待付" && m_order.money < 0 && heard.isUnknown)
        giveBack(); // it never arrived; the same number is the same refund
    if (onHeard)
        onHeard(heard);
}
