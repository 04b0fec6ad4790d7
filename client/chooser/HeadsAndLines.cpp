#include "client/chooser/HeadsAndLines.h"

#include "client/definitions/Scheme.h"
#include "client/shell/ChangeNote.h"
#include "client/shell/GoodsNote.h"
#include "client/shell/GridRows.h"
#include "client/shell/Period.h"
#include "client/shell/Report.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/FinderStrip.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QAbstractItemView>
#include <QCloseEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSplitter>
#include <QToolBar>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using Heads = ChooserKind::Heads;
using Ticks = ChooserKind::Ticks;

namespace {

constexpr int restOfKeys = 120; // milliseconds
constexpr int fewHeads = look::titleRow + 7 * look::gridRow + look::footerRow;

QVBoxLayout *stacked(QWidget *page)
{
    auto *const rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    return rows;
}

QList<Values> tickedRows(Grid &grid)
{
    QList<Values> rows;
    grid.eachTickedRow([&] { rows += grid.dataset()->values(); });
    return rows;
}

// The user stays where she was: on the same row, or where it stood.
void showAgain(Dataset &data, const Rows &rows, const QString &key)
{
    const QString current = data.text(key);
    const int row = data.currentRow();
    const Dataset::Quiet quiet(data);
    data.open(rows);
    if (!data.isEmpty() && (current.isEmpty() || !data.locate({ { key, current } })))
        data.moveTo(std::clamp(row, 0, data.count() - 1));
}

// Beside the lines, which need most of the room.
int widthOf(const Grid &heads)
{
    int width = look::scrollBar;
    for (const GridColumn &column : heads.columns())
        width += column.visible ? column.width : 0;
    return std::clamp(width, 280, 380);
}

void showColumns(Grid &grid, QList<GridColumn> columns)
{
    columns.removeIf([&grid](const GridColumn &column) { return !grid.dataset()->has(column.field); });
    if (!columns.isEmpty())
        grid.setColumns(columns);
}

} // namespace

RowReader rowsOf(Session &session, const QString &statement)
{
    return [&session, statement](const Values &known) {
        return StatementValues(session)
            .with([&known](const QString &name) {
                return known.contains(name) ? std::optional(known.value(name).toString().trimmed()) : std::nullopt;
            })
            .run(statement);
    };
}

HeadsAndLines::HeadsAndLines(Session &session, const ChooserKind &kind)
    : m_session(session)
    , m_kind(kind)
    , m_headRows(session.database())
    , m_lineRows(session.database())
    , m_heads(new Grid)
    , m_lines(new Grid)
    , m_listMenu(kind.lines ? m_lines : m_heads)
{
    setObjectName(kind.name);
    addCommands();
    auto *const work = new QWidget;
    QVBoxLayout *const rows = stacked(work);
    if (!kind.fields.isEmpty()) {
        rows->addWidget(makeFields());
        rows->addWidget(look::makeLine(Qt::Horizontal));
    }
    QWidget *const lines = makeLines();
    auto *const both = new QSplitter(kind.place == Heads::Above ? Qt::Vertical : Qt::Horizontal);
    both->setChildrenCollapsible(false);
    both->addWidget(makeHeads());
    both->addWidget(lines);
    both->setStretchFactor(1, 1);
    rows->addWidget(both, 1);
    setContent(work);
    lines->setVisible(bool(kind.lines));
    setFocusProxy(m_heads);

    m_rest.setSingleShot(true);
    m_rest.setInterval(restOfKeys);
    connect(&m_rest, &QTimer::timeout, this, [this] { guarded(this, [this] { readLines(); }); });
    connect(&m_headRows, &Dataset::currentRowChanged, this, [this] { m_rest.start(); });
    read();
    showColumns(*m_heads, kind.headColumns);
    applyLayout(*m_heads, session, kind.headLayout);
    showColumns(*m_lines, kind.lineColumns);
    if (kind.lines)
        applyLayout(*m_lines, session, kind.lineLayout);
    m_lines->freezeTo(u"spmch"_s);
    showNote(); // of the columns that are seen
    both->setSizes({ kind.place == Heads::Above ? fewHeads : widthOf(*m_heads), 10000 });
    if (kind.onOpened)
        kind.onOpened(*this);
}

// --- its parts ---

