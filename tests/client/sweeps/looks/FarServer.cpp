#include "tests/client/sweeps/looks/Look.h"

#include <QTabWidget>

namespace {

// A server may be far away, or behind a wireless line, and each question takes its time: a window opens with few of
// them, and with fewer when it was open before.
class FarServer : public Look
{
    using Look::Look;

    QString m_seen;

    void see(QWidget &window) override
    {
        QFETCH(const QString, function);
        if (Walk::isMessage(window) || std::exchange(m_seen, function) == function)
            return;
        {
            Walk::OtherClient other(walk);
            auto *const pages = other.window->findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
            for (const int most : { 19, 10 }) {
                QTest::qWait(1);
                const int before = other.database.roundTrips();
                other.window->open(function);
                QTest::qWait(1);
                if (const int trips = other.database.roundTrips() - before; trips > most)
                    walk.fault(u"waits %1 times for the server"_s.arg(trips));
                if (pages->count() > 1)
                    pages->currentWidget()->close();
            }
        }
        Walk::wake(window);
    }
};

} // namespace

std::unique_ptr<Look> farServer(Walk &walk) { return std::make_unique<FarServer>(walk); }
