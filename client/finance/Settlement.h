#pragma once

#include "client/chooser/WindowClerk.h"
#include "client/definitions/Definition.h"
#include "client/definitions/LookUp.h"
#include "client/shell/Report.h"
#include "client/worksheet/Hold.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
class TotalsPanel;

// Settles what customers owe, or what suppliers are owed: the type of the document says which. The user chooses what is
// settled, and into which account books the money goes.
class Tdj_xsjsd_frm : public Page
{
public:
    Tdj_xsjsd_frm(Session &session, const QString &type);

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    enum class By { Document, Line, Salesman };

    QWidget *makeHead();
    QWidget *makeWays();
    QWidget *makeLists();
    void startAnew();
    void clear();
    void reload();
    void openList(Field &box);
    void showOwed();
    void settle(By by);
    void chooseBook(const QString &typed);
    double sum(QStringView column) const; // of the payments
    double dueAt(int row) const;
    void showTotals();
    void run(const QString &command);
    void save();
    Values partners() const;
    Report report();

    Session &m_session;
    Definition m_definition;
    const QString m_owner; // of the work rows: this workstation, and this type
    Hold m_hold;
    Dataset m_head; // in memory
    QString m_day; // on which it was begun
    Dataset m_payments; // a line for each account book
    Dataset m_settled; // the documents or lines that were ticked
    WindowClerk m_clerk;
    HeadLookUp m_lookUp;
    FieldForm *m_form = nullptr;
    Grid *m_paymentGrid, *m_settledGrid;
    TotalsPanel *m_totals;
    By m_by = By::Document;
};
