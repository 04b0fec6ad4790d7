#include "client/retail/screen/BillScreen.h"

#include "client/promotions/kinds/DailyRules.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/checkout/ShownCard.h"
#include "client/retail/screen/BuyerIdentity.h"
#include "client/retail/screen/CashierLock.h"
#include "client/retail/screen/LookupDialogs.h"
#include "client/shell/GoodsScan.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "platform/data/Soon.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QApplication>
#include <QCloseEvent>
#include <QLabel>
#include <QScopedValueRollback>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

static constexpr int lowerHeight = 158; // of the line that is being typed
// No counts of lost answers: this bill is over, and the next one hasn't begun, also when its receipt is there already;
// or others have brought goods onto it.
static constexpr int isDone = -1, isHandedOut = -2, hasNews = -3;

BillScreen::BillScreen(Session &session, const BillScreenKind &kind)
    : m_session(session)
    , m_kind(kind)
    , m_settings(readTillSettings(session, m_kind.profile))
    , m_definition(session, m_kind.profile.type)
    , m_head(session, m_settings, m_definition)
    , m_lines(session, m_kind.profile, m_settings, m_definition, m_head, m_counter)
    , m_shift(session, m_settings)
    , m_note(m_settings)
    , m_receipts(this, session, m_settings, m_definition.type())
    , m_display(m_settings, [this](const QString &text) { warnSoon(text); })
    , m_commands(this)
    , m_headFields(new FieldGroup(this))
{
    m_lostAnswers = session.database().lostAnswers();
    setProperty("fillsWindow", true);
    setProperty("beforeClosing", u"这张单可先按 F10 挂账保留。"_s);
    takeScans(
        this, [this](const QString &code) { takeScan(code); },
        [this](const QString &code) { return isArticle(code) || isCard(m_session, code); });
    m_next.setSingleShot(true);
    connect(&m_next, &QTimer::timeout, this, [this] { enterWaiting(); });
    listen();
    guarded(this, [this] {
        if (const QString said = m_note.whatBecameOfIt(m_session); !said.isEmpty())
            warnSoon(said);
    });
    openBill();
    addCommands();
    makeGrid();

    auto *const goods = new QWidget; // all but the head
    auto *const rows = new QVBoxLayout(goods);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    auto *const below = new QWidget;
    below->setMaximumHeight(lowerHeight);
    auto *const lower = new QHBoxLayout(below);
    lower->setContentsMargins({});
    lower->setSpacing(0);
    lower->addWidget(makeLineFields(), 1);
    if (!m_kind.results.isEmpty()) {
        lower->addWidget(look::makeLine(Qt::Vertical));
        lower->addWidget(makeResults());
    }
    auto *const all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(makeToolBar());
    all->addWidget(makeHeadFields());
    all->addWidget(goods, 1);
    rows->addWidget(m_grid, 50); // a low screen takes from all three
    rows->addWidget(makeTotals(), 17);
    rows->addWidget(below, 32);
    rows->addWidget(look::makeLine(Qt::Horizontal));
    rows->addWidget(makeKeys());
    goods->setVisible(m_definition.hasLines());
    addLineMenu();
    applyRights();

    m_head.row().onTyped = [this](const QString &column, const QVariant &typed) -> std::optional<QVariant> {
        m_typedOver.set(column, m_head.row().text(column));
        return typed;
    };
    m_lines.rows().onScanned = [this](const QString &code) { soon(this, [this, code] { takeScan(code); }); };
    m_lines.rows().onTyped = [this](const QString &column, const QVariant &typed) { return takeCell(column, typed); };
    connect(&m_lines.rows(), &Dataset::opened, this, [this] {
        if (m_lostAnswers == hasNews)
            m_lostAnswers = m_session.database().lostAnswers();
        showTotals();
    });
    connect(&m_lines.rows(), &Dataset::rowsRemoved, this, [this] { showTotals(); });
    connect(&m_clock, &QTimer::timeout, this, [this] { m_headFields->setText(u"ontime", m_session.time()); });
    m_clock.start(1000);
    guarded(this, [this] { startDay(); });
    m_display.show(u"初始", u"0.00"_s);
}

void BillScreen::listen()
{
    m_counter.hint = [this](const QString &text) { hint(text); };
    m_counter.warn = [this](const QString &text) { warnSoon(text); };
    m_counter.showAhead = [this](const BillTotals &totals) {
        showTotals(totals);
        m_grid->paintAhead();
    };
    m_counter.ask = [this](const QString &text) { return ask(this, text, { .buttons = Question::OkCancel }); };
    m_counter.mayDo = [this](const QString &operation) { return mayDo(operation); };
    m_counter.allowsDiscount = [this](const QString &what) {
        return supervisorAllows(this, m_session, m_kind.function, what, Leave::Discount);
    };
    m_counter.mayReturn = [this](const Returned &goods) { return mayReturn(goods); };
    m_counter.choose
        = [this](const LineChoice &choice) { return chooseForLine(this, m_session, choice, m_lines.rows()); };
    m_counter.show = [this](QStringView item, const QString &value) { m_display.show(item, value); };
}

