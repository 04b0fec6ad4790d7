/*
 * Sells at the till and takes goods back in the refund window, mostly by the keys a cashier would
 * press, then compares money, stock, points and papers in the shop's database. openRefunds closes
 * the till before it shows the window, and a test that sells again resets the window before it
 * calls open. bringBack leads through the choice of lines, the quantity and the checkout, always
 * for the latest sale. Offers are often deleted between sale and refund, so that the refund has to
 * go by what held at the sale. The tests share one shop and run in their order: papers needs the
 * refund that wholeSaleInParts leaves behind, and settings or rows that are not put back reach the
 * later ones.
 */
#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/SoldBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/refunds/Refunds.h"
#include "client/shell/Login.h"
#include "client/shell/Report.h"
#include "platform/data/CodePage.h"
#include "platform/reports/Pages.h"
#include "tests/client/retail/OpenTill.h"

#include <QRadioButton>

// What a customer brings back, and what he gets for it.
class RefundTest : public QObject, OpenTill
{
    Q_OBJECT

    std::unique_ptr<TFrmLs_pos_refund> window;

    // Keys go to the active window, so it has to be active before anything is typed. A failed
    // QVERIFY in a helper returns from the helper only; the test that called it goes on.
    void openRefunds()
    {
        till.reset();
        window = std::make_unique<TFrmLs_pos_refund>(session);
        window->resize(1170, 600);
        window->show();
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
    }

    // Lines of the last sale.
    void chooseLast(const QString &ticks = u"Space"_s)
    {
        // The last four characters of the slip's number are enough to find it. The highest lshh
        // marks the latest sale, and refunds are left out by djlx.
        window->setFocus();
        type(value(u"select right(xiaoph, 4) from retmast where djlx = '810' order by lshh desc limit 1"_s));
        press(u"Return"_s);
        // Has to stand ready before the Return that opens the list. The ticks say which lines come
        // back: Space for the first, Space, Down, Space for the first two, Alt+A for all that are
        // left.
        const Answer lines(u"零售退货选择"_s, ticks + u", Return"_s);
        press(u"Return"_s);
    }

    void payBack(const QStringList &ways)
    {
        // The row's id is pressed as the key of that way to pay, so the test doesn't depend on the
        // order of the ways. The last Return, after all of them, finishes the checkout.
        for (const QString &way : ways) {
            press(value(u"select RowID from tmp_pos_jels where jsfsmch = '%1' limit 1"_s.arg(way)));
            press(u"Return, Return"_s);
        }
        picture(QApplication::activeModalWidget(), u"refund-checkout"_s);
        press(u"Return"_s);
    }

    // Takes so many of the first ticked line back; the ways to pay are chosen one after the other.
    void bringBack(
        const QString &quantity, const QStringList &ways, const QString &ticks = u"Space"_s, bool leavesBox = true)
    {
        chooseLast(ticks);
        press(u"F2"_s);
        type(quantity);
        // Leaving the box must bring the line's amount up to date, price times quantity to the
        // cent. Without it the number is still being edited when Alt+R is pressed.
        if (leavesBox) {
            press(u"Return"_s);
            QVERIFY(
                number(u"select count(*) from temp_posRefundmxls where sshje = round(dj * %1, 2)"_s.arg(quantity)) > 0);
        }
        picture(window.get(), u"refund"_s);
        // Alt+R opens the checkout, so the answer is set up before it.
        const Answer checkout(u"收款结帐"_s, [&, this] { payBack(ways); });
        press(u"Alt+R"_s);
    }

    QString paidBack() // of the last sale
    {
        // Refunds after the latest sale, oldest first, with the sign turned: amounts of -16.80 and
        // -11.80 read as 16.8 11.8. trim_scale drops zeros at the end, which the expected texts
        // rely on.
        return value(u"select string_agg(trim_scale(-sshje) || '', ' ' order by lshh) from sold_bills "
                     "where djlx = '814' and lshh > (select max(lshh) from sold_bills where djlx = '810')"_s);
    }

    QString cards()
    {
        // Both cards in one text, in a fixed order, so that one comparison shows whether money and
        // points are as they were.
        return value(u"select string_agg(CardCode || ' ' || ye || ' ' || jifen, ', ' order by CardCode) "
                     "from Base_Info_Card where CardCode in ('7WWW00002', '6WWW00002')"_s);
    }
    QString cardId(const QString &code)
    {
        return value(u"select CardID from Base_Info_Card where CardCode = '%1'"_s.arg(code));
    }

private slots:
    void initTestCase()
    {
        // These settings must be in place before open. The port is a plain file, which papers
        // reads back.
        setUp(u"业务控制"_s, u"打印前提示"_s, u"否"_s);
        setUp(u"打印机"_s, u"端口"_s, folder.filePath(u"printer"_s));
        ini.set(u"界面控制"_s, u"零售收款零售价低于成本价提示"_s, u"否"_s);
        mayReturn();
        open();
    }

