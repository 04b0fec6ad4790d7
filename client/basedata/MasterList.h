#pragma once

#include "client/basedata/MasterTable.h"
#include "client/basedata/RecordDialog.h"
#include "client/shell/GridLayouts.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
class QHBoxLayout;
class QLineEdit;
class Report;
class Tree;

// The list of one table of master data: its classes, its rows, a find box. It refuses to open when the registry lacks
// something.
class TPublicInfo : public Page
{
public:
    TPublicInfo(Session &session, const MasterListKind &kind);
    ~TPublicInfo() override;

    void addRecord();
    // The same with a row that doesn't begin empty. What else is to be changed goes into the same transaction.
    void addFilled(
        const std::function<void(Dataset &row)> &fill, const std::function<void(const QString &id)> &alsoStore = {});
    void editRecord();

    Session &session() const { return m_session; }
    MasterTable &table() { return m_table; }
    Dataset &rows() { return m_rows; }
    Grid &grid() { return *m_grid; }
    Commands &menu() { return m_menu; } // of the grid
    QHBoxLayout &bottom() { return *m_bottom; } // beside the find box
    void find(const QString &text, int atMost = 0);
    void showWhere(const QString &condition, const Values &values);

private:
    KeptLayout keptLayout() const;
    void fillGrid();
    void addCommands();
    Report report();
    QWidget *makeTree();
    void readClasses();
    void showEvent(QShowEvent *event) override;
    void makeBottom();
    void fillMenu();
    void showPlace();
    void sayWhyEmpty(const QString &wanted = {});
    void showWhetherAll(int atMost);

    MasterClass currentClass() const;
    void showClass();
    void showAll();
    void moveTo(const QString &classId);
    MasterClass classOfNew();
    void followRow();
    QString placeOf(const MasterClass &shown) const;
    void enter(RecordEntry entry);
    void save();
    void remove();

    Session &m_session;
    MasterTable m_table;
    Dataset m_rows;
    QWidget *m_classes = nullptr;
    Tree *m_tree = nullptr;
    QString m_shownClass; // whose rows are listed; empty when they are chosen otherwise
    bool m_isPart = false; // there are more than those listed
    Grid *m_grid;
    Commands m_menu;
    QHBoxLayout *m_bottom = nullptr;
    QLineEdit *m_wanted = nullptr;
};
