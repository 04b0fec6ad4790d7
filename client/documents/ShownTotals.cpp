#include "client/documents/ShownTotals.h"

#include "client/definitions/Definition.h"
#include "client/definitions/WithheldColumns.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// A sum looks like the column that it adds up.
QString formatOf(const Definition &definition, const QString &expression)
{
    static const QRegularExpression summed(u"sum\\((\\w+)\\)"_s);
    return definition.line(summed.match(expression).captured(1)).text(u"dispformat");
}

} // namespace

QList<Total> shownTotals(const Session &session, const Definition &definition)
{
    const QStringList withheld = withheldColumns(session, definition);
    QList<Total> totals;
    for (const Rows::Row field : definition.heads()) {
        const bool isWords = field.text(u"lx") == u"P";
        const QString expression = field.text(u"expcontent");
        if ((isWords || field.text(u"lx") == u"S") && !expression.isEmpty() && field.integer(u"fieldwidth") > 0
            && !withheld.contains(field.text(u"fieldname")))
            totals
                += { field.text(u"fieldname"), field.text(u"fieldtitle"), formatOf(definition, expression), isWords };
    }
    return totals;
}
