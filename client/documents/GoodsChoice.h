#pragma once

#include "client/definitions/LookUp.h"
#include "client/documents/LineRules.h"
#include "client/documents/OpenDocument.h"

#include <QHash>
#include <QMap>

// Choosing goods, batches and locations for the lines of a document: what the quality rules have against them, and
// which prices come along.
class GoodsChoice
{
public:
    GoodsChoice(OpenDocument &document, Clerk &clerk);

    // From the rows of a scheme into the current line, for the column that was typed. With `several`, each further row
    // makes a line of its own; those that are refused are left out, and told. What was scanned is only one of the rows
    // that are meant. False when the clerk has left without a choice.
    using Meant = std::function<bool(const Values &row)>;
    bool choose(
        const Scheme &scheme, const Rows &rows, const QString &column, bool several = false, const Meant &isMeant = {});
    // The goods whose code or barcode was typed: there is nothing to choose. False when they aren't, or lie in several
    // batches.
    bool takeExact(const Rows &rows, const QString &column, const QString &typed);
    void takeOne(const Values &row, const QString &column); // unless something speaks against it
    // The lines that are there have the prices of the partner before.
    void changePartner(const QString &before);
    // Prices with tax, by row, and what follows from them. Those that become 0 or less stay. `question` has %1 for how
    // many of them are below cost.
    void changePrices(const QMap<int, double> &prices, const QString &question);
    // What one check has to say of the goods in the current line, or nothing: once, until it says something else or of
    // another value. A text that names the value needs none.
    void warn(const QString &check, const QString &value, const QString &text, Sign sign = Sign::Warning,
        const QString &title = {}) const;

private:
    void take(const Values &row, const QString &column, const Rows &lastPrices);
    void takeSeveral(const QList<Values> &rows, const QString &column);
    void forgetGoods();
    void check(const Values &row, const QString &column, const Rows &partners) const;
    Rows partner(const QString &column) const; // when the goods are judged by who he is
    void checkExpiry(const QString &validUntil) const;
    void checkScope(const Values &row, const Rows &partners) const;
    void checkPlace(const Values &row) const;
    Values placeOf(const Values &goods); // empty when she chooses none
    QString lastPrices() const;
    Rows lastPricesOf(const QList<Values> &goods, const QString &column) const;
    bool takeOrderedPrice();
    void takeLastPrice(const Rows &last);
    void takeStockCost();

    OpenDocument &m_document;
    Dataset &m_lines;
    Clerk &m_clerk;
    LineKind m_kind;
    mutable QHash<std::pair<QString, QString>, QString> m_told; // by line, and value with text: which check
};
