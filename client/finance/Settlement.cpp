/*
 * Runs the window that settles open documents of one partner, or of all the customers of a
 * salesperson, and books the money to accounts. The head says whose documents they are; settle()
 * has the server offer them, lets the user tick them in SettlementTally, and has the amounts
 * spread over temporary rows that reload() shows. The user then names the accounts, and save()
 * books everything and starts an empty settlement. Server and window share three temporary tables
 * whose rows are marked with m_owner, so rows changed on the server show only after reload(), and
 * clear() has to empty them between settlements.
 */
#include "client/finance/Settlement.h"

#include "client/documents/DocumentPrint.h"
#include "client/finance/SettlementTally.h"
#include "client/shell/BookingNote.h"
#include "client/shell/Calculator.h"
#include "client/shell/LowestRate.h"
#include "client/shell/Period.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "client/shell/WhatNext.h"
#include "client/shell/text/CapitalAmount.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/TotalsPanel.h"

#include <QAbstractItemView>
#include <QCloseEvent>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// What is typed into, and the partner behind its code.
QList<Dataset::Column> boxesOf(const Definition &definition)
{
    // The constructor calls this while initialising m_head, so m_definition has to be initialised
    // before it.
    QList<Dataset::Column> columns{ { .name = u"dwbh"_s } };
    for (const Rows::Row box : definition.heads())
        columns += { .name = box.text(u"fieldname") };
    return columns;
}

// The box's `ondblfunc` decides: getdate makes a date, nothing makes plain text, and any other
// entry makes a box with a list, which makeHead() connects to openList().
FieldSpec::Kind kindOf(const Rows::Row &box)
{
    return box.text(u"ondblfunc") == u"getdate" ? FieldSpec::Date
        : box.text(u"ondblfunc").isEmpty()      ? FieldSpec::Text
                                                : FieldSpec::Picked;
}

} // namespace

Tdj_xsjsd_frm::Tdj_xsjsd_frm(Session &session, const QString &type)
    : m_session(session)
    , m_definition(session, type)
    , m_owner(session.clientId() + u'-' + type)
    , m_hold(session.database())
    , m_head(boxesOf(m_definition))
    , m_payments(session.database())
    , m_settled(session.database())
    , m_clerk(*this, session, &m_definition)
    , m_lookUp(session, m_definition, m_head, m_clerk)
    , m_paymentGrid(new Grid)
    , m_settledGrid(new Grid)
    , m_totals(new TotalsPanel({ { .name = u"words"_s, .caption = u"金额大写"_s, .isText = true },
          { .name = u"rest"_s, .caption = u"结后未结"_s }, { .name = u"cysyfk"_s, .caption = u"冲应收应付款"_s },
          { .name = u"jianmian"_s, .caption = u"减免"_s }, { .name = u"sjsz"_s, .caption = u"实际收支"_s } }))
{
    setObjectName(u"Tdj_xsjsd_frm"_s);
    setWindowTitle(m_definition.title());
    // Taken before clear() below, which deletes all temporary rows of m_owner. Without the hold, a
    // second client with the same id and type would wipe the settlement begun in the first.
    if (!m_hold.take(u"tmp_jsmxk "_s + m_owner))
        throw Refused(u"“%1”已在这台电脑的另一个客户端里打开，请先在那里关闭。"_s.arg(m_definition.title()));
    setCommands(m_definition.commands());
    commands().run = [this](const QString &name) { run(name); };
    // The head is a dataset of a single row, which has to exist before makeHead() binds the boxes
    // to it.
    m_head.append();
    add(makeHead());
    setContent(makeLists());
    add(m_totals);
    m_clerk.toHead = [this](const QString &box) { m_form->fields().focus(*m_form->field(box)); };
    // Needs the grids and the totals made above, as it reloads the lists and shows their sums.
    clear();
    startAnew();
    setFocusProxy(m_form->field(u"danwbh")->widget());
}

// --- the head ---

QWidget *Tdj_xsjsd_frm::makeHead()
{
    auto *const head = new QWidget;
    auto *const row = new QHBoxLayout(head);
    row->setContentsMargins({});
    m_form = new FieldForm(m_definition.fields(u"B", kindOf), FieldForm::Head);
    row->addWidget(m_form, 1);
    row->addWidget(makeWays());
    FieldGroup &fields = m_form->fields();
    fields.bind(m_head);
    // Any box that changed may have changed the partner, so the amount owed is read again after
    // the look-up.
    fields.onLeave = [this](Field &box, bool changed) {
        if (!changed)
            return;
        m_lookUp.typed(box.name());
        showOwed();
    };
    for (Field *const field : fields.fields())
        if (auto *const picked = dynamic_cast<PickField *>(field))
            picked->onOpen = [this, picked] { openList(*picked); };
    return head;
}

