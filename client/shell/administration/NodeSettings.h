#pragma once

#include "platform/widgets/Page.h"

class FieldForm;
class QLabel;
class Session;

// Whether and how this workstation reaches the nodes outside the shop.
class NodeSettings : public Page
{
public:
    explicit NodeSettings(Session &session);

private:
    void save();
    void showState();

    Session &m_session;
    FieldForm *m_form;
    QLabel *m_state;
};
