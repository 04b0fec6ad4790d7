#include "platform/devices/Port.h"
#include "platform/data/Errors.h"

#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <fcntl.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

class PortTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;

    QByteArray contents(const QString &name) const
    {
        QFile file(folder.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : "nothing";
    }

private slots:
    void writesFiles()
    {
        const QString port = folder.filePath(u"receipt.prn"_s);
        sendTo(port, "a longer text than the next");
        sendTo(port, QByteArray("\x1b\x70\x00\x3c\xff", 5));
        QCOMPARE(contents(u"receipt.prn"_s), QByteArray("\x1b\x70\x00\x3c\xff", 5));
    }

    // A terminal pair stands in for a cable.
    void writesSerialLinesAtTheirSpeed()
    {
        const int display = posix_openpt(O_RDWR | O_NOCTTY);
        QVERIFY(display >= 0 && grantpt(display) == 0 && unlockpt(display) == 0);
        const QString port = QString::fromLocal8Bit(ptsname(display));
        sendTo(port, "\x0c", displayBaud);
        sendTo(port, "\x1bQA12.50\r", displayBaud);
        char text[20] = {};
        for (ssize_t got = 0; got < 10;)
            got += read(display, text + got, sizeof text - size_t(got));
        QCOMPARE(text, "\x0c\x1bQA12.50\r");
        termios settings;
        QCOMPARE(tcgetattr(display, &settings), 0);
        QCOMPARE(cfgetospeed(&settings), speed_t(B2400));
    }

    // Stands in for the system's own command, which puts a job into the queue.
    void sendsRawJobsToPrinters()
    {
        QFile lp(folder.filePath(u"lp"_s));
        QVERIFY(lp.open(QIODevice::WriteOnly));
        lp.write("#!/bin/sh\necho \"$@\" > " + folder.path().toLocal8Bit() + "/arguments\ncat > "
            + folder.path().toLocal8Bit() + "/job\n[ \"$4\" != gone ]\n");
        lp.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        lp.close();
        const QByteArray path = qgetenv("PATH");
        qputenv("PATH", folder.path().toLocal8Bit() + ':' + path);
        const auto restored = qScopeGuard([&] { qputenv("PATH", path); });

        sendTo(u"小票打印机"_s, QByteArray("\x1b@\0x", 4));
        QCOMPARE(contents(u"arguments"_s), "-o raw -d 小票打印机\n");
        QCOMPARE(contents(u"job"_s), QByteArray("\x1b@\0x", 4));
        sendToPrinter({}, "x");
        QCOMPARE(contents(u"arguments"_s), "-o raw\n");
        QVERIFY_THROWS_EXCEPTION(Refused, sendTo(u"gone"_s, "x"));
    }

    void neverWaitsLong_data()
    {
        QTest::addColumn<QString>("port");
        QTest::addColumn<QString>("message");
        const QString pipe = folder.filePath(u"full"_s);
        QCOMPARE(mkfifo(pipe.toLocal8Bit(), 0600), 0);
        QTest::newRow("no parallel port") << u"LPT9"_s << u"没有找到设备“LPT9”"_s;
        QTest::newRow("no serial port") << u"COM77:"_s << u"没有找到设备“COM77:”"_s;
        QTest::newRow("no folder") << u"/nowhere/x.txt"_s << u"没有找到设备"_s;
        QTest::newRow("nothing set") << u" "_s << u"还没有设置"_s;
        QTest::newRow("takes nothing more") << pipe << u"没有响应"_s;
    }

    void neverWaitsLong()
    {
        QFETCH(QString, port);
        QFETCH(QString, message);
        const int reader = open(port.toLocal8Bit(), O_RDONLY | O_NONBLOCK);
        const auto closed = qScopeGuard([reader] { close(reader); });
        QElapsedTimer watch;
        watch.start();
        try {
            sendTo(port, QByteArray(1'000'000, 'x'));
            QFAIL("taken without a word");
        } catch (const Refused &refused) {
            QVERIFY2(refused.text.contains(message), qPrintable(refused.text));
        }
        QVERIFY(watch.elapsed() < 10'000);
    }
};

QTEST_GUILESS_MAIN(PortTest)
#include "PortTest.moc"
