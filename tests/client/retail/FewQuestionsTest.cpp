#include "tests/client/retail/CashierSteps.h"

// A server that is far away, or behind a wireless line, takes its time for each question: with more goods there aren't
// more of them.
class FewQuestionsTest : public QObject, OpenTill
{
    Q_OBJECT

    int trips(const std::function<void()> &work)
    {
        const int before = shop.database().roundTrips();
        work();
        return shop.database().roundTrips() - before;
    }

private slots:
    void initTestCase()
    {
        setUp(u"业务控制"_s, u"打印前提示"_s, u"否"_s);
        setUp(u"打印机"_s, u"端口"_s, folder.filePath(u"printer"_s));
        mayReturn();
        shop.database().run(u"update Store_pihao_pici set sxrq = '2039-12'"_s);
    }

    // The first one after the login.
    void opened()
    {
        Database database(shop.connection());
        AtTheTill first(database, folder.path());
        first.session.look();
        const int before = database.roundTrips();
        first.open();
        const int trips = database.roundTrips() - before - 1; // the test asks for the function
        QVERIFY2(trips <= 12, qPrintable(QString::number(trips)));
    }

    void withAFewAndWithMany()
    {
        const QStringList codes = articlesToSell(shop.database());
        QStringList tooMany;
        open();
        for (const int lines : { 2, 5, 50 }) { // with the first one it gets to know the lists
            for (const QString &code : codes.first(lines))
                scan(code);
            QCOMPARE(till->lines().totals().count, lines);
            for (const CashierStep &step : cashierSteps(*this, codes.last()))
                if (const int count = trips(step.work); count > step.most && lines > 2)
                    tooMany += u"%1, %2 lines: %3"_s.arg(step.name).arg(lines).arg(count);
        }
        QVERIFY2(tooMany.isEmpty(), qPrintable(tooMany.join(u'\n')));
    }

    void restOfTheDay()
    {
        till.reset();
        const QStringList codes = articlesToSell(shop.database());
        QStringList tooMany;
        for (const int lines : { 2, 50 })
            ::restOfTheDay(
                *this, codes.first(lines), [&](const QString &name, int most, const std::function<void()> &work) {
                    if (const int count = trips(work); count > most && lines > 2)
                        tooMany += u"%1, %2 lines: %3"_s.arg(name).arg(lines).arg(count);
                });
        QVERIFY2(tooMany.isEmpty(), qPrintable(tooMany.join(u'\n')));
    }
};

QTEST_MAIN(FewQuestionsTest)
#include "FewQuestionsTest.moc"
