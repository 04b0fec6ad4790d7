#include "client/retail/slips/SlipStation.h"

#include "client/retail/bill/PayableBill.h"
#include "client/retail/screen/BillCommands.h"
#include "client/retail/slips/HandOverDialog.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"

using namespace Qt::StringLiterals;

std::optional<QStringList> handOverSlip(BillScreen &station, const std::function<void()> &prepare)
{
    const QString serial = station.head().serial();
    PayableBill bill(station.session().database(), serial, { unprescribed(serial) });
    if (station.settings().keepsToCase) // as the cashier will
        checkPrescribed(bill.answers.first());
    bill.takesCard = station.takesCards();
    TLs_Pos_huajia_ShouKuan dialog(&station, station.session(), bill, prepare);
    if (dialog.exec() != QDialog::Accepted)
        return {};
    const Tenders &amounts = dialog.amounts();
    return QStringList{ asMoney(amounts.sum()), asMoney(amounts.roundOff()), asMoney(amounts.paid()),
        bill.head.text(u"xiaoph") };
}

BillScreenKind slipScreen(const QString &function)
{
    return { .profile = slipProfile,
        .function = function,
        .commands = billCommands()
            + QList<BillCommand>{ { u"交班"_s, u"TBItem8"_s, u"F11"_s, &BillScreen::leave },
                { u"零售退货"_s, u"TBItem16"_s, u"F6"_s, tellOfRefunds, BillCommand::Main, u"20003"_s },
                { u"录入追溯码"_s, u"tbtm_msfx"_s, {}, scanTraceCodes },
                { u"保存常用组合"_s, u"TBItem11"_s, {}, saveCombination },
                { u"提取常用组合"_s, u"TBItem6"_s, {}, addCombination } },
        .keys = { u"Action_banzu"_s, u"tbtm_mainupdatexshy"_s, u"Action_hyk"_s, u"act_ZhengDanZheKou"_s,
            u"act_DanPinDaZhe"_s, u"act_GuaZhang"_s, u"TBItem8"_s, u"act_Delete_one_mxsp"_s },
        .finish = [](BillScreen &station) { return handOverSlip(station); },
        .results = { u"应收金额:"_s, u"抹零:"_s, u"实收金额:"_s, u"小票号:"_s } };
}

TLs_pos_huajia::TLs_pos_huajia(Session &session, const ModuleCall &call)
    : BillScreen(session, slipScreen(call.function))
{
}
