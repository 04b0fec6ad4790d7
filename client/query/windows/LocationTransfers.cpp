#include "client/query/windows/Queries.h"
#include "client/shell/Session.h"
#include "client/shell/text/Month.h"

using namespace Qt::StringLiterals;

static const QString documents = uR"(
    select d.rq, d.djbh, o.huowname as dchwname, i.huowname as drhwname, d.dbje, d.ml, d.username, d.bm, d.ywy, d.ontime,
           t.lxmch as djlx
    from dbhz d join huoweizl o on o.hw = d.dchw join huoweizl i on i.hw = d.drhw left join djlxfa t on t.djlx = d.djlx
    where o.huowname = :dchwname and i.huowname = :drhwname and d.rq between :start_rq and :end_rq
    order by d.rq, d.djbh)"_s;

static const QString lines = uR"(
    select g.spbh, g.spmch, g.shpgg, g.shpchd, m.dw, m.shl, m.chbdj, m.dbdj, m.dbje, m.ml, m.spid
    from dbmx m join spkfk g on g.spid = m.spid where m.djbh = :djbh order by m.dj_sort, m.dj_sn)"_s;

QueryKind locationTransfers(Session &session)
{
    const QString money = u"0.00"_s;
    const auto day = [&](const QString &name, const QString &caption, const QString &start) {
        return QueryBox{ .field = { .name = name, .caption = caption, .kind = FieldSpec::Date, .width = 3 },
            .start = start };
    };
    const auto location = [](const QString &name, const QString &caption, const QString &missing) {
        return QueryBox{ .field = { .name = name, .caption = caption, .kind = FieldSpec::Picked, .width = 3 },
            .pick = u"HW"_s,
            .pickWhenLeft = u"HW"_s,
            .fills = u"huowname"_s,
            .missing = missing };
    };
    const QString today = session.today();
    return { .title = u"货位调拨查询"_s,
        .boxes = { day(u"start_rq"_s, u"开始日期："_s, firstOfMonth(today)),
            day(u"end_rq"_s, u"终止日期："_s, lastOfMonth(today)),
            location(u"dchwname"_s, u"调出货位："_s, u"请确定调出货位名称"_s),
            location(u"drhwname"_s, u"调入货位："_s, u"请确定调入货位名称"_s) },
        .pages = { { .lists
            = { { .statement = documents,
                    .layout = { KeptLayout::OwnColumns, u"dbhz"_s },
                    .columns = { { u"rq"_s, u"日期"_s, 92 }, { u"djbh"_s, u"单据编号"_s, 130 },
                        { u"dchwname"_s, u"调出货位"_s, 130 }, { u"drhwname"_s, u"调入货位"_s, 130 },
                        { u"dbje"_s, u"调拨金额"_s, 100, money }, { u"ml"_s, u"毛利"_s, 90, money },
                        { u"username"_s, u"操作员"_s, 80 }, { u"bm"_s, u"部门"_s, 80 }, { u"ywy"_s, u"业务员"_s, 80 },
                        { u"ontime"_s, u"时间"_s, 76 }, { u"djlx"_s, u"单据类型"_s, 100 } },
                    .title = u"调拨单据汇总"_s },
                { .statement = lines,
                    .layout = { KeptLayout::OwnColumns, u"dbmx"_s },
                    .columns = { { u"spbh"_s, u"商品编号"_s, 84 }, { u"spmch"_s, u"商品名称"_s, 180 },
                        { u"shpgg"_s, u"规格"_s, 110 }, { u"shpchd"_s, u"产地"_s, 80 }, { u"dw"_s, u"单位"_s, 44 },
                        { u"shl"_s, u"数量"_s, 70 }, { u"chbdj"_s, u"成本单价"_s, 84 },
                        { u"dbdj"_s, u"调拨单价"_s, 84 }, { u"dbje"_s, u"调拨金额"_s, 100, money },
                        { u"ml"_s, u"毛利"_s, 90, money } },
                    .title = u"对应调拨单据明细"_s,
                    .follows = true } },
            .printed = 1 } },
        .commands = { { .caption = u"查询(&Z)"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"单据再现(F4)"_s, .name = u"document"_s, .startsGroup = true },
            { .caption = u"打印(&P)"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设置"_s, .name = u"design"_s },
            { .caption = u"关闭(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
        .reportFiles = { u"print_report/Other_Report"_s, u"hwdb_"_s } };
}
