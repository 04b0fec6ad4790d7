#include "client/retail/refunds/SaleToRefund.h"

#include "client/promotions/kinds/PromotionKind.h"
#include "client/retail/bill/BillTerms.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

SaleToRefund::SaleToRefund(const Session &session, const QString &slip)
{
    const Rows lines = session.database().run(uR"(
        select l.*, goods_label(l.spid) as name, coalesce(f.shl, l.shl) as rest, m.cuxiao
        from sold_bills m join sold_lines l on l.lshh = m.lshh left join refundable(m.xiaoph) f on f.plh = l.plh
        where m.xiaoph = :slip and m.djlx <> '814' order by l.plh)"_s,
        { { u"slip"_s, slip } });
    if (const QString kept = lines.first().text(u"cuxiao"); !kept.isEmpty())
        m_terms = BillTerms::read(QJsonDocument::fromJson(kept.toUtf8()).object());
    for (const Rows::Row row : lines) {
        Line line{ .number = row.integer(u"plh"),
            .name = row.text(u"name"),
            .paid = row.number(u"sshje") / row.number(u"shl"),
            .kind = row.integer(u"youxj"),
            .isGift = row.isYes(u"is_zengpin"),
            .item = { .article = row.text(u"spid"), .pieces = row.number(u"rest"), .bundle = row.text(u"cxfabh") } };
        if (row.isYes(u"is_gaijia") || line.kind == MemberLimit || line.kind == Gift)
            line.item.price = line.paid; // whatever else comes back
        m_lines += line;
    }
    if (m_terms)
        for (Article &article : m_terms->articles)
            for (std::optional<Limit> *const limit : { &article.dayLimit, &article.daysLimit })
                if (*limit)
                    (*limit)->bought = (*limit)->quantity; // what was cheap has its price
}

BillPrice SaleToRefund::price(const Pieces &back) const
{
    QList<Item> items;
    for (const Line &line : m_lines) {
        items += line.item;
        items.last().pieces = line.isGift ? 0 : line.item.pieces - back.value(line.number); // gifts come by themselves
    }
    return priceOf(items, *m_terms);
}

double SaleToRefund::worth(const Pieces &back) const
{
    double money = 0;
    for (const Priced &part : price(back).lines)
        money += part.worth();
    return rounded(money);
}

SaleToRefund::Pieces SaleToRefund::unearned(const Pieces &back) const
{
    Pieces unearned;
    if (!m_terms)
        return unearned;
    const BillPrice bill = price(back);
    QMap<QString, double> gifts;
    for (const Priced &gift : bill.gifts)
        gifts[m_lines[gift.item].item.article] = gift.pieces;
    for (const Line &line : m_lines)
        if (const double kept = line.item.pieces - back.value(line.number); line.isGift && kept > 0) {
            double &earned = gifts[line.item.article];
            if (kept > earned)
                unearned[line.number] = rounded(kept - earned);
            earned = std::max(earned - kept, 0.0);
        }
    for (const Priced &part : bill.lines) {
        const Line &line = m_lines[part.item];
        const bool cameAlong = line.kind == SpendAndGet || (line.kind == Bundle && line.paid == 0);
        if (cameAlong && part.kind != line.kind)
            unearned[line.number] += part.pieces;
    }
    return unearned;
}

OpenRefund::OpenRefund(Session &session, const Values &known)
{
    const SaleToRefund sale(session, known.value(u"xiaoph_old").toString());
    SaleToRefund::Pieces back;
    for (const Rows lines = session.database().run(
             u"select plh, sum(shl) as shl from temp_posRefundmxls where clientid = :clientid group by plh"_s, known);
         const Rows::Row line : lines)
        back[line.integer(u"plh")] = line.number(u"shl");
    const SaleToRefund::Pieces more = sale.unearned(back);
    double left = 0, paid = 0;
    for (const SaleToRefund::Line &line : sale.m_lines) {
        if (more.contains(line.number))
            throw Refused(u"%1是赠品或换购商品，留下的商品不够条件，请把它也退回 %2 个"_s.arg(
                line.name, formatted(more.value(line.number))));
        left += std::max(line.item.pieces, 0.0);
        paid += line.paid * back.value(line.number);
    }
    Values refund = known;
    if (sale.m_terms) {
        const double stays = sale.worth(back), less = rounded(sale.worth({}) - stays);
        const QJsonObject rest{ { u"left"_s, rounded(left) }, { u"stays"_s, stays }, { u"less"_s, less } };
        refund.set(u"rest"_s, QString::fromUtf8(QJsonDocument(rest).toJson(QJsonDocument::Compact)));
        heldBack = rounded(paid - less);
    }
    lshh = session.database().callDeclared(u"SBP_ls_pos_RefundTally"_s, refund).first().text(u"lshh_new");
}
