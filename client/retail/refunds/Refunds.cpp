/*
 * Runs the till window that takes goods of an earlier sale back. The cashier finds a slip or an
 * article for a day, ticks the lines that return, corrects quantities and pays back. The ticked
 * lines live in temp_posRefundmxls under the workstation's client id, and read() fills the grid,
 * the original payments, the card fields and m_sale from there. refund() lets OpenRefund price the
 * list, asks for consent and opens the checkout; once that is accepted, clearPaidBack() empties
 * the list and hands out the receipt. Until that is done, m_paidBack keeps refund() and
 * chooseLines() from starting anything else.
 */
#include "client/retail/refunds/Refunds.h"

#include "client/retail/bill/Counter.h"
#include "client/retail/checkout/CheckoutDialog.h"
#include "client/retail/refunds/RefundLines.h"
#include "client/retail/refunds/SaleToRefund.h"
#include "client/shell/BookingNote.h"
#include "client/shell/GoodsNote.h"
#include "client/shell/GoodsScan.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/GridRows.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSplitter>

using namespace Qt::StringLiterals;

// These go to the database functions as SelectItem, so they are data as well as words: a change
// here has to be matched there.
static const QString bySlip = u"小票号"_s, byGoods = u"商品"_s;
static const QString till = u"Ls_Pos"_s; // whose rights count

TFrmLs_pos_refund::TFrmLs_pos_refund(Session &session)
    : m_session(session)
    , m_hold(session.database())
    , m_settings(readTillSettings(session, {}))
    , m_receipts(this, session, m_settings, u"814"_s)
    , m_payments(this, session, m_settings, m_receipts)
    , m_display(m_settings, [this](const QString &text) { tellSoon(this, text); })
    , m_lines(session.database())
    , m_tenders(session.database())
    , m_today(session.today())
    , m_fields(this)
    , m_grid(new Grid)
    , m_lineMenu(m_grid)
{
    // The hold is on the list together with the client id, so a second window on the same
    // workstation can't mix its lines into this one.
    if (!m_hold.take(u"temp_posRefundmxls "_s + session.clientId()))
        throw Refused(u"“零售POS退货”已在这台电脑的另一个客户端里打开，请先在那里关闭。"_s);
    onClose = [this] { guarded(this, [this] { m_payments.endShift(); }); };
    setWindowTitle(u"零售POS退货"_s);
    setProperty("fillsWindow", true); // all steps stay in sight on a small screen
    setCommands({ { .caption = u"退货记账(&R)"_s, .work = [this] { refund(); }, .isMain = true },
        { .caption = u"重复打印小票(&D)"_s,
            .work = [this] { m_receipts.printNumbered(m_fields.text(u"slip"), m_fields.text(u"day")); },
            .startsGroup = true },
        { .caption = u"打印设置"_s },
        { .caption = u"打印设计"_s, .work = [this] { designReceipt(); }, .parent = u"打印设置"_s },
        { .caption = u"退出"_s, .work = [this] { leave(); }, .startsGroup = true } });
    makeSteps();
    makeSale();
    makeLists();
    m_fields.onKey = [this](Field &field, const QKeyEvent &key) { return handleKey(field, key.key()); };
    const auto isGoods = [this](const QString &code) { return isArticle(m_session, code); };
    // An article's code goes to the goods field even while the slip button is chosen; another code
    // counts as a slip only while it is. The button is set to match, since chooseLines() reads it
    // to know which field to ask with.
    takeScans(
        this,
        [this, isGoods](const QString &code) {
            const bool isSlip = m_bySlip->isChecked() && !isGoods(code);
            (isSlip ? m_bySlip : m_byGoods)->setChecked(true);
            m_fields.setText(isSlip ? u"slip" : u"goods", code);
            isSlip ? findSale() : findGoods();
        },
        isGoods);
    acceptScans(m_fields.field(u"slip")->widget(), [isGoods](const QString &code) { return !isGoods(code); });
    acceptScans(m_fields.field(u"goods")->widget());
    m_display.show(u"初始", u"0.00"_s);
    m_payments.onPosted = [this] {
        m_lines.settle();
        read();
        if (m_lines.isEmpty())
            beginAnew();
    };

    // Lines left from an earlier run would otherwise be refunded with the new ones. known() reads
    // the day, team and slip fields, so makeSteps() and makeSale() have to come before this.
    session.database().runAside({ u"delete from temp_posRefundmxls where clientid = :clientid"_s, known() });
    read();
    m_lines.setTarget(u"temp_posRefundmxls"_s);
    m_lines.beforePost = [this] { checkLine(); };
    m_lines.onTyped = [this](const QString &column, const QVariant &typed) -> std::optional<QVariant> {
        m_lines.set(column, typed);
        m_lines.post(); // the amounts beside it are those of this quantity at once
        return {};
    };
    applyLayout(*m_grid, session, { KeptLayout::Lists, u"temp_posRefundmxls"_s, u"临时表零售退货明细流水"_s });
    setFocusProxy(m_fields.field(u"slip")->widget()); // what is added later Tab wouldn't reach
}

