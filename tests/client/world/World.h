#pragma once

#include <QList>
#include <QMap>
#include <QSet>
#include <QString>
#include <limits>
#include <numeric>

using namespace Qt::StringLiterals;

// Pieces, money and debts, in hundredths, by what and where they are. What is gone isn't there.
using Things = QMap<QString, qint64>;

inline QString onShelf(const QString &place, const QString &article, const QString &batch)
{
    return u"%1 %2 %3"_s.arg(place, article, batch).trimmed();
}

// Ways to pay, and whose card is used for it.
namespace way {
inline const QString cash = u"现金"_s, bank = u"银行转账"_s, storedValue = u"储值卡"_s, points = u"积分兑现"_s,
                     credit = u"欠款"_s, prepaid = u"预付款冲账"_s, phone = u"移动支付"_s;
inline const QMap<QString, QString> cards{ { storedValue, u"7WWW00002"_s }, { points, u"6WWW00001"_s } };
// Cards with which everything costs less, in percent of its price.
inline const QMap<QString, int> rates{ { u"8WWW00001"_s, 90 } };
}

template <class Amounts> qint64 sumOf(const Amounts &amounts)
{
    return std::accumulate(amounts.begin(), amounts.end(), qint64(0));
}

// What is taken off a bill from a hundred yuan on, and off what so much brings without a receipt; by article.
inline qint64 reward(const Things &worth)
{
    qint64 bought = 0, back = 0;
    for (const qint64 each : worth)
        (each < 0 ? back : bought) += each;
    return (bought >= 10000 ? 1000 : 0) - (back <= -10000 ? 1000 : 0);
}

constexpr qint64 cheap = 1000; // what members pay for the few pieces that they get for less

// Of a price; the prices of the shop are whole tenths of a yuan.
constexpr qint64 percent(qint64 price, int rate) { return price * rate / 100; }

// What the shop promises on a sign at the shelf.
enum class Offer {
    None,
    TenPercentOff,
    FourCheaper, // of each customer; nobody gets more
    ThreeSaveTwoYuan,
    EverySecondHalf,
    TenPercentFromThree,
    TwoBringOne,
    TwoCheapForMembers, // ever
    OneCheapEachDay, // for them, too
    OneYuanForEachSixty
};

// And what it sells together, each at its price.
struct InBundle
{
    QString article;
    qint64 pieces = 0, price = 0; // of one
};
inline const QList<InBundle> bundle{ { u"01030001"_s, 100, 1000 }, { u"01030002"_s, 200, 1800 },
    { u"01020011"_s, 100, 0 } };

struct PriceTag
{
    qint64 price = 0, forMembers = 0;
    Offer offer = Offer::None;
    qint64 offered = 0; // the price that the sign of the offer names, if it does
    qint64 today = 0; // what this customer pays without an offer
    qint64 withCard = 0; // and what he would with any card
    qint64 most = std::numeric_limits<qint64>::max(); // for him, whatever the sign says
    bool isHerb = false, needsPrescription = false;
    bool isBundled = true; // as long as offers are on

