#pragma once

#include "platform/data/Rounding.h"

// Prices and amounts with tax and without, `rate` in percent. What is stored is rounded by whoever stores it.
inline double netOfTax(double taxed, double rate) { return taxed / (1 + rate / 100); }
inline double withTax(double net, double rate) { return net * (1 + rate / 100); }

// What a piece has cost, to be compared with a price: stock is valued without tax, whoever buys it pays it.
inline double taxedCost(double cost, double rate) { return rounded(withTax(cost, rate), 4); }
