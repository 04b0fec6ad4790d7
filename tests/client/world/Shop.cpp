/*
 * Sets up a shop with two tills, a slip station and two offices on a test database, and holds it
 * against a second reckoning kept in world. The constructor brings the database into a known
 * state, then copies stock and balances into world and records there the prices and offers it
 * enters. After that, books reads what the database says and difference compares the two, while
 * brokenBooks and wrongCosts look into the database more closely. Where the program itself picks a
 * shelf or opens a pack, openPacks and takeAnywhere let world follow the books. Money and pieces
 * are whole hundredths here, so 250 is 2.50.
 */
#include "tests/client/world/Shop.h"

#include "client/retail/bill/BillPosting.h"
#include "client/retail/checkout/MobilePayment.h"
#include "client/retail/checkout/PayWay.h"
#include "client/stock/Stock.h"

// The members build on one another: settings and definition go into head, and all three go with
// counter into lines. The hooks in counter answer at once, as nobody sits at the screen. Some of
// them capture this, so a till must stay where it was made, which is why the shop holds its tills
// by pointer.
Till::Till(const Connection &shop, const QString &folder, const QString &name, const RetailProfile &profile)
    : database(shop)
    , cashier(database, folder, name)
    , profile(profile)
    , settings(named(readTillSettings(session, profile), name))
    , definition(session, profile.type)
    , counter{ .hint = [](const QString &) {},
        .warn =
            [this](const QString &text) {
                // The warning begins with the article's name, up to the first space. Several
                // articles may share a name, so the lowest number is taken and kept in leftOut.
                if (text.contains(u"已从单据中去掉"_s))
                    leftOut = cashier.value(
                        u"select min(spbh) from spkfk where spmch = '%1'"_s.arg(text.section(u' ', 0, 0)));
            },
        .ask = [](const QString &) { return true; },
        .mayDo = [](const QString &) { return true; },
        .allowsDiscount = [this](const QString &) { return maySellForLess; },
        .mayReturn = [this](const Returned &) { return mayReturn; },
        .show = [](QStringView, const QString &) {} }
    , head(session, settings, definition)
    , lines(session, profile, settings, definition, head, counter)
{
    head.begin();
    lines.open();
}

// Works on its own copy, so that each till goes by the name it was given and not by what was read
// for the profile.
TillSettings Till::named(TillSettings settings, const QString &name)
{
    settings.tillId = name;
    return settings;
}

// Forgets everything about the last customer. Whatever take brings back has to be cleared here
// too, or it would pass on to the next one.
void Till::next()
{
    basket.clear();
    agreed.clear();
    bundled.clear();
    card.clear();
    prescription = {};
    lines.open();
}

// The counterpart to next: it replaces the same five things, but leaves the lines as they are.
void Till::take(const PutAside &goods)
{
    basket = goods.basket;
    agreed = goods.agreed;
    bundled = goods.bundled;
    card = goods.card;
    prescription = goods.prescription;
}

// Ways holds hundredths under the name of each way to pay. The tenders are chosen one by one and
// settled together, and only then does money move by phone. If that is refused, the exception
// leaves before post, so the bill isn't posted.
void Till::settle(PayableBill &bill, Tenders &tenders, const Things &ways)
{
    BillPosting posting(session, bill);
    for (auto way = ways.cbegin(); way != ways.cend(); ++way) {
        const Rows method = database.run(u"select * from zhbuzl where jsfsmch = :way"_s, { { u"way"_s, way.key() } });
        // The pay way has to arrive at the same amount by itself before it is entered as a tender.
        if (way.key() == way::phone)
            check(u"taken by phone"_s, way.value(),
                hundredths(makePayWay(method.first(), { nullptr, session, bill, {} })->take(amount(way.value()))));
        tenders.choose(method.first().text(u"jsfsid"), amount(way.value()));
        bill.tenders.set(u"qianzhrxm", bill.head.text(u"CardName"));
        const QString code = way::cards.value(way.key());
        const Rows card
            = database.run(u"select CardID from Base_Info_Card where CardCode = :code"_s, { { u"code"_s, code } });
        // Points are written as hundredths: 12.50 paid with points enters 1250 in jifen. Any other
        // card gets 0.
        if (!card.isEmpty())
            bill.tenders.set({ { u"cardid"_s, card.first().text(u"CardID") },
                { u"jifen"_s, way.key() == way::points ? way.value() : 0 } });
    }
    tenders.settle();
    // No phone or an amount of zero skips this. A refund comes as a negative amount and goes the
    // same way.
    if (const qint64 money = ways.value(way::phone)) {
        posting.prepare(tenders);
        payByPhone(bill, amount(money));
    }
    posting.post(tenders);
}

