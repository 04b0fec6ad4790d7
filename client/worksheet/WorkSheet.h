#pragma once

#include "client/worksheet/WorkSheetKind.h"
#include "platform/widgets/Grid.h"

class QLabel;
class QVBoxLayout;
class Report;

// A window where lines are collected in a work table until a database function takes them over: a count, a report of
// shortages. Each line is stored when it is left, so nothing is lost with the program.
class WorkSheet : public QWidget
{
public:
    WorkSheet(Session &session, const WorkSheetKind &kind);

    Session &session() const { return m_session; }
    Dataset &lines() { return m_lines; }
    Grid &grid() { return *m_grid; }
    FieldGroup &head() { return m_head->fields(); }
    Values known() const; // what functions get, and statements
    void setNote(const QString &text); // above the lines

    // Takes what is being typed, calls the function and shows what it has left.
    Values call(const QString &function, const Values &more = {});
    void reload(); // all lines, from the database
    void clear(); // takes them out of it
    void renew(); // a sheet without lines
    void open(const QString &key); // another one, as a draft
    void save();
    // Asks before lines are lost that nobody has saved, and drops them.
    bool mayDrop();

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void makeHead(QVBoxLayout &all);
    QWidget *makeFinders();
    void prepareLines();
    void prepareGrid();
    void start();
    void leave();
    void startLine();
    void tellFound();
    void find(const SheetFinder &finder, const QString &typed);
    bool choose(const SheetSource &source, const QString &typed, bool asNewLine);
    void goToTyped();
    bool moveOn(const QString &field);
    QString condition() const;
    void post();
    Report report() const;
    void run(const QString &command);

    Session &m_session;
    const WorkSheetKind m_kind;
    Dataset m_lines;
    Commands m_commands;
    Grid *m_grid;
    Commands m_menu; // of the lines
    FieldForm *m_head = nullptr;
    QWidget *m_finder = nullptr;
    QLabel *m_note, *m_found;
    QString m_key;
    bool m_hasChanged = false; // since it was opened
    bool m_isSearched = false; // a finder hides some
    bool m_hasLookedUp = false;
};
