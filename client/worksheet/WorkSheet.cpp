#include "client/worksheet/WorkSheet.h"

#include "client/shell/GridRows.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "client/shell/WhatNext.h"
#include "client/shell/text/Pieces.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QCloseEvent>
#include <QLabel>
#include <QLineEdit>
#include <QSplitter>
#include <QToolBar>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using Owner = WorkSheetKind::Owner;
using Closing = WorkSheetKind::Closing;

WorkSheet::WorkSheet(Session &session, const WorkSheetKind &kind)
    : m_session(session)
    , m_kind(kind)
    , m_lines(session.database())
    , m_commands(this)
    , m_grid(new Grid)
    , m_menu(m_grid)
    , m_note(look::makeLabel(kind.note, look::Text::Note))
    , m_found(look::makeLabel({}))
{
    setObjectName(kind.name);
    m_commands.run = m_menu.run = [this](const QString &name) { run(name); };
    m_commands.add(m_kind.commands(*this));
    m_menu.add({ .caption = u"导出数据"_s, .name = u"export"_s, .shortcut = QKeySequence(Qt::Key_F6) });
    if (!m_kind.remove.isEmpty())
        m_menu.add({ .caption = m_kind.remove, .name = u"remove"_s, .shortcut = QKeySequence(u"Ctrl+Del"_s) });

    auto *const all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(m_commands.makeToolBar());
    makeHead(*all);
    auto *const right = new QWidget;
    auto *const rows = new QVBoxLayout(right);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(makeFinders());
    rows->addWidget(look::makeLine(Qt::Horizontal));
    rows->addWidget(m_grid, 1);
    auto *const middle = new QSplitter;
    middle->setChildrenCollapsible(false);
    if (m_kind.side)
        middle->addWidget(m_kind.side(*this));
    middle->addWidget(right);
    middle->setStretchFactor(middle->count() - 1, 1);
    middle->setSizes({ look::classTreeWidth + 60, 10000 });
    all->addWidget(middle, 1);

    prepareLines();
    start();
    prepareGrid();
    if (m_kind.onOpened)
        m_kind.onOpened(*this);
}

// --- its parts ---

void WorkSheet::makeHead(QVBoxLayout &all)
{
    m_head = new FieldForm(m_kind.head, FieldForm::Head);
    head().setValues(m_kind.initial);
    for (auto each = m_kind.choices.cbegin(); each != m_kind.choices.cend(); ++each) {
        const auto rows = [this, statement = each->statement] {
            QList<QStringList> rows;
            for (const Rows found = m_session.database().run(statement); const Rows::Row row : found) {
                rows += QStringList();
                for (int column = 0; column < found.columns().size(); ++column)
                    rows.last() += row.value(column).toString().trimmed();
            }
            return rows;
        };
        Field *const field = m_head->field(each.key());
        if (auto *const lookup = dynamic_cast<LookupField *>(field)) {
            lookup->setRows(each->titles, rows());
            lookup->rowsWanted = rows;
        } else if (auto *const choice = dynamic_cast<ChoiceField *>(field)) {
            choice->valuesWanted = [rows] {
                QStringList values;
                for (const QStringList &row : rows())
                    values += row.first();
                return values;
            };
        }
    }
    head().onEnd = [this] {
        if (m_kind.mayAppend)
            startLine();
        else
            (m_finder ? m_finder : m_grid)->setFocus();
    };
    m_head->setVisible(!m_kind.head.isEmpty());
    all.addWidget(m_head);
    all.addWidget(look::makeLine(Qt::Horizontal));
}

QWidget *WorkSheet::makeFinders()
{
    auto *const strip = new QWidget;
    auto *const row = new QHBoxLayout(strip);
    row->setContentsMargins(look::windowEdge, 6, look::windowEdge, 6);
    row->setSpacing(look::labelGap);
    for (const SheetFinder &finder : m_kind.finders) {
        QLabel *const label = look::makeLabel(finder.caption);
        auto *const box = new QLineEdit;
        box->setFixedWidth(160);
        label->setBuddy(box);
        row->addWidget(label);
        row->addWidget(box);
        row->addSpacing(look::labelGap);
        connect(box, &QLineEdit::returnPressed, this, [this, finder, box] {
            guarded(
                this,
                [&] {
                    find(finder, box->text().trimmed());
                    box->clear();
                },
                box);
        });
        if (!m_finder)
            m_finder = box;
    }
    row->addWidget(m_note, 1);
    row->addWidget(m_found);
    strip->setHidden(m_kind.finders.isEmpty() && m_kind.note.isEmpty());
    return strip;
}

