#include "client/finance/Finance.h"

#include "client/finance/CashJournal.h"
#include "client/finance/Settlement.h"
#include "client/finance/SettlementReversal.h"
#include "client/query/QueryWindow.h"
#include "client/shell/Modules.h"

using namespace Qt::StringLiterals;

void registerFinance(Modules &modules)
{
    modules.add(u"dj_xsjsd_frm"_s,
        [](Session &session, const ModuleCall &call) { return new Tdj_xsjsd_frm(session, call.parameter.trimmed()); });
    modules.add(u"CW_LiuShuiZhang_Frm"_s,
        [](Session &session, const ModuleCall &) { return new TCW_LiuShuiZhang_Frm(session); });
    modules.add(u"dj_jsd_chonghong_Frm"_s, [](Session &session, const ModuleCall &call) {
        return new QueryWindow(session, settlementReversal(session, call.parameter.trimmed()));
    });
}
