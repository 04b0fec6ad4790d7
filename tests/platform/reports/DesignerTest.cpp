/*
 * Works the report designer through its own window, by keys, mouse and actions, and checks the
 * template that a save hands over. Edits of the common template go through one helper, which waits
 * for the modal window, runs the test's steps, presses Ctrl+S and keeps the saved bytes, parsed
 * again, in a shared member; the comparisons follow once the window has closed. Bands and items
 * are addressed by index, and boxes are in hundredths of a millimetre, so a column of 30 mm is
 * 3000 wide.
 */
#include "tests/platform/reports/SampleShop.h"
#include "tests/support/TestUser.h"

#include "platform/data/Errors.h"
#include "platform/reports/DesignCanvas.h"
#include "platform/reports/FieldNames.h"
#include "platform/reports/ReportDesigner.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QTest>

using namespace Qt::StringLiterals;

// Works in the designer as a shop owner does: what counts is the template that is saved.
class DesignerTest : public QObject
{
    Q_OBJECT

    const ReportData shop = sampleShop(3);
    ReportTemplate saved;

    // Paper of 200 mm: a title above, and a table of two columns.
    const QByteArray text = "report paper=210x297 margins=5,5,5,5\n"
                            "pagehead height=20\ntext box=10,5,40,5 text=\"[djbh]\"\n"
                            "titles height=6\ntext box=0,0,30,6 text=编号\ntext box=30,0,40,6 text=名称\n"
                            "data height=6\ntext box=0,0,30,6 text=[spbh]\ntext box=30,0,40,6 text=[spmch]\n";

    // Opens the designer, lets the user work, saves.
    void design(const std::function<void(QWidget *window)> &work)
    {
        // The slots run on one object, so without this a test that saves nothing would be checked
        // against the template of the test before.
        saved = {};
        // Has to be set up before designReport is called, since the work is done while that call
        // is still running.
        const Answer answer(u"报表设计"_s, [&] {
            QWidget *window = QApplication::activeModalWidget();
            work(window);
            const Answer told(u"报表已保存"_s);
            press(u"Ctrl+S"_s);
            window->close();
        });
        // The saved bytes are parsed again, so the tests compare what the text says and not what
        // the window holds.
        designReport(nullptr, ReportTemplate::parse(text), shop,
            { [this](const QByteArray &text) { saved = ReportTemplate::parse(text); }, {} });
    }

    // Looks only for the object name and casts without a check: the widget of that name has to be
    // a DesignCanvas.
    static DesignCanvas *canvasOf(QWidget *window)
    {
        return static_cast<DesignCanvas *>(window->findChild<QWidget *>(u"canvas"_s));
    }

    static void drag(QWidget *canvas, const QPoint &from, const QPoint &to)
    {
        QTest::mousePress(canvas, Qt::LeftButton, {}, from);
        for (const QPoint &place : { (from + to) / 2, to }) {
            // A move has no button of its own, but the left one is given as held down; without it
            // this would be mere hovering.
            QMouseEvent move(QEvent::MouseMove, place, canvas->mapToGlobal(place), Qt::NoButton, Qt::LeftButton, {});
            QApplication::sendEvent(canvas, &move);
        }
        QTest::mouseRelease(canvas, Qt::LeftButton, {}, to);
    }

    // Of the columns, from left to right, in millimetres.
    static QString cells(const ReportBand &band)
    {
        // Sorts a copy by the left edge, as the order of the items in a band needn't be their
        // order on paper. The titles of the template above, 3000 and 4000 wide, give "编号 30|名称
        // 40".
        QList<ReportItem> items = band.items;
        std::ranges::stable_sort(items, {}, [](const ReportItem &item) { return item.box.x(); });
        QStringList texts;
        for (const ReportItem &item : items)
            texts.append(u"%1 %2"_s.arg(item.text).arg(item.box.width() / 100));
        return texts.join(u'|');
    }

private slots:
    void addsAColumnFromTheList()
    {
        design([](QWidget *window) {
            auto *fields = window->findChild<QTreeWidget *>();
            fields->setFocus();
            fields->setCurrentItem(fields->findItems(u"单位"_s, Qt::MatchRecursive).first());
            press(u"Return"_s);
        });
        // One key fills two bands, with the title in band 1 and the field in band 2. The width of
        // the new column is left open.
        QVERIFY2(cells(saved.bands.at(1)).startsWith(u"编号 30|名称 40|单位 "_s), qPrintable(cells(saved.bands.at(1))));
        QVERIFY(cells(saved.bands.at(2)).startsWith(u"[spbh] 30|[spmch] 40|[dw] "_s));
    }

