/*
 * Builds a window of three pages around one table of goods to order, SmartQuoteGoodsSumList. The
 * first page shows that table, filtered by the class chosen at the side, and lets goods be added,
 * removed, marked or passed on to a requisition. The second copies chosen shortage reports under
 * its own GuidLock and confirms their lines; the third makes warning bills for a range of dates
 * and quotes their goods. Each page is a WorkSheetKind whose commands call the free functions here
 * with the sheet. The pages meet only through the database, so the first is read again whenever
 * the user comes back to it.
 */
#include "client/stock/Replenishment.h"

#include "client/basedata/GoodsSideDialogs.h"
#include "client/chooser/Chooser.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "client/stock/Requisition.h"
#include "client/stock/Shortages.h"
#include "client/worksheet/SheetPages.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"

#include <numeric>

using namespace Qt::StringLiterals;

namespace {

const QColor typedHere = Qt::yellow, floorColour(94, 236, 235), ceilingColour(247, 208, 147), wheat(245, 222, 179);

// One source for the dwmch cells of both the order list and the warnings, so the same partners are
// offered on either page.
SheetSource partners(Session &session)
{
    return { .rows = storedList(session, u"smart_dw"_s),
        .layout = u"SmartSelect_wldw"_s,
        .title = u"缺货登记选择往来单位"_s,
        .none = u"记录数不能为零!"_s,
        .takesEmpty = false };
}

// What is typed, and the limits, stand out.
void colourColumns(WorkSheet &sheet, const QHash<QString, QColor> &typed)
{
    // Goes over all columns, so one that `typed` doesn't name becomes read-only whatever its
    // layout said. kcxx and kcsx are tested first and keep their limit colours even if `typed`
    // gives them another. A column in neither group gets the invalid QColor that value() returns
    // for a missing key.
    for (const GridColumn &column : sheet.grid().columns())
        sheet.grid().changeColumn(column.field, [&typed](GridColumn &column) {
            column.editable = typed.contains(column.field);
            column.colour = column.field == u"kcxx" ? floorColour
                : column.field == u"kcsx"           ? ceilingColour
                                                    : typed.value(column.field);
        });
}

void showPurchases(WorkSheet &sheet)
{
    // Without a line there is no spid to ask for. The values of the whole current line are passed
    // below, and the query takes :spid from them by name.
    if (sheet.lines().isEmpty())
        return;
    Dataset history(sheet.session().database());
    history.open(u"select * from prices_paid(:spid)"_s, sheet.lines().values());
    TInfo_BaseShPZL_getlastjj(&sheet, sheet.session(), history).exec();
}

Command purchases(WorkSheet &sheet)
{
    return { .caption = u"商品账页查询"_s, .work = [&sheet] { showPurchases(sheet); } };
}

// --- the list ---

void setState(WorkSheet &sheet, const QString &state)
{
    // The selected lines are changed in the buffer first, and applyChanges then sends them
    // together. Buffering must be off again on both ways out, or later typing on this sheet would
    // stay in the buffer.
    sheet.settle();
    Dataset &lines = sheet.lines();
    lines.setBuffered(true);
    try {
        sheet.grid().eachSelectedRow([&] {
            // A line already in the wanted state is left whole, its djbh included. With three
            // lines selected and one of them at 2已在途, F8 changes two and the third keeps the
            // number of its order.
            if (lines.text(u"OrderGoodsState") == state)
                return;
            lines.set({ { u"OrderGoodsState"_s, state }, { u"djbh"_s, QString() } }); // no longer what an order says
            lines.post();
        });
        lines.applyChanges();
        lines.setBuffered(false);
    } catch (...) { // somebody else has changed one of them: what is typed next must be stored all the same
        lines.setBuffered(false);
        sheet.reload();
        throw;
    }
}

void removeGoods(WorkSheet &sheet)
{
    QStringList rows;
    sheet.settle();
    sheet.grid().eachSelectedRow([&] { rows += sheet.lines().text(u"RowID"); });
    sheet.session().database().run(u"delete from SmartQuoteGoodsSumList where RowID = any(cast(:rows as bigint[]))"_s,
        { { u"rows"_s, u'{' + rows.join(u',') + u'}' } });
    sheet.lines().refresh();
}

void refresh(WorkSheet &sheet)
{
    // The side list is read as well as the lines, because its classes come from the same table:
    // goods added or removed can bring in a class or end one.
    sheet.settle();
    sheet.reload();
    SideList::of(sheet).read();
}

// One after the other, until the user leaves the list.
void addGoods(WorkSheet &sheet)
{
    const RowReader goods = storedList(sheet.session(), u"Smart_QuoteGoodsAdd"_s);
    // Only an empty answer from askText ends the loop. A search without result, a pick that was
    // given up and a product already listed all come back to the question.
    while (const std::optional<QString> typed = askText(&sheet, u"智能报货增加商品"_s, u"输入助记码/名称添加商品"_s)) {
        Dataset found(sheet.session().database());
        found.open(goods({ { u"typed"_s, *typed } }));
        if (found.isEmpty()) {
            tell(&sheet, u"记录数不能为零!"_s, Sign::Info);
            continue;
        }
        // After a pick `found` stands on the chosen record; the lines below read spid and spmch
        // from it and copy it.
        if (!pickRecord(&sheet, sheet.session(), found, u"Smart_QuoteGoodsAdd"_s, u"报货中心选择商品"_s, *typed))
            continue;
        sheet.reload(); // a colleague may have listed it meanwhile
        // Only a line still at 1未订货 counts as a duplicate. A product whose one line is at 2已在途 can
        // be listed again and then has two lines, one for each state.
        if (sheet.lines().locate({ { u"spid"_s, found.text(u"spid") }, { u"OrderGoodsState"_s, u"1未订货"_s } })) {
            tell(&sheet, found.text(u"spmch") + u" 已在报货清单中，请直接修改报货数量。"_s);
            continue;
        }
        sheet.lines().append();
        sheet.lines().copyRow(found);
        // Set after copyRow, so that the new line starts as not ordered whatever the copied record
        // holds.
        sheet.lines().set(u"OrderGoodsState", u"1未订货"_s);
        sheet.lines().post();
    }
}

void askOtherStore(WorkSheet &sheet)
{
    sheet.settle();
    // The current row of the side list gives :code for the check and, further down, the class with
    // which the requisition opens.
    const Dataset &classes = SideList::of(sheet).rows();
    // Selects no columns, since only the presence of a row matters. ALL accepts each class, WFL is
    // turned into the empty class, and another code is compared as it stands. The codes must agree
    // with those made in classesOf.
    const QString missing = uR"(
        select from SmartQuoteGoodsSumList where OrderGoodsState = '1未订货'
        and (:code = 'ALL' or gsp_yshshx = case :code when 'WFL' then '' else :code end) limit 1)"_s;
    if (sheet.session().database().run(missing, classes.values()).isEmpty())
        throw Refused(u"没有需要报货商品!"_s);
    // The same condition fills the list of delivering stores in the requisition: active, and not
    // this store. Without such a row that list would be empty and its required field could not be
    // chosen.
    if (sheet.session()
            .database()
            .run(u"select from Chain_Info_FenDian where beactive = '是' and IsNo_BenDian <> '是' limit 1"_s)
            .isEmpty())
        throw Refused(u"没有其他门店可以请货。请向供应商订货：在“采购订单”里点“提取报货商品”。"_s);
    showOver(&sheet,
        new WorkSheet(sheet.session(), requisition(sheet.session(), classes.text(u"code"), classes.text(u"name"))));
    refresh(sheet);
}

