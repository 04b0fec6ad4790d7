/*
 * Describes three query windows as data for QueryWindow. One lists document lines whose trace
 * codes aren't reported yet and reads only the shop's tables. The other two share askedFor: their
 * query first fetches a list from the platform into a table, and their statement then shows that
 * table. They are linked through the database, because fetching report states also updates the
 * marks by which the first window chooses its lines.
 */
#include "client/query/QueryWindow.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/trace/TracePlatform.h"
#include "client/trace/Windows.h"

using namespace Qt::StringLiterals;

namespace {

QueryBox dayBox(const Session &session, const QString &name, const QString &caption)
{
    return { .field = { .name = name, .caption = caption, .kind = FieldSpec::Date, .width = 2 },
        .start = session.today() };
}

QueryBox numberBox(const QString &name, const QString &caption, const QString &start)
{
    return { .field = { .name = name, .caption = caption, .kind = FieldSpec::Number, .width = 2 }, .start = start };
}

// Every window here ends with these two, added behind its own commands.
const QList<Command> closing{ { .caption = u"设置网格宽度"_s, .name = u"columns"_s, .startsGroup = true },
    { .caption = u"退出(&Q)"_s, .name = u"leave"_s } };

// Lines with trace codes that no platform has yet; those of the period and text that were asked for, or all.
QueryPage lines(
    const QString &title, const QString &layout, const QString &statement, const QString &day, const QString &partner)
{
    // The condition starts with "and", so the statement it is added to must end inside its where
    // clause. In it, "and" binds tighter than "or": a hit in the partner's name counts only within
    // the period, while is_searched gets the period as arguments. Day and partner are SQL
    // expressions put into the text, whereas :find and the dates are bound as values.
    const QString order = u" order by %1 desc"_s.arg(day),
                  found = uR"( and (is_searched(l.djbh, %1, :find, :begin_date, :end_date)
                                      or strpos(%2, :find) > 0 and %1 between :begin_date and :end_date))"_s;
    // With atOpening all open lines are listed, without the condition. The name of the layout uses
    // the first two characters of the title, so 采购单 gives 查询采购未上传单据.
    return { .title = title,
        .lists = { { .statement = statement + found.arg(day, partner) + order,
            .atOpening = statement + order,
            .layout = { KeptLayout::Lists, layout, u"查询%1未上传单据"_s.arg(title.left(2)) } } } };
}

// Relies on the aliases g for spkfk and l for the lines, which each statement that takes these
// columns has to use.
const QString goods = u"g.spbh, g.spmch, g.suming, g.shengccj, g.shpgg, g.dw, g.shpchd, g.jixing, g.pizhwh, l.pihao, "
                      "l.baozhiqi, l.sxrq, l.msfx_TraceCode, l.IsNo_Upload, l.LastModifyDateTime"_s;
const QString open = u"l.IsNo_Upload = '否' and l.msfx_TraceCode <> ''"_s;

// Lists that the platform has. 查询数据 asks it, and the last answer stays.
QueryKind askedFor(Session &session, const QString &title, const TraceList &list, const QString &statement,
    const QString &layout, const QString &rows, const QString &note = {}, const QList<QueryBox> &more = {})
{
    // The box names double as the keys of the request, since the values of the boxes are handed to
    // fetch as they are. Because page is among them, one query brings one page, of the size that
    // was entered.
    return { .title = title,
        .boxes = QList<QueryBox>{ dayBox(session, u"begin_date"_s, u"开始日期:"_s),
                     dayBox(session, u"end_date"_s, u"结束日期:"_s), numberBox(u"page_size"_s, u"页大小:"_s, rows),
                     numberBox(u"page"_s, u"页数:"_s, u"1"_s) }
            + more,
        .pages = { { .lists = { { .statement = statement,
                         .layout = { KeptLayout::Lists, layout, title },
                         .title = (note + u"      "_s + simulationNote(u"VZ_DurUdurir"_s)).trimmed() } } } },
        .commands = QList<Command>{ { .caption = u"查询数据(&Z)"_s, .name = u"query"_s, .isMain = true } } + closing,
        .onOpened = [](QueryWindow &window) { window.refresh(); },
        .beforeRun =
            [list](QueryWindow &window) {
                // Runs before the statement, so that it reads the new rows. A refusal leaves here
                // and the former list stays on show.
                try {
                    fetch(&window, window.session(), list, window.fields()->values());
                } catch (const Refused &refused) {
                    // With an empty answer the table has already been emptied, so the grid is read
                    // again to match it. The refusal still goes on, to tell that there was
                    // nothing.
                    if (refused.text == list.none)
                        window.refresh(); // the rows of another period are gone
                    throw;
                }
            } };
}

} // namespace

