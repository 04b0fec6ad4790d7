#include "client/shell/CloudCatalogue.h"

#include "client/documents/DocumentCommand.h"
#include "client/documents/Signatures.h"
#include "client/documents/commands/Commands.h"

using namespace Qt::StringLiterals;

void addCloudCatalogue()
{
    const auto add = [](const QString &name, const QString &lookup) {
        addDocumentCommand(name, [lookup](OpenDocument &document, Clerk &, const QString &) {
            takeFromCloud(nullptr, document.session(), document.head(), lookup,
                { u"djbh"_s, u"rq"_s, u"username"_s, u"zydengji"_s });
            dropOwnSignatures(document);
        });
    };
    add(u"cloud_get_danwei"_s, u"CloudGet_DanWei"_s);
    add(u"cloud_get_shangpin"_s, u"CloudGet_ShangPin"_s);
}
