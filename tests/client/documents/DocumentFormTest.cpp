#include "client/documents/DocumentForm.h"

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QStandardPaths>
#include <QTest>

using namespace Qt::StringLiterals;

class DocumentFormTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini { {} };
    Session session { shop.database(), ini };

private slots:
    void initTestCase()
    {
        QStandardPaths::setTestModeEnabled(true);
        applyLook(*qApp);
        User user;
        user.name = u"陆子安"_s;
        user.level = u"总部"_s;
        user.department = u"采购部"_s;
        session.setUser(user);
    }

    // A receipt from the first key to the stored document, without a mouse.
    void purchaseByKeyboard()
    {
        Tdj_design_frm form(session, u"120"_s);
        form.resize(1170, 600);
        form.show();
        form.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        type(u"lchrzyyxgs"_s);
        press(u"Return"_s);
        QTest::qWait(10);
        QCOMPARE(form.document().text(u"dwmch"), u"澜川和润制药有限公司"_s);
        press(u"Return"_s); // the buyer is known
        type(u"HW002"_s);
        press(u"Return"_s);
        press(u"Return, Return, Return, Return"_s); // department, invoice, remark, paid at once
        QTest::qWait(10);
        QCOMPARE(form.document().text(u"huowname"), u"常温库"_s);
        QCOMPARE(form.document().lines().count(), 1);
        {
            const Answer goods(u"采购商品"_s, [] {
                picture(QApplication::activeModalWidget(), u"document-goods"_s);
                press(u"Return"_s);
            });
            type(u"01010001"_s);
            press(u"Return"_s);
        }
        QCOMPARE(form.document().lines().text(u"spmch"), u"阿莫西林胶囊"_s);
        for (const QString &cell : { u"260811"_s, u"260811"_s, u"203012"_s, u"60"_s, u"8.6"_s }) {
            type(cell); // batch, made, expires, quantity, price
            press(u"Return"_s);
        }
        QCOMPARE(form.document().lines().count(), 2); // a new line is ready
        picture(&form, u"document-begun"_s);
        {
            const Answer printed(u"单据退出"_s, [] {
                picture(QApplication::activeModalWidget(), u"document-exit"_s);
                press(u"Tab, Tab, Space"_s);
            });
            press(u"Alt+S"_s);
        }
        QCOMPARE(form.document().lines().count(), 0);
        const Rows lines = shop.database().run(u"select * from ywmxk order by djbh desc limit 1"_s);
        const Rows::Row stored = lines.first();
        QCOMPARE(stored.text(u"djbh").first(3), u"JHA"_s);
        QCOMPARE(stored.number(u"hsje"), 516.0);
        QCOMPARE(stored.text(u"sxrq"), u"2030-12"_s);
    }
};

QTEST_MAIN(DocumentFormTest)
#include "DocumentFormTest.moc"
