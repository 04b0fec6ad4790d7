#include "platform/data/Joined.h"

using namespace Qt::StringLiterals;

QString joined(const QString &shown, const QString &typed, const QString &now)
{
    if (typed == shown)
        return now;
    if (now != shown && now != typed)
        throw changedByOthers({ { shown, now } });
    return typed;
}

RowChanged changedByOthers(const QList<QPair<QString, QString>> &texts)
{
    QStringList changes;
    for (const auto &[shown, now] : texts)
        if (shown.size() <= 50 && now.size() <= 50) // no message has room for a whole letter
            changes += shown.isEmpty() ? u"空白处刚被别人填写为“%1”"_s.arg(now)
                : now.isEmpty()        ? u"“%1”刚被别人清空"_s.arg(shown)
                                       : u"“%1”刚被别人改为“%2”"_s.arg(shown, now);
    if (changes.isEmpty())
        changes += u"这条资料刚被别人修改过"_s;
    return RowChanged(changes.join(u"，\n"_s) + u"，没有保存。\n再次保存以您输入的内容为准，否则保留别人的修改。"_s);
}
