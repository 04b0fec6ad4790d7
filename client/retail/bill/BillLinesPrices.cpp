#include "client/retail/bill/BillLines.h"

#include "client/promotions/kinds/PromotionKind.h"
#include "client/retail/bill/Refusals.h"
#include "client/shell/GoodsNote.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Json.h"
#include "platform/data/Rounding.h"

#include <numeric>

using namespace Qt::StringLiterals;

// From the lines to the goods on the counter, and back.

namespace {

// What a line says of its price.
Values lineOf(const Priced &part)
{
    return { { u"shl"_s, part.pieces }, { u"dj"_s, part.price }, { u"lshj"_s, part.listPrice },
        { u"youxj"_s, part.kind }, { u"cxtype"_s, part.text }, { u"xiangoushl"_s, part.limited },
        { u"is_gaijia"_s, part.isMade ? u"是"_s : u"否"_s }, { u"is_youhui"_s, part.isRebated ? u"是"_s : u"否"_s } };
}

// What an offer gives away is listed at nothing; see is_given().
double listed(const Priced &part)
{
    return part.price == 0 && promotionKind(part.kind).mayBeFree ? 0 : part.listPrice * part.pieces;
}

BillTotals totalsOf(const BillPrice &bill)
{
    BillTotals totals;
    for (const Priced &line : bill.lines) {
        totals.listed += listed(line);
        totals.quantity += line.pieces;
    }
    for (const Priced &gift : bill.gifts)
        totals.quantity += gift.pieces;
    return { rounded(totals.listed), bill.worth(), rounded(totals.quantity),
        int(bill.lines.size() + bill.gifts.size()) };
}

// Goods of which there are fewer pieces than before.
QList<Values> takenOff(const Rows &before, const Rows &now)
{
    struct Goods
    {
        QString name;
        double pieces = 0, money = 0;
    };
    QMap<QString, Goods> less; // by article
    const auto count = [&](const Rows &lines, int sign) {
        for (const Rows::Row line : lines)
            if (line.number(u"shl") > 0) {
                Goods &goods = less[line.text(u"spid")];
                goods.name = line.text(u"spmch");
                goods.pieces += sign * line.number(u"shl");
                goods.money += sign * line.number(u"sshje");
            }
    };
    count(before, 1);
    count(now, -1);
    QList<Values> gone;
    for (const Goods &goods : std::as_const(less))
        if (rounded(goods.pieces) > 0)
            gone += { { u"spmch"_s, goods.name }, { u"shl"_s, rounded(goods.pieces) }, { u"sshje"_s, goods.money } };
    return gone;
}

// Pieces of an article that lie on the counter, by price, without those that the cashier has priced.
struct Lying
{
    QString name;
    QString offer; // of the cheapest
    QMap<double, double> pieces = {};

    double count() const { return std::accumulate(pieces.begin(), pieces.end(), 0.0); }
    double cheapest(double count) const
    {
        double worth = 0;
        for (auto each = pieces.begin(); each != pieces.end(); count -= *each++)
            worth += each.key() * std::clamp(count, 0.0, *each);
        return rounded(worth);
    }
    double dearest(double count) const { return rounded(cheapest(this->count()) - cheapest(this->count() - count)); }
};

QMap<QString, Lying> lyingIn(const Rows &lines) // by article
{
    QMap<QString, Lying> all;
    for (const Rows::Row line : lines) {
        const bool isTyped = line.isYes(u"is_gaijia") && line.number(u"zhengdankoul") == 100;
        if (line.number(u"shl") <= 0 || isTyped || line.isYes(u"is_zengpin"))
            continue;
        Lying &goods = all[line.text(u"spid")];
        if (goods.pieces.isEmpty() || line.number(u"dj") < goods.pieces.firstKey())
            goods.offer = line.text(u"cxtype");
        goods.name = line.text(u"spmch");
        goods.pieces[line.number(u"dj")] += line.number(u"shl");
    }
    return all;
}

QJsonObject with(QJsonObject line, const Values &changes)
{
    for (const Values::Value &each : changes)
        line[each.name] = QJsonValue::fromVariant(each.value);
    return line;
}

} // namespace