// Nobody waits at the till: what isn't known at once is asked for later.
void Till::payByPhone(const PayableBill &bill, double money)
{
    // Below zero it is a refund, which needs the order that paid for the sale being returned. An
    // order without a number hasn't been sent yet and so counts as unknown from the start.
    MobilePayment payment(session, bill.serial(), money, money < 0 ? paidOrder(session, bill.refundedSale) : QString());
    bool isHeard = false, isUnknown = payment.order().number.isEmpty();
    payment.onHeard = [&](const PaymentGateway::Heard &heard) {
        isHeard = true;
        isUnknown = heard.isUnknown;
    };
    // Runs the event loop until onHeard has been called. The flag is reset as it is read, so a
    // second listen waits for a new answer instead of taking the old one. Silence ends the whole
    // life as a Difference; it isn't counted as a refusal.
    const auto listen = [&] {
        if (!QTest::qWaitFor([&] { return std::exchange(isHeard, false); }))
            throw Difference{ u"nothing is heard of the payment by phone"_s };
    };
    // Asking first keeps a bill from being paid twice: if the order is known after all, isUnknown
    // turns false and nothing is sent again.
    if (payment.order().state == u"待付") { // from an earlier try
        payment.ask();
        listen();
    }
    // Reached with a new order, or with an earlier one that the provider doesn't know. An order
    // already paid passes by both branches.
    if (isUnknown) {
        money < 0 ? payment.giveBack() : payment.pay(u"134567890123456789"_s);
        listen();
    }
    // Any other state, including one that is still waiting, is a refusal. The life goes on and the
    // bill can be tried again.
    if (payment.order().state != u"已付")
        throw Refused(u"支付失败,请重新支付!"_s);
}

// Adds the till and the user's team to what the session already knows.
Values Till::context() const
{
    Values context = session.context();
    context.set({ { u"ktid"_s, settings.tillId }, { u"bzname"_s, session.user().team } });
    return context;
}

Office::Office(const Connection &shop, const QString &user, const QString &department)
    : database(shop)
    , session(database, ini, user)
{
    // The user must be among the staff of the test database, as the first row is taken without
    // asking whether there is one.
    const Rows found = database.run(u"select * from S_Info_ZhiYuan where ZhyName = :user"_s, { { u"user"_s, user } });
    User clerk;
    clerk.id = found.first().text(u"ZhyID");
    clerk.name = user;
    clerk.level = u"总部"_s;
    clerk.department = department;
    session.setUser(clerk);
}

// Either saves now or keeps the paper open while other things happen in the shop. An office holds
// one unsaved paper at most: while one is waiting, the next is saved at once and no dice are
// thrown. What save captures must still be there after this call, since it may run much later.
void Office::finish(Dice &dice, const std::function<void()> &save)
{
    if (this->save || dice.oneIn(2))
        return save();
    this->save = save;
}

// Moves the dates in rq and jzrq back by some days in every public table, with ordinary triggers
// silenced. Each date moves in two passes. Going straight from 2024-05-02 to 2024-05-01 could meet
// a row that still holds the earlier date and break a unique key. With a minus in front the new
// dates can't meet the old ones, and the second pass removes it once all have moved. Text that
// isn't a plain date is left alone.
static const QString growOlder = uR"(
    create function grow_older(days integer) returns void
    language plpgsql set session_replication_role = replica as $$
    declare
        at record;
    begin
        for at in select format('%I', table_name) as place, column_name as dated
                  from information_schema.columns join information_schema.tables using (table_schema, table_name)
                  where table_schema = 'public' and table_type = 'BASE TABLE' and column_name in ('rq', 'jzrq') loop
            execute format($q$update %1$s set %2$s = '-' || to_char(cast(%2$s as date) - %3$s, 'yyyy-mm-dd')
                              where %2$s ~ '^\d{4}-\d\d-\d\d$'$q$, at.place, at.dated, days); -- some are unique
            execute format($q$update %1$s set %2$s = substr(%2$s, 2) where %2$s like '-%%'$q$, at.place, at.dated);
        end loop;
    end $$)"_s;

