#include "client/shell/ManyPoints.h"

#include "client/shell/Session.h"
#include "platform/data/Format.h"

using namespace Qt::StringLiterals;

QString doubtOfPoints(const Session &session, const QString &caption, double points)
{
    const double most = session.numberSetting(u"零售控制"_s, u"积分调整提醒值"_s, 500);
    return std::abs(points) > most ? caption + u"输入值超过%1分，请检查是否填错"_s.arg(formatted(most)) : QString();
}
