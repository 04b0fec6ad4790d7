#include "client/shell/FieldValueList.h"

#include "client/documents/DocumentCommand.h"
#include "client/documents/Signatures.h"
#include "client/documents/commands/Commands.h"

using namespace Qt::StringLiterals;

// Several values for a head box, from the list that the registry keeps for its name: what a firm deals in; of a drug
// only one.
void addFieldValues()
{
    addDocumentCommand(u"getfieldvalues"_s, [](OpenDocument &document, Clerk &clerk, const QString &box) {
        const QStringList ticked = document.text(box).split(u'&', Qt::SkipEmptyParts);
        const bool isDrug = document.head().has(u"spmch"); // by it is judged who may deal in the drug
        const std::optional<QStringList> chosen = chosenFieldValues(
            clerk.window(), document.session(), box, ticked, isDrug ? Ticked::One : Ticked::Several);
        if (!chosen)
            return;
        document.head().set(box, chosen->join(u'&'));
        dropOwnSignatures(document);
    });
}
