#include "client/retail/checkout/CheckoutDialog.h"

#include "client/retail/bill/Refusals.h"
#include "client/retail/checkout/ShownCard.h"
#include "client/shell/LowestRate.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QShortcut>

using namespace Qt::StringLiterals;

namespace {

constexpr QSize dialogSize(720, 578); // also where letters are large
constexpr int bandHeight = 112;
constexpr int edge = 24;

// It was typed where an amount belongs.
QString refusalOf(const QString &code)
{
    if (code.size() > longestBarcode) // the customer has held out the phone too early
        return u"这是付款码，不是金额。手机付款请先按“确定”，再扫描付款码！"_s;
    return u"这里要填写金额，刚才扫入的是条码 %1，请重新填写！商品请收款后再扫描"_s.arg(code);
}

} // namespace

TLs_Pos_ShouKuan::TLs_Pos_ShouKuan(QWidget *at, Session &session, PayableBill &bill, CustomerDisplay &display)
    : Dialog(at, u"收款结帐"_s)
    , m_session(session)
    , m_bill(bill)
    , m_display(display)
    , m_tenders(bill.tenders, bill.sum(u"ysje"), bill.sum(u"sshje"))
    , m_posting(session, m_bill)
{
    if (!bill.refundedSale.isEmpty())
        m_tenders.setRefund(bill.head.number(u"sshje"), bill.head.number(u"yhje"));
    findWays();
    setFixedSize(dialogSize);
    setEdges(0);
    makeGrid();
    auto *const middle = new QVBoxLayout;
    middle->setContentsMargins(edge, look::windowEdge, edge, look::windowEdge);
    middle->setSpacing(10);
    middle->addWidget(makeChoice());
    middle->addWidget(m_remark);
    middle->addWidget(m_grid, 1);
    middle->addWidget(makeResults());
    content()->setSpacing(0);
    content()->addWidget(makeBand());
    content()->addLayout(middle, 1);

    m_confirm = addButton(u"确定(&Z)"_s, [this] { pay(); });
    QPushButton *const cancel = addCancel();
    for (QPushButton *const button : { m_confirm, cancel }) {
        button->setFixedSize(138, look::checkoutButton);
        button->setAutoDefault(false);
    }
    m_confirm->setDefault(true);
    const auto goTo = [this](int key, QWidget *field) {
        connect(new QShortcut(key, this), &QShortcut::activated, field, // and what is typed replaces its text
            [field] { field->setFocus(Qt::ShortcutFocusReason); });
    };
    goTo(Qt::Key_F6, m_wayField);
    goTo(Qt::Key_F7, m_rebateField);
    acceptScans(this, [this](const QString &typed) {
        if (typed.contains(u'.') || typed.size() > longestBarcode) // a sum, or a payment code
            return true;
        if (!isShownCard(this, m_session, m_bill, typed))
            m_remark->setText(u"扫描的条码收款后处理"_s);
        return false;
    });
    showAmounts();
    if (m_tenders.due() == 0 && bill.tenders.locate({ { u"kind"_s, Tenders::cash } })) { // it doesn't matter how
        m_wayField->setCurrentIndex(bill.tenders.currentRow());
        m_way = m_wayField->text();
    }
    m_wayField->setFocus(Qt::ShortcutFocusReason);
}

// --- its parts ---

QWidget *TLs_Pos_ShouKuan::makeBand()
{
    auto *const band = new QWidget;
    band->setProperty("band", true);
    band->setFixedHeight(bandHeight);
    auto *const columns = new QHBoxLayout(band);
    columns->setContentsMargins(edge, 0, edge, 0);
    auto *const small = new QGridLayout;
    small->setHorizontalSpacing(look::buttonGap);
    small->setContentsMargins(0, edge, 0, edge);
    columns->addLayout(small);
    const auto add = [&](int row, const QString &name) {
        QLabel *const value = look::makeLabel(u"0.00"_s, look::Text::TillValue);
        small->addWidget(look::makeLabel(name, look::Text::TillLabel), row, 0);
        small->addWidget(value, row, 1, Qt::AlignRight);
        return value;
    };
    add(0, u"应收金额:"_s)->setText(asMoney(m_tenders.listed()));
    m_roundOff = add(1, u"抹零:"_s);
    columns->addStretch();
    columns->addWidget(look::makeLabel(u"实收金额:"_s, look::Text::TillLabel));
    columns->addWidget(m_due = look::makeLabel({}, look::Text::AmountToCollect));
    return band;
}

