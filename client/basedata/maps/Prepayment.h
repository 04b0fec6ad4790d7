#pragma once

#include "platform/widgets/Page.h"

class QRadioButton;
class Session;

// Money paid to a supplier or received from a customer in advance.
class TFrmDanWei_yfk : public Page
{
public:
    explicit TFrmDanWei_yfk(Session &session);

private:
    void pickPartner(const QString &text);
    void showBalances();
    void store();

    Session &m_session;
    FieldGroup *m_fields;
    QRadioButton *m_isPurchase;
    QString m_partner; // dwbh
    QStringList m_sent; // what the last press of the button asked for, until it has succeeded
    QString m_callId; // of that
};
