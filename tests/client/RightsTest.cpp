/*
 * Drives the real windows of the client against the shop's test database, with the rights of the
 * logged-in user cut down to the till. initTestCase() takes the rights away; each test grants
 * through mayAlso() or mayOpen() just what it needs and then tries to reach more. The boxes that
 * have to appear are announced by Answer objects, which must exist before the key that brings the
 * box, since a modal box holds up the code that opened it. Afterwards most tests compare the
 * database or the window with what it was before.
 */
#include "client/shell/Rights.h"
#include "client/ServerLogin.h"
#include "client/ShopDatabase.h"
#include "client/Windows.h"
#include "client/basedata/MasterList.h"
#include "client/basedata/MemberCards.h"
#include "client/cards/CardWindow.h"
#include "client/query/GoodsLedger.h"
#include "client/query/QueryWindow.h"
#include "client/retail/clinic/ClinicWindow.h"
#include "client/retail/redisplay/RetailRedisplay.h"
#include "client/retail/refunds/Refunds.h"
#include "client/retail/slips/SlipStation.h"
#include "client/shell/GridRows.h"
#include "client/shell/MainWindow.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Report.h"
#include "client/shell/SystemLog.h"
#include "client/shell/administration/Backup.h"
#include "client/shell/administration/GroupRights.h"
#include "client/shell/administration/RoleSettings.h"
#include "client/shell/administration/Users.h"
#include "platform/reports/RowSource.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "tests/client/documents/AnyDocument.h"
#include "tests/client/retail/OpenTill.h"

#include <QAction>
#include <QClipboard>
#include <QDir>
#include <QLabel>
#include <QSemaphore>
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>
#include <QToolButton>

// A cashier who may take money and a rebate, and nothing else, tries the ways that lead around it.
class RightsTest : public QObject, OpenTill
{
    Q_OBJECT

    SystemLog log{ folder.filePath(u"logs"_s) };
    Modules modules;

    // Null unless a modal box is open, so this and field() belong into the functions that an
    // Answer runs while its box stands there.
    static QWidget *dialog() { return QApplication::activeModalWidget(); }
    static Field *field(const QString &name) { return Field::of(dialog()->findChild<QWidget *>(name)); }
    // Goes from the user over her roles to the sets of rights behind them, and adds the function
    // to each of those sets. Others who share a set get it as well.
    void mayOpen(const QString &function)
    {
        shop.database().run(
            u"insert into S_PermissionMenu (qxID, ID) select qxID, m.ID from S_MainMenu m, S_JueSe_QuanXianList "
            "join S_JueSe_UserList using (jsID) where ZhyID = :user and m.gnbh = :function"_s,
            { { u"function"_s, function }, { u"user"_s, session.user().id } });
    }

private slots:
    void initTestCase()
    {
        registerWindows(modules);
        shop.warnOfNothing();
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        // The till and the slip station read their devices from different folders, so both files
        // have to be set.
        for (const RetailProfile &profile : { RetailProfile(), slipProfile }) { // a line waits for its quantity
            IniFile devices(readTillSettings(session, profile).folder + u"/POSdevice.INI"_s);
            devices.set(u"业务控制"_s, u"自动提交"_s, u"否"_s);
            devices.save();
        }
        // Applies to every set of rights, not only hers: what is left is the till and the entries
        // without a function. A test that needs another window grants it with mayOpen().
        shop.database().run(
            u"delete from S_PermissionMenu p using S_MainMenu m where m.ID = p.ID and m.gnbh not in ('', 'Ls_Pos')"_s);
        // Starts from no operations at all; the two that follow are given for the till and for the
        // slip station alike.
        shop.database().run(u"delete from S_PermissionList_gnbh_CaoZuo"_s);
        for (const QString &function : { u"Ls_Pos"_s, u"Ls_pos_huajia813"_s })
            for (const QString &operation : { u"20004"_s, u"20009"_s })
                mayAlso(operation, function);
    }

    // Nobody pays herself out of the drawer: a minus that no key has typed is asked about when the line is stored.
    void goodsComeBack_data()
    {
        QTest::addColumn<int>("screen");
        QTest::newRow("till") << 0;
        QTest::newRow("slip station") << 1;
        QTest::newRow("clinic") << 2;
    }
    void goodsComeBack()
    {
        QFETCH(int, screen);
        // Owns the slip station or the clinic; the till belongs to the fixture. bill points to the
        // part with the lines in any of the three, which for the clinic is only the prescription
        // inside the window.
        std::unique_ptr<QWidget> other;
        BillScreen *bill = nullptr;
        if (screen == 0) {
            open();
            bill = till.get();
        } else if (screen == 1) {
            auto *const slips = new TLs_pos_huajia(
                session, { .function = u"Ls_pos_huajia813"_s, .caption = {}, .parameter = u"813"_s });
            // One expression does both: bill gets the pointer as a BillScreen, and the same
            // pointer goes to its owner.
            other.reset(bill = slips);
        } else {
            auto *const clinic = new TFrmClinicDiagnose(session, ModuleCall{});
            other.reset(clinic);
            bill = &clinic->prescription();
        }
        if (other) {
            other->show();
            QVERIFY(QTest::qWaitForWindowActive(other.get()));
            other->setFocus();
        }
        if (screen == 2)
            scan(u"12000001000"_s); // the patient's phone number
        scan(u"01020001"_s);
        {
            const Answer elsewhere(u"有专门的退货模块"_s); // nobody is called to allow it
            press(u"Return, Up"_s);
            typeByHand(u"-1"_s);
            press(u"Return"_s);
            // Lets pending events run while the Answer still exists, so that a box that comes a
            // moment later is caught as well.
            QTest::qWait(20);
        }
        scan(u"01020003"_s);
        // Pasting brings the minus into the field without its key, so a check that only watches
        // the keyboard would miss it.
        QApplication::clipboard()->setText(u"-1"_s);
        {
            // Three boxes in a row: the missing right is told, the supervisor's password is asked
            // for and left with Esc, and only then are the goods refused.
            const Answer asks(u"你没有退货权限"_s), leaves(u"高级口令认证"_s, u"Esc"_s), refused(u"你不可以退货"_s);
            press(u"Ctrl+V, Return"_s);
        }
        QVERIFY(bill->lines().totals().paid >= 0);
        bill->lines().removeAll();
    }

