#include "client/query/QueryWindow.h"

#include "client/definitions/LookUp.h"
#include "client/definitions/PickDialog.h"
#include "client/shell/AmountNote.h"
#include "client/shell/GoodsScan.h"
#include "client/shell/Period.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Statement.h"
#include "platform/widgets/FinderStrip.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Scans.h"
#include "platform/widgets/TotalsPanel.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QSplitter>
#include <QTabWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr int restOfKeys = 150; // milliseconds

QString shaped(const QString &text, QueryBox::Matches matches)
{
    switch (matches) {
    case QueryBox::Exactly:
        return text;
    case QueryBox::Beginning:
        return likePart(text) + u'%';
    case QueryBox::End:
        return u'%' + likePart(text);
    case QueryBox::Anywhere:
        return u'%' + likePart(text) + u'%';
    case QueryBox::Nothing:
        break;
    }
    return {};
}

// The first two texts of a row that people know it by.
QString nameOfRow(const Grid &grid)
{
    QStringList words;
    const Dataset &rows = *grid.dataset();
    for (const GridColumn &column : grid.columns()) {
        const int place = rows.column(column.field);
        if (column.visible && words.size() < 2 && place >= 0 && rows.columns().at(place).kind == Rows::Kind::Text)
            words += rows.text(column.field);
    }
    return words.join(u' ');
}

// Also below what only queries have, as debts by age.
void showSums(Grid &grid)
{
    static const QStringList amounts = u"yshye yfye xsyfkye cgyfkye zl30 zl60 zl90 zl91"_s.split(u' ');
    SetGridSumFooters(grid);
    const bool hasClaimsAndDebts = grid.dataset()->has(u"yshye") && grid.dataset()->has(u"yfye");
    QList<GridColumn> columns = grid.columns();
    for (GridColumn &column : columns) {
        if (amounts.contains(column.field, Qt::CaseInsensitive)) {
            column.format = u"0.00"_s;
            column.footer = GridColumn::Footer::Sum;
        }
        if (hasClaimsAndDebts && (column.field == u"hsje" || column.field == u"yisfje"))
            column.footer = GridColumn::Footer::None; // of both together
    }
    grid.setColumns(columns);
}

// Whose figures they are stays in sight, where the names come first.
void freezeNames(Grid &grid)
{
    static const QStringList names{ u"spmch"_s, u"dwmch"_s, u"huowname"_s };
    const QList<GridColumn> columns = grid.columns();
    for (int column = 0; column < qMin(2, columns.size()); ++column)
        if (names.contains(columns.at(column).field))
            grid.freezeTo(columns.at(column).field);
}

bool looksForGoods(const QueryBox &box)
{
    const QString list = u"CX_SP"_s;
    return box.field.name == u"found" || box.pick == list || box.pickWhenLeft == list;
}

// "的明细" stands behind the name of a row.
QString withoutLeader(const QString &title) { return title.startsWith(u'的') ? title.sliced(1) : title; }

} // namespace

QList<Command> QueryKind::usualCommands()
{
    return { { .caption = u"查询(&Z)"_s, .name = u"query"_s, .isMain = true },
        { .caption = u"单据再现(F4)"_s, .name = u"document"_s, .startsGroup = true },
        { .caption = u"商品账页(F3)"_s, .name = u"ledger"_s }, { .caption = u"记录汇总"_s, .name = u"summary"_s },
        { .caption = u"查询数据导出"_s, .name = u"export"_s },
        { .caption = u"打印预览"_s, .name = u"preview"_s, .startsGroup = true },
        { .caption = u"打印设置"_s, .name = u"design"_s },
        { .caption = u"设置网格宽度"_s, .name = u"columns"_s, .startsGroup = true },
        { .caption = u"计算机(F5)"_s, .name = u"calculator"_s }, { .caption = u"外部接口"_s, .name = u"tool"_s },
        { .caption = u"退出(&Q)"_s, .name = u"leave"_s, .startsGroup = true } };
}

