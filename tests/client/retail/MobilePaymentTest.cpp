#include "client/retail/checkout/MobilePayment.h"
#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/checkout/CheckoutDialog.h"
#include "client/retail/refunds/Refunds.h"
#include "client/retail/slips/Settlement.h"
#include "client/retail/slips/SlipStation.h"
#include "client/shell/PaymentService.h"
#include "tests/client/retail/OpenTill.h"

#include <QLineEdit>
#include <QProcess>
#include <csignal>

namespace {

const QString article = u"01020001"_s; // 16.8 yuan
const QString byPhone = u"2, Return, Return, Return"_s; // in the checkout

bool closes(const QPointer<QWidget> &dialog)
{
    return QTest::qWaitFor([&] { return !dialog || !dialog->isVisible(); }, 15000);
}

// Pays with the customer's code, and dies before the answer, or as soon as the server takes long.
int payAndDie(const QStringList &arguments)
{
    Database database({ .host = arguments.at(2), .database = arguments.at(3), .user = u"shop"_s, .password = {} });
    AtTheTill cashier(database, arguments.at(4));
    placeServices(cashier.session);
    cashier.open();
    cashier.scan(article);
    database.whileWaiting = [](int milliseconds) { return milliseconds < 600 || raise(SIGKILL) == 0; };
    const Answer checkout(u"收款结帐"_s, [&] {
        const Answer phone(u"岚拓移动支付"_s, [&] {
            const QPointer<QWidget> dialog = QApplication::activeModalWidget();
            type(arguments.at(1));
            press(u"Return"_s);
            if (!QTest::qWaitFor([&] { return !dialog || !dialog->isVisible(); }, 500))
                raise(SIGKILL);
        });
        press(byPhone);
    });
    press(u"F12"_s);
    return 0;
}

// What was sold comes back, and the customer gets the money on the phone.
bool giveBack(AtTheTill &cashier, const QString &sale, const std::function<void(QWidget *)> &refund,
    const std::function<void()> &goOn = {}, const QString &keys = byPhone)
{
    Database &database = cashier.session.database();
    database.run(u"delete from temp_posRefundmxls"_s);
    database.run(
        u"insert into temp_posRefundmxls (RowGuid, clientid, xiaoph, plh, spbh, spmch, shl) "
        "select new_guid(), 'X', m.xiaoph, l.plh, l.spbh, l.spmch, 1 from retmxls l join retmast m using (lshh) "
        "where m.djbh = :sale"_s,
        { { u"sale"_s, sale } });
    const Rows made = database.run(
        u"select r.* from retmast m, SBP_ls_pos_RefundTally('X', m.xiaoph, :till, '', '', 'WWW') r where m.djbh = :sale"_s,
        { { u"sale"_s, sale }, { u"till"_s, cashier.till->settings().tillId } });
    PayableBill bill(database, made.first().text(u"lshh_new"));
    bill.refundedSale = sale;
    TLs_Pos_ShouKuan dialog(cashier.till.get(), cashier.session, bill, cashier.till->display());
    const Answer checkout(u"收款结帐"_s, [&] {
        {
            const Answer phone(u"岚拓移动支付退款"_s, [&] { refund(QApplication::activeModalWidget()); });
            for (const QString &key : keys.split(u", "_s))
                press(key);
        }
        if (goOn)
            goOn();
    });
    return dialog.exec() == QDialog::Accepted;
}

// Dies as soon as the provider has been asked to give the money back.
int giveBackAndDie(const QStringList &arguments)
{
    Database database({ .host = arguments.at(2), .database = arguments.at(3), .user = u"shop"_s, .password = {} });
    AtTheTill cashier(database, arguments.at(4));
    placeServices(cashier.session);
    cashier.open();
    giveBack(cashier, arguments.at(1), [](QWidget *) {
        press(u"Return"_s);
        raise(SIGKILL);
    });
    return 0;
}

} // namespace

// The provider is simulated: the last digit of the customer's code says what it answers.
class MobilePaymentTest : public QObject, OpenTill
{
    Q_OBJECT

