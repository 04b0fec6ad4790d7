#include "client/retail/redisplay/RetailRedisplay.h"

#include "client/retail/checkout/Receipts.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/GridRows.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QSplitter>

using namespace Qt::StringLiterals;

Tcaxun_recur_ls::Tcaxun_recur_ls(Session &session, const QString &bill)
    : m_session(session)
    , m_head(session.database())
    , m_tenders(session.database())
    , m_lines(session.database())
{
    const Rows known = session.database().run(uR"(
        select lshh from retmast where djbh = :bill union all select lshh from pos_mast where djbh = :bill
        union all select lshh from Retail_Mast_huajia where djbh = :bill limit 1)"_s,
        { { u"bill"_s, bill } });
    const QString serial = known.isEmpty() ? bill : known.first().text(u"lshh");
    m_bill = findBill(session, serial);
    if (m_bill.head.isEmpty())
        throw Refused(u"找不到此单据!"_s);

    m_head.open(m_bill.head);
    m_lines.open(m_bill.lines);
    m_tenders.open(uR"(
        select z.jsfsbh, z.jsfsmch, t.sshje, t.shkje, t.zhaol
        from (select lshh, RowID, jsfsid, sshje, shkje, zhaol from retjels
              union all select lshh, RowID, jsfsid, sshje, shkje, zhaol from pos_jels) t
        join zhbuzl z on z.jsfsid = t.jsfsid where t.lshh = :lshh order by t.RowID)"_s,
        { { u"lshh"_s, serial } });

    setCommands({ { .caption = u"打印小票(&P)"_s, .work = [this] { print(false); } },
        { .caption = u"日清前打印小票"_s, .work = [this] { print(false); } },
        { .caption = u"打印小票一批"_s, .work = [this] { print(true); } },
        { .caption = u"关闭(&X)"_s, .work = [this] { leave(); }, .startsGroup = true } });
    auto *const parts = new QSplitter(Qt::Vertical);
    parts->setChildrenCollapsible(false);
    parts->addWidget(makeGrid(m_head, { KeptLayout::Lists, u"retmast"_s, u"零售销售汇总表"_s }));
    parts->addWidget(makeGrid(m_tenders, { KeptLayout::Lists, u"retjels"_s, u"零售销售金额流水"_s }));
    const QString sold = u"零售销售明细流水"_s;
    Grid *const lines = makeGrid(m_lines, { KeptLayout::Lists, u"retmxls"_s, sold });
    auto *const menu = new Commands(lines);
    menu->add({ .caption = u"导出数据"_s, .work = [=, this] { exportGrid(m_session, *lines, sold); } });
    parts->addWidget(lines);
    parts->setSizes({ look::titleRow + 3 * look::gridRow, look::titleRow + 5 * look::gridRow, 10000 });
    parts->setStretchFactor(2, 1);
    setContent(parts);
}

Grid *Tcaxun_recur_ls::makeGrid(Dataset &rows, const KeptLayout &layout)
{
    auto *const grid = new Grid;
    grid->setReadOnly(true);
    grid->setDataset(&rows);
    applyLayout(*grid, m_session, layout);
    SetGridSumFooters(*grid);
    return grid;
}

// With the printer of the station that made the bill.
void Tcaxun_recur_ls::print(bool inBatch)
{
    const Rows::Row head = m_bill.head.first();
    const TillSettings settings
        = readTillSettings(m_session, head.text(u"djlx") == u"813" ? slipProfile : RetailProfile());
    tell(this, u"开始打印小票！"_s, Sign::Info);
    Receipts(this, m_session, settings, head.text(u"djlx")).printAgain(m_bill, inBatch);
    tell(this, u"小票打印完毕！"_s, Sign::Info);
}
