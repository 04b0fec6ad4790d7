/*
 * Random money actions for a simulated shop, played against the real database procedures. An
 * action draws a till or an office with the dice, calls the procedures a client would call, then
 * books the effect it expects in shop.world, so that the model and the database can be compared.
 * Amounts in the model are whole hundredths, while the procedures get plain amounts. An action
 * that finds nothing to work on returns false before it changes anything; a mismatch is thrown as
 * a Difference or caught by check.
 */
#include "client/retail/bill/BillPosting.h"
#include "client/retail/checkout/OpenPayments.h"
#include "client/retail/checkout/Receipts.h"
#include "client/shell/CodeNumbers.h"
#include "tests/client/world/Shop.h"

namespace {

// Onto the card of a customer, with a little present, or some of it back.
bool topUp(Shop &shop, Dice &dice)
{
    Till &till = *dice.oneOf(shop.tills);
    const QString card = way::cards.value(way::storedValue);
    // Money paid in is a multiple of 10, so the present of a tenth is a whole number: 120 brings
    // 12. Money taken back is negative and brings no present.
    const int money = dice.oneIn(4) ? -dice.upTo(200) : 10 * dice.upTo(20), present = money > 0 ? money / 10 : 0;
    Values values = till.context();
    values.set({ { u"djbh"_s, nextNumber(till.session, u"LCZ"_s) }, { u"CardCode"_s, card }, { u"CashMoney"_s, money },
        { u"GiveMoney"_s, present }, { u"username"_s, till.session.user().name }, { u"Remark"_s, u"充值"_s },
        { u"IsNo_ZongDian"_s, u"是"_s } });
    // Both procedures get the same values, the same new number included, and one transaction makes
    // them stand or fall together.
    till.database.transaction([&] {
        till.database.callDeclared(u"SPC_ZD_Update_Card_ChuZhi"_s, values);
        till.database.callDeclared(u"SBP_ls_Card_ChongZhi"_s, values);
    });
    shop.world.takeCash(hundredths(money));
    // The card gains the present too, the cash doesn't: for 120 paid in, cash rises by 12000
    // hundredths and the card by 13200.
    shop.world.move(u"card "_s + card, hundredths(money + present));
    return true;
}

// Of a purchase on credit.
bool payDebt(Shop &shop, Dice &dice)
{
    // Pointers into the world's own list, because the purchase drawn is changed in place below.
    QList<Purchase *> owing;
    for (Purchase &purchase : shop.world.purchases)
        if (purchase.paid.value(way::credit) > 0)
            owing += &purchase;
    if (owing.isEmpty())
        return false;
    Purchase &purchase = *dice.oneOf(owing);
    // Taking the entry out, not just reading it, keeps this purchase from being drawn as owing
    // again.
    const qint64 debt = purchase.paid.take(way::credit);
    Till &till = *dice.oneOf(shop.tills);
    const Rows cleared = till.database.callDeclared(u"clear_debt"_s,
        { { u"lshh"_s, purchase.bill }, { u"qianzhje"_s, amount(debt) }, { u"username"_s, till.session.user().name } });
    if (!cleared.first().value(0).toBool())
        throw Difference{ u"the debt of %1 isn't %2"_s.arg(purchase.receipt).arg(amount(debt)) };
    // Added, not assigned, since part of the purchase may have been paid in cash already.
    purchase.paid[way::cash] += debt;
    shop.world.takeCash(debt);
    shop.world.move(u"customer "_s + purchase.customer, -debt);
    return true;
}

// Some documents of a partner, whole or in part, into a book.
bool settle(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);

