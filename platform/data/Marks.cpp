#include "platform/data/Marks.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QString withoutMarks(const QString &text)
{
    static const QRegularExpression marks(u"\\s*<+-*>+\\s*\\w+$|\\s*\\[方案编号[^\\]]*\\]|(?<=[^\\x00-\\x7f])@\\w+$"_s);
    return QString(text).remove(marks);
}