    qint64 cheapPieces() const
    {
        return most < cheap ? 0 : offer == Offer::TwoCheapForMembers ? 200 : offer == Offer::OneCheapEachDay ? 100 : 0;
    }
    // `others` he gets at a price that somebody has agreed on.
    qint64 worth(qint64 pieces, bool isMember, qint64 cheapPieces, qint64 others = 0) const
    {
        const qint64 alone = std::min(today, most), whole = (pieces + others) / 100, all = pieces * alone / 100,
                     named = offered ? offered : today, each = std::min(named, most),
                     saving = std::max(std::min(whole / 3 * 300, pieces), 0LL);
        const qint64 usual = std::min(isMember ? forMembers : price, most); // without rates
        if (offer == Offer::TwoCheapForMembers || offer == Offer::OneCheapEachDay)
            return pieces * usual / 100
                - (isMember && most >= cheap ? std::min(pieces, cheapPieces) * (usual - cheap) / 100 : 0);
        if (offer == Offer::TenPercentOff || offer == Offer::FourCheaper)
            return pieces * each / 100;
        if (pieces < 0)
            return offer == Offer::None               ? all
                : offer == Offer::OneYuanForEachSixty ? pieces
                                                      : -least(-pieces, isMember);
        if (offer == Offer::TenPercentFromThree)
            return pieces * (whole < 3 ? usual : std::min(price * 9 / 10, most)) / 100;
        switch (offer) {
        case Offer::ThreeSaveTwoYuan:
            return saving * std::min(3 * named - 200, 3 * each) / 300 + (pieces - saving) * alone / 100;
        case Offer::EverySecondHalf: // half a cent is one
            return pieces < 100 ? all : pieces * each / 100 - pieces / 200 * (each - std::min((named + 1) / 2, each));
        case Offer::TwoBringOne:
            return whole < 2 ? all : pieces * each / 100;
        default: // see World::worth
            return all;
        }
    }
    // As little as what comes back without its receipt may have cost: with a card, in a bundle, or on this very bill,
    // at prices that somebody has agreed on.
    qint64 broughtBack(qint64 pieces, bool isMember, const QString &article, const QMap<qint64, qint64> &agreed) const
    {
        PriceTag shown = *this;
        shown.today = isMember ? today : withCard;
        qint64 worth = std::max(this->worth(pieces, isMember, 0), shown.worth(pieces, true, 0));
        for (const InBundle &part : bundle)
            if (isBundled && part.article == article)
                worth = std::max(worth, pieces * part.price / 100);
        qint64 rest = pieces, sum = 0;
        for (auto each = agreed.cbegin(); each != agreed.cend(); ++each) {
            const qint64 same = std::min(*each, -rest);
            sum += std::max(worth * same / -pieces, -each.key() * same / 100);
            rest += same;
        }
        return sum + worth * rest / pieces;
    }
    // That these may have cost beside others, gifts among them.
    qint64 least(qint64 pieces, bool isMember) const
    {
        qint64 least = std::numeric_limits<qint64>::max();
        for (qint64 others = 0; others <= 300; others += 100) {
            const qint64 all = pieces + others;
            const qint64 more = std::max<qint64>(worth(all, isMember, 0) - worth(others, isMember, 0), 0);
            least = std::min(least, more * all / (all + gifts(all)));
        }
        return least;
    }
    // Halves, too.
    qint64 gifts(qint64 pieces) const { return offer == Offer::TwoBringOne && pieces >= 200 ? pieces / 2 : 0; }
};

// What a customer took home, as the receipt lists it.
struct Bought
{
    int line = 0;
    QString article, shelf; // where it stood
    qint64 pieces = 0;
    qint64 price = 0; // of all of them
};

// A price that the cashier has made for some pieces.
struct Agreed
{
    QString article;
    qint64 pieces = 0, price = 0; // of one
};

// What a doctor has written; his patients pay for herbs in percent of their price.
struct Prescription
{
    QString number;
    int rate = 100;
    Things goods = {}; // by article
};

// Goods that wait for their customer, or for him to pay them, and what the program calls them.
struct PutAside
{
    QString number, card;
    Things basket;
    QList<Agreed> agreed;
    Things bundled = {}; // of the basket
    Prescription prescription = {};
    int rate = 100; // of all prices, for a good customer
};

struct Purchase
{
    QString receipt, bill, card, customer;
    QList<Bought> goods; // that are still his
    qint64 price = 0, due = 0; // of all that was bought, and what he had to pay for it
    Things paid; // by way to pay, and not yet paid back
    qint64 points = 0; // earned and not taken back
    QMap<QString, PriceTag> tags = {}; // of that day
    PutAside asked = {}; // without what was given
    Things gifts = {};
    Things cheapPieces = {}; // of each article, that his card would still have got
    bool isRewarded = false; // as a large bill
    int day = 0;
};

