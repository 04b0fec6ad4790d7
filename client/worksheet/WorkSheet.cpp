#include "client/worksheet/WorkSheet.h"

#include "client/definitions/LookUp.h"
#include "client/shell/BookingNote.h"
#include "client/shell/GoodsScan.h"
#include "client/shell/GridRows.h"
#include "client/shell/Period.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "client/shell/WhatNext.h"
#include "client/shell/text/Pieces.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/LookPaint.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"
#include "platform/widgets/TypedDate.h"

#include <QCloseEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QSplitter>
#include <QTimer>

using namespace Qt::StringLiterals;
using Owner = WorkSheetKind::Owner;
using Closing = WorkSheetKind::Closing;
using Then = WorkSheetKind::Then;

// What brings the first line.
static QString firstStep(const WorkSheetKind &kind, const QList<Command> &commands)
{
    if (!kind.empty.isEmpty())
        return kind.empty;
    for (const SheetFinder &finder : kind.finders)
        if (finder.adds.rows || finder.work)
            return u"在“%1”里输入，按回车添加"_s.arg(captionOf(finder.caption).text.trimmed());
    const auto step = std::find_if(commands.cbegin(), commands.cend(),
        [&](const Command &command) { return kind.mayAppend ? command.name == u"add" : !command.isMain; });
    return step == commands.cend() ? QString() : u"请先点“%1”"_s.arg(captionOf(step->caption).text);
}

RowReader storedList(Session &session, const QString &hook)
{
    return [&session, hook](const Values &known) {
        return lookUp(session,
            { .hook = hook,
                .typed = known.value(u"typed").toString() + u'%',
                .missing = u"检索方案内容为空没有找到！请定义检索方案 "_s,
                .faulty = u"单据选择商品时sql语句出错，请检查:"_s })
            .rows;
    };
}

WorkSheet::WorkSheet(Session &session, const WorkSheetKind &kind)
    : m_session(session)
    , m_kind(kind)
    , m_lines(session.database())
    , m_headRow(session.database())
    , m_grid(new Grid)
    , m_menu(m_grid)
    , m_note(look::makeLabel(kind.note, look::Text::Note))
    , m_state(look::makeLabel({}))
    , m_hold(session.database())
    , m_call(NewGuid())
{
    m_note->setWordWrap(true); // a long one leaves the list beside it its room
    setObjectName(kind.name);
    commands().run = m_menu.run = [this](const QString &name) { run(name); };
    const QList<Command> all = m_kind.commands(*this);
    setCommands(all);
    m_firstStep = firstStep(m_kind, all);
    m_menu.add({ .caption = u"导出数据"_s, .name = u"export"_s, .shortcut = QKeySequence(Qt::Key_F6) });
    if (!m_kind.remove.isEmpty())
        m_menu.add({ .caption = m_kind.remove, .name = u"remove"_s, .shortcut = QKeySequence(u"Ctrl+Del"_s) });
    if (m_kind.lineCommands)
        m_menu.add(m_kind.lineCommands(*this));

    makeHead();
    auto *const right = new Page;
    makeFinders(*right);
    right->add(look::makeLine(Qt::Horizontal));
    right->setContent(m_grid);
    auto *const middle = new QSplitter;
    middle->setChildrenCollapsible(false);
    if (m_kind.side)
        middle->addWidget(m_kind.side(*this));
    middle->addWidget(right);
    middle->setStretchFactor(middle->count() - 1, 1);
    middle->setSizes({ m_kind.sideWidth, 10000 });
    setContent(middle);

    prepareLines();
    start();
    prepareGrid();
    if (m_kind.onOpened)
        m_kind.onOpened(*this);
}

// --- its parts ---

