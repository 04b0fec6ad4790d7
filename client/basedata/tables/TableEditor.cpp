/*
 * The window for editing one registered table in a grid, with search fields, a row count, printing
 * and a form for quick entry. Grid, form, search and deletion all work on the one Dataset m_rows,
 * so the checks hung on it apply however a row is stored. Finders and refresh settle a pending
 * edit before they replace the rows. What the table looks like comes from SimpleTable; this class
 * adds the handling around it.
 */
#include "client/basedata/tables/TableEditor.h"

#include "client/basedata/tables/QuickEntry.h"
#include "client/shell/GridRows.h"
#include "client/shell/Report.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

using namespace Qt::StringLiterals;

TInfo_BaseData_Frm::TInfo_BaseData_Frm(Session &session, const QString &table, Deletion deletion)
    : m_session(session)
    , m_table(session, table)
    , m_rows(session.database())
    , m_grid(new Grid)
    , m_menu(m_grid)
{
    setWindowTitle(m_table.caption());
    // The commands must exist before setAllowed() here and setUsable() in fillGrid() refer to them
    // by name.
    addCommands();
    commands().setAllowed(u"remove", deletion == Deletion::Allowed);
    setContent(m_grid);
    // Comes before fillGrid(), so that the counter is already connected when the first rows
    // arrive.
    makeBottom();
    fillGrid();
}

void TInfo_BaseData_Frm::fillGrid()
{
    // Without registered columns there is nothing to show or type: no rows are opened, no hooks
    // are set, and adding is switched off.
    if (m_table.columns().isEmpty()) {
        commands().setUsable(u"add", false);
        return;
    }
    QList<GridColumn> columns;
    for (const SimpleTable::Column &column : m_table.columns()) {
        // The key column stays in the grid but hidden.
        columns += { .field = column.name,
            .title = column.caption,
            .width = column.width,
            .editable = column.isTyped,
            .visible = column.name.compare(m_table.keyColumn(), Qt::CaseInsensitive) != 0 };
        // Copies the list into the function, which lives on in the grid after the loop has moved
        // on.
        if (!column.values.isEmpty())
            columns.last().choices = [values = column.values] { return values; };
    }
    m_table.openAll(m_rows);
    m_table.prepare(m_rows);
    // Wraps the check that prepare() has just set, so it has to follow that call; calling
    // prepare() or checkTyped() again would drop the wrapper. The jump to the empty field is put
    // off through soon(), because check() then throws and ends the storing.
    m_rows.beforePost = [this, check = m_rows.beforePost] {
        if (const QString missing = m_table.missing(m_rows); !missing.isEmpty())
            soon(m_grid, [this, missing] { m_grid->setCurrentField(missing); });
        check();
    };
    m_grid->setColumns(columns);
    m_grid->setMayAppend(true);
    m_grid->setFooter(false); // the rows are counted below
    m_grid->setEmptyText(u"这里没有记录，可以点“增加”建立"_s);
    m_grid->setDataset(&m_rows);
    m_grid->onDoubleClick = [this](const QString &) {
        enterQuickly();
        return true;
    };
    m_menu.add({ .caption = u"数据导出"_s,
        .work = [this] { exportGrid(m_session, *m_grid, m_table.caption(), m_table.name()); } });
}

void TInfo_BaseData_Frm::addCommands()
{
    setCommands({ { .caption = u"增加(&A)"_s,
                      .name = u"add"_s,
                      .work =
                          [this] {
                              // The dialog cancels what wasn't posted, so closing it without
                              // saving also takes the new row away again.
                              m_rows.append();
                              enterQuickly();
                          },
                      .isMain = true },
        { .caption = u"删除"_s, .name = u"remove"_s, .work = [this] { remove(); }, .shortcut = { u"Ctrl+Del"_s } },
        { .caption = u"保存(&D)"_s,
            .work =
                [this] {
                    // A refused row throws here, and the message of success doesn't appear.
                    m_rows.post();
                    tell(this, u"保存成功！"_s, Sign::Info);
                } },
        { .caption = u"刷新"_s, .work = [this] { showAll(); }, .shortcut = { Qt::Key_F5 }, .startsGroup = true },
        { .caption = u"快速录入"_s, .work = [this] { enterQuickly(); }, .shortcut = { u"Ctrl+E"_s } },
        { .caption = u"打印"_s,
            .work = [this] { report().preview(this); },
            .shortcut = { u"Ctrl+P"_s },
            .startsGroup = true },
        { .caption = u"打印设置"_s, .work = [this] { report().design(this); } },
        { .caption = u"保存宽度"_s, .work = [this] { storeWidths(); } },
        { .caption = u"关闭(&C)"_s, .work = [this] { close(); }, .startsGroup = true } });
    onClose = [this] { m_rows.settle(); };
}

