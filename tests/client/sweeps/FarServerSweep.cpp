#include "client/Windows.h"
#include "tests/client/sweeps/Walk.h"

#include <QTabWidget>

// A server may be far away, or behind a wireless line, and each question takes its time: a window opens with few of
// them, and with fewer when it was open before.
class FarServerSweep : public QObject, Walk
{
    Q_OBJECT

    bool isSeen = false;

    void prepare() override { isSeen = false; }
    bool goesOn(QWidget &) override { return false; }

    void see(QWidget &window) override
    {
        if (isMessage(window) || isLeaving || std::exchange(isSeen, true))
            return;
        QFETCH(const QString, function);
        Database database(shop->connection());
        Session other(database, *ini, u"other"_s);
        other.setUser(session->user());
        Modules modules;
        registerWindows(modules);
        SystemLog log(folder.filePath(u"other"_s));
        TClientMainFrm second(other, modules, log, other.title());
        second.show();
        auto *const pages = second.findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
        for (const int most : { 19, 10 }) {
            QTest::qWait(1);
            const int before = database.roundTrips();
            second.open(function);
            QTest::qWait(1);
            if (const int trips = database.roundTrips() - before; trips > most)
                fault(u"waits %1 times for the server"_s.arg(trips));
            if (pages->count() > 1)
                pages->currentWidget()->close();
        }
    }

private slots:
    void window_data() { addWindows(); }
    void window() { walk(); }
};

QTEST_MAIN(FarServerSweep)
#include "FarServerSweep.moc"
