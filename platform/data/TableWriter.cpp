#include "platform/data/TableWriter.h"

#include "platform/data/Joined.h"

using namespace Qt::StringLiterals;

static QStringList describedIn(const Rows &rows)
{
    QStringList columns;
    for (int i = 0; i < rows.columns().size(); ++i) {
        const Rows::Origin origin = rows.origin(i);
        columns += u"%1 %2 %3"_s.arg(rows.columns().at(i)).arg(origin.table).arg(origin.column);
    }
    return columns;
}

TableWriter::TableWriter(Database &database, const QString &table, const QStringList &key, const RowStore &rows)
    : m_database(database)
    , m_table(quotedName(table))
    , m_result(describedIn(rows.sent()))
{
    const Rows described = database.recall(uR"(
        select a.attrelid, a.attnum, a.attname, a.attnotnull, t.typcategory,
               case t.typtype when 'd' then quote_ident(t.typname) end as domain, coalesce(a.attnum = any(i.indkey), false) as is_key
        from pg_attribute a
        join pg_type t on t.oid = a.atttypid
        left join pg_index i on i.indrelid = a.attrelid and i.indisprimary
        where a.attrelid = to_regclass(:table) and a.attnum > 0 and not a.attisdropped and a.attgenerated = ''
        order by a.attnum)"_s,
        { { u"table"_s, m_table }, { u"asked for"_s, m_result.join(u'\n') } }); // it may have been made anew since
    if (described.isEmpty())
        throw DatabaseFault(u"数据库中没有这张表："_s + table, table);

    const int width = int(rows.columns().size());
    const auto comesFrom = [&](int column, int table, int attribute) {
        const Rows::Origin origin = rows.sent().origin(column);
        return int(origin.table) == table && (attribute == 0 || origin.column == attribute);
    };
    const int oid = described.first().integer(u"attrelid");
    bool direct = false;
    for (int i = 0; i < width; ++i)
        direct |= comesFrom(i, oid, 0);

    bool hasPrimaryKey = false, coversPrimaryKey = true;
    for (const Rows::Row attribute : described) {
        const QString name = attribute.text(u"attname");
        int column = direct ? -1 : rows.column(name);
        for (int i = 0; direct && column < 0 && i < width; ++i)
            if (comesFrom(i, oid, attribute.integer(u"attnum")))
                column = i;
        const bool isKey
            = key.isEmpty() ? attribute.value(u"is_key").toBool() : key.contains(name, Qt::CaseInsensitive);
        if (attribute.value(u"is_key").toBool()) {
            hasPrimaryKey = true;
            coversPrimaryKey = coversPrimaryKey && isKey;
        }
        if (column >= 0)
            m_fields.append({ name, column, attribute.text(u"typcategory").at(0).toLatin1(), attribute.text(u"domain"),
                attribute.value(u"attnotnull").toBool(), isKey });
        else if (isKey)
            throw DatabaseFault(u"语句中缺少主键列，不能保存："_s + name, table + u'.' + name);
        else if (const int namesake = rows.column(name); namesake >= 0 && comesFrom(namesake, 0, 0))
            m_workedOut.append(namesake);
    }
    if (std::none_of(m_fields.cbegin(), m_fields.cend(), [](const Field &field) { return field.key; }))
        throw DatabaseFault(u"这张表没有主键，不能保存："_s + table, table);
    m_isUnique = hasPrimaryKey && coversPrimaryKey;
}

bool TableWriter::fits(const RowStore &rows) const { return m_result == describedIn(rows.sent()); }

Query TableWriter::queryFor(const Change &change) const
{
    if (change.before.isEmpty())
        return insertion(change.row);
    if (!change.row.isEmpty())
        return update(change.before, change.row);
    Values values;
    const QString where = whereKey(change.before, values);
    return { u"delete from "_s + m_table + where, values };
}

Cells TableWriter::taken(const Change &change, const Rows &answer) const
{
    if (!change.before.isEmpty() && answer.affected() > 1) // the key may be only nearly unique
        throw DatabaseFault(u"数据库中有多条相同的记录，不能只修改其中一条。"_s, m_table);
    if (change.row.isEmpty())
        return {};
    if (answer.isEmpty())
        throw changedByOthers({});
    return merged(change.row, answer);
}

Cells TableWriter::write(const Change &change) const
{
    const Query query = queryFor(change);
    if (query.sql.isEmpty())
        return change.row;
    if (m_isUnique || change.before.isEmpty())
        return taken(change, m_database.run(query.sql, query.values));
    Cells now;
    m_database.transaction([&] { now = taken(change, m_database.run(query.sql, query.values)); });
    return now;
}

