#include "platform/data/Errors.h"
#include "platform/data/FileLock.h"
#include "platform/data/Files.h"

#include <QTemporaryDir>
#include <QtTest>
#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

// As long as it lives, no file can grow beyond so many bytes.
struct FullDisk
{
    explicit FullDisk(rlim_t left)
    {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit now{ left, before.rlim_max };
        setrlimit(RLIMIT_FSIZE, &now);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
    rlimit before{};
};

} // namespace

class WholeFileTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;

private slots:
    void wholeOrNotAtAll()
    {
        const QString path = folder.filePath(u"a.ini"_s);
        QVERIFY(writeFile(path, "old"));
        for (const int left : { 0, 2 }) {
            const FullDisk disk{ rlim_t(left) };
            QVERIFY_EXCEPTION_THROWN(saveFile(path, "newer"), Refused);
            QCOMPARE(readFile(path), "old"_ba);
        }
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files), QStringList(u"a.ini"_s));
    }

    void aPipeIsNoFile()
    {
        const QString path = folder.filePath(u"pipe"_s);
        QCOMPARE(mkfifo(path.toLocal8Bit().constData(), 0600), 0);
        QCOMPARE(readFile(path), std::nullopt);
    }

    // Whatever a crash has left there keeps nobody out.
    void lockedByTheLiving()
    {
        const QString path = folder.filePath(u"a.lock"_s);
        QVERIFY(writeFile(path, "1\nsomebody\nelsewhere\n"));
        std::optional<FileLock> first(path);
        FileLock second(path);
        QVERIFY(first->take() && !second.take());
        first.reset();
        QVERIFY(second.take());
        QVERIFY(FileLock(u"/nowhere/a.lock"_s).take());
    }
};

QTEST_GUILESS_MAIN(WholeFileTest)
#include "WholeFileTest.moc"
