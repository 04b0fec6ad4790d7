#include "client/query/QueryWindow.h"
#include "client/query/windows/Queries.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/Modules.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/widgets/RowPicker.h"

using namespace Qt::StringLiterals;

namespace {

const QString money = u"0.00"_s;

GridColumn summed(const QString &field, const QString &title, const QString &format = money)
{
    return { .field = field,
        .title = title,
        .width = format == money ? 80 : 60,
        .format = format,
        .footer = GridColumn::Footer::Sum };
}

// What was there, came, went and is left. Locations as a whole have no prices.
QList<GridColumn> movements(const QList<GridColumn> &of, bool hasPrices)
{
    const QString counted = u"0.##"_s;
    QList<GridColumn> columns = of;
    columns += summed(u"shqjzhshl"_s, u"上期结转|数量"_s, counted);
    if (hasPrices)
        columns += { u"shqjzdj"_s, u"上期结转|单价"_s, 70 };
    columns += { summed(u"shqjzhje"_s, u"上期结转|金额"_s), summed(u"bqrsh"_s, u"本期入库|数量"_s, counted),
        summed(u"bqrj"_s, u"本期入库|金额"_s), summed(u"cgsl"_s, u"本期入库|其中采购|数量"_s, counted),
        summed(u"cgje"_s, u"本期入库|其中采购|金额"_s), summed(u"cksl"_s, u"本期出库|数量"_s, counted),
        summed(u"ckcb"_s, u"本期出库|金额"_s), summed(u"bqxsshl"_s, u"本期出库|其中销售|数量"_s, counted),
        summed(u"bqxscbje"_s, u"本期出库|其中销售|成本"_s), summed(u"bqysh"_s, u"本期结存|数量"_s, counted) };
    if (hasPrices)
        columns += { u"jcdj"_s, u"本期结存|单价"_s, 70 };
    columns
        += { summed(u"bqye"_s, u"本期结存|金额"_s), summed(u"xshje"_s, u"销售额"_s), summed(u"xsml"_s, u"销售毛利"_s) };
    if (hasPrices)
        columns += { u"mll"_s, u"毛利率"_s, 64 };
    return columns;
}

const QList<GridColumn> goods{ { u"spbh"_s, u"商品|编号"_s, 84 }, { u"spmch"_s, u"商品|名称"_s, 150 },
    { u"shpgg"_s, u"商品|规格"_s, 96 }, { u"dw"_s, u"商品|单位"_s, 44 }, { u"shpchd"_s, u"商品|产地"_s, 70 } };

QueryPage partners(const QString &title, const QString &month, const QString &table, const QString &added,
    const QString &settled, const QString &left)
{
    return { .title = title,
        .lists = { { .statement = uR"(
                 select m.danwbh, m.dwmch, k.shqjzh, k.bqjf, k.bqdf, k.bqye
                 from %1 k join mchk m on m.dwbh = k.dwbh where k.jzhh = :jzhh order by m.danwbh)"_s.arg(table),
            .layout = { KeptLayout::OwnColumns, table },
            .columns = { { u"danwbh"_s, u"单位编号"_s, 104 }, { u"dwmch"_s, u"单位名称"_s, 260 },
                summed(u"shqjzh"_s, u"上期结转"_s), summed(u"bqjf"_s, added), summed(u"bqdf"_s, settled),
                summed(u"bqye"_s, left) },
            .title = month + title,
            .note = u"金额含税"_s } },
        .report = table };
}

