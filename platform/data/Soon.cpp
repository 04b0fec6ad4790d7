#include "platform/data/Soon.h"

#include <QCoreApplication>
#include <QEvent>
#include <QPointer>
#include <algorithm>

static int standstills = 0;
static QList<QPointer<QObject>> kept; // the innermost last
static QList<QPointer<QObject>> unwanted;
static QList<std::pair<QPointer<QObject>, std::function<void()>>> delayed;

static bool isKept(const QObject *object)
{
    return std::ranges::any_of(kept, [object](const QObject *each) {
        while (each && each != object && each != qApp)
            each = each->parent();
        return each;
    });
}

namespace {

// A timer that isn't heard comes again.
class Gate : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() == QEvent::Timer)
            return standstills > 0;
        if (event->type() != QEvent::DeferredDelete || !isKept(object))
            return false;
        unwanted += object;
        return true;
    }
};

} // namespace

void soon(QObject *at, const std::function<void()> &work)
{
    const auto begin = [at, work] { standstills == 0 ? work() : void(delayed.emplaceBack(at, work)); };
    QMetaObject::invokeMethod(at, begin, Qt::QueuedConnection);
}

// In the same order, and before what was typed meanwhile.
static void goOn()
{
    for (const auto &[at, work] : std::exchange(delayed, {}))
        if (at)
            soon(at, work);
}

Kept::Kept(QObject *object)
{
    static Gate *gate = nullptr;
    if (!gate && qApp)
        qApp->installEventFilter(gate = new Gate(qApp));
    kept += object;
}

Kept::~Kept()
{
    kept.removeLast();
    for (const QPointer<QObject> &each : std::exchange(unwanted, {}))
        if (each)
            each->deleteLater();
}

void Kept::giveUpAll()
{
    kept.clear();
    standstills = 0;
    goOn();
}

Standstill::Standstill()
    : m_all(qApp)
{
    ++standstills;
}

Standstill::~Standstill()
{
    if (--standstills == 0)
        goOn();
}