QWidget *classesOf(WorkSheet &sheet)
{
    // `place` keeps the two fixed entries on top, ALL before WFL, and the classes in use follow by
    // name. Empty classes are left out of the third part because WFL stands for them; otherwise a
    // nameless row would appear.
    const QString classes = uR"(
        select '全部商品' as name, 'ALL' as code, 0 as place union all select '未分类商品', 'WFL', 1
        union all select distinct gsp_yshshx, gsp_yshshx, 2 from SmartQuoteGoodsSumList where gsp_yshshx <> ''
        order by place, name)"_s;
    return new SideList(sheet,
        { .rows = rowsOf(sheet.session(), classes),
            .layout = { KeptLayout::OwnColumns, u"SmartQuoteGoodsClasses"_s },
            .columns = { { .field = u"name"_s, .title = u"药品分类"_s, .width = 110 },
                { .field = u"code"_s, .title = u"分类编号"_s, .width = 80 } },
            .onCurrent = [](WorkSheet &sheet, const Values &row) {
                // WFL becomes an empty `wanted`, so the filter keeps lines whose class is blank
                // after trimming. ALL has to return before that, as it would otherwise be looked
                // for as a class of its own; an empty function takes the filter away.
                const QString code = row.value(u"code").toString(), wanted = code == u"WFL" ? QString() : code;
                if (code == u"ALL")
                    return sheet.showOnly({});
                sheet.showOnly([&lines = sheet.lines(), wanted](int line) {
                    return lines.sourceValue(line, u"gsp_yshshx").toString().trimmed() == wanted;
                });
            } });
}

