// What a cashier waits for at each step, with 40 articles on the bill. Through FarServer it shows what a till far away
// from its server feels like.
//   CashierBench SERVER DATABASE    a copy of the starter shop, also one that bench/shop.sql has filled

#include "bench/BenchClient.h"
#include "bench/Measure.h"
#include "tests/client/retail/CashierSteps.h"

int main(int argc, char **argv)
{
    const BenchApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() < 3)
        qFatal("CashierBench SERVER DATABASE");
    const QTemporaryDir folder;
    Database database(shopAt(arguments.at(1), arguments.at(2)));
    AtTheTill cashier(database, folder.path());
    const auto report = [&](const QString &step, const std::function<void()> &work) {
        const int before = database.roundTrips();
        const double time = timed(work);
        QTextStream(stdout) << step.leftJustified(30)
                            << QString::number(database.roundTrips() - before).rightJustified(3) << " round trips"
                            << QString::number(time, 'f', 0).rightJustified(7) << " ms\n";
    };
    cashier.setUp(u"业务控制"_s, u"打印前提示"_s, u"否"_s);
    cashier.setUp(u"打印机"_s, u"端口"_s, folder.filePath(u"printer"_s));
    cashier.mayReturn();
    report(u"open the till"_s, [&] { cashier.open(); });
    const QStringList articles = articlesToSell(database);
    for (const QString &code : articles.first(40))
        cashier.scan(code);
    for (const CashierStep &step : cashierSteps(cashier, articles.last()))
        report(step.name, step.work);
    cashier.till.reset();
    restOfTheDay(cashier, articles.first(40),
        [&](const QString &name, int, const std::function<void()> &work) { report(name, work); });
    return 0;
}