    // What the shop has of its last payments.
    QString orders()
    {
        return value(
            u"select coalesce(string_agg(state || money, ' ' order by CreateDateTime), '') from DAT_MobilePayOrder "
            "where djbh = (select djbh from DAT_MobilePayOrder order by CreateDateTime desc limit 1)"_s);
    }
    double listed() { return number(u"select coalesce(sum(PayMoney), 0) from DAT_MobilePayDetail"_s); }
    // The provider is asked once with each look.
    void settleAll()
    {
        for (int look = 0; look < 20 && number(u"select count(*) from open_mobile_orders"_s) > 0; ++look) {
            open();
            QTest::qWait(200);
        }
    }
    void scanPayment(const QString &code)
    {
        type(code);
        press(u"Return"_s);
    }
    void sellByPhone()
    {
        scan(article);
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                const Answer phone(u"岚拓移动支付"_s, [&] {
                    const QPointer<QWidget> dialog = QApplication::activeModalWidget();
                    scanPayment(u"13456789011"_s);
                    QVERIFY(closes(dialog));
                });
                press(byPhone);
            });
            press(u"F12"_s);
        }
    }
    // The customer has shown a code, and nobody knows yet whether he pays.
    void leaveUndecided()
    {
        const Answer checkout(u"收款结帐"_s, [&] {
            {
                const Answer phone(u"岚拓移动支付"_s, [&] {
                    scanPayment(u"13456789013"_s);
                    QTest::qWait(100);
                    press(u"Esc"_s);
                });
                const Answer failed(u"支付失败,请重新支付"_s);
                press(byPhone);
            }
            press(u"Esc"_s);
        });
        press(u"F12"_s);
    }
    void confirm()
    {
        session.database().run(
            u"select hear_mobile_order(order_sn, '已付') from DAT_MobilePayOrder where state = '待付'"_s);
    }