QString whatIsMissing(WorkSheet &sheet)
{
    // An aggregate without grouping returns one row even from an empty table, so first() always
    // has something to read.
    const QString counts = u"select count(*), count(*) filter (where dwmch = '') from SmartQuoteGoodsSumList "
                           "where OrderGoodsState = '1未订货'"_s;
    const Rows found = sheet.session().database().run(counts);
    const int goods = found.first().value(0).toInt(), alone = found.first().value(1).toInt();
    // With 12 open goods, 3 of them without a partner, the text is "未订货 12 种，其中 3 种没有往来单位"; with
    // none lacking a partner the second half is left out.
    const QString text = u"未订货 %1 种"_s.arg(goods);
    return alone == 0 ? text : text + u"，其中 %1 种没有往来单位"_s.arg(alone);
}

// The joins in `.rows` are left joins, so a product without a row in spkfk or sellable_stock still
// shows, with 0 as its kcshl. An inner join would hide goods that have to be ordered, above all
// those with no stock.
WorkSheetKind quoteList(Session &session)
{
    return { .name = u"quoteList"_s,
        .title = u"报货商品汇总"_s,
        .owner = WorkSheetKind::Owner::Shop,
        .empty = u"还没有报货商品：点“手工添加报货商品”，或在后面两页里报货"_s,
        .table = u"SmartQuoteGoodsSumList"_s,
        .rows = u"select coalesce(f.kcshl, 0) as kcshl, t.*, g.sptm from SmartQuoteGoodsSumList t " // as it is by now
                "left join spkfk g on g.spid = t.spid left join sellable_stock f on f.spid = t.spid"_s,
        .order = u"t.OrderGoodsState, t.spmch"_s,
        .layout = { KeptLayout::Lists, u"SmartQuoteGoodsSumList"_s, u"报货商品汇总"_s },
        .typed = { u"bhshl"_s, u"dwmch"_s },
        .cells = { { u"dwmch"_s, partners(session) } },
        .finders = { { .caption = u"输入助记码/名称查找(&F)"_s },
            { .caption = u"单位编号/名称查找(&D)"_s, .contains = { u"dwmch"_s }, .begins = { u"zhjhdanwbh"_s } } },
        .state = whatIsMissing,
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            // Commands with a name and no work, such as layout and close, are left to the
            // worksheet itself; the others bring their own function.
            return { { .caption = u"刷新(&R)"_s, .work = [&sheet] { refresh(sheet); } },
                { .caption = u"转化成分店请货单(&P)"_s, .work = [&sheet] { askOtherStore(sheet); }, .isMain = true },
                { .caption = u"手工添加报货商品(&A)"_s, .work = [&sheet] { addGoods(sheet); }, .startsGroup = true },
                { .caption = u"删除商品"_s, .work = [&sheet] { removeGoods(sheet); } },
                { .caption = u"设置商品已在途(F8)"_s,
                    .work = [&sheet] { setState(sheet, u"2已在途"_s); },
                    .startsGroup = true },
                { .caption = u"恢复未订货状态"_s, .work = [&sheet] { setState(sheet, u"1未订货"_s); } },
                { .caption = u"网格宽度设置"_s, .name = u"layout"_s, .startsGroup = true },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .lineCommands = [](WorkSheet &sheet) -> QList<Command> { return { purchases(sheet) }; },
        .side = classesOf,
        .sideWidth = 200,
        .onOpened =
            [](WorkSheet &sheet) {
                // The keys decide what can be edited as well as the colours: beizhu becomes
                // editable through this call, though `.typed` above doesn't name it.
                colourColumns(sheet, { { u"bhshl"_s, typedHere }, { u"dwmch"_s, wheat }, { u"beizhu"_s, wheat } });
                sheet.grid().setMultiSelect(true);
                sheet.grid().setFooterNote(u"报货状态: 1未订货   2已在途   3已入库"_s);
                // An invalid QColor leaves the row without a colour of its own, so only goods in
                // transit are marked.
                sheet.grid().rowColour = [&lines = sheet.lines()](int row) {
                    return lines.textAt(row, u"OrderGoodsState") == u"2已在途" ? QColor(Qt::red) : QColor();
                };
            } };
}

// --- reports of what runs short ---

void takeReports(WorkSheet &sheet)
{
    Session &session = sheet.session();
    // Runs when the choice is accepted. Clearing the sheet and taking the new reports share one
    // transaction, so a refusal below also brings back what had been taken before.
    const auto take = [&](const Chosen &chosen) {
        session.database().transaction([&] {
            sheet.clear();
            Values asked = sheet.key();
            QStringList reports;
            for (const Values &report : chosen.heads)
                reports += report.value(u"djbh").toString();
            // The numbers travel as one text that string_to_array splits again, so a djbh must not
            // contain a comma.
            asked.set(u"reports"_s, reports.join(u','));
            // The insert takes only reports whose is_zx is still 否 and returns their numbers;
            // whatever stays in `reports` was lost since the chooser listed it. If A, B and C are
            // chosen and a colleague has finished B, A and C come back, B is left over, and the
            // refusal names B and undoes the other two.
            const Rows taken = session.database().run(uR"(
                insert into SmartStockOutGoodsMaster (GuidLock, djbh, bm, ywy, rq, jwhCode, Remark, username, fdbs)
                select :GuidLock, djbh, bm, ywy, rq, jwhCode, Remark, username, fdbs from SmartStockoutRegisterMaster
                where djbh = any(string_to_array(:reports, ',')) and is_zx = '否' returning djbh)"_s,
                asked);
            for (const Rows::Row report : taken)
                reports.removeAll(report.text(u"djbh"));
            if (!reports.isEmpty())
                throw Refused(u"缺货登记单 %1 已由别人报货或删除，请重新选择"_s.arg(reports.join(u'、')));
        });
    };
    // Starts from the general chooser of open reports and changes only what differs here. Ticks on
    // the heads let several reports be taken at once.
    ChooserKind reports = openReports(session);
    reports.name = u"TfrmSmartStockOutGoodsBillSelect"_s;
    reports.title = u"选择缺货登记单"_s;
    reports.ticks = ChooserKind::Ticks::Heads;
    reports.take = take;
    // The procedure is called only after an accepted choice, when the heads are already stored
    // under this sheet's GuidLock. A choice given up changes nothing.
    if (choose(&sheet, session, reports))
        sheet.call(u"SPSmart_StockOutGoodsDetail"_s);
}

