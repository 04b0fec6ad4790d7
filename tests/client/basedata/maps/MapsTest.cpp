#include "client/basedata/maps/LinkMap.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QPushButton>
#include <QTest>

using namespace Qt::StringLiterals;

class MapsTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    Modules modules;

    std::unique_ptr<QWidget> open(const QString &module)
    {
        std::unique_ptr<QWidget> window(modules.find(module)->make(session, {}));
        window->resize(1170, 640);
        window->show();
        [&] { QVERIFY(QTest::qWaitForWindowActive(window.get())); }();
        window->setFocus(); // as the main window does
        return window;
    }
    int count(const QString &rows)
    {
        return shop.database().run(u"select count(*) as n from "_s + rows).first().integer(u"n");
    }
    static void pressButton(QWidget &window, const QString &caption)
    {
        for (QPushButton *const button : window.findChildren<QPushButton *>())
            if (button->text() == caption)
                return button->click();
        QFAIL(qPrintable(caption));
    }

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        registerMaps(modules);
    }

    void maps_data()
    {
        QTest::addColumn<QString>("module");
        QTest::addColumn<QString>("table");
        QTest::addColumn<QString>("add");
        QTest::addColumn<QString>("remove");
        QTest::newRow("staff") << u"FrmFenDianVSZhiYuan"_s << u"Chain_FenDianVSZhiYuan"_s << u"添  加分店"_s
                               << u"删  除分店"_s;
        QTest::newRow("teams") << u"FrmFenDianVSBanZu"_s << u"Chain_FenDianVSBanZu"_s << u"添  加班组"_s
                               << u"删  除班组"_s;
        QTest::newRow("locations") << u"FrmJwh_vs_hw"_s << u"jwh_vs_hw"_s << u"增加(&A)"_s << u"删除(&D)"_s;
        QTest::newRow("goods") << u"Frmjwh_vs_spid"_s << u"jwh_vs_spid"_s << u"添  加架位号"_s << u"删  除架位号"_s;
    }
    void maps()
    {
        QFETCH(QString, module);
        QFETCH(QString, table);
        QFETCH(QString, add);
        QFETCH(QString, remove);
        shop.database().run(u"delete from "_s + table);
        const auto window = open(module);
        pressButton(*window, add);
        QCOMPARE(count(table), 1);
        picture(window.get(), module);
        {
            const Answer refused(u"确定要删除"_s, u"Escape"_s);
            pressButton(*window, remove);
        }
        QCOMPARE(count(table), 1);
        {
            const Answer removed(u"确定要删除"_s, u"Tab, Return"_s);
            pressButton(*window, remove);
        }
        QCOMPARE(count(table), 0);
    }

    // A colleague has deleted the shelf since the list was read.
    void addedTooLate()
    {
        shop.database().run(u"delete from jwh_vs_spid"_s);
        const auto window = open(u"Frmjwh_vs_spid"_s);
        shop.database().run(u"delete from Base_Info_jwh"_s);
        const Answer gone(u"所选商品或架位号已被别人删除"_s);
        pressButton(*window, u"添  加架位号"_s);
        QCOMPARE(count(u"jwh_vs_spid"_s), 0);
    }

    void prepayment()
    {
        const auto window = open(u"FrmDanWei_yfk"_s);
        const QString partner
            = u"select dwbh, danwbh, cgyfkye from mchk where dwbh <> 'DWI00010000' order by danwbh limit 1"_s;
        const Rows before = shop.database().run(partner);
        {
            const Answer missing(u"单位内码不能为空"_s);
            press(u"Alt+S"_s);
        }
        type(before.first().text(u"danwbh"));
        press(u"Return"_s); // the amount
        type(u"120.5"_s);
        press(u"Return"_s);
        type(u"yhzz"_s);
        press(u"Tab"_s);
        QCOMPARE(window->findChild<QLineEdit *>(u"jsfsbh"_s)->text(), u"银行转账"_s);
        picture(window.get(), u"prepayment"_s);
        {
            const Answer done(u"采购预付款充值成功!"_s);
            press(u"Alt+S"_s);
        }
        window->findChild<QLineEdit *>(u"yfkczje"_s)->setFocus();
        type(u"-20"_s);
        {
            const Answer done(u"采购预付款退回成功!"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(shop.database().run(partner).first().number(u"cgyfkye"), before.first().number(u"cgyfkye") + 100.5);
        QCOMPARE(
            shop.database().run(u"select min(jsfsbh) as book from DAT_DanWei_yfk"_s).first().text(u"book"), u"102"_s);
    }
};

QTEST_MAIN(MapsTest)
#include "MapsTest.moc"
