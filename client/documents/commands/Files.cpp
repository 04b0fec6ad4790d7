#include "client/files/Files.h"

#include "client/documents/DocumentCommand.h"
#include "client/documents/commands/Commands.h"

using namespace Qt::StringLiterals;

void addFiles()
{
    addDocumentCommand(u"get_dj_file"_s, [](OpenDocument &document, Clerk &clerk, const QString &) {
        showFiles(clerk.window(), document.session(),
            { FiledObject::Document, document.filedUnder(), document.definition().title() });
    });
    addDocumentCommand(u"get_danweitp"_s, [](OpenDocument &document, Clerk &clerk, const QString &) {
        if (document.text(u"dwbh").isEmpty())
            throw Refused(u"请先选往来单位,然后查看单位证照图片!"_s);
        showFiles(clerk.window(), document.session(),
            { FiledObject::Partner, document.text(u"dwbh"), document.text(u"dwmch") });
    });
}
