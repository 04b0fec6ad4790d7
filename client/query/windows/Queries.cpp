#include "client/query/windows/Queries.h"

#include "client/query/DefinedQuery.h"
#include "client/query/QueryWindow.h"
#include "client/query/windows/Closing.h"
#include "client/query/windows/Labels.h"
#include "client/shell/Modules.h"
#include "client/worksheet/WorkSheet.h"

using namespace Qt::StringLiterals;

void registerQueries(Modules &modules)
{
    modules.add(u"CaXun_Design_Frm"_s, [](Session &session, const ModuleCall &call) {
        return new QueryWindow(session, definedQuery(session, call.parameter, call.function));
    });
    const auto add = [&](const QString &name, QueryKind (*kind)(Session &)) {
        modules.add(
            name, [kind](Session &session, const ModuleCall &) { return new QueryWindow(session, kind(session)); });
    };
    add(u"CaXun_shpzy"_s, goodsMovements);
    add(u"caxun_shpzy_hw"_s, locationMovements);
    add(u"KuCun_HW_ShL"_s, stockByLocation);
    add(u"KuCun_PiCi_ShL"_s, stockByBatch);
    add(u"CaXun_History_KuCun"_s, stockOfTheDay);
    add(u"CaXun_shpdpfx"_s, singleProduct);
    add(u"CaXun_xsphb_frm"_s, salesRanking);
    add(u"KuCun_Whole_Frm"_s, totalStock);
    add(u"djcaxun_hwdb_frm"_s, locationTransfers);
    modules.add(u"BiaoQianPrint"_s,
        [](Session &session, const ModuleCall &) { return new WorkSheet(session, priceLabels(session)); });
    modules.add(u"cw_ymjz_frm"_s, [](Session &session, const ModuleCall &) { return new Tcw_ymjz_frm(session); });
    modules.add(u"ymjz_report_frm"_s, [](Session &session, const ModuleCall &call) {
        return new QueryWindow(session, closingReports(session, call.parameter));
    });
    for (const QString &name : businessReports())
        modules.add(name,
            [name](Session &session, const ModuleCall &) { return new QueryWindow(session, businessReport(name)); });
}
