#include "client/retail/checkout/CardDialogs.h"

#include "client/shell/CardPassword.h"
#include "client/shell/GoodsScan.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "client/shell/Speech.h"
#include "platform/data/Dataset.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

class CardDialog : public Dialog
{
public:
    CardDialog(QWidget *at, Session &session, const QString &title, const QString &heading, double due,
        const QList<FieldSpec> &amounts)
        : Dialog(at, title)
        , m_session(session)
        , m_due(due)
        , m_form(new FieldForm(QList<FieldSpec>{ { .name = u"CardCode"_s, .caption = u"会员卡号:"_s, .width = 2 },
                                   { .name = u"CardName"_s, .caption = u"会员名称:"_s, .readOnly = true },
                                   { .name = u"SexID"_s, .caption = u"性别:"_s, .readOnly = true },
                                   { .name = u"PhoneNumber"_s, .caption = u"联系电话:"_s, .readOnly = true } }
                  + amounts,
              FieldForm::Dialog))
        , m_password(new FieldForm(
              { { .name = u"mima"_s, .caption = u"卡密码:"_s, .width = 2, .required = true } }, FieldForm::Dialog))
        , m_hint(look::makeLabel({}, look::Text::Note))
    {
        takeKnownScans(
            this, [this](const QString &code) { takeCard(code); },
            [&session](const QString &code) { return isCard(session, code); });
        static_cast<QLineEdit *>(m_password->field(u"mima")->widget())->setEchoMode(QLineEdit::Password);
        m_password->hide();
        content()->addWidget(look::makeLabel(heading, look::Text::Heading));
        content()->addWidget(m_form);
        content()->addWidget(m_password);
        content()->addWidget(m_hint);
        m_confirm = addConfirm(u"确 定"_s, [this] {
            fields().collect();
            if (fields().text(u"CardCode").isEmpty())
                refuse(u"CardCode", u"会员卡号不能为空!"_s);
            check();
            checkPassword();
        });
        addCancel(u"取 消"_s);
        fields().onLeave = [this](Field &field, bool changed) {
            if (changed && field.name() == u"CardCode")
                findCard(field.text());
            else if (changed)
                amountTyped(field);
        };
        for (FieldGroup *const group : { &fields(), &m_password->fields() })
            group->onKey = [this](Field &, const QKeyEvent &key) {
                if (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter)
                    return false;
                m_confirm->setFocus();
                return true;
            };
        const auto setRows = [](QWidget *form, qsizetype rows) {
            form->setFixedHeight(int(rows) * look::dialogStep + 3 * look::dialogEdge);
        };
        setRows(m_form, 1 + (3 + amounts.size() + 1) / 2); // two beside each other
        setRows(m_password, 1);
        setMinimumWidth(560);
        fields().focusFirst();
    }

    CardPayment payment() const { return m_payment; }

protected:
    FieldGroup &fields() { return m_form->fields(); }
    double number(QStringView field) { return fields().text(field).toDouble(); }
    double held(QStringView column) const { return rounded(m_card.value(column).toDouble()); }
    [[noreturn]] void refuse(QStringView field, const QString &text)
    {
        fields().focus(*fields().field(field));
        throw Refused(text);
    }

    virtual void offer() = 0; // the card is known: how much it can pay. Throws when it can't.
    virtual void check() = 0; // what is to be paid; sets the payment
    virtual void amountTyped(Field &) { }

    Session &m_session;
    const double m_due;
    CardPayment m_payment;

private:
    // Instead of the one before, whatever has the focus.
    void takeCard(const QString &code)
    {
        Field &card = *fields().field(u"CardCode");
        fields().focus(card);
        card.restate(code);
        card.setModified(true);
        m_confirm->setFocus();
    }

    // Whatever becomes of it, nothing of the card before stays.
    void findCard(const QString &typed)
    {
        m_card = {};
        m_payment = {};
        m_password->hide();
        fields().setValues(
            { { u"CardName"_s, QString() }, { u"SexID"_s, QString() }, { u"PhoneNumber"_s, QString() } });
        if (typed.isEmpty())
            return;
        Dataset found(m_session.database());
        found.open(uR"(
            select * from Base_Info_Card where beactive = '是' and IsNo_blocked <> '是' and (CardCode = upper(:typed) or PhoneNumber = :typed)
            order by CardCode = upper(:typed) desc, CardName)"_s,
            { { u"typed"_s, typed } });
        if (found.isEmpty())
            throw Refused(u"记录数为零,请重新查找"_s);
        if (!pickRecord(this, m_session, found, u"Card_jifen_Manage"_s, u"会员卡积分管理"_s, typed)) // a family's phone
            throw Refused();
        m_card = found.values();
        try {
            offer();
        } catch (const Refused &) {
            m_card = {};
            throw;
        }
        fields().setValues(m_card);
        m_payment.cardId = m_card.value(u"CardID").toString();
        if (auto *const amount = qobject_cast<QLineEdit *>(focusWidget()))
            amount->selectAll(); // what is typed replaces what is proposed
        if (!asksPassword())
            return;
        m_password->fields().setText(u"mima", {});
        m_password->show();
        adjustSize();
        m_password->fields().focusFirst();
        say(u"请输入密码"_s);
    }

    bool asksPassword() const { return m_card.value(u"AskPassword").toString() == u"是"; }

    void checkPassword()
    {
        if (!asksPassword() || cardPasswordFits(m_session, windowTitle(), m_card, m_password->fields().text(u"mima")))
            return;
        say(u"密码错误，请重新输入"_s);
        m_password->fields().setText(u"mima", {});
        m_password->fields().focusFirst();
        throw Refused(u"密码错误，请重新输入!"_s);
    }

    void say(const QString &text)
    {
        if (m_session.isOn(u"零售控制"_s, u"收银语音播报"_s))
            speak(this, text, [this] { m_hint->setText(u"语音播报失败！"_s); });
    }

    FieldForm *m_form, *m_password;
    QLabel *m_hint;
    QPushButton *m_confirm;
    Values m_card;
};