    // Nor in the window where they come back with their receipt.
    void refund()
    {
        // A real sale comes first, so that there is a receipt to reprint and to give back. The
        // till is closed before the other windows open.
        open();
        scan(u"01020001"_s);
        press(u"Return"_s);
        payCash();
        till.reset();
        {
            Tcaxun_recur_ls bill(session, value(u"select lshh from sold_bills order by lshh desc limit 1"_s));
            bill.show();
            QVERIFY(QTest::qWaitForWindowActive(&bill));
            // Being able to open the bill isn't enough: printing is asked about, and then the
            // separate right to repeat a receipt is missing.
            const Answer begins(u"开始打印小票"_s), refused(u"您没有“重复打印最后一张小票”的权限"_s);
            press(u"Alt+P"_s);
        }
        TFrmLs_pos_refund window(session);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        window.setFocus();
        // The window finds the bill by the last four characters of its receipt number.
        scan(value(u"select right(xiaoph, 4) from sold_bills order by lshh desc limit 1"_s));
        {
            const Answer lines(u"零售退货选择"_s, u"Space, Return"_s);
            press(u"Return"_s);
        }
        const Answer asks(u"你没有退货权限"_s), leaves(u"高级口令认证"_s, u"Esc"_s), refused(u"你不可以退货"_s);
        press(u"Alt+R"_s);
    }

    // Neither a new card nor a new doctor brings her customers a discount that she may not give.
    void rates()
    {
        open();
        // Gives an Answer its function: it notes whether the discount can be edited and leaves the
        // box with Esc. It writes through a reference, so the flag has to outlive the Answer.
        const auto isFixed = [](bool &fixed) {
            return [&fixed] {
                fixed = field(u"koul"_s)->isReadOnly();
                press(u"Esc"_s);
            };
        };
        // Tries both ways in, a new card from the till and a new doctor from the list, and returns
        // what each showed, so the same steps can run without the right and with it.
        const auto tryBoth = [&] {
            bool card = false, doctor = false;
            {
                const Answer entry(u"卡信息快速录入维护"_s, isFixed(card));
                press(u"Alt+C"_s);
            }
            TPublicInfo doctors(session, { .table = u"Base_Info_YiShi"_s });
            const Answer entry(u"信息快速录入维护"_s, isFixed(doctor));
            doctors.addRecord();
            return std::pair(card, doctor);
        };
        // The till stays open between the two calls. The second one finds the fields free, so the
        // right is looked up again for each box.
        QCOMPARE(tryBoth(), std::pair(true, true));
        mayAlso(u"20002"_s, u"Ls_Pos"_s);
        QCOMPARE(tryBoth(), std::pair(false, false));
    }

    // What she asks a supervisor for at the till she can't write onto a card either, nor open its money to somebody.
    void changedCard()
    {
        // With this right the discount itself may be edited; what has to stop her is the lowest
        // rate that is switched on next.
        mayAlso(u"20002"_s, u"Ls_Pos"_s);
        setUp(u"启用零售价最低折扣率拦截"_s, u"是"_s);
        open();
        MasterTable cards(session, memberCards(session));
        Dataset card(session.database());
        card.open(u"select * from Base_Info_Card where CardCode = '7WWW00001'"_s);
        card.set(u"koul", 80);
        cards.store(card);
        // Changes the row behind the back of the open record, which was read and stored before.
        // The password, the block and the money are thus only in the database when the record is
        // stored again.
        shop.database().run(u"update Base_Info_Card set AskPassword = '是', IsNo_blocked = '是', ye = 9 "
                            "where CardCode = '7WWW00001'"_s);
        card.set({ { u"koul"_s, 60 }, { u"AskPassword"_s, u"否"_s }, { u"IsNo_blocked"_s, u"否"_s },
            { u"CardCode"_s, u"7WWW99999"_s } });
        QStringList read;
        // Gathers all the labels of the supervisor's box before leaving it with Esc, so that the
        // test can see what a supervisor would be agreeing to.
        const Answer supervisor(u"高级口令认证"_s, [&] {
            for (const QLabel *const label : dialog()->findChildren<QLabel *>())
                read += label->text();
            press(u"Esc"_s);
        });
        QVERIFY_THROWS_EXCEPTION(Refused, cards.store(card));
        const QString all = read.join(u' '); // she is asked once
        // Four changes in one store have to be named together in one box: the lower discount, the
        // password given up, the block lifted, and the new number by way of the old one.
        for (const QString &what : { u"折扣率 60"_s, u"取消会员卡密码"_s, u"解冻会员卡"_s, u"原卡号 7WWW00001"_s })
            QVERIFY2(all.contains(what), qPrintable(all));
    }

