/*
 * Tests a till whose bill changes under the cashier's hands: offers, cards, doses, discounts,
 * recalls and scans that come too early. Each test drives the real window by keys and scans, then
 * compares the sum, the lines or the rows in the database with figures worked out beforehand. The
 * window, the settings and the database are shared by all tests, so a test that alters prices,
 * offers or settings mostly puts them back itself. What is left on the bill is deleted after each
 * test. Short waits let messages appear that come only after the key was handled.
 */
#include "client/shell/BillBackups.h"
#include "client/shell/Login.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Grid.h"
#include "tests/client/retail/OpenTill.h"

#include <QAbstractItemView>
#include <QDir>

// Customers change their minds, and cashiers press the next key before the last one was finished.
class ChangedBillTest : public QObject, OpenTill
{
    Q_OBJECT

    double paid() const { return till->lines().totals().paid; }
    int lines() const { return till->lines().totals().count; }
    double points(const QString &card)
    {
        return number(u"select jifen from Base_Info_Card where CardCode = '%1'"_s.arg(card));
    }
    // Replaces whatever was on offer, so at most one offer exists, and it is for article 01020003.
    // The text holds the values of cxjg, cxshl, cxje and cxkoul in that order and goes into the
    // statement as it stands: "1, 9, 0, 100" makes cxjg 1 and cxshl 9.
    void offer(int kind, const QString &what)
    {
        shop.database().run(u"delete from cuxfamx"_s);
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl, cxje, cxkoul) "
                            "select 'CX1', 1, spid, %1, %2 from spkfk where spbh = '01020003'"_s.arg(kind)
                                .arg(what));
    }
    static void take(const QString &doses)
    {
        // Ctrl+A lets the new number replace the one that the dialog already shows; otherwise the
        // digits might be added to it.
        const Answer copies(u"填写购买份数"_s, [&doses] {
            press(u"Ctrl+A"_s);
            type(doses);
            press(u"Return"_s);
        });
        press(u"Ctrl+F5"_s);
    }
    // What is typed there is refused, and the checkout left.
    void refusedAtCheckout(const QString &refusal, const std::function<void()> &typing)
    {
        // The inner block ends the answer to the refusal before Esc leaves the checkout. The
        // typing therefore has to raise the message itself, and to close whatever it opened beyond
        // the checkout.
        const Answer checkout(u"收款结帐"_s, [&] {
            {
                const Answer refused(refusal);
                typing();
                QTest::qWait(20);
            }
            press(u"Esc"_s);
        });
        press(u"F12"_s);
    }