void WorkSheet::makeHead()
{
    m_head = new FieldForm(m_kind.head, FieldForm::Head);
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
            choice->mnemonicOf = GetPinyinInitials;
            choice->valuesWanted = [rows] {
                QStringList values;
                for (const QStringList &row : rows())
                    values += row.first();
                return values;
            };
        }
    }
    emptyHead();
    dateHead();
    const auto changed = [this](Field &field) {
        if (!m_hasChanged && m_day != m_session.today())
            dateHead(m_day);
        keepHead();
        if (m_kind.onField)
            m_kind.onField(*this, field);
        if (m_kind.onField && m_kind.owner == Owner::Shop)
            field.setStored();
    };
    head().onLeave = [changed](Field &field, bool hasChanged) {
        if (hasChanged)
            changed(field);
    };
    for (Field *const field : head().fields()) { // with the mouse nobody leaves these
        const auto clicked = [=, this] {
            guarded(this, [&] {
                changed(*field);
                field->setModified(false);
            });
        };
        if (auto *const choice = dynamic_cast<ChoiceField *>(field))
            connect(choice, &QComboBox::activated, this, clicked);
        else if (auto *const check = dynamic_cast<CheckField *>(field))
            connect(check, &QCheckBox::clicked, this, clicked);
        else if (auto *const shown = qobject_cast<QLineEdit *>(field->widget()); shown && field->isReadOnly())
            connect(shown, &QLineEdit::textChanged, this, [this] { m_stateLater.start(); }); // of a card, say
    }
    head().onEnd = [this] {
        if (m_kind.mayAppend)
            startLine();
        else
            focusToRetype(m_finder ? m_finder : m_grid);
    };
    head().onKey = [this](Field &field, const QKeyEvent &key) {
        const qsizetype next = m_kind.headTyped.indexOf(field.name()) + 1;
        if (next == 0 || (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter))
            return false;
        next < m_kind.headTyped.size() ? head().focus(*head().field(m_kind.headTyped.at(next))) : head().onEnd();
        return true;
    };
    add(m_head);
    m_head->setVisible(!m_kind.head.isEmpty());
    add(look::makeLine(Qt::Horizontal));
}

void WorkSheet::makeFinders(Page &right)
{
    QHBoxLayout &row = right.addStrip();
    for (const SheetFinder &finder : m_kind.finders) {
        QLabel *const label = look::makeLabel(finder.caption);
        auto *const box = new QLineEdit;
        acceptScans(box);
        box->setMinimumWidth(80); // on a small screen
        box->setMaximumWidth(160);
        label->setBuddy(box);
        row.addWidget(label);
        row.addWidget(box);
        row.addSpacing(look::labelGap);
        connect(box, &QLineEdit::returnPressed, this, [this, finder, box] {
            guarded(
                this,
                [&] {
                    find(finder, box->text().trimmed());
                    m_lines.isEmpty() ? box->selectAll() : box->clear(); // what isn't there is corrected
                },
                box);
        });
        if (!m_finder)
            m_finder = box;
    }
    m_note->setWordWrap(true); // or it takes the room of the list at the left
    row.addWidget(m_note, 1);
    row.addWidget(m_state);
    row.parentWidget()->setHidden(m_kind.finders.isEmpty() && m_kind.note.isEmpty() && !m_kind.state);
}

void WorkSheet::prepareLines()
{
    m_lines.setTarget(m_kind.table, m_kind.lineKey);
    m_headRow.setTarget(m_kind.headTable);
    m_lines.onNewRow = [this] {
        if (m_kind.owner == Owner::Chosen && !m_key.begin()->value.isValid())
            throw Refused(u"请先在左边选择一行"_s);
        if (m_kind.owner != Owner::Shop)
            m_lines.set(m_key);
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
            m_kind.onNewLine(*this);
    };
    m_lines.onTyped = [this](const QString &column, const QVariant &typed) -> std::optional<QVariant> {
        take(column, typed);
        return std::nullopt;
    };
    m_lines.beforePost = [this] {
        if (m_kind.beforeLine)
            m_kind.beforeLine(*this);
    };
    m_lines.afterPost = [this] {
        m_hasChanged = true;
        if (m_headRow.isEmpty())
            keepHead();
        m_stateLater.start();
        if (m_kind.afterLine)
            m_kind.afterLine(*this);
    };
    m_lines.afterRemove = [this] {
        m_hasChanged = true;
        m_stateLater.start();
    };
    m_stateLater.setSingleShot(true); // once for many lines
    connect(&m_stateLater, &QTimer::timeout, this, [this] { guarded(this, [this] { tellState(); }); });
    connect(&m_lines, &Dataset::opened, this, &WorkSheet::tellState);
}

void WorkSheet::take(const QString &column, const QVariant &typed)
{
    if (m_kind.cells.contains(column)) {
        if (!lookUp(column, typed.toString().trimmed()))
            throw Refused();
        m_hasLookedUp = true;
        return;
    }
    const QVariant before = m_lines.value(column);
    const bool isDay = column.endsWith(u"rq") && column != u"sxrq"; // goods may expire with a month
    m_lines.set(column, isDay ? checkedDate(typed.toString()) : typed); // refuses what is no number
    try {
        if (m_kind.onTyped)
            m_kind.onTyped(*this, column);
    } catch (...) {
        m_lines.set(column, before);
        throw;
    }
    if (m_kind.storesTyped)
        m_lines.post();
}