// As if the shop had begun with this mark. Goods and partners are those of the head office.
static const QString founded = uR"(
    set session_replication_role = replica;
    alter table Chain_Info_FenDian disable trigger keep_used_branch_marks;
    do $$
    declare
        place record;
    begin
        for place in select table_name from information_schema.columns join information_schema.tables using (table_schema, table_name)
                     where table_schema = 'public' and table_type = 'BASE TABLE' and column_name = 'fdbs' and table_name not in ('spkfk', 'mchk', 'chain_info_fendian') loop
            execute format('update %I set fdbs = %L where fdbs = %L', place.table_name, '%1', 'WWW');
        end loop;
    end $$;
    update Chain_Info_FenDian set fdbs = '%1', fdmch = '%1店', IsNo_ZongDian = case '%1' when 'WWW' then '是' else '否' end;
    update splsk set plh = 'Z' || '%1' || substr(plh, 5);
    alter table Chain_Info_FenDian enable trigger keep_used_branch_marks;
    reset session_replication_role;
    insert into Chain_Info_FenDian (fdID, fdbs, fdmch, IsNo_ZongDian)
    values ('FD4', '%2', '%2店', case '%2' when 'WWW' then '是' else '否' end))"_s;

// The order matters: the marks are changed first, settings, goods and prices follow, books are
// copied into world once the stock is as it should be, and offers come last because they are
// reckoned from the price tags.
Shop::Shop(const QString &mark)
    : m_mark(mark)
{
    own.shop.loadInvariants();
    // Both marks go in with one call to arg. Whichever of them is WWW becomes the head office. The
    // script resets the replication role before it adds the other shop, so that row meets the
    // usual triggers.
    own.shop.database().runScript(founded.arg(mark, otherStore()).toUtf8());
    own.shop.database().run(growOlder);
    registerStock(modules);
    AtTheTill manager(own.shop.database(), own.folder.path());
    manager.setUp(u"允许零售负库存"_s, u"否"_s); // nobody can sell what he hasn't got
    manager.setUp(u"支付服务地址"_s, provider.address());
    // The comparison serves as index: false puts LSA at 0, true puts LSB at 1.
    for (const QString &name : { u"LSA"_s, u"LSB"_s })
        tills[name == u"LSB"] = std::make_unique<Till>(own.shop.connection(), own.folder.path(), name);

    // The row is found by client id, and each till has its own, so one row for the shop wouldn't
    // do.
    for (const std::unique_ptr<Till> &till : tills)
        till->database.run(u"insert into S_ConfigPay_shouqianba (clientid, shouqianba_store_sn) values (:id, '3000')"_s,
            { { u"id"_s, till->session.clientId() } });

    manager.setUp(u"会员按天数设置限购商品数量"_s, u"是"_s);
    manager.setUp(u"启用零售价最低折扣率拦截"_s, u"是"_s);
    station = std::make_unique<Till>(own.shop.connection(), own.folder.path(), u"HJA"_s, slipProfile);
    offices = { std::make_unique<Office>(own.shop.connection(), u"陆子安"_s, u"采购部"_s),
        std::make_unique<Office>(own.shop.connection(), u"周瑞宁"_s, u"销售部"_s) };

    own.shop.database().run(u"insert into lsdtxb (duifbsh, duifbh, duifname) values ('DF4', 'W04', '城北店')"_s);

    for (const QString &article : { u"01020001"_s, u"01020003"_s, u"01020005"_s, u"01020011"_s })
        manager.makeBatchesSmall(article, 4);
    own.shop.database().run(u"alter table spkfk disable trigger keep_stocked_goods"_s); // as if it had always been so
    // Article numbers ending in 1 or 3 are costed batch by batch. Their batches start with the
    // cost of the shelf they lie on, so that the sum over the batches agrees with the shelf's
    // worth, as wrongCosts demands.
    own.shop.database().run(uR"(
        with singly as (update spkfk set chbjs = '个别计价' where spbh like '%1' or spbh like '%3' returning spid)
        update Store_pihao_pici b set gebjj = s.chbdj from singly, hwsp s where s.spid = singly.spid and (s.hw, s.spid) = (b.hw, b.spid))"_s);
    own.shop.database().run(u"update spkfk set dw = '克'"_s); // half of it is sold, too
    // With "always" the trigger also fires under the replica role, where a plainly enabled one
    // would stay silent.
    own.shop.database().run(u"alter table spkfk enable always trigger keep_stocked_goods"_s);
    // From here on world goes its own way. Any later change to stock or balances has to be made in
    // both, or difference will report it.
    world.things = books();
    own.shop.database().run(u"update spkfk set lshj = 2, huiytj = 2 where spbh in ('03010002', '03010017')"_s);
    // The sort puts numbers from 99 upwards first, because false comes before true, so the limit
    // of twelve can't cut off the loose pieces 990001 and 990002. An article found by both halves
    // does no harm, as tags are kept by number. Where there is no price for members, the ordinary
    // one stands in.
    const Rows goods = own.shop.database().run(uR"(
        (select spbh, lshj, case when is_hysp = '是' and huiytj > 0 then huiytj else lshj end as huiytj, gsp_yshshx, isno_pchfxs from spkfk g
        where chflx not in ('处方药') and gsp_yshshx = '普通药品' and is_tjsp <> '是'
          and (spbh in ('990001', '990002') or exists (select from hwsp h where (h.spid, h.hw) = (g.spid, 'HWI00000001') and hwshl > 0))
        order by spbh < '99', spbh limit 12)
        union all select spbh, lshj, case when is_hysp = '是' and huiytj > 0 then huiytj else lshj end, gsp_yshshx, isno_pchfxs
        from spkfk where spbh in ('01010001', '01010005', '03010002', '03010017'))"_s);
    for (const Rows::Row each : goods) {
        PriceTag tag{ hundredths(each.number(u"lshj")), hundredths(each.number(u"huiytj")) };
        tag.isHerb = each.text(u"gsp_yshshx") == u"中药";
        tag.needsPrescription = each.isYes(u"isno_pchfxs");
        world.tags[each.text(u"spbh")] = tag;
    }
    manager.setUp(u"启用商品促销"_s, u"是"_s);
    manager.setUp(u"会员日全场折扣扣率"_s, QString::number(memberDayRate));
    own.shop.database().run(u"insert into cuxhyr (youxj, hyr) select 2, generate_series(1, 7)"_s);
    own.shop.database().run(
        u"insert into Retail_Promotion_MeetMoney (youxj, PromotionCode, PromotionName, MeetMoney, SubtractMoney) "
        "values (1, 'M', '满百', 100, 10)"_s);
    for (auto each = way::rates.cbegin(); each != way::rates.cend(); ++each)
        own.shop.database().run(
            u"update Base_Info_Card set koul = %1 where CardCode = '%2'"_s.arg(each.value()).arg(each.key()));
    // Needs the tags filled above, since promise works out the offered price from the tag's own.
    for (auto each = promoted.cbegin(); each != promoted.cend(); ++each)
        promise(each.key(), each->first());
    for (const InBundle &part : bundle)
        own.shop.database().run(
            u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl) "
            "select 'KB', right(spbh, 2)::int, spid, 4, %1, %2 from spkfk where spbh = '%3'"_s.arg(amount(part.price))
                .arg(amount(part.pieces))
                .arg(part.article));
    manager.setUp(u"启用会员限购商品"_s, u"是"_s);
    // This offer and the next have tables of their own and no entry in promise, so the tag and the
    // row are set side by side. They have to say the same: the tag is what world reckons with, the
    // row is what the till reads.
    world.tags[u"01020004"_s].offer = Offer::OneCheapEachDay;
    own.shop.database().run(
        u"insert into hyxgspmx (spid, spbh, cxksrq, cxjsrq, xgshl, cxjg) "
        "select spid, spbh, '2000-01-01', '2999-12-31', 1, 10 from spkfk where spbh = '01020004'"_s);
    world.tags[u"01020005"_s].offer = Offer::TwoCheapForMembers;
    own.shop.database().run(u"insert into Promotion_hyxg (spid, spbh, cxts, cxshl, cxjg) "
                            "select spid, spbh, 1000, 2, 10 from spkfk where spbh = '01020005'"_s);
}