QWidget *TLs_Pos_ShouKuan::makeChoice()
{
    m_wayField = new ChoiceField(u"cbb_shkfs"_s);
    QStringList methods;
    for (int row = 0; row < m_bill.tenders.count(); ++row)
        methods += m_bill.tenders.textAt(row, u"RowID") + u'-' + m_bill.tenders.textAt(row, u"jsfsmch");
    m_wayField->setValues(methods);
    m_wayField->setCurrentIndex(-1);
    m_wayField->setFixedSize(190, 38);
    m_rebateField = new NumberField(u"yhje"_s);
    m_rebateField->setText(asMoney(m_tenders.rebate()));
    m_rebateField->setReadOnly(!m_session.mayDo(m_bill.function, u"20004"_s));
    m_rebateField->setFixedSize(120, 38);
    for (QWidget *const field : { static_cast<QWidget *>(m_wayField), static_cast<QWidget *>(m_rebateField) }) {
        look::setText(field, look::Text::TillLabel);
        field->setForegroundRole(QPalette::Text);
        field->installEventFilter(this);
    }
    m_remark = look::makeLabel({}, look::Text::Note);

    auto *const choice = new QWidget;
    auto *const row = new QHBoxLayout(choice);
    row->setContentsMargins({});
    row->setSpacing(look::labelGap);
    row->addWidget(look::makeLabel(u"收款方式(F6)"_s, look::Text::TillLabel));
    row->addWidget(m_wayField);
    row->addStretch();
    row->addWidget(look::makeLabel(u"优惠金额(F7):"_s, look::Text::TillLabel));
    row->addWidget(m_rebateField);
    return choice;
}

void TLs_Pos_ShouKuan::makeGrid()
{
    m_grid = new Grid;
    m_grid->setSize(Grid::Size::Checkout);
    m_grid->setFooter(false);
    m_grid->setPostsWhenLeft(false);
    m_grid->setAlwaysMarked(true);
    m_grid->setColumns({ { .field = u"RowID"_s, .title = u"行号"_s, .width = 60 },
        { .field = u"jsfsmch"_s, .title = u"收款方式"_s, .width = 160 },
        { .field = u"shkje"_s, .title = u"收款金额"_s, .width = 150, .format = u"0.00"_s, .editable = true },
        { .field = u"sshje"_s, .title = u"实收金额"_s, .width = 150, .format = u"0.00"_s },
        { .field = u"moling"_s, .title = u"抹零&优惠"_s, .width = 128, .format = u"0.00"_s } });
    m_grid->setDataset(&m_bill.tenders);
    m_grid->textColour = [this](int row, const QString &field) {
        const bool isAmount = field == u"shkje" || field == u"sshje" || field == u"moling";
        if (isAmount && m_bill.tenders.valueAt(row, field).toDouble() == 0)
            return look::inkOff;
        return field == u"sshje" ? QColor(Qt::darkGreen) : QColor();
    };
    m_bill.tenders.onScanned = [this](const QString &code) {
        soon(this, [this, code] { // the amount stays as it was, and is asked for again
            tell(this, refusalOf(code));
            m_grid->setFocus();
            m_grid->editCell();
        });
    };
    m_bill.tenders.onTyped = [this](const QString &column, const QVariant &typed) { return takeTyped(column, typed); };
    m_grid->onEnter = [this](const QString &) {
        if (askForTheRest())
            return true;
        settleTenders();
        m_confirm->setFocus();
        return true;
    };
}

