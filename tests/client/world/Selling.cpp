/*
 * Sells at two tills and a station, and checks every sale against a model of the shop. The steps
 * fill, change, put aside or leave a bill while the till's basket, bundled pieces and agreed
 * prices follow its lines. Payment for a bill or a slip runs through one path: prices are
 * compared, ways to pay are chosen, the till settles, and then the stored receipt is booked in the
 * world. Other steps change prices, offers, settings and rights in between. A Refused is the
 * till's own no and is passed on; a Difference means that till and model disagree.
 */
#include "client/definitions/Scheme.h"
#include "client/retail/bill/HandOver.h"
#include "client/retail/bill/SoldBill.h"
#include "tests/client/world/Shop.h"

#include <QScopeGuard>

namespace {

// Cash and phone stand here twice, so each is drawn in two of eight cases.
const QStringList ways{ way::cash, way::cash, way::bank, way::storedValue, way::points, way::credit, way::phone,
    way::phone };
const QStringList cards{ u"6WWW00001"_s, u"6WWW00003"_s, u"7WWW00002"_s, u"8WWW00001"_s };

// Each row becomes hundredths before it is added, so the sum is exact; an article that isn't
// listed gives 0.
qint64 listed(const Dataset &rows, const QString &article)
{
    qint64 pieces = 0;
    for (int row = 0; row < rows.count(); ++row)
        pieces += rows.textAt(row, u"spbh") == article ? hundredths(rows.valueAt(row, u"shl").toDouble()) : 0;
    return pieces;
}

// What the till no longer sells so goes back to the shelf.
void putBack(Till &till, Things &basket, Things &bundled, const Dataset &rows)
{
    // Taking the name also clears it, so one notice is worked off once.
    const QString article = std::exchange(till.leftOut, {});
    if (article.isEmpty())
        return;
    // Counted from the rows, as the till doesn't say how many pieces went. An entry of 0 has to
    // go, because an empty basket stands for an empty bill.
    if ((basket[article] = listed(rows, article)) == 0)
        basket.remove(article);
    // Bundled pieces are a part of the basket and can't be more than what is left there.
    bundled[article] = std::min(bundled.value(article), basket.value(article));
    till.agreed.removeIf([&](const Agreed &each) { return each.article == article && !basket.contains(article); });
}

void putBack(Till &till) { putBack(till, till.basket, till.bundled, till.lines.rows()); }

// As they are now. Whoever is told that they have changed looks again.
void settlePrices(Till &till)
{
    // The guard runs on the way out even if settlePrices throws, so the basket follows the lines
    // in both cases.
    const auto look = qScopeGuard([&] { putBack(till); });
    till.lines.settlePrices();
}

bool scan(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    QStringList articles = shop.world.tags.keys();
    if (dice.oneIn(2)) // people look for what is cheap
        articles.removeIf([&](const QString &each) { return shop.world.tags[each].offer == Offer::None; });
    const QString article = dice.oneOf(articles);
    const PriceTag tag = shop.world.tags.value(article);
    if (tag.needsPrescription && &till == shop.station.get()) // the till will ask for it
        return false;
    // A line is tried one after the other: one in twelve comes back, one in eight of the others is
    // up to 12 pieces, one in eight of those after that is 0.5 to 3 in halves, and what remains is
    // 1 to 3.
    const double pieces = dice.oneIn(12) ? -dice.upTo(2) // now and then something comes back without a receipt
        : dice.oneIn(8)                  ? dice.upTo(12) // of several batches
        : dice.oneIn(8)                  ? dice.upTo(6) / 2.0
                                         : dice.upTo(3);
    // What this bill already lists is taken off the shelf's count. With 500 there and 300 listed,
    // 2 more pieces fit and 3 don't.
    const auto isLeft
        = [&] { return shop.onShelves(article) - listed(till.lines.rows(), article) >= hundredths(pieces); };
    // Empty text means that the line is in. Text comes back for one case alone: the till says that
    // this article is short although the model has enough. Every other refusal is thrown on, after
    // the unfinished line has been dropped.
    const auto take = [&] {
        try {
            till.lines.start();
            till.lines.lookUp(u"spbh"_s, article);
            till.lines.lookUp(u"pihao"_s, {});
            till.lines.rows().set(u"shl", pieces);
            till.lines.store();
            return QString();
        } catch (const Refused &refused) {
            till.lines.rows().cancel();
            if (refused.text.contains(u"“%1 "_s.arg(article))
                && refused.text.contains(u"库存不足"_s) // not an older line
                && isLeft())
                return refused.text;
            throw;
        }
    };
    // One refusal is forgiven, the second is a Difference.
    if (!take().isEmpty()) // something has gone since the till has looked: now it knows
        if (const QString refusal = take(); !refusal.isEmpty())
            throw Difference{ u"%1 are there, and the till says: %2"_s.arg(pieces).arg(refusal) };
    // Reached when the till has accepted the line, so a negative count here has passed without the
    // right.
    if (pieces < 0 && !till.mayReturn)
        throw Difference{ u"the till takes back what nobody here may take back"_s };
    till.basket[article] += hundredths(pieces);
    // Under this offer the till sets the count itself, so the basket is read from the lines and
    // not added up.
    if (shop.world.signs(till.card).value(article).offer
        == Offer::OneYuanForEachSixty) // the till says how many are earned
        till.basket[article] = listed(till.lines.rows(), article);
    putBack(till);
    // Looked at after putBack, so pieces that the till has left out don't count. With 200
    // prescribed, 300 in the basket are too many; goods that come back need no prescription.
    if (const qint64 all = till.basket.value(article);
        tag.needsPrescription && all > 0 && all > till.prescription.goods.value(article))
        throw Difference{ u"%1 of %2 sold without a prescription"_s.arg(amount(all)).arg(article) };
    return true;
}

// The cashier chooses it from a list.
bool takeBundle(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    const Scheme scheme = schemeOf(till.database, u"ls_kunbangcx"_s);
    till.lines.add(
        StatementValues(till.session).with(u"djbh"_s, u"KB"_s).run(scheme.statement), { { u"cxfabh"_s, u"KB"_s } });
    // The pieces go into both maps: the basket has all that is taken, the second map tells how
    // many of them belong to a bundle.
    for (const InBundle &part : bundle) {
        till.basket[part.article] += part.pieces;
        till.bundled[part.article] += part.pieces;
    }
    return true;
}

bool takeOff(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    Dataset &rows = till.lines.rows();
    if (rows.isEmpty())
        return false;
    // The draw begins at 1 and rows at 0, hence the subtraction.
    rows.moveTo(dice.upTo(rows.count()) - 1);
    // All that is needed of the row is read before it is removed, since the current row is another
    // one afterwards.
    const QString article = rows.text(u"spbh");
    const bool isBundled = !rows.text(u"cxfabh").isEmpty(), isGift = rows.isYes(u"is_zengpin");
    const qint64 pieces = isGift ? 0 : hundredths(rows.number(u"shl")); // one no more
    if (rows.isYes(u"is_gaijia")) { // a batch may have had only some of them
        // One agreement may cover several lines. Of 500 agreed pieces, taking off a line of 200
        // leaves 300 for the others; at 0 the agreement is gone. Article and price must both
        // match, or the till shows a price that nobody has made.
        const auto agreed = std::ranges::find_if(till.agreed, [&](const Agreed &each) {
            return each.article == article && each.pieces >= pieces && each.price == hundredths(rows.number(u"dj"));
        });
        if (agreed == till.agreed.end())
            throw Difference{
                u"nobody has agreed on %1 for %2 of %3"_s.arg(rows.text(u"dj")).arg(pieces / 100.0).arg(article)
            };
        if ((agreed->pieces -= pieces) == 0)
            till.agreed.erase(agreed);
    }
    till.lines.remove();
    if (isBundled)
        till.bundled[article] -= pieces;
    if ((till.basket[article] -= pieces) == 0)
        till.basket.remove(article);
    putBack(till);
    const auto isHere = [&](const QString &article) { return till.basket.contains(article); };
    // The prescription leaves with the last of its articles, and with it its rate.
    if (std::ranges::none_of(till.prescription.goods.keys(), isHere))
        till.prescription = {};
    return true;
}

bool showCard(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    till.card = dice.oneOf(cards);
    // The card's code and name must be in the head before checkCard looks at it.
    till.head.row().set(till.database
                            .run(u"select CardCode, CardName from Base_Info_Card where CardCode = :card"_s,
                                { { u"card"_s, till.card } })
                            .first()
                            .values());
    till.head.checkCard();
    // Every line gets its price anew for this card, so prices agreed by hand no longer hold and
    // are forgotten.
    till.lines.priceAnew(true);
    till.agreed.clear();
    putBack(till);
    return true;
}

// Everything again, or less often than before.
bool takeDoses(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    // Read before setCopies changes it, since the new pieces are worked out from the old number.
    const int before = int(till.head.copies()), now = dice.upTo(3);
    if (till.basket.isEmpty())
        return false;
    till.head.store();
    till.lines.setCopies(now);
    const auto isHerb = [](const QString &article) { return article.startsWith(u"03"); };
    const bool hasHerbs = std::ranges::any_of(till.basket.keys(), isHerb);
    // With herbs in the basket, doses are meant for them and other goods keep their count; without
    // herbs everything is multiplied. 600 pieces for 2 doses become 900 for 3. Multiplying comes
    // first, or the division would lose a rest too early.
    const auto take = [&](const QString &article, qint64 &pieces) {
        if (!hasHerbs || isHerb(article))
            pieces = pieces * now / before;
    };
    // Basket, bundled pieces and agreements are scaled by the same rule, so that takeOff still
    // finds them matching the lines.
    for (Things *const goods : { &till.basket, &till.bundled })
        for (auto each = goods->begin(); each != goods->end(); ++each)
            take(each.key(), each.value());
    for (Agreed &each : till.agreed)
        take(each.article, each.pieces);
    return true;
}

bool agreeOnPrice(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    Dataset &rows = till.lines.rows();
    if (rows.isEmpty())
        return false;
    rows.moveTo(dice.upTo(rows.count()) - 1);
    const QString article = rows.text(u"spbh");
    // Today's price for this customer, with the card and the prescription's rate in it, not the
    // one on the line.
    const qint64 price = shop.world.signs(till.card, till.prescription.rate).value(article).today;
    // A line bears one agreement, and the price of a bundle isn't open to bargaining.
    if (rows.isYes(u"is_gaijia") || !rows.text(u"cxfabh").isEmpty())
        return false;
    // From half the price to just below it: for 1000 the draw is 1 to 500, so 500 to 999 is agreed
    // on.
    const Agreed agreed{
        .article = article, .pieces = hundredths(rows.number(u"shl")), .price = price - dice.upTo(int(price / 2))
    };
    if (agreed.price == hundredths(rows.number(u"dj"))) // nothing to agree on
        return false;
    till.lines.discount(amount(agreed.price));
    // Without the right, a fifth off the tag's price is the limit. For a tag of 1000 a price of
    // 800 passes, as 4000 is not below 4000, and 799 doesn't. Whole numbers on both sides avoid
    // rounding.
    if (!till.maySellForLess && agreed.pieces > 0 // what comes back may bring less
        && 5 * agreed.price < 4 * shop.world.tags.value(article).price)
        throw Difference{ u"%1 sold for %2, which nobody here may allow"_s.arg(article).arg(amount(agreed.price)) };
    till.agreed += agreed;
    return true;
}

bool putAside(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    // A bill that came from a slip isn't put aside; it has its number already.
    if (till.basket.isEmpty() || !till.head.oldSlip().isEmpty())
        return false;
    till.head.store();
    till.database.call(u"suspend_bill"_s, { { u"lshh"_s, till.head.serial() }, { u"remark"_s, QString() } });
    // The call gives no number back, so the highest one is asked for at once, before another bill
    // is put aside.
    const QString number = till.cashier.value(u"select max(gzdjbh) from gz_pos_mast"_s);
    // The goods are noted before the till goes on to its next bill.
    shop.world.aside += till.goods();
    shop.world.aside.last().number = number;
    till.head.forgetCustomer();
    till.next();
    return true;
}

void leave(Till &till)
{
    till.lines.removeAll();
    till.head.forgetCustomer();
    till.head.store();
    till.next();
}

bool leaveAll(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    if (till.basket.isEmpty())
        return false;
    leave(till);
    return true;
}

bool comeBack(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    // The till must be empty, because the bill that comes back takes the place of the current one.
    if (shop.world.aside.isEmpty() || !till.basket.isEmpty())
        return false;
    const PutAside aside = dice.oneOf(shop.world.aside);
    const Values number{ { u"gzdjbh"_s, aside.number } };
    // Read before the procedure brings the bill back, and handed to the head once the lines are
    // open.
    const Values head
        = till.database.run(u"select * from gz_pos_mast where gzdjbh = :gzdjbh"_s, number).first().values();
    Values bill = till.head.inputs();
    bill.set(number);
    till.database.callDeclared(u"SBP_ls_GuaZhang"_s, bill);
    till.lines.open();
    till.head.welcomeBack(head);
    till.lines.welcomeBack();
    // The model takes over the goods as they were put aside, and putBack then corrects what the
    // till has left out on the way.
    till.take(aside);
    putBack(till);
    // Struck off at the end, so a refusal before this leaves the bill waiting in the list.
    shop.world.aside.removeIf([&](const PutAside &each) { return each.number == aside.number; });
    return true;
}

// How this customer pays: a part by bank, card, points or on credit, the rest in cash.
Things chosenWays(const World &world, const PutAside &goods, qint64 due, Dice &dice)
{
    // A bill with a discount on everything is paid in cash alone.
    const QString way = goods.rate < 100 ? way::cash : dice.oneOf(ways), card = way::cards.value(way);
    // The most that this way can bear: a card gives what is on it, points give a hundredth of
    // their number, so 25000 pay 250, and credit needs a customer with a card.
    const qint64 most = way == way::storedValue      ? world.things.value(u"card "_s + card)
        : way == way::points                         ? world.things.value(u"points "_s + card) / 100
        : way == way::credit && goods.card.isEmpty() ? 0
                                                     : due;
    // Either as much as possible or about half, down to whole hundreds: 1550 gives 700.
    const qint64 part = dice.oneIn(2) ? std::min(due, most) : std::min(due, most) / 200 * 100;
    Things chosen;
    if (way != way::cash && part > 0)
        chosen[way] = part;
    // If more comes back than is sold, due is below 0, no part is chosen above and the whole sum
    // goes out in cash. If nothing is due, there is no entry at all.
    if (const qint64 rest = due - chosen.value(way))
        chosen[way::cash] = rest;
    return chosen;
}

// What he takes home, and what has paid for it.
void sell(Shop &shop, Till &till, const QString &bill, const PutAside &goods, const Things &worth, qint64 rebate,
    const Things &ways)
{
    World &world = shop.world;
    const qint64 due = sumOf(ways);
    // Read from the database, since the till may split one scanned article into lines of several
    // batches.
    const SoldBill receipt = readBill(till.session, BillPlace::Open, bill);
    // Price tags, rate and offers are kept as they were at the sale. A refund is worked out from
    // them, whatever the shop has changed since.
    Purchase purchase{ .receipt = receipt.head.first().text(u"xiaoph"),
        .bill = bill,
        .card = receipt.head.first().text(u"CardCode"),
        .customer = receipt.head.first().text(u"CardName"),
        .goods = {},
        .price = sumOf(worth),
        .due = due,
        .paid = ways,
        .tags = world.signs(goods),
        .asked = goods,
        .cheapPieces = world.cheapPieces(goods.card),
        .isRewarded = world.areLargeBillsRewarded && reward(worth) > 0,
        .day = world.day };
    Things taken, anywhere; // all, and what comes out of no batch in particular
    for (const Rows::Row line : receipt.lines) {
        const Bought bought{ .line = line.integer(u"plh"),
            .article = line.text(u"spbh"),
            .shelf = onShelf(line.text(u"hw"), line.text(u"spbh"), line.text(u"pihao")),
            .pieces = hundredths(line.number(u"shl")),
            .price = hundredths(line.number(u"sshje")) };
        // Lines with a batch leave their shelf at once; those without are gathered and taken
        // further down, when the packs have been dealt with.
        if (line.text(u"pihao").isEmpty())
            anywhere[bought.article] += bought.pieces;
        else
            world.move(bought.shelf, -bought.pieces);
        if (bought.pieces > 0 && world.isExpired(bought.shelf))
            throw Difference{ u"sold although it has expired: %1"_s.arg(bought.shelf) };
        taken[bought.article] += bought.pieces;
        if (bought.pieces < 0)
            world.joined += bought.article;
        purchase.goods += bought;
    }
    const Things loose = World::withoutBundles(goods, purchase.tags);
    // From no gift to all gifts is right, so the check aims at the middle. With 400 in the basket
    // and gifts of 200, it expects 500 with 100 to either side. What was really taken beyond the
    // basket is noted as gifts.
    for (auto each = goods.basket.cbegin(); each != goods.basket.cend(); ++each) { // nobody must take a gift
        const qint64 gifts = purchase.tags.value(each.key()).gifts(loose.value(each.key()));
        check(u"pieces of "_s + each.key(), each.value() + gifts / 2, taken.value(each.key()), (gifts + 1) / 2);
        purchase.gifts[each.key()] = taken.value(each.key()) - each.value();
    }
    world.countCheap(purchase, world.cheaply(purchase), 1);
    shop.openPacks();
    for (auto each = anywhere.cbegin(); each != anywhere.cend(); ++each)
        shop.takeAnywhere(each.key(), each.value());
    world.take(ways, purchase.customer);
    if (!purchase.card.isEmpty()) { // a yuan is a point, unless points have paid it
        const QString card = u"points "_s + purchase.card;
        // The books already have this sale and the world not yet its points, so the difference is
        // what it earned. This needs world.take to come first, which books the points that were
        // spent.
        purchase.points = shop.inBooks(card) - world.things.value(card);
        check(u"points earned"_s, due - ways.value(way::points), purchase.points, 10 + std::abs(rebate));
        world.move(card, purchase.points);
    }
    const auto isBack = [](const Bought &each) { return each.pieces < 0; };
    // Goods that came without a batch, or came back themselves, can't be matched to a shelf line
    // by line later, so bringBack won't find such a sale.
    if (anywhere.isEmpty() && std::ranges::none_of(purchase.goods, isBack)) // else he has nothing to show for the rest
        world.purchases += purchase;
    world.slips.removeIf([&](const PutAside &each) { return each.number == goods.number; });
    world.close(goods.prescription);
}

// Takes the money for what lies here.
void collect(Shop &shop, Till &till, PayableBill &bill, const PutAside &goods, Dice &dice)
{
    const World &world = shop.world;
    till.cashier.setUp(u"零售收款后直接减库存"_s, dice.oneIn(2) ? u"是"_s : u"否"_s);
    Tenders tenders(bill.tenders, bill.sum(u"ysje"), bill.sum(u"sshje"));
    const Things worth = world.worth(goods);
    // The reward stays between 0 and what the goods come to, even if that is below 0: 2000 earned
    // on 1500 gives 1500, and on -500 it gives 0. Without a reward, one bill in five gets about a
    // hundredth off, in tens: 12345 gives 120.
    const qint64 price = sumOf(worth), earned = world.areLargeBillsRewarded ? reward(worth) : 0,
                 paid = hundredths(tenders.paid()), // what came back may have paid for nearly all
        rebate = earned != 0 ? std::clamp<qint64>(earned, std::min<qint64>(paid, 0), std::max<qint64>(paid, 0))
        : dice.oneIn(5)      ? price / 1000 * 10
                             : 0;
    Values known = till.context();
    known.set({ { u"lshh"_s, bill.serial() }, { u"djbh"_s, bill.number() }, { u"youxj"_s, 1 } });
    // The till's own reward is asked for before the rebate is set, so that it is compared with the
    // model and not with the clamped sum.
    check(u"reward for a large bill"_s, earned,
        hundredths(till.database.callDeclared(u"SPRetail_Promotion_MeetMoney"_s, known).first().number(u"lscx_yhje")));
    tenders.setRebate(amount(rebate));
    const qint64 due = hundredths(tenders.due());
    // Needed for the message alone, to show which lines led to a wrong sum.
    QStringList listed;
    for (int row = 0; row < bill.lines.count(); ++row)
        listed += u"%1 of %2 at %3"_s.arg(
            bill.lines.textAt(row, u"shl"), bill.lines.textAt(row, u"spbh"), bill.lines.textAt(row, u"dj"));
    // Rounding may add up over the lines, so the leeway grows with their number: 8 for three
    // lines.
    check(u"to pay for "_s + listed.join(u", "_s), price - rebate, due, 5 + bill.lines.count()); // no cents

    const Things ways = chosenWays(world, goods, due, dice);
    shop.provider.changeMood(dice);
    // The sale is booked after the money is there, so it waits here while the till settles. Goods,
    // sums and serial are copied, because the bill may be gone by then; shop and till are held by
    // reference and must outlive it. If settle throws, nothing is sold yet and the entry stays.
    shop.unpaid[bill.serial()]
        = [=, &shop, &till, serial = bill.serial()] { sell(shop, till, serial, goods, worth, rebate, ways); };
    till.settle(bill, tenders, ways);
    shop.unpaid.take(bill.serial())();
}

Till &busyTill(Shop &shop, Dice &dice)
{
    const bool isOther = dice.oneIn(2);
    // If the drawn till has nothing to pay, the other one is taken. That may be empty too, so
    // callers look again.
    return *shop.tills[shop.tills[isOther]->basket.isEmpty() ? !isOther : isOther];
}

void payAt(Shop &shop, Till &till, int rate, Dice &dice)
{
    // Prices are settled and the head is stored before PayableBill reads the bill from the
    // database, or it would be paid as it was earlier.
    settlePrices(till);
    till.head.store();
    PayableBill bill(till.database, till.head.serial());
    try {
        // The rate is set on this copy and not on the till, so it has to be handed in again at
        // another try.
        PutAside goods = till.goods();
        goods.rate = rate;
        collect(shop, till, bill, goods, dice);
    } catch (const Refused &) {
        till.head.row().reopen(); // as the screen does
        till.lines.rows().refresh(); // goods may come from other batches now
        throw;
    }
    // Reached after a sale alone; a refused bill stays with its basket and can be tried again.
    till.head.next();
    till.next();
}

bool pay(Shop &shop, Dice &dice)
{
    Till &till = busyTill(shop, dice);
    if (till.basket.isEmpty())
        return false;
    payAt(shop, till, 100, dice);
    return true;
}

// All for less, for a good customer. Who isn't served then leaves.
bool discountAll(Shop &shop, Dice &dice)
{
    Till &till = busyTill(shop, dice);
    const auto comesBack = [](qint64 pieces) { return pieces < 0; };
    // Not on top of a doctor's rate, and not when loose goods come back; within bundles, negative
    // pieces are no obstacle.
    if (till.basket.isEmpty() || till.prescription.rate != 100
        || std::ranges::any_of(World::withoutBundles(till.goods(), shop.world.signs(till.goods())), comesBack))
        return false;
    const int rate = 70 + 10 * dice.upTo(2);
    till.lines.discountAll(rate);
    // The discount replaces the prices of the lines, so those agreed by hand are void.
    till.agreed.clear();
    try {
        payAt(shop, till, rate, dice);
    } catch (const Refused &) {
        // The till doesn't remember the rate, so the discounted bill can't stay for a later pay,
        // which would expect full prices.
        leave(till);
        throw;
    }
    return true;
}

bool writeSlip(Shop &shop, Dice &)
{
    Till &station = *shop.station;
    if (station.basket.isEmpty())
        return false;
    settlePrices(station);
    station.head.store();
    PayableBill bill(station.database, station.head.serial());
    // The sums are taken before the bill may become a new slip, and handed over with it.
    const Tenders amounts(bill.tenders, bill.sum(u"ysje"), bill.sum(u"sshje"));
    if (hasLostSlip(station.session, bill)) // somebody has paid it meanwhile
        becomeNewSlip(station.session, bill);
    handOver(station.session, bill, amounts);
    const QString number = bill.head.text(u"xiaoph");
    // A slip that is written again replaces the one of the same number, so the list has it once.
    shop.world.slips.removeIf([&](const PutAside &each) { return each.number == number; });
    shop.world.slips += station.goods();
    shop.world.slips.last().number = number;
    shop.world.close(station.prescription);
    station.head.next();
    station.next();
    return true;
}

// It can be paid as it was until it is written anew.
bool changeSlip(Shop &shop, Dice &dice)
{
    Till &station = *shop.station;
    if (shop.world.slips.isEmpty() || !station.basket.isEmpty())
        return false;
    const PutAside slip = dice.oneOf(shop.world.slips);
    station.head.store(); // as before any list
    Values bill = station.head.inputs();
    bill.set(u"xiaoph"_s, slip.number);
    station.head.keepWhoSells();
    station.database.callDeclared(u"SBP_ls_huajia_djtiqu"_s, bill);
    // The procedure has filled the head in the database, so it is read again before its values go
    // to welcomeBack.
    station.head.row().reopen();
    station.lines.open();
    station.head.welcomeBack(station.head.row().values());
    station.lines.welcomeBack();
    station.take(slip);
    putBack(station);
    return true;
}

bool paySlip(Shop &shop, Dice &dice)
{
    if (shop.world.slips.isEmpty())
        return false;
    Till &till = *dice.oneOf(shop.tills);
    // A copy: if the till leaves something out, the slip in the list stays as it was until sell
    // strikes it off.
    PutAside goods = dice.oneOf(shop.world.slips);
    const QString slip
        = till.cashier.value(u"select lshh from tmp_pos_mast_hj where xiaoph = '%1'"_s.arg(goods.number));
    PayableBill bill(till.database, takeSlip(till.session, till.settings, slip, till.counter));
    // The slip's lines are in the bill and not on the till's screen, so basket and lines of the
    // slip are compared. The till's own basket isn't touched, which is why next() isn't called
    // here.
    putBack(till, goods.basket, goods.bundled, bill.lines);
    collect(shop, till, bill, goods, dice);
    return true;
}

bool openPack(Shop &shop, Dice &dice)
{
    Till &till = *dice.oneOf(shop.tills);
    Values pack = till.context();
    pack.set(u"zhhsp_spid"_s,
        till.cashier.value(
            u"select spid from spkfk where spbh = '%1'"_s.arg(dice.oneIn(2) ? u"01020001"_s : u"01020003"_s)));
    // Whatever but 0 means that no pack was opened, and the world must not open one either.
    if (till.database.callDeclared(u"SBP_ls_ChaiLing"_s, pack).first().text(u"return") != u"0")
        return false;
    shop.openPacks();
    return true;
}

// A switch of the shop.
bool changeMind(Shop &shop, Dice &dice)
{
    World &world = shop.world;
    // Hands back what it has written, so the world gets the same value as the database.
    const auto change = [&](const QString &name, bool isOn) {
        dice.oneOf(shop.offices)->session.changeSetting(u"零售控制"_s, name, isOn ? u"是"_s : u"否"_s);
        return isOn;
    };
    // While a phone payment waits, just the opening of packs is switched. The other settings
    // decide about prices and rewards, and the waiting sale has been reckoned with the old ones.
    if (shop.isPayingByPhone() || dice.oneIn(3))
        change(u"启用商品自动拆零"_s, dice.oneIn(2));
    else if (dice.oneIn(3))
        world.areLargeBillsRewarded = change(u"启用满一定金额优惠促销"_s, dice.oneIn(2));
    else if (dice.oneIn(2))
        world.areOffersOn = change(u"启用商品促销"_s, dice.oneIn(2));
    else
        world.memberDay = change(u"启用商品打折"_s, dice.oneIn(2)) ? shop.memberDayRate : 0;
    return true;
}

bool changeRight(Shop &shop, Dice &dice)
{
    Till &till = shop.counter(dice);
    // A reference, so the flip reaches the till; scan and agreeOnPrice judge by these two flags.
    bool &right = dice.oneIn(2) ? till.mayReturn : till.maySellForLess;
    right = !right;
    return true;
}

// Of a card that brings its own. What it brought when it was shown holds for that bill.
bool changeRate(Shop &shop, Dice &dice)
{
    const QString card = shop.world.rates.firstKey();
    // Not while a till has this card on its bill, or the model would reckon that bill with a rate
    // that it wasn't shown with.
    for (const Till *const till : { shop.tills[0].get(), shop.tills[1].get(), shop.station.get() })
        if (till->card == card || shop.isPayingByPhone())
            return false;
    for (const PutAside &goods : shop.world.slips + shop.world.aside) // what comes back for more is asked about anew
        if (goods.card == card && std::ranges::any_of(goods.basket, [](qint64 pieces) { return pieces < 0; }))
            return false;
    // One of 70, 80 and 90, noted in the world and written to the database from the same number.
    const int rate = shop.world.rates[card] = 60 + 10 * dice.upTo(3);
    dice.oneOf(shop.offices)
        ->database.run(u"update Base_Info_Card set koul = :rate where CardCode = :card"_s,
            { { u"rate"_s, rate }, { u"card"_s, card } });
    return true;
}

// The manager thinks of something else for one of the articles that he promotes.
bool changeOffer(Shop &shop, Dice &dice)
{
    if (shop.isPayingByPhone())
        return false;
    const QString article = dice.oneOf(shop.promoted.keys());
    // One in three times the article loses its offer; otherwise one of those planned for it is
    // drawn.
    shop.promise(article, dice.oneIn(3) ? Offer::None : dice.oneOf(shop.promoted.value(article)), dice.oneIn(2));
    return true;
}

// How an article is costed. Not while there is some of it, here or in papers that wait.
bool changeCosting(Shop &shop, Dice &dice)
{
    const QStringList ways{ u"加权移动"_s, u"个别计价"_s };
    const QString article = dice.oneOf(shop.world.tags.keys());
    // The world takes no note of this, so later sales are expected to come out the same with
    // either way of costing.
    dice.oneOf(shop.offices)
        ->database.run(u"update spkfk set chbjs = :way where spbh = :article"_s,
            { { u"way"_s, dice.oneOf(ways) }, { u"article"_s, article } });
    return true;
}

// What is named in offers stays.
bool changePrice(Shop &shop, Dice &dice)
{
    if (shop.isPayingByPhone())
        return false;
    const QString article = dice.oneOf(shop.world.tags.keys());
    PriceTag &tag = shop.world.tags[article];
    // From 1110 to 3100 in steps of 10, so prices have no single cents.
    tag.price = 10 * (110 + dice.upTo(200));
    // Half of the articles cost members the same; the others 91 to 99 percent, cut down to tens:
    // 95 percent of 1230 gives 1160.
    tag.forMembers = dice.oneIn(2) ? tag.price : percent(tag.price, 90 + dice.upTo(9)) / 10 * 10;
    dice.oneOf(shop.offices)
        ->database.run(u"update spkfk set lshj = :price, huiytj = :member, is_hysp = '是' where spbh = :article"_s,
            { { u"price"_s, amount(tag.price) }, { u"member"_s, amount(tag.forMembers) }, { u"article"_s, article } });
    return true;
}

} // namespace

const QList<Kind> selling{ { "scan", 12, scan }, { "take off a line", 1, takeOff }, { "show a card", 2, showCard },
    { "put aside", 1, putAside }, { "come back", 2, comeBack }, { "pay", 6, pay }, { "take a bundle", 2, takeBundle },
    { "agree on a price", 2, agreeOnPrice }, { "take doses", 1, takeDoses }, { "discount all", 2, discountAll },
    { "write a slip", 2, writeSlip }, { "pay a slip", 2, paySlip }, { "change a slip", 1, changeSlip },
    { "leave all", 1, leaveAll }, { "open a pack", 1, openPack }, { "change a setting", 1, changeMind },
    { "change a right", 1, changeRight }, { "change an offer", 2, changeOffer }, { "change a price", 1, changePrice },
    { "change a rate", 1, changeRate }, { "change the costing", 1, changeCosting } };
