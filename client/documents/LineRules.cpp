#include "client/documents/LineRules.h"

#include "platform/data/Rounding.h"
#include "platform/data/Tax.h"

using namespace Qt::StringLiterals;

namespace {

// Without the trace that a double leaves: 5.2 - 5.1 is 0.1.
double difference(double a, double b) { return rounded(a - b, 6); }

// A line while it is computed: what a step has set is what the next one reads.
class Line
{
public:
    explicit Line(const LineNumbers &numbers)
        : m_numbers(numbers)
    {
    }

    double operator[](const QString &column) const
    {
        return changes.contains(column) ? changes.value(column).toDouble() : m_numbers(column);
    }
    void set(const QString &column, double value) { changes.set(column, value); }

    double net(double taxed) const { return netOfTax(taxed, (*this)[u"shlv"_s]); }
    double taxed(double net) const { return withTax(net, (*this)[u"shlv"_s]); }

    // From an amount with tax to the others, and back.
    void fromTaxed(double amount)
    {
        set(u"hsje"_s, rounded(amount));
        set(u"je"_s, rounded(net((*this)[u"hsje"_s])));
        set(u"she"_s, difference((*this)[u"hsje"_s], (*this)[u"je"_s]));
    }
    void fromNet(double amount)
    {
        set(u"je"_s, rounded(amount));
        set(u"hsje"_s, rounded(taxed((*this)[u"je"_s])));
        set(u"she"_s, difference((*this)[u"hsje"_s], (*this)[u"je"_s]));
    }