void WorkSheet::prepareGrid()
{
    if (!m_kind.columns.isEmpty())
        m_grid->setColumns(m_kind.columns);
    m_grid->setDataset(&m_lines);
    m_grid->setReadOnly(m_kind.isReadOnly);
    m_grid->setMayAppend(m_kind.mayAppend);
    m_grid->setFooter(true);
    m_grid->onEnter = [this](const QString &field) { return moveOn(field); };
    if (m_finder)
        takeGoodsScans(
            this, m_session, [this](const QString &code) { findScanned(code); }, [] { return true; });
    acceptScans(m_grid, [this](const QString &) { // a cell that still lacks its goods
        const QString field = m_grid->currentField();
        return m_kind.cells.contains(field) && m_lines.text(field).isEmpty();
    });
    applyLayout(*m_grid, m_session, m_kind.layout);
    if (m_kind.needed.isEmpty())
        return setFocusProxy(m_finder ? m_finder : focusProxy() ? focusProxy() : m_grid);
    const Field *first = m_head->field(m_kind.needed.first().first);
    for (const Field *const field : head().fields())
        if (first->widget()->isHidden() && !field->isReadOnly())
            first = field; // what is needed follows from others
    const bool hasAll = std::ranges::none_of(
        m_kind.needed, [this](const auto &each) { return m_head->field(each.first)->text().isEmpty(); });
    setFocusProxy(hasAll ? m_grid : first->widget());
}

void WorkSheet::setNote(const QString &text) { m_note->setText(text); }

void WorkSheet::setEmptyText(const QString &text)
{
    m_emptyText = text;
    tellState();
}

void WorkSheet::tellState()
{
    QStringList words;
    if (m_isSearched)
        words += u"找到 %1 行"_s.arg(m_lines.count());
    if (m_kind.state)
        words += m_kind.state(*this);
    m_state->setText(words.join(u"　"_s));
    const bool isChosen = m_kind.owner != Owner::Chosen || m_key.begin()->value.isValid();
    m_grid->setEmptyText(m_isSearched ? u"没有符合条件的记录"_s
            : !isChosen               ? u"请先在左边选择一行"_s
            : m_emptyText.isEmpty()   ? m_firstStep
                                      : m_emptyText);
}

// --- which lines ---

QString WorkSheet::condition() const
{
    QStringList same;
    for (const QString &column : m_kind.key)
        same += u"t.%1 = :%1"_s.arg(column);
    return m_kind.owner == Owner::Shop ? QString() : u" where "_s + same.join(u" and "_s);
}

Values WorkSheet::known() const
{
    const FieldGroup &head = m_head->fields();
    Values values = m_session.context();
    values.set(head.values());
    for (auto each = m_kind.inputs.cbegin(); each != m_kind.inputs.cend(); ++each)
        values.set(each.key(), head.text(each.value()));
    values.set(m_key);
    return values;
}

void WorkSheet::reload()
{
    m_isSearched = false;
    m_lines.setFilter({});
    const QString from = m_kind.rows.isEmpty() ? u"select t.* from %1 t"_s.arg(m_kind.table) : m_kind.rows;
    if (m_key == std::exchange(m_shownKey, m_key) && m_lines.isOpen())
        m_lines.reopen(known()); // she stays where she was
    else
        m_lines.open(from + condition() + u" order by "_s + m_kind.order, known());
    if (m_kind.headTable.isEmpty())
        return;
    m_headRow.open(u"select t.* from %1 t%2"_s.arg(m_kind.headTable, condition()), known());
    for (Field *const field : head().fields()) {
        if (m_headRow.isEmpty() || !m_headRow.has(field->name()) || field->isModified())
            continue; // what is being typed stays
        const QString text = m_headRow.text(field->name());
        field->hasChanges() ? field->restate(text) : field->setText(text);
    }
}

void WorkSheet::keepHead()
{
    if (m_kind.headTable.isEmpty() || m_kind.head.isEmpty())
        return;
    if (!m_headRow.isEmpty() || m_hasChanged) // else there are no lines yet that it belongs to
        storeHead();
}

