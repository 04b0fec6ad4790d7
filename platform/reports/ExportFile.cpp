/*
 * Asks for a file name in a dialog and works out the export format from the filter that was picked
 * there, not from the ending of the name.
 */
#include "platform/reports/ExportFile.h"

#include "platform/widgets/FileChoice.h"

using namespace Qt::StringLiterals;

std::optional<ExportFile> askForExportFile(QWidget *at, const QString &name, ExportFormat usual)
{
    struct Kind
    {
        QString filter;
        ExportFormat format;
    };
    // Every ExportFormat needs an entry, as the search for the usual one is dereferenced
    // unchecked. Excel has two, and the first is preselected.
    static const QList<Kind> kinds{ { u"EXCEL电子表格 (*.xls *.xlsx)"_s, ExportFormat::Excel },
        { u"EXCEL工作簿 (*.xlsx *.xls)"_s, ExportFormat::Excel }, { u"HTML网页 (*.htm *.html)"_s, ExportFormat::Html },
        { u"XML文件 (*.xml)"_s, ExportFormat::Xml }, { u"文本文件 (*.txt)"_s, ExportFormat::Text },
        { u"CSV (*.csv)"_s, ExportFormat::Csv }, { u"PDF文件 (*.pdf)"_s, ExportFormat::Pdf } };

    QStringList filters;
    for (const Kind &kind : kinds)
        filters += kind.filter;
    QString chosen = std::ranges::find(kinds, usual, &Kind::format)->filter;
    const QString file = askFileToSave(at, u"存为文件"_s, name, filters.join(u";;"_s), &chosen);
    if (file.isEmpty())
        return {};
    // Filters stand in the order of the kinds, so an index fits both. An unknown filter gives -1,
    // which becomes 0, Excel.
    return ExportFile{ file, kinds.at(std::max<qsizetype>(filters.indexOf(chosen), 0)).format };
}
