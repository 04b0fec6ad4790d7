#include "client/query/QueryWindow.h"
#include "client/query/windows/Queries.h"
#include "client/shell/Session.h"
#include "client/shell/text/Month.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

// What the last entry of the ledger up to that day has left.
static const QString balances = uR"(
    select g.spbh, g.spmch, g.shpgg, g.dw, g.shpchd, g.shengccj, coalesce(l.jcshl, 0) as jcshl,
           coalesce(l.jcje, 0) as jcje, g.hshjj, g.lshj, g.spid
    from spkfk g
    left join lateral (select k.jcshl, k.jcje from splsk k where k.spid = g.spid and k.rq <= :start_rq
                       order by k.plh desc limit 1) l on true
    where g.beactive = '是' and (g.zjm ilike :found or g.spmch ilike :found or g.sptm ilike :found
        or g.shpchd ilike :found or g.shengccj ilike :found or g.spbh ilike substr(:found, 2))
    order by g.spbh)"_s;

QueryKind stockOfTheDay(Session &session)
{
    return { .title = u"商品历史库存查询"_s,
        .boxes
        = { { .field = { .name = u"start_rq"_s, .caption = u"起始日期："_s, .kind = FieldSpec::Date, .width = 2 },
                .start = firstOfMonth(session.today()) },
            { .field = { .name = u"found"_s, .caption = u"输入助记码\\编号\\条码："_s, .width = 5 },
                .matches = QueryBox::Anywhere } },
        .pages = { { .lists = { { .statement = balances,
                         .layout = { KeptLayout::OwnColumns, u"CaXun_History_KuCun"_s },
                         .columns = { { u"spbh"_s, u"编号"_s, 84 }, { u"spmch"_s, u"名称"_s, 200 },
                             { u"shpgg"_s, u"规格"_s, 100 }, { u"dw"_s, u"单位"_s, 44 }, { u"shpchd"_s, u"产地"_s, 80 },
                             { u"shengccj"_s, u"生产厂家"_s, 150 }, { u"jcshl"_s, u"结存数量"_s, 80 },
                             { u"jcje"_s, u"结存金额"_s, 90 }, { u"hshjj"_s, u"进价"_s, 80 },
                             { u"lshj"_s, u"零售价"_s, 80 } } } } } },
        .commands = { { .caption = u"查询(&Z)"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"商品账页(F3)"_s, .name = u"ledger"_s, .startsGroup = true },
            { .caption = u"查询数据导出"_s, .name = u"export"_s },
            { .caption = u"打印预览"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设置"_s, .name = u"design"_s },
            { .caption = u"关闭(&C)"_s, .name = u"leave"_s, .startsGroup = true } },
        .report = { u"CaXun_History_KuCun"_s, u"查询报表"_s },
        .beforeRun = [](QueryWindow &window) {
            if (window.fields()->text(u"found").isEmpty()
                && !ask(&window, u"你确定要查询所有商品历史库存吗？如果不是点否，然后输入助记码，重新查询！"_s))
                throw Refused();
        } };
}
