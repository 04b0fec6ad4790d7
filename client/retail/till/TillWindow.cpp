#include "client/retail/till/TillWindow.h"

#include "client/retail/bill/CustomerDisplay.h"
#include "client/retail/bill/DailyRules.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/checkout/CheckoutDialog.h"
#include "client/retail/till/LookupDialogs.h"
#include "client/retail/till/Supervisor.h"
#include "client/shell/CashDrawer.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/widgets/CellDelegate.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

QString amount(double number) { return formatted(number, u"0.00"_s); }

bool isEnter(const QKeyEvent &key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; }

// What is scanned while a message is open. The scanner's Enter closes it, and the article would be lost.
class ScannedMeanwhile : public QObject
{
public:
    ScannedMeanwhile() { qApp->installEventFilter(this); }

    QString text;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress && object->isWindowType())
            if (const QString typed = static_cast<QKeyEvent *>(event)->text();
                !typed.isEmpty() && typed.at(0).isLetterOrNumber())
                text += typed;
        return false;
    }
};

} // namespace

TLs_Pos_Frm::TLs_Pos_Frm(Session &session, const ModuleCall &call)
    : m_session(session)
    , m_function(call.function)
    , m_settings(readTillSettings(session, m_profile))
    , m_definition(session, m_profile.type)
    , m_head(session, m_settings, m_definition)
    , m_lines(session, m_profile, m_settings, m_definition, m_head, m_counter)
    , m_shift(session, m_settings)
    , m_note(m_settings)
    , m_receipts(this, session, m_settings, m_definition.key())
    , m_commands(this)
    , m_headFields(new FieldGroup(this))
    , m_hasDisplay(!m_settings.displayType.isEmpty())
{
    setProperty("fillsWindow", true);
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
    auto *const lower = new QHBoxLayout;
    lower->setSpacing(0);
    lower->addWidget(makeLineFields(), 1);
    lower->addWidget(look::makeLine(Qt::Vertical));
    lower->addWidget(makeResults());
    auto *const all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(makeToolBar());
    all->addWidget(makeHeadFields());
    all->addWidget(goods, 1);
    rows->addWidget(m_grid, 1);
    rows->addWidget(makeTotals());
    rows->addLayout(lower);
    rows->addWidget(look::makeLine(Qt::Horizontal));
    rows->addWidget(makeKeys());
    goods->setVisible(m_definition.hasLines());
    addHiddenCommands();
    Setup_GongNeng();

    m_lines.rows().onTyped
        = [this](const QString &column, const QVariant &typed) { return ColumnsUpdateData(column, typed); };
    connect(&m_lines.rows(), &Dataset::stateChanged, this, [this] {
        mxls_hz_sshje();
        QTimer::singleShot(0, this, [this] { guarded(this, [this] { m_lines.showChanges(); }); });
    });
    connect(&m_lines.rows(), &Dataset::opened, this, [this] { mxls_hz_sshje(); });
    connect(&m_clock, &QTimer::timeout, this, [this] { m_headFields->setText(u"ontime", m_session.time()); });
    m_clock.start(1000);
    guarded(this, [this] { startDay(); });
    m_counter.show(u"初始", u"0.00"_s);
}

void TLs_Pos_Frm::listen()
{
    m_counter.hint = [this](const QString &text) { hint(text); };
    m_counter.warn = [this](const QString &text) { warnSoon(text); };
    m_counter.ask = [this](const QString &text) { return ask(this, text, { .buttons = Question::OkCancel }); };
    m_counter.supervisorAllows = [this] { return supervisorAllows(this, m_session, m_function); };
    m_counter.choose
        = [this](const LineChoice &choice) { return chooseForLine(this, m_session, choice, m_lines.rows()); };
    m_counter.show = [this](QStringView item, const QString &value) {
        if (!m_hasDisplay)
            return;
        try {
            ShowCustomerDisplay(m_settings.displayPort, item, value);
        } catch (const Refused &refused) { // say it once, not with every article
            m_hasDisplay = false;
            warnSoon(u"显示错误："_s + refused.text);
        }
    };
}