// One call for each of these lines, in one statement: all of them or none. The answers have the same order.
Rows callForLines(WorkSheet &sheet, const QList<int> &rows, const QString &call)
{
    // Fills two lists in step, so that the same position in both belongs to one line; unnest pairs
    // them again in the statement. An empty `rows` leads to no call and no answers, which
    // confirmAll relies on when no question was agreed to.
    const Dataset &lines = sheet.lines();
    QStringList guids, goods;
    for (const int row : rows) {
        guids += lines.textAt(row, u"RowGuid");
        goods += lines.textAt(row, u"spid");
        // Tested before anything reaches the database, so one line without a spid refuses the
        // whole batch and no line of it is called.
        if (goods.last().isEmpty())
            throw Refused(u"商品内码不能为空,请重新填写！"_s);
    }
    // known() has to supply the other parameters that a call names, such as :username, :fdbs and
    // :GuidLock; only the two lists are added here.
    Values values = sheet.known();
    values.set({ { u"guids"_s, guids.join(u',') }, { u"goods"_s, goods.join(u',') } });
    // `call` becomes part of the statement itself, so it must be fixed text like that of the
    // callers here, with values given as parameters or as columns of `l`. The lateral join runs it
    // once for each pair, `place` keeps the order of `rows`, and RowGuid is returned to tell which
    // line an answer belongs to.
    return sheet.session().database().run(uR"(
        select answer.*, l.RowGuid from unnest(string_to_array(:guids, ','), string_to_array(:goods, ',')) with ordinality l(RowGuid, spid, place)
        cross join lateral %1 answer order by l.place)"_s.arg(call),
        values);
}

