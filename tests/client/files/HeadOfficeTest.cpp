/*
 * Checks that pictures of a partner's licences filed at a branch end up at the head office, and
 * that the branch copes when the office can't answer. The session knows the branch's database
 * only; whatever it asks of the office goes through the middleware to the node, whose tasks
 * answer() serves from the office's database. Qt Test runs the slots in the order of their
 * declaration: initTestCase() connects the middleware, shared() files, reads and removes, and
 * refused() then makes the node fail. It doesn't put the old answers back, so a new slot that
 * needs the office belongs before it.
 */
#include "client/files/HeadOffice.h"
#include "client/files/Files.h"
#include "client/shell/Session.h"
#include "exchange/nodes/MiddlewareSettings.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Dataset.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/client/nodes/ServedDatabase.h"
#include "tests/exchange/nodes/Client.h"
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

// A branch, and the head office behind a node.
class HeadOfficeTest : public QObject
{
    Q_OBJECT

private:
    TestShop branch, office;
    IniFile ini{ {} };
    Session session{ branch.database(), ini };
    TestNode node;
    ClientMiddleware middleware;
    QTemporaryDir folder;

    // One "name object" pair for each picture at the office, sorted by name, so that a single
    // comparison checks both number and content. Without rows string_agg gives null, which reads
    // as the empty string that shared() expects after the removal.
    QString listed()
    {
        return office.database()
            .run(u"select string_agg(CertificateName || ' ' || ObjectID, ',' order by CertificateName) "
                 "from S_InfoFileLibrary"_s)
            .value(0, 0)
            .toString();
    }

    TParcel answer(const TParcel &task)
    {
        // The office's database has the first say; a task that it gives no answer to is about a
        // file and falls through to the lines below.
        if (const auto told = answerOf(office.connection(), task))
            return *told;
        return task.integer(u"TaskId") == 53 ? TParcel{ { u"ProcessResult"_s, true } } // there is such a file
                                             : node.moveFile(task);
    }

private slots:
    void initTestCase()
    {
        // Comes first, so that the standard paths lead to test folders before a folder of pictures
        // is deleted.
        QStandardPaths::setTestModeEnabled(true);
        // A picture left by an earlier run could be read without asking the office at all.
        QDir(dataFolder() + u"/LMPicture"_s).removeRecursively();
        applyLook(*qApp);
        aim(middleware.UserConn, node.ports);
        middleware.RootNodeDataBaseID = u"office"_s;
        // The node must know its ports and its answers before Connect(), and the session gets the
        // middleware only once it is connected.
        node.answerTasks([this](const TParcel &task) { return answer(task); });
        QVERIFY(middleware.UserConn.Connect());
        session.setMiddleware(&middleware);
        QImage licence(300, 400, QImage::Format_RGB32);
        // A new QImage holds undefined pixels until it is filled.
        licence.fill(Qt::darkCyan);
        licence.save(folder.filePath(u"licence.png"_s));
    }

