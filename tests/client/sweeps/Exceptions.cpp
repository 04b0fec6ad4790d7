#include "tests/client/sweeps/Walk.h"

#include <QRegularExpression>

namespace {

struct Exception
{
    QString way, fault; // patterns; an empty one fits all
    QString reason;
};

const QList<Exception> exceptions{
    // Forbidden
    { {}, u"^changed (retskyls|dj_gzrec)$"_s, u"a window that closes ends a shift, and holds its document no more"_s },
};

} // namespace

QString reasonFor(const QString &way, const QString &fault)
{
    for (const Exception &each : exceptions)
        if (way.contains(QRegularExpression(each.way)) && fault.contains(QRegularExpression(each.fault)))
            return each.reason;
    return {};
}
