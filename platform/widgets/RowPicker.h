#pragma once

#include "platform/widgets/Dialog.h"
#include "platform/widgets/GridColumn.h"

class Dataset;
class Grid;
class QLineEdit;

// Lets the user choose a row of any dataset. The chosen row is then the dataset's current one; after leaving without a
// choice it is the one that the user looked at last.
//
// Typing finds, the arrows go through what is found, Enter takes, Esc leaves.
class RowPicker : public Dialog
{
public:
    struct Options
    {
        QString title;
        QList<GridColumn> columns = {}; // all of them are searched, also those that aren't visible
        bool multiSelect = false;
        QString tickKey = {}; // gives each row a box; see Grid::setTickKey
        // What was typed or scanned to find the rows. A row that is meant by it alone is taken at once, without a list.
        QString typed = {};
        std::function<void()> check = {}; // of the chosen row; may throw Refused, then the dialog stays open
        std::function<void(const QList<GridColumn> &columns)> storeLayout = {}; // gives a button for it
    };

    RowPicker(QWidget *at, Dataset &data, const Options &options);

    bool pick(); // true: chosen
    Grid &grid() { return *m_grid; } // for colours, and for the rows selected or ticked

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool has(const QString &text) const;
    int meantRow() const;
    void widen();
    void find(const QString &text);
    bool typeIntoFinder(QKeyEvent *event);

    Dataset &m_data;
    Grid *m_grid;
    QLineEdit *m_wanted;
    QStringList m_searched;
    QString m_typed;
    std::function<void()> m_check;
};