void WorkSheet::storeHead()
{
    if (m_headRow.isEmpty())
        m_headRow.append();
    m_headRow.set(known());
    m_headRow.settle();
    for (Field *const field : head().fields())
        if (m_kind.closing != Closing::Drops && m_headRow.has(field->name()))
            field->setStored();
}

void WorkSheet::markStored()
{
    m_hasChanged = false;
    head().setStored();
}

bool WorkSheet::hasTypedHead()
{
    const QList<Field *> fields = head().fields();
    return m_kind.owner != Owner::Chosen && std::any_of(fields.cbegin(), fields.cend(), [this](const Field *field) {
        return field->hasChanges() && !m_kind.notMissed.contains(field->name());
    });
}

void WorkSheet::showOnly(const std::function<bool(int)> &keeps)
{
    m_isSearched = bool(keeps);
    m_lines.setFilter(keeps);
    tellState();
}

void WorkSheet::drawKey()
{
    const QString key = m_kind.drawKey ? m_kind.drawKey() : NewGuid();
    m_key.set(m_kind.key.first(), key);
    hold(key);
}

// Whoever has a sheet open holds its name. False when somebody else does.
bool WorkSheet::hold(const QString &name) { return m_hold.take(m_kind.table + u' ' + name); }

// One that this user was writing when the program ended.
bool WorkSheet::takeAbandoned()
{
    if (m_kind.headTable.isEmpty() || m_kind.head.isEmpty() || m_kind.closing != Closing::Drops)
        return false;
    const QString key = m_kind.key.first();
    const Rows left = m_session.database().run(
        u"select h.%1 from %2 h where h.username = :username "
        "and exists (select from %3 t where t.%1 = h.%1)"_s.arg(key, m_kind.headTable, m_kind.table),
        m_session.context());
    for (const Rows::Row sheet : left)
        if (hold(sheet.text(key))) {
            m_key.set(key, sheet.text(key));
            m_hasChanged = true;
            return true;
        }
    return false;
}

// What a crash has left at this workstation, or clients that have ended on the same computer. A sheet that begins empty
// saves it first, as closing would have done; another one goes on with it.
void WorkSheet::takeUp(const QString &own)
{
    const QString key = m_kind.key.first(), part = m_kind.part;
    const Rows found = m_session.database().run(
        u"select distinct %1 from %2 where %1 = any (string_to_array(:places, ' '))"_s.arg(key, m_kind.table),
        { { u"places"_s, m_session.workstations().join(part + u' ') + part } });
    QStringList left;
    for (const Rows::Row each : found)
        left += each.text(key);
    if (m_kind.opensEmpty) {
        left.removeAll(own);
        for (const QString &each : left + QStringList{ own }) {
            m_key.set(key, each);
            finishLeft();
        }
    } else if (m_key.set(key, own); !left.isEmpty() && !left.contains(own)) {
        m_session.database().transaction([&] {
            clear(); // a head without lines
            for (const QString &table : tables())
                m_session.database().run(u"update %1 set %2 = :own where %2 = :left"_s.arg(table, key),
                    { { u"own"_s, own }, { u"left"_s, left.first() } });
        });
    }
}

void WorkSheet::finishLeft()
{
    try {
        if (m_kind.closing == Closing::Saves)
            m_session.database().callDeclared(m_kind.saves, known());
    } catch (const Refused &refused) { // posted meanwhile, say
        tellSoon(this, refused.text);
    }
    clear();
}

void WorkSheet::start()
{
    for (const QString &column : m_kind.key)
        m_key.set(column, {});
    if (m_kind.owner == Owner::Workstation) {
        const QString own = m_session.clientId() + m_kind.part;
        if (!hold(own)) // two clients on one computer would take each other's lines
            throw Refused(u"“%1”已在这台电脑的另一个客户端里打开，请先在那里关闭。"_s.arg(m_kind.title));
        takeUp(own);
    }
    if (m_kind.owner == Owner::Sheet && !takeAbandoned())
        drawKey();
    reload();
    head().setStored();
    if (m_kind.mayAppend)
        m_lines.append();
}

void WorkSheet::renew()
{
    if (m_kind.owner == Owner::Sheet)
        drawKey();
    if (m_kind.owner == Owner::Workstation) {
        clear();
        if (!m_kind.headTable.isEmpty())
            emptyHead();
    }
    dateHead();
    if (m_kind.onNew)
        m_kind.onNew(*this);
    reload();
    markStored();
    setFocus();
}

