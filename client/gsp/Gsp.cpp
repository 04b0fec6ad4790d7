/*
 * Enters the windows for quality records, kept documents, trace codes and reminders into the
 * module registry, under the names they are called by. Pages that are made by a plain function go
 * through one helper. The reminder window is entered by itself, because it has to be given its
 * state after construction and opens modally.
 */
#include "client/gsp/Gsp.h"

#include "client/gsp/Papers.h"
#include "client/gsp/Preparation.h"
#include "client/gsp/Records.h"
#include "client/gsp/RemindsCenter.h"
#include "client/gsp/TraceCodes.h"
#include "client/shell/Modules.h"

using namespace Qt::StringLiterals;

void registerGsp(Modules &modules)
{
    // Adapts a function that takes a plain text to the call of a module. The parameter is trimmed,
    // because the pages use it as a table name or a code that has to match exactly.
    const auto add = [&modules](const QString &name, QWidget *(*make)(Session & session, const QString &parameter)) {
        modules.add(
            name, [make](Session &session, const ModuleCall &call) { return make(session, call.parameter.trimmed()); });
    };
    add(u"FrmGSP_zhongdianyanghu_ZhunBei"_s, keyGoodsPreparation);
    add(u"FrmGSP_KuCunYangHu_ZhunBei"_s, stockPreparation);
    add(u"FrmGSP_chenlieyanghu"_s, displayRecords);
    add(u"FrmGSP_zhongdianyanghu"_s, keyGoodsRecords);
    add(u"FrmGSP_KuCunYangHu"_s, stockRecords);
    add(u"FrmGSP_kfwsd_Record"_s, climateRecords);
    add(u"FrmGSP_Info"_s, ownRecords);
    add(u"FrmGSP_DocList"_s, papers);
    add(u"FrmGSP_DocDetailRecord"_s, onePaper);
    add(u"TraceCodeCheckFrm"_s, traceCodeCheck);
    add(u"Frmdzjgtm_import"_s, supervisionCodes);
    add(u"Frmdzjgtm_export"_s, savedSupervisionCodes);

    // The main window opens it after a login; the parameter is what GSP_sxrq180 has said.
    modules.add(
        u"FrmRemindsCenter"_s,
        [](Session &session, const ModuleCall &call) {
            // Here the parameter is handed on as it came, without trimming.
            auto *const center = new TFrmRemindsCenter(session);
            center->SetRemindState(call.parameter);
            return center;
        },
        Opens::Modal);
}
