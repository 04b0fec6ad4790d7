/*
 * Builds the promotion window: a first page that lists all schemes with their goods, and a
 * worksheet page for each kind of promotion that has no window of its own. The first page reads
 * its heads from cuxfahz and its lines from cuxfamx, and works out state, period and reminders in
 * SQL. Lines can be corrected there once editing is switched on, and each is checked against the
 * rules of its kind before it is stored. Turning back to the first page reads it anew, so that
 * schemes made on the other pages appear.
 */
#include "client/promotions/Hall.h"

#include "client/chooser/HeadsAndLines.h"
#include "client/promotions/SettingBox.h"
#include "client/promotions/kinds/Goods.h"
#include "client/promotions/kinds/SchemeSheet.h"
#include "client/shell/Session.h"
#include "client/worksheet/SheetPages.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

// Some hold the list price of the day on which they were made. Of several promotions of an article one counts.
const QString allHeads = uR"(
    select s.zhuangtai,
           concat_ws('；', case when h.youxj = %1 then '不按日期结束，删除才停止' end,
                     case when l.others > 0 and s.zhuangtai = '进行中' then l.others || ' 种商品另有优先价格' end,
                     case when l.dearer > 0 then l.dearer || ' 种商品已涨价，仍按旧价' end,
                     case when l.cheaper > 0 then l.cheaper || ' 种商品的促销价高于零售价' end) as tixing,
           h.cxfabh, h.cxfamch, h.youxj, split_part(l.begins, ' ', 1) as cxksrq, split_part(l.begins, ' ', 2) as cxkssj,
           split_part(l.ends, ' ', 1) as cxjsrq, split_part(l.ends, ' ', 2) as cxjssj, h.rq, h.beizhu, h.fdbs
    from cuxfahz h
    cross join lateral promotion_state(h.cxfabh) s (zhuangtai)
    cross join lateral (
        select min(m.cxksrq || ' ' || m.cxkssj) as begins, case when h.youxj = %3 then min(nullif(m.cxjsrq, '') || ' ' || m.cxjssj)
                    else max(m.cxjsrq || ' ' || m.cxjssj) end as ends, -- a bundle with its first article
               count(*) filter (where m.youxj in (%2) and m.cxjg < g.lshj) as dearer,
               count(*) filter (where m.youxj not in (%2) and m.cxjg > g.lshj) as cheaper,
               count(*) filter (where m.youxj <> %3 and (g.is_tjsp = '是'
                   or exists (select from member_limits('', m.spid, day_in(0)) d where d.cxts > 0) or exists (
                   select from cuxfamx o
                   where o.spid = m.spid and o.youxj <> %3 and offer_state(o) = '进行中'
                     and (o.youxj < m.youxj or (o.youxj = m.youxj and o.youxj <> %1 and o.cxfabh > m.cxfabh))))) as others
        from cuxfamx m join spkfk g using (spid) where m.cxfabh = h.cxfabh) l
    order by h.youxj, h.cxfabh)"_s;

// Completes the query with the numbers of the kinds. For kinds that start at the list price, a
// promotion price below today's lshj means that the article has become dearer since; for the
// others, a promotion price above lshj is worth a reminder. An article counts among the others if
// it is on special offer, has a member limit, or is in a running scheme that goes first: one with
// a lower youxj, or with the same youxj and a higher cxfabh, except among ManyBoxes.
QString heads()
{
    QStringList atListPrice;
    for (const PromotionKind &kind : promotionKinds())
        if (kind.startsAtListPrice)
            atListPrice += QString::number(kind.kind);
    // Each arg fills the lowest marker left, at all its places, so the order of the calls matters.
    // If kinds 2 and 5 start at the list price, %2 becomes 2, 5 inside the brackets of in. At
    // least one kind has to, since PostgreSQL doesn't accept an empty list there.
    return allHeads.arg(ManyBoxes).arg(atListPrice.join(u", "_s)).arg(Bundle);
}

// The head's key is bound as :cxfabh. The column youxj has to stay, as checkLine finds the kind of
// promotion by it.
const QString lines = uR"(
    select m.plh, m.youxj, g.spbh, g.spmch, g.shpgg, g.shengccj, g.shpchd, m.cxjg, g.lshj, g.hshjj, m.cxje, m.cxshl,
           m.zengpshl, m.cxksrq, m.cxkssj, m.cxjsrq, m.cxjssj, m.cxfabh, m.spid
    from cuxfamx m join spkfk g on g.spid = m.spid where m.cxfabh = :cxfabh order by m.plh)"_s;

