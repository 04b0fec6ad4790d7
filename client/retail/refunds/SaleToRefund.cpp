/*
 * Works out what returned goods bring by pricing what stays with the customer anew, under the
 * terms stored with the sale. OpenRefund reads the sold lines, earlier refunds and the
 * workstation's list, and asks a SaleToRefund for the price twice, without and with the goods on
 * the list. The difference goes as JSON to SBP_ls_pos_RefundTally, which answers the serial of the
 * refund. A sale without stored terms goes there without this calculation.
 */
#include "client/retail/refunds/SaleToRefund.h"

#include "client/retail/bill/BillTerms.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Json.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

SaleToRefund::SaleToRefund(const QList<Line> &lines, const Terms &terms, double rebate)
    : m_lines(lines)
    , m_terms(terms)
    , m_rebate(rebate)
    , m_isEarned(rebate == 0)
{
    QList<Item> sold;
    for (const Line &line : lines)
        if (!line.isGift)
            sold += line.item;
    const BillPrice bill = priceOf(sold, terms);
    m_worth = bill.worth();
    // With rebates of 5, 10 and 20 on offer and 10 taken, only the priority of the 20 stays in
    // m_declined. With none taken, all those offered count as declined, so a smaller bill doesn't
    // gain one later. A rebate that matches no offer was given by the cashier.
    for (const Rebate &each : bill.rebates) { // the last one that was taken counts
        m_declined += each.priority;
        if (each.money == rebate) {
            m_isEarned = true;
            m_declined.clear();
        }
    }
}

// Nobody can tell equal pieces apart. Presents go first, then those at prices that the cashier has made, which cost the
// same on average, then those with the largest discount, and those of a bundle last. Of the gifts as many stay as the
// rest earns.
QList<Item> SaleToRefund::staying(const Pieces &back) const
{
    QList<Item> rest;
    QMap<QString, double> gone, gifts, made, worth; // by article
    for (const Line &line : m_lines) {
        const Item &item = line.item;
        gone[item.article] += line.back + back.value(line.number);
        if (line.isGift) {
            gifts[item.article] += item.pieces;
        } else if (item.price > 0 && item.pieces > 0 && item.bundle.isEmpty()) {
            // One piece at 10 and two at 7 become three at 8. An item without a price compares as
            // less than 0 and so goes to the other branch.
            made[item.article] += item.pieces;
            worth[item.article] += *item.price * item.pieces;
        } else {
            rest += item;
        }
    }
    for (auto each = made.cbegin(); each != made.cend(); ++each)
        rest += { .article = each.key(), .pieces = rounded(*each), .price = worth[each.key()] / *each };
    // without() takes pieces from the front, so this order decides which go first. false sorts
    // before true, and a lower rate is a larger discount.
    std::ranges::stable_sort(rest, {}, [](const Item &item) {
        return std::tuple(
            !item.bundle.isEmpty(), !item.price.has_value(), item.price.value_or(0), item.rate, item.ignoresCard);
    });
    const auto without = [&](const QString &article, double pieces) {
        QList<Item> left = rest;
        for (Item &item : left)
            if (item.article == article) {
                const double part = std::min(pieces, std::max(item.pieces, 0.0));
                item.pieces = rounded(item.pieces - part);
                pieces = rounded(pieces - part);
            }
        return left;
    };
    QStringList articles = gone.keys(); // gifts hang on which bundles are whole
    std::ranges::stable_partition(articles, [&](const QString &article) { return !gifts.contains(article); });
    for (const QString &article : std::as_const(articles)) {
        // Starts as if only paid pieces went, and turns them into gifts one by one until the rest
        // earns the gifts that stay. With one free for two, four paid and two gifts sold and three
        // back: three paid would leave one, which earns none of two gifts; two paid leave two,
        // which earn the one gift left.
        const double all = gone.value(article), given = gifts.value(article),
                     least = std::max(rounded(all - given), 0.0);
        double paid = all; // of the pieces that are gone
        QList<Item> left = without(article, paid);
        while (paid > least && priceOf(left, m_terms).tariffs[article].gifts < rounded(given - all + paid)) {
            paid = std::max(rounded(paid - 1), least);
            left = without(article, paid);
        }
        rest = left;
    }
    return rest;
}