    // A sale with a rebate, paid with the money of one card, the points of another, and cash. It comes back in two
    // parts, which bring the same to the cent; then nothing is left of it.
    void wholeSaleInParts()
    {
        const QString before = cards();
        const double left = stock(u"01020001"_s), inTheDrawer = book(u"现金"_s);
        scan(u"01020001"_s);
        press(u"Up"_s);
        type(u"3"_s);
        press(u"Return"_s);
        till->store();
        {
            // Three at 16.80 are 50.40: 1.05 rebate, 20 from the card, 1 for 100 points and 28.35
            // in cash. The bill is posted directly instead of through the checkout window. Each
            // card is set right after the choose it belongs to.
            PayableBill bill(shop.database(), till->head().serial());
            Tenders tenders(bill.tenders, 50.4, 50.4);
            tenders.setRebate(1.05);
            tenders.choose(cardBook, 20);
            bill.tenders.set(u"cardid", cardId(u"7WWW00002"_s));
            tenders.choose(pointsBook, 1);
            bill.tenders.set({ { u"cardid"_s, cardId(u"6WWW00002"_s) }, { u"jifen"_s, 100 } });
            tenders.choose(cashBook, 28.35);
            tenders.settle();
            BillPosting(session, bill).post(tenders);
        }
        till->begin();
        QCOMPARE(book(u"现金"_s), inTheDrawer + 28.35);

        openRefunds();
        // One of three brings a third of 49.35, that is 16.45, which fits into the 20 yuan from
        // the card.
        bringBack(u"1"_s, { u"储值卡"_s });
        QCOMPARE(stock(u"01020001"_s), left - 2);
        chooseLast();
        {
            // Cash alone is refused, since the money has to go back the way it came. The second
            // try names all three ways: what is left of the card's 20 yuan, the points and the
            // cash.
            const Answer refused(u"要按原方式退回"_s), checkout(u"收款结帐"_s, [this] {
                payBack({ u"现金"_s });
                payBack({ u"储值卡"_s, u"积分兑现"_s, u"现金"_s });
            });
            press(u"Alt+R"_s);
        }
        QCOMPARE(stock(u"01020001"_s), left);
        QCOMPARE(cards(), before);
        QCOMPARE(book(u"现金"_s), inTheDrawer);
        QCOMPARE(faults(), QString());

        // No piece of the sale is left to come back, so the search must say that it found no
        // lines.
        type(value(u"select xiaoph from retmast where djlx = '810'"_s));
        press(u"Return"_s);
        const Answer nothing(u"记录数为零,请重新选择!"_s);
        press(u"Return"_s);
    }

    // Nobody takes a refund's paper or a copy for the receipt of a sale, whatever somebody has designed.
    void papers()
    {
        const QString sale = value(u"select max(xiaoph) from retmast where djlx = '810'"_s);
        // Reads the whole file anew at each call, so it shows the paper printed last.
        const auto printed = [this] { return fromCodePage(readFile(folder.filePath(u"printer"_s)).value()); };
        QVERIFY2(
            printed().contains(u"【退货】"_s) && printed().contains(u"原小票号："_s + sale), qPrintable(printed()));

        const TillSettings settings = readTillSettings(session, {});
        Report report = receiptReport(session, settings, lastBill(session, settings, u"814"_s));
        // A template with nothing but the article's name: completed has to add the heading, the
        // number of the original slip, the card's balance and the rebate taken back by itself,
        // without a problem in the layout.
        const ReportTemplate own
            = ReportTemplate::parse("report paper=80xroll\ndata height=5\ntext box=0,0,50,5 text=[spmch]");
        QStringList texts;
        const PrintedReport paper = layOut(report.completed(own), report.data);
        for (const PrintedItem &item : paper.pages.first().items)
            texts += item.text;
        QVERIFY2(texts.first().startsWith(u"【退货】\n原小票号："_s + sale + u"\n卡内余额：210.00 元"_s)
                && texts.contains(u"扣回优惠"),
            qPrintable(texts.join(u'|')));
        QCOMPARE(paper.problems, QStringList());

        // A copy of the sale's receipt, printed from the refund window. It must be marked as a
        // copy and mustn't mention a return, although the paper before it did.
        window->setFocus();
        press(u"Ctrl+A"_s);
        type(sale.right(4));
        press(u"Alt+D"_s);
        QVERIFY2(printed().contains(u"小票号："_s + sale) && printed().contains(u"【重复打印】")
                && !printed().contains(u"退货"),
            qPrintable(printed()));
    }

    // What is still in its box counts, when he pays and when he brings some of it back.
    void typedWithoutEnter()
    {
        window.reset();
        open();
        const double left = stock(u"01020001"_s);
        scan(u"01020001"_s);
        press(u"Up"_s);
        // No Return follows: payCash has to take the 3 from the box, or only one piece would leave
        // the stock.
        type(u"3"_s);
        payCash();
        QCOMPARE(stock(u"01020001"_s), left - 3);
        openRefunds();
        // With leavesBox false the 2 is still in its box when Alt+R is pressed. Two of three come
        // back, so the stock ends one short.
        bringBack(u"2"_s, { u"现金"_s }, u"Space"_s, false);
        QCOMPARE(stock(u"01020001"_s), left - 1);
        QCOMPARE(faults(), QString());
    }