void Tdj_xsjsd_frm::openList(Field &box)
{
    m_form->fields().openList(
        box, [&](bool isTyped) { isTyped ? m_lookUp.typed(box.name()) : m_lookUp.wanted(box.name()); });
    showOwed();
}

// Sums what is open, hsje less yisfje: 1000 with 300 paid and 200 with none paid give 900. The
// second half of the union counts only while dwbh is empty, and then takes the rows offered to
// this window. No rows give 0.
void Tdj_xsjsd_frm::showOwed()
{
    // Without a partner it is what all those of the salesperson owe.
    const Rows owed = m_session.database().run(
        u"select coalesce(sum(hsje - yisfje), 0) as yfka from ("
        "select hsje, yisfje from mxysyf where dwbh = :dwbh and jieqing <> '是' "
        "and left(djbh, 3) in (select djbs from trades where side = :side) "
        "union all select hsje, yisfje from tmp_dj_jsmx where clientid = :owner and :dwbh = '') o"_s,
        { { u"dwbh"_s, m_head.text(u"dwbh") }, { u"side"_s, m_definition.rule().text(u"owed") },
            { u"owner"_s, m_owner } });
    // showTotals() reads this back from the head to work out what remains, so it is set first.
    m_head.set(u"yfka", asMoney(owed.first().number(u"yfka")));
    showTotals();
}

QWidget *Tdj_xsjsd_frm::makeWays()
{
    auto *const ways = new QWidget;
    auto *const grid = new QGridLayout(ways);
    grid->setContentsMargins(look::windowEdge, 8, look::windowEdge, 8);
    grid->setHorizontalSpacing(look::buttonGap);
    grid->addWidget(look::makeLabel(u"辅助结算方法"_s), 0, 0);
    commands().add(
        { { .caption = u"按单据勾兑(F7)"_s, .name = u"documents"_s, .work = [this] { settle(By::Document); } },
            { .caption = u"按明细勾兑(F8)"_s, .name = u"lines"_s, .work = [this] { settle(By::Line); } },
            { .caption = u"业务员勾兑(F9)"_s, .name = u"salesman"_s, .work = [this] { settle(By::Salesman); } },
            { .caption = u"无单据勾兑"_s, .name = u"none"_s } });
    commands().setUsable(u"none", false);
    commands().action(u"none")->setToolTip(u"暂时不可用"_s);
    // Starts at 2 because the label has row 0. Places 2 to 5 become row 1 columns 0 and 1, then
    // row 2 columns 0 and 1.
    int place = 2;
    for (const QString &way : { u"documents"_s, u"lines"_s, u"salesman"_s, u"none"_s }) {
        grid->addWidget(commands().makeKeyButton(way), place / 2, place % 2);
        ++place;
    }
    return ways;
}

// --- what is settled, and where the money goes ---

