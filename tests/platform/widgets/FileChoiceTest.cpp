#include "platform/widgets/FileChoice.h"

#include "platform/widgets/Look.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QFileDialog>
#include <QListView>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class FileChoiceTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }

    // The folder of the database stands beside the templates.
    void deletesNothing_data()
    {
        QTest::addColumn<int>("which");
        QTest::newRow("open") << 0;
        QTest::newRow("save") << 1;
        QTest::newRow("folder") << 2;
    }
    void deletesNothing()
    {
        QFETCH(const int, which);
        const QTemporaryDir home;
        QDir(home.path()).mkpath(u"server/data"_s);
        Answer sure(u"删除"_s, u"Alt+Y"_s);
        sure.mustBeAsked = false;
        const Answer chooser(u"选择"_s, [&] {
            auto *const dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            dialog->setDirectory(home.path());
            dialog->setViewMode(QFileDialog::List);
            auto *const files = dialog->findChild<QListView *>(u"listView"_s);
            QVERIFY(QTest::qWaitFor([&] { return files->model()->rowCount(files->rootIndex()) == 1; }));
            files->setFocus();
            files->setCurrentIndex(files->model()->index(0, 0, files->rootIndex()));
            press(u"Del"_s);
            QTest::qWait(50);
            dialog->close();
        });
        which == 0       ? askFileIn(nullptr, u"选择文件"_s, home.path(), {})
            : which == 1 ? askFileToSave(nullptr, u"选择文件"_s, {}, {})
                         : askFolder(nullptr, u"选择文件夹"_s, home.path());
        QVERIFY(QFile::exists(home.filePath(u"server/data"_s)));
    }

    // A name that begins like another one's.
    void takesWhatIsTyped()
    {
        const QTemporaryDir home;
        for (const QString &name : { u"f"_s, u"full"_s, u"a"_s, u"ab"_s }) {
            QFile file(home.filePath(name));
            QVERIFY(name.startsWith(u'f') ? QDir().mkdir(file.fileName()) : file.open(QFile::WriteOnly));
        }
        const auto typed = [&](const QString &name, int wait) {
            return [=, path = home.filePath(name)] {
                type(path);
                QTest::qWait(wait);
                press(u"Return"_s);
            };
        };
        for (const int wait : { 0, 10, 30, 60, 100 }) {
            const Answer folder(u"选择文件夹"_s, typed(u"full"_s, wait)), file(u"选择文件"_s, typed(u"ab"_s, wait));
            QCOMPARE(askFolder(nullptr, u"选择文件夹"_s, home.path()), home.filePath(u"full"_s));
            QCOMPARE(askFileIn(nullptr, u"选择文件"_s, home.path(), {}), home.filePath(u"ab"_s));
        }
    }

    // As the certificate of an article is called: people take it along on a stick.
    void proposesWhatAnyDiskTakes()
    {
        const Answer saved(u"保存文件路径"_s);
        const QString file = askFileToSave(nullptr, u"保存文件路径"_s, u"片剂 0.25g*24片/盒"_s, u"图片 (*.jpg)"_s);
        QCOMPARE(QFileInfo(file).fileName(), u"片剂 0.25g-24片-盒.jpg"_s);
    }
};

QTEST_MAIN(FileChoiceTest)
#include "FileChoiceTest.moc"