QWidget *TLs_Pos_ShouKuan::makeResults()
{
    auto *const results = new QWidget;
    auto *const row = new QHBoxLayout(results);
    row->setContentsMargins({});
    row->setSpacing(look::fieldGap);
    results->setFixedHeight(64);
    row->addWidget(look::makeLabel(u"收款金额"_s, look::Text::TillLabel));
    row->addWidget(m_tendered = look::makeLabel({}, look::Text::Amount));
    row->addStretch();
    row->addWidget(look::makeLabel(u"找       零"_s, look::Text::TillLabel));
    row->addWidget(m_change = look::makeLabel({}, look::Text::AmountToCollect));
    m_change->setObjectName(u"change"_s);
    m_change->setForegroundRole(QPalette::Link);
    return results;
}

void TLs_Pos_ShouKuan::showAmounts()
{
    m_due->setText(asMoney(m_tenders.due()));
    m_roundOff->setText(asMoney(m_tenders.roundOff()));
    m_tendered->setText(asMoney(m_tenders.tendered()));
    const bool isGiven = m_tenders.tendered() != 0;
    m_change->setText(asMoney(isGiven ? m_tenders.change() : 0));
}

void TLs_Pos_ShouKuan::showEvent(QShowEvent *event)
{
    Dialog::showEvent(event);
    m_display.show(u"初始", formatted(m_tenders.paid()));
    m_display.show(u"应收", formatted(m_tenders.paid()));
}

int TLs_Pos_ShouKuan::exec()
{
    std::exception_ptr lost; // he would pay without what his bill has earned
    guarded(this, [&, this] { // before the cashier can pay
        try {
            offerRewards();
        } catch (const ConnectionLost &) {
            lost = std::current_exception();
        }
    });
    if (lost)
        std::rethrow_exception(lost);
    return Dialog::exec();
}

// Enter in an amount only ends the typing.
void TLs_Pos_ShouKuan::keyPressEvent(QKeyEvent *event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter)
        Dialog::keyPressEvent(event);
}

// Bills above an amount bring a rebate; of several, the last one found counts.
void TLs_Pos_ShouKuan::offerRewards()
{
    if (!m_session.isOn(u"零售控制"_s, u"启用满一定金额优惠促销"_s))
        return;
    const bool asks = m_session.isOn(u"零售控制"_s, u"满一定金额优惠促销结果是否提示并可以选择"_s);
    Values bill = m_session.context();
    bill.set({ { u"lshh"_s, m_bill.serial() }, { u"djbh"_s, m_bill.number() } });
    const Rows rewards = m_session.database().run(uR"(
        select r.* from (select distinct youxj from Retail_Promotion_MeetMoney) p
        cross join lateral SPRetail_Promotion_MeetMoney(lshh => :lshh, djbh => :djbh, youxj => p.youxj, fdbs => :fdbs, mkbh => :mkbh) r
        order by p.youxj)"_s,
        bill);
    for (const Rows::Row reward : rewards) {
        const double paid = m_tenders.paid(),
                     money = std::clamp(reward.number(u"lscx_yhje"), std::min(paid, 0.0),
                         std::max(paid, 0.0)); // what came back may have paid for nearly all
        if (money == 0
            || (asks && money > 0
                && !ask(this, reward.text(u"Remark"), { .buttons = Question::OkCancel, .yesIsDefault = true })))
            continue;
        m_tenders.setRebate(money);
        m_rebateField->setText(formatted(m_tenders.rebate()));
        m_remark->setText(reward.text(u"Remark"));
    }
    showAmounts();
}

// --- ways to pay ---

void TLs_Pos_ShouKuan::findWays()
{
    for (const Rows::Row method : m_bill.ways)
        if (std::unique_ptr<PayWay> way
            = makePayWay(method, { this, m_session, m_bill, [this] { m_posting.prepare(m_tenders); } }))
            m_ways[method.text(u"jsfsid")] = std::move(way);
}

double TLs_Pos_ShouKuan::takeWith(const QString &method, double amount, double (PayWay::*take)(double))
{
    const auto way = m_ways.find(method);
    return way == m_ways.end() || amount == 0 ? amount : (*way->second.*take)(amount);
}