QWidget *Tdj_xsjsd_frm::makeLists()
{
    QList<GridColumn> columns = m_definition.columns();
    columns.removeFirst(); // payments have no line numbers
    // Yellow marks the columns that m_payments.onTyped below treats specially.
    for (GridColumn &column : columns)
        if (u"jsfsbh jsfsmch jskl sjsz"_s.split(u' ').contains(column.field))
            column.colour = QColor(255, 255, 0);
    m_paymentGrid->setColumns(columns);
    m_paymentGrid->setDataset(&m_payments);
    m_paymentGrid->setMayAppend(true);
    m_paymentGrid->setFooter(false);
    m_paymentGrid->setEmptyText(u"选好单据后，在这里填写钱进出的账簿和金额"_s);
    // The definition names the column that Enter goes to. False leaves the move to the grid, when
    // no column is named or the entry is keydown.
    m_paymentGrid->onEnter = [this](const QString &column) {
        const QString next = m_definition.line(column).text(u"nextfldname");
        if (next.isEmpty() || next == u"keydown")
            return false;
        m_paymentGrid->setCurrentField(next);
        return true;
    };
    m_paymentGrid->setFixedHeight(look::titleRow + 3 * look::gridRow + 2);
    // An empty text makes chooseBook() show the whole list. False for other columns leaves the key
    // or double click to the grid.
    const auto offerBooks = [this](const QString &column) {
        if (column != u"jsfsbh" && column != u"jsfsmch")
            return false;
        chooseBook({});
        return true;
    };
    m_paymentGrid->onDoubleClick = offerBooks;
    // The view itself must have the focus, so F4 is not taken while an editor inside a cell has
    // it.
    m_paymentGrid->onKey = [this, offerBooks](const QString &column, const QKeyEvent *key) {
        return key->key() == Qt::Key_F4 && m_paymentGrid->view()->hasFocus() && offerBooks(column);
    };
    m_payments.setTarget(u"tmp_jsmxk"_s, { u"RowID"_s });
    // clientid ties a row added by hand to this window; reload() and clear() find rows only by it.
    // A rate of 100 lets nothing off.
    m_payments.onNewRow = [this] {
        m_payments.set({ { u"clientid"_s, m_owner }, { u"jskl"_s, 100 }, { u"canskl"_s, 100 } });
    };
    // Returning the value leaves storing it to the dataset; nullopt says that the columns were set
    // here.
    m_payments.onTyped = [this](const QString &column, const QVariant &typed) -> std::optional<QVariant> {
        if (column == u"jsfsbh" || column == u"jsfsmch") {
            // The typed text is only a search. The columns of the book that was found replace it.
            chooseBook(typed.toString().trimmed());
            return std::nullopt;
        }
        if (column != u"jskl" && column != u"sjsz")
            return typed;
        // Asked while the old rate is still in the row.
        if (column == u"jskl")
            confirmRate(this, typed.toDouble());
        m_payments.set(column, typed);
        // dueAt() reads the rate from the row, so it must be stored first. A typed sjsz leaves the
        // rate alone, and typing a rate later overwrites that amount.
        if (column == u"jskl") // what the partner is let off
            m_payments.set(u"sjsz", dueAt(m_payments.currentRow()));
        showTotals();
        return std::nullopt;
    };
    m_payments.afterPost = [this] { showTotals(); };
    // Keeps the totals moving during typing; sum() takes the unfinished text from the editor.
    m_paymentGrid->onEdited = [this] { showTotals(); };

    const auto amount = [](const QString &field, const QString &title) {
        return GridColumn{
            .field = field, .title = title, .width = 100, .format = u"0.00"_s, .footer = GridColumn::Footer::Sum
        };
    };
    // reload() shows or hides spmch and koulje to suit what was settled.
    m_settledGrid->setColumns({ { u"djbh"_s, u"单据编号"_s, 112 }, { u"rq"_s, u"日期"_s, 90 },
        { u"dwmch"_s, u"单位名称"_s, 260 }, { u"spmch"_s, u"商品名称"_s, 150 }, { u"ywy"_s, u"业务员"_s, 70 },
        { u"bm"_s, u"部门"_s, 80 }, amount(u"hsje"_s, u"含税金额"_s), amount(u"yisfje"_s, u"已结算金额"_s),
        amount(u"cysyfk"_s, u"结算金额"_s), amount(u"koulje"_s, u"其中减免"_s), amount(u"rest"_s, u"结后余额"_s) });
    m_settledGrid->setDataset(&m_settled);
    m_settledGrid->setReadOnly(true);
    m_settledGrid->setFooter(true);
    m_settledGrid->setEmptyText(u"填好上面的单位，再按F7、F8或F9勾选单据"_s);

    auto *const lists = new QWidget;
    auto *const column = new QVBoxLayout(lists);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_paymentGrid);
    QLabel *const title = look::makeLabel(u"本次结算的单据"_s);
    title->setFixedHeight(look::titleRow);
    title->setContentsMargins(look::windowEdge, 0, 0, 0);
    column->addWidget(title);
    column->addWidget(m_settledGrid, 1);
    return lists;
}

// Matches the start of jsfsbh or zjm, or any part of jsfsmch. A single match for typed text is
// taken without asking; with nothing typed the list is shown even for one. Cancelling throws
// without a message and leaves the row as it was.
void Tdj_xsjsd_frm::chooseBook(const QString &typed)
{
    Dataset books(m_session.database());
    books.open(u"select jsfsbh, jsfsmch, bqye, zjm, jsfsid from zhbuzl z where jsfsid in (select u.jsfsid from "
               u"usable_books u) "
               "and (holds_money(z) or kind = 'prepaid') " // or what was paid in advance
               "and (jsfsbh ilike :typed || '%' or zjm ilike :typed || '%' or jsfsmch ilike '%' || :typed || '%') "
               "order by jsfsbh"_s,
        { { u"typed"_s, typed } });
    if (books.isEmpty())
        throw Refused(u"没有可选记录，记录数为零！"_s);
    if ((books.count() > 1 || typed.isEmpty())
        && !pickRecord(this, m_session, books, u"Tdj_xsjsd_column"_s, u"结算方式"_s))
        throw Refused();
    // Also brings in jsfsid, by which save() tells whether a row has an account.
    m_payments.copyRow(books);
}

