/*
 * Turns values into text by a pattern, and typed text into plain digits. formatted() decides
 * between no pattern, text up to a sign, date and number; a number is rounded first, then its sign
 * chooses the section that is filled in. withCents() and withoutNoise() build on formatted(),
 * isAge() on typedNumber().
 */
#include "platform/data/Format.h"

#include "platform/data/Rounding.h"

#include <QDateTime>
#include <QRegularExpression>
#include <QStringBuilder>

using namespace Qt::StringLiterals;

namespace {

bool isForDates(const QString &pattern)
{
    return pattern.contains(u"yy") || pattern.contains(u"HH") || pattern.contains(u"MM");
}

QDateTime momentOf(const QVariant &value)
{
    if (value.typeId() != QMetaType::QString)
        return value.toDateTime();
    // Makes ISO text of "2024-05-01 08:30"; a bare month such as "2024-05" has seven characters
    // and gets its first day.
    const QString text = value.toString().trimmed().replace(u' ', u'T');
    return QDateTime::fromString(text.size() == 7 ? text + u"-01"_s : text, Qt::ISODate);
}

bool isNumber(const QVariant &value)
{
    const int type = value.typeId();
    return type == QMetaType::Double || type == QMetaType::Int || type == QMetaType::LongLong;
}

// Without the last digits of a double, which are noise after a sum.
QString withItsDigits(double number)
{
    // 0.1 + 0.2 becomes 0.3: fifteen digits drop the tail, and the shortest form adds none.
    return QString::number(QString::number(number, 'g', 15).toDouble(), 'f', QLocale::FloatingPointShortest);
}

// `number` isn't negative. `pattern` is one section; what stands around the places of the digits is copied.
QString formattedNumber(double number, QStringView pattern)
{
    const auto isPlace = [](QChar each) { return QStringView(u"0#,.").contains(each); };
    const auto begin = std::find_if(pattern.begin(), pattern.end(), isPlace);
    const auto end = std::find_if_not(begin, pattern.end(), isPlace);
    const QStringView places(begin, end);
    const qsizetype point = places.indexOf(u'.');
    const QStringView whole = places.first(point < 0 ? places.size() : point);
    const QStringView decimals = places.mid(point < 0 ? places.size() : point + 1);
    // A section without places is shown as it stands, so an empty third one leaves zero blank.
    if (places.isEmpty())
        return pattern.toString();

    const QString digits = QString::number(number, 'f', int(decimals.size()));
    const QList<QStringView> parts = QStringView(digits).split(u'.');
    // The zeros are the least number of digits: 7 in "000" gives 007. Commas are put in from the
    // right, so 1234 becomes 1,234.
    QString front = parts.first().toString().rightJustified(whole.count(u'0'), u'0');
    if (whole.contains(u','))
        for (qsizetype i = front.size() - 3; i > 0; i -= 3)
            front.insert(i, u',');
    QStringView back = parts.value(1);
    // Zeros behind the pattern's last "0" go: of 2.50, "0.##" keeps 5 and "0.00" keeps 50. With
    // nothing left, the point goes too.
    while (back.size() > decimals.lastIndexOf(u'0') + 1 && back.endsWith(u'0'))
        back.chop(1);
    if (!back.isEmpty())
        front += u'.' + back.toString();
    return QStringView(pattern.begin(), begin) % front % QStringView(end, pattern.end());
}

int decimalsOf(QStringView pattern)
{
    const qsizetype point = pattern.indexOf(u'.');
    return point < 0 ? 0
                     : int(std::ranges::count_if(pattern.mid(point), [](QChar c) { return c == u'0' || c == u'#'; }));
}

QString formattedNumber(double number, const QString &pattern)
{
    if (pattern == u"0.00" || pattern == u"0") // most of them
        return QString::number(rounded(number, int(pattern.size() / 2)) + 0.0, 'f', int(pattern.size() / 2));
    const QList<QStringView> sections = QStringView(pattern).split(u';');
    // Rounded before its sign is looked at: -0.001 in "#,##0.00" is zero by then and gets no
    // minus.
    const double value = rounded(number, decimalsOf(sections.first()));
    if (value == 0 && sections.size() > 2)
        return formattedNumber(0, sections.at(2));
    if (value < 0 && sections.size() > 1)
        return formattedNumber(-value, sections.at(1));
    return (value < 0 ? u"-"_s : QString()) + formattedNumber(std::abs(value), sections.first());
}

} // namespace

QString formatted(const QVariant &value, const QString &pattern)
{
    if (pattern.isEmpty() || value.isNull())
        return isNumber(value) ? withItsDigits(value.toDouble()) : value.toString();
    if (pattern == u'@')
        return value.toString().section(u'@', 0, 0);
    if (isForDates(pattern)) {
        const QDateTime moment = momentOf(value);
        return moment.isValid() ? moment.toString(pattern) : value.toString();
    }
    bool reads = false;
    const double number = value.toDouble(&reads);
    return reads ? formattedNumber(number, pattern) : value.toString();
}

QString asMoney(double amount)
{
    return QString::number(rounded(amount) + 0.0, 'f', 2); // 0 has no sign
}

QString withCents(const QString &number)
{
    const QString shown = formatted(number, u"0.00"_s);
    // 12.5 equals 12.50 and is shown so; 12.345 differs from its rounded form and stays.
    return shown.toDouble() == number.toDouble() ? shown : number;
}

QString moneyPattern(const QString &name, const QString &title)
{
    // Both look at the end of the title, before an optional bracket and colon. The lookahead keeps
    // a title that begins with 是否 from being a price.
    static const QRegularExpression amount(
        u"(额|毛利|工资|补助|扣款|应发|消费|充值(现金|赠送)?|找零|抹零|实际收支)(\\(.*\\))?[:：]?$"_s),
        price(u"^(?!是否).*价(限制)?(\\(.*\\))?[:：]?$"_s);
    if (title.contains(amount) || name.endsWith(u"je", Qt::CaseInsensitive))
        return u"0.00"_s;
    return title.contains(price) ? u"0.00##"_s : QString();
}

QString typedNumber(const QString &typed)
{
    // The lookahead wants a digit first or right behind the point: ".5" passes, "." doesn't.
    // Commas must part groups of three, so "12,34" fails.
    static const QRegularExpression number(u"^[+-]?(?=\\.?\\d)(\\d*|\\d{1,3}(,\\d{3})+)(\\.\\d*)?$"_s);
    const QString text = typed.normalized(QString::NormalizationForm_KC).replace(u'。', u'.').trimmed();
    bool isFinite = false;
    const QString digits = number.match(text).hasMatch() ? QString(text).remove(u',') : QString();
    digits.toDouble(&isFinite);
    return isFinite ? digits : QString();
}

bool isAge(const QString &typed)
{
    // Text that is no number reads as 0 and passes; -1 and 151 don't.
    const double years = typedNumber(typed).toDouble();
    return years >= 0 && years <= 150;
}

QString withoutNoise(const QString &number)
{
    const qsizetype point = number.indexOf(u'.');
    // The 7 counts the point and six decimals; up to there the text stays untouched.
    return point < 0 || number.size() - point <= 7 ? number : formatted(number, u"0.####"_s);
}
