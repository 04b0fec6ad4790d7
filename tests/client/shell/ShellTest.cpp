#include "client/shell/BillRedisplay.h"
#include "client/shell/Login.h"
#include "client/shell/MainWindow.h"
#include "client/shell/Passwords.h"
#include "client/shell/ServerWatch.h"
#include "client/shell/ShopCheck.h"
#include "client/shell/SystemLog.h"
#include "exchange/parcel/HexCipher.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Tree.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSplitter>
#include <QTabWidget>
#include <QTcpServer>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;

struct Unfinished : QWidget
{
    void closeEvent(QCloseEvent *event) override { event->ignore(); }
};

class ShellTest : public QObject
{
    Q_OBJECT

private:
    QTemporaryDir folder;
    TestShop shop;
    IniFile ini{ folder.filePath(u"Software_Set.ini"_s) };
    Session session{ shop.database(), ini };
    SystemLog log{ folder.path() };

    QString loginNameOf(const QString &role)
    {
        return shop.database()
            .run(u"select LoginName from S_Info_ZhiYuan join S_JueSe_UserList using (ZhyID) "
                 "join S_Info_JueSe using (jsID) where jsName = :role and LoginName <> ''"_s,
                { { u"role"_s, role } })
            .first()
            .text(u"LoginName");
    }
    User logIn(const QString &role)
    {
        const QString name = loginNameOf(role);
        const QString id
            = shop.database()
                  .run(u"select ZhyID from S_Info_ZhiYuan where LoginName = :name"_s, { { u"name"_s, name } })
                  .first()
                  .text(u"ZhyID");
        storePassword(shop.database(), id, u"secret"_s);
        return checkedLogin(session, name, u"secret"_s);
    }
    // The captions at the top of the menu.
    QStringList menuGroups(const Tree &menu)
    {
        QStringList groups;
        for (int i = 0; i < menu.topLevelItemCount(); ++i)
            groups += menu.topLevelItem(i)->text(0);
        return groups;
    }

private slots:
    void initTestCase() { applyLook(*qApp); }

    void loginRefusals_data()
    {
        QTest::addColumn<QString>("sql");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("password");
        QTest::addColumn<QString>("said");
        const QString nothing, wrongName = u"用户名填写错误"_s, wrongPassword = u"密码输入错误"_s;
        QTest::newRow("right") << nothing << u"ZRN"_s << u" secret "_s << nothing;
        QTest::newRow("another case") << nothing << u"zrn"_s << u"Secret"_s << wrongPassword;
        QTest::newRow("unknown") << nothing << u"nobody"_s << u"secret"_s << wrongName;
        QTest::newRow("no name") << nothing << u" "_s << u"secret"_s << wrongName;
        QTest::newRow("left") << u"update S_Info_ZhiYuan set beactive = '清' where LoginName = 'zrn'"_s << u"zrn"_s
                              << u"secret"_s << wrongName;
        QTest::newRow("no password yet") << u"update S_Info_ZhiYuan set pass = '' where LoginName = 'zrn'"_s << u"zrn"_s
                                         << u"secret"_s << u"您还没有密码"_s;
    }
    void loginRefusals()
    {
        QFETCH(QString, sql);
        QFETCH(QString, name);
        QFETCH(QString, password);
        QFETCH(QString, said);
        try {
            shop.database().transaction([&] {
                storePassword(shop.database(),
                    shop.database()
                        .run(u"select ZhyID from S_Info_ZhiYuan where LoginName = 'zrn'"_s)
                        .first()
                        .text(u"ZhyID"),
                    u"secret"_s);
                if (!sql.isEmpty())
                    shop.database().run(sql);
                QCOMPARE(checkedLogin(session, name, password).name, u"周瑞宁"_s);
                throw Refused(); // the next case starts afresh
            });
        } catch (const Refused &refused) {
            QVERIFY2(refused.text.startsWith(said), qPrintable(refused.text));
            QCOMPARE(refused.text.isEmpty(), said.isEmpty());
        }
    }