// --- its parts ---

void TFrmLs_pos_refund::makeSteps()
{
    QHBoxLayout &steps = addStrip();
    const auto add = [&, this](QWidget *before, TextField *field, int width) {
        field->setFixedWidth(width);
        m_fields.add(field);
        steps.addWidget(before);
        steps.addWidget(field);
        steps.addSpacing(look::labelGap);
        return field;
    };
    add(look::makeLabel(u"第一步先选小票日期:"_s), new DateField(u"day"_s), 118)->setText(m_today);
    m_bySlip = new QRadioButton(u"第二步按小票号退货"_s);
    m_byGoods = new QRadioButton(u"第二步按商品退货"_s);
    m_bySlip->setChecked(true);
    TextField *const slip = add(m_bySlip, new TextField(u"slip"_s), 130);
    slip->setPlaceholderText(u"小票号末尾数字"_s);
    TextField *const goods = add(m_byGoods, new TextField(u"goods"_s), 130);
    goods->setPlaceholderText(u"助记码或名称"_s);
    slip->onEdited = [this] { m_bySlip->setChecked(true); };
    goods->onEdited = [this] { m_byGoods->setChecked(true); };
    auto *const choose = new QPushButton(u"第3步-开始查询"_s);
    // find() looks the button up by this name to give it the focus.
    choose->setObjectName(u"btn_Find"_s);
    connect(choose, &QPushButton::clicked, this, [this] { commanded(this, [this] { chooseLines(); }); });
    steps.addWidget(choose);
    steps.addStretch();
}

void TFrmLs_pos_refund::makeSale()
{
    QHBoxLayout &sale = addStrip();
    auto *const team = new ChoiceField(u"team"_s);
    QStringList teams;
    for (const Rows rows
         = m_session.database().recall(u"select bzname from Info_banzu where beactive = '是' order by bzname"_s);
         const Rows::Row row : rows)
        teams += row.text(u"bzname");
    team->setValues(teams);
    team->setListedOnly(true);
    team->setProperty("required", true);
    team->setText(m_session.user().team);
    team->setFixedWidth(110);
    m_fields.add(team);
    sale.addWidget(look::makeLabel(u"选择班组:"_s));
    sale.addWidget(team);
    // The names given here are those of columns: read() fills the fields from m_sale by the same
    // names, and known() sends xiaoph on as xiaoph_old.
    const auto add = [&, this](const QString &caption, const QString &name, int width) {
        auto *const field = new TextField(name);
        field->setReadOnly(true);
        field->setFixedWidth(width);
        m_fields.add(field);
        sale.addSpacing(look::labelGap);
        sale.addWidget(look::makeLabel(caption));
        sale.addWidget(field);
    };
    add(u"退货小票号:"_s, u"xiaoph"_s, 122);
    add(u"卡号:"_s, u"CardCode"_s, 100);
    add(u"姓名:"_s, u"CardName"_s, 70);
    add(u"卡类型:"_s, u"CardType"_s, 70);
    sale.addSpacing(look::labelGap);
    sale.addWidget(m_goods = look::makeLabel({}), 1);
    m_goods->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // a long name shows whole in its hint
}

