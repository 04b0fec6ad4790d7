#include "client/documents/ChangedDocument.h"

#include "client/shell/ChangeNote.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

using Titles = QList<QPair<QString, QString>>; // by column

QList<Dataset::Change> changesBetween(const Titles &titles, const Values &before, const Values &now)
{
    QList<Dataset::Change> changes;
    for (const auto &[column, title] : titles)
        if (const Dataset::Change change{
                title, before.value(column).toString().trimmed(), now.value(column).toString().trimmed() };
            change.before != change.now)
            changes += change;
    return changes;
}

QHash<QString, Values> byLine(const Rows &lines)
{
    QHash<QString, Values> found;
    for (const Rows::Row line : lines)
        found.insert(line.text(u"RowGuid"), line.values());
    return found;
}

} // namespace

ChangedDocument::ChangedDocument(Session &session, const QString &type, const QString &number)
    : m_session(session)
    , m_saved(session, type)
    , m_number(number)
    , m_before(state())
{
}

ChangedDocument::State ChangedDocument::state() const
{
    return { m_saved.head(m_number), m_saved.definition().hasLines() ? m_saved.lines(m_number) : Rows() };
}

void ChangedDocument::log() const
{
    const State now = state();
    Titles boxes;
    for (const Rows::Row box : m_saved.definition().heads())
        if (u"BLC"_s.contains(box.text(u"lx")))
            boxes += { box.text(u"fieldname"), box.text(u"fieldtitle") };
    QStringList notes{ u"修改: "_s + m_number,
        changeNote(m_session, {}, changesBetween(boxes, m_before.head, now.head)), lineNotes(now.lines) };
    notes.removeAll(QString());
    m_session.log(m_saved.definition().title(), notes.join(u' '));
}

QString ChangedDocument::lineNotes(const Rows &now) const
{
    Titles columns;
    for (const GridColumn &column : m_saved.definition().columns())
        if (column.visible)
            columns += { column.field, column.title };
    QHash<QString, Values> before = byLine(m_before.lines);
    QStringList notes;
    for (const Rows::Row line : now) {
        const QString goods = line.text(u"spmch");
        if (!before.contains(line.text(u"RowGuid")))
            notes += u"增加 "_s + goods;
        else if (const QString note = changeNote(
                     m_session, {}, changesBetween(columns, before.take(line.text(u"RowGuid")), line.values()));
                 !note.isEmpty())
            notes += goods + u' ' + note;
    }
    for (const Values &line : std::as_const(before))
        notes += u"删除 "_s + line.value(u"spmch").toString();
    return notes.join(u"；"_s);
}