// Puts an article under one offer, in its tag and in the database alike. Apart from None, an offer
// needs an entry in schemes, whose five numbers fill youxj, cxshl, cxje, zengpshl and cxkoul in
// that order.
void Shop::promise(const QString &article, Offer offer, bool namesPrice)
{
    // Kind, pieces, money, gifts, rate
    const QMap<Offer, QString> schemes{ { Offer::TenPercentOff, u"1, 0, 0, 0, 100"_s },
        { Offer::FourCheaper, u"2, 4, 0, 0, 100"_s }, { Offer::ThreeSaveTwoYuan, u"7, 3, 2, 0, 100"_s },
        { Offer::EverySecondHalf, u"8, 0, 0, 0, 100"_s }, { Offer::TenPercentFromThree, u"95, 3, 0, 0, 90"_s },
        { Offer::TwoBringOne, u"3, 2, 0, 1, 100"_s }, { Offer::OneYuanForEachSixty, u"5, 0, 60, 0, 100"_s } };
    PriceTag &tag = world.tags[article];
    tag.offer = offer;
    // At a price of 2500 the first two offers name 2250, whatever namesPrice says.
    // TenPercentFromThree works by its rate and names 0. The others repeat the price of 2500, or
    // name 0 if namesPrice is false.
    tag.offered = offer == Offer::TenPercentOff || offer == Offer::FourCheaper       ? percent(tag.price, 90)
        : offer == Offer::None || offer == Offer::TenPercentFromThree || !namesPrice ? 0
                                                                                     : tag.price;
    // Here the price is what the customer adds, one yuan, and it overrides both results above.
    if (offer == Offer::OneYuanForEachSixty)
        tag.offered = 100;
    // The old row goes first, so an article has one scheme under its CX number however often this
    // is called. With None nothing follows and the offer is over.
    own.shop.database().run(u"delete from cuxfamx where cxfabh = 'CX%1'"_s.arg(article));
    if (offer != Offer::None)
        own.shop.database().run(
            u"insert into cuxfamx (cxfabh, plh, spid, cxksrq, cxkssj, cxjsrq, cxjssj, cxjg, youxj, cxshl, cxje, "
            u"zengpshl, cxkoul) "
            "select 'CX' || spbh, 1, spid, '2000-01-01', '00:00:01', '2999-12-31', '23:59:59', %1, %2 from spkfk "
            "where spbh = '%3'"_s.arg(amount(tag.offered))
                .arg(schemes.value(offer), article));
}

