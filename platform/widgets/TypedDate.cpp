/*
 * Turns what somebody typed into the one stored form of a date, a time or both, or into nothing
 * when it can't be read. Each entry point folds wide characters with plain(), has dateOf() or
 * timeOf() parse the text, and formats the result again, so every accepted spelling ends in the
 * same text. Empty input counts as valid and stays empty. Short dates are completed from the day
 * that the caller hands in.
 */
#include "platform/widgets/TypedDate.h"

#include "platform/data/Errors.h"

#include <QRegularExpression>
#include <QTime>

using namespace Qt::StringLiterals;

namespace {

// With the narrow digits and signs, whatever the input method has left.
QString plain(const QString &typed) { return typed.normalized(QString::NormalizationForm_KC).trimmed(); }

bool isDigits(const QString &text)
{
    return !text.isEmpty() && std::all_of(text.cbegin(), text.cend(), [](QChar c) { return c >= u'0' && c <= u'9'; });
}

QDate anyDateOf(const QString &text, const QDate &today)
{
    if (isDigits(text) && text.size() == 8)
        return QDate::fromString(text, u"yyyyMMdd"_s);
    // Two digits of a year mean this century: 261231 becomes 20261231.
    if (isDigits(text) && text.size() == 6)
        return QDate::fromString(u"20"_s + text, u"yyyyMMdd"_s);
    // 1231 takes the year of today, so 0229 is a date only when that year is a leap year.
    if (isDigits(text) && text.size() == 4)
        return QDate::fromString(QString::number(today.year()) + text, u"yyyyMMdd"_s);
    static const QRegularExpression parts(uR"(^(\d{4}|\d{2})[-./年](\d{1,2})[-./月](\d{1,2})日?$)"_s);
    const auto match = parts.match(text);
    // Without a match the captures are empty and give 0, which is thrown away below. With one, 26
    // becomes 2026.
    const int year = match.captured(1).toInt();
    return match.hasMatch()
        ? QDate(year < 100 ? 2000 + year : year, match.captured(2).toInt(), match.captured(3).toInt())
        : QDate();
}

// 28010101 is a slip.
QDate dateOf(const QString &text, const QDate &today)
{
    const QDate date = anyDateOf(text, today);
    // An invalid date has the year 0 and so drops out here as well.
    return date.year() >= 1900 && date.year() < 2100 ? date : QDate();
}

QTime timeOf(const QString &text)
{
    if (isDigits(text) && text.size() == 6)
        return QTime::fromString(text, u"HHmmss"_s);
    if (isDigits(text) && text.size() == 4)
        return QTime::fromString(text, u"HHmm"_s);
    static const QRegularExpression parts(uR"(^(\d{1,2}):(\d{1,2})(?::(\d{1,2}))?$)"_s);
    const auto match = parts.match(text);
    // Missing seconds are an empty capture and count as 0: 9:30 becomes 09:30:00. 25:00 matches,
    // but gives an invalid time.
    return match.hasMatch() ? QTime(match.captured(1).toInt(), match.captured(2).toInt(), match.captured(3).toInt())
                            : QTime();
}

std::optional<QString> ifValid(bool isValid, const QString &text)
{
    return isValid ? std::optional(text) : std::nullopt;
}

} // namespace

std::optional<QString> dateText(const QString &typed, const QDate &today)
{
    const QString text = plain(typed);
    const QDate date = dateOf(text, today);
    // An invalid date formats to an empty text, which is just what empty input has to give.
    return ifValid(text.isEmpty() || date.isValid(), date.toString(u"yyyy-MM-dd"_s));
}

QString checkedDate(const QString &typed)
{
    if (const std::optional<QString> day = dateText(typed.trimmed()))
        return *day;
    throw Refused(u"日期填写有误，请重新填写yyyy-mm-dd 共10位"_s);
}

std::optional<QString> timeText(const QString &typed)
{
    const QString text = plain(typed);
    const QTime time = timeOf(text);
    return ifValid(text.isEmpty() || time.isValid(), time.toString(u"HH:mm:ss"_s));
}

std::optional<QString> dateTimeText(const QString &typed, const QDate &today)
{
    const QString text = plain(typed);
    const QDate date = dateOf(text.section(u' ', 0, 0), today);
    // Several blanks may stand between the two parts; what is left of them goes here.
    const QString clock = text.section(u' ', 1).trimmed();
    // A date alone means midnight, whereas a time that can't be read spoils the whole.
    const QTime time = clock.isEmpty() ? QTime(0, 0) : timeOf(clock);
    if (text.isEmpty())
        return text;
    return ifValid(date.isValid() && time.isValid(), date.toString(u"yyyy-MM-dd "_s) + time.toString(u"HH:mm:ss"_s));
}