    Values changes;

private:
    const LineNumbers &m_numbers;
};

using Steps = void (*)(Line &line, double typed, const LineKind &kind);

struct Rule
{
    QStringView movement; // empty: all
    QString column;
    Steps steps;
};

// A price agreed afterwards: the line carries the difference between the new and the old one.
void differNet(Line &line, double difference)
{
    line.set(u"dj"_s, difference);
    line.fromNet(line[u"shl"_s] * difference);
    line.set(u"hshj"_s, line.taxed(difference));
}
void differTaxed(Line &line, double difference)
{
    line.set(u"hshj"_s, difference);
    line.set(u"dj"_s, line.net(difference));
    line.fromTaxed(line[u"shl"_s] * difference);
}
// A purchase corrects the value of the stock, a sale the margin.
void correct(Line &line, const LineKind &kind, const QString &soldAmount)
{
    kind.buys() ? line.set(u"bukccb"_s, line[u"je"_s]) : line.set(u"ml"_s, line[soldAmount]);
}

// A line has one of the two: a 0 in the other one says nothing.
void loss(Line &line, double lost, double found)
{
    const double cost = line[u"chbdj"_s];
    line.set(u"syje"_s, difference(rounded(cost * lost), rounded(cost * found)));
    line.set(u"ml"_s, -line[u"syje"_s]);
}

// All that is there is worth the new price.
void revalue(Line &line, double quantity, double price)
{
    const double before = line[u"ychbdj"_s];
    line.set(u"xpcje"_s, rounded(quantity * price));
    line.set(u"dj"_s, rounded(before - price, 4));
    line.set(u"je"_s, price == before ? 0 : difference(line[u"yhwje"_s], line[u"xpcje"_s]));
    line.set(u"ml"_s, -line[u"je"_s]);
}

void issue(Line &line, double quantity, double price)
{
    line.set(u"diaocje"_s, rounded(quantity * price));
    line.set(u"chbje"_s, rounded(line[u"chbdj"_s] * quantity));
    line.set(u"ml"_s, difference(line[u"diaocje"_s], line[u"chbje"_s]));
}

void priceQuantity(Line &line, double quantity, const LineKind &kind)
{
    if (kind.movement == u"move") {
        line.set(u"dbje"_s, rounded(line[u"dbdj"_s] * quantity));
        line.set(u"ml"_s, rounded(quantity * (line[u"dbdj"_s] - line[u"chbdj"_s])));
    } else if (kind.movement == u"price") {
        line.set(u"hshj"_s, difference(line[u"nhshj"_s], line[u"yhshj"_s]));
        line.fromTaxed(quantity * line[u"hshj"_s]);
        line.set(u"dj"_s, line.net(line[u"hshj"_s]));
        correct(line, kind, u"je"_s);
    } else if (kind.isTaxed()) {
        if (line[u"hshj"_s] == 0 && line[u"hsje"_s] != 0 && quantity != 0) { // the amount was typed first
            line.set(u"hshj"_s, line[u"hsje"_s] / quantity);
            line.set(u"dj"_s, line.net(line[u"hshj"_s]));
        }
        line.fromTaxed(line[u"hshj"_s] * quantity);
        if (kind.isPurchase())
            line.set(u"lshje"_s, rounded(line[u"lshj"_s] * quantity));
    } else {
        line.set(u"je"_s, rounded(line[u"dj"_s] * quantity));
        if (kind.delivers())
            line.set(u"lshje"_s, rounded(line[u"lshj"_s] * quantity));
    }
}

const QList<Rule> &rules()
{
    // Those of one movement come first, then those of all.
    static const QList<Rule> table{
        { u"price", u"ydj"_s,
            [](Line &line, double typed, const LineKind &kind) {
                differNet(line, difference(line[u"ndj"_s], typed));
                line.set(u"yhshj"_s, line.taxed(typed));
                correct(line, kind, u"je"_s);
            } },
        { u"price", u"ndj"_s,
            [](Line &line, double typed, const LineKind &kind) {
                differNet(line, difference(typed, line[u"ydj"_s]));
                line.set(u"nhshj"_s, line.taxed(typed));
                correct(line, kind, u"je"_s);
            } },
        { u"price", u"yhshj"_s,
            [](Line &line, double typed, const LineKind &kind) {
                differTaxed(line, difference(line[u"nhshj"_s], typed));
                line.set(u"ydj"_s, line.net(typed));
                correct(line, kind, u"hsje"_s);
            } },
        { u"price", u"nhshj"_s,
            [](Line &line, double typed, const LineKind &kind) {
                differTaxed(line, difference(typed, line[u"yhshj"_s]));
                line.set(u"ndj"_s, line.net(typed));
                correct(line, kind, u"hsje"_s);
            } },
        { u"cost", u"shl"_s,
            [](Line &line, double typed, const LineKind &) { revalue(line, typed, line[u"nchbdj"_s]); } },
        { u"cost", u"nchbdj"_s,
            [](Line &line, double typed, const LineKind &) { revalue(line, line[u"shl"_s], typed); } },
        { u"points", u"jifenzj"_s, [](Line &, double, const LineKind &) {} },
        { {}, u"baosshl"_s, [](Line &line, double typed, const LineKind &) { loss(line, typed, line[u"baoyshl"_s]); } },
        { {}, u"baoyshl"_s, [](Line &line, double typed, const LineKind &) { loss(line, line[u"baosshl"_s], typed); } },

        { {}, u"shl"_s,
            [](Line &line, double typed, const LineKind &kind) {
                priceQuantity(line, typed, kind);
                const double arrived = typed + line[u"jshshl"_s];
                if (kind.rejects() ? arrived > line[u"dhshl"_s] : kind.isPurchase() && line[u"ddshl"_s] > 0)
                    line.set(u"dhshl"_s, arrived); // perhaps not all that was ordered
            } },
        { {}, u"lshj"_s,
            [](Line &line, double typed, const LineKind &) { line.set(u"lshje"_s, rounded(line[u"shl"_s] * typed)); } },
        { {}, u"diaorsl"_s,
            [](Line &line, double typed, const LineKind &) {
                line.set(u"diaorje"_s, rounded(line[u"diaordj"_s] * typed));
            } },
        { {}, u"diaordj"_s,
            [](Line &line, double typed, const LineKind &) {
                line.set(u"diaorje"_s, rounded(line[u"diaorsl"_s] * typed));
            } },
        { {}, u"diaocsl"_s,
            [](Line &line, double typed, const LineKind &) { issue(line, typed, line[u"diaocdj"_s]); } },
        { {}, u"diaocdj"_s,
            [](Line &line, double typed, const LineKind &) { issue(line, line[u"diaocsl"_s], typed); } },
        { {}, u"dbdj"_s,
            [](Line &line, double typed, const LineKind &) {
                line.set(u"dbje"_s, rounded(line[u"shl"_s] * typed));
                line.set(u"ml"_s, rounded(line[u"shl"_s] * (typed - line[u"chbdj"_s])));
            } },
        { {}, u"hshj"_s,
            [](Line &line, double typed, const LineKind &) {
                line.fromTaxed(line[u"shl"_s] * typed);
                line.set(u"dj"_s, line.net(typed));
            } },
        { {}, u"dj"_s,
            [](Line &line, double typed, const LineKind &kind) {
                if (!kind.trades())
                    return line.set(u"je"_s, rounded(line[u"shl"_s] * typed));
                line.fromNet(line[u"shl"_s] * typed);
                line.set(u"hshj"_s, line.taxed(typed));
            } },
        { {}, u"shpshl"_s,
            [](Line &line, double typed, const LineKind &) {
                line.set(u"shpje"_s, rounded(line[u"chbdj"_s] * typed));
                line.set(u"psshl"_s, difference(line[u"zhmshl"_s], typed));
                line.set(u"psje"_s, difference(line[u"zhmje"_s], line[u"shpje"_s]));
                line.set(u"shplsje"_s, rounded(line[u"lshj"_s] * typed));
                line.changes.set(u"pdbz"_s, u"是"_s);
            } },
        { {}, u"hsje"_s,
            [](Line &line, double typed, const LineKind &kind) {
                line.set(u"je"_s, rounded(line.net(typed)));
                if (line[u"shl"_s] == 0) { // the quantity will say the price
                    if (typed != 0)
                        line.set(u"hshj"_s, 0);
                    return;
                }
                line.set(u"hshj"_s, typed / line[u"shl"_s]);
                if (kind.movement == u"points")
                    return line.set(u"dj"_s, line.net(line[u"hshj"_s]));
                line.set(u"she"_s, difference(typed, line[u"je"_s]));
                line.set(u"dj"_s, line[u"je"_s] / line[u"shl"_s]);
            } },
        { {}, u"jshshl"_s,
            [](Line &line, double typed, const LineKind &kind) {
                const double arrived = line[line[u"dhshl"_s] > 0 ? u"dhshl"_s : u"ddshl"_s];
                if (arrived == 0)
                    return; // nothing was ordered: what was taken has been typed
                line.set(u"shl"_s, difference(arrived, typed));
                if (kind.rejects())
                    line.changes.set(u"gsp_check"_s,
                        typed == 0                ? u"合格"_s
                            : line[u"shl"_s] == 0 ? u"不合格"_s
                                                  : u"部分不合格"_s);
                line.fromTaxed(line[u"hshj"_s] * line[u"shl"_s]);
                if (kind.isPurchase())
                    line.set(u"lshje"_s, rounded(line[u"lshj"_s] * line[u"shl"_s]));
            } },
        { {}, u"je"_s,
            [](Line &line, double typed, const LineKind &kind) {
                if (line[u"shl"_s] == 0)
                    return;
                if (kind.trades()) {
                    line.set(u"hsje"_s, rounded(line.taxed(typed)));
                    line.set(u"she"_s, difference(line[u"hsje"_s], typed));
                    line.set(u"hshj"_s, line[u"hsje"_s] / line[u"shl"_s]);
                }
                line.set(u"dj"_s, typed / line[u"shl"_s]);
            } },
    };
    return table;
}

bool holds(const Rule &rule, const LineKind &kind, const QString &column)
{
    return rule.column.compare(column, Qt::CaseInsensitive) == 0
        && (rule.movement.isEmpty() || rule.movement == kind.movement);
}

} // namespace

