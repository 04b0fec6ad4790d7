/*
 * Takes the scanned code of a medical device apart into marks and their values. deviceCode() hands
 * back as it is what doesn't begin like such a code; otherwise a Reader eats the code from the
 * left and collects the parts, keeping their order for the text. Without separators the end of a
 * batch has to be guessed: takeDates() cuts dates off its end, and splitSerial() looks for a
 * serial number in what remains.
 */
#include "client/shell/text/DeviceCode.h"

#include <QHash>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

constexpr QChar separator = u'\x1d';
constexpr int identifierLength = 14;
const QString product = u"01"_s, made = u"11"_s, expires = u"17"_s, batch = u"10"_s, serial = u"21"_s;

// Of those whose length is fixed; the others end at a separator.
int lengthOf(const QString &mark)
{
    static const QHash<QString, int> lengths{ { u"00"_s, 18 }, { u"01"_s, 14 }, { u"02"_s, 14 }, { u"11"_s, 6 },
        { u"12"_s, 6 }, { u"13"_s, 6 }, { u"15"_s, 6 }, { u"16"_s, 6 }, { u"17"_s, 6 }, { u"20"_s, 2 } };
    // 0 for a mark that isn't listed, which readPlain() takes as having no fixed length.
    return lengths.value(mark);
}

// YYMMDD; the day 00 means the whole month.
QString day(const QString &digits)
{
    if (digits.size() < 6)
        return {};
    const QString month = u"20%1-%2"_s.arg(digits.first(2), digits.sliced(2, 2)), dayOfMonth = digits.sliced(4, 2);
    return dayOfMonth == u"00" ? month : month + u'-' + dayOfMonth;
}

class Reader
{
public:
    explicit Reader(const QString &scanned)
        : m_rest(scanned)
        , m_isSeparated(scanned.contains(separator))
    {
    }

    void read()
    {
        // Each pass takes at least one character away, or this would never end.
        while (!m_rest.isEmpty())
            if (m_rest.startsWith(separator))
                m_rest.remove(0, 1);
            else
                m_rest.startsWith(u'(') ? readPrinted() : readPlain();
    }

    // Behind a batch that no separator ends.
    QString splitSerial(bool hasSerial)
    {
        // The split is at the first 21 with four characters or more before it and something
        // behind: A12B217 is batch A12B and serial number 7.
        static const QRegularExpression both(u"^(.{4,}?)21(.+)$"_s);
        const QString all = parts.value(batch);
        const QRegularExpressionMatch found = both.match(all);
        // Only a batch that was read without any separator in the code, and has no serial number
        // beside it, is in doubt.
        if (all.isEmpty() || all != m_open || parts.contains(serial) || !found.hasMatch())
            return {};
        // The doubtful text is returned either way, but the parts change only if the caller
        // expects a serial number.
        if (hasSerial) {
            parts[batch] = found.captured(1);
            add(serial, found.captured(2));
        }
        return all;
    }

    QString text() const
    {
        QString text;
        for (const QString &mark : m_order)
            text += u'(' + mark + u')' + parts.value(mark);
        return text.replace(u',', u'，');
    }

    QHash<QString, QString> parts;

private:
    void add(const QString &mark, const QString &value)
    {
        if (mark == product) { // half a code may still stand before the next one
            parts.clear();
            m_order.clear();
        }
        if (!parts.contains(mark))
            m_order += mark;
        parts.insert(mark, value);
    }

    QString take(qsizetype length)
    {
        const QString taken = m_rest.left(length);
        m_rest.remove(0, length);
        return taken;
    }

    void readPrinted()
    {
        // The closing bracket may be missing; a value ends at the next opening bracket or
        // separator.
        static const QRegularExpression part(u"^\\((\\d*)\\)?([^(\\x1d]*)"_s);
        const QRegularExpressionMatch found = part.match(m_rest);
        add(found.captured(1), found.captured(2));
        take(found.capturedLength());
    }

    void readPlain()
    {
        const QString mark = take(2);
        if (const int length = lengthOf(mark))
            return add(mark, take(length));
        const qsizetype end = m_rest.indexOf(separator);
        QString value = take(end < 0 ? m_rest.size() : end);
        if (m_isSeparated)
            return add(mark, value);
        const QList<std::pair<QString, QString>> dates = takeDates(value);
        // After the dates are cut off, so that m_open equals the batch in parts, with which
        // splitSerial() compares it.
        add(mark, m_open = value);
        for (const auto &[each, digits] : dates)
            add(each, digits);
    }

    // Those that stand behind it.
    QList<std::pair<QString, QString>> takeDates(QString &value) const
    {
        static const QRegularExpression date(u"^(.+)(1[17])(\\d\\d(?:0[1-9]|1[0-2])(?:[0-2]\\d|3[01]))$"_s);
        QList<std::pair<QString, QString>> dates;
        // Works from the end: A1217260101 leaves A12 and gives 17 with 260101. A mark already
        // among the parts isn't taken, at most two dates go, and prepending keeps their order in
        // the code.
        for (QRegularExpressionMatch found = date.match(value);
             found.hasMatch() && !parts.contains(found.captured(2)) && dates.size() < 2; found = date.match(value)) {
            dates.prepend({ found.captured(2), found.captured(3) });
            value = found.captured(1);
        }
        return dates;
    }

    QString m_rest;
    const bool m_isSeparated;
    QString m_open; // what might go on with something else
    QStringList m_order;
};

} // namespace

DeviceCode deviceCode(const QString &scanned, bool hasSerial)
{
    static const QRegularExpression symbology(u"^\\][A-Za-z]\\d"_s); // some scanners say what kind of code it is
    const QString code = QString(scanned).remove(symbology);
    // A shorter number that happens to begin with 01 is returned as it was typed.
    const bool isPlain = code.startsWith(product) && code.size() >= product.size() + identifierLength;
    if (!isPlain && !code.startsWith(u"(01)"))
        return { .identifier = scanned, .text = QString(scanned).replace(u',', u'，') };
    Reader reader(code);
    reader.read();
    // Before the parts are read below, since it may shorten the batch and add a serial number.
    const QString unseparated = reader.splitSerial(hasSerial);
    const auto part = [&reader](const QString &mark) { return reader.parts.value(mark); };
    return { .identifier = part(product),
        .made = day(part(made)),
        .expires = day(part(expires)),
        .batch = part(batch),
        .serial = part(serial),
        .text = reader.text(),
        .unseparated = unseparated };
}