void TFrmLs_pos_refund::makeLists()
{
    m_grid->setDataset(&m_lines);
    m_grid->setFooter(true);
    m_grid->setEmptyText(u"还没有选择退货商品"_s);
    m_lineMenu.add({ { .caption = u"导出数据(Grid)方法一"_s,
                         .work = [this] { exportGrid(m_session, *m_grid, windowTitle()); },
                         .shortcut = QKeySequence(Qt::Key_F6) },
        { .caption = u"删除明细"_s, .work = [this] { removeLine(); }, .shortcut = QKeySequence(u"Ctrl+Del"_s) } });
    m_tenderGrid = new Grid;
    m_tenderGrid->setReadOnly(true);
    m_tenderGrid->setFooter(false);
    m_tenderGrid->setEmptyText(u"原单收款方式"_s);
    m_tenderGrid->setColumns({ { .field = u"jsfsmch"_s, .title = u"原单收款方式"_s, .width = 140 },
        { .field = u"sshje"_s, .title = u"实收金额"_s, .width = 90, .format = u"0.00"_s },
        { .field = u"ysje"_s, .title = u"应收金额"_s, .width = 90, .format = u"0.00"_s },
        { .field = u"moling"_s, .title = u"抹零"_s, .width = 70, .format = u"0.00"_s } });
    m_tenderGrid->setDataset(&m_tenders);

    // The oversized first figure leaves the lines all the height that the payments don't take;
    // those start with a title and four rows.
    auto *const both = new QSplitter(Qt::Vertical);
    both->setChildrenCollapsible(false);
    both->addWidget(m_grid);
    both->addWidget(m_tenderGrid);
    both->setStretchFactor(0, 1);
    both->setSizes({ 10000, look::titleRow + 4 * look::gridRow });
    setContent(both);
}

// --- finding what comes back ---

bool TFrmLs_pos_refund::handleKey(const Field &field, int key)
{
    const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
    if (!isEnter || field.name() == u"day" || field.name() == u"team")
        return false;
    (field.name() == u"goods" ? m_byGoods : m_bySlip)->setChecked(true);
    static_cast<QLineEdit *>(field.widget())->selectAll(); // when nothing is found, what comes next replaces it
    guarded(this, [&, this] { field.name() == u"goods" ? findGoods() : findSale(); });
    return true;
}

Values TFrmLs_pos_refund::known() const
{
    // xiaoph_old is the slip that read() has put on show, not what was typed into the search
    // field.
    Values known = m_session.context();
    known.set({ { u"ktid"_s, m_settings.tillId }, { u"BeginDate"_s, m_fields.text(u"day") },
        { u"xiaoph_old"_s, m_fields.text(u"xiaoph") }, { u"bzname"_s, m_fields.text(u"team") } });
    return known;
}

// Callers can count on at least one row, since an empty input and an empty answer both throw.
Rows TFrmLs_pos_refund::ask(const QString &function, const QString &kind, const QString &wanted) const
{
    if (wanted.isEmpty())
        throw Refused(u"输入值不能为空!"_s);
    Values values = known();
    values.set({ { u"SelectItem"_s, kind }, { u"InputParam"_s, wanted } });
    const Rows found = m_session.database().callDeclared(function, values);
    // Both values go into one arg() call, so a %1 within the typed text isn't taken for a
    // placeholder.
    if (found.isEmpty())
        throw Refused(
            u"记录数为零,请重新选择!\n%1 没有可以退的“%2”，请检查小票日期"_s.arg(m_fields.text(u"day"), wanted));
    return found;
}

std::optional<Values> TFrmLs_pos_refund::find(
    const QString &kind, const QString &wanted, const QString &layout, const QString &title)
{
    // Compares with the day of the last search while storing the present one. A field still on
    // yesterday moves on after midnight, while a day that the cashier has picked, say last week's,
    // stays. This has to come before ask(), which sends the field's day.
    if (m_fields.text(u"day") == std::exchange(m_today, m_session.today())) // it has been open overnight
        m_fields.setText(u"day", m_today);
    Dataset found(m_session.database());
    found.open(ask(u"SBP_ls_pos_Refund"_s, kind, wanted));
    if (!pickRecord(this, m_session, found, layout, title, wanted))
        return {};
    findChild<QPushButton *>(u"btn_Find"_s)->setFocus();
    return found.values();
}

