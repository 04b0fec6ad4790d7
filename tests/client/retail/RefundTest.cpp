#include "client/retail/refunds/Refunds.h"
#include "tests/client/retail/OpenTill.h"

// What a customer brings back, and what he gets for it.
class RefundTest : public QObject, OpenTill
{
    Q_OBJECT

    std::unique_ptr<TFrmLs_pos_refund> window;

    // Takes so many of the first line that can still come back.
    void bringBack(const QString &slip, const QString &quantity)
    {
        window->setFocus();
        type(slip.right(4));
        press(u"Return"_s);
        {
            const Answer lines(u"零售退货选择"_s, [] {
                picture(QApplication::activeModalWidget(), u"refund-lines"_s);
                press(u"Space, Return"_s);
            });
            press(u"Return"_s);
        }
        press(u"F2"_s);
        type(quantity);
        press(u"Return"_s);
        picture(window.get(), u"refund"_s);
    }

    void payBack(const QString &keys)
    {
        const Answer checkout(u"收款结帐"_s, keys);
        press(u"Alt+R"_s);
    }

private slots:
    void cashOnce()
    {
        setUp(u"业务控制"_s, u"打印前提示"_s, u"否"_s);
        setUp(u"打印机"_s, u"端口"_s, folder.filePath(u"printer"_s));
        open();
        scan(u"01020001"_s);
        press(u"Up"_s);
        type(u"3"_s);
        press(u"Return"_s);
        payCash();
        till.reset();
        QCOMPARE(number(u"select sshje from retmast"_s), 50.4);
        const QString slip = value(u"select xiaoph from retmast"_s);
        const double left = stock(u"01020001"_s), inTheDrawer = book(u"现金"_s);

        window = std::make_unique<TFrmLs_pos_refund>(session);
        window->resize(1170, 600);
        window->show();
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
        bringBack(slip, u"2"_s);
        payBack(u"1, Return, Return, Return"_s);
        QCOMPARE(stock(u"01020001"_s), left + 2);
        QCOMPARE(book(u"现金"_s), inTheDrawer - 33.6);
        QCOMPARE(value(u"select count(*) from temp_posRefundmxls"_s), u"0"_s);
    }
};

QTEST_MAIN(RefundTest)
#include "RefundTest.moc"
