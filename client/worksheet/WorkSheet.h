#pragma once

#include "client/worksheet/Hold.h"
#include "client/worksheet/WorkSheetKind.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Page.h"

#include <QTimer>

class QLabel;

// To be added when something is stored that no till heeds until this setting is on.
QString unlessOn(const Session &session, const QString &setting);

// A window where lines are collected in a work table until a database function takes them over: a count, a report of
// shortages. Each line is stored when it is left, so nothing is lost with the program.
//
// It stands in a tab, is a page of SheetPages, or opens over another window by showOver().
class WorkSheet : public Page
{
public:
    WorkSheet(Session &session, const WorkSheetKind &kind);

    Session &session() const { return m_session; }
    const WorkSheetKind &kind() const { return m_kind; }
    Dataset &lines() { return m_lines; }
    const Dataset &lines() const { return m_lines; }
    Grid &grid() { return *m_grid; }
    FieldGroup &head() { return m_head->fields(); }
    const Values &key() const { return m_key; }
    Values known() const; // what functions get, and statements
    bool hasChanged() const { return m_hasChanged; } // since it was opened, posted or saved
    void markChanged() { m_hasChanged = true; } // by lines that nobody wants to choose again
    void markStored(); // as after posting: closing loses nothing
    void setNote(const QString &text); // above the lines
    void setEmptyText(const QString &text); // in their place, until clear()

    void settle(); // stores what is being typed
    void checkHead(); // refuses when something needed is empty
    // Stores it, calls the function and shows what it has left.
    Values call(const QString &function, const Values &more = {});
    Values callOnly(const QString &function, const Values &more = {}); // the lines stay as they are shown
    void reload(); // all lines, from the database, and the head where it is kept
    void showOnly(
        const std::function<bool(int sourceRow)> &keeps); // until a finder or reload() shows others; empty: all
    void clear(); // takes them out of it
    void renew(); // a sheet without lines
    void letGo(); // stores what is being typed; beforeLeave may refuse
    void open(const Values &key); // another one, by the values of its key, after letGo()
    void save(bool staysOpen = true);
    // Asks before lines or a typed head are lost that nobody has saved, and drops them.
    bool mayDrop();
    bool mayLeave(); // the same when it is closed; nothing goes before drop()
    void drop();

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void makeHead();
    void makeFinders(Page &right);
    void prepareLines();
    void prepareGrid();
    bool hold(const QString &name);
    bool takeAbandoned();
    void takeUp(const QString &own);
    void finishLeft();
    QStringList tables() const;
    void start();
    void finish();
    bool mayLose();
    void keepHead();
    void storeHead();
    bool hasTypedHead();
    void emptyHead();
    void dateHead(const QString &since = {});
    void startLine();
    void take(const QString &column, const QVariant &typed);
    void tellState();
    void find(const SheetFinder &finder, const QString &typed);
    bool choose(const SheetSource &source, const QString &typed, bool asNewLine);
    bool lookUp(const QString &column, const QString &typed);
    void goToTyped();
    void findScanned(const QString &code);
    bool moveOn(const QString &field);
    void drawKey();
    QString condition() const;
    void post();
    Report report() const;
    void run(const QString &command);

    Session &m_session;
    const WorkSheetKind m_kind;
    Dataset m_lines, m_headRow;
    Grid *m_grid;
    Commands m_menu; // of the lines
    FieldForm *m_head = nullptr;
    QWidget *m_finder = nullptr;
    QLabel *m_note, *m_state;
    QTimer m_stateLater;
    QString m_firstStep, m_emptyText; // one of them stands in an empty sheet
    Values m_key;
    Values m_shownKey; // whose lines are there
    Hold m_hold;
    QString m_call; // the same until its answer has come
    bool m_hasChanged = false; // since it was opened
    QString m_day; // of the head
    bool m_isSearched = false; // a finder hides some
    bool m_isGivenUp = false; // what is dropped when it closes
    bool m_hasLookedUp = false;
};