// The picked slip's number replaces what was typed, so that chooseLines() asks for that slip.
// Leaving the picker changes nothing.
void TFrmLs_pos_refund::findSale()
{
    if (const std::optional<Values> sale
        = find(bySlip, m_fields.text(u"slip"), u"Ls_pos_refundFindXiaoph"_s, u"零售POS退货查找小票号"_s))
        m_fields.setText(u"slip", sale->value(u"xiaoph").toString());
}

static QString codeOf(const Session &session, const QString &article)
{
    return session.database()
        .run(u"select spbh from spkfk where spid = :spid"_s, { { u"spid"_s, article } })
        .first()
        .text(u"spbh");
}

void TFrmLs_pos_refund::findGoods()
{
    const std::optional<Values> goods
        = find(byGoods, m_fields.text(u"goods"), u"Ls_pos_refundFindShangPin"_s, u"零售POS退货查找商品"_s);
    if (!goods)
        return;
    // Whatever was typed gives way to the article's code, which chooseLines() then asks with.
    // codeOf() takes the first row unchecked, so the article has to exist in spkfk.
    m_fields.setText(u"goods", codeOf(m_session, goods->value(u"spid").toString()));
    const QString about = u"商品名称:%1  商品规格:%2  生产厂家:%3"_s.arg(
        goods->value(u"spmch").toString(), goods->value(u"shpgg").toString(), goods->value(u"shengccj").toString());
    m_goods->setText(m_goods->fontMetrics().elidedText(about, Qt::ElideRight, m_goods->width()));
    m_goods->setToolTip(about);
}

void TFrmLs_pos_refund::chooseLines()
{
    // A refund that is paid but not cleared still has its lines in the list, and new ones would
    // mix with them. So this press only finishes that one, and the next press chooses.
    if (!m_paidBack.isEmpty())
        return clearPaidBack();
    m_lines.settle();
    const bool isSlip = m_bySlip->isChecked();
    if (!chooseRefundLines(this, m_session,
            ask(u"SBP_ls_pos_RefundSelect"_s, isSlip ? bySlip : byGoods, m_fields.text(isSlip ? u"slip" : u"goods"))))
        return;
    read();
    m_grid->setFocus();
    m_grid->setCurrentField(u"shl"_s);
}

// The lines, and the sale that the first one comes from; the server refuses others beside it. Answers what is `also`
// asked.
QList<Rows> TFrmLs_pos_refund::read(const QList<Query> &also)
{
    const Values here{ { u"clientid"_s, m_session.clientId() } };
    // Worked out inside the database, so that the queries can go off together instead of waiting
    // for the list. With an empty list it is null and nothing matches, which leaves the payments
    // and m_sale empty.
    const QString first
        = u"(select xiaoph from temp_posRefundmxls where clientid = :clientid order by xiaoph limit 1)"_s;
    // ysje adds the rounding back: 99.50 received with 0.50 dropped was 100.00 due. The last query
    // passes over bills of type 814, the type that this window's own receipts have, so that m_sale
    // is the sale and not a refund of it.
    const QList<Query> asked{
        { u"select * from temp_posRefundmxls where clientid = :clientid order by xiaoph, plh"_s, here },
        { uR"(
            select z.jsfsmch, t.sshje, t.sshje + t.moling as ysje, t.moling
            from sold_bills m
            join (select lshh, RowID, jsfsid, sshje, moling from retjels
                  union all select lshh, RowID, jsfsid, sshje, moling from pos_jels) t on t.lshh = m.lshh
            join zhbuzl z on z.jsfsid = t.jsfsid where m.xiaoph = %1 order by t.RowID)"_s.arg(first),
            here },
        { uR"(
            select m.lshh, m.djbh, m.xiaoph, c.CardCode, c.CardName, c.CardType
            from sold_bills m left join Base_Info_Card c on c.CardID = m.cardid
            where m.xiaoph = %1 and m.djlx <> '814')"_s.arg(first),
            here },
    };
    // The first three answers are used by position, and those to `also` follow them; sliced()
    // returns just that part, in its order.
    const QList<Rows> answers = m_session.database().runTogether(asked + also);
    m_lines.isOpen() ? m_lines.follow(answers[0]) : m_lines.open(asked[0], answers[0]);
    m_tenders.open(asked[1], answers[1]);
    m_sale = answers[2].isEmpty() ? Values() : answers[2].first().values();
    for (const QString &name : { u"CardCode"_s, u"CardName"_s, u"CardType"_s, u"xiaoph"_s })
        m_fields.setText(name, m_sale.value(name).toString());
    return answers.sliced(asked.size());
}