    // By the keys that lead through every window.
    void foundByItsGoods()
    {
        window.reset();
        open();
        // Two sales of the same article, so that a search by goods finds lines of two slips.
        for (int customer = 0; customer < 2; ++customer) {
            scan(u"01020001"_s);
            payCash();
        }
        openRefunds();
        const auto focused = [] { return QApplication::focusWidget()->objectName(); };
        // The last radio button leads to the goods box. Part of a name and Return must put the
        // article's code there and move on to the search button; QTRY waits, as this needn't have
        // happened when press returns.
        window->findChildren<QRadioButton *>().last()->setFocus();
        press(u"Return"_s);
        QCOMPARE(focused(), u"goods"_s);
        type(u"布洛芬缓释"_s);
        press(u"Return"_s);
        QTRY_COMPARE(focused(), u"btn_Find"_s);
        auto *const goods = window->findChild<QLineEdit *>(u"goods"_s);
        QCOMPARE(goods->text(), u"01020001"_s);
        goods->clear();
        // A scanned code must land in the goods box even when the focus is elsewhere.
        window->setFocus(); // where the number of a slip belongs
        scan(u"01020001"_s);
        QTRY_COMPARE(goods->text(), u"01020001"_s);
        // Ticking all lines mixes the two slips, which is refused; Esc then leaves the list.
        const Answer both(u"一次只能退同一张小票的商品"_s), lines(u"零售退货选择"_s, [] {
            press(u"Alt+A, Return"_s);
            QTest::qWait(20);
            press(u"Esc"_s);
        });
        press(u"Return"_s);
    }

    // The customer changes his mind at the checkout, and once more. That the cashier sells herbs doesn't matter here.
    void allowedOnce()
    {
        window.reset();
        open();
        storePassword(
            shop.database(), value(u"select ZhyID from S_Info_ZhiYuan where LoginName = 'zrn'"_s), u"secret"_s);
        // Takes away the cashier's own right to return goods, so that the refund needs leave from
        // somebody else.
        shop.database().run(u"delete from S_PermissionList_gnbh_CaoZuo where gnbh = 'Ls_Pos' and CaoZuoID = '20003'"_s);
        shop.database().run(u"update S_Info_ZhiYuan set PermissionType = '中药' where LoginName = 'yxm'"_s);
        const double left = stock(u"01020001"_s);
        scan(u"01020001"_s);
        payCash();
        openRefunds();
        {
            // The supervisor is at hand for the first try only, which ends with Esc at the
            // checkout. The second Alt+R has to go through on the leave already given, or it would
            // wait for somebody who is gone.
            const LeaveToReturn supervisor;
            const Answer checkout(u"收款结帐"_s, u"Esc"_s);
            chooseLast();
            press(u"Alt+R"_s);
        }
        const Answer checkout(u"收款结帐"_s, u"1, Return, Return, Return"_s);
        press(u"Alt+R"_s);
        QCOMPARE(stock(u"01020001"_s), left);
        // Gives the right back, as the later tests return goods without a supervisor.
        mayReturn();
    }

    // A recall: who has no receipt any more gets his money back, too, and nobody buys what he has brought.
    void recalledWithoutReceipt()
    {
        window.reset();
        open();
        const double left = stock(u"01020001"_s), inTheDrawer = book(u"现金"_s);
        scan(u"01020001"_s);
        payCash();
        // The article is stopped after it was sold, so the sale itself is an ordinary one.
        shop.database().run(u"update spkfk set shpzt = '停售' where spbh = '01020001'"_s);
        {
            // The till doesn't take the article and has to send the cashier to the refund window.
            const Answer elsewhere(u"顾客退货请到“零售POS退货”"_s, [] {
                picture(QApplication::activeModalWidget(), u"recalled"_s);
                press(u"Return"_s);
            });
            scan(u"01020001"_s);
            QTest::qWait(20);
        }
        openRefunds();
        window->setFocus();
        // Reaches the search by goods with keys alone, as a customer without a receipt has no
        // number to type.
        press(u"Shift+Tab, Right, Tab"_s); // by goods
        type(u"01020001"_s);
        press(u"Return"_s);
        {
            const Answer lines(u"零售退货选择"_s, u"Space, Return"_s);
            press(u"Return"_s);
        }
        {
            const Answer checkout(u"收款结帐"_s, u"1, Return, Return, Return"_s);
            press(u"Alt+R"_s);
        }
        QCOMPARE(stock(u"01020001"_s), left);
        QCOMPARE(book(u"现金"_s), inTheDrawer);
        // The piece is in stock again, but a new till must still refuse to sell it.
        window.reset();
        open();
        {
            const Answer refused(u"此商品已经被锁定,不能销售"_s);
            scan(u"01020001"_s);
            QTest::qWait(20);
        }
        // Frees the article again for the tests that follow.
        shop.database().run(u"update spkfk set shpzt = '' where spbh = '01020001'"_s);
        QCOMPARE(faults(), QString());
    }