    // A password of the older program logs in once and is a salted hash from then on.
    void oldPassword()
    {
        shop.database().run(
            u"update S_ConfigList set ChildItemInputValue = 'old key' where ChildItemName = '职员密码密钥'"_s);
        shop.database().run(u"update S_Info_ZhiYuan set pass = :old where LoginName = 'spy'"_s,
            { { u"old"_s, QString::fromLatin1(Encrypt("secret", "old key")) } });
        QCOMPARE(checkedLogin(session, u"spy"_s, u"secret"_s).name, u"沈佩云"_s);
        const QString stored
            = shop.database().run(u"select pass from S_Info_ZhiYuan where LoginName = 'spy'"_s).first().text(u"pass");
        QVERIFY(stored.startsWith(u"pbkdf2"_s) && !stored.contains(u"secret"_s));
        QCOMPARE(checkedLogin(session, u"spy"_s, u"secret"_s).name, u"沈佩云"_s);
    }

    // Wherever it is asked.
    void guessedPassword()
    {
        QElapsedTimer time;
        for (const QString &guess : { u"1"_s, u"1"_s, u"2"_s, u"3"_s, u"4"_s }) { // Enter once more is no new guess
            time.start();
            QVERIFY(!passwordFits(session, { u"锁定工作站"_s, u"zrn"_s }, storedPassword(u"secret"_s), guess));
        }
        QVERIFY(time.elapsed() >= 1000);
        const Rows log = shop.database().run(u"select count(*) from S_Logs where RunModuleName = '锁定工作站' "
                                             "and UserOperation = '口令错误: zrn'"_s);
        QCOMPARE(log.first().value(0).toInt(), 4);

        // Who leaves the wait has no answer, and the next one comes no earlier.
        const PasswordQuestion asked{ u"锁定工作站"_s, u"zrn"_s };
        time.start();
        QTimer::singleShot(100, this, [] { press(u"Escape"_s); });
        QVERIFY_EXCEPTION_THROWN(passwordFits(session, asked, storedPassword(u"secret"_s), u"5"_s), Refused);
        QVERIFY(passwordFits(session, asked, storedPassword(u"secret"_s), u"secret"_s));
        QVERIFY(time.elapsed() >= 2000);
    }

    void loginByKeyboard()
    {
        logIn(u"收银员"_s);
        TFrmLogin login(session);
        login.show();
        QVERIFY(QTest::qWaitForWindowActive(&login));
        type(loginNameOf(u"收银员"_s));
        press(u"Return"_s);
        type(u"wrong"_s);
        press(u"Return"_s);
        QCOMPARE(login.findChild<QLabel *>(u"lbl_tishi"_s)->text(), u"密码输入错误,请重新输入密码!"_s);
        picture(&login, u"login"_s);
        type(u"secret"_s); // the wrong one is selected
        press(u"Return"_s);
        QCOMPARE(login.result(), int(QDialog::Accepted));
        QCOMPARE(session.user().loginName, loginNameOf(u"收银员"_s));
    }

    void everyClientHasItsOwnWorkstation()
    {
        const QString own = session.clientId();
        Database second(shop.connection());
        QString other;
        {
            other = Session(second, ini).clientId();
            QVERIFY(other != own);
            QCOMPARE(Session(second, ini).clientId(), other);
        }
        Database third(shop.connection());
        const QString last = Session(third, ini).clientId();
        QVERIFY(last != own && last != other);
    }

    void whoLosesTheLoginOpensNothingMore()
    {
        session.setUser(logIn(u"会计"_s));
        const Values user{ { u"id"_s, session.user().id } };
        checkStillAllowed(session);
        shop.database().run(u"update S_Info_ZhiYuan set LoginName = '' where ZhyID = :id"_s, user);
        QVERIFY_THROWS_EXCEPTION(Refused, checkStillAllowed(session));
        shop.database().run(u"update S_Info_ZhiYuan set LoginName = 'kj' where ZhyID = :id"_s, user);
    }

    void theFirstPasswordOfTheAdministratorStays()
    {
        QVERIFY(lacksAdministratorPassword(shop.database()));
        QVERIFY_THROWS_EXCEPTION(Refused, storeFirstPassword(shop.database(), u"1"_s));
        QVERIFY(storeFirstPassword(shop.database(), u"foremost"_s));
        QVERIFY(!storeFirstPassword(shop.database(), u"second"_s));
        QCOMPARE(checkedLogin(session, u"admin"_s, u"foremost"_s).id, u"admin"_s);
    }

