#pragma once

#include <QString>
#include <optional>

class QWidget;

struct BuyerIdentity
{
    QString idNumber;
    QString name;
    QString phone;
};

// Who buys drugs that are controlled. Nothing comes back when the cashier leaves.
std::optional<BuyerIdentity> askBuyer(QWidget *at, const BuyerIdentity &known);
