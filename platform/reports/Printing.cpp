#include "platform/reports/Printing.h"

#include "platform/data/Errors.h"
#include "platform/reports/PagePainter.h"

#include <QPainter>
#include <QPdfWriter>
#include <QPrinter>
#include <QPrinterInfo>
#include <QSaveFile>

using namespace Qt::StringLiterals;

namespace {

// A4 and the like lie on their side by turning them; a continuous form is as wide as it is.
QPageLayout layoutOf(const QSize &paper)
{
    const QSizeF size(paper.width() / 100.0, paper.height() / 100.0);
    const bool isTurned
        = size.width() > size.height() && QPageSize::id(size.transposed(), QPageSize::Millimeter) != QPageSize::Custom;
    return QPageLayout(QPageSize(isTurned ? size.transposed() : size, QPageSize::Millimeter),
        isTurned ? QPageLayout::Landscape : QPageLayout::Portrait, {}, QPageLayout::Millimeter);
}

// `from` and `to` count from 0; `to` is still printed.
template <class Device>
void paintPages(Device &device, const PrintedReport &report, int from, int to, const Progress &progress)
{
    device.setPageLayout(layoutOf(report.pages.at(from).size));
    QPainter painter;
    if (!painter.begin(&device))
        throw Refused(u"打印机没有响应，请检查打印机是否已打开、数据线是否接好。"_s);
    PagePainter pages(painter, *report.design);
    for (int page = from; page <= to; ++page) {
        if (progress && !progress(page - from, to - from + 1))
            throw Refused();
        if (page > from) {
            device.setPageLayout(layoutOf(report.pages.at(page).size));
            device.newPage();
        }
        painter.save();
        painter.scale(device.logicalDpiX() / 2540.0, device.logicalDpiY() / 2540.0);
        pages.paint(report.pages.at(page));
        painter.restore();
    }
    painter.end();
}

} // namespace

void writePdf(const PrintedReport &report, const QString &file, const Progress &progress)
{
    QSaveFile out(file);
    if (!out.open(QIODevice::WriteOnly))
        throw Refused(u"文件“%1”不能写入。请检查它是否正被别的程序打开，或换一个位置保存。"_s.arg(file));
    {
        QPdfWriter writer(&out);
        writer.setResolution(1200);
        writer.setTitle(report.design->title);
        paintPages(writer, report, 0, int(report.pages.size()) - 1, progress);
    }
    if (!out.commit())
        throw Refused(u"文件“%1”没有写完：%2"_s.arg(file, out.errorString()));
}

void printReport(const PrintedReport &report, int copies, const QString &printer)
{
    if (copies < 1)
        return;
    QPrinterInfo chosen = QPrinterInfo::printerInfo(printer.isEmpty() ? report.design->printer : printer);
    if (chosen.isNull() && !printer.isEmpty())
        throw Refused(u"没有找到打印机“%1”。"_s.arg(printer));
    if (chosen.isNull())
        chosen = QPrinterInfo::defaultPrinter();
    if (chosen.isNull())
        throw Refused(u"没有可用的打印机，请先在系统里安装打印机。"_s);

    QPrinter device(chosen, QPrinter::HighResolution);
    device.setFullPage(true);
    device.setCopyCount(copies);
    printOn(device, report);
}

void printOn(QPrinter &printer, const PrintedReport &report, const Progress &progress)
{
    printer.setFullPage(true);
    printer.setDocName(report.design->title);
    const int last = int(report.pages.size());
    const int from = std::clamp(printer.fromPage(), 1, last), to = printer.toPage() < from ? last : printer.toPage();
    paintPages(printer, report, from - 1, std::min(to, last) - 1, progress);
}

QStringList printers() { return QPrinterInfo::availablePrinterNames(); }