// An answer with this code has a text in strresult for the user: confirmAll puts it as a question,
// quoteSelected shows it as a message.
bool hasNotice(const Rows::Row &answer) { return answer.text(u"return") == u"666666"; }

// A line that was confirmed before isn't ordered twice, so one can begin again after a failure.
void confirmAll(WorkSheet &sheet)
{
    sheet.settle();
    sheet.reload();
    // `all` becomes 0, 1, 2 and so on, one number for each line of the sheet, whatever is
    // selected.
    QList<int> all(sheet.lines().count()), again;
    std::iota(all.begin(), all.end(), 0);
    // Because `all` counts up from 0 and the answers keep its order, answer.row is also the row of
    // the line on the sheet. If the second and fourth of four answers have a notice and the user
    // agrees to both, `again` is {1, 3}. Passing a selection instead of `all` would break this.
    // Naming `answers` in the loop head keeps the rows alive while they are read.
    for (const Rows answers
         = callForLines(sheet, all, u"SPSmart_ConfirmStockOutGoods(:GuidLock, l.RowGuid, l.spid, :username, :fdbs)"_s);
         const Rows::Row answer : answers)
        if (hasNotice(answer)
            && ask(&sheet, answer.text(u"strresult"), { .buttons = Question::OkCancel, .yesIsDefault = true }))
            again += answer.row;
    // Second pass, only for the lines agreed to; one that was declined gets no further call. `fdbs
    // =>` passes that argument by name, so parameters before it that aren't given keep their
    // defaults.
    callForLines(
        sheet, again, u"SPSmart_ConfirmStockOutGoodsHint(:GuidLock, l.RowGuid, l.spid, :username, fdbs => :fdbs)"_s);
    // Comes last, once both passes are through; an exception in either of them leaves it out.
    sheet.call(u"SPSmart_ConfirmStockOutGoodsNextBill_Init"_s);
}

// GuidLock ties heads and lines to this sheet: takeReports writes it into the heads and the
// confirming calls pass it on. Several lines can be selected, but that doesn't narrow 确定报货, which
// goes through all of them.
WorkSheetKind reportedGoods(Session &)
{
    return { .name = u"reportedGoods"_s,
        .title = u"缺货登记明细"_s,
        .owner = WorkSheetKind::Owner::Sheet,
        .closing = WorkSheetKind::Closing::Drops,
        .note = u"注意：确定报货时，下面的商品全部报货；不需要的请先按 Ctrl+Del 删除"_s,
        .headTable = u"SmartStockOutGoodsMaster"_s,
        .table = u"SmartStockOutGoodsDetail"_s,
        .key = { u"GuidLock"_s },
        .order = u"t.djbh, t.dj_sn"_s,
        .layout = { KeptLayout::Lists, u"SmartStockOutGoodsDetail"_s, u" 缺货登记明细"_s },
        .typed = { u"bhshl"_s },
        .remove = u"删除单品"_s,
        .clearQuestion = u"确定要删除全部商品吗?"_s,
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"提取缺货登记单(&T)"_s, .work = [&sheet] { takeReports(sheet); } },
                { .caption = u"确定报货(&W)"_s, .work = [&sheet] { confirmAll(sheet); }, .isMain = true },
                { .caption = u"网格宽度设置"_s, .name = u"layout"_s, .startsGroup = true },
                { .caption = u"删除单据"_s, .name = u"clear"_s },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .lineCommands = [](WorkSheet &sheet) -> QList<Command> { return { purchases(sheet) }; },
        .onOpened =
            [](WorkSheet &sheet) {
                const QColor aquamarine(102, 205, 170);
                colourColumns(sheet, { { u"bhshl"_s, aquamarine }, { u"beizhu"_s, aquamarine } });
                sheet.grid().setMultiSelect(true);
            } };
}

// --- limits ---

