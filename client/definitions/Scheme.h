#pragma once

#include "platform/data/Database.h"

#include <QSize>
#include <functional>
#include <optional>

class Session;

// A stored statement that lists what can be chosen, and how its list looks.
struct Scheme
{
    QString code;
    QString title; // of its list
    QSize size;
    QStringList hidden; // columns that the list doesn't show
    QString statement; // several, joined by ";", where the caller says so

    // What a list of so many rows says below them: empty when it has all that there are.
    QString noteOfRest(qsizetype rows) const;
};

// The scheme that a hook names: zl_select_12, zl_12 or 12. Without a row its statement is empty.
Scheme schemeOf(Database &database, const QString &hook);
void readSchemes(Database &database, const QStringList &hooks); // in one trip: schemeOf() needs none after it

// Gives the :names in stored statements their values. Sources are asked in their order.
class StatementValues
{
public:
    using Source = std::function<std::optional<QString>(const QString &name)>;

    explicit StatementValues(const Session &session); // username, zydengji, fdbs, chbjs, bendian

    StatementValues &with(const Source &source);
    // hz_dwbh or hz.dwbh: what `textOf` says of dwbh.
    StatementValues &withFields(const QString &beginning, const std::function<QString(const QString &field)> &textOf);
    StatementValues &with(const QString &name, const QString &value);
    // Any name that nobody else knows.
    StatementValues &otherwise(const QString &value);

    Rows run(const QString &statement) const;
    Query asked(const QString &statement) const; // to be run with others
    // Statements joined by `separator`: the answer of the first one with rows, else of the last.
    Rows runFirstWithRows(const QString &statements) const;

private:
    Database &m_database;
    QList<Source> m_sources;
};
