#include "client/shell/text/DeviceCode.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int identifierLength = 14;

QString after(const QString &scanned, const QString &mark)
{
    const qsizetype at = scanned.indexOf(mark);
    return at < 0 ? QString() : scanned.mid(at + mark.size()).section(u'(', 0, 0);
}

// YYMMDD; the day 00 means the whole month.
QString day(const QString &digits)
{
    if (digits.size() < 6)
        return {};
    const QString month = u"20%1-%2"_s.arg(digits.first(2), digits.sliced(2, 2)), dayOfMonth = digits.sliced(4, 2);
    return dayOfMonth == u"00" ? month : month + u'-' + dayOfMonth;
}

} // namespace

DeviceCode deviceCode(const QString &scanned)
{
    if (scanned.size() <= identifierLength)
        return { .identifier = scanned };
    return { .identifier = scanned.mid(scanned.startsWith(u"(01)") ? 4 : 2, identifierLength),
        .made = day(after(scanned, u"(11)"_s)),
        .expires = day(after(scanned, u"(17)"_s)),
        .batch = after(scanned, u"(10)"_s),
        .serial = after(scanned, u"(21)"_s) };
}