class TLs_pos_czk : public CardDialog
{
public:
    TLs_pos_czk(QWidget *at, Session &session, double due)
        : CardDialog(at, session, u"储值卡管理"_s, u"请刷储值卡"_s, due,
            { { .name = u"ye"_s, .caption = u"卡上余额:"_s, .kind = FieldSpec::Number, .readOnly = true },
                { .name = u"jifen"_s, .caption = u"积分:"_s, .kind = FieldSpec::Number, .readOnly = true },
                { .name = u"czkje"_s, .caption = u"刷卡金额:"_s, .kind = FieldSpec::Number } })
    {
    }

private:
    void offer() override
    {
        const double left = held(u"ye");
        fields().setText(u"czkje", u"0.00"_s);
        if (left <= 0)
            throw Refused(u"卡上余额为零，请用现金结账!"_s);
        if (left < m_due
            && !ask(this, u"卡上余额不足,是否余额加现金方式结账?"_s,
                { .buttons = Question::OkCancel, .yesIsDefault = true }))
            throw Refused(u"卡余额不足,请充值或者用现金结账!"_s);
        fields().setText(u"czkje", asMoney(std::min(left, m_due)));
    }

    void check() override
    {
        m_payment.money = rounded(number(u"czkje"));
        if (m_payment.money > held(u"ye"))
            refuse(u"czkje", u"余额不足,刷卡金额不能大于储值卡余额!"_s);
        if (m_payment.money == 0)
            refuse(u"czkje", u"刷卡金额不能为零,请改用别的收款方式结账!"_s);
        if (m_payment.money < 0) // the card would be loaded
            refuse(u"czkje", u"刷卡金额不能为负数,请重新填写!"_s);
    }
};

class TLs_pos_jfdx : public CardDialog
{
public:
    TLs_pos_jfdx(QWidget *at, Session &session, double due)
        : CardDialog(at, session, u"积分兑现管理"_s, u"请刷积分卡"_s, due,
            { { .name = u"jifen"_s, .caption = u"当前积分:"_s, .kind = FieldSpec::Number, .readOnly = true },
                { .name = u"rate"_s, .caption = u"兑现扣率:"_s, .kind = FieldSpec::Number, .readOnly = true },
                { .name = u"dx_jifen"_s, .caption = u"兑现积分:"_s, .kind = FieldSpec::Number },
                { .name = u"jfdxje"_s, .caption = u"兑现金额:"_s, .kind = FieldSpec::Number, .readOnly = true } })
        , m_rate(session.numberSetting(u"零售控制"_s, u"积分兑现扣率"_s, 100))
    {
        if (m_rate <= 0)
            throw Refused(u"积分兑现扣率必须大于零，请先在系统设置里更正"_s);
        fields().setText(u"rate", asMoney(m_rate));
    }

private:
    // Whole cents, and not more than the points are worth.
    double worth(double points) const
    {
        const double cents = points / m_rate * 100;
        return std::trunc(cents + std::copysign(1e-6, cents)) / 100;
    }

    void show(double points)
    {
        const double money = worth(points);
        fields().setText(u"jfdxje", asMoney(money));
        fields().setText(u"dx_jifen", formatted(rounded(money * m_rate)));
    }

    void offer() override
    {
        const double held = this->held(u"jifen"), needed = rounded(m_due * m_rate);
        show(0);
        if (held <= 0)
            throw Refused(u"卡上积分不足，请用现金结账"_s);
        if (held < needed
            && !ask(this, u"卡上积分不足,是否积分加现金方式结账?"_s,
                { .buttons = Question::OkCancel, .yesIsDefault = true }))
            throw Refused(u"卡积分不足,请用现金结款!"_s);
        show(std::min(held, needed));
    }

    void amountTyped(Field &field) override
    {
        const double points = rounded(field.text().toDouble());
        if (points > held(u"jifen"))
            throw Refused(u"兑现积分大于会员积分,请检查后重试!"_s);
        if (points < 0)
            throw Refused(u"兑现积分不能为负数,请检查后重试!"_s);
        show(points);
    }

    void check() override
    {
        m_payment.points = rounded(number(u"dx_jifen"));
        m_payment.money = rounded(number(u"jfdxje"));
        if (m_payment.points > held(u"jifen"))
            refuse(u"CardCode", u"会员兑现积分不能大于当前会员卡积分!"_s);
        if (m_payment.money == 0)
            refuse(u"dx_jifen", u"兑现积分不能为零!"_s);
        if (m_payment.money < 0)
            refuse(u"dx_jifen", u"兑现积分不能为负数!"_s);
    }

    const double m_rate;
};

template <class Kind> std::optional<CardPayment> payWith(QWidget *at, Session &session, double due)
{
    Kind dialog(at, session, due);
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.payment()) : std::nullopt;
}

} // namespace

std::optional<CardPayment> payWithMoney(QWidget *at, Session &session, double due)
{
    return payWith<TLs_pos_czk>(at, session, due);
}

std::optional<CardPayment> payWithPoints(QWidget *at, Session &session, double due)
{
    return payWith<TLs_pos_jfdx>(at, session, due);
}
