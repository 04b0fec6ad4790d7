#include "client/files/Files.h"
#include "client/files/FileStore.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QDir>
#include <QImage>
#include <QLineEdit>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class FilesTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    QTemporaryDir folder;

    QString file(const QString &name, const QByteArray &content)
    {
        QFile file(folder.filePath(name));
        if (file.open(QIODevice::WriteOnly))
            file.write(content);
        return file.fileName();
    }

    void keepIn(const QString &name)
    {
        QDir(folder.path()).mkdir(name);
        session.changeSetting(u"服务器图片管理"_s, u"图片存储路径"_s, folder.filePath(name));
    }

private slots:
    void initTestCase()
    {
        QStandardPaths::setTestModeEnabled(true);
        applyLook(*qApp);
    }

    // In the database, and as soon as the settings name a folder, there; what was kept before is still found.
    void keptAndFound()
    {
        const QString scan = file(u"scan.PDF"_s, "a licence");
        const QString first = storeFile(session, scan);
        QCOMPARE(storedFile(session, first), QByteArray("a licence"));

        keepIn(u"before"_s);
        const QString second = storeFile(session, scan);
        QVERIFY(second.startsWith(folder.filePath(u"before/file/"_s)) && QFile::exists(second));
        keepIn(u"shared"_s);
        const QString third = storeFile(session, scan);
        for (const QString &each : { first, second, third })
            QCOMPARE(storedFile(session, each), QByteArray("a licence"));
        QDir(folder.path()).rename(u"before/file"_s, u"shared/moved"_s); // by somebody who tidies up
        QVERIFY_THROWS_EXCEPTION(Refused, storedFile(session, second));
        QFile::rename(folder.filePath(u"shared/moved/"_s + QFileInfo(second).fileName()),
            folder.filePath(u"shared/file/"_s + QFileInfo(second).fileName()));
        QCOMPARE(storedFile(session, second), QByteArray("a licence"));
        removeFile(session, second);
        QVERIFY_THROWS_EXCEPTION(Refused, storedFile(session, second));

        for (const QString &outside : { scan, folder.filePath(u"shared/file/../../scan.PDF"_s), u"../../scan.PDF"_s }) {
            QVERIFY_THROWS_EXCEPTION(Refused, storedFile(session, outside));
            removeFile(session, outside);
            QVERIFY(QFile::exists(scan));
        }
        QDir(folder.filePath(u"shared"_s)).removeRecursively();
        QVERIFY_THROWS_EXCEPTION(Refused, storeFile(session, scan)); // the network is away
        session.changeSetting(u"服务器图片管理"_s, u"图片存储路径"_s, {});
    }

    void refused()
    {
        QVERIFY_THROWS_EXCEPTION(Refused, storeFile(session, file(u"setup.exe"_s, "MZ")));
        QVERIFY_THROWS_EXCEPTION(Refused, storeFile(session, file(u"noend"_s, "")));
        QVERIFY_THROWS_EXCEPTION(Refused, storeFile(session, file(u"large.jpg"_s, QByteArray(21 * 1024 * 1024, ' '))));
        QVERIFY_THROWS_EXCEPTION(Refused, storeFile(session, file(u"half.jpg"_s, "\xff\xd8\xff\xe0 copied in part")));
        QVERIFY_THROWS_EXCEPTION(Refused, openFile("root"_ba, u"/etc/passwd"_s, {}));
    }

    void shown()
    {
        QImage licence(300, 400, QImage::Format_RGB32);
        licence.fill(Qt::darkCyan);
        licence.save(folder.filePath(u"licence.png"_s));
        shop.database().run(
            u"insert into S_InfoFileLibrary (RowGuid, ObjectID, ObjectName, CertificateName, InfoFileName) "
            "values ('1', 'DWI1', '和润制药', '营业执照', :file)"_s,
            { { u"file"_s, storeFile(session, folder.filePath(u"licence.png"_s)) } });
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const Answer seen(u"单位证照图片管理"_s, [this] {
            picture(QApplication::activeModalWidget(), u"files"_s);
            {
                const Answer sure(u"确定要删除吗？"_s, u"Tab, Return"_s);
                press(u"Alt+D"_s);
                QTest::qWait(200); // the button shows that it was pressed
            }
            QCOMPARE(shop.database().run(u"select from S_InfoFileLibrary"_s).count(), 0);
            press(u"Esc"_s);
        });
        showFiles(&window, session, { FiledObject::Partner, u"DWI1"_s, u"和润制药"_s });

        shop.database().run(u"insert into S_PictureLibrary_File (ObjectID, ObjectName, CertificateName, PictureName) "
                            "values ('JHA1', '采购入库单', '随货同行单', :file)"_s,
            { { u"file"_s, storeFile(session, folder.filePath(u"licence.png"_s)) } });
        const Answer printed(u"单据业务文件管理"_s, [] {
            const Answer preview(u"打印预览"_s, [] {
                picture(QApplication::activeModalWidget(), u"files-print"_s);
                press(u"Alt+Q"_s);
            });
            press(u"Alt+P"_s);
            QTest::qWait(200);
            press(u"Esc"_s);
        });
        showFiles(&window, session, { FiledObject::Document, u"JHA1"_s, u"采购入库单"_s });
    }

    // Each row says where its file lies.
    void folderOfEachFile()
    {
        keepIn(u"first"_s);
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const QString note = file(u"note.txt"_s, "delivered");
        const Answer filed(u"单据业务文件管理"_s, [&] {
            const Answer named(u"添加资料文件"_s, [&] {
                const Answer chosen(u"选择文件或图片"_s, [&] {
                    qApp->focusWidget()->window()->findChild<QLineEdit *>(u"fileNameEdit"_s)->setText(note);
                    press(u"Return"_s);
                });
                type(u"随货同行单"_s);
                press(u"Alt+Z"_s);
                QTest::qWait(200);
            });
            press(u"Alt+A"_s);
            QTest::qWait(200);
            press(u"Esc"_s);
        });
        showFiles(&window, session, { FiledObject::Document, u"JHA2"_s, u"采购入库单"_s });
        const Rows rows = shop.database().run(
            u"select PicturePath, PictureName from S_PictureLibrary_File where ObjectID = 'JHA2'"_s);
        QCOMPARE(rows.first().text(u"PicturePath"), folder.filePath(u"first/file"_s));
        QVERIFY(QFile::exists(folder.filePath(u"first/file/"_s + rows.first().text(u"PictureName"))));
    }
};

QTEST_MAIN(FilesTest)
#include "FilesTest.moc"
