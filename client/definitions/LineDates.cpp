#include "client/definitions/LineDates.h"

#include "platform/data/Errors.h"

#include <QRegularExpression>

#include <optional>

using namespace Qt::StringLiterals;

namespace {

const QString century = u"20"_s; // of all goods

struct Parts
{
    QString year, month, day;
};

// Parted by any signs, else by the length alone.
std::optional<Parts> partsOf(const QString &typed, DateForm form)
{
    static const QRegularExpression signs(u"[^0-9A-Za-z]+"_s);
    const QStringList parted = typed.split(signs, Qt::SkipEmptyParts);
    if (parted.size() == 3 || (parted.size() == 2 && form == DateForm::Month)) {
        const auto twoDigits = [&](int part) { return parted.value(part).rightJustified(2, u'0'); };
        return Parts{ (parted.first().size() == 2 ? century : QString()) + parted.first(), twoDigits(1),
            parted.size() == 3 ? twoDigits(2) : QString() };
    }
    switch (typed.size()) {
    case 4:
        if (form == DateForm::Month)
            return Parts{ century + typed.first(2), typed.sliced(2), {} };
        break;
    case 6:
        if (form == DateForm::Month && typed.startsWith(century))
            return Parts{ typed.first(4), typed.sliced(4), {} };
        return Parts{ century + typed.first(2), typed.sliced(2, 2), typed.sliced(4) };
    case 8:
        return Parts{ typed.first(4), typed.sliced(4, 2), typed.sliced(6) };
    default:
        break;
    }
    return {};
}

int numberIn(const QString &text, const QString &word)
{
    static const QRegularExpression digits(u"^[0-9]+$"_s);
    if (!digits.match(text).hasMatch())
        throw Refused(word + u"里有非法字符，请重新输入"_s);
    return text.toInt();
}

void checkMonth(const QString &month, const QString &word)
{
    const int number = numberIn(month, word);
    if (number < 1 || number > 12)
        throw Refused(word + u"月份错误，不能大于12，请重新输入"_s);
}

} // namespace

LineDate lineDate(const QString &typed, DateForm form, const QString &word)
{
    const std::optional<Parts> parts = partsOf(typed, form);
    if (!parts)
        throw Refused(word + u"格式错误，例如：2026-12-31"_s);
    const int year = numberIn(parts->year, word);
    checkMonth(parts->month, word);
    const int day = parts->day.isEmpty() ? 1 : numberIn(parts->day, word);
    if (day < 1 || day > 31)
        throw Refused(word + u"日错误，不能大于31，请重新输入"_s);
    const QDate first(year, parts->month.toInt(), day);
    if (!first.isValid() || !parts->year.startsWith(century))
        throw Refused(word + u"没有这一天，请重新输入"_s);
    QString text = parts->year + u'-' + parts->month;
    if (!parts->day.isEmpty())
        text += u'-' + parts->day;
    return { text, first };
}

QString looseMonth(const QString &text)
{
    if (text.size() >= 4 && std::all_of(text.cbegin(), text.cend(), [](QChar each) { return each.isDigit(); }))
        return lineDate(text, DateForm::Month).text;
    if (text.size() < 4)
        throw Refused(u"有效期格式错误"_s);
    qsizetype yearEnd = 0;
    while (yearEnd < 4 && text.at(yearEnd).isDigit())
        ++yearEnd;
    QString year = text.first(yearEnd);
    const auto start = std::find_if(text.cbegin() + yearEnd, text.cend(), [](QChar c) { return c.isDigit(); });
    QString month = text.mid(start - text.cbegin(), 2);
    if (!month.isEmpty() && !month.back().isDigit())
        month.chop(1);
    if (month.size() == 1)
        month.prepend(u'0');
    checkMonth(month, u"有效期"_s);
    if (year.size() == 2)
        year.prepend(century);
    return lineDate(year + u'-' + month, DateForm::Month).text;
}

Expiry expiryOf(const QDate &date, const QDate &today, int overWithin, int soonWithin)
{
    if (date <= today.addDays(overWithin))
        return Expiry::Over;
    return date <= today.addDays(soonWithin) ? Expiry::Soon : Expiry::Good;
}
