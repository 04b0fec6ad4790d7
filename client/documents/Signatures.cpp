#include "client/documents/Signatures.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

bool isSignature(const Rows::Row &box) { return box.text(u"ondblfunc") == u"getqianming"; }

bool belongsToSignature(const Definition &definition, const QString &box)
{
    for (const Rows::Row each : definition.heads())
        if (isSignature(each) && box.startsWith(each.text(u"fieldname"), Qt::CaseInsensitive))
            return true;
    return false;
}

QStringList ownSignatures(const OpenDocument &document)
{
    QStringList boxes;
    for (const Rows::Row box : document.definition().heads())
        if (const QString name = box.text(u"fieldname"); isSignature(box) && !document.text(name).isEmpty())
            boxes += name;
    return boxes;
}

void dropOwnSignatures(OpenDocument &document)
{
    for (const QString &box : ownSignatures(document))
        document.head().set({ { box, QString() }, { box + u"Date"_s, QString() } });
}

QString endedPapers(const OpenDocument &document)
{
    QStringList ended;
    for (const Rows::Row box : document.definition().heads()) {
        const QString paper = box.text(u"fieldtitle"), until = document.text(box.text(u"fieldname"));
        const bool isPaper = paper.endsWith(u"有效期至") && paper != u"有效期至"; // that alone is the batch's
        if (isPaper && !until.isEmpty() && until < document.session().today())
            ended += paper + u' ' + until;
    }
    return ended.isEmpty() ? QString() : ended.join(u'，') + u"，已经过期。"_s;
}
