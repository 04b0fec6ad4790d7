#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Dialog.h"

class QPushButton;
class QTabWidget;
class Session;

// What expires soon or has expired: goods, and certificates of partners. In a chain also what doesn't reach the other
// shops.
class TFrmRemindsCenter : public Dialog
{
public:
    explicit TFrmRemindsCenter(Session &session);

    void SetRemindState(const QString &state); // 锁定: only its button closes it

    void reject() override;

private:
    void addPage(const QString &title, const QString &message, Dataset &rows, const QString &layout);

    Session &m_session;
    Dataset m_goods, m_certificates, m_chain;
    QTabWidget *m_pages;
    QPushButton *m_close;
    bool m_mustBeSeen = false;
};
