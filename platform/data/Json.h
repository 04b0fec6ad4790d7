#pragma once

#include "platform/data/Dataset.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

// What functions of the database take as jsonb.
inline QString asText(const QJsonObject &object)
{
    return QString::fromUtf8(QJsonDocument(object).toJson(QJsonDocument::Compact));
}

inline QString asText(const QJsonArray &array)
{
    return QString::fromUtf8(QJsonDocument(array).toJson(QJsonDocument::Compact));
}

inline QJsonObject rowAsJson(const Dataset &rows, int row)
{
    QJsonObject object;
    for (const Dataset::Column &column : rows.columns())
        object.insert(column.name.toLower(), rows.textAt(row, column.name)); // as jsonb_populate_record() knows it
    return object;
}
