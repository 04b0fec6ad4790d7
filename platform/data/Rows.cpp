#include "platform/data/Rows.h"

#include <charconv>
#include <libpq-fe.h>

using namespace Qt::StringLiterals;

namespace {

// Type numbers of the server's own types; they never change.
enum ServerType {
    Bool = 16,
    Bytea = 17,
    Int8 = 20,
    Int2 = 21,
    Int4 = 23,
    Float4 = 700,
    Float8 = 701,
    Timestamp = 1114,
    TimestampTz = 1184,
    Numeric = 1700
};

Rows::Kind kindOf(Oid type)
{
    switch (type) {
    case Int2:
    case Int4:
    case Int8:
        return Rows::Kind::Integer;
    case Float4:
    case Float8:
    case Numeric:
        return Rows::Kind::Number;
    case Bool:
        return Rows::Kind::Boolean;
    case Timestamp:
    case TimestampTz:
        return Rows::Kind::Time;
    case Bytea:
        return Rows::Kind::Bytes;
    default:
        return Rows::Kind::Text;
    }
}

// Long lists are added up and measured: a few times quicker than QByteArrayView::toDouble.
double numberIn(QByteArrayView sent)
{
    double number = 0;
    std::from_chars(sent.begin(), sent.end(), number);
    return number;
}

} // namespace

Rows::Rows(std::shared_ptr<pg_result> result)
    : m_result(std::move(result))
    , m_count(PQntuples(m_result.get()))
{
    const int width = PQnfields(m_result.get());
    m_columns.reserve(width);
    for (int i = 0; i < width; ++i)
        m_columns.append(QString::fromUtf8(PQfname(m_result.get(), i)));
}

int Rows::affected() const { return m_result ? QByteArray(PQcmdTuples(m_result.get())).toInt() : 0; }

int Rows::column(QStringView name) const
{
    for (int i = 0; i < m_columns.size(); ++i)
        if (isSameName(m_columns.at(i), name))
            return i;
    return -1;
}

Rows::Kind Rows::kind(int column) const { return kindOf(PQftype(m_result.get(), column)); }

bool Rows::isNull(int row, int column) const
{
    return column < 0 || row < 0 || row >= m_count || PQgetisnull(m_result.get(), row, column);
}

QByteArrayView Rows::raw(int row, int column) const
{
    if (isNull(row, column))
        return {};
    return { PQgetvalue(m_result.get(), row, column), PQgetlength(m_result.get(), row, column) };
}

Rows::Origin Rows::origin(int column) const
{
    return { PQftable(m_result.get(), column), PQftablecol(m_result.get(), column) };
}

QVariant serverValue(Rows::Kind kind, QByteArrayView sent)
{
    if (sent.isNull())
        return {};
    switch (kind) {
    case Rows::Kind::Integer:
        return sent.toLongLong();
    case Rows::Kind::Number:
        return numberIn(sent);
    case Rows::Kind::Boolean:
        return sent.startsWith('t');
    case Rows::Kind::Bytes:
        return QByteArray::fromHex(sent.sliced(2).toByteArray());
    case Rows::Kind::Text:
    case Rows::Kind::Time:
        break;
    }
    return QString::fromUtf8(sent);
}

QString serverWords(Rows::Kind kind, QByteArrayView sent)
{
    if (sent.isNull())
        return {};
    switch (kind) {
    case Rows::Kind::Number:
        if (sent.contains('.') && !sent.contains('e')) {
            while (sent.endsWith('0'))
                sent.chop(1);
            if (sent.endsWith('.'))
                sent.chop(1);
        }
        break;
    case Rows::Kind::Boolean:
        return sent.startsWith('t') ? u"是"_s : u"否"_s;
    case Rows::Kind::Time: // to the second
        sent.truncate(qMin(sent.size(), qsizetype(sizeof "yyyy-mm-dd hh:mm:ss" - 1)));
        break;
    default:
        break;
    }
    return QString::fromUtf8(sent).trimmed();
}

QVariant Rows::value(int row, int column) const
{
    const QByteArrayView sent = raw(row, column);
    return sent.isNull() ? QVariant() : serverValue(kind(column), sent);
}

QString Rows::text(int row, QStringView name) const
{
    const int at = column(name);
    return isNull(row, at) ? QString() : serverWords(kind(at), raw(row, at));
}

bool Rows::Row::isYes(QStringView column) const { return text(column) == u"是"_s; }

Values Rows::Row::values() const
{
    Values all;
    for (int i = 0; i < rows->columns().size(); ++i)
        if (!all.contains(rows->columns().at(i)))
            all.set(rows->columns().at(i), value(i));
    return all;
}
