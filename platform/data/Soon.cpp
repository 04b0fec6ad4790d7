#include "platform/data/Soon.h"

#include <QCoreApplication>
#include <QEvent>
#include <QPointer>
#include <QTimer>

using namespace std::chrono_literals;

static int standstills = 0;
static QList<QPointer<QObject>> unwanted;

namespace {

// A timer that isn't heard comes again. What was to be deleted may be in use below: a menu whose entry is at work.
class Gate : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (standstills > 0 && event->type() == QEvent::DeferredDelete)
            unwanted += object;
        return standstills > 0 && (event->type() == QEvent::Timer || event->type() == QEvent::DeferredDelete);
    }
};

} // namespace

void soon(QObject *at, const std::function<void()> &work)
{
    QMetaObject::invokeMethod(
        at, [at, work] { standstills == 0 ? work() : QTimer::singleShot(1ms, at, work); }, Qt::QueuedConnection);
}

Standstill::Standstill()
{
    static const bool isThere = (qApp->installEventFilter(new Gate(qApp)), true);
    standstills += isThere;
}

Standstill::~Standstill()
{
    if (--standstills > 0)
        return;
    for (const QPointer<QObject> &each : std::exchange(unwanted, {}))
        if (each)
            each->deleteLater();
}
