#include "platform/data/Errors.h"
#include "platform/data/Format.h"
#include "platform/reports/Export.h"

#include <QFile>
#include <QTemporaryDir>
#include <xlsxwriter.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int longestText = 32767; // that a cell can hold

class Sheet
{
public:
    Sheet(const RowSource &rows, const QString &title)
        : m_rows(rows)
    {
        lxw_workbook_options options{};
        options.constant_memory = LXW_TRUE;
        m_tmp = folder.path().toLocal8Bit();
        options.tmpdir = m_tmp.data();
        m_book = workbook_new_opt(file().toLocal8Bit().constData(), &options);
        m_sheet = workbook_add_worksheet(m_book, sheetName(title).toUtf8().constData());
        m_titleFormat = workbook_add_format(m_book);
        format_set_bold(m_titleFormat);
        format_set_bg_color(m_titleFormat, 0xE3E9EB);
        format_set_border(m_titleFormat, LXW_BORDER_THIN);
        for (int column = 0; column < rows.columns.size(); ++column)
            addColumn(column);
        worksheet_freeze_panes(m_sheet, 1, 0);
    }

    ~Sheet()
    {
        if (m_book)
            lxw_workbook_free(m_book);
    }

    void writeTitles()
    {
        for (int column = 0; column < m_rows.columns.size(); ++column)
            writeText(column, m_rows.columns.at(column).shownName(), m_titleFormat);
        ++m_row;
    }

    void writeRow(const std::function<QVariant(int column)> &value)
    {
        for (int column = 0; column < m_rows.columns.size(); ++column)
            writeValue(column, value(column));
        ++m_row;
    }

    bool close() { return workbook_close(std::exchange(m_book, nullptr)) == LXW_NO_ERROR; }
    QString file() const { return folder.filePath(u"sheet.xlsx"_s); }

private:
    void addColumn(int column)
    {
        const RowSource::Column &each = m_rows.columns.at(column);
        lxw_format *format = workbook_add_format(m_book);
        if (!each.isNumber())
            format_set_num_format_index(format, 49); // text, also when somebody types into it later
        else if (!each.format.isEmpty())
            format_set_num_format(format, each.format.toUtf8().constData());
        m_formats.append(format);
        const double letters = each.width > 0 ? each.width / 7.0 : lettersOf(column) + 2;
        worksheet_set_column(m_sheet, lxw_col_t(column), lxw_col_t(column), std::clamp(letters, 6.0, 60.0), nullptr);
    }

    int lettersOf(int column) const
    {
        const auto width = [](const QString &text) {
            return text.size() + std::ranges::count_if(text, [](QChar each) { return each.unicode() >= 0x2E80; });
        };
        qsizetype letters = width(m_rows.columns.at(column).shownName());
        for (int row = 0; row < std::min(m_rows.count(), 100); ++row)
            letters = std::max(letters, width(formatted(m_rows.value(row, column))));
        return int(letters);
    }

    // Numbers stay numbers, but a long code that came as a number would lose its last digits.
    void writeValue(int column, const QVariant &value)
    {
        bool isNumber = false;
        const double number = value.toDouble(&isNumber);
        if (m_rows.columns.at(column).isNumber() && isNumber && std::abs(number) < 1e15)
            worksheet_write_number(m_sheet, m_row, lxw_col_t(column), number, m_formats.at(column));
        else if (!value.isNull())
            writeText(column, formatted(value), m_formats.at(column));
    }

    // Written as a text, "=1+1" is no formula.
    void writeText(int column, const QString &text, lxw_format *format)
    {
        worksheet_write_string(m_sheet, m_row, lxw_col_t(column), text.left(longestText).toUtf8().constData(), format);
    }

    static QString sheetName(QString title)
    {
        title.removeIf([](QChar each) { return u"[]:*?/\\'"_s.contains(each); });
        return title.isEmpty() ? u"Sheet1"_s : title.left(31);
    }

    const RowSource &m_rows;
    QTemporaryDir folder;
    QByteArray m_tmp;
    lxw_workbook *m_book = nullptr;
    lxw_worksheet *m_sheet = nullptr;
    lxw_format *m_titleFormat = nullptr;
    QList<lxw_format *> m_formats;
    lxw_row_t m_row = 0;
};

} // namespace

QByteArray excelFile(const RowSource &rows, const QString &title, const OnStep &onStep)
{
    const int count = rows.count();
    if (count > LXW_ROW_MAX - 2)
        throw Refused(u"Excel 表格最多 %1 行，这里有 %2 行。请存为 CSV 文件。"_s.arg(LXW_ROW_MAX).arg(count));
    Sheet sheet(rows, title);
    sheet.writeTitles();
    for (int row = 0; row < count; ++row) {
        tellStep(onStep, row, count);
        sheet.writeRow([&](int column) { return rows.value(row, column); });
    }
    if (hasFooters(rows))
        sheet.writeRow([&](int column) { return footerCell(rows, column); });
    QFile file(sheet.file());
    if (!sheet.close() || !file.open(QIODevice::ReadOnly))
        refuseFile(file.fileName());
    return file.readAll();
}