LineKind::LineKind(const Values &rule)
    : type(rule.value(u"djlx").toString())
    , partner(rule.value(u"partner").toString())
    , movement(rule.value(u"movement").toString())
    , takes(rule.value(u"takes").toString())
    , failed(rule.value(u"failed").toString())
    , comesIn(rule.value(u"comesin").toBool())
    , isReturn(rule.value(u"isreturn").toBool())
    , takesExpired(rule.value(u"expiredtoo").toBool())
    , collects(rule.value(u"collects").toBool())
    , guardsCost(rule.value(u"guardscost").toBool())
    , discounts(rule.value(u"discounts").toBool())
    , promotes(rule.value(u"promotes").toBool())
    , requests(rule.value(u"requests").toBool())
    , goesBothWays(rule.value(u"bothways").toBool())
{
}

bool isComputedFrom(const LineKind &kind, const QString &column)
{
    return std::any_of(rules().cbegin(), rules().cend(), [&](const Rule &rule) { return holds(rule, kind, column); });
}

Values followingFrom(const LineKind &kind, const QString &column, double typed, const LineNumbers &numbers)
{
    Line line(numbers);
    for (const Rule &rule : rules())
        if (holds(rule, kind, column))
            rule.steps(line, typed, kind);
    return line.changes;
}

Values finishedAmounts(const LineKind &kind, const LineNumbers &numbers)
{
    Line line(numbers);
    if (kind.isTaxed()) {
        line.fromTaxed(line[u"shl"_s] * line[u"hshj"_s]);
        line.set(u"dj"_s, line.net(line[u"hshj"_s]));
    } else if (kind.delivers()) {
        line.set(u"je"_s, rounded(line[u"dj"_s] * line[u"shl"_s]));
    } else if (kind.movement == u"cost") {
        revalue(line, line[u"shl"_s], line[u"nchbdj"_s]);
    } else if (kind.movement == u"move") {
        line.set(u"dbje"_s, rounded(line[u"dbdj"_s] * line[u"shl"_s]));
        line.set(u"ml"_s, rounded(line[u"shl"_s] * (line[u"dbdj"_s] - line[u"chbdj"_s])));
    }
    return line.changes;
}

Values withoutCodes()
{
    return { { u"msfx_TraceCode"_s, QString() }, { u"spbsm"_s, QString() }, { u"Scan_shl"_s, 0 } };
}

double taxedCost(const LineNumbers &line) { return taxedCost(line(u"chbdj"_s), line(u"shlv"_s)); }