void WorkSheet::letGo()
{
    settle();
    if (m_kind.beforeLeave)
        m_kind.beforeLeave(*this);
}

void WorkSheet::open(const Values &key)
{
    letGo();
    if (m_kind.owner == Owner::Sheet && !hold(key.value(m_kind.key.first()).toString()))
        throw Refused(u"此单据已经被打开,请确认后重试！"_s);
    for (const QString &column : m_kind.key)
        m_key.set(column, key.value(column));
    reload();
    markStored();
}

void WorkSheet::clear()
{
    m_emptyText.clear();
    for (const QString &table : tables())
        m_session.database().run(u"delete from %1 t%2"_s.arg(table, condition()), known());
}

QStringList WorkSheet::tables() const
{
    QStringList all{ m_kind.table };
    if (!m_kind.headTable.isEmpty())
        all += m_kind.headTable;
    return all + m_kind.beside;
}

// Nobody is proposed whom the list doesn't have.
void WorkSheet::emptyHead()
{
    for (Field *const field : head().fields()) {
        const QString text = m_kind.initial.value(field->name()).toString();
        const auto *const choice = dynamic_cast<ChoiceField *>(field);
        const bool isThere
            = text.isEmpty() || !choice || !choice->valuesWanted || choice->valuesWanted().contains(text);
        field->setText(isThere ? text : QString());
    }
}

// Gives the head its day; with `since`, only where that day still stands, for an empty sheet that has seen midnight.
void WorkSheet::dateHead(const QString &since)
{
    const QString today = m_session.today();
    for (const QString &name : m_kind.today)
        if (since.isEmpty() || head().text(name) == since)
            head().setText(name, today);
    m_day = today;
}

bool WorkSheet::mayDrop()
{
    m_isGivenUp = mayLose();
    drop();
    return m_isGivenUp;
}

void WorkSheet::drop()
{
    if (!m_isGivenUp)
        return;
    clear();
    markStored();
    reload();
}

bool WorkSheet::mayLose()
{
    m_lines.settle();
    reload(); // also what a finder hides
    return m_hasChanged && !m_lines.isEmpty()
        ? ask(this, u"%1还有%2行没有保存，确定要放弃吗？"_s.arg(m_kind.title).arg(m_lines.count()))
        : !hasTypedHead() || mayLoseTyped(this);
}

// What closing does to the lines.
void WorkSheet::finish()
{
    if (m_kind.closing == Closing::Drops) {
        m_isGivenUp = mayLose();
        if (!m_isGivenUp)
            throw Refused();
        return;
    }
    if (m_kind.owner == Owner::Shop && hasTypedHead())
        head().collect(); // it counts as soon as it is left, like a line
    m_lines.settle();
    if (hasTypedHead())
        keepHead();
    const bool savesHead = m_kind.closing == Closing::Saves && !m_lines.isEmpty();
    if (!savesHead && hasTypedHead() && !mayLoseTyped(this))
        throw Refused();
    if (m_kind.closing == Closing::Saves)
        save(false);
}

bool WorkSheet::mayLeave()
{
    m_isGivenUp = false;
    return mayClose(this, [this] {
        finish();
        if (m_kind.beforeLeave)
            m_kind.beforeLeave(*this);
    });
}

void WorkSheet::closeEvent(QCloseEvent *event)
{
    event->setAccepted(mayLeave() && guarded(this, [this] { drop(); }));
}

// --- finding and adding ---

