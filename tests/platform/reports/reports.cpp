/*
 * A program to look at the results with one's own eyes: it writes sample reports as PDF and
 * pictures of the preview and the designer as PNG into a folder. main sets that folder first,
 * since save and photograph build their paths from it. Reports are laid out and written directly,
 * while windows are opened modally and are handled by timers that were started before. A Refused
 * on the way to main ends the program with exit code 1.
 */
#include "tests/platform/reports/SampleShop.h"
#include "tests/support/TestShop.h"

#include "platform/data/Errors.h"
#include "platform/reports/ListTemplate.h"
#include "platform/reports/Printing.h"
#include "platform/reports/ReportDesigner.h"
#include "platform/reports/ReportPreview.h"
#include "platform/widgets/Look.h"

#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>
#include <QWidget>
#include <iostream>

using namespace Qt::StringLiterals;

namespace {

// Where the files go: the first argument, or else the system's folder for temporary files. It is
// set once in main.
QString folder;

ReportTemplate templateFile(const QString &name)
{
    QFile file(TestShop::checkout(u"tests/platform/reports/templates/"_s) + name + u".frf"_s);
    // A missing template ends the whole run with the system's message, as nobody catches it before
    // main.
    if (!file.open(QIODevice::ReadOnly))
        throw Refused(file.errorString());
    return ReportTemplate::parse(file.readAll());
}

void save(const QString &name, const ReportTemplate &design, const ReportData &data)
{
    QElapsedTimer watch;
    watch.start();
    const PrintedReport report = layOut(design, data);
    // restart() returns the time so far and begins again at 0, so the PDF is timed without the
    // layout.
    const qint64 laidOut = watch.restart();
    writePdf(report, folder + u'/' + name + u".pdf"_s);
    std::cout << name.toStdString() << ": " << report.pages.size() << " pages, laid out in " << laidOut
              << " ms, PDF in " << watch.elapsed() << " ms\n";
    // Problems don't stop the report; they are listed below its line, and the PDF has been written
    // all the same.
    for (const QString &problem : report.problems)
        std::cout << "  " << problem.toStdString() << '\n';
}

void saveReports()
{
    save(u"purchase-a4"_s, templateFile(u"purchase-a4"_s), sampleShop(60));
    save(u"purchase-form"_s, templateFile(u"purchase-form"_s), sampleShop(19));
    save(u"labels"_s, templateFile(u"labels"_s), sampleShop(24));
    save(u"receipt-58"_s, templateFile(u"receipt-58"_s), sampleShop(5));
    // The list gets its columns from the goods themselves and shows how long 10,000 rows take.
    const ReportData many = sampleShop(10'000);
    save(u"list-10000"_s, listTemplate(u"商品资料"_s, many.sources.first().rows), many);
}

// Saves what the next window looks like on the smallest screen, and closes it.
void photograph(const QString &name, const std::function<void()> &open, const std::function<void(QWidget *)> &use = {})
{
    // The timer must be started before open(), which comes back only when the window is closed; it
    // then fires in the window's own event loop.
    QTimer::singleShot(200, qApp, [name, use] {
        QWidget *window = QApplication::activeModalWidget();
        // A maximized window would not take the size given next.
        window->setWindowState(Qt::WindowNoState);
        window->resize(1366, 697);
        // The window gets 100 ms to lay itself out in its new size before it is used and grabbed.
        // As it is the timer's context, nothing runs if it is gone by then.
        QTimer::singleShot(100, window, [window, name, use] {
            if (use)
                use(window);
            window->grab().save(folder + u'/' + name + u".png"_s);
            // Ends the modal loop, so open() returns and the next picture can begin.
            qobject_cast<QDialog *>(window)->done(0); // without a question
        });
    });
    open();
}

void photographWindows()
{
    const ReportData shop = sampleShop(60);
    // Both functions drop what they are given, so the designer can't store anything from here.
    const TemplateStore nowhere{ [](const QByteArray &) {}, [](const QByteArray &) {} };
    const auto design = [&](const QString &name, const ReportTemplate &report, const QPoint &click) {
        photograph(
            name, [&] { designReport(nullptr, report, shop, nowhere); },
            [click](QWidget *window) {
                // Selects what lies at this point of the canvas, so the picture shows the designer
                // with a selection. The points belong to the templates and the window size and
                // must be changed with them.
                QTest::mouseClick(window->findChild<QWidget *>(u"canvas"_s), Qt::LeftButton, {}, click);
            });
    };
    photograph(u"preview"_s, [&] { previewReport(nullptr, templateFile(u"purchase-a4"_s), shop); });
    photograph(u"preview-receipt"_s, [&] { previewReport(nullptr, templateFile(u"receipt-58"_s), sampleShop(5)); });
    design(u"designer"_s, templateFile(u"purchase-a4"_s), { 470, 186 });
    design(u"designer-receipt"_s, templateFile(u"receipt-58"_s), { 200, 30 });
    design(u"designer-labels"_s, templateFile(u"labels"_s), { 20, 30 });
    photograph(
        u"designer-new"_s, [&] { designReport(nullptr, {}, shop, nowhere); },
        [](QWidget *window) { // groups and sums, as a user would ask for them
            auto *fields = window->findChild<QTreeWidget *>();
            // The order matters: the sum is for the column selected by this click, and the
            // grouping for the field made current in the tree below.
            QTest::mouseClick(window->findChild<QWidget *>(u"canvas"_s), Qt::LeftButton, {}, { 715, 80 });
            window->findChild<QAction *>(u"给所选列加合计"_s)->trigger();
            // The fields are nested in the tree, so the search has to go below the top level.
            // first() needs a hit: the title must be one of those in sampleShop.
            fields->setCurrentItem(fields->findItems(u"生产厂家"_s, Qt::MatchRecursive).first());
            window->findChild<QAction *>(u"按左边所选字段分组"_s)->trigger();
        });
}

} // namespace

int main(int count, char **arguments)
{
    QApplication application(count, arguments);
    applyLook(application);
    folder = count > 1 ? QString::fromLocal8Bit(arguments[1]) : QDir::tempPath();
    QDir().mkpath(folder);
    try {
        saveReports();
        photographWindows();
    } catch (const Refused &refused) {
        std::cerr << refused.text.toStdString() << '\n';
        return 1;
    }
    return 0;
}