// Each field must be a column of the query above. State, reminder and the four parts of the period
// are computed there and aren't read from cuxfahz as they stand.
const QList<GridColumn> headColumns{ { .field = u"zhuangtai"_s, .title = u"状态"_s, .width = 64 },
    { .field = u"youxj"_s, .title = u"优先级"_s, .width = 56 },
    { .field = u"cxfabh"_s, .title = u"单据编号"_s, .width = 110 },
    { .field = u"cxfamch"_s, .title = u"促销方案名称"_s, .width = 240 },
    { .field = u"tixing"_s, .title = u"提醒"_s, .width = 200 },
    { .field = u"cxksrq"_s, .title = u"促销开始|日期"_s, .width = 92 },
    { .field = u"cxkssj"_s, .title = u"促销开始|时间"_s, .width = 76 },
    { .field = u"cxjsrq"_s, .title = u"促销结束|日期"_s, .width = 92 },
    { .field = u"cxjssj"_s, .title = u"促销结束|时间"_s, .width = 76 },
    { .field = u"rq"_s, .title = u"制单日期"_s, .width = 92 },
    { .field = u"beizhu"_s, .title = u"备注"_s, .width = 150 } };

// The part after the last semicolon is for zero and is empty, so 2.50 shows as 2.5 and 0 as
// nothing.
const QString orNothing = u"0.##;-0.##;"_s; // most kinds have no such number

// The columns that can be edited all come from cuxfamx, the table that typing is stored in. Those
// joined from spkfk, such as the list price, are only for comparison.
const QList<GridColumn> lineColumns{ { .field = u"plh"_s, .title = u"排列号"_s, .width = 56 },
    { .field = u"spbh"_s, .title = u"编号"_s, .width = 80 }, { .field = u"spmch"_s, .title = u"名称"_s, .width = 150 },
    { .field = u"shpgg"_s, .title = u"规格"_s, .width = 84 },
    { .field = u"shengccj"_s, .title = u"生产厂商"_s, .width = 120 },
    { .field = u"cxjg"_s, .title = u"促销价"_s, .width = 66, .editable = true },
    { .field = u"lshj"_s, .title = u"零售价"_s, .width = 66 }, { .field = u"hshjj"_s, .title = u"进价"_s, .width = 66 },
    { .field = u"cxshl"_s, .title = u"促销数量"_s, .width = 68, .format = orNothing, .editable = true },
    { .field = u"zengpshl"_s, .title = u"赠品数量"_s, .width = 68, .format = orNothing, .editable = true },
    { .field = u"cxje"_s, .title = u"促销金额"_s, .width = 68, .format = orNothing, .editable = true },
    { .field = u"cxksrq"_s, .title = u"开始日期"_s, .width = 92, .editable = true },
    { .field = u"cxjsrq"_s, .title = u"结束日期"_s, .width = 92, .editable = true },
    { .field = u"cxkssj"_s, .title = u"开始时间"_s, .width = 76 },
    { .field = u"cxjssj"_s, .title = u"结束时间"_s, .width = 76 },
    { .field = u"shpchd"_s, .title = u"产地"_s, .width = 70 },
    { .field = u"youxj"_s, .title = u"优先级"_s, .width = 56 },
    { .field = u"cxfabh"_s, .title = u"促销方案编号"_s, .width = 110 } };

void keep(HeadsAndLines &hall)
{
    // Pending input is stored first, because the rows are copied from the tables and not from the
    // screen.
    hall.settle();
    const Values which{ { u"cxfabh"_s, hall.heads().dataset()->text(u"cxfabh") } };
    if (hall.heads().dataset()->isEmpty() || !ask(&hall, u"确定保存促销方案吗？"_s))
        return;
    Database &database = hall.session().database();
    // Head and lines are saved in one transaction, so a saved scheme never has one without the
    // other.
    database.transaction([&] {
        for (const QString &table : { u"cuxfahz"_s, u"cuxfamx"_s }) {
            // An earlier copy goes first, so saving a scheme twice replaces it and doesn't double
            // it. For cuxfahz the target is cuxfahz_save, for cuxfamx it is cuxfamx_save.
            database.run(u"delete from %1_save where cxfabh = :cxfabh"_s.arg(table), which);
            database.run(u"select copy_rows('%1', '%1_save', 'cxfabh', :cxfabh)"_s.arg(table), which);
        }
    });
    tell(&hall, u"促销方案保存成功"_s, Sign::Info);
}

// Called before a line is stored. After the checks common to all offers come those of the kind:
// each column listed in its notZero has to hold a number that the kind takes, or its own complaint
// is shown. Columns that the line lacks are passed over.
void checkLine(Dataset &line)
{
    checkOffer(line);
    const PromotionKind &kind = promotionKind(int(line.number(u"youxj")));
    for (const auto &[column, complaint] : kind.notZero)
        if (line.has(column) && !kind.takes(line.number(column)))
            throw Refused(complaint);
}