QSet<QString> BillLines::OnCounter::articles() const
{
    QSet<QString> articles;
    for (const Item &item : items)
        articles += item.article;
    return articles;
}

bool BillLines::isGiven(int row) const
{
    const bool isUnderWay = m_rows.isEditing() && row == m_rows.currentRow();
    return !isUnderWay && m_rows.textAt(row, u"is_zengpin") == u"是";
}

BillLines::OnCounter BillLines::goods() const
{
    OnCounter goods;
    for (int row = 0; row < m_rows.count(); ++row) {
        if (isGiven(row) || m_rows.textAt(row, u"spid").isEmpty())
            continue;
        const bool isNew = m_rows.state() == Dataset::State::Insert && row == m_rows.currentRow();
        const double pieces = m_rows.valueAt(row, u"shl").toDouble();
        Item item{ .article = m_rows.textAt(row, u"spid"),
            .pieces = pieces,
            .bundle = m_rows.textAt(row, u"cxfabh"),
            .isOpen = isNew && pieces == 1,
            .rate = m_rows.valueAt(row, u"zhengdankoul").toDouble(),
            .ignoresCard = m_rows.textAt(row, u"is_buyongka") == u"是" };
        const bool isTyped = m_rows.textAt(row, u"is_gaijia") == u"是" && item.rate == 100;
        if (isTyped || m_rows.valueAt(row, u"youxj").toInt() == Gift)
            item.price = m_rows.valueAt(row, u"dj").toDouble();
        goods.rows += row;
        goods.items += item;
    }
    return goods;
}

// Presents stay what they are.
BillLines::OnCounter BillLines::goodsAt(double percent) const
{
    OnCounter goods = this->goods();
    for (Item &item : goods.items)
        if (item.price != 0) {
            item.price.reset();
            item.rate = percent;
        }
    return goods;
}

void BillLines::leaveOut(OnCounter &goods, qsizetype item, const QString &why)
{
    goods.items[item].pieces = 0;
    m_counter.warn(m_rows.textAt(goods.rows[item], u"spmch") + u" 现在不能这样销售，已从单据中去掉\n"_s + why);
}

void BillLines::leaveOutPaid(OnCounter &goods, const QSet<int> &free)
{
    const auto isPaid = [&](const Priced &part) {
        return part.price > 0 && free.contains(m_rows.valueAt(goods.rows[part.item], u"plh").toInt());
    };
    for (;;) { // what goes has counted for the others
        const auto paid = std::ranges::find_if(goods.bill.lines, isPaid);
        if (paid == goods.bill.lines.end())
            return;
        double &pieces = goods.items[paid->item].pieces;
        pieces = rounded(pieces - paid->pieces);
        m_counter.warn(m_rows.textAt(goods.rows[paid->item], u"spmch") + u" 现在不再免费，没有加入单据"_s);
        price(goods);
    }
}

void BillLines::price(OnCounter &goods, const QSet<QString> &asked)
{
    goods.changed += asked;
    m_terms.know(goods.articles(), m_head.buyer());
    if (m_terms.hasChanged())
        goods.changed += goods.articles();
    for (;;) {
        goods.bill = priceOf(goods.items, m_terms.terms());
        const QMap<QString, Tariff> &tariffs = goods.bill.tariffs;
        const auto refused
            = std::find_if(tariffs.begin(), tariffs.end(), [](const Tariff &each) { return !each.refusal.isEmpty(); });
        if (refused == tariffs.end())
            return;
        if (asked.contains(refused.key()))
            throw Withdrawn(refused->refusal);
        qsizetype last = goods.items.size() - 1; // the shop has changed its mind
        while (goods.items[last].article != refused.key() || goods.items[last].pieces == 0)
            --last;
        leaveOut(goods, last, refused->refusal);
    }
}

