#include "client/definitions/Scheme.h"
#include "client/query/windows/Queries.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/text/Month.h"

using namespace Qt::StringLiterals;

QueryKind salesRanking(Session &session)
{
    const Scheme ranking = schemeOf(session.database(), u"xs_spxsphb"_s);
    if (ranking.statement.isEmpty())
        throw Refused(u"检索方案没有找到！请定义检索方案:xs_spxsphb"_s);
    QStringList departments;
    for (const Rows::Row row : session.database().run(u"select bm from bmdoc order by beactive = '是' desc, bm"_s))
        departments += row.text(u"bm");
    QStringList orders{ u"销售额"_s, u"销售数量"_s };
    if (!withheldPrices(session).contains(u"ml"))
        orders += u"销售毛利"_s; // else the order would tell it
    return { .title = u"商品销售排行榜"_s,
        .boxes
        = { { .field = { .name = u"start_rq"_s, .caption = u"开始日期："_s, .kind = FieldSpec::Date, .width = 2 },
                .start = firstOfMonth(session.today()) },
            { .field = { .name = u"end_rq"_s, .caption = u"结束日期："_s, .kind = FieldSpec::Date, .width = 2 },
                .start = lastOfMonth(session.today()) },
            { .field = { .name = u"bm"_s,
                  .caption = u"部门："_s,
                  .kind = FieldSpec::Choice,
                  .width = 2,
                  .values = departments } },
            { .field = { .name = u"goods"_s, .caption = u"输入助记码\\条码\\编号:"_s, .width = 4 } },
            { .field = { .name = u"sort"_s,
                  .caption = u"排序："_s,
                  .kind = FieldSpec::Choice,
                  .width = 2,
                  .values = orders },
                .start = u"销售额"_s } },
        .pages = { { .lists = { { .statement = ranking.statement,
                         .layout = { KeptLayout::Lists, u"xs_spxsphb"_s, u"商品销售排行榜"_s },
                         .before = uR"(
            select SPQuery_spxsphb(:start_rq, :end_rq, :bm,
                case :sort when '销售数量' then 'xsshl' when '销售毛利' then 'ml' else 'xshe' end, :goods, :fdbs, :mkbh))"_s } } } },
        .commands = { { .caption = u"查询(&A)"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"商品账页(F3)"_s, .name = u"ledger"_s, .startsGroup = true },
            { .caption = u"打印预览(&V)"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设计(&P)"_s, .name = u"design"_s },
            { .caption = u"导出数据(F6)"_s, .name = u"export"_s },
            { .caption = u"网格宽度设置(W)"_s, .name = u"columns"_s, .startsGroup = true },
            { .caption = u"退出(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
        .report = { u"xs_spxsphb"_s, u"查询报表"_s } };
}
