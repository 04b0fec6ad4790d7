#include "platform/data/IniFile.h"
#include "platform/data/Errors.h"

#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

class IniFileTest : public QObject
{
    Q_OBJECT

private slots:
    void changesOnlyWhatItIsTold_data();
    void changesOnlyWhatItIsTold();
    void keepsWhatWasWrittenMeanwhile();
    void readsNamesInAnyCaseAndWholeValues();
    void whatItCannotSaveDoesNotCount();
};

void IniFileTest::changesOnlyWhatItIsTold_data()
{
    QTest::addColumn<QByteArray>("before");
    QTest::addColumn<QByteArray>("after");

    QTest::newRow("no file") << QByteArray() << "[数据库登录]\r\nservername=总店,1\r\n"_ba;
    QTest::newRow("utf-8") << "; 说明\n[A]\nx=1\n\n[数据库登录]\nusername = 王\nServerName=旧\n\n[B]\n"_ba
                           << "; 说明\n[A]\nx=1\n\n[数据库登录]\nusername = 王\nservername=总店,1\n\n[B]\n"_ba;
    QTest::newRow("mixed line ends") << "[A]\r\nx=1\n[数据库登录]\nservername=旧\n"_ba
                                     << "[A]\r\nx=1\r\n[数据库登录]\r\nservername=总店,1\r\n"_ba;
    QTest::newRow("mark") << "\xEF\xBB\xBF[数据库登录]\r\n"_ba
                          << "\xEF\xBB\xBF[数据库登录]\r\nservername=总店,1\r\n"_ba;
    QTest::newRow("gbk, key missing")
        << "[\xCA\xFD\xBE\xDD\xBF\xE2\xB5\xC7\xC2\xBC]\r\na=\xCD\xF5\r\n\r\n[B]"_ba
        << "[\xCA\xFD\xBE\xDD\xBF\xE2\xB5\xC7\xC2\xBC]\r\na=\xCD\xF5\r\nservername=\xD7\xDC\xB5\xEA,1\r\n\r\n[B]\r\n"_ba;
}

void IniFileTest::changesOnlyWhatItIsTold()
{
    QFETCH(QByteArray, before);
    QFETCH(QByteArray, after);
    QTemporaryDir folder;
    QFile file(folder.filePath(u"设置.ini"_s));
    if (!before.isNull())
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write(before) >= 0);
    file.close();

    IniFile ini(file.fileName());
    ini.set(u"数据库登录"_s, u"servername"_s, u"总店,1"_s);
    ini.save();
    QVERIFY(file.open(QIODevice::ReadOnly));
    QCOMPARE(file.readAll(), after);
    QCOMPARE(IniFile(file.fileName()).value(u"数据库登录", u"SERVERNAME"), u"总店,1"_s);
}

void IniFileTest::keepsWhatWasWrittenMeanwhile()
{
    QTemporaryDir folder;
    const QString path = folder.filePath(u"a.ini"_s);
    IniFile ini(path), other(path);
    ini.set(u"A"_s, u"x"_s, u"1"_s);
    ini.save();
    other.set(u"A"_s, u"y"_s, u"2"_s);
    other.save();
    ini.set(u"A"_s, u"z"_s, u"3"_s);
    ini.save();
    const IniFile now(path);
    QCOMPARE(now.value(u"A", u"x") + now.value(u"A", u"y") + now.value(u"A", u"z"), u"123"_s);
}

void IniFileTest::readsNamesInAnyCaseAndWholeValues()
{
    QTemporaryDir folder;
    QFile file(folder.filePath(u"a.ini"_s));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write("x=outside\n[ One ]\n;x=comment\nB = a=b, c ;d \nno value\nA=\nb=second\n[Two]\nx=2\n");
    file.close();

    const IniFile ini(file.fileName());
    QCOMPARE(ini.value(u"one", u"b"), u"a=b, c ;d"_s);
    QCOMPARE(ini.value(u"one", u"x", u"none"_s), u"none"_s);
    QCOMPARE(ini.value(u"one", u"a", u"none"_s), QString());
    QCOMPARE(ini.value(u"TWO", u"X"), u"2"_s);
    QStringList keys;
    for (const Values::Value &each : ini.section(u"one"))
        keys += each.name;
    QCOMPARE(keys, (QStringList{ u"B"_s, u"A"_s }));
}

void IniFileTest::whatItCannotSaveDoesNotCount()
{
    IniFile ini(u"/proc/version"_s); // which nobody can write
    ini.set(u"A"_s, u"x"_s, u"1"_s);
    QVERIFY_EXCEPTION_THROWN(ini.save(), Refused);
    QCOMPARE(ini.value(u"A", u"x", u"as before"_s), u"as before"_s);
}

QTEST_GUILESS_MAIN(IniFileTest)
#include "IniFileTest.moc"