// The customer may have them in his bag. Who gives back all that has earned them gives them back, too.
void BillLines::tellOfLostGifts(const OnCounter &goods, const Rows &before)
{
    QMap<QString, double> lost; // by name
    for (const Rows::Row line : before)
        if (line.isYes(u"is_zengpin"))
            lost[line.text(u"spmch")] += line.number(u"shl");
    for (const Priced &gift : goods.bill.gifts)
        lost[m_rows.textAt(goods.rows[gift.item], u"spmch")] -= gift.pieces;
    QSet<QString> left;
    for (const Priced &line : goods.bill.lines)
        left += m_rows.textAt(goods.rows[line.item], u"spmch");
    for (auto each = lost.cbegin(); each != lost.cend(); ++each)
        if (rounded(*each) > 0 && left.contains(each.key()))
            m_counter.warn(u"促销有变化：%1 的赠品少了 %2 件，请核对"_s.arg(each.key(), formatted(*each)));
}

static QString priceChange(const QString &name, double was, double is, const QString &offer = {})
{
    return u"%1 原为 %2 元%3，现为 %4 元"_s.arg(
        name, asMoney(was), offer.isEmpty() ? QString() : u"（%1）"_s.arg(offer), asMoney(is));
}

// By article. What she buys now is counted by both, so that only the shop's doing is told.
QMap<QString, QString> BillLines::changedByShop(const OnCounter &goods) const
{
    Terms before = m_terms.before();
    before.buyer = m_terms.terms().buyer;
    QMap<QString, QString> seen; // names
    for (int row = 0; row < m_rows.count(); ++row)
        if (!m_rows.valueAt(row, u"RowID").isNull())
            seen[m_rows.textAt(row, u"spid")] = m_rows.textAt(row, u"spmch");
    for (const QString &article : goods.articles())
        if (!seen.contains(article) || !before.articles.contains(article))
            before.articles[article] = m_terms.terms().articles.value(article);

    QMap<QString, double> was, is; // what the pieces of an article cost
    for (const Priced &line : priceOf(goods.items, before).lines)
        was[goods.items[line.item].article] += line.worth();
    for (const Priced &line : goods.bill.lines)
        is[goods.items[line.item].article] += line.worth();
    QMap<QString, QString> changes;
    for (auto each = seen.cbegin(); each != seen.cend(); ++each)
        if (const double now = is.value(each.key()), old = was.value(each.key()); rounded(now) != rounded(old))
            changes[each.key()] = priceChange(*each, old, now);
    return changes;
}

// The customer has seen the old ones. The shop may have changed them, or what made them low has left the bill: other
// goods, a card, a doctor.
void BillLines::tellOfNewPrices(const OnCounter &goods, const Rows &before)
{
    constexpr double cent = 0.01; // may come from rounding
    QMap<QString, QString> changes = m_terms.hasChanged() ? changedByShop(goods) : QMap<QString, QString>();
    const QMap<QString, Lying> was = lyingIn(before), is = lyingIn(m_written);
    for (const auto &[article, old] : was.asKeyValueRange()) {
        const Lying now = is.value(article);
        const double pieces = std::min(old.count(), now.count()), paid = old.dearest(pieces),
                     pays = now.cheapest(pieces);
        if (!changes.contains(article) && rounded(pays - paid) > cent)
            changes[article] = priceChange(old.name, paid, pays, old.offer);
    }
    if (!changes.isEmpty())
        m_counter.warn(u"价格有变化，请告诉顾客：\n"_s + changes.values().join(u'\n'));
}

void BillLines::say(const OnCounter &goods, const QSet<QString> &articles)
{
    for (const QString &article : articles) {
        const Tariff tariff = goods.bill.tariffs.value(article);
        if (!tariff.hint.isEmpty())
            m_counter.hint(tariff.hint);
        for (const QString &warning : tariff.warnings)
            m_counter.warn(warning);
    }
}

