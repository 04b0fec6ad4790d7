// A list of 50,000 goods: opened, searched while typing, sorted. Beside each figure stands what the bare statement
// takes on the same server.

#include "platform/data/DatabaseInstaller.h"
#include "platform/data/PrivateServer.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <QTextStream>

using namespace Qt::StringLiterals;

namespace {

constexpr int rounds = 7;

void makeGoods(Database &database)
{
    database.run(uR"(
        insert into spkfk (spid, spbh, spmch, shpgg, dw, shengccj, shpchd, pizhwh, zjm, sptm, hshjj, lshj, huiytj, chflx)
        select 'B' || i, to_char(i, 'FM0000000'),
            (array['阿莫西林', '布洛芬', '板蓝根', '感冒清热', '头孢克肟', '维生素', '复方丹参'])[i % 7 + 1] || i
                || (array['胶囊', '颗粒', '片'])[i % 3 + 1],
            i % 50 || 'mg*' || i % 40 || '粒', '盒',
            (array['安和制药有限公司', '北岭药业股份有限公司', '江源制药厂'])[i % 3 + 1], '本地', '国药准字H' || 20000000 + i,
            (array['amxl', 'blf', 'blg', 'gmqr', 'tbkw', 'wss', 'ffds'])[i % 7 + 1] || i, 6900000000000 + i,
            i % 500 / 10.0, i % 700 / 10.0, i % 690 / 10.0, (array['处方药', '甲类OTC', '乙类OTC'])[i % 3 + 1]
        from generate_series(1, 50000) i)"_s);
    database.run(u"analyze spkfk"_s);
}

// The middle one of several runs, in milliseconds.
double measured(const std::function<void(int round)> &work)
{
    QList<double> times;
    for (int round = 0; round < rounds; ++round) {
        QElapsedTimer time;
        time.start();
        work(round);
        times += time.nsecsElapsed() / 1e6;
    }
    std::sort(times.begin(), times.end());
    return times.at(rounds / 2);
}

void report(const QString &what, double ours, double bare)
{
    QTextStream(stdout) << what.leftJustified(44) << QString::number(ours, 'f', 1).rightJustified(8) << " ms"
                        << QString::number(bare, 'f', 1).rightJustified(9) << " ms bare"
                        << QString::number(ours / bare, 'f', 2).rightJustified(8) << " x\n";
}

int megabytes()
{
    QFile status(u"/proc/self/status"_s);
    if (status.open(QIODevice::ReadOnly))
        for (const QByteArray &line : status.readAll().split('\n'))
            if (line.startsWith("VmRSS:"))
                return line.simplified().split(' ').at(1).toInt() / 1024;
    return 0;
}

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
        { .field = u"lshj"_s, .title = u"零售价"_s, .format = u"0.00"_s, .footer = GridColumn::Footer::Sum } });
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
    for (int length = 1; length <= search.size(); ++length) {
        QElapsedTimer time;
        time.start();
        goods.setFilterText(search.first(length), { u"spbh"_s, u"spmch"_s, u"zjm"_s, u"sptm"_s });
        paint();
        slowest = qMax(slowest, time.nsecsElapsed() / 1e6);
    }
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
}

} // namespace

int main(int argc, char **argv)
{
    if (qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    applyLook(application);
    const QTemporaryDir folder;
    QFile::setPermissions(folder.path(), QFile::permissions(folder.path()) | QFile::ExeGroup | QFile::ExeOther);
    const PrivateServer server(folder.filePath(u"server"_s));
    Database database(server.connection());
    DatabaseInstaller(database, QDir(QStringLiteral(DATABASE_SCRIPTS))).bringUpToDate();
    makeGoods(database);
    measureList(database, u"20 columns"_s,
        u"select spid, spbh, spmch, shpgg, dw, shengccj, shpchd, pizhwh, zjm, sptm, hshjj, lshj, huiytj, chflx, "
        "beactive, jixing, suming, flfaid, fdbs, koul from spkfk"_s);
    measureList(database, u"all columns"_s, u"select * from spkfk"_s);
    return 0;
}
