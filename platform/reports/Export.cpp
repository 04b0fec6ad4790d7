/*
 * Turns rows into the bytes of a file in the wanted format and hands them to saveFile, or lays
 * them out as pages for a PDF. HTML, CSV and tabbed text share writeLines, which walks titles,
 * rows and footers and leaves the look of a line to two callbacks; XML has a walk of its own.
 * These text formats take cells as formatted text, while both Excel formats are built elsewhere
 * from the rows themselves. Content is built whole before saveFile is called.
 */
#include "platform/reports/Export.h"

#include "platform/data/Files.h"
#include "platform/data/Format.h"
#include "platform/reports/ListTemplate.h"
#include "platform/reports/Printing.h"
#include "platform/reports/Sheet.h"

#include <QRegularExpression>
#include <QTextStream>
#include <QXmlStreamWriter>

using namespace Qt::StringLiterals;

namespace {

using Line = std::function<QString(const QStringList &cells)>;

// Applies the column's format, so that text files show a value as the format has it and not the
// raw one.
QString cell(const RowSource &rows, int row, int column)
{
    return formatted(rows.value(row, column), rows.columns.at(column).format);
}

QStringList titlesOf(const RowSource &rows)
{
    QStringList titles;
    for (const RowSource::Column &column : rows.columns)
        titles.append(column.shownName());
    return titles;
}

QStringList footersOf(const RowSource &rows)
{
    // One entry a column, also where a column has no footer, so that the line has as many cells as
    // the rows above it.
    QStringList footers;
    for (int column = 0; column < rows.columns.size(); ++column)
        footers.append(formatted(footerCell(rows, column), rows.columns.at(column).format));
    return footers;
}

void writeLines(QTextStream &out, const RowSource &rows, const OnStep &onStep, const Line &title, const Line &line)
{
    const int count = rows.count();
    out << title(titlesOf(rows));
    for (int row = 0; row < count; ++row) {
        tellStep(onStep, row, count);
        QStringList cells;
        for (int column = 0; column < rows.columns.size(); ++column)
            cells.append(cell(rows, row, column));
        out << line(cells);
    }
    // Footers pass through the same callback as rows, so they get the same quoting, and in HTML
    // the same number alignment.
    if (hasFooters(rows))
        out << line(footersOf(rows));
}

// Programs that open the file would calculate what begins like a formula.
QString harmless(const QString &text)
{
    // A negative number has to stay a number: "-5" reads as one and is kept, while "-5 kg" and
    // "=A1" don't and become "'-5 kg" and "'=A1".
    bool isNumber = false;
    text.toDouble(&isNumber);
    const bool isFormula = !isNumber && !text.isEmpty() && u"=+-@\t\r"_s.contains(text.at(0));
    return isFormula ? u'\'' + text : text;
}

QString commaLine(const QStringList &cells)
{
    QStringList written;
    for (const QString &each : cells) {
        // The apostrophe goes in before the quoting, so it ends up inside the quotes. A cell a"b
        // is written as "a""b", and one without comma, quote or line break stays bare.
        QString text = harmless(each);
        if (std::ranges::any_of(text, [](QChar sign) { return u",\"\n\r"_s.contains(sign); }))
            text = u'"' + text.replace(u'"', u"\"\""_s) + u'"';
        written.append(text);
    }
    return written.join(u',') + u"\r\n"_s;
}

QString tabLine(const QStringList &cells)
{
    // This format has no quoting, so a run of tabs and line breaks inside a cell shrinks to one
    // space; otherwise it would start a new column or row.
    QStringList written;
    for (const QString &each : cells)
        written.append(harmless(each).replace(QRegularExpression(u"[\t\r\n]+"_s), u" "_s));
    return written.join(u'\t') + u"\r\n"_s;
}

// Without the signs that XML can't hold.
QString clean(QString text)
{
    return text.removeIf([](QChar each) { return each < u' ' && each != u'\n' && each != u'\t'; });
}

void writeHtml(QTextStream &out, const RowSource &rows, const QString &title, const OnStep &onStep)
{
    // A sheet that opens the page keeps codes with leading zeros as they are; some read it here, others at each cell.
    out << uR"(<!DOCTYPE html>
<html lang="zh-CN"><head><meta charset="utf-8"><title>%1</title><style>
body { font-family: "Microsoft YaHei", sans-serif; font-size: 14px }
table { border-collapse: collapse }
th, td { border: 1px solid #999; padding: 3px 8px; mso-number-format: "\@" }
th { background: #eee }
.number { text-align: right; mso-number-format: General }
</style></head><body>
<h2>%1</h2>
<table>
)"_s.arg(title.toHtmlEscaped());
    // Expects one cell a column, since it looks up the column by the cell's index. Text that
    // begins with a digit, such as 00123, gets the attribute that keeps it as text; title cells
    // are treated as text whatever their column holds.
    const auto line = [&](const QString &tag, const QStringList &cells) {
        QString text = u"<tr>"_s;
        for (qsizetype i = 0; i < cells.size(); ++i) {
            const bool isNumber = tag == u"td" && rows.columns.at(i).isNumber();
            const bool isCode = !isNumber && !cells.at(i).isEmpty() && cells.at(i).at(0).isDigit();
            const QString kind = isNumber ? u" class=\"number\""_s : isCode ? u" sdnum=\"0;0;@\""_s : QString();
            text += u'<' + tag + kind + u'>' + cells.at(i).toHtmlEscaped() + u"</"_s + tag + u'>';
        }
        return text + u"</tr>\n"_s;
    };
    writeLines(
        out, rows, onStep, [&](const QStringList &cells) { return line(u"th"_s, cells); },
        [&](const QStringList &cells) { return line(u"td"_s, cells); });
    out << u"</table>\n</body></html>\n"_s;
}

void writeXml(QByteArray &file, const RowSource &rows, const QString &title, const OnStep &onStep)
{
    // Writes straight into the byte array without a text stream, so no byte order mark comes
    // before the XML declaration.
    QXmlStreamWriter out(&file);
    out.setAutoFormatting(true);
    out.writeStartDocument();
    out.writeStartElement(u"rows"_s);
    out.writeAttribute(u"title"_s, clean(title));
    for (const RowSource::Column &column : rows.columns) {
        out.writeEmptyElement(u"column"_s);
        out.writeAttribute(u"name"_s, clean(column.name));
        out.writeAttribute(u"title"_s, clean(column.shownName()));
    }
    const int count = rows.count();
    for (int row = 0; row < count; ++row) {
        tellStep(onStep, row, count);
        out.writeStartElement(u"row"_s);
        for (int column = 0; column < rows.columns.size(); ++column) {
            out.writeStartElement(u"value"_s);
            out.writeAttribute(u"name"_s, clean(rows.columns.at(column).name));
            out.writeCharacters(clean(cell(rows, row, column)));
            out.writeEndElement();
        }
        out.writeEndElement();
    }
    // Also closes the root element, which is still open here.
    out.writeEndDocument();
}

QByteArray textFile(ExportFormat format, const RowSource &rows, const QString &title, const OnStep &onStep)
{
    QByteArray file;
    if (format == ExportFormat::Xml) {
        writeXml(file, rows, title, onStep);
        return file;
    }
    QTextStream out(&file);
    out.setGenerateByteOrderMark(true); // without it, sheets read Chinese as garbage
    if (format == ExportFormat::Html)
        writeHtml(out, rows, title, onStep);
    else if (format == ExportFormat::Csv)
        writeLines(out, rows, onStep, commaLine, commaLine);
    else
        writeLines(out, rows, onStep, tabLine, tabLine);
    // The stream buffers what it is given, so the rest must reach the array before that is
    // returned.
    out.flush();
    return file;
}

} // namespace

void exportRows(const QString &file, ExportFormat format, const RowSource &rows, const QString &title,
    const OnStep &onStep, const QString &shop)
{
    // writePdf gets the file name and writes by itself, so this branch never comes to saveFile.
    if (format == ExportFormat::Pdf) {
        ReportData data;
        data.setRows(u"rows"_s, rows);
        return writePdf(
            layOut(listTemplate(title, withEqualDecimals(rows), {}, {}, literal(shop)), data, onStep), file, onStep);
    }
    if (format != ExportFormat::Excel)
        saveFile(file, textFile(format, rows, title, onStep));
    else
        saveFile(file,
            file.endsWith(u".xls", Qt::CaseInsensitive) ? oldExcelFile(rows, title, onStep)
                                                        : excelFile(rows, title, onStep));
}
