#pragma once

#include "client/definitions/Definition.h"
#include "client/retail/bill/BillLines.h"
#include "client/retail/bill/CustomerDisplay.h"
#include "client/retail/bill/OpenBillNote.h"
#include "client/retail/bill/Shift.h"
#include "client/retail/bill/TillSettings.h"
#include "client/retail/checkout/Receipts.h"
#include "client/retail/screen/BillScreenKind.h"
#include "platform/widgets/Commands.h"

#include <QDeadlineTimer>
#include <QTimer>
#include <QWidget>

class Field;
class FieldGroup;
class Grid;
class QLabel;

// Where retail bills are typed, at the till, at the slip station and in the clinic: goods are scanned or typed, each
// line is priced at once, F12 ends the bill and begins the next.
class BillScreen : public QWidget
{
public:
    BillScreen(Session &session, const BillScreenKind &kind);

    // --- what commands work with ---
    Session &session() const { return m_session; }
    const TillSettings &settings() const { return m_settings; }
    const Definition &definition() const { return m_definition; }
    BillHead &head() { return m_head; }
    BillLines &lines() { return m_lines; }
    Receipts &receipts() { return m_receipts; }
    CustomerDisplay &display() { return m_display; }
    Grid &grid() { return *m_grid; }
    const QString &function() const { return m_kind.function; } // of the menu
    bool mayDo(const QString &operation) const;
    bool mayEnd(const QString &operation) const; // the open bill with it

    void focusGoods(); // and so a new line begins
    bool isArticle(const QString &code) const; // that was scanned into a text
    void takeScan(const QString &code); // it is sold
    bool typeGoods(QKeyEvent &key); // false when it is no text
    void focusHead(QStringView field);
    void chooseHead(const QString &field); // from its list
    void focusLastQuantity();
    void hint(const QString &text); // in the line below the goods
    void warnSoon(const QString &text); // several make one box
    void log(const QString &caption) const; // a command has begun

    void catchUp(); // with what the server has done, before anything else happens
    void takeTyped(); // what still stands in a field; throws when that is refused
    void store(); // with that
    void finish(); // F12
    QList<Rows> begin(const QList<Query> &questions = {}); // the next bill; asks the old one before it goes
    void leavePayment(); // goods have been taken off the bill
    bool takesCards() const; // a doctor chooses her patient
    bool takeCard(const QString &code); // that was scanned where goods belong
    // The head has another one: prices may change. Until that is answered they stay, and so does the card `before`.
    void takeCard(const Values &before = {});
    Values shownCard(); // by the customer who is here
    Values withCard(const Values &shown, Values head); // a bill that comes back, for who has shown this card
    enum class Next { NoCard, Card }; // then that one's prices are told, not those without any
    void dropCard(Next next = Next::NoCard); // and so do those that it gave
    void changeCard(); // its box is empty for another one
    void forgetCustomer(); // the goods are gone
    void giveUpGoods(); // all of them
    // The customer of a bill that has waited; see BillHead. Its goods follow: lines().welcomeBack().
    void welcomeBack(const Values &head, const QList<Query> &first = {});
    void leave();
    // When the window around it closes: nobody loses goods, and there is no question.
    void refuseGoods();
    void putAway();

protected:
    bool hasLeft() const { return m_hasLeft; }
    void showEvent(QShowEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    // its parts
    void addCommands();
    void addLineMenu();
    QWidget *makeToolBar();
    QWidget *makeTotals();
    QWidget *makeResults();
    void fitResults();
    QWidget *makeKeys();
    QWidget *makeHeadFields();
    QWidget *makeLineFields();
    void makeGrid();
    bool isHidden(const QString &field) const;
    void applyRights();
    void listen();

    // lines
    void storeHead();
    bool attempt(const std::function<void()> &work, bool isAsked = true);
    void showOnce(QWidget *back, bool isAsked);
    bool handleLineKey(Field &field, const QKeyEvent &key);
    void enterGoods(const QString &typed, bool hasWaited = false);
    bool isMeant(const QString &article, bool hasWaited);
    void startLine();
    bool beginLine(bool isAsked = true); // or only the focus has come
    void enterWaiting();
    void keepWaiting(const QString &code);
    void tellWhatWaits();
    bool handleGridKey(const QString &column, QKeyEvent &key);
    void chooseBatch();
    bool mayReturn(const Returned &goods);
    std::optional<QVariant> takeCell(const QString &column, const QVariant &typed);
    void chooseFromList(const QString &column);
    void showTotals();
    void showTotals(const BillTotals &totals);

    // head
    bool handleHeadKey(Field &field, const QKeyEvent &key);
    void takeHead(Field &field);
    void keepRefused(Field &field, const QString &typed);
    bool lookUpHead(const QString &field, const QString &typed, bool takesOnly);

    // the bill
    void openBill();
    void startDay();
    void confirmSlipChange();
    void welcomeNext();
    void showResults(const QStringList &texts);
    QList<Rows> beginAfter(const QList<Query> &receipt);
    void handOut(const SoldBill &bill);
    void focusAfterCheckout();
    bool mayLeave();

    Session &m_session;
    const BillScreenKind m_kind;
    TillSettings m_settings;
    const Definition m_definition;
    Counter m_counter;
    BillHead m_head;
    BillLines m_lines;
    Shift m_shift;
    OpenBillNote m_note;
    Receipts m_receipts;
    CustomerDisplay m_display;
    Commands m_commands;

    FieldGroup *m_headFields;
    FieldGroup *m_lineFields;
    Grid *m_grid;
    QLabel *m_hint, *m_listed, *m_paid, *m_quantity;
    QList<QLabel *> m_results;
    QList<QWidget *> m_onLargeScreens;
    QAction *m_shopName;
    QStringList m_warnings; // to be shown in one box
    QString m_told; // why something was refused, in the last box
    Values m_typedOver; // what the head had there
    QStringList m_waiting; // articles scanned while no line could begin
    const Field *m_refused = nullptr; // why; nothing when the server was away
    QTimer m_next; // takes the first of them
    QHash<QString, QDeadlineTimer> m_late; // articles that came by themselves; until then she may not have seen it
    QTimer m_clock;
    int m_lostAnswers = 0; // that are made up for
    Values m_returning; // whose goods may have come, and nobody has heard
    bool m_isReady = false; // the first focus starts no line
    QStringList m_mayEnd; // what she might do when the first goods of this bill came
    QMap<QString, Returned::Goods> m_mayReturn; // what a supervisor has let come back
    bool m_isLeaving = false; // another one that is to close for it may ask the same
    bool m_hasLeft = false; // the window around it may close it once more
};
