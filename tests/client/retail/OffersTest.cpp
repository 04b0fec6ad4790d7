#include "client/shell/Login.h"
#include "platform/data/Rounding.h"
#include "tests/client/retail/OpenTill.h"

// What the shop offers, whatever way the goods come onto a bill and leave it again.
class OffersTest : public QObject, OpenTill
{
    Q_OBJECT

    double paid() const { return till->lines().totals().paid; }
    void offer(int kind, const QString &article, const QString &terms) // price, quantity, gifts, amount, rate
    {
        shop.database().run(u"insert into cuxfahz (cxfabh, cxfamch, youxj) values ('CX%1', '促销', %1) "
                            "on conflict do nothing"_s.arg(kind));
        shop.database().run(uR"(
            insert into cuxfamx (cxfabh, plh, youxj, cxksrq, cxkssj, cxjsrq, cxjssj, spid, spbh, spmch, cxjg, cxshl, zengpshl, cxje, cxkoul)
            select 'CX%1', (select count(*) from cuxfamx), %1, '2000-01-01', '00:00:00', '2099-12-31', '23:59:59', spid, spbh, spmch, %3
            from spkfk where spbh = '%2')"_s.arg(kind)
                                .arg(article, terms));
    }
    void buyThree(int kind, const QString &article, const QString &terms)
    {
        if (kind == MemberLimit) {
            shop.database().run(u"insert into %1, 3, spid from spkfk where spbh = '%2'"_s.arg(terms, article));
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
        } else {
            offer(kind, article, terms);
        }
        scan(article);
        press(u"Up"_s);
        type(u"3"_s);
        press(u"Return"_s);
    }
    // The customer hears what that changes.
    void takeOut(int row, const QString &told = {})
    {
        std::optional<Answer> changes;
        if (!told.isEmpty())
            changes.emplace(told);
        till->lines().rows().moveTo(row);
        till->lines().remove();
        QTest::qWait(20);
    }
    void bringBack(const QString &article, int pieces) // without a receipt
    {
        storePassword(
            shop.database(), value(u"select ZhyID from S_Info_ZhiYuan where LoginName = 'zrn'"_s), u"secret"_s);
        scan(article);
        till->lines().rows().moveTo(0);
        till->lines().rows().set(u"shl", -pieces);
        LeaveToReturn supervisor;
        for (Answer *const answer : { &supervisor.asks, &supervisor.yes, &supervisor.allows })
            answer->mustBeAsked = false; // once is enough
        till->lines().store();
    }
    void suspend()
    {
        const Answer remark(u"零售挂账备注"_s);
        press(u"F10"_s);
    }
    void recall()
    {
        const Answer list(u"零售挂账单提取"_s);
        press(u"F10"_s);
    }

