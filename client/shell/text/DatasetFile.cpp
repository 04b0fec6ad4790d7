/*
 * Turns a Dataset into a JSON file and back. Saving writes a definition of each column, with a
 * field type number and a size, and then the records by column name. Loading builds the columns
 * from the definitions first, because each stored value is read by the kind of its column. The two
 * directions have to agree: typeOf() and valueOf() write what kindOf() and valueFrom() take back.
 */
#include "client/shell/text/DatasetFile.h"

#include "exchange/parcel/Field.h"
#include "exchange/parcel/JSon.h"
#include "platform/data/Dataset.h"

using namespace Qt::StringLiterals;

namespace {

constexpr quint16 utf8 = 65001;

TFieldType typeOf(Rows::Kind kind)
{
    switch (kind) {
    case Rows::Kind::Integer:
        return ftLargeint;
    case Rows::Kind::Number:
        return ftFloat;
    case Rows::Kind::Boolean:
        return ftBoolean;
    case Rows::Kind::Time:
        return ftDateTime;
    default:
        return ftString;
    }
}

// Wider than typeOf(): it also takes small integers and plain dates and times, which saving never
// writes. Unknown types become text, and so does a column of bytes, since typeOf() gives it
// ftString.
Rows::Kind kindOf(int type)
{
    switch (type) {
    case ftSmallint:
    case ftInteger:
    case ftLargeint:
        return Rows::Kind::Integer;
    case ftBoolean:
        return Rows::Kind::Boolean;
    case ftFloat:
        return Rows::Kind::Number;
    case ftDate:
    case ftTime:
    case ftDateTime:
        return Rows::Kind::Time;
    default:
        return Rows::Kind::Text;
    }
}

TJSonValue valueOf(const Dataset &rows, int row, int column)
{
    const QVariant value = rows.valueAt(row, column);
    if (!value.isValid())
        return {};
    switch (rows.columns().at(column).kind) {
    case Rows::Kind::Integer:
        return value.toLongLong();
    case Rows::Kind::Number:
        return value.toDouble();
    case Rows::Kind::Boolean:
        return value.toBool();
    case Rows::Kind::Time: {
        // A time goes into the file as a day number, worked out from its text; valueFrom() makes
        // text of the same form again.
        const QDateTime moment = QDateTime::fromString(rows.textAt(row, column), u"yyyy-MM-dd HH:mm:ss"_s);
        return dayNumber(moment.date(), moment.time());
    }
    // The content of such columns isn't saved.
    case Rows::Kind::Bytes:
        return {};
    default:
        return rows.textAt(row, column);
    }
}

// What can't be read as the kind of its column becomes 0, false or the time of day number 0 rather
// than an error.
QVariant valueFrom(const TJSonValue &stored, Rows::Kind kind)
{
    switch (kind) {
    case Rows::Kind::Integer:
        return stored.toInteger().value_or(0);
    case Rows::Kind::Number:
        return stored.toDouble().value_or(0);
    case Rows::Kind::Boolean:
        return stored.toBoolean().value_or(false);
    case Rows::Kind::Time: {
        const double number = stored.toDouble().value_or(0);
        return QDateTime(dateOfNumber(number), timeOfNumber(number)).toString(u"yyyy-MM-dd HH:mm:ss"_s);
    }
    default:
        return stored.toString();
    }
}

// Counted in bytes of the code page, not in letters, and at least 1 even for a column without rows
// or text.
int longestText(const Dataset &rows, int column)
{
    qsizetype longest = 1;
    for (int row = 0; row < rows.count(); ++row)
        longest = std::max(longest, toCodePage(rows.textAt(row, column)).size());
    return int(longest);
}

std::unique_ptr<Dataset> datasetOf(const TJSon &file)
{
    const TJSonArray *const fields = file.OptJSonArray(u"FieldDefs"), *const records = file.OptJSonArray(u"Records");
    // Both arrays have to be there; the counts that saving adds aren't looked at.
    if (!fields || !records)
        return {};
    QList<Dataset::Column> columns;
    for (const TJSonValue &field : *fields)
        if (const TJSon *const definition = field.object())
            columns.append({ definition->OptString(u"FieldName"), kindOf(definition->OptInt(u"FieldType")) });
    auto rows = std::make_unique<Dataset>(columns);
    for (const TJSonValue &record : *records) {
        rows->append();
        // A null isn't set at all, so that valueFrom() can't turn it into 0 or false.
        for (const Dataset::Column &column : columns)
            if (const TJSonValue &value = record.object() ? record.object()->Opt(column.name) : record; !value.isNull())
                rows->set(column.name, valueFrom(value, column.kind));
        rows->post();
    }
    rows->first();
    return rows;
}

} // namespace

bool SaveDataSetToJsonFile(const Dataset &rows, const QString &fileName)
{
    TJSonArray fields, records;
    for (int column = 0; column < rows.columns().size(); ++column) {
        const auto &[name, kind] = rows.columns().at(column);
        const TFieldType type = typeOf(kind);
        fields.put(TJSon{ { u"FieldName"_s, name }, { u"FieldType"_s, int(type) },
            { u"FieldSize"_s, type == ftString ? longestText(rows, column) : 0 } });
    }
    for (int row = 0; row < rows.count(); ++row) {
        TJSon record;
        for (int column = 0; column < rows.columns().size(); ++column)
            record.PutOpt(rows.columns().at(column).name, valueOf(rows, row, column));
        records.put(record);
    }
    return TJSon{
        { u"FieldCount"_s, fields.length() }, { u"FieldDefs"_s, fields }, { u"RecordCount"_s, records.length() },
        { u"Records"_s, records }
    }.SaveToFile(fileName, Compact, utf8);
}

std::unique_ptr<Dataset> LoadDataSetFromJsonFile(const QString &fileName)
{
    try {
        // A ParcelError ends like a file without the two arrays: the caller gets null.
        return datasetOf(TJSon::fromFile(fileName, true, utf8));
    } catch (const ParcelError &) {
        return {};
    }
}
