/*
 * Writes each digit of the amount in cents with its unit behind it, then cleans up the zeros by a
 * fixed list of replacements.
 */
#include "client/shell/text/CapitalAmount.h"

#include "platform/data/Rounding.h"

#include <array>

using namespace Qt::StringLiterals;

QString MoneyToChineseCapital(double amount)
{
    static const QString digitWords = u"零壹贰叁肆伍陆柒捌玖"_s;
    static const QString unitWords = u"分角元拾佰仟万拾佰仟亿拾佰仟万"_s; // from the right
    using Change = std::array<QString, 2>;
    // The order counts: units behind a zero go first, then runs of zeros shrink, then a zero
    // before 亿, 万 or 元 goes. 100.00 starts as 壹佰零拾零元零角零分, becomes 壹佰零零元零整 and ends as 壹佰元整.
    static const std::array<Change, 12> changes{ { { u"零仟"_s, u"零"_s }, { u"零佰"_s, u"零"_s },
        { u"零拾"_s, u"零"_s }, { u"零角"_s, u"零"_s }, { u"零分"_s, u"整"_s }, { u"零零"_s, u"零"_s },
        { u"零零"_s, u"零"_s }, { u"零亿"_s, u"亿"_s }, { u"零万"_s, u"万"_s }, { u"零元"_s, u"元"_s },
        { u"亿万"_s, u"亿零"_s }, { u"零整"_s, u"整"_s } } };

    const double cents = std::abs(rounded(amount)) * 100;
    const QString digits = QString::number(cents, 'f', 0);
    if (digits == u"0")
        return u"零元整"_s;

    QString words;
    for (qsizetype i = 0; i < digits.size(); ++i) {
        words += digitWords.at(digits.at(i).digitValue());
        if (const qsizetype unit = digits.size() - 1 - i; unit < unitWords.size())
            words += unitWords.at(unit);
    }
    for (const auto &[from, to] : changes)
        words.replace(from, to);
    return amount < 0 ? u'负' + words : words;
}