void Tdj_xsjsd_frm::settle(By by)
{
    m_form->fields().collect();
    if (by == By::Salesman && m_head.text(u"ywy").isEmpty())
        throw Refused(u"请先确定业务员，再选择按业务员结算!"_s);
    // The partner's name is required as well as the code.
    if (by != By::Salesman && (m_head.text(u"danwbh").isEmpty() || m_head.text(u"dwmch").isEmpty()))
        throw Refused(u"请先确定结算单位，再确定辅助结算方法"_s);
    // The date moves on only if it is still the one the window filled in. Opened on 5 March and
    // used on 6 March, it becomes the 6th; a date typed by the user stays. m_day becomes today
    // either way.
    if (m_head.text(u"rq") == std::exchange(m_day, m_session.today())) // it has been open overnight
        m_head.set(u"rq", m_day);
    const bool byLine = by == By::Line;
    Database &database = m_session.database();
    // Either the partner or the salesperson is passed, and the other is left empty.
    database.call(u"offer_to_settle"_s,
        { { u"clientid"_s, m_owner }, { u"djbs"_s, m_definition.prefix() }, { u"by_line"_s, byLine },
            { u"dwbh"_s, by == By::Salesman ? QString() : m_head.text(u"dwbh") },
            { u"ywy"_s, by == By::Salesman ? m_head.text(u"ywy") : QString() },
            { u"ywyid"_s, by == By::Salesman ? m_head.text(u"ywyid") : QString() } });
    // Cancelling also drops payments entered before, because clear() empties all three tables.
    if (SettlementTally(this, m_session, m_owner, byLine).exec() != QDialog::Accepted)
        return clear();
    database.call(u"spread_settlement"_s,
        { { u"clientid"_s, m_owner }, { u"jsdjbh"_s, m_head.text(u"djbh") }, { u"by_line"_s, byLine } });
    // Set only once the choice was accepted. reload() shows the goods by it, and save() decides by
    // it whether a partner is required.
    m_by = by;
    // With the partner emptied, showOwed() sums the offered rows, and partners() looks up the
    // names for the paper.
    if (by == By::Salesman) // each of the customers gets a settlement of its own
        m_head.set({ { u"dwbh"_s, QString() }, { u"danwbh"_s, QString() }, { u"dwmch"_s, QString() } });
    reload();
    showOwed();
    m_paymentGrid->setFocus();
    m_paymentGrid->setCurrentField(u"jsfsbh"_s);
}

// Empties the tables together or not at all, then reloads so that the grids don't show deleted
// rows. The head stays as it is; startAnew() resets that.
void Tdj_xsjsd_frm::clear()
{
    const Values mine{ { u"owner"_s, m_owner } };
    m_session.database().transaction([&] {
        for (const QString &table : { u"tmp_dj_jsmx"_s, u"tmp_js_mxls"_s, u"tmp_jsmxk"_s })
            m_session.database().run(u"delete from %1 where clientid = :owner"_s.arg(table), mine);
    });
    reload();
}

void Tdj_xsjsd_frm::reload()
{
    const Values mine{ { u"owner"_s, m_owner } };
    m_payments.open(u"select * from tmp_jsmxk where clientid = :owner order by RowID"_s, mine);
    // The table also holds offered documents that were not chosen; jieqing = 1 picks those to be
    // settled. An amount of 1000 with 300 paid before and 500 now leaves a rest of 200.
    m_settled.open(u"select t.*, hsje - yisfje - cysyfk as rest from tmp_dj_jsmx t "
                   "where clientid = :owner and jieqing = 1 order by RowID"_s,
        mine);
    m_settledGrid->changeColumn(u"spmch", [this](GridColumn &column) { column.visible = m_by == By::Line; });
    bool letsOff = false; // some of them; a rate beside the payment is for all
    for (int row = 0; row < m_settled.count(); ++row)
        letsOff |= m_settled.valueAt(row, u"koulje").toDouble() != 0;
    m_settledGrid->changeColumn(u"koulje", [=](GridColumn &column) { column.visible = letsOff; });
    showTotals();
}

