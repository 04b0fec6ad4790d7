#include "client/documents/DocumentForm.h"

#include "client/documents/DeviceStrip.h"
#include "client/documents/DrawnLines.h"
#include "client/documents/ShownTotals.h"
#include "client/documents/Signatures.h"
#include "client/files/Files.h"
#include "client/query/GoodsLedger.h"
#include "client/shell/GoodsScan.h"
#include "client/shell/GridRows.h"
#include "client/shell/Session.h"
#include "platform/data/Soon.h"
#include "platform/widgets/CellDelegate.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Page.h"
#include "platform/widgets/Scans.h"

#include <QAbstractItemView>
#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QShortcut>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// Two pairs of types ask for the same; the books, too, hold the same.
const QHash<QString, QString> purposes{
    { u"113"_s, u"供应商事后退差价或要补差价时填写；入库单价格填错了，请用“采购调价单”"_s },
    { u"117"_s, u"入库单价格填错了，在这里更正；供应商事后退差价或要补差价，请用“采购退补价单”"_s },
    { u"213"_s, u"事后退差价给客户或向客户补收时填写；出库单价格填错了，请用“销售调价单”"_s },
    { u"217"_s, u"出库单价格填错了，在这里更正；事后退差价给客户或向客户补收，请用“销售退补价单”"_s },
};

QString whereItComesFrom(const Definition &definition)
{
    const QList<Command> commands = definition.commands();
    const auto pull = std::ranges::find(commands, u"提取单据"_s, &Command::parent);
    if (pull == commands.end())
        return {};
    const bool isTyped = pull->name.startsWith(u"cloud_"); // the first of its kind
    return (isTyped ? u"直接填写，或者"_s : QString()) + u"用“提取单据”里的“%1”"_s.arg(pull->caption);
}

// In place of the lines.
QString whatComesFirst(const Definition &definition)
{
    if (purposes.contains(definition.type()))
        return purposes.value(definition.type());
    const QString source = whereItComesFrom(definition);
    if (!definition.mayAppend())
        return source;
    return u"填好上面的项目，按回车录入明细"_s + (source.isEmpty() ? QString() : u"；或者"_s + source);
}

} // namespace

Tdj_design_frm::Tdj_design_frm(Session &session, const QString &type)
    : m_session(session)
    , m_definition(session, type)
    , m_document(session, m_definition)
    , m_clerk(*this, session, &m_definition)
    , m_lineEntry(m_document, m_clerk)
    , m_headEntry(m_document, m_clerk)
{
    setObjectName(u"Tdj_design_frm"_s);
    setWindowTitle(m_definition.title());
    m_document.beginFirst();
    m_clerk.toHead = [this](const QString &box) { showHead(box); };
    m_clerk.toColumn = [this](const QString &column) {
        if (!hasFocusInside(m_grid))
            m_grid->setFocus(); // as when the save has found something
        m_grid->setCurrentField(column);
    };

    setCommands(m_definition.commands());
    commands().run = [this](const QString &name) { run(name); };
    makeHead();
    makeShortcuts();
    add(m_head);
    drawLines(session, m_definition, m_head);
    if (!m_definition.hasLines()) {
        if (const QString source = whereItComesFrom(m_definition); !source.isEmpty())
            addStrip().addWidget(look::makeLabel(source, look::Text::Note));
        return;
    }
    makeLines();
    makePopupMenu();
    setContent(m_grid);
    if (DeviceScan::isUsed(m_document))
        add(m_devices = new DeviceStrip(m_document, m_lineEntry, m_clerk));
    takeGoodsScans(
        this, session, [this](const QString &code) { isDevice(code) ? m_devices->scan(code) : addScanned(code); },
        [this] { return m_document.lines().has(u"spbh") && m_definition.mayAppend() && m_document.reversed.isEmpty(); },
        [this](const QString &code) { return isDevice(code); });
    add(m_totals = new TotalsPanel(shownTotals(m_session, m_definition)));
    m_document.onTotals = [this] { m_totals->show(m_document.totals()); };
    m_document.onTotals();
    followTyping();
}