void HeadsAndLines::addCommands()
{
    QList<Command> all = m_kind.commands ? m_kind.commands(*this) : QList<Command>();
    const auto has = [&all](QStringView name) {
        return std::any_of(all.cbegin(), all.cend(), [name](const Command &each) { return each.name == name; });
    };
    if (!m_kind.removal.caption.isEmpty() && !has(u"remove"))
        all.prepend({ .caption = m_kind.removal.caption, .name = u"remove"_s });
    if (m_kind.fields.isEmpty() && !has(u"refresh"))
        all += { .caption = u"刷新(&R)"_s, .name = u"refresh"_s };
    commands().run = m_listMenu.run = [this](const QString &name) { run(name); };
    if (!all.isEmpty())
        setCommands(all);
    m_listMenu.add({ .caption = u"导出数据"_s, .name = u"export"_s, .shortcut = QKeySequence(Qt::Key_F6) });
}

void HeadsAndLines::run(const QString &command)
{
    if (command == u"preview" || command == u"design")
        setProperty("paperOnly", !mayExport(m_session));
    if (command == u"remove") {
        remove();
    } else if (command == u"removeLine" && !m_lineRows.isEmpty()) {
        const Values line = m_lineRows.values();
        m_lineRows.remove();
        m_session.log(m_kind.title,
            u"删除明细: %1 %2 %3"_s.arg(
                m_headRows.text(m_kind.key), line.value(u"spmch").toString(), line.value(u"pihao").toString()));
    } else if (command == u"save") {
        const bool hasTyped = m_lineRows.isEditing();
        settle();
        if (hasTyped)
            tell(this, u"保存成功!"_s, Sign::Info);
    } else if (command == u"refresh") {
        readAll();
    } else if (command == u"preview") {
        settle();
        if (m_headRows.isEmpty())
            throw Refused(u"没有单据可以打印！"_s);
        m_lineRows.setFilter({}); // its paper is whole
        report().preview(this);
    } else if (command == u"design") {
        settle();
        report().design(this);
    } else if (command == u"layout") {
        m_kind.lines ? storeLayout(*m_lines, m_session, m_kind.lineLayout)
                     : storeLayout(*m_heads, m_session, m_kind.headLayout);
    } else if (command == u"export") {
        settle();
        exportGrid(m_session, m_kind.lines ? *m_lines : *m_heads, m_kind.title);
    } else if (command == u"close") {
        close();
    }
}

QWidget *HeadsAndLines::makeFields()
{
    auto *const strip = new QWidget;
    auto *const across = new QHBoxLayout(strip);
    across->setContentsMargins(0, 0, look::windowEdge, 0);
    m_fields = new FieldForm(m_kind.fields, FieldForm::Filters);
    FieldGroup &group = m_fields->fields();
    group.setValues(m_kind.initial);
    group.onLeave = [this](Field &field, bool changed) {
        if (changed && m_kind.onField)
            m_kind.onField(*this, field);
    };
    const auto find = [this] {
        fields()->collect();
        checkPeriod(*fields());
        if (m_kind.beforeFind)
            m_kind.beforeFind(*this);
        read();
        m_heads->setFocus();
    };
    group.onKey = [this, find](Field &, const QKeyEvent &key) {
        return (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) && (guarded(this, find), true);
    };
    for (Field *const field : group.fields())
        if (auto *const choice = dynamic_cast<ChoiceField *>(field); choice && !m_kind.beforeFind)
            connect(choice, &QComboBox::activated, this, [this] {
                guarded(this, [this] {
                    fields()->collect();
                    read(); // or the rows would be of another choice than the one that is seen
                });
            });
    auto *const button = new QPushButton(m_kind.find);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [this, find] { guarded(this, find); });
    across->addWidget(m_fields, 1);
    across->addWidget(button, 0, Qt::AlignBottom);
    across->setAlignment(button, Qt::AlignVCenter);
    return strip;
}

