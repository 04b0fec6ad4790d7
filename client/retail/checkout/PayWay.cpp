#include "client/retail/checkout/PayWay.h"

#include "client/retail/bill/PayableBill.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

PayWayKind byPhone(), byCard(), onCredit();

std::unique_ptr<PayWay> makePayWay(const Rows::Row &method, const PayPlace &place)
{
    for (const PayWayKind &kind : { byPhone(), byCard(), onCredit() })
        if (kind.fits(method))
            return kind.make(method, place);
    return {};
}

bool PayPlace::isRefund() const { return bill.head.text(u"djlx") == u"814"; }

Rows PayPlace::owedBack(const QString &kind) const
{
    if (!isRefund())
        throw Refused(u"没有小票的退货只能退现金。\n要按原来的收款方式退，请在“零售POS退货”里按日期和商品找到原单。"_s);
    const Rows owed
        = session.database().run(u"select * from owed_back(:slip) where jsfsid = book_of(:kind) order by money desc"_s,
            { { u"slip"_s, bill.lines.text(u"sale_xiaoph") }, { u"kind"_s, kind } });
    if (owed.isEmpty())
        throw Refused(u"原单没有用这种方式付款，或者已经退完，请选择其他收款方式!"_s);
    return owed;
}
