#pragma once

// Prices and amounts with tax and without, `rate` in percent. What is stored is rounded by whoever stores it.
inline double netOfTax(double taxed, double rate) { return taxed / (1 + rate / 100); }
inline double withTax(double net, double rate) { return net * (1 + rate / 100); }