bool Shop::isPayingByPhone() { return !own.shop.database().run(u"select from open_mobile_orders limit 1"_s).isEmpty(); }

// Reads stock and balances into one map. Goods are kept under shelf, article and batch with spaces
// between, and other methods here take these keys apart again: part 1 is the article, and
// everything from part 2 on is the batch.
Things Shop::books()
{
    Things books;
    const Rows rows = own.shop.database().run(uR"(
        select concat_ws(' ', hw, spbh, pihao) as what, sum(shl) as amount
        from batches_left join spkfk using (spid) group by 1
        union all select jsfsmch, bqye from zhbuzl where jsfsbh in ('101', '102', '104')
        union all select 'in the drawers', sum(sshje) from takings_by_tender where jsfsid = (select jsfsid from zhbuzl where jsfsbh = '101')
        union all select 'card ' || CardCode, ye from Base_Info_Card
        union all select 'points ' || CardCode, jifen from Base_Info_Card
        union all select 'customer ' || qianzhrxm, sum(qianzhje) from qianzhz group by 1
        union all select 'owed by ' || danwbh, yshye from mchk
        union all select 'owed to ' || danwbh, yfye from mchk
        union all select 'paid ahead by ' || danwbh, xsyfkye from mchk
        union all select 'paid ahead to ' || danwbh, cgyfkye from mchk)"_s);
    // Nothing is entered for zero, so an emptied shelf looks the same as one that was never used.
    for (const Rows::Row row : rows)
        if (const qint64 amount = hundredths(row.number(u"amount")))
            books[row.text(u"what")] = amount;
    return books;
}

