#pragma once

#include "client/documents/DocumentView.h"

// A saved document again, by its number: to read, to print, and from there to its files and to where its lines came
// from.
class TCaXun_recur_Frm : public Page
{
public:
    TCaXun_recur_Frm(Session &session, const QString &number);

    DocumentView &view() { return *m_view; }

protected:
    void showEvent(QShowEvent *event) override;

private:
    void print(Templates templates);

    Session &m_session;
    DocumentView *m_view;
    bool m_wasShown = false;
};