SaleToRefund::Rest SaleToRefund::without(const Pieces &back) const
{
    const QList<Item> items = staying(back);
    const BillPrice bill = priceOf(items, m_terms);
    const double worth = bill.worth();
    // A rebate by the cashier shrinks with the goods: 10 off 100 becomes 6 when 60 stays. An
    // earned one is looked up again for the smaller bill and may vanish.
    double rebate = m_isEarned || m_worth == 0 ? 0 : m_rebate * worth / m_worth;
    for (const Rebate &each : bill.rebates)
        if (m_isEarned && !m_declined.contains(each.priority))
            rebate = each.money;
    Rest rest{ .price = rounded(worth - rebate) };
    for (const Priced &line : bill.lines) {
        const QString article = items[line.item].article;
        rest.limited[article] += line.limited;
        if (worth != 0)
            rest.prices[article] += line.worth() * (worth - rebate) / worth;
    }
    return rest;
}

// --- one that was sold ---

OpenRefund::OpenRefund(Session &session, const Values &known)
{
    // back is what earlier refunds took: five sold and three still refundable make two. A line not
    // on the list has a shl_now of 0.
    Database &database = session.database();
    const Rows sold = database.run(uR"(
        select l.*, l.shl - coalesce(f.shl, l.shl) as back, coalesce(t.shl, 0) as shl_now, m.cuxiao, m.yhje as rebate
        from sold_bills m join sold_lines l on l.lshh = m.lshh left join refundable(m.xiaoph) f on f.plh = l.plh
        left join (select plh, sum(shl) as shl from temp_posRefundmxls where clientid = :clientid group by plh) t on t.plh = l.plh
        where m.xiaoph = :xiaoph_old and m.djlx <> '814' order by l.plh)"_s,
        known);
    Values refund = known;
    if (!sold.isEmpty() && !sold.first().text(u"cuxiao").isEmpty()) {
        const Terms terms = BillTerms::read(QJsonDocument::fromJson(sold.first().text(u"cuxiao").toUtf8()).object());
        QList<SaleToRefund::Line> lines;
        SaleToRefund::Pieces back;
        double left = 0, now = 0, paid = 0;
        for (const Rows::Row row : sold) {
            Item item{ .article = row.text(u"spid"),
                .pieces = row.number(u"shl"),
                .bundle = row.text(u"cxfabh"),
                .rate = row.number(u"zhengdankoul"),
                .ignoresCard = row.isYes(u"is_buyongka") };
            // What came onto the bill after the phone had paid has no terms.
            if ((row.isYes(u"is_gaijia") && item.rate == 100) || row.integer(u"youxj") == Gift
                || !terms.articles.contains(item.article))
                item.price = row.number(u"dj");
            lines += { row.integer(u"plh"), item, row.number(u"back"), row.isYes(u"is_zengpin") };
            back[lines.last().number] = row.number(u"shl_now");
            left += std::max(item.pieces, 0.0) - row.number(u"back");
            now += row.number(u"shl_now");
            // What was paid for the listed pieces: three for 27 with 3 off cost 8 each, so two
            // make 16.
            paid += (row.number(u"sshje") - row.number(u"yhje")) / item.pieces * row.number(u"shl_now");
        }
        const SaleToRefund sale(lines, terms, sold.first().number(u"rebate"));
        const SaleToRefund::Rest before = sale.without({}), rest = sale.without(back);
        // Two at 15 together, or 10 alone: one back leaves 10 to pay, so it brings 5 of the 7.50
        // paid, and heldBack is 2.50. The second then brings 10, and heldBack is -2.50.
        const double less = rounded(before.price - rest.price);
        if (rounded(less, 1) < 0)
            throw Refused(
                u"留下的商品单独购买要 %1 元，比原来一起买的 %2 元还贵。请把赠品、换购或一起促销的商品也退回"_s.arg(
                    asMoney(rest.price), asMoney(before.price)));
        // Articles that stay can change their price too, so the sums in brings needn't add up to
        // less. limited is negative where fewer pieces count: three before and one after give -2.
        QJsonObject brings, limited;
        for (const SaleToRefund::Line &line : std::as_const(lines))
            if (back.value(line.number) > 0)
                brings[line.item.article]
                    = rounded(before.prices.value(line.item.article) - rest.prices.value(line.item.article));
        for (auto article = before.limited.cbegin(); article != before.limited.cend(); ++article)
            limited[article.key()] = rounded(rest.limited.value(article.key()) - *article);
        const QJsonObject said{ { u"left"_s, rounded(left) }, { u"stays"_s, rest.price }, { u"less"_s, less },
            { u"brings"_s, brings }, { u"limited"_s, limited } };
        refund.set(u"rest"_s, asText(said));
        heldBack = rounded(paid - less);
        isLast = rounded(left - now) == 0;
    }
    serial = database.callDeclared(u"SBP_ls_pos_RefundTally"_s, refund).first().text(u"lshh_new");
}