void Tdj_design_frm::makeHead()
{
    const auto kindOf = [](const Rows::Row &box) {
        const QString hook = box.text(u"ondblfunc");
        if (isSignature(box) || hook == u"getfieldvalues" || hook.startsWith(u"ttget"))
            return FieldSpec::Asked;
        if (box.text(u"lx") == u"S" || hook == u"getdate")
            return FieldSpec::Date;
        const FieldSpec::Kind kind = Definition::usualKind(box);
        if (kind != FieldSpec::Text || (hook.isEmpty() && box.text(u"fldtype") != u"实数"))
            return kind;
        return hook.isEmpty() ? FieldSpec::Number : FieldSpec::Picked;
    };
    QList<FieldSpec> fields = m_definition.fields(u"BCLSP", kindOf);
    fields.removeIf([this](const FieldSpec &field) { return !m_document.head().has(field.name); }); // totals
    for (FieldSpec &field : fields)
        if (field.kind == FieldSpec::Asked)
            field.readOnly = false; // only a dialog fills it
    m_head = new FieldForm(fields, FieldForm::Head);
    fillChoices(*m_head, m_definition, m_session);
    FieldGroup &group = m_head->fields();
    group.bind(m_document.head());
    if (!m_definition.hasLines()) {
        acceptBarcodes(group);
        group.passesChecks = true;
    }
    group.onLeave = [this](Field &field, bool changed) {
        if (changed)
            m_headEntry.typed(field.name());
    };
    group.onDoubleClick = [this](Field &field) {
        QKeyEvent opensList(QEvent::KeyPress, Qt::Key_F4, Qt::NoModifier); // of a date: the calendar
        if (dynamic_cast<DateField *>(&field))
            QApplication::sendEvent(field.widget(), &opensList);
        openList(field);
    };
    for (Field *const field : group.fields())
        if (auto *const picked = dynamic_cast<PickField *>(field))
            picked->onOpen = [this, field] { openList(*field); };
    group.onEnd = [this] { goToLines(); };
    if (Field *const atOnce = group.field(u"isjs")) {
        atOnce->onEdited = [this] { guarded(this, [this] { payAtOnce(); }); };
        keepPayment();
    }
    chooseOneOf(u"GSP_Agree_QS", u"GSP_Disagree_QS");
    chooseOneOf(u"enterprisetype", u"jingyinqy");
    if (const Field *const field = firstToFill())
        setFocusProxy(field->widget()); // a window that opens is ready to be typed into
}

// What isn't known yet; in an approval that is one's own opinion.
Field *Tdj_design_frm::firstToFill() const
{
    Field *first = nullptr;
    for (Field *const field : m_head->fields().fields()) {
        if (field->isReadOnly() || field->widget()->isHidden() || !(field->widget()->focusPolicy() & Qt::TabFocus))
            continue;
        if (field->text().isEmpty())
            return field;
        if (!first)
            first = field;
    }
    return first;
}

void Tdj_design_frm::openList(Field &field)
{
    m_head->fields().openList(
        field, [&](bool isTyped) { isTyped ? m_headEntry.typed(field.name()) : m_headEntry.wanted(field.name()); });
}

// Two checks of which one holds.
void Tdj_design_frm::chooseOneOf(QStringView one, QStringView other)
{
    const auto follow = [this](Field *changed, Field *follower) {
        if (changed && follower)
            changed->onEdited = [this, changed, follower] {
                m_document.head().set(follower->name(), changed->text() == u"是" ? u"否"_s : u"是"_s);
            };
    };
    follow(m_head->field(one), m_head->field(other));
    follow(m_head->field(other), m_head->field(one));
}

void Tdj_design_frm::makeShortcuts()
{
    const auto jump = [this](const QKeySequence &keys, const QString &box) {
        if (m_head->field(box))
            connect(new QShortcut(keys, this), &QShortcut::activated, this, [this, box] { showHead(box); });
    };
    jump(u"Alt+X"_s, u"xshy"_s);
    jump(u"Alt+Y"_s, u"ywy"_s);
    jump(u"Alt+C"_s, u"cardcode"_s);
    auto *const clock = new QTimer(this);
    connect(clock, &QTimer::timeout, this, [this] {
        if (m_head->field(u"ontime"))
            m_document.head().set(u"ontime", m_session.time());
        m_document.followDay();
    });
    clock->start(1000);
}

