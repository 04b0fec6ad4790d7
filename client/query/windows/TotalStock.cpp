#include "client/basedata/GoodsSideDialogs.h"
#include "client/definitions/Scheme.h"
#include "client/query/QueryWindow.h"
#include "client/query/windows/Queries.h"
#include "client/shell/Session.h"
#include "platform/data/Statement.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"

using namespace Qt::StringLiterals;

namespace {

QString schemeStatement(Session &session, const QString &name)
{
    const Scheme scheme = schemeOf(session.database(), name);
    if (scheme.statement.isEmpty())
        throw Refused(u"检索方案没有找到！请定义检索方案:spkfjc"_s);
    return scheme.statement;
}

// Whatever the scheme calls what is looked for, it gets the text of the box.
void find(QueryWindow &window, const QString &box, const QString &scheme)
{
    const QString statement = schemeStatement(window.session(), scheme);
    Values typed{ { box, window.fields()->text(box) } };
    for (const QString &name : parsed(statement).names)
        typed.set(name, window.fields()->text(box));
    window.read(0, statement, typed);
    window.grid(0).setFocus();
}

void countSales(QueryWindow &window)
{
    const Progress progress(&window, u"正在统计周、月、年销量..."_s);
    window.session().database().call(u"count_sales"_s);
    window.run();
    tell(&window, u"周、月、年销量统计完成!"_s, Sign::Info);
}

void showPurchases(QueryWindow &window)
{
    Dataset purchases(window.session().database());
    purchases.open(u"select * from prices_paid(:spid)"_s, { { u"spid"_s, window.rows(0).text(u"spid") } });
    TInfo_BaseShPZL_getlastjj(&window, window.session(), purchases).exec();
}

} // namespace

QueryKind totalStock(Session &session)
{
    return { .title = u"总库存查询"_s,
        .boxes = { { .field = { .name = u"found"_s, .caption = u"助记码\\条码\\编号\\产地查找(&S)"_s, .width = 6 },
                       .entered = u"find"_s,
                       .isAlone = true },
            { .field = { .name = u"jingd"_s, .caption = u"经销代销(&D)"_s, .width = 3 },
                .entered = u"consigned"_s,
                .isAlone = true } },
        .pages = { { .lists = { { .statement = schemeStatement(session, u"spkfjc"_s),
                         .atOpening = schemeStatement(session, u"spkfjc2"_s),
                         .layout = { KeptLayout::Lists, u"spkfjc"_s, u"总库存查询"_s },
                         .note = u"周、月、年销量是上次统计时的"_s,
                         .key = { u"spid"_s },
                         .table = u"spkfk"_s, // the limits of the stock
                         .failure = u"选择货位方案号时sql语句出错"_s } } } },
        .commands = { { .caption = u"刷新(&R)"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"统计周、月、年销量"_s, .name = u"sales"_s },
            { .caption = u"商品帐页查询"_s, .name = u"purchases"_s, .startsGroup = true },
            { .caption = u"商品账页(F3)"_s, .name = u"ledger"_s },
            { .caption = u"打印预览(&V)"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设计(&P)"_s, .name = u"design"_s },
            { .caption = u"网格宽度设置(&W)"_s, .name = u"columns"_s, .startsGroup = true },
            { .caption = u"导出数据(F6)"_s, .name = u"export"_s },
            { .caption = u"退出(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
        .runsAtOnce = true,
        .report = { u"spkfjc"_s, u"基础信息"_s },
        .beforeRun = // all goods again
        [](QueryWindow &window) {
            window.fields()->setValues({ { u"found"_s, QString() }, { u"jingd"_s, QString() } });
        },
        .onCommand =
            [](QueryWindow &window, const QString &command) {
                if (command == u"find")
                    find(window, u"found"_s, u"spkfjc"_s);
                else if (command == u"consigned")
                    find(window, u"jingd"_s, u"spkfjc_jingd"_s);
                else if (command == u"sales")
                    countSales(window);
                else if (!window.rows(0).isEmpty())
                    showPurchases(window);
            } };
}
