#include "client/stock/Stock.h"

#include "client/shell/Modules.h"
#include "client/stock/BatchCorrections.h"
#include "client/stock/CountSheets.h"
#include "client/stock/OldCountSheets.h"
#include "client/stock/Replenishment.h"
#include "client/stock/Shipping.h"
#include "client/stock/Shortages.h"
#include "client/worksheet/WorkSheet.h"

using namespace Qt::StringLiterals;

namespace {

Modules::Factory sheet(WorkSheetKind (*kind)(Session &session, const QString &reportCode))
{
    return [kind](Session &session, const ModuleCall &call) {
        return new WorkSheet(session, kind(session, call.parameter));
    };
}

} // namespace

void registerStock(Modules &modules)
{
    modules.add(u"frmSmartStockOutGoodsList"_s, sheet(shortages));
    modules.add(
        u"FrmSmartQuoteGoods"_s, [](Session &session, const ModuleCall &) { return replenishmentCentre(session); });
    modules.add(u"wms_fhglzx_frm"_s, [](Session &session, const ModuleCall &) { return shippingCentre(session); });
    modules.add(u"FrmPanDian_New"_s, sheet(newCount));
    modules.add(u"FrmPanDian_Input"_s, sheet(countEntry));
    modules.add(u"FrmPanDian_Tally"_s, sheet(countPosting));
    modules.add(u"pd_create_frm"_s,
        [](Session &session, const ModuleCall &call) { return newOldCount(session, call.parameter); });
    modules.add(u"pd_putin_frm"_s,
        [](Session &session, const ModuleCall &call) { return countOldSheet(session, call.parameter); });
    modules.add(
        u"pd_select_frm"_s,
        [](Session &session, const ModuleCall &call) { return chooseOldCount(session, call.parameter); },
        Opens::Window);
    modules.add(u"Frmupdate_pihao_pici"_s, sheet(batchCorrection));
    modules.add(u"KuCun_PiCi_Xiugai"_s, sheet(batchNumberCorrection));
}