private slots:
    void initTestCase()
    {
        // These hold for all tests unless one changes them: no receipts are printed, promotions
        // count, and a price below cost raises no warning. They are set before the till is opened
        // at the end.
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        setUp(u"启用商品促销"_s, u"是"_s);
        ini.set(u"界面控制"_s, u"零售收款零售价低于成本价提示"_s, u"否"_s);
        // Makes the user yxm a member of the role admin. An entry that exists already is left
        // alone, so the statement can be repeated on the same database.
        shop.database().run(u"insert into S_JueSe_UserList (jsID, ZhyID) select 'admin', ZhyID from S_Info_ZhiYuan "
                            "where LoginName = 'yxm' on conflict do nothing"_s);
        open();
    }
    void cleanup()
    {
        // Runs after each test and each data row. A test that ended with a payment has an empty
        // bill, and there the question about deleting all goods isn't expected, so the key isn't
        // pressed.
        if (lines() == 0)
            return;
        const Answer sure(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
        press(u"Ctrl+F12"_s);
    }

    // The cashier sees what she has scanned while the server still writes it, and no longer when that fails.
    void seenWhileItIsWritten()
    {
        const auto shows = [this](const QString &sum) {
            return std::ranges::any_of(
                till->findChildren<QLabel *>(), [&](const QLabel *label) { return label->text() == sum; });
        };
        // A second connection holds the table in exclusive mode, which stops writers but still
        // admits plain reads. The till's own insert thus hangs for as long as the other
        // transaction is open.
        Database other(shop.connection()), &ours = shop.database();
        other.run(u"begin"_s);
        other.run(u"lock table tmp_pos_mxls in exclusive mode"_s);
        bool isSeen = false, isTakenBack = false;
        // Called while the till waits for its insert. That is the one moment at which the price
        // must already be on the screen without being in the table. After the false returned here
        // the test expects the message that the article was not entered.
        ours.whileWaiting = [&](int) {
            isSeen = shows(u"16.80"_s);
            return false;
        };
        {
            // By the time this message stands, the sum must have gone from the screen. The hook is
            // removed and the lock released before Return, because the same article is scanned
            // again below and has to get through.
            const Answer cancelled(u"布洛芬缓释胶囊 没有录入单据"_s, [&] {
                isTakenBack = !shows(u"16.80"_s);
                ours.whileWaiting = {};
                other.run(u"rollback"_s);
                press(u"Return"_s);
            });
            scan(u"01020001"_s);
        }
        QVERIFY(isSeen);
        QVERIFY(isTakenBack);
        QTest::qWait(20);
        QCOMPARE(lines(), 0); // as she was told
        scan(u"01020001"_s);
        QTest::qWait(20);
        QCOMPARE(paid(), 16.8);
    }

    // This article costs 1 yuan for each 30 that are spent. The customer took some of it first.
    void rewardScannedEarly_data()
    {
        QTest::addColumn<QString>("first");
        QTest::addColumn<double>("paid");
        // Two boxes at 16.80 make 33.60, which earns the reward once. The single piece taken first
        // drops to 1 yuan and the one scanned last costs the full 6.80: 33.60 + 1 + 6.80 = 41.40.
        QTest::newRow("one, as many as are earned") << u"1"_s << 2 * 16.8 + 1 + 6.8;
        // A line of three isn't split for a single reward. It stays at 3 * 6.80 = 20.40, and the
        // piece scanned last gets the price of 1 yuan: 33.60 + 20.40 + 1 = 55.00.
        QTest::newRow("three, which stay three") << u"3"_s << 2 * 16.8 + 3 * 6.8 + 1;
    }
    void rewardScannedEarly()
    {
        QFETCH(QString, first);
        offer(5, u"1, 0, 30, 100"_s);
        scan(u"01020003"_s);
        press(u"Up"_s);
        type(first);
        press(u"Return"_s);
        for (const QString &next : { u"01020001"_s, u"01020001"_s, u"01020003"_s })
            scan(next);
        QTest::qWait(20);
        QFETCH(double, paid);
        // The expected sum is put together from doubles and may be off in its last bits, so it is
        // rounded before the comparison.
        QCOMPARE(this->paid(), rounded(paid));
        shop.database().run(u"delete from cuxfamx"_s);
    }

    // He took the reward first, and goes on shopping after his bill was put aside.
    void rewardOfASuspendedBill()
    {
        offer(5, u"1, 0, 30, 100"_s);
        scan(u"01020003"_s);
        {
            const Answer remark(u"零售挂账备注"_s);
            press(u"F10"_s);
        }
        // The till is opened anew between putting aside and taking up, so what is known of the
        // reward has to come from the stored bill and not from the window.
        open();
        {
            const Answer list(u"零售挂账单提取"_s);
            press(u"F10"_s);
        }
        scan(u"01020001"_s);
        scan(u"01020001"_s);
        QTest::qWait(20);
        QCOMPARE(paid(), 2 * 16.8 + 1);
        shop.database().run(u"delete from cuxfamx"_s);
    }

    // An offer below cost begins while he buys. One more is refused; what he is told of the others, he pays.
    void toldWhatIsPaid()
    {
        // The till is opened again after the setting has changed, here and at the end of the test.
        // With it on, an offer of 1 yuan is stopped as below cost.
        ini.set(u"界面控制"_s, u"零售收款零售价低于成本价拦截"_s, u"是"_s);
        open();
        scan(u"01020003"_s);
        scan(u"01020003"_s);
        offer(2, u"1, 9, 0, 100"_s);
        {
            const Answer refused(u"已拦截"_s); // and nothing else
            scan(u"01020003"_s);
            QTest::qWait(20);
        }
        QCOMPARE(paid(), 2 * 6.8);
        // Refusing the third piece left the two others at 2 * 6.80 = 13.60. The next article
        // brings the offer to them as well, 2 * 1.00 = 2.00, and the customer must be told of the
        // change before he pays 16.80 + 2.00.
        const Answer told(u"原为 13.60 元，现为 2.00 元"_s);
        scan(u"01020001"_s);
        QTest::qWait(20);
        QCOMPARE(paid(), 16.8 + 2);
        shop.database().run(u"delete from cuxfamx"_s);
        till->lines().removeAll();
        ini.set(u"界面控制"_s, u"零售收款零售价低于成本价拦截"_s, u"否"_s);
        open();
    }

    // One is allowed, five aren't; neither the law nor the offer asks how they came onto the bill.
    void tooManyByCopies_data()
    {
        QTest::addColumn<QString>("refusal");
        QTest::newRow("controlled drug") << u"管制特殊药品最大允许销售数量:2"_s;
        QTest::newRow("limited offer") << u"限购数量为：2"_s;
    }
    void tooManyByCopies()
    {
        QFETCH(QString, refusal);
        // Both limits are in force in both rows, for different articles. The row's refusal decides
        // which of the two is scanned, and so which limit is met.
        shop.database().run(u"update spkfk set MaxSaleVolume = 2 where spbh = '01020007'"_s);
        offer(2, u"1, 2, 0, 100"_s);
        scan(u"01020001"_s);
        scan(refusal.startsWith(u"管制") ? u"01020007"_s : u"01020003"_s);
        const Answer refused(refusal);
        take(u"5"_s);
        QTest::qWait(20);
        // The refusal must leave no half-changed bill: the hint still says one dose, and the
        // tables hold one copy and two pieces, one of each article. The condition on spid leaves
        // out the line that is begun but has no article yet.
        QCOMPARE(till->findChild<QLabel *>(u"hint"_s)->text(), u"购买份数:1份"_s);
        QCOMPARE(value(u"select concat_ws(' ', copys, (select sum(shl) from tmp_pos_mxls where spid <> '')) "
                       "from tmp_pos_mast where lshh = '%1'"_s.arg(till->head().serial())),
            u"1 2"_s);
        shop.database().run(u"delete from cuxfamx"_s);
    }

    // A dose of a herb may be a gram and a half.
    void weighedDoses()
    {
        const auto weigh = [](const QString &grams) {
            press(u"Up"_s);
            type(grams);
            press(u"Return"_s);
        };
        scan(u"03010001"_s);
        weigh(u"1.5"_s);
        take(u"7"_s);
        // 1.5 grams in seven doses are 10.5.
        QCOMPARE(till->lines().totals().quantity, 10.5);
        {
            // A total typed over a line of doses is divided again: 15.75 / 7 = 2.25, which comes
            // out even and is accepted with a message.
            const Answer told(u"单份数量是 2.25"_s);
            weigh(u"15.75"_s);
            QTest::qWait(20);
        }
        QCOMPARE(value(u"select trim_scale(sum(shl)) from tmp_pos_mxls where spbh = '03010001'"_s), u"15.75"_s);
        // 15.8 / 7 = 2.2571... doesn't come out even, so this total can't be made of seven equal
        // doses and is refused.
        const Answer refused(u"单份数量 * 7份"_s);
        weigh(u"15.8"_s);
        QTest::qWait(20);
    }

    // Seven doses of herbs, and a box of something else before and after them.
    void boxBesideDoses()
    {
        scan(u"01020001"_s);
        scan(u"03010001"_s);
        take(u"7"_s);
        scan(u"01020003"_s);
        const auto pieces = [this] {
            return value(
                u"select string_agg(trim_scale(shl) || '', ' ' order by spbh) from tmp_pos_mxls where spid <> ''"_s);
        };
        // Sorted by code, so the herb comes last. Only its single gram was multiplied by seven;
        // the box scanned before the doses and the one scanned after them stay at one.
        QCOMPARE(pieces(), u"1 1 7"_s);
        // The line that has been begun is dropped first, so that the herb can be located and
        // removed without an open line in the way.
        till->lines().dropUnfinished();
        till->lines().rows().locate({ { u"spbh"_s, u"03010001"_s } });
        till->lines().remove();
        // With the herb gone nothing is left that was sold in doses, and the bill falls back to
        // one copy. The box scanned next is then a line of its own with one piece, which gives
        // three ones.
        QCOMPARE(till->head().copies(), 1.0);
        scan(u"01020003"_s);
        QCOMPARE(pieces(), u"1 1 1"_s);
    }

    // Three doses of two articles, then of one: back to a single dose.
    void dosesAfterADeletion()
    {
        scan(u"01020001"_s);
        scan(u"01020003"_s);
        take(u"3"_s);
        {
            const Answer sure(u"确定要删除你选择的这条商品吗？"_s, u"Tab, Return"_s);
            // Up leaves the new line for the last article, 01020003, and that one is deleted. The
            // three doses remain for the other: 3 * 16.80 = 50.40.
            press(u"Up, Ctrl+Del"_s);
        }
        QCOMPARE(paid(), 3 * 16.8);
        // One dose must divide what is left by the three that were in force, not by a number
        // forgotten with the deleted line.
        take(u"1"_s);
        QCOMPARE(paid(), 16.8);
    }

    void giftsFromOtherBatches_data()
    {
        QTest::addColumn<QString>("article");
        QTest::addColumn<QString>("bought");
        QTest::addColumn<int>("gifts"); // for two
        // Forty pieces at one gift for two earn 20 gifts. The ten left in the first batch aren't
        // enough for them, so all 20 come from the next one, which holds 24.
        QTest::newRow("40 of 50, 20 of the next 24") << u"01020004"_s << u"40"_s << 1;
        // Thirty pieces at two gifts for two earn 30 gifts. The first batch still has ten, and the
        // next one gives the other 20.
        QTest::newRow("30 of 40, the other 10 and the next 20") << u"01030001"_s << u"30"_s << 2;
    }
    void giftsFromOtherBatches()
    {
        QFETCH(QString, article);
        QFETCH(QString, bought);
        QFETCH(int, gifts);
        // With negative stock forbidden, the gifts have to be found in batches that really hold
        // them.
        setUp(u"允许零售负库存"_s, u"否"_s);
        shop.database().run(u"update Store_pihao_pici set sxrq = '2097-01-01' "
                            "where spid = (select spid from spkfk where spbh = '01020004')"_s);
        // Written out here because offer() knows only one article and sets no zengpshl. The price
        // is the list price, so the gifts are the whole advantage.
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl, zengpshl) "
                            "select 'CX1', 1, spid, 3, lshj, 2, %1 from spkfk where spbh = '%2'"_s.arg(gifts)
                                .arg(article));
        scan(article);
        press(u"Up"_s);
        type(bought);
        press(u"Return"_s);
        payCash();
        // A paid bill leaves an empty till. The test then asks faults() as well, since a sale
        // could go through and still leave the books wrong.
        QCOMPARE(lines(), 0);
        QCOMPARE(faults(), QString());
        shop.database().run(u"delete from cuxfamx"_s);
        setUp(u"允许零售负库存"_s, u"是"_s);
    }

    // The customer goes back for one more box. Nobody types his eighteen digits again.
    void buyerKnownAlready()
    {
        // This class of medicine makes the checkout ask who is buying.
        shop.database().run(u"update spkfk set gsp_yshshx = '含麻黄碱类' where spbh = '01020001'"_s);
        scan(u"01020001"_s);
        {
            // Two dialogs are answered in one go: the buyer's number, name and telephone are
            // filled in, and then the checkout is left without paying. The bill stays open with
            // what was entered.
            const Answer checkout(u"收款结帐"_s, u"Esc"_s);
            const Answer buyer(u"检查身份证号"_s, [] {
                for (const QString &text : { u"110101199001011237"_s, u"王秀英"_s, u"13800000000"_s }) {
                    type(text);
                    press(u"Return"_s);
                }
                press(u"Return"_s);
            });
            press(u"F12"_s);
        }
        // Four times Return and not one letter: this succeeds only if the fields still hold what
        // was typed the first time. The number stored with the sale shows that they did.
        const Answer buyer(u"检查身份证号"_s, u"Return, Return, Return, Return"_s);
        payCash();
        QCOMPARE(value(u"select idcard from retmast order by lshh desc limit 1"_s), u"110101199001011237"_s);
        shop.database().run(u"update spkfk set gsp_yshshx = '' where spbh = '01020001'"_s);

        scan(u"01020001"_s);
        // The number is set on the head directly, and then the only line is deleted. An empty bill
        // must forget its buyer, or the next customer would buy under this number.
        till->head().row().set(u"idcard", u"110101199001011237"_s);
        const Answer sure(u"确定要删除"_s, u"Y"_s);
        press(u"Up, Ctrl+Del"_s);
        QCOMPARE(till->head().row().text(u"idcard"), QString()); // somebody else may come
    }

    // Ten percent off everything: what is on offer for less doesn't become dearer, and the amount is the one agreed on.
    void billDiscountWithAnOffer()
    {
        offer(2, u"1, 2, 0, 100"_s);
        scan(u"01020003"_s);
        scan(u"01020001"_s);
        // A leading tab marks the round in which the amount is typed instead of the rate. Ninety
        // percent of 16.80 is 15.12, and with the offer at 1 yuan that makes 16.12. The second
        // round agrees on 16 yuan for the whole bill.
        for (const auto &[keys, sum] : { std::pair(u"90"_s, 1 + 15.12), std::pair(u"\t16"_s, 16.0) }) {
            const Answer discount(u"零售整单折扣"_s, [&keys] {
                // Both rounds must start from 17.80, which is 16.80 + 1. If the second one started
                // from the discounted 16.12, discounts would pile up.
                QCOMPARE(QApplication::activeModalWidget()->findChild<QLineEdit *>(u"sshje"_s)->text(), u"17.80"_s);
                if (keys.startsWith(u'\t'))
                    press(u"Tab"_s);
                type(keys.trimmed());
                press(u"Return, Return"_s);
            });
            const Answer done(u"整单打折完成!"_s);
            press(u"F7"_s);
            QTest::qWait(20);
            QCOMPARE(paid(), sum);
        }
        shop.database().run(u"delete from cuxfamx"_s);
    }

    // 6.80 when it was scanned, 10 by now: that is what a lower price is held against, and no discount makes it dearer.
    void discountOfAPriceThatHasChanged()
    {
        setUp(u"启用零售价最低折扣率拦截"_s, u"是"_s);
        scan(u"01020003"_s);
        // The line on the bill keeps its 6.80 while the article's price in the database rises.
        shop.database().run(u"update spkfk set lshj = 10 where spbh = '01020003'"_s);
        {
            // Six yuan are 60 % of today's 10 but 88 % of the 6.80 on the line. The refusal offers
            // a supervisor's leave, and Esc declines it.
            const Answer leaves(u"高级口令认证"_s, u"Esc"_s), refused(u"折扣低于设定折扣,不准修改单价!"_s);
            press(u"Up, Tab"_s);
            type(u"6"_s);
            press(u"Return"_s);
        }
        // Leaves the price that was refused, so that the next key reaches the bill and not the
        // open cell.
        press(u"Esc"_s);
        {
            const Answer dearer(u"价格有变化，本单原为 6.80 元，现为 10.00 元"_s);
            press(u"F8"_s);
        }
        {
            // First 120 percent is tried, which would be 12 yuan against a list price of 10. The
            // refusal keeps the dialog open; three steps back lead to the rate again, and 90
            // percent of 10 gives the 9.00 compared below.
            const Answer discount(u"单品折扣"_s, [] {
                const Answer refused(u"打折后的单价不能高于零售价 10 元"_s);
                type(u"120"_s);
                press(u"Return, Return"_s);
                press(u"Shift+Tab, Shift+Tab, Shift+Tab"_s);
                type(u"90"_s);
                press(u"Return, Return"_s);
            });
            press(u"F8"_s);
        }
        QCOMPARE(paid(), 9.0);
        shop.database().run(u"update spkfk set lshj = 6.8 where spbh = '01020003'"_s);
        setUp(u"启用零售价最低折扣率拦截"_s, u"否"_s);
    }

    // A supervisor has allowed half the price of one article. That is no leave for another one.
    void leaveForWhatWasRead()
    {
        setUp(u"启用零售价最低折扣率拦截"_s, u"是"_s);
        // The supervisor zrn needs a known password, since the dialog further down is answered
        // with it.
        storePassword(
            shop.database(), value(u"select ZhyID from S_Info_ZhiYuan where LoginName = 'zrn'"_s), u"secret"_s);
        // Does what needs leave, grants it as the supervisor, and returns the end of the newest
        // log entry, after its last ": ". The text shows exactly which article, quantity and price
        // the leave was given for.
        const auto isAllowed = [this](const std::function<void()> &what) {
            const Answer allows(u"高级口令认证"_s, [] {
                type(u"zrn"_s);
                press(u"Return"_s);
                type(u"secret"_s);
                press(u"Return, Return"_s);
            });
            what();
            return value(
                u"select UserOperation from S_Logs where RunModuleName = '高级口令认证' order by RowID desc limit 1"_s)
                .section(u": "_s, -1);
        };
        BillLines &lines = till->lines();
        // The begun line is dropped and the first line made current, so that the discount doesn't
        // fall on an empty one.
        const auto take = [&](const QString &article) {
            scan(article);
            lines.dropUnfinished();
            lines.rows().moveTo(0);
        };
        take(u"01020011"_s);
        QCOMPARE(isAllowed([&] { lines.discount(6.3); }), u"阿司匹林泡腾片 1 只收 6.30 元"_s);
        take(u"01020003"_s);
        // 75 percent of 6.80 is 5.10. The first article isn't mentioned again: 75 percent of its
        // 12.60 would be 9.45, which is more than the 6.30 already allowed.
        QCOMPARE(isAllowed([&] { lines.discountAll(75); }), u"对乙酰氨基酚片 1 只收 5.10 元"_s);
        // 78 percent of 6.80 is 5.30, above the 5.10 that was allowed. No answer is set up here,
        // so no dialog is expected.
        lines.discountAll(78); // dearer than what was read
        setUp(u"启用零售价最低折扣率拦截"_s, u"否"_s);
    }

    // A warning that stood over the dialog has given the focus back, and with it a new line has begun.
    void billDiscountBesideANewLine()
    {
        scan(u"01020001"_s);
        // Focusing the goods begins a new line, and the check makes sure that it is being edited.
        // The discount has to reach the finished line all the same: 16.80 * 0.9 = 15.12.
        till->focusGoods();
        QVERIFY(till->lines().rows().isEditing());
        till->lines().discountAll(90);
        QCOMPARE(paid(), 15.12);
        scan(u"01020003"_s); // the customer may believe that it is cheaper, too
        QCOMPARE(paid(), 15.12 + 6.8);
        // The article scanned afterwards costs its full 6.80, so the hint must tell the cashier to
        // press F7 again.
        QVERIFY(till->findChild<QLabel *>(u"hint"_s)->text().contains(u"再按 F7"));
    }

    // 6WWW00001 is typed over 6WWW00002, and nobody waits for Enter.
    void cardTypedOverAnother()
    {
        // Read beforehand, because the cards may hold points from earlier sales and only the
        // difference counts.
        const double first = points(u"6WWW00001"_s), second = points(u"6WWW00002"_s);
        scan(u"01020011"_s);
        {
            const Answer refresh(u"请问是否刷新会员价？"_s), done(u"价格刷新完成"_s);
            press(u"F3"_s);
            scan(u"6WWW00002"_s);
        }
        QCOMPARE(paid(), 12.0);
        // Ctrl+A marks the first number so that the other one replaces it. No Return follows: the
        // checkout has to take over the card that is still being typed.
        press(u"F3, Ctrl+A"_s);
        type(u"6WWW00001"_s);
        const Answer refresh(u"请问是否刷新会员价？"_s), done(u"价格刷新完成"_s);
        payCash();
        // Twelve yuan at the members' price bring twelve points, to the card that was typed last.
        // The one shown before gets none.
        QCOMPARE(points(u"6WWW00001"_s), first + 12);
        QCOMPARE(points(u"6WWW00002"_s), second);
    }

    // The article has a price for members and doesn't join the card's rate. The next one is scanned at once.
    void discountCardShownLate()
    {
        // The card takes ten percent off, but the article is exempt from such rates, so only its
        // price for members can apply.
        shop.database().run(u"update Base_Info_Card set koul = 90 where CardCode = '6WWW00001'"_s);
        shop.database().run(u"update spkfk set IsNo_Card_zhksp = '否' where spbh = '01020011'"_s);
        scan(u"01020011"_s);
        {
            const Answer refresh(u"请问是否刷新折扣卡<->0.9价格？"_s), done(u"折扣卡打0.9完成"_s);
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
        }
        scan(u"01020011"_s);
        // Twice the members' price of 12.00. The card's rate would have made 2 * 12.60 * 0.9 =
        // 22.68. The second piece was scanned with the card already shown and must be treated like
        // the first.
        QCOMPARE(paid(), 24.0);
        QCOMPARE(till->head().row().text(u"koul"), u"90"_s);
        payCash();
        // Payment starts a new bill, which must not inherit the rate of the last customer's card.
        QCOMPARE(till->head().row().text(u"koul"), u"100"_s);
        shop.database().run(u"update Base_Info_Card set koul = 100"_s);
    }

    // What was declined is neither the customer's price nor the cashier's: another card may change it, and only a card.
    void declinedCards_data()
    {
        QTest::addColumn<QStringList>("steps"); // each a card and the answer, or the last card is taken back
        QTest::addColumn<double>("first");
        QTest::addColumn<double>("next"); // scanned when the last card was there
        // Card 1 gives the members' price of 12.00. Card 2 takes ten percent off the list price:
        // 12.60 * 0.9 = 11.34.
        const double listed = 12.6, member = 12, discounted = 11.34;
        QTest::addRow("the same again") << QStringList{ u"2 no"_s, u"2 yes"_s } << discounted << discounted;
        QTest::addRow("another one") << QStringList{ u"1 no"_s, u"2 yes"_s } << discounted << discounted;
        QTest::addRow("then for members") << QStringList{ u"2 no"_s, u"1 yes"_s } << member << member;
        QTest::addRow("taken back") << QStringList{ u"1 no"_s, u"back"_s, u"2 yes"_s } << discounted << discounted;
        QTest::addRow("after one that counted")
            << QStringList{ u"2 yes"_s, u"1 no"_s } << discounted << discounted; // it stays
        // Declining keeps the old price just for what is on the bill already. The card itself
        // stays, so the next piece gets its rate: 12.60 for the first, 11.34 for the second.
        QTest::addRow("both") << QStringList{ u"1 no"_s, u"2 no"_s } << listed << discounted;
    }
    void declinedCards()
    {
        QFETCH(const QStringList, steps);
        QFETCH(const double, first);
        QFETCH(const double, next);
        shop.database().run(u"update spkfk set IsNo_Card_zhksp = '是' where spbh = '01020011'"_s);
        shop.database().run(u"update Base_Info_Card set koul = 90 where CardCode = '6WWW00002'"_s);
        scan(u"01020011"_s);
        for (const QString &step : steps) {
            const bool isWanted = step.endsWith(u"yes"_s);
            if (step == u"back") {
                press(u"Ctrl+F3"_s);
                continue;
            }
            const Answer asks(u"请问是否刷新"_s, isWanted ? u"Return"_s : u"Esc"_s);
            // The closing message comes only after a yes, so its answer is made only then. It is
            // held outside the condition because it has to last until the card has been scanned.
            std::optional<Answer> done;
            if (isWanted)
                done.emplace(u"完成,请核对价格!"_s);
            press(u"F3"_s);
            // The digit at the start of the step completes the card's number: "2 yes" scans
            // 6WWW00002.
            scan(u"6WWW0000"_s + step.first(1));
            QTest::qWait(20);
        }
        QCOMPARE(paid(), first);
        scan(u"01020011"_s);
        QCOMPARE(paid(), first + next);
        till->lines().discountAll(95);
        // 95 percent of 12.60 is 11.97. A line that is cheaper already keeps its price: in the row
        // "both" the first falls from 12.60 to 11.97 and the second stays at 11.34.
        QCOMPARE(paid(), std::min(first, 11.97) + std::min(next, 11.97));
        shop.database().run(u"update Base_Info_Card set koul = 100"_s);
    }

    // Nothing is called done that wasn't.
    void cardThatChangesNothing()
    {
        shop.database().run(u"update Base_Info_Card set koul = 90 where CardCode = '6WWW00001'"_s);
        scan(u"01020011"_s);
        // Up and Tab lead to the price of the line, where 12.50 is typed by hand. Such a price has
        // to survive the card's rate, which would make 11.34 of the list price.
        press(u"Up, Tab"_s);
        type(u"12.5"_s);
        press(u"Return"_s);
        {
            // The question is answered with yes, and yet the expected message isn't the usual one
            // for a finished refresh: it says that the price didn't change and that prices set by
            // hand were kept.
            const Answer asks(u"请问是否刷新折扣卡"_s), kept(u"这张卡价格不变\n手工改过的价格没有变: "_s);
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
        }
        QCOMPARE(paid(), 12.5);
        shop.database().run(u"update Base_Info_Card set koul = 100"_s);
    }

    void cardTakenBack()
    {
        scan(u"01020011"_s);
        {
            const Answer refresh(u"请问是否刷新会员价？"_s), done(u"价格刷新完成"_s);
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
        }
        // Taking the card back must undo its price, 12.00 to 12.60, and say so. The sale stored
        // afterwards may carry no trace of the card, hence the empty string from the three joined
        // columns.
        press(u"Ctrl+F3"_s);
        QVERIFY(till->findChild<QLabel *>(u"hint"_s)->text().contains(u"原为 12.00 元，现为 12.60 元"));
        QCOMPARE(paid(), 12.6);
        payCash();
        QCOMPARE(
            value(u"select concat(cardid, CardCode, CardName) from retmast order by lshh desc limit 1"_s), QString());
    }

    // What the doctor's rate and the card's make of the list price is the same for any quantity.
    void herbsOnPrescription()
    {
        // The dearest herb in good supply is taken. Its price is read from the database, so the
        // test doesn't depend on a certain article.
        const QString herb = value(u"select spbh from spkfk join spkfjc using (spid) "
                                   "where gsp_yshshx = '中药' and kcshl > 100 order by lshj desc limit 1"_s);
        const double listed = number(u"select lshj from spkfk where spbh = '%1'"_s.arg(herb));
        for (const QString &change : { u"update spkfk set IsNo_Card_zhksp = '是'"_s,
                 u"update Base_Info_YiShi set koul = 80"_s, u"update Base_Info_Card set koul = 90"_s })
            shop.database().run(change);
        // Doctor and card are put on the head directly, without the dialogs, before anything is
        // scanned.
        till->head().row().set({ { u"yshname"_s, value(u"select YshName from Base_Info_YiShi limit 1"_s) },
            { u"CardCode"_s, u"6WWW00001"_s } });
        scan(herb);
        // Two is typed first and ten over it. The second quantity must be priced from the list
        // price again, not from a price already reduced.
        for (const QString &quantity : { u"2"_s, u"10"_s }) {
            press(u"Up"_s);
            type(quantity);
            press(u"Return"_s);
        }
        // The doctor's 80 percent counts and the card's 90 isn't taken off as well. The price of
        // one unit is rounded to five places first, and the amount for ten only after that.
        QCOMPARE(paid(), rounded(10 * rounded(listed * 0.8, 5)));
        shop.database().run(u"update Base_Info_Card set koul = 100"_s);
    }

    // It says what happens, and of which article; what that cost only where the shop wants it.
    void belowCost_data()
    {
        QTest::addColumn<QString>("blocks");
        QTest::addColumn<QString>("shows");
        QTest::addColumn<QString>("told");
        QTest::addColumn<int>("sold");
        QTest::newRow("told") << u"否"_s << u"否"_s << u"不能低于成本价,只提示不拦截!\n01020003 对乙酰氨基酚片"_s << 1;
        QTest::newRow("with its cost") << u"否"_s << u"是"_s << u"元,只提示不拦截!"_s << 1;
        QTest::newRow("stopped") << u"是"_s << u"否"_s << u"不能低于成本价,已拦截!\n01020003 对乙酰氨基酚片"_s << 0;
    }
    void belowCost()
    {
        QFETCH(QString, blocks);
        QFETCH(QString, shows);
        QFETCH(QString, told);
        // The three settings belong together, and the till is opened again after they were
        // written. The test uses it once for its row and once to restore the quiet state that
        // other tests expect.
        const auto set = [this](const QString &warns, const QString &blocks, const QString &shows) {
            ini.set(u"界面控制"_s, u"零售收款零售价低于成本价提示"_s, warns);
            ini.set(u"界面控制"_s, u"零售收款零售价低于成本价拦截"_s, blocks);
            ini.set(u"界面控制"_s, u"零售收款零售价低于成本价显示成本价"_s, shows);
            open();
        };
        set(u"是"_s, blocks, shows);
        // At 3.80 the article costs less than the shop paid for it, which is what raises the
        // message.
        shop.database().run(u"update spkfk set lshj = 3.8 where spbh = '01020003'"_s);
        {
            const Answer dear(told);
            scan(u"01020003"_s);
            QTest::qWait(20);
        }
        // Compares with the column of the same row: one line when the cashier is merely told, none
        // when the sale is stopped.
        QTEST(lines(), "sold");
        shop.database().run(u"update spkfk set lshj = 6.8 where spbh = '01020003'"_s);
        till->lines().removeAll();
        set(u"否"_s, u"否"_s, u"否"_s);
    }

    // No number makes a third piece possible: it isn't taken, and the next article is scanned.
    void onePieceTooMany_data()
    {
        QTest::addColumn<QString>("article");
        QTest::addColumn<QString>("refusal");
        QTest::newRow("by law") << u"01020007"_s << u"管制特殊药品最大允许销售数量:2"_s;
        QTest::newRow("in stock") << u"01020010"_s << u"库存不足"_s;
    }
    void onePieceTooMany()
    {
        QFETCH(QString, article);
        QFETCH(QString, refusal);
        setUp(u"允许零售负库存"_s, u"否"_s);
        shop.database().run(u"update spkfk set MaxSaleVolume = 2 where spbh = '01020007'"_s);
        scan(article);
        // The limit by law is reached by scanning, as it is two. The stock is reached by typing
        // one piece less than there is: with 30 in stock, 29 are typed, the next scan makes it 30,
        // and the one after that is too many.
        if (article == u"01020010") {
            press(u"Up"_s);
            type(value(u"select trim_scale(kcshl - 1) from spkfjc join spkfk using (spid) where spbh = '01020010'"_s));
            press(u"Return"_s);
        }
        scan(article);
        {
            const Answer tooMany(refusal);
            scan(article);
            QTest::qWait(20);
        }
        scan(u"01020002"_s);
        // The refused piece must not block the line for what follows, so the next article is
        // written exactly once.
        QCOMPARE(value(u"select count(*) from tmp_pos_mxls where spbh = '01020002'"_s), u"1"_s);
        setUp(u"允许零售负库存"_s, u"是"_s);
    }

    // She forgets about it. The next article waits until she has taken it back.
    void cardOfNobody_data()
    {
        QTest::addColumn<QString>("card");
        QTest::addColumn<QString>("refusal");
        QTest::newRow("unknown") << u"6WWW99999"_s << u"没有找到“6WWW99999”"_s;
        QTest::newRow("blocked") << u"6WWW00003"_s << u"会员卡号经检测是无效的"_s;
    }
    void cardOfNobody()
    {
        QFETCH(QString, card);
        QFETCH(QString, refusal);
        shop.database().run(u"update Base_Info_Card set IsNo_blocked = '是' where CardCode = '6WWW00003'"_s);
        scan(u"01020001"_s);
        press(u"F3"_s);
        type(card);
        // The wrong card is refused twice: when Tab leaves the field, and when an article is
        // scanned while the number still stands there. Both times the cashier has to be told
        // again.
        for (const QString &next : { u"Tab"_s, QString() }) {
            const Answer refused(refusal);
            next.isEmpty() ? scan(u"01020002"_s) : press(next);
            QTest::qWait(20);
        }
        // Esc takes the number back. The article scanned over it was kept and now has to appear as
        // the second line, without being scanned again.
        press(u"Esc, Return"_s);
        QTRY_COMPARE(lines(), 2);
        QCOMPARE(till->head().row().text(u"CardName"), QString());
    }

    // The quantity is refused; the next ones are scanned before that is mended.
    void scannedIntoARefusedQuantity()
    {
        shop.database().run(u"update spkfk set MaxSaleVolume = 2 where spbh = '01020007'"_s);
        scan(u"01020007"_s);
        press(u"Up"_s);
        type(u"4"_s);
        // In the first round nothing is scanned on top of the 4, in the second an article is. Two
        // are allowed, so the quantity is refused both times and the article has to wait.
        for (const QString &next : { QString(), u"01020002"_s }) {
            const Answer tooMany(u"管制特殊药品最大允许销售数量:2"_s);
            scan(next);
            QTest::qWait(20);
        }
        // The same article is scanned once more while the first scan still waits, so the till asks
        // whether a second piece is meant.
        const Answer again(u"还要再录一件吗"_s, u"Y"_s);
        scan(u"01020002"_s);
        // Two replaces the refused four, and both waiting scans follow with one piece each: 2 + 1
        // + 1 = 4 pieces in three lines.
        type(u"2"_s);
        press(u"Return"_s);
        QTRY_COMPARE(lines(), 3);
        QCOMPARE(number(u"select sum(shl) from tmp_pos_mxls where spid <> ''"_s), 4.0);
    }

    // Who may take goods back is told where, and the quantity stays as it was. So it does when the next article is
    // scanned over it.
    void returnInTheWrongPlace()
    {
        scan(u"01020001"_s);
        // The negative quantity is refused by itself in the first round, and in the second while
        // another article arrives. That article must come onto the bill and the first line must
        // still hold one piece, not minus two.
        for (const QString &next : { QString(), u"01020002"_s }) {
            press(u"Up"_s);
            typeByHand(u"-2"_s);
            const Answer elsewhere(u"有专门的退货模块"_s);
            scan(next);
            QTest::qWait(20);
        }
        QCOMPARE(
            value(u"select string_agg(spbh || ' ' || shl, ', ' order by plh) from tmp_pos_mxls where spid <> ''"_s),
            u"01020001 1, 01020002 1"_s);
    }

    void negativePrice()
    {
        scan(u"01020001"_s);
        const Answer refused(u"单价不能为负数"_s);
        // Up goes from the new line to the article, and Tab to its price.
        press(u"Up, Tab"_s);
        type(u"-5"_s);
        press(u"Return"_s);
        QTest::qWait(20);
        // The refused price is still open and has to be given up before the sum shows 16.80 again.
        press(u"Esc, Esc"_s);
        QCOMPARE(paid(), 16.8);
    }

    // The next article is scanned while the focus is on a line, or in its quantity.
    void scannedOverALine()
    {
        scan(u"01020001"_s);
        QAbstractItemView *const view = till->grid().view();
        // The rectangle of a cell is given in the coordinates of the viewport, so the click goes
        // there and not to the view around it.
        click(view->viewport(), view->visualRect(view->model()->index(0, 2)).center());
        scan(u"01020002"_s);
        QCOMPARE(lines(), 2);
        press(u"Up"_s);
        // The focus is in the quantity of a line here. The scanned digits have to be recognized as
        // a code and become a third line.
        scan(u"6999006001361"_s);
        QTest::qWait(0);
        QCOMPARE(lines(), 3);
        {
            const Answer unknown(u"没有此商品：6999999999999"_s); // no quantity either
            press(u"Up"_s);
            scan(u"6999999999999"_s);
            QTest::qWait(20);
        }
        press(u"F3"_s); // no card, after all
        // F3 has opened the field for the card, and yet an article is scanned. It must be taken as
        // goods.
        scan(u"01020003"_s);
        QTest::qWait(0);
        QCOMPARE(lines(), 4);
        // A code that had slipped into a quantity would show up as a huge number. The greatest is
        // still one.
        QCOMPARE(value(u"select max(shl) from tmp_pos_mxls"_s), u"1"_s);
    }

    // The team is missing. What was scanned meanwhile comes as soon as it is there.
    void scannedTooEarly()
    {
        // With no team and no line begun, the next attempt to begin one raises the message that
        // the team is missing.
        till->head().row().set(u"bzname", QString());
        till->lines().dropUnfinished();
        {
            // Three codes are scanned into the message itself before Return closes it. The till
            // has to keep them, although the focus wasn't on the goods.
            const Answer missing(u"班组不能为空"_s, [this] {
                for (const QString &code : { u"6999007000172"_s, u"6999999999999"_s, u"01020002"_s })
                    scan(code);
                press(u"Return"_s);
            });
            till->focusGoods();
            scan(u"01010001"_s);
            QTest::qWait(20);
        }
        QCOMPARE(lines(), 0);
        QVERIFY(till->findChild<QLabel *>(u"hint"_s)->text().contains(u"请先填好“班组”"));
        // Four codes were waiting in all. Three of them draw a message of their own, and one
        // becomes a line as soon as the team is entered.
        const Answer first(u"01010001"_s), second(u"01010002"_s), unknown(u"6999999999999"_s); // each is told
        scan(u"早班"_s);
        QTRY_COMPARE(lines(), 1);
    }

    // The cashier chooses the team, doesn't see that the article has come, and scans it again.
    void scannedAgainAfterItCame()
    {
        till->head().row().set(u"bzname", QString());
        till->lines().dropUnfinished();
        {
            Answer missing(u"班组不能为空"_s);
            // The message comes more than once here, and one answer has to serve for each time.
            missing.isForAll = true;
            till->focusGoods();
            scan(u"01020002"_s);
            QTest::qWait(20);
        }
        scan(u"早班"_s);
        QTRY_COMPARE(lines(), 1);
        const auto pieces = [this] { return till->lines().totals().quantity; };
        {
            // The article came by itself, so a second scan may be a mistake and is questioned. Not
            // agreeing leaves one piece, and Y makes it two. After that the till must not ask
            // again, and the third scan counts at once.
            const Answer again(u"已自动录入"_s);
            scan(u"01020002"_s);
        }
        QCOMPARE(pieces(), 1);
        {
            const Answer again(u"已自动录入"_s, u"Y"_s);
            scan(u"01020002"_s);
        }
        scan(u"01020002"_s); // he takes several
        QCOMPARE(pieces(), 3);
    }

    // Another till sells the last ones of a batch while he looks for his money.
    void otherBatchAtTheCheckout()
    {
        makeBatchesSmall(u"01020003"_s, 5);
        scan(u"01020003"_s);
        // Remembers which batch the line was promised, so that just this one can be emptied while
        // the checkout is open.
        const QString batch = value(u"select GuidPiCi from tmp_pos_mxls where spid <> ''"_s);
        const Answer checkout(u"收款结帐"_s, [&, this] {
            // The joined old row delivers the stock as it was before the update, which is then
            // added to another batch of the same article in the same place. The total stays the
            // same; only the promised batch is empty. The two updates have to touch different
            // rows, since both see the table as it was at the start, and the comparison of pihao
            // sees to that.
            shop.database().run(uR"(
                with gone as (update Store_pihao_pici b set shl = 0 from Store_pihao_pici old
                              where b.GuidPiCi = :batch and old.GuidPiCi = b.GuidPiCi returning old.*)
                update Store_pihao_pici b set shl = b.shl + gone.shl from gone
                where b.GuidPiCi = (select min(o.GuidPiCi) from Store_pihao_pici o
                                    where (o.hw, o.spid) = (gone.hw, gone.spid) and o.pihao <> gone.pihao and o.shl > 0))"_s,
                { { u"batch"_s, batch } });
            press(u"1, Return, Return, Return"_s);
        });
        // The sale goes through with a different batch, and the cashier is told to hand over what
        // the receipt names.
        const Answer told(u"请按小票上的批号交货"_s);
        press(u"F12"_s);
        QTest::qWait(20);
        QCOMPARE(faults(), QString());
    }

    // The head office recalls what the customer is about to pay.
    void recalledMeanwhile()
    {
        scan(u"01020002"_s);
        scan(u"01020001"_s);
        // The articles are on the bill by now, so the ban can only be noticed when the money is
        // taken.
        shop.database().run(u"update spkfk set shpzt = '停售' where spbh = '01020001'"_s);
        {
            const Answer checkout(u"收款结帐"_s, [] {
                // The refusal comes from within the checkout, after the payment was typed. Esc
                // then leaves the checkout, and the bill stays as it was.
                const Answer refused(u"已停售，不能销售"_s);
                press(u"1, Return, Return, Return"_s);
                press(u"Esc"_s);
            });
            press(u"F12"_s);
        }
        // The backups have to be finished before the folder is searched; an empty result would
        // prove nothing while one is still being written. No file may carry the number of the
        // unpaid bill.
        finishBackups(); // nobody has bought it
        QCOMPARE(
            QDir(billBackupFolder(session.today())).entryList({ u'*' + till->head().number() + u'*' }), QStringList());
        {
            const Answer refused(u"此商品已经被锁定,不能销售"_s);
            scan(u"01020001"_s);
            QTest::qWait(20);
        }
        {
            const Answer sure(u"确定要删除你选择的这条商品吗？"_s, u"Tab, Return"_s);
            press(u"Ctrl+Del"_s);
        }
        payCash();
        shop.database().run(u"update spkfk set shpzt = '' where spbh = '01020001'"_s);
        // The newest sale must contain just the article that may still be sold.
        QCOMPARE(value(u"select string_agg(spbh, ' ') from retmxls where lshh = (select max(lshh) from retmast)"_s),
            u"01020002"_s);
    }

    void recalledWhileItWaits()
    {
        scan(u"01020002"_s);
        scan(u"01020001"_s);
        {
            const Answer remark(u"零售挂账备注"_s);
            press(u"F10"_s);
        }
        shop.database().run(u"update spkfk set shpzt = '停售' where spbh = '01020001'"_s);
        {
            // Taking up the bill checks its articles anew. The one banned meanwhile is dropped
            // with a message that names it, and the rest can be paid without further questions.
            const Answer list(u"零售挂账单提取"_s), told(u"布洛芬缓释胶囊 现在不能这样销售，已从单据中去掉"_s);
            press(u"F10"_s);
            QTest::qWait(20);
        }
        payCash();
        shop.database().run(u"update spkfk set shpzt = '' where spbh = '01020001'"_s);
        QCOMPARE(value(u"select string_agg(spbh, ' ') from retmxls where lshh = (select max(lshh) from retmast)"_s),
            u"01020002"_s);
    }

    // It isn't the next customer's, whose goods were put aside.
    void scannedBeforeAnotherCustomer()
    {
        const auto putAside = [] {
            const Answer remark(u"零售挂账备注"_s);
            press(u"F10"_s);
        };
        scan(u"01020001"_s);
        putAside();
        // The second bill lacks its team, so the article scanned for it can't be entered and has
        // to wait.
        till->head().row().set(u"bzname", QString());
        till->lines().dropUnfinished();
        {
            Answer missing(u"班组不能为空"_s);
            missing.isForAll = true; // when the line would begin, and for the article
            till->focusGoods();
            scan(u"01020002"_s);
            QTest::qWait(20);
        }
        {
            // F10 is refused for the same reason. The first customer's bill must not be fetched in
            // this state, or the waiting article would land on it.
            const Answer missing(u"班组不能为空"_s);
            press(u"F10"_s);
        }
        scan(u"早班"_s);
        QTRY_COMPARE(lines(), 1);
        putAside();
        // Each suspended bill holds its own article, in the order in which they were put aside.
        QCOMPARE(value(u"select string_agg(spbh, ' ' order by gzdjbh) from gz_pos_mxls"_s), u"01020001 01020002"_s);
        // Clearing the current bill between tests doesn't touch suspended ones, so these are
        // removed here.
        shop.database().run(u"delete from gz_pos_mxls"_s);
        shop.database().run(u"delete from gz_pos_mast"_s);
    }

    // The scanner is quicker than a busy till, which still has to begin the line.
    void scannedWhileALineBegins()
    {
        // The code is cut in two, and the till gets time to begin its line between the parts: "0"
        // and then "1020001", or "0102" and "0001". They must be joined again into one article.
        for (const QString &first : { u"0"_s, u"0102"_s }) {
            till->focusHead(u"cardcode");
            QTest::qWait(20);
            till->focusGoods();
            type(first);
            QTest::qWait(20);
            scan(u"01020001"_s.sliced(first.size()));
        }
        // With the focus on a field that takes no text, a scan still has to find its way to the
        // goods.
        till->findChild<QWidget *>(u"cardname"_s)->setFocus(); // clicked; it takes no text
        scan(u"01020001"_s);
        QCOMPARE(lines(), 3);
    }

    void atTheCheckout()
    {
        // The refusals that follow all meet this one unpaid bill of 16.80, and each must leave it
        // as it was for the next.
        scan(u"01020001"_s);
        refusedAtCheckout(u"收款方式填写错误"_s, [this] { scan(u"50"_s); }); // a sum, and no way to pay
        refusedAtCheckout(u"这是付款码，不是金额"_s, [this] {
            press(u"1, Return"_s);
            // Eighteen digits would be an absurd amount of money, so they are recognized as a code
            // and refused.
            scan(u"134567890123456789"_s); // from a phone
            QTest::qWait(20);
            press(u"Esc"_s); // the amount is open again, as it was
        });
        refusedAtCheckout(u"这里要填写金额，刚才扫入的是条码 01020003"_s, [&] {
            press(u"1, Return"_s);
            // Typed into the amount, the article's code would otherwise be read as the number
            // 1020003.
            typeByHand(u"01020003"_s);
            press(u"Return"_s);
            QTest::qWait(20);
            press(u"Esc"_s);
        });
        refusedAtCheckout(u"这里要填写金额，刚才扫入的是条码 000012"_s, [&] {
            // The same check has to hold for the field that F7 leads to, here with a shorter code
            // and Tab instead of Return.
            press(u"F7"_s);
            typeByHand(u"000012"_s);
            press(u"Tab"_s);
        });
        refusedAtCheckout(u"正常销售银行转账不能为负数"_s, [this] {
            scan(u"银行转账"_s);
            scan(u"-100"_s);
            QTest::qWait(20);
            press(u"Esc"_s); // what stands in the cell
        });
        {
            const Answer checkout(u"收款结帐"_s, [] {
                // F7 leads to the amount that is let off: 16.80 - 2.80 = 14. Alt+Z follows at
                // once, so the number typed last has to be taken over without a Return. The cash
                // given shrinks to 14 as well, and there is no change.
                press(u"1, Return, F7"_s);
                type(u"2.8"_s);
                press(u"Alt+Z"_s);
                QTest::qWait(200);
            });
            press(u"F12"_s);
        }
        QCOMPARE(value(u"select concat_ws(' ', sshje, yhje, shkje, zhaol) from retmast order by lshh desc limit 1"_s),
            u"14 2.8 14 0"_s);
        scan(u"01020001"_s);
        {
            const Answer checkout(u"收款结帐"_s, [] {
                // A first way to pay is chosen and then replaced by cash. The 50 typed afterwards
                // has to count for the new way, with 50 - 16.80 = 33.20 as change.
                press(u"3, Return, F7, Return"_s);
                press(u"1, Return"_s); // another way than before
                type(u"50"_s);
                press(u"Alt+Z"_s); // so is the amount
                QTest::qWait(200);
            });
            press(u"F12"_s);
        }
        QCOMPARE(value(u"select concat_ws(' ', sshje, shkje, zhaol) from retmast order by lshh desc limit 1"_s),
            u"16.8 50 33.2"_s);
        QCOMPARE(faults(), QString());
    }
};

// The class is declared in a source file, so what moc makes of it has to be included below, after
// the class.
QTEST_MAIN(ChangedBillTest)
#include "ChangedBillTest.moc"
