#include "client/retail/bill/FirstTemplates.h"
#include "client/shell/Login.h"
#include "client/shell/Report.h"
#include "platform/data/CodePage.h"
#include "platform/data/Format.h"
#include "platform/reports/Printing.h"
#include "tests/client/retail/OpenTill.h"

#include <QClipboard>
#include <QPushButton>

// A cashier's day, with the keys that she presses. The customers come one after the other.
class TillDayTest : public QObject, OpenTill
{
    Q_OBJECT

    QString printer = folder.filePath(u"printer"_s);
    double cash = book(u"现金"_s), bank = book(u"银行转账"_s), goods = book(u"库存商品"_s) + book(u"商品销售成本"_s);

    double paid() const { return till->lines().totals().paid; }
    int lines() const { return till->lines().totals().count; }

    void takeBack(const QString &article, bool isAsked)
    {
        scan(article);
        type(u"-1"_s);
        std::optional<LeaveToReturn> supervisor;
        if (isAsked)
            supervisor.emplace();
        press(u"Return, Return"_s);
    }

    QString leave() // that a supervisor has given or refused, as the log says
    {
        return value(
            u"select UserOperation from S_Logs where RunModuleName = '高级口令认证' order by RowID desc limit 1"_s);
    }

    void bringBack(bool isAsked)
    {
        takeBack(u"01020001"_s, isAsked);
        QCOMPARE(paid(), -16.8);
        payCash();
    }

private slots:
    void initTestCase()
    {
        setUp(u"业务控制"_s, u"打印前提示"_s, u"否"_s);
        setUp(u"打印机"_s, u"端口"_s, printer);
        open();
    }

    void twoArticlesAndChange()
    {
        scan(u"6999006001361"_s);
        scan(u"01020003"_s);
        press(u"Up"_s); // three of the last
        type(u"3"_s);
        press(u"Return"_s);
        QCOMPARE(paid(), 16.8 + 3 * 6.8);
        picture(till.get(), u"till"_s);
        payCash(u"50"_s);
        QCOMPARE(till->findChild<QLabel *>(u"lbl_zhaol"_s)->text(), u"12.80"_s);
        const QString receipt = fromCodePage(readFile(printer).value());
        QVERIFY2(receipt.contains(u"布洛芬缓释胶囊"_s) && receipt.contains(u"16.80 x"_s) && receipt.contains(u"37.20"_s)
                && !receipt.contains(u"会员卡"_s),
            qPrintable(receipt));
        QCOMPARE(lines(), 0);
    }

    // The server may be far away: she waits for it five times from F12 until the next customer's goods can be scanned.
    void fewQuestions()
    {
        for (const QString &article : { u"01020003"_s, u"01020011"_s, u"6999006001361"_s })
            scan(article);
        const int asked = shop.database().roundTrips();
        payCash();
        QVERIFY2(shop.database().roundTrips() <= asked + 5,
            qPrintable(QString::number(shop.database().roundTrips() - asked)));
    }