QueryWindow::QueryWindow(Session &session, const QueryKind &kind)
    : m_session(session)
    , m_kind(kind)
    , m_side(session.database().connection())
{
    setWindowTitle(m_kind.title);
    commands().run = [this](const QString &command) { obey(command); };
    setCommands(m_kind.commands);
    commands().setAllowed(u"export", mayExport(session, m_kind.exportRight));
    if (!m_kind.boxes.isEmpty())
        makeBoxes();
    if (!m_kind.remark.isEmpty())
        addStrip().addWidget(look::makeLabel(m_kind.remark, look::Text::Note));

    m_pages = new QTabWidget;
    m_pages->setDocumentMode(true);
    for (int page = 0; page < m_kind.pages.size(); ++page)
        m_pages->addTab(makePage(page), m_kind.pages.at(page).title);
    m_pages->tabBar()->setVisible(m_kind.pages.size() > 1);
    m_pages->setCurrentIndex(m_kind.opensAt);
    setContent(m_pages);
    connect(m_pages, &QTabWidget::currentChanged, this, [this] { guarded(this, [this] { readPage(); }); });

    m_rest.setSingleShot(true);
    m_rest.setInterval(restOfKeys);
    connect(&m_rest, &QTimer::timeout, this, [this] { guarded(this, [this] { readPage(); }); });
    m_tick.setInterval(1000);
    connect(&m_tick, &QTimer::timeout, this, [this] { sayBusy(); });
    m_side.onFailed
        = [this](int place, const std::exception_ptr &problem) { tellFailure(*m_lists.at(place), problem); };
    const bool asksFirst = m_fields && !m_kind.boxes.constFirst().field.readOnly;
    setFocusProxy(asksFirst ? m_fields->fields().constFirst()->widget() : grid().view());
    if (m_kind.onOpened)
        m_kind.onOpened(*this);
    if (m_kind.runsAtOnce) {
        refresh();
    } else {
        sayBusy();
        for (const std::unique_ptr<List> &list : m_lists)
            readTitles(*list);
    }
}

void QueryWindow::closeEvent(QCloseEvent *event)
{
    event->setAccepted(mayClose(this, [this] { settle(); }));
    if (event->isAccepted())
        for (const std::unique_ptr<List> &list : m_lists)
            list->rows->cancel(); // what the user gives up
}

// --- the boxes ---

void QueryWindow::makeBoxes()
{
    QList<FieldSpec> specs;
    for (const QueryBox &box : m_kind.boxes)
        specs += box.field;
    m_fields = &addFields(specs);
    for (const QueryBox &box : m_kind.boxes)
        m_fields->setText(box.field.name, box.start);
    m_fields->setValues(m_kind.given);

    for (Field *const field : m_fields->fields())
        if (auto *const picked = dynamic_cast<PickField *>(field))
            picked->onOpen = [this, field] { pick(*field, boxOf(*field).pick); };
    for (Field *const field : m_fields->fields()) {
        auto *const choice = dynamic_cast<ChoiceField *>(field);
        if (choice && boxOf(*field).matches == QueryBox::Exactly && boxOf(*field).pickWhenLeft.isEmpty()) {
            choice->setListedOnly(true); // nothing else is found
            choice->mnemonicOf = GetPinyinInitials;
        }
        if (choice && m_kind.runsAtOnce)
            connect(choice, &QComboBox::activated, this, [this, field] { guarded(this, [&] { answer(*field); }); });
        if (boxOf(*field).isAlone)
            field->onEdited = [this, field] {
                for (Field *const other : m_fields->fields())
                    if (other != field && boxOf(*other).isAlone)
                        other->setText({});
            };
    }
    m_fields->onLeave = [this](Field &field, bool changed) { leaveBox(field, changed); };
    m_fields->onKey = [this](Field &field, const QKeyEvent &key) { return keyInBox(field, key); };
    m_fields->onEnd = [this] { guarded(this, [this] { obey(u"query"_s); }); };

    if (const Field *const batch = m_fields->field(u"pihao")) // its number may be scanned, too, but no article
        acceptScans(batch->widget(), [this](const QString &code) { return !isArticle(m_session, code); });
    for (const QueryBox &box : std::as_const(m_kind.boxes))
        if (looksForGoods(box))
            return takeGoodsScans(
                this, m_session, [this, &box](const QString &barcode) { findScanned(box, barcode); },
                [] { return true; });
}

void QueryWindow::leaveBox(Field &field, bool changed)
{
    if (changed)
        m_unanswered = &field;
    if (const QString list = boxOf(field).pickWhenLeft; changed && !list.isEmpty()) {
        for (const QString &name : m_companions.value(field.name()))
            m_fields->setText(name, {}); // no id stays under another name, whatever becomes of the look-up
        if (!field.text().isEmpty())
            pick(field, list);
    }
    if (m_kind.runsAtOnce && m_unanswered && !m_fields->fields().contains(Field::of(window()->focusWidget())))
        answer(*m_unanswered);
}