    // What each role sees is what modules.tsv promises it.
    void menuOfRole_data()
    {
        QTest::addColumn<QString>("sees");
        QTest::addColumn<QString>("doesNotSee");
        QTest::newRow("收银员") << u"零售收款"_s << u"财务结算"_s;
        QTest::newRow("采购员") << u"采购管理"_s << u"零售收款"_s;
        QTest::newRow("会计") << u"财务结算"_s << u"质量管理"_s;
        QTest::newRow("仓库管理员") << u"库存管理"_s << u"财务结算"_s;
        QTest::newRow("质量管理员") << u"质量管理"_s << u"财务结算"_s;
        QTest::newRow("经理") << u"查询报表"_s << u"-"_s;
    }
    void menuOfRole()
    {
        QFETCH(QString, sees);
        QFETCH(QString, doesNotSee);
        session.setUser(logIn(QString::fromUtf8(QTest::currentDataTag())));
        TClientMainFrm window(session, Modules(), log, u"城东店【零售版】"_s);
        const Tree &menu = *static_cast<Tree *>(window.findChild<QTreeWidget *>(u"tvMenuTree"_s));
        QVERIFY2(menuGroups(menu).contains(sees), qPrintable(menuGroups(menu).join(u' ')));
        QVERIFY2(!menuGroups(menu).contains(doesNotSee), qPrintable(menuGroups(menu).join(u' ')));
    }

    void menuIsAsWideAsItsNames()
    {
        session.setUser(logIn(u"会计"_s));
        TClientMainFrm window(session, Modules(), log, u"城东店【零售版】"_s);
        window.resize(1366, 768);
        window.show();
        auto &menu = *static_cast<Tree *>(window.findChild<QTreeWidget *>(u"tvMenuTree"_s));
        QTreeWidgetItem *const group = menu.add({ u"new"_s, {}, u"新"_s, {} }, nullptr);
        QTreeWidgetItem *const entry = menu.add({ u"long"_s, {}, u"会员按天数设置限购商品数量和金额"_s, {} }, group);
        group->setExpanded(true);
        QTRY_VERIFY(menu.visualItemRect(entry).width() > menu.fontMetrics().horizontalAdvance(entry->text(0)));

        auto &splitter = *window.findChild<QSplitter *>();
        const QPoint handle = splitter.handle(1)->rect().center();
        QTest::mousePress(splitter.handle(1), Qt::LeftButton, {}, handle);
        QTest::mouseMove(splitter.handle(1), handle + QPoint(100, 0));
        QTest::mouseRelease(splitter.handle(1), Qt::LeftButton, {}, handle);
        const int dragged = splitter.sizes().first();
        group->setExpanded(false);
        QCOMPARE(splitter.sizes().first(), dragged);
    }

    void shopWithoutItsRows()
    {
        QCOMPARE(checkShop(session), QStringList());
        shop.database().run(u"update Chain_Info_FenDian set IsNo_ZongDian = '否'"_s);
        QCOMPARE(checkShop(session), QStringList{ u"连锁店信息表里没有总店信息,请在“连锁分店管理”里设置总店名称"_s });
        QCOMPARE(session.headOffice().id, u"WWW"_s);
        QCOMPARE(session.branch().id, u"WWW"_s);
        shop.database().runScript(R"(
            alter table Chain_Info_FenDian disable trigger keep_used_branch_marks;
            update Chain_Info_FenDian set fdID = 'FDIABC00001000', fdbs = 'ABC', IsNo_ZongDian = '否')");
        QCOMPARE(checkShop(session).size(), 1);
        QCOMPARE(session.headOffice().id + session.branch().id, u"WWWABC"_s); // a branch stays what it is

        shop.database().run(u"update gsetup set shurz = '' where shezmc = '缺省成本核算方法'"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, checkShop(session));
    }

