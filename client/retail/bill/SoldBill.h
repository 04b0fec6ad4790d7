#pragma once

#include "platform/data/Database.h"

#include <QHash>

class Dataset;
class Session;
struct TillSettings;
class Report;

// Where a bill is at the moment.
enum class BillPlace {
    Open, // tmp_pos_...: on a screen
    Priced, // Retail_..._huajia: handed over as a slip
    Paid, // pos_...: until its goods leave the stock
    Posted, // ret...
};

// All that a receipt shows of a bill, sold or not.
struct SoldBill
{
    SoldBill() = default;
    explicit SoldBill(const QList<Rows> &answers) // to receiptOf
        : head(answers[0])
        , lines(answers[1])
        , tenders(answers[2])
        , classes(answers[3])
    {
    }

    Rows head;
    Rows lines;
    Rows tenders;
    Rows classes; // sums by class of goods

    // In several doses they are printed as one: what is in them doesn't concern the customer.
    QList<Values> herbs() const;
    QList<Values> otherGoods() const;
    double priceOfHerbs() const;

    QString copied = {}; // when its paper was printed once more
    QString member() const; // his card and points; nothing for others
    QStringList marks() const; // what tells its paper from that of a sale
};

// Pieces of each article (spid) and batch number, as the cashier sees them.
using Batches = QHash<std::pair<QString, QString>, double>;
Batches batchesOf(const Dataset &lines);
// Others may have emptied a batch before the money came. Says what the bill has taken instead of those seen, if
// anything.
QString otherBatches(const Batches &seen, const SoldBill &bill);

// Whether a bill is in the books. Waits for a posting that the server may still be finishing for a client that is gone.
bool isPaid(Session &session, const QString &serial);
// Whether somebody pays it by phone just now, or has; then its goods are his.
bool isPaidByPhone(const Session &session, const QString &serial);
bool isAsPaidByPhone(const Session &session, const QString &serial); // no goods have come or gone since

SoldBill readBill(Session &session, BillPlace place, const QString &serial);
SoldBill openBillAsPaid(Session &session, const QString &serial); // in cash, to show what its receipt will say
QList<Query> receiptOf(BillPlace place, const QString &serial); // to be asked together with more
SoldBill findBill(Session &session, const QString &serial); // wherever it is; without rows when it is nowhere
QList<Query> receiptAnywhere(const QString &serial); // the same, asked together with more
SoldBill billFound(QList<Rows> answers); // to these
// The last one of this type that the till is done with; without rows when there is none.
SoldBill lastBill(Session &session, const TillSettings &settings, const QString &type);

// The one of this day whose 小票号 ends so; refuses when there are several.
SoldBill billNumbered(Session &session, const QString &digits, const QString &day);

// --- as a text, on plain printers ---
void composeReceipt(const TillSettings &settings, const SoldBill &bill, bool inBatch = false);
void printReceipt(const TillSettings &settings, const SoldBill &bill, bool inBatch);

// --- by the templates of its kind: XSL810mx_*.frf, or XSL810yipi_*.frf for several doses of herbs ---
Report receiptReport(Session &session, const TillSettings &settings, const SoldBill &bill, bool inBatch = false);
int copiesOf(const SoldBill &bill); // as many as the ways to pay ask for