QWidget *HeadsAndLines::makeHeads()
{
    m_heads->setReadOnly(true);
    m_heads->setAlwaysMarked(true);
    m_heads->setFooter(true);
    m_heads->setEmptyText(m_kind.empty);
    m_heads->setDataset(&m_headRows);
    m_heads->onTaken = [this] { headTaken(); };
    m_heads->onKey = [this](const QString &, QKeyEvent *event) { return typeIntoFields(event); };
    if (m_kind.ticks == Ticks::Heads) {
        m_heads->setTickKey(m_kind.key);
        m_heads->onTicked = [this] { showNote(); };
    }
    auto *const part = new QWidget;
    QVBoxLayout *const rows = stacked(part);
    if (m_kind.lines && m_kind.place != Heads::Above) { // the lines have a title, too
        QLabel *const title = look::makeLabel(u"全部记录"_s, look::Text::Value);
        title->setFixedHeight(look::toolbar);
        title->setContentsMargins(look::windowEdge, 0, 0, 0);
        rows->addWidget(title);
        rows->addWidget(look::makeLine(Qt::Horizontal));
    }
    if (!m_kind.lines && m_kind.ticks == Ticks::Heads) {
        rows->addWidget(makeStrip());
        rows->addWidget(look::makeLine(Qt::Horizontal));
    }
    rows->addWidget(m_heads, 1);
    if (!m_kind.headBoxes.isEmpty())
        rows->addWidget(m_finders = makeFinders(m_kind.headBoxes, m_heads));
    return part;
}

// What is ticked, and all or nothing at once.
QWidget *HeadsAndLines::makeStrip()
{
    auto *const strip = new QWidget;
    strip->setFixedHeight(look::toolbar);
    auto *const across = new QHBoxLayout(strip);
    across->setContentsMargins(look::windowEdge, 0, look::windowEdge, 0);
    across->setSpacing(look::fieldGap);
    across->addWidget(m_current = look::makeLabel({}, look::Text::Value));
    across->addWidget(m_note = look::makeLabel({}));
    across->addStretch();
    if (m_kind.ticks != Ticks::None) {
        Grid *const ticked = m_kind.ticks == Ticks::Heads ? m_heads : m_lines;
        auto *const ticking = new Commands(ticked); // in its menu, too
        const bool isTaken = std::ranges::any_of(
            m_kind.fields, [](const FieldSpec &field) { return field.caption.contains(u"&A"_s); });
        ticking->add(
            { .caption = isTaken ? u"全部选择(&L)"_s : u"全部选择(&A)"_s, .work = [ticked] { ticked->tickAll(); } });
        ticking->add({ .caption = u"全部取消(&U)"_s, .work = [ticked] { ticked->untickAll(); } });
        across->addWidget(ticking->makeToolBar());
    }
    return strip;
}

QWidget *HeadsAndLines::makeLines()
{
    m_lines->setReadOnly(m_kind.typedInto.isEmpty());
    m_lines->setFooter(true);
    m_lines->setDataset(&m_lineRows);
    if (m_kind.ticks == Ticks::Lines || m_kind.ticks == Ticks::AllLines) {
        m_lines->setTickKey(m_kind.tickKey);
        m_lines->onTicked = [this] { showNote(); };
    }
    m_lines->view()->installEventFilter(this);
    m_lines->onTaken = [this] {
        if (onTaken)
            onTaken();
    };
    if (!m_kind.typedInto.isEmpty())
        prepareTyping();

    auto *const part = new QWidget;
    QVBoxLayout *const rows = stacked(part);
    if (m_kind.lines) {
        rows->addWidget(makeStrip());
        rows->addWidget(look::makeLine(Qt::Horizontal));
    }
    rows->addWidget(m_lines, 1);
    if (!m_kind.lineBoxes.isEmpty())
        rows->addWidget(makeFinders(m_kind.lineBoxes, m_lines));
    return part;
}

void HeadsAndLines::prepareTyping()
{
    m_lineRows.setTarget(m_kind.typedInto);
    m_lineRows.beforePost = [this] {
        if (m_kind.beforeLine)
            m_kind.beforeLine(m_lineRows);
        m_changes = changeNote(m_session, m_kind.typedInto, m_lineRows.changes());
    };
    m_lineRows.afterPost = [this] {
        if (!m_changes.isEmpty())
            m_session.log(m_kind.title,
                u"修改: %1 %2 %3"_s.arg(m_lineRows.text(m_kind.key), m_lineRows.text(u"spmch"), m_changes));
    };
}

QWidget *HeadsAndLines::makeFinders(const QList<ChooserKind::Box> &boxes, Grid *list)
{
    auto *const strip = new FinderStrip(list);
    for (const ChooserKind::Box &box : boxes)
        strip->add(box.caption, [this, work = box.work](const QString &typed) {
            settle();
            work(*this, typed);
        });
    return strip;
}

// --- rows ---

Values HeadsAndLines::known() const
{
    Values known = m_fields ? m_fields->fields().values() : m_kind.initial;
    known.set(m_headRows.values());
    return known;
}