void QueryWindow::answer(const Field &box)
{
    const QString command = boxOf(box).entered;
    obey(command.isEmpty() ? u"query"_s : command);
}

// Whatever has the focus: the first box is a date in most queries.
void QueryWindow::findScanned(const QueryBox &box, const QString &barcode)
{
    m_fields->collect();
    for (const QueryBox &other : std::as_const(m_kind.boxes))
        if (other.isAlone)
            m_fields->setText(other.field.name, {});
    m_fields->setText(box.field.name, barcode);
    if (!box.pickWhenLeft.isEmpty())
        pick(*m_fields->field(box.field.name), box.pickWhenLeft);
    answer(*m_fields->field(box.field.name));
}

const QueryBox &QueryWindow::boxOf(const Field &field) const
{
    return *std::find_if(m_kind.boxes.cbegin(), m_kind.boxes.cend(),
        [&](const QueryBox &box) { return box.field.name == field.name(); });
}

bool QueryWindow::keyInBox(Field &field, const QKeyEvent &key)
{
    if (key.key() == Qt::Key_Escape)
        return stop();
    const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    if (isEnter && field.text().isEmpty() && !boxOf(field).missing.isEmpty() && !boxOf(field).pick.isEmpty())
        pick(field, boxOf(field).pick);
    if (!isEnter || (boxOf(field).entered.isEmpty() && !m_kind.runsAtOnce))
        return false;
    m_fields->collect();
    answer(field);
    return true;
}

// Codes are scanned one after the other, though each query leads into the list.
bool QueryWindow::typeIntoBox(const Grid &from, const QKeyEvent &key)
{
    if (from.view()->currentIndex().flags().testFlag(Qt::ItemIsEditable))
        return false;
    for (const QueryBox &box : m_kind.boxes)
        if (!box.entered.isEmpty())
            return typeAfresh(static_cast<TextField &>(*m_fields->field(box.field.name)), key);
    return false;
}

// Lets the user choose among what a stored list has for the text of a box. One row alone is taken at once.
void QueryWindow::pick(Field &field, const QString &name)
{
    const auto [scheme, found]
        = lookUp(m_session, { .hook = name, .typed = field.text() + u'%', .head = textOf(m_fields->values()) });
    if (found.isEmpty())
        throw Refused::titled(u"选择提示"_s, boxOf(field).notFound);
    QList<Values> chosen{ found.first().values() };
    if (found.count() > 1) {
        QStringList layout{ u"caxun"_s, m_kind.report.code, scheme.code };
        layout.removeAll(QString());
        chosen = pickFromList(this, m_session, { .name = {}, .scheme = scheme, .layout = layout.join(u'_') }, found);
    }
    if (chosen.isEmpty())
        throw Refused();
    const auto columnOf = [](const QueryBox &box) { return box.fills.isEmpty() ? box.field.name : box.fills; };
    QStringList filled;
    for (const QueryBox &box : m_kind.boxes) {
        const bool isAnother = box.field.name != field.name() && columnOf(box) == columnOf(boxOf(field)); // 调出, 调入
        if (isAnother || !found.has(columnOf(box)))
            continue;
        m_fields->setText(box.field.name, chosen.first().value(columnOf(box)).toString().trimmed());
        filled += box.field.name;
    }
    for (const QString &name : std::as_const(filled)) {
        m_companions[name] = filled;
        m_companions[name].removeAll(name);
    }
}

void QueryWindow::checkBoxes() const
{
    for (const QueryBox &box : m_kind.boxes) {
        if (box.field.kind == FieldSpec::Date && !box.start.isEmpty())
            requireDay(*m_fields, *m_fields->field(box.field.name));
        if (box.missing.isEmpty() || !m_fields->text(box.field.name).isEmpty())
            continue;
        m_fields->focus(*m_fields->field(box.field.name));
        throw Refused(box.missing);
    }
    if (m_fields)
        checkPeriod(*m_fields);
}

Values QueryWindow::asked() const
{
    Values values = m_kind.given;
    for (const QueryBox &box : m_kind.boxes)
        values.set(box.field.name, shaped(m_fields->text(box.field.name), box.matches));
    return values;
}

