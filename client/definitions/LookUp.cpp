#include "client/definitions/LookUp.h"

#include "client/definitions/Definition.h"
#include "client/shell/Session.h"
#include "platform/data/Dataset.h"

using namespace Qt::StringLiterals;

TextOf textOf(const Dataset &row)
{
    return [&row](const QString &field) { return row.value(field).toString().trimmed(); };
}

TextOf textOf(const Values &row)
{
    return [row](const QString &field) { return row.value(field).toString().trimmed(); };
}

Found lookUp(Session &session, const LookUp &what)
{
    return lookUp(session, schemeOf(session.database(), what.hook), what);
}

static StatementValues valuesOf(const Session &session, const LookUp &what)
{
    StatementValues values(session);
    values.withFields(u"hz"_s, what.head)
        .withFields(u"mx"_s, what.line)
        .with(u"spid"_s, what.line(u"spid"_s))
        .otherwise(what.typed);
    return values;
}

Found lookUp(Session &session, const Scheme &scheme, const LookUp &what)
{
    if (scheme.statement.isEmpty())
        throw Refused::titled(u"错误提示！"_s, what.missing + scheme.code);
    try {
        return { scheme, valuesOf(session, what).runFirstWithRows(scheme.statement) };
    } catch (const ConnectionLost &) {
        throw;
    } catch (const DatabaseFault &fault) {
        throw fault.saying(what.faulty + scheme.statement);
    }
}

Query asked(const Session &session, const Scheme &scheme, const LookUp &what)
{
    return valuesOf(session, what).asked(scheme.statement);
}

QList<Found> lookUpAll(Session &session, const Scheme &scheme, const QList<LookUp> &what)
{
    QList<Found> found;
    if (scheme.statement.isEmpty() || scheme.statement.contains(u';')) { // the second statement may be asked, too
        for (const LookUp &each : what)
            found += lookUp(session, scheme, each);
        return found;
    }
    QList<Query> queries;
    for (const LookUp &each : what)
        queries += asked(session, scheme, each);
    for (const QList<Rows> answers = session.database().runTogether(queries); const Rows &rows : answers)
        found += { scheme, rows };
    return found;
}

HeadLookUp::HeadLookUp(Session &session, const Definition &definition, Dataset &head, Clerk &clerk)
    : m_session(session)
    , m_definition(definition)
    , m_head(head)
    , m_clerk(clerk)
{
}

void HeadLookUp::typed(const QString &box)
{
    forget(box);
    if (m_head.text(box).isEmpty())
        return;
    try {
        if (const QString hook = m_definition.head(box).text(u"onexitfunc"); !hook.isEmpty())
            take(box, find(hook, m_head.text(box)));
    } catch (...) {
        forget(box); // only the answer tells what a list fills
        m_head.set(box, QString()); // its field still shows what was typed
        throw;
    }
}

void HeadLookUp::wanted(const QString &box)
{
    const QString hook = m_definition.head(box).text(u"ondblfunc");
    if (hook.isEmpty())
        return;
    const Found found = find(hook, m_head.text(box));
    const bool isThere = found.rows.count() == 1 && found.rows.first().text(box) == m_head.text(box);
    // Who opens the list of a filled box wants another one.
    const Found offered = isThere || found.rows.isEmpty() ? find(hook, {}) : found;
    if (offered.rows.isEmpty())
        throw Refused::titled(
            u"选择提示"_s, u"没有可选记录，记录数为零！\n请先录入资料：%1。"_s.arg(offered.scheme.title));
    take(box, offered);
}

Found HeadLookUp::find(const QString &hook, const QString &beginning) const
{
    return lookUp(m_session, { .hook = hook, .typed = beginning + u'%', .head = textOf(m_head) });
}

void HeadLookUp::take(const QString &box, const Found &found)
{
    const auto &[scheme, rows] = found;
    QStringList &companions = m_companions[box];
    for (const QString &column : rows.columns())
        if (m_head.has(column) && column.compare(box, Qt::CaseInsensitive) != 0 && !companions.contains(column))
            companions += column;
    if (rows.isEmpty())
        throw Refused::titled(u"选择提示"_s, u"没有可选记录，记录数为零！\n按 F4 从全部里选择。"_s);
    QList<Values> chosen{ rows.first().values() };
    if (rows.count() > 1)
        chosen = m_clerk.choose({ .name = u"Tdj_SelectEdit_Frm"_s,
                                    .scheme = scheme,
                                    .layout = m_definition.type() + u'_' + box + u"_shang"_s },
            rows);
    if (chosen.isEmpty())
        throw Refused(); // what was typed isn't anybody yet
    for (const Values::Value &each : chosen.first())
        if (m_head.has(each.name))
            m_head.set(each.name, each.value.toString().trimmed());
}

void HeadLookUp::forget(const QString &box)
{
    for (const QString &companion : m_companions.value(box))
        m_head.set(companion, QString());
}
