// A list of 50,000 goods: opened, searched while typing, sorted. Beside each figure stands what the bare statement
// takes on the same server.

#include "bench/GoodsShop.h"
#include "platform/widgets/Grid.h"

namespace {

void measureList(Database &database, const QString &what, const QString &sql)
{
    Dataset goods(database);
    goods.setTarget(u"spkfk"_s);
    Grid grid;
    grid.resize(1170, 600);
    grid.setDataset(&goods);
    grid.setColumns({ { .field = u"spbh"_s, .title = u"商品编号"_s },
        { .field = u"spmch"_s, .title = u"商品名称"_s, .width = 160 }, { .field = u"shpgg"_s, .title = u"规格"_s },
        { .field = u"dw"_s, .title = u"单位"_s, .width = 44 }, { .field = u"shengccj"_s, .title = u"生产厂家"_s },
        { .field = u"pizhwh"_s, .title = u"批准文号"_s }, { .field = u"zjm"_s, .title = u"助记码"_s },
        { .field = u"lshj"_s, .title = u"零售价"_s, .format = u"0.00"_s, .footer = GridColumn::Footer::Sum },
        { .field = u"hshjj"_s, .title = u"进价"_s, .format = u"0.00##"_s },
        { .field = u"koul"_s, .title = u"扣率"_s } });
    grid.show();
    QApplication::processEvents();
    const auto paint = [&] { grid.repaint(); };
    const auto bare = [&](const QString &statement) { return measured([&](int) { database.run(statement); }); };

    const double open = measured([&](int) {
        goods.open(sql);
        paint();
    });
    report(u"open, "_s + what, open, bare(sql));
    QTextStream(stdout) << u"memory with it open"_s.leftJustified(44) << QString::number(megabytes()).rightJustified(8)
                        << " MB\n";

    const QString search = u"blf12345"_s;
    double slowest = 0;
    for (int length = 1; length <= search.size(); ++length)
        slowest = qMax(slowest, timed([&] {
            goods.setFilterText(search.first(length), { u"spbh"_s, u"spmch"_s, u"zjm"_s, u"sptm"_s });
            paint();
        }));
    report(u"find, the slowest key"_s, slowest,
        bare(
            u"select * from spkfk where spbh ilike '%b%' or spmch ilike '%b%' or zjm ilike '%b%' or sptm ilike '%b%'"_s));
    goods.setFilterText({}, { u"spbh"_s, u"spmch"_s, u"zjm"_s, u"sptm"_s });

    for (const QString &column : { u"spbh"_s, u"spmch"_s, u"lshj"_s }) {
        const double sort = measured([&](int round) {
            goods.sortBy({ { column, round % 2 ? Qt::AscendingOrder : Qt::DescendingOrder } });
            paint();
        });
        report(u"sort by "_s + column, sort, bare(sql + u" order by "_s + column));
    }
    goods.sortBy({});
    const double change = measured([&](int round) {
        goods.set(u"hshjj", round + 0.5);
        paint();
    });
    report(u"change a price"_s, change, bare(u"select sum(lshj) from spkfk"_s));
    goods.cancel();
}

} // namespace

int main(int argc, char **argv)
{
    const BenchApplication application(argc, argv);
    const GoodsShop shop;
    Database database(shop.connection());
    measureList(database, u"20 columns"_s,
        u"select spid, spbh, spmch, shpgg, dw, shengccj, shpchd, pizhwh, zjm, sptm, hshjj, lshj, huiytj, chflx, "
        "beactive, jixing, suming, flfaid, fdbs, koul from spkfk"_s);
    measureList(database, u"all columns"_s, u"select * from spkfk"_s);
    return 0;
}
