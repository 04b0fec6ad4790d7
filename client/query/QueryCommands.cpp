#include "client/query/GoodsLedger.h"
#include "client/query/QueryWindow.h"
#include "client/query/RecordSummary.h"
#include "client/shell/BillRedisplay.h"
#include "client/shell/Calculator.h"
#include "client/shell/GridRows.h"
#include "client/shell/Modules.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"

#include <QAbstractItemView>
#include <QLabel>
#include <QTabWidget>

using namespace Qt::StringLiterals;

static const QString noGoods = u"查询方案里sql语句确实药品内码和药品编号字段"_s;
static const QStringList goodsColumns{ u"spid"_s, u"spbh"_s }, documentColumns{ u"lshh"_s, u"djbh"_s };

// On paper and of files; what stands in brackets is for the screen.
static QString titleOf(const QueryKind &kind, int page)
{
    return QStringList{ kind.title, kind.pages.at(page).title.section(u'(', 0, 0) }.join(u' ').trimmed();
}

void QueryWindow::obey(const QString &command)
{
    if (command == u"export" || command == u"preview" || command == u"design")
        setProperty("paperOnly", !mayExport(m_session, m_kind.exportRight));
    if (command == u"export" || command == u"preview" || command == u"summary")
        finishReading();
    if (command == u"query") {
        run();
        grid().view()->setFocus();
    } else if (command == u"refresh") {
        refresh();
    } else if (command == u"document") {
        openDocument();
    } else if (command == u"ledger") {
        openLedger();
    } else if (command == u"summary") {
        summarize(this, m_session, grid(), listInUse().question, m_kind.exportRight);
    } else if (command == u"export") {
        exportGrid(m_session, grid(), titleOf(m_kind, m_pages->currentIndex()));
    } else if (command == u"preview") {
        report(false).preview(this);
    } else if (command == u"design") {
        report(true).design(this);
    } else if (command == u"columns") {
        storeLayouts();
    } else if (command == u"calculator") {
        startCalculator(m_session);
    } else if (command == u"tool") {
        const Dataset *const goods = rowWith({ u"spbh"_s });
        if (!goods)
            throw Refused(noGoods);
        startGoodsTool(goods->text(u"spbh"));
    } else if (command == u"leave") {
        leave();
    } else if (m_kind.onCommand) {
        m_kind.onCommand(*this, command);
    }
}

void QueryWindow::storeLayouts()
{
    for (const std::unique_ptr<List> &list : m_lists)
        if (list->grid && list->isLaidOut)
            keepLayout(*list->grid, m_session, list->kind->layout);
    tell(this, u"网格字体宽度颜色大小保存完成"_s, Sign::Info);
}

// Nothing leaves the window before it is there.
void QueryWindow::finishReading()
{
    readPage();
    if (isBusy()) {
        Progress progress(this, u"正在查询..."_s, Progress::CanCancel);
        progress.waitFor([this] { return !isBusy(); });
    }
    if (listInUse().state == List::New || grid().dataset()->columns().isEmpty())
        throw Refused(u"请先查询"_s);
}

// Forms that somebody has designed may print the other pages, too: then all have to be there.
void QueryWindow::readOtherPages()
{
    for (const std::unique_ptr<List> &list : m_lists)
        if (list->state == List::Stale && !list->leader && !list->kind->printedAs.isEmpty())
            ask(*list, list->asked);
    Progress progress(this, u"正在组织打印数据..."_s, Progress::CanCancel);
    progress.waitFor([this] { return !m_side.isBusy(); });
}

