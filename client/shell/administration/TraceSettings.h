#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class CheckField;
class Session;

// 码上放心追溯码设置: whether the shop uses the drug trace platform, and who it is there.
class TFrmmsfx_set : public Page
{
public:
    explicit TFrmmsfx_set(Session &session);

private:
    void fetchFirm();
    void save();
    void storeFirm();

    Session &m_session;
    Dataset m_headOffice;
    CheckField *m_isOn;
    FieldForm *m_firm; // of its columns, once the shop uses it
};
