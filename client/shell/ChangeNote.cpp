#include "client/shell/ChangeNote.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

QString changeNote(const Session &session, const QString &table, const QList<Dataset::Change> &changes)
{
    QStringList notes;
    for (const Dataset::Change &change : changes) {
        const Rows caption = table.isEmpty() ? Rows()
                                             : session.database().recall(uR"(
            select trim(coalesce(o.chnname, c.chnname)) as caption from fldlist c
            left join fldlist o on o.fdname = :table || '.' || c.fdname where lower(c.fdname) = :column)"_s,
                                                 { { u"table"_s, table }, { u"column"_s, change.column.toLower() } });
        const QString name = caption.isEmpty() ? change.column : caption.first().text(u"caption");
        notes += u"%1“%2”改为“%3”"_s.arg(name, change.before, change.now);
    }
    return notes.join(u'、');
}