    // What a client remembers counts no longer as soon as somebody has changed it, whatever way.
    void changedElsewhere_data()
    {
        QTest::addColumn<QString>("sql");
        QTest::addColumn<QString>("value"); // of the setting, or of the shop's telephone
        QTest::newRow("changed") << u"update gsetup set shurz = '71' where shezmc = '零售中药最低折扣率'"_s << u"71"_s;
        QTest::newRow("deleted") << u"delete from gsetup where shezmc = '零售中药最低折扣率'"_s << QString();
        QTest::newRow("new, in the other table")
            << u"insert into S_ConfigList (RootItemName, ChildItemName, ChildItemInputValue) values ('零售控制', "
               u"'零售中药最低折扣率', '72') "
               "on conflict (RootItemName, ChildItemName) do update set ChildItemInputValue = '72'"_s
            << u"72"_s;
        QTest::newRow("by a client that was cut off meanwhile")
            << u"select pg_terminate_backend(pid) from pg_stat_activity where application_name = 'client' and "
               "datname = current_database() and pid <> pg_backend_pid(); "
               "update S_ConfigList set ChildItemInputValue = '73' where ChildItemName = '零售中药最低折扣率'"_s
            << u"73"_s;
        QTest::newRow("taken back") << u"begin; update S_ConfigList set ChildItemInputValue = '74' "
                                       "where ChildItemName = '零售中药最低折扣率'; rollback"_s
                                    << u"73"_s;
        QTest::newRow("the shop itself") << u"update Chain_Info_FenDian set PhoneNumber = '0571'"_s << u"0571"_s;
    }
    void changedElsewhere()
    {
        QFETCH(QString, sql);
        QFETCH(QString, value);
        const bool isPhone = sql.contains(u"PhoneNumber"_s);
        const auto now = [&] {
            return isPhone ? session.branch().phone : session.setting(u"零售控制"_s, u"零售中药最低折扣率"_s);
        };
        now();
        Database manager(shop.connection());
        manager.runScript(sql.toUtf8());
        QVERIFY(QTest::qWaitFor([&] {
            try {
                shop.database().run(u"select 1"_s); // anything
            } catch (const ConnectionLost &) { // only just
            }
            return now() == value;
        }));
    }

    // What people change in a record is told, what a sale books there isn't.
    void theLogTellsWhatPeopleChange()
    {
        const TClientMainFrm window(session, Modules(), log, u"城东店【零售版】"_s);
        const auto told = [this](const QString &change) {
            shop.database().run(change);
            QTest::qWait(1);
            return shop.database()
                .run(u"with told as (delete from S_Logs returning UserOperation) "
                     "select string_agg(UserOperation, '|') as said from told"_s)
                .first()
                .text(u"said");
        };
        told(u"select"_s);
        const QString card = u"update Base_Info_Card set %1 where CardCode = '7WWW00003'"_s;
        QCOMPARE(
            told(card.arg(u"CardName = '李晓', ye = ye + 1"_s)), u"修改: 7WWW00003 李晓 会员名称“朱凤英”改为“李晓”"_s);
        QCOMPARE(told(card.arg(u"ye = ye - 1, jifen = jifen + 0"_s)), QString());
        QCOMPARE(told(u"update mchk set yshye = yshye + 1"_s), QString());
    }

    void warnings()
    {
        const auto state = [this] {
            return shop.database()
                .call(u"GSP_sxrq180"_s, { { u"tmpzydengji"_s, u"总部"_s } })
                .first()
                .text(u"ZhuangTai");
        };
        QCOMPARE(state(), u"提示"_s); // the starter shop has stock near its end
        shop.database().transaction([&] {
            shop.database().run(u"update Store_pihao_pici set sxrq = '2020-01' where GuidPiCi = "
                                "(select min(GuidPiCi) from Store_pihao_pici where shl > 0)"_s);
            QCOMPARE(state(), u"锁定"_s);
            shop.database().run(
                u"update Store_pihao_pici set hw = (select place_of('不合格品区')) where sxrq = '2020-01'"_s);
            QCOMPARE(state(), u"提示"_s);
        });
    }

    void tellsOfALostServer()
    {
        QTcpServer server;
        QVERIFY(server.listen(QHostAddress::LocalHost));
        const quint16 port = server.serverPort();
        QList<bool> told;
        const Connection address{ u"127.0.0.1"_s, port, {}, {}, {} };
        ServerWatch watch(address, nullptr, [&](bool isThere) { told += isThere; });
        QTRY_COMPARE(told, QList{ true });
        server.close();
        watch.knock();
        QTRY_COMPARE(told, (QList{ true, false }));
        QVERIFY(server.listen(QHostAddress::LocalHost, port));
        watch.knock();
        QTRY_COMPARE(told, (QList{ true, false, true }));
    }