void Tdj_design_frm::makeLines()
{
    m_grid = new Grid;
    m_grid->setObjectName(u"DBGridEh1"_s);
    m_grid->setColumns(m_definition.columns());
    m_grid->freezeTo(u"spmch"_s); // of which goods a line is
    m_grid->setFooter(false); // the totals stand below
    m_grid->setMayAppend(m_definition.mayAppend());
    m_grid->setMayRemove(true);
    m_grid->setEmptyText(whatComesFirst(m_definition));
    m_grid->setDataset(&m_document.lines());
    m_grid->onEnter = [this](const QString &column) { return leaveCell(column); };
    m_grid->onKey = [this](const QString &column, const QKeyEvent *key) { return takeKey(column, *key); };
    m_grid->onDoubleClick = [this](const QString &column) { return m_lineEntry.chooseAgain(column); };
    acceptScans(m_grid, [this](const QString &code) {
        return m_grid->currentField() == u"spbh" && m_document.lines().text(u"spbh").isEmpty() && !isDevice(code);
    });
}

bool Tdj_design_frm::isDevice(const QString &code) const { return m_devices && m_devices->knows(code); }

// The totals count the line that is being typed, once all that follows from a cell is there.
void Tdj_design_frm::followTyping()
{
    auto *const later = new QTimer(this);
    later->setSingleShot(true);
    connect(later, &QTimer::timeout, this, [this] {
        if (!m_document.id().isEmpty())
            guarded(this, [this] { m_document.sumUp(); });
    });
    const auto count = [later] { later->start(); };
    connect(&m_document.lines(), &Dataset::dataChanged, later, count);
    connect(&m_document.lines(), &Dataset::rowsRemoved, later, count); // Esc
}

// It comes back in the next window of this type, with the line that is being typed. What stands in the head alone
// is lost, an approval too, and so are lines that only change or take back a saved document: it is free for others at
// once.
void Tdj_design_frm::closeEvent(QCloseEvent *event)
{
    if (m_document.id().isEmpty()) // it is done with: saved, or given up after a question
        return event->accept();
    const bool comesBack = m_document.comesBack();
    event->setAccepted(mayClose(this, [&] {
        if (comesBack) {
            m_head->fields().collect();
            m_document.lines().settle();
            m_document.keepHead();
        } else if (isBegun()) {
            throw Refused(m_definition.title());
        }
    }));
    if (event->isAccepted() && !comesBack)
        guarded(this, [this] { m_document.discard(); });
}

bool Tdj_design_frm::isBegun() const { return m_head->fields().isTyping() || !m_document.isBlank(); }

void Tdj_design_frm::showEvent(QShowEvent *event)
{
    if (m_grid)
        m_grid->setPostsWhenLeft(true);
    Page::showEvent(event);
}

// Behind another window a line stays as it is: what it lacks would be told over the wrong document.
void Tdj_design_frm::hideEvent(QHideEvent *event)
{
    if (m_grid)
        m_grid->setPostsWhenLeft(false);
    Page::hideEvent(event);
}

// Later, since the rule that sends her there may run while the focus changes.
void Tdj_design_frm::showHead(const QString &name)
{
    soon(this, [this, name] {
        if (Field *const field = m_head->field(name))
            m_head->fields().focus(*field);
    });
}

// --- keys ---

void Tdj_design_frm::goToLines()
{
    if (!m_grid)
        return;
    m_grid->setFocus();
    // After the last box has looked up what was typed into it.
    soon(this, [this] {
        guarded(this, [this] {
            if (m_document.lines().isEmpty() && m_definition.mayAppend())
                m_document.lines().append();
            m_grid->setCurrentField(m_definition.switchValue(u"nextrow_dyjdzd", u"spbh"_s));
        });
    });
}

// Later, when the field or cell that the code was scanned into has closed.
void Tdj_design_frm::addScanned(const QString &code)
{
    m_grid->setFocus();
    soon(this, [this, code] {
        guarded(this, [&, this] {
            m_document.lines().append();
            m_grid->setCurrentField(u"spbh"_s);
            m_document.lines().enter(u"spbh"_s, code); // by no key: a refused box of the head takes the focus back
            leaveCell(u"spbh"_s);
        });
    });
}