// Counts by world, not by the database. Expired batches and those on shelf HWI00001001 are left
// out.
qint64 Shop::onShelves(const QString &article) const
{
    qint64 pieces = 0;
    for (auto each = world.things.cbegin(); each != world.things.cend(); ++each)
        if (each.key().section(u' ', 1, 1) == article && !each.key().startsWith(u"HWI00001001"_s)
            && !world.isExpired(each.key()))
            pieces += each.value();
    return pieces;
}

// A pack that isn't there any more lies beside the others, in pieces.
void Shop::openPacks()
{
    // Packs missing from the books are taken as opened, so packs that were sold must have left
    // world before this is called.
    const Things books = this->books();
    for (const auto &[pack, units, pieces] :
        { std::tuple(u"01020001"_s, u"990001"_s, 20), { u"01020003"_s, u"990002"_s, 12 } })
        for (const QString &shelf : world.things.keys())
            if (const qint64 gone = world.things.value(shelf) - books.value(shelf);
                shelf.section(u' ', 1, 1) == pack && gone > 0) {
                // One pack of 01020001 gone is 100 here. It leaves its shelf, and 100 * 20 = 2000,
                // or 20 pieces of 990001, arrive on HWI00001000 under the same batch.
                world.move(shelf, -gone);
                world.move(onShelf(u"HWI00001000"_s, units, shelf.section(u' ', 2)), gone * pieces);
            }
}

// From whichever shelf it was.
void Shop::takeAnywhere(const QString &article, qint64 pieces)
{
    // World can't know which shelf the program chose, so it takes that from the books and checks
    // only the total.
    const Things books = this->books();
    for (const QString &shelf : world.things.keys() + books.keys())
        if (shelf.section(u' ', 1, 1) == article && shelf.startsWith(u"HWI"_s)) {
            // A shelf known to both sides comes up twice in the loop. The second time world
            // already agrees, gone is 0 and nothing is counted again.
            const qint64 gone = world.things.value(shelf) - books.value(shelf);
            world.move(shelf, -gone);
            pieces -= gone;
        }
    // If 300 should have left and the books lost only 200, 100 remain here and the check throws.
    check(u"pieces of %1 that came from nowhere"_s.arg(article), 0, pieces);
}

// Half a piece may cost half a cent, and somebody has to take it.
void Shop::takeHalfCents(const Things &books)
{
    // For owners in halved, world follows the books by up to two cents. A wider gap is left as it
    // is, for difference to report.
    for (const QString &owner : std::as_const(world.halved))
        if (const qint64 more = books.value(owner) - world.things.value(owner); std::abs(more) <= 2)
            world.move(owner, more);
}

QString Shop::difference()
{
    // Needs no database: a line with less than nothing open has had more taken from it than it
    // held. An open of -100 is reported as one piece.
    QString text;
    for (const Paper &paper : std::as_const(world.papers))
        for (const Line &line : paper.lines)
            for (const qint64 open : line.open())
                if (open < 0)
                    text += u"\n    %1: %2 pieces of %3 taken twice"_s.arg(paper.number)
                                .arg(amount(-open))
                                .arg(line.article);
    const Things books = this->books();
    // Has to come before the comparison, or a shared half cent would be reported as a difference.
    takeHalfCents(books);
    if (books == world.things)
        return text;
    // First is what world says, second what the books say. A key that only one side has counts as
    // 0 on the other, so goods that vanished or appeared are reported as well.
    QMap<QString, std::pair<qint64, qint64>> both;
    for (auto each = books.cbegin(); each != books.cend(); ++each)
        both[each.key()].second = each.value();
    for (auto each = world.things.cbegin(); each != world.things.cend(); ++each)
        both[each.key()].first = each.value();
    for (auto each = both.cbegin(); each != both.cend(); ++each)
        if (each->first != each->second)
            text += u"\n    %1: there %2, in the books %3"_s.arg(each.key())
                        .arg(amount(each->first))
                        .arg(amount(each->second));
    return text;
}

