#include "client/documents/DocumentForm.h"
#include "client/documents/Documents.h"
#include "client/documents/Redisplay.h"
#include "client/documents/commands/Commands.h"
#include "client/shell/MainWindow.h"
#include "client/shell/Services.h"
#include "client/shell/SystemLog.h"

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/client/documents/KeyedDocument.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QStandardPaths>
#include <QTabWidget>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;

class DocumentFormTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

private slots:
    void initTestCase()
    {
        QStandardPaths::setTestModeEnabled(true);
        applyLook(*qApp);
        registerDocumentCommands();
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
        press(u"Return, Return"_s); // today, and the buyer is known
        type(u"HW002"_s);
        press(u"Return"_s);
        type(u"ccb"_s);
        press(u"Return, Return, Return, Return"_s); // department, invoice, remark, paid at once
        QTest::qWait(10);
        QCOMPARE(form.document().text(u"bm"), u"仓储部"_s);
        QCOMPARE(form.document().text(u"huowname"), u"常温库"_s);
        QCOMPARE(form.document().lines().count(), 1);
        {
            const Answer goods(u"采购商品"_s, [] {
                picture(QApplication::activeModalWidget(), u"document-goods"_s);
                press(u"Return"_s);
            });
            type(u"阿莫西林"_s);
            press(u"Return"_s);
        }
        QCOMPARE(form.document().lines().text(u"spmch"), u"阿莫西林胶囊"_s);
        {
            const Answer ledger(u"商品帐页"_s, u"Alt+T"_s);
            press(u"F6"_s);
        }
        press(u"Return, Left"_s); // a batch that is typed may wait
        for (const QString &cell : { u"260811"_s, u"260811"_s, u"209812"_s, u"60"_s, u"8.6"_s }) {
            type(cell); // batch, made, expires, quantity, price
            press(u"Return"_s);
        }
        QCOMPARE(form.document().lines().count(), 2); // a new line is ready
        picture(&form, u"document-begun"_s);
        {
            const Answer printed(u"单据退出"_s, [] {
                picture(QApplication::activeModalWidget(), u"document-exit"_s);
                {
                    const Answer seen(u"打印预览 - 采购入库单"_s, [] {
                        picture(QApplication::activeModalWidget(), u"document-print"_s);
                        press(u"Alt+Q"_s);
                    });
                    press(u"Shift+Tab, Space"_s);
                }
                const Answer warm(u"此单无冷链商品,不能打印冷链单"_s);
                press(u"Tab, Tab, Space"_s);
                QTest::qWait(10);
                press(u"Tab, Space"_s);
            });
            press(u"Alt+S"_s);
        }
        QCOMPARE(form.document().lines().count(), 0);
        const Rows lines = shop.database().run(u"select * from ywmxk order by djbh desc limit 1"_s);
        const Rows::Row stored = lines.first();
        QCOMPARE(stored.text(u"djbh").first(3), u"JHA"_s);
        QCOMPARE(stored.number(u"hsje"), 516.0);
        QCOMPARE(stored.text(u"sxrq"), u"2098-12"_s);
    }

    // Each mistake is told once, and the cursor is where it can be put right.
    void mistakes()
    {
        Tdj_design_frm form(session, u"220"_s);
        form.resize(1170, 600);
        form.show();
        form.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        Dataset &lines = form.document().lines();
        Grid &grid = *static_cast<Grid *>(form.findChild<QWidget *>(u"DBGridEh1"_s));
        const auto focused
            = [] { return QApplication::focusWidget() ? QApplication::focusWidget()->objectName() : QString(); };

        type(u"nobody"_s);
        {
            const Answer told(u"没有可选记录，记录数为零！"_s);
            press(u"Return"_s);
            QTest::qWait(10);
        }
        QCOMPARE(focused(), u"danwbh"_s);
        const Field &customer = *Field::of(QApplication::focusWidget()); // it stays there to be corrected
        QCOMPARE(customer.text(), u"nobody"_s);
        QVERIFY(customer.isRefused());
        {
            const Answer all(u"往来单位"_s, u"Esc"_s);
            press(u"F4"_s);
        }
        QCOMPARE(customer.text(), u"nobody"_s);
        QVERIFY(customer.isRefused());
        press(u"Esc"_s);
        QCOMPARE(customer.text(), QString());
        type(u"药房"_s);
        {
            const Answer several(u"往来单位"_s, u"Down, Return"_s);
            press(u"Return"_s);
            QTest::qWait(10);
        }
        QVERIFY(!form.document().text(u"dwbh").isEmpty());
        form.document().head().set(u"danwbh", QString());

        // Goods before the customer.
        grid.setFocus();
        {
            const Answer told(u"请先选择购货单位,再填写商品!"_s);
            type(u"0101"_s);
            press(u"Return"_s);
            QTest::qWait(10);
        }
        QCOMPARE(focused(), u"danwbh"_s);
        type(u"01010001"_s);
        press(u"Return"_s);
        QTest::qWait(10);

        // An unknown code stays to be corrected; a list that is left changes nothing.
        grid.setFocus();
        {
            const Answer told(u"没有商品可供选择"_s);
            type(u"zzz"_s);
            press(u"Return"_s);
            QTest::qWait(10);
        }
        QCOMPARE(grid.typedText(), u"zzz"_s);
        {
            const Answer gone(u"删除"_s, u"Y"_s);
            press(u"Ctrl+Del"_s);
        }
        {
            const Answer nothing(u"明细表里没有记录"_s); // not: choose an article
            press(u"Alt+S"_s);
        }
        grid.setFocus();
        {
            const Answer left(u"可销批次"_s, u"Esc"_s);
            press(u"Ctrl+A"_s);
            type(u"罗红霉素"_s);
            press(u"Return"_s);
        }
        QCOMPARE(lines.text(u"spbh"), QString());
        type(u"01010009"_s); // its code needs no list, for which the second Enter was
        press(u"Return, Return"_s);
        QCOMPARE(grid.currentField(), u"shl"_s); // the batch came with the goods

        form.activateWindow(); // a desktop does it when the list closes
        QTest::qWait(10);
        // The quantity is missing: neither another place nor the save is reached.
        {
            const Answer told(u"数量不能为零"_s);
            form.findChild<QWidget *>(u"beizhu"_s)->setFocus();
            QTest::qWait(10);
        }
        QCOMPARE(grid.currentField(), u"shl"_s);
        grid.setFocus();
        const QVariant batch = lines.value(u"GuidPiCi");
        lines.set(u"GuidPiCi", QString()); // as if its number had been copied from the box
        {
            const Answer kept(u"已填了批号或用法"_s, u"Esc"_s);
            press(u"Esc"_s);
        }
        lines.set(u"GuidPiCi", batch);
        type(u"2"_s);
        press(u"Return"_s);
        {
            const Answer kept(u"确定要取消吗"_s, u"Esc"_s); // a whole line isn't lost by a slip
            press(u"Esc"_s);
        }
        QCOMPARE(lines.text(u"spbh"), u"01010009"_s);
        type(u"0"_s); // no price
        {
            const Answer gift(u"请确定该商品是否赠品"_s, u"N"_s);
            const Answer told(u"含税价不能为零，请重新输入"_s);
            press(u"Return"_s);
            QTest::qWait(10);
        }
        QCOMPARE(grid.currentField(), u"hshj"_s);
        type(u"15"_s);
        {
            const Answer saved(u"单据退出"_s, [] {
                click(QApplication::activeModalWidget()->findChildren<QPushButton *>().at(3), { 20, 10 });
            });
            press(u"Alt+S"_s); // with the price still being typed
        }
        const Rows stored
            = shop.database().run(u"select shl, hshj from ywmxk order by djbh desc, dj_sn desc limit 1"_s);
        QCOMPARE(stored.first().number(u"hshj"), 15.0);
    }

    // The next article is scanned while the focus is still in a remark or a quantity.
    void scannedIntoAnotherField()
    {
        Tdj_design_frm form(session, u"110"_s);
        form.resize(1170, 600);
        form.show();
        form.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        type(u"01010001"_s); // the supplier
        press(u"Return"_s);
        QTest::qWait(10);
        form.findChild<QWidget *>(u"beizhu"_s)->setFocus();
        type(u"急用"_s);
        press(u"Left"_s);
        type(u"6999006001361"_s);
        press(u"Return"_s);
        QTRY_COMPARE(form.document().lines().text(u"spbh"), u"01020001"_s);
        QCOMPARE(form.document().text(u"beizhu"), u"急用"_s);

        const Dataset &lines = form.document().lines();
        auto *const grid = form.findChild<Grid *>(u"DBGridEh1"_s);
        for (const auto &[cell, typed] : { std::pair(u"shl"_s, u"3"_s), { u"beizhu"_s, u"轻放"_s } }) {
            const int before = lines.count();
            grid->setCurrentField(u"shl"_s);
            type(u"3"_s);
            press(u"Return"_s);
            grid->setCurrentField(cell);
            typeByHand(typed);
            type(u"6999006001361"_s);
            press(u"Return"_s);
            QTRY_COMPARE(lines.count(), before + 1);
            QTRY_COMPARE(lines.text(u"spbh"), u"01020001"_s);
            QCOMPARE(lines.textAt(before - 1, cell), typed);
        }
        grid->setCurrentField(u"shl"_s);
        type(u"3"_s);
        press(u"Return"_s);
        const int before = lines.count();
        grid->setCurrentField(u"dw"_s); // can't be typed into
        type(u"6999006001361"_s);
        press(u"Return"_s);
        QTRY_COMPARE(lines.count(), before + 1);
        QTRY_COMPARE(lines.text(u"spbh"), u"01020001"_s);
        form.document().discard();
    }

    // Another supplier typed over the first one, or a code emptied, and saved at once: whatever becomes of the look-up,
    // nothing is booked to the first.
    void partnerTypedOver()
    {
        Tdj_design_frm form(session, u"110"_s);
        form.resize(1170, 600);
        form.show();
        form.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        OpenDocument &document = form.document();
        const auto typeOver = [](const QString &code) {
            press(u"Ctrl+A"_s);
            type(code);
        };
        type(u"01010001"_s);
        press(u"Return"_s);
        QTest::qWait(10);
        const QString first = document.text(u"dwbh");
        document.lines().append();
        document.lines().enter(u"spbh"_s, u"01010001"_s);
        document.lines().enter(u"shl"_s, u"6"_s);
        document.lines().settle();

        form.findChild<QWidget *>(u"danwbh"_s)->setFocus();
        typeOver(u"nobody"_s);
        {
            const Answer told(u"没有可选记录，记录数为零！"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(document.text(u"dwbh"), QString());
        typeOver(u"药"_s);
        {
            const Answer left(u"往来单位"_s, u"Esc"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(document.text(u"dwbh"), QString());
        const QString list = u"update zl_sel_fa set zdysqls = %1 where fangabh = 'DW'"_s;
        typeOver(u"01010001"_s);
        press(u"Return"_s);
        QTest::qWait(10);
        QCOMPARE(document.text(u"dwbh"), first);
        form.findChild<QWidget *>(u"danwbh"_s)->setFocus();
        {
            const Answer others(u"往来单位"_s, u"Esc"_s);
            press(u"F4"_s);
        }
        QCOMPARE(document.text(u"dwbh"), first);
        auto *const grid = form.findChild<Grid *>(u"DBGridEh1"_s);
        grid->setFocus();
        grid->setCurrentField(u"spbh"_s);
        press(u"F2, Ctrl+A, Delete"_s);
        {
            const Answer left(u"采购商品"_s, u"Esc"_s); // no more does it save with the goods from before
            press(u"Alt+S"_s);
        }
        press(u"Esc"_s);
        QCOMPARE(document.lines().text(u"spbh"), u"01010001"_s);
        form.findChild<QWidget *>(u"danwbh"_s)->setFocus();
        typeOver(u"01010002"_s);
        shop.database().run(list.arg(u"'?' || zdysqls"_s));
        {
            const Answer failed(u"sql方案有错"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(document.text(u"dwbh"), QString());
        shop.database().run(list.arg(u"substr(zdysqls, 2)"_s));
        {
            const Answer saved(u"单据退出"_s, [] {
                click(QApplication::activeModalWidget()->findChildren<QPushButton *>().at(3), { 20, 10 });
            });
            press(u"Alt+S"_s);
        }
        const Rows stored = shop.database().run(
            u"select m.danwbh from jxddhz h join mchk m on m.dwbh = h.dwbh order by h.djbh desc limit 1"_s);
        QCOMPARE(stored.first().text(u"danwbh"), u"01010002"_s);
    }

    // What runs short is ordered from the supplier whom the list names, and is no longer to be ordered.
    void ordersWhatRunsShort()
    {
        const auto listed = [&] {
            return shop.database()
                .run(u"select string_agg(trim_scale(bhshl) || OrderGoodsState, ' ') from SmartQuoteGoodsSumList"_s)
                .first()
                .text(u"string_agg");
        };
        shop.database().run(
            u"select quote_goods('short', spid, 30, dwmch => (select dwmch from mchk where danwbh = '01010002')) "
            "from spkfk where spbh = '01010002'"_s);
        Tdj_design_frm form(session, u"110"_s);
        form.resize(1170, 600);
        form.show();
        form.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        {
            const Answer list(u"提取报货商品"_s, [] {
                QTest::qWait(200); // its lines
                picture(QApplication::activeModalWidget(), u"document-quoted"_s);
                press(u"Return"_s);
            });
            form.findChild<QAction *>(u"quoted_goods"_s)->trigger();
        }
        QCOMPARE(form.document().lines().count(), 1);
        QCOMPARE(form.document().lines().number(u"shl"), 30.0);
        QCOMPARE(form.document().text(u"danwbh"), u"01010002"_s);
        QVERIFY(form.document().lines().number(u"hsje") > 0);
        picture(&form, u"document-ordered"_s);
        const Answer next(u"单据退出"_s, [] {
            click(QApplication::activeModalWidget()->findChildren<QPushButton *>().at(3), { 20, 10 });
        });
        form.findChild<QAction *>(u"Msave_dj"_s)->trigger();
        QCOMPARE(listed(), u"302已在途"_s);
    }

    // An order goes on into a receipt of goods, is changed there, and seen again.
    void pulledChangedAndSeenAgain()
    {
        KeyedDocument order(session, u"110"_s);
        order.type(u"danwbh"_s, u"01010001"_s);
        for (const QString &goods : { u"01010001"_s, u"01010002"_s, u"01010003"_s }) {
            order.document.lines().append();
            order.typeCell(u"spbh"_s, goods);
            order.typeCell(u"shl"_s, u"60"_s);
            order.typeCell(u"hshj"_s, u"8.6"_s);
            order.document.lines().post();
        }
        const QString number = order.save();

        Tdj_design_frm form(session, u"111"_s);
        form.resize(1170, 600);
        form.show();
        form.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        Dataset &lines = form.document().lines();
        const auto command = [&form](const QString &name) { form.findChild<QAction *>(name)->trigger(); };
        {
            const Answer orders(u"提取采购订单"_s, [] {
                {
                    const Answer told(u"您没有这个功能的权限"_s); // to enter orders, so neither to delete them
                    QApplication::activeModalWidget()->findChild<QAction *>(u"remove"_s)->trigger();
                    QTest::qWait(10);
                }
                press(u"Tab, Down, Space"_s); // not the second one
                QTest::qWait(10);
                picture(QApplication::activeModalWidget(), u"document-pull"_s);
                press(u"Return"_s);
            });
            command(u"dj_tiqu_TQ_JHF"_s);
        }
        QCOMPARE(lines.count(), 2);
        QCOMPARE(lines.text(u"xgdjbh"), number);
        QCOMPARE(form.document().totals().value(u"hsje").toDouble(), 1032.0);
        QCOMPARE(static_cast<Grid *>(form.findChild<QWidget *>(u"DBGridEh1"_s))->currentField(), u"pihao"_s); // goes on
        auto *const grid = static_cast<Grid *>(form.findChild<QWidget *>(u"DBGridEh1"_s));
        lines.set({ { u"pihao"_s, u"P1"_s }, { u"jshshl"_s, 1 } });
        grid->setCurrentField(u"hshj"_s);
        press(u"Return"_s);
        QCOMPARE(grid->currentField(), u"jshyy"_s); // why it isn't taken
        press(u"Return"_s); // may wait
        QCOMPARE(lines.currentRow(), 1);
        QCOMPARE(grid->currentField(), u"pihao"_s); // its goods are there
        lines.first();
        lines.set({ { u"jshshl"_s, 0 } });
        lines.eachRow([&] {
            lines.set({ { u"pihao"_s, u"P1"_s }, { u"baozhiqi"_s, u"2026-01-01"_s }, { u"sxrq"_s, u"2098-12"_s } });
        });
        lines.settle();
        const auto saved = [&] {
            const Answer next(u"单据退出"_s, [] {
                click(QApplication::activeModalWidget()->findChildren<QPushButton *>().at(3), { 20, 10 });
            });
            command(u"Msave_dj"_s);
        };
        saved();
        QCOMPARE(lines.count(), 0);
        const auto received = [&] {
            return shop.database()
                .run(
                    u"select string_agg(trim_scale(yiwchsl)::text, ' ' order by dj_sn) as taken from jxddmx where djbh = :number"_s,
                    { { u"number"_s, number } })
                .first()
                .text(u"taken");
        };
        QCOMPARE(received(), u"60 0 60"_s);

        {
            const Answer documents(u"开票单据修改"_s, [] {
                picture(QApplication::activeModalWidget(), u"document-change"_s);
                press(u"Return"_s);
            });
            command(u"kpdanjuxg"_s);
        }
        QCOMPARE(lines.count(), 2);
        const QString receipt = form.document().text(u"djbh");
        lines.remove();
        {
            const Answer sure(u"重新修改单据将删除"_s, u"Y"_s);
            saved();
        }
        QCOMPARE(received().split(u' ').count(u"60"_s), 1);

        TCaXun_recur_Frm again(session, receipt);
        again.resize(1170, 600);
        again.show();
        QVERIFY(QTest::qWaitForWindowActive(&again));
        QCOMPARE(again.view().lines().count(), 1);
        const Answer printed(u"打印预览 - 采购收货单"_s, [] {
            picture(QApplication::activeModalWidget(), u"document-again-print"_s);
            press(u"Alt+Q"_s);
        });
        press(u"F8"_s);
    }

    // Ledgers lead to it, too.
    void whatHasNoDocumentSaysSo()
    {
        shop.database().run(u"select split_pack('SPH00000021', 1)"_s);
        const QString opened
            = shop.database().run(u"select max(djbh) from splsk where zhy = '商品拆零'"_s).first().value(0).toString();
        QString said;
        try {
            TCaXun_recur_Frm(session, opened);
        } catch (const Refused &refused) {
            said = refused.text;
        }
        QCOMPARE(said, opened + u" 是系统自动记的账（商品拆零），没有单据"_s);
    }

    // What a customer has ordered comes without batches: Enter asks for them as it does for goods that are typed.
    void batchesOfAnOrder()
    {
        KeyedDocument order(session, u"210"_s);
        order.type(u"danwbh"_s, u"02010001"_s);
        order.document.lines().append();
        order.typeCell(u"spbh"_s, u"01010001"_s);
        order.typeCell(u"shl"_s, u"2"_s);
        order.document.lines().post();
        const QString number = order.save();

        Tdj_design_frm form(session, u"212"_s);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        {
            const Answer orders(u"提取销售订单"_s, u"Return"_s);
            form.findChild<QAction *>(u"dj_tiqu_TQ_XSF"_s)->trigger();
        }
        const Dataset &lines = form.document().lines();
        QCOMPARE(lines.text(u"xgdjbh") + lines.text(u"pihao"), number);
        auto *const grid = static_cast<Grid *>(form.findChild<QWidget *>(u"DBGridEh1"_s));
        grid->setFocus();
        grid->setCurrentField(u"spbh"_s);
        {
            const Answer declined(u"更换批次"_s, u"Escape"_s);
            press(u"Return"_s);
        }
        QCOMPARE(grid->currentField(), u"pihao"_s);
        {
            const Answer chosen(u"更换批次"_s, u"Return"_s);
            press(u"Return"_s);
        }
        QVERIFY(!lines.text(u"pihao").isEmpty() && !lines.text(u"hw").isEmpty());
        QCOMPARE(grid->currentField(), u"shl"_s);
        QCOMPARE(lines.number(u"shl"), 2.0);
        form.document().discard();
    }

    // A draft goes on with the next article. What is discarded is gone, also what still stood in its box.
    void putAsideAndDiscarded()
    {
        Tdj_design_frm form(session, u"120"_s);
        form.show();
        form.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        type(u"01010001"_s);
        press(u"Return, Return, Return"_s);
        type(u"HW002"_s);
        press(u"Return, Return, Return, Return"_s); // department, invoice, remark
        press(u"Space, Return"_s); // paid at once, from which book
        type(u"101"_s);
        press(u"Return"_s);
        QTest::qWait(10);
        QCOMPARE(form.document().text(u"jsfsbh"), u"101"_s);
        Dataset &lines = form.document().lines();
        lines.append();
        for (const auto &[column, text] :
            { std::pair{ u"spbh"_s, u"01010001"_s }, { u"pihao"_s, u"D1"_s }, { u"baozhiqi"_s, u"2026-1-1"_s },
                { u"sxrq"_s, u"209812"_s }, { u"shl"_s, u"6"_s }, { u"hshj"_s, u"8"_s } })
            lines.enter(column, text);
        lines.post();
        const auto command = [&form](const QString &name) { form.findChild<QAction *>(name)->trigger(); };
        {
            const Answer name(u"草稿"_s), kept(u"草稿保存能完成"_s);
            command(u"savecaogao"_s);
        }
        const auto discard = [&] {
            const Answer sure(u"确定要删除当前单据吗"_s, u"Y"_s);
            command(u"Mdel_dj"_s);
        };
        discard();
        {
            const Answer drafts(u"提取草稿"_s), taken(u"提取草稿成功"_s);
            command(u"restcaogao"_s);
        }
        QCOMPARE(lines.count(), 2);
        QCOMPARE(static_cast<Grid *>(form.findChild<QWidget *>(u"DBGridEh1"_s))->currentField(), u"spbh"_s);
        discard();
        QTest::qWait(10);
        type(u"020"_s);
        command(u"Mdel_dj"_s);
        QCOMPARE(form.findChild<QLineEdit *>(u"danwbh"_s)->text(), QString());
    }

    // A change that is closed away is lost, so she is asked; then others can change the document at once.
    void closedWhileChanging()
    {
        KeyedDocument order(session, u"110"_s);
        order.type(u"danwbh"_s, u"01010001"_s);
        order.document.lines().append();
        order.typeCell(u"spbh"_s, u"01010001"_s);
        order.typeCell(u"shl"_s, u"60"_s);
        order.document.lines().post();
        order.save();
        Tdj_design_frm form(session, u"110"_s);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        {
            const Answer documents(u"开票单据修改"_s, u"Return"_s);
            form.findChild<QAction *>(u"kpdanjuxg"_s)->trigger();
        }
        {
            const Answer stays(u"没有保存，仍要退出吗？"_s, u"N"_s);
            QVERIFY(!form.close());
        }
        QCOMPARE(form.document().lines().count(), 1);
        {
            const Answer leaves(u"没有保存，仍要退出吗？"_s, u"Y"_s);
            QVERIFY(form.close());
        }
        KeyedDocument next(session, u"110"_s);
        next.command(u"kpdanjuxg"_s);
        QCOMPARE(next.document.lines().count(), 1);
        next.document.discard();

        Tdj_design_frm begun(session, u"120"_s); // with a supplier and nothing else
        begun.document().head().set(u"danwbh", u"01010001"_s);
        const Answer stays(u"没有保存，仍要退出吗？"_s, u"N"_s);
        QVERIFY(!begun.close());
        begun.document().discard();
    }

    // A sale that is paid at once comes back with what pays it, and with a day that was typed.
    void closedWhilePaying()
    {
        {
            KeyedDocument sale(session, u"220"_s);
            sale.type(u"danwbh"_s, u"01010001"_s);
            sale.document.lines().append();
            sale.typeCell(u"spbh"_s, u"01020001"_s);
            sale.typeCell(u"shl"_s, u"1"_s);
            sale.document.lines().post();
        }
        const Values typed{ { u"rq"_s, u"2026-12-01"_s }, { u"isjs"_s, u"是"_s }, { u"jsfsbh"_s, u"01"_s },
            { u"jsfsmch"_s, u"现金"_s }, { u"sjsz"_s, u"5.00"_s } };
        {
            Tdj_design_frm form(session, u"220"_s);
            form.document().head().set(typed);
            QVERIFY(form.close());
        }
        Tdj_design_frm next(session, u"220"_s);
        for (const Values::Value &box : typed)
            QCOMPARE(next.document().text(box.name), box.value.toString());
        next.document().discard();
    }

    // What was lost with its program goes on today: it pays for the lines since the last change of its head, too, and
    // what was to come on the day of the order isn't late.
    void lostWithItsProgram()
    {
        {
            KeyedDocument sale(session, u"220"_s), order(session, u"110"_s);
            sale.type(u"danwbh"_s, u"01010001"_s);
            sale.type(u"isjs"_s, u"是"_s);
            order.type(u"danwbh"_s, u"01010001"_s);
            for (KeyedDocument *const each : { &sale, &order }) {
                each->document.lines().append();
                each->typeCell(u"spbh"_s, u"01020001"_s);
                each->typeCell(u"shl"_s, u"2"_s);
                each->document.lines().post();
            }
            shop.database().run(u"update tmp_dj_mast set fieldvalue = '2026-12-01' "
                                "where gzid = :gzid and fieldname in ('rq', 'riqi', 'dhrq')"_s,
                { { u"gzid"_s, order.document.id() } });
        }
        KeyedDocument sale(session, u"220"_s), order(session, u"110"_s);
        QVERIFY(sale.document.text(u"sjsz").toDouble() > 0);
        QCOMPARE(sale.document.text(u"sjsz"), sale.document.amountToPay());
        QCOMPARE(order.document.text(u"dhrq"), session.today());
        sale.document.discard();
        order.document.discard();
    }

    // Of a receipt, only what goes back to the supplier.
    void returned()
    {
        KeyedDocument receipt(session, u"120"_s);
        receipt.type(u"danwbh"_s, u"01010001"_s);
        receipt.type(u"huowname"_s, u"常温库"_s);
        for (const QString &goods : { u"01010001"_s, u"01010002"_s }) {
            receipt.document.lines().append();
            for (const auto &[column, text] :
                { std::pair{ u"spbh"_s, goods }, { u"pihao"_s, u"R1"_s }, { u"baozhiqi"_s, u"260101"_s },
                    { u"sxrq"_s, u"209812"_s }, { u"shl"_s, u"6"_s }, { u"hshj"_s, u"8"_s } })
                receipt.typeCell(column, text);
            receipt.document.lines().post();
        }
        const QString number = receipt.save();
        shop.database().run(u"update sphwph set pihao = 'R2' where pihao = 'R1'"_s); // as the boxes say
        shop.database().run( // longer ago than what the list begins with
            u"update cwk set rq = to_char(current_date - 60, 'yyyy-mm-dd') where djbs = 'JHA'"_s);
        Tdj_design_frm form(session, u"121"_s);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        const auto command = [&form](const QString &name) { form.findChild<QAction *>(name)->trigger(); };
        {
            const Answer receipts(u"选择采购入库单"_s, [] {
                QApplication::activeModalWidget()->findChild<QWidget *>(u"start_rq"_s)->setFocus();
                press(u"Ctrl+A"_s);
                type(u"2026-01-01"_s);
                press(u"Return"_s);
                press(u"Tab, Down, Space"_s);
                picture(QApplication::activeModalWidget(), u"document-return"_s);
                press(u"Return"_s);
            });
            command(u"getydjth_TH_JHA"_s);
        }
        {
            const Answer prices(u"历史进价查询"_s, [] {
                picture(QApplication::activeModalWidget(), u"document-prices"_s);
                press(u"Esc"_s);
            });
            command(u"getlastjj"_s);
        }
        {
            const Answer files(u"单据业务文件管理"_s, u"Esc"_s);
            command(u"get_dj_file"_s);
        }
        {
            const Answer files(u"单位证照图片管理"_s, u"Esc"_s);
            command(u"get_danweitp"_s);
        }
        QCOMPARE(form.document().lines().count(), 1);
        QCOMPARE(form.document().lines().text(u"spbh"), u"01010002"_s);
        QCOMPARE(form.document().lines().text(u"xgdjbh"), number);
        QCOMPARE(form.document().lines().text(u"pihao"), u"R2"_s);

        Grid &grid = *static_cast<Grid *>(form.findChild<QWidget *>(u"DBGridEh1"_s));
        grid.setFocus();
        grid.setCurrentField(u"shl"_s);
        type(u"5"_s);
        press(u"Return"_s);
        {
            const Answer kept(u"确定要取消对这一行的修改吗"_s, u"Esc"_s);
            press(u"Esc"_s);
        }
        QCOMPARE(form.document().lines().number(u"shl"), 5.0);
    }

    // It is printed as it was stored: negative, also in words.
    void returnInWords()
    {
        Tdj_design_frm form(session, u"123"_s);
        form.show();
        form.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        type(u"01010001"_s);
        press(u"Return"_s);
        QTest::qWait(10);
        Dataset &lines = form.document().lines();
        lines.append();
        lines.enter(u"spbh", u"01010002"_s);
        lines.enter(u"shl", u"2"_s);
        QTRY_COMPARE(form.document().totals().value(u"hsje").toDouble(), 16.0); // as soon as it is typed
        auto *const grid = static_cast<Grid *>(form.findChild<QWidget *>(u"DBGridEh1"_s));
        grid->setFocus();
        grid->setCurrentField(u"gsp_check"_s);
        const std::function<void()> choose = [&choose] {
            QWidget *const verdicts = QApplication::activePopupWidget();
            if (!verdicts)
                return QTimer::singleShot(1, choose);
            QTest::keyClick(verdicts, Qt::Key_Return);
        };
        QTimer::singleShot(0, choose);
        press(u"F4"_s);
        QCOMPARE(lines.text(u"gsp_check"), u"合格"_s);
        const Answer saved(u"单据退出"_s, [&] {
            const QString words = u"select fieldvalue from tmp_dj_mast where fieldname = 'cap_hsje' and gzid = :gzid"_s;
            QCOMPARE(shop.database().run(words, { { u"gzid"_s, form.document().id() } }).value(0, 0).toString(),
                u"负壹拾陆元整"_s);
            press(u"Esc"_s);
        });
        press(u"Alt+S"_s);
    }

    // What the supplier has reported as sent comes in with its batches and codes.
    void traced()
    {
        shop.database().run(u"update spkfk set drug_ent_base_info_id = 'D1' where spbh = '01010001'"_s);
        shop.database().run(u"update mchk set ref_ent_id = 'S1' where danwbh = '01010001'"_s);
        shop.database().run(
            u"update S_ConfigList set ChildItemInputValue = '是' where ChildItemName = '启用码上放心'"_s);
        installService(u"VZ_DurUdurir"_s, [](const QString &function, const TParcel &) -> TParcel {
            const QString bills = uR"({"bill_up_out_detail_do": [{"bill_code": "B7", "bill_time": "2026-12-01",
                "from_user_name": "和润制药", "from_ref_user_id": "S1", "drug_ent_base_info_id": "D1",
                "physic_name": "阿莫西林胶囊", "produce_batch_no": "P7"}]})"_s;
            const QString bill = uR"({"bill_code": "B7", "drug_infos_dto_list": {"drug_infos_dto": [{
                "drug_ent_base_info_id": "D1", "produce_batch_no": "P7", "produce_date": "2026-06-01",
                "valid_end_date": "2097-05-31", "least_pkg_amount": "40",
                "code_info_list_dto_list": {"code_info_list_dto": [{"code": "81"}, {"code": "82"}]}},
                {"drug_ent_base_info_id": "D1", "produce_batch_no": "P8", "least_pkg_amount": "2"}]}})"_s;
            return { { u"msg_code"_s, u"SUCCESS"_s },
                { u"result_jsontext"_s, function.endsWith(u"detail") ? bill : bills } };
        });
        Tdj_design_frm form(session, u"111"_s);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        const auto extract = [&form] {
            const Answer bills(u"码上放心查询上游出库单明细"_s, [] {
                press(u"Alt+S"_s);
                QTest::qWait(150);
                picture(QApplication::activeModalWidget(), u"document-traced"_s);
                press(u"Return"_s);
            });
            form.findChild<QAction *>(u"msfx_tqdj"_s)->trigger();
        };
        extract();
        Dataset &lines = form.document().lines();
        QCOMPARE(lines.count(), 2);
        lines.first();
        QCOMPARE(lines.text(u"spbh") + lines.text(u"pihao") + lines.text(u"shl"), u"01010001P740"_s);
        QCOMPARE(form.document().text(u"danwbh") + form.document().text(u"piaohao"), u"01010001B7"_s);
        lines.remove();
        extract(); // only what isn't there, behind the line that is left
        QCOMPARE(lines.count(), 2);
    }

    // Whatever the menu has of documents opens.
    void menu()
    {
        shop.warnOfNothing();
        User user = session.user();
        user.isAdministrator = true;
        session.setUser(user);
        QTemporaryDir folder;
        SystemLog log(folder.path());
        Modules modules;
        registerDocuments(modules);
        TClientMainFrm window(session, modules, log, u"安和堂大药房"_s);
        static_cast<QWidget &>(window).show();
        int opened = 0;
        for (const Rows entries = shop.database().run(u"select gnbh, gnmch, RunModuleName from S_FunctionModuleList"_s);
             const Rows::Row entry : entries)
            if (const auto *module = modules.find(entry.text(u"RunModuleName"));
                module && module->opens == Opens::Tab) {
                QVERIFY2(window.open(entry.text(u"gnbh")), qPrintable(entry.text(u"gnmch")));
                window.findChild<QTabWidget *>(u"rzpgcntrl_Main"_s)->currentWidget()->close();
                QTest::qWait(0);
                ++opened;
            }
        QVERIFY(opened > 50); // and none asks before it closes
        const Answer prescription(u"处方单"_s, [] {
            picture(QApplication::activeModalWidget(), u"prescription"_s);
            press(u"Alt+Q"_s);
            QTest::qWait(10);
        });
        window.openModule(u"dj_design_Normal"_s, u"处方单"_s, u"812"_s);
    }

    // As a clerk sees it, beside the menu.
    void inTheMainWindow_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("boxes");
        QTest::addColumn<QString>("cells"); // of each line, after its goods
        QTest::newRow("purchase") << u"120"_s << u"danwbh=01010001 huowname=常温库"_s
                                  << u"pihao=260811 baozhiqi=260811 sxrq=209712 shl=60"_s;
        QTest::newRow("sale") << u"220"_s << u"danwbh=01010001"_s << u"shl=2"_s;
        QTest::newRow("transfer") << u"314"_s << u"dchwname=营业大厅 drhwname=常温库"_s << u"shl=1"_s;
    }
    void inTheMainWindow()
    {
        QFETCH(QString, type);
        QFETCH(QString, boxes);
        QFETCH(QString, cells);
        shop.warnOfNothing();
        User user = session.user();
        user.isAdministrator = true;
        session.setUser(user);
        QTemporaryDir folder;
        SystemLog log(folder.path());
        Modules modules;
        registerDocuments(modules);
        TClientMainFrm window(session, modules, log, u"安和堂大药房 城东店"_s);
        window.resize(1366, 768);
        static_cast<QWidget &>(window).show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QVERIFY(window.open(shop.database()
                                .run(u"select gnbh from S_FunctionModuleList where RunModuleName = 'dj_design_frm' "
                                     "and RunPara = :type"_s,
                                    { { u"type"_s, type } })
                                .first()
                                .text(u"gnbh")));
        auto *const form
            = static_cast<Tdj_design_frm *>(window.findChild<QTabWidget *>(u"rzpgcntrl_Main"_s)->currentWidget());
        const auto each = [](const QString &texts, const auto &work) {
            for (const QString &text : texts.split(u' '))
                work(text.section(u'=', 0, 0), text.section(u'=', 1));
        };
        each(boxes, [&](const QString &box, const QString &text) {
            form->findChild<QLineEdit *>(box)->setFocus();
            ::type(text);
            press(u"Return"_s);
        });
        Dataset &lines = form->document().lines();
        const Rows stock = shop.database().run(
            u"select distinct g.spbh from hwsp s join spkfk g on g.spid = s.spid "
            "where s.hw = 'HWI00000001' and s.hwshl > 2 and g.businessscope = '化学药' "
            "and (select count(*) from Store_pihao_pici b where b.spid = s.spid and b.shl > 0) = 1 order by 1 limit 12"_s);
        for (const Rows::Row goods : stock) {
            lines.append();
            lines.enter(u"spbh", goods.text(u"spbh"));
            each(cells, [&](const QString &column, const QString &text) { lines.enter(column, text); });
            lines.post();
        }
        QCOMPARE(lines.count(), 12);
        picture(&window, u"main-%1"_s.arg(type));
        window.resize(1366, 697);
        picture(&window, u"main-%1-low"_s.arg(type));

        lines.append();
        lines.enter(u"spbh", stock.first().text(u"spbh"));
        form->findChild<QWidget *>(u"DBGridEh1"_s)->setFocus();
        press(u"Ctrl+Shift+Tab, Ctrl+Tab"_s); // the missing quantity isn't told over another window
        QCOMPARE(lines.state(), Dataset::State::Insert);
        lines.cancel();
    }
};

QTEST_MAIN(DocumentFormTest)
#include "DocumentFormTest.moc"