void BillScreen::openBill()
{
    m_lines.open(m_head.begin());
    m_note.drop();
    m_note.show(m_head.serial());
    m_shift.begin(m_head.number());
    m_head.shift = m_shift.number();
}

void BillScreen::startDay()
{
    if (refreshDailyRules(m_session))
        hint(u"会员日折扣方案刷新完成..."_s);
    if (m_session.database().recallTogether({ BillHead::cashier(m_session) }).first().isEmpty())
        warnSoon(u"登录人员校验错误"_s);
}

bool BillScreen::mayDo(const QString &operation) const { return m_session.mayDo(m_kind.function, operation); }

// Who loses her rights or her login meanwhile still ends this bill: the customer stands there with the goods.
bool BillScreen::mayEnd(const QString &operation) const { return m_mayEnd.contains(operation) || mayDo(operation); }

void BillScreen::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    showTotals();
}

// --- the end of the bill ---

void BillScreen::finish()
{
    if (!mayEnd(u"20009"_s))
        throw Refused(u"对不起，你没有收款权限"_s);
    const bool isReady = attempt([this] {
        catchUp();
        takeTyped();
        confirmSlipChange();
        requireBuyer(this, m_head.row(), m_lines.rows());
        storeHead();
        if (m_lines.rows().isEmpty())
            throw FieldRefused(u"spbh"_s, u"没有商品可以结帐！"_s);
        m_lines.settlePrices();
    });
    if (!isReady)
        return;
    const std::optional<QStringList> results = m_kind.finish(*this);
    if (!results) {
        m_head.row().reopen(); // others have written into it, and goods may come from other batches now
        m_lines.rows().refresh();
        beginLine();
        return;
    }
    showResults(*results);
    const auto dropCards = [this] {
        for (const QString &card : dropLateCards(m_session))
            warnSoon(u"会员卡 %1 是在上一单收款时扫描的，没有用上。\n下一位顾客的卡请重新扫描。"_s.arg(card));
    };
    dropCards();

    m_lostAnswers = isDone;
    const auto goOn = [this] {
        const Batches seen = batchesOf(m_lines.rows());
        const SoldBill bill(beginAfter(receiptOf(BillPlace::Open, m_head.serial())));
        if (const QString others = otherBatches(seen, bill); !others.isEmpty())
            warnSoon(others);
        handOut(bill);
        if (const QString second = takenMeanwhile(m_session, m_settings); !second.isEmpty())
            warnSoon(second);
    };
    const bool isNext = attempt([&] { afterPayment(goOn); });
    dropCards(); // also those shown while the receipt was asked about
    if (isNext)
        focusAfterCheckout();
}

// Answers what is asked for the receipt of the bill that is over. The customer gets it also when no other bill can
// begin.
QList<Rows> BillScreen::beginAfter(const QList<Query> &receipt)
{
    const QString serial = m_head.serial();
    try {
        return begin(receipt);
    } catch (const ConnectionLost &) {
        throw;
    } catch (...) {
        if (m_head.serial() == serial && std::exchange(m_lostAnswers, isHandedOut) != isHandedOut)
            if (const SoldBill bill = findBill(m_session, serial); !bill.head.isEmpty())
                handOut(bill);
        throw;
    }
}

void BillScreen::handOut(const SoldBill &bill)
{
    m_receipts.handOut(bill, [this](const QString &text) { warnSoon(text); });
}

// The server may have done what nobody has heard of: ended this bill, put its goods aside or brought others. A line
// that is still being made is stored once more.
void BillScreen::catchUp()
{
    const int lost = m_session.database().lostAnswers();
    if (lost == m_lostAnswers)
        return;
    const bool hadGoods = m_lines.totals().count > 0;
    m_lines.dropUnfinished();
    const bool isOwed = m_lostAnswers != isHandedOut; // the receipt
    if (!isOwed || m_lostAnswers == isDone || m_head.isOver()) {
        const QStringList scanned = m_waiting; // for the next customer
        if (const SoldBill bill = billFound(beginAfter(receiptAnywhere(m_head.serial())));
            isOwed && !bill.head.isEmpty())
            handOut(bill);
        m_waiting = scanned;
    } else if (m_lines.rows().isEditing()) {
        return; // and asked about again
    } else {
        m_head.catchUp();
        m_lines.open();
        if (hadGoods && m_lines.rows().isEmpty())
            forgetCustomer();
        if (const Values customer = std::exchange(m_returning, {}); !customer.isEmpty() && !m_lines.rows().isEmpty()) {
            welcomeBack(customer);
            m_lines.welcomeBack();
        }
    }
    m_lostAnswers = lost;
}