QJsonObject BillLines::lineAt(int row) const
{
    QJsonObject line;
    for (int column = 0; column < m_rows.columns().size(); ++column)
        if (const QVariant value = m_rows.valueAt(row, column); value.isValid())
            line.insert(m_rows.columns().at(column).name.toLower(), QJsonValue::fromVariant(value));
    line.remove(u"rowid");
    return line;
}

QJsonArray BillLines::changes(const OnCounter &goods)
{
    QJsonArray changes = goods.changes;
    QSet<QString> changed = goods.changed;
    int last = 0;
    for (int row = 0; row < m_rows.count(); ++row)
        last = std::max(last, m_rows.valueAt(row, u"plh").toInt());
    const auto differs = [this](int row, const Values &now) {
        return std::ranges::any_of(
            now, [&](const Values::Value &each) { return m_rows.valueAt(row, each.name) != each.value; });
    };

    QList<double> placed(goods.items.size()); // pieces of each item
    for (const Priced &part : goods.bill.lines) {
        const int row = goods.rows[part.item];
        const double from = std::exchange(placed[part.item], rounded(placed[part.item] + part.pieces));
        const bool isNew = isUnwritten(row);
        Values now = lineOf(part);
        now.set({ { u"zhengdankoul"_s, goods.items[part.item].rate },
            { u"is_buyongka"_s, goods.items[part.item].ignoresCard ? u"是"_s : u"否"_s } });
        if (from == 0 && !isNew && !differs(row, now))
            continue;
        if (!isNew && m_rows.valueAt(row, u"youxj").toInt() == Bundle && part.kind != Bundle)
            m_counter.hint(u"捆绑促销已结束或商品不完整，按单品计价"_s);
        const auto codes = [](double pieces) { return int(std::ceil(std::abs(pieces))); }; // each behind a comma
        if (part.pieces != m_rows.valueAt(row, u"shl").toDouble())
            now.set(u"msfx_tracecode"_s,
                m_rows.textAt(row, u"msfx_TraceCode")
                    .section(u',', codes(from) + 1, codes(placed[part.item]), QString::SectionIncludeLeadingSep));
        now.set(
            { { u"ysje"_s, listed(part) }, { u"plh"_s, from == 0 ? m_rows.valueAt(row, u"plh").toInt() : ++last } });
        changes += with(from == 0 && !isNew ? QJsonObject() : lineAt(row), now);
        changed += goods.items[part.item].article;
    }
    for (qsizetype item = 0; item < placed.size(); ++item)
        if (placed[item] == 0) {
            changes += gone(goods.rows[item]);
            changed += goods.items[item].article;
        }
    for (const QString &article : std::as_const(changed)) // gifts follow what is bought, up and down
        renewGifts(goods, article, changes, last);
    return changes;
}