Report QueryWindow::report(bool isDesigned)
{
    const QueryPage &page = m_kind.pages.at(m_pages->currentIndex());
    ReportCode code = m_kind.report;
    if (!page.report.isEmpty())
        code.code = page.report;
    const bool hasForm = isDesigned
        || !m_session.database()
                .run(u"select from S_Report where ReportCode = :code limit 1"_s, { { u"code"_s, code.code } })
                .isEmpty();
    if (hasForm)
        readOtherPages();
    Report report
        = m_kind.reportFiles.folder.isEmpty() ? Report(m_session, code) : Report(m_session, m_kind.reportFiles);

    // A form is made for one of the lists; what has none prints as it looks.
    int ofForm = qMax(page.printed, 0);
    while (!inFront(ofForm).grid)
        ++ofForm;
    const List &printed = hasForm || page.printed >= 0 ? inFront(ofForm) : listInUse();
    const bool isOfRow = printed.leader && printed.conditions.isEmpty();
    QStringList note{ isOfRow ? printed.leader->conditions : printed.conditions };
    for (const std::unique_ptr<List> &list : m_lists)
        if (list->figures && list->page == printed.page)
            for (const GridColumn &each : list->kind->columns)
                note += each.title + u'：' + formatted(list->rows->value(each.field), each.format);
    if (printed.above && (page.title.isEmpty() || !printed.above->text().endsWith(page.title)))
        note.prepend(printed.above->text());
    note += printed.kind->note;
    note.removeAll(QString());
    report.addRows(u"rows"_s, *printed.grid, titleOf(m_kind, m_pages->currentIndex()), note.join(u"　"_s));
    for (const std::unique_ptr<List> &list : m_lists)
        if (!list->kind->printedAs.isEmpty() && list->isLaidOut)
            report.addRows(list->kind->printedAs, *list->grid, m_kind.pages.at(list->page).title);
    if (printed.leader)
        for (const Values::Value &each : printed.leader->rows->values())
            report.data.setVariable(u" 单据变量"_s, each.name, each.value);
    for (const QueryBox &box : m_kind.boxes)
        report.data.setVariable(u" 查询变量"_s, box.field.name + u'#' + box.field.name, m_fields->text(box.field.name));
    return report;
}

// The row to go on from: that of the list in use, else of the first one in front that has one of the columns.
Dataset *QueryWindow::rowWith(const QStringList &columns) const
{
    QList<Dataset *> lists{ grid().dataset() };
    for (const std::unique_ptr<List> &list : m_lists)
        if (list->grid && list->page == m_pages->currentIndex())
            lists += list->rows;
    for (Dataset *const rows : std::as_const(lists))
        for (const QString &column : columns)
            if (rows->has(column))
                return rows;
    return nullptr;
}

// What has nothing to go on from is grey, and says why.
void QueryWindow::showUsable()
{
    const auto whyNot = [](const Dataset *rows, const QString &what) {
        return !rows ? u"这里没有"_s + what : rows->isEmpty() ? u"没有选中"_s + what : QString();
    };
    const QString missing = whyNot(rowWith(goodsColumns), u"商品"_s);
    const Dataset *const documents = rowWith(documentColumns);
    const auto show = [this](const QString &command, const QString &reason) {
        commands().setUsable(command, reason.isEmpty());
        if (QAction *const action = commands().action(command))
            action->setToolTip(reason);
    };
    show(u"ledger"_s, missing);
    show(u"document"_s, documents || !commands().action(u"ledger") ? whyNot(documents, u"单据"_s) : missing);
    show(u"tool"_s, missing.isEmpty() ? missingGoodsTool() : missing);
}

void QueryWindow::openDocument()
{
    const Dataset *const row = rowWith(documentColumns);
    if (!row) {
        if (commands().action(u"ledger") && rowWith(goodsColumns))
            openLedger(); // which has the documents behind a sum
        return;
    }
    const QString bill = row->text(u"lshh"), number = row->text(row->has(u"xiaoph") ? u"xiaoph" : u"djbh");
    if (Workplace *const workplace = Workplace::of(this); workplace && !bill.isEmpty())
        workplace->openModule(u"caxun_recur_ls"_s, u"单据再现 "_s + number, bill);
    else if (m_kind.opensCounts || !number.startsWith(u"CPD"_s))
        OpenBillRedisplay(this, number);
}

void QueryWindow::openLedger()
{
    const Dataset *const goods = rowWith(goodsColumns);
    if (!goods)
        throw Refused(noGoods);
    if (goods->has(u"spid"))
        return showGoodsLedger(this, m_session, goods->text(u"spid"));
    const Rows found = m_session.database().run(
        u"select spid from spkfk where spbh = :spbh"_s, { { u"spbh"_s, goods->text(u"spbh") } });
    showGoodsLedger(this, m_session, found.first().text(u"spid"));
}