void TLs_Pos_Frm::openBill()
{
    m_head.begin();
    m_lines.open();
    m_note.keep(m_head.lshh());
    m_shift.begin(m_head.djbh(), m_head.lshh());
    m_head.shift = m_shift.number();
}

void TLs_Pos_Frm::startDay()
{
    if (refreshDailyRules(m_session))
        hint(u"会员日折扣方案刷新完成..."_s);
    if (m_session.database()
            .run(u"select from S_Info_ZhiYuan where ZhyID = :id and beactive = '是'"_s,
                { { u"id"_s, m_session.user().id } })
            .isEmpty())
        warnSoon(u"登录人员校验错误"_s);
}

void TLs_Pos_Frm::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    mxls_hz_sshje();
}

// --- lines ---

// The focus goes to what was refused. A line that was taken back makes place for another one.
bool TLs_Pos_Frm::attempt(const std::function<void()> &work)
{
    QWidget *back = m_lineFields->field(u"spbh")->widget();
    try {
        work();
        return true;
    } catch (const FieldRefused &refused) {
        for (const FieldGroup *const fields : { m_headFields, m_lineFields })
            if (const Field *const field = fields->field(refused.field); field && !field->isReadOnly())
                back = field->widget();
        showCaught(this, back);
    } catch (...) {
        showCaught(this, back);
    }
    return false;
}

void TLs_Pos_Frm::beginLine()
{
    attempt([this] {
        Dataset &rows = m_lines.rows();
        if (rows.state() != Dataset::State::Insert || rows.isTouched())
            m_lines.start();
    });
}

bool TLs_Pos_Frm::handleLineKey(Field &field, const QKeyEvent &key)
{
    const QString name = field.name(), typed = field.text();
    if (name == u"spbh" && key.key() == Qt::Key_Up) {
        up_selectshl();
        return true;
    }
    const bool hadLeave = m_mayReturn;
    if (name == u"shl" && !mayTypeQuantity(key.text()))
        return true;
    if (m_mayReturn != hadLeave) // the sign begins the number anew
        static_cast<QLineEdit *>(field.widget())->selectAll();
    if (!isEnter(key))
        return false;
    if (name == u"spbh" && !typed.isEmpty())
        enterGoods(typed);
    else if (name == u"spbh" && m_settings.enterPays)
        LS_ShouKuan();
    if (name == u"spbh")
        return true;
    bool isNumber = true;
    if (name == u"shl" || name == u"dj")
        typed.toDouble(&isNumber);
    if (!isNumber)
        throw Refused(name == u"shl" ? u"数量字符格式填写错误"_s : u"单价字符格式填写错误"_s);
    const bool asks = !typed.isEmpty() || name == u"pihao"; // an empty one offers all batches
    if (asks && m_lines.hasLookup(name) && !attempt([&] { m_lines.lookUp(name, typed); }))
        return true;
    return false; // on to the next field
}

void TLs_Pos_Frm::enterGoods(const QString &typed)
{
    Dataset &rows = m_lines.rows();
    m_lineFields->setText(u"spbh", {});
    const bool isWell = attempt([&] {
        if (rows.state() != Dataset::State::Insert || rows.isTouched())
            m_lines.start();
        if (!m_lines.lookUp(u"spbh"_s, typed))
            return;
        const Field *const batch = m_lineFields->field(u"pihao");
        const bool choosesBatchLater = !m_settings.submitsAtOnce && batch && !batch->isReadOnly();
        if (!choosesBatchLater && rows.text(u"jingd") != u"联营"_s && !m_lines.lookUp(u"pihao"_s, {}))
            return;
        if (!m_settings.submitsAtOnce)
            return m_lineFields->focusNext(*m_lineFields->field(u"spbh"));
        m_lines.store();
    });
    const bool hasGoods = !rows.text(u"GuidPiCi").isEmpty() || rows.text(u"jingd") == u"联营"_s;
    if (!isWell && rows.state() == Dataset::State::Insert && !hasGoods) // nothing that could be put right in its fields
        rows.cancel();
    if (rows.state() == Dataset::State::Browse && (isWell || m_lineFields->field(u"spbh")->widget()->hasFocus()))
        beginLine();
}