    // He has brought another article back on the same bill, which has paid for a part or for more than this one: that
    // one stays where it is, and this one brings what it has cost.
    void besideWhatCameBack_data()
    {
        // The articles cost 16.80 and 6.80, so the bill comes to 10 or -10 yuan. A limit of 1000
        // is out of reach; one of 10 is just met, and the 5 yuan fall on the article that was
        // sold: 16.8 - 5 = 11.8.
        QTest::addColumn<QString>("sold");
        QTest::addColumn<QString>("back");
        QTest::addColumn<QString>("cost");
        QTest::addColumn<int>("reached"); // of this amount 5 yuan are taken off
        QTest::newRow("dearer") << u"01020001"_s << u"01020003"_s << u"16.8"_s << 1000;
        QTest::newRow("cheaper") << u"01020003"_s << u"01020001"_s << u"6.8"_s << 1000;
        QTest::newRow("as a large bill") << u"01020001"_s << u"01020003"_s << u"11.8"_s << 10;
    }
    void besideWhatCameBack()
    {
        QFETCH(QString, sold);
        QFETCH(QString, back);
        QFETCH(int, reached);
        window.reset();
        setUp(u"启用满一定金额优惠促销"_s, u"是"_s);
        shop.database().run(u"insert into Retail_Promotion_MeetMoney (youxj, PromotionName, MeetMoney, SubtractMoney) "
                            "values (1, '满减', %1, 5)"_s.arg(reached));
        open();
        const double left = stock(sold), others = stock(back);
        scan(back);
        // A quantity of -1 turns the line into a return on the sale's own bill. It has to be the
        // first line when this is done, so the other article is scanned afterwards.
        till->lines().rows().moveTo(0);
        till->lines().rows().set(u"shl", -1);
        till->lines().store();
        scan(sold);
        payCash();
        openRefunds();
        bringBack(u"1"_s, { u"现金"_s });
        QTEST(paidBack(), "cost");
        QCOMPARE(stock(sold), left);
        // The article brought back at the till stays one piece up: the refund must not touch it.
        QCOMPARE(stock(back), others + 1);
        QCOMPARE(faults(), QString());
        shop.database().run(u"delete from Retail_Promotion_MeetMoney"_s);
        setUp(u"启用满一定金额优惠促销"_s, u"否"_s);
    }

    // Once a month at this price: what she brought back doesn't count.
    void limitedGoodsAgain()
    {
        setUp(u"会员按天数设置限购商品数量"_s, u"是"_s);
        // One piece in 30 days for 20 yuan.
        session.database().run(u"insert into Promotion_hyxg (spid, spbh, cxts, cxshl, cxjg) "
                               "select spid, spbh, 30, 1, 20 from spkfk where spbh = '01020009'"_s);
        const auto openTill = [this] {
            window.reset();
            open();
        };
        const auto buy = [this] {
            press(u"F3"_s);
            type(u"6WWW00001"_s);
            press(u"Return"_s);
            scan(u"01020009"_s);
            // Read before payCash, while the lines still belong to this bill.
            const double price = till->lines().totals().paid;
            payCash();
            return price;
        };
        openTill();
        QCOMPARE(buy(), 20.0);
        openRefunds();
        bringBack(u"1"_s, { u"现金"_s });
        openTill();
        // It costs 20 again only if the refund is taken off the count of what she has bought in
        // these days.
        QCOMPARE(buy(), 20.0);
    }

