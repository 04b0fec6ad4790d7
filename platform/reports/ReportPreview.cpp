/*
 * Shows a report page by page before it is printed or written to a file. previewReport() builds
 * the window, has fill() lay the pages out once and then runs it; viewing, printing and PDF files
 * all use those same pages. The other file formats get the rows as a table instead, worked out
 * anew from template and data. Whether files may be saved at all depends on the paperOnly property
 * of the windows below.
 */
#include "platform/reports/ReportPreview.h"

#include "platform/data/Errors.h"
#include "platform/reports/ExportFile.h"
#include "platform/reports/PagesView.h"
#include "platform/reports/PrintDialog.h"
#include "platform/reports/Printing.h"
#include "platform/reports/ReportTable.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"

#include <QBoxLayout>
#include <QDialog>
#include <QLabel>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

// The place in this list is the index in the zoom field, so both must keep the same order. The
// number is a percentage or one of the view's two fitting modes.
const QList<std::pair<QString, int>> zooms{ { u"页宽"_s, PagesView::FitWidth }, { u"整页"_s, PagesView::FitPage },
    { u"50%"_s, 50 }, { u"75%"_s, 75 }, { u"100%"_s, 100 }, { u"125%"_s, 125 }, { u"150%"_s, 150 },
    { u"200%"_s, 200 } };

class Preview : public QDialog
{
public:
    Preview(QWidget *at, const ReportTemplate &design, const ReportData &data)
        : QDialog(at ? at->window() : nullptr, Qt::Window)
        , m_design(design)
        , m_data(data)
    {
        setObjectName("preview");
        m_commands.add({ { .caption = u"打印(&P)"_s, .work = [this] { print(); }, .isMain = true },
            { .caption = u"存为文件(&S)"_s, .name = u"save"_s, .work = [this] { saveAs(); } } });
        // Asks about `at` and the windows below it, since this window does not set the property
        // itself.
        m_commands.setAllowed(u"save", !isForPaperOnly(at));
        setWindowTitle(design.title.isEmpty() ? u"打印预览"_s : u"打印预览 - "_s + design.title);
        auto *rows = new QVBoxLayout(this);
        rows->setContentsMargins({});
        rows->setSpacing(0);
        // The tool bar is built before m_pages exists. That works because its commands read
        // m_pages only when they are used; onZoomed below, in turn, needs the m_zoom made there.
        rows->addWidget(toolBar());
        rows->addWidget(m_problems = new QLabel);
        rows->addWidget(m_pages = new PagesView);
        look::setText(m_problems, look::Text::Note);
        m_problems->setContentsMargins(look::windowEdge, 4, look::windowEdge, 6);
        m_problems->setWordWrap(true);
        // The texts come from the template. QLabel would otherwise guess the format and might take
        // something in them for markup.
        m_problems->setTextFormat(Qt::PlainText);
        m_pages->onPageChanged = [this] { showPageNumber(); };
        m_pages->onZoomed = [this](int percent) { m_zoom->setText(u"%1%"_s.arg(percent)); };
        resize(1100, 680);
        setWindowState(Qt::WindowMaximized);
        m_pages->setFocus();
    }

    // May be empty. It is set before the window runs and is called after a file has been written.
    std::function<void(const QString &title, const QString &file)> onKept;

