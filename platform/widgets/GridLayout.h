#pragma once

#include "platform/data/Database.h"
#include "platform/widgets/GridColumn.h"

// A table that keeps the columns of grids, one row a column; those of width 0 aren't shown. A name left out: the table
// doesn't keep that.
struct LayoutTable
{
    QString table;
    QString key; // which grid
    QString order, field, title, width;
    QString editable = {};
    QString colour = {}, fontName = {}, fontColour = {}, fontSize = {}, fontStyle = {};
    QString hasFooter = {}, footer = {};

    static LayoutTable lists();
    static LayoutTable listsBeingChanged();
    static LayoutTable masterLists();
    static LayoutTable schemes();
    static LayoutTable editableGrids();
};

// Reads and stores the columns of a grid under a name.
class GridLayout
{
public:
    GridLayout(Database &database, const LayoutTable &table)
        : m_database(database)
        , m_table(table)
    {
    }

    QList<GridColumn> read(const QString &name) const; // none: nothing is stored under that name
    // All columns anew. `others` are further columns of the table, such as the caption of the grid.
    void store(const QString &name, const QList<GridColumn> &columns, const Values &others = {}) const;
    // Order, width and editability of the columns that are there; titles and colours stay.
    void update(const QString &name, const QList<GridColumn> &columns) const;

private:
    Database &m_database;
    LayoutTable m_table;
};
