#pragma once

#include "platform/data/Rows.h"

#include <functional>

class Dataset;

// Rows as reports and exports read them: by column and place, in the order in which they are shown. They are read when
// something is printed, so a source that stands for a Dataset always gives its present rows.
struct RowSource
{
    enum class Footer { None, Count, Sum, Average, Least, Greatest };

    struct Column
    {
        QString name = {};
        QString title = {}; // empty: the name
        Rows::Kind kind = Rows::Kind::Text;
        QString format = {}; // of numbers and dates
        int width = 0; // in pixels of a grid; 0: as the values need
        Footer footer = Footer::None;
        bool hidden = false; // templates may use it; lists and exports leave it out

        const QString &shownName() const { return title.isEmpty() ? name : title; }
        bool isNumber() const { return kind == Rows::Kind::Integer || kind == Rows::Kind::Number; }
    };

    QList<Column> columns = {};
    std::function<int()> count = [] { return 0; };
    std::function<QVariant(int row, int column)> value = {};

    int column(QStringView name) const; // by name, else by title, in any letter case; -1 when there is none
    // What stands below a column: a number, or an invalid value without a footer.
    QVariant footer(int column) const;

    RowSource listed() const; // without the hidden columns

    static RowSource of(const Dataset &rows);
    static RowSource of(const Rows &rows);
    static RowSource of(const QList<Values> &rows); // columns are those of the first
};
