#include "client/retail/bill/LineAmounts.h"

#include "platform/data/Rounding.h"
#include "platform/data/Tax.h"

std::optional<LineAmounts> amountsOf(double quantity, double price, double listPrice, double taxRate, double unitCost)
{
    const double sshje = rounded(price * quantity), ysje = rounded(listPrice * quantity);
    if (ysje == 0)
        return {};
    const double je = rounded(netOfTax(sshje, taxRate)), chbje = rounded(unitCost * quantity);
    return LineAmounts{ .sshje = sshje,
        .ysje = ysje,
        .je = je,
        .she = rounded(sshje - je),
        .chbje = chbje,
        .ml = rounded(je - chbje),
        .koul = sshje / ysje * 100,
        .zhkje = rounded(ysje - sshje) };
}
