#include "client/retail/till/TillWindow.h"

#include "client/retail/checkout/CheckoutDialog.h"
#include "client/retail/screen/BillCommands.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/widgets/Guard.h"

using namespace Qt::StringLiterals;

namespace {

std::optional<QStringList> collect(BillScreen &till)
{
    PayableBill bill(till.session().database(), till.head().serial(), { unprescribed(till.head().serial()) });
    checkBeforePayment(&till, till.session(), till.settings(), bill);
    bill.function = till.function();
    bill.takesCard = till.takesCards();
    TLs_Pos_ShouKuan checkout(&till, till.session(), bill, till.display());
    if (checkout.exec() != QDialog::Accepted)
        return {};
    const Tenders &paid = checkout.tenders();
    return QStringList{ asMoney(paid.due()), asMoney(paid.tendered()), asMoney(paid.rebate()), asMoney(paid.change()) };
}

BillScreenKind till(const ModuleCall &call)
{
    using enum BillCommand::Place;
    return { .function = call.function,
        .commands = billCommands()
            + QList<BillCommand>{ { u"录入追溯码"_s, u"tbtm_msfx"_s, u"F11"_s, scanTraceCodes },
                { u"零售退货"_s, u"TBItem16"_s, u"F6"_s, tellOfRefunds, Hidden, u"20003"_s },
                { u"提取零售历史单据"_s, u"tbtm_ExtractHistoryBill"_s, {}, addPastBill, Extras } },
        .keys = { u"Action_banzu"_s, u"tbtm_mainupdatexshy"_s, u"Action_hyk"_s, u"TB202"_s, u"act_ZhengDanZheKou"_s,
            u"act_DanPinDaZhe"_s, u"act_GuaZhang"_s, u"tbtm_msfx"_s, u"act_Delete_one_mxsp"_s },
        .finish = collect,
        .results = { u"实收金额:"_s, u"收款金额:"_s, u"优惠金额:"_s, u"找      零:"_s } };
}

} // namespace

TLs_Pos_Frm::TLs_Pos_Frm(Session &session, const ModuleCall &call)
    : BillScreen(session, till(call))
    , m_payments(this, session, settings(), receipts())
{
    m_payments.mayAsk = [this] { return isVisible() && !hasGoods(); };
    m_payments.say = [this](const QString &text) { hint(text); };
}

// The line that waits for the next article counts for nothing.
bool TLs_Pos_Frm::hasGoods() { return lines().totals().count > 0; }

void TLs_Pos_Frm::closeEvent(QCloseEvent *event)
{
    if (!hasLeft() && !hasGoods())
        guarded(this, [this] { m_payments.endShift(); });
    BillScreen::closeEvent(event);
}
