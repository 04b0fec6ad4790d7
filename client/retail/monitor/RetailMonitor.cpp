#include "client/retail/monitor/RetailMonitor.h"

#include "client/query/QueryWindow.h"
#include "client/retail/monitor/Reconciliation.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Grid.h"

using namespace Qt::StringLiterals;

namespace {

// Whole days: today, and those with bills that still wait for the daily close.
const QString watched = u" where t.rq = any(array(select :today union select m.rq from pos_mast m)) "_s;

const QString byCashier = uR"(
    select t.rq, t.sktid, t.shky, sum(t.sshje + t.moling) as dzje, sum(t.sshje) as sshje, sum(t.moling) as moling,
           sum(t.yhje) as yhje, sum(t.zhaol) as zhaol
    from takings t)"_s
    + watched + u"group by t.rq, t.sktid, t.shky order by t.rq, t.sktid, t.shky"_s;

QString byTender(const QString &takings)
{
    return uR"(
        select t.rq, t.shky, z.jsfsmch, sum(t.sshje) as sshje, sum(t.moling) as moling,
               string_agg(distinct t.sktid, ' ' order by t.sktid) as sktid
        from (%1) t left join zhbuzl z on z.jsfsid = t.jsfsid
        group by t.rq, t.shky, z.jsfsid having bool_or(t.sshje <> 0 or t.moling <> 0) order by t.rq, t.shky, z.RowID)"_s
        .arg(takings);
}

// What no reconciliation has had yet. Beyond a month it is one sum: the first one may have years to tell of.
const QString unreconciled = uR"(
    select case when t.rq > d.early then t.rq else d.early || ' 及以前' end as rq, t.shky, t.jsfsid, t.sktid,
           sum(t.sshje) as sshje, sum(t.moling) as moling
    from takings_by_tender t cross join (select to_char(cast(:end_rq as date) - 31, 'yyyy-mm-dd') as early) d
    where t.taking > :last and t.taking < :taking
    group by 1, 2, 3, 4)"_s;

const QString byGoods = uR"(
    select g.spbh, g.spmch, g.shpgg, g.shpchd, sum(t.shl) as shl, sum(t.ysje) as ysje, sum(t.sshje) as sshje,
           sum(t.chbje) as chbje, sum(t.she) as she, sum(t.ml) as ml, g.spid
    from sold_lines t join spkfk g on g.spid = t.spid)"_s
    + watched + u"group by g.spid order by g.spbh"_s;

} // namespace

QueryKind retailMonitor(Session &session)
{
    const bool showsMargin = session.ini().value(u"界面控制", u"收款台监控是否显示毛利", u"是"_s) == u"是";
    const QStringList withheld = showsMargin ? QStringList() : QStringList{ u"ml"_s, u"chbje"_s };

    const QColor yellow(255, 255, 0), red(255, 0, 0);
    const QString money = u"0.00"_s;
    const GridColumn day{ u"rq"_s, u"日期"_s, 92 }, cashier{ u"shky"_s, u"收款员"_s, 70 };
    const GridColumn taken{ u"sshje"_s, u"实收金额"_s, 84, money }, rounding{ u"moling"_s, u"抹零"_s, 56, money };
    const QueryList cashiers{ .statement = byCashier,
        .layout = { KeptLayout::OwnColumns, u"Ls_JianKong_skt"_s },
        .columns = { day, { u"sktid"_s, u"收款台"_s, 60 }, cashier,
            { .field = u"dzje"_s, .title = u"对账金额"_s, .width = 84, .format = money, .colour = yellow }, taken,
            rounding,
            { .field = u"yhje"_s,
                .title = u"优惠金额"_s,
                .width = 76,
                .format = money,
                .colour = yellow,
                .textColour = red },
            { u"zhaol"_s, u"找零"_s, 60, money } },
        .title = u"收款员收款情况"_s,
        .height = 5,
        .key = { u"rq"_s, u"sktid"_s, u"shky"_s } };
    const QueryList tenders{ .statement = byTender(u"select * from takings_by_tender t"_s + watched),
        .layout = { KeptLayout::OwnColumns, u"Ls_JianKong_fs"_s },
        .columns = { day, cashier, { u"jsfsmch"_s, u"收款方式"_s, 90 }, taken, rounding },
        .title = u"收款方式分类"_s,
        .place = QueryList::Beside,
        .height = 5,
        .key = { u"rq"_s, u"shky"_s, u"jsfsmch"_s } };
    const QueryList goods{ .statement = byGoods,
        .layout = { KeptLayout::OwnColumns, u"Ls_JianKong_sp"_s, {}, withheld },
        .columns = { { u"spbh"_s, u"商品编号"_s, 84 }, { u"spmch"_s, u"商品名称"_s, 160 },
            { u"shpgg"_s, u"商品规格"_s }, { u"shpchd"_s, u"商品产地"_s, 80 }, { u"shl"_s, u"数量"_s, 60 },
            { u"ysje"_s, u"应收金额"_s, 90, money }, taken, { u"chbje"_s, u"成本金额"_s, 90, money },
            { u"she"_s, u"税额"_s, 80, money }, { u"ml"_s, u"毛利"_s, 80, money } },
        .title = u"商品销售情况"_s,
        .taken = u"ledger"_s,
        .key = { u"spid"_s } };

    return { .title = u"零售监控"_s,
        .pages = { { .lists = { cashiers, tenders, goods } } },
        .commands = { { .caption = u"刷新"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"打印对账单"_s, .name = u"print"_s, .startsGroup = true },
            { .caption = u"打印设计"_s, .name = u"design_receipt"_s },
            { .caption = u"商品账页(F3)"_s, .name = u"ledger"_s, .startsGroup = true },
            { .caption = u"商品明细数据导出"_s, .name = u"export"_s },
            { .caption = u"退出"_s, .name = u"leave"_s, .startsGroup = true } },
        .runsAtOnce = true,
        .onRead =
            [](QueryWindow &window) {
                window.grid(0).setFooterNote(u"截至 "_s + window.session().now().toString(u"HH:mm:ss"));
            },
        .onCommand =
            [](QueryWindow &window, const QString &command) {
                Session &session = window.session();
                const auto takings = [&](const Values &run) -> const Grid & {
                    window.rows(1).open(session.database().run(byTender(unreconciled), run));
                    return window.grid(1);
                };
                try {
                    (command == u"print" ? printReconciliation : designReconciliation)(&window, session, takings);
                } catch (...) {
                    window.run();
                    throw;
                }
                window.run(); // the whole day again
            } };
}