private slots:
    void initTestCase()
    {
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        for (const QString &name : { u"启用商品促销"_s, u"启用会员限购商品"_s, u"会员按天数设置限购商品数量"_s })
            setUp(name, u"是"_s);
        ini.set(u"界面控制"_s, u"零售收款零售价低于成本价提示"_s, u"否"_s);
        open();
    }
    void cleanup()
    {
        till->lines().removeAll();
        till->forgetCustomer();
        for (const QString &table : { u"cuxfahz"_s, u"cuxfamx"_s, u"hyxgspmx"_s, u"hyxgspcs"_s, u"Promotion_hyxg"_s,
                 u"Retail_Promotion_hyxgspsl"_s })
            shop.database().run(u"delete from "_s + table);
    }

    // The offer leaves no price to the cashier. What she has typed doesn't stand in the way of the money.
    void priceOfAnOffer()
    {
        offer(7, u"01020003"_s, u"6.8, 2, 0, 1.6, 100"_s);
        for (const bool isBelow : { false, true }) {
            scan(u"01020003"_s);
            scan(u"01020003"_s);
            {
                const Answer fixed(u"不能修改单价或打折"_s);
                press(u"Up, Tab"_s);
                if (isBelow)
                    till->findChild<QWidget *>(u"dj"_s)->setFocus();
                type(u"4"_s);
                press(u"Return"_s);
                QTest::qWait(20);
            }
            payCash();
            QCOMPARE(till->lines().totals().count, 0);
        }
    }

    // The card is shown when all is scanned. Of the first article two pieces are cheap and the third gets a line of its
    // own; the prices of the others change all the same, also one that the cashier has made.
    void cardAfterwards()
    {
        shop.database().run(u"insert into Promotion_hyxg (cxts, cxshl, cxjg, spid) "
                            "select 30, 2, 10, spid from spkfk where spbh = '01020005'"_s);
        {
            const Answer forMembers(u"非会员不能享受限购价"_s);
            scan(u"01020005"_s);
            QTest::qWait(20);
        }
        {
            const Answer forMembers(u"非会员不能享受限购价"_s);
            press(u"Up"_s);
            type(u"3"_s);
            press(u"Return"_s);
            QTest::qWait(20);
        }
        scan(u"01020003"_s);
        press(u"Up, Tab"_s);
        type(u"6.6"_s);
        press(u"Return"_s);
        scan(u"01020011"_s);
        QCOMPARE(paid(), 3 * 11.5 + 6.6 + 12.6);
        for (const QString &card : { u"6WWW00001"_s, u"6WWW00002"_s }) { // nobody was without one in between
            const Answer refresh(u"请问是否刷新会员价？"_s), done(u"价格刷新完成"_s);
            press(u"F3"_s);
            scan(card);
            QTest::qWait(20);
            QTRY_COMPARE(paid(), 2 * 10 + 11.5 + 6.5 + 12.0);
        }
    }

    // Three pieces in one line, in three, and in four of which one goes back.
    void sameHoweverScanned_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<QString>("terms");
        QTest::addColumn<double>("pays");
        QTest::newRow("for some days") << 1 << u"5, 0, 0, 0, 100"_s << 15.0;
        QTest::newRow("up to four") << 2 << u"5, 4, 0, 0, 100"_s << 15.0;
        QTest::newRow("two bring a gift") << 3 << u"6, 2, 1, 0, 100"_s << 18.0;
        QTest::newRow("two save 1.60") << 7 << u"6.8, 2, 0, 1.6, 100"_s << 2 * 6 + 6.8;
        QTest::newRow("every second at half price") << 8 << u"6.8, 0, 0, 0, 100"_s << 2 * 6.8 + 3.4;
        QTest::newRow("from two on at 50 %") << 95 << u"6.8, 2, 0, 0, 50"_s << 3 * 3.4;
        QTest::newRow("four a day for members") << 96
                                                << u"hyxgspmx (cxksrq, cxjsrq, xgshl, cxjg, spid) "
                                                   "select '2000-01-01', '2099-12-31', 4"_s
                                                << 9.0;
        QTest::newRow("four a week for members")
            << 96 << u"Promotion_hyxg (cxts, cxshl, cxjg, spid) select 7, 4"_s << 9.0;
    }
    void sameHoweverScanned()
    {
        QFETCH(int, kind);
        QFETCH(QString, terms);
        QFETCH(double, pays);
        const QString article = u"01020003"_s;
        buyThree(kind, article, terms);
        QCOMPARE(paid(), pays);
        till->lines().removeAll();

        for (int i = 0; i < 3; ++i)
            scan(article);
        QCOMPARE(paid(), pays);
        scan(article);
        takeOut(0, kind == BuyAndGet ? u"赠品少了 0.5 件"_s : kind == BuyAndSave ? u"现为 18.80 元"_s : QString());
        QCOMPARE(paid(), pays);
    }

    // One piece is free for 28 yuan. Without them it costs what it always does.
    void giftForAnAmount()
    {
        offer(5, u"01040007"_s, u"0, 0, 0, 28, 100"_s);
        scan(u"01020009"_s);
        {
            const Answer gift(u"是/否赠品"_s, u"Tab, Return"_s);
            scan(u"01040007"_s);
        }
        QCOMPARE(paid(), 28.0);
        QCOMPARE(till->lines().totals().listed, 28.0);
        press(u"Up"_s);
        type(u"2"_s);
        press(u"Return"_s);
        QCOMPARE(paid(), 28 + 11.8);
        scan(u"01040007"_s);
        QCOMPARE(paid(), 28 + 2 * 11.8);
        takeOut(0, u"原为 23.60 元（满送促销价），现为 35.40 元"_s);
        QCOMPARE(paid(), 3 * 11.8);
    }

    // What costs nothing for a reason costs something again without it, though the cashier has said that it is a
    // present.
    void freeForAReason_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<QString>("terms");
        QTest::newRow("two save all that they cost") << 7 << u"6.8, 2, 0, 13.6, 100"_s;
        QTest::newRow("one a day for members") << 96
                                               << u"hyxgspmx (cxksrq, cxjsrq, xgshl, cxjg, spid) "
                                                  "select '2000-01-01', '2099-12-31', 1, 0, spid from spkfk "
                                                  "where spbh = '01020003'"_s;
    }
    void freeForAReason()
    {
        QFETCH(int, kind);
        QFETCH(QString, terms);
        Answer present(u"是/否赠品"_s, u"Tab, Return"_s);
        if (kind == MemberLimit) {
            shop.database().run(u"insert into "_s + terms);
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
        } else {
            shop.database().run(u"alter table cuxfamx disable trigger keep_offer"_s); // an older one
            offer(kind, u"01020003"_s, terms);
            shop.database().run(u"alter table cuxfamx enable trigger keep_offer"_s);
            scan(u"01020003"_s);
        }
        scan(u"01020003"_s);
        QCOMPARE(paid(), 0.0);
        if (kind == MemberLimit)
            press(u"Ctrl+F3"_s);
        else
            takeOut(0, u"现为 6.80 元"_s);
        QCOMPARE(paid(), 6.8);
    }

    // The prices stay when a card is shown, and so does the gift: as long as the rest earns it.
    void giftBesideKeptPrices()
    {
        offer(5, u"01040007"_s, u"1, 0, 0, 6.6, 100"_s);
        scan(u"01020003"_s);
        scan(u"01040007"_s);
        {
            const Answer refresh(u"请问是否刷新会员价？"_s, u"Esc"_s);
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
        }
        QCOMPARE(paid(), 7.8);
        takeOut(0, u"原为 1.00 元（满送促销价），现为 11.80 元"_s);
        QCOMPARE(paid(), 11.8);
    }

    // A gift belongs to all doses together.
    void dosesWithAGift()
    {
        offer(3, u"01020003"_s, u"6.8, 2, 1, 0, 100"_s);
        scan(u"01020003"_s);
        for (const auto &[doses, pieces] : { std::pair(3, 4.5), { 4, 6.0 }, { 1, 1.0 } }) {
            {
                const Answer copies(u"填写购买份数"_s, [&, doses = doses] {
                    type(QString::number(doses));
                    press(u"Return"_s);
                });
                Answer fewer(u"的赠品少了 2 件"_s); // one may be in his bag
                fewer.mustBeAsked = doses == 1;
                press(u"Ctrl+F5"_s);
                QTest::qWait(20);
            }
            QCOMPARE(number(u"select sum(shl) from tmp_pos_mxls"_s), pieces);
            QCOMPARE(paid(), doses * 6.8);
        }
    }

    // Two bundles of a paid and a free article: one is taken apart, the other keeps its price. Another piece costs what
    // it does alone, also beyond what one customer may have of an offer.
    void bundles()
    {
        offer(4, u"01020001"_s, u"15, 1, 0, 0, 100"_s);
        offer(4, u"01020003"_s, u"0, 1, 0, 0, 100"_s);
        offer(2, u"01020001"_s, u"14, 0, 0, 0, 100"_s);
        for (int i = 0; i < 2; ++i) {
            const Answer bundle(u"捆绑促销"_s), gift(u"是/否赠品"_s, u"Tab, Return"_s);
            press(u"Ctrl+K"_s);
        }
        QCOMPARE(paid(), 30.0);
        for (const auto &[pieces, pays] : { std::pair(2, 30 + 16.8), { 1, 30.0 } }) {
            till->lines().rows().moveTo(0);
            till->lines().rows().set(u"shl", pieces);
            till->lines().store();
            QCOMPARE(paid(), pays);
        }
        takeOut(0, u"原为 0.00 元（捆绑促销价），现为 6.80 元"_s);
        QCOMPARE(paid(), 15 + 6.8);
        takeOut(0);
        QCOMPARE(paid(), 15.0);
        takeOut(0, u"现为 6.80 元"_s);
        QCOMPARE(paid(), 6.8);
    }

    // Two come back without a receipt and may have been free with another article. She takes one of them along again:
    // nobody asks whether it is a present, and without the others it costs what it always does.
    void swapped()
    {
        offer(4, u"01020001"_s, u"15, 1, 0, 0, 100"_s);
        offer(4, u"01020003"_s, u"0, 1, 0, 0, 100"_s);
        bringBack(u"01020003"_s, 2);
        scan(u"01020003"_s);
        QCOMPARE(
            value(u"select string_agg(shl || ' ' || sshje, ', ' order by plh) from tmp_pos_mxls where spid <> ''"_s),
            u"-2 0.00, 1 0.00"_s);
        takeOut(0, u"现为 6.80 元"_s);
        QCOMPARE(paid(), 6.8);
    }

    // What a large bill has made cheaper brings no more when it comes back.
    void largeBillComesBack()
    {
        setUp(u"启用满一定金额优惠促销"_s, u"是"_s);
        shop.database().run(u"insert into Retail_Promotion_MeetMoney (youxj, PromotionName, MeetMoney, SubtractMoney) "
                            "values (1, '满100减10', 100, 10)"_s);
        const double inTheDrawer = book(u"现金"_s);
        for (int i = 0; i < 6; ++i)
            scan(u"01020001"_s);
        payCash();
        QCOMPARE(book(u"现金"_s), inTheDrawer + 100.8 - 10);
        bringBack(u"01020001"_s, 6);
        payCash();
        QCOMPARE(book(u"现金"_s), inTheDrawer);

        setUp(u"满一定金额优惠特价商品不参与促销"_s,
            u"是"_s); // 112 yuan of it leave 5.60 to pay, which is less than the rebate
        shop.database().run(u"update spkfk set is_tjsp = '是' where spbh = '01020009'"_s);
        bringBack(u"01020009"_s, 4);
        for (int i = 0; i < 7; ++i)
            scan(u"01020001"_s);
        payCash();
        QCOMPARE(book(u"现金"_s), inTheDrawer);
        QCOMPARE(faults(), QString());
        setUp(u"启用满一定金额优惠促销"_s, u"否"_s);
        shop.database().run(u"update spkfk set is_tjsp = '否' where spbh = '01020009'"_s);
    }

    // As members pay it, unless the cashier knows that he has paid the whole price.
    void comesBackAtTheListPrice()
    {
        bringBack(u"01020003"_s, 1);
        QCOMPARE(paid(), -6.5);
        press(u"Up, Tab"_s);
        type(u"6.8"_s);
        const LeaveToReturn forMore;
        press(u"Return"_s);
        QCOMPARE(paid(), -6.8);
    }

    // It brought as little as the other one cost, and a supervisor allowed that. Then the other one is left here.
    void comesBackForMoreThanAllowed()
    {
        scan(u"01020003"_s);
        press(u"Up, Tab"_s);
        type(u"1"_s);
        press(u"Return"_s);
        scan(u"01020011"_s);
        scan(u"01020003"_s);
        till->lines().rows().moveTo(2);
        till->lines().rows().set(u"shl", -1);
        {
            const LeaveToReturn forOneYuan;
            till->lines().store();
        }
        QCOMPARE(paid(), 12.6);
        takeOut(0);
        QCOMPARE(paid(), 6.1);
        const Answer lacks(u"你没有退货权限"_s), leaves(u"高级口令认证"_s, u"Esc"_s), no(u"口令验证失败"_s);
        press(u"F12"_s);
    }

    // Two of three cost a member 3 yuan, the third 6.50: typed as one line, or scanned before he shows his card. When
    // some go back, the others are the cheap ones.
    void someAreCheap()
    {
        shop.database().run(u"insert into hyxgspmx (spid, cxksrq, cxjsrq, xgshl, cxjg) "
                            "select spid, '2000-01-01', '2099-12-31', 2, 3 from spkfk where spbh = '01020003'"_s);
        const auto typeThree = [this] {
            scan(u"01020003"_s);
            press(u"Up"_s);
            type(u"3"_s);
            press(u"Return"_s);
        };
        const QString asLines
            = u"select string_agg(shl || ' ' || sshje, ', ' order by plh) from tmp_pos_mxls where spid <> ''"_s;
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        {
            const Answer tooMany(u"超出限购数量"_s);
            typeThree();
            QTest::qWait(20);
        }
        QCOMPARE(value(asLines), u"2 6.00, 1 6.50"_s);
        takeOut(0);
        QCOMPARE(paid(), 3.0);
        till->lines().removeAll();
        till->forgetCustomer();

        typeThree();
        QCOMPARE(paid(), 3 * 6.8);
        {
            const Answer refresh(u"请问是否刷新会员价？"_s), done(u"超出限购数量，将恢复原价!\n\n价格刷新完成"_s);
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
            QTest::qWait(20);
        }
        QCOMPARE(value(asLines), u"2 6.00, 1 6.50"_s);
        payCash();
        QCOMPARE(number(u"select xsshl from hyxgspcs"_s), 2.0);
        QCOMPARE(faults(), QString());
    }

    // The manager changes something at his desk. It counts from the next scan on, and then for all that is on the bill.
    void changedMeanwhile_data()
    {
        QTest::addColumn<QString>("change");
        QTest::addColumn<double>("pays"); // for two of 6.80
        QTest::newRow("a promotion") << u"insert into cuxfamx (cxfabh, plh, youxj, spid, cxjg, cxshl) "
                                        "select 'CX2', 1, 2, spid, 5, 9 from spkfk where spbh = '01020003'"_s
                                     << 10.0;
        QTest::newRow("a list price") << u"update spkfk set lshj = 7 where spbh = '01020003'"_s << 14.0;
        QTest::newRow("a switch") << u"update gsetup set shurz = '否' where shezmc = '启用商品促销'"_s << 13.6;
    }
    void changedMeanwhile()
    {
        QFETCH(QString, change);
        QFETCH(double, pays);
        if (change.contains(u"否"))
            offer(2, u"01020003"_s, u"5, 9, 0, 0, 100"_s);
        scan(u"01020003"_s);
        Database manager(shop.connection());
        manager.runScript(change.toUtf8());
        {
            const Answer told(u"请告诉顾客：\n对乙酰氨基酚片 原为 %1 元，现为 %2 元"_s.arg(
                change.contains(u"否") ? u"10.00"_s : u"13.60"_s, QString::number(pays, 'f', 2)));
            scan(u"01020003"_s);
            QTest::qWait(20);
        }
        QCOMPARE(paid(), pays);
        manager.runScript("update spkfk set lshj = 6.8 where spbh = '01020003';"
                          "update gsetup set shurz = '是' where shezmc = '启用商品促销'");
    }

    // The customer has the gift in her bag when the manager ends its offer.
    void giftEnds_data()
    {
        QTest::addColumn<bool>("goesOn");
        QTest::addColumn<QString>("told");
        QTest::newRow("at the checkout") << false << u"赠品有变化，本单原有 3 件商品，现有 2 件"_s;
        QTest::newRow("between two scans") << true << u"的赠品少了 1 件"_s;
    }
    void giftEnds()
    {
        offer(3, u"01020003"_s, u"6.8, 2, 1, 0, 100"_s);
        scan(u"01020003"_s);
        scan(u"01020003"_s);
        Database manager(shop.connection());
        manager.run(u"delete from cuxfamx"_s);
        QFETCH(bool, goesOn);
        QFETCH(QString, told);
        {
            const Answer gone(told);
            goesOn ? scan(u"01020001"_s) : press(u"F12"_s);
            QTest::qWait(20);
        }
        if (goesOn)
            takeOut(2);
        payCash();
        QCOMPARE(number(u"select sshje from retmast order by lshh desc limit 1"_s), 13.6);
    }

    // The customer doesn't want it: it stays on the shelf.
    void giftNotWanted()
    {
        offer(3, u"01020003"_s, u"6.8, 2, 1, 0, 100"_s);
        const double left = stock(u"01020003"_s);
        scan(u"01020003"_s);
        scan(u"01020003"_s);
        takeOut(2);
        {
            const Answer discount(u"零售整单折扣"_s, u"9, 0, Return, Return"_s), done(u"整单打折完成!"_s);
            press(u"F7"_s);
            QTest::qWait(20);
        }
        suspend();
        recall();
        payCash();
        QCOMPARE(stock(u"01020003"_s), left - 2);
    }

    // While a bill waits, an offer ends, a card is blocked and another bill uses up what members get for less.
    void recalled()
    {
        offer(1, u"01020001"_s, u"10, 0, 0, 0, 100"_s);
        shop.database().run(u"insert into hyxgspmx (spid, cxksrq, cxjsrq, xgshl, cxjg) "
                            "select spid, '2000-01-01', '2099-12-31', 1, 3 from spkfk where spbh = '01020003'"_s);
        const auto buyLimited = [this] {
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
            scan(u"01020003"_s);
        };
        buyLimited();
        scan(u"01020001"_s);
        QCOMPARE(paid(), 13.0);
        suspend();
        buyLimited();
        QCOMPARE(paid(), 3.0);
        payCash();
        shop.database().run(u"update cuxfamx set cxjsrq = '2021-01-01'"_s);
        shop.database().run(u"update spkfk set lshj = 17 where spbh = '01020001'"_s);
        {
            const Answer used(u"超出限购数量，将恢复原价!\n\n价格有变化，本单原为 13.00 元，现为 23.50 元"_s);
            recall();
            QTest::qWait(20);
        }
        QCOMPARE(paid(), 17 + 6.5);
        suspend();
        shop.database().run(u"update Base_Info_Card set IsNo_blocked = '是' where CardCode = '6WWW00001'"_s);
        {
            const Answer blocked(u"已停用或挂失"_s), dearer(u"本单原为 23.50 元，现为 23.80 元"_s);
            recall();
            QTest::qWait(20);
        }
        QCOMPARE(paid(), 17 + 6.8);
        shop.database().run(u"update Base_Info_Card set IsNo_blocked = '否'"_s);
        shop.database().run(u"update spkfk set lshj = 16.8 where spbh = '01020001'"_s);
    }

    // She has had her cheap piece, and brings it back while the next one lies on the counter.
    void cheapPieceCameBack()
    {
        shop.database().run(u"insert into hyxgspmx (spid, cxksrq, cxjsrq, xgshl, cxjg) "
                            "select spid, '2000-01-01', '2099-12-31', 1, 3 from spkfk where spbh = '01020003'"_s);
        const auto buy = [this] {
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
            scan(u"01020003"_s);
        };
        buy();
        payCash();
        {
            const Answer used(u"超出限购数量"_s);
            buy();
            QTest::qWait(20);
        }
        QCOMPARE(paid(), 6.5);
        shop.database().run(u"update hyxgspcs set xsshl = 0"_s);
        {
            const Answer cheaper(u"本单原为 6.50 元，现为 3.00 元"_s);
            press(u"F12"_s);
        }
        payCash();
        QCOMPARE(number(u"select sshje from retmast order by lshh desc limit 1"_s), 3.0);
    }

    // Three doses of what brings a gift for two, and of what a member gets cheaply once; then one again.
    void severalDoses()
    {
        offer(3, u"01020001"_s, u"16, 2, 1, 0, 100"_s);
        shop.database().run(u"insert into hyxgspmx (spid, cxksrq, cxjsrq, xgshl, cxjg) "
                            "select spid, '2000-01-01', '2099-12-31', 1, 3 from spkfk where spbh = '01020003'"_s);
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        scan(u"01020001"_s);
        scan(u"01020003"_s);
        const auto take = [](const QString &doses) {
            const Answer copies(u"填写购买份数"_s, [&doses] {
                press(u"Ctrl+A"_s);
                type(doses);
                press(u"Return"_s);
            });
            press(u"Ctrl+F5"_s);
        };
        {
            const Answer tooMany(u"超出限购数量"_s);
            take(u"3"_s);
            QTest::qWait(20);
        }
        QCOMPARE(paid(), 3 * 16 + 3 + 2 * 6.5);
        QCOMPARE(till->lines().totals().quantity, 7.5); // with the gifts
        {
            const Answer told(u"的赠品少了 1.5 件，请核对\n\n价格有变化，请告诉顾客：\n布洛芬缓释胶囊 原为 16.00 元"_s);
            take(u"1"_s);
            QTest::qWait(20);
        }
        QCOMPARE(paid(), 16.8 + 3);
        QCOMPARE(till->lines().totals().quantity, 2.0);
    }

    // One piece a day for 5 yuan, also where two of them save something.
    void limitBesideAnotherOffer()
    {
        offer(7, u"01020003"_s, u"6.8, 2, 0, 1.6, 100"_s);
        shop.database().run(u"insert into hyxgspmx (spid, cxksrq, cxjsrq, xgshl, cxjg) "
                            "select spid, '2000-01-01', '2099-12-31', 1, 5 from spkfk where spbh = '01020003'"_s);
        const auto buy = [this] {
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
            scan(u"01020003"_s);
            return paid();
        };
        QCOMPARE(buy(), 5.0);
        payCash();
        const Answer used(u"超出限购数量"_s);
        QCOMPARE(buy(), 6.5);
        QTest::qWait(20);
    }

    // Of two at 6.80 and 3.40 a discount lowers one, whether they were scanned or typed as one line.
    void discountOfTheWholeBill()
    {
        offer(8, u"01020003"_s, u"6.8, 0, 0, 0, 100"_s);
        for (const bool isTyped : { false, true }) {
            scan(u"01020003"_s);
            if (isTyped) {
                press(u"Up"_s);
                type(u"2"_s);
                press(u"Return"_s);
            } else {
                scan(u"01020003"_s);
            }
            const Answer discount(u"零售整单折扣"_s, u"8, 0, Return, Return"_s), done(u"整单打折完成!"_s);
            press(u"F7"_s);
            QTest::qWait(20);
            QCOMPARE(paid(), 5.44 + 3.4);
            till->lines().removeAll();
        }
    }

    // The shop gives it away for less than it has paid, so the order of the scans doesn't matter.
    void rewardBelowCost()
    {
        offer(5, u"01040007"_s, u"1, 0, 0, 28, 100"_s);
        ini.set(u"界面控制"_s, u"零售收款零售价低于成本价拦截"_s, u"是"_s);
        open();
        for (const QStringList &order :
            { QStringList{ u"01020009"_s, u"01040007"_s }, { u"01040007"_s, u"01020009"_s } }) {
            for (const QString &article : order)
                scan(article);
            QCOMPARE(paid(), 29.0);
            till->lines().removeAll();
        }
        ini.set(u"界面控制"_s, u"零售收款零售价低于成本价拦截"_s, u"否"_s);
        open();
    }

    // Herbs cost less as long as a prescription of the doctor is on the bill.
    void doctorLeaves()
    {
        const QString herb = value(u"select spbh from spkfk join spkfjc using (spid) "
                                   "where gsp_yshshx = '中药' and kcshl > 100 order by lshj desc limit 1"_s);
        const double listed = number(u"select lshj from spkfk where spbh = '%1'"_s.arg(herb));
        shop.database().run(u"update Base_Info_YiShi set koul = 80"_s);
        shop.database().run(u"insert into GSP_ChuFang_hz (djbh, is_zx, yshname) "
                            "select 'CFD2', '否', YshName from Base_Info_YiShi limit 1"_s);
        shop.database().run(u"insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl, hshj) "
                            "select 'CFD2', 1, spid, 1, lshj from spkfk where spbh = '01010001'"_s);
        {
            const Answer list(u"处方药录入"_s, u"Return"_s);
            press(u"Ctrl+L"_s);
        }
        const double prescribed = paid();
        scan(herb);
        QCOMPARE(paid(), prescribed + rounded(listed * 0.8));
        takeOut(0, u"（医师促销价）"_s);
        QCOMPARE(paid(), rounded(listed));
        shop.database().run(u"update GSP_ChuFang_mx set shl = 99999 where djbh = 'CFD2'"_s);
        {
            const Answer list(u"处方药录入"_s, u"Return, Esc"_s), tooMany(u"数量"_s);
            press(u"Ctrl+L"_s);
        }
        {
            const Answer copies(u"填写购买份数"_s, u"2, Return"_s);
            press(u"Ctrl+F5"_s);
        }
        QCOMPARE(paid(), rounded(2 * listed));
        shop.database().run(u"delete from GSP_ChuFang_hz where djbh = 'CFD2'"_s);
    }

    void cardTakenOffAfterWaiting()
    {
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        scan(u"01020003"_s);
        suspend();
        recall();
        QCOMPARE(paid(), 6.5);
        press(u"Ctrl+F3"_s);
        QCOMPARE(paid(), 6.8);
    }

    // The cashier looks at the discount of an article and changes nothing.
    void discountThatIsNone()
    {
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        scan(u"01020003"_s);
        {
            const Answer discount(u"单品折扣"_s, u"Return, Return"_s);
            press(u"F8"_s);
        }
        QCOMPARE(paid(), 6.5);
        press(u"Ctrl+F3"_s);
        QCOMPARE(paid(), 6.8);
    }

    void dosesThatWaited()
    {
        scan(u"01020003"_s);
        {
            const Answer copies(u"填写购买份数"_s, [] {
                type(u"2"_s);
                press(u"Return"_s);
            });
            press(u"Ctrl+F5"_s);
        }
        suspend();
        recall();
        payCash();
        QCOMPARE(value(u"select concat_ws(' ', sshje, copys) from retmast order by lshh desc limit 1"_s), u"13.6 2"_s);
    }

    // It has the member's price, also when the doctor has named none, and sells nothing else.
    void prescription()
    {
        shop.database().run(u"insert into GSP_ChuFang_hz (djbh, is_zx) values ('CFD1', '否')"_s);
        shop.database().run(u"insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl, hshj) "
                            "select 'CFD1', 1, spid, 2, 0 from spkfk where spbh = '01010001'"_s);
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        {
            const Answer list(u"处方药录入"_s, u"Return"_s);
            press(u"Ctrl+L"_s);
        }
        QCOMPARE(paid(), 2 * 12.2);
        {
            const Answer another(u"此处方药必须凭医师处方购买"_s);
            scan(u"01010002"_s);
            QTest::qWait(20);
        }
        takeOut(0);
        QCOMPARE(till->head().row().text(u"chfdjbh"), QString());
    }

    // The member's phone has paid the low price; then her husband uses the card at the other till.
    void paidBeforeTheLimit()
    {
        shop.database().run(u"insert into hyxgspmx (spid, cxksrq, cxjsrq, xgshl, cxjg) "
                            "select spid, '2000-01-01', '2099-12-31', 1, 3 from spkfk where spbh = '01020003'"_s);
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        scan(u"01020003"_s);
        shop.database().run(u"update tmp_pos_mast set sshje = 3 where lshh = '%1'"_s.arg(till->head().serial()));
        shop.database().run(u"select hear_mobile_order((open_mobile_order('%1', 3, '收钱吧')).order_sn, '已付')"_s.arg(
            till->head().serial()));
        shop.database().run(
            u"insert into hyxgspcs (cardid, spid, rq, xsshl) select CardID, spid, '%1', 1 "
            "from Base_Info_Card, spkfk where CardCode = '6WWW00001' and spbh = '01020003'"_s.arg(session.today()));
        shop.database().run(
            u"insert into S_ConfigPay_shouqianba (clientid, shouqianba_store_sn) values ('%1', '3000')"_s.arg(
                session.clientId()));
        const Answer checkout(u"收款结帐"_s, u"2, Return, Return, Return"_s);
        press(u"F12"_s);
        QCOMPARE(number(u"select sshje from retmast order by lshh desc limit 1"_s), 3.0);
    }

    // Somebody has taken a piece of the batch when the customer shows his card. Every line stays.
    void batchShrinksBeforeTheCard()
    {
        const QString article = u"01020001"_s;
        makeBatchesSmall(article, 4);
        for (int i = 0; i < 4; ++i)
            scan(article);
        shop.database().run(uR"(
            update Store_pihao_pici b set shl = b.shl + case when b.GuidPiCi = l.GuidPiCi then -1 else 1 end
            from tmp_pos_mxls l
            where l.plh = 1 and b.spid = l.spid and b.GuidPiCi in (l.GuidPiCi, (
                select max(o.GuidPiCi) from Store_pihao_pici o where o.spid = l.spid and o.GuidPiCi <> l.GuidPiCi)))"_s);
        {
            const Answer refresh(u"请问是否刷新会员价？"_s), done(u"价格刷新完成"_s);
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
            QTest::qWait(20);
        }
        QCOMPARE(till->lines().totals().quantity, 4.0);
        QCOMPARE(value(u"select count(distinct GuidPiCi) from tmp_pos_mxls where spid <> ''"_s), u"2"_s);
    }

    // Three that cost the same in one line and in three, when no batch has more than two left.
    void fromSeveralBatches_data() { sameHoweverScanned_data(); }
    void fromSeveralBatches()
    {
        QFETCH(int, kind);
        QFETCH(QString, terms);
        QFETCH(double, pays);
        const QString article = u"01020003"_s;
        setUp(u"允许零售负库存"_s, u"否"_s);
        makeBatchesSmall(article, 2);
        buyThree(kind, article, terms);
        QCOMPARE(paid(), pays);
        const double left = stock(article), gifts = kind == 3 ? 1.5 : 0; // for three
        payCash();
        QCOMPARE(stock(article), left - 3 - gifts);
        QCOMPARE(
            value(
                u"select string_agg(distinct sshje || '', ' ') from retmast where lshh = (select max(lshh) from retmast)"_s)
                .toDouble(),
            pays);
        QCOMPARE(number(u"select count(*) from Store_pihao_pici where shl < 0"_s), 0.0);
        QCOMPARE(faults(), QString());
        setUp(u"允许零售负库存"_s, u"是"_s);
    }

    // Listed at 6.80, for members at 6.50, for the golden ones at 6: on the members' day nobody pays more than always.
    void memberLevels_data()
    {
        QTest::addColumn<QString>("card");
        QTest::addColumn<double>("always");
        QTest::addColumn<double>("onTheirDay"); // 10 % off
        QTest::newRow("golden") << u"6WWW00013"_s << 6.0 << 6.0;
        QTest::newRow("ordinary") << u"6WWW00001"_s << 6.5 << 6.12;
    }
    void memberLevels()
    {
        QFETCH(QString, card);
        for (const QString &name : { u"启用会员等级对应等级会员价"_s, u"会员日折扣价高于会员价使用会员价"_s })
            setUp(name, u"是"_s);
        shop.database().run(u"update spkfk set huiytj3 = 6 where spbh = '01020003'"_s);
        press(u"F3"_s);
        scan(card);
        scan(u"01020003"_s);
        QTEST(paid(), "always");
        setUp(u"启用商品打折"_s, u"是"_s);
        setUp(u"会员日全场折扣扣率"_s, u"90"_s);
        shop.database().run(u"insert into cuxhyr (youxj, hyr) select 1, %1"_s.arg(session.now().date().day()));
        till->lines().removeAll();
        open();
        press(u"F3"_s);
        scan(card);
        scan(u"01020003"_s);
        QTEST(paid(), "onTheirDay");
        setUp(u"启用商品打折"_s, u"否"_s);
        shop.database().run(u"delete from cuxhyr"_s);
    }

    // Two are left, which bring a third one, or which are earned three times.
    void lastPieces_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<QString>("terms");
        QTest::addColumn<double>("pays");
        QTest::newRow("without a gift") << 3 << u"5, 2, 1, 0, 100"_s << 10.0;
        QTest::newRow("two rewards") << 5 << u"1, 0, 0, 5, 100"_s << 16.8 + 2;
    }
    void lastPieces()
    {
        QFETCH(int, kind);
        QFETCH(QString, terms);
        QFETCH(double, pays);
        const QString article = u"01020005"_s;
        if (const double more = stock(article) - 2; more > 0) {
            scan(article);
            press(u"Up"_s);
            type(QString::number(more));
            press(u"Return"_s);
            payCash();
        }
        setUp(u"允许零售负库存"_s, u"否"_s);
        offer(kind, article, terms);
        if (kind == SpendAndGet) {
            scan(u"01020001"_s);
            scan(article);
        } else {
            const Answer noMore(u"只够再送 0"_s);
            scan(article);
            scan(article);
            QTest::qWait(20);
        }
        QCOMPARE(paid(), pays);
        till->lines().removeAll();
        setUp(u"允许零售负库存"_s, u"是"_s);
    }
};

QTEST_MAIN(OffersTest)
#include "OffersTest.moc"
