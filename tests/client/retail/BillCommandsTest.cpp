/*
 * Presses the keys of a cashier on an open till and checks the screen, the stored bill and the
 * books. Qt runs the slots in the order they stand in, and they share one till and one database:
 * prices, cards and sales of one test are still there in the next. After each test cleanup deletes
 * whatever lies on the bill. Dialogs block the key that opens them, so each Answer is made first,
 * and those for nested dialogs stand inside the outer one. The last test leaves the database
 * altered for good and has to stay last.
 */
#include "client/retail/screen/BillCommands.h"
#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/redisplay/RetailRedisplay.h"
#include "client/retail/refunds/RefundLines.h"
#include "client/retail/slips/SlipStation.h"
#include "client/shell/BillBackups.h"
#include "client/shell/Passwords.h"
#include "platform/data/Rounding.h"
#include "tests/client/retail/OpenTill.h"

#include <QLabel>
#include <QPushButton>
#include <QThreadPool>

// What a cashier does with a bill besides scanning it and taking cash.
class BillCommandsTest : public QObject, OpenTill
{
    Q_OBJECT

    double paid() const { return till->lines().totals().paid; }
    int lines() const { return till->lines().totals().count; }
    // Reads the stored lines, not the screen, as code, quantity and price: "01020001 1 17,
    // 01020003 1 6.8". Lines without an article are left out.
    QString bill() // what is on it
    {
        return value(u"select string_agg(concat_ws(' ', spbh, shl, dj), ', ' order by plh) from tmp_pos_mxls "
                     "where spid <> '' and lshh = '%1'"_s.arg(till->head().serial()));
    }
    // The column goes into the statement as text, so it has to be a name written here in the test.
    double ofCard(const QString &code, const QString &column)
    {
        return number(u"select %1 from Base_Info_Card where CardCode = '%2'"_s.arg(column, code));
    }
    // The keys that choose a way of paying: row 3 gives "3, Return". The rows are looked up in the
    // open bill's tenders, so this is asked while the checkout is open.
    QString way(const QString &name)
    {
        return value(u"select RowID from tmp_pos_jels where jsfsmch = '%1' limit 1"_s.arg(name)) + u", Return"_s;
    }
    // Takes the dialog on top, so it has to be called while one is open.
    static void show(const QString &name) { picture(QApplication::activeModalWidget(), name); }
    // Starts a command directly, for those that the tests reach without a key.
    void run(void (*command)(BillScreen &)) { command(*till); }

private slots:
    void initTestCase()
    {
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        ini.set(u"界面控制"_s, u"零售收款零售价低于成本价提示"_s, u"否"_s);
        // With this role the cashier may make prices, so the discounts below ask for nobody's
        // password.
        shop.database().run(u"insert into S_JueSe_UserList (jsID, ZhyID) select 'admin', ZhyID from S_Info_ZhiYuan "
                            "where LoginName = 'yxm' on conflict do nothing"_s);
        open();
    }
    void cleanup()
    {
        // On an empty bill there is nothing to confirm, so no Answer is set up that would wait for
        // the question.
        if (lines() == 0)
            return;
        const Answer sure(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
        press(u"Ctrl+F12"_s);
    }

    // What is still to be paid is less after a rebate.
    void rebateAfterAPart()
    {
        // 18 packs at 16.80 are 302.40. What the card lacks must be well above the rebate of 2, or
        // nothing would be left to compare.
        const double rest = 302.4 - ofCard(u"7WWW00003"_s, u"ye"_s);
        QVERIFY(rest > 10);
        scan(u"01020001"_s);
        press(u"Up"_s);
        type(u"18"_s);
        press(u"Return"_s);
        const Answer checkout(u"收款结帐"_s, [&, this] {
            // Looks for a label with exactly this text. The sum has two decimals, so an open rest
            // of 50 has to read 50.00.
            const auto says = [](double open) {
                const QList<QLabel *> labels = QApplication::activeModalWidget()->findChildren<QLabel *>();
                return std::ranges::any_of(
                    labels, [&](const QLabel *label) { return label->text() == u"还差 %1 元"_s.arg(open, 0, 'f', 2); });
            };
            {
                const Answer less(u"卡上余额不足"_s), card(u"储值卡管理"_s, [this] {
                    scan(u"7WWW00003"_s);
                    QTest::qWait(20);
                    press(u"Return"_s);
                });
                // The card pays first, all it has, and the checkout stays open for the rest.
                press(way(u"储值卡"_s));
            }
            press(u"Return"_s);
            QVERIFY(says(rest));
            // Inside the checkout F7 takes 2 yuan off, which has to come off the open rest and not
            // off the part already paid.
            press(u"F7"_s);
            type(u"2"_s);
            press(u"Return"_s);
            show(u"checkout-rebate"_s);
            QVERIFY(says(rest - 2));
            // Leaves without finishing, so the bill still lies there and cleanup removes it.
            press(u"Esc"_s);
        });
        press(u"F12"_s);
    }

    // A card is the customer's, also when it is scanned among the goods.
    void cardAmongTheGoods()
    {
        scan(u"01020001"_s);
        const Answer anew(u"请问是否刷新会员价？"_s, u"Esc"_s);
        scan(u"7WWW00005"_s);
        // The card has gone to the head of the bill, and the number of lines shows that it wasn't
        // taken for an article.
        QTRY_COMPARE(till->head().row().text(u"CardCode"), u"7WWW00005"_s);
        QCOMPARE(lines(), 1);
    }

    // A question about prices changes none before it is answered, nor when it is left.
    void cardShownAgain()
    {
        const auto card = [this] { return till->head().row().text(u"CardCode"); };
        scan(u"01020003"_s);
        {
            // The first card makes the price fall from 6.80 to 6.50, after a question and a
            // message.
            const Answer refresh(u"请问是否刷新会员价？"_s), done(u"价格刷新完成"_s);
            scan(u"6WWW00001"_s);
        }
        QCOMPARE(paid(), 6.5);
        const QString member = till->head().row().text(u"CardName");
        scan(u"6WWW00001"_s); // nothing is asked
        // The card field is entered and left with the same number in it, which has to be as quiet
        // as the scan.
        press(u"F3, Return"_s);
        QCOMPARE(paid(), 6.5);
        {
            const Answer other(u"会员卡 6WWW00001 换成 6WWW00003"_s, [&] {
                // Checked while the question is still open: nothing may be priced for the other
                // card yet.
                QCOMPARE(paid(), 6.5);
                press(u"Esc"_s);
            });
            scan(u"6WWW00003"_s);
        }
        QTRY_COMPARE(card(), u"6WWW00001"_s);
        // The refused number must be gone from the screen too, or the field would show one card
        // while the bill belongs to another.
        QCOMPARE(Field::of(till->findChild<QWidget *>(u"cardcode"_s))->text(), card());
        QCOMPARE(Field::of(till->findChild<QWidget *>(u"cardname"_s))->text(), member);
        QCOMPARE(paid(), 6.5);
    }

    // Who comes back for his goods shows his card first.
    void cardBeforeTheWaitingBill()
    {
        // Works with goods on the bill. On an empty one the same key opens the list of waiting
        // bills, which is how they are fetched below.
        const auto putAside = [] {
            const Answer remark(u"零售挂账备注"_s);
            press(u"F10"_s);
        };
        const auto show = [this](const QString &card) {
            press(u"F3"_s);
            scan(card);
        };
        const auto card = [this] { return till->head().row().text(u"CardCode"); };
        scan(u"01020003"_s);
        putAside();
        show(u"6WWW00001"_s);
        {
            // The bill was put aside without a card at 6.80, so it takes over the card shown
            // before and tells the new price.
            const Answer list(u"零售挂账单提取"_s), cheaper(u"现为 6.50 元"_s);
            press(u"F10"_s);
        }
        QCOMPARE(card(), u"6WWW00001"_s);
        QCOMPARE(paid(), 6.5);
        // Esc keeps the card of the bill, Return takes the one just scanned. Esc comes first,
        // because the second round needs the bill to belong to 6WWW00001 still.
        for (const auto &[answer, kept] : { std::pair(u"Esc"_s, u"6WWW00001"_s), { u"Return"_s, u"6WWW00003"_s } }) {
            putAside();
            // The next customer's bill must not start with the card of the one before.
            QCOMPARE(card(), QString());
            show(u"6WWW00003"_s);
            const Answer which(u"刚才扫描的会员卡是 6WWW00003，单据上的是 6WWW00001"_s, answer),
                list(u"零售挂账单提取"_s);
            press(u"F10"_s);
            QCOMPARE(card(), kept);
        }
    }

    // A friend's card has some money, an own one some points, and cash makes up the rest.
    void twoCardsAndCash()
    {
        // Read before the sale, since the checks at the end reckon from these three amounts.
        const double money = ofCard(u"7WWW00002"_s, u"ye"_s), points = ofCard(u"6WWW00002"_s, u"jifen"_s),
                     cash = book(u"现金"_s);
        // This card can pay only with its password, which the dialog below gets wrong once.
        shop.database().run(
            u"update Base_Info_Card set mima = :password, AskPassword = '是' where CardCode = '7WWW00002'"_s,
            { { u"password"_s, storedPassword(u"2468"_s) } });
        // Two cards now answer to one telephone number, so scanning it has to ask whose is meant.
        shop.database().run(u"update Base_Info_Card set PhoneNumber = '12000001008' "
                            "where CardCode = '7WWW00001'"_s); // her husband has the same
        scan(u"01020001"_s);
        press(u"Up"_s);
        type(u"18"_s); // 302.40
        press(u"Return"_s);
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                {
                    const Answer less(u"卡上余额不足,是否余额加现金方式结账?"_s);
                    const Answer wrong(u"密码错误"_s);
                    const Answer card(u"储值卡管理"_s, [this] {
                        {
                            const Answer whose(u"会员卡积分管理"_s, [this] {
                                show(u"card-family"_s);
                                // The second of the family is the card whose balance is checked at
                                // the end.
                                press(u"Down, Return"_s);
                            });
                            scan(u"12000001008"_s); // by its holder's phone
                            QTest::qWait(20);
                        }
                        press(u"Return"_s); // one too many: the password is still typed where nobody reads it
                        // The wrong password must leave the dialog usable: the right one is typed
                        // into it straight afterwards.
                        type(u"1111"_s);
                        press(u"Return, Return"_s);
                        QTest::qWait(20);
                        show(u"card-money"_s);
                        type(u"2468"_s);
                        press(u"Return, Return"_s);
                    });
                    press(way(u"储值卡"_s));
                }
                press(u"Return"_s); // the rest is asked for
                {
                    Answer less(u"卡上积分不足,是否积分加现金方式结账?"_s);
                    less.isForAll = true;
                    const Answer card(u"积分兑现管理"_s, [this] {
                        // The later scan replaces the earlier one; points may be taken only from
                        // 6WWW00002.
                        scan(u"6WWW00001"_s); // the wrong one
                        QTest::qWait(20);
                        scan(u"6WWW00002"_s);
                        QTest::qWait(20);
                        show(u"card-points"_s);
                        press(u"Return"_s);
                    });
                    press(way(u"积分兑现"_s));
                }
                press(u"Return"_s);
                press(u"1, Return"_s);
                show(u"checkout-cards"_s);
                press(u"Return, Return"_s);
            });
            press(u"F12"_s);
        }
        // A hundred points are one yuan and only whole points count: 1234.5 points pay 12.34, and
        // half a point stays on the card.
        const double worth = std::floor(points) / 100;
        QCOMPARE(ofCard(u"7WWW00002"_s, u"ye"_s), 0.0);
        QCOMPARE(ofCard(u"6WWW00002"_s, u"jifen"_s), rounded(points - worth * 100));
        // Cash gets what is left of the 302.40 after the money of one card and the points of the
        // other.
        QCOMPARE(book(u"现金"_s), rounded(cash + 302.4 - money - worth));
        // The sale is kept under the card that paid with money, not under the one that gave its
        // points.
        QCOMPARE(value(u"select CardCode from retmast order by lshh desc limit 1"_s), u"7WWW00002"_s);
        QCOMPARE(faults(), QString());
    }

    // A member's bill, of which a friend's card pays a part. A neighbour fetches it, and his son owes the rest.
    void everybodyForHisPart()
    {
        scan(u"6WWW00003"_s);
        scan(u"01020007"_s);
        const QString serial = till->head().serial();
        {
            // This article asks who buys it. Number, name and telephone go into fields that follow
            // one another, each finished by Return.
            const Answer buyer(u"检查身份证号"_s, [] {
                for (const QString &text : { u"110101199001011237"_s, u"赵买药"_s, u"13800000000"_s }) {
                    type(text);
                    press(u"Return"_s);
                }
                press(u"Return"_s);
            });
            const Answer checkout(u"收款结帐"_s, [&, this] {
                {
                    const Answer card(u"储值卡管理"_s, [this] {
                        scan(u"7WWW00004"_s);
                        // Goes to the amount and overwrites it, because the card is to pay only 2
                        // and not all that it could.
                        QApplication::activeModalWidget()->findChild<QWidget *>(u"czkje"_s)->setFocus();
                        press(u"Ctrl+A"_s);
                        type(u"2"_s);
                        press(u"Return, Return"_s);
                    });
                    press(way(u"储值卡"_s));
                }
                press(u"Return"_s);
                {
                    const Answer owes(u"欠款"_s, [] {
                        // Replaces what the field already holds with the name of the one who
                        // really owes.
                        press(u"Ctrl+A"_s);
                        type(u"王二"_s);
                        press(u"Return"_s);
                    });
                    press(way(u"欠款"_s));
                }
                type(u"3"_s); // he isn't asked for again
                press(u"Return"_s);
                press(u"1, Return"_s);
                press(u"Return, Return"_s);
            });
            press(u"F12"_s);
        }
        // Reads the sold bill back, so the roles are checked as they were stored and not as they
        // were typed.
        const SoldBill bill = findBill(session, serial);
        QStringList roles{ bill.head.first().text(u"CardName"), bill.head.first().text(u"idcardName") };
        for (const Rows::Row tender : bill.tenders)
            roles += tender.text(u"jsfsmch");
        // Declaring the rows in the loop's head keeps them alive while the loop runs through them.
        for (const Rows records = shop.database().run(
                 u"select r.lx || c.CardCode as part from DAT_CardRecords r join Base_Info_Card c using (CardID) "
                 "where r.djbh = '%1' order by r.lx"_s.arg(bill.head.first().text(u"djbh")));
             const Rows::Row record : records)
            roles += record.text(u"part");
        // In this order: member, buyer, ways of paying, debtor, then the cards. The friend's card
        // records spending, and the points go to the member's.
        QCOMPARE(roles.join(u' '), u"张春花 赵买药 现金 储值卡 欠款 王二 消费7WWW00004 积分6WWW00003"_s);
        QCOMPARE(value(u"select qianzhrxm || qianzhje from qianzhz where lshh = '%1'"_s.arg(serial)), u"王二3.00"_s);
        QCOMPARE(faults(), QString());
    }

    // The program ended when the phone had paid its part. Finished later, the card pays the other one.
    void cardOfAnInterruptedBill()
    {
        const double money = ofCard(u"7WWW00001"_s, u"ye"_s);
        scan(u"01020001"_s);
        // The next steps read the bill from the database by its serial number, so it has to be
        // there first.
        till->store();
        {
            PayableBill bill(shop.database(), till->head().serial());
            Tenders tenders(bill.tenders, 16.8, 16.8);
            tenders.choose(cardBook);
            bill.tenders.set(u"cardid", value(u"select CardID from Base_Info_Card where CardCode = '7WWW00001'"_s));
            tenders.settle();
            // Prepares the payment without booking it: the card still has all its money
            // afterwards. The braces then drop the objects, as an ended program would.
            BillPosting(session, bill).prepare(tenders);
        }
        QCOMPARE(ofCard(u"7WWW00001"_s, u"ye"_s), money);
        // Loaded anew, so that posting can rest only on what was stored.
        PayableBill bill(shop.database(), till->head().serial());
        BillPosting(session, bill).postPrepared();
        QCOMPARE(ofCard(u"7WWW00001"_s, u"ye"_s), money - 16.8);
        QCOMPARE(faults(), QString());
        // The bill was finished without the screen, which therefore has to begin a new one before
        // cleanup looks at it.
        till->begin();
    }

    // It stays whatever happens to the line, until a card is shown.
    void discounts()
    {
        scan(u"01020001"_s);
        scan(u"01040007"_s);
        {
            // 90 percent of 11.80 is 10.62.
            const Answer discount(u"单品折扣-单品修改金额"_s, [] {
                type(u"90"_s);
                press(u"Return"_s);
                show(u"discount-line"_s);
                press(u"Return"_s);
            });
            press(u"F8"_s);
        }
        press(u"Up"_s);
        type(u"2"_s);
        press(u"Return"_s);
        // The second piece gets the line's discount as well: 16.80 and twice 10.62 are 38.04.
        QCOMPARE(paid(), 16.8 + 2 * 10.62);
        // Rates for the bill start from full prices: 99 percent of 16.80 and 23.60 are 16.63 and
        // 23.36, together 39.99. That is more than the 38.04 with the line's discount, so it asks
        // first, and Esc keeps what was there. Without a rate it would be 40.40.
        for (const auto &[rate, now] : { std::pair(u"9, 9, "_s, u"39.99"_s), std::pair(QString(), u"40.40"_s) }) {
            const Answer dearer(u"变为 %1 元"_s.arg(now), u"Esc"_s), discount(u"零售整单折扣"_s, [&rate] {
                press(rate + u"Return, Return"_s);
                QTest::qWait(50);
                press(u"Esc"_s);
            });
            press(u"F7"_s);
        }
        QCOMPARE(paid(), 16.8 + 2 * 10.62);
        for (const QString &key : { u"F7"_s, u"F8"_s }) {
            // An 8 could mean 80 percent or 8. The question comes for the bill as for the line,
            // and after Return no price may have changed.
            const Answer tenths(u"100 元只算 8 元"_s, u"Return"_s); // no: she meant 80
            const Answer discount(u"折扣"_s, [] {
                press(u"8, Return, Return"_s);
                QTest::qWait(50);
                press(u"Esc"_s);
            });
            press(key);
        }
        QCOMPARE(paid(), 16.8 + 2 * 10.62);
        {
            const Answer discount(u"零售整单折扣"_s, [] {
                // Tab leaves the rate for the sum. 36.36 is below the 38.04 paid so far, so no
                // warning is expected this time.
                press(u"Tab"_s);
                type(u"36.36"_s); // of 40.40
                press(u"Return"_s);
                show(u"discount-bill"_s);
                press(u"Return"_s);
            });
            const Answer done(u"整单打折完成!"_s);
            press(u"F7"_s);
        }
        QCOMPARE(paid(), 36.36);
    }

    // Whoever designs a receipt sees what a customer will, and nothing of it stays on the bill.
    void receiptOfAnOpenBill()
    {
        scan(u"01020001"_s);
        // Makes a paid bill out of the open one for the receipt: all of it in cash, with as much
        // received as is due.
        const SoldBill paid = openBillAsPaid(session, till->head().serial());
        const Rows::Row head = paid.head.first(), cash = paid.tenders.first();
        QCOMPARE(head.number(u"sshje"), 16.8);
        QCOMPARE(head.number(u"shkje"), head.number(u"sshje"));
        QCOMPARE(cash.text(u"jsfsmch") + cash.text(u"sshje"), u"现金"_s + head.text(u"sshje"));
        // The stored bill still has nothing paid, so the supposed cash exists only in the copy.
        QCOMPARE(number(u"select sum(sshje) from tmp_pos_jels"_s), 0.0);
        // The designer is opened only for its picture. Without that wish the test is complete
        // here.
        if (!qEnvironmentVariableIsSet("PICTURES"))
            return;
        const Answer designer(u"设计"_s, [] {
            show(u"design-receipt"_s);
            press(u"Esc"_s);
        });
        till->findChild<QAction *>(u"TBItem4"_s)->trigger();
    }

    // A colleague has the cashier's name.
    void anotherSeller()
    {
        // Both have one name now, so only the numbers tell them apart.
        shop.database().run(
            u"insert into S_Info_ZhiYuan (ZhyID, ZhyCode, ZhyName, zjm, LoginName, isno_xshy) "
            "select 'AA', 'AA', ZhyName, 'aa', 'aa', '是' from S_Info_ZhiYuan where LoginName = 'yxm'"_s);
        // Gives the seller's number for each line, with 'own' for the cashier. Names would hide a
        // mistake here.
        const auto sellers = [this] {
            return value(u"select string_agg(case xshyid when '%1' then 'own' else xshyid end, ' ' order by plh) "
                         "from tmp_pos_mxls where spid <> ''"_s.arg(session.user().id));
        };
        scan(u"01020001"_s);
        scan(u"01020003"_s);
        // Any active seller whose name is neither the administrator's nor the cashier's, which
        // leaves out the namesake too.
        const QString cashier = session.user().name, // sells for herself
            seller = value(u"select ZhyName from S_Info_ZhiYuan where isno_xshy = '是' and beactive = '是' "
                           "and ZhyName not in ('系统管理员', '%1') limit 1"_s.arg(cashier));
        const Answer change(u"零售修改销售员"_s, [&] {
            press(u"F9"_s);
            type(seller);
            press(u"Return"_s);
            show(u"seller"_s);
            press(u"Return"_s);
        });
        press(u"Ctrl+F2"_s);
        QCOMPARE(value(u"select string_agg(xshy, ' ' order by plh) from tmp_pos_mxls where spid <> ''"_s),
            seller + u' ' + cashier);
        QVERIFY(sellers().endsWith(u" own"_s));
        // Found by the short code, since typing the name couldn't tell which of the two is meant.
        const Answer namesake(u"零售修改销售员"_s, [&] {
            type(u"aa"_s);
            press(u"Return, Return"_s);
        });
        press(u"Ctrl+F2"_s);
        QVERIFY2(sellers().contains(u"AA"_s), qPrintable(sellers()));

        // A name left in the settings must not become the seller when the till is opened again.
        // The bill is emptied before, so that it opens on a new one.
        ini.set(u"界面控制"_s, u"零售收款增加商品后是否更新销售员"_s, u"是"_s);
        ini.set(u"界面控制"_s, u"零售收款增加商品后更新销售员"_s, seller); // by whoever had the till before
        cleanup();
        open();
        QCOMPARE(till->head().row().text(u"xshy2"), cashier);
    }

    // A bundle with a drug that needs a prescription isn't sold without one.
    void bundle()
    {
        setUp(u"启用商品促销"_s, u"是"_s);
        // Returns the Answer by pointer, so that the caller keeps it until the key has opened the
        // list. B is the first row and A the second.
        const auto choose = [](const QString &name) {
            return std::make_unique<Answer>(u"捆绑促销"_s, [name] {
                show(u"bundles"_s);
                press(name == u"A" ? u"Down, Return"_s : u"Return"_s);
                QTest::qWait(20);
                // Closes the list if it is still open after the choice; otherwise the test would
                // hang in it.
                if (QWidget *const open = QApplication::activeModalWidget())
                    open->close();
            });
        };
        shop.database().run(
            u"insert into cuxfahz (cxfabh, cxfamch, youxj, rq) values ('KB1', '感冒套装', 4, '2026-12-01'), ('KB2', '处方套装', 4, '2026-12-01')"_s);
        // KB1 has two of each article at one yuan below the list price, so 17.90 and 5.80. KB2 is
        // a single drug that needs a prescription.
        shop.database().run(
            u"insert into cuxfamx (cxfabh, plh, spid, spbh, spmch, youxj, cxjg, cxshl, lshj) "
            "select 'KB1', row_number() over (order by spbh), spid, spbh, spmch, 4, lshj - 1, 2, lshj from spkfk where "
            "spbh in ('01020002', '01020003') "
            "union all select 'KB2', 1, spid, spbh, spmch, 4, lshj, 1, lshj from spkfk where spbh = '01010001'"_s);
        {
            const Answer refused(u"此处方药必须凭医师处方购买"_s);
            const auto list = choose(u"B"_s);
            press(u"Ctrl+K"_s);
        }
        QCOMPARE(lines(), 0);
        const auto list = choose(u"A"_s);
        press(u"Ctrl+K"_s);
        QCOMPARE(bill(), u"01020002 2 17.9, 01020003 2 5.8"_s);
        press(u"Up"_s); // only two of the nine make a whole bundle
        type(u"9"_s);
        press(u"Return"_s);
        QTest::qWait(20);
        // Two of the nine keep the 5.80 of the bundle and seven cost 6.80: 35.80, 11.60 and 47.60
        // make 95.00.
        QCOMPARE(paid(), 2 * 17.9 + 2 * 5.8 + 7 * 6.8);
    }

    // What a doctor has prescribed is sold once, at one till.
    void prescription()
    {
        // Not yet sold: the mark is set to yes only by the payment at the end.
        shop.database().run(
            u"insert into GSP_ChuFang_hz (djbh, rq, yshname, is_zx, gouyr) values ('CFD1', '2026-12-31', '', '否', '王秀英')"_s);
        // Two pieces, noted at one yuan below the present price, so that the sale shows which of
        // the two counts.
        shop.database().run(u"insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl, hshj) "
                            "select 'CFD1', 1, spid, 2, lshj - 1 from spkfk where spbh = '01010001'"_s);
        {
            const Answer list(u"处方药录入"_s, [] {
                show(u"prescriptions"_s);
                press(u"Return"_s);
            });
            press(u"Ctrl+L"_s);
        }
        QCOMPARE(paid(), 2 * 12.8); // it has become dearer since
        QCOMPARE(till->head().row().text(u"chfdjbh"), u"CFD1"_s);
        const QString other = value(u"select lshh from open_till_bill('810', 'XSL', 'LSB')"_s);
        // Another till's bill reaches for the same prescription. It has to be refused as long as
        // the first bill holds it, also while that one is put aside.
        const auto takeElsewhere = [&] {
            shop.database().call(u"take_prescription"_s, { { u"djbh"_s, u"CFD1"_s }, { u"lshh"_s, other } });
        };
        QVERIFY_THROWS_EXCEPTION(Refused, takeElsewhere());
        for (const QString &dialog : { u"零售挂账备注"_s, u"零售挂账单提取"_s }) { // put aside, and back
            const Answer next(dialog, u"Return"_s);
            press(u"F10"_s);
            QVERIFY_THROWS_EXCEPTION(Refused, takeElsewhere());
        }
        {
            const Answer tooMany(u"处方单 CFD1 没有开这么多"_s);
            press(u"Up"_s);
            type(u"3"_s);
            press(u"Return"_s);
            QTest::qWait(20);
        }
        // Without going to the line again: the refused 3 leaves the cashier in the quantity, ready
        // for the right one.
        type(u"2"_s);
        press(u"Return"_s);
        scan(u"01020011"_s); // isn't on it
        {
            // Three doses of two pieces would be six where two are prescribed. The article that
            // isn't on the prescription must not be what stops them.
            const Answer tooMany(u"没有开这么多：01010001"_s), copies(u"填写购买份数"_s, u"3, Return"_s);
            press(u"Ctrl+F5"_s);
            QTest::qWait(20);
        }
        payCash();
        QCOMPARE(value(u"select is_zx from GSP_ChuFang_hz where djbh = 'CFD1'"_s), u"是"_s);
    }

    // Of a line with two packs both codes are wanted, ten of them a second.
    void traceCodes()
    {
        setUp(u"启用码上放心"_s, u"是"_s);
        // Codes are asked for this article only, and they begin with its product code.
        shop.database().run(
            u"update spkfk set msfx_IsNo_HintTraceCode = '是', msfx_ProductCode = '8112233' where spbh = '01020001'"_s);
        const auto sell = [this](const QString &packs) {
            press(u"Up"_s);
            type(packs);
            press(u"Return"_s);
        };
        const auto scanPacks = [this] {
            const Answer codes(u"扫码核验数量"_s, [this] {
                // One code twice and one of a foreign product: together they count as a single
                // pack.
                for (const QString &code : { u"81122330000000000001"_s, u"81122330000000000001"_s, u"4711"_s })
                    scan(code);
                show(u"trace-codes"_s);
                type(u"81122330000000000002"_s); // without Enter
                // The code typed without Enter has to count as well when the button is clicked.
                // The button is found by how its label begins.
                for (QPushButton *const button : QApplication::activeModalWidget()->findChildren<QPushButton *>())
                    if (button->text().startsWith(u"录入完成"))
                        return click(button, button->rect().center());
            });
            press(u"F11"_s);
        };
        scan(u"01020001"_s);
        sell(u"2"_s);
        scanPacks();
        sell(u"1"_s); // one goes back, but which?
        // Two codes for one pack say nothing about which pack is left, so both are dropped and
        // have to be scanned again.
        QCOMPARE(value(u"select max(msfx_TraceCode) from tmp_pos_mxls"_s), QString());
        sell(u"2"_s);
        scanPacks();
        sell(u"3"_s);
        {
            // Two codes for three packs bring the question at payment. The checkout behind it is
            // left with Esc.
            const Answer thirdIsMissing(u"补录追溯码提示框"_s, u"Tab, Return"_s), checkout(u"收款结帐"_s, u"Esc"_s);
            press(u"F12"_s);
        }
        // Now there are as many packs as codes, and the payment asks for nothing more.
        sell(u"2"_s);
        payCash();
        // Head and line of the sold bill have to hold the same codes; the text ends in true when
        // they do.
        QCOMPARE(
            value(
                u"select m.msfx_TraceCode || (m.msfx_TraceCode = l.msfx_TraceCode) from retmast m join retmxls l using (lshh) order by lshh desc limit 1"_s),
            u",81122330000000000001,81122330000000000002true"_s);
        // The tests that follow scan without codes.
        setUp(u"启用码上放心"_s, u"否"_s);
    }

    // The clerk has forgotten something: the cashier changes the slip, whose number stays.
    void slip()
    {
        // Makes the slip in the database as the clerk's station would: an open bill, one line from
        // a batch in stock, its sums, then the handing over.
        const QString serial = value(u"select lshh from open_till_bill('813', 'LHJ', 'LSA')"_s);
        shop.database().run(
            u"insert into tmp_pos_mxls (lshh, plh, spid, spbh, spmch, shl, dj, lshj, sshje, ysje, shlv, GuidPiCi, hw, "
            u"pihao) "
            "select :lshh, 1, g.spid, spbh, spmch, 1, lshj, lshj, lshj, lshj, shlv, GuidPiCi, hw, pihao "
            "from spkfk g join Store_pihao_pici b on b.spid = g.spid where spbh = '01020001' limit 1"_s,
            { { u"lshh"_s, serial } });
        shop.database().run(
            u"update tmp_pos_mast set sshje = 16.8, ysje = 16.8 where lshh = :lshh"_s, { { u"lshh"_s, serial } });
        shop.database().run(u"select SBP_ls_rq_huajia(:lshh, 'LSA', '')"_s, { { u"lshh"_s, serial } });
        {
            const Answer sure(u"确定要修改零售划价单"_s, u"Tab, Return"_s);
            const Answer list(u"零售划价单提取"_s, [] {
                show(u"slips"_s);
                press(u"Return"_s);
            });
            press(u"F9"_s);
        }
        scan(u"01020003"_s);
        QCOMPARE(lines(), 2);
        // Paying a changed slip asks once more before it replaces the clerk's.
        const Answer sure(u"确定要修改零售划价单"_s, u"Tab, Return"_s);
        payCash();
        // The slip is used up and can't be fetched and paid a second time.
        QCOMPARE(value(u"select count(*) from tmp_pos_mast_hj"_s), u"0"_s);
    }

    // A customer comes for the same goods again: they cost what they cost today.
    void boughtAgain()
    {
        scan(u"01020001"_s);
        scan(u"01020003"_s);
        {
            const Answer name(u"保存常用药方"_s, [] {
                type(u"12000001000"_s); // her telephone
                press(u"Tab"_s);
                type(u"王阿姨"_s);
                show(u"combination"_s);
                press(u"Return, Return"_s);
            });
            // Saving it also empties the till, so what comes back below can only come from the
            // saved list.
            run(saveCombination);
        }
        QCOMPARE(lines(), 0);
        shop.database().run(u"update spkfk set lshj = 17 where spbh = '01020001'"_s);
        {
            // The first pack was 16.80 when it was saved and is 17.00 now. The cashier is told,
            // and today's price goes on the bill.
            const Answer sure(u"确定是/否提取商品组合：王阿姨"_s), dearer(u"原为 16.80 元，现为 17.00 元"_s);
            const Answer list(u"提取常用药方"_s, [] {
                QApplication::activeModalWidget()->findChild<QWidget *>(u"card"_s)->setFocus();
                type(u"12000001000"_s);
                press(u"Return"_s);
                show(u"combinations"_s);
                press(u"Return"_s);
            });
            run(addCombination);
            QTest::qWait(20);
        }
        QCOMPARE(bill(), u"01020001 1 17, 01020003 1 6.8"_s);
        // Another cashier sells this time. He is gone when the bill is brought back, which must
        // not prevent it.
        press(u"F2"_s);
        scan(u"fxw"_s);
        payCash();
        // The past bill is asked for only after this, here and in the tests below.
        finishBackups();
        press(u"F2"_s);
        scan(u"yxm"_s);
        shop.database().run(u"update S_Info_ZhiYuan set beactive = '否' where LoginName = 'fxw'"_s); // has left since
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        // The doctor named today has to outlast the goods that are taken from the old bill.
        till->head().row().set(u"yshname", u"温如玉"_s); // who has sent her today
        const Answer list(u"零售提取历史单据"_s, [] {
            show(u"past-bills"_s);
            press(u"Return"_s);
        });
        run(addPastBill);
        QCOMPARE(bill(), u"01020001 1 17, 01020003 1 6.5"_s); // for members, though it was bought without a card
        QCOMPARE(till->head().row().text(u"yshname"), u"温如玉"_s);
    }

    // A reward for nothing comes with the old bill as long as it is one. Nobody pays for it without having asked.
    void rewardAgain()
    {
        setUp(u"启用商品促销"_s, u"是"_s);
        // Whoever buys for 28 gets this article for nothing, and 01020009 alone costs 28.
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, youxj, spid, cxjg, cxje) "
                            "select 'CX5', 1, 5, spid, 0, 28 from spkfk where spbh = '01040007'"_s);
        scan(u"01020009"_s);
        {
            const Answer gift(u"是/否赠品"_s, u"Tab, Return"_s);
            scan(u"01040007"_s);
        }
        payCash();
        finishBackups();
        {
            // The reward is offered again and not simply copied, so the question comes once more.
            const Answer list(u"零售提取历史单据"_s), gift(u"是/否赠品"_s, u"Tab, Return"_s);
            run(addPastBill);
        }
        QCOMPARE(bill(), u"01020009 1 28, 01040007 1 0"_s);
        till->lines().removeAll();
        // Without the offer the same past bill leaves the reward out and says so, where it could
        // have charged for it.
        shop.database().run(u"delete from cuxfamx"_s);
        const Answer list(u"零售提取历史单据"_s), dear(u"现在不再免费"_s);
        run(addPastBill);
        QCOMPARE(bill(), u"01020009 1 28"_s);
    }

    // A bill that comes back is for the same member and has the same goods, whatever their numbers are by now, and
    // whoever has the old ones.
    void renumbered()
    {
        const QString goods = u"01020003"_s, other = u"01020011"_s;
        const auto renumber
            = [this](const QString &table, const QString &column, const QString &from, const QString &to) {
                  shop.database().run(u"update %1 set %2 = :to where %2 = :from"_s.arg(table, column),
                      { { u"from"_s, from }, { u"to"_s, to } });
              };
        const auto member = [this] { return till->head().row().text(u"CardCode"); };
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        scan(goods);
        const QString price = bill();
        {
            const Answer aside(u"零售挂账备注"_s);
            press(u"F10"_s);
        }
        QCOMPARE(value(u"select xshyid from gz_pos_mast"_s), till->head().sellerId()); // another one may have her name
        // The old number is freed before another card gets it. The other way round both cards
        // would have it, and the second change would hit both.
        renumber(u"Base_Info_Card"_s, u"CardCode"_s, u"6WWW00001"_s, u"NEW1"_s);
        renumber(u"Base_Info_Card"_s, u"CardCode"_s, u"6WWW00002"_s, u"6WWW00001"_s);
        {
            const Answer list(u"零售挂账单提取"_s);
            press(u"F10"_s);
        }
        // The waiting bill has found its member under the new number, not the card that now
        // carries the old one.
        QCOMPARE(member() + bill(), u"NEW1"_s + price);
        payCash();
        finishBackups();
        renumber(u"Base_Info_Card"_s, u"CardCode"_s, u"NEW1"_s, u"NEW2"_s);
        // The same exchange for the goods: the article sold becomes NEW3, and a different one
        // takes over its code.
        renumber(u"spkfk"_s, u"spbh"_s, goods, u"NEW3"_s);
        renumber(u"spkfk"_s, u"spbh"_s, other, goods);
        {
            const Answer list(u"零售提取历史单据"_s);
            run(addPastBill);
        }
        // Only the code may differ. Quantity and price have to be those of the article that was
        // really sold.
        QCOMPARE(member() + bill(), u"NEW2"_s + QString(price).replace(goods, u"NEW3"_s));
        // Undoes the exchange in the opposite order, again freeing each number before it is given
        // back.
        renumber(u"spkfk"_s, u"spbh"_s, goods, other);
        renumber(u"spkfk"_s, u"spbh"_s, u"NEW3"_s, goods);
        renumber(u"Base_Info_Card"_s, u"CardCode"_s, u"6WWW00001"_s, u"6WWW00002"_s);
        renumber(u"Base_Info_Card"_s, u"CardCode"_s, u"NEW2"_s, u"6WWW00001"_s);
    }

    // What the shop has given up isn't replaced by another article whose code looks like it.
    void goneSince()
    {
        scan(u"01020005"_s);
        scan(u"01020009"_s);
        payCash();
        finishBackups();
        shop.database().run(u"update spkfk set beactive = '否' where spbh = '01020005'"_s);
        // The new code begins with the one given up, so a search for the beginning would find the
        // wrong article.
        shop.database().run(u"update spkfk set spbh = '010200051' where spbh = '01040007'"_s);
        const Answer list(u"零售提取历史单据"_s), gone(u"没有此商品"_s);
        run(addPastBill);
        QTest::qWait(20);
        QCOMPARE(bill(), u"01020009 1 28"_s);
    }

    // The bill of just now, as it was; and what is brought back of it.
    void afterwards()
    {
        // Takes the last bill sold, whichever of the tests before has left it.
        const QString djbh = value(u"select djbh from retmast order by lshh desc limit 1"_s);
        Tcaxun_recur_ls window(session, djbh);
        window.resize(1366, 603);
        window.show();
        picture(&window, u"retail-redisplay"_s);
        const Rows sold = shop.database().run(
            u"select * from SBP_ls_pos_RefundSelect(to_char(current_date, 'yyyy-mm-dd'), '小票号', '', 'WWW')"_s);
        {
            const Answer choice(u"零售退货选择"_s, [] {
                // Space marks the first line, and only that one may be noted for the refund,
                // together with this till's number.
                press(u"Space"_s);
                show(u"refund-lines"_s);
                press(u"Return"_s);
            });
            QVERIFY(chooseRefundLines(till.get(), session, sold));
        }
        QCOMPARE(value(u"select string_agg(xiaoph || plh || clientid, ' ') from temp_posRefundmxls"_s),
            sold.first().text(u"xiaoph") + sold.first().text(u"plh") + session.clientId());
        // The other window had the keyboard; the keys of the next test have to reach the till
        // again.
        till->activateWindow();
    }

    // Units that were never in stock, or are all locked, come out of a pack of another number, whoever opens it.
    void looseUnits_data()
    {
        QTest::addColumn<QString>("opensItself");
        QTest::addColumn<QString>("units");
        QTest::addColumn<QString>("pack");
        // Only here does the cashier open the pack with a key. In the other rows the payment does
        // it, with no units in stock or with locked ones.
        QTest::newRow("by the cashier") << u"否"_s << u"990002"_s << u"01020003"_s;
        QTest::newRow("when it is paid") << u"是"_s << u"990008"_s << u"01080001"_s;
        QTest::newRow("the others are locked") << u"是"_s << u"990002"_s << u"01020003"_s;
    }
    void looseUnits()
    {
        QFETCH(QString, opensItself);
        QFETCH(QString, units);
        QFETCH(QString, pack);
        setUp(u"启用商品自动拆零"_s, opensItself);
        // Opened again so that the till works with the changed setting.
        open();
        const double packs = stock(pack), loose = stock(units);
        // All batches of the units are locked and no longer point to the pack they came from, so
        // the pack has to be found in another way.
        shop.database().run(u"update Store_pihao_pici set pihao = 'L', dangqzht = '停售', pici_from = '' "
                            "where spid = (select spid from spkfk where spbh = '%1')"_s.arg(units));
        if (opensItself == u"是") {
            // The message about locked batches comes only if there are units at all. An Answer
            // made regardless would wait for it in vain.
            std::optional<Answer> barred;
            if (loose > 0)
                barred.emplace(u"有不能销售的批号：L（停售）\n请核对手上的批号"_s);
            scan(units);
        } else {
            const Answer none(u"库存不足"_s), opened(u"拆零成功！"_s);
            scan(units);
            press(u"Shift+F3"_s);
        }
        QCOMPARE(lines(), 1);
        payCash();
        // The pack gives twelve units and one is sold, so there are eleven more than before.
        QCOMPARE(stock(units), loose + 11);
        QCOMPARE(stock(pack), packs - 1);
        QCOMPARE(value(u"select count(*) from Store_pihao_pici where shl < 0"_s), u"0"_s);
        QCOMPARE(faults(), QString());
        setUp(u"启用商品自动拆零"_s, u"否"_s);
    }

    // She buys at members' prices at once. Before, the cashier had typed a number that nobody has.
    void newMember()
    {
        scan(u"01020011"_s);
        const Field *const field = Field::of(till->findChild<QWidget *>(u"cardcode"_s));
        // After Ctrl+F3 the field is empty again. With no key the wrong number stays in it, and
        // the new card has to replace it below.
        for (const QString &next : { u"Ctrl+F3"_s, QString() }) { // to another card, or none
            const Answer unknown(u"没有找到“55555”"_s);
            press(u"F3"_s);
            scan(u"55555"_s);
            QTest::qWait(20);
            press(next);
            QCOMPARE(field->text(), next.isEmpty() ? u"55555"_s : QString());
        }
        const Answer refresh(u"请问是否刷新会员价？"_s), done(u"价格刷新完成"_s);
        const Answer saved(u"保存成功!"_s), card(u"卡信息快速录入维护"_s, [] {
            type(u"赵六"_s);
            show(u"new-card"_s);
            press(u"Alt+S"_s);
            QTest::qWait(20);
            // Closes the dialog if saving has left it open, so that the test goes on and fails at
            // the checks instead of hanging.
            if (QWidget *const open = QApplication::activeModalWidget())
                open->close();
        });
        press(u"Alt+C"_s);
        QCOMPARE(till->head().row().text(u"CardName"), u"赵六"_s);
        QCOMPARE(value(u"select CardType from Base_Info_Card where CardName = '赵六'"_s), u"积分卡"_s);
        QCOMPARE(field->text(), till->head().row().text(u"CardCode"));
        payCash();
        // The price for members, although the article was scanned before the card existed.
        QCOMPARE(number(u"select sshje from retmast order by lshh desc limit 1"_s), 12.0);
    }

    // The drawer's cable is out. Nothing was to be printed, so nobody looks for paper.
    void drawerOutOfReach()
    {
        setUp(u"钱箱"_s, u"端口"_s, u"/dev/none"_s);
        setUp(u"钱箱"_s, u"设备类型"_s, u"钱箱"_s);
        open();
        scan(u"01020001"_s);
        // The money is taken and the bill is done all the same. The message may speak only of the
        // drawer.
        const Answer told(u"款已收过，钱箱没有打开！"_s);
        payCash();
        QTest::qWait(20);
    }

    // It has brought the database up to date while a customer was being served.
    void newerProgram()
    {
        Database &database = shop.database();
        // Takes the present state as the one this program belongs to, so that the change below is
        // noticed as a newer one.
        database.expectProgram(database.installedProgram());
        scan(u"01020005"_s);
        // Does what an update might: a function the till needs is gone under its old name, and the
        // mark of the installed program differs. Nothing puts either back.
        database.runScript("alter function till_offers rename to offers_at_tills; "
                           "update installed_program set fingerprint = 'newer'");
        {
            const Answer told(u"请关闭程序后重新打开。\n这张单可先按 F10"_s);
            scan(u"01010001"_s);
        }
        {
            // Putting the bill aside still has to work, or the customer's goods would be lost with
            // the restart.
            const Answer note(u"零售挂账备注"_s, u"Return"_s);
            press(u"F10"_s);
        }
        QCOMPARE(lines(), 0);
        // Only the first article was put aside. The scan that met the newer program has left no
        // line.
        QCOMPARE(number(u"select count(*) from gz_pos_mxls"_s), 1.0);
    }
};

QTEST_MAIN(BillCommandsTest)
#include "BillCommandsTest.moc"
