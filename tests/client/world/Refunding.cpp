/*
 * Brings goods back, pays for them, and lets days end or pass. A refund takes two steps: the first
 * opens it from a recent purchase and leaves it with the till, the second settles it and then
 * books goods, money and points in the world. In between, other steps may run. The purchase in the
 * world shrinks with every refund, so it tells what a later one may still take.
 */
#include "client/retail/refunds/SaleToRefund.h"
#include "tests/client/world/Shop.h"

namespace {

bool bringBack(Shop &shop, Dice &dice)
{
    Till &till = *dice.oneOf(shop.tills);
    if (till.refund || shop.world.purchases.isEmpty())
        return false;
    const QList<Purchase> &all = shop.world.purchases; // who comes back comes soon, and again
    // Half of the draws look at the last two purchases, the others at up to a hundred. With 40
    // purchases and a draw of 3 it is all[37].
    const Purchase &purchase = all[all.size() - dice.upTo(std::min<int>(dice.oneIn(2) ? 2 : 100, int(all.size())))];
    Values known = till.context();
    // The clock stands still while sleep makes the records older, so a sale of day 5 on day 12 is
    // looked for seven days before now.
    const QDate day = till.session.now().date().addDays(purchase.day - shop.world.day);
    known.set({ { u"BeginDate"_s, day.toString(u"yyyy-MM-dd"_s) }, { u"SelectItem"_s, u"小票号"_s },
        { u"InputParam"_s, purchase.receipt }, { u"xiaoph_old"_s, purchase.receipt } });
    Things offered, bought;
    // Compared by line and not by article, since one article may be on several lines.
    for (const Rows::Row line : till.database.callDeclared(u"SBP_ls_pos_RefundSelect"_s, known))
        offered[line.text(u"plh")] = hundredths(line.number(u"shl"));
    for (const Bought &each : purchase.goods)
        bought[QString::number(each.line)] = each.pieces;
    if (offered != bought)
        throw Difference{ u"the till offers other goods of receipt %1 for a refund"_s.arg(purchase.receipt) };

    Refund refund{ .bill = {}, .receipt = purchase.receipt, .pieces = {} };
    till.database.run(u"delete from temp_posRefundmxls where clientid = :clientid"_s, known);
    const bool isAll = dice.oneIn(3);
    for (const Bought &each : purchase.goods) {
        const int part = dice.oneIn(5) ? 50 : 100;
        // Pieces come back whole or in halves: 300 with a part of 50 gives a draw of 0 to 6
        // halves, so 0 to 300.
        const qint64 pieces = isAll ? each.pieces : part * (dice.upTo(int(each.pieces / part) + 1) - 1);
        if (pieces == 0)
            continue;
        refund.pieces[QString::number(each.line)] = pieces;
        known.set({ { u"plh"_s, each.line }, { u"shl"_s, amount(pieces) } });
        till.database.run(u"insert into temp_posRefundmxls (RowGuid, clientid, xiaoph, plh, shl) "
                          "values (new_guid(), :clientid, :xiaoph_old, :plh, :shl)"_s,
            known);
    }
    refund.bill = OpenRefund(till.session, known).serial;
    till.refund = refund;
    return true;
}

// What isn't in cash goes back where it came from.
Things waysBack(const Purchase &purchase, qint64 due)
{
    // Each way gives back at most what it brought in, with cash last. Of 300 by bank and 700 in
    // cash, a refund of 500 takes 300 from the bank and 200 from cash.
    Things ways;
    for (const QString &way : { way::storedValue, way::points, way::credit, way::phone, way::bank, way::cash })
        if (const qint64 part = std::min(due, purchase.paid.value(way))) {
            ways[way] = -part;
            due -= part;
        }
    return ways;
}

// The goods are back, and the money has gone where `ways` say.
void takeBack(Shop &shop, const Refund &refund, qint64 due, const Things &ways)
{
    World &world = shop.world;
    Purchase &purchase = *std::ranges::find(world.purchases, refund.receipt, &Purchase::receipt);
    // The purchase is counted out as it was and counted in again below as it has become, so both
    // calls must surround the change.
    world.countCheap(purchase, world.cheaply(purchase), -1);
    qint64 rest = 0;
    for (Bought &each : purchase.goods) {
        const qint64 back = refund.pieces.value(QString::number(each.line));
        // The price belongs to the whole line: 100 back of 300 pieces for 1000 are worth 333, and
        // 667 stay.
        const qint64 worth = each.pieces ? each.price * back / each.pieces : 0;
        world.move(each.shelf, back);
        if (back > 0)
            world.joined += each.article;
        each.pieces -= back;
        each.price -= worth;
        rest += each.pieces;
    }
    purchase.goods.removeIf([](const Bought &each) { return each.pieces == 0; });
    world.countCheap(purchase, world.cheaply(purchase), 1);
    // What was paid less the price of what stays, and in the end neither more nor less.
    const Things stays = World::worth(World::kept(purchase), purchase.tags, purchase.cheapPieces);
    // Without a reward, what stays costs the same share as at the sale. If 9000 were due for goods
    // of 10000 and 4000 stay, they cost 3600 and 5400 go back.
    const qint64 left = sumOf(purchase.paid), price = sumOf(stays),
                 cost
        = purchase.isRewarded ? price - reward(stays) : price * purchase.due / std::max<qint64>(purchase.price, 1);
    check(u"paid back"_s, rest ? std::clamp<qint64>(left - cost, 0, left) : left, due, rest ? 25 : 0);

    for (auto way = ways.cbegin(); way != ways.cend(); ++way)
        purchase.paid[way.key()] += way.value();
    world.take(ways, purchase.customer);
    if (!purchase.card.isEmpty()) {
        const QString card = u"points "_s + purchase.card;
        // The part paid in points was lowered just above, so inPoints is taken off too: what
        // remains is the money that had earned points.
        const qint64 points = world.things.value(card) - shop.inBooks(card), inPoints = -ways.value(way::points),
                     earning = left - purchase.paid.value(way::points) - inPoints;
        check(u"points taken back"_s,
            rest ? purchase.points * (due - inPoints) / std::max<qint64>(earning, 1) : purchase.points, points,
            rest ? 30 : 0);
        purchase.points -= points;
        world.move(card, -points);
    }
}

bool payBack(Shop &shop, Dice &dice)
{
    Till &till = *shop.tills[shop.tills[0]->refund ? 0 : 1];
    if (!till.refund)
        return false;
    // The till forgets the refund before it is settled, so it is tried once even if settling
    // throws.
    const Refund refund = *std::exchange(till.refund, {});
    const Purchase &purchase = *std::ranges::find(shop.world.purchases, refund.receipt, &Purchase::receipt);
    till.cashier.setUp(u"零售收款后直接减库存"_s, dice.oneIn(2) ? u"是"_s : u"否"_s);

    PayableBill bill(till.database, refund.bill);
    bill.refundedSale = till.cashier.value(u"select djbh from sold_bills where lshh = '%1'"_s.arg(purchase.bill));
    Tenders tenders(bill.tenders, bill.sum(u"ysje"), bill.sum(u"sshje"));
    tenders.setRefund(bill.head.number(u"sshje"), bill.head.number(u"yhje"));
    const qint64 due = -hundredths(tenders.due());
    const Things ways = waysBack(purchase, due);
    shop.provider.changeMood(dice);
    // Laid down before settling and run after it. If settle throws, the world is not yet changed
    // and the booking stays under the bill's serial. It finds the purchase anew by its receipt.
    shop.unpaid[refund.bill] = [=, &shop] { takeBack(shop, refund, due, ways); };
    till.settle(bill, tenders, ways);
    shop.unpaid.take(refund.bill)();
    return true;
}

bool closeDay(Shop &shop, Dice &dice)
{
    Till &till = *dice.oneOf(shop.tills);
    Values values = till.context();
    values.set({ { u"jzid"_s, u"***********"_s }, { u"most"_s, dice.upTo(3) }, { u"closed"_s, 0 } });
    till.database.callDeclared(u"close_bills"_s, values);
    if (dice.oneIn(2))
        till.database.callDeclared(u"SBP_ls_rq"_s, values); // the rest
    return true;
}

// Or the shop is closed for a week. Clocks stay, and all that is written down becomes older.
bool sleep(Shop &shop, Dice &dice)
{
    const int days = dice.oneIn(3) ? 7 : 1;
    QList<Shop *> shops{ &shop, shop.other };
    shops.removeAll(nullptr);
    if (std::ranges::any_of(shops, &Shop::isPayingByPhone))
        return false;
    for (Shop *const each : std::as_const(shops)) {
        const auto counters = { each->tills[0].get(), each->tills[1].get(), each->station.get() };
        // The heads are written before the records are aged and read again afterwards, so no till
        // goes on with a row from before.
        for (Till *const till : counters)
            till->head.store();
        each->own.shop.database().run(u"select grow_older(:days)"_s, { { u"days"_s, days } });
        for (Till *const till : counters)
            till->head.row().reopen();
        each->world.day += days;
    }
    return true;
}

} // namespace

const QList<Kind> refunding{ { "bring back", 3, bringBack }, { "pay back", 3, payBack },
    { "close the day", 1, closeDay }, { "sleep", 1, sleep } };
