#include "client/retail/checkout/PhoneDialogs.h"

#include "client/shell/Session.h"
#include "client/shell/Speech.h"
#include "platform/data/Format.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QApplication>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

constexpr int patience = 10; // questions; then the cashier may do something else

// A provider that refuses the question itself says what to put right: a terminal that isn't activated, say.
QString whyUnknown(const PaymentGateway::Heard &heard) { return heard.text.isEmpty() ? u"没有应答"_s : heard.text; }

} // namespace

PhoneDialog::PhoneDialog(
    QWidget *at, const QString &title, Session &session, const QString &serial, double money, const QString &origin)
    : Dialog(at, title)
    , m_payment(session, serial, money, origin)
    , m_session(session)
    , m_hint(look::makeLabel({}, look::Text::Total))
    , m_log(new MemoField(u"log"_s))
{
    m_payment.onHeard = [this](const PaymentGateway::Heard &heard) { hear(heard); };
    m_hint->setWordWrap(true);
    m_hint->setMinimumWidth(520);
    m_log->setReadOnly(true);
    m_log->hide();
    const MobileOrder &order = m_payment.order();
    if (order.state == u"已付") // by an earlier try
        soon(this, [this] { accept(); });
    else if (!order.number.isEmpty())
        m_payment.ask(); // first what became of it
}

QLabel *PhoneDialog::addLine(const QString &label, const QString &value)
{
    auto *const line = new QHBoxLayout;
    line->setSpacing(look::labelGap);
    line->addWidget(look::makeLabel(label, look::Text::TillLabel));
    QLabel *const text = look::makeLabel(value, look::Text::TillValue);
    line->addWidget(text);
    line->addStretch();
    content()->addLayout(line);
    return text;
}

void PhoneDialog::addButtons()
{
    content()->addWidget(m_hint);
    content()->addWidget(m_log);
    for (QPushButton *const button : { addCancel(u"取消"_s), addButton(u"显示/隐藏"_s, [this] {
                                          m_log->setVisible(m_log->isHidden());
                                          adjustSize();
                                      }) })
        button->setAutoDefault(false); // the Enter of a scanner must not cancel
    if (const QString note = simulationNote(u"VZ_PayNew"_s); !note.isEmpty())
        content()->addWidget(look::makeLabel(note, look::Text::Note));
}

void PhoneDialog::hint(const QString &text, bool isWrong)
{
    m_hint->setText(text);
    look::setText(m_hint, isWrong ? look::Text::Wrong : look::Text::Total);
}

void PhoneDialog::log(const QString &text) { m_log->appendPlainText(text); }

void PhoneDialog::hear(const PaymentGateway::Heard &heard)
{
    const MobileOrder &order = m_payment.order();
    log(u"第%1次：%2 %3 %4"_s.arg(++m_asked).arg(order.number, order.state, heard.text));
    const QString money = formatted(std::abs(order.money));
    if (order.state == u"已付") {
        say((order.money < 0 ? u"退款成功，%1元"_s : u"收款成功，%1元"_s).arg(money));
        return accept();
    }
    if (order.state == u"未付")
        say(order.money < 0 ? u"退款失败"_s : u"支付失败"_s);
    undecided(heard);
    if (order.state == u"待付" && m_asked > patience)
        hint(u"还没有结果。可以取消，系统会继续查询；没有入账的钱自动退还。"_s, true);
}

void PhoneDialog::say(const QString &text)
{
    if (m_session.isOn(u"支付设置"_s, u"移动支付语音播报"_s))
        speak(qApp, text, [] {}); // the dialog may be gone before the sound is there
}

// --- paying ---