using Prices = QMap<qint64, qint64>; // pieces, by what one of them costs

// A line of a document.
struct Line
{
    int id = 0, source = 0; // that it was taken from
    QString article, shelf; // as it stands there
    QString from, to; // shelves; empty: outside, or nothing moves yet
    qint64 pieces = 0;
    qint64 price = 0; // of one; negative when it goes back
    int corrects = 0; // a line of which these pieces had another price before
    qint64 before = 0;
    Prices agreed = {}, taken = {}; // as it was corrected since; by later documents
    qint64 paid = 0; // at once

    qint64 money() const { return qRound64(double(pieces * price) / 100); } // half a piece may cost half a cent
    void write() // on paper
    {
        agreed = { { std::abs(price), pieces } };
        taken.clear();
    }
    bool isUntouched() const { return taken.isEmpty() && agreed == Prices{ { std::abs(price), pieces } }; }
    // What no later document has taken. What goes back for less is the cheapest that has cost as much.
    Prices open() const
    {
        Prices open = agreed;
        for (auto back = taken.cend(); back != taken.cbegin();) {
            qint64 rest = (--back).value();
            for (auto from = open.lowerBound(back.key()); rest > 0 && from != open.end(); ++from) {
                const qint64 part = std::min(rest, from.value());
                from.value() -= part;
                rest -= part;
            }
            change(open, back.key(), -rest);
        }
        open.removeIf([](const auto &each) { return each.value() == 0; });
        return open;
    }
    static void change(Prices &prices, qint64 price, qint64 pieces)
    {
        if ((prices[price] += pieces) == 0)
            prices.remove(price);
    }
};

struct Paper
{
    QString type, number, partner;
    QString owner; // of what is owed for it
    QList<Line> lines; // that stand
    QString book = {}; // that the money came from or went into, when it was paid at once
};

// Money for what was owed.
struct Settled
{
    QString number, owner, book;
    qint64 money = 0, letGo = 0;
};

// What a look at a shelf has told: of all pieces that ever got lost there.
struct Seen
{
    int when = 0;
    qint64 lost = 0;
};

struct Count
{
    QString number;
    bool isOld = false; // a sheet of the older kind
    QMap<QString, Seen> seen = {}; // by shelf
};

// What there is, as people can see and count it. It knows nothing of the program.
struct World
{
    Things things; // as far as somebody has noticed
    Things lost; // on each shelf, noticed or not
    QMap<QString, Seen> noticed;
    int clock = 0, day = 0;
    QMap<QString, PriceTag> tags; // by article
    bool areOffersOn = true;
    bool areLargeBillsRewarded = false;
    QMap<QString, int> rates = way::rates;
    int memberDay = 0; // what members pay today of each price, in percent; 0: what they always do
    Things boughtCheap; // by card, article and, for some, day
    QList<Purchase> purchases;
    QList<PutAside> aside, slips;
    QList<Prescription> prescriptions; // that nobody has filled
    QList<Paper> papers;
    QList<Count> counts; // under way
    QList<Settled> settlements;
    QSet<QString> expired; // batches: article and number
    // Articles of which pieces have joined a batch that had cost something else, from customers, or found; or have left
    // one for another price than the others had by then.
    QSet<QString> joined;
    QSet<QString> halved; // partners with whom half a piece was traded, and perhaps half a cent