QueryKind notReported(Session &session)
{
    // One text serves purchases and sales: %1 takes the columns, %2 the side that picks the kinds
    // of documents, and %3 the condition for open lines. The left join keeps documents whose
    // partner isn't in mchk.
    const QString documents = uR"(
        select c.rq, l.djbh, c.djbs, m.dwmch, m.ref_ent_id, %1
        from ywmxk l join cwk c on c.djbh = l.djbh join spkfk g on g.spid = l.spid left join mchk m on m.dwbh = c.dwbh
        where c.djbs in (select djbs from trades where side = '%2') and %3)"_s;
    // Receipts have their date in the line itself and no partner. For them '' is passed as the
    // partner's name below, in which no search text is found, so only is_searched can match.
    const QString retail
        = u"select l.rq, l.djbh, %1 from retmxls l join spkfk g on g.spid = l.spid where %2"_s.arg(goods, open);
    const QString partner = u"m.dwmch"_s;
    return { .title = u"未上传单据"_s,
        .boxes = { { .field = { .name = u"find"_s, .caption = u"单据编号\\客户名称查找:"_s, .width = 5 },
                       .entered = u"query"_s },
            dayBox(session, u"begin_date"_s, u"开始日期:"_s), dayBox(session, u"end_date"_s, u"结束日期:"_s) },
        .pages
        = { lines(u"采购单"_s, u"QueryNotUploadBill"_s, documents.arg(goods, u"yfye"_s, open), u"c.rq"_s, partner),
            lines(
                u"销售单"_s, u"QueryNotUploadBill_Sale"_s, documents.arg(goods, u"yshye"_s, open), u"c.rq"_s, partner),
            lines(u"零售单据"_s, u"QueryNotUploadBill_Retail"_s, retail, u"l.rq"_s, u"''"_s) },
        .commands = QList<Command>{ { .caption = u"查询(&Z)"_s, .name = u"query"_s, .isMain = true },
                        { .caption = u"刷新(&R)"_s, .name = u"refresh"_s },
                        { .caption = u"单据再现(F4)"_s, .name = u"document"_s, .startsGroup = true } }
            + closing,
        .readsPageInFront = true,
        .onOpened = [](QueryWindow &window) { window.refresh(); } };
}

QueryKind reportStates(Session &session)
{
    // Asking here does more than show states: the statement behind statesOfReports marks the lines
    // of documents and receipts as reported or not, and so changes what notReported lists.
    return askedFor(session, u"单据上传状态查询"_s, statesOfReports,
        u"select * from msfx_QueryBillStatus where clientid = :clientid order by bill_code"_s,
        u"msfx_QueryBillStatus"_s, u"100"_s,
        u"处理状态：0 处理中，1 上传成功，3 处理成功，4 处理失败      单据类型：A 全部，AI 全部入库，AO 全部出库"_s,
        { { .field = { .name = u"bill_type"_s,
                .caption = u"单据类型:"_s,
                .kind = FieldSpec::Choice,
                .width = 2,
                .values = { u"A"_s, u"AI"_s, u"AO"_s } },
            .start = u"A"_s } });
}

QueryKind deliveries(Session &session)
{
    // IsNo_CheckCode is 是 when goods in use are matched to the drug. The test for a non-empty id
    // matters, as a delivery without an id would otherwise match all goods that have none.
    return askedFor(session, u"查询本企业上游企业出库单据信息"_s, shippedToUs, uR"(
        select case when exists (select from spkfk g where g.drug_ent_base_info_id = l.drug_ent_base_info_id
                                 and g.drug_ent_base_info_id <> '' and g.beactive = '是') then '是' else '否' end as IsNo_CheckCode, l.*
        from msfx_lsyd_listupout l where l.clientid = :clientid order by l.bill_code)"_s,
        u"msfx_lsyd_listupout"_s, u"50"_s);
}
