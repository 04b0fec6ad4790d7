#include "client/shell/Services.h"

#include "client/shell/CashDrawer.h"
#include "client/shell/DeviceDatabase.h"
#include "client/shell/Secrets.h"
#include "client/shell/Session.h"
#include "client/shell/Speech.h"
#include "client/shell/WebService.h"
#include "platform/data/Files.h"
#include "platform/data/IniFile.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"
#include "tests/support/WebStandIn.h"

#include <QTemporaryDir>
#include <QTest>
#include <QWidget>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

class ServicesTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    QTemporaryDir folder;
    QWidget window;

private slots:
    void initTestCase()
    {
        qputenv("XDG_DATA_HOME", folder.path().toUtf8());
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
    }

    void aMissingServiceSaysSo()
    {
        const TParcel reply = askService(nullptr, { u"NoSuchService"_s, u"UDI_NetTest"_s });
        QCOMPARE(reply.text(u"msg_code"), QString());
        QVERIFY(reply.text(u"msg_info").contains(u"NoSuchService"_s));
    }

    void aLibraryAnswers()
    {
        for (int again = 0; again < 2; ++again) {
            const TParcel reply = askService(nullptr, { u"EchoService"_s, u"hello "_s, { { u"said"_s, u"你好"_s } } });
            QCOMPARE(reply.text(u"msg_code"), u"1"_s);
            QCOMPARE(reply.text(u"msg_info"), u"hello 你好"_s);
        }
    }

    void secretsAreStoredEnciphered()
    {
        const QString section = u"器械UDI"_s;
        storeSecretSetting(session, section, u"appID"_s, u"药店-42"_s);
        QVERIFY(session.setting(section, u"appID"_s).startsWith(u"rsa:"_s));
        QCOMPARE(secretSetting(Session(shop.database(), ini), section, u"appID"_s), u"药店-42"_s);
        storeSecretSetting(session, section, u"appID"_s, {});
        QCOMPARE(secretSetting(session, section, u"appID"_s), QString());
    }

    // A workstation that knows the password of the shop's server reads what another one has stored.
    void secretsAreShared()
    {
        const QString section = u"器械UDI"_s;
        const auto read = [&](const QString &workstation, const QString &password, const QString &stores = {}) {
            QDir(folder.path()).mkpath(workstation);
            qputenv("XDG_DATA_HOME", folder.filePath(workstation).toUtf8());
            const auto back = qScopeGuard([this] { qputenv("XDG_DATA_HOME", folder.path().toUtf8()); });
            Connection connection = shop.connection();
            connection.password = password;
            Database database(connection);
            Session there(database, ini);
            if (!stores.isEmpty())
                storeSecretSetting(there, section, u"appID"_s, stores);
            return secretSetting(there, section, u"appID"_s);
        };
        const QString anew
            = u"delete from S_ConfigList where ChildItemInputValue like 'rsa:%' or ChildItemName = '设置密钥'"_s;
        shop.database().run(anew);
        QCOMPARE(read(u"first"_s, u"p1"_s, u"42"_s), u"42"_s);
        QCOMPARE(read(u"second"_s, u"p1"_s), u"42"_s);
        QVERIFY_EXCEPTION_THROWN(read(u"stranger"_s, u"p2"_s), Refused);
        QVERIFY_EXCEPTION_THROWN(read(u"stranger"_s, u"p2"_s, u"43"_s), Refused);
        QCOMPARE(read(u"second"_s, u"p2"_s, u"44"_s), u"44"_s); // the password has changed
        QCOMPARE(read(u"stranger"_s, u"p2"_s), u"44"_s);
        shop.database().run(anew);
    }

    void getsTheTokenOfDevices()
    {
        const QString replies
            = u"{ UDI_Get_Token: [ { when: { appid: 42, URL: udi }, reply: { msg_code: 1, token: abc } },"
              "{ reply: { msg_code: 0, msg_info: 帐号不对 } } ],"
              "UDI_D003: [ { when: { accessToken: abc }, reply: { msg_code: 1, spmch: 注射器 } },"
              "{ when: { accessToken: old }, reply: { msg_code: 0, msg_info: 令牌过期 } },"
              "{ reply: { msg_code: 300 } } ] }"_s;
        QVERIFY(writeFile(folder.filePath(u"replies.json"_s), replies.toUtf8()));
        placeService(u"PartnerGate"_s, folder.filePath(u"replies.json"_s));
        {
            bool isRead = false;
            const Answer refused(u"获取Token失败！帐号不对"_s, [&] {
                isRead = true;
                press(u"Return"_s);
            });
            Get_Token(&window, session);
            QTRY_VERIFY(isRead);
        }
        storeSecretSetting(session, u"器械UDI"_s, u"appID"_s, u"42"_s);
        shop.database().run(u"update S_ConfigList set ChildItemInputValue = 'udi' "
                            "where ChildItemName = '器械UDIToken地址'"_s);
        Get_Token(&window, session);
        QTRY_COMPARE(session.udiToken(), u"abc"_s);
        session.setUdiToken(u"old"_s); // a refused one is replaced
        QCOMPARE(askDeviceDatabase(&window, session, u"1"_s).text(u"spmch"), u"注射器"_s);
        shop.database().run(
            u"update S_ConfigList set ChildItemInputValue = '是' where ChildItemName = '启用器械UDI'"_s);
        QTRY_COMPARE(session.udiToken(), QString());
        QCOMPARE(askDeviceDatabase(&window, session, u"1"_s).text(u"spmch"), u"注射器"_s);
    }

    // Who hangs keeps nobody: the next question is answered meanwhile, and what comes too late isn't heard.
    void aSlowAnswer()
    {
        const QString replies = uR"({ "same": "client_sn",
            "pay": [ { "when": { "code": "*6" }, "after": 400, "reply": { "msg_code": "late" } } ],
            "query": [ { "times": 1, "reply": { "msg_code": "wait" } }, { "when": { "code": "?*" }, "reply": { "msg_code": "{code}" } } ] })"_s;
        const QString file = folder.filePath(u"payments.json"_s);
        QVERIFY(writeFile(file, replies.toUtf8()));
        placeService(u"VZ_PayNew"_s, file);
        QVERIFY(!simulationNote(u"VZ_PayNew"_s).isEmpty());
        QStringList heard;
        const auto hear = [&](const TParcel &reply) { heard += reply.text(u"msg_code"); };
        const TParcel order{ { u"client_sn"_s, u"1"_s } };
        callService(&window,
            { u"VZ_PayNew"_s, u"pay"_s, { { u"client_sn"_s, u"1"_s }, { u"code"_s, u"16"_s } }, {}, 200ms }, hear);
        QTest::qWait(50);
        callService(&window, { u"VZ_PayNew"_s, u"query"_s, order }, hear);
        QTest::qWait(500);
        QCOMPARE(heard, (QStringList{ u"wait"_s, QString() }));
        placeService(u"VZ_PayNew"_s, file); // the next run finds the payment
        QCOMPARE(askService(&window, { u"VZ_PayNew"_s, u"query"_s, order }).text(u"msg_code"), u"16"_s);
        {
            QWidget closed;
            callService(&closed, { u"VZ_PayNew"_s, u"query"_s, order }, hear);
        }
        QTest::qWait(50);
        QCOMPARE(heard.size(), 2);
    }

    void anAnswerWithoutEnd()
    {
        WebStandIn web;
        web.answer = [](const QString &, const QJsonObject &) { return QByteArray(50'000'000, ' ') + "{}"; };
        QVERIFY(!askWeb(web.address() + u"/x"_s, {}).problem.isEmpty());
    }

    // The sound is a file that the service has made; nobody else takes it away.
    void speech()
    {
        const QString sound = folder.filePath(u"sound.mp3"_s);
        QVERIFY(writeFile(sound, "no sound"));
        installService(u"VZ_LMYUN"_s, [sound](const QString &, const TParcel &request) -> TParcel {
            const bool isKnown = request.text(u"Text") == u"请输入密码";
            return { { u"result_message"_s, isKnown ? u"成功"_s : QString() }, { u"result_FilePathName"_s, sound } };
        });
        const QString player = folder.filePath(u"mpg123"_s); // this machine may have no sound
        QVERIFY(writeFile(player, "#!/bin/sh\n"));
        QVERIFY(QFile::setPermissions(player, QFile::ReadOwner | QFile::ExeOwner));
        const QByteArray path = qgetenv("PATH");
        qputenv("PATH", folder.path().toUtf8() + ':' + path);
        const auto back = qScopeGuard([path] { qputenv("PATH", path); });
        int failed = 0;
        speak(&window, u"别的"_s, [&] { ++failed; });
        QTRY_COMPARE(failed, 1);
        const auto touch = [&](const QDateTime &time) {
            QFile file(sound);
            return file.open(QFile::Append) && file.setFileTime(time, QFile::FileModificationTime);
        };
        QVERIFY(touch(QDateTime::currentDateTime().addDays(-1))); // a song of hers
        speak(&window, u"请输入密码"_s, [&] { ++failed; });
        QTRY_COMPARE(failed, 2);
        QVERIFY(QFile::exists(sound));
        QVERIFY(touch(QDateTime::currentDateTime()));
        speak(&window, u"请输入密码"_s, [&] { ++failed; });
        QTRY_VERIFY(!QFile::exists(sound));
        QCOMPARE(failed, 2);
    }

    void aNewShopTriesWithoutAccounts()
    {
        placeServices(session);
        QCOMPARE(askTracePlatform(&window, u"getentinfo"_s, { { u"ent_name"_s, u"松汀医药"_s } }).text(u"ent_id"),
            u"100200300"_s);
        QVERIFY_EXCEPTION_THROWN(askTracePlatform(&window, u"getentinfo"_s, { { u"ent_name"_s, {} } }), Refused);
    }

    void opensDrawers()
    {
        const QString port = folder.filePath(u"drawer"_s);
        OpenCashDrawerPort(port);
        QCOMPARE(readFile(port)->toHex(), "1b70003cff");
        OpenCashDrawerByPrinter(); // there is no printer here: silent
    }

    void failuresOfSavingAreKept()
    {
        session.WriteErrorMessage(u"g1"_s, u"JHA00000001"_s, u"it's full"_s, u"保存"_s);
        const Rows rows = shop.database().run(u"select * from ErrorMessage"_s);
        QCOMPARE(rows.first().text(u"ErrorMessage"), u"it's full"_s);
        QCOMPARE(rows.first().text(u"rq"), session.today());
        shop.database().run(u"drop table ErrorMessage"_s);
        session.WriteErrorMessage({}, {}, {}, {}); // never stops the work
    }
};

QTEST_MAIN(ServicesTest)
#include "ServicesTest.moc"