// --- its lines ---

void TFrmLs_pos_refund::checkLine()
{
    // Runs before a line is posted, and onTyped posts at once, so the amounts follow each typed
    // quantity. Three of five at a dj of 9.50 and an lshj of 12.00 give 28.50 and 36.00; all five
    // may come back, six are refused.
    const double quantity = m_lines.number(u"shl");
    if (quantity > m_lines.number(u"yshl"))
        throw Refused(u"退货数量不能大于原数量,请重新填写退货数量!"_s);
    if (quantity <= 0)
        throw Refused(u"退货数量必须大于零；不退的商品请用“删除明细”。"_s);
    m_lines.set({ { u"sshje"_s, rounded(quantity * m_lines.number(u"dj")) },
        { u"ysje"_s, rounded(quantity * m_lines.number(u"lshj")) } });
}

void TFrmLs_pos_refund::removeLine()
{
    if (m_lines.isEmpty())
        throw Refused(u"没有记录被选择！"_s);
    m_lines.cancel(); // what was typed goes with it
    m_lines.remove();
    // The removed line may have been the one that m_sale came from, so the sale and its payments
    // are read again too.
    read();
    tell(this, u"删除明细成功!"_s, Sign::Info);
}

// --- paying back ---

// A supervisor isn't called again for the same pieces when the checkout was left.
void TFrmLs_pos_refund::checkLeave(const PayableBill &bill)
{
    // Quantities and the sum are negative on a refund bill, so the signs are turned: a line of -2
    // is shown as 2.
    QList<Values> goods;
    for (int row = 0; row < bill.lines.count(); ++row)
        goods += Values{ { u"spmch"_s, bill.lines.textAt(row, u"spmch") },
            { u"shl"_s, -bill.lines.valueAt(row, u"shl").toDouble() } };
    const QString asked = u"退货小票 %1 %2 元: %3"_s.arg(
        m_fields.text(u"xiaoph"), asMoney(-bill.head.number(u"sshje")), goodsNote(goods));
    // The text names slip, sum and pieces, so it serves as the key of the consent: the same text
    // needs no second call, one piece more does. m_allowed is set only after a yes, and
    // beginAnew() forgets it.
    if (asked != m_allowed && !mayTakeBack(this, m_session, till, asked))
        throw Refused(noReturn);
    m_allowed = asked;
}

void TFrmLs_pos_refund::refund()
{
    if (!m_paidBack.isEmpty()) // or the same money would go out twice
        return clearPaidBack();
    m_fields.collect();
    if (m_fields.text(u"team").isEmpty()) {
        m_fields.focus(*m_fields.field(u"team"));
        throw Refused(u"退货班组不能为空,请重新输入！"_s);
    }
    m_lines.settle();
    read(); // what was waiting for an answer may be paid back by now
    if (m_lines.isEmpty())
        throw Refused(u"没有商品需要结账！"_s);
    // A copy, since read(), which onPosted calls too, replaces m_sale, and the sale's numbers are
    // needed up to the end.
    const Values sale = m_sale;
    if (sale.isEmpty())
        throw Refused(u"退货小票的原单据编号不能为空!"_s);

    takeSettingsOfComputer(m_session, {}, m_settings);
    const OpenRefund made(m_session, known());
    PayableBill bill(m_session.database(), made.serial);
    checkLeave(bill); // now: nobody could allow what isn't taken back
    // With isLast nothing stays that could cost more alone, so the text names the earlier refunds
    // instead. A negative heldBack, when this refund makes up for an earlier one, isn't mentioned.
    if (made.heldBack > 0) { // one of two at an offer goes back: the other one costs what it does alone
        const QString why = made.isLast
            ? u"这张小票以前退货时，相同的商品已按较高的价格退款，因此本次少退 %1 元。"_s
            : u"留下的商品（包括赠品）按单独购买计价，不再享受原来的促销价，相同的商品先退价格低的，因此本次少退 %1 元；以后把它们也退回时再补退。"_s;
        tell(this, why.arg(asMoney(made.heldBack)), Sign::Info);
    }
    bill.function = till;
    bill.refundedSale = sale.value(u"djbh").toString();
    const BillNote note(m_session,
        u"零售POS退货 小票 %1 退款 %2 元"_s.arg(sale.value(u"xiaoph").toString(), asMoney(-bill.head.number(u"sshje"))),
        made.serial);
    // Leaving the checkout keeps the lines and m_allowed, and m_paidBack stays empty, so the next
    // try tallies the refund afresh.
    if (TLs_Pos_ShouKuan(this, m_session, bill, m_display).exec() != QDialog::Accepted)
        return m_payments.look();
    // From here the money counts as paid back. This is set before the clearing begins, so that if
    // the clearing fails, the next press of either button takes it up instead of paying again.
    // lshh is the refund's serial, lshh_hj the sale's.
    m_paidBack = known();
    m_paidBack.set({ { u"lshh"_s, made.serial }, { u"lshh_hj"_s, sale.value(u"lshh") } });
    afterPayment([this] { clearPaidBack(); });
}