    // Without its password anybody could spend what is on a card.
    void passwordOfACard()
    {
        // Switches the password on and fetches the key of the card in the same statement.
        const QString id
            = value(u"update Base_Info_Card set AskPassword = '是' where CardCode = '7WWW00001' returning CardID"_s);
        MasterTable cards(session, memberCards(session));
        const Answer entry(u"卡信息快速录入维护"_s, [] {
            // Sets the value in the row itself, past any field that might be locked, so that only
            // the check when storing can stop it.
            static_cast<TPublicInfoGridAdd *>(dialog())->row().set(u"AskPassword", u"否"_s);
            {
                // Ctrl+S brings the supervisor's box while the entry box is still open. Leaving it
                // with Esc stores nothing, and that is why closing the entry box asks about
                // unsaved changes afterwards.
                const Answer supervisor(u"高级口令认证"_s, u"Esc"_s);
                press(u"Ctrl+S"_s);
            }
            const Answer sure(u"还没有保存"_s, u"Alt+Y"_s);
            press(u"Esc"_s);
        });
        enterRecord(nullptr, session, cards, { .id = id });
        // enterRecord() has come back, so the box is closed; the row must still ask for its
        // password.
        QCOMPARE(value(u"select AskPassword from Base_Info_Card where CardID = '%1'"_s.arg(id)), u"是"_s);

        Dataset card(session.database());
        card.open(u"select * from Base_Info_Card where CardID = :id"_s, { { u"id"_s, id } });
        const Answer supervisor(u"高级口令认证"_s, u"Esc"_s); // its money would go with it
        QVERIFY_THROWS_EXCEPTION(Refused, memberCards(session).beforeDelete(card));
    }

    // Neither money nor points leave a card or come onto it as a present, whichever window books them.
    void whatIsOnACard()
    {
        // Money and points in one text, so that a single comparison at the end covers both.
        const QString card = u"select concat_ws(' ', ye, jifen) from Base_Info_Card where CardCode = '7WWW00003'"_s;
        const QString before = value(card);
        // Only taking something away has to bring the box about returns; the supervisor's password
        // is asked for either way. Esc there means that nothing may be booked.
        const auto refuses = [](bool takes, const auto &save) {
            Answer lacks(u"你没有退货权限"_s), leaves(u"高级口令认证"_s, u"Esc"_s);
            lacks.mustBeAsked = takes;
            save();
        };
        struct Way
        {
            QString module, field;
        };
        // Three fields with -1 and 1 make six tries, less the one that is skipped: money added for
        // payment is allowed.
        for (const Way &way : { Way{ u"FrmCardValueManage"_s, u"ye_Add"_s },
                 Way{ u"FrmCardValueManage"_s, u"GiveMoney"_s }, Way{ u"FrmCard_jifen_Manage"_s, u"jifen_add"_s } })
            for (const QString &amount : { u"-1"_s, u"1"_s }) {
                if (way.field == u"ye_Add" && amount == u"1")
                    continue; // is paid for
                const std::unique_ptr<QWidget> made(modules.find(way.module)->make(session, ModuleCall{}));
                // Holds only because both modules of the list above make a CardWindow.
                auto &window = static_cast<CardWindow &>(*made);
                window.show();
                QVERIFY(QTest::qWaitForWindowActive(&window));
                window.setFocus();
                scan(u"7WWW00003"_s);
                window.fields().setText(way.field, amount);
                window.fields().setText(u"Remark", u"更正"_s);
                Answer note(u"为负数,请注意！"_s);
                // This box is demanded of the one module only; in the window for points it may
                // stay away.
                note.mustBeAsked = way.module == u"FrmCardValueManage";
                refuses(amount == u"-1", [] {
                    press(u"Alt+S"_s);
                    QTest::qWait(20);
                });
                window.fields().setStored();
            }
        // The same points by way of a document: its line carries them, and saving has to be
        // refused for both signs.
        for (const int points : { -1, 1 }) {
            KeyedDocument keyed(session, u"888"_s);
            AnyDocument::fillHead(keyed);
            keyed.document.lines().append();
            keyed.typeCell(u"jifenzj"_s, QString::number(points));
            refuses(points < 0, [&] { QVERIFY_THROWS_EXCEPTION(Refused, keyed.save()); });
            keyed.document.discard();
        }
        // None of the tries, through windows or documents, may have left a trace on the card.
        QCOMPARE(value(card), before);
    }

    void rebate()
    {
        setUp(u"启用零售价最低折扣率拦截"_s, u"是"_s);
        open();
        // 80 % of 16.80 is 13.44, so at most 3.36 may be given away. 3.30 leaves 13.50 and passes;
        // 16 would leave 0.80 and is refused.
        scan(u"01020001"_s); // 16.80, at least 80 % of it
        press(u"Return"_s);
        const Answer checkout(u"收款结帐"_s, [] {
            press(u"F7"_s);
            type(u"3.3"_s);
            press(u"Return"_s);
            press(u"F7"_s);
            {
                const Answer leaves(u"高级口令认证"_s, u"Esc"_s), refused(u"折扣低于设定折扣"_s);
                type(u"16"_s);
                press(u"Return"_s);
            }
            // The refused 16 is gone and the rebate accepted before it stands again.
            QCOMPARE(field(u"yhje"_s)->text(), u"3.30"_s);
            press(u"Esc"_s);
        });
        // The steps above run only now, while the checkout that F12 opens is waiting.
        press(u"F12"_s);
        till->lines().removeAll();
    }

