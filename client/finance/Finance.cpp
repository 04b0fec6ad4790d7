/*
 * Ties the names under which modules are opened to the windows of finance. Each entry is a
 * function that builds its window when the module is called, so registering opens nothing and
 * needs no session. Some windows take a table or document number from the parameter of the call;
 * the others ignore it.
 */
#include "client/finance/Finance.h"

#include "client/basedata/MasterList.h"
#include "client/basedata/tables/TableEditor.h"
#include "client/finance/CashJournal.h"
#include "client/finance/InvoiceRegistration.h"
#include "client/finance/Invoices.h"
#include "client/finance/Pay.h"
#include "client/finance/Settlement.h"
#include "client/finance/SettlementReversal.h"
#include "client/query/QueryWindow.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"

using namespace Qt::StringLiterals;

static MasterListKind accountBooks(Session &) { return { .onlyHeadOfficeDeletes = true }; }

void registerFinance(Modules &modules)
{
    // The kind is made anew at each call and gets its table from the parameter, so the same
    // function can serve several tables. The function pointer is copied, as the stored entry
    // outlives this call.
    const auto list = [&modules](const QString &name, MasterListKind (*kindOf)(Session &)) {
        modules.add(name, [kindOf](Session &session, const ModuleCall &call) {
            MasterListKind kind = kindOf(session);
            kind.table = call.parameter.trimmed();
            return new TPublicInfo(session, kind);
        });
    };
    // Both pay sheets come from paySheet and differ in their columns alone.
    const auto pay = [&modules](const QString &name, PayColumns columns) {
        modules.add(name, [columns](Session &session, const ModuleCall &) {
            return new WorkSheet(session, paySheet(session, columns));
        });
    };
    modules.add(u"dj_xsjsd_frm"_s,
        [](Session &session, const ModuleCall &call) { return new Tdj_xsjsd_frm(session, call.parameter.trimmed()); });
    modules.add(u"dj_jsd_chonghong_Frm"_s, [](Session &session, const ModuleCall &call) {
        return new QueryWindow(session, settlementReversal(session, call.parameter.trimmed()));
    });
    modules.add(u"CW_LiuShuiZhang_Frm"_s,
        [](Session &session, const ModuleCall &) { return new TCW_LiuShuiZhang_Frm(session); });
    modules.add(u"FaPiao_GL_Frm"_s,
        [](Session &session, const ModuleCall &) { return new WorkSheet(session, invoices(session)); });
    modules.add(u"InvoiceManageCenterForm"_s,
        [](Session &session, const ModuleCall &) { return new WorkSheet(session, invoiceRegistration(session)); });
    // Here the table is fixed, whatever the call says, and its records cannot be deleted.
    modules.add(u"Info_ZhangBu_Frm"_s, [](Session &session, const ModuleCall &) {
        return new TInfo_BaseData_Frm(session, u"zhbuzl"_s, TInfo_BaseData_Frm::Deletion::Never);
    });
    list(u"FrmInfo_ZhangBo"_s, accountBooks);
    list(u"FrmInfo_ZhiYuan_Pay"_s, payMaster);
    pay(u"FrmInfo_ZhiYuan_PaySheet"_s, PayColumns::Items);
    pay(u"FrmInfo_ZhiYuan_PaySheet_xishu"_s, PayColumns::Shares);
}
