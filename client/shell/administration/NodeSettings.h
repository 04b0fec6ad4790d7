#pragma once

#include "platform/widgets/Page.h"

class FieldGroup;
class QLabel;
class Session;
struct MiddlewareSettings;

// Whether and how this workstation reaches the nodes outside the shop.
class NodeSettings : public Page
{
public:
    explicit NodeSettings(Session &session);

private:
    void addLines(const MiddlewareSettings &now);
    void showKept(const MiddlewareSettings &now); // that there are secrets, not which
    void save();
    void showState();

    Session &m_session;
    FieldGroup *m_fields;
    QLabel *m_state;
};