// Those of another month open beside these.
void chooseMonth(QueryWindow &window)
{
    Session &session = window.session();
    Dataset closings(session.database());
    closings.open(u"select nian, yue, jzrq, beizhu, jzhh from jzlsk order by jzrq"_s);
    if (closings.isEmpty())
        throw Refused::titled(u"月末结转提示！"_s, u"没有月末结转数据"_s);
    closings.last();
    RowPicker picker(&window, closings,
        { .title = u"历史月末结转报表选择"_s,
            .columns = { { u"nian"_s, u"年"_s, 60 }, { u"yue"_s, u"月"_s, 44 }, { u"jzrq"_s, u"结转日期"_s, 100 },
                { u"beizhu"_s, u"备注"_s, 240 } } });
    Workplace *const workplace = Workplace::of(&window);
    if (picker.pick() && workplace)
        workplace->openModule(u"ymjz_report_frm"_s,
            u"月末结转报表 %1年%2月"_s.arg(closings.text(u"nian"), closings.text(u"yue")), closings.text(u"jzhh"));
}

} // namespace

QueryKind closingReports(Session &session, const QString &closing)
{
    const Rows known = session.database().run(uR"(
        select jzhh, nian || '年' || yue || '月' as month from jzlsk
        where jzhh = coalesce(nullif(:closing, ''), (select max(maxbh) from maxbh where biaoshi = 'JZH')))"_s,
        { { u"closing"_s, closing } });
    const QString month = known.first().text(u"month");
    // By this name partners have a balance, too.
    const QStringList withheld = maySeeCost(session) ? QStringList() : QStringList{ u"bqye"_s };
    const QString figures = uR"(
        select g.spbh, g.spmch, g.shpgg, g.dw, g.shpchd, k.*
        from %1 k join spkfk g on g.spid = k.spid where %2 order by g.spbh)"_s;
    const QueryList ofGoods{ .statement = figures.arg(u"ymjzhk"_s, u"k.jzhh = :jzhh"_s),
        .layout = { KeptLayout::OwnColumns, u"ymjzhk"_s, {}, withheld },
        .columns = movements(goods, true),
        .title = month + u"进销存汇总表"_s };
    const QueryList ofLocations{ .statement = uR"(
            select h.huowname, k.* from ymhwjzhz k join huoweizl h on h.hw = k.hw where k.jzhh = :jzhh order by h.huowname)"_s,
        .layout = { KeptLayout::OwnColumns, u"ymhwjzhz"_s, {}, withheld },
        .columns = movements({ { u"huowname"_s, u"货位名称"_s, 130 } }, false),
        .title = month + u"货位进销存汇总表"_s,
        .height = 7 };
    const QueryList ofGoodsThere{ .statement = figures.arg(u"ymhwjzmx"_s, u"(k.jzhh, k.hw) = (:jzhh, :hw)"_s),
        .layout = { KeptLayout::OwnColumns, u"ymhwjzmx"_s, {}, withheld },
        .columns = movements(goods, true),
        .title = u"货位商品进销存明细"_s,
        .follows = true };
    return { .title = u"月末结转报表"_s + month,
        .pages = { { .title = u"进销存汇总表"_s, .lists = { ofGoods }, .report = u"ymjzhk"_s },
            { .title = u"货位商品进销存"_s, .lists = { ofLocations, ofGoodsThere }, .report = u"ymhwjzhz"_s },
            partners(u"单位应付往来汇总表"_s, month, u"gjymjzhk"_s, u"采购金额"_s, u"付款金额"_s, u"应付余额"_s),
            partners(u"单位应收往来汇总表"_s, month, u"xshymjzhk"_s, u"销出金额"_s, u"收入金额"_s, u"应收金额"_s) },
        .commands = { { .caption = u"选择结转月(&M)"_s, .name = u"month"_s, .isMain = true },
            { .caption = u"商品账页(F3)"_s, .name = u"ledger"_s, .startsGroup = true },
            { .caption = u"数据导出"_s, .name = u"export"_s },
            { .caption = u"打印预览"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设置"_s, .name = u"design"_s },
            { .caption = u"设置网格宽度"_s, .name = u"columns"_s, .startsGroup = true },
            { .caption = u"退出(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
        .opensAt = 3,
        .runsAtOnce = true,
        .report = { u"ymjz_report"_s, u"查询报表"_s },
        .given = known.first().values(),
        .onCommand = [](QueryWindow &window, const QString &) { chooseMonth(window); } };
}