void WorkSheet::prepareLines()
{
    m_lines.setTarget(m_kind.table);
    m_lines.onNewRow = [this] {
        if (m_kind.owner != Owner::Shop)
            m_lines.set(m_kind.key, m_key);
        if (!m_kind.number.isEmpty()) // a finder may hide the last one
            m_lines.set(m_kind.number,
                m_session.database()
                    .run(u"select coalesce(max(%1), 0) + 1 from %2 t%3"_s.arg(m_kind.number, m_kind.table, condition()),
                        known())
                    .first()
                    .value(0));
        if (m_lines.has(u"RowGuid"))
            m_lines.set(u"RowGuid", NewGuid());
        if (m_kind.onNewLine)
            m_kind.onNewLine(m_lines);
    };
    m_lines.onTyped = [this](const QString &column, const QVariant &typed) -> std::optional<QVariant> {
        if (m_kind.cells.contains(column)) {
            if (!choose(m_kind.cells.value(column), typed.toString().trimmed(), false))
                throw Refused();
            m_hasLookedUp = true;
        } else {
            m_lines.set(column, typed); // refuses what is no number
            if (m_kind.onTyped)
                m_kind.onTyped(m_lines, column);
        }
        return std::nullopt;
    };
    m_lines.beforePost = [this] {
        if (m_kind.beforeLine)
            m_kind.beforeLine(*this);
    };
    m_lines.afterPost = m_lines.afterRemove = [this] { m_hasChanged = true; };
    connect(&m_lines, &Dataset::opened, this, &WorkSheet::tellFound);
}

void WorkSheet::prepareGrid()
{
    m_grid->setDataset(&m_lines);
    m_grid->setReadOnly(m_kind.isReadOnly);
    m_grid->setMayAppend(m_kind.mayAppend);
    m_grid->setFooter(true);
    m_grid->setEmptyText(u"记录数为零"_s);
    m_grid->onEnter = [this](const QString &field) { return moveOn(field); };
    applyLayout(*m_grid, m_session, m_kind.layout);
    if (!m_kind.needed.isEmpty())
        setFocusProxy(m_head->field(m_kind.needed.first().first)->widget());
    else
        setFocusProxy(m_finder ? m_finder : m_grid);
}

void WorkSheet::setNote(const QString &text) { m_note->setText(text); }

void WorkSheet::tellFound() { m_found->setText(m_isSearched ? u"找到 %1 行"_s.arg(m_lines.count()) : QString()); }

// --- which lines ---

QString WorkSheet::condition() const
{
    return m_kind.owner == Owner::Shop ? QString() : u" where t.%1 = :%1"_s.arg(m_kind.key);
}

Values WorkSheet::known() const
{
    Values values = m_session.context();
    values.set(m_head->fields().values());
    values.set(m_kind.key, m_key);
    return values;
}

void WorkSheet::reload()
{
    m_isSearched = false;
    m_lines.setFilter({});
    const QString from = m_kind.rows.isEmpty() ? u"select t.* from %1 t"_s.arg(m_kind.table) : m_kind.rows;
    m_lines.open(from + condition() + u" order by "_s + m_kind.order, known());
}

// What a crash has left at this workstation is saved first, as closing would have done.
void WorkSheet::start()
{
    if (m_kind.owner == Owner::Workstation) {
        m_key = m_session.clientId();
        try {
            if (m_kind.closing == Closing::Saves)
                m_session.database().callDeclared(m_kind.saves, known());
        } catch (const Refused &refused) { // posted meanwhile, say
            tellSoon(this, refused.text);
        }
        clear();
    }
    if (m_kind.owner == Owner::Sheet)
        m_key = NewGuid();
    reload();
    if (m_kind.mayAppend)
        m_lines.append();
}

