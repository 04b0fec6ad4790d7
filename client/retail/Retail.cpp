#include "client/retail/Retail.h"

#include "client/query/QueryWindow.h"
#include "client/retail/clinic/ClinicWindow.h"
#include "client/retail/clinic/MedicalRecords.h"
#include "client/retail/monitor/CreditSales.h"
#include "client/retail/monitor/DailyClosing.h"
#include "client/retail/monitor/RetailMonitor.h"
#include "client/retail/redisplay/RetailRedisplay.h"
#include "client/retail/refunds/Refunds.h"
#include "client/retail/slips/Settlement.h"
#include "client/retail/slips/SlipLists.h"
#include "client/retail/slips/SlipStation.h"
#include "client/retail/till/TillWindow.h"
#include "client/shell/Modules.h"

using namespace Qt::StringLiterals;

void registerRetail(Modules &modules)
{
    modules.add(
        u"Ls_Pos_Frm"_s, [](Session &session, const ModuleCall &call) { return new TLs_Pos_Frm(session, call); });
    modules.add(
        u"Ls_pos_huajia"_s, [](Session &session, const ModuleCall &call) { return new TLs_pos_huajia(session, call); });
    modules.add(
        u"Ls_huajia_jiesuan"_s, [](Session &session, const ModuleCall &) { return new TLs_huajia_jiesuan(session); });
    modules.add(u"Ls_huajia_jk"_s, [](Session &session, const ModuleCall &) { return slipMonitor(session); });
    modules.add(u"Ls_huajia_manage"_s, [](Session &session, const ModuleCall &) { return slipManager(session); });
    modules.add(
        u"FrmLs_pos_refund"_s, [](Session &session, const ModuleCall &) { return new TFrmLs_pos_refund(session); });
    modules.add(u"FrmClinicDiagnose"_s,
        [](Session &session, const ModuleCall &call) { return new TFrmClinicDiagnose(session, call); });
    modules.add(u"BingLi_gl_Frm"_s, [](Session &session, const ModuleCall &) { return new TBingLi_gl_Frm(session); });
    modules.add(u"caxun_recur_ls"_s,
        [](Session &session, const ModuleCall &call) { return new Tcaxun_recur_ls(session, call.parameter); });
    modules.add(u"Ls_JianKong_Frm"_s,
        [](Session &session, const ModuleCall &) { return new QueryWindow(session, retailMonitor(session)); });
    modules.add(u"Ls_pos_qianzhgl"_s,
        [](Session &session, const ModuleCall &) { return new QueryWindow(session, creditSales()); });
    modules.add(
        u"Ls_riqing_Frm"_s, [](Session &session, const ModuleCall &) { return new TLs_riqing_Frm(session); },
        Opens::Modal);
}
