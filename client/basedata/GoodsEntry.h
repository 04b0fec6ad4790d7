#pragma once

#include <QString>

class Dataset;
class TPublicInfoGridAdd;

// The dialog for one article: prices with and without tax go together, numbers that other goods have are pointed out,
// and medical devices are filled in from their UDI code.
void prepareGoodsEntry(TPublicInfoGridAdd &dialog);
void afterGoodsField(TPublicInfoGridAdd &dialog, const QString &field);

// A computed price as people would write it: not rounded, but without the last digits of a double.
QString priceText(double price);

// Gives the price of the same pair, with or without tax, that follows from a changed one.
void matchPrice(Dataset &row, const QString &changed);
