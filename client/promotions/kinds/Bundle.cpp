/*
 * Works out which pieces on a bill make up complete bundles and what they cost. bundledPieces
 * counts what lies there for each bundle and hands the complete ones out to the lines, each with
 * its tariff. takeBundlePrice looks at the bundle prices of a single article, and bundle()
 * describes the sheet on which such promotions are made.
 */
#include "client/promotions/kinds/Parts.h"

#include <numeric>
#include <tuple>

using namespace Qt::StringLiterals;
using namespace parts;

// Pieces are shared out, not lines: a line may be in a bundle with a part of its pieces, and lines
// that get none are left out of the result.
QList<Bundled> bundledPieces(const QList<Item> &items, const QMap<QString, Article> &articles)
{
    QMap<QString, QMap<QString, double>> lying, taken; // by scheme and article
    for (const Item &item : items) {
        double &pieces = lying[item.bundle][item.article];
        pieces = rounded(pieces + item.pieces);
    }
    QList<qsizetype> places(items.size());
    std::iota(places.begin(), places.end(), 0);
    // Lines without a price of their own come first, then higher prices, then higher rates; equal
    // ones keep the order of the bill.
    std::ranges::stable_sort(places, {}, [&](qsizetype i) { // first those that would cost more alone
        return std::tuple(items[i].price.has_value(), -items[i].price.value_or(0), -items[i].rate);
    });
    QList<Bundled> bundled;
    for (const qsizetype i : std::as_const(places)) {
        const Item &item = items[i];
        const QMap<QString, BundlePart> parts = articles.value(item.article).bundles.value(item.bundle);
        // The scarcest part decides. If a bundle needs 2 A and 1 B, and 5 A and 2 B lie there,
        // floor(2.5) and 2 give 2 bundles. An article that isn't in the bundle gets 0.
        double whole = parts.isEmpty() ? 0 : std::numeric_limits<double>::infinity();
        for (auto part = parts.cbegin(); part != parts.cend(); ++part)
            whole = std::min(whole, std::floor(lying[item.bundle].value(part.key()) / part->pieces));
        // Goes on with the example: 4 A are due, so lines with 3 and 2 get 3 and then 1. Lines
        // with negative pieces get nothing, though they have lowered the count above.
        double &before = taken[item.bundle][item.article];
        const double pieces
            = rounded(std::clamp(whole * parts.value(item.article).pieces - before, 0.0, std::max(item.pieces, 0.0)));
        before += pieces;
        if (pieces == 0)
            continue;
        bundled += { i, pieces, {} };
        Tariff &tariff = bundled.last().tariff;
        tariff.take(item.price.value_or(parts[item.article].price), Bundle, u"捆绑促销价"_s);
        tariff.steps.last().isMade = item.price.has_value();
    }
    return bundled;
}

void takeBundlePrice(Tariff &tariff, const QString &name, const Taken &taken)
{
    const double back = taken.loose();
    // With negative pieces the greater product is the smaller refund: at -2 pieces a bundle price
    // of 8 gives -16, which beats a tariff worth -20.
    for (const QMap<QString, BundlePart> &parts : taken.article.bundles)
        if (const double price = parts[name].price; price * back > tariff.worth(back))
            tariff.take(price, ListPrice, u"捆绑促销价"_s);
}

// Several articles together, each at its own price. The cashier chooses a bundle.
PromotionKind bundle()
{
    // No price function is given: one article alone can't tell whether a bundle is complete, so
    // bundledPieces sets the price.
    return { .kind = Bundle,
        .mayBeFree = true,
        .series = u"CKB"_s,
        .page = u"捆绑"_s,
        .save = u"保存（捆绑）(&S)"_s,
        .note = u"捆绑促销方案制作"_s,
        .needed = { named(u"捆绑促销方案名称不能为空！"_s) },
        .none = u"捆绑促销商品明细项不能为空,请添加商品！"_s,
        .notZero = { { u"cxshl"_s, u"促销数量不能为零,请修改促销数量!"_s } },
        .columns = { typed(u"cxshl"_s, u"促销数量"_s), typed(u"cxjg"_s, u"促销价"_s), listPrice, special },
        .layout = { KeptLayout::OwnColumns, u"cuxfamx_4"_s },
        .typed = { u"cxshl"_s, u"cxjg"_s },
        .done = u"捆绑促销单保存完成"_s };
}
