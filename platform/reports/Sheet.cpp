/*
 * Lays rows out as the cells of a spreadsheet, whatever the file format: eachCell() hands titles,
 * values and footers to a writer, one cell at a time from top to bottom. The other functions give
 * what such writers need besides, such as column widths, a valid sheet name, progress steps and
 * the refusal of a file.
 */
#include "platform/reports/Sheet.h"

#include "platform/data/Errors.h"
#include "platform/data/Format.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int longestText = 32767; // that a cell can hold

// Numbers stay numbers, but a long code that came as a number would lose its last digits.
QVariant cellValue(const RowSource::Column &column, const QVariant &value)
{
    bool isNumber = false;
    const double number = value.toDouble(&isNumber);
    // Below 1e15 a whole number has at most 15 digits and is kept exactly: 123456789012345 stays a
    // number, 1234567890123456 becomes text. A text column keeps "001" as it is.
    if (column.isNumber() && isNumber && std::abs(number) < 1e15)
        return number;
    return value.isNull() ? QVariant() : formatted(value).left(longestText);
}

} // namespace

void eachCell(
    const RowSource &rows, int mostRows, const OnStep &onStep, const std::function<void(const SheetCell &)> &write)
{
    const int count = rows.count(), columns = int(rows.columns.size());
    // Two rows are set aside for titles and footers, even if there are no footers. With a limit of
    // 65536, 65534 rows pass. Nothing has been written yet when this throws.
    if (count > mostRows - 2)
        throw Refused(u"这种 Excel 表格最多 %1 行，这里有 %2 行。请换一种文件类型保存。"_s.arg(mostRows).arg(count));
    for (int column = 0; column < columns; ++column)
        write({ 0, column, rows.columns.at(column).shownName(), true });
    for (int row = 0; row < count; ++row) {
        tellStep(onStep, row, count);
        // Cells without a value are skipped, so the writer must not expect one call for each
        // place.
        for (int column = 0; column < columns; ++column)
            if (const QVariant value = cellValue(rows.columns.at(column), rows.value(row, column)); value.isValid())
                write({ row + 1, column, value, false });
    }
    // Footers go right below the last row. Columns without one give an invalid value and are
    // skipped too.
    for (int column = 0; column < columns; ++column)
        if (const QVariant value = cellValue(rows.columns.at(column), footerCell(rows, column)); value.isValid())
            write({ count + 1, column, value, false });
}

double lettersOf(const RowSource &rows, int column)
{
    const RowSource::Column &each = rows.columns.at(column);
    // Pixels become letters at 7 to one: 140 gives 20.
    if (each.width > 0)
        return std::clamp(each.width / 7.0, 6.0, 60.0);
    const auto width = [](const QString &text) {
        // Characters from 0x2E80 on, such as Chinese ones, count double: "商品AB" is 6 wide, which
        // makes 8 with the margin below.
        return text.size() + std::ranges::count_if(text, [](QChar letter) { return letter.unicode() >= 0x2E80; });
    };
    qsizetype letters = width(each.shownName());
    // Looks at the first 100 rows only, so a longer text further down does not widen the column.
    for (int row = 0; row < std::min(rows.count(), 100); ++row)
        letters = std::max(letters, width(formatted(rows.value(row, column))));
    return std::clamp(letters + 2.0, 6.0, 60.0);
}

QString sheetName(QString title)
{
    // Excel does not take these characters in a sheet name, nor more than 31 in all. "销售/退货"
    // becomes "销售退货"; a title with nothing left becomes Sheet1.
    title.removeIf([](QChar each) { return u"[]:*?/\\'"_s.contains(each); });
    return title.isEmpty() ? u"Sheet1"_s : title.left(31);
}

QVariant footerCell(const RowSource &rows, int column)
{
    const QVariant value = rows.footer(column);
    // A count becomes text with its label, so it does not look like a sum; other footers stay as
    // they are.
    return rows.columns.at(column).footer == RowSource::Footer::Count ? u"合计:%1条"_s.arg(value.toInt()) : value;
}

bool hasFooters(const RowSource &rows)
{
    return std::ranges::any_of(
        rows.columns, [](const auto &column) { return column.footer != RowSource::Footer::None; });
}

void tellStep(const OnStep &onStep, int row, int of)
{
    // Reports every 256th row, starting with 0, to keep the cost low: 1000 rows give 0, 256, 512
    // and 768. The end itself is not reported.
    if (row % 256 == 0 && onStep)
        onStep(row, of);
}

void refuseFile(const QString &file)
{
    // Never returns; callers need no code after it.
    throw Refused(u"文件“%1”不能写入。请检查它是否正被别的程序打开、磁盘是否已满，或换一个位置保存。"_s.arg(file));
}
