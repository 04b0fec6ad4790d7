/*
 * Ties the names of the trace windows to the functions that make them. Queries are given as
 * functions that describe a QueryKind, and other windows as functions that return a finished
 * widget. Nothing is built during registration: each entry runs when its module is opened, with
 * the session of that moment.
 */
#include "client/trace/Trace.h"

#include "client/query/QueryWindow.h"
#include "client/shell/Modules.h"
#include "client/trace/GoodsMatching.h"
#include "client/trace/Windows.h"

using namespace Qt::StringLiterals;

void registerTrace(Modules &modules)
{
    // The description is made anew at each opening, because kind(session) is called inside the
    // inner lambda. Start values that come from the session, such as today's date in the boxes,
    // are therefore current.
    const auto query = [&modules](const QString &name, QueryKind (*kind)(Session & session)) {
        modules.add(
            name, [kind](Session &session, const ModuleCall &) { return new QueryWindow(session, kind(session)); });
    };
    const auto window = [&modules](const QString &name, QWidget *(*make)(Session & session)) {
        modules.add(name, [make](Session &session, const ModuleCall &) { return make(session); });
    };
    query(u"QueryNotUploadBillfrm"_s, notReported);
    query(u"Querybillstatusfrm"_s, reportStates);
    query(u"Querylistupoutfrm"_s, deliveries);
    window(u"GetProductCodeFrm"_s,
        [](Session &session) -> QWidget * { return new GoodsMatching(session, GoodsMatching::Full); });
    window(u"GetProductCodeAFrm"_s,
        [](Session &session) -> QWidget * { return new GoodsMatching(session, GoodsMatching::A); });
    window(u"msfx_OtherRukufrm"_s, movementsIn);
    window(u"msfx_OtherChukufrm"_s, movementsOut);
    window(u"FrmUDI_CodeRule"_s, deviceSettings);
    window(u"ExternalInterfacefrm"_s, externalInterface);
    window(u"FrmUDI_TraceCenter"_s, deviceCenter);
}
