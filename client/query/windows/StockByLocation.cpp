#include "client/query/windows/Queries.h"

using namespace Qt::StringLiterals;

static const QString ofLocations = uR"(
    select h.hwbh, h.huowname, sum(s.hwshl) as jzsl, sum(s.hwje) as jzje, sum(s.hwshl * g.lshj) as jclsje, h.hw
    from huoweizl h join hwsp s on s.hw = h.hw join spkfk g on g.spid = s.spid
    where h.beactive = '是' and g.beactive = '是' and h.zydengji like :zydengji || '%'
    group by h.hw order by h.hwbh)"_s;

// By shelf, when one is looked for.
static const QString ofGoods = uR"(
    select g.spbh, g.spmch, g.shpgg, g.dw, g.shengccj, g.shpchd, s.hwshl, s.chbdj, s.hwje, g.lshj,
           round(g.lshj * s.hwshl, 2) as lshe, s.zdshj, f.jwh, s.xlh, g.shlv, round(s.hwje * g.shlv / 100, 2) as hwsj,
           s.hw, s.spid
    from hwsp s join spkfk g on g.spid = s.spid left join shelves_in(:hw) f on f.spid = s.spid
    where s.hw = :hw and g.beactive = '是' and g.spbh ilike :hz_code
      and '、' || coalesce(f.jwh, '') ilike '%、' || :hz_shelf
      and is_found(g, :hz_found)
    order by case when :hz_shelf <> '%' then f.jwh end, case when :hz_shelf <> '%' then s.xlh end, g.spbh)"_s;

QueryKind stockByLocation(Session &)
{
    const QString money = u"0.00"_s;
    const auto total = [](const QString &field, const QString &title, const QString &format = u"0.00"_s) {
        return GridColumn{
            .field = field, .title = title, .width = 120, .format = format, .footer = GridColumn::Footer::Sum
        };
    };
    return { .title = u"货位数量查询"_s,
        .boxes = { { .field = { .name = u"found"_s, .caption = u"助记码/条码查找(&S)"_s, .width = 4 },
                       .entered = u"query"_s,
                       .isAlone = true },
            { .field = { .name = u"code"_s, .caption = u"编号查找(&Z)"_s, .width = 4 },
                .matches = QueryBox::Beginning,
                .isAlone = true },
            { .field = { .name = u"shelf"_s, .caption = u"架位号(&J)"_s, .width = 4 },
                .matches = QueryBox::Beginning,
                .isAlone = true } },
        .pages
        = { { .lists = { { .statement = ofLocations,
                             .layout = { KeptLayout::OwnColumns, u"KuCun_HW"_s },
                             .columns = { { u"hwbh"_s, u"货位编号"_s, 90 }, { u"huowname"_s, u"货位名称"_s, 160 },
                                 total(u"jzsl"_s, u"结转数量"_s, u"0.##"_s), total(u"jzje"_s, u"结转金额"_s),
                                 total(u"jclsje"_s, u"结存零售金额"_s) },
                             .height = 5,
                             .key = { u"hw"_s } },
                  { .statement = ofGoods,
                      .layout = { KeptLayout::OwnColumns, u"KuCun_HW_mx"_s },
                      .columns
                      = { { u"spbh"_s, u"编号"_s, 84 }, { u"spmch"_s, u"名称"_s, 150 }, { u"shpgg"_s, u"规格"_s, 96 },
                          { u"dw"_s, u"单位"_s, 44 }, { u"shengccj"_s, u"生产企业"_s, 150 },
                          { u"shpchd"_s, u"产地"_s, 80 }, { u"hwshl"_s, u"货位数量"_s, 80, u"0.##"_s },
                          { u"chbdj"_s, u"成本单价"_s, 80 }, { u"hwje"_s, u"货位金额"_s, 90, money },
                          { u"lshj"_s, u"零售价"_s, 70 }, { u"lshe"_s, u"零售金额"_s, 90, money },
                          { .field = u"zdshj"_s, .title = u"最低售价限制"_s, .width = 100, .editable = true },
                          { u"jwh"_s, u"架位号"_s, 70 }, { u"xlh"_s, u"架位序列号"_s, 84 },
                          { u"shlv"_s, u"税率"_s, 50 }, { u"hwsj"_s, u"货位税金"_s, 80, money } },
                      .title = u"的商品"_s,
                      .follows = true,
                      .key = { u"hw"_s, u"spid"_s },
                      .table = u"hwsp"_s } },
            .printed = 1 } },
        .commands = { { .caption = u"刷新(&R)"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"打印(&P)"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设置"_s, .name = u"design"_s }, { .caption = u"商品账页(F3)"_s, .name = u"ledger"_s },
            { .caption = u"数据导出"_s, .name = u"export"_s },
            { .caption = u"关闭(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
        .runsAtOnce = true,
        .reportFiles = { u"print_report/Other_Report"_s, u"KuCun_HW"_s } };
}
