/*
 * Plays one sale at the till or the slip station: a price is lowered while the user holds the
 * right, the right is withdrawn, and eight pieces are then asked for instead of one. The first
 * attempt leaves the password dialog and must change nothing; the second signs in as somebody with
 * the right and must succeed. Both screens serve all rows, so each row ends by emptying its bill.
 * An Answer has to exist before the key that opens its dialog.
 */
#include "client/retail/slips/SlipStation.h"
#include "client/shell/Login.h"
#include "tests/client/retail/OpenTill.h"

// Somebody who may make prices allows one for the goods that lie there. Who may not gets no more of them at it,
// wherever the bill has been meanwhile.
class AllowedPricesTest : public QObject, OpenTill
{
    Q_OBJECT

    std::unique_ptr<TLs_pos_huajia> station;

    // Gives or takes the role 'admin' in the database, then waits until the screen itself reports
    // the right as wanted. Going on earlier could test the old right.
    void mayMakePrices(BillScreen &screen, bool may)
    {
        shop.database().run(may
                ? u"insert into S_JueSe_UserList (jsID, ZhyID) values ('admin', :id) on conflict do nothing"_s
                : u"delete from S_JueSe_UserList where (jsID, ZhyID) = ('admin', :id)"_s,
            { { u"id"_s, session.user().id } });
        QTRY_COMPARE(screen.mayDo(u"20001"_s), may);
    }
    static void discount(const QString &dialog, const QString &key)
    {
        // Made before the key is pressed, since the dialog is answered while press is still
        // running. At 50 percent the piece of 6.80 costs 3.40.
        const Answer half(dialog, [] {
            type(u"50"_s);
            press(u"Return, Return"_s);
        });
        press(key);
        QTest::qWait(0);
    }
    static void change(const QString &what)
    {
        if (what == u"quantity") {
            press(u"Up"_s);
            type(u"8"_s);
            press(u"Return"_s);
        } else {
            // One piece times eight doses is eight pieces, so both ways of changing end at the
            // same quantity.
            const Answer doses(u"填写购买份数"_s, u"8, Return"_s);
            press(u"Ctrl+F5"_s);
        }
        QTest::qWait(20);
    }

private slots:
    void initTestCase()
    {
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        ini.set(u"界面控制"_s, u"零售收款零售价低于成本价提示"_s, u"否"_s);
        shop.database().run(
            u"delete from S_PermissionList_gnbh_CaoZuo where CaoZuoID in ('20001', '20002', '20010', '20011')"_s);
        // This is the colleague who allows the larger quantity later on: he needs a known password
        // and, below, the role that the user loses.
        storePassword(
            shop.database(), value(u"select ZhyID from S_Info_ZhiYuan where LoginName = 'zrn'"_s), u"secret"_s);
        shop.database().run(u"insert into S_JueSe_UserList (jsID, ZhyID) select 'admin', ZhyID from S_Info_ZhiYuan "
                            "where LoginName = 'zrn' on conflict do nothing"_s);
        shop.database().run(
            u"insert into S_JueSe_UserList (jsID, ZhyID) values ('admin', :id)"_s, { { u"id"_s, session.user().id } });
        open();
        station = std::make_unique<TLs_pos_huajia>(
            session, ModuleCall{ .function = u"Ls_pos_huajia813"_s, .caption = {}, .parameter = u"813"_s });
        station->resize(1366, 603);
        mayMakePrices(*till, false);
    }

    void holdForThePiecesRead_data()
    {
        QTest::addColumn<QString>("made");
        QTest::addColumn<QString>("way");
        QTest::addColumn<QString>("changed");
        // Makes 21 rows: three prices with three ways and two changes are 18, and a present adds
        // three, with doses only.
        for (const char *made : { "price", "line discount", "bill discount", "present" })
            for (const char *way : { "here", "put aside", "slip" })
                for (const char *changed : { "quantity", "doses" })
                    if (qstrcmp(made, "present") != 0 || qstrcmp(changed, "doses") == 0) // else it can't be changed
                        QTest::addRow("%s, %s, %s", made, way, changed)
                            << QString::fromLatin1(made) << QString::fromLatin1(way) << QString::fromLatin1(changed);
    }
    void holdForThePiecesRead()
    {
        QFETCH(const QString, made);
        QFETCH(const QString, way);
        QFETCH(const QString, changed);
        BillScreen &screen = way == u"slip" ? static_cast<BillScreen &>(*station) : *till;
        screen.show();
        screen.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&screen));
        screen.setFocus();
        mayMakePrices(screen, true);
        scan(u"01020003"_s);
        if (made == u"line discount") {
            discount(u"单品折扣"_s, u"F8"_s);
        } else if (made == u"bill discount") {
            const Answer done(u"整单打折完成"_s);
            discount(u"零售整单折扣"_s, u"F7"_s);
        } else {
            // Only a price of 0 raises the question about a present. At a price of 1 it may stay
            // away, so the answer isn't insisted on.
            Answer present(u"请问此商品是/否赠品"_s, u"O"_s);
            present.mustBeAsked = made == u"present";
            press(u"Up, Tab"_s);
            type(made == u"present" ? u"0"_s : u"1"_s);
            press(u"Return"_s);
            QTest::qWait(20);
        }
        const double paid = screen.lines().totals().paid;
        QVERIFY(paid < 6.8);
        // From here on the low price rests on what was allowed before, also while the bill is put
        // aside or handed over.
        mayMakePrices(screen, false);

        if (way == u"put aside")
            for (const QString &dialog : { u"零售挂账备注"_s, u"零售挂账单提取"_s }) {
                // The same key does both: with goods on the bill F10 puts it aside, on the empty
                // bill it fetches it back.
                const Answer next(dialog, u"Return"_s);
                press(u"F10"_s);
            }
        if (way == u"slip") {
            {
                const Answer prints(u"零售打印提示"_s, u"Esc"_s), handsOver(u"划价结账"_s);
                press(u"F12"_s);
            }
            const Answer sure(u"确定要修改零售划价单 "_s, u"O"_s), slips(u"零售划价单提取"_s);
            press(u"F9"_s);
        }
        QCOMPARE(screen.lines().totals().paid, paid);
        {
            // Esc at the password dialog leads to the refusal, after which quantity and sum must
            // be as before.
            const Answer leaves(u"高级口令认证"_s, u"Esc"_s), refused(u"这个低价只准许了原来的数量"_s);
            change(changed);
        }
        QCOMPARE(screen.lines().totals().quantity, 1.0);
        QCOMPARE(screen.lines().totals().paid, paid);
        {
            const Answer allows(u"高级口令认证"_s, [] {
                type(u"zrn"_s);
                press(u"Return"_s);
                type(u"secret"_s);
                press(u"Return, Return"_s);
            });
            change(changed);
        }
        QCOMPARE(screen.lines().totals().quantity, 8.0);
        if (changed == u"quantity") { // one more at its price is nobody's affair
            // The eight allowed pieces keep their price, and the ninth is added at the full 6.80
            // without any password.
            const double eight = screen.lines().totals().paid;
            scan(u"01020003"_s);
            QCOMPARE(screen.lines().totals().paid, eight + 6.8);
        }
        const Answer sure(u"确定要删除此单全部商品吗"_s, u"Y"_s);
        press(u"Ctrl+F12"_s);
        QTest::qWait(0);
    }
};

QTEST_MAIN(AllowedPricesTest)
#include "AllowedPricesTest.moc"
