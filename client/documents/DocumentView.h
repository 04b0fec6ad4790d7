#pragma once

#include "client/documents/DocumentPrint.h"
#include "client/documents/SavedDocuments.h"
#include "platform/widgets/Page.h"

class Grid;
class QLabel;
class TotalsPanel;

// A saved document as its form showed it, to be read only: head, lines and totals. For re-display, reviews, and any
// window that shows the document behind a number.
class DocumentView : public Page
{
public:
    DocumentView(Session &session, const QString &type);

    void show(const QString &number);
    using QWidget::show;

    const Definition &definition() const { return m_saved.definition(); }
    const Values &head() const { return m_head; }
    Dataset &lines() { return m_lines; }
    QString reversal() const; // of the current line, or else the last one; empty without any
    Grid *grid() const { return m_grid; } // null without lines
    PrintedDocument printed() const;

private:
    Session &m_session;
    SavedDocuments m_saved;
    Values m_head;
    Dataset m_lines;
    Rows m_reversals; // the number of each for every line that it took back
    QLabel *m_notes; // what it takes back, its way to another shop
    FieldGroup *m_boxes;
    Grid *m_grid = nullptr;
    TotalsPanel *m_totals = nullptr;
};
