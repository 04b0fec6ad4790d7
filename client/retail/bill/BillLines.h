#pragma once

#include "client/retail/bill/BillHead.h"
#include "client/retail/bill/BillTerms.h"
#include "client/retail/bill/Counter.h"
#include "client/retail/bill/RetailProfile.h"

#include <QJsonArray>

class Definition;
struct Found;
struct LookUp;

constexpr QStringView consignment = u"联营"; // the `jingd` of goods sold for others: no batch, no cost

// The goods of an open bill. Whenever a line is stored, whoever stores it, it is checked, the whole bill is priced anew
// (priceOf), and the lines that differ are written.
class BillLines
{
public:
    BillLines(Session &session, const RetailProfile &profile, const TillSettings &settings,
        const Definition &definition, BillHead &head, Counter &counter);

    Dataset &rows() { return m_rows; }
    void open(); // those of the head's bill
    void open(const Rows &read); // the same, when they have come with the head

    // --- the line under way ---
    void start(); // checks the head first
    void store();
    void dropUnfinished(); // a line without goods
    // What was typed into a field of the line: fills the line with what it stands for. False when there is no such
    // thing, or the cashier has chosen none.
    bool lookUp(const QString &field, const QString &typed);
    bool hasLookup(const QString &field) const;
    // Another one than the first to expire, which a line gets by itself. False when the cashier has chosen none.
    bool chooseBatch();
    void takePrice(double price); // that the cashier has typed
    void takeBack(const QString &field); // the quantity or price that she has typed into the line under way
    void discount(double price); // of the current line
    // The whole bill at a percentage of the list prices; what costs less already stays. 100 takes all discounts back.
    void discountAll(double percent);
    double discounted(double percent); // what it would come to
    double rateFor(double amount); // and at which rate it comes to so much
    // Doses of what is on the bill. When a line may not become so many, all stays as it was.
    void setCopies(double copies);

    // Goods that are sold together, as a bundle: each becomes a line, priced and checked as if it had been typed.
    // `also` goes into all of them. When one is refused, none of them stays. One that says `isFree` comes only for
    // nothing.
    void add(const QList<Values> &goods, const Values &also = {});
    void add(const Rows &goods, const Values &also = {});
    // Others, from a prescription, a kept set or an older bill: what is refused stays away, and the cashier hears why.
    void addSellable(QList<Values> goods);

    void priceAnew(bool alsoTyped = false); // else what the cashier has set stays
    // The same after a card was shown or taken back. When it doesn't count, these goods cost what they do without it.
    void heedCard(bool counts, bool alsoTyped = false, bool says = true);
    bool hasLines(bool ignoringCard) const; // as heedCard() has left them
    QStringList typedPrices() const; // names of the goods whose price the cashier has set
    // Goods that have waited are in the bill again, and cost what they do now. What can't be sold like that any more
    // leaves it.
    void welcomeBack();
    // Before it is paid: the shop may have changed something, and other bills may have used up what members get at a
    // low price, or have given it back. Throws when sum or pieces aren't what the cashier has seen.
    void settlePrices();
    void followShop(); // the same, as soon as the shop has told of a change

    void remove(); // the current one
    void removeAll();

    QList<Values> goodsLeaving() const; // for the log, also what is still being typed
    using Totals = BillTotals;
    Totals totals() const;

    QString traceCodes() const; // each after a comma

private:
    double listPrice(); // of the current line's article, now
    void takePrice(double price, double listed);
    // storing
    void giveDefaults();
    void beginIfEmpty();
    void storeLine();
    void checkCopies();
    bool isHerb(int row) const;
    bool hasHerbs() const;
    [[noreturn]] void refuse(const QString &field, const QString &text) const;
    [[noreturn]] void refuseQuantity(const QString &text) const;
    void checkQuantity(int row);
    void checkPrescription(int row);
    bool isSoldInParts(int row);
    bool isOnPrescription(const QString &article);
    double inBill(int row) const; // pieces of the row's article, gifts too
    void checkCost(const Rows &lines, int number = 0); // of all, or of one
    // pricing
    QString changeSince(const Totals &before) const; // what the cashier must know; nothing when all is as it was
    struct OnCounter
    {
        QList<int> rows; // of the items
        QList<Item> items; // one without pieces goes
        BillPrice bill = {};
        QJsonArray changes = {}; // of other lines
        QSet<QString> changed = {}; // articles whose gifts come anew
        bool isKept = false; // as it was put aside: nothing is written when no line differs
        bool isTold = false; // that prices change: the cashier wants it, or hears what the whole bill costs
        QSet<QString> articles() const;
    };
    OnCounter goods() const;
    void writeAnew(OnCounter &goods, bool says = true);
    OnCounter goodsAt(double percent) const; // of the list price at most, whatever was typed
    void leaveOut(OnCounter &goods, qsizetype item, const QString &why);
    void leaveOutPaid(OnCounter &goods, const QSet<int> &free); // of lines that should cost nothing
    // When the goods that are `asked` for can't be taken so, it throws; others leave the bill.
    void price(OnCounter &goods, const QSet<QString> &asked = {});
    void tellOfLostGifts(const OnCounter &goods, const Rows &before);
    QMap<QString, QString> changedByShop(const OnCounter &goods) const;
    void tellOfNewPrices(const OnCounter &goods, const Rows &before);
    void checkPrice(const OnCounter &goods); // of the line under way
    void checkReturns(const OnCounter &goods, const QSet<QString> &asked); // throws when they may not come back
    void checkDiscounts(const OnCounter &goods); // throws when the cashier takes off too much and nobody allows it
    void say(const OnCounter &goods, const QSet<QString> &articles);
    QJsonArray changes(const OnCounter &goods); // the lines that differ
    // Writes them. For the goods that are `asked` for the stock must be there. What `check` refuses isn't told.
    void write(const OnCounter &goods, const QSet<QString> &asked = {}, const std::function<void()> &check = {});
    void logGone(const QList<Values> &goods) const; // however they were taken off the bill
    bool isUncertain() const;
    bool isUnwritten(int row) const; // nothing of it stands in the database yet
    void renewGifts(const OnCounter &goods, const QString &article, QJsonArray &changes, int &last) const;
    bool isGiven(int row) const; // by an offer
    QJsonObject lineAt(int row) const;
    QJsonObject gone(int row) const;
    void show();
    // finding
    bool asksFunction() const; // and not the stored statements
    Scheme listOf(const QString &field) const;
    bool getsBatch(const QString &field) const;
    LookUp wanted(const QString &field, const QString &typed) const;
    Found find(const QString &field, const QString &typed);
    QList<Found> findGoods(const QStringList &codes);
    bool takeFound(const QString &field, const QString &typed, const Found &goods);
    bool isMoney(const QString &typed, const Values &found);
    QString nameOf(const Values &found) const;
    void take(const Values &found, bool isGoods);
    void takeUsualPrice();
    Query linesToKeep() const;
    void putBack(const QString &lines);
    void dropUnwritten();

    Session &m_session;
    const TillSettings &m_settings;
    const Definition &m_definition;
    BillHead &m_head;
    Counter &m_counter;
    Dataset m_rows;
    BillTerms m_terms;
    Rows m_written; // all lines, as the database has them
    Rows m_seen; // what the customer has heard, when their prices have changed since without a word
    int m_lostAnswers = 0; // when they were read
    QMap<QString, double> m_declined; // gifts that an article has earned when the customer left some
    QStringList m_told; // of the stock of this bill's goods: once, however often they are scanned
    QHash<QString, bool> m_onPrescription; // of the goods that are known
    bool m_isAdding = false; // several at once: they are written together
};