private slots:
    void initTestCase()
    {
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        session.database().run(u"update S_ConfigMobilePay set MerchantID = 'M1'"_s);
        placeServices(session);
        ini.set(u"界面控制"_s, u"零售收款零售价低于成本价提示"_s, u"否"_s);
        open();
    }
    void cleanup() { QCOMPARE(book(u"移动支付"_s), listed()); }

    void needsATerminal()
    {
        scan(article);
        const Answer checkout(u"收款结帐"_s, [&] {
            {
                const Answer missing(u"移动支付商户号不允许为空"_s);
                press(u"2, Return"_s);
            }
            press(u"Esc"_s);
        });
        press(u"F12"_s);
        session.database().run(
            u"insert into S_ConfigPay_shouqianba (clientid, shouqianba_store_sn) values (:id, '3000') "
            "on conflict (clientid) do update set shouqianba_store_sn = '3000'"_s,
            { { u"id"_s, session.clientId() } });
    }

    // The first code is refused, the second one takes a while.
    void paid()
    {
        const double before = stock(article);
        const Answer checkout(u"收款结帐"_s, [&] {
            const Answer phone(u"岚拓移动支付"_s, [&] {
                const QPointer<QWidget> dialog = QApplication::activeModalWidget();
                auto *const code = dialog->findChild<QLineEdit *>(u"edtUserQrCode"_s);
                scanPayment(u"13456789012"_s);
                QTRY_VERIFY(!code->isReadOnly());
                picture(dialog, u"phone-refused"_s);
                scanPayment(u"13456789013"_s);
                QVERIFY(code->isReadOnly());
                QVERIFY(closes(dialog));
            });
            press(byPhone);
        });
        press(u"F12"_s);
        QCOMPARE(stock(article), before - 1);
        QCOMPARE(orders(), u"未付16.8 入账16.8"_s);
        const QString serial = value(u"select max(lshh) from retmast"_s);
        QCOMPARE(findBill(session, serial).tenders.first().text(u"jsfsmch"), u"模拟支付"_s); // on the receipt
    }

    // The batch has shrunk meanwhile, so the goods come from two. The customer's phone is refused, and he wants one
    // more.
    void refusedAfterABatchShrank()
    {
        scan(article);
        press(u"Up"_s);
        type(u"3"_s);
        press(u"Return"_s);
        makeBatchesSmall(article, 2);
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                {
                    const Answer phone(u"岚拓移动支付"_s, [&] {
                        auto *const code
                            = QApplication::activeModalWidget()->findChild<QLineEdit *>(u"edtUserQrCode"_s);
                        scanPayment(u"13456789012"_s);
                        QTRY_VERIFY(!code->isReadOnly());
                        press(u"Esc"_s);
                    });
                    const Answer failed(u"支付失败,请重新支付"_s);
                    press(byPhone);
                }
                press(u"Esc"_s);
            });
            press(u"F12"_s);
        }
        press(u"Up"_s);
        type(u"2"_s);
        press(u"Return"_s);
        QCOMPARE(
            value(u"select string_agg(shl || '', ' ' order by plh) from tmp_pos_mxls where spid <> ''"_s), u"2 2"_s);
        payCash();
        QCOMPARE(faults(), QString());
    }

    // The customer doesn't wait and pays cash. What he has paid by phone goes back by itself.
    void paidTwice()
    {
        const double before = book(u"移动支付"_s), cash = book(u"现金"_s);
        scan(article);
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                {
                    const Answer phone(u"岚拓移动支付"_s, [&] {
                        scanPayment(u"13456789013"_s);
                        QTest::qWait(100);
                        press(u"Esc"_s);
                    });
                    const Answer failed(u"支付失败,请重新支付"_s);
                    press(byPhone);
                }
                press(u"F6, 1"_s);
                press(u"Return, Return, Return"_s);
            });
            press(u"F12"_s);
        }
        QCOMPARE(book(u"现金"_s), cash + 16.8);
        QCOMPARE(orders(), u"待付16.8"_s);
        settleAll();
        QTRY_COMPARE(orders(), u"退回16.8 入账-16.8"_s);
        QCOMPARE(book(u"移动支付"_s), before);
    }

    // He leaves without his goods, and pays after all. The next customer, with the same goods, pays for himself.
    void leftWithoutGoods()
    {
        scan(article);
        leaveUndecided();
        {
            const Answer sure(u"确定要删除此单全部商品吗"_s, u"Y"_s);
            press(u"Ctrl+F12"_s);
        }
        sellByPhone();
        QCOMPARE(orders(), u"入账16.8"_s);
        settleAll();
        QTRY_COMPARE(
            value(
                u"select string_agg(state || money, ' ' order by CreateDateTime) from DAT_MobilePayOrder "
                "where djbh = (select djbh from DAT_MobilePayOrder where origin <> '' order by CreateDateTime desc limit 1)"_s),
            u"退回16.8 入账-16.8"_s);
    }

    // The next customer's goods come onto the bill before his are taken off. They cost as much, but he hasn't bought
    // them: his money goes back, and whoever takes them pays.
    void nextGoodsBeforeHisAreGone()
    {
        scan(article);
        leaveUndecided();
        scan(article);
        press(u"Up, Up"_s);
        {
            const Answer sure(u"确定要删除你选择的这条商品吗"_s, u"Y"_s);
            press(u"Ctrl+Del"_s);
        }
        QCOMPARE(till->lines().totals().paid, 16.8);
        confirm();
        const double before = listed();
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                const Answer phone(u"岚拓移动支付"_s, [&] {
                    const QPointer<QWidget> dialog = QApplication::activeModalWidget();
                    scanPayment(u"13456789011"_s);
                    QVERIFY(closes(dialog));
                });
                press(byPhone);
            });
            press(u"F12"_s);
        }
        QCOMPARE(listed(), before + 16.8);
        settleAll();
        QTRY_COMPARE(orders(), u"退回16.8 入账16.8 入账-16.8"_s);
    }

    // While nobody knows whether he has paid, an offer ends. What he was asked for costs what it did; with one more
    // article it is another bill.
    void offerEndsMeanwhile_data()
    {
        QTest::addColumn<bool>("buysMore");
        QTest::addColumn<double>("pays");
        QTest::newRow("the same goods") << false << 10.0;
        QTest::newRow("one more") << true << 2 * 16.8;
    }
    void offerEndsMeanwhile()
    {
        QFETCH(bool, buysMore);
        QFETCH(double, pays);
        setUp(u"启用商品促销"_s, u"是"_s);
        session.database().run(u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl) "
                               "select 'CX1', 1, spid, 2, 10, 5 from spkfk where spbh = :article"_s,
            { { u"article"_s, article } });
        open();
        scan(article);
        leaveUndecided();
        if (buysMore)
            scan(article);
        session.database().run(u"delete from cuxfamx"_s);
        if (buysMore) {
            const Answer dearer(u"本单原为 20.00 元，现为 33.60 元"_s);
            press(u"F12"_s);
        }
        payCash();
        QCOMPARE(number(u"select sshje from retmast order by lshh desc limit 1"_s), pays);
        settleAll();
    }

    // He has paid after all, while his goods are still on the till: the cashier there takes the money, and no other
    // window, or he would pay twice.
    void paidWhileOnTheScreen()
    {
        open();
        scan(article);
        leaveUndecided();
        confirm();
        {
            TLs_huajia_jiesuan slips(session);
            slips.show();
            QVERIFY(QTest::qWaitForWindowActive(&slips));
            QTest::qWait(50);
        }
        QCOMPARE(orders(), u"已付16.8"_s);
        till->activateWindow();
        {
            const Answer checkout(u"收款结帐"_s, byPhone);
            press(u"F12"_s);
        }
        QCOMPARE(orders(), u"入账16.8"_s);
    }

    // What he may still pay isn't for the slip of the next customer.
    void slipInstead()
    {
        {
            TLs_pos_huajia station(
                session, ModuleCall{ .function = u"Ls_pos_huajia813"_s, .caption = {}, .parameter = u"813"_s });
            station.show();
            QVERIFY(QTest::qWaitForWindowActive(&station));
            station.setFocus();
            scan(article);
            const Answer prints(u"零售打印提示"_s, u"Esc"_s), handsOver(u"划价结账"_s);
            press(u"F12"_s);
            QTest::qWait(50);
        }
        open();
        scan(article);
        leaveUndecided();
        {
            const Answer waits(u"移动支付还没有结清"_s), sure(u"确定要修改零售划价单"_s, u"O"_s),
                slips(u"零售划价单提取"_s, [] {
                    press(u"Return"_s);
                    QTest::qWait(50);
                    press(u"Esc"_s);
                });
            press(u"F9"_s);
        }
        payCash();
        settleAll();
    }

    // Another article came after the payment, and the program ended. Nobody has paid for both.
    void goodsSincePayment()
    {
        open();
        scan(article);
        leaveUndecided();
        scan(article);
        confirm();
        till.reset();
        const Answer changed(u"付款以后商品有变化"_s);
        open();
        QTRY_COMPARE(orders(), u"退回16.8 入账-16.8"_s);
    }

    // The program ends between the payment and the posting.
    void finishedLater()
    {
        const double before = stock(article);
        scan(article);
        {
            PayableBill bill(session.database(), till->head().serial());
            Tenders tenders(bill.tenders, bill.sum(u"ysje"), bill.sum(u"sshje"));
            tenders.choose(phoneBook);
            tenders.settle();
            BillPosting(session, bill).prepare(tenders);
            MobilePayment payment(session, bill.serial(), tenders.due());
            payment.pay(u"13456789011"_s);
            QTRY_COMPARE(payment.order().state, u"已付"_s);
        }
        till.reset();
        const Answer left(u"顾客已用手机支付 16.80 元，但还没有入账"_s, u"Y"_s);
        open();
        QTest::qWait(50);
        QCOMPARE(stock(article), before - 1);
        QCOMPARE(orders(), u"入账16.8"_s);
    }

    void killed_data()
    {
        QTest::addColumn<QString>("provider");
        QTest::addColumn<QString>("code");
        for (const char *const provider : { "收钱吧", "付呗" }) {
            const QString name = QString::fromUtf8(provider);
            QTest::addRow("%s, while the customer confirms", provider) << name << u"13456789013"_s;
            QTest::addRow("%s, while the bill is posted", provider) << name << u"13456789011"_s;
        }
    }
    void killed()
    {
        QFETCH(QString, provider);
        QFETCH(QString, code);
        setUp(u"商户支付类型设置"_s, provider);
        const double before = stock(article);
        const bool isPosted
            = QByteArrayView(QTest::currentDataTag()).endsWith("posted"); // the server finishes by itself
        till.reset();
        shop.database().run(u"create or replace function interrupt() returns trigger language plpgsql as "
                            "$$ begin perform pg_sleep(1); return new; end $$"_s);
        shop.database().run(
            u"create trigger interruption after insert on pos_mast for each row execute function interrupt()"_s);
        const QString workstation = u"workstation "_s + session.clientId();
        shop.database().letGo(workstation); // the other one is this till
        QProcess other;
        other.start(QCoreApplication::applicationFilePath(),
            { code, shop.connection().host, shop.connection().database, folder.path() });
        QVERIFY(other.waitForFinished());
        QVERIFY(QTest::qWaitFor([&] { return shop.database().hold(workstation); }));
        QVERIFY2(other.exitCode() == SIGKILL, other.readAllStandardError());
        shop.database().run(u"drop trigger interruption on pos_mast"_s);
        QCOMPARE(stock(article), before - isPosted);

        placeServices(session); // the provider knows what the other one has paid
        const Answer left(isPosted ? u"已经收款成功：实收 16.80 元"_s : u"顾客已用手机支付 16.80 元，但还没有入账"_s,
            isPosted ? u"Return"_s : u"Y"_s);
        int look = 0;
        do {
            open();
            QTest::qWait(200);
        } while (++look < 10 && stock(article) == before);
        QCOMPARE(stock(article), before - 1);
        QCOMPARE(orders(), u"入账16.8"_s);
        QCOMPARE(value(u"select PayChannel from DAT_MobilePayDetail order by RowID desc limit 1"_s), u"模拟支付"_s);
        setUp(u"商户支付类型设置"_s, u"收钱吧"_s);
    }

    // Given up as not paid; the end of the shift finds the money, and the cashier gives it back.
    void paidLate()
    {
        scan(article);
        leaveUndecided();
        session.database().run(u"update DAT_MobilePayOrder set CreateDateTime = CreateDateTime - interval '1 hour' "
                               "where state = '待付'"_s);
        open();
        QTRY_COMPARE(
            value(u"select message from DAT_MobilePayOrder where state = '未付' order by order_sn desc limit 1"_s),
            u"超时未付"_s);
        const Answer found(u"顾客已用手机支付 16.80 元，但还没有入账"_s, u"N"_s), leaving(u"系统退出提示"_s, u"Esc"_s);
        QVERIFY(!till->close());
        QCOMPARE(value(u"select string_agg(state, ' ' order by order_sn) from DAT_MobilePayOrder where djbh = "
                       "(select djbh from DAT_MobilePayOrder order by order_sn desc limit 1)"_s),
            u"退回 入账"_s);
    }

    // Paid through the other provider, but the bill can't be posted: the cashier leaves it, and the money goes back.
    void leftAlone()
    {
        setUp(u"商户支付类型设置"_s, u"付呗"_s);
        open();
        scan(article);
        session.database().run(u"alter table pos_mast add constraint closed check (false) not valid"_s);
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                {
                    const Answer phone(u"岚拓移动支付"_s, [&] {
                        const QPointer<QWidget> dialog = QApplication::activeModalWidget();
                        scanPayment(u"13456789011"_s);
                        QVERIFY(closes(dialog));
                    });
                    const Answer failed(u"closed"_s);
                    press(byPhone);
                }
                const Answer left(u"把钱退还顾客吗"_s, u"Y"_s);
                press(u"Esc"_s);
            });
            press(u"F12"_s);
        }
        session.database().run(u"alter table pos_mast drop constraint closed"_s);
        QCOMPARE(till->lines().totals().count, 1);
        const Answer note(u"有一单还没有收款"_s);
        open();
        QTRY_COMPARE(orders(), u"退回16.8 入账-16.8"_s);
        setUp(u"商户支付类型设置"_s, u"收钱吧"_s);
    }

    // Once as it should be, and once with a till that dies meanwhile: the money goes back one time.
    void givenBack_data()
    {
        QTest::addColumn<QString>("provider");
        QTest::addColumn<bool>("dies");
        for (const char *const provider : { "收钱吧", "付呗" })
            for (const bool dies : { false, true })
                QTest::addRow("%s%s", provider, dies ? ", killed" : "") << QString::fromUtf8(provider) << dies;
    }
    void givenBack()
    {
        QFETCH(QString, provider);
        QFETCH(bool, dies);
        const QString sale = value(uR"(
            select djbh from DAT_MobilePayOrder o where state = '入账' and money > 0 and PayName = '%1'
              and not exists (select from DAT_MobilePayOrder b where b.origin = o.order_sn) order by CreateDateTime limit 1)"_s
                                       .arg(provider));
        const double before = stock(article);
        if (dies) {
            till.reset();
            const QString workstation = u"workstation "_s + session.clientId();
            shop.database().letGo(workstation); // the other one is this till
            QProcess other;
            other.start(QCoreApplication::applicationFilePath(),
                { sale, shop.connection().host, shop.connection().database, folder.path() });
            QVERIFY(other.waitForFinished());
            QVERIFY(QTest::qWaitFor([&] { return shop.database().hold(workstation); }));
            QVERIFY2(other.exitCode() == SIGKILL, other.readAllStandardError());
            QVERIFY(orders() != u"入账-16.8"_s);
            placeServices(session); // the provider may have heard of it, or not
            const Answer paidOut(u"元已经退到顾客的手机，现在完成入账"_s);
            for (int look = 0; look < 20 && stock(article) == before; ++look) {
                open();
                QTest::qWait(200);
            }
        } else {
            QVERIFY(giveBack(*this, sale, [](const QPointer<QWidget> &refund) {
                picture(refund, u"phone-refund"_s);
                press(u"Return"_s);
                QVERIFY(closes(refund));
            }));
        }
        QCOMPARE(stock(article), before + 1);
        QCOMPARE(orders(), u"入账-16.8"_s);
        QCOMPARE(value(u"select mch_ori_order_no from DAT_MobilePayDetail order by RowID desc limit 1"_s), sale);
        QCOMPARE(faults(), QString());
    }

    // Of a sale that was paid in two ways, the phone gets back what it has paid.
    void givenBackInPart()
    {
        open();
        scan(article);
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                press(u"2, Return"_s);
                type(u"6.8"_s);
                press(u"Return, 1, Return, Return"_s);
                const Answer phone(u"岚拓移动支付"_s, [&] {
                    const QPointer<QWidget> dialog = QApplication::activeModalWidget();
                    scanPayment(u"13456789011"_s);
                    QVERIFY(closes(dialog));
                });
                press(u"Return"_s);
            });
            press(u"F12"_s);
        }
        QCOMPARE(orders(), u"入账6.8"_s);
        const double cash = book(u"现金"_s);
        const QString sale = value(u"select max(djbh) from retmast where djlx = '810'"_s);
        QVERIFY(giveBack(
            *this, sale,
            [](const QPointer<QWidget> &refund) {
                press(u"Return"_s);
                QVERIFY(closes(refund));
            },
            {}, u"2, Return, Return, 1, Return, Return, Return"_s));
        QCOMPARE(orders(), u"入账-6.8"_s);
        QCOMPARE(book(u"现金"_s), cash - 10);
    }

    // What the provider has declined isn't sent again by somebody who only presses Enter, nor by who leaves.
    void declinedOnce()
    {
        open();
        sellByPhone();
        int sent = 0;
        installService(u"VZ_PayNew"_s, [&sent](const QString &function, const TParcel &) {
            sent += function == u"shouqianba_refund";
            return TParcel{ { u"msg_code"_s, u"200"_s },
                { u"result_data"_s,
                    uR"({ "biz_response": { "result_code": "REFUND_FAIL", "error_message": "余额不足" } })"_s } };
        });
        const Answer left(u"取消退款"_s);
        const bool isDone = giveBack(
            *this, value(u"select max(djbh) from retmast where djlx = '810'"_s),
            [&](const QPointer<QWidget> &refund) {
                press(u"Return, Return"_s);
                QTRY_COMPARE(orders(), u"未付-16.8"_s);
                QTest::qWait(50);
                press(u"Return, Enter"_s);
                QVERIFY(refund && refund->isVisible());
                press(u"Tab, Tab"_s);
                press(u"Return"_s);
                QVERIFY(closes(refund));
            },
            [] { press(u"Esc"_s); });
        QVERIFY(!isDone);
        QCOMPARE(sent, 1);
        placeServices(session);
    }

    // Nobody answers, so the cashier would pay cash. The customer gets his money once, and the refund is booked as it
    // was paid.
    void givenBackOnce()
    {
        open();
        sellByPhone();
        const double before = stock(article), cash = book(u"现金"_s);
        installService(u"VZ_PayNew"_s, [](const QString &, const TParcel &) { return TParcel(); });
        const Answer unknown(u"还没有结果"_s);
        const bool isDone = giveBack(
            *this, value(u"select max(djbh) from retmast where djlx = '810'"_s),
            [](QWidget *) {
                press(u"Return"_s);
                QTest::qWait(100);
                press(u"Esc"_s);
            },
            [] {
                QTest::qWait(50);
                press(u"F6, 1"_s);
                const Answer refused(u"请不要再用其他方式退款"_s);
                press(u"Return, Return, Return"_s);
                QTest::qWait(50);
                press(u"Esc"_s);
            });
        QVERIFY(!isDone);
        placeServices(session);
        const Answer paidOut(u"元已经退到顾客的手机，现在完成入账"_s);
        for (int look = 0; look < 20 && stock(article) == before; ++look) {
            open();
            QTest::qWait(200);
        }
        QCOMPARE(stock(article), before + 1);
        QCOMPARE(book(u"现金"_s), cash);
        QCOMPARE(orders(), u"入账-16.8"_s);
    }

    // The answer comes when the cashier has left the checkout: what is paid back leaves her list by itself.
    void givenBackLater()
    {
        open();
        sellByPhone();
        mayReturn();
        till.reset();
        TFrmLs_pos_refund window(session);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        window.setFocus();
        type(value(u"select right(xiaoph, 4) from retmast order by lshh desc limit 1"_s));
        {
            const Answer lines(u"零售退货选择"_s, u"Space, Return"_s);
            press(u"Return, Return"_s);
        }
        const auto listed
            = [this] { return number(u"select count(*) from temp_posRefundmxls where clientid <> 'X'"_s); };
        QCOMPARE(listed(), 1);
        installService(u"VZ_PayNew"_s, [](const QString &, const TParcel &) { return TParcel(); });
        const Answer paidOut(u"元已经退到顾客的手机，现在完成入账"_s);
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                {
                    const Answer unknown(u"还没有结果"_s);
                    const Answer phone(u"岚拓移动支付退款"_s, [] {
                        press(u"Return"_s);
                        QTest::qWait(100);
                        press(u"Esc"_s);
                    });
                    press(byPhone);
                }
                placeServices(session);
                press(u"Esc"_s);
            });
            press(u"Alt+R"_s);
        }
        QTRY_COMPARE(listed(), 0);
        QTRY_COMPARE(window.findChild<QLineEdit *>(u"xiaoph"_s)->text(), QString());
        window.close();
        open();
    }

    // Only an answer about this very order pays it. What the provider refuses, it says itself.
    void answers_data()
    {
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("data");
        QTest::addColumn<QString>("said");
        QTest::newRow("another order") << u"200"_s << u"\"client_sn\": \"X1\""_s << u"不是这笔订单的"_s;
        QTest::newRow("another sum") << u"200"_s << u"\"total_amount\": \"168\""_s << u"不是这笔订单的"_s;
        QTest::newRow("money that has paid another bill")
            << u"200"_s << u"\"total_amount\": \"1680\", \"trade_no\": \"%1\""_s << QString();
        QTest::newRow("refused") << u"400"_s << QString() << u"终端未激活"_s;
    }
    void answers()
    {
        QFETCH(QString, code);
        QFETCH(QString, data);
        QFETCH(QString, said);
        if (till->lines().totals().count == 0) {
            open();
            scan(article);
        }
        till->store();
        const QString used
            = value(u"select Pay_Order_sn from DAT_MobilePayOrder where state = '入账' and money > 0 limit 1"_s);
        installService(u"VZ_PayNew"_s, [=](const QString &, const TParcel &) {
            return TParcel{ { u"msg_code"_s, code }, { u"msg_info"_s, code == u"200" ? QString() : u"终端未激活"_s },
                { u"result_data"_s,
                    uR"({ "biz_response": { "result_code": "PAY_SUCCESS", "data": { "order_status": "PAID", %1 } } })"_s
                        .arg(data.contains(u'%') ? data.arg(used) : data) } };
        });
        MobilePayment payment(session, till->head().serial(), 16.8);
        std::optional<QString> heard;
        payment.onHeard = [&](const PaymentGateway::Heard &answer) { heard = answer.text; };
        payment.pay(u"13456789011"_s);
        QTRY_VERIFY(heard);
        QVERIFY2(heard->contains(said), qPrintable(*heard));
        QCOMPARE(payment.order().state, u"待付"_s);
        // The bill has changed: what is asked for is what was shown, or nothing.
        QVERIFY_THROWS_EXCEPTION(Refused, MobilePayment(session, till->head().serial(), 10));
    }

    // Simulated money is for a shop with example goods. In any other one nobody has paid, whatever the provider is
    // called, and also for what was sent before.
    void ownShopWithoutAProvider()
    {
        const QString example = u"update spkfk set pizhwh = '%1' where spid = 'SPH00000001'"_s;
        const QString number = value(u"select pizhwh from spkfk where spid = 'SPH00000001'"_s);
        session.database().run(example.arg(u"国药准字H10000001"_s));
        placeServices(session);
        const QString count = u"select count(*) from DAT_MobilePayOrder"_s, before = value(count);
        open();
        scan(article);
        for (const QString &provider : { u"收钱吧"_s, u"付呗"_s }) {
            setUp(u"商户支付类型设置"_s, provider);
            {
                const Answer checkout(u"收款结帐"_s, [&] {
                    {
                        const Answer missing(u"还没有连接支付平台"_s);
                        press(u"2, Return"_s);
                    }
                    press(u"Esc"_s);
                });
                press(u"F12"_s);
            }
            QCOMPARE(value(count), before);
            const PaymentGateway gateway(session, provider);
            for (const double money : { 16.8, -16.8 }) {
                MobileOrder order;
                order.money = money;
                const ServiceCall call = money > 0 ? gateway.pay(order, u"13456789011"_s) : gateway.giveBack(order);
                QCOMPARE(gateway.read(order, call, askService(till.get(), call)).said, QString());
            }
        }
        session.database().run(example.arg(number));
    }

    // Who took the money gives it back. Where payments go is asked each time, whoever has changed it.
    void whereMoneyGoes()
    {
        const QString sale = value(
            u"select order_sn from DAT_MobilePayOrder where PayName = '收钱吧' and state = '入账' and money > 0 limit 1"_s);
        setUp(u"商户支付类型设置"_s, u"付呗"_s);
        QCOMPARE(paymentProvider(session, sale), u"收钱吧"_s);
        QCOMPARE(paymentProvider(session), u"付呗"_s);

        placeServices(session);
        QVERIFY(!simulationNote(u"VZ_PayNew"_s).isEmpty());
        requirePayments(session);
        for (const auto &[address, said] :
            { std::pair(u"http://192.0.2.1"_s, u"https://"_s), std::pair(u"http://127.0.0.1:9"_s, u"没有应答"_s) }) {
            session.database().run(
                u"update S_ConfigList set ChildItemInputValue = :address where ChildItemName = '支付服务地址'"_s,
                { { u"address"_s, address } });
            session.database().run(
                u"update gsetup set shurz = :address where shezmc = '支付服务地址'"_s, { { u"address"_s, address } });
            const PaymentGateway gateway(session, u"付呗"_s);
            QCOMPARE(simulationNote(u"VZ_PayNew"_s), QString());
            QVERIFY(askService(till.get(), gateway.ask({})).text(u"msg_info").contains(said));
        }
    }
};

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    if (application.arguments().value(1).startsWith(u"1345"))
        return payAndDie(application.arguments());
    if (application.arguments().size() > 4) // a sale
        return giveBackAndDie(application.arguments());
    MobilePaymentTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "MobilePaymentTest.moc"