void WorkSheet::find(const SheetFinder &finder, const QString &typed)
{
    if (finder.work) {
        finder.work(*this, typed);
    } else if (finder.adds.rows) {
        if (typed.isEmpty() && !finder.adds.takesEmpty)
            return;
        if (m_kind.needsHeadFirst && !guarded(this, [this] { checkHead(); }))
            return; // the focus is where something is missing
        if (!choose(finder.adds, typed, true))
            return;
    } else if (typed.isEmpty()) {
        showOnly({});
    } else {
        const bool areGoods = finder.contains.isEmpty() && finder.begins.isEmpty();
        const QStringList contains = areGoods ? QStringList{ u"zjm"_s, u"spmch"_s } : finder.contains,
                          begins = areGoods ? QStringList{ u"spbh"_s, u"sptm"_s } : finder.begins;
        showOnly([this, contains, begins, typed](int row) {
            const auto fits = [&](const QStringList &columns, const auto &test) {
                return std::any_of(columns.cbegin(), columns.cend(),
                    [&](const QString &column) { return test(m_lines.sourceValue(row, column).toString().trimmed()); });
            };
            return fits(contains, [&](const QString &text) { return text.contains(typed, Qt::CaseInsensitive); })
                || fits(begins, [&](const QString &text) { return text.startsWith(typed, Qt::CaseInsensitive); });
        });
    }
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
    if (!pickRecord(this, m_session, found, source.layout, source.title, typed))
        return false;
    if (!source.twice.isEmpty()) {
        values.set(source.unique, found.text(source.unique));
        const QString same = u"select from %1 t%2 %3 t.%4 = :%4 limit 1"_s.arg(
            m_kind.table, condition(), condition().isEmpty() ? u"where"_s : u"and"_s, source.unique);
        if (!m_session.database().run(same, values).isEmpty())
            throw Refused(source.twice);
    }
    if (asNewLine)
        m_lines.append();
    m_lines.copyRow(found, m_kind.key + QStringList{ m_kind.number, u"RowGuid"_s }); // goods have a GuidLock, too
    if (asNewLine)
        m_lines.post();
    return true;
}

