#include "client/documents/Documents.h"

#include "client/documents/DocumentForm.h"
#include "client/shell/Modules.h"

using namespace Qt::StringLiterals;

void registerDocuments(Modules &modules)
{
    modules.add(u"dj_design_frm"_s,
        [](Session &session, const ModuleCall &call) { return new Tdj_design_frm(session, call.parameter); });
}
