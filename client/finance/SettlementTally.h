#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Dialog.h"

class FieldForm;
class Grid;
class QCheckBox;
class Session;
class TotalsPanel;

// Which of the offered documents, or lines of documents, are settled, and with how much of what is open.
class SettlementTally : public Dialog
{
public:
    // `owner`: of the offered rows in tmp_dj_jsmx, where every change is stored at once.
    SettlementTally(QWidget *at, Session &session, const QString &owner, bool byLine);

private:
    QWidget *makeFinder();
    void makeGrid();
    std::optional<QVariant> take(const QString &column, const QVariant &typed);
    void takeAll(bool all);
    void chooseGoods();
    void find();
    void showTotals();

    Session &m_session;
    const QString m_owner;
    const bool m_byLine;
    QString m_hint;
    Dataset m_rows;
    Grid *m_grid;
    TotalsPanel *m_totals;
    QCheckBox *m_all;
    FieldForm *m_finder = nullptr;
    QString m_goods; // spid that is looked for
};