// The goods of a priced slip are on the screen again, to be changed.
void BillScreen::confirmSlipChange()
{
    if (m_head.oldSlip().isEmpty())
        return;
    const bool isClinic = m_kind.profile.prescribes;
    const std::optional<bool> isSure = askOrLeave(this,
        u"确定要修改零售划价单 %1 吗？\n点“确定”，现在的商品代替原单商品，小票号不变；点“取消”，放弃修改，清空当前单据明细！"_s
            .arg(m_head.oldSlip()),
        { .buttons = Question::OkCancel,
            .sign = isClinic ? Sign::Info : Sign::Warning,
            .title = isClinic ? QString() : u"警告"_s });
    if (!isSure) // with Esc nothing is lost
        throw Refused();
    if (*isSure)
        return;
    giveUpGoods();
}

void BillScreen::forgetCustomer()
{
    m_head.forgetCustomer();
    m_headFields->showRow();
    welcomeNext();
    m_head.store(); // a prescription is free again
    leavePayment();
}

void BillScreen::welcomeNext()
{
    m_late.clear();
    if (m_settings.asksSupervisorForEachReturn)
        m_mayReturn.clear();
    if (m_kind.onNext)
        m_kind.onNext(*this);
    hint(u"欢迎光临..."_s);
}

void BillScreen::welcomeBack(const Values &head, const QList<Query> &first)
{
    m_lostAnswers = hasNews; // should the server go before they are on the screen
    m_returning = head;
    if (!m_head.welcomeBack(head, first))
        warnSoon(cardLost(head.value(u"CardCode").toString()));
    m_returning = {};
}

// The money that may still come for the goods that were here isn't the next customer's: he gets another bill.
void BillScreen::leavePayment()
{
    if (m_lines.rows().isEmpty() && isPaidByPhone(m_session, m_head.serial()))
        begin();
}

QList<Rows> BillScreen::begin(const QList<Query> &questions)
{
    takeSettingsOfComputer(m_session, m_kind.profile, m_settings);
    QList<Rows> answers = m_head.next(questions);
    m_waiting.clear(); // now: the server may have been away
    m_lines.open(answers.takeLast());
    m_lostAnswers = m_session.database().lostAnswers();
    m_note.show(m_head.serial());
    showTotals();
    welcomeNext();
    return answers;
}

void BillScreen::showResults(const QStringList &texts)
{
    for (qsizetype i = 0; i < m_results.size(); ++i)
        m_results.at(i)->setText(texts.value(i));
    fitResults();
}

void BillScreen::focusAfterCheckout()
{
    const QString where = m_settings.focusAfterCheckout;
    FieldGroup *const fields = where.startsWith(u"mx") ? m_lineFields
        : where.startsWith(u"hz")                      ? m_headFields
                                                       : nullptr;
    if (Field *const field = fields ? fields->field(where.sliced(std::min<qsizetype>(3, where.size()))) : nullptr)
        fields->focus(*field);
    if (where == u"mx.spbh")
        beginLine();
}

// --- leaving ---

void BillScreen::closeEvent(QCloseEvent *event)
{
    if (!m_hasLeft && !m_isLeaving) {
        const QScopedValueRollback leaving(m_isLeaving, true);
        guarded(this, [this] { m_hasLeft = mayLeave(); });
    }
    event->setAccepted(m_hasLeft);
}

void BillScreen::refuseGoods()
{
    if (m_lostAnswers == isHandedOut)
        return;
    catchUp();
    m_lines.dropUnfinished();
    if (!m_lines.rows().isEmpty())
        throw Refused(u"请将当前商品处理后再退出！可以结帐或删除"_s);
}

bool BillScreen::mayLeave()
{
    refuseGoods();
    const Leaving how = askHowToLeave(this);
    const bool handsOver = how == Leaving::HandOver;
    if (how == Leaving::Stay || (handsOver && !passwordTyped(this, m_session)))
        return false;
    Workplace *const client = Workplace::of(this);
    if (client && handsOver && !client->closeOthers(this)) // or the shift would be over, and she still here
        return false;
    if (handsOver)
        m_shift.handOver();
    else
        m_shift.leave();
    putAway();
    if (client && handsOver)
        client->startAgain(); // for the next cashier
    return true;
}

void BillScreen::leave()
{
    if (m_kind.close)
        m_kind.close();
    else
        close();
}

void BillScreen::putAway()
{
    if (m_lostAnswers != isHandedOut) { // else there is no bill
        m_head.forgetCustomer(); // others may fill the prescription
        m_head.store();
        if (m_session.user().team.isEmpty()) // else she would choose it again at each return
            m_session.setTeam(m_head.row().text(u"bzname"));
    }
    m_note.drop();
}

// --- saying ---

void BillScreen::hint(const QString &text) { m_hint->setText(text); }

// Several warnings of one line make one box, each told once, and it opens when the line is done.
void BillScreen::warnSoon(const QString &text)
{
    if (m_warnings.contains(text))
        return;
    m_warnings += text;
    if (m_warnings.size() > 1)
        return;
    soon(this, [this] {
        if (const QString all = std::exchange(m_warnings, {}).join(u"\n\n"_s); !all.isEmpty())
            tell(this, all);
    });
}

void BillScreen::log(const QString &caption) const { m_session.log(caption, u"开始进入"_s); }
