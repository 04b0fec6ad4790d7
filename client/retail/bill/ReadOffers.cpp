#include "client/retail/bill/ReadOffers.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

Promotion promotionOf(const Rows::Row &row)
{
    return { .kind = row.integer(u"youxj"),
        .price = row.number(u"cxjg"),
        .quantity = row.number(u"cxshl"),
        .amount = row.number(u"cxje"),
        .gift = row.number(u"zengpshl"),
        .rate = row.number(u"cxkoul"),
        .from = row.text(u"cxksrq") + row.text(u"cxkssj"),
        .until = row.text(u"cxjsrq") + row.text(u"cxjssj"),
        .name = row.text(u"spmch") + u'*' + row.text(u"shpgg") };
}

bool isMemberDay(const Session &session)
{
    const QDate today = session.now().date();
    const Values day{ { u"day"_s, today.day() }, { u"weekday"_s, today.dayOfWeek() } };
    return !session.database()
                .run(u"select from cuxhyr where (youxj = 1 and hyr = :day) or (youxj = 2 and hyr = :weekday) limit 1"_s,
                    day)
                .isEmpty();
}

void readLimits(Database &database, const Values &what, Offers &offers)
{
    for (const Rows limits = database.run(u"select * from member_limits(:card, :spid, :today)"_s, what);
         const Rows::Row row : limits) {
        const double quantity = row.number(u"quantity"), price = row.number(u"cxjg"), bought = row.number(u"bought");
        if (const int days = row.integer(u"cxts"); days > 0)
            offers.daysLimit
                = DaysLimit{ days, quantity, price, bought, QDate::fromString(row.text(u"last"), Qt::ISODate) };
        else
            offers.dayLimit = DayLimit{ quantity, price, bought };
    }
}

// Of several of one kind the newest counts. One whose time is over, or still to come, hides none that runs.
void readPromotions(Database &database, const Values &what, Offers &offers)
{
    const Rows rows = database.run(uR"(
        select * from cuxfamx where spid = :spid
        order by youxj, youxj = 1 and :now not between cxksrq || cxkssj and cxjsrq || cxjssj, cxfabh desc, plh)"_s,
        what);
    if (rows.isEmpty())
        return;
    offers.promotion = promotionOf(rows.first());
    if (offers.promotion->kind != ManyBoxes)
        return;
    for (const Rows::Row row : rows)
        offers.manyBoxes += promotionOf(row);
    std::stable_sort(offers.manyBoxes.begin(), offers.manyBoxes.end(),
        [](const Promotion &a, const Promotion &b) { return a.quantity > b.quantity; });
}

} // namespace

QString timeOfOffers(const Session &session) { return session.now().toString(u"yyyy-MM-ddHH:mm:ss"_s); }

int editionOfOffers(const Session &session)
{
    return int(session.now().date().toJulianDay()) + session.database().notices(u"remembered"_s); // neither goes back
}

Offers readOffers(const Session &session, const QString &spid, const Buyer &buyer)
{
    Database &database = session.database();
    const Values what{ { u"spid"_s, spid }, { u"card"_s, buyer.cardId }, { u"today"_s, session.today() },
        { u"now"_s, timeOfOffers(session) } };
    const auto isOn = [&](const QString &name) { return session.isOn(u"零售控制"_s, name); };
    Offers offers;
    offers.lowestMemberPriceWins = isOn(u"会员日折扣价高于会员价使用会员价"_s);
    if (buyer.isMember() && isOn(u"启用商品打折"_s))
        offers.isMemberDay = isMemberDay(session);
    if (isOn(u"启用商品促销"_s))
        readPromotions(database, what, offers);
    readLimits(database, what, offers);
    return offers;
}