void TLs_Pos_Frm::up_selectshl()
{
    m_lines.dropUnfinished();
    if (m_lines.rows().isEmpty())
        return;
    m_lines.rows().last();
    m_grid->setFocus();
    m_grid->setCurrentField(u"shl"_s);
}

// Goods come back in the refund window. With a supervisor's leave a till takes them too.
bool TLs_Pos_Frm::mayTypeQuantity(const QString &key)
{
    const bool isOther = !key.isEmpty() && key.at(0).isPrint() && !key.at(0).isDigit() && key != u"."_s;
    if (!isOther || m_mayReturn)
        return true;
    tell(this, u"对不起,你没有退货权限,请输入提示高级口令通过!"_s);
    m_mayReturn = m_counter.supervisorAllows();
    tell(this, m_mayReturn ? u"口令验证通过你可以退货了!"_s : u"口令验证失败你不可以退货!"_s, Sign::Info);
    return m_mayReturn;
}

std::optional<QVariant> TLs_Pos_Frm::ColumnsUpdateData(const QString &column, const QVariant &typed)
{
    if (column == u"spbh") // only what is found goes into the line
        return {};
    const double number = typed.toDouble();
    if (column == u"shl" && number < 0 && hasFocusInside(m_grid->view()))
        throw Refused(refundsElsewhere());
    if (column == u"dj" && number != m_lines.rows().number(u"dj"))
        m_lines.takePrice(number);
    return typed;
}

void TLs_Pos_Frm::mxls_hz_sshje()
{
    const BillLines::Totals totals = m_lines.totals();
    const auto show = [](QLabel *label, const QString &text) {
        if (label->text() != text) // else the whole window would be laid out anew
            label->setText(text);
    };
    show(m_listed, amount(totals.listed));
    show(m_paid, amount(totals.paid));
    show(m_quantity, formatted(totals.quantity));
    if (totals.count > 0 && totals.paid == 0)
        m_head.row().set(u"copys", 1);
    if (m_head.copies() > 1)
        hint(u"购买份数:%1份"_s.arg(formatted(m_head.copies())));
}

// --- head ---

bool TLs_Pos_Frm::handleHeadKey(Field &field, const QKeyEvent &key)
{
    const QChar typed = key.text().isEmpty() ? QChar() : key.text().at(0);
    if (field.name() == u"koul" && typed.isPrint() && !typed.isDigit() && typed != u'.')
        throw Refused(u"请输入数字"_s);
    if (!isEnter(key))
        return false;
    if (!static_cast<QLineEdit *>(field.widget())->text().isEmpty())
        lookUpHead(field.name(), field.text(), true);
    else if (field.name().compare(u"cardcode"_s, Qt::CaseInsensitive) == 0)
        m_lineFields->focusFirst();
    return true;
}

// Fills the head with what the text of one of its fields stands for.
void TLs_Pos_Frm::lookUpHead(const QString &field, const QString &typed, bool takesOnly)
{
    const QString hook = m_definition.head(field).text(takesOnly ? u"onexitfunc" : u"ondblfunc");
    if (hook.isEmpty())
        return;
    const Scheme scheme = schemeOf(m_session.database(), hook);
    if (scheme.statement.isEmpty())
        throw Refused(u"检索方案没有找到！请定义检索方案"_s + scheme.code);
    const Rows found = StatementValues(m_session)
                           .with(u"v_get"_s, typed + u'%')
                           .withFields(u"hz"_s, [this](const QString &column) { return m_head.row().text(column); })
                           .withFields(u"mx"_s, [this](const QString &column) { return m_lines.rows().text(column); })
                           .with(u"spid"_s, m_lines.rows().text(u"spid"))
                           .otherwise(typed)
                           .run(scheme.statement);
    if (found.isEmpty())
        throw Refused(u"记录数为零"_s);
    const std::optional<Values> chosen
        = takesOnly && found.count() == 1 ? found.first().values() : chooseForHead(this, m_session, scheme, found);
    if (!chosen)
        return;
    const bool isCard = field.compare(u"cardcode"_s, Qt::CaseInsensitive) == 0;
    for (const Values::Value &each : *chosen)
        if (Field *const target = m_headFields->field(each.name)) {
            target->setModified(false);
            m_head.row().set(each.name, each.value);
        }
    if (isCard)
        hyk_RzEditExit();
    m_lineFields->focusFirst();
}