bool Tdj_design_frm::leaveCell(const QString &column)
{
    Dataset &lines = m_document.lines();
    if (!lines.isEmpty() && (column == u"spbh" || column == u"spmch") && lines.text(column).isEmpty())
        return true; // without goods there is nothing to go on with
    if (column == u"shl" && !lines.isEmpty() && lines.number(column) == 0 && !lines.has(u"jshshl"))
        return true; // who has pressed Enter for a list that didn't open would type the quantity into the price
    if (m_lineEntry.lacksBatch()) {
        m_grid->setCurrentField(u"pihao"_s);
        lines.enter(u"pihao"_s, QString()); // opens the list
        if (m_lineEntry.lacksBatch())
            return true;
    }
    const QString next = m_definition.line(column).text(u"nextfldname");
    if (!lines.isEmpty() && next.isEmpty())
        return false;
    if (next == u"keydown" && column != u"jshyy" && m_lineEntry.lacksReason()) { // it may wait
        m_grid->setCurrentField(u"jshyy"_s);
        return true;
    }
    if (!lines.isEmpty() && next != u"keydown") {
        m_grid->setCurrentField(next);
        return true;
    }
    if (lines.currentRow() + 1 < lines.count())
        lines.next();
    else if (m_definition.mayAppend() && m_document.reversed.isEmpty())
        lines.append();
    else
        lines.settle();
    const bool hasGoods = !lines.isEmpty() && !lines.text(u"spid").isEmpty(); // brought by another paper, say
    const QString gap = hasGoods ? gapIn(lines.currentRow()) : QString();
    m_grid->setCurrentField(gap.isEmpty() ? m_definition.switchValue(u"nextrow_dyjdzd", u"spbh"_s) : gap);
    return true;
}

