#pragma once

#include "platform/widgets/Page.h"

class QPlainTextEdit;
class Session;

// 月末结转: closes the books up to a day.
class Tcw_ymjz_frm : public Page
{
public:
    explicit Tcw_ymjz_frm(Session &session);

protected:
    void showEvent(QShowEvent *event) override;

private:
    void closeBooks();
    void tellBefore();
    void settleDays();

    Session &m_session;
    FieldGroup *m_fields;
    QPlainTextEdit *m_steps;
    QString m_waiting; // what is said of bills that this closing leaves to the next one
    QString m_openMonth; // says what becomes of a month that nobody has closed
};
