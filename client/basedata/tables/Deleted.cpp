/*
 * Stops the saving of an edited row that has been marked '清' in the database meanwhile.
 */
#include "client/basedata/tables/Deleted.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

void refuseDeleted(const Session &session, const Dataset &row, const QString &table, const QString &key)
{
    // A new row passes without a query, since nobody can have deleted it yet.
    if (row.state() == Dataset::State::Edit
        && !session.database()
                .run(u"select from %1 where %2 = :id and beactive = '清'"_s.arg(quotedName(table), quotedName(key)),
                    { { u"id"_s, row.text(key) } })
                .isEmpty())
        throw Refused(u"这条资料已被别人删除，不能保存。请取消修改后刷新。"_s);
}
