#include "client/retail/bill/BillLines.h"

#include "client/promotions/kinds/PromotionKind.h"
#include "client/retail/bill/ReadOffers.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

// What promotions over several lines make of the others.

void BillLines::afterStored()
{
    if (m_rows.integer(u"youxj") == Gift)
        return;
    const QString spid = m_rows.text(u"spid");
    if (m_rest > 0)
        splitOff(m_rows.currentRow(), std::exchange(m_rest, 0));
    m_changed.insert(spid, m_offers);
    const bool isPartOfBundle = !m_rows.text(u"cxfabh").isEmpty();
    m_hasBundleChanged = m_hasBundleChanged || (isPartOfBundle && !m_isAdding && !m_isPricingAnew);
    if (m_offers.promotion && promotionKind(m_offers.promotion->kind).isReward)
        m_rewards.insert(spid);
}

// Members pay less for some pieces of a line: the others get a line of their own, with the trace codes that come last.
void BillLines::splitOff(int row, double rest)
{
    m_hasSplit = m_hasChanged = true;
    const Values what{ { u"lshh"_s, m_head.lshh() }, { u"row"_s, m_rows.valueAt(row, u"RowID") }, { u"rest"_s, rest },
        { u"price"_s, m_rows.valueAt(row, priceColumn(row)) } };
    m_session.database().transaction([&] {
        const Rows other = m_session.database().run(uR"(
            with line as (select *, 21 * cast(ceil(shl) as integer) as codes from tmp_pos_mxls where RowID = :row),
                 kept as (update tmp_pos_mxls l set msfx_TraceCode = left(l.msfx_TraceCode, line.codes) from line where l.RowID = line.RowID)
            insert into tmp_pos_mxls select other.*
            from line, (select max(plh) as plh from tmp_pos_mxls where lshh = :lshh) last,
                 jsonb_populate_record(cast(null as tmp_pos_mxls), to_jsonb(line) || jsonb_build_object(
                     'rowid', nextval(pg_get_serial_sequence('tmp_pos_mxls', 'rowid')), 'plh', last.plh + 1, 'shl', cast(:rest as numeric),
                     'dj', cast(:price as numeric), 'youxj', 0, 'cxtype', '', 'msfx_tracecode', substr(line.msfx_TraceCode, line.codes + 1))) other
            returning plh)"_s,
            what);
        // No others: somebody may be going through them.
        m_session.database().call(
            u"price_till_line"_s, { { u"lshh"_s, m_head.lshh() }, { u"plh"_s, other.first().value(u"plh") } });
    });
}

void BillLines::follow(const QString &spid, const Offers &offers)
{
    spreadOverBatches(spid);
    if (m_hasSplit)
        return;
    renewGifts(spid, offers.promotion.value_or(Promotion()));
    priceOthers(spid, offers);
}

// Gifts follow what is bought, up and down.
void BillLines::renewGifts(const QString &spid, const Promotion &promotion)
{
    double paid = 0, given = 0;
    for (int row = 0; row < m_rows.count(); ++row) {
        if (m_rows.textAt(row, u"spid") != spid)
            continue;
        const double quantity = m_rows.valueAt(row, u"shl").toDouble();
        const int kind = m_rows.valueAt(row, u"youxj").toInt();
        if (m_rows.valueAt(row, u"dj").toDouble() > 0 && kind != Bundle)
            paid += quantity;
        else if (kind == Gift && m_rows.valueAt(row, u"ysje").toDouble() == 0)
            given += quantity; // others are presents of the cashier
    }
    const auto timesReached = promotionKind(promotion.kind).gifts;
    const double times = timesReached ? timesReached(promotion, paid) : 0;
    const double gifts = rounded((m_profile.givesPartsOfGifts ? times : std::floor(times)) * promotion.gift);
    if (gifts == rounded(given))
        return;

    m_hasChanged = true;
    const Values what{ { u"lshh"_s, m_head.lshh() }, { u"spid"_s, spid }, { u"gifts"_s, gifts } };
    Database &database = m_session.database();
    database.transaction([&] {
        database.run(
            u"delete from tmp_pos_mxls l where lshh = :lshh and spid = :spid and youxj = 98 and is_given(l)"_s, what);
        if (gifts == 0)
            return;
        database.run(uR"(
            insert into tmp_pos_mxls select gift.*
            from (select * from tmp_pos_mxls where lshh = :lshh and spid = :spid and dj > 0 order by plh desc limit 1) bought,
                 (select max(plh) as plh from tmp_pos_mxls where lshh = :lshh) last,
                 jsonb_populate_record(cast(null as tmp_pos_mxls), to_jsonb(bought) || jsonb_build_object(
                     'rowid', nextval(pg_get_serial_sequence('tmp_pos_mxls', 'rowid')), 'plh', last.plh + 1, 'shl', cast(:gifts as numeric),
                     'youxj', 98, 'cxtype', '赠品0元', 'cxfabh', '', 'is_xuanpihao', '否', 'msfx_tracecode', '', 'dj', 0, 'sshje', 0, 'ysje', 0, 'je', 0, 'she', 0, 'zhkje', 0, 'koul', 100,
                     'chbje', round(bought.chbdj * :gifts, 2), 'ml', -round(bought.chbdj * :gifts, 2))) gift)"_s,
            what);
        database.callDeclared(u"spread_till_lines"_s, what);
    });
    if (gifts > 0)
        m_counter.hint(u"此商品正在执行买赠促销,买%1送%2"_s.arg(formatted(paid), formatted(gifts)));
}