void TLs_Pos_ShouKuan::forEachWay(const std::function<void(PayWay &way, double amount)> &work)
{
    const Dataset &tenders = m_bill.tenders;
    for (int row = 0; row < tenders.count(); ++row) {
        const double amount = tenders.valueAt(row, u"sshje").toDouble();
        const auto way = m_ways.find(tenders.textAt(row, u"jsfsid"));
        if (amount != 0 && way != m_ways.end())
            work(*way->second, amount);
    }
}

// Only a whole number or name of the list counts: a sum that is typed here too early chooses nothing.
int TLs_Pos_ShouKuan::chosenWay() const
{
    const QString typed = m_wayField->text();
    for (int way = 0; way < m_wayField->count(); ++way) {
        const QString text = m_wayField->itemText(way);
        if (QStringList{ text, text.section(u'-', 0, 0), text.section(u'-', 1) }.contains(typed))
            return way;
    }
    return -1;
}

QString TLs_Pos_ShouKuan::methodNumbered(const QString &number) const
{
    const Dataset &tenders = m_bill.tenders;
    for (int row = 0; row < tenders.count(); ++row)
        if (tenders.textAt(row, u"RowID") == number)
            return tenders.textAt(row, u"jsfsid");
    return {};
}

void TLs_Pos_ShouKuan::requireWay()
{
    const bool isEmpty = m_wayField->text().isEmpty();
    m_wayField->setCurrentIndex(chosenWay());
    if (m_wayField->currentIndex() >= 0)
        return;
    m_wayField->clearEditText();
    m_wayField->setFocus();
    QStringList ways;
    for (int way = 0; way < m_wayField->count(); ++way)
        ways += m_wayField->itemText(way).replace(u'-', u" = "_s);
    throw Refused((isEmpty ? u"收款方式不能为空,请重新填写!"_s : u"收款方式填写错误,请重新填写！"_s)
        + u"\n请填写编号："_s + ways.join(u"，"_s));
}

void TLs_Pos_ShouKuan::takeChosenWay()
{
    requireWay();
    m_way.clear();
    const QString way = m_wayField->text(), method = methodNumbered(way.section(u'-', 0, 0));
    const double open = m_tenders.openFor(method);
    double taken = 0;
    try {
        taken = takeWith(method, open, &PayWay::take);
    } catch (const Refused &) {
        m_wayField->setCurrentIndex(-1);
        throw;
    }
    m_tenders.choose(method, taken);
    showAmounts();
    if (taken == 0 && open != 0) { // another way, then
        m_wayField->setCurrentIndex(-1);
        return m_wayField->setFocus();
    }
    m_way = way;
    m_remark->clear();
    m_grid->setFocus();
    m_grid->setCurrentField(u"shkje"_s);
    m_grid->editCell();
}

std::optional<QVariant> TLs_Pos_ShouKuan::takeTyped(const QString &column, const QVariant &typed)
{
    const QString text = typed.toString().trimmed(), number = typedNumber(text);
    if (number.isNull() && !text.isEmpty())
        throw Refused(u"请输入数字"_s);
    const double given = number.toDouble();
    if (column != u"shkje")
        return given;
    m_tenders.checkSign(m_bill.tenders.text(u"jsfsmch"), given);
    return takeWith(m_bill.tenders.text(u"jsfsid"), given, &PayWay::change);
}

// A card or voucher has paid a part, or cash has given back one: the next way is asked for. True when there is a rest.
bool TLs_Pos_ShouKuan::askForTheRest()
{
    const double rest = -m_tenders.change();
    const bool isRefund = m_tenders.due() < 0, isCash = m_bill.tenders.text(u"kind") == Tenders::cash;
    if (isRefund ? rest >= 0 : isCash || rest <= 0)
        return false;
    showAmounts();
    sayRest();
    m_wayField->setCurrentIndex(-1);
    m_wayField->setFocus();
    return true;
}

