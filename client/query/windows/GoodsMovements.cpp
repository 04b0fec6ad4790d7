#include "client/query/windows/Queries.h"
#include "client/shell/Session.h"
#include "client/shell/text/Month.h"

using namespace Qt::StringLiterals;

namespace {

// A day, and the goods that its name or code finds.
QList<QueryBox> boxes(const Session &session)
{
    const auto told = [](const QString &name, const QString &caption, int width) {
        return QueryBox{ .field = { .name = name, .caption = caption, .width = width, .readOnly = true } };
    };
    const auto found = [](const QString &name, const QString &caption, int width) {
        return QueryBox{ .field = { .name = name, .caption = caption, .kind = FieldSpec::Picked, .width = width },
            .pick = u"CX_SP"_s,
            .pickWhenLeft = u"CX_SP"_s,
            .notFound = u"没有可选商品！"_s };
    };
    QueryBox code = found(u"spbh"_s, u"商品编号："_s, 3);
    code.missing = u"商品选择错误，请重新选择！"_s;
    return { { .field = { .name = u"start_rq"_s, .caption = u"开始日期："_s, .kind = FieldSpec::Date, .width = 2 },
                 .start = firstOfMonth(session.today()) },
        found(u"spmch"_s, u"商品名称："_s, 4), code, told(u"shpgg"_s, u"商品规格："_s, 3),
        told(u"dw"_s, u"商品单位："_s, 2), told(u"shpchd"_s, u"商品产地："_s, 4) };
}

QueryKind movements(Session &session, const QString &title, const QString &layout, const QString &location,
    const GridColumn &quantity, const GridColumn &amount)
{
    return { .title = title,
        .boxes = boxes(session),
        .pages = { { .lists
            = { { .statement = uR"(
            select k.rq, coalesce(nullif(b.xiaoph, ''), k.djbh) as djbh, b.lshh, k.zhy, coalesce(i.duifbsh, m.danwbh) as danwbh, coalesce(i.duifname, m.dwmch) as dwmch,
                   k.rkshl, k.rkdj, k.rkje, k.chkshl,
                   coalesce(round(k.chkje / nullif(k.chkshl, 0), 5), 0) as chbdj, k.chkje, k.%1, k.%2, h.huowname, k.pihao, k.xshe, k.ml
            from splsk k join spkfk g on g.spid = k.spid join huoweizl h on h.hw = k.hw
            left join mchk m on m.dwbh = k.dwbh left join lsdtxb i on i.duifbsh = k.dwbh
            left join retmast b on b.djbh = k.djbh
            where g.spbh = :spbh and g.beactive = '是' and k.rq >= :start_rq %3 order by k.plh)"_s.arg(
                      quantity.field, amount.field, location),
                .layout = { KeptLayout::OwnColumns, layout },
                .columns = { { u"rq"_s, u"日期"_s, 92 }, { u"djbh"_s, u"单据编号"_s, 132 }, { u"zhy"_s, u"摘要"_s, 90 },
                    { u"danwbh"_s, u"对方单位|编号"_s, 84 }, { u"dwmch"_s, u"对方单位|单位名称"_s, 150 },
                    { u"rkshl"_s, u"入库|数量"_s, 64 }, { u"rkdj"_s, u"入库|单价"_s, 70 },
                    { u"rkje"_s, u"入库|金额"_s, 84 }, { u"chkshl"_s, u"出库|数量"_s, 64 },
                    { u"chbdj"_s, u"出库|成本单价"_s, 76 }, { u"chkje"_s, u"出库|金额"_s, 84 }, quantity, amount,
                    { u"huowname"_s, u"货位"_s, 90 }, { u"pihao"_s, u"批号"_s, 90 }, { u"xshe"_s, u"销售额"_s, 84 },
                    { u"ml"_s, u"毛利"_s, 70 } } } } } },
        .commands = { { .caption = u"查询(&R)"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"单据再现(F4)"_s, .name = u"document"_s, .startsGroup = true },
            { .caption = u"查询数据导出"_s, .name = u"export"_s },
            { .caption = u"打印预览"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设置"_s, .name = u"design"_s },
            { .caption = u"退出(&T)"_s, .name = u"leave"_s, .startsGroup = true } },
        .report = { layout, u"查询报表"_s } };
}

} // namespace

QueryKind goodsMovements(Session &session)
{
    return movements(session, u"商品总帐帐页"_s, u"CaXun_shpzy"_s, {}, { u"jcshl"_s, u"结存|数量"_s, 64 },
        { u"jcje"_s, u"结存|金额"_s, 90, u"0.00"_s });
}

QueryKind locationMovements(Session &session)
{
    QueryKind kind = movements(session, u"货位商品帐页"_s, u"caxun_shpzy_hw"_s, u"and :huowname in ('', h.huowname)"_s,
        { u"hwjcsh"_s, u"货位结存|数量"_s, 76 }, { u"hwjcer"_s, u"货位结存|金额"_s, 90, u"0.00"_s });
    kind.pages.first().lists.first().columns.move(13, 2); // the location, whose stock runs on at the right
    QStringList locations;
    for (const Rows::Row row : session.database().run(
             u"select huowname from huoweizl where beactive = '是' and zydengji like :zydengji || '%' order by hwbh"_s,
             session.context()))
        locations += row.text(u"huowname");
    kind.boxes.insert(1,
        { .field = { .name = u"huowname"_s,
              .caption = u"货位名称："_s,
              .kind = FieldSpec::Choice,
              .width = 2,
              .values = locations },
            .pickWhenLeft = u"HW"_s });
    return kind;
}