// The cell being typed in is not in the dataset yet, so its text counts instead. With 100 and 200
// stored and 250 being typed over the 200, the sum is 350.
double Tdj_xsjsd_frm::sum(QStringView column) const
{
    double sum = 0;
    for (int row = 0; row < m_payments.count(); ++row) {
        const bool isTyped = row == m_payments.currentRow() && column == m_paymentGrid->currentField();
        sum += isTyped ? typedNumber(m_paymentGrid->typedText()).toDouble()
                       : m_payments.valueAt(row, column).toDouble();
    }
    return sum;
}

// What is left to pay by the agreed rates.
double Tdj_xsjsd_frm::dueAt(int row) const
{
    // The reduction koulje comes off before the rate, which is a percentage: 1000 less 50 at 98
    // gives 931.00.
    const auto number = [=, this](QStringView column) { return m_payments.valueAt(row, column).toDouble(); };
    return rounded((number(u"cysyfk") - number(u"koulje")) * number(u"jskl") / 100, 2);
}

// Say 1500 is owed and 1000 settled at a rate of 98, so 980 is due. Receiving 979.50 is within 1
// of that, so 20.50 counts as let off. Receiving 900 is not: 20 is let off and 80 is still to be
// paid. The rest is 500 in both cases. The comparison is made on the totals, not row by row.
void Tdj_xsjsd_frm::showTotals()
{
    const double settled = sum(u"cysyfk"), received = sum(u"sjsz");
    double due = 0;
    for (int row = 0; row < m_payments.count(); ++row)
        due += dueAt(row);
    if (std::abs(due - received) < 1) // cents may be let off, too; more is still to be paid
        due = received;
    m_totals->show({ { u"words"_s, MoneyToChineseCapital(received) }, { u"rest"_s, m_head.number(u"yfka") - settled },
        { u"cysyfk"_s, settled }, { u"jianmian"_s, settled - due }, { u"sjsz"_s, received } });
}

// --- commands ---

void Tdj_xsjsd_frm::run(const QString &command)
{
    // These names come from the commands of the definition; a name not listed here does nothing.
    if (command == u"Msave_dj")
        save();
    else if (command == u"printview")
        report().preview(this);
    else if (command == u"printdesg")
        report().design(this);
    else if (command == u"calculator")
        startCalculator(m_session);
    else if (command == u"Mdj_over")
        leave();
}

// Every check throws before bookNoted(), so a refused settlement stays in the window to be
// completed.
void Tdj_xsjsd_frm::save()
{
    m_form->fields().collect();
    // Brings the row being edited to rest before the rows are checked. SBP_js_dj gets no rows
    // below, only the clientid that marks them.
    m_payments.settle();
    // Goes from the last row up, since removing a row shifts those after it; the ones still to be
    // checked keep their places.
    for (int row = m_payments.count() - 1; row >= 0; --row) {
        if (!m_payments.textAt(row, u"jsfsid").isEmpty())
            continue;
        m_payments.moveTo(row);
        // The first row is kept even without an amount, so that a settlement with no account
        // chosen is refused instead of losing its only row.
        if (row > 0 && m_payments.number(u"sjsz") == 0) { // begun and left
            m_payments.remove();
            continue;
        }
        m_paymentGrid->setFocus();
        m_paymentGrid->setCurrentField(u"jsfsbh"_s);
        throw Refused(u"请先选择帐薄名称在记账！"_s);
    }
    for (Field *const field : m_form->missing()) {
        // settle() emptied the partner on purpose, so these two boxes may stay blank.
        if (m_by == By::Salesman && (field->name() == u"danwbh" || field->name() == u"dwmch"))
            continue;
        m_form->fields().focus(*field);
        throw Refused(field->caption() + u"不能为空"_s);
    }
    checkDay(this, m_session, m_form->fields(), u"rq"_s);
    Values values = m_session.context();
    values.set({ { u"djlx"_s, m_definition.type() }, { u"djbs"_s, m_definition.prefix() }, { u"clientid"_s, m_owner },
        { u"dwbh"_s, m_head.text(u"dwbh") }, { u"ywy"_s, m_head.text(u"ywy") }, { u"bm"_s, m_head.text(u"bm") },
        { u"rq"_s, m_head.text(u"rq") } });
    // Filled inside the callback, so it has a value only after bookNoted() has run the booking.
    QString number;
    bookNoted(m_session, u"%1 %2 %3 元"_s.arg(m_definition.title(), m_head.text(u"dwmch"), asMoney(sum(u"sjsz"))),
        [&] { number = m_session.database().callDeclared(u"SBP_js_dj"_s, values).first().text(u"djbh_new"); });
    // The paper takes its number from the head, so the draft number has to be replaced before
    // report() is called.
    m_head.set(u"djbh", number);
    m_session.log(m_definition.title(), u"保存 "_s + number);
    const WhatNext next = askWhatNext(this, report(), u"结算单退出"_s);
    // Only now, because report() still reads the payments and the settled documents from the
    // temporary rows.
    clear();
    startAnew();
    // Leaves after the reset, when closeEvent() finds neither payments nor changes to ask about.
    if (next == WhatNext::Leave)
        return leave();
    m_form->fields().focusFirst();
}

