#include "client/definitions/LookUp.h"
#include "client/documents/DocumentCommand.h"
#include "client/documents/commands/Commands.h"
#include "client/shell/Session.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

// Who is to deliver a drug that nobody has bought yet: a partner by his code or letters, or the name of a firm that
// isn't one so far.
void addSuppliers()
{
    addDocumentCommand(u"getsupplier"_s, [](OpenDocument &document, Clerk &clerk, const QString &box) {
        const QString typed = document.text(box);
        if (typed.contains(QRegularExpression(u"\\p{Han}{2}"_s)))
            return;
        const auto [scheme, partners] = lookUp(document.session(), { .hook = u"GHDW"_s, .typed = typed + u'%' });
        if (partners.isEmpty())
            throw Refused(u"没有编号为“%1”的单位，请按 F4 选择，或填写供货单位的名称"_s.arg(typed));
        QList<Values> chosen{ partners.first().values() };
        if (partners.count() > 1)
            chosen = clerk.choose({ .name = u"Tdj_SelectEdit_Frm"_s,
                                      .scheme = scheme,
                                      .layout = document.definition().type() + u'_' + box + u"_shang"_s },
                partners);
        if (chosen.isEmpty())
            throw Refused();
        document.head().set(box, chosen.first().value(u"dwmch"));
    });
}
