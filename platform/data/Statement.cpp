#include "platform/data/Statement.h"

using namespace Qt::StringLiterals;

namespace {

bool startsName(QChar c) { return c.isLetter() || c == u'_'; }

bool inName(QChar c) { return c.isLetterOrNumber() || c == u'_'; }

// Names of stored statements have parts: :hz.huowname.
bool isPartOfName(QStringView sql, qsizetype at)
{
    return sql.at(at) == u'.' && at + 1 < sql.size() && startsName(sql.at(at + 1));
}

// A colon right behind a number or bracket belongs to a slice: names[1:count].
bool endsNumber(QStringView sql, qsizetype at)
{
    const QChar before = at > 0 ? sql.at(at - 1) : QChar(u' ');
    return before.isDigit() || before == u')' || before == u']';
}

// A literal, a quoted name, a comment or a :name. All else is passed over quickly: long statements are sent often.
bool mayBegin(QChar c)
{
    switch (c.unicode()) {
    case u'-':
    case u'/':
    case u'"':
    case u'\'':
    case u'$':
    case u':':
        return true;
    default:
        return false;
    }
}

// The place behind the literal, quoted name or comment that begins at `from`; `from` itself when none does.
qsizetype behindQuoted(QStringView sql, qsizetype from)
{
    const auto behind = [&](QStringView end, qsizetype start) {
        const qsizetype at = sql.indexOf(end, start);
        return at < 0 ? sql.size() : at + end.size();
    };
    const QStringView rest = sql.sliced(from);
    const bool wordBefore = from > 0 && inName(sql.at(from - 1));

    if (rest.startsWith(u"--"))
        return behind(u"\n", from);
    if (rest.startsWith(u"/*"))
        return behind(u"*/", from + 2);
    if (rest.startsWith(u'"'))
        return behind(u"\"", from + 1);
    if (rest.startsWith(u'\'')) {
        const bool escapes = from > 0 && sql.at(from - 1).toLower() == u'e' && (from < 2 || !inName(sql.at(from - 2)));
        for (qsizetype i = from + 1; i < sql.size(); ++i) {
            if (escapes && sql.at(i) == u'\\')
                ++i;
            else if (sql.at(i) == u'\'')
                return i + 1; // a doubled quote begins the next literal
        }
        return sql.size();
    }
    if (rest.startsWith(u'$') && !wordBefore) {
        const qsizetype close = sql.indexOf(u'$', from + 1);
        if (close < 0)
            return from;
        const QStringView tag = sql.sliced(from, close + 1 - from);
        for (const QChar c : tag.sliced(1).chopped(1))
            if (!inName(c))
                return from;
        return behind(tag, close + 1);
    }
    return from;
}

} // namespace

Statement parsed(const QString &sql)
{
    Statement statement;
    QString text;
    text.reserve(sql.size() + 16);
    qsizetype taken = 0;
    for (qsizetype at = 0; at < sql.size();) {
        if (!mayBegin(sql.at(at))) {
            ++at;
            continue;
        }
        const qsizetype behind = behindQuoted(sql, at);
        if (behind > at) {
            at = behind;
        } else if (sql.at(at) != u':' || at + 1 == sql.size()) {
            ++at;
        } else if (sql.at(at + 1) == u':') {
            at += 2;
        } else if (!startsName(sql.at(at + 1)) || endsNumber(sql, at)) {
            ++at;
        } else {
            qsizetype end = at + 1;
            while (end < sql.size() && (inName(sql.at(end)) || isPartOfName(sql, end)))
                ++end;
            statement.names += sql.sliced(at + 1, end - at - 1);
            text += QStringView(sql).sliced(taken, at - taken);
            text += u'$' + QString::number(statement.names.size());
            at = taken = end;
        }
    }
    text += QStringView(sql).sliced(taken);
    statement.text = text.toUtf8();
    return statement;
}

QString likePart(const QString &typed)
{
    QString part;
    for (const QChar letter : typed) {
        if (letter == u'%' || letter == u'_' || letter == u'\\')
            part += u'\\';
        part += letter;
    }
    return part;
}
