#pragma once

#include "client/retail/bill/BillLines.h"
#include "client/retail/bill/OpenBillNote.h"
#include "client/retail/bill/Shift.h"
#include "client/retail/bill/TillSettings.h"
#include "client/retail/checkout/Receipts.h"
#include "client/shell/Calculator.h"
#include "client/shell/Definition.h"
#include "platform/widgets/Commands.h"

#include <QTimer>
#include <QWidget>

class Field;
class FieldGroup;
class Grid;
class QLabel;
class TLs_Pos_ShouKuan;
struct ModuleCall;

// The till: goods are scanned or typed, each line is priced at once, F12 takes the money.
class TLs_Pos_Frm : public QWidget
{
public:
    TLs_Pos_Frm(Session &session, const ModuleCall &call);

    BillHead &head() { return m_head; }
    BillLines &lines() { return m_lines; }

protected:
    void showEvent(QShowEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    // its parts
    void addCommands();
    void addHiddenCommands();
    QWidget *makeToolBar();
    QWidget *makeTotals();
    QWidget *makeResults();
    QWidget *makeKeys();
    QWidget *makeHeadFields();
    QWidget *makeLineFields();
    void makeGrid();
    void Setup_GongNeng();
    void listen();

    // lines
    bool attempt(const std::function<void()> &work);
    bool handleLineKey(Field &field, const QKeyEvent &key);
    void enterGoods(const QString &typed);
    void beginLine();
    void up_selectshl();
    bool mayTypeQuantity(const QString &key);
    std::optional<QVariant> ColumnsUpdateData(const QString &column, const QVariant &typed);
    void chooseFromList(const QString &column);
    void mxls_hz_sshje();

    // head
    bool handleHeadKey(Field &field, const QKeyEvent &key);
    void lookUpHead(const QString &field, const QString &typed, bool takesOnly);
    void hyk_RzEditExit();

    // the bill
    void openBill();
    void startDay();
    void act_Delete_one_mxspExecute();
    void act_DeleteAllExecute();
    void LS_ShouKuan();
    void finishSale(const TLs_Pos_ShouKuan &checkout);
    void Initialization_Next_new_dj();
    void focusAfterCheckout();
    void requireBuyer();
    void recallTraceCodes();

    // small commands
    void lock();
    void chooseSeller();
    void Action_banzuExecute();
    void Action_hykExecute();
    void act_Chang_hykExecute();
    void tellOfRefunds();
    void startCalculator() { ::startCalculator(m_session); }
    void reprint();
    void openDrawer();
    void WanNeng_Print_Design_xiaopiao();
    void WanNeng_Print_Design_xiaopiaoyipi();
    void designReceipt(bool inBatch);
    void storeWidths();
    QString refundsElsewhere() const;
    bool mayLeave();

    // saying
    void warnSoon(const QString &text);
    void hint(const QString &text);
    void log(const QString &caption) const;

    Session &m_session;
    const QString m_function;
    const RetailProfile m_profile;
    const TillSettings m_settings;
    const Definition m_definition;
    Counter m_counter;
    BillHead m_head;
    BillLines m_lines;
    Shift m_shift;
    const OpenBillNote m_note;
    Receipts m_receipts;
    Commands m_commands;

    FieldGroup *m_headFields;
    FieldGroup *m_lineFields;
    Grid *m_grid;
    QLabel *lbl_tishi, *m_listed, *m_paid, *m_quantity;
    QLabel *lbl_sshje, *lbl_shkje, *lbl_zhaol, *lbl_yhje;
    QStringList m_warnings; // to be shown in one box
    QTimer m_clock;
    bool m_isReady = false; // the first focus starts no line
    bool m_mayReturn = false; // ReturnAllowed
    bool m_hasDisplay;
};
