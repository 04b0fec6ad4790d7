#pragma once

#include "platform/reports/RowSource.h"

#include <QImage>
#include <optional>

// What a report prints: rows and variables by name.
struct ReportData
{
    struct NamedRows
    {
        QString name;
        QString title; // as the designer shows them
        RowSource rows;
        QString note = {}; // what they answer; a list that nobody has designed says it below its title
    };
    struct Variable
    {
        QString category;
        QString name;
        QString caption;
        QVariant value;
    };

    QList<NamedRows> sources; // the first are the main ones
    QList<Variable> variables;
    QHash<QString, QImage> pictures; // by the name of the picture in the template
    // Asked for names that are neither a variable nor a column.
    std::function<std::optional<QVariant>(const QString &name)> valueOf;

    void setRows(const QString &name, const RowSource &rows, const QString &title = {});
    // `name` may bring its caption: "djbh#单据编号". Templates may use either.
    void setVariable(const QString &category, const QString &name, const QVariant &value);

    int source(QStringView name) const; // -1 when there is none; empty: the main one
    const Variable *variable(QStringView name) const;
};
