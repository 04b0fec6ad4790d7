#include "client/retail/checkout/OpenPayments.h"

#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/OpenBillNote.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/TillSettings.h"
#include "client/retail/checkout/Receipts.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QScopedValueRollback>
#include <QWidget>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

OpenPayments::OpenPayments(QWidget *at, Session &session, const TillSettings &settings, Receipts &receipts)
    : mayAsk([at] { return at->isVisible(); })
    , say([at](const QString &text) { tellSoon(at, text, nullptr, Sign::Info); })
    , m_at(at)
    , m_session(session)
    , m_settings(settings)
    , m_receipts(receipts)
{
    const auto look = [this] { guarded(m_at, [this] { this->look(); }); };
    soon(&m_clock, look);
    QObject::connect(&m_clock, &QTimer::timeout, &m_clock, [this, look] {
        if (!QApplication::activeModalWidget() && !m_session.database().isBusy())
            look();
    });
    m_clock.start(30s);
}

// Also those of this computer's other tills, while no client is open that would see to them.
Query OpenPayments::openOnes() const
{
    return { uR"(
        select * from open_mobile_orders
        where ktid = upper(:ktid) or ktid = any (string_to_array(:tills, ' ')) and not exists (
            select from pg_locks join pg_database d on d.oid = database
            where d.datname = current_database() and locktype = 'advisory'
                and (classid::bigint << 32 | objid::bigint) = hashtextextended('till ' || ktid, 0)))"_s,
        { { u"ktid"_s, m_settings.tillId }, { u"tills"_s, m_settings.tills.join(u' ') } } };
}

Rows OpenPayments::open() const
{
    const Query all = openOnes();
    return m_session.database().run(all.sql, all.values);
}

bool OpenPayments::isUndecided() const
{
    for (const Rows::Row row : open())
        if (row.text(u"todo") == u"再问")
            return true;
    return false;
}

void OpenPayments::look()
{
    const bool mayAskNow = !m_isEnding && !QApplication::activeModalWidget() && mayAsk(); // a checkout finishes its own
    for (const Rows::Row row : open()) {
        const QString todo = row.text(u"todo");
        if (todo == u"再问")
            follow(MobileOrder(row));
        else if (todo == u"退回")
            giveBack(row.text(u"order_sn"));
        else if (todo == u"入账" && !m_postponed.contains(row.text(u"order_sn")) && mayAskNow
            && !OpenBillNote::isOnScreen(row.text(u"lshh")))
            finish(row);
    }
}

// A payment is asked for once and then again with the next look; a refund until it has arrived.
void OpenPayments::follow(const MobileOrder &order)
{
    if (m_followed.contains(order.number))
        return;
    const auto payment = m_followed[order.number] = std::make_shared<MobilePayment>(m_session, order);
    payment->onHeard = [this, known = std::weak_ptr(payment)](const PaymentGateway::Heard &) {
        const MobileOrder &order = known.lock()->order();
        if (order.state == u"待付" && order.money < 0)
            return;
        if (order.state == u"入账")
            say(u"已把 %1 元退还顾客的手机（小票 %2）"_s.arg(asMoney(-order.money), order.sale));
        soon(&m_clock, [this, known, number = order.number, isNews = order.state == u"已付"] {
            if (!known.expired()) // else it is followed anew
                m_followed.erase(number);
            if (isNews)
                guarded(m_at, [this] { look(); });
        });
    };
    payment->ask();
}

void OpenPayments::giveBack(const QString &number)
{
    const Rows rows = m_session.database().call(u"give_back_mobile_order"_s, { { u"order_sn"_s, number } });
    if (const MobileOrder order(rows.first()); order.state == u"待付")
        follow(order);
}