void HeadsAndLines::read()
{
    leaveLines();
    showAgain(m_headRows, m_kind.heads(m_fields ? m_fields->fields().values() : m_kind.initial), m_kind.key);
    m_rest.stop();
    if (m_kind.lines && !m_headRows.isEmpty() && m_headRows.text(m_kind.key) == m_shown)
        showAgain(m_lineRows, m_kind.lines(known()), m_kind.tickKey);
    readLines();
}

void HeadsAndLines::readAll()
{
    leaveLines();
    m_headRows.setFilter({});
    m_lineRows.setFilter({});
    read();
}

void HeadsAndLines::settle()
{
    m_rest.stop();
    leaveLines();
    readLines();
}

// What is typed belongs to the head that is shown. When it is refused, that one becomes the current one again.
void HeadsAndLines::leaveLines()
{
    try {
        m_lineRows.settle();
    } catch (...) {
        m_headRows.locate({ { m_kind.key, m_shown } });
        m_rest.stop();
        throw;
    }
}

// Boxes are kept by a column that is the same in every document, so a new head starts with new ones.
void HeadsAndLines::readLines()
{
    const QString current = m_headRows.text(m_kind.key);
    if (!m_kind.lines || (current == m_shown && m_lineRows.isOpen()))
        return showNote();
    leaveLines();
    m_lineRows.setFilter({}); // what was looked for in another document
    if (m_headRows.isEmpty() && (m_lineRows.isOpen() || !m_kind.none.isEmpty()))
        m_lineRows.open(Rows());
    else
        m_lineRows.open(m_kind.lines(known()));
    m_lineRows.first();
    m_shown = current;
    if (m_kind.ticks == Ticks::AllLines || m_kind.ticks == Ticks::Lines)
        m_lines->untickAll();
    if (m_kind.ticks == Ticks::AllLines)
        m_lines->tickAll();
    showNote();
}

void HeadsAndLines::showNote()
{
    if (!m_current)
        return;
    const bool isEmpty = m_headRows.isEmpty();
    if (m_kind.lines)
        m_current->setText(isEmpty ? u"明细"_s : m_shown + u" 的明细"_s);
    if (m_kind.note && !isEmpty)
        m_note->setText(m_kind.note(m_headRows.values(), m_lineRows));
    else
        m_note->setText(m_kind.ticks == Ticks::None ? QString() : ticked());
}

// Who looks up one document after the other means all that she has ticked. Where nothing is looked up, one that isn't
// in the list is gone.
QList<Values> HeadsAndLines::tickedHeads()
{
    m_collected.removeIf([this](const auto &each) { return !m_fields || !m_heads->ticks().contains(each.key()); });
    m_heads->eachTickedRow([&] { m_collected.insert(m_headRows.text(m_kind.key), m_headRows.values()); });
    return m_collected.values();
}

QString HeadsAndLines::ticked()
{
    Grid &grid = m_kind.ticks == Ticks::Heads ? *m_heads : *m_lines;
    const QList<Values> ticked = m_kind.ticks == Ticks::Heads ? tickedHeads() : tickedRows(grid);
    QString text = u"已选 %1 行"_s.arg(ticked.size());
    if (const qsizetype hidden = ticked.size() - grid.tickedCount(); hidden > 0)
        text += u"（其中 %1 行现在没有列出）"_s.arg(hidden);
    text += u"，共 %1 行"_s.arg(grid.dataset()->count());
    const QList<GridColumn> columns = grid.columns();
    for (const QString &amount : { u"hsje"_s, u"je"_s }) // between stores there is no tax
        if (std::any_of(columns.cbegin(), columns.cend(),
                [&](const GridColumn &each) { return each.visible && each.field == amount; })) {
            DecimalSum sum;
            for (const Values &each : ticked)
                sum.add(each.value(amount).toDouble());
            return text + u"，勾选金额 "_s + asMoney(sum.value());
        }
    return text;
}

Chosen HeadsAndLines::chosen()
{
    settle();
    Chosen chosen{ .head = m_headRows.values(), .heads = {}, .lines = {}, .fields = {} };
    if (m_fields)
        chosen.fields = m_fields->fields().values();
    if (m_kind.ticks == Ticks::Heads)
        chosen.heads = tickedHeads();
    else if (!m_headRows.isEmpty())
        chosen.heads = { chosen.head };
    if (m_kind.ticks == Ticks::Lines || m_kind.ticks == Ticks::AllLines)
        chosen.lines = tickedRows(*m_lines);
    else
        m_lineRows.eachRow([&] { chosen.lines += m_lineRows.values(); });
    return chosen;
}