// The customer shows a card when goods are on the bill already.
void TLs_Pos_Frm::hyk_RzEditExit()
{
    m_lines.dropUnfinished();
    m_lines.store();
    m_head.checkCard();
    if (m_lines.rows().isEmpty())
        return;
    const double rate = m_head.buyer().rate;
    const QString shown = formatted(rate / 100);
    const bool isRate = rate != 100;
    if (!ask(this, isRate ? u"请问是否刷新折扣卡<->%1价格？"_s.arg(shown) : u"请问是否刷新会员价？"_s,
            { .buttons = Question::OkCancel, .yesIsDefault = true }))
        return;
    if (isRate)
        hint(u"此时正在进行会员折扣卡打折,请注意..."_s);
    m_lines.priceForMember();
    tell(this, isRate ? u"折扣卡打%1完成,请核对价格!"_s.arg(shown) : u"价格刷新完成,请核对价格!"_s, Sign::Info);
}

// --- paying ---

void TLs_Pos_Frm::LS_ShouKuan()
{
    if (!m_commands.action(u"TB205")->isEnabled())
        throw Refused(u"对不起，你没有收款权限"_s);
    if (const QString typed = m_lineFields->text(u"spbh");
        !typed.isEmpty() && m_lineFields->field(u"spbh")->isModified())
        return enterGoods(typed); // the cashier hasn't pressed Enter yet; she sees the line before she collects
    const bool isReady = attempt([this] {
        m_lines.dropUnfinished();
        m_lines.store();
        requireBuyer();
        m_head.checkCard();
        recallTraceCodes();
        m_head.store();
        if (m_lines.rows().isEmpty())
            throw FieldRefused(u"spbh"_s, u"没有商品可以结帐！"_s);
    });
    if (!isReady)
        return;
    PayableBill bill(m_session.database(), m_head.lshh());
    bill.mayRebate = m_session.mayDo(m_function, u"20004"_s);
    TLs_Pos_ShouKuan checkout(this, m_session, m_settings, bill, m_counter.show);
    if (checkout.exec() == QDialog::Accepted)
        finishSale(checkout);
    else
        beginLine();
}

void TLs_Pos_Frm::finishSale(const TLs_Pos_ShouKuan &checkout)
{
    const Tenders &tenders = checkout.tenders();
    lbl_sshje->setText(amount(tenders.due()));
    lbl_shkje->setText(amount(tenders.tendered()));
    lbl_zhaol->setText(amount(tenders.change()));
    lbl_yhje->setText(amount(tenders.rebate()));
    if (m_settings.asksSupervisorForEachReturn)
        m_mayReturn = m_session.mayDo(m_function, u"20003"_s);

    const SoldBill bill = readBill(m_session, BillPlace::Open, m_head.lshh());
    Initialization_Next_new_dj();
    m_receipts.handOut(bill, [this](const QString &text) { warnSoon(text); });
    focusAfterCheckout();
}

void TLs_Pos_Frm::Initialization_Next_new_dj()
{
    m_head.next();
    m_lines.open();
    m_note.keep(m_head.lshh());
    hint(u"欢迎光临..."_s);
    mxls_hz_sshje();
}

void TLs_Pos_Frm::focusAfterCheckout()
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

// --- saying ---

void TLs_Pos_Frm::hint(const QString &text) { lbl_tishi->setText(text); }

// Several warnings of one line make one box, and it opens when the line is done.
void TLs_Pos_Frm::warnSoon(const QString &text)
{
    m_warnings += text;
    if (m_warnings.size() > 1)
        return;
    QTimer::singleShot(0, this, [this] {
        const QString all = std::exchange(m_warnings, {}).join(u"\n\n"_s);
        const ScannedMeanwhile scanned;
        tell(this, all);
        if (!scanned.text.isEmpty())
            enterGoods(scanned.text);
    });
}

void TLs_Pos_Frm::log(const QString &caption) const { m_session.log(caption, u"开始进入"_s); }