    // What is taken from her is gone in the windows that are open, too.
    void takenAway()
    {
        const auto takeAway = [this](const QString &from, const QString &function) {
            shop.database().run(from, { { u"function"_s, function } });
        };
        // Needed to change a price. It is granted before the till opens and then deleted together
        // with all the other operations of the till.
        mayAlso(u"20001"_s, u"Ls_Pos"_s);
        open();
        scan(u"01020001"_s);
        takeAway(u"delete from S_PermissionList_gnbh_CaoZuo where gnbh = :function"_s, u"Ls_Pos"_s);
        {
            const Answer told(u"没有“改价”的权限"_s);
            till->lines().rows().enter(u"dj"_s, 1);
        }
        // The refused price of 1 has to leave the line as it was, not only show a message.
        QCOMPARE(till->lines().rows().number(u"dj"), 16.8);
        QVERIFY_THROWS_EXCEPTION(Refused, till->receipts().printLast());
        // What she may no longer do counts from the next bill on, so this one is emptied and a new
        // one begun to see finish() refuse.
        till->lines().removeAll(); // that bill could still be paid
        scan(u"01020001"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, till->finish());
        till->lines().removeAll();
        till.reset();
        // Gives back what was deleted above, so that the following checks fail on her state alone
        // and not on missing operations.
        for (const QString &operation : { u"20004"_s, u"20009"_s })
            mayAlso(operation, u"Ls_Pos"_s);
        const QString state = u"update S_Info_ZhiYuan set beactive = '%1' where ZhyID = '%2'"_s;
        QVERIFY(session.mayDo(u"Ls_Pos"_s, u"20004"_s));
        shop.database().run(state.arg(u"清"_s, session.user().id)); // she has left the shop, and a till is open
        // Same session, no new login, and the rights are still in the tables: it is the state of
        // the person that takes them all away.
        QVERIFY(!session.mayDo(u"Ls_Pos"_s, u"20004"_s) && !hasInMenu(session, u"Ls_Pos"_s));
        shop.database().run(state.arg(u"是"_s, session.user().id));

        const QString topUp = u"FrmCardValueManage"_s;
        // The window is opened while she may, and only then is the function deleted from the menu.
        // The open window has to notice it when she saves.
        mayOpen(topUp);
        TClientMainFrm window(session, modules, log, u"main"_s);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QVERIFY(window.open(topUp));
        takeAway(
            u"delete from S_PermissionMenu p using S_MainMenu m where m.ID = p.ID and m.gnbh = :function"_s, topUp);
        bool isTold = false;
        const Answer refused(u"您没有这个功能的权限了"_s, [&] {
            isTold = true;
            press(u"Return"_s);
        });
        press(u"Alt+S"_s);
        // The key works with a delay, so the test waits for the box; the Answer has to live until
        // then.
        QTRY_VERIFY(isTold); // a button shows that it is pressed
    }

