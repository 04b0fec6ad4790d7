#pragma once

#include <QWidget>

class CheckField;
class FieldForm;
class Session;

// 码上放心追溯码设置: whether the shop uses the drug trace platform, and who it is there.
class TFrmmsfx_set : public QWidget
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