// Says on paper what the rows answer: boxes that they were asked with, and what has come into others with these.
QString QueryWindow::conditions(const List &list, const Values &also) const
{
    const QStringList names = parsed(list.statement + u' ' + list.kind->before).names;
    const auto counts = [&](const QString &box) {
        return names.contains(box) || names.contains(u"hz_"_s + box) || also.contains(box)
            || m_kind.given.contains(box);
    };
    QStringList words;
    for (const QueryBox &box : m_kind.boxes) {
        if (!counts(box.field.name) && std::ranges::none_of(m_companions.value(box.field.name), counts))
            continue;
        const Field &field = *m_fields->field(box.field.name);
        QString caption = field.caption().trimmed();
        while (caption.endsWith(u'：') || caption.endsWith(u':'))
            caption.chop(1);
        if (!caption.isEmpty() && !field.text().isEmpty())
            words += caption + u'：' + field.text();
    }
    return words.join(u"　"_s);
}

// --- the lists ---

QWidget *QueryWindow::makePage(int page)
{
    auto *const rows = new QSplitter(Qt::Vertical);
    rows->setChildrenCollapsible(false);
    QSplitter *row = nullptr;
    const QList<QueryList> &kinds = m_kind.pages.at(page).lists;
    for (const QueryList &kind : kinds) {
        auto list = std::make_unique<List>(List{ &kind, page, new Dataset(m_session.database(), this) });
        if (kind.follows)
            list->leader = m_lists.back().get();
        QWidget *const widget = makeList(*list);
        if (kind.place == QueryList::Below) {
            row = new QSplitter(Qt::Horizontal);
            row->setChildrenCollapsible(false);
            rows->addWidget(row);
            const bool isFixed = kind.height > 0 || kind.isFigures;
            rows->setStretchFactor(rows->count() - 1, isFixed ? 0 : kind.follows ? 38 : 62);
            if (isFixed)
                row->setFixedHeight(widget->sizeHint().height());
        }
        row->addWidget(widget);
        row->setStretchFactor(row->count() - 1, kind.width > 0 ? 0 : 1);
        if (kind.width > 0)
            widget->resize(kind.width, widget->height()); // where the splitter begins
        m_lists.push_back(std::move(list));
    }
    return rows;
}

QWidget *QueryWindow::makeList(List &list)
{
    auto *const panel = new QWidget;
    auto *const column = new QVBoxLayout(panel);
    column->setContentsMargins({});
    column->setSpacing(0);
    QString title = withoutLeader(list.kind->title);
    if (list.kind->isFigures)
        title = (title + u"　"_s + amountNote(list.kind->columns)).trimmed();
    if (!title.isEmpty() || list.leader) {
        list.above = look::makeLabel(title);
        list.above->setFixedHeight(look::titleRow);
        list.above->setContentsMargins(look::windowEdge, 0, 0, 0);
        column->addWidget(list.above);
    }
    if (list.kind->isFigures) {
        QList<Total> totals;
        for (const GridColumn &each : list.kind->columns)
            totals += { each.field, each.title, each.format };
        column->addWidget(list.figures = new TotalsPanel(totals));
        return panel;
    }
    makeGrid(list);
    column->addWidget(list.grid, 1);
    if (list.kind->height > 0)
        list.grid->setFixedHeight(
            look::titleRow + list.kind->height * look::gridRow + look::footerRow + look::scrollBar);
    return panel;
}

void QueryWindow::makeGrid(List &list)
{
    list.grid = new Grid;
    list.grid->setReadOnly(list.kind->table.isEmpty());
    list.grid->setFooter(true);
    list.grid->setFooterNote(list.kind->note);
    list.grid->setAlwaysMarked(true);
    list.grid->setDataset(list.rows);
    if (!list.kind->columns.isEmpty())
        list.grid->setColumns(list.kind->columns);
    if (!list.kind->table.isEmpty())
        list.rows->setTarget(list.kind->table, list.kind->key);
    list.grid->onTaken = [this, &list] { obey(list.kind->taken); };
    list.grid->onKey = [this, &list](const QString &, const QKeyEvent *key) {
        return (key->key() == Qt::Key_Escape && stop()) || typeIntoBox(*list.grid, *key);
    };
    for (const QString &command :
        { u"document"_s, u"ledger"_s, u"summary"_s, u"export"_s, u"preview"_s, u"design"_s, u"tool"_s })
        if (QAction *const action = commands().action(command))
            list.grid->addAction(action);

    connect(list.rows, &Dataset::currentRowChanged, this, [this, leader = &list] {
        if (leader->rows->has(u"spbsm")) // the code of a device, too long for its column
            leader->grid->setFooterNote(leader->rows->text(u"spbsm"));
        for (const std::unique_ptr<List> &other : m_lists) {
            if (other->leader != leader || leader->state == List::New)
                continue;
            other->state = List::Stale;
            m_rest.start();
        }
    });
}