    void openWindows()
    {
        session.setUser(logIn(u"经理"_s));
        Modules modules;
        int made = 0;
        modules.add(u"dj_design_frm"_s, [&](Session &, const ModuleCall &call) {
            if (++made == 3)
                return static_cast<QWidget *>(new Unfinished);
            return static_cast<QWidget *>(new QLabel(call.parameter));
        });
        TClientMainFrm window(session, modules, log, u"城东店【零售版】"_s);
        window.resize(1366, 697);
        static_cast<QWidget &>(window).show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        picture(&window, u"main"_s);

        const auto functions = shop.database().run(u"select gnbh, gnmch from S_FunctionModuleList "
                                                   "where RunModuleName = 'dj_design_frm' order by gnbh limit 10"_s);
        auto *const pages = window.findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
        for (int i = 0; i < 9; ++i)
            QVERIFY(window.open(functions[i].text(u"gnbh")));
        QCOMPARE(pages->count(), 10);
        QVERIFY(window.open(functions[0].text(u"gnbh"))); // comes to the front
        QCOMPARE(pages->currentIndex(), 1);
        QCOMPARE(made, 9);
        QVERIFY_THROWS_EXCEPTION(Refused, window.open(functions[9].text(u"gnbh")));
        pages->currentWidget()->close();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCOMPARE(pages->count(), 9);
        QVERIFY_THROWS_EXCEPTION(Refused, window.open(u"no such function"_s));

        {
            const Answer leave(u"确定要退出系统吗"_s, u"O"_s);
            QVERIFY(!window.close());
        }
        shop.database().runScript("update installed_program set fingerprint = 'newer'; notify remembered");
        QTRY_VERIFY(window.findChild<QLabel *>(u"outdated"_s)->isVisible());

        const Answer leave(u"确定要退出系统吗"_s, u"O"_s);
        const Answer loses(u"仍要退出，用新程序继续吗"_s, u"Y"_s);
        QVERIFY(window.close()); // with all these windows open
    }

    // Who looks into the menu or another window hears nothing about half a line, and finds it as it was. What is whole
    // counts at once.
    void unfinishedLineWaits()
    {
        session.setUser(logIn(u"经理"_s));
        Dataset lines({ { u"shl"_s, Rows::Kind::Number } });
        lines.append();
        lines.post();
        lines.beforePost = [&] {
            if (lines.number(u"shl") == 0)
                throw Refused(u"数量不能为零"_s);
        };
        Modules modules;
        modules.add(u"lines"_s, [&](Session &, const ModuleCall &) {
            auto *const grid = new Grid;
            grid->setDataset(&lines);
            grid->setColumns({ { .field = u"shl"_s, .editable = true } });
            return grid;
        });
        modules.add(u"other"_s, [](Session &, const ModuleCall &) { return new QLineEdit; });
        TClientMainFrm window(session, modules, log, u"城东店【零售版】"_s);
        static_cast<QWidget &>(window).show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        auto *const menu = window.findChild<Tree *>();
        auto *const pages = window.findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
        window.openModule(u"lines"_s, u"采购订单"_s);
        for (const QString &typed : { u"0"_s, u"7"_s }) {
            type(typed);
            menu->setFocus(Qt::MouseFocusReason);
            QTest::qWait(1);
            QVERIFY(menu->hasFocus());
            QCOMPARE(lines.isEditing(), typed == u"0");
            window.openModule(u"other"_s, u"往来单位"_s);
            pages->setCurrentIndex(1);
            QTest::qWait(1);
        }
        QCOMPARE(lines.number(u"shl"), 7);
    }