    void fill()
    {
        Progress progress(this, u"正在生成报表..."_s, Progress::CanCancel);
        // Uses all rows of m_data. `progress` stays until the end of fill(), so it also covers
        // handing the pages to the view.
        const PrintedReport report = layOut(m_design, m_data, [&](int done, int of) { progress.step(done, of); });
        m_problems->setText(u"报表模板里有不认识的内容，那些位置会空着："_s + report.problems.join(u"；"_s));
        // The sentence above is set in any case, but seen only when there are problems.
        m_problems->setVisible(!report.problems.isEmpty());
        m_pages->setReport(report);
        showPageNumber();
    }

private:
    QToolBar *toolBar()
    {
        QToolBar *bar = m_commands.makeToolBar();
        // Takes a function instead of a number, because the target depends on the page shown when
        // the command is used.
        const auto addStep = [&](const QString &caption, const std::function<int()> &page) {
            bar->addAction(m_commands.add({ .caption = caption, .work = [this, page] { m_pages->showPage(page()); } }));
        };
        bar->addSeparator();
        addStep(u"首页"_s, [] { return 0; });
        // On the first page this asks for -1, and the last-page step below asks for pages.size(),
        // one beyond the last index. So showPage() has to cope with numbers out of range.
        addStep(u"上一页(&B)"_s, [this] { return m_pages->page() - 1; });
        bar->addWidget(m_page = new NumberField(u"page"_s));
        bar->addWidget(m_count = new QLabel);
        addStep(u"下一页(&N)"_s, [this] { return m_pages->page() + 1; });
        addStep(u"末页"_s, [this] { return int(m_pages->report().pages.size()); });
        bar->addSeparator();
        bar->addWidget(m_zoom = new ChoiceField(u"zoom"_s));
        bar->addSeparator();
        bar->addAction(m_commands.add({ .caption = u"关闭(&Q)"_s, .work = [this] { close(); } }));

        m_page->setFixedWidth(52);
        m_page->setAlignment(Qt::AlignCenter);
        connect(m_page, &QLineEdit::returnPressed, this, [this] {
            // People count pages from 1, the view from 0. Text that is no number gives 0 and thus
            // asks for page -1.
            m_pages->showPage(m_page->text().toInt() - 1);
            m_pages->setFocus();
        });
        QStringList names;
        for (const auto &zoom : zooms)
            names.append(zoom.first);
        m_zoom->setValues(names);
        m_zoom->setText(u"100%"_s);
        m_zoom->setFixedWidth(86);
        // activated comes only from the user's choice, so the texts set by setText() here and in
        // onZoomed do not zoom again.
        connect(m_zoom, &QComboBox::activated, this, [this](int index) { m_pages->setZoom(zooms.at(index).second); });
        return bar;
    }

    void showPageNumber()
    {
        m_page->setText(QString::number(m_pages->page() + 1));
        m_count->setText(u" / %1 页 "_s.arg(m_pages->report().pages.size()));
    }

    void print()
    {
        const std::optional<PrintChoice> choice = askHowToPrint(this, m_pages->report(), m_pages->page());
        // No choice means that the user gave up; nothing is printed.
        if (!choice)
            return;
        Progress progress(this, u"正在打印..."_s, Progress::CanCancel);
        printReport(m_pages->report(), *choice, [&](int done, int of) { progress.step(done, of); });
    }

    void saveAs()
    {
        QString name = m_design.title.isEmpty() ? u"报表"_s : m_design.title;
        // Adds the number of the document to the suggested name: title 销售单 and number 001 give
        // "销售单 001". trimmed() drops the space when the number is empty.
        if (const ReportData::Variable *const number = m_data.variable(u"djbh"))
            name = (name + u' ' + number->value.toString()).trimmed();
        const std::optional<ExportFile> file = askForExportFile(this, name, ExportFormat::Pdf);
        if (!file)
            return;
        {
            // This block ends the progress window before the message below appears.
            Progress progress(this, u"正在保存文件..."_s, Progress::CanCancel);
            const OnStep onStep = [&](int done, int of) { progress.step(done, of); };
            if (file->format == ExportFormat::Pdf)
                writePdf(m_pages->report(), file->name, onStep);
            else
                exportRows(file->name, file->format, tableOf(m_design, m_data), m_design.title, onStep);
        }
        // Reached only if writing did not throw. The check is needed because calling an empty
        // std::function throws.
        if (onKept)
            onKept(m_design.title, file->name);
        tell(this, u"文件已保存：%1"_s.arg(file->name), Sign::Info);
    }

    const ReportTemplate m_design;
    const ReportData m_data;
    Commands m_commands{ this };
    PagesView *m_pages;
    QLabel *m_problems;
    NumberField *m_page;
    QLabel *m_count;
    ChoiceField *m_zoom;
};

} // namespace

bool isForPaperOnly(const QWidget *window)
{
    // parentWidget() leads from a dialog to the window it was opened over, so the property holds
    // across windows. One that says false does not end the climb, and a null window gives false.
    while (window && !window->property("paperOnly").toBool())
        window = window->parentWidget();
    return window;
}

void previewReport(QWidget *at, const ReportTemplate &design, const ReportData &data,
    const std::function<void(const QString &title, const QString &file)> &onKept)
{
    Preview preview(at, design, data);
    preview.onKept = onKept;
    // Comes before exec(), so the window opens with its pages; if the layout throws, it is never
    // shown.
    preview.fill();
    preview.exec();
}