    // Filed at one branch, read at another.
    void shared()
    {
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const FiledObject partner{ FiledObject::Partner, u"DWI1"_s, u"和润制药"_s };
        // A row of the branch's own for the same partner. It must neither be mixed with those of
        // the office nor get lost, which the count of 1 below confirms.
        branch.database().run(u"insert into S_InfoFileLibrary (RowGuid, ObjectID) values ('1', 'DWI1')"_s);
        // This runs while showFiles() further down waits in its window. The dialogs nest: the
        // window opens the one for the name, and that one opens the choice of a file, so each
        // Answer is set up before the key that opens its dialog.
        const Answer filed(u"单位证照图片管理"_s, [&] {
            const auto file = [&](const QString &keys, const QString &certificate) {
                const Answer named(u"添加资料文件"_s, [&] {
                    const Answer chosen(u"选择文件或图片"_s, [&] {
                        qApp->focusWidget()
                            ->window()
                            ->findChild<QLineEdit *>(u"fileNameEdit"_s)
                            ->setText(folder.filePath(u"licence.png"_s));
                        press(u"Return"_s);
                    });
                    // Selects what the dialog offers as a name, so that typing replaces it.
                    press(u"Ctrl+A"_s);
                    type(certificate);
                    press(u"Alt+Z"_s);
                    QTest::qWait(200);
                });
                press(keys);
                QTest::qWait(200);
            };
            file(u"Alt+A"_s, u"营业执照"_s);
            // Alt+R puts the second certificate in the place of the first: listed() below finds
            // one row, with this name.
            file(u"Alt+R"_s, u"药品生产许可证"_s);
            picture(QApplication::activeModalWidget(), u"head-office"_s);
            {
                // The window with the branch's own pictures has the same caption as the one it is
                // opened from. The block ends this Answer before Esc closes the outer window.
                const Answer own(u"单位证照图片管理"_s, [] {
                    picture(QApplication::activeModalWidget(), u"head-office-own"_s);
                    press(u"Esc"_s);
                });
                press(u"Alt+L"_s);
                QTest::qWait(200);
            }
            press(u"Esc"_s);
        });
        showFiles(&window, session, partner);
        QCOMPARE(listed(), u"药品生产许可证 DWI1"_s);
        QCOMPARE(branch.database().run(u"select from S_InfoFileLibrary"_s).count(), 1);

        HeadOffice library(&window, session);
        Dataset rows(branch.database());
        // No row, but the columns of the table, for list() to fill with what the office has.
        rows.open(u"select * from S_InfoFileLibrary where false"_s);
        library.list(rows, partner.id);
        const QString place = rows.text(u"InfoFileName");
        QVERIFY2(place.startsWith(u"E:\\picture\\"_s), qPrintable(place));
        QVERIFY(QDir(dataFolder() + u"/LMPicture"_s).removeRecursively()); // as at another branch
        QVERIFY(!QImage::fromData(library.stored(place)).isNull());
        // Reading it has brought the picture back into the folder that was just deleted.
        QVERIFY(library.isAtHand(place));
        // It begins with the right folder but climbs out of it.
        QVERIFY_THROWS_EXCEPTION(Refused, library.stored(u"E:\\picture\\..\\accounts.xls"_s));
        // Removing the row here takes it off the office's list too.
        rows.remove();
        QCOMPARE(listed(), QString());

        const QString old = u"00000000-0000-4000-8000-000000000001.pdf"_s; // filed before there were nodes
        office.database().run(
            u"insert into S_StoredFile (FileName, FileData) values (:old, 'a licence')"_s, { { u"old"_s, old } });
        QCOMPARE(library.stored(old), "a licence");
        QVERIFY_THROWS_EXCEPTION(Refused, library.stored(u"' or true --.pdf"_s));
    }

    void refused()
    {
        HeadOffice library(nullptr, session);
        Dataset rows(branch.database());
        rows.open(u"select * from S_InfoFileLibrary where false"_s);
        // Read while the node still answers. After the next line storing a file, posting a row and
        // listing anew must each raise Refused, not pass in silence.
        library.list(rows, u"DWI1"_s);
        node.answerTasks([](const TParcel &) { return TestNode::failure("7", "full"); });
        QVERIFY_THROWS_EXCEPTION(Refused, library.store(folder.filePath(u"licence.png"_s)));
        rows.append();
        rows.set(u"RowGuid", u"1"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, rows.post());
        // The row that couldn't be posted is still pending; once it is cancelled nothing of it
        // remains.
        rows.cancel();
        QCOMPARE(rows.count(), 0);
        QVERIFY_THROWS_EXCEPTION(Refused, library.list(rows, u"DWI1"_s));

        QWidget window; // the branch still has its own
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        // Both must be ready before showFiles(), which doesn't return until its windows are
        // closed: first the notice that these are the branch's own files, then the list itself.
        const Answer away(u"下面是本店原有的资料"_s), own(u"单位证照图片管理"_s, u"Esc"_s);
        showFiles(&window, session, { FiledObject::Partner, u"DWI1"_s, u"和润制药"_s });
    }
};

QTEST_MAIN(HeadOfficeTest)
#include "HeadOfficeTest.moc"
