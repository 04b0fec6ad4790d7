#include "platform/data/Soon.h"

#include <QCoreApplication>
#include <QEvent>
#include <QTimer>

using namespace std::chrono_literals;

static int standstills = 0;

namespace {

// A timer that isn't heard comes again.
class TimerGate : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *, QEvent *event) override { return standstills > 0 && event->type() == QEvent::Timer; }
};

} // namespace

void soon(QObject *at, const std::function<void()> &work)
{
    QMetaObject::invokeMethod(
        at, [at, work] { standstills == 0 ? work() : QTimer::singleShot(1ms, at, work); }, Qt::QueuedConnection);
}

Standstill::Standstill()
{
    static const bool isThere = (qApp->installEventFilter(new TimerGate(qApp)), true);
    standstills += isThere;
}

Standstill::~Standstill() { --standstills; }
