#pragma once

#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Page.h"

class Session;

// What a doctor of Chinese medicine finds at a member and advises.
class TBingLi_gl_Frm : public Page
{
public:
    explicit TBingLi_gl_Frm(Session &session);

private:
    void begin();
    void findMember();
    void store();

    Session &m_session;
    FieldForm *m_form;
    QString m_day; // on which it was begun
    QString m_number; // of the record that is being kept; the same one until it is known to be
};
