/*
 * Collects the kinds of promotions from the functions that describe them, in one list built at the
 * first call. promotionKind looks one up by its number.
 */
#include "client/promotions/kinds/PromotionKind.h"

#include <algorithm>

PromotionKind timeLimited(), quantityLimited(), buyAndGet(), bundle(), spendAndGet(), everySecondHalf(), buyAndSave(),
    manyBoxes();

const QList<PromotionKind> &promotionKinds()
{
    static const QList<PromotionKind> all{ timeLimited(), quantityLimited(), buyAndGet(), bundle(), spendAndGet(),
        everySecondHalf(), buyAndSave(), manyBoxes() };
    return all;
}

const PromotionKind &promotionKind(int kind)
{
    // Lives as long as the program, since callers get a reference; an unknown number yields this
    // default kind and not an error.
    static const PromotionKind none{};
    const QList<PromotionKind> &all = promotionKinds();
    const auto found = std::ranges::find(all, kind, &PromotionKind::kind);
    return found == all.end() ? none : *found;
}