bool Tdj_design_frm::takeKey(const QString &column, const QKeyEvent &key)
{
    if (key.key() == Qt::Key_F4 && m_grid->view()->hasFocus()) { // not while the cell is typed into
        const bool hasList = m_grid->onDoubleClick(column);
        if (!hasList && m_lineEntry.mayDiscount())
            m_lineEntry.discount(LineEntry::Goods::All);
        return hasList || m_lineEntry.mayDiscount();
    }
    if (key.key() == Qt::Key_Escape && m_grid->view()->hasFocus())
        return keepsWholeLine();
    const QString text = key.text();
    if (text.isEmpty() || !text.at(0).isPrint() || key.modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return false;
    if (m_document.lines().isEmpty() && m_definition.mayAppend()) {
        m_document.lines().append(); // typing begins the first line
        m_grid->setCurrentField(m_definition.switchValue(u"nextrow_dyjdzd", u"spbh"_s));
        return false;
    }
    if (column != u"shl" || text.at(0).isDigit() || text == u"." || text == u" ")
        return false;
    if (text == u"-" && m_definition.type() == u"130")
        return false;
    throw Refused(text == u"-" ? u"数量不能输入负数!"_s : u"请输入数字数!"_s);
}

// Esc takes back a new line, or what was changed in one, but not by a slip: goods with their quantity or what was
// copied from the box, or what was accepted in a line that is there.
bool Tdj_design_frm::keepsWholeLine()
{
    const Dataset &lines = m_document.lines();
    if (lines.state() == Dataset::State::Insert) {
        if (lines.number(u"shl") != 0)
            return m_clerk.ask(u"这一行已有商品和数量，确定要取消吗？"_s, {}) != true;
        const bool isNewBatch = !lines.text(u"pihao").isEmpty() && lines.text(u"GuidPiCi").isEmpty();
        return (isNewBatch || !lines.text(u"ywyfyl").isEmpty())
            && m_clerk.ask(u"这一行已填了批号或用法，确定要取消吗？"_s, {}) != true;
    }
    return lines.isTouched() && m_clerk.ask(u"确定要取消对这一行的修改吗？"_s, {}) != true;
}

// --- paid at once ---

void Tdj_design_frm::payAtOnce()
{
    const bool isPaid = m_head->fields().text(u"isjs") == u"是";
    m_document.head().set({ { u"isjs"_s, isPaid ? u"是"_s : u"否"_s }, { u"jsfsbh"_s, isPaid ? QString() : u"无"_s },
        { u"jsfsmch"_s, isPaid ? QString() : u"无"_s }, { u"sjsz"_s, isPaid ? m_document.amountToPay() : u"0.00"_s } });
    openPayment(isPaid);
}

// What was brought in may be paid.
void Tdj_design_frm::keepPayment()
{
    if (m_document.head().isYes(u"isjs"))
        openPayment(m_document.reversed.isEmpty());
    else
        payAtOnce();
}

void Tdj_design_frm::openPayment(bool isPaid)
{
    for (const QString &box : { u"jsfsbh"_s, u"jsfsmch"_s, u"sjsz"_s })
        if (Field *const field = m_head->field(box))
            field->setReadOnly(!isPaid);
}

// --- the popup menu of the lines ---

void Tdj_design_frm::addToPopupMenu(
    const QString &caption, const std::function<void()> &work, const QKeySequence &shortcut)
{
    auto *const action = new QAction(caption, m_grid);
    action->setShortcut(shortcut);
    connect(action, &QAction::triggered, this, [this, work] { commanded(this, work, m_grid); });
    m_grid->addAction(action);
}

void Tdj_design_frm::makePopupMenu()
{
    const LineKind kind(m_definition.rule().values());
    const QString reports = kind.isInspected() ? u"商品注册批件检验报告书上传管理"_s : u"批号检验报告书图片管理"_s;
    if (kind.isInspected()) {
        const auto mark
            = [this](const QString &caption, const QString &verdict, bool all, const QKeySequence &key = {}) {
                  addToPopupMenu(
                      caption, [=, this] { m_lineEntry.mark(verdict, all); }, key);
              };
        mark(u"全部检验合格"_s, u"合格"_s, true, u"Ctrl+A"_s);
        mark(u"全部检验不合格"_s, u"不合格"_s, true, u"Ctrl+N"_s);
        mark(u"全部恢复未检"_s, u"未检"_s, true);
        mark(u"当前记录检验合格"_s, u"合格"_s, false);
        QAction *const ofCurrentLine = m_grid->actions().constLast();
        mark(u"当前记录检验不合格"_s, u"不合格"_s, false);
        mark(u"当前记录恢复未检"_s, u"未检"_s, false);
        m_grid->onDoubleClick = [=, this, verdicts = m_grid->actions()](const QString &column) {
            if (column != u"gsp_check")
                return m_lineEntry.chooseAgain(column);
            const QAbstractItemView &cells = *m_grid->view();
            const QRect cell = cells.visualRect(cells.currentIndex());
            auto *const menu = new QMenu(this);
            menu->setAttribute(Qt::WA_DeleteOnClose);
            menu->addActions(verdicts);
            menu->popup(cells.viewport()->mapToGlobal(cell.bottomLeft()));
            menu->setActiveAction(ofCurrentLine);
            return true;
        };
    }
    if (kind.isPurchase() && kind.comesIn) // what was ordered as one comes in several batches
        addToPopupMenu(
            u"复制信息"_s, [this] { m_lineEntry.copyCurrent(); }, u"Ctrl+Q"_s);
    if (kind.rejects())
        addToPopupMenu(u"按数量拆分记录"_s, [this] { m_lineEntry.splitCurrent(); });
    if (m_lineEntry.mayDiscount()) {
        addToPopupMenu(
            u"单品折扣"_s, [this] { m_lineEntry.discount(LineEntry::Goods::Current); }, u"F3"_s);
        // In a column with a list F4 opens that one.
        addToPopupMenu(u"整单折扣(在数量里按 F4)"_s, [this] { m_lineEntry.discount(LineEntry::Goods::All); });
    }
    if (m_document.lines().has(u"spid")) {
        addToPopupMenu(
            u"商品帐页(F6)"_s, [this] { showGoodsLedger(this, m_session, m_document.lines().text(u"spid")); }, u"F6"_s);
        addToPopupMenu(reports, [this] { showBatchFiles(this, m_session, m_document.lines()); });
    }
    if (m_document.lines().has(u"hw") && kind.comesIn)
        addToPopupMenu(kind.isInspected() ? u"整单货位设定"_s : u"整单设定货位"_s, [this] { setPlaceOfAll(); });
    if (DeviceScan::isUsed(m_document))
        addToPopupMenu(u"录入UDI码"_s, [this] { checkByScanning(this, m_document); });
    addToPopupMenu(u"删除商品"_s, [this] { m_document.lines().remove(); });
    addToPopupMenu(u"单据明细数据导出"_s, [this] { exportGrid(m_session, *m_grid, m_definition.title()); });
}