    // Two bought, one given. Who brings one back and keeps two has had them for what they cost alone.
    void giftStays()
    {
        window.reset();
        setUp(u"启用商品促销"_s, u"是"_s);
        open();
        // For two at 16 a third is free, so 32 yuan are paid for three pieces.
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl, zengpshl) "
                            "select 'CX1', 1, spid, 3, 16, 2, 1 from spkfk where spbh = '01020001'"_s);
        scan(u"01020001"_s);
        scan(u"01020001"_s);
        payCash();
        shop.database().run(u"delete from cuxfamx"_s); // it was promised then
        openRefunds();
        {
            // The two pieces that stay cost 32 alone, as much as was paid. The whole 16.00 is held
            // back and the refund comes to 0; the full 32 follow when the last two are back.
            const Answer heldBack(u"少退 16.00 元"_s);
            bringBack(u"1"_s, { QString() }); // nobody says how nothing is paid back
        }
        bringBack(u"1"_s, { u"现金"_s }, u"Alt+A"_s);
        QCOMPARE(paidBack(), u"0 32"_s);
        QCOMPARE(faults(), QString());
    }

    // The article whose offer is lost bears it, not a dearer one beside it.
    void heldBackWhereItWasEarned()
    {
        window.reset();
        open();
        // Two at 6.80 bring a third, beside one article at 16.80 without an offer.
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl, zengpshl) "
                            "select 'CX1', 1, spid, 3, 6.8, 2, 1 from spkfk where spbh = '01020003'"_s);
        for (const QString &code : { u"01020001"_s, u"01020003"_s, u"01020003"_s })
            scan(code);
        payCash();
        shop.database().run(u"delete from cuxfamx"_s);
        // Sale and refunds together, by article: what the shop still keeps of the money for each.
        const auto taken = [this] {
            return value(u"select string_agg(spbh || ' ' || money, ', ' order by spbh) from ("
                         "select spbh, sum(sshje - yhje) as money from retmxls "
                         "where lshh >= (select max(lshh) from retmast where djlx = '810') group by spbh) each"_s);
        };
        openRefunds();
        {
            // One of each comes back. Two of the cheaper article stay, one of them the gift, and
            // cost 13.60 alone, so 6.80 is held back there, while the dearer one brings its full
            // 16.80.
            const Answer heldBack(u"少退 6.80 元"_s);
            bringBack(u"1"_s, { u"现金"_s }, u"Space, Down, Space"_s);
        }
        QCOMPARE(taken(), u"01020001 0.00, 01020003 13.60"_s);
        bringBack(u"1"_s, { u"现金"_s }, u"Alt+A"_s);
        QCOMPARE(taken(), u"01020001 0.00, 01020003 0.00"_s);
        QCOMPARE(faults(), QString());
    }

    // Four of 16.80 save 5 yuan, and so do three.
    void rewardIsLost()
    {
        window.reset();
        setUp(u"启用满一定金额优惠促销"_s, u"是"_s);
        shop.database().run(u"insert into Retail_Promotion_MeetMoney (youxj, PromotionName, MeetMoney, SubtractMoney) "
                            "values (1, '满50减5', 50, 5)"_s);
        open();
        for (int i = 0; i < 4; ++i)
            scan(u"01020001"_s);
        payCash();
        shop.database().run(u"delete from Retail_Promotion_MeetMoney"_s);
        openRefunds();
        // Of 67.20 less 5 three remain: 50.40 still reaches 50 and keeps the 5 yuan, so the first
        // refund brings the full 16.80.
        bringBack(u"1"_s, { u"现金"_s });
        {
            // Now 33.60 is left and the reward is gone: 45.40 paid less 33.60 leaves 11.80. The 5
            // yuan show up as -5 in yhje of this refund alone.
            const Answer heldBack(u"少退"_s);
            bringBack(u"1"_s, { u"现金"_s });
        }
        bringBack(u"1"_s, { u"现金"_s }, u"Alt+A"_s);
        QCOMPARE(paidBack(), u"16.8 11.8 33.6"_s);
        QCOMPARE(value(u"select string_agg(trim_scale(yhje) || '', ' ' order by lshh) from sold_bills "
                       "where djlx = '814' and lshh > (select max(lshh) from sold_bills where djlx = '810')"_s),
            u"0 -5 0"_s);
        QCOMPARE(faults(), QString());
    }

    // Four of 16.80 would save 8 yuan in place of 3, and he declines. Who keeps two still saves 3.
    void rewardIsDeclined()
    {
        window.reset();
        // Makes the till ask before it takes a reward, so that there is something to decline.
        setUp(u"满一定金额优惠促销结果是否提示并可以选择"_s, u"是"_s);
        shop.database().run(u"insert into Retail_Promotion_MeetMoney (youxj, PromotionName, MeetMoney, SubtractMoney) "
                            "values (1, '满30减3', 30, 3), (2, '满50减8', 50, 8)"_s);
        open();
        for (int i = 0; i < 4; ++i)
            scan(u"01020001"_s);
        {
            // 67.20 reaches both rewards. The smaller one is accepted and Esc declines the larger,
            // which leaves 64.20.
            const Answer takes(u"满30减3"_s), declines(u"满50减8"_s, u"Esc"_s);
            payCash();
        }
        QCOMPARE(number(u"select sshje from sold_bills where djlx = '810' order by lshh desc limit 1"_s), 64.2);
        shop.database().run(u"delete from Retail_Promotion_MeetMoney"_s);
        openRefunds();
        // Two pieces stay for 33.60 - 3 = 30.60, and 64.20 - 30.60 is 33.60.
        bringBack(u"1"_s, { u"现金"_s }, u"Space, Down, Space"_s);
        QCOMPARE(paidBack(), u"33.6"_s);
        QCOMPARE(faults(), QString());
    }

    // Two are cheap for a member, the third isn't. Whichever comes back, the two that stay are the cheap ones.
    void equalPieces()
    {
        window.reset();
        setUp(u"启用会员限购商品"_s, u"是"_s);
        // Two pieces for a member at 5 yuan; beyond that the member price of 6.50 holds.
        shop.database().run(u"insert into hyxgspmx (spid, cxksrq, cxjsrq, xgshl, cxjg) "
                            "select spid, '2000-01-01', '2099-12-31', 2, 5 from spkfk where spbh = '01020003'"_s);
        open();
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        {
            // The third scan goes over the limit, and the short wait lets the message be answered
            // before its answer goes out of scope. The bill is 5 + 5 + 6.50 = 16.50.
            const Answer tooMany(u"超出限购数量"_s);
            for (int i = 0; i < 3; ++i)
                scan(u"01020003"_s);
            QTest::qWait(20);
        }
        payCash();
        openRefunds();
        bringBack(u"1"_s, { u"现金"_s });
        shop.database().run(u"delete from hyxgspmx"_s);
        // The two that stay cost 10, so 6.50 comes back although the first line was sold at 5. The
        // count of cheap pieces used stays at 2.
        QCOMPARE(paidBack(), u"6.5"_s);
        const QString cheap = u"select xsshl from hyxgspcs order by spid limit 1"_s;
        QCOMPARE(number(cheap), 2.0);
        // The lines left on record cost 5 and 6.50, but only 10 of the 16.50 is still unpaid back:
        // 1.50 less, and the count falls to 0.
        const Answer settled(u"已按较高的价格退款，因此本次少退 1.50 元"_s);
        bringBack(u"1"_s, { u"现金"_s }, u"Space, Down, Space"_s); // the shop has no limit any more
        QCOMPARE(number(cheap), 0.0);
        QCOMPARE(faults(), QString());
    }

    // Of some at an offer one comes back, then the others. Those that stay cost what they would have cost alone.
    void offerIsLost_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<QString>("offers"); // price, quantity, amount, rate
        QTest::addColumn<int>("pieces");
        QTest::addColumn<QString>("refunds");
        QTest::addColumn<QString>("card");
        // Two cost 12.00, and one alone 6.80, so the first brings 5.20.
        QTest::newRow("two save 1.60") << 7 << u"(6.8, 2, 1.6, 100)"_s << 2 << u"-5.2 -6.8"_s << QString();
        // 6.80 and 3.40 are paid; the piece that stays costs the full 6.80, so only the half price
        // comes back.
        QTest::newRow("second at half price") << 8 << u"(6.8, 2, 0, 100)"_s << 2 << u"-3.4 -6.8"_s << QString();
        QTest::newRow("two at 70 %") << 95 << u"(6.8, 2, 0, 70)"_s << 2 << u"-2.7 -6.8"_s << QString();
        // As above, but the piece that stays costs the member price of 6.50 instead of 6.80, so
        // 0.30 more comes back at first.
        QTest::newRow("two for a member") << 95 << u"(6.8, 2, 0, 70)"_s << 2 << u"-3 -6.5"_s << u"6WWW00001"_s;
        // Five at 5.44 are 27.20. The four that stay still reach the offer from three on: 24.48 at
        // 90 %, here 24.5, which leaves 2.7 for the first.
        QTest::newRow("from five on at 80 %, from three on at 90 %")
            << 95 << u"(6.8, 5, 0, 80), (6.8, 3, 0, 90)"_s << 5 << u"-2.7 -24.5"_s << QString();
    }
    void offerIsLost()
    {
        window.reset();
        setUp(u"启用商品促销"_s, u"是"_s);
        open();
        QFETCH(int, kind);
        QFETCH(QString, offers);
        QFETCH(int, pieces);
        // Each tuple fills price, quantity, amount and rate of one row, in the order of the
        // insert's last four columns; row_number keeps the rows apart.
        shop.database().run(
            u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl, cxje, cxkoul) "
            "select 'CX1', row_number() over (), spid, %1, o.* from spkfk, (values %2) o where spbh = '01020003'"_s
                .arg(kind)
                .arg(offers));
        QFETCH(QString, card);
        // Rows without a card ask for an empty code and are expected to give 0.
        const auto points
            = [&] { return number(u"select sum(jifen) from Base_Info_Card where CardCode = '%1'"_s.arg(card)); };
        const double before = points();
        if (!card.isEmpty()) {
            press(u"F3"_s);
            scan(card);
        }
        scan(u"01020003"_s);
        press(u"Up"_s);
        type(QString::number(pieces));
        press(u"Return"_s);
        payCash();
        // Deleted before the refund: what the remaining pieces cost must come from the sale, even
        // the second offer that only comes into play now.
        shop.database().run(u"delete from cuxfamx"_s);
        openRefunds();
        {
            const Answer heldBack(u"不再享受原来的促销价"_s);
            bringBack(u"1"_s, { u"现金"_s });
        }
        QCOMPARE(points(), card.isEmpty() ? 0 : before + 6.5); // a member has paid as much for the one that he keeps
        // The rest stand on one line, as the quantity was typed, so one refund can take them all
        // and leaves the points where they began.
        bringBack(QString::number(pieces - 1), { u"现金"_s });
        QCOMPARE(points(), before);
        QTEST(value(u"select string_agg(sshje::text, ' ' order by lshh) from (select lshh, sshje from retmast "
                    "where djlx = '814' order by lshh desc limit 2) r"_s),
            "refunds");
        QCOMPARE(faults(), QString());
    }

    // One was there before the card, which the customer didn't want for it; the next one cost less. The discount on the
    // third article has the rest priced anew. The papers name the number that the card has by then.
    void oneWithoutTheCard()
    {
        window.reset();
        open();
        scan(u"01020003"_s);
        {
            // Esc keeps the first piece at 6.80; the one scanned after the card costs 6.50.
            const Answer asks(u"请问是否刷新会员价？"_s, u"Esc"_s);
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
        }
        scan(u"01020003"_s);
        scan(u"01020001"_s);
        // Types a price of 16 for the last article, which has the other lines reckoned again as
        // well.
        press(u"Up, Tab"_s);
        type(u"16"_s);
        press(u"Return"_s);
        payCash();
        const QString renumber = u"update Base_Info_Card set CardCode = '%2' where CardCode = '%1'"_s;
        shop.database().run(renumber.arg(u"6WWW00001"_s, u"NEW1"_s));
        openRefunds();
        {
            // The line chosen cost 6.80, but of two equal pieces the dearer counts as the one that
            // stays. So 6.50 comes back, 0.30 less, and 6.80 follows with the second.
            const Answer equalPieces(u"本次少退 0.30 元"_s);
            bringBack(u"1"_s, { u"现金"_s });
        }
        bringBack(u"1"_s, { u"现金"_s });
        bringBack(u"1"_s, { u"现金"_s });
        QCOMPARE(paidBack(), u"6.5 6.8 16"_s);
        QCOMPARE(value(u"select CardCode from retmast order by lshh desc limit 1"_s), u"NEW1"_s);
        shop.database().run(renumber.arg(u"NEW1"_s, u"6WWW00001"_s));
        QCOMPARE(faults(), QString());
    }

    // Whatever the shop gives points for by now, and whatever the goods cost.
    void pointsAsEarned_data()
    {
        QTest::addColumn<QString>("meanwhile");
        QTest::addColumn<double>("left"); // when the first article is back
        QTest::addRow("other multipliers") << u"delete from CuXiao_jfbs_zdyspmx"_s << 6.5;
        QTest::addRow("a points day") << u"insert into CuXiao_jfr (youxj, jfr) select 2, generate_series(1, 7)"_s
                                      << 6.5;
        // Without the points on the lines the 56.9 points are shared out by money: 6.50 of 23.30
        // yuan make 15.87 for the article that stays, not the 6.5 that it really earned.
        QTest::addRow("sold by an older program") << u"update retmxls set hdjifen = null"_s << 15.87;
    }
    void pointsAsEarned()
    {
        QFETCH(const QString, meanwhile);
        QFETCH(const double, left);
        window.reset();
        open();
        const QString points = u"select jifen from Base_Info_Card where CardCode = '6WWW00001'"_s;
        const double before = number(points);
        // Gives three points for each yuan of this article, so points and money differ: 50.4 for
        // 16.80 yuan, beside 6.5 for the other.
        shop.database().run(u"insert into CuXiao_jfbs_zdyspmx (spid, jfbs_jfr, jfbs_fjfr) "
                            "select spid, 0, 3 from spkfk where spbh = '01020001'"_s);
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        scan(u"01020001"_s);
        scan(u"01020003"_s);
        payCash();
        QCOMPARE(number(points), before + 3 * 16.8 + 6.5);
        // Changes the shop's rules, or the sale's record, between sale and refund. The points
        // taken back must follow the sale.
        shop.database().run(meanwhile);
        openRefunds();
        bringBack(u"1"_s, { u"现金"_s });
        QCOMPARE(number(points), before + left);
        bringBack(u"1"_s, { u"现金"_s });
        // However the points were split, both refunds together must take exactly what was given.
        QCOMPARE(number(points), before);
        shop.database().run(u"delete from CuXiao_jfbs_zdyspmx"_s);
        shop.database().run(u"delete from CuXiao_jfr"_s);
        QCOMPARE(faults(), QString());
    }

    // It came with a bundle, and the other one costs less without it. Points go back with the money.
    void freePiece()
    {
        window.reset();
        open();
        shop.database().run(u"insert into cuxfahz (cxfabh, cxfamch, youxj) values ('KB1', '套装', 4)"_s);
        // In the bundle 01020003 costs nothing and comes first, and 01020011 costs 20. The first
        // line to come back is therefore the free piece.
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl) "
                            "select 'KB1', case spbh when '01020003' then 1 else 2 end, spid, 4, "
                            "case spbh when '01020003' then 0 else 20 end, 1 "
                            "from spkfk where spbh in ('01020003', '01020011')"_s);
        const QString points = u"select jifen from Base_Info_Card where CardCode = '6WWW00001'"_s;
        const double before = number(points);
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        {
            const Answer list(u"捆绑促销"_s);
            press(u"Ctrl+K"_s);
        }
        payCash();
        QCOMPARE(number(points), before + 20);
        openRefunds();
        bringBack(u"1"_s, { u"现金"_s });
        // The other piece costs 12 alone, so 8 of the 20 yuan come back although the returned one
        // was free, and the points fall from 20 to 12 with them.
        QCOMPARE(paidBack(), u"8"_s);
        QCOMPARE(number(points), before + 12);
        shop.database().run(u"delete from cuxfamx"_s);
        shop.database().run(u"delete from cuxfahz"_s);
    }

    // The second at half price, then 80 % for all, 5.44 and 3.40: who keeps one pays 5.44 for it, whichever it is.
    void discountIsShared()
    {
        setUp(u"启用商品促销"_s, u"是"_s);
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg) "
                            "select 'CX1', 1, spid, 8, 6.8 from spkfk where spbh = '01020003'"_s);
        // Typed as 2 the pieces share a line, scanned twice they have one each. The refund must be
        // the same, only the amount held back is told differently.
        for (const bool isTyped : { true, false }) {
            window.reset();
            open();
            scan(u"01020003"_s);
            if (isTyped) {
                press(u"Up"_s);
                type(u"2"_s);
                press(u"Return"_s);
            } else {
                scan(u"01020003"_s);
            }
            {
                // F7 opens the discount window, and a message follows it; both answers have to be
                // ready first.
                const Answer discount(u"零售整单折扣"_s, u"8, 0, Return, Return"_s), done(u"整单打折完成!"_s);
                press(u"F7"_s);
                QTest::qWait(20);
            }
            payCash();
            openRefunds();
            // 8.84 is paid and 5.44 kept, so 3.40 comes back. On a common line a piece cost 4.42,
            // which is 1.02 more; on its own line the first cost 5.44, which is 2.04 more.
            const Answer heldBack(isTyped ? u"少退 1.02 元"_s : u"少退 2.04 元"_s); // of what its line cost
            bringBack(u"1"_s, { u"现金"_s });
            QCOMPARE(paidBack(), u"3.4"_s);
        }
        shop.database().run(u"delete from cuxfamx"_s);
    }

    // The phone has paid three of 6.80 when they go on offer for 5, and the bill is posted. Each comes back at its
    // price.
    void paidBeforeTheOffer()
    {
        window.reset();
        session.database().run(u"update S_ConfigMobilePay set MerchantID = 'M1'"_s);
        session.database().run(
            u"insert into S_ConfigPay_shouqianba (clientid, shouqianba_store_sn) values (:id, '3000')"_s,
            { { u"id"_s, session.clientId() } });
        open();
        for (int i = 0; i < 3; ++i)
            scan(u"01020003"_s);
        {
            // The checkout is opened and left again, so the bill stays open while the order is
            // paid.
            const Answer left(u"收款结帐"_s, u"Esc"_s);
            press(u"F12"_s);
        }
        shop.database().run(
            u"update tmp_pos_mast set sshje = 20.4 where lshh = :lshh"_s, { { u"lshh"_s, till->head().serial() } });
        // Opens the order and reports it as paid straight in the database, so no phone and no
        // network is needed.
        shop.database().run(u"select hear_mobile_order((open_mobile_order(:lshh, 20.4, '收钱吧')).order_sn, '已付')"_s,
            { { u"lshh"_s, till->head().serial() } });
        // The offer starts only now, after 20.40 has been paid for the three pieces.
        shop.database().run(
            u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxksrq, cxjsrq) "
            "select 'CX1', 1, spid, 1, 5, '2000-01-01', '2099-12-31' from spkfk where spbh = '01020003'"_s);
        {
            const Answer checkout(u"收款结帐"_s, u"2, Return, Return, Return"_s);
            press(u"F12"_s);
        }
        openRefunds();
        bringBack(u"1"_s, { u"现金"_s });
        bringBack(u"1"_s, { u"现金"_s }, u"Alt+A"_s); // the others
        // Three at 6.80 as paid, not at the 5 yuan that held when the bill was posted.
        QCOMPARE(paidBack(), u"6.8 13.6"_s);
        shop.database().run(u"delete from cuxfamx"_s);
    }

    // Two cashiers have the same goods on their lists, of a sale that waits for the day's closing.
    void twoCashiers()
    {
        window.reset();
        // Stock is no longer reduced when the customer pays, so the sale is still in pos_mast.
        // chooseLast looks in retmast, hence the slip is typed by hand below.
        AtTheTill::setUp(u"零售收款后直接减库存"_s, u"否"_s);
        open();
        const double left = stock(u"01020001"_s), inTheDrawer = book(u"现金"_s);
        scan(u"01020001"_s);
        payCash();
        QCOMPARE(stock(u"01020001"_s), left);
        const QString slip = value(u"select xiaoph from pos_mast"_s);

        openRefunds();
        window->setFocus();
        type(slip);
        press(u"Return"_s);
        {
            const Answer lines(u"零售退货选择"_s, u"Space, Return"_s);
            press(u"Return"_s);
        }
        // While this checkout is open, client X lists the same line, has it turned into a bill and
        // posts 16.80 back in cash. When the first cashier then confirms, nothing is left to
        // return, and Esc leaves his checkout.
        const Answer late(u"只剩 0 可退"_s), checkout(u"收款结帐"_s, [&, this] {
            shop.database().run(u"insert into temp_posRefundmxls (RowGuid, clientid, xiaoph, plh, shl) "
                                "select 'X', 'X', xiaoph, plh, shl from temp_posRefundmxls"_s);
            PayableBill bill(shop.database(),
                value(u"select lshh_new from SBP_ls_pos_RefundTally('X', '%1', 'LSC', '', '', 'WWW')"_s.arg(slip)));
            Tenders cash(bill.tenders, -16.8, -16.8);
            cash.choose(cashBook);
            cash.settle();
            BillPosting(session, bill).post(cash);
            press(u"1, Return, Return, Return"_s);
            press(u"Esc"_s);
        });
        press(u"Alt+R"_s);
        // One sale and one refund cancel out; a second refund would leave the drawer 16.80 short.
        QCOMPARE(book(u"现金"_s), inTheDrawer);
        // The day's closing books the stock that has waited. One piece went out and one came back,
        // so the count must be the old one.
        shop.database().run(u"select SBP_ls_rq('*', '')"_s);
        QCOMPARE(stock(u"01020001"_s), left);
        QCOMPARE(faults(), QString());
    }
};

QTEST_MAIN(RefundTest)
#include "RefundTest.moc"