void TInfo_BaseData_Frm::makeBottom()
{
    QHBoxLayout &bottom = addStrip();
    QStringList named{ u"zjm"_s };
    // Adds the phone and name columns that this table really has; one that doesn't exist would
    // make the query fail. For a table with dzdh alone, the finder looks in zjm and dzdh.
    for (const SimpleTable::Column &column : m_table.columns())
        if (QStringList{ u"callnum"_s, u"dzdh"_s, u"kkhname"_s }.contains(column.name))
            named += column.name;
    addFinder(bottom, u"助记码\\手机\\电话\\姓名查找(&S)："_s, named);
    addFinder(bottom, u"按编号查找(&Z)："_s, { m_table.codeColumn() });
    bottom.addStretch();

    QLabel *const count = look::makeLabel(u"记录数：0"_s);
    const auto show = [this, count] { count->setText(u"记录数：%1"_s.arg(m_rows.count())); };
    // Three signals are needed: a newly opened query resets the model, while adding and removing
    // single rows does not.
    connect(&m_rows, &Dataset::modelReset, count, show);
    connect(&m_rows, &Dataset::rowsInserted, count, show);
    connect(&m_rows, &Dataset::rowsRemoved, count, show);
    bottom.addWidget(count);
}

void TInfo_BaseData_Frm::addFinder(QHBoxLayout &bottom, const QString &caption, const QStringList &columns)
{
    QLabel *const label = look::makeLabel(caption);
    auto *const wanted = new QLineEdit;
    wanted->setFixedWidth(180);
    wanted->setClearButtonEnabled(true);
    label->setBuddy(wanted);
    connect(wanted, &QLineEdit::returnPressed, this, [this, wanted, columns] {
        // Qt doesn't support exceptions leaving a slot, so a refusal or a database error has to be
        // caught in here.
        guarded(this, [&] {
            m_rows.settle();
            // An empty search field finds all rows in use.
            m_table.openFound(m_rows, columns, wanted->text().trimmed());
            for (QLineEdit *const other : std::as_const(m_finders))
                if (other != wanted)
                    other->clear(); // it isn't what the rows were found by
        });
        wanted->selectAll(); // what is typed next begins anew
    });
    m_finders += wanted;
    bottom.addWidget(label);
    bottom.addWidget(wanted);
    // The first finder added gets the cursor when the page is focused; later ones leave that
    // alone.
    if (!focusProxy())
        setFocusProxy(wanted);
}

void TInfo_BaseData_Frm::showAll()
{
    m_rows.settle();
    // Read after settling, when the row has its final state, and before openAll() replaces the
    // rows. It takes the user back to the record he was on.
    const Values current{ { m_table.keyColumn(), m_rows.text(m_table.keyColumn()) } };
    // Lasts until the function returns, so it covers the reload and the return to the old row
    // together.
    const Dataset::Quiet quiet(m_rows);
    for (QLineEdit *const wanted : std::as_const(m_finders))
        wanted->clear();
    m_table.openAll(m_rows);
    m_rows.locate(current);
}

void TInfo_BaseData_Frm::enterQuickly()
{
    // The form edits the current row and has nothing to show without one.
    if (!m_rows.isEmpty())
        TInfo_BaseData_kslr(this, m_table, m_rows).exec();
}

void TInfo_BaseData_Frm::remove()
{
    if (m_rows.isEmpty() || !ask(this, m_grid->naming(u"你确定删除此信息吗？"_s)))
        return;
    // A row that was never stored has no counterpart in the database, so dropping it is enough,
    // without a log entry or a message.
    if (m_rows.state() == Dataset::State::Insert)
        return m_rows.cancel();
    // The hook is optional, and calling an empty std::function would throw. If it throws to
    // refuse, nothing has been deleted yet.
    if (m_rows.beforeRemove)
        m_rows.beforeRemove();
    m_table.remove(m_rows);
    // SimpleTable::remove() changes the database and not the Dataset, so the rows are read again
    // to make the deleted one disappear.
    m_rows.reopen();
    // If a search had found a single row and that is now deleted, the grid would stand empty
    // although the table isn't; showAll() also clears the finders.
    if (m_rows.isEmpty()) // it was looked for: there are others
        showAll();
    tell(this, u"资料已经删除了！"_s, Sign::Info);
}

void TInfo_BaseData_Frm::storeWidths()
{
    // One update per grid column, the hidden key included.
    for (const GridColumn &column : m_grid->columns())
        m_table.storeWidth(column.field, column.width);
    tell(this, u"保存网格字段宽度成功！"_s, Sign::Info);
}

Report TInfo_BaseData_Frm::report()
{
    // Set anew for each print or design, from the user's right to export this table.
    setProperty("paperOnly", !mayExport(m_session, m_table.name()));
    Report report(m_session, ReportFolder{ u"print_report/BaseInfo_Report"_s, m_table.name() });
    report.addRows(m_table.name(), *m_grid, m_table.caption());
    return report;
}
