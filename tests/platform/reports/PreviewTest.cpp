/*
 * Opens the print preview on sample data and works it with keys as a user would. Each slot first
 * makes an Answer with a function for the window of that title, then calls previewReport, whose
 * modal window the function finds through activeModalWidget. Esc at the end of the function closes
 * the window, so that the call can return.
 */
#include "tests/platform/reports/SampleShop.h"
#include "tests/support/TestUser.h"

#include "platform/reports/PagesView.h"
#include "platform/reports/ReportPreview.h"

#include <QApplication>
#include <QLabel>
#include <QTest>

using namespace Qt::StringLiterals;

class PreviewTest : public QObject
{
    Q_OBJECT

private slots:
    void goesThroughThePages()
    {
        const Answer answer(u"打印预览"_s, [] {
            QWidget *window = QApplication::activeModalWidget();
            auto *pages = static_cast<PagesView *>(window->findChild<QWidget *>(u"pages"_s));
            // A row of this template is 270 high, so a page has room for one, and ten rows make
            // ten pages.
            QCOMPARE(pages->report().pages.size(), 10);
            // page() counts from 0, the numbers compared below from 1.
            const auto now = [pages] { return pages->page() + 1; };
            press(u"End"_s);
            QCOMPARE(now(), 10);
            press(u"Alt+B"_s);
            QCOMPARE(now(), 9);
            window->findChild<QWidget *>(u"page"_s)->setFocus();
            press(u"Ctrl+A"_s);
            type(u"4"_s);
            press(u"Return"_s);
            QCOMPARE(now(), 4);
            press(u"PgDown, PgDown"_s); // the view has the keys again
            QVERIFY(now() > 4);
            press(u"Esc"_s);
        });
        previewReport(
            nullptr, ReportTemplate::parse("report\ndata height=270\ntext box=0,0,50,5 text=[spmch]"), sampleShop(10));
    }

    void tellsWhatTheTemplateHasWrong()
    {
        const Answer answer(u"打印预览"_s, [] {
            QStringList texts;
            for (const QLabel *label : QApplication::activeModalWidget()->findChildren<QLabel *>())
                if (label->isVisible())
                    texts.append(label->text());
            // The template asks for [spmc], but the rows have spmch, so the preview must name the
            // unknown field in a visible label.
            QVERIFY2(texts.join(u'\n').contains(u"[spmc]：没有这个字段或变量"_s), qPrintable(texts.join(u'\n')));
            press(u"Esc"_s);
        });
        previewReport(nullptr, ReportTemplate::parse("report\ndata\ntext box=0,0,50,5 text=[spmc]"), sampleShop(1));
    }
};

QTEST_MAIN(PreviewTest)
#include "PreviewTest.moc"