    void move(const QString &what, qint64 amount)
    {
        if ((things[what] += amount) == 0)
            things.remove(what);
    }
    qint64 there(const QString &shelf) const
    {
        return things.value(shelf) + noticed.value(shelf).lost - lost.value(shelf);
    }
    void close(const Prescription &filled)
    {
        prescriptions.removeIf([&](const Prescription &each) { return each.number == filled.number; });
    }
    bool isExpired(const QString &shelf) const { return expired.contains(shelf.section(u' ', 1)); }
    // The last look counts, whenever it is told.
    void learn(const QString &shelf, const Seen &seen)
    {
        if (seen.when < noticed.value(shelf).when)
            return;
        if (seen.lost < noticed.value(shelf).lost)
            joined += shelf.section(u' ', 1, 1);
        move(shelf, noticed.value(shelf).lost - seen.lost);
        noticed[shelf] = seen;
    }
    // All that is known of a shelf is known of another one.
    void rename(const QString &from, const QString &to)
    {
        move(to, things.take(from));
        lost[to] = lost.take(from);
        noticed[to] = noticed.take(from);
        for (Count &count : counts)
            if (count.seen.contains(from))
                count.seen[to] = count.seen.take(from);
        for (Purchase &purchase : purchases)
            for (Bought &each : purchase.goods)
                each.shelf = each.shelf == from ? to : each.shelf;
    }
    bool isOnPaper(const QString &boxes) const // article and batch
    {
        for (const Paper &paper : papers)
            for (const Line &line : paper.lines)
                if (line.shelf.section(u' ', 1) == boxes)
                    return true;
        return false;
    }
    static qint64 bundles(const PutAside &goods, const QMap<QString, PriceTag> &tags)
    {
        qint64 most = std::numeric_limits<qint64>::max();
        for (const InBundle &part : bundle)
            most = tags.value(part.article).isBundled ? std::min(most, goods.bundled.value(part.article) / part.pieces)
                                                      : 0;
        return most;
    }
    // What he had asked for, as far as he has kept it. Nobody can tell equal pieces apart: those that somebody agreed
    // on go first, each at what they cost on average, and gifts stay as far as they are earned.
    static PutAside kept(const Purchase &purchase)
    {
        PutAside goods = purchase.asked;
        goods.agreed.clear();
        for (const Agreed &each : purchase.asked.agreed) {
            const auto same = std::ranges::find(goods.agreed, each.article, &Agreed::article);
            if (same == goods.agreed.end()) {
                goods.agreed += each;
                continue;
            }
            const qint64 pieces = same->pieces + each.pieces;
            same->price = (same->pieces * same->price + each.pieces * each.price) / std::max<qint64>(pieces, 1);
            same->pieces = pieces;
        }
        Things left;
        for (const Bought &each : purchase.goods)
            left[each.article] += each.pieces;
        const auto keep = [&](const QString &article, qint64 pieces) {
            goods.basket[article] = pieces;
            goods.bundled[article] = std::min(purchase.asked.bundled.value(article), pieces);
        };
        QStringList articles = goods.basket.keys(); // gifts hang on which bundles are whole
        const auto isGiven = [&](const QString &article) { return purchase.gifts.value(article) > 0; };
        std::ranges::stable_partition(articles, std::not_fn(isGiven));
        for (const QString &article : std::as_const(articles)) {
            const qint64 asked = goods.basket.value(article), given = purchase.gifts.value(article);
            qint64 gone = asked + given - left.value(article);
            const auto isEnough = [&] {
                const qint64 earned
                    = purchase.tags.value(article).gifts(withoutBundles(goods, purchase.tags).value(article));
                return asked - gone + std::min(earned, given) >= left.value(article);
            };
            const qint64 least = std::max<qint64>(asked - left.value(article), 0); // nobody pays for more than he keeps
            for (keep(article, asked - gone); gone > least && !isEnough(); keep(article, asked - gone))
                gone = std::max(gone - 100, least);
            for (Agreed &agreed : goods.agreed)
                if (agreed.article == article) {
                    const qint64 part = std::min(agreed.pieces, gone);
                    agreed.pieces -= part;
                    gone -= part;
                }
        }
        return goods;
    }
    // Pieces that he got for less because he gets them only so often.
    Things cheaply(const Purchase &purchase) const
    {
        Things cheaply;
        const PutAside goods = kept(purchase);
        for (auto each = goods.basket.cbegin(); each != goods.basket.cend(); ++each)
            if (purchase.tags.value(each.key()).cheapPieces() > 0) {
                qint64 pieces = *each;
                for (const Agreed &agreed : goods.agreed)
                    pieces -= agreed.article == each.key() ? agreed.pieces : 0;
                cheaply[each.key()] = std::min(pieces, purchase.cheapPieces.value(each.key()));
            }
        return cheaply;
    }
    void countCheap(const Purchase &purchase, const Things &pieces, int sign)
    {
        for (auto each = pieces.cbegin(); each != pieces.cend(); ++each)
            boughtCheap[counted(purchase.card, each.key(), purchase.day)] += sign * *each;
    }
    QString counted(const QString &card, const QString &article, int day) const
    {
        return u"%1 %2 %3"_s.arg(card, article).arg(tags.value(article).offer == Offer::OneCheapEachDay ? day : 0);
    }
    Things cheapPieces(const QString &card) const
    {
        Things left;
        for (auto each = tags.cbegin(); each != tags.cend(); ++each)
            if (const qint64 most = each->cheapPieces(); most > 0 && !card.isEmpty())
                left[each.key()] = most - std::max<qint64>(boughtCheap.value(counted(card, each.key(), day)), 0);
        return left;
    }
    // Its `owner` owes us, or we owe him.
    void move(const Paper &paper, const Line &line, int sign = 1)
    {
        if (!line.from.isEmpty())
            move(line.from, -sign * line.pieces);
        if (!line.to.isEmpty())
            move(line.to, sign * line.pieces);
        if (!paper.owner.isEmpty())
            move(paper.owner, sign * line.money());
        if (!paper.owner.isEmpty() && line.pieces % 100 != 0)
            halved += paper.owner;
        Line::change(this->line(line.source).taken, std::abs(line.price), sign * line.pieces);
        if (line.corrects != 0) {
            Prices &agreed = this->line(line.corrects).agreed;
            Line::change(agreed, line.before, -sign * line.pieces);
            Line::change(agreed, line.before + line.price, sign * line.pieces);
        }
    }
    Line &line(int id)
    {
        for (Paper &paper : papers)
            for (Line &line : paper.lines)
                if (line.id == id)
                    return line;
        static Line gone;
        return gone = {};
    }
    Line delivered(Line line) // as these pieces came
    {
        while (line.source != 0 && line.to.isEmpty())
            line = this->line(line.source);
        return line;
    }
    void keep(Paper paper)
    {
        for (Line &line : paper.lines) {
            line.id = ++clock;
            line.write();
            move(paper, line);
            pay(paper, line.paid);
        }
        papers += paper;
    }
    // At once, or back when it is negative.
    void pay(const Paper &paper, qint64 money)
    {
        if (money != 0)
            settle({ .number = paper.number, .owner = paper.owner, .book = paper.book, .money = money });
    }
    void settle(const Settled &settled)
    {
        const bool isCustomer = settled.owner.startsWith(u"owed by"_s);
        move(settled.owner, -settled.money - settled.letGo);
        if (settled.book == way::prepaid)
            move(u"paid ahead"_s + settled.owner.sliced(4), -settled.money);
        else
            move(settled.book, isCustomer ? settled.money : -settled.money);
    }
    // At a till.
    void takeCash(qint64 money)
    {
        move(way::cash, money);
        move(u"in the drawers"_s, money);
    }
    // Money comes in, or goes out when it is negative. A yuan is a hundred points.
    void take(const Things &paid, const QString &customer)
    {
        for (auto each = paid.cbegin(); each != paid.cend(); ++each)
            if (each.key() == way::storedValue)
                move(u"card "_s + way::cards.value(each.key()), -each.value());
            else if (each.key() == way::points)
                move(u"points "_s + way::cards.value(each.key()), -100 * each.value());
            else if (each.key() == way::credit)
                move(u"customer "_s + customer, each.value());
            else if (each.key() == way::cash)
                takeCash(each.value());
            else
                move(each.key(), each.value());
    }
    // What the signs say today to whoever has this card, and was sent by a doctor whose patients pay less.
    QMap<QString, PriceTag> signs(const PutAside &goods) const
    {
        QMap<QString, PriceTag> signs = this->signs(goods.card, goods.prescription.rate);
        if (goods.rate < 100)
            for (PriceTag &tag : signs)
                tag.most = percent(tag.price, goods.rate);
        return signs;
    }
    QMap<QString, PriceTag> signs(const QString &card, int doctorRate = 100) const
    {
        QMap<QString, PriceTag> signs = tags;
        for (PriceTag &tag : signs) {
            const int rate = rates.value(card, memberDay);
            tag.withCard = rate > 0 ? std::min(tag.forMembers, percent(tag.price, rate)) : tag.forMembers;
            tag.today = card.isEmpty() ? tag.price : tag.withCard;
            if (tag.isHerb && doctorRate != 100)
                tag.today = tag.withCard = percent(tag.price, doctorRate);
            tag.isBundled = areOffersOn;
            if (!areOffersOn && tag.cheapPieces() == 0) {
                tag.offer = Offer::None;
                tag.offered = 0;
            }
        }
        return signs;
    }
    static Things withoutBundles(const PutAside &goods, const QMap<QString, PriceTag> &tags)
    {
        Things basket = goods.basket;
        for (const InBundle &part : bundle)
            basket[part.article] -= bundles(goods, tags) * part.pieces;
        return basket;
    }
    // The whole price of what lies on the counter, by article.
    Things worth(const PutAside &goods) const { return worth(goods, signs(goods), cheapPieces(goods.card)); }
    static Things worth(const PutAside &goods, const QMap<QString, PriceTag> &tags, const Things &cheapPieces)
    {
        Things basket = withoutBundles(goods, tags), agreed;
        QMap<QString, QMap<qint64, qint64>> prices; // of these, and how many pieces at each
        const bool isMember = !goods.card.isEmpty();
        Things worth;
        for (const Agreed &each : goods.agreed) {
            basket[each.article] -= each.pieces;
            agreed[each.article] += each.pieces;
            prices[each.article][each.price] += std::max(each.pieces, 0LL);
            worth[each.article] += each.pieces * each.price / 100;
        }
        for (const InBundle &part : bundle)
            worth[part.article]
                += bundles(goods, tags) * part.pieces * std::min(part.price, tags.value(part.article).most) / 100;
        const auto isReward
            = [&](const QString &article) { return tags.value(article).offer == Offer::OneYuanForEachSixty; };
        for (auto each = basket.cbegin(); each != basket.cend(); ++each)
            if (!isReward(each.key())) {
                const PriceTag tag = tags.value(each.key());
                worth[each.key()] += each.value() < 0
                    ? tag.broughtBack(each.value(), isMember, each.key(), prices.value(each.key()))
                    : tag.worth(each.value(), isMember, cheapPieces.value(each.key()), agreed.value(each.key()));
            }
        for (auto each = basket.cbegin(); each != basket.cend(); ++each)
            if (isReward(each.key())) { // one for each sixty yuan that the rest comes to
                const auto taken = [&](qint64 rewards) { return std::clamp(each.value(), 0LL, 100 * rewards); };
                const auto rest = [&, sum = sumOf(worth)](qint64 rewards) {
                    return sum + tags.value(each.key()).worth(each.value() - taken(rewards), isMember, 0);
                };
                qint64 rewards = 0;
                while (100 * rewards < each.value() && rest(rewards + 1) >= (rewards + 1) * 6000)
                    ++rewards;
                worth[each.key()] += rest(rewards) + taken(rewards) - sumOf(worth);
                break;
            }
        return worth;
    }
};
