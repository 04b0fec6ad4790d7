#include "client/retail/monitor/CreditSales.h"

#include "client/query/QueryWindow.h"
#include "client/shell/BookingNote.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "client/shell/text/CapitalAmount.h"
#include "platform/data/Dataset.h"
#include "platform/data/Format.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

// Who comes second is told, instead of taking the money once more.
void clearDebt(QueryWindow &window)
{
    Dataset &debts = window.rows(0);
    debts.settle();
    if (debts.isEmpty())
        return;
    const QString debtor = debts.text(u"qianzhrxm");
    const bool isNumber = !debtor.isEmpty() && debtor.back().isDigit(); // the amount would read as a part of it
    if (!ask(&window,
            u"你确定:%1%2清账？清账选是，不清账选否"_s.arg(
                isNumber ? debtor + u' ' : debtor, asMoney(debts.number(u"qianzhje")))))
        return;
    Values debt = window.session().context();
    debt.set(debts.values());
    try {
        bookNoted(window.session(), u"清欠账 %1 %2 元"_s.arg(debtor, asMoney(debts.number(u"qianzhje"))), [&] {
            if (!window.session().database().callDeclared(u"clear_debt"_s, debt).first().value(0).toBool())
                throw Refused(u"%1的这笔欠账刚才已经被别人清帐或修改，没有重复清帐"_s.arg(debtor));
        });
    } catch (const Refused &) {
        window.run();
        throw;
    }
    window.run();
    window.goTo(2, { { u"lshh"_s, debt.value(u"lshh") } }); // 打印收据 is for who has just paid
    window.session().log(window.windowTitle(), u"清帐 "_s + debtor + u' ' + debt.value(u"lshh").toString());
    tell(&window, debtor + u"清帐完成"_s, Sign::Info);
}

// For who has paid: of the debt that is marked among those that are settled, first the last one.
void printPayment(QueryWindow &window)
{
    Session &session = window.session();
    const Rows paid = session.database().run(uR"(
        select d.*, q.qianzhrxm, b.xiaoph from drawer_cash d join qianzhz q on q.lshh = d.djbh
        left join sold_bills b on b.lshh = d.djbh where d.djbh = :lshh)"_s,
        { { u"lshh"_s, window.rows(2).text(u"lshh") } });
    if (paid.isEmpty())
        throw Refused(u"请先在“已清账”里选择一笔用现金清账的欠账。"_s);
    Report receipt(session, ReportCode{ u"qianzhz"_s, u"基础信息"_s });
    for (const QString &column : paid.columns())
        receipt.data.setVariable(u"单据变量"_s, column, paid.first().text(column));
    receipt.data.setVariable(u"单据变量"_s, u"cap_sshje"_s, MoneyToChineseCapital(paid.first().number(u"sshje")));
    receipt.preview(&window);
}

} // namespace

QueryKind creditSales()
{
    const QString money = u"0.00"_s;
    const QList<GridColumn> debtor{
        { .field = u"qianzhrxm"_s, .title = u"欠账人"_s, .width = 120 }, // nobody scans over him
        { .field = u"qianzhje"_s, .title = u"欠账金额"_s, .width = 100, .format = money },
        { .field = u"rq"_s, .title = u"日期"_s, .width = 96 },
        { .field = u"ontime"_s, .title = u"时间"_s, .width = 80 },
        { .field = u"lshh"_s, .title = u"流水号"_s, .width = 200 }
    };
    const QueryList debts{ .statement = u"select * from qianzhz where qianzhje <> 0 order by rq desc, ontime desc"_s,
        .layout = { KeptLayout::OwnColumns, u"qianzhz"_s },
        .columns = debtor,
        .title = u"零售欠账"_s,
        .key = { u"lshh"_s } };
    const QueryList lines{ .statement = u"select * from qianzhmx where lshh = :lshh order by plh"_s,
        .layout = { KeptLayout::OwnColumns, u"qianzhmx"_s },
        .columns = { { .field = u"spbh"_s, .title = u"编号"_s, .width = 84 },
            { .field = u"spmch"_s, .title = u"名称"_s, .width = 160 },
            { .field = u"shpgg"_s, .title = u"规格"_s, .width = 90 },
            { .field = u"shpchd"_s, .title = u"产地"_s, .width = 70 },
            { .field = u"dw"_s, .title = u"单位"_s, .width = 44 },
            { .field = u"pihao"_s, .title = u"批号"_s, .width = 80 },
            { .field = u"dj"_s, .title = u"单价"_s, .width = 70 },
            { .field = u"shl"_s, .title = u"数量"_s, .width = 60 },
            { .field = u"sshje"_s, .title = u"实收金额"_s, .width = 84, .format = money },
            { .field = u"lshj"_s, .title = u"零售价"_s, .width = 70 },
            { .field = u"ml"_s, .title = u"毛利"_s, .width = 70, .format = money },
            { .field = u"sxrq"_s, .title = u"有效期至"_s, .width = 92 } },
        .title = u"商品明细"_s,
        .follows = true,
        .key = { u"lshh"_s, u"plh"_s } };
    QList<GridColumn> paid = debtor;
    paid[1].title = u"清账金额"_s;
    paid[2].title = u"清账日期"_s;
    const QueryList settled{ .statement = uR"(
            select q.lshh, q.qianzhrxm, coalesce(d.sshje, 0) as qianzhje, coalesce(d.rq, q.rq) as rq,
                   coalesce(d.ontime, q.ontime) as ontime
            from qianzhz q left join drawer_cash d on d.djbh = q.lshh
            where q.qianzhje = 0 order by 4 desc, 5 desc limit 1000)"_s, // goods that came back have settled some
        .layout = { KeptLayout::OwnColumns, u"qianzhz_0"_s },
        .columns = paid,
        .title = u"已清账"_s,
        .height = 5,
        .key = { u"lshh"_s } };
    return { .title = u"零售欠账管理"_s,
        .pages = { { .lists = { debts, lines, settled } } },
        .commands = { { .caption = u"清欠账(&S)"_s, .name = u"clear"_s, .isMain = true },
            { .caption = u"打印收据(&P)"_s, .name = u"receipt"_s },
            { .caption = u"刷新(&R)"_s, .name = u"query"_s, .startsGroup = true },
            { .caption = u"退出(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
        .runsAtOnce = true,
        .onCommand = [](QueryWindow &window, const QString &command) {
            command == u"clear" ? clearDebt(window) : printPayment(window);
        } };
}