void QueryWindow::settle()
{
    for (const std::unique_ptr<List> &list : m_lists)
        list->rows->settle();
}

void QueryWindow::run()
{
    if (m_fields)
        m_fields->collect();
    settle();
    checkBoxes();
    if (m_kind.beforeRun)
        m_kind.beforeRun(*this);
    readLists(false);
}

void QueryWindow::refresh()
{
    settle();
    readLists(true);
}

void QueryWindow::readLists(bool asAtOpening)
{
    const Values values = asked();
    m_unanswered = nullptr;
    for (const std::unique_ptr<List> &list : m_lists) {
        if (!asAtOpening && m_kind.readsPageInFront && list->page != m_pages->currentIndex())
            continue;
        const QString statement
            = asAtOpening && !list->kind->atOpening.isEmpty() ? list->kind->atOpening : list->kind->statement;
        const bool isAgain = asAtOpening || (list->statement == statement && list->asked == values);
        list->statement = statement;
        list->asked = values;
        list->conditions = conditions(*list);
        list->current = {};
        for (const QString &column : list->kind->key)
            list->current.set(column, list->rows->value(column));
        if (isAgain && list->current.isEmpty() && !list->rows->isEmpty()) // what it is called, not its figures
            for (const Dataset::Column &column : list->rows->columns())
                if (column.kind == Rows::Kind::Text)
                    list->current.set(column.name, list->rows->value(column.name));
        list->rows->close();
        list->state = list->leader ? List::Read : List::Stale;
    }
    readPage();
}

void QueryWindow::read(int list, const QString &statement, const Values &also)
{
    settle();
    List &wanted = inFront(list);
    wanted.statement = statement;
    wanted.asked = asked();
    m_unanswered = nullptr;
    wanted.conditions = conditions(wanted, also);
    wanted.asked.set(also);
    wanted.state = List::Stale;
    readPage();
}

void QueryWindow::goTo(int list, const Values &row) { inFront(list).current = row; }

// A page that is looked at later uses the boxes as they were at 查询.
void QueryWindow::readPage()
{
    for (const std::unique_ptr<List> &list : m_lists) {
        if (list->state != List::Stale || list->page != m_pages->currentIndex())
            continue;
        list->state = List::Read;
        if (list->leader)
            readFollower(*list);
        else
            ask(*list, list->asked);
    }
    showUsable();
}

// People see what they will get before they ask for it.
void QueryWindow::readTitles(List &list)
{
    if (list.state != List::New || !list.grid || list.kind->statement.isEmpty())
        return;
    SideQuery::Question question{ u"select * from (%1) as nothing limit 0"_s.arg(list.kind->statement) };
    for (const QString &name : parsed(question.statement).names)
        question.values.set(name, QVariant());
    m_side.ask(placeOf(list), question, [this, &list](const Rows &rows) {
        if (list.state != List::New)
            return; // they come with its rows
        list.rows->open(rows);
        if (layOut(list))
            showUsable();
    });
}

void QueryWindow::readFollower(List &list)
{
    Dataset &leader = *list.leader->rows;
    try {
        list.rows->settle();
    } catch (const Refused &) { // the user has been told, and mends what belongs to the other row
        leader.moveTo(list.ledBy);
        list.state = List::Read;
        return;
    }
    list.ledBy = leader.currentRow();
    if (leader.isEmpty()) {
        list.above->setText(withoutLeader(list.kind->title));
        return list.rows->close();
    }
    Values values = leader.values();
    for (const Values::Value &each : std::as_const(list.asked))
        values.set(u"hz_"_s + each.name, each.value);
    list.owner = nameOfRow(*list.leader->grid);
    ask(list, values);
}