    // Without papers an empty one is used, whose empty owner ends the action just below.
    const Paper &one = shop.world.papers.isEmpty() ? Paper() : dice.oneOf(shop.world.papers);
    if (one.owner.isEmpty())
        return false;
    // The owner's prefix decides between customer and supplier, and with it the series and the
    // type of the settlement.
    const bool isCustomer = one.owner.startsWith(u"owed by"_s);
    const Values who{ { u"client"_s, office.session.clientId() }, { u"djbs"_s, isCustomer ? u"XSJ"_s : u"JHJ"_s },
        { u"partner"_s, one.partner } };
    office.database.run(
        u"select offer_to_settle(:client, :djbs, (select dwbh from mchk where danwbh = :partner))"_s, who);
    Dataset offered(office.database);
    offered.open(u"select * from tmp_dj_jsmx where clientid = :client order by RowID"_s, who);
    offered.setTarget(u"tmp_dj_jsmx"_s, { u"RowID"_s });
    qint64 settled = 0, letGo = 0, listed = 0;
    offered.eachRow([&] {
        const qint64 rest = hundredths(offered.number(u"hsje") - offered.number(u"yisfje"));
        listed += rest;
        if (dice.oneIn(2))
            return;
        // Either the whole rest or about a third, cut down to whole units: 10000 hundredths give
        // 10000 / 300 = 33, so 3300. A rest under 300 gives 0.
        const qint64 part = dice.oneIn(2) ? rest : rest / 300 * 100;
        settled += part;
        // A rest of 80 with a part of 0 is let go entirely, while a rest of 250 with a part of 0
        // stays open. The sign is kept, so negative rests work alike.
        letGo += std::abs(rest - part) < 100 ? rest - part : 0; // nobody asks for the last cents
        offered.set({ { u"jieqing"_s, 1 }, { u"cysyfk"_s, amount(part) }, { u"sjsz"_s, amount(part) } });
        offered.post();
    });
    // Rows that were passed over count in listed as well, so it is the partner's whole open
    // balance. It has to be compared before the world books this settlement.
    check(u"open documents of "_s + one.partner, shop.world.things.value(one.owner), listed);
    office.database.run(u"select spread_settlement(:client, :djbs || '草')"_s, who);
    const QString book = dice.oneOf(QStringList{ way::cash, way::bank, way::prepaid });
    // The book is found by its name, so the names in way must match jsfsmch; otherwise no row gets
    // its jsfsid.
    office.database.run(
        u"update tmp_jsmxk set jsfsid = z.jsfsid from zhbuzl z where clientid = :client and z.jsfsmch = :book"_s,
        { { u"client"_s, office.session.clientId() }, { u"book"_s, book } });
    Values settlement = office.session.context();
    settlement.set({ { u"djlx"_s, isCustomer ? u"240"_s : u"140"_s }, { u"djbs"_s, who.value(u"djbs") } });
    const QString number = office.database.callDeclared(u"SBP_js_dj"_s, settlement).first().text(u"djbh_new");
    // The working rows are kept per client, and would otherwise still be there when this office
    // settles again.
    office.database.run(u"delete from tmp_jsmxk where clientid = :client"_s, who);
    const Settled done{ .number = number, .owner = one.owner, .book = book, .money = settled, .letGo = letGo };
    shop.world.settle(done);
    shop.world.settlements += done;
    return true;
}

// Undoes a settlement by booking it once more with both amounts negated, so the balances return to
// where they were.
bool takeBackSettlement(Shop &shop, Dice &dice)
{
    if (shop.world.settlements.isEmpty())
        return false;
    // A copy, because its signs are turned while the list still holds the original.
    Settled settled = dice.oneOf(shop.world.settlements);
    const QString series = settled.number.first(3);
    dice.oneOf(shop.offices)
        ->database.run(u"select SBP_jsd_ch(next_number(:series), :number, :series)"_s,
            { { u"series"_s, series }, { u"number"_s, settled.number } });
    settled.money = -settled.money;
    settled.letGo = -settled.letGo;
    shop.world.settle(settled);
    // Once taken back, a settlement must not be drawn a second time.
    shop.world.settlements.removeIf([&](const Settled &each) { return each.number == settled.number; });
    return true;
}

// In advance, and back again.
bool prepay(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    const bool isCustomer = dice.oneIn(2);
    const int money = dice.oneIn(3) ? -dice.upTo(300) : dice.upTo(500);
    const QString partner = isCustomer ? u"02010001"_s : u"01010001"_s;
    const Rows found
        = office.database.run(u"select dwbh, dwmch from mchk where danwbh = :code"_s, { { u"code"_s, partner } });
    Values values = found.first().values();
    values.set({ { u"yfklx"_s, isCustomer ? u"销售预付款"_s : u"采购预付款"_s }, { u"jsfsbh"_s, u"101"_s },
        { u"yfkczje"_s, money }, { u"username"_s, office.session.user().name } });
    office.database.call(u"SBP_dwyfkls"_s, values);
    // The advance grows by money on either side, but cash follows the direction: 200 from a
    // customer adds 20000 hundredths, 200 to a supplier takes them away. Negative money turns both
    // around.
    shop.world.move(way::cash, hundredths(isCustomer ? money : -money));
    shop.world.move((isCustomer ? u"paid ahead by "_s : u"paid ahead to "_s) + partner, hundredths(money));
    return true;
}

