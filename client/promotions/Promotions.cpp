#include "client/promotions/Promotions.h"

#include "client/promotions/LimitsPerDays.h"
#include "client/shell/Modules.h"
#include "client/worksheet/WorkSheet.h"

using namespace Qt::StringLiterals;

void registerPromotions(Modules &modules)
{
    modules.add(u"FrmPromotion_hyxg"_s,
        [](Session &session, const ModuleCall &) { return new WorkSheet(session, limitsPerDays(session)); });
}
