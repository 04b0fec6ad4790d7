#pragma once

#include "client/retail/bill/CustomerDisplay.h"
#include "client/retail/bill/TillSettings.h"
#include "client/retail/checkout/OpenPayments.h"
#include "client/retail/checkout/Receipts.h"
#include "client/worksheet/Hold.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
class QLabel;
class QRadioButton;
class Session;
struct PayableBill;

// Takes goods of a sale back: the day, the sale or the goods, the lines, and the money goes where it came from.
class TFrmLs_pos_refund : public Page
{
public:
    explicit TFrmLs_pos_refund(Session &session);

private:
    void makeSteps();
    void makeSale();
    void makeLists();
    bool handleKey(const Field &field, int key);
    Rows ask(const QString &function, const QString &kind, const QString &wanted) const;
    std::optional<Values> find(const QString &kind, const QString &wanted, const QString &layout, const QString &title);
    void findSale();
    void findGoods();
    void chooseLines();
    QList<Rows> read(const QList<Query> &also = {});
    void checkLine();
    void removeLine();
    void checkLeave(const PayableBill &bill);
    void refund();
    void clearPaidBack();
    void beginAnew();
    void designReceipt();
    Values known() const; // the workstation, the till, who works here

    Session &m_session;
    Hold m_hold; // lines of one workstation
    TillSettings m_settings;
    Receipts m_receipts;
    OpenPayments m_payments;
    CustomerDisplay m_display;
    Dataset m_lines, m_tenders;
    Values m_sale; // that is taken back
    QString m_allowed; // the pieces that may come back
    Values m_paidBack; // the refund that is over, as long as its lines are still here: the server has gone meanwhile

    QString m_today; // when something was last looked for

    FieldGroup m_fields;
    QRadioButton *m_bySlip, *m_byGoods;
    QLabel *m_goods;
    Grid *m_grid, *m_tenderGrid;
    Commands m_lineMenu;
};
