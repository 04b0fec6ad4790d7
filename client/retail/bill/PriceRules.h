#pragma once

#include "client/promotions/kinds/PricedLine.h"

// Goes through the rules in their order; each may change what the ones before have found. Nothing stays of an offer
// that the line had before. Throws Withdrawn when the line can't be sold so.
void findPrice(PricedLine &line, const PriceFacts &facts);

// These count what else is on the bill, so their lines change with the others: the same goods cost the same in one line
// and in several.
bool dependsOnOthers(int kind);
// Neither card nor cashier changes the price of these.
bool isFixed(int kind);
