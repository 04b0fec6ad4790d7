#include "client/shell/Login.h"
#include "client/shell/administration/About.h"
#include "client/shell/administration/Backup.h"
#include "client/shell/administration/GroupRights.h"
#include "client/shell/administration/OperationLog.h"
#include "client/shell/administration/RoleSettings.h"
#include "client/shell/administration/Users.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class AdministrationTest : public QObject
{
    Q_OBJECT

private:
    QTemporaryDir folder;
    TestShop shop;
    IniFile ini { folder.filePath(u"Software_Set.ini"_s) };
    Session session { shop.database(), ini };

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
        session.setUser({ .id = u"admin"_s, .code = {}, .name = u"系统管理员"_s, .loginName = u"admin"_s, .level = {}, .department = {}, .team = {}, .isReviewer = false, .isAdministrator = true });
        // Two people with one name; neither has a login.
        shop.database().run(uR"(
            insert into S_Info_ZhiYuan (ZhyID, ZhyCode, ZhyName, zjm, beactive, isno_czy)
            values ('ZHY1', 'ZY1', '李明', 'lm', '是', '否'), ('ZHY2', 'ZY2', '李明', 'lm2', '是', '否'))"_s);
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
                press(u"Return"_s);
                type(u"one"_s);
                press(u"Tab"_s);
                type(u"one"_s);
                press(u"Return"_s);
            });
            press(u"Alt+A"_s);
        }
        picture(&users, u"users"_s);
        QCOMPARE(one(u"select count(*) as value from S_Info_ZhiYuan where LoginName = 'lm' and ZhyID = 'ZHY2'"_s), u"1"_s);
        QCOMPARE(checkedLogin(session, u"lm"_s, u"one"_s).name, u"李明"_s);
    }

    void rolesAndRights()
    {
        TFrmPermissionSettings_JueSe role(session, u"JSI00000004"_s, nullptr);
        open(role);
        picture(&role, u"role"_s);

        const QString group = one(u"select qxID as value from S_JueSe_QuanXianList where jsID = 'JSI00000004'"_s);
        const QString menuBefore = one(u"select string_agg(ID, ',' order by ID) as value from S_PermissionMenu where qxID = '"_s + group + u'\'');
        TFrmPermissionSettings_CaoZuo menu(session, group, nullptr);
        open(menu);
        picture(&menu, u"group-menu"_s);
        {
            const Answer saved(u"保存成功"_s);
            press(u"Return"_s); // saved as it was read
        }
        QCOMPARE(one(u"select string_agg(ID, ',' order by ID) as value from S_PermissionMenu where qxID = '"_s + group + u'\''), menuBefore);

        TFrmPermissionList_gnbh_CaoZuo operations(session, group, nullptr);
        open(operations);
        picture(&operations, u"group-operations"_s);
    }

    void log()
    {
        session.log(u"测试"_s, u"it's done"_s);
        TFrmSystemOperationLog log(session);
        open(log);
        picture(&log, u"log"_s);
        QCOMPARE(one(u"select UserOperation as value from S_Logs order by RowID desc limit 1"_s), u"it's done"_s);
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