void WorkSheet::renew()
{
    if (m_kind.owner == Owner::Sheet)
        m_key = NewGuid();
    if (m_kind.onNew)
        m_kind.onNew(*this);
    reload();
    m_hasChanged = false;
}

void WorkSheet::open(const QString &key)
{
    m_key = key;
    reload();
    m_hasChanged = false;
}

void WorkSheet::clear() { m_session.database().run(u"delete from %1 t%2"_s.arg(m_kind.table, condition()), known()); }

bool WorkSheet::mayDrop()
{
    m_lines.settle();
    reload(); // also what a finder hides
    if (m_hasChanged && !m_lines.isEmpty()
        && !ask(this, u"%1还有%2行没有保存，确定要放弃吗？"_s.arg(m_kind.title).arg(m_lines.count())))
        return false;
    clear();
    reload();
    return true;
}

// What closing does to the lines.
void WorkSheet::leave()
{
    if (m_kind.closing == Closing::Drops && !mayDrop())
        throw Refused();
    m_lines.settle();
    if (m_kind.closing == Closing::Saves)
        save();
}

// One must be able to go, also when the sheet was posted meanwhile or the server is away.
void WorkSheet::closeEvent(QCloseEvent *event)
{
    const auto goAllTheSame = [this](const QString &reason) {
        if (reason.isEmpty() || !ask(this, reason + u"\n没有保存，仍要退出吗？"_s))
            throw Refused();
        m_lines.cancel();
    };
    event->setAccepted(guarded(this, [&] {
        try {
            leave();
        } catch (const Refused &refused) {
            goAllTheSame(refused.text);
        } catch (const ConnectionLost &lost) {
            goAllTheSame(lost.text);
        }
    }));
}

// --- finding and adding ---

void WorkSheet::find(const SheetFinder &finder, const QString &typed)
{
    if (finder.adds.rows) {
        choose(finder.adds, typed, true);
        return;
    }
    m_isSearched = !typed.isEmpty();
    m_lines.setFilter([this, finder, typed](int row) {
        const auto fits = [&](const QStringList &columns, const auto &test) {
            return std::any_of(columns.cbegin(), columns.cend(),
                [&](const QString &column) { return test(m_lines.sourceValue(row, column).toString().trimmed()); });
        };
        return typed.isEmpty()
            || fits(finder.contains, [&](const QString &text) { return text.contains(typed, Qt::CaseInsensitive); })
            || fits(finder.begins, [&](const QString &text) { return text.startsWith(typed, Qt::CaseInsensitive); })
            || fits(finder.equals, [&](const QString &text) { return text == typed; });
    });
    tellFound();
    if (finder.thenTypes && !m_lines.isEmpty()) {
        m_grid->setFocus();
        goToTyped();
    }
}

bool WorkSheet::choose(const SheetSource &source, const QString &typed, bool asNewLine)
{
    Values values = known();
    values.set(u"typed"_s, typed);
    Dataset found(m_session.database());
    found.open(source.rows(values));
    if (found.isEmpty())
        throw Refused(source.none);
    if (!pickRecord(this, m_session, found, source.layout, source.title))
        return false;
    if (!source.twice.isEmpty()) {
        values.set(u"spid"_s, found.text(u"spid"));
        const QString same = u"select from %1 t%2 %3 t.spid = :spid limit 1"_s.arg(
            m_kind.table, condition(), condition().isEmpty() ? u"where"_s : u"and"_s);
        if (!m_session.database().run(same, values).isEmpty())
            throw Refused(source.twice);
    }
    if (asNewLine)
        m_lines.append();
    m_lines.copyRow(found, { m_kind.key, m_kind.number, u"RowGuid"_s }); // goods have a GuidLock, too
    if (asNewLine)
        m_lines.post();
    return true;
}

void WorkSheet::startLine()
{
    m_lines.append();
    m_grid->setFocus();
    goToTyped();
}

// The first column to be typed; a line that has its goods needs only the rest.
void WorkSheet::goToTyped()
{
    for (const QString &column : m_kind.typed)
        if (!m_kind.cells.contains(column) || m_lines.text(column).isEmpty())
            return m_grid->setCurrentField(column);
}

