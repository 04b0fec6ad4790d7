#include "client/query/windows/Queries.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

// What sphwph says, but of batches that are there: after years most are empty. Who stands before the shelf also sees
// how many of them paid bills have taken that wait for the day's closing.
static const QString ofBatches = uR"(
    select h.huowname, g.spbh, g.spmch, g.shpgg, g.dw, g.shpchd, p.pihao, p.shl, p.waiting, p.dangqzht, p.rq, m.dwmch, p.sxrq, p.baozhiqi, p.spid
    from (select b.hw, b.spid, b.pihao, sum(b.shl) as shl, sum(w.shl) as waiting, max(b.rq) as rq, max(b.sxrq) as sxrq, max(b.baozhiqi) as baozhiqi,
                 max(b.dangqzht) as dangqzht,
                 (max(array[b.rq, b.GuidPiCi, b.pici_dwID]))[3] as dwbh
          from Store_pihao_pici b
          left join (select spid, GuidPiCi, sum(shl) as shl from pos_mxls group by spid, GuidPiCi) w using (spid, GuidPiCi)
          where b.shl <> 0 and exists (select from hwsp s where (s.hw, s.spid) = (b.hw, b.spid))
          group by b.hw, b.spid, b.pihao) p
    join spkfk g on g.spid = p.spid join huoweizl h on h.hw = p.hw left join mchk m on m.dwbh = p.dwbh
    where g.beactive = '是' and h.zydengji like :zydengji || '%' and g.spbh ilike :code and :huowname in ('', h.huowname)
      and is_found(g, :found)
    order by h.huowname, g.spbh)"_s;

QueryKind stockByBatch(Session &session)
{
    QStringList locations;
    for (const Rows::Row row :
        session.database().run(u"select huowname from huoweizl where beactive = '是' order by hwbh"_s))
        locations += row.text(u"huowname");
    return { .title = u"商品批次数量查询"_s,
        .boxes = { { .field = { .name = u"found"_s, .caption = u"助记码/条码查找(&S)"_s, .width = 4 },
                       .entered = u"query"_s,
                       .isAlone = true },
            { .field = { .name = u"code"_s, .caption = u"按编号查找(&Z)"_s, .width = 4 },
                .matches = QueryBox::Beginning,
                .isAlone = true },
            { .field = { .name = u"huowname"_s,
                  .caption = u"货位名称(&H)"_s,
                  .kind = FieldSpec::Choice,
                  .width = 4,
                  .values = locations },
                .pickWhenLeft = u"HW"_s } },
        .pages
        = { { .lists = { { .statement = ofBatches,
                  .layout = { KeptLayout::OwnColumns, u"KuCun_pici"_s },
                  .columns = { { u"huowname"_s, u"货位名称"_s, 110 }, { u"spbh"_s, u"编号"_s, 84 },
                      { u"spmch"_s, u"名称"_s, 170 }, { u"shpgg"_s, u"规格"_s, 100 }, { u"dw"_s, u"单位"_s, 44 },
                      { u"shpchd"_s, u"产地"_s, 80 }, { u"pihao"_s, u"批号"_s, 100 }, { u"shl"_s, u"数量"_s, 70 },
                      { .field = u"waiting"_s,
                          .title = u"其中已售待日清"_s,
                          .width = 108,
                          .visible = !session.isOn(u"零售控制"_s, u"零售收款后直接减库存"_s) },
                      { u"dangqzht"_s, u"质量状态"_s, 76 }, { u"rq"_s, u"进货日期"_s, 92 },
                      { u"dwmch"_s, u"最后进货单位名称"_s, 200 }, { u"sxrq"_s, u"有效期至"_s, 92 },
                      { u"baozhiqi"_s, u"生产日期"_s, 92 } } } } } },
        .commands = { { .caption = u"刷新(&R)"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"打印(&P)"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设置"_s, .name = u"design"_s }, { .caption = u"商品账页(F3)"_s, .name = u"ledger"_s },
            { .caption = u"商品批次数据导出"_s, .name = u"export"_s },
            { .caption = u"关闭(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
        .runsAtOnce = true,
        .reportFiles = { u"print_report/Other_Report"_s, u"KuCun_pici"_s } };
}