void OpenPayments::finish(const Rows::Row &row)
{
    const MobileOrder order(row);
    const QString serial = row.text(u"lshh");
    m_postponed += order.number;
    if (order.money < 0) {
        tell(m_at, u"退货单 %1：%2 元已经退到顾客的手机，现在完成入账。"_s.arg(order.sale, asMoney(-order.money)),
            Sign::Info);
        return post(serial);
    }
    if (!isAsPaidByPhone(m_session, serial)) {
        tell(m_at,
            u"小票 %1：顾客已用手机支付 %2 元，但付款以后商品有变化，不能入账。现在把钱退还顾客。"_s.arg(
                order.sale, asMoney(order.money)),
            Sign::Info);
        return giveBack(order.number);
    }
    const std::optional<bool> isFinished = askOrLeave(m_at,
        u"小票 %1：顾客已用手机支付 %2 元，但还没有入账。\n点“是”完成收款，点“否”把钱退还顾客。"_s.arg(
            order.sale, asMoney(order.money)),
        { .yesIsDefault = true }); // goods can still come back; money that is gone can't
    if (isFinished == true)
        post(serial);
    else if (isFinished == false)
        giveBack(order.number);
}

void OpenPayments::post(const QString &serial)
{
    PayableBill bill(m_session.database(), serial);
    BillPosting(m_session, bill).postPrepared();
    m_session.database().runAside(
        { u"select SBP_ls_pos_RefundClear(:clientid, :lshh, lshh_hj => '', ktid => :ktid, fdbs => :fdbs)"_s,
            { { u"clientid"_s, m_session.clientId() }, { u"lshh"_s, serial }, { u"ktid"_s, m_settings.tillId },
                { u"fdbs"_s, m_session.branch().id } } });
    m_receipts.handOut(findBill(m_session, serial), say);
    onPosted();
}

// The provider doesn't give it back, or nothing is left that it could pay for.
void OpenPayments::settleByHand(const QString &number, const QString &payment)
{
    const Rows answers
        = m_session.database().run(u"select message from DAT_MobilePayOrder where origin = :number and message <> ''"_s,
            { { u"number"_s, number } });
    if (ask(m_at,
            u"%1 的移动支付不能自动处理。%2\n请与顾客和支付平台结清。已经结清了吗？"_s.arg(
                payment, answers.first().text(u"message"))))
        m_session.database().call(
            u"settle_mobile_order"_s, { { u"order_sn"_s, number }, { u"username"_s, m_session.user().name } });
}

void OpenPayments::endShift()
{
    m_postponed.clear();
    m_followed.clear(); // each is asked for once more, also one that has just been given up
    const QList<Rows> answers = m_session.database().runTogether({ openOnes(),
        { u"select * from DAT_MobilePayOrder where ktid = upper(:ktid) and state = '未付' and message = '超时未付' "
          "and CreateDateTime > now() - interval '1 day'"_s,
            { { u"ktid"_s, m_settings.tillId } } } });
    const Rows late = answers.last();
    if (answers.first().isEmpty() && late.isEmpty())
        return;
    for (const Rows::Row row : late)
        follow(MobileOrder(row));
    const QDeadlineTimer patience(10s);
    for (look(); !m_followed.empty() && !patience.hasExpired(); look()) { // the cashier may have decided something
        const QScopedValueRollback ending(m_isEnding, true);
        Progress progress(m_at, u"正在核对移动支付..."_s);
        while (!patience.hasExpired()) {
            const QDeadlineTimer pause(2s);
            progress.waitFor([&] { return m_followed.empty() || patience.hasExpired(); });
            if (!isUndecided())
                break;
            progress.waitFor([&] { return pause.hasExpired(); });
            look();
        }
    }
    QStringList left;
    for (const Rows::Row row : open()) {
        const QString payment = u"小票 %1：%2 元"_s.arg(row.text(u"djbh"), asMoney(row.number(u"money")));
        if (row.text(u"todo") == u"人工")
            settleByHand(row.text(u"order_sn"), payment);
        else
            left += payment;
    }
    if (!left.isEmpty())
        tell(m_at, u"还有移动支付没有结果，下次打开收款时继续处理：\n"_s + left.join(u'\n'));
}
