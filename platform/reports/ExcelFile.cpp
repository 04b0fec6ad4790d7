/*
 * Builds a workbook with libxlsxwriter in a temporary folder and gives back its bytes. Column
 * formats and widths are set first, then eachCell feeds in the cells one at a time, and closing
 * the book writes the file that is read at the end. The folder is declared before the book and the
 * file, so it is removed after both are done with it.
 */
#include "platform/reports/Sheet.h"

#include <QFile>
#include <QTemporaryDir>
#include <xlsxwriter.h>

using namespace Qt::StringLiterals;

QByteArray excelFile(const RowSource &rows, const QString &title, const OnStep &onStep)
{
    const QTemporaryDir folder;
    QByteArray scratch = folder.path().toLocal8Bit();
    lxw_workbook_options options{};
    // In this mode the library holds just the current row in memory and puts earlier ones into the
    // scratch folder, so cells have to arrive row by row.
    options.constant_memory = LXW_TRUE;
    options.tmpdir = scratch.data();
    QFile file(folder.filePath(u"sheet.xlsx"_s));
    std::unique_ptr<lxw_workbook, void (*)(lxw_workbook *)> book(
        workbook_new_opt(file.fileName().toLocal8Bit().constData(), &options), lxw_workbook_free);
    lxw_worksheet *sheet = workbook_add_worksheet(book.get(), sheetName(title).toUtf8().constData());

    lxw_format *titles = workbook_add_format(book.get());
    format_set_bold(titles);
    format_set_bg_color(titles, 0xE3E9EB);
    format_set_border(titles, LXW_BORDER_THIN);
    worksheet_freeze_panes(sheet, 1, 0);
    QList<lxw_format *> formats;
    for (int column = 0; column < rows.columns.size(); ++column) {
        lxw_format *format = workbook_add_format(book.get());
        if (!rows.columns.at(column).isNumber())
            format_set_num_format_index(format, 49); // text, also when somebody types into it later
        else if (!rows.columns.at(column).format.isEmpty())
            format_set_num_format(format, rows.columns.at(column).format.toUtf8().constData());
        formats.append(format);
        worksheet_set_column(sheet, lxw_col_t(column), lxw_col_t(column), lettersOf(rows, column), nullptr);
    }

    eachCell(rows, LXW_ROW_MAX, onStep, [&](const SheetCell &cell) {
        const auto row = lxw_row_t(cell.row);
        const auto column = lxw_col_t(cell.column);
        lxw_format *format = cell.isTitle ? titles : formats.at(cell.column);
        if (cell.value.typeId() == QMetaType::Double)
            worksheet_write_number(sheet, row, column, cell.value.toDouble(), format);
        else
            worksheet_write_string(sheet, row, column, cell.value.toString().toUtf8().constData(), format);
    });
    // Closing frees the workbook even when it fails, hence release(), or the deleter would free it
    // a second time. The file is complete only after this call, so it is opened last.
    if (workbook_close(book.release()) != LXW_NO_ERROR || !file.open(QIODevice::ReadOnly))
        refuseFile(file.fileName());
    return file.readAll();
}