void warn(WorkSheet &sheet)
{
    sheet.settle();
    // The dates are tested in this order, and the first empty one gets the focus and stops the
    // command. The names must be those of fields in the head of `warnings`, since the pointer from
    // field() is used unchecked.
    for (const auto &[day, complaint] : { std::pair(u"start_rq", u"开始日期不能为空,请重新填写！"_s),
             std::pair(u"end_rq", u"结束日期不能为空,请重新填写！"_s) })
        if (sheet.head().text(day).isEmpty()) {
            sheet.head().focus(*sheet.head().field(day));
            throw Refused(complaint);
        }
    // The answer names the new bill in djbh_new. The side list has to be read before it is
    // searched, because the rows it held until now don't include that bill.
    const Values answer = sheet.callOnly(u"SPSmart_StockCeilingFloorWarn"_s);
    SideList &bills = SideList::of(sheet);
    bills.read();
    bills.rows().locate({ { u"djbh"_s, answer.value(u"djbh_new") } });
    tell(&sheet, u"库存上下限预警明细生成成功,请报货吧！"_s, Sign::Info);
}

void mustHaveBill(WorkSheet &sheet)
{
    // The lines are keyed by the djbh of the bill chosen at the side, so an empty side list means
    // there is no bill to quote from.
    if (SideList::of(sheet).rows().isEmpty())
        throw Refused(u"没有记录被选择,请先选择左边的单据编号，再报货！"_s);
}

void removeWarning(WorkSheet &sheet)
{
    SideList &bills = SideList::of(sheet);
    if (bills.rows().isEmpty())
        throw Refused(u"没有记录被选择！"_s);
    // Held as a copy, so the question and both deletes speak of the same bill.
    const Values bill = bills.rows().values();
    if (!ask(&sheet, u"确定要删除单据%1吗?"_s.arg(bill.value(u"djbh").toString()), { .buttons = Question::OkCancel }))
        return;
    // An edit under way is dropped and not settled, because its line is about to be deleted.
    sheet.lines().cancel();
    Database &database = sheet.session().database();
    // Lines and head go in one transaction, so a failure can't leave a bill without its lines or
    // lines without their bill.
    database.transaction([&] {
        database.run(u"delete from SmartStockUpDownWarnDetail where djbh = :djbh"_s, bill);
        database.run(u"delete from SmartStockUpDownWarnMaster where djbh = :djbh"_s, bill);
    });
    sheet.reload();
    bills.read();
}

void quoteAll(WorkSheet &sheet)
{
    // Gives the whole bill to one procedure, whatever is selected, whereas quoteSelected makes a
    // call for each selected line.
    mustHaveBill(sheet);
    sheet.call(u"SPSmart_AutoOrderGoods"_s);
    tell(&sheet, u"报货数量大于零商品报货成功！"_s, Sign::Info);
}

// They leave the warning together, when all are on the list.
void quoteSelected(WorkSheet &sheet)
{
    sheet.settle();
    QStringList quoted, notices;
    for (const Rows answers = callForLines(
             sheet, sheet.grid().selectedRows(), u"SPSmart_ConfirmOrderGoods(l.RowGuid, l.spid, :username, :fdbs)"_s);
         const Rows::Row answer : answers) {
        // A notice doesn't keep a line back: each line that was answered counts as quoted. The
        // texts are gathered and shown in one message after the loop.
        quoted += answer.text(u"RowGuid");
        if (hasNotice(answer))
            notices += answer.text(u"strresult");
    }
    if (!notices.isEmpty())
        tell(&sheet, notices.join(u'\n'));
    // Reached only when the calls for all selected lines have succeeded; if one throws, the
    // warning keeps every line. Deleting by RowGuid and not by spid leaves the same product alone
    // on other bills.
    sheet.session().database().run(
        u"delete from SmartStockUpDownWarnDetail where RowGuid = any(string_to_array(:rows, ','))"_s,
        { { u"rows"_s, quoted.join(u',') } });
    sheet.lines().refresh();
}