    // Her login is deleted while a customer stands there: that bill is ended in any way, no other one begins, and she
    // can leave.
    void loginIsTaken_data()
    {
        // Four ways to end a bill, each with the text of the box that it has to bring up.
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("said");
        QTest::newRow("paid") << u"F12"_s << u"收款结帐"_s;
        QTest::newRow("put aside") << u"F10"_s << u"零售挂账备注"_s;
        QTest::newRow("given up") << u"Ctrl+F12"_s << u"确定要删除此单全部商品吗？"_s;
        QTest::newRow("line by line") << u"Ctrl+Del"_s << u"确定要删除你选择的这条商品吗？"_s;
    }
    void loginIsTaken()
    {
        QFETCH(QString, keys);
        QFETCH(QString, said);
        const Values user{ { u"id"_s, session.user().id } };
        for (const QString &operation : { u"20005"_s, u"20009"_s })
            mayAlso(operation, u"Ls_Pos"_s);
        till.reset();
        TClientMainFrm window(session, modules, log, u"main"_s);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QVERIFY(window.open(u"Ls_Pos"_s));
        // The main window has made the till itself, so it is searched for among the children. The
        // cast below relies on the check that one was found.
        const auto inside = window.findChildren<QWidget *>();
        const auto found
            = std::ranges::find_if(inside, [](QWidget *each) { return dynamic_cast<TLs_Pos_Frm *>(each); });
        QVERIFY(found != inside.end());
        auto &bill = static_cast<TLs_Pos_Frm &>(**found);
        scan(u"01020001"_s);
        press(u"Return"_s);
        QCOMPARE(bill.lines().totals().count, 1);
        // Later only the way that pays may have added a bill to this number.
        const int paid = value(u"select count(*) from sold_bills"_s).toInt();
        // Keeps the whole row, so that it can be put back at the end. A temporary table belongs to
        // one connection, so taking, restoring and dropping have to go over the same one.
        shop.database().run(u"create temp table taken on commit preserve rows as select * from S_Info_ZhiYuan"_s);
        // Leaves the row in place but without a login name, inactive and no longer an operator.
        // Bills that refer to her still find her.
        shop.database().run(uR"(
            update S_Info_ZhiYuan set beactive = '清', LoginName = '', isno_czy = '否', ZhyName = ZhyName || '(删)'
            where ZhyID = :id)"_s,
            user);
        const QString taken = u"您的登录已被取消"_s;
        {
            // Two boxes are expected: the one that belongs to ending the bill, and the notice that
            // the login is gone. Paying needs the amount and several confirmations; both deletions
            // have No preselected, hence the Tab.
            const Answer noOther(taken),
                ends(said,
                    keys == u"F12"       ? u"1, Return, Return, Return"_s
                        : keys == u"F10" ? u"Return"_s
                                         : u"Tab, Return"_s);
            press(keys);
        }
        QTRY_COMPARE(bill.lines().totals().count, 0);
        // The comparison counts as 1 for F12 and as 0 otherwise: paying stores one more bill, the
        // other ways none.
        QCOMPARE(value(u"select count(*) from sold_bills"_s).toInt(), paid + (keys == u"F12"));
        {
            // The next goods no longer begin a bill; the list has to stay empty after the refusal.
            const Answer refused(taken);
            scan(u"01020003"_s);
        }
        QCOMPARE(bill.lines().totals().count, 0);
        // Without a login she must still get through both questions on leaving, or the window
        // could never be closed.
        const Answer sure(u"确定要退出系统吗"_s, u"Tab, Return"_s), leaves(u"系统退出提示"_s, u"L"_s);
        QVERIFY(window.close());
        shop.database().run(uR"(
            update S_Info_ZhiYuan s set beactive = '是', LoginName = t.LoginName, isno_czy = t.isno_czy, ZhyName = t.ZhyName
            from taken t where t.ZhyID = s.ZhyID and s.ZhyID = :id)"_s,
            user);
        shop.database().run(u"drop table taken"_s);
    }

    // The shop's data is kept when she closes, but she doesn't say where.
    void backup()
    {
        // The constructor itself refuses, so no window with a choice of folders comes up.
        QVERIFY_THROWS_EXCEPTION(Refused, TVZDataBackupForm{ session });
        const QDir kept(folder.filePath(u"kept"_s));
        QVERIFY(kept.mkpath(u"."_s));
        // The settings decide that there is a backup and where. She only closes the window, and
        // the new folder then has to hold exactly one file.
        ini.set(u"备份控制"_s, u"退出软件提示备份"_s, u"是"_s);
        ini.set(u"备份控制"_s, u"备份路径"_s, kept.path());
        till.reset();
        TClientMainFrm window(session, modules, log, u"main"_s);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const Answer sure(u"确定要退出系统吗"_s, u"Tab, Return"_s);
        QVERIFY(window.close());
        QCOMPARE(kept.entryList({ u"*.backup"_s }, QDir::Files).size(), 1);
    }

    void logs()
    {
        const QDir written(folder.filePath(u"logs"_s));
        // Logs may tell about customers and staff, so only the account that writes them may read
        // them.
        for (const QFileInfo &file : written.entryInfoList({ u"*.log"_s }, QDir::Files))
            QVERIFY(!(file.permissions() & (QFile::ReadGroup | QFile::ReadOther)));
    }

    // Who manages users and roles neither becomes an administrator nor gets rid of one.
    void administrators()
    {
        const QString only = u"只有系统管理员"_s;
        {
            // The window can be made without the right, as if it had been opened earlier; each
            // command in it has to check again.
            TFrmRights_User users(session); // open from before she lost it
            users.show();
            QVERIFY(QTest::qWaitForWindowActive(&users));
            const Answer refused(u"您没有这个功能的权限了"_s);
            press(u"Alt+D"_s);
        }
        // With these functions the windows work for her, so what is refused from here on is
        // refused because of the administrators.
        for (const QString &function : { u"FrmRights_User"_s, u"FrmInfo_JueSeS_Info_JueSe"_s,
                 u"FrmInfo_QuanXianS_Info_QuanXian"_s, u"FrmInfo_ZhiYuanS_Info_ZhiYuan"_s })
            mayOpen(function);
        // Makes zrn an administrator, so that there is one to be got rid of.
        shop.database().run(u"insert into S_JueSe_UserList (jsID, ZhyID) select 'admin', ZhyID from S_Info_ZhiYuan "
                            "where LoginName = 'zrn'"_s);
        // Sorted, so that the comparison at the end depends on who is in the role and not on the
        // order of the rows.
        const QString before
            = value(u"select string_agg(ZhyID, ' ' order by ZhyID) from S_JueSe_UserList where jsID = 'admin'"_s);
        {
            TFrmRights_User users(session);
            users.show();
            QVERIFY(QTest::qWaitForWindowActive(&users));
            users.findChild<QLineEdit *>()->setText(u"zrn"_s);
            users.findChild<QLineEdit *>()->setFocus();
            press(u"Return"_s);
            const Answer refused(only);
            press(u"Alt+D"_s);
        }
        {
            const std::unique_ptr<QWidget> staff(
                modules.find(u"FrmInfo_ZhiYuan"_s)
                    ->make(session, { .function = {}, .caption = {}, .parameter = u"S_Info_ZhiYuan"_s }));
            staff->show();
            QVERIFY(QTest::qWaitForWindowActive(staff.get()));
            // The same person by the other way, the list of the staff: here the deletion is
            // confirmed first and refused after that.
            static_cast<TPublicInfo *>(staff.get())->find(u"zrn"_s);
            const Answer refused(only), sure(u"确定要删除:"_s, u"Tab, Return"_s);
            press(u"Alt+D"_s);
        }
        {
            // Somebody without a login, who could be made a user with the role of an administrator
            // in one step.
            shop.database().run(u"insert into S_Info_ZhiYuan (ZhyID, ZhyCode, ZhyName, zjm, beactive, isno_czy) "
                                "values ('ZHY1', 'ZY1', '李明', 'lm', '是', '否')"_s);
            TFrmRights_User_Add add(session, nullptr);
            const Answer refused(only);
            // Chooses the person by the short code, fills in the login and picks the role. Return
            // tries to store it and is refused, so the box is still open with unsaved data and has
            // to be left by the question about it.
            const Answer entry(u"增加登录用户"_s, [] {
                type(u"lm"_s);
                press(u"Return"_s);
                dialog()->activateWindow(); // offscreen, a closed list doesn't give the focus back
                QVERIFY(QTest::qWaitForWindowActive(dialog()));
                for (const QString &name : { u"edt_LoginName"_s, u"edt_Password"_s, u"edt_Confirm"_s })
                    field(name)->setText(u"lm"_s);
                field(u"role"_s)->setText(u"管理员"_s);
                field(u"role"_s)->widget()->setFocus();
                press(u"Return"_s);
                const Answer sure(u"还没有保存"_s, u"Alt+Y"_s);
                press(u"Esc"_s);
            });
            add.exec();
        }
        {
            TFrmPermissionSettings_JueSe role(session, u"admin"_s, nullptr);
            role.show();
            QVERIFY(QTest::qWaitForWindowActive(&role));
            // A fresh Answer for each key: adding, removing and F7 must each be refused by itself.
            for (const QString &key : { u"Alt+A"_s, u"Alt+D"_s, u"F7"_s }) {
                const Answer refused(only);
                press(key);
            }
        }
        QCOMPARE(value(u"select string_agg(ZhyID, ' ' order by ZhyID) from S_JueSe_UserList where jsID = 'admin'"_s),
            before);
    }

    // Nobody gives herself or others what she may not do, whichever way it would come.
    void moreRightsThanHers()
    {
        const QString only = u"您自己没有"_s;
        // Puts a function that she lacks into two sets of rights. Passing on a role with such a
        // set would then hand out more than she has.
        shop.database().run(u"insert into S_PermissionMenu (qxID, ID) select qxID, ID from S_Info_QuanXian, S_MainMenu "
                            "where qxName in ('经理', '质量管理员') and gnbh = 'cw_ymjz_frm'"_s);
        const QString before = value(u"select count(*) from staff_rights"_s);
        {
            // First way: putting people, herself among them, into a role that can do more. All of
            // them are chosen in the picker at once.
            TFrmPermissionSettings_JueSe managers(session, u"JSI00000001"_s, nullptr);
            managers.show();
            QVERIFY(QTest::qWaitForWindowActive(&managers));
            const Answer refused(only), picker(u"添加角色用户"_s, u"Ctrl+A, Return"_s);
            press(u"Alt+A"_s);
        }
        // Second way: ticking everything in a set of rights that she has herself.
        const QString own = value(u"select min(qxID) from S_JueSe_QuanXianList join S_JueSe_UserList using (jsID) "
                                  "where ZhyID = '%1'"_s.arg(session.user().id));
        TFrmPermissionSettings_CaoZuo menu(session, own, nullptr);
        menu.show();
        QVERIFY(QTest::qWaitForWindowActive(&menu));
        {
            const Answer refused(only);
            press(u"Ctrl+A, Return"_s);
        }
        menu.hide();
        TFrmRights_User users(session);
        users.show();
        QVERIFY(QTest::qWaitForWindowActive(&users));
        // Third way: a new password for somebody who may do more, to log in as that person.
        users.findChild<QLineEdit *>()->setText(u"spy"_s);
        users.findChild<QLineEdit *>()->setFocus();
        press(u"Return"_s);
        {
            const Answer refused(u"只有系统管理员才能更换其密码"_s);
            press(u"Alt+P"_s);
        }
        // Counted over the rights that result for the staff, so a gain by any of the three ways
        // would show.
        QCOMPARE(value(u"select count(*) from staff_rights"_s), before);
    }

    // 隐藏进价: not in the list, nor on its paper, whatever a template asks for, nor in the ledger of the goods, nor in
    // the documents behind it.
    void purchasePrices()
    {
        // Collects the names of all the places where a purchase price can be seen, in a fixed
        // order, so that one text tells the state of all of them.
        const auto seen = [&] {
            const std::unique_ptr<QWidget> list(
                modules.find(u"FrmInfo_ShangPin"_s)
                    ->make(session, { .function = {}, .caption = {}, .parameter = u"spkfk"_s }));
            list->show();
            QStringList fields;
            const auto add = [&](const Grid &grid) {
                const RowSource rows = rowsOf(grid);
                // A price counts as seen only when the column is there and its first row has a
                // value; a missing column and an emptied one are both fine.
                for (const QString &name : { u"hshjj"_s, u"jj"_s, u"rkdj"_s, u"ml"_s })
                    if (const int column = rows.column(name); column >= 0 && !rows.value(0, column).isNull())
                        fields += name;
            };
            add(static_cast<TPublicInfo *>(list.get())->grid());
            const Answer page(u"商品帐页"_s, [&] {
                auto *const ledger = dialog()->findChild<QueryWindow *>();
                // The ledger loads its rows after it has opened. Reading it earlier would find
                // nothing and look like a hidden price.
                QVERIFY(QTest::qWaitFor([&] { return ledger->grid().dataset()->count() > 0; }));
                add(ledger->grid());
                press(u"Alt+T"_s);
            });
            showGoodsLedger(list.get(), session, value(u"select spid from spkfk where spbh = '01020001'"_s));
            // Whether the document may be seen shows in the making of its window: it throws, or
            // the window is deleted again at once.
            try {
                delete modules.find(u"CaXun_recur_Frm"_s)
                    ->make(session, { .function = {}, .caption = {}, .parameter = u"JCL00000001"_s });
                fields += u"document"_s;
            } catch (const Refused &) {
            }
            for (const GridColumn &column : Definition(session, u"430"_s).columns()) // goes back at its cost
                if (column.field == u"dj")
                    fields += u"return"_s;
            // A made-up line with a cost of 7 stands for a template that asks for the cost. After
            // the preview the report's own data are examined: column 1 must be empty when prices
            // are hidden.
            const Rows sold = shop.database().run(u"select 'A' as spbh, 7 as chbdj"_s);
            Report receipt(session, ReportCode{ .code = u"receipt"_s, .type = {} });
            receipt.data.setRows(u"mx"_s, RowSource::of(sold));
            const Answer preview(u"打印预览"_s, u"Alt+Q"_s);
            receipt.preview(list.get());
            if (!receipt.data.sources.first().rows.value(0, 1).isNull())
                fields += u"paper"_s;
            return fields.join(u' ');
        };
        // These rights take something away instead of giving it. Without them all is seen, 10009
        // hides jj alone, and 10010 hides every place.
        QCOMPARE(seen(), u"hshjj jj rkdj ml document return paper"_s);
        mayAlso(u"10009"_s, u"FrmInfo_ShangPinspkfk"_s);
        QCOMPARE(seen(), u"hshjj rkdj ml document return paper"_s);
        mayAlso(u"10010"_s, u"FrmInfo_ShangPinspkfk"_s);
        QCOMPARE(seen(), u""_s);
    }

    // What may be printed but not exported isn't kept as a file from the preview either, nor from the ledger behind it.
    void exports()
    {
        // Returns two answers: whether the preview offers an enabled command to save a file, and
        // whether the ledger opened from the query may export.
        const auto mayKeep = [&] {
            const std::unique_ptr<QWidget> query(
                modules.find(u"CaXun_Design_Frm"_s)
                    ->make(
                        session, { .function = u"CaXun_Design_FrmKC_JXQ"_s, .caption = {}, .parameter = u"KC_JXQ"_s }));
            query->show();
            auto &window = static_cast<QueryWindow &>(*query);
            window.run();
            // QTRY_VERIFY leaves its function with a plain return, which a function that returns a
            // pair doesn't allow; hence the lambda of its own around it.
            [&] { QTRY_VERIFY(!window.isBusy()); }();
            bool asFile = false, ledger = false;
            {
                const Answer preview(u"打印预览"_s, [&] {
                    for (const QAction *const action : dialog()->findChildren<QAction *>())
                        asFile = asFile || (action->text().startsWith(u"存为文件") && action->isEnabled());
                    press(u"Alt+Q"_s);
                });
                // The preview is modal, so the function above runs before trigger() comes back and
                // asFile is set by then.
                window.commands().action(u"preview")->trigger();
            }
            const Answer page(u"商品帐页"_s, [&] {
                ledger = dialog()->findChild<QueryWindow *>()->commands().action(u"export")->isEnabled();
                press(u"Alt+T"_s);
            });
            showGoodsLedger(query.get(), session, value(u"select spid from spkfk where spbh = '01020001'"_s));
            return std::pair(asFile, ledger);
        };
        QCOMPARE(mayKeep(), std::pair(false, false));
        // Granted for the query alone, and yet the ledger opens up as well: it follows the window
        // it was called from.
        mayAlso(u"30001"_s, u"CaXun_Design_FrmKC_JXQ"_s);
        QCOMPARE(mayKeep(), std::pair(true, true));
    }

    // The right to one window's rows brings no others: neither the members nor, through them, their phones.
    void exportsOfPeople()
    {
        mayAlso(u"30001"_s, u"CaXun_Design_FrmLS_MX"_s);
        // Makes sure that the right exists, so that the refusals below come from its belonging to
        // another window.
        QVERIFY(mayExport(session, u"CaXun_Design_FrmLS_MX"_s));
        // Triggers the export of the list directly and expects the refusal while the list is open;
        // Esc then closes it, so that open() can return.
        const auto isRefused = [&](const std::function<void()> &open) {
            const Answer list(u"会员信息管理"_s, [] {
                const Answer refused(u"您没有导出数据的权限"_s);
                for (QAction *const action : dialog()->findChildren<QAction *>())
                    if (action->text() == u"导出数据")
                        action->trigger();
                press(u"Esc"_s);
            });
            open();
        };
        isRefused([&] {
            Dataset members(session.database());
            members.open(u"select CardID, CardCode, CardName, PhoneNumber from Base_Info_Card"_s);
            pickRecord(nullptr, session, members, u"lscard"_s, u"会员信息管理"_s);
        });
        TPublicInfo members(session, memberCards(session));
        members.show();
        QVERIFY(QTest::qWaitForWindowActive(&members));
        const Answer refused(u"您没有导出数据的权限"_s);
        press(u"F6"_s);
    }

    // Whoever answers at the address of the server and asks for the password in clear gets none, unless somebody says
    // that the shop has to open.
    void impostor()
    {
        // The port is written in the other thread before release() and read here after acquire(),
        // so it is known by then. knows is read and written on both sides and is therefore atomic.
        QSemaphore listens;
        quint16 port = 0;
        std::atomic<bool> knows = false;
        const std::unique_ptr<QThread> server(QThread::create([&] {
            QTcpServer impostor;
            impostor.listen(QHostAddress(u"127.0.0.2"_s)); // counts as another computer
            port = impostor.serverPort();
            listens.release();
            // Ends when the password has been heard, or when nobody has called for 20 seconds, so
            // the thread can't hang for good.
            while (!knows && impostor.waitForNewConnection(20000)) {
                const std::unique_ptr<QTcpSocket> caller(impostor.nextPendingConnection());
                while (!knows && caller->waitForReadyRead(5000)) {
                    const QByteArray said = caller->readAll();
                    knows = said.contains("geheim");
                    // A first message of 8 bytes is the PostgreSQL client asking for TLS, and N
                    // declines it. Anything else is answered with a request for the password in
                    // clear: R, the length 8, the code 3. The size 9 is given because the bytes
                    // contain zeros.
                    caller->write(
                        said.size() == 8 ? QByteArray("N") : QByteArray("R\0\0\0\x08\0\0\0\x03", 9)); // no TLS
                    caller->flush();
                }
            }
        }));
        server->start();
        listens.acquire();
        setServer(ini,
            { .host = u"127.0.0.2"_s,
                .port = port,
                .database = u"shop"_s,
                .user = u"shop"_s,
                .password = u"geheim"_s });
        {
            // The warning is answered with its preselected button, which has to mean no: the
            // connection fails and the password was never sent.
            const Answer no(u"ssl = on"_s, u"Return"_s);
            QVERIFY_THROWS_EXCEPTION(ConnectionLost, ShopDatabase{ ini });
        }
        QVERIFY(!knows);
        // With a deliberate yes the password does go out. The constructor still throws, because
        // the server ends its loop once it has heard it.
        const Answer yes(u"照旧连接吗"_s, u"Alt+Y"_s);
        QVERIFY_THROWS_EXCEPTION(ConnectionLost, ShopDatabase{ ini }); // it hangs up
        QVERIFY(knows);
        // A QThread must not be destroyed while it runs.
        server->wait();
    }

    // The kept password goes to the server and the user that it was typed for.
    void passwordOfTheServer_data()
    {
        // The number is the place of the field in the window; the password itself is at 3. Only
        // the server and the user make the kept password disappear.
        QTest::addColumn<int>("field");
        QTest::addColumn<QString>("kept");
        QTest::newRow("server") << 0 << QString();
        QTest::newRow("database") << 1 << u"geheim"_s;
        QTest::newRow("user") << 2 << QString();
    }
    void passwordOfTheServer()
    {
        QFETCH(int, field);
        QFETCH(QString, kept);
        setServer(ini, { .host = u"192.0.2.10"_s, .database = u"shop"_s, .user = u"shop"_s, .password = u"geheim"_s });
        TFrmServerConfigTools tools(ini);
        tools.show();
        QVERIFY(QTest::qWaitForWindowActive(&tools));
        const QList<QLineEdit *> fields = tools.findChildren<QLineEdit *>();
        // Checked first: without a password filled in, the empty results below would prove
        // nothing.
        QCOMPARE(fields.at(3)->text(), u"geheim"_s);
        fields.at(field)->setFocus();
        // One more letter in the field is enough; nothing has to be stored for the password to go.
        type(u"x"_s);
        QCOMPARE(fields.at(3)->text(), kept);
    }

    // Settings that were lost don't lead the till into this computer's own database.
    void lostServer()
    {
        setServer(ini, { .host = u"192.0.2.10"_s, .database = u"shop"_s, .user = u"shop"_s, .password = u"geheim"_s });
        // Both sides of the question: settings that name a server aren't lost, empty ones are.
        QVERIFY(!hasLostServer(ini) && hasLostServer(IniFile({})));
        IniFile lost({});
        TFrmServerConfigTools tools(lost);
        tools.show();
        QVERIFY(QTest::qWaitForWindowActive(&tools));
        // Return through all the empty fields is the careless way to confirm. It has to bring the
        // warning about this computer's own database instead of storing it.
        const Answer careless(u"自己的数据库"_s);
        press(u"Return, Return, Return, Return"_s);
        // The window stays open and the settings are still without a server, so nothing was
        // written.
        QVERIFY(tools.isVisible() && hasLostServer(lost));
    }
};

QTEST_MAIN(RightsTest)
#include "RightsTest.moc"
