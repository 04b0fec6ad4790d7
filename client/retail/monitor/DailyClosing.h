#pragma once

#include "platform/widgets/Dialog.h"

class QLabel;
class Session;

// 零售日清: the goods of all bills that still wait leave the stock.
class TLs_riqing_Frm : public Dialog
{
public:
    explicit TLs_riqing_Frm(Session &session);

private:
    void closeDay();

    Session &m_session;
    QLabel *m_state;
};