    // It is told once, however many he takes, and the next customer hears it again.
    void expiresSoon()
    {
        for (int customer = 0; customer < 2; ++customer) {
            {
                const Answer told(u"已是近效期"_s);
                scan(u"01040003"_s);
                QTest::qWait(0);
            }
            scan(u"01040003"_s);
            press(u"Up"_s);
            type(u"3"_s);
            press(u"Return"_s);
            QCOMPARE(till->lines().totals().quantity, 4);
            const Answer givenUp(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
            press(u"Ctrl+F12"_s);
        }
    }

    // Who believes that she is at the checkout sells nothing by it.
    void moneyAmongGoods()
    {
        scan(u"01020003"_s);
        for (const auto &[answer, count] : { std::pair(u"Return"_s, 1), { u"O"_s, 2 } }) {
            const Answer asked(u"如果 40 是顾客付的钱"_s, answer);
            type(u"40"_s); // a name contains it
            press(u"Return"_s);
            QCOMPARE(lines(), count);
        }
        shop.database().run(u"update spkfk set spmch = '999感冒灵' where spbh = '01020011'"_s);
        type(u"999"_s); // a brand
        press(u"Return"_s);
        QCOMPARE(lines(), 3);
        const Answer givenUp(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
        press(u"Ctrl+F12"_s);
    }

    // What is said of one article isn't said of the next.
    void hintOfOneArticle()
    {
        const auto *const hint = till->findChild<QLabel *>(u"hint"_s);
        scan(u"01090008"_s);
        QVERIFY(hint->text().contains(u"特价商品"));
        scan(u"01020003"_s);
        QVERIFY(!hint->text().contains(u"特价商品"));
        const Answer givenUp(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
        press(u"Ctrl+F12"_s);
    }

    // The same bill by its template, as shops with another printer want it.
    void receiptByTemplate()
    {
        const TillSettings settings = readTillSettings(session, {});
        const SoldBill bill = lastBill(session, settings, u"810"_s);
        for (const QString &kind : { u"mx"_s, u"yipi"_s }) {
            const ReportTemplate design = ReportTemplate::parse(firstReport(false, kind == u"yipi", settings.shopName));
            const PrintedReport receipt = layOut(design, receiptReport(session, settings, bill).data);
            QCOMPARE(receipt.problems, QStringList());
            QCOMPARE(receipt.pages.size(), 1);
            if (qEnvironmentVariableIsSet("PICTURES"))
                writePdf(receipt, qEnvironmentVariable("PICTURES") + u"/receipt-%1.pdf"_s.arg(kind));
        }
    }

    // Several doses of herbs are one to the customer. Other goods have their names also when there are several.
    void dosesOnPaper()
    {
        const TillSettings settings = readTillSettings(session, {});
        Receipts receipts(till.get(), session, settings, u"XSL810"_s);
        for (const auto &[articles, hasHerbs] : { std::pair(QStringList{ u"01020001"_s, u"01020003"_s }, false),
                 std::pair(QStringList{ u"01020001"_s, u"03010001"_s }, true) }) {
            for (const QString &article : articles)
                scan(article);
            payCash();
            receipts.printAgain(lastBill(session, settings, u"810"_s), true);
            const QString receipt = fromCodePage(readFile(printer).value());
            QVERIFY2(receipt.contains(u"布洛芬"_s) && !receipt.contains(u"黄芪"_s), qPrintable(receipt));
            QCOMPARE(receipt.contains(u"中草药"_s), hasHerbs);
        }
    }

    // The checkout was open over midnight: the bill is of the day on which its money came, as the books have it.
    void paidAfterMidnight()
    {
        scan(u"01020003"_s);
        const Answer checkout(u"收款结帐"_s, [&, this] {
            shop.database().run(u"update tmp_pos_mast set rq = '2026-12-31', ontime = '23:59:58'"_s);
            press(u"1, Return, Return, Return"_s);
        });
        press(u"F12"_s);
        QCOMPARE(value(u"select rq from retmast order by lshh desc limit 1"_s), session.today());
    }

    // The customer chats until the members' day is over. The cashier sees the new sum before she takes the money.
    void memberDayIsOver()
    {
        const QString rate = value(u"select shurz from gsetup where shezmc = '会员日全场折扣扣率'"_s);
        AtTheTill::setUp(u"启用商品打折"_s, u"是"_s);
        AtTheTill::setUp(u"会员日全场折扣扣率"_s, u"90"_s);
        shop.database().run(u"insert into cuxhyr (youxj, hyr) select 1, %1"_s.arg(session.now().date().day()));
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        scan(u"01020003"_s);
        QCOMPARE(paid(), 6.12);
        {
            const Tomorrow tomorrow;
            {
                const Answer dearer(u"本单原为 6.12 元，现为 6.50 元"_s);
                press(u"F12"_s);
            }
            payCash();
        }
        QCOMPARE(number(u"select sshje from retmast order by lshh desc limit 1"_s), 6.5);
        shop.database().run(u"delete from cuxhyr"_s);
        AtTheTill::setUp(u"会员日全场折扣扣率"_s, rate);
    }

    // The card is shown when all is scanned. Its name is found by the phone number.
    void member()
    {
        scan(u"01020011"_s);
        QCOMPARE(paid(), 12.6);
        {
            const Answer refresh(u"请问是否刷新会员价？"_s), done(u"价格刷新完成"_s);
            press(u"F3"_s);
            type(u"12000001000"_s);
            press(u"Return"_s);
        }
        QCOMPARE(paid(), 12.0);
        payCash();
        QCOMPARE(value(u"select CardCode from retmast order by lshh desc limit 1"_s), u"6WWW00001"_s);
        const QString receipt = fromCodePage(readFile(printer).value());
        QVERIFY2(receipt.contains(u"会员卡：6WWW00001 积分 "_s
                     + formatted(number(u"select jifen from Base_Info_Card where CardCode = '6WWW00001'"_s))),
            qPrintable(receipt));
        receiptByTemplate();
    }

    void changesHerMind()
    {
        scan(u"01030002"_s);
        scan(u"01040007"_s);
        {
            const Answer sure(u"确定要删除你选择的这条商品吗？\n01040007 "_s, u"Tab, Return"_s);
            press(u"Ctrl+Del"_s);
        }
        QCOMPARE(lines(), 1);
        {
            const Answer sure(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
            press(u"Ctrl+F12"_s);
        }
        QCOMPARE(lines(), 0);
    }

    // A scanner doesn't wait until a message is read.
    void scannedWhileAMessageIsOpen()
    {
        shop.database().run(u"update spkfk set lshj = 1 where spbh = '01020005'"_s);
        const int before = lines();
        {
            const Answer dear(u"零售价不能低于成本价"_s, [this] {
                scan(u"01020003"_s);
                scan(u"01020002"_s);
                press(u"Return"_s); // the cashier has read it
            });
            scan(u"01020005"_s);
            QTRY_COMPARE(lines(), before + 3);
        }
        const Answer sure(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
        press(u"Ctrl+F12"_s);
    }

    // No sum, remark or choice comes of what is scanned.
    void scannedOverADialog()
    {
        scan(u"01020003"_s);
        {
            const Answer remark(u"零售挂账备注"_s, [this] {
                scan(u"01020002"_s);
                press(u"Esc"_s);
            });
            press(u"F10"_s);
        }
        QTRY_COMPARE(lines(), 2);
        {
            const Answer discount(u"单品折扣"_s, [this] {
                scan(u"6999006001361"_s);
                press(u"Esc"_s);
            });
            press(u"F8"_s);
        }
        QTRY_COMPARE(lines(), 3);
        {
            const Answer checkout(u"收款结帐"_s, [this] {
                scan(u"01020003"_s);
                press(u"1, Return, Return, Return"_s);
            });
            press(u"F12"_s);
        }
        QTRY_COMPARE(lines(), 1); // of the next bill
        for (const QString &typed : { u"2."_s, u"3"_s }) { // into the quantity, right before the next article
            const int before = lines();
            press(u"Up"_s);
            typeByHand(typed);
            scan(u"6999006001361"_s);
            QTRY_COMPARE(lines(), before + 1);
        }
        QCOMPARE(paid(), 2 * 6.8 + 3 * 16.8 + 16.8);
        payCash();
    }

    // Whoever unlocks the till may be serving somebody else.
    void scannedWhileLocked()
    {
        storePassword(shop.database(), session.user().id, u"secret"_s);
        {
            const Answer refused(u"请在输入密码以后重新扫描"_s), locked(u"锁定工作站"_s, [this] {
                scan(u"01020003"_s);
                QTest::qWait(20);
                type(u"secret"_s);
                press(u"Return"_s);
            });
            press(u"Ctrl+F7"_s);
        }
        scan(u"01020001"_s);
        QTRY_COMPARE(lines(), 1);
        QCOMPARE(paid(), 16.8);
        payCash();
    }

    // Whoever types fast presses no Enter.
    void typedWithoutEnter()
    {
        press(u"Tab"_s);
        typeByHand(u"2"_s); // before there is a line
        scan(u"01020001"_s);
        type(u"01020003"_s);
        press(u"Tab"_s);
        type(u"3"_s);
        payCash();
        QCOMPARE(value(u"select string_agg(spbh || ' ' || shl, ', ' order by plh) from retmxls "
                       "where lshh = (select max(lshh) from retmast)"_s),
            u"01020001 2, 01020003 3"_s);
    }

    // A card or salesperson that nobody knows stays to be put right: the goods wait, or they would be somebody else's.
    void scannedAfterAWrongCode_data()
    {
        QTest::addColumn<QString>("box");
        QTest::addColumn<QString>("mended");
        QTest::addColumn<QString>("sold");
        QTest::newRow("card") << u"F3"_s << u"6WWW00001"_s << u"6WWW00001 尹小满"_s;
        QTest::newRow("no card after all") << u"F3"_s << QString() << u" 尹小满"_s;
        QTest::newRow("nobody else after all") << u"F2"_s << QString() << u" 尹小满"_s;
        QTest::newRow("salesperson") << u"F2"_s << u"fxw"_s << u" 方晓雯"_s;
    }
    void scannedAfterAWrongCode()
    {
        QFETCH(QString, box);
        QFETCH(QString, mended);
        press(box);
        const Field *const field = Field::of(QApplication::focusWidget());
        for (const QString &next : { u"nobody"_s, u"01020011"_s }) {
            const Answer unknown(u"没有找到“nobody”"_s);
            scan(next);
            QTest::qWait(20);
            QCOMPARE(field->text(), u"nobody"_s);
            QVERIFY(field->isRefused());
        }
        scan(u"01020003"_s); // says nothing new
        QCOMPARE(lines(), 0);
        if (mended.isEmpty()) {
            press(u"Esc"_s);
            scan(u"01020002"_s);
        } else {
            scan(mended);
        }
        QTRY_COMPARE(lines(), mended.isEmpty() ? 3 : 2);
        payCash();
        QTEST(value(u"select CardCode || ' ' || min(l.xshy) from retmast join retmxls l using (lshh) "
                    "group by lshh, CardCode order by lshh desc limit 1"_s),
            "sold");
    }

    // The next customer has neither the goods nor the mistakes of this one.
    void wrongSalespersonGivenUp()
    {
        scan(u"01020011"_s);
        {
            const Answer unknown(u"没有找到“nobody”"_s), sure(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
            press(u"F2"_s);
            scan(u"nobody"_s);
            QTest::qWait(20);
            press(u"Ctrl+F12"_s);
        }
        scan(u"01020011"_s);
        QTRY_COMPARE(lines(), 1);
        payCash();
    }

    // Who is typed again stands there by name; without anybody nothing more is sold.
    void salesperson()
    {
        const auto *const box = till->findChild<QLineEdit *>(u"xshy2"_s);
        for (int time = 0; time < 2; ++time) {
            press(u"F2"_s);
            scan(u"fxw"_s);
            QCOMPARE(box->text(), u"方晓雯"_s);
        }
        press(u"F2, Delete"_s);
        QTest::mouseClick(till->findChild<QLineEdit *>(u"spbh"_s), Qt::LeftButton);
        {
            const Answer nobody(u"销售员不能为空"_s);
            scan(u"01020001"_s);
            QTest::qWait(20);
        }
        press(u"F2"_s);
        scan(u"系统管理员"_s);
        QTRY_COMPARE(lines(), 1);
        payCash();
    }

    void refusals()
    {
        {
            const Answer needsPrescription(u"此处方药必须凭医师处方购买"_s);
            scan(u"01010001"_s);
        }
        {
            const Answer unknown(u"没有此商品"_s);
            scan(u"4711"_s);
        }
        shop.database().run(
            u"insert into spkfk (spid, spbh, spmch, lshj, shlv) values ('SPNEW', '99999', '还没有进过货', 5, 13)"_s);
        {
            const Answer neverBought(u"没有此商品"_s);
            scan(u"99999"_s);
        }
        {
            const Answer empty(u"没有商品可以结帐！"_s);
            press(u"F12"_s);
        }
        scan(u"01020002"_s); // and it goes on
        QCOMPARE(lines(), 1);
        press(u"Up"_s);
        {
            const Answer nothing(u"数量不能为零"_s);
            type(u"0"_s);
            press(u"Return"_s);
        }
        type(u"2"_s);
        press(u"Return, Return"_s); // past the price
        QCOMPARE(paid(), 37.8);
    }

    // A part of the name finds several articles. Of this one there are two batches: the first to expire is taken, and
    // the other one when the customer asks for it.
    void chosenFromLists()
    {
        const int before = lines();
        {
            const Answer goods(u"商品选择"_s, [] {
                picture(QApplication::activeModalWidget(), u"lookup-goods"_s);
                press(u"Down, Return"_s);
            });
            scan(u"gm"_s);
        }
        QCOMPARE(lines(), before + 1);
        press(u"Up, Left, Left, Left"_s);
        {
            const Answer batch(u"批号选择"_s, [] {
                press(u"F6"_s); // all of them
                picture(QApplication::activeModalWidget(), u"lookup-batches"_s);
                press(u"Down, Return"_s);
            });
            press(u"Space"_s);
        }
        press(u"Return"_s);
        QCOMPARE(value(u"select GuidPiCi from tmp_pos_mxls order by plh desc limit 1"_s),
            value(
                u"select GuidPiCi from Store_pihao_pici join spkfk using (spid) where spmch = '感冒清热颗粒' order by sxrq desc limit 1"_s));
        const Answer sure(u"确定要删除你选择的这条商品吗？"_s, u"Tab, Return"_s);
        press(u"Ctrl+Del"_s);
    }

    // Nobody types a price below the lowest of the place where the goods lie, nor a rebate that comes to that.
    void lowestPrice()
    {
        const auto limit = [this](const QString &price) {
            value(
                u"update hwsp set zdshj = %1 from spkfk g where g.spid = hwsp.spid and g.spbh = '01040009' returning 1"_s
                    .arg(price));
        };
        const double before = paid();
        scan(u"01040009"_s);
        const double listed = paid();
        limit(u"11.5"_s);
        {
            const Answer tooCheap(u"最低售价是 11.5 元，不能卖 11 元"_s);
            press(u"Up, Tab"_s);
            type(u"11"_s);
            press(u"Return"_s);
        }
        press(u"Esc"_s);
        QCOMPARE(paid(), listed);
        {
            const Answer tooCheap(u"最低售价是 11.5 元"_s), discount(u"整单折扣"_s, [] {
                type(u"85"_s);
                press(u"Return, Return, Esc"_s);
            });
            press(u"F7"_s);
        }
        QCOMPARE(paid(), listed);
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                const Answer tooCheap(u"最低售价是 11.5 元，优惠"_s);
                press(u"F7"_s);
                type(QString::number(listed / 5, 'f', 2));
                press(u"Tab, Esc"_s);
            });
            press(u"F12"_s);
        }
        limit(u"0"_s);
        QString told; // what is rounded up asks for more than the goods cost
        try {
            shop.database().call(
                u"check_rebate"_s, { { u"lshh"_s, till->head().serial() }, { u"rebate"_s, paid() + 0.05 } });
        } catch (const Refused &refused) {
            told = refused.text;
        }
        QVERIFY2(told.contains(u"超过了商品金额"), qPrintable(told));
        const Answer sure(u"确定要删除你选择的这条商品吗？"_s, u"Tab, Return"_s);
        press(u"Ctrl+Del"_s);
        QCOMPARE(paid(), before);
    }

    // Prices below 80 % need somebody who may allow them; he signs with his own password.
    void supervisor()
    {
        setUp(u"启用零售价最低折扣率拦截"_s, u"是"_s);
        storePassword(
            shop.database(), value(u"select ZhyID from S_Info_ZhiYuan where LoginName = 'zrn'"_s), u"secret"_s);
        const auto setPrice = [](const QString &price) {
            press(u"Up, Tab"_s);
            type(price);
            press(u"Return"_s);
        };
        const double before = paid();
        scan(u"01040009"_s);
        setPrice(u"11"_s);
        QCOMPARE(paid(), before + 11);
        {
            const Answer leaves(u"高级口令认证"_s, u"Esc"_s), refused(u"折扣低于设定折扣,不准修改单价!"_s);
            setPrice(u"10.5"_s);
        }
        QCOMPARE(paid(), before + 11);
        {
            const Answer allows(u"高级口令认证"_s, [] {
                type(u"zrn"_s);
                press(u"Return"_s);
                type(u"secret"_s);
                press(u"Return, Return"_s);
            });
            setPrice(u"10.5"_s);
        }
        QCOMPARE(paid(), before + 10.5);
        {
            const Answer leaves(u"高级口令认证"_s, u"Esc"_s), refused(u"折扣低于设定折扣,不准修改单价!"_s);
            press(u"Up, 3, Return"_s); // he has seen one
        }
        const auto sells = [this](const QString &what) {
            shop.database().run(u"update S_Info_ZhiYuan set PermissionType = '%1' where LoginName = 'yxm'"_s.arg(what));
        };
        sells(u"中药"_s);
        {
            const Answer knowsNoHerbs(u"您没有中药权限"_s), refused(u"折扣低于设定折扣,不准修改单价!"_s),
                asks(u"高级口令认证"_s, [] {
                    type(u"zrn"_s);
                    press(u"Return"_s);
                    type(u"secret"_s);
                    press(u"Return, Return, Esc"_s);
                });
            setPrice(u"1"_s);
        }
        sells({});
        QCOMPARE(paid(), before + 10.5);
        const Answer sure(u"确定要删除你选择的这条商品吗？"_s, u"Tab, Return"_s);
        press(u"Ctrl+Del"_s);
    }

    // What is on the bill stays when the checkout is left.
    void partByBank()
    {
        {
            const Answer checkout(u"收款结帐"_s, u"Esc"_s);
            press(u"F12"_s);
        }
        // Older shops have two ways to pay with one name.
        shop.database().run(u"update tmp_pos_jels set jsfsmch = '现金' where jsfsmch = '银行转账'"_s);
        {
            const Answer checkout(u"收款结帐"_s, [] {
                press(u"3, Return"_s);
                type(u"10"_s);
                press(u"Return"_s);
                press(u"1, Return"_s);
                picture(QApplication::activeModalWidget(), u"checkout"_s);
                press(u"Return, Return"_s);
            });
            press(u"F12"_s);
        }
        QCOMPARE(book(u"银行转账"_s), bank + 10);
    }

    // Somebody must owe it.
    void onCredit()
    {
        scan(u"01020003"_s);
        const QString credit = value(u"select RowID from tmp_pos_jels where jsfsmch = '欠款' limit 1"_s);
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                for (const QString &name : { u"李建"_s, u"李建国"_s }) { // she chooses it again to correct the name
                    const Answer owes(u"欠款"_s, [&] {
                        press(u"Ctrl+A"_s);
                        type(name);
                        press(u"Return"_s);
                    });
                    press(u"F6, "_s + credit + u", Return"_s);
                }
                press(u"Return, Return"_s);
            });
            press(u"F12"_s);
        }
        QCOMPARE(value(u"select qianzhrxm || qianzhje from qianzhz order by lshh desc limit 1"_s), u"李建国6.80"_s);
    }