// Moves nothing in the world, so later checks expect the same balances as before the closing.
bool closeMonth(Shop &shop, Dice &dice)
{
    Office &office = *dice.oneOf(shop.offices);
    // Year and month are cut out by position, so the text must begin with four digits of year, a
    // separator and two of month.
    const QString today = office.session.today();
    office.database.callDeclared(u"ymjz_proc"_s,
        { { u"jzrq"_s, today }, { u"nian"_s, today.first(4) }, { u"yue"_s, today.sliced(5, 2) },
            { u"beizhu"_s, QString() }, { u"on_rq"_s, u"是"_s } });
    return true;
}

// The till asks what became of the payments by phone that it has left open.
void askOn(Shop &shop, Till &till)
{
    Receipts receipts(nullptr, till.session, till.settings, {});
    OpenPayments payments(nullptr, till.session, till.settings, receipts);
    // No one sits at this till, so questions are refused and messages dropped.
    payments.mayAsk = [] { return false; };
    payments.say = [](const QString &) {};
    payments.look();
    // Waiting runs the event loop, which lets answers arrive while receipts and payments are still
    // alive. The query selects no columns, as only the presence of rows counts.
    if (!QTest::qWaitFor([&] {
            return shop.own.shop.database()
                .run(u"select from open_mobile_orders where ktid = :till and todo in ('再问', '退回')"_s,
                    { { u"till"_s, till.settings.tillId } })
                .isEmpty();
        }))
        throw Difference{ u"nobody decides what became of the payments by phone"_s };
}

// Who was paying by phone has paid by now, or never will. The cashier books his bill, or gives the money back.
bool waitForPhones(Shop &shop, Dice &dice)
{
    shop.provider.mood = Provider::Ready;
    // Makes the waiting orders 11 minutes older instead of letting the test wait that long.
    shop.own.shop.database().run(
        u"update DAT_MobilePayOrder set CreateDateTime = CreateDateTime - interval '11 minutes' "
        "where state = '待付'"_s);
    for (const std::unique_ptr<Till> &till : shop.tills) {
        // Orders still to be asked about or refunded are dealt with first, so the loop meets only
        // those left for the cashier.
        askOn(shop, *till);
        for (const Rows::Row order : till->database.run(
                 u"select * from open_mobile_orders where ktid = :till"_s, { { u"till"_s, till->settings.tillId } })) {
            const QString serial = order.text(u"lshh");
            // Negative amounts are always booked. Others are booked half the time, but never for
            // the bill now open at the till, whose money is given back.
            if (order.number(u"money") < 0 || (serial != till->head.serial() && dice.oneIn(2))) {
                PayableBill bill(till->database, serial);
                BillPosting(till->session, bill).postPrepared();
                // Taken out of the map and then called, so what was put off for this bill happens
                // once.
                shop.unpaid.take(serial)();
            } else {
                till->database.call(u"give_back_mobile_order"_s, { { u"order_sn"_s, order.text(u"order_sn") } });
            }
        }
        // Giving back can leave refunds to carry out; they must be through before the provider's
        // money is compared.
        askOn(shop, *till);
    }
    check(u"money at the provider"_s, shop.provider.held(), shop.world.things.value(way::phone));
    return true;
}

} // namespace

// The functions are local to this file, so other code reaches them through this table.
const QList<Kind> money{ { "top up", 2, topUp }, { "pay a debt", 1, payDebt }, { "settle", 3, settle },
    { "take back a settlement", 1, takeBackSettlement }, { "prepay", 1, prepay }, { "close the month", 1, closeMonth },
    { "wait for phones", 2, waitForPhones } };
