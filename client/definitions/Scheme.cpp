#include "client/definitions/Scheme.h"

#include "client/shell/Session.h"
#include "platform/data/Statement.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

static Query schemeNamed(const QString &hook)
{
    QString code = hook;
    for (const QString &beginning : { u"zl_select_"_s, u"zl_"_s }) {
        if (code.startsWith(beginning)) {
            code.remove(0, beginning.size());
            break;
        }
    }
    return { u"select * from zl_sel_fa where fangabh = :code"_s, { { u"code"_s, code } } };
}

QString Scheme::noteOfRest(qsizetype rows) const
{
    static const QRegularExpression end(u"\\blimit\\s+(\\d+)\\s*(?:;|$)"_s);
    for (const QRegularExpressionMatch &limit : end.globalMatch(statement))
        if (rows > 1 && limit.captured(1).toLongLong() == rows)
            return u"只显示前%1条，没有要找的，请返回多输入几个字"_s.arg(rows);
    return {};
}

void readSchemes(Database &database, const QStringList &hooks)
{
    QList<Query> schemes;
    for (const QString &hook : hooks)
        schemes += schemeNamed(hook);
    database.recallTogether(schemes);
}

Scheme schemeOf(Database &database, const QString &hook)
{
    const Query named = schemeNamed(hook);
    const Rows rows = database.recall(named.sql, named.values);
    const Rows::Row row = rows.first();
    const auto size = [&](QStringView column, int usual) {
        const int stored = row.text(column).toInt();
        return stored > 0 ? stored : usual;
    };
    Scheme scheme{ .code = named.values.value(u"code").toString(),
        .title = row.text(u"dialog_cap").isEmpty() ? u"资料选择框"_s : row.text(u"dialog_cap"),
        .size = { size(u"dialog_wid", 600), size(u"dialog_hei", 400) },
        .hidden = row.text(u"undispflds").split(u',', Qt::SkipEmptyParts),
        .statement = row.text(u"zdysqls") };
    for (QString &column : scheme.hidden)
        column = column.trimmed();
    return scheme;
}

StatementValues::StatementValues(const Session &session)
    : m_database(session.database())
{
    with(u"username"_s, session.user().name);
    with(u"zydengji"_s, session.user().level);
    with(u"fdbs"_s, session.branch().id);
    with(u"bendian"_s, session.branch().id);
    with(u"chbjs"_s, session.setting(u"成本管理"_s, u"缺省成本核算方法"_s));
    with(u"hz_username"_s, session.user().name);
}

StatementValues &StatementValues::with(const Source &source)
{
    m_sources += source;
    return *this;
}

StatementValues &StatementValues::with(const QString &name, const QString &value)
{
    return with([=](const QString &wanted) { return wanted == name ? std::optional(value) : std::nullopt; });
}

StatementValues &StatementValues::withFields(
    const QString &beginning, const std::function<QString(const QString &field)> &textOf)
{
    return with([=](const QString &wanted) {
        const bool isOurs = wanted.startsWith(beginning + u'_') || wanted.startsWith(beginning + u'.');
        return isOurs ? std::optional(textOf(wanted.sliced(beginning.size() + 1))) : std::nullopt;
    });
}

StatementValues &StatementValues::otherwise(const QString &value)
{
    return with([=](const QString &) { return std::optional(value); });
}

Rows StatementValues::run(const QString &statement) const
{
    const Query query = asked(statement);
    return m_database.run(query.sql, query.values);
}

Query StatementValues::asked(const QString &statement) const
{
    Values values;
    for (const QString &name : parsed(statement).names) {
        for (const Source &source : m_sources) {
            if (const std::optional<QString> value = source(name)) {
                values.set(name, *value);
                break;
            }
        }
    }
    return { statement, values };
}

Rows StatementValues::runFirstWithRows(const QString &statements) const
{
    Rows rows;
    for (const QString &statement : statements.split(u';')) {
        if (statement.trimmed().isEmpty())
            continue;
        rows = run(statement);
        if (!rows.isEmpty())
            break;
    }
    return rows;
}