void QueryWindow::ask(List &list, Values values)
{
    values.set(m_session.context()); // the login wins over a box of its name
    values.set(u"today"_s, m_session.today());
    for (const QString &name : parsed(list.statement).names)
        if (!values.contains(name))
            values.set(name, QString());
    list.question = { list.statement, values, list.kind->before };
    list.state = List::Asked;
    list.rows->setReadOnly(true); // nothing is typed into what goes away
    m_side.ask(
        placeOf(list), list.question, [this, &list](const Rows &rows) { guarded(this, [&] { take(list, rows); }); });
    m_since.start();
    m_tick.start();
    sayBusy();
}

int QueryWindow::placeOf(const List &list) const
{
    const auto place = std::find_if(
        m_lists.cbegin(), m_lists.cend(), [&](const std::unique_ptr<List> &each) { return each.get() == &list; });
    return int(place - m_lists.cbegin());
}

void QueryWindow::take(List &list, const Rows &rows)
{
    {
        const Dataset::Quiet quiet(*list.rows);
        list.rows->open(rows);
        if (!list.current.isEmpty())
            list.rows->locate(list.current);
        if (list.leader)
            list.above->setText(list.owner + u"  "_s + list.kind->title);
    }
    if (!list.isLaidOut && !layOut(list))
        return;
    list.rows->setReadOnly(false);
    list.state = List::Read;
    if (list.figures)
        list.figures->show(rows.first().values());
    sayBusy();
    if (m_kind.onRead && !isBusy())
        m_kind.onRead(*this);
}

void QueryWindow::tellFailure(List &list, const std::exception_ptr &problem)
{
    if (list.state != List::Asked)
        return; // only its titles were wanted
    list.state = List::Stopped;
    list.rows->close();
    sayBusy();
    guarded(this, [&] {
        try {
            std::rethrow_exception(problem);
        } catch (const DatabaseFault &fault) {
            const bool isTyped = fault.sqlState.startsWith(u"22"); // a number or date that is none
            if (isTyped || fault.sqlState.startsWith(u"08") || list.kind->failure.isEmpty())
                throw;
            throw fault.saying(list.kind->failure);
        }
    });
}

// Only now are the columns known; after that they stay as the user has them. Until then, also when the layout can't be
// read, nobody sees the list: it has all columns, those withheld from the user, too.
bool QueryWindow::layOut(List &list)
{
    if (list.grid) {
        list.grid->setUpdatesEnabled(false);
        const auto shown = qScopeGuard([&list] { list.grid->setUpdatesEnabled(true); });
        try {
            applyLayout(*list.grid, m_session, list.kind->layout);
            showSums(*list.grid);
            freezeNames(*list.grid);
        } catch (...) {
            list.rows->close();
            tellFailure(list, std::current_exception());
            return false;
        }
    }
    return list.isLaidOut = true;
}

bool QueryWindow::stop()
{
    const bool wasBusy = m_side.isBusy();
    m_side.stop();
    for (const std::unique_ptr<List> &list : m_lists) {
        if (list->state != List::Asked)
            continue;
        list->state = List::Stopped;
        list->rows->close(); // they belong to another question
    }
    sayBusy();
    return wasBusy;
}

void QueryWindow::sayBusy()
{
    if (!m_side.isBusy())
        m_tick.stop();
    const QAction *const query = commands().action(u"query");
    const QHash<List::State, QString> texts{
        { List::New, u"填写条件后点“%1”"_s.arg(query ? query->text() : u"查询"_s) },
        { List::Asked, u"正在查询，已用%1秒，按Esc停止"_s.arg(m_since.elapsed() / 1000) },
        { List::Stopped, u"查询已停止"_s },
        { List::Read, u"没有符合条件的记录"_s },
    };
    for (const std::unique_ptr<List> &list : m_lists) {
        if (!list->grid)
            continue;
        list->grid->setEmptyText(list->state == List::New && list->leader ? QString() : texts.value(list->state));
        list->grid->view()->viewport()->update();
    }
    showUsable();
}

QueryWindow::List &QueryWindow::inFront(int list) const
{
    return **std::find_if(m_lists.cbegin(), m_lists.cend(),
        [&](const std::unique_ptr<List> &each) { return each->page == m_pages->currentIndex() && list-- == 0; });
}

QueryWindow::List &QueryWindow::listInUse() const
{
    List *first = nullptr;
    for (const std::unique_ptr<List> &list : m_lists) {
        if (!list->grid || list->page != m_pages->currentIndex())
            continue;
        if (list->grid->isAncestorOf(window()->focusWidget()))
            return *list;
        if (!first)
            first = list.get();
    }
    return *first;
}
