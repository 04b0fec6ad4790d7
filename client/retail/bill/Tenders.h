#pragma once

#include "platform/data/Dataset.h"

// How a bill is being paid: the ways to pay with their amounts, round-off, rebate and change. Cash takes the rest and
// gives the change.
class Tenders
{
public:
    // `rows` as in tmp_pos_jels with the kinds of their books, kept in memory; `listed` and `sum` are what the lines
    // come to.
    Tenders(Dataset &rows, double listed, double sum);

    double listed() const { return m_listed; }
    double sum() const { return m_sum; } // after discounts
    double paid() const { return m_paid; } // to the tenth of a yuan
    double roundOff() const { return m_roundOff; }
    double rebate() const { return m_rebate; }
    double due() const;
    double tendered() const { return sumOf(u"shkje"); }
    double change() const;

    void setRebate(double rebate);
    // A refund takes back the rebate and the round-off of what was sold.
    void setRefund(double due, double rebate);
    // A way to pay is known by its book (jsfsid): several may have one name.
    // What falls to this one: the rest. What is covered already, it takes over, but for what cards pay.
    double openFor(const QString &method) const;
    void choose(const QString &method) { choose(method, openFor(method)); }
    void choose(const QString &method, double amount); // a card may hold less
    // What is typed for a way to pay goes the way of the bill. Throws FieldRefused when a minus is too much or missing.
    void checkSign(const QString &name, double given) const;
    // What was typed comes into order. Throws FieldRefused when it doesn't add up.
    void settle();

    // Ways to pay that tills know by the `kind` of their book.
    inline static const QString cash = QStringLiteral("cash");
    inline static const QString storedValue = QStringLiteral("card");
    inline static const QString points = QStringLiteral("points");
    inline static const QString credit = QStringLiteral("credit");

private:
    double sumOf(QStringView column) const;
    double others(const QString &method) const; // given in other ways
    double cardsBeside(const QString &method) const;
    bool isCoveredWithout(const QString &method) const;

    Dataset &m_rows;
    double m_listed, m_sum, m_paid, m_roundOff;
    double m_rebate = 0;
};