void removeGoods(HeadsAndLines &hall)
{
    hall.settle();
    // With no lines there is nothing to ask about; the emptiness is tested first, so the question
    // doesn't appear.
    if (hall.lines().dataset()->isEmpty() || !ask(&hall, hall.lines().naming(u"确定删除促销商品吗？"_s)))
        return;
    hall.lines().dataset()->remove();
    tell(&hall, u"促销商品删除成功"_s, Sign::Info);
}

void edit(HeadsAndLines &hall)
{
    // Lifts the lock that onOpened puts on the lines, and then goes straight to the promotion
    // price.
    hall.lines().setReadOnly(false);
    hall.lines().setFocus();
    hall.lines().setCurrentField(u"cxjg"_s);
}

HeadsAndLines *monitor(Session &session)
{
    // Removing a scheme deletes its lines before its head, both by the key cxfabh. Neither
    // statement touches the copies that keep has made in the _save tables.
    return new HeadsAndLines(session,
        { .name = u"TLs_cxfajkdt_frm"_s,
            .title = u"促销明细"_s,
            .key = u"cxfabh"_s,
            .heads = rowsOf(session, heads()),
            .lines = rowsOf(session, lines),
            .headLayout = { KeptLayout::OwnColumns, u"cuxfahz"_s },
            .lineLayout = { KeptLayout::OwnColumns, u"cuxfamx"_s },
            .headColumns = headColumns,
            .lineColumns = lineColumns,
            .removal = { .caption = u"删除促销方案"_s,
                .question = u"确定删除促销方案吗？"_s,
                .statements
                = { u"delete from cuxfamx where cxfabh = :cxfabh"_s, u"delete from cuxfahz where cxfabh = :cxfabh"_s },
                .done = u"促销方案删除成功"_s },
            .commands = [](HeadsAndLines &hall) -> QList<Command> {
                // Refresh, remove and export are known to the hall by name; the others bring their
                // own work. Each holds the hall by reference and so must not outlive it.
                return { { .caption = u"刷新(&R)"_s, .name = u"refresh"_s },
                    { .caption = u"保存促销方案(&S)"_s, .work = [&hall] { keep(hall); } },
                    { .caption = u"删除促销方案"_s, .name = u"remove"_s },
                    { .caption = u"编辑(&E)"_s, .work = [&hall] { edit(hall); }, .startsGroup = true },
                    { .caption = u"删除促销品种"_s, .work = [&hall] { removeGoods(hall); } },
                    { .caption = u"促销明细导出"_s, .name = u"export"_s },
                    { .caption = u"关闭(&Q)"_s, .work = [&hall] { hall.leave(); }, .startsGroup = true } };
            },
            .onOpened =
                [&session](HeadsAndLines &hall) {
                    auto *const box = new SettingBox(session, u"启用促销"_s, u"启用商品促销"_s);
                    box->setToolTip(u"全店所有促销的总开关。已结束的方案要修改结束日期才会重新生效"_s);
                    box->standIn(hall);
                    // The box is the switch for all promotions, so the list is read again after a
                    // click. The read is guarded because an exception must not leave a Qt slot.
                    QObject::connect(
                        box, &SettingBox::clicked, &hall, [&hall] { guarded(&hall, [&] { hall.read(); }); });
                    hall.lines().setReadOnly(true);
                    // Lays the typed value over a copy of the line, so that confirmOffer can
                    // compare both: if cxjg goes from 10 to 8, before holds 10 and offer 8. The
                    // two date columns end in rq and need no such question. The value is handed
                    // back just as it was typed.
                    hall.lines().dataset()->onTyped = [&hall](const QString &column, const QVariant &typed) {
                        const Values before = hall.lines().dataset()->values();
                        Values offer = before;
                        offer.set(column, typed);
                        if (!column.endsWith(u"rq"))
                            confirmOffer(&hall, hall.session(), offer, before);
                        return std::optional(typed);
                    };
                },
            .note = [](const Values &head, const Dataset &) { return head.value(u"cxfamch").toString(); },
            .typedInto = u"cuxfamx"_s,
            .beforeLine = checkLine });
}

} // namespace

QWidget *promotionHall(Session &session)
{
    auto *const hall = new SheetPages;
    // Has to be added first, as the handler below knows this page by its index 0.
    HeadsAndLines *const all = monitor(session);
    hall->add(all, u"促销方案监控大厅"_s);
    // Kinds with isWindow set get no page here, though their schemes are still listed on the first
    // page.
    for (const PromotionKind &scheme : promotionKinds())
        if (!scheme.isWindow)
            hall->add(new WorkSheet(session, schemeSheet(session, scheme)), scheme.page);
    // Connected after the pages are added, since a tab widget also reports a change when it gets
    // its first page, which would read the list needlessly. With all as the context, the
    // connection ends together with that page.
    QObject::connect(&hall->pages(), &QTabWidget::currentChanged, all, [all](int page) {
        if (page == 0) // where something new may have been made
            guarded(all, [all] { all->read(); });
    });
    return hall;
}
