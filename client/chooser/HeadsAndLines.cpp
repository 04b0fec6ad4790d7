#include "client/chooser/HeadsAndLines.h"

#include "client/shell/Scheme.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QSplitter>
#include <QToolBar>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr int restOfKeys = 120; // milliseconds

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
{
    setObjectName(kind.name);
    auto *const rows = stacked(this);
    makeCommands(*rows);
    makeFields(*rows);
    makeHeads();
    QWidget *const lines = makeLines();
    auto *const both = new QSplitter(kind.place == ChooserKind::Heads::Above ? Qt::Vertical : Qt::Horizontal);
    both->setChildrenCollapsible(false);
    both->addWidget(m_heads);
    both->addWidget(lines);
    both->setStretchFactor(1, 1);
    both->setSizes(kind.place == ChooserKind::Heads::Above
            ? QList{ look::titleRow + 7 * look::gridRow + look::footerRow, 10000 }
            : QList{ 380, 10000 });
    rows->addWidget(both, 1);
    lines->setVisible(bool(kind.lines));
    setFocusProxy(m_heads);

    m_rest.setSingleShot(true);
    m_rest.setInterval(restOfKeys);
    connect(&m_rest, &QTimer::timeout, this, [this] { guarded(this, [this] { readLines(); }); });
    connect(&m_headRows, &Dataset::currentRowChanged, this, [this] { m_rest.start(); });
    read();
    applyLayout(*m_heads, session, kind.headLayout);
    QList<GridColumn> columns = kind.lineColumns;
    columns.removeIf([this](const GridColumn &column) { return !m_lineRows.has(column.field); });
    if (!columns.isEmpty())
        m_lines->setColumns(columns);
    if (kind.lines)
        applyLayout(*m_lines, session, kind.lineLayout);
    if (kind.onOpened)
        kind.onOpened(*this);
}

void HeadsAndLines::makeCommands(QVBoxLayout &rows)
{
    const bool reads = m_kind.fields.isEmpty();
    if (!reads && m_kind.removal.caption.isEmpty() && !m_kind.commands)
        return;
    auto *const commands = new Commands(this);
    if (!m_kind.removal.caption.isEmpty())
        commands->add({ .caption = m_kind.removal.caption, .work = [this] { remove(); } });
    if (m_kind.commands)
        commands->add(m_kind.commands(*this));
    if (reads)
        commands->add({ .caption = u"刷新(&R)"_s, .work = [this] { read(); } });
    rows.addWidget(commands->makeToolBar());
}

void HeadsAndLines::makeFields(QVBoxLayout &rows)
{
    if (m_kind.fields.isEmpty())
        return;
    auto *const strip = new QWidget;
    auto *const across = new QHBoxLayout(strip);
    across->setContentsMargins(0, 0, look::windowEdge, 0);
    m_fields = new FieldForm(m_kind.fields, FieldForm::Head);
    FieldGroup &group = m_fields->fields();
    group.setValues(m_kind.initial);
    group.onLeave = [this](Field &field, bool changed) {
        if (changed && m_kind.onField)
            m_kind.onField(*this, field);
    };
    const auto find = [this] {
        fields()->collect();
        read();
        m_heads->setFocus();
    };
    group.onKey = [this, find](Field &, const QKeyEvent &key) {
        return (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) && (guarded(this, find), true);
    };
    auto *const button = new QPushButton(u"查询单据(&S)"_s);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [this, find] { guarded(this, find); });
    across->addWidget(m_fields, 1);
    across->addWidget(button, 0, Qt::AlignBottom);
    across->setAlignment(button, Qt::AlignVCenter);
    rows.addWidget(strip);
    rows.addWidget(look::makeLine(Qt::Horizontal));
}

void HeadsAndLines::makeHeads()
{
    m_heads->setReadOnly(true);
    m_heads->setAlwaysMarked(true);
    m_heads->setFooter(true);
    m_heads->setEmptyText(u"没有符合条件的记录"_s);
    m_heads->setDataset(&m_headRows);
    m_heads->onTaken = [this] { headTaken(); };
    m_heads->onKey = [this](const QString &, QKeyEvent *event) { return typeIntoFields(event); };
    if (m_kind.ticks == ChooserKind::Ticks::Heads)
        m_heads->setTickKey(m_kind.tickKey.isEmpty() ? m_kind.key : m_kind.tickKey);
}

QWidget *HeadsAndLines::makeLines()
{
    auto *const part = new QWidget;
    auto *const rows = stacked(part);
    auto *const strip = new QWidget;
    strip->setFixedHeight(look::toolbar);
    auto *const across = new QHBoxLayout(strip);
    across->setContentsMargins(look::windowEdge, 0, look::windowEdge, 0);
    across->setSpacing(look::fieldGap);
    across->addWidget(m_current = look::makeLabel({}, look::Text::Value));
    across->addWidget(m_note = look::makeLabel({}));
    across->addStretch();
    const bool hasBoxes = m_kind.ticks != ChooserKind::Ticks::None;
    Grid *const ticked = m_kind.ticks == ChooserKind::Ticks::Heads ? m_heads : m_lines;
    if (hasBoxes) {
        auto *const commands = new Commands(this);
        commands->add({ .caption = u"全部选择(&A)"_s, .work = [ticked] { ticked->tickAll(); } });
        commands->add({ .caption = u"全部取消(&U)"_s, .work = [ticked] { ticked->untickAll(); } });
        across->addWidget(commands->makeToolBar());
        ticked->onTicked = [this] { showNote(); };
    }
    rows->addWidget(strip);
    rows->addWidget(look::makeLine(Qt::Horizontal));
    rows->addWidget(m_lines, 1);
    m_lines->setReadOnly(true);
    m_lines->setFooter(true);
    m_lines->setDataset(&m_lineRows);
    if (hasBoxes && ticked == m_lines)
        m_lines->setTickKey(m_kind.tickKey);
    m_lines->onTaken = [this] {
        if (onTaken)
            onTaken();
    };
    return part;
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
    const QString current = m_headRows.text(m_kind.key);
    const int row = m_headRows.currentRow();
    {
        const Dataset::Quiet quiet(m_headRows);
        m_headRows.open(m_kind.heads(m_fields ? m_fields->fields().values() : m_kind.initial));
        if (!current.isEmpty() && !m_headRows.locate({ { m_kind.key, current } }) && !m_headRows.isEmpty())
            m_headRows.moveTo(std::clamp(row, 0, m_headRows.count() - 1));
    }
    settle();
}

