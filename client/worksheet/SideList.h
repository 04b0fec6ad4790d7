#pragma once

#include "client/worksheet/WorkSheetKind.h"
#include "platform/widgets/Grid.h"

#include <QTimer>

class QVBoxLayout;

// Rows at the left of a work sheet: documents to open, goods whose batches are the lines, gifts to take lines from.
struct SideListKind
{
    struct Search
    {
        QString caption;
        RowReader rows;
    };

    QString name = {};
    RowReader rows = {}; // they know the head of the sheet
    KeptLayout layout = { KeptLayout::Lists, {} };
    QList<GridColumn> columns = {};
    QList<Search> finders = {}; // boxes; the readers also know what is `typed`
    QString all = {}; // the rows, as the first entry of a drop-down with further choices of them
    QList<Search> choices = {};
    // The lines are those of the current row, by the columns of the sheet's key, as soon as the keys rest.
    bool opens = true;
    std::function<void(WorkSheet &, const Values &row)> onCurrent = {}; // instead
    std::function<void(WorkSheet &, const Values &row)> onTaken = {}; // Enter or a double click
};

class SideList : public QWidget
{
public:
    SideList(WorkSheet &sheet, const SideListKind &kind);

    Grid &grid() { return *m_grid; }
    Dataset &rows() { return m_rows; }
    void read(); // all rows anew; the current one stays
    static SideList &of(WorkSheet &sheet);

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void makeSearches(QVBoxLayout &all);
    void show(const RowReader &reader, const QString &typed = {});
    bool catchUp();
    void follow();

    WorkSheet &m_sheet;
    const SideListKind m_kind;
    Dataset m_rows;
    Grid *m_grid;
    QTimer m_rest;
};
