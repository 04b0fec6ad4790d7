#include "client/query/GoodsLedger.h"

#include "client/query/QueryWindow.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

static QueryKind ledgerOf(Session &session, const QString &article)
{
    const auto told = [](const QString &name, const QString &caption, int width) {
        return QueryBox{ .field = { .name = name, .caption = caption, .width = width, .readOnly = true } };
    };
    return { .title = u"商品帐页"_s,
        .boxes = { told(u"spbh"_s, u"商品编号："_s, 2), told(u"spmch"_s, u"商品名称："_s, 3),
            told(u"shpchd"_s, u"商品产地："_s, 2), told(u"shpgg"_s, u"商品规格："_s, 3),
            told(u"dw"_s, u"商品单位："_s, 2) },
        .pages = { { .lists = { { .statement = uR"(
            select k.rq, coalesce(nullif(b.xiaoph, ''), k.djbh) as djbh, b.lshh, m.danwbh, m.dwmch, k.pihao, k.rkshl, k.rkdj, k.rkje, k.chkshl,
                   coalesce(round(k.xshje / nullif(k.chkshl, 0), 2), 0) as dj, k.xshje, k.hwjcsh, k.hwjcer, h.huowname, k.ml,
                   coalesce(round(k.ml / nullif(k.xshje, 0), 2) * 100, 0) as maolv
            from splsk k join huoweizl h on h.hw = k.hw left join mchk m on m.dwbh = k.dwbh
            left join retmast b on b.djbh = k.djbh
            where k.spid = :spid and h.zydengji like :zydengji || '%' order by k.plh desc)"_s,
                         .layout = { KeptLayout::OwnColumns, u"dj_shpzy"_s },
                         .columns = { { u"rq"_s, u"日期"_s, 92 }, { u"djbh"_s, u"单据编号"_s, 132 },
                             { u"huowname"_s, u"货位"_s, 80 }, // whose stock runs on at the right
                             { u"danwbh"_s, u"对方单位|编号"_s, 84 }, { u"dwmch"_s, u"对方单位|单位名称"_s, 120 },
                             { u"pihao"_s, u"批号"_s, 90 }, { u"rkshl"_s, u"入库|数量"_s, 64 },
                             { u"rkdj"_s, u"入库|进价"_s, 70 }, { u"rkje"_s, u"入库|金额"_s, 84 },
                             { u"chkshl"_s, u"出库|数量"_s, 64 }, { u"dj"_s, u"出库|售价"_s, 70 },
                             { u"xshje"_s, u"出库|销售额"_s, 84 }, { u"hwjcsh"_s, u"货位结存|数量"_s, 76 },
                             { u"hwjcer"_s, u"货位结存|余额"_s, 84, u"0.00"_s }, { u"ml"_s, u"毛利"_s, 70 },
                             { u"maolv"_s, u"毛利率"_s, 64 } } } } } },
        .commands
        = { { .caption = u"单据再现(F4)"_s, .name = u"document"_s }, { .caption = u"数据导出"_s, .name = u"export"_s },
            { .caption = u"退出(&T)"_s, .name = u"leave"_s, .startsGroup = true } },
        .runsAtOnce = true,
        .opensCounts = false,
        .given = session.database()
                     .run(u"select spid, spbh, spmch, shpchd, shpgg, dw from spkfk where spid = :spid"_s,
                         { { u"spid"_s, article } })
                     .first()
                     .values() };
}

void showGoodsLedger(QWidget *at, Session &session, const QString &article)
{
    if (!article.isEmpty())
        showOver(at, new QueryWindow(session, ledgerOf(session, article)));
}