bool WorkSheet::lookUp(const QString &column, const QString &typed)
{
    const SheetSource source = m_kind.cells.value(column);
    if (source.takesEmpty || !typed.isEmpty())
        return choose(source, typed, false);
    m_lines.set(column, typed);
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

// It belongs to the finder, or into a new line. No key is sent there: a field of the head that refuses to be left has
// the focus by then, or its message.
void WorkSheet::findScanned(const QString &code)
{
    soon(this, [this, code] {
        guarded(this, [&, this] {
            m_lines.settle();
            if (!m_kind.mayAppend)
                return find(m_kind.finders.first(), code);
            startLine();
            const QString column = m_grid->currentField();
            m_lines.enter(column, code);
            moveOn(column);
        });
    });
}

bool WorkSheet::moveOn(const QString &field)
{
    const bool hasLookedUp = std::exchange(m_hasLookedUp, false);
    if (m_kind.cells.contains(field) && !hasLookedUp && !lookUp(field, m_lines.text(field)))
        return true;
    if (const qsizetype at = m_kind.typed.indexOf(field); at >= 0 && at + 1 < m_kind.typed.size()) {
        m_grid->setCurrentField(m_kind.typed.at(at + 1));
        return true;
    }
    m_lines.settle();
    const bool isLast = m_lines.currentRow() + 1 >= m_lines.count();
    if (!isLast)
        m_lines.next();
    if (m_finder && (m_kind.typesOne || (isLast && !m_kind.mayAppend))) {
        focusToRetype(m_finder);
        return true;
    }
    if (isLast && m_kind.mayAppend)
        m_lines.append();
    goToTyped();
    return true;
}

// --- handing over ---

void WorkSheet::settle()
{
    head().collect();
    m_lines.settle();
    keepHead();
}

Values WorkSheet::call(const QString &function, const Values &more)
{
    const Values answer = callOnly(function, more);
    reload();
    return answer;
}

// When the answer is lost, the next call is known as the same one.
Values WorkSheet::callOnly(const QString &function, const Values &more)
{
    settle();
    Values values = known(), answer;
    values.set(u"call_id"_s, function + u' ' + m_call);
    values.set(more);
    if (const Rows rows = m_session.database().callDeclared(function, values); !rows.isEmpty())
        answer = rows.first().values();
    m_call = NewGuid();
    return answer;
}

void WorkSheet::save(bool staysOpen)
{
    settle();
    if (m_kind.savesTyped && !m_hasChanged)
        return;
    if (!m_kind.headTable.isEmpty() && m_headRow.isEmpty() && hasTypedHead())
        storeHead();
    showOnly({}); // what a finder hides comes back with the saved lines
    if (!m_kind.saves.isEmpty())
        staysOpen ? call(m_kind.saves) : callOnly(m_kind.saves);
    markStored();
    if (m_kind.afterSave)
        m_kind.afterSave(*this);
}

void WorkSheet::checkHead()
{
    for (const auto &[field, complaint] : m_kind.needed)
        if (head().text(field).isEmpty()) {
            head().focus(*head().field(field));
            throw Refused(complaint);
        }
}

QString unlessOn(const Session &session, const QString &setting)
{
    return setting.isEmpty() || session.isOn(u"零售控制"_s, setting) ? QString()
                                                                     : u"\n“%1”没有打开，收款时暂不生效"_s.arg(setting);
}

void WorkSheet::post()
{
    settle();
    showOnly({}); // all lines are checked, posted and printed
    checkHead();
    if (m_lines.isEmpty() && !m_kind.mayBeEmpty) {
        if (m_finder)
            focusToRetype(m_finder);
        throw Refused(m_kind.none);
    }
    for (const QString &day : { u"rq"_s, u"fhrq"_s }) // an offer may begin on any
        checkDay(this, m_session, head(), day);
    if (m_kind.beforePost)
        m_kind.beforePost(*this);
    if (!m_kind.question.isEmpty() && !ask(this, m_kind.question, { .buttons = Question::OkCancel }))
        return;
    Values answer;
    const QString call = m_call;
    try {
        bookNoted(m_session, windowTitle(), [&] { answer = callOnly(m_kind.posts); });
    } catch (...) {
        m_call = call; // perhaps it was booked, and only the answer is lost
        throw;
    }
    // What was posted stays in sight: it can still be printed.
    if (answer.contains(u"djbh_new"))
        head().setText(u"djbh", answer.value(u"djbh_new").toString());
    if (m_kind.onPosted)
        m_kind.onPosted(*this, answer);
    markStored();
    if (!m_kind.done.isEmpty())
        tell(this, m_kind.done + unlessOn(m_session, m_kind.switchedBy), Sign::Info);
    const bool leaves = m_kind.exitTitle.isEmpty() ? m_kind.then == Then::Closes
                                                   : askWhatNext(this, report(), m_kind.exitTitle) == WhatNext::Leave;
    if (leaves)
        leave();
    else if (m_kind.exitTitle.isEmpty() && m_kind.then == Then::Stays)
        reload();
    else
        renew();
}

Report WorkSheet::report() const
{
    Report report = m_kind.reportFolder.folder.isEmpty()
        ? Report(m_session, ReportCode{ m_kind.reportCode, m_kind.reportType })
        : Report(m_session, m_kind.reportFolder);
    QStringList note; // a plain list says what it is of
    for (const FieldSpec &field : m_kind.head)
        if (const QString text = m_head->fields().text(field.name); field.width > 0 && !text.isEmpty())
            note += captionOf(field.caption).text + u'：' + text;
    report.addRows(u"mx"_s, *m_grid, m_kind.title, note.join(u"　"_s));
    const Values values = known();
    for (const QString &each : m_kind.printed)
        report.data.setVariable(u"单据变量"_s, each, values.value(each.section(u'#', 0, 0)));
    report.data.setVariable(u"单据变量"_s, u"FangAnCode"_s, m_kind.reportCode);
    report.data.setVariable(u"单据变量"_s, u"FangAnName"_s, m_kind.title);
    return report;
}

void WorkSheet::run(const QString &command)
{
    if (QStringList{ u"preview"_s, u"design"_s, u"export"_s }.contains(command)) {
        emit m_lines.collect();
        if (m_lines.isTouched())
            m_lines.settle(); // and what follows from it
    }
    if (command == u"post") {
        post();
    } else if (command == u"save") {
        save();
        tell(this, m_kind.done + unlessOn(m_session, m_kind.switchedBy), Sign::Info);
    } else if (command == u"refresh") {
        reload();
    } else if (command == u"clear") {
        m_lines.settle();
        if (!ask(this, m_kind.clearQuestion, { .buttons = Question::OkCancel }))
            return;
        clear();
        if (m_kind.owner == Owner::Workstation && !m_kind.headTable.isEmpty()) {
            emptyHead();
            dateHead();
        }
        reload();
        tell(this, m_kind.cleared, Sign::Info);
    } else if (command == u"add") {
        startLine();
    } else if (command == u"remove") {
        if (m_lines.isEmpty()
            || (!m_kind.removeQuestion.isEmpty() && !ask(this, m_grid->naming(m_kind.removeQuestion))))
            return;
        m_lines.remove();
        if (!m_kind.removed.isEmpty())
            tell(this, m_kind.removed, Sign::Info);
    } else if (command == u"export") {
        exportGrid(m_session, *m_grid, m_kind.title);
    } else if (command == u"layout") {
        storeLayout(*m_grid, m_session, m_kind.layout);
    } else if (command == u"preview") {
        report().preview(this);
    } else if (command == u"design") {
        report().design(this);
    } else if (command == u"close") {
        leave();
    }
}
