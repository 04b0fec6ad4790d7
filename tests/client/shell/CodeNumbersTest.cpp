#include "client/shell/CodeNumbers.h"

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QTest>

using namespace Qt::StringLiterals;

class CodeNumbersTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

    void addDepartment(const QString &code, const QString &active = u"是"_s)
    {
        shop.database().run(u"insert into bmdoc (bmid, bmbh, bm, beactive) values (:code, :code, :code, :active)"_s,
            { { u"code"_s, code }, { u"active"_s, active } });
    }

private slots:
    void countsUp_data()
    {
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("sameLength");
        QTest::addColumn<QString>("longer");
        QTest::newRow("carry") << u"A019"_s << u"A020"_s << u"A020"_s;
        QTest::newRow("letters between") << u"1A9"_s << u"2A0"_s << u""_s;
        QTest::newRow("full") << u"0999"_s << u"1000"_s << u"1000"_s;
        QTest::newRow("used up") << u"a999"_s << u"refused"_s << u"A1000"_s;
        QTest::newRow("one digit") << u"9"_s << u"refused"_s << u"10"_s;
        QTest::newRow("no digit") << u"ABC"_s << u"refused"_s << u"ABC1"_s;
        QTest::newRow("long") << u"12345678901234567899"_s << u"12345678901234567900"_s << u"12345678901234567900"_s;
        QTest::newRow("small letters") << u"hyk0099"_s << u"hyk0100"_s << u"HYK0100"_s;
    }
    void countsUp()
    {
        QFETCH(QString, code);
        QString next = u"refused"_s;
        try {
            next = IncrementTrailingNumber(code);
        } catch (const Refused &) {
        }
        QTEST(next, "sameLength");
        QTEST(NextCodeNumber(code), "longer");
    }

    void startsFromUsualCode()
    {
        const Answer told(u"编号不能为空，启用默认编号，根据需要自己修改！"_s);
        QCOMPARE(NextCodeNumber(u" "_s), u"BH0002"_s);
    }

    void followsTheRule()
    {
        shop.database().run(u"truncate bmdoc"_s);
        QCOMPARE(nextCode(session, u"bmdoc"_s), u"BM001"_s);
        addDepartment(u"BM008"_s);
        addDepartment(u"BM0100"_s); // of another length
        addDepartment(u"BMxxx"_s);
        addDepartment(u"ZZ777"_s);
        addDepartment(u"BM900"_s, u"清"_s);
        QCOMPARE(nextCode(session, u"bmdoc"_s), u"BM009"_s);
        addDepartment(u"BM009"_s, u"清"_s);
        QCOMPARE(nextCode(session, u"bmdoc"_s), u"BM010"_s); // a deleted row keeps its code
        QCOMPARE(nextCode(session, u"bmdoc"_s, u"07"_s), u"07001"_s); // of a class
        QCOMPARE(nextCode(session, u"S_Info_ZhiYuan"_s, u"TT"_s), u"TTWWW0001"_s); // with the branch

        addDepartment(u"BM999"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, nextCode(session, u"bmdoc"_s));
        QVERIFY_THROWS_EXCEPTION(Refused, nextCode(session, u"no table"_s));
    }

    void workstationsNeverGetTheSame()
    {
        Database other(shop.connection());
        Session second(other, ini);
        const QString first = nextCode(session, u"mchk"_s, u"Q"_s);
        QCOMPARE(first, u"Q0001"_s);
        QCOMPARE(nextCode(second, u"mchk"_s, u"Q"_s), u"Q0002"_s);
        QCOMPARE(nextCode(session, u"mchk"_s, u"Q"_s), u"Q0001"_s); // not stored, so still free
        QCOMPARE(nextCode(second, u"mchk"_s, u"Q"_s), u"Q0002"_s);
    }
};

QTEST_MAIN(CodeNumbersTest)
#include "CodeNumbersTest.moc"