void Tdj_xsjsd_frm::startAnew()
{
    for (const Rows::Row box : m_definition.heads())
        m_head.set(box.text(u"fieldname"), m_definition.initialValue(box));
    // Remembered so that settle() can tell a date filled in here from one the user typed.
    m_day = m_session.today();
    // Comes after the definition's initial values and overrides them. The number is the prefix
    // with 草 for draft until save() puts in the booked one.
    m_head.set({ { u"dwbh"_s, QString() }, { u"djbh"_s, m_definition.prefix() + u'草' }, { u"rq"_s, m_day } });
    // Marks the filled boxes as unchanged; otherwise closeEvent() would ask about an untouched
    // settlement.
    m_form->fields().setStored();
    showTotals();
}

// What the paper says of them when the head names none: all those of a salesperson.
Values Tdj_xsjsd_frm::partners() const
{
    // An empty result lets report() print the head as it stands.
    if (!m_head.text(u"dwbh").isEmpty())
        return {};
    const Rows partners = m_session.database().run(u"select danwbh, dwmch from mchk where dwbh in (select dwbh from "
                                                   u"tmp_dj_jsmx where clientid = :owner and jieqing = 1) "
                                                   "order by dwbh"_s,
        { { u"owner"_s, m_owner } });
    if (partners.isEmpty())
        return {};
    Values named = partners.first().values();
    // Each customer has a settlement of its own, so one count serves for both. For three, the name
    // becomes the first one followed by 等 3 个单位, and the number is followed by 等 3 张. danwbh is
    // left out, so the paper shows the empty one of the head.
    if (const int count = partners.count(); count > 1)
        named = { { u"dwmch"_s, u"%1等 %2 个单位"_s.arg(named.value(u"dwmch").toString()).arg(count) },
            { u"djbh"_s, u"%1 等 %2 张"_s.arg(m_head.text(u"djbh")).arg(count) } };
    return named;
}

Report Tdj_xsjsd_frm::report()
{
    PrintedDocument settlement{ .definition = m_definition, .head = {}, .lines = m_paymentGrid };
    // Values found here go before those of the head, box by box.
    const Values partners = this->partners();
    for (const Field *const box : m_form->fields().fields())
        settlement.head += { box->name(), box->caption(),
            partners.contains(box->name()) ? partners.value(box->name()).toString() : m_head.text(box->name()) };
    settlement.head += { u"username"_s, u"制单人"_s, m_session.user().name };
    settlement.head += { u"dj_chonghong"_s, u"单据冲红"_s, u"否"_s };
    settlement.head += { u"cap_sjsz"_s, u"金额大写"_s, MoneyToChineseCapital(sum(u"sjsz")) };
    Report report = documentReport(m_session, settlement, Templates::Ordinary);
    // Read from the server by clientid, so the rows must still be there when the report is made.
    const Rows settled = m_session.database().call(u"settled_documents"_s, { { u"clientid"_s, m_owner } });
    report.data.setRows(u"settled"_s, RowSource::of(settled), u"本次结算的单据"_s);
    return report;
}

void Tdj_xsjsd_frm::closeEvent(QCloseEvent *event)
{
    // Without payments it asks only if the head was changed; with payments it always asks.
    const bool may = m_payments.isEmpty() ? !m_form->fields().hasChanges() || mayLoseTyped(this)
                                          : ask(this, u"您确定要退出单据吗？"_s);
    // The rows are cleared only after the user agreed, and the window closes only if clearing them
    // succeeded under guarded().
    event->setAccepted(may && guarded(this, [this] { clear(); }));
}