void TFrmLs_pos_refund::clearPaidBack()
{
    m_session.database().runAside({ u"select SBP_ls_pos_RefundClear(clientid => :clientid, lshh => :lshh, "
                                    "lshh_hj => :lshh_hj, ktid => :ktid, fdbs => :fdbs, mkbh => :mkbh)"_s,
                                      m_paidBack },
        [this](const DatabaseFault &fault) { tellSoon(this, fault.text); });
    const QString serial = m_paidBack.value(u"lshh").toString();
    // Gives a row only when the card's points have fallen below zero, as they do when more go back
    // than are left.
    const Query overdrawn{ u"select c.CardCode, c.jifen from sold_bills m join Base_Info_Card c on c.CardID = m.cardid "
                           "where m.lshh = :lshh and c.jifen < 0"_s,
        { { u"lshh"_s, serial } } };
    // The card query goes first so that takeFirst() can split it off; what remains is in the order
    // of receiptAnywhere(), for billFound(). If read() throws, m_paidBack is still set and this
    // can be repeated.
    QList<Rows> answers = read(QList<Query>{ overdrawn } + receiptAnywhere(serial));
    const Rows cards = answers.takeFirst();
    const SoldBill made = billFound(answers);
    m_paidBack = {};
    beginAnew();
    // Sums on a refund are negative, so -30.00 reads 30.00. The emptied grid shows them; a bill
    // without tenders reads 0.00, and one that wasn't found leaves the text as it was.
    QStringList ways; // not all of it comes out of the drawer
    for (const Rows::Row tender : made.tenders)
        ways += u"%1 %2 元"_s.arg(tender.text(u"jsfsmch"), asMoney(-tender.number(u"sshje")));
    if (!made.head.isEmpty())
        m_grid->setEmptyText(u"已退款："_s + (ways.isEmpty() ? u"0.00 元"_s : ways.join(u'，')));
    m_receipts.handOut(made, [this](const QString &text) { tell(this, text); });
    for (const Rows::Row card : cards) // they have bought a gift meanwhile
        tell(this,
            u"会员卡 %1 退回积分后为 %2 分：这次购物的积分已经用掉，请告诉顾客"_s.arg(
                card.text(u"CardCode"), formatted(card.number(u"jifen"))));
}

void TFrmLs_pos_refund::designReceipt()
{
    // The design needs a real refund as its sample, the last bill of type 814.
    const SoldBill last = lastBill(m_session, m_settings, u"814"_s);
    if (last.head.isEmpty())
        throw Refused(u"先做一张退货单才能进行设计,不然退货单单据编号为空!"_s);
    m_receipts.design(last);
}

void TFrmLs_pos_refund::beginAnew()
{
    // The consent belongs to one refund and goes with it. Day and team stay for the next customer.
    m_allowed.clear();
    m_fields.setText(u"slip", {});
    m_fields.setText(u"goods", {});
    m_goods->clear();
    m_goods->setToolTip({});
    m_bySlip->setChecked(true);
    m_fields.focus(*m_fields.field(u"slip"));
}
