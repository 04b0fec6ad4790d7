#include "exchange/nodes/RemoteDb.h"

QStringList linesIn(const QString &text)
{
    QString plain = text;
    plain.remove(u'\r');
    if (plain.endsWith(u'\n'))
        plain.chop(1);
    return plain.isEmpty() ? QStringList() : plain.split(u'\n');
}

void appendRows(ParcelTable &all, const ParcelTable &page)
{
    if (all.columns().isEmpty()) {
        all = page;
        return;
    }
    for (const auto row : page) {
        QVariantList values;
        for (const ParcelTable::Column &column : all.columns())
            values.append(row.value(column.name));
        all.append(values);
    }
}

int pageCount(int records, int recordsPerPage)
{
    const int size = qMax(recordsPerPage, 1);
    return records / size + (records % size > 0);
}