QString Shop::brokenBooks()
{
    QString text;
    for (const Rows::Row fault : own.shop.database().run(u"select * from broken()"_s))
        text += u"\n    "_s + fault.text(u"rule") + u": "_s + fault.text(u"what");
    return text;
}

// What is left of a delivery costs what was agreed on, wherever it lies by now.
QString Shop::wrongCosts()
{
    // Prices is sorted by price, so with several lines for one article the first and last keys are
    // the lowest and highest price agreed on. Joined articles are left out and aren't checked
    // below.
    QMap<QString, Prices> agreed; // by document and article
    for (const Paper &paper : std::as_const(world.papers))
        for (const Line &line : paper.lines)
            if (paper.type == u"120" && !world.joined.contains(line.article))
                agreed[paper.number + u' ' + line.article].insert(line.agreed);
    // The batch's cost is scaled by hshj / dj of its delivery line before it is compared: a cost
    // of 10 with dj 10 and hshj 11.30 counts as 11.30. Batches are traced by pici_from, so they
    // are found on whatever shelf they lie now.
    QString text;
    for (const Rows::Row left : own.shop.database().run(uR"(
            select concat_ws(' ', l.djbh, g.spbh) as delivery, b.hw, b.gebjj * l.hshj / l.dj as cost,
                   (select count(*) from ywmxk p where p.djbh like 'JH%' and p.GuidPiCi in (l.GuidPiCi, b.GuidPiCi)) as papers
            from ywmxk l join spkfk g using (spid) join Store_pihao_pici b on b.pici_from = l.GuidPiCi
            where l.djbh like 'JHA%' and b.shl > 0 and l.dj > 0
                -- A line of a count has one price for all batches of its number.
                and not exists (select from splsk k where (k.hw, k.spid) = (b.hw, b.spid) and k.djbh like 'CPD%'
                                group by k.djbh, k.dj_sn having count(*) > 1))"_s))
        if (const Prices prices = agreed.value(left.text(u"delivery")); !prices.isEmpty()) {
            // Each paper's amount is rounded to a cent. The last piece may bear it all.
            const qint64 cost = hundredths(left.number(u"cost")), rounding = 1 + left.integer(u"papers") / 2;
            // With four papers the allowance is 1 + 4 / 2 = 3 cents. If 10.00 to 10.50 was agreed
            // on, anything from 9.97 to 10.53 passes.
            if (cost < prices.firstKey() - rounding || cost > prices.lastKey() + rounding)
                text += u"\n    %1, what is left in %2 costs %3, agreed: %4 to %5"_s
                            .arg(left.text(u"delivery"), left.text(u"hw"))
                            .arg(amount(cost))
                            .arg(amount(prices.firstKey()))
                            .arg(amount(prices.lastKey()));
        }
    // Only for goods costed batch by batch. Each move of the article on that shelf allows half a
    // cent, so ten moves allow 0.05. Without any moves the two sums must be equal.
    for (const Rows::Row wrong : own.shop.database().run(uR"(
            select concat_ws(' ', g.spbh, s.hw, s.hwshl) as place, s.hwje, b.worth
            from hwsp s join spkfk g using (spid)
            join (select hw, spid, sum(shl * gebjj) as worth from Store_pihao_pici group by 1, 2) b using (hw, spid)
            where g.chbjs = '个别计价' and abs(s.hwje - b.worth) > 0.005 * (
                select count(*) from splsk k where (k.hw, k.spid) = (s.hw, s.spid)))"_s)) // each move is worth whole
                                                                                          // cents
        text += u"\n    %1: stock is worth %2, its batches %3"_s.arg(
            wrong.text(u"place"), wrong.text(u"hwje"), wrong.text(u"worth"));
    return text;
}

// Reckoned is what world expects and said is what the program shows, both in hundredths. A
// deviation as large as rounding still passes: with 1000 and a rounding of 1, 999 to 1001 is fine.
// Beyond that the exception ends the life at this step.
void check(const QString &what, qint64 reckoned, qint64 said, qint64 rounding)
{
    if (std::abs(said - reckoned) > rounding)
        throw Difference{ u"%1: should be %2, is %3"_s.arg(what).arg(amount(reckoned)).arg(amount(said)) };
}
