#pragma once

#include "client/definitions/Scheme.h"

// Several articles or batches fit what was typed.
struct LineChoice
{
    Scheme scheme;
    Rows rows;
    QString typed;
};

struct BillTotals
{
    double listed = 0;
    double paid = 0;
    double quantity = 0;
    int count = 0;
};

// What comes back without its receipt.
struct Returned
{
    struct Goods
    {
        double pieces = 0;
        double price = 0; // of the dearest
    };
    QMap<QString, Goods> goods; // by article
    QString text; // for whoever allows it

    // No more pieces than somebody has allowed, and none for more.
    bool isWithin(const QMap<QString, Goods> &allowed) const
    {
        constexpr double rounding = 0.005;
        return std::ranges::all_of(goods.asKeyValueRange(), [&](const auto &article) {
            const Goods seen = allowed.value(article.first);
            return article.second.pieces <= seen.pieces && article.second.price < seen.price + rounding;
        });
    }
};

inline const QString noReturn = QStringLiteral("口令验证失败你不可以退货!"); // however a quantity got below zero

// What a bill says to the cashier and asks her. The screen gives the answers; without one it's no.
struct Counter
{
    std::function<void(const QString &text)> hint = [](const QString &) {}; // in the line below the goods
    std::function<void(const QString &text)> warn = [](const QString &) {}; // soon, in a box; the work goes on
    std::function<void(const BillTotals &)> showAhead
        = [](const BillTotals &) {}; // a line that is still being written, and what the bill comes to with it
    std::function<bool(const QString &question)> ask = [](const QString &) { return false; };
    std::function<bool(const QString &operation)> mayDo = [](const QString &) { return false; }; // the cashier herself
    std::function<bool(const QString &what)> allowsDiscount
        = [](const QString &) { return false; }; // somebody with the right 20010 types her password
    std::function<bool(const Returned &goods)> mayReturn
        = [](const Returned &) { return false; }; // asks for her too, when the cashier may not take goods back
    std::function<std::optional<Values>(const LineChoice &choice)> choose
        = [](const LineChoice &) { return std::nullopt; };
    std::function<void(QStringView item, const QString &value)> show
        = [](QStringView, const QString &) {}; // on the customer's display
};
