#pragma once

#include "platform/widgets/GridColumn.h"

class Dataset;
class Grid;
class Session;

// Where the columns of a grid are kept: their order, widths, titles and colours, alike at every workstation.
struct KeptLayout
{
    enum Store {
        Lists, // lists and pickers, by table; also what can be edited, and the sums
        MasterLists, // the lists of master data, by table
        Schemes, // by a code of their own
        OwnColumns, // the window says which columns there are
    };

    Store store;
    QString name; // of the table, or the code
    QString title = {}; // what people call it
    QStringList withheld = {}; // columns that this user doesn't see, besides what withheldPrices() says; others do
};

// Gives the grid its kept columns, and 网格宽度设置 in its popup menu to keep them as the user has arranged them. What
// the window has said of a column stays: its format, colours, boxes and choices; amounts without a format have two
// decimals. Without a kept layout the grid keeps its own columns, or shows all that the rows have. Its footer, and
// paper, say what amounts mean (AmountNote.h).
void applyLayout(Grid &grid, Session &session, const KeptLayout &layout);

// What the entry in the popup menu does, for windows that have a button for it.
void storeLayout(Grid &grid, Session &session, const KeptLayout &layout);
void keepLayout(Grid &grid, Session &session, const KeptLayout &layout); // the same without a word

// The kept columns, for a picker; without any, all that the rows have.
QList<GridColumn> layoutColumns(Session &session, const KeptLayout &layout, const Dataset *rows);

// At which no text of a column is cut, of those that tell goods of one name apart: pack and maker. 0 for others.
int wholeWidth(const QString &column);

// Titles by the names of the columns, from fldlist; others stay.
void ApplyFldListCaptions(Grid &grid, Session &session);

// Sums below all columns that hold amounts and quantities, by their names; not below balances that run from row to row.
void SetGridSumFooters(Grid &grid);
