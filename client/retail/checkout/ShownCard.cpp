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

static void drop(const QString &code)
{
    dropScans([&code](const QString &each) { return each == code; });
}

static void heed(Dialog *ending, const PayableBill &bill, const QString &code)
{
    if (bill.head.text(u"CardCode").compare(code, Qt::CaseInsensitive) == 0) {
        drop(code);
        tell(ending, u"会员卡 %1 已经在本单上。\n要用卡里的钱或积分付款，请先选收款方式。"_s.arg(code), Sign::Info);
    } else if (!bill.takesCard) {
        drop(code);
        tell(ending, u"会员卡 %1 没有用上：这里不能再换会员卡。\n要用这张卡，请先取消，在开单时扫描。"_s.arg(code));
    } else if (ask(ending, u"会员卡 %1 还没有用在本单上。\n要返回单据，用这张卡重新计价吗？"_s.arg(code),
                   { .yesIsDefault = true })) {
        ending->reject(); // and the card arrives there
    } else {
        drop(code);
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

bool isShownArticle(Dialog *ending, Session &session, const PayableBill &bill, const QString &code)
{
    bool isShown = false;
    if (bill.takesGoods)
        guarded(ending, [&] { isShown = isArticle(session, code); });
    if (isShown)
        soon(ending, [=] {
            if (ask(ending,
                    u"商品 %1 还没有录入本单。\n要返回单据，把它加上吗？\n下一位顾客的商品请在本单完成后扫描。"_s.arg(
                        code),
                    { .yesIsDefault = true }))
                ending->reject(); // and it arrives there
            else
                drop(code);
        });
    return isShown;
}

bool waitsForScans(QWidget *at)
{
    const bool isWaiting = areScansWaiting();
    if (isWaiting)
        tell(at, u"刚才扫描的商品先录入本单。\n请核对后重新操作。"_s, Sign::Info);
    return isWaiting;
}

QStringList dropLateCards(Session &session)
{
    return dropScans([&session](const QString &code) { return isCard(session, code); });
}

QString dropLateScans()
{
    const QStringList late = dropScans([](const QString &) { return true; });
    return late.isEmpty() ? QString()
                          : u"商品 %1 是在处理上一单时扫描的，没有录入。\n需要的请重新扫描。"_s.arg(late.join(u'、'));
}