// The dates in the head only serve to make a new bill, while the lines shown follow the djbh
// chosen at the side. The left join keeps goods that have no row in spkfk.
WorkSheetKind warnings(Session &session)
{
    return { .name = u"warnings"_s,
        .title = u"库存上下限预警明细"_s,
        .owner = WorkSheetKind::Owner::Chosen,
        .head = { { .name = u"start_rq"_s, .caption = u"开始日期"_s, .kind = FieldSpec::Date, .width = 3 },
            { .name = u"end_rq"_s, .caption = u"结束日期"_s, .kind = FieldSpec::Date, .width = 3 } },
        .initial = { { u"start_rq"_s, session.today() }, { u"end_rq"_s, session.today() } },
        .table = u"SmartStockUpDownWarnDetail"_s,
        .key = { u"djbh"_s },
        .rows = u"select t.*, g.sptm from SmartStockUpDownWarnDetail t left join spkfk g on g.spid = t.spid"_s,
        .order = u"t.spmch"_s,
        .layout = { KeptLayout::Lists, u"SmartStockUpDownWarnDetail"_s, u"库存上下限预警明细"_s },
        .typed = { u"bhshl"_s, u"dwmch"_s },
        .cells = { { u"dwmch"_s, partners(session) } },
        .remove = u"删除单品"_s,
        .finders = { { .caption = u"输入助记码/名称查找(&F)"_s },
            { .caption = u"单位编号/名称查找(&D)"_s, .contains = { u"dwmch"_s }, .begins = { u"zhjhdanwbh"_s } } },
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"按日期生成库存上下限预警商品(&G)"_s, .work = [&sheet] { warn(sheet); } },
                { .caption = u"删除库存预警单据"_s, .work = [&sheet] { removeWarning(sheet); } },
                { .caption = u"网格宽度设置"_s, .name = u"layout"_s, .startsGroup = true },
                { .caption = u"报货数量大于零报货(&W)"_s,
                    .work = [&sheet] { quoteAll(sheet); },
                    .isMain = true,
                    .startsGroup = true },
                { .caption = u"选择商品报货(F7)"_s, .work = [&sheet] { quoteSelected(sheet); } },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .side =
            [](WorkSheet &sheet) {
                return new SideList(sheet,
                    { .rows =
                            [&session = sheet.session()](const Values &) {
                                // Lists only bills made at this session's workstations, highest
                                // number first. The names are joined and split at spaces, so a
                                // workstation name must not contain one.
                                return session.database().run(
                                    u"select djbh, ywy, rq from SmartStockUpDownWarnMaster "
                                    "where clientid = any (string_to_array(:clients, ' ')) order by djbh desc"_s,
                                    { { u"clients"_s, session.workstations().join(u' ') } });
                            },
                        .layout = { KeptLayout::OwnColumns, u"SmartStockUpDownWarnMaster"_s },
                        .columns = { { .field = u"djbh"_s, .title = u"单据编号"_s, .width = 110 },
                            { .field = u"ywy"_s, .title = u"业务员"_s, .width = 70 },
                            { .field = u"rq"_s, .title = u"日期"_s, .width = 100 } } });
            },
        .sideWidth = 300,
        .onOpened =
            [](WorkSheet &sheet) {
                colourColumns(sheet, { { u"bhshl"_s, typedHere }, { u"dwmch"_s, wheat }, { u"beizhu"_s, wheat } });
                sheet.grid().setMultiSelect(true);
            } };
}

} // namespace

// The window is made without a parent, so the caller has to give it one or delete it.
QWidget *replenishmentCentre(Session &session)
{
    auto *const pages = new SheetPages;
    pages->setObjectName(u"TFrmSmartQuoteGoods"_s);
    auto *const list = new WorkSheet(session, quoteList(session));
    pages->add(list, u"报货商品汇总中心"_s);
    pages->add(new WorkSheet(session, reportedGoods(session)), u"缺货登记单汇总"_s);
    pages->add(new WorkSheet(session, warnings(session)), u"库存上下限预警"_s);
    // Connected after the pages are added, because a QTabWidget already reports a change when it
    // gets its first tab. With `list` as context the connection ends when that sheet goes. refresh
    // runs inside guarded, since an exception must not leave a Qt slot.
    QObject::connect(&pages->pages(), &QTabWidget::currentChanged, list, [pages, list] {
        if (pages->pages().currentWidget() == list) // the others have put goods on it
            guarded(list, [list] { refresh(*list); });
    });
    return pages;
}
