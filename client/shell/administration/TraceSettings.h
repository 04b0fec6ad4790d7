#pragma once

#include "platform/widgets/Page.h"

class CheckField;
class Session;

// 码上放心追溯码设置: whether the shop uses the drug trace platform, and who it is there.
class TFrmmsfx_set : public Page
{
public:
    explicit TFrmmsfx_set(Session &session);

private:
    void btn_getClick();
    void btn_SaveClick();

    Session &m_session;
    CheckField *cxchckbx_msfx;
    FieldForm *m_firm;
};
