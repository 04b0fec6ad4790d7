#include "tests/client/retail/OpenTill.h"

class TillTest : public QObject, OpenTill
{
    Q_OBJECT

private slots:
    void lookups()
    {
        open();
        {
            const Answer goods(u"商品选择"_s, [] {
                picture(QApplication::activeModalWidget(), u"lookup-goods"_s);
                press(u"Down, Return"_s);
            });
            const Answer batch(u"批号选择"_s, [] {
                picture(QApplication::activeModalWidget(), u"lookup-batches"_s);
                press(u"F6"_s);
                picture(QApplication::activeModalWidget(), u"lookup-all"_s);
                press(u"Return"_s);
            });
            scan(u"gm"_s);
        }
        picture(till.get(), u"after-lookup"_s);
    }

    void firstSale()
    {
        open();
        const double before = stock(u"01020001"_s), cash = book(u"现金"_s);
        scan(u"6999006001361"_s);
        picture(till.get(), u"till-one"_s);
        QCOMPARE(till->lines().totals().paid, 16.8);
        {
            const Answer checkout(u"收款结帐"_s, [] {
                press(u"1"_s);
                picture(QApplication::activeModalWidget(), u"checkout"_s);
                press(u"Return"_s);
                type(u"20"_s);
                press(u"Return"_s);
                picture(QApplication::activeModalWidget(), u"checkout-paid"_s);
                press(u"Return"_s);
            });
            const Answer print(u"零售打印提示"_s);
            press(u"F12"_s);
        }
        QCOMPARE(stock(u"01020001"_s), before - 1);
        QCOMPARE(book(u"现金"_s), cash + 16.8);
        picture(till.get(), u"till-sold"_s);
    }
};

QTEST_MAIN(TillTest)
#include "TillTest.moc"
