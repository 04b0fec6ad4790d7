#include "client/promotions/kinds/Tariff.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

// What members pay: on their day, by their card, and for what they get cheaply only so often.

void takeMemberPrices(Tariff &tariff, const Taken &taken, bool lowestWins)
{
    const Article &article = taken.article;
    if (!taken.buyer.isMember())
        return;
    const auto take = [&](double price, const QString &text) {
        const bool isLower = article.memberPrice > 0 && article.memberPrice < price && lowestWins;
        tariff.take(isLower ? article.memberPrice : price, MemberPrice, text);
    };
    if (article.dayPrice > 0)
        take(article.dayPrice, u"会员日折扣"_s);
    if (taken.buyer.rate != 100 && article.joinsCardRate)
        take(rounded(article.listPrice * taken.buyer.rate / 100, 5), u"会员折扣价"_s);
}

// So many pieces are cheap. The others cost what they always do, and what comes back was a cheap one.
static void takeLimit(Tariff &tariff, const Taken &taken, const Limit &limit, const QString &text)
{
    tariff.take(taken.usualPrice);
    tariff.takeFirst(
        std::max(limit.quantity - limit.bought, 0.0), std::min(limit.price, taken.usualPrice), MemberLimit, text, true);
}

// Pieces that the card has got at a low price before the last line.
static double boughtBefore(const Taken &taken, const Limit &limit)
{
    return limit.bought + std::clamp(taken.loose() - taken.last, 0.0, std::max(limit.quantity - limit.bought, 0.0));
}

void takeDayLimit(Tariff &tariff, const Taken &taken)
{
    const std::optional<Limit> &limit = taken.article.dayLimit;
    if (!taken.buyer.isMember() || !limit || taken.loose() == 0)
        return;
    const QString so
        = u"此商品已购过：%1个,限购:%2"_s.arg(formatted(boughtBefore(taken, *limit)), formatted(limit->quantity));
    if (limit->bought + taken.loose() > limit->quantity)
        tariff.warnings += so + u"，超出限购数量，将恢复原价!"_s;
    else
        tariff.hint = u"会员限购商品,"_s + so;
    takeLimit(tariff, taken, *limit, u"会员限购价"_s);
}

void takeDaysLimit(Tariff &tariff, const Taken &taken)
{
    const std::optional<Limit> &limit = taken.article.daysLimit;
    if (!limit || taken.loose() == 0)
        return;
    if (!taken.buyer.isMember()) {
        tariff.warnings += u"会员限购商品，非会员不能享受限购价,按零售价购买!"_s;
        return tariff.take(taken.article.listPrice);
    }
    const double before = boughtBefore(taken, *limit);
    if (limit->bought >= limit->quantity && taken.loose() > 0) {
        tariff.warnings += u"最近购买日期:%1,不符合限购天数:%2天,将恢复原价!"_s.arg(limit->lastBought).arg(limit->days);
    } else {
        tariff.hint = u"[新]此商品正在执行会员限购,限购天数:%1天,限购数量为:%2,已购买数量为:%3"_s.arg(limit->days)
                          .arg(formatted(limit->quantity), formatted(before));
        if (limit->bought + taken.loose() > limit->quantity)
            tariff.warnings += u"限购数量为%1,超出将按%2购买!"_s.arg(
                formatted(limit->quantity), before > limit->bought ? u"原价"_s : u"零售价"_s);
    }
    takeLimit(tariff, taken, *limit, u"[新]会员限购促销价"_s);
}
