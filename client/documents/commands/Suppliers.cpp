#include "client/documents/DocumentCommand.h"
#include "client/documents/commands/Commands.h"
#include "client/shell/Session.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

// Who is to deliver a drug that nobody has bought yet: a partner by his code or letters, or the name of a firm that
// isn't one so far.
void addSuppliers()
{
    addDocumentCommand(u"getsupplier"_s, [](OpenDocument &document, Clerk &, const QString &box) {
        const QString typed = document.text(box);
        const Rows known = document.session().database().run(
            u"select dwmch from mchk where beactive = '是' and OperationMode is distinct from '零售' "
            "and upper(:typed) in (upper(danwbh), upper(zjm))"_s,
            { { u"typed"_s, typed } });
        if (known.count() == 1)
            document.head().set(box, known.first().text(u"dwmch"));
        else if (!typed.contains(QRegularExpression(u"\\p{Han}{2}"_s)))
            throw Refused(u"没有编号为“%1”的单位，请按 F4 选择，或填写供货单位的名称"_s.arg(typed));
    });
}
