#pragma once

#include "client/query/QueryKind.h"
#include "platform/widgets/Page.h"

class QGridLayout;
class QLabel;
class Session;

// What people choose from when they write the cash journal: the accounts, and five lists of words.
struct CashList
{
    int type; // BaseInfoType; 22: the accounts
    QString title;
    QString column; // of the entries, where its words are stored
};
const QList<CashList> &cashLists(); // the words
CashList cashAccounts();
QStringList cashListValues(Session &session, const CashList &list);

// The entries for which the condition holds; they are called m, their accounts a.
QueryList cashEntries(const QString &condition);

// The cash book of the shop, apart from the ledgers: accounts with their balances, entries, and the lists behind them.
class TCW_LiuShuiZhang_Frm : public Page
{
public:
    explicit TCW_LiuShuiZhang_Frm(Session &session);

private:
    QWidget *makeAccounts();
    void showAccounts();
    QWidget *makeQuery();
    QWidget *makeLists();
    QWidget *makeList(const CashList &list);

    Session &m_session;
    QueryWindow *m_entries = nullptr;
    QGridLayout *m_accounts = nullptr;
    QLabel *m_total = nullptr;
};
