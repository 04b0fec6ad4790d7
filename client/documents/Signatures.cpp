#include "client/documents/Signatures.h"

using namespace Qt::StringLiterals;

bool isSignature(const Rows::Row &box) { return box.text(u"ondblfunc") == u"getqianming"; }

bool belongsToSignature(const Definition &definition, const QString &box)
{
    for (const Rows::Row each : definition.heads())
        if (isSignature(each) && box.startsWith(each.text(u"fieldname"), Qt::CaseInsensitive))
            return true;
    return false;
}

void dropOwnSignatures(OpenDocument &document)
{
    for (const Rows::Row box : document.definition().heads())
        if (const QString name = box.text(u"fieldname"); isSignature(box) && !document.text(name).isEmpty())
            document.head().set({ { name, QString() }, { name + u"Date"_s, QString() } });
}
