#include "tests/client/sweeps/Walk.h"

// Every window opens, each of its commands comes to an end without a fault, and the user gets out again.
class EveryWindowSweep : public QObject, Walk
{
    Q_OBJECT

    void see(QWidget &) override { }

private slots:
    void window_data() { addWindows(); }
    void window() { walk(); }
};

QTEST_MAIN(EveryWindowSweep)
#include "EveryWindowSweep.moc"
