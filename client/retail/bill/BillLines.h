#pragma once

#include "client/retail/bill/BillHead.h"
#include "client/retail/bill/Counter.h"
#include "client/retail/bill/RetailProfile.h"

class Definition;
struct Found;

constexpr QStringView consignment = u"联营"; // the `jingd` of goods sold for others: no batch, no cost

// The goods of an open bill. Each line gets its price, its checks and its amounts whenever it is stored, whoever stores
// it; see findPrice() for the order of the prices.
class BillLines
{
public:
    BillLines(Session &session, const RetailProfile &profile, const TillSettings &settings,
        const Definition &definition, BillHead &head, Counter &counter);

    Dataset &rows() { return m_rows; }
    void open(); // those of the head's bill

    // --- the line under way ---
    void start(); // checks the head first
    void store();
    void dropUnfinished(); // a line without goods
    bool isChecking() const { return m_isChecking; } // the cashier may be asked something about it just now
    // What was typed into a field of the line: fills the line with what it stands for. False when there is no such
    // thing, or the cashier has chosen none.
    bool lookUp(const QString &field, const QString &typed);
    bool hasLookup(const QString &field) const;
    // Another one than the first to expire, which a line gets by itself. False when the cashier has chosen none.
    bool chooseBatch();
    void takePrice(double price); // that the cashier has typed
    void discount(double price); // of the current line
    void discountAll(double percent); // 100 takes all discounts back
    // Doses of what is on the bill. When a line may not become so many, all stays as it was.
    void setCopies(double copies);

    // Goods from elsewhere, a prescription, a bundle or an older bill: each becomes a line, with a batch, priced and
    // checked as if it had been typed. `also` goes into all of them. When one is refused, none of them stays.
    void add(const QList<Values> &goods, const Values &also = {});
    void add(const Rows &goods, const Values &also = {});

    // After a card was shown or taken back. What the cashier has set may stay.
    void priceAnew(bool alsoTyped = false);
    // A bill that has waited, or during which the shop has changed something, costs what it does now. What can't be
    // sold like that any more leaves it.
    void welcomeBack();
    // Before it is paid: another day may have begun, and other bills may have used up what members get at a low price,
    // or have given it back. Throws when the sum isn't what the cashier has seen.
    void settlePrices();

    void remove(); // the current one
    void removeAll();
    // Other lines change with a stored one, by promotions: brings them up to date.
    void showChanges();

    struct Totals
    {
        double listed = 0;
        double paid = 0;
        double quantity = 0;
        int count = 0;
    };
    Totals totals() const;

    QString traceCodes() const; // each after a comma

private:
    // A price in percent of the list price. Throws when it is too low and nobody allows it.
    void checkRate(double percent);
    // storing
    void giveDefaults();
    void priceAndCheck();
    void afterStored();
    double inBill() const; // pieces of the line's article, gifts too
    void checkCopies();
    void checkPrescription();
    PricedLine asPriced(int row) const;
    void checkCode();
    void checkQuantity();
    enum class Stock { OfBatch, OfGoods };
    Rows askStock(Stock stock) const; // whether it allows the quantity
    void checkPrice();
    void checkAmount();
    double unitCost();
    void setAmounts(double cost);
    void checkCost(double cost);
    QString belowCost(const QString &article, double cost) const; // what is told
    void spreadOverBatches(const QString &spid);
    // promotions over several lines
    void followChanged();
    void follow(const QString &spid, const Offers &offers);
    void renewGifts(const QString &spid, const Promotion &promotion);
    void splitOff(int row, double rest);
    void priceOthers(const QString &spid, const Offers &offers);
    void renewBundles();
    void priceLineAnew(bool alsoTyped);
    void renewGoods();
    void readRewards();
    // finding
    bool asksFunction() const; // and not the stored statements
    Found find(const QString &field, const QString &typed);
    QString nameOf(const Values &found) const;
    void take(const Values &found, bool isGoods);
    QString keptLines() const;
    void putBack(const QString &lines);
    QString priceColumn(int row) const; // for this buyer

    Session &m_session;
    const RetailProfile &m_profile;
    const TillSettings &m_settings;
    const Definition &m_definition;
    BillHead &m_head;
    Counter &m_counter;
    Dataset m_rows;
    QStringList m_fields; // of the line, on the screen
    QHash<QString, Scheme> m_lists; // by hook

    double m_rest = 0; // pieces of the stored line that cost otherwise
    bool m_hasSplit = false; // lines that aren't shown yet, and have no price
    QStringList m_told; // of the stock of this bill's goods: once, however often they are scanned
    Offers m_offers; // on it
    QMap<QString, Offers> m_changed; // articles whose other lines are still to follow
    int m_edition = 0; // of the shop's offers, by which all lines are priced
    std::optional<double> m_paidBefore; // the sum, until a bill that was priced anew goes on
    bool m_isGift = false; // it costs nothing, and the cashier knows
    QSet<QString> m_rewards; // articles that cost less once enough is spent
    struct BundledPieces
    {
        double quantity = 0;
        double price = 0;
    };
    QHash<QString, BundledPieces> m_bundled; // in whole bundles, by RowID, while these are renewed
    bool m_isPricingAnew = false; // quantities and batches stay
    bool m_isChecking = false;
    bool m_isAdding = false; // several lines that belong together
    bool m_hasBundleChanged = false;
    bool m_isMultiplying = false; // the quantities have just been made
    bool m_hasChanged = false; // rows behind the ones shown
};
