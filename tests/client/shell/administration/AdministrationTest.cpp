#include "client/shell/Login.h"
#include "client/shell/Passwords.h"
#include "client/shell/Secrets.h"
#include "client/shell/Services.h"
#include "client/shell/administration/About.h"
#include "client/shell/administration/Backup.h"
#include "client/shell/administration/GroupRights.h"
#include "client/shell/administration/NodeSettings.h"
#include "client/shell/administration/OperationLog.h"
#include "client/shell/administration/PaymentTerminal.h"
#include "client/shell/administration/RoleSettings.h"
#include "client/shell/administration/ShopSettings.h"
#include "client/shell/administration/TraceSettings.h"
#include "client/shell/administration/Users.h"
#include "exchange/nodes/MiddlewareSettings.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Files.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QDir>
#include <QListWidget>
#include <QProcess>
#include <QPushButton>
#include <QTableView>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class AdministrationTest : public QObject
{
    Q_OBJECT

private:
    QTemporaryDir folder;
    TestShop shop;
    IniFile ini{ folder.filePath(u"Software_Set.ini"_s) };
    Session session{ shop.database(), ini };

    QString one(const QString &sql) { return shop.database().run(sql).first().text(u"value"); }
    static void open(QWidget &window)
    {
        window.resize(1160, 600);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
    }

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        session.setUser({ .id = u"admin"_s,
            .code = {},
            .name = u"系统管理员"_s,
            .loginName = u"admin"_s,
            .level = {},
            .department = {},
            .team = {},
            .isReviewer = false,
            .isAdministrator = true });
        // Two people with one name; neither has a login.
        shop.database().run(uR"(
            insert into S_Info_ZhiYuan (ZhyID, ZhyCode, ZhyName, zjm, beactive, isno_czy)
            values ('ZHY1', 'ZY1', '李明', 'lm', '是', '否'), ('ZHY2', 'ZY2', '李明', 'lm2', '是', '否'))"_s);
    }

    // The password that is kept for a node isn't shown, and goes to no other one.
    void passwordOfTheNode()
    {
        qputenv("XDG_DATA_HOME", folder.path().toUtf8());
        MiddlewareSettings kept;
        kept.IsNoConnectRemoteCloud = 1;
        kept.RootNodeId = kept.UserNodeId = u"Node1"_s;
        kept.RootNodeAddress = u"192.0.2.10"_s;
        kept.UserId = u"anna"_s;
        kept.UserPassword = u"secret"_s;
        QVERIFY(kept.write(dataFolder()));
        NodeSettings window(session);
        open(window);
        picture(&window, u"nodes"_s);
        for (const QLineEdit *const field : window.findChildren<QLineEdit *>())
            QVERIFY(field->text() != kept.UserPassword && field->text() != kept.TransferKey);
        {
            const Answer saved(u"保存成功"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(MiddlewareSettings::read(dataFolder()).UserPassword, kept.UserPassword);
        window.findChild<TextField *>(u"rootAddress"_s)->setFocus();
        type(u"198.51.100.7"_s);
        {
            const Answer refused(u"要填写密码"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(MiddlewareSettings::read(dataFolder()).RootNodeAddress, kept.RootNodeAddress);

        QVERIFY(overwriteFile(dataFolder() + u"/MEDOVAQ8.sys"_s, "torn"));
        const NodeSettings afterwards(session);
        for (const QLineEdit *const field : afterwards.findChildren<QLineEdit *>())
            QCOMPARE(field->placeholderText(), QString()); // nothing is kept any more
    }

    void thisTillBecomesATerminal()
    {
        placeServices(session);
        TFrmshouqianba_Options window(session);
        open(window);
        const auto set = [&](const QString &field, const QString &text) {
            window.findChild<TextField *>(field)->Field::setText(text);
        };
        const auto activate = [&] {
            for (QPushButton *const button : window.findChildren<QPushButton *>())
                if (button->text() == u"开始激活设备")
                    button->click();
            QTest::qWait(20);
        };
        set(u"app_id"_s, u"2026000000000001"_s);
        set(u"code"_s, u"A1"_s);
        set(u"device_id"_s, u"药店pos001"_s);
        {
            const Answer missing(u"设备位置不能为空"_s);
            activate();
        }
        set(u"remark"_s, u"大厅收款台"_s);
        {
            const Answer done(u"设备激活成功"_s);
            activate();
        }
        picture(&window, u"payment-terminal"_s);
        QCOMPARE(one(u"select shouqianba_terminal_sn || shouqianba_store_sn || shouqianba_remark as value "
                     "from S_ConfigPay_shouqianba where clientid = '%1'"_s.arg(session.clientId())),
            u"1000药店pos0013000大厅收款台"_s);
        const QString key = one(u"select shouqianba_terminal_key as value from S_ConfigPay_shouqianba "
                                "where clientid = '%1'"_s.arg(session.clientId()));
        QVERIFY(key.startsWith(u"rsa:"));
        QCOMPARE(deciphered(session, key), u"模拟"_s);

        window.findChild<QTabWidget *>()->setCurrentIndex(2);
        set(u"SecretKey"_s, u"geheim"_s);
        picture(&window, u"payment-account"_s);
        const Answer stored(u"付呗商户账号保存成功"_s);
        for (QPushButton *const button : window.findChildren<QPushButton *>())
            if (button->text() == u"保存账号")
                button->click();
        QTest::qWait(20);
        QCOMPARE(deciphered(session, one(u"select SecretKey as value from S_ConfigMobilePay"_s)), u"geheim"_s);
    }

    void theFirmIsKnownToTheTracePlatform()
    {
        shop.database().run(u"update Chain_Info_FenDian set fdID = 'FDIABC00001000'"_s); // its mark isn't WWW
        TFrmmsfx_set window(session);
        open(window);
        {
            const Answer off(u"请先启用码上放心"_s);
            press(u"Alt+G"_s);
        }
        press(u"Space"_s); // where the cursor stands
        window.findChild<TextField *>(u"ent_name"_s)->restate(u"松汀大药房"_s); // as when it is typed
        {
            const Answer missing(u"码上放心企业ID不能为空"_s);
            press(u"Alt+S"_s);
        }
        {
            const Answer invented(u"示例内容只供查看"_s);
            press(u"Alt+G"_s);
        }
        installService(u"VZ_DurUdurir"_s, [](const QString &, const TParcel &) -> TParcel {
            return { { u"msg_code"_s, u"SUCCESS"_s }, { u"ent_id"_s, u"100200300"_s }, { u"ref_ent_id"_s, u"R7"_s } };
        });
        press(u"Alt+G"_s);
        {
            const Answer saved(u"码上放心设置成功"_s);
            press(u"Alt+S"_s);
        }
        picture(&window, u"trace-settings"_s);
        QCOMPARE(one(u"select fdmch || ent_id as value from Chain_Info_FenDian where IsNo_ZongDian = '是'"_s),
            u"松汀大药房100200300"_s);
    }

    void giveAndTakeLogin()
    {
        TFrmRights_User users(session);
        open(users);
        {
            const Answer dialog(u"增加登录用户"_s, [this] {
                QWidget *const dialog = QApplication::activeModalWidget();
                type(u"lm2"_s); // the second of them
                press(u"Return"_s);
                dialog->activateWindow(); // offscreen, a closed list doesn't give the focus back
                QVERIFY(QTest::qWaitForWindowActive(dialog));
                press(u"Return"_s);
                picture(dialog, u"add-user"_s);
                type(u"lm"_s);
                press(u"Return"_s);
                type(u"one"_s);
                press(u"Tab"_s);
                type(u"two"_s);
                const Answer different(u"密码输入不一致"_s);
                press(u"Return, Return"_s); // by way of the role
                type(u"one"_s);
                press(u"Tab"_s);
                type(u"one"_s);
                press(u"Return"_s);
                {
                    const Answer missing(u"请选择角色"_s);
                    press(u"Return"_s);
                }
                dialog->findChild<ChoiceField *>(u"role"_s)->Field::setText(u"收银员"_s);
                press(u"Return"_s);
            });
            press(u"Alt+A"_s);
        }
        picture(&users, u"users"_s);
        QCOMPARE(
            one(u"select count(*) as value from S_Info_ZhiYuan where LoginName = 'lm' and ZhyID = 'ZHY2'"_s), u"1"_s);
        QCOMPARE(checkedLogin(session, u"lm"_s, u"one"_s).name, u"李明"_s);
        QCOMPARE(
            one(u"select jsName as value from S_JueSe_UserList join S_Info_JueSe using (jsID) where ZhyID = 'ZHY2'"_s),
            u"收银员"_s);
    }

    void theLastAdministratorStays()
    {
        for (const QString &removal : { u"delete from S_JueSe_UserList where jsID = 'admin'"_s,
                 u"update S_Info_ZhiYuan set isno_czy = '否' where ZhyID = 'admin'"_s,
                 u"update S_Info_ZhiYuan set beactive = '清' where ZhyID = 'admin'"_s })
            QVERIFY_THROWS_EXCEPTION(Refused, shop.database().run(removal));
        shop.database().run(u"insert into S_JueSe_UserList (jsID, ZhyID) values ('admin', 'ZHY2')"_s);
        const QString first = u"delete from S_JueSe_UserList where jsID = 'admin' and ZhyID = 'admin'"_s;
        const QString password = one(u"select pass as value from S_Info_ZhiYuan where ZhyID = 'ZHY2'"_s);
        shop.database().run(u"update S_Info_ZhiYuan set pass = '' where ZhyID = 'ZHY2'"_s); // who can't log in
        QVERIFY_THROWS_EXCEPTION(Refused, shop.database().run(first));
        shop.database().run(
            u"update S_Info_ZhiYuan set pass = :pass where ZhyID = 'ZHY2'"_s, { { u"pass"_s, password } });
        shop.database().run(u"delete from S_JueSe_UserList where jsID = 'admin' and ZhyID = 'ZHY2'"_s);
    }

    // Nobody would think of the daily close any more.
    void salesStillWait()
    {
        session.changeSetting(u"零售控制"_s, u"零售收款后直接减库存"_s, u"否"_s);
        shop.database().run(u"insert into pos_mast (lshh) values ('W1')"_s);
        ShopSettings settings(session);
        open(settings);
        press(u"Alt+F"_s);
        type(u"零售收款后直接减库存"_s);
        {
            const Answer told(u"还有 1 张以前收款的小票没有减库存"_s);
            const Answer choice(u"修改设置"_s, [] {
                QApplication::activeModalWidget()->findChild<ChoiceField *>()->Field::setText(u"是"_s);
                press(u"Return"_s);
            });
            press(u"Alt+E"_s);
            QTest::qWait(0);
        }
        shop.database().run(u"delete from pos_mast"_s);
    }

    void settingsOfTheShop()
    {
        ShopSettings settings(session);
        open(settings);
        type(u""_s);
        press(u"Alt+F"_s);
        type(u"启用商品打折"_s);
        picture(&settings, u"shop-settings"_s);
        const Answer choice(u"修改设置"_s, [] {
            QApplication::activeModalWidget()->findChild<ChoiceField *>()->Field::setText(u"是"_s);
            press(u"Return"_s);
        });
        press(u"Alt+E"_s);
        QVERIFY(session.isOn(u"零售控制"_s, u"启用商品打折"_s));

        press(u"Alt+F, Ctrl+A"_s);
        type(u"采购收货单 只提取已审核单据"_s); // of one kind of document
        {
            const Answer orders(u"修改设置"_s, [] {
                QApplication::activeModalWidget()->findChild<ChoiceField *>()->Field::setText(u"是"_s);
                press(u"Return"_s);
            });
            press(u"Alt+E"_s);
        }
        QCOMPARE(one(u"select djlx as value from dj_gsetup where shezhibs = 'TIQSHKPD' and shurz = '是'"_s), u"111"_s);

        press(u"Alt+F, Ctrl+A"_s);
        type(u"缺省税率"_s);
        const Answer refusal(u"缺省税率不能是 0.13"_s);
        const Answer number(u"修改设置"_s, [] {
            type(u"0.13"_s);
            press(u"Return"_s);
            type(u"9"_s); // over what was refused
            press(u"Return"_s);
        });
        press(u"Alt+E"_s);
        QCOMPARE(session.numberSetting(u"进销管理"_s, u"缺省税率"_s), 9.0);
        {
            press(u"Alt+F, Ctrl+A"_s);
            type(u"图片存储路径"_s);
            const Answer missing(u"找不到文件夹 /mnt/nowhere"_s);
            const Answer path(u"修改设置"_s, [] {
                type(u"/mnt/nowhere"_s);
                press(u"Return, Esc"_s);
            });
            press(u"Alt+E"_s);
            QCOMPARE(session.setting(u"服务器图片管理"_s, u"图片存储路径"_s), QString());
            press(u"Alt+F, Ctrl+A"_s);
            type(u"缺省税率"_s);
        }
        {
            const Answer both(u"修改设置"_s, [&] {
                session.changeSetting(u"进销管理"_s, u"缺省税率"_s, u"6"_s); // by a colleague
                type(u"13"_s);
                {
                    const Answer told(u"刚被别人改为“6”"_s);
                    press(u"Return"_s);
                    QTest::qWait(10);
                }
                press(u"Return"_s);
            });
            press(u"Alt+E"_s);
        }
        QCOMPARE(session.numberSetting(u"进销管理"_s, u"缺省税率"_s), 13.0);

        const auto set = [&](const QString &name, const QString &value) {
            press(u"Alt+F, Ctrl+A"_s);
            type(name);
            const Answer dialog(u"修改设置"_s, [&] {
                type(value);
                press(u"Return"_s);
            });
            press(u"Alt+E"_s);
        };
        set(u"资料隐藏授权口令"_s, u"zm5"_s); // nobody reads it afterwards
        QVERIFY(passwordFits(session.setting(u"系统信息"_s, u"资料隐藏授权口令"_s), u"zm5"_s));
        QCOMPARE(one(u"select count(*) as value from S_Logs where UserOperation like '%zm5%'"_s), u"0"_s);
        {
            const Answer nobody(u"不在列表中"_s);
            press(u"Alt+F, Ctrl+A"_s);
            type(u"界面控制 销售员"_s);
            const Answer seller(u"修改设置"_s, [] {
                type(u"没有这人"_s);
                press(u"Return, Esc"_s);
            });
            press(u"Alt+E"_s);
        }
        set(u"查询默认开始时间"_s, u"08:00:00"_s); // of this computer
        QCOMPARE(session.ini().value(u"界面控制", u"查询默认开始时间"), u"08:00:00"_s);
    }

    void rolesAndRights()
    {
        TFrmPermissionSettings_JueSe role(session, u"JSI00000004"_s, nullptr);
        open(role);
        picture(&role, u"role"_s);

        const QString group = one(u"select qxID as value from S_JueSe_QuanXianList where jsID = 'JSI00000004'"_s);
        const QString functions = u"select string_agg(gnbh, ',' order by gnbh) as value from %1 where qxID = '%2'"_s,
                      inMenu
            = functions.arg(u"S_PermissionMenu join S_MainMenu m using (ID)"_s, group) + u" and gnbh <> ''"_s;
        TFrmPermissionSettings_CaoZuo menu(session, group, nullptr);
        open(menu);
        picture(&menu, u"group-menu"_s);
        const QString before = one(inMenu), taken = before.section(u',', 0, 0);
        shop.database().run(
            u"delete from S_QuanXian_FunctionList where gnbh = :taken"_s, { { u"taken"_s, taken } }); // by a colleague
        {
            const Answer saved(u"保存成功"_s);
            press(u"Return"_s); // as it was read
        }
        QCOMPARE(one(inMenu), before.mid(taken.size() + 1));
        QCOMPARE(one(functions.arg(u"S_QuanXian_FunctionList"_s, group)), one(inMenu));

        TFrmPermissionList_gnbh_CaoZuo operations(session, group, nullptr);
        open(operations);
        picture(&operations, u"group-operations"_s);
    }

    // Who goes from one function to the next saves once.
    void operationsOfSeveralFunctions()
    {
        const QString group = one(u"select qxID as value from S_JueSe_QuanXianList where jsID = 'JSI00000004'"_s);
        TFrmPermissionList_gnbh_CaoZuo operations(session, group, nullptr);
        open(operations);
        auto *const offered = operations.findChild<QListWidget *>();
        const QString given = u"select count(*) as value from S_PermissionList_gnbh_CaoZuo where qxID = '%1'"_s;
        int expected = one(given.arg(group)).toInt();
        operations.findChild<QTableView *>()->setFocus();
        for (int function = 0; function < 2; ++function) {
            QListWidgetItem *const first = offered->item(0);
            const bool isGiven = first->checkState() == Qt::Checked;
            first->setCheckState(isGiven ? Qt::Unchecked : Qt::Checked);
            expected += isGiven ? -1 : 1;
            press(u"Down"_s);
        }
        press(u"Down"_s); // both tills have the same operations
        one(u"alter table S_Info_CaoZuo rename to away"_s); // what nobody could see stays as it is
        {
            const Answer unanswered(QString(), u"Escape"_s);
            press(u"Down"_s);
        }
        one(u"alter table away rename to S_Info_CaoZuo"_s);
        press(u"Up"_s);
        {
            const Answer lost(u"还没有保存"_s, u"Escape"_s);
            press(u"Escape"_s);
        }
        {
            const Answer saved(u"保存成功"_s);
            press(u"Alt+D"_s);
        }
        QCOMPARE(one(given.arg(group)).toInt(), expected);
    }

    void log()
    {
        session.log(u"测试"_s, u"it's done"_s);
        TFrmSystemOperationLog log(session);
        open(log);
        picture(&log, u"log"_s);
        QCOMPARE(one(u"select UserOperation as value from S_Logs order by RowID desc limit 1"_s), u"it's done"_s);

        // The keys lead from the days to the person, who is found by his login, too.
        const auto shown = [&log] { return log.findChild<QAbstractItemView *>()->model()->rowCount(); };
        const int all = shown();
        log.findChild<QLineEdit *>(u"start_rq"_s)->setFocus();
        press(u"Return, Return"_s);
        type(u"nobody"_s);
        press(u"Return"_s);
        QCOMPARE(shown(), 0);
        press(u"Ctrl+A"_s);
        type(one(u"select LoginName as value from S_Info_ZhiYuan where ZhyID = '%1'"_s.arg(session.user().id)));
        press(u"Return"_s);
        QVERIFY(shown() > 0 && shown() <= all);
        const Answer wrongWay(u"开始日期不能晚于结束日期"_s);
        log.findChild<QLineEdit *>(u"start_rq"_s)->setFocus();
        press(u"Ctrl+A"_s);
        type(u"20980101"_s);
        press(u"Alt+A"_s);
    }

    // The file is one that the usual tools read back.
    void backup()
    {
        const QString path = backUp(shop.connection(), folder.path());
        QProcess restore;
        restore.start(u"pg_restore"_s, { u"--list"_s, path });
        QVERIFY(restore.waitForFinished());
        QVERIFY(restore.readAllStandardOutput().contains("TABLE DATA public spkfk"));

        Connection wrong = shop.connection();
        wrong.database = u"nobody's"_s;
        QVERIFY_THROWS_EXCEPTION(Refused, backUp(wrong, folder.path()));
        QVERIFY_THROWS_EXCEPTION(Refused, backUp(shop.connection(), folder.filePath(u"no such folder"_s)));
        QCOMPARE(QDir(folder.path()).entryList({ u"*.tmp"_s }), QStringList());

        TVZDataBackupForm form(session);
        open(form);
        picture(&form, u"backup"_s);
        TFrmabout about(session);
        open(about);
        picture(&about, u"about"_s);
    }
};

QTEST_MAIN(AdministrationTest)
#include "AdministrationTest.moc"
