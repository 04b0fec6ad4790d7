#include "client/shell/AmountNote.h"

#include "platform/data/Format.h"

using namespace Qt::StringLiterals;

QString amountNote(const QList<GridColumn> &columns)
{
    static const QStringList always = uR"(
        xshe xshje ml xsml chbdj chbje gebjj chkje ckcb bqxscbje rkdj rkje bqrj cgje kcje hwje hwjcer jcdj jcje jzje
        zrjcje jrjcje shqjzdj shqjzhje dbdj dbje zhmje shpje psje syje salemoney)"_s.simplified()
                                          .split(u' ');
    const auto has = [&](QStringView field) {
        return std::ranges::any_of(
            columns, [&](const GridColumn &each) { return each.field.compare(field, Qt::CaseInsensitive) == 0; });
    };
    const auto isWithout = [&](const QString &field) {
        return always.contains(field) || (field == u"dj" && !has(u"sshje")) // at the till it is what people pay
            || (field == u"je" && !has(u"she")) // beside the tax it speaks for itself
            || (field == u"bqye" && has(u"bqysh")); // of goods, not of debts
    };
    QStringList names;
    bool areAll = true;
    for (const GridColumn &column : columns) {
        if (!column.visible)
            continue;
        if (!column.title.contains(u"含税") && isWithout(column.field.toLower()))
            names += column.title.section(u'|', -1);
        else if (!moneyPattern(column.field, column.title).isEmpty())
            areAll = false;
    }
    if (names.isEmpty())
        return {};
    names.removeDuplicates();
    const bool isAsSold = std::ranges::any_of(columns,
        [](const GridColumn &each) { return each.visible && each.field.compare(u"chbje", Qt::CaseInsensitive) == 0; });
    return (areAll && names.size() > 1 ? u"金额"_s : names.join(u'、')) + u"不含税"_s
        + (isAsSold ? u"，成本不含出库后的更正"_s : QString());
}
