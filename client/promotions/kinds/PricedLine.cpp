#include "client/promotions/kinds/PricedLine.h"

#include "platform/data/Rounding.h"

void PricedLine::take(double newPrice, int newKind, const QString &text)
{
    if (isPriceKept)
        return;
    price = newPrice;
    kind = newKind;
    kindText = text;
}

void PricedLine::takeOffer(const Promotion &offer, const QString &text)
{
    take(offer.price, offer.kind, text);
    kindText = text;
}

double PricedLine::mixed(double pieces, double price, double otherPrice) const
{
    return pieces == quantity ? price : rounded((pieces * price + (quantity - pieces) * otherPrice) / quantity, 5);
}
