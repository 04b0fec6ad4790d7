#include "client/retail/checkout/ShownCard.h"

#include "client/retail/bill/PayableBill.h"
#include "client/shell/GoodsScan.h"
#include "client/shell/Session.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

using namespace Qt::StringLiterals;

static void heed(Dialog *ending, const PayableBill &bill, const QString &code)
{
    const auto drop = [&code] { dropScans([&code](const QString &each) { return each == code; }); };
    if (bill.head.text(u"CardCode").compare(code, Qt::CaseInsensitive) == 0) {
        drop();
        tell(ending, u"会员卡 %1 已经在本单上。\n要用卡里的钱或积分付款，请先选收款方式。"_s.arg(code), Sign::Info);
    } else if (!bill.takesCard) {
        drop();
        tell(ending, u"会员卡 %1 没有用上：这里不能再换会员卡。\n要用这张卡，请先取消，在开单时扫描。"_s.arg(code));
    } else if (ask(ending, u"会员卡 %1 还没有用在本单上。\n要返回单据，用这张卡重新计价吗？"_s.arg(code),
                   { .yesIsDefault = true })) {
        ending->reject(); // and the card arrives there
    } else {
        drop();
    }
}

bool isShownCard(Dialog *ending, Session &session, const PayableBill &bill, const QString &code)
{
    bool isShown = false;
    guarded(ending, [&] { isShown = isCard(session, code); });
    if (isShown)
        soon(ending, [=, &bill] { heed(ending, bill, code); });
    return isShown;
}

QStringList dropLateCards(Session &session)
{
    return dropScans([&session](const QString &code) { return isCard(session, code); });
}
