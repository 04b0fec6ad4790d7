#include "client/definitions/WithheldColumns.h"

#include "client/definitions/Definition.h"
#include "client/shell/Rights.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QStringList withheldColumns(const Session &session, const Definition &definition)
{
    QStringList prices = withheldPrices(session);
    const bool isBetweenShops = definition.rule().text(u"partner") == u"store"; // goods go at their cost
    if (isBetweenShops && prices.contains(u"hshjj"))
        prices += { u"dj"_s, u"je"_s };
    QStringList columns, sums;
    for (const Rows::Row column : definition.lines())
        if ((isBetweenShops || column.text(u"canedit") != u"Y")
            && prices.contains(column.text(u"fieldname"), Qt::CaseInsensitive))
            columns += column.text(u"fieldname");
    static const QRegularExpression summed(u"sum\\((\\w+)\\)"_s);
    for (const Rows::Row box : definition.heads())
        if (columns.contains(summed.match(box.text(u"expcontent")).captured(1), Qt::CaseInsensitive))
            sums += box.text(u"fieldname");
    return columns + sums;
}
