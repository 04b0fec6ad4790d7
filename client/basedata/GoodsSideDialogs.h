#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Dialog.h"

class Grid;
class QLineEdit;
class Session;

// The prices of one article in each branch; in a branch, its own. 0 means the price of all.
class TFrmChain_ShangPin_PriceManage : public Dialog
{
public:
    TFrmChain_ShangPin_PriceManage(QWidget *at, Session &session, const Dataset &goods);

private:
    void list(const QString &article);

    Session &m_session;
    QString m_article, m_change; // for the log
    Dataset m_prices;
};

// What was paid for an article until now, as the caller has found it.
class TInfo_BaseShPZL_getlastjj : public Dialog
{
public:
    TInfo_BaseShPZL_getlastjj(QWidget *at, Session &session, Dataset &history);
};

// Hides all goods, partners or locations that aren't marked for GSP, and brings them back. Asks for a code first.
class TInfo_BaseShpzl_gaoji : public Dialog
{
public:
    TInfo_BaseShpzl_gaoji(QWidget *at, Session &session);

private:
    struct Kind;
    void addKind(const Kind &kind);
    void checkCode();
    void change(const Kind &kind, bool hides);

    Session &m_session;
    QLineEdit *m_code;
    QWidget *m_kinds;
};