bool WorkSheet::moveOn(const QString &field)
{
    const bool hasLookedUp = std::exchange(m_hasLookedUp, false);
    if (m_kind.cells.contains(field) && !hasLookedUp && !choose(m_kind.cells.value(field), m_lines.text(field), false))
        return true;
    if (const qsizetype at = m_kind.typed.indexOf(field); at >= 0 && at + 1 < m_kind.typed.size()) {
        m_grid->setCurrentField(m_kind.typed.at(at + 1));
        return true;
    }
    m_lines.settle();
    if (m_lines.currentRow() + 1 < m_lines.count())
        m_lines.next();
    else if (m_kind.mayAppend)
        m_lines.append();
    else if (m_finder)
        return m_finder->setFocus(), true;
    goToTyped();
    return true;
}

// --- handing over ---

Values WorkSheet::call(const QString &function, const Values &more)
{
    head().collect();
    m_lines.settle();
    Values values = known(), answer;
    values.set(more);
    try {
        if (const Rows rows = m_session.database().callDeclared(function, values); !rows.isEmpty())
            answer = rows.first().values();
    } catch (const Refused &refused) {
        throw Refused(u"错误号："_s + refused.code + u"错误提示："_s + refused.text, refused.code);
    }
    reload();
    m_hasChanged = true;
    return answer;
}

void WorkSheet::save()
{
    m_lines.settle();
    if (m_kind.saves.isEmpty())
        return;
    call(m_kind.saves);
    if (m_kind.afterSave)
        m_kind.afterSave(*this);
}

void WorkSheet::post()
{
    head().collect();
    m_lines.settle();
    for (const auto &[field, complaint] : m_kind.needed)
        if (head().text(field).isEmpty()) {
            head().focus(*head().field(field));
            throw Refused(complaint);
        }
    if (m_lines.isEmpty())
        throw Refused(m_kind.none);
    if (m_kind.beforePost)
        m_kind.beforePost(*this);
    if (!m_kind.question.isEmpty() && !ask(this, m_kind.question, { .buttons = Question::OkCancel }))
        return;
    if (const Values answer = call(m_kind.posts); answer.contains(u"djbh_new"))
        head().setText(u"djbh", answer.value(u"djbh_new").toString());
    m_hasChanged = false;
    if (!m_kind.done.isEmpty())
        tell(this, m_kind.done, Sign::Info);
    if (!m_kind.exitTitle.isEmpty() && askWhatNext(this, report(), m_kind.exitTitle) == WhatNext::Leave)
        close();
    else
        renew();
}

Report WorkSheet::report() const
{
    Report report(m_session, ReportCode{ m_kind.reportCode, u"盘点信息"_s });
    report.addRows(u"mx"_s, *m_grid, m_kind.title);
    const Values values = known();
    for (const QString &each : m_kind.printed)
        report.data.setVariable(u"单据变量"_s, each, values.value(each.section(u'#', 0, 0)));
    report.data.setVariable(u"单据变量"_s, u"FangAnCode"_s, m_kind.reportCode);
    report.data.setVariable(u"单据变量"_s, u"FangAnName"_s, m_kind.title);
    return report;
}

void WorkSheet::run(const QString &command)
{
    if (command == u"post") {
        post();
    } else if (command == u"save") {
        save();
        tell(this, m_kind.done, Sign::Info);
    } else if (command == u"refresh") {
        reload();
    } else if (command == u"clear") {
        m_lines.settle();
        if (!ask(this, m_kind.clearQuestion, { .buttons = Question::OkCancel }))
            return;
        clear();
        reload();
        tell(this, u"全部清空完成!"_s, Sign::Info);
    } else if (command == u"add") {
        startLine();
    } else if (command == u"remove") {
        m_lines.remove();
    } else if (command == u"export") {
        exportGrid(*m_grid, m_kind.title);
    } else if (command == u"layout") {
        storeLayout(*m_grid, m_session, m_kind.layout);
    } else if (command == u"preview") {
        report().preview(this);
    } else if (command == u"design") {
        report().design(this);
    } else if (command == u"close") {
        close();
    }
}
