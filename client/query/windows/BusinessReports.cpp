#include "client/query/windows/Queries.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

struct BusinessReport
{
    QString name;
    QString title;
    QString statement;
    QString note = {}; // what its sums hold
};

// All that the book 商品销售成本 has: also what a later receipt or price says of goods gone before.
const QString soldFrom = uR"(
    select g.spbh, g.spmch, g.shpgg, g.dw, sum(k.chkshl) as chkshl, sum(k.chkje) as chkje, sum(k.xshe) as xshe,
           sum(k.ml) as ml, g.shpchd
    from splsk k join spkfk g on g.spid = k.spid
    where %1 and (k.chkshl, k.chkje, k.xshe) <> (0, 0, 0)
    group by g.spid order by g.spbh)"_s;
const QString today = u"k.rq = :today"_s, thisMonth = u"k.yjzh = '否'"_s;
const QString corrected = u"出库金额含以前出库商品的成本更正"_s, moved = u"只列有进出的商品，合计不含其他商品"_s;

// What was there before, what came and went since, and what is there now.
const QString flowOf = uR"(
    select g.spbh, g.spmch, g.shpgg, g.dw, s.shl - sum(k.rkshl) + sum(k.chkshl) as %2,
           s.je - sum(k.rkje) + sum(k.chkje) as %3, sum(k.rkshl) as rkshl, sum(k.rkje) as rkje,
           sum(k.chkshl) as chkshl, sum(k.chkje) as chkje, sum(k.xshe) as xshe, sum(k.ml) as ml,
           s.shl as %4, s.je as %5, g.shpchd
    from splsk k join spkfk g on g.spid = k.spid
    join (select spid, sum(hwshl) as shl, sum(hwje) as je from hwsp join huoweizl using (hw) group by spid) s
      on s.spid = k.spid
    where %1 group by g.spid, s.shl, s.je order by g.spbh)"_s;

const QList<BusinessReport> &reports()
{
    static const QList<BusinessReport> reports{
        { u"jczc_drxsebb"_s, u"当日销售额报表"_s, uR"(
            select g.spbh, g.spmch, g.shpgg, g.dw, sum(k.chkshl) as chkshl, sum(k.xshe) as xshe, g.shpchd
            from splsk k join spkfk g on g.spid = k.spid
            where left(k.djbh, 3) in (select djbs from trades where side = 'yshye') and k.rq = :today group by g.spid order by g.spbh)"_s,
            u"收银的含税金额见零售监控"_s },
        { u"jczc_drcblrb"_s, u"当日成本利润表"_s, soldFrom.arg(today), corrected },
        { u"jczc_drjxcbb"_s, u"当日进销存报表"_s, flowOf.arg(today, u"zrjcsl", u"zrjcje", u"jrjcshl", u"jrjcje"),
            moved },
        { u"jczc_bqjxcbb"_s, u"本期进销存报表"_s, flowOf.arg(thisMonth, u"shqjzhshl", u"shqjzhje", u"jcshl", u"jcje"),
            moved },
        { u"jczc_bqcblrb"_s, u"本期成本利润表"_s, soldFrom.arg(thisMonth), corrected },
    };
    return reports;
}

const QString ofModule = u"_frm"_s;

} // namespace

QStringList businessReports()
{
    QStringList names;
    for (const BusinessReport &report : reports())
        names += report.name + ofModule;
    return names;
}

QueryKind businessReport(const QString &name)
{
    const auto report = std::find_if(
        reports().cbegin(), reports().cend(), [&](const BusinessReport &each) { return each.name + ofModule == name; });
    return { .title = report->title,
        .pages = { { .lists = { { .statement = report->statement,
                         .layout = { KeptLayout::OwnColumns, report->name },
                         .note = report->note } } } },
        .commands = { { .caption = u"刷新(&R)"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"商品账页(F3)"_s, .name = u"ledger"_s, .startsGroup = true },
            { .caption = u"设置网格宽度"_s, .name = u"columns"_s }, { .caption = u"数据导出"_s, .name = u"export"_s },
            { .caption = u"退出(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
        .runsAtOnce = true };
}