void HeadsAndLines::settle()
{
    m_rest.stop();
    readLines();
}

// Boxes are kept by a column that is the same in every document, so a new head starts with new ones.
void HeadsAndLines::readLines()
{
    const QString current = m_headRows.text(m_kind.key);
    if (!m_kind.lines || (current == m_shown && m_lineRows.isOpen()))
        return showNote();
    if (m_headRows.isEmpty() && m_lineRows.isOpen())
        m_lineRows.open(Rows());
    else
        m_lineRows.open(m_kind.lines(known()));
    m_shown = current;
    if (m_kind.ticks == ChooserKind::Ticks::AllLines)
        m_lines->tickAll();
    else if (m_kind.ticks == ChooserKind::Ticks::Lines)
        m_lines->untickAll();
    showNote();
}

void HeadsAndLines::showNote()
{
    if (!m_current)
        return;
    const bool isEmpty = m_headRows.isEmpty();
    m_current->setText(isEmpty ? QString() : m_shown + u" 的明细"_s);
    QString note;
    if (m_kind.note && !isEmpty)
        note = m_kind.note(m_headRows.values(), m_lineRows);
    else if (m_kind.ticks != ChooserKind::Ticks::None)
        note = u"已选 %1 行，共 %2 行"_s
                   .arg((m_kind.ticks == ChooserKind::Ticks::Heads ? m_heads : m_lines)->ticks().size())
                   .arg((m_kind.ticks == ChooserKind::Ticks::Heads ? m_headRows : m_lineRows).count())
            + amountOfTicked();
    m_note->setText(note);
}

QString HeadsAndLines::amountOfTicked()
{
    Grid &grid = m_kind.ticks == ChooserKind::Ticks::Heads ? *m_heads : *m_lines;
    if (!grid.dataset()->has(u"hsje"))
        return {};
    double amount = 0;
    grid.eachTickedRow([&] { amount += grid.dataset()->number(u"hsje"); });
    return u"，勾选金额 "_s + QString::number(amount, 'f', 2);
}

Chosen HeadsAndLines::chosen()
{
    settle();
    Chosen chosen{ .head = m_headRows.values(), .heads = {}, .lines = {}, .fields = {} };
    if (m_fields)
        chosen.fields = m_fields->fields().values();
    if (m_headRows.isEmpty())
        return chosen;
    if (m_kind.ticks == ChooserKind::Ticks::Heads)
        chosen.heads = tickedRows(*m_heads);
    else
        chosen.heads = { chosen.head };
    if (m_kind.ticks == ChooserKind::Ticks::Lines || m_kind.ticks == ChooserKind::Ticks::AllLines)
        chosen.lines = tickedRows(*m_lines);
    else
        m_lineRows.eachRow([&] { chosen.lines += m_lineRows.values(); });
    return chosen;
}

// --- what the user does ---

void HeadsAndLines::remove()
{
    const QList<Values> heads = chosen().heads;
    if (heads.isEmpty())
        throw Refused(m_kind.nothing);
    QStringList keys;
    for (const Values &head : heads)
        keys += head.value(m_kind.key).toString().trimmed();
    const QString question = m_kind.removal.question;
    if (!ask(this, question.contains(u"%1") ? question.arg(keys.join(u'、')) : question,
            { .buttons = Question::OkCancel }))
        return;
    m_session.database().transaction([&] {
        for (const Values &head : heads) {
            Values known = this->known();
            known.set(head);
            for (const QString &statement : m_kind.removal.statements)
                rowsOf(m_session, statement)(known);
        }
    });
    read();
    for (int row = 0; row < m_headRows.count(); ++row)
        if (const QString key = m_headRows.textAt(row, m_kind.key); keys.contains(key))
            throw Refused(key + u" 已被使用，没有删除。"_s);
    if (!m_kind.removal.done.isEmpty())
        tell(this, m_kind.removal.done, Sign::Info);
}

void HeadsAndLines::headTaken()
{
    settle();
    if (m_kind.ticks == ChooserKind::Ticks::Lines && m_lines->ticks().isEmpty())
        m_lines->setFocus();
    else if (onTaken)
        onTaken();
}

bool HeadsAndLines::typeIntoFields(QKeyEvent *event)
{
    const QString text = event->text();
    if (!m_fields || text.isEmpty() || !text.at(0).isPrint() || text == u" "
        || event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier))
        return false;
    for (Field *const field : fields()->fields()) {
        auto *const line = dynamic_cast<TextField *>(field);
        if (!line || line->isReadOnly() || dynamic_cast<DropField *>(field))
            continue;
        line->setFocus();
        line->clear();
        line->insert(text);
        return true;
    }
    return false;
}

void HeadsAndLines::storeLayouts()
{
    storeLayout(*m_heads, m_session, m_kind.headLayout);
    if (m_kind.lines)
        storeLayout(*m_lines, m_session, m_kind.lineLayout);
}