// Lines whose price counts what else is on the bill.
void BillLines::priceOthers(const QString &spid, const Offers &offers)
{
    const bool countsOthers
        = offers.dayLimit || offers.daysLimit || (offers.promotion && dependsOnOthers(offers.promotion->kind));
    QJsonArray changed;
    QMap<int, double> rests; // by row
    double limited = 0; // pieces that have just got a low price for members, less those that have lost it
    double rewards = 0; // pieces in lines above
    for (int row = 0; row < m_rows.count(); ++row) {
        const int kind = m_rows.valueAt(row, u"youxj").toInt();
        const bool wasLimited = kind == MemberLimit, wasBundled = !m_rows.textAt(row, u"cxfabh").isEmpty();
        const bool follows = countsOthers || wasLimited || wasBundled || kind == SpendAndGet;
        if (m_rows.textAt(row, u"spid") != spid || kind == Gift || kind == Bundle || !follows)
            continue;
        PricedLine line = asPriced(row);
        line.limited += limited;
        line.rewardsBefore = rewards;
        const PricedLine before = line;
        findPrice(line, { .offers = offers, .buyer = m_head.buyer(), .now = timeOfOffers(m_session) });
        limited += (line.kind == MemberLimit ? line.quantity : 0) - (wasLimited ? before.quantity : 0);
        rewards += line.kind == SpendAndGet ? line.quantity : 0;
        if (line.price != before.price || line.kindText != before.kindText || line.quantity != before.quantity)
            changed += QJsonObject{ { u"rowid"_s, m_rows.textAt(row, u"RowID") }, { u"dj"_s, line.price },
                { u"shl"_s, line.quantity }, { u"youxj"_s, line.kind }, { u"cxtype"_s, line.kindText } };
        if (line.rest > 0)
            rests[row] = line.rest;
    }
    if (changed.isEmpty())
        return;
    m_hasChanged = true;
    const Values what{ { u"lshh"_s, m_head.lshh() },
        { u"changed"_s, QString::fromUtf8(QJsonDocument(changed).toJson(QJsonDocument::Compact)) } };
    m_session.database().transaction([&] {
        m_session.database().run(uR"(
            update tmp_pos_mxls l set dj = c.dj, shl = c.shl, youxj = c.youxj, cxtype = c.cxtype
            from jsonb_to_recordset(cast(:changed as jsonb)) c(rowid bigint, dj numeric, shl numeric, youxj integer, cxtype text)
            where l.lshh = :lshh and l.RowID = c.rowid)"_s,
            what);
        for (auto rest = rests.cbegin(); rest != rests.cend(); ++rest)
            splitOff(rest.key(), rest.value());
        m_session.database().call(u"price_till_line"_s, { { u"lshh"_s, m_head.lshh() } });
    });
}

// The price of a bundle is for all of its articles together. Pieces that lack the others cost what they always do,
// until these are there again.
void BillLines::renewBundles()
{
    m_bundled.clear();
    for (const Rows rows = m_session.database().run(uR"(
             with part as (select cxfabh, spid, sum(cxshl) as cxshl, sum(cxshl * cxjg) / sum(cxshl) as cxjg
                           from cuxfamx where youxj = 4 and cxshl > 0 group by cxfabh, spid),
                  line as (select *, sum(shl) over (partition by cxfabh, spid order by plh) - shl as before
                           from tmp_pos_mxls where lshh = :lshh and cxfabh <> ''),
                  whole as (select p.cxfabh, min(trunc(coalesce(s.shl, 0) / p.cxshl)) as times
                            from part p left join (select cxfabh, spid, sum(shl) as shl from line group by cxfabh, spid) s
                                using (cxfabh, spid)
                            group by p.cxfabh)
             select l.RowID, least(w.times * p.cxshl - l.before, l.shl) as shl, p.cxjg
             from line l join part p using (cxfabh, spid) join whole w using (cxfabh)
             where w.times * p.cxshl > l.before)"_s,
             { { u"lshh"_s, m_head.lshh() } });
         const Rows::Row row : rows)
        m_bundled.insert(row.text(u"RowID"), { row.number(u"shl"), row.number(u"cxjg") });

    const QScopedValueRollback pricing(m_isPricingAnew, true);
    m_rows.eachRow([this] {
        const BundledPieces pieces = m_bundled.value(m_rows.text(u"RowID"));
        const bool isWhole = pieces.quantity == m_rows.number(u"shl"), wasBundle = m_rows.integer(u"youxj") == Bundle;
        const bool isKept = m_rows.isYes(u"is_gaijia") || m_rows.number(u"dj") == pieces.price;
        if (m_rows.text(u"cxfabh").isEmpty() || (wasBundle ? isWhole && isKept : pieces.quantity == 0))
            return;
        if (wasBundle && !isWhole)
            m_counter.hint(u"捆绑促销的商品不完整，已恢复原价"_s);
        m_rows.edit();
        m_rows.set({ { u"youxj"_s, int(ListPrice) }, { u"cxtype"_s, QString() }, { u"is_gaijia"_s, u"否"_s },
            { u"dj"_s, m_rows.number(priceColumn(m_rows.currentRow())) } });
        m_rows.post();
    });
    m_bundled.clear();
    showChanges();
}
