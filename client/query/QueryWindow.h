#pragma once

#include "client/query/QueryKind.h"
#include "platform/data/SideQuery.h"
#include "platform/widgets/Page.h"

#include <QElapsedTimer>
#include <QTimer>

class Dataset;
class Grid;
class QLabel;
class QTabWidget;
class Session;
class TotalsPanel;

// The window of a query, in a tab or over another window.
class QueryWindow : public Page
{
public:
    QueryWindow(Session &session, const QueryKind &kind);

    void run(); // 查询
    void refresh(); // as at opening
    // Until 查询, one of those in front shows something else. `also` has values that no box has.
    void read(int list, const QString &statement, const Values &also = {});
    void goTo(int list, const Values &row); // by its key, once the rows are there that were just asked for
    bool stop(); // true when there was something to stop
    bool isBusy() const { return m_side.isBusy() || m_rest.isActive(); } // rows are still to come

    Session &session() const { return m_session; }
    FieldGroup *fields() const { return m_fields; } // null without boxes
    Dataset &rows(int list) const { return *inFront(list).rows; } // of the page in front, by their order there
    Grid &grid(int list) const { return *inFront(list).grid; }
    Grid &grid() const { return *listInUse().grid; }

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    struct List
    {
        const QueryList *kind;
        int page;
        Dataset *rows;
        Grid *grid = nullptr;
        TotalsPanel *figures = nullptr;
        QLabel *above = nullptr; // says whose rows they are
        List *leader = nullptr;
        int ledBy = -1; // the row of its leader that it shows
        QString owner = {}; // the same in words

        QString statement = {}; // what it reads
        Values asked = {}; // the boxes as they were then
        QString conditions = {}; // the same in words
        Values current = {}; // the row to go back to
        SideQuery::Question question = {}; // that its rows answer
        enum State { New, Stale, Asked, Stopped, Read } state = New;
        bool isLaidOut = false;
    };

    void makeBoxes();
    void leaveBox(Field &field, bool changed);
    void answer(const Field &box);
    void findScanned(const QueryBox &box, const QString &barcode);
    QWidget *makePage(int page);
    QWidget *makeList(List &list);
    void makeGrid(List &list);
    void obey(const QString &command);
    bool keyInBox(Field &field, const QKeyEvent &key);
    bool typeIntoBox(const Grid &from, const QKeyEvent &key);
    void pick(Field &field, const QString &scheme);
    const QueryBox &boxOf(const Field &field) const;

    void settle(); // stores a cell that is still being typed
    void checkBoxes() const;
    Values asked() const;
    QString conditions(const List &list, const Values &also = {}) const;
    void readLists(bool asAtOpening);
    void readPage();
    void readTitles(List &list);
    void finishReading();
    void showUsable();
    void readFollower(List &list);
    void ask(List &list, Values values);
    int placeOf(const List &list) const;
    void take(List &list, const Rows &rows);
    void tellFailure(List &list, const std::exception_ptr &problem);
    bool layOut(List &list);
    void sayBusy();

    List &inFront(int list) const;
    List &listInUse() const; // the one with the focus, else the first of the page in front
    void readOtherPages();
    Report report(bool isDesigned);
    void storeLayouts();
    Dataset *rowWith(const QStringList &columns) const;
    void openDocument();
    void openLedger();

    Session &m_session;
    const QueryKind m_kind;
    SideQuery m_side;
    FieldGroup *m_fields = nullptr;
    const Field *m_unanswered = nullptr; // a box that has changed since the rows were asked for
    QHash<QString, QStringList> m_companions; // by box: those that its list has filled too
    QTabWidget *m_pages = nullptr;
    std::vector<std::unique_ptr<List>> m_lists;
    QTimer m_rest; // after the keys that walk through a list
    QTimer m_tick;
    QElapsedTimer m_since;
};