QList<Cells> TableWriter::write(const QList<Change> &changes, qsizetype &at) const
{
    QList<Query> queries;
    QList<Cells> now;
    QList<qsizetype> places;
    for (const Change &change : changes) {
        if (const Query query = queryFor(change); !query.sql.isEmpty()) {
            queries += query;
            places += now.size();
        }
        now += change.row;
    }
    if (queries.isEmpty())
        return now;
    const QList<Rows> answers = m_database.runTogether(queries);
    for (qsizetype i = 0; i < answers.size(); ++i) {
        at = places.at(i);
        now[at] = taken(changes.at(at), answers.at(i));
    }
    return now;
}

QString TableWriter::names() const
{
    QStringList names;
    for (const Field &field : m_fields)
        names += quotedName(field.name);
    return names.join(u", "_s);
}

// Empty text is no number and no date.
QVariant TableWriter::sendable(const Field &field, const QByteArray &text) const
{
    if (!text.isNull() && (!text.isEmpty() || field.category == 'S'))
        return QString::fromUtf8(text);
    if (field.required && field.category == 'N')
        return 0;
    return field.required && field.category == 'S' ? QVariant(u""_s) : QVariant();
}

QString TableWriter::whereKey(const Cells &row, Values &values) const
{
    QStringList parts;
    for (const Field &field : m_fields) {
        if (!field.key)
            continue;
        const QString value = u"key_%1"_s.arg(field.column);
        parts += quotedName(field.name) + u" = :"_s + value;
        values.set(value, QString::fromUtf8(row.at(field.column)));
    }
    return u" where "_s + parts.join(u" and "_s);
}

Cells TableWriter::merged(const Cells &row, const Rows &answer) const
{
    Cells now = row;
    for (int i = 0; i < m_fields.size(); ++i)
        now[m_fields.at(i).column] = answer.raw(0, i).toByteArray();
    return now;
}

Query TableWriter::insertion(const Cells &row) const
{
    QStringList columns, places;
    Values values;
    for (const Field &field : m_fields) {
        const QByteArray &text = row.at(field.column);
        if (text.isNull() || (text.isEmpty() && field.category != 'S'))
            continue; // the table's own default
        const QString value = u"new_%1"_s.arg(field.column);
        columns += quotedName(field.name);
        places += u':' + value;
        values.set(value, QString::fromUtf8(text));
    }
    const QString what = columns.isEmpty()
        ? u" default values"_s
        : u" ("_s + columns.join(u", "_s) + u") values ("_s + places.join(u", "_s) + u')';
    return { u"insert into "_s + m_table + what + u" returning "_s + names(), values };
}

Query TableWriter::update(const Cells &before, const Cells &row) const
{
    for (const int column : m_workedOut)
        if (row.at(column) != before.at(column))
            throw DatabaseFault(
                u"这一列不是直接从表中读出的，不能保存："_s + m_result.at(column).section(u' ', 0, 0), m_table);
    QStringList changes, unchanged;
    Values values;
    for (const Field &field : m_fields) {
        const QByteArray &old = before.at(field.column), &text = row.at(field.column);
        if (old == text && old.isNull() == text.isNull())
            continue;
        const QString name = quotedName(field.name), now = u"new_%1"_s.arg(field.column),
                      was = u"old_%1"_s.arg(field.column);
        changes += name + u" = :"_s + now;
        unchanged += u" and "_s + name + u" is not distinct from :"_s + was;
        values.set(now, sendable(field, text));
        values.set(was, old.isNull() ? QVariant() : QString::fromUtf8(old));
    }
    if (changes.isEmpty())
        return {};
    const QString where = whereKey(before, values);
    return { u"update "_s + m_table + u" set "_s + changes.join(u", "_s) + where + unchanged.join(QString())
            + u" returning "_s + names(),
        values };
}

void TableWriter::judge(int column, const QVariant &number) const
{
    const auto field = std::find_if(
        m_fields.cbegin(), m_fields.cend(), [column](const Field &each) { return each.column == column; });
    if (field != m_fields.cend() && !field->domain.isEmpty())
        m_database.run(u"select cast(:number as %1)"_s.arg(field->domain), { { u"number"_s, number } });
}

std::optional<Cells> TableWriter::read(const Cells &row) const
{
    Values values;
    const QString where = whereKey(row, values);
    const Rows answer = m_database.run(u"select "_s + names() + u" from "_s + m_table + where, values);
    return answer.isEmpty() ? std::nullopt : std::optional(merged(row, answer));
}
