#include "client/promotions/Promotions.h"

#include "client/promotions/DailyLimits.h"
#include "client/promotions/Hall.h"
#include "client/promotions/LargeBills.h"
#include "client/promotions/LimitsPerDays.h"
#include "client/promotions/SpecialDays.h"
#include "client/promotions/kinds/SchemeSheet.h"
#include "client/shell/Modules.h"
#include "client/worksheet/WorkSheet.h"

using namespace Qt::StringLiterals;

void registerPromotions(Modules &modules)
{
    const auto addSheet = [&modules](const QString &name, WorkSheetKind (*kind)(Session &)) {
        modules.add(
            name, [kind](Session &session, const ModuleCall &) { return new WorkSheet(session, kind(session)); });
    };
    const auto addPages = [&modules](const QString &name, QWidget *(*make)(Session &)) {
        modules.add(name, [make](Session &session, const ModuleCall &) { return make(session); });
    };
    addPages(u"Ls_cxfajkdt_frm"_s, promotionHall);
    addPages(u"Ls_cx_hyrdz"_s, memberDays);
    addPages(u"Ls_hyjfgz_set"_s, pointsRules);
    addSheet(u"FrmPromotion_zhkcx"_s, manyBoxesWindow);
    addSheet(u"Ls_cx_hyxgspmx"_s, dailyLimits);
    addSheet(u"FrmPromotion_hyxg"_s, limitsPerDays);
    addSheet(u"FrmPromotion_MeetMoney"_s, largeBills);
}
