#include "exchange/parcel/JSonTokener.h"

#include <QScopedValueRollback>
#include <cmath>

using namespace Qt::StringLiterals;

constexpr int MaxDepth = 500;
constexpr QStringView TokenEnds = u",:]}/\\\"[{;=#";
constexpr QStringView NumberStarts = u"0123456789+-.";

void TJSonTokener::fail(const QString &message) const
{
    const QString place = u" at character "_s + QString::number(m_index) + u" of "_s + m_text.toString();
    throw ParseException(message + place + u" syntax error : "_s + m_text.mid(m_index, 10).toString(), m_index);
}

char16_t TJSonTokener::next()
{
    const char16_t letter = m_index < m_text.size() ? m_text[m_index].unicode() : u'\0';
    ++m_index;
    return letter;
}

char16_t TJSonTokener::nextClean()
{
    while (const char16_t letter = next()) {
        const QStringView rest = m_text.sliced(m_index);
        if (letter == u'#' || (letter == u'/' && rest.startsWith(u'/'))) {
            const qsizetype end = rest.indexOf(u'\n');
            m_index = end < 0 ? m_text.size() : m_index + end;
        } else if (letter == u'/' && rest.startsWith(u'*')) {
            const qsizetype end = rest.indexOf(u"*/", 1);
            if (end < 0)
                fail(u"Unclosed comment."_s);
            m_index += end + 2;
        } else if (letter > u' ') {
            return letter;
        }
    }
    return 0;
}

char16_t TJSonTokener::nextEscaped()
{
    const char16_t letter = next();
    switch (letter) {
    case u'f':
        return u'\f';
    case u'n':
        return u'\n';
    case u'r':
        return u'\r';
    case u't':
        return u'\t';
    case u'u': {
        bool ok = false;
        const ushort code = m_text.mid(m_index, 4).toUShort(&ok, 16);
        if (!ok || m_index + 4 > m_text.size())
            fail(u"Substring bounds error"_s);
        m_index += 4;
        return code;
    }
    default:
        return letter;
    }
}

QString TJSonTokener::nextString(char16_t quote)
{
    QString text;
    while (m_index < m_text.size()) {
        const char16_t letter = next();
        if (letter == quote)
            return text;
        if (letter == u'\\')
            text.append(QChar(nextEscaped()));
        else if (letter != u'\r' && letter != u'\n')
            text.append(QChar(letter));
    }
    fail(u"Unterminated string"_s);
}

// Numbers with a 0 in front are octal, and hexadecimal behind 0x.
static TJSonValue numberOrText(QStringView token)
{
    bool ok = false;
    qint64 whole = 0;
    if (token.size() >= 3 && token.startsWith(u"0x", Qt::CaseInsensitive))
        whole = token.sliced(2).toLongLong(&ok, 16);
    else if (token.startsWith(u'0'))
        whole = token.toLongLong(&ok, 8);
    if (!ok)
        whole = token.toLongLong(&ok);
    if (ok)
        return whole;
    const double number = token.toDouble(&ok);
    return ok && std::isfinite(number) ? TJSonValue(number) : TJSonValue(token.toString());
}

TJSonValue TJSonTokener::nextValue()
{
    const char16_t first = nextClean();
    if (first == u'"' || first == u'\'')
        return nextString(first);
    back();
    if (first == u'{')
        return object();
    if (first == u'[')
        return array();

    const qsizetype from = m_index;
    while (m_index < m_text.size() && m_text[m_index] >= u' ' && !TokenEnds.contains(m_text[m_index]))
        ++m_index;
    const QStringView token = m_text.mid(from, m_index - from).trimmed();
    if (token.isEmpty())
        fail(u"Missing value."_s);
    if (token.compare(u"true", Qt::CaseInsensitive) == 0)
        return true;
    if (token.compare(u"false", Qt::CaseInsensitive) == 0)
        return false;
    if (token.compare(u"null", Qt::CaseInsensitive) == 0)
        return nullptr;
    return NumberStarts.contains(token[0]) ? numberOrText(token) : TJSonValue(token.toString());
}

TJSon TJSonTokener::object()
{
    const QScopedValueRollback deeper(m_depth, m_depth + 1);
    if (m_depth > MaxDepth)
        fail(u"Nested too deeply"_s);
    if (nextClean() != u'{')
        fail(u"A TJSon must begin with \"{\""_s);
    TJSon object;
    while (true) {
        const char16_t first = nextClean();
        if (first == 0)
            fail(u"A TJSon must end with \"}\""_s);
        if (first == u'}')
            return object;
        back();
        const QString key = nextValue().toString();

        const char16_t colon = nextClean();
        if (colon != u':' && colon != u'=')
            fail(u"Expected a \":\" after a key"_s);
        if (colon == u'=' && next() != u'>')
            back();
        object.m_members.append({ key, nextValue() });

        const char16_t behind = nextClean();
        if (behind == u'}')
            return object;
        if (behind != u',' && behind != u';')
            fail(u"Expected a \",\" or \"}\""_s);
    }
}

TJSonArray TJSonTokener::array()
{
    const QScopedValueRollback deeper(m_depth, m_depth + 1);
    if (m_depth > MaxDepth)
        fail(u"Nested too deeply"_s);
    if (nextClean() != u'[')
        fail(u"A TJSonArray must start with \"[\""_s);
    TJSonArray array;
    while (true) {
        const char16_t first = nextClean();
        if (first == u']')
            return array;
        back();
        array.put(first == u',' ? TJSonValue() : nextValue());

        const char16_t behind = nextClean();
        if (behind == u']')
            return array;
        if (behind != u',' && behind != u';')
            fail(u"Expected a \",\" or \"]\""_s);
    }
}