    // The warnings open when somebody begins to type: her keys are the menu's, and the warnings come again.
    void warningsUnderTheFirstKeys()
    {
        session.setUser(logIn(u"经理"_s));
        Modules modules;
        int opened = 0, confirmed = 0;
        modules.add(u"FrmRemindsCenter"_s, [&](Session &, const ModuleCall &) {
            ++opened;
            auto *const box = new QDialog;
            box->setWindowTitle(u"预警中心"_s);
            QObject::connect(box, &QDialog::accepted, [&] { ++confirmed; });
            (new QPushButton(u"关闭"_s, box))->setDefault(true);
            QObject::connect(box->findChild<QPushButton *>(), &QPushButton::clicked, box, &QDialog::accept);
            return box;
        });
        TClientMainFrm window(session, modules, log, u"城东店【零售版】"_s);
        static_cast<QWidget &>(window).show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        auto *const menu = window.findChild<QTreeWidget *>();
        const QTreeWidgetItem *const first = menu->currentItem();
        shop.database().run(u"set timezone to 'Etc/GMT-14'"_s); // the server's clock is corrected
        {
            const Answer early(u"预警中心"_s, u"Down, Down"_s);
            QTRY_COMPARE(opened, 1);
        }
        QVERIFY(QDateTime::currentDateTime().secsTo(session.now()) > 3600);
        shop.database().run(u"reset timezone"_s);
        QTRY_COMPARE(menu->currentItem(), menu->itemBelow(menu->itemBelow(first)));
        QCOMPARE(confirmed, 0);
        const Answer read(u"预警中心"_s, [] {
            QTest::qWait(1100);
            press(u"Return"_s);
        });
        QTRY_COMPARE_WITH_TIMEOUT(confirmed, 1, 15000);
    }

    void opensWindowsOfLibraries()
    {
        session.setUser(logIn(u"经理"_s));
        TClientMainFrm window(session, Modules(), log, u"城东店【零售版】"_s);
        const auto open = [&](const QString &library, const QString &parameter) {
            shop.database().run(uR"(
                insert into S_FunctionModuleList (gnbh, gnmch, RunModuleType, RunModuleName, RunPara)
                values (:library || :parameter, :library, 'DLL', :library, :parameter))"_s,
                { { u"library"_s, library }, { u"parameter"_s, parameter } });
            return window.open(library + parameter);
        };
        QVERIFY_THROWS_EXCEPTION(Refused, open(u"NoSuchForm"_s, u"1"_s));
        QVERIFY_THROWS_EXCEPTION(Refused, open(u"EchoService"_s, u"1"_s)); // a library, but not of windows
        QVERIFY_THROWS_EXCEPTION(Refused, open(u"SampleForm"_s, {}));
        auto *const pages = window.findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
        QCOMPARE(pages->count(), 1); // no empty tab
        QVERIFY(open(u"SampleForm"_s, u"100"_s));
        QCOMPARE(static_cast<QLabel *>(pages->currentWidget())->text(), u"100"_s);
    }

    // From any window within the frame; retail bills aren't shown this way.
    void redisplaysDocuments()
    {
        session.setUser(logIn(u"经理"_s));
        QStringList shown;
        Modules modules;
        modules.add(u"CaXun_recur_Frm"_s, [&](Session &, const ModuleCall &call) {
            shown += call.parameter;
            return new QWidget;
        });
        TClientMainFrm window(session, modules, log, u"城东店【零售版】"_s);
        auto *const pages = window.findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
        QWidget *const inside = pages->currentWidget();
        for (const QString &number :
            { u"XL00000001"_s, u"XSE00000001"_s, QString(), u"XSF00000001"_s, u"JHA00000001"_s, u"XSF00000001"_s })
            OpenBillRedisplay(inside, number);
        QCOMPARE(shown, (QStringList{ u"XSF00000001"_s, u"JHA00000001"_s }));
        QCOMPARE(pages->count(), 3); // each stands beside the other
        QCOMPARE(pages->currentIndex(), 1);

        // Out of reach behind a dialog, it is shown over it.
        static_cast<QWidget &>(window).show();
        QDialog dialog(&window);
        dialog.setWindowTitle(u"选择单据"_s);
        const Answer asked(u"选择单据"_s, [&] {
            const Answer again(u"单据再现"_s, u"Escape"_s);
            OpenBillRedisplay(&dialog, u"XSF00000001"_s);
            press(u"Escape"_s);
        });
        dialog.exec();
        QCOMPARE(shown.size(), 3);
    }
};

QTEST_MAIN(ShellTest)
#include "ShellTest.moc"