void BillLines::write(const OnCounter &goods, const QSet<QString> &asked, const std::function<void()> &check)
{
    const QJsonArray changes = this->changes(goods);
    if (goods.isKept && changes.isEmpty())
        return m_terms.settle();
    const Values bill{ { u"lshh"_s, m_head.serial() }, { u"changes"_s, asText(changes) },
        { u"asked"_s, asText(QJsonArray::fromStringList(asked.values())) } };
    QList<Query> steps{ { u"select * from write_till_lines(:lshh, :changes, :asked)"_s, bill } };
    if (isUncertain())
        steps.prepend({ u"delete from tmp_pos_mxls where lshh = :lshh"_s, bill });
    const auto showAhead = [&] {
        if (m_rows.state() == Dataset::State::Insert)
            m_counter.showAhead(totalsOf(goods.bill));
    };
    const Rows before = m_written;
    try {
        m_written = m_session.database().runTogether(steps, showAhead).last();
        m_lostAnswers = m_session.database().lostAnswers();
    } catch (const Refused &refused) {
        m_terms.forget(); // others may have bought what was left for gifts
        if (!m_rows.isEditing())
            throw;
        if (refused.code == u"2" || refused.code == u"6")
            throw Withdrawn(refused.text + u'\n' + nameOf(m_rows.values()));
        refuseQuantity(refused.text);
    } catch (const DatabaseFault &fault) {
        const bool isCancelled = fault.sqlState == u"57014";
        if (!isCancelled || m_rows.state() != Dataset::State::Insert)
            throw;
        throw Withdrawn(fault.text + u'\n' + nameOf(m_rows.values()) + u" 没有录入单据"_s); // or she would wait again
    }
    if (check)
        check();
    logGone(takenOff(before, m_written));
    if ((m_terms.hasChanged() || !goods.isTold) && !goods.isKept) {
        const Rows seen = std::exchange(m_seen, {});
        tellOfLostGifts(goods, seen.isEmpty() ? before : seen);
        tellOfNewPrices(goods, seen.isEmpty() ? before : seen);
    }
    m_terms.settle();
    const Rows::Row first = m_written.first();
    for (const QString &told : first.text(u"told").split(u"\n\n"_s, Qt::SkipEmptyParts))
        if (!m_told.contains(told)) {
            m_told += told;
            m_counter.warn(told);
        }
    if (const QString spread = first.text(u"spread"); !spread.isEmpty())
        m_counter.hint(u"一个批号数量不足，请按批号取货：%1"_s.arg(spread));
    if (!m_rows.isEditing())
        show();
}

void BillLines::logGone(const QList<Values> &goods) const
{
    if (!goods.isEmpty())
        m_session.log(u"删除明细商品"_s, goodsNote(goods));
}

// The answer to a line was lost: the server may have made several of it. With the next try all are written anew.
bool BillLines::isUncertain() const
{
    return m_rows.isEditing() && m_session.database().lostAnswers() != m_lostAnswers;
}

bool BillLines::isUnwritten(int row) const
{
    return isUncertain() || (m_rows.isEditing() && row == m_rows.currentRow())
        || m_rows.valueAt(row, u"RowID").isNull();
}

QJsonObject BillLines::gone(int row) const
{
    return { { u"plh"_s, m_rows.valueAt(row, u"plh").toInt() }, { u"shl"_s, 0 } };
}

void BillLines::renewGifts(const OnCounter &goods, const QString &article, QJsonArray &changes, int &last) const
{
    double given = 0;
    QJsonArray old;
    for (int row = 0; row < m_rows.count(); ++row)
        if (isGiven(row) && m_rows.textAt(row, u"spid") == article) {
            given += m_rows.valueAt(row, u"shl").toDouble();
            old += gone(row);
        }
    const auto gift = std::ranges::find_if(
        goods.bill.gifts, [&](const Priced &each) { return goods.items[each.item].article == article; });
    const bool hasGift = gift != goods.bill.gifts.end();
    const double earned = hasGift ? gift->pieces : 0;
    if (!isUncertain() && (rounded(given) == earned || m_declined.value(article, -1) == earned))
        return;
    for (const QJsonValue &each : std::as_const(old))
        changes += each;
    if (!hasGift)
        return;
    changes += with(with(lineAt(goods.rows[gift->item]), lineOf(*gift)),
        { { u"plh"_s, ++last }, { u"is_zengpin"_s, u"是"_s }, { u"ysje"_s, 0 }, { u"cxfabh"_s, QString() },
            { u"msfx_tracecode"_s, QString() }, { u"is_xuanpihao"_s, u"否"_s }, { u"is_gaijia"_s, u"否"_s },
            { u"zhengdankoul"_s, 100 }, { u"is_buyongka"_s, u"否"_s } });
}

void BillLines::show()
{
    const int number = m_rows.integer(u"plh");
    m_rows.follow(m_written);
    m_rows.locate({ { u"plh"_s, number } });
}