TFrmWXPay::TFrmWXPay(QWidget *at, Session &session, const QString &serial, const QString &number, double money)
    : PhoneDialog(at, u"岚拓移动支付"_s, session, serial, money)
    , m_code(new TextField(u"edtUserQrCode"_s))
{
    content()->addWidget(look::makeLabel(u"欢迎使用<%1>支付"_s.arg(m_payment.order().provider), look::Text::Heading));
    m_number = addLine(u"小票号:"_s, m_payment.order().number.isEmpty() ? number : m_payment.order().number);
    addLine(u"总计:"_s, asMoney(money) + u"元"_s);
    content()->addWidget(look::makeLabel(u"请扫描顾客付款码>>   "_s, look::Text::TillLabel));
    content()->addWidget(m_code);
    const bool isAsking = !m_payment.order().number.isEmpty();
    hint(isAsking ? u"正在查询上一次付款的结果....."_s : u"欢迎光临......"_s);
    addButtons();
    m_code->setReadOnly(isAsking);
    m_code->setFocus();
    connect(m_code, &QLineEdit::returnPressed, this, [this] {
        guarded(
            this, [this] { takeCode(); }, m_code);
    });
}

void TFrmWXPay::takeCode()
{
    if (m_code->isReadOnly())
        return;
    const QString code = m_code->text();
    if (code.isEmpty())
        throw Refused(u"付款码不能为空"_s);
    m_payment.pay(code);
    m_number->setText(m_payment.order().number);
    m_code->setReadOnly(true);
    hint(u"请用户输入支付密码....."_s);
}

void TFrmWXPay::undecided(const PaymentGateway::Heard &heard)
{
    const bool isRefused = m_payment.order().state == u"未付";
    if ((isRefused || heard.isUnknown) && m_code->isReadOnly()) { // another code may do
        m_code->setReadOnly(false);
        m_code->setText({});
        m_code->setFocus();
    }
    if (isRefused)
        hint(u"支付失败--%1。请重新扫描付款码"_s.arg(heard.text), true);
    else if (heard.said.isEmpty())
        hint(whyUnknown(heard) + u"，正在再次查询，请不要重复收款"_s, true);
    else
        hint(heard.isUnknown ? u"请扫描付款码"_s : u"请用户输入支付密码....."_s);
}

// --- giving back ---

TFrmWXPayRefund::TFrmWXPayRefund(
    QWidget *at, Session &session, const QString &serial, const QString &sale, const QString &origin, double money)
    : PhoneDialog(at, u"岚拓移动支付退款"_s, session, serial, money, origin)
{
    const Rows paid
        = session.database().run(u"select sshje from retmast where djbh = :djbh"_s, { { u"djbh"_s, sale } });
    content()->addWidget(look::makeLabel(u"欢迎使用岚拓移动支付退款"_s, look::Text::Heading));
    addLine(u"原票号:"_s, sale);
    addLine(u"原实收金额:"_s, asMoney(paid.first().number(u"sshje")));
    addLine(u"退款金额:"_s, asMoney(-money) + u"元"_s);
    content()->addWidget(look::makeLabel(u"注意：退款自动退到购买时使用的微信或支付宝账户里"_s, look::Text::Note));
    m_confirm = addButton(u"支付"_s, [this] { giveBack(); });
    m_confirm->setProperty("mainCommand", true);
    m_confirm->setAutoDefault(false);
    m_confirm->setEnabled(m_payment.order().number.isEmpty());
    addButtons();
    setFocus(); // an Enter while the provider is asked, or after its refusal, neither sends nor cancels
    m_confirm->setFocus();
}

void TFrmWXPayRefund::giveBack()
{
    m_payment.giveBack();
    setFocus();
    m_confirm->setEnabled(false);
    hint(u"退款中....."_s);
}

void TFrmWXPayRefund::undecided(const PaymentGateway::Heard &heard)
{
    if (m_payment.order().state == u"未付") {
        hint(u"退款失败--%1"_s.arg(heard.text), true);
        m_confirm->setEnabled(true);
    } else if (heard.said.isEmpty()) {
        hint(whyUnknown(heard) + u"，正在再次查询"_s, true);
    }
}
