#pragma once

#include <optional>

// The amounts of a line, named as its columns.
struct LineAmounts
{
    double sshje; // sold for
    double ysje; // at the list price
    double je, she; // without tax, and the tax
    double chbje; // cost
    double ml; // margin
    double koul; // percent of the list price
    double zhkje; // discount
};

// Nothing for a line that is listed at nothing: its discount has no value.
std::optional<LineAmounts> amountsOf(double quantity, double price, double listPrice, double taxRate, double unitCost);
