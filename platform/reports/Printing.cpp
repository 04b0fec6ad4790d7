/*
 * Paints a laid-out report on a printer or into a PDF; paintPages() does both. The PDF is built in
 * memory, where nameGlyphs() corrects the text behind its glyphs, and is saved only then, so work
 * stopped by onStep leaves an old file alone. Page numbers count from 1 in a PrintChoice and from
 * 0 in paintPages().
 */
#include "platform/reports/Printing.h"

#include "platform/data/Errors.h"
#include "platform/data/Files.h"
#include "platform/reports/BandPrinter.h"
#include "platform/reports/PagePainter.h"

#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>
#include <QPrinter>
#include <QPrinterInfo>
#include <QRawFont>

using namespace Qt::StringLiterals;

namespace {

// A4 and the like lie on their side by turning them; a continuous form is as wide as it is.
QPageLayout layoutOf(const QSize &paper)
{
    const QSizeF size(paper.width() / 100.0, paper.height() / 100.0);
    // Standard sizes are known upright, so a wide page is looked up transposed: 29700 x 21000
    // becomes 297 x 210 mm, its transpose is A4, and the layout is A4 with Landscape.
    const bool isTurned
        = size.width() > size.height() && QPageSize::id(size.transposed(), QPageSize::Millimeter) != QPageSize::Custom;
    return QPageLayout(QPageSize(isTurned ? size.transposed() : size, QPageSize::Millimeter),
        isTurned ? QPageLayout::Landscape : QPageLayout::Portrait, {}, QPageLayout::Millimeter);
}

// `from` and `to` count from 0; `to` is still printed.
template <class Device>
void paintPages(Device &device, const PrintedReport &report, int from, int to, const OnStep &onStep)
{
    // A layout holds for the page that is started next: the first has to be set before begin(),
    // the others before newPage(). `from` must be an existing page.
    device.setPageLayout(layoutOf(report.pages.at(from).size));
    QPainter painter;
    if (!painter.begin(&device))
        throw Refused(u"打印机没有响应，请检查打印机是否已打开、数据线是否接好。"_s);
    PagePainter pages(painter, *report.design);
    for (int page = from; page <= to; ++page) {
        if (onStep)
            onStep(page - from, to - from + 1);
        if (page > from) {
            device.setPageLayout(layoutOf(report.pages.at(page).size));
            device.newPage();
        }
        painter.save();
        // From hundredths of a millimetre to dots: at 1200 dpi a millimetre is 100 * 1200 / 2540,
        // about 47 dots. Without save() and restore() the scales would multiply from page to page.
        painter.scale(device.logicalDpiX() / 2540.0, device.logicalDpiY() / 2540.0);
        pages.paint(report.pages.at(page));
        painter.restore();
    }
    painter.end();
}

// Qt names each glyph after the first sign that has it: who looks for 胶囊 in the file would have to type 㬵囊. Of
// several signs it is the one that is printed.
void nameGlyphs(QByteArray &pdf, const PrintedReport &report)
{
    const QRawFont font = QRawFont::fromFont(fontOf(*report.design, {}));
    const auto glyphOf = [&font](char16_t sign) { return font.glyphIndexesForString(QString(QChar(sign))).value(0); };
    // The printed sign for each glyph; when two printed signs share one, the later stays.
    QHash<quint32, char16_t> printed;
    QSet<char16_t> known;
    for (const PrintedPage &page : report.pages)
        for (const PrintedItem &item : page.items)
            for (const QChar sign : item.text)
                if (!known.contains(sign.unicode())) {
                    known += sign.unicode();
                    printed.insert(glyphOf(sign.unicode()), sign.unicode());
                }
    for (qsizetype at = pdf.indexOf("beginbfrange"); at >= 0; at = pdf.indexOf("beginbfrange", at)) {
        const qsizetype end = pdf.indexOf("endbfrange", at);
        for (at = pdf.indexOf('\n', at) + 1; at > 0 && at < end; at = pdf.indexOf('\n', at) + 1) {
            // A range over several glyphs with a single sign names only the first, the others
            // count up from it; such a line is left as it is.
            const bool isOne
                = pdf.sliced(at + 1, 4) == pdf.sliced(at + 8, 4); // <first> <last> <sign>, or [<sign> <sign>]
            const qsizetype next = pdf.indexOf('\n', at);
            for (qsizetype sign = pdf.indexOf('<', at + 13); sign > 0 && sign < next;
                 sign = pdf.indexOf('<', sign + 1)) {
                const char16_t named = pdf.sliced(sign + 1, 4).toUShort(nullptr, 16);
                // Only signs that the report doesn't contain are replaced. The glyph is found
                // through the sign named in the file: 㬵 leads to its glyph, and that to the
                // printed 胶. Four digits replace four, so the byte offsets in the PDF stay right.
                if ((isOne || pdf.at(at + 14) == '[') && !known.contains(named))
                    pdf.replace(sign + 1, 4,
                        QByteArray::number(printed.value(glyphOf(named), named), 16).rightJustified(4, '0'));
            }
        }
    }
}

} // namespace

void writePdf(const PrintedReport &report, const QString &file, const OnStep &onStep)
{
    QBuffer pdf;
    pdf.open(QIODevice::WriteOnly);
    {
        // Lives in its own block, so that the writer is done with the buffer before it is changed
        // and saved.
        QPdfWriter writer(&pdf);
        writer.setResolution(1200);
        writer.setTitle(report.design->title);
        paintPages(writer, report, 0, int(report.pages.size()) - 1, onStep);
    }
    nameGlyphs(pdf.buffer(), report);
    saveFile(file, pdf.data());
}

void printReport(const PrintedReport &report, const PrintChoice &choice, const OnStep &onStep)
{
    const QString name = choice.printer.isEmpty() ? printerFor(report) : choice.printer;
    if (name.isEmpty())
        throw Refused(u"没有可用的打印机，请先在系统里安装打印机。"_s);
    const QPrinterInfo chosen = QPrinterInfo::printerInfo(name);
    if (chosen.isNull())
        throw Refused(u"没有找到打印机“%1”。"_s.arg(name));

    QPrinter printer(chosen, QPrinter::HighResolution);
    // Puts the origin at the corner of the paper, where the items are measured from, instead of
    // the printable area.
    printer.setFullPage(true);
    printer.setDocName(report.design->title);
    printer.setCopyCount(choice.copies);
    // With the defaults 1 and 0, a report of 7 pages is painted from 0 to 6.
    const int last = choice.to == 0 ? int(report.pages.size()) : choice.to;
    paintPages(printer, report, choice.from - 1, last - 1, onStep);
}

QStringList printers() { return QPrinterInfo::availablePrinterNames(); }

// Empty when the system has no default printer either; printReport() refuses then.
QString printerFor(const PrintedReport &report)
{
    const QString &wanted = report.design->printer;
    return !wanted.isEmpty() && printers().contains(wanted) ? wanted : QPrinterInfo::defaultPrinterName();
}