// --- what the user does ---

QString HeadsAndLines::goodsOf(const Values &head) const
{
    QList<Values> lines;
    if (m_kind.lines)
        for (const Rows read = m_kind.lines(head); const Rows::Row line : read)
            lines += line.values();
    return goodsNote(lines);
}

void HeadsAndLines::remove()
{
    const QList<Values> heads = m_kind.ticks == Ticks::Heads ? (settle(), tickedRows(*m_heads)) : chosen().heads;
    if (heads.isEmpty())
        throw Refused(m_kind.nothing);
    const ChooserKind::Removal &removal = m_kind.removal;
    QStringList keys, names;
    for (const Values &head : heads) {
        if (removal.check)
            removal.check(head);
        keys += head.value(m_kind.key).toString().trimmed();
        names += head.value(removal.named.isEmpty() ? m_kind.key : removal.named).toString().trimmed();
    }
    const auto named = [&names](const QString &text) { return QString(text).replace(u"%1"_s, names.join(u'、')); };
    const QString which = removal.question.contains(u"%1") ? QString() : u"\n%1"_s;
    if (!ask(this, named(removal.question + which), { .buttons = Question::OkCancel }))
        return;
    QStringList gone;
    m_session.database().transaction([&] {
        for (const Values &head : heads) {
            Values known = this->known();
            known.set(head);
            gone += (head.value(m_kind.key).toString().trimmed() + u' ' + goodsOf(known)).trimmed();
            for (const QString &statement : removal.statements)
                rowsOf(m_session, statement)(known);
            if (removal.also)
                removal.also(head);
        }
    });
    read();
    for (int row = 0; row < m_headRows.count(); ++row)
        if (const QString key = m_headRows.textAt(row, m_kind.key); keys.contains(key))
            throw Refused(key + u" 已被使用，没有删除。"_s);
    m_session.log(m_kind.title, u"删除: "_s + gone.join(u' '));
    if (removal.then)
        for (const Values &head : heads)
            removal.then(head);
    if (!removal.done.isEmpty())
        tell(this, named(removal.done), Sign::Info);
}

Report HeadsAndLines::report() const
{
    Report report = m_kind.report();
    QStringList note; // a plain list says whose lines they are
    for (const GridColumn &column : m_heads->columns())
        if (const QString text = m_headRows.text(column.field); column.visible && !text.isEmpty())
            note += column.title + u'：' + text;
    report.addRows(u"mx"_s, *m_lines, m_kind.title, note.join(u"　"_s));
    for (const Values::Value &each : m_headRows.values()) // templates also print what the list leaves out
        report.data.setVariable(u"单据变量"_s, each.name, each.value.toString().trimmed());
    for (const GridColumn &column : m_heads->columns())
        report.data.setVariable(u"单据变量"_s, column.field + u'#' + column.title, m_headRows.text(column.field));
    return report;
}

void HeadsAndLines::headTaken()
{
    settle();
    if (m_kind.ticks == Ticks::Lines && m_lines->ticks().isEmpty())
        m_lines->setFocus();
    else if (onTaken)
        onTaken();
}

bool HeadsAndLines::typeIntoFields(QKeyEvent *event)
{
    auto *first = m_finders ? static_cast<QLineEdit *>(m_finders->focusProxy()) : nullptr;
    if (m_fields)
        for (Field *const field : fields()->fields())
            if (auto *const line = dynamic_cast<TextField *>(field);
                line && !first && !line->isReadOnly() && !dynamic_cast<DropField *>(field))
                first = line;
    return first && typeAfresh(*first, *event);
}

void HeadsAndLines::storeLayouts()
{
    storeLayout(*m_heads, m_session, m_kind.headLayout);
    if (m_kind.lines)
        storeLayout(*m_lines, m_session, m_kind.lineLayout);
}

// Who goes to the lines means those of the current head.
bool HeadsAndLines::eventFilter(QObject *lines, QEvent *event)
{
    if (event->type() == QEvent::FocusIn && m_rest.isActive())
        guarded(this, [this] { settle(); });
    return Page::eventFilter(lines, event);
}

void HeadsAndLines::closeEvent(QCloseEvent *event)
{
    event->setAccepted(mayClose(this, [this] { leaveLines(); }));
}