    void dropsAFieldWhereItIsLetGo()
    {
        design([](QWidget *window) {
            auto *fields = window->findChild<QTreeWidget *>();
            DesignCanvas *canvas = canvasOf(window);
            // The mime data stays empty. Which field is dropped is told by the current item of the
            // list, so that is set before the events are sent.
            const auto drop = [&](const QString &field, const QPoint &place) {
                fields->setCurrentItem(fields->findItems(field, Qt::MatchRecursive).first());
                QMimeData data;
                QDragEnterEvent enter(place, Qt::CopyAction, &data, Qt::LeftButton, {});
                QDropEvent let(place, Qt::CopyAction, &data, Qt::LeftButton, {});
                QApplication::sendEvent(canvas, &enter);
                QApplication::sendEvent(canvas, &let);
            };
            drop(u"规格"_s, canvas->rectOf({ 2, 1 }).topLeft() + QPoint(3, 3)); // between the two columns
            drop(u"供应商名称"_s, canvas->rectOf({ 0 }).center());
        });
        QVERIFY2(cells(saved.bands.at(2)).contains(u"[spbh] 30|[shpgg] "_s), qPrintable(cells(saved.bands.at(2))));
        QCOMPARE(saved.bands.at(0).items.last().text, u"[dwmch]"_s);
        // 210 mm less two margins of 5 leave 200, so the middle of the band is at 10000. One
        // millimetre of play allows for whole pixels.
        QVERIFY(std::abs(saved.bands.at(0).items.last().box.x() - 10000) <= 100);
    }

    void movesAndPullsWithTheMouse()
    {
        design([](QWidget *window) {
            DesignCanvas *canvas = canvasOf(window);
            const QRect title = canvas->rectOf({ 0, 0 });
            drag(canvas, title.center(), title.center() + QPoint(title.width(), 0)); // 40 mm
            // Asked for again after each drag, because the rectangles follow the items.
            const QRect first = canvas->rectOf({ 2, 0 });
            // Pulling the right edge out by a third of the width turns 30 mm into 40.
            drag(canvas, { first.right(), first.center().y() },
                { first.right() + first.width() / 3, first.center().y() });
            const QRect second = canvas->rectOf({ 1, 1 });
            drag(canvas, second.center(), canvas->rectOf({ 1, 0 }).center() - QPoint(20, 0));
        });
        // The title began at 1000 and went right by its own width of 4000.
        QCOMPARE(saved.bands.at(0).items.first().box, QRect(5000, 500, 4000, 500));
        // The width was pulled in the data band and the order changed in the titles, yet both
        // bands show both changes: a column is changed as a whole.
        QCOMPARE(cells(saved.bands.at(1)), u"名称 40|编号 40"_s);
        QCOMPARE(cells(saved.bands.at(2)), u"[spmch] 40|[spbh] 40"_s);
    }

    void changesAFont()
    {
        design([](QWidget *window) {
            DesignCanvas *canvas = canvasOf(window);
            QTest::mouseClick(canvas, Qt::LeftButton, {}, canvas->rectOf({ 0, 0 }).center());
            // Keys go where the focus is: first to the size, whose old number is selected and so
            // replaced, then back to the canvas for the text.
            window->findChild<QWidget *>(u"size"_s)->setFocus();
            press(u"Ctrl+A"_s);
            type(u"16.5"_s);
            canvas->setFocus();
            press(u"Return"_s); // to the text, all of it chosen
            // No key ends the typing before design() saves, so a text still being edited has to
            // reach the template too. Its caption is stored as the name djbh.
            type(u"单号[单据编号]"_s);
        });
        QCOMPARE(saved.bands.at(0).items.first().size, 16.5);
        QCOMPARE(saved.bands.at(0).items.first().text, u"单号[djbh]"_s);
    }

    void worksByKeyAndTakesBack()
    {
        design([](QWidget *window) {
            canvasOf(window)->setFocus();
            // Tab chooses the title. Each Right moves it by 1 mm, from 1000 to 1200 in all, and
            // Shift+Down makes it 1 mm higher, from 500 to 600.
            press(u"Tab, Right, Right, Shift+Down"_s);
            press(u"Tab, Delete"_s); // the first column
            // The first undo brings the column back, the second takes back a change to the title,
            // and the redo makes that change again. So both columns and the changed title are
            // saved.
            press(u"Ctrl+Z"_s);
            press(u"Ctrl+Z"_s);
            press(u"Ctrl+Y"_s);
        });
        QCOMPARE(saved.bands.at(0).items.first().box, QRect(1200, 500, 4000, 600));
        QCOMPARE(cells(saved.bands.at(2)), u"[spbh] 30|[spmch] 40"_s);
    }

    void addsSumsAndGroups()
    {
        design([](QWidget *window) {
            DesignCanvas *canvas = canvasOf(window);
            auto *fields = window->findChild<QTreeWidget *>();
            fields->setFocus();
            fields->setCurrentItem(fields->findItems(u"数量"_s, Qt::MatchRecursive).first());
            press(u"Return"_s);
            QTest::mouseClick(canvas, Qt::LeftButton, {}, canvas->rectOf({ 2, 2 }).center());
            window->findChild<QAction *>(u"给所选列加合计"_s)->trigger();
            fields->setCurrentItem(fields->findItems(u"生产厂家"_s, Qt::MatchRecursive).first());
            window->findChild<QAction *>(u"按左边所选字段分组"_s)->trigger();
        });
        QStringList bands;
        for (const ReportBand &band : saved.bands)
            bands.append(bandName(band.kind) + u' ' + band.items.last().text);
        QCOMPARE(bands,
            QStringList({ u"页头 [djbh]"_s, u"列标题 数量"_s, u"分组头 生产厂家：[shpchd]"_s, u"数据行 [shl]"_s,
                u"分组尾 [合计(shl)]"_s, u"合计行 [合计(shl)]"_s }));
        // The sum stands under its column, which begins after columns of 30 and 40 mm.
        QCOMPARE(saved.bands.at(5).items.last().box.x(), 7000);
    }

