#include "client/shell/Services.h"

#include "client/shell/CashDrawer.h"
#include "client/shell/Secrets.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "shared/parcel/Files.h"
#include "tests/support/TestShop.h"

#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class ServicesTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    QTemporaryDir folder;

private slots:
    void aMissingServiceSaysSo()
    {
        const TParcel reply = callService(u"NoSuchService"_s, u"UDI_NetTest"_s, {});
        QCOMPARE(reply.text(u"msg_code"), QString());
        QVERIFY(reply.text(u"msg_info").contains(u"NoSuchService"_s));
    }

    void aLibraryAnswers()
    {
        for (int again = 0; again < 2; ++again) {
            const TParcel reply = callService(u"EchoService"_s, u"hello "_s, { { u"said"_s, u"你好"_s } });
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

    void getsTheTokenOfDevices()
    {
        const QString replies
            = u"{ UDI_Get_Token: [ { when: { appid: 42, URL: udi }, reply: { msg_code: 1, token: abc } },"
              "{ reply: { msg_code: 0, msg_info: 帐号不对 } } ] }"_s;
        QVERIFY(writeFile(folder.filePath(u"replies.json"_s), replies.toUtf8()));
        installService(u"PartnerGate"_s, recordedService(folder.filePath(u"replies.json"_s)));
        try {
            Get_Token(session);
            QFAIL("a refusal was expected");
        } catch (const Refused &refused) {
            QCOMPARE(refused.text, u"获取Token失败！帐号不对"_s);
        }
        storeSecretSetting(session, u"器械UDI"_s, u"appID"_s, u"42"_s);
        shop.database().run(u"update S_ConfigList set ChildItemInputValue = 'udi' "
                            "where ChildItemName = '器械UDIToken地址'"_s);
        session.readSettings();
        Get_Token(session);
        QCOMPARE(session.udiToken(), u"abc"_s);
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
