/*
 * Presents data sets, rows and lists of values as one kind of table that is read through
 * functions. The factories differ in what they hold on to: the one for a Dataset refers to it, the
 * other two keep copies. Footers and the view without hidden columns are worked out on top of
 * these functions.
 */
#include "platform/reports/RowSource.h"

#include "platform/data/Dataset.h"

int RowSource::column(QStringView name) const
{
    // Searches all names before any title, so a name in a later column beats a title in an earlier
    // one. With column 0 titled "b" and column 1 named "b", the answer for "b" is 1.
    for (const QString Column::*key : { &Column::name, &Column::title })
        for (qsizetype i = 0; i < columns.size(); ++i)
            if ((columns.at(i).*key).compare(name, Qt::CaseInsensitive) == 0)
                return int(i);
    return -1;
}

QVariant RowSource::footer(int column) const
{
    const Footer kind = columns.at(column).footer;
    const int rows = count();
    if (kind == Footer::None)
        return {};
    // Counts all rows, also those whose value is null; the other footers skip them.
    if (kind == Footer::Count)
        return rows;
    double sum = 0, least = 0, greatest = 0;
    int filled = 0;
    for (int row = 0; row < rows; ++row) {
        const QVariant each = value(row, column);
        if (each.isNull())
            continue;
        const double number = each.toDouble();
        sum += number;
        // The first value that is not null sets both bounds. Starting from 0 would give a least of
        // 0 for 3 and 5.
        least = filled == 0 ? number : std::min(least, number);
        greatest = filled == 0 ? number : std::max(greatest, number);
        ++filled;
    }
    switch (kind) {
    case Footer::Average:
        // Divides by the values present: 4, null and 8 give 12 / 2 = 6. Without a value each of
        // these footers is 0.
        return filled == 0 ? 0 : sum / filled;
    case Footer::Least:
        return least;
    case Footer::Greatest:
        return greatest;
    default:
        return sum;
    }
}

RowSource RowSource::listed() const
{
    RowSource result{ .count = count };
    // Maps each column that is left to its old place. If the second of three is hidden, this is 0,
    // 2, and column 1 of the result reads column 2 of the source.
    QList<int> places;
    for (int i = 0; i < columns.size(); ++i) {
        if (columns.at(i).hidden)
            continue;
        result.columns.append(columns.at(i));
        places.append(i);
    }
    // Captures the function and the map by value, so the result does not need this object any
    // more.
    result.value = [all = value, places](int row, int column) { return all(row, places.at(column)); };
    return result;
}

RowSource RowSource::of(const Dataset &rows)
{
    RowSource source;
    for (const Dataset::Column &column : rows.columns())
        source.columns.append({ .name = column.name, .kind = column.kind });
    // Captured by reference: the Dataset must outlive the source. Rows are read live, but the
    // columns were taken once, above.
    source.count = [&rows] { return rows.count(); };
    source.value = [&rows](int row, int column) { return rows.valueAt(row, column); };
    return source;
}

RowSource RowSource::of(const Rows &rows)
{
    RowSource source;
    for (int i = 0; i < rows.columns().size(); ++i)
        source.columns.append({ .name = rows.columns().at(i), .kind = rows.kind(i) });
    // Captured by value, so `rows` may go away after the call.
    source.count = [rows] { return rows.count(); };
    source.value = [rows](int row, int column) { return rows.value(row, column); };
    return source;
}

RowSource RowSource::of(const QList<Values> &rows)
{
    // Judges by the type of a value in the first row; an empty one there makes the column text.
    const auto kindOf = [](const QVariant &value) {
        switch (value.typeId()) {
        case QMetaType::Int:
        case QMetaType::LongLong:
            return Rows::Kind::Integer;
        case QMetaType::Double:
            return Rows::Kind::Number;
        default:
            return Rows::Kind::Text;
        }
    };
    RowSource source;
    if (!rows.isEmpty())
        for (const Values::Value &each : rows.first())
            source.columns.append({ .name = each.name, .kind = kindOf(each.value) });
    source.count = [rows] { return int(rows.size()); };
    // Looks values up by name and not by place, so later rows may hold theirs in another order.
    // Columns that only later rows have are left out.
    source.value
        = [rows, names = source.columns](int row, int column) { return rows.at(row).value(names.at(column).name); };
    return source;
}