    // What is saved can always be read again.
    void removesBandsWithWhatBelongsToThem()
    {
        design([](QWidget *window) {
            DesignCanvas *canvas = canvasOf(window);
            // A click to the left of a band chooses the band itself. Deleting the data takes its
            // titles along, so only the page head is left.
            QTest::mouseClick(canvas, Qt::LeftButton, {}, canvas->rectOf({ 2 }).topLeft() + QPoint(-20, 5));
            press(u"Delete"_s);
        });
        QCOMPARE(saved.bands.size(), 1);
        QCOMPARE(saved.bands.first().kind, ReportBand::Kind::PageHead);
    }

    // As the program comes with it, else as a list. Nobody wants a list in place of a label.
    void makesAnew_data()
    {
        QTest::addColumn<QByteArray>("before");
        QTest::addColumn<QByteArray>("first");
        QTest::addColumn<QString>("after");
        QTest::newRow("list") << text << QByteArray() << u"序号"_s;
        QTest::newRow("receipt") << text << QByteArray("report paper=58xroll\nfoot height=5\ntext text=谢谢\n")
                                 << u"谢谢"_s;
        QTest::newRow("label") << QByteArray("report\ndata height=9 across=3\ntext text=价签\n") << QByteArray()
                               << u"价签"_s;
    }

    void makesAnew()
    {
        QFETCH(const QByteArray, before);
        QFETCH(const QByteArray, first);
        QFETCH(const QString, after);
        const Answer answer(u"报表设计"_s, [] {
            QWidget *const window = QApplication::activeModalWidget();
            // Found by the text it shows. If no action had it, the old template would be saved,
            // and the rows "list" and "receipt" would fail.
            for (QAction *const action : window->findChildren<QAction *>())
                if (action->text() == u"重新自动生成")
                    action->trigger();
            const Answer told(u"报表已保存"_s);
            press(u"Ctrl+S"_s);
            window->close();
        });
        designReport(nullptr, ReportTemplate::parse(before), shop,
            { .save = [this](const QByteArray &text) { saved = ReportTemplate::parse(text); },
                .saveAs = {},
                .first = first });
        QStringList texts;
        for (const ReportBand &band : saved.bands)
            for (const ReportItem &item : band.items)
                texts += item.text;
        QVERIFY2(texts.contains(after), qPrintable(texts.join(u'|')));
        QCOMPARE(saved.isRoll(), !first.isEmpty());
    }

    // Can't use design(), whose save succeeds. Here each save throws, and the window has to show
    // the reason, stay open with its change and ask before it closes.
    void keepsEverythingWhenSavingFails()
    {
        const Answer answer(u"报表设计"_s, [&] {
            QWidget *window = QApplication::activeModalWidget();
            canvasOf(window)->setFocus();
            press(u"Tab, Right"_s);
            {
                // The block ends this Answer before the next one is set up, and the wait lets the
                // event loop deal with the message.
                const Answer refused(u"磁盘已满"_s);
                press(u"Ctrl+S"_s);
                QTest::qWait(50);
            }
            {
                const Answer stay(u"还没有保存"_s);
                window->close();
            }
            QVERIFY(window->isVisible());
            const Answer leave(u"还没有保存"_s, u"Y"_s);
            window->close();
        });
        designReport(nullptr, ReportTemplate::parse(text), shop,
            { [](const QByteArray &) { throw Refused(u"磁盘已满"_s); }, {} });
    }

    // Each pair is checked in both directions, so showing and storing have to undo each other.
    // Names change only inside brackets, and there not within quotes.
    void showsCaptionsForNames_data()
    {
        QTest::addColumn<QString>("stored");
        QTest::addColumn<QString>("shown");
        QTest::newRow("field") << u"共 [合计(shl)] djbh"_s << u"共 [合计(数量)] djbh"_s;
        QTest::newRow("of other rows") << u"[frDBDataSet_jels.jsfsmch]"_s << u"[付款方式.jsfsmch]"_s;
        QTest::newRow("text") << u"[如果(shl > 1, 'shl', djbh)]"_s << u"[如果(数量 > 1, 'shl', 单据编号)]"_s;
        // A doubled bracket stands for a printed one, so the first shl is plain text and keeps its
        // name.
        QTest::newRow("bracket") << u"[[shl] [shl]"_s << u"[[shl] [数量]"_s;
    }

    void showsCaptionsForNames()
    {
        QFETCH(QString, stored);
        QFETCH(QString, shown);
        const FieldNames names(shop);
        QCOMPARE(names.shown(stored), shown);
        QCOMPARE(names.stored(shown), stored);
    }
};

QTEST_MAIN(DesignerTest)
#include "DesignerTest.moc"