    void buyTwoGetOne()
    {
        setUp(u"启用商品促销"_s, u"是"_s);
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl, zengpshl) "
                            "select 'CX1', 1, spid, 3, 11, 2, 1 from spkfk where spbh = '01040007'"_s);
        scan(u"01040007"_s);
        scan(u"01040007"_s);
        QCOMPARE(lines(), 3);
        QCOMPARE(paid(), 2 * 11.0);
        scan(u"01040007"_s);
        QCOMPARE(number(u"select shl from tmp_pos_mxls where youxj = 98"_s), 1.5);
        picture(till.get(), u"till-gift"_s);
        payCash();
    }

    // Three doses of what a bundle holds. The rows come from its stored statement.
    void bundleForThree()
    {
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl) "
                            "select 'KB1', row_number() over (), spid, 4, lshj - 1, 2 from spkfk "
                            "where spbh in ('01020002', '01020003')"_s);
        const Scheme bundle = schemeOf(shop.database(), u"ls_kunbangcx"_s);
        till->lines().add(
            StatementValues(session).with(u"djbh"_s, u"KB1"_s).run(bundle.statement), { { u"cxfabh"_s, u"KB1"_s } });
        QCOMPARE(lines(), 2);
        const double one = paid();
        QCOMPARE(one, number(u"select sum(lshj - 1) * 2 from spkfk where spbh in ('01020002', '01020003')"_s));
        {
            const Answer copies(u"填写购买份数"_s, [] {
                type(u"3"_s);
                press(u"Return"_s);
            });
            press(u"Ctrl+F5"_s);
        }
        QCOMPARE(paid(), 3 * one);
        payCash();
        QCOMPARE(value(u"select copys from retmast order by lshh desc limit 1"_s), u"3"_s);
    }

    // One that can't be sold takes the others back with it, and what they have changed.
    void bundleWithoutStock()
    {
        scan(u"01020002"_s);
        const double before = paid();
        const Rows goods = shop.database().run(
            u"select g.*, lshj as dj, case spbh when '01020003' then 0 else 1 end as shl from spkfk g "
            "where spbh in ('01020002', '01020003') order by spbh"_s);
        try {
            till->lines().add(goods);
            QFAIL("Nobody buys none.");
        } catch (const Refused &refused) {
            QVERIFY2(refused.text.contains(goods[1].text(u"spmch")), qPrintable(refused.text));
        }
        QCOMPARE(lines(), 1);
        QCOMPARE(paid(), before);
        payCash();
    }

    // Of a kept set the others come, and the cashier hears which one doesn't, and why.
    void oneIsLocked()
    {
        QList<Values> goods;
        for (const QString &code : { u"01020002"_s, u"01020003"_s, u"01020011"_s })
            goods += { { u"spbh"_s, code }, { u"shl"_s, 2 } };
        shop.database().run(u"update spkfk set shpzt = '停售' where spbh = '01020003'"_s);
        {
            const Answer told(u"有 1 种商品没有加入单据"_s);
            till->lines().addSellable(goods);
            QTest::qWait(20);
        }
        QCOMPARE(
            value(u"select string_agg(spbh || ' ' || shl, ', ' order by spbh) from tmp_pos_mxls where spid <> ''"_s),
            u"01020002 2, 01020011 2"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, till->lines().addSellable({ goods[1] }));
        shop.database().run(u"update spkfk set shpzt = '正常' where spbh = '01020003'"_s);
        till->lines().removeAll();
    }

    // The next customer is served meanwhile, without the card of the one who waits.
    void suspended()
    {
        press(u"F2"_s);
        scan(u"方晓雯"_s);
        press(u"F3"_s);
        type(u"12000001000"_s);
        press(u"Return"_s);
        scan(u"01020011"_s);
        scan(u"01020003"_s);
        const double before = paid();
        {
            const Answer remark(u"零售挂账备注"_s, [] {
                type(u"回家取钱"_s);
                press(u"Return"_s);
            });
            press(u"F10"_s);
        }
        QCOMPARE(lines(), 0);
        press(u"F2"_s);
        scan(u"系统管理员"_s);
        scan(u"01020011"_s);
        QCOMPARE(paid(), 12.6);
        payCash();

        const Answer list(u"零售挂账单提取"_s, [] {
            picture(QApplication::activeModalWidget(), u"suspended-bills"_s);
            press(u"Return"_s);
        });
        press(u"F10"_s);
        QCOMPARE(lines(), 2);
        QCOMPARE(paid(), before);
        QCOMPARE(till->head().row().text(u"CardCode"), u"6WWW00001"_s);
        payCash();
        QCOMPARE(value(u"select concat_ws(' ', CardCode, xshy2) from retmast order by lshh desc limit 1"_s),
            u"6WWW00001 方晓雯"_s);
        QCOMPARE(till->head().row().text(u"xshy2"), u"系统管理员"_s); // the next customer isn't hers
        QCOMPARE(value(u"select count(*) from gz_pos_mxls"_s), u"0"_s);
    }

    // What is sold on prescription only may be sold on this one, once.
    void prescription()
    {
        shop.database().run(u"insert into GSP_ChuFang_hz (djbh, is_zx) values ('CFD1', '否')"_s);
        shop.database().run(u"insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl, hshj) "
                            "select 'CFD1', 1, spid, 2, lshj from spkfk where spbh = '01010001'"_s);
        till->head().row().set(u"chfdjbh", u"CFD1"_s);
        const Scheme goods = schemeOf(shop.database(), u"ls_chfmx"_s);
        till->lines().add(StatementValues(session).with(u"djbh"_s, u"CFD1"_s).run(goods.statement));
        QCOMPARE(paid(), 2 * number(u"select lshj from spkfk where spbh = '01010001'"_s));
        payCash();
        QCOMPARE(value(u"select is_zx from GSP_ChuFang_hz"_s), u"是"_s);
    }

    void controlledDrug()
    {
        scan(u"01020007"_s);
        const Answer mistyped(u"最后一位和前面的数字不符"_s, u"Return"_s); // no
        const Answer buyer(u"检查身份证号"_s, [] {
            type(u"110101199001011273"_s);
            press(u"Return"_s);
            type(u"王秀英"_s);
            press(u"Return"_s);
            type(u"12000001000"_s);
            press(u"Return, Return"_s);
            QTest::qWait(20);
            press(u"Ctrl+A"_s);
            type(u"110101199001011237"_s);
            press(u"Return, Return, Return, Return"_s);
        });
        payCash(u"20"_s);
        QCOMPARE(value(u"select idcardName from retmast order by lshh desc limit 1"_s), u"王秀英"_s);
    }

    void evening()
    {
        setUp(u"零售收款选择商品方式"_s, u"存储过程"_s);
        scan(u"01020001"_s);
        {
            const Answer notYet(u"请将当前商品处理后再退出！"_s);
            QVERIFY(!till->close());
            QTest::qWait(20); // it is said right after
        }
        payCash();
        {
            const Answer leaving(u"系统退出提示"_s, u"Shift+Tab, Shift+Tab, Return"_s);
            QVERIFY(till->close());
        }
        QCOMPARE(faults(), QString());
        const double takings = number(u"select sum(sshje) from retmast where sktid = 'LSA'"_s);
        const double owed = number(u"select sum(sshje) from retjels where jsfsmch = '欠款'"_s);
        QCOMPARE(book(u"现金"_s) + book(u"银行转账"_s), cash + bank + takings - owed);
        QCOMPARE(number(u"select sshje from retskyls where biaoshi = '离岗'"_s), takings);
        QCOMPARE(book(u"库存商品"_s) + book(u"商品销售成本"_s), goods);
        QCOMPARE(value(u"select count(*) from tmp_pos_mxls"_s), u"0"_s);
    }

    // The clocks were a day ahead when she came. Her shift has its money.
    void wrongClock()
    {
        {
            const Tomorrow tomorrow;
            open();
        }
        shop.database().run(u"update retskyls set shgrq = '2098-01-01', shgshj = '2098-01-01' where biaoshi = ''"_s);
        scan(u"01020003"_s);
        payCash();
        const Answer leaving(u"系统退出提示"_s, u"Shift+Tab, Shift+Tab, Return"_s);
        QVERIFY(till->close());
        QVERIFY(number(u"select min(sshje) from retskyls"_s) > 0);
    }

    // A till that ran on through an update has begun it, and was killed.
    void shiftOfAnOlderProgram()
    {
        shop.database().run(u"update retmast set ontime = '00:00:00'"_s); // what was sold before
        open();
        shop.database().run(u"update retskyls set taking = 0 where biaoshi = ''"_s);
        scan(u"01020003"_s);
        payCash();
        const Answer leaving(u"系统退出提示"_s, u"Shift+Tab, Shift+Tab, Return"_s);
        QVERIFY(till->close());
        QCOMPARE(
            number(
                u"select sshje from retskyls order by shgshj < '2098-01-01' desc, djbh desc, guard_sn desc limit 1"_s),
            6.8);
    }

    // Where the cashier types quantity and price of each article, Enter leads her through them.
    void fieldByField()
    {
        setUp(u"业务控制"_s, u"自动提交"_s, u"否"_s);
        open();
        scan(u"01020001"_s);
        type(u"2"_s);
        press(u"Return"_s);
        type(u"16"_s);
        press(u"Return"_s);
        QCOMPARE(paid(), 32.0);
        scan(u"01020003"_s);
        press(u"Return, Return"_s);
        QCOMPARE(paid(), 38.8);
        payCash();
    }

    // Told once, wherever it stands; Esc takes it back.
    void refusedQuantity()
    {
        for (const bool isInList : { false, true })
            for (const QString &typed : { u"."_s, u"-"_s }) {
                scan(u"01020001"_s);
                if (isInList)
                    press(u"Return, Return, Up"_s);
                type(typed);
                for (const QString &key : { u"F12"_s, u"Tab"_s, u"Return"_s }) {
                    const Answer refused(isInList || key == u"Return" ? u"数量字符格式填写错误"_s : u"不是数字"_s);
                    press(key);
                }
                press(u"Esc"_s);
                payCash();
                QCOMPARE(lines(), 0);
            }
    }

    void wholePacks()
    {
        struct Case
        {
            QString article;
            bool mayBeHalf;
        };
        for (const Case &each :
            { Case{ u"01030002"_s, false }, Case{ u"03010001"_s, true }, Case{ u"990001"_s, true } }) {
            {
                Answer refused(u"不拆零销售，数量必须是整数"_s);
                refused.mustBeAsked = !each.mayBeHalf;
                scan(each.article);
                type(u"0.5"_s);
                press(u"Return, Return"_s);
            }
            QCOMPARE(lines(), each.mayBeHalf ? 1 : 0);
            const Answer sure(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
            press(u"Ctrl+F12"_s);
        }
    }

    // Whoever takes the money and cancels the bill can be found.
    void cancelled()
    {
        const auto noted = [this] {
            return value(
                u"select UserOperation from S_Logs where RunModuleName = '取消整单交易' order by RowID desc limit 1"_s);
        };
        const QString before = noted();
        scan(u"01020001"_s);
        press(u"Return, Return"_s);
        scan(u"01020003"_s); // not stored yet
        for (const bool isSure : { false, true }) {
            const Answer answer(u"确定要删除此单全部商品吗？"_s, isSure ? u"Y"_s : u"N"_s);
            press(u"Ctrl+F12"_s);
            QCOMPARE(noted(), isSure ? u"布洛芬缓释胶囊 1、对乙酰氨基酚片 1 共 23.60 元"_s : before);
        }
    }

    // So can who takes the money for four and leaves one, however they go.
    void takenOff()
    {
        BillLines &lines = till->lines();
        const auto noted = [this] {
            return value(
                u"select UserOperation from S_Logs where RunModuleName = '删除明细商品' order by RowID desc limit 1"_s);
        };
        const auto change = [&](double pieces) {
            lines.rows().enter(u"shl"_s, pieces);
            lines.store();
        };
        scan(u"01020001"_s);
        press(u"Return, Return"_s);
        lines.dropUnfinished();
        change(4);
        change(1);
        QTRY_COMPARE(noted(), u"布洛芬缓释胶囊 3 共 50.40 元"_s);
        lines.setCopies(3);
        lines.setCopies(1);
        QTRY_COMPARE(noted(), u"布洛芬缓释胶囊 2 共 33.60 元"_s);
        lines.remove();
        QTRY_COMPARE(noted(), u"布洛芬缓释胶囊 1 共 16.80 元"_s);
    }

    // It costs what it did, and hangs on card and offers again.
    void refusedPrice()
    {
        scan(u"01020001"_s);
        press(u"Return"_s);
        {
            const Answer leaves(u"高级口令认证"_s, u"Esc"_s), refused(u"折扣低于设定折扣,不准修改单价!"_s);
            type(u"1"_s);
            press(u"Return"_s);
        }
        press(u"Esc, Return"_s);
        QCOMPARE(
            value(u"select concat(dj, is_gaijia) from tmp_pos_mxls where lshh = '%1'"_s.arg(till->head().serial())),
            u"16.8否"_s);
        payCash();
    }

    void pastedMinus()
    {
        scan(u"01020001"_s);
        {
            const Answer asks(u"你没有退货权限"_s), no(u"口令验证失败"_s), wrong(u"口令错误"_s);
            const Answer guesses(u"高级口令认证"_s, [] {
                type(u"zrn"_s);
                press(u"Return"_s);
                type(u"guessed"_s);
                press(u"Return, Return, Escape"_s);
            });
            QApplication::clipboard()->setText(u"-1"_s);
            press(u"Ctrl+V, Return, Return"_s);
        }
        QCOMPARE(leave(), u"zrn 未通过: 退货 16.80 元: 布洛芬缓释胶囊 1 口令错误，请重新输入!"_s);
        press(u"Esc, Return, Return"_s);
        QCOMPARE(paid(), 16.8);
        { // the line is there already, and stays
            const Answer asks(u"你没有退货权限"_s), leaves(u"高级口令认证"_s, u"Esc"_s), no(u"口令验证失败"_s);
            till->lines().rows().moveTo(0);
            till->lines().rows().set(u"shl", -1);
            press(u"F12"_s);
        }
        QCOMPARE(paid(), 16.8);
        payCash();
    }

    // The refund window is for this. With a supervisor's leave the till does it too, for one customer, or for all that
    // follow where this computer is set so.
    void takenBack()
    {
        const double before = stock(u"01020001"_s), inTheDrawer = book(u"现金"_s);
        for (const bool isAskedEachTime : { true, false }) {
            session.ini().set(u"界面控制"_s, u"零售退货每单提示高级口令"_s, isAskedEachTime ? u"是"_s : u"否"_s);
            open();
            takeBack(u"01020001"_s, true);
            QCOMPARE(leave(), u"周瑞宁 同意: 退货 16.80 元: 布洛芬缓释胶囊 1"_s);
            for (const QString &article : { u"01020001"_s, u"01020003"_s }) { // one more, or another one
                takeBack(article, true);
                const Answer sure(u"确定要删除你选择的这条商品吗？"_s, u"Tab, Return"_s);
                press(u"Ctrl+Del"_s);
            }
            {
                const Answer keepsIt(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
                press(u"Ctrl+F12"_s);
            }
            bringBack(isAskedEachTime);
            bringBack(isAskedEachTime);
        }
        {
            const Answer tooDear(u"退货单价不能高于零售价 16.8 元"_s);
            scan(u"01020001"_s);
            type(u"-1"_s);
            press(u"Return"_s);
            type(u"100"_s);
            press(u"Return"_s);
        }
        {
            const Answer sure(u"确定要删除你选择的这条商品吗？"_s, u"Tab, Return"_s);
            press(u"Ctrl+Del"_s);
        }
        QCOMPARE(stock(u"01020001"_s), before + 4);
        QCOMPARE(book(u"现金"_s), inTheDrawer - 4 * 16.8);
        QCOMPARE(faults(), QString());
    }

    // What 界面控制 in 系统设置 says of this computer counts from the next bill on.
    void switchesOfThisComputer()
    {
        const auto set
            = [this](const QString &name, const QString &setting) { session.ini().set(u"界面控制"_s, name, setting); };
        const QString rule = u"此处方药必须凭医师处方购买"_s;
        setUp(u"业务控制"_s, u"自动提交"_s, u"是"_s);
        setUp(u"业务控制"_s, u"打印前提示"_s, u"是"_s);
        set(u"零售拦截处方药"_s, u"否"_s);
        open();
        struct Case
        {
            QString usual, ofDoses, doses, proposed;
        };
        for (const Case &each : { Case{ u"打印小票"_s, u"否"_s, u"2"_s, u"打印小票"_s },
                 Case{ u"不打印"_s, u"是"_s, u"2"_s, u"打印一批"_s },
                 Case{ u"不打印"_s, u"是"_s, u"1"_s, u"不打印"_s } }) {
            set(u"打印前提示默认按钮"_s, each.usual);
            set(u"零售中药购买多副是否控制打印"_s, each.ofDoses);
            open();
            {
                const Answer warned(rule);
                scan(u"01010001"_s);
                QTest::qWait(20);
            }
            QCOMPARE(lines(), 1);
            const Answer copies(u"填写购买份数"_s, [&] {
                type(each.doses);
                press(u"Return"_s);
            });
            press(u"Ctrl+F5"_s);
            QString proposed;
            const Answer prompt(u"零售打印提示"_s, [&] {
                proposed = qobject_cast<QPushButton *>(QApplication::focusWidget())->text();
                press(u"Esc"_s);
            });
            payCash();
            QCOMPARE(proposed.section(u'(', 0, 0), each.proposed);
        }
        press(u"F2"_s); // types a name
        QVERIFY(!QApplication::activeModalWidget());
        set(u"零售按F2选择销售员全部显示"_s, u"是"_s);
        set(u"零售拦截处方药"_s, u"是"_s);
        open();
        {
            const Answer all(u"销售员"_s, u"Esc"_s), refused(rule);
            press(u"F2"_s);
            open();
            scan(u"01010001"_s);
        }
        QCOMPARE(lines(), 0);
        setUp(u"业务控制"_s, u"打印前提示"_s, u"否"_s);
        set(u"零售按F2选择销售员全部显示"_s, u"否"_s);
        open();
    }

    // The till was left open over the holidays. Its bill outlives a second window, but not the next start.
    void openForWeeks()
    {
        const QString bill = till->head().serial();
        shop.database().run(u"update tmp_pos_mast set rq = '2026-01-02'"_s);
        {
            const std::unique_ptr<TLs_Pos_Frm> first = std::move(till);
            open();
            first->activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(first.get()));
            first->setFocus();
            scan(u"01020003"_s);
            payCash();
            QCOMPARE(value(u"select lshh from retmast order by lshh desc limit 1"_s), bill);
        }
        shop.database().run(u"update tmp_pos_mast set rq = '2026-01-02'"_s);
        till.reset();
        open();
        QCOMPARE(value(u"select count(*) from tmp_pos_mast"_s), u"1"_s);
    }

    // Two clients on one computer are two tills, each with its own last receipt.
    void aColleagueSellsBesideHer()
    {
        const QString hers = value(u"select spmch from spkfk where spbh = '01020011'"_s),
                      his = value(u"select spmch from spkfk where spbh = '01020003'"_s);
        const auto printed = [&] { return fromCodePage(readFile(printer).value()); };
        scan(u"01020011"_s);
        payCash();
        Database line(shop.connection());
        {
            AtTheTill colleague(line, folder.path());
            colleague.open();
            colleague.scan(u"01020003"_s);
            colleague.payCash();
            QVERIFY2(printed().contains(his) && !printed().contains(hers), qPrintable(printed()));
            QVERIFY(colleague.till->settings().tillId != till->settings().tillId);
            till->activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(till.get()));
            till->setFocus();
            press(u"Ctrl+Alt+P"_s);
            QVERIFY2(printed().contains(hers) && !printed().contains(his), qPrintable(printed()));
        }
        AtTheTill next(line, folder.path());
        QCOMPARE(readTillSettings(next.session, {}).number, 2); // free again
    }

    // A till that was tried in the example shop is another one in the shop's own, and says so on its receipts.
    void aTillFollowsItsShop()
    {
        const TillSettings tried = readTillSettings(session, {});
        OpenBillNote(tried).keep(u"POS00010000"_s);
        shop.database().run(u"update S_Info_ZhiYuan set CreateDateTime = '2020-01-01' where ZhyID = 'admin'"_s);
        session.database().run(u"update Chain_Info_FenDian set CompanyName = '松汀大药房' where IsNo_BenDian = '是'"_s);
        const TillSettings own = readTillSettings(session, {});
        QCOMPARE(own.shopName, u"松汀大药房"_s);
        QVERIFY(own.tillId != tried.tillId);
        QVERIFY(!QFile::exists(own.folder + u'/' + OpenBillNote::file));
        const auto paper = [&] { return readFile(own.folder + u"/XSL810mx_1.frf"_s).value_or(QByteArray()); };
        QCOMPARE(paper(), QByteArray()); // the program's own names the shop as it is called
        const QByteArray before = firstReport(false, false, own.shopName) + "text box=0,0,1,1 text=own"; // somebody's
        QVERIFY(writeFile(own.folder + u"/XSL810mx_1.frf"_s, before));
        for (const QString &name : { u"a"_s, own.shopName }) { // a letter of many words
            shop.database().run(
                u"update S_Info_ZhiYuan set CreateDateTime = CreateDateTime + interval '1 day' where ZhyID = 'admin'"_s);
            session.database().run(u"update Chain_Info_FenDian set CompanyName = :name where IsNo_BenDian = '是'"_s,
                { { u"name"_s, name } });
            readTillSettings(session, {});
        }
        QCOMPARE(paper(), before);
    }

    // A full disk or a power cut has left nothing of its settings, or what nobody can read. It mustn't become another
    // till in silence.
    void spoiltSettings()
    {
        const QString file = readTillSettings(session, {}).folder + u"/POSdevice.INI"_s;
        QVERIFY(writeFile(file, QByteArray(500, '\0')));
        QVERIFY_EXCEPTION_THROWN(readTillSettings(session, {}), Refused);
        for (const bool wasEmpty : { false, true }) {
            if (wasEmpty)
                QVERIFY(writeFile(file, {}));
            QVERIFY(!readTillSettings(session, {}).tillId.isEmpty());
            const IniFile devices(file);
            QVERIFY(!devices.value(u"系统控制", u"款台标识").isEmpty());
            QCOMPARE(devices.value(u"打印小票", u"打印段数"), u"4"_s);
        }
    }
};

QTEST_MAIN(TillDayTest)
#include "TillDayTest.moc"
