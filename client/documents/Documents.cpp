#include "client/documents/Documents.h"

#include "client/documents/DocumentForm.h"
#include "client/documents/Redisplay.h"
#include "client/documents/Review.h"
#include "client/shell/Modules.h"

using namespace Qt::StringLiterals;

namespace {

template <class Window> Modules::Factory by()
{
    return [](Session &session, const ModuleCall &call) { return new Window(session, call.parameter); };
}

} // namespace

void registerDocuments(Modules &modules)
{
    modules.add(u"dj_design_frm"_s, by<Tdj_design_frm>());
    modules.add(u"Frmdjgsp"_s, by<Tdj_design_frm>());
    // The same form over another window, as the till opens the prescription.
    modules.add(u"dj_design_Normal"_s, by<Tdj_design_frm>(), Opens::Modal);
    modules.add(u"CaXun_recur_Frm"_s, by<TCaXun_recur_Frm>());
    modules.add(u"caxun_recur_djgsp"_s, by<TCaXun_recur_Frm>());
    modules.add(u"skdjshenhe"_s, [](Session &session, const ModuleCall &call) {
        return new ReviewWindow(session, reviewKind(session, call.parameter));
    });
    modules.add(u"djshanchu"_s, [](Session &session, const ModuleCall &call) {
        return new ReviewWindow(session, deletionKind(session, call.parameter));
    });
}
