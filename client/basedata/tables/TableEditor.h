#pragma once

#include "client/basedata/tables/SimpleTable.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
class QHBoxLayout;
class QLineEdit;
class Report;

// The rows of a small table of master data, changed in the grid or in the quick entry.
class TInfo_BaseData_Frm : public Page
{
public:
    enum class Deletion { Allowed, Never };
    TInfo_BaseData_Frm(Session &session, const QString &table, Deletion deletion = Deletion::Allowed);

    Dataset &rows() { return m_rows; }
    Grid &grid() { return *m_grid; }

private:
    void fillGrid();
    void addCommands();
    void makeBottom();
    void addFinder(QHBoxLayout &bottom, const QString &caption, const QStringList &columns);

    void showAll();
    void enterQuickly();
    void remove();
    void storeWidths();
    Report report();

    Session &m_session;
    SimpleTable m_table;
    Dataset m_rows;
    Grid *m_grid;
    QList<QLineEdit *> m_finders;
    Commands m_menu; // of the grid
};