void TLs_Pos_ShouKuan::sayRest()
{
    const double rest = -m_tenders.change();
    const bool isRefund = m_tenders.due() < 0, isOpen = isRefund ? rest < 0 : rest > 0;
    m_remark->setText(
        isOpen ? (isRefund ? u"还要退 %1 元"_s : u"还差 %1 元"_s).arg(asMoney(std::abs(rest))) : QString());
}

void TLs_Pos_ShouKuan::settleTenders()
{
    requireWay();
    if (m_bill.tenders.isEditing())
        m_bill.tenders.post(); // with what stands in the open cell
    try {
        m_tenders.settle();
    } catch (const FieldRefused &) {
        m_grid->setFocus();
        showAmounts();
        throw;
    }
    showAmounts();
    m_display.show(u"找零", asMoney(m_tenders.change()));
}

void TLs_Pos_ShouKuan::checkRebate(double rebate)
{
    m_session.database().call(u"check_rebate"_s, { { u"lshh"_s, m_bill.serial() }, { u"rebate"_s, rebate } });
    const double rate = (m_tenders.paid() - rebate) / m_tenders.listed() * 100;
    if (rebate > m_tenders.rebate() && rounded(rate) < lowestRate(m_session)
        && !supervisorAllows(this, m_session, m_bill.function,
            u"优惠 %1 元，应收 %2 元"_s.arg(asMoney(rebate), asMoney(m_tenders.listed())), Leave::Discount))
        throw Refused(u"折扣低于设定折扣,不准优惠!"_s);
}

void TLs_Pos_ShouKuan::takeRebate()
{
    if (!m_rebateField->isModified())
        return;
    const QString typed = m_rebateField->text(), number = typedNumber(typed);
    if (number.isNull() || isScannedCode(typed)) {
        m_rebateField->setText(formatted(m_tenders.rebate()));
        throw Refused(number.isNull() ? u"优惠金额填写错误,请重新填写！"_s : refusalOf(typed));
    }
    const double rebate = number.toDouble();
    try {
        if (rebate <= m_tenders.paid()) // else nobody could allow it
            checkRebate(rebate);
    } catch (const Refused &) {
        m_rebateField->setText(formatted(m_tenders.rebate()));
        throw;
    }
    m_tenders.setRebate(rebate);
    m_rebateField->setText(formatted(rebate));
    showAmounts();
    m_tenders.tendered() == 0 ? m_remark->clear() : sayRest(); // no more of an offer that this rebate replaces
}

bool TLs_Pos_ShouKuan::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::KeyPress && (object == m_wayField || object == m_rebateField)) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key != Qt::Key_Return && key != Qt::Key_Enter)
            return false;
        if (object == m_wayField)
            guarded(
                this, [this] { takeChosenWay(); }, m_wayField);
        else
            m_wayField->setFocus(Qt::TabFocusReason); // what is typed replaces the way that was chosen before
        return true;
    }
    if (event->type() == QEvent::FocusOut && object == m_rebateField
        && static_cast<QFocusEvent *>(event)->reason() != Qt::ActiveWindowFocusReason)
        guarded(
            this, [this] { takeRebate(); }, m_rebateField);
    return Dialog::eventFilter(object, event);
}

// --- taking the money ---

void TLs_Pos_ShouKuan::pay()
{
    if (m_isPaying)
        return;
    const QScopedValueRollback paying(m_isPaying, true);
    takeRebate(); // its field may still have the focus
    requireWay();
    if (m_wayField->text() != m_way)
        takeChosenWay();
    settleTenders();
    forEachWay([](PayWay &way, double amount) { way.collect(amount); });
    try {
        m_posting.post(m_tenders);
    } catch (const Refused &) { // another way may do
        m_wayField->setFocus(Qt::ShortcutFocusReason);
        throw;
    }
    accept();
}

// Nobody leaves a bill of which it isn't known whether it was paid.
void TLs_Pos_ShouKuan::reject()
{
    guarded(this, [this] {
        if (m_posting.isUncertain() && m_posting.isPosted())
            return accept();
        for (const auto &way : m_ways)
            way.second->leave();
        Dialog::reject();
    });
}
