#include "client/documents/GoodsChoice.h"

#include "client/definitions/LineDates.h"
#include "client/documents/Pull.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

const QString nearExpiry = u"填写有效期至已经小于180天,请注意!"_s;

QString textOf(const Values &row, QStringView column) { return row.value(column).toString().trimmed(); }

bool isGoodsColumn(const QString &column) { return column == u"spbh" || column == u"spmch"; }

// An empty text is in nothing.
bool holds(const QString &scope, const QString &text)
{
    return !text.isEmpty() && scope.contains(text, Qt::CaseInsensitive);
}

} // namespace

GoodsChoice::GoodsChoice(OpenDocument &document, Clerk &clerk)
    : m_document(document)
    , m_lines(document.lines())
    , m_clerk(clerk)
    , m_kind(document.definition().rule().values())
{
}

bool GoodsChoice::choose(
    const Scheme &scheme, const Rows &rows, const QString &column, bool several, const Meant &isMeant)
{
    const QList<Values> chosen = m_clerk.choose(
        { .name = several ? u"Tdj_SelectDBGridEhColumn_Muti"_s : u"Tdj_SelectDBGridEhColumn"_s,
            .scheme = scheme,
            .layout = m_kind.type + u'_' + scheme.code + u"_zhong"_s,
            .several = several,
            .check = [this, column, partners = partner(column)](const Values &row) { check(row, column, partners); },
            .offers = isMeant },
        rows);
    if (chosen.isEmpty())
        return false;
    if (several)
        takeSeveral(chosen, column);
    else
        take(chosen.first(), column, lastPricesOf(chosen, column));
    return true;
}

void GoodsChoice::takeSeveral(const QList<Values> &rows, const QString &column)
{
    const Rows last = lastPricesOf(rows, column);
    QStringList refusals;
    for (const Values &row : rows) {
        if (&row != &rows.first())
            m_lines.append();
        try {
            take(row, column, last);
            if (m_lines.number(u"shl") == 0) // else it is another batch for what was wanted
                m_lines.set(u"shl", 1);
            m_lines.post();
        } catch (const Refused &refused) {
            m_lines.cancel();
            refusals += u"%1 %2 没有加入：%3"_s.arg(textOf(row, u"spbh"), textOf(row, u"spmch"), refused.text);
        }
    }
    if (!refusals.isEmpty())
        m_clerk.tell(refusals.join(u'\n'), Sign::Warning, {});
}

bool GoodsChoice::takeExact(const Rows &rows, const QString &column, const QString &typed)
{
    if (!isGoodsColumn(column))
        return false;
    QList<Values> exact;
    for (const Rows::Row row : rows)
        if (typed.compare(row.text(u"spbh"), Qt::CaseInsensitive) == 0 || typed == row.text(u"sptm"))
            exact += row.values();
    if (typed.isEmpty() || exact.size() != 1)
        return false;
    takeOne(exact.first(), column);
    return true;
}

void GoodsChoice::takeOne(const Values &row, const QString &column)
{
    check(row, column, partner(column));
    take(row, column, lastPricesOf({ row }, column));
}

void GoodsChoice::take(const Values &row, const QString &column, const Rows &lastPrices)
{
    const Values place = isGoodsColumn(column) && m_document.definition().switchValue(u"isno_hint_hw") == u"是"
        ? placeOf(row)
        : Values();
    const QString before = m_lines.text(u"spid");
    if (!before.isEmpty() && row.contains(u"spid") && textOf(row, u"spid") != before)
        forgetGoods();
    const bool isAgreed = m_kind.trades() && !m_lines.text(u"xgdjbh").isEmpty() && !row.contains(u"xgdjbh")
        && m_lines.number(u"hshj") > 0;
    const Values agreed{ { u"hshj"_s, m_lines.value(u"hshj") }, { u"dj"_s, m_lines.value(u"dj") } };
    CopyRules rules;
    if (m_kind.sells())
        rules.renamed = { { u"hshsj"_s, u"hshj"_s }, { u"shj"_s, u"dj"_s } };
    else if (m_kind.buys())
        rules.renamed = { { u"hshjj"_s, u"hshj"_s }, { u"jj"_s, u"dj"_s } };
    if (row.contains(u"xgdjbh")) // a list of the shop's own may name that line by its number only
        m_lines.set({ { u"xgRowGuid"_s, QString() } });
    copyLine(m_lines, row, rules);
    copyLine(m_lines, place); // she has chosen it last, perhaps with another batch
    if (isAgreed) // with the paper that the line goes on from
        m_lines.set(agreed);
    else if (!isGoodsColumn(column) || !takeOrderedPrice())
        takeLastPrice(lastPrices);
    if (m_kind.movement == u"cost")
        takeStockCost();
}

// Of other goods another batch comes, and from elsewhere. Nobody has looked at them yet.
void GoodsChoice::forgetGoods()
{
    if (!m_lines.text(u"gsp_check").isEmpty())
        m_lines.set(u"gsp_check", u"未检"_s);
    for (const QString &column :
        { u"pihao"_s, u"baozhiqi"_s, u"sxrq"_s, u"GuidPiCi"_s, u"xgdjbh"_s, u"xgRowGuid"_s, u"origin"_s, u"jshyy"_s })
        m_lines.set({ { column, QString() } });
    for (const QString &column : { u"recnum"_s, u"ddshl"_s, u"dhshl"_s, u"jshshl"_s })
        m_lines.set({ { column, 0 } });
    m_lines.set(withoutCodes());
}

// --- what speaks against a row ---

Rows GoodsChoice::partner(const QString &column) const
{
    const bool isJudged = (m_kind.trades() || m_kind.isInternal()) && m_kind.partner != u"own";
    if (!isJudged || !isGoodsColumn(column))
        return {};
    return m_document.session().database().run(
        u"select * from mchk where dwbh = :dwbh"_s, { { u"dwbh"_s, m_document.text(u"dwbh") } });
}

void GoodsChoice::check(const Values &row, const QString &column, const Rows &partners) const
{
    const bool isJudged = m_kind.trades() || m_kind.isInternal();
    if (!isJudged)
        return;
    if (const QString validUntil = textOf(row, u"sxrq"); !validUntil.isEmpty())
        checkExpiry(validUntil);
    if (!isGoodsColumn(column) || m_kind.partner == u"own")
        return;
    if (m_kind.takesGoodOnly() && row.contains(u"CurrentState") && textOf(row, u"CurrentState") != u"合格")
        throw Refused(u"此商品已经被锁定,不能发生业务,请联系质管部处理!"_s);
    checkScope(row, partners);
}

void GoodsChoice::checkExpiry(const QString &validUntil) const
{
    const LineDate date = lineDate(validUntil, DateForm::Month);
    if (!m_kind.sells())
        return;
    const Expiry expiry = expiryOf(date.first, m_document.session().now().date(), 0, 180);
    if (expiry == Expiry::Over)
        throw Refused(u"有效期至已经失效,请停止销售!"_s);
    warn(u"sxrq"_s, date.text, expiry == Expiry::Soon ? nearExpiry : QString());
}

void GoodsChoice::checkScope(const Values &row, const Rows &partners) const
{
    if (partners.isEmpty() && !m_kind.trades())
        return; // a store may ask for anything
    if (partners.isEmpty())
        throw Refused(m_kind.buys() ? u"请先选择进货单位,再选择商品!"_s : u"请先选择购货单位,再填写商品!"_s);
    const Rows::Row partner = partners.first();
    const QString scope = m_document.text(u"businessscope"), goods = textOf(row, u"businessscope"),
                  special = textOf(row, u"gsp_yshshx");
    const bool isShop = partner.text(u"OperationMode") == u"零售";

    if (!holds(scope, goods)) {
        bool isOutside = !holds(scope, textOf(row, u"jixing"));
        if (special == u"胰岛素" && isShop)
            isOutside = false;
        if (special == u"含可待因类" || special == u"含麻黄碱类") {
            isOutside = !isShop || partner.text(u"quyufl") == u"外阜";
            if (isOutside)
                throw Refused(
                    u"此商品是<%1>,客户的经营范围里没有<%1或者不是本省零售终端>,不能发生业务!"_s.arg(special));
        }
        if (isOutside)
            throw Refused(u"此商品所属经营范围【%1】,不在【%2】的经营范围中,不能发生业务,请联系质管部解决!"_s.arg(
                goods, partner.text(u"dwmch")));
    }
    if (special == u"终止妊娠类" && isShop && !holds(scope, u"母婴保健技术服务执业许可证"_s)
        && !holds(scope, u"医疗机构执业许可证"_s))
        throw Refused(u"此商品是<%1>,客户的经营范围里没有<医疗机构执业许可证>,不能发生业务!"_s.arg(special));
}

void GoodsChoice::warn(
    const QString &check, const QString &value, const QString &text, Sign sign, const QString &title) const
{
    const std::pair matter(m_lines.text(u"RowGuid") + m_lines.text(u"spid"), value + text);
    m_told.removeIf([&](const auto &told) {
        return told.key().first == matter.first && told.key().second != matter.second && told.value() == check;
    });
    if (text.isEmpty() || m_told.contains(matter))
        return;
    m_told.insert(matter, check);
    m_clerk.tell(text, sign, title);
}

// --- where the goods lie ---

Values GoodsChoice::placeOf(const Values &goods)
{
    const QString code = m_document.definition().switchValue(u"SEL_HW_FA");
    if (code.isEmpty())
        throw Refused(u"商品提示货位时资料检索方案号为空"_s);
    const auto [scheme, places] = lookUp(m_document.session(),
        { .hook = code,
            .typed = u"%"_s,
            .head = textOf(m_document.head()),
            .line = textOf(goods),
            .missing = u"选择商品提示货位时！没有找到检索方案方案号："_s,
            .faulty = u"选择货位方案号时sql语句出错"_s });
    const QList<Values> chosen = m_clerk.choose({ .name = u"Tdj_SelectHwFa"_s,
                                                    .scheme = scheme,
                                                    .layout = m_kind.type + u'_' + code + u"_selehw"_s,
                                                    .check = [this](const Values &row) { checkPlace(row); } },
        places);
    if (chosen.isEmpty())
        checkPlace(goods); // they keep the batch with which they came
    return chosen.value(0);
}

void GoodsChoice::checkPlace(const Values &row) const
{
    const bool isJudged = m_kind.trades() || m_kind.isInternal();
    if (!isJudged || !row.contains(u"sxrq"))
        return;
    Expiry expiry = Expiry::Good;
    const QString validUntil = textOf(row, u"sxrq");
    if (!validUntil.isEmpty())
        expiry = expiryOf(lineDate(validUntil, DateForm::Month).first, m_document.session().now().date(), 7, 180);
    if (m_kind.takesGoodOnly() && row.contains(u"CurrentState") && textOf(row, u"CurrentState") != u"合格")
        throw Refused(u"此商品已经被锁定,不能发生业务,请联系质管部处理!"_s);
    if (expiry == Expiry::Over && !m_kind.takesExpired)
        throw Refused(u"有效期至已到期,请停止销售!"_s);
    warn(u"sxrq"_s, validUntil,
        expiry == Expiry::Over       ? u"有效期至已到期,请注意!"_s
            : expiry == Expiry::Soon ? nearExpiry
                                     : QString());
}

// --- prices ---

// What customers paid last, by dwbh and spid.
QString GoodsChoice::lastPrices() const
{
    return m_kind.promotes ? u"(select * from tejia_cx where zydengji = :level)"_s : u"tejia"_s;
}

// Another batch keeps the price that was ordered or typed.
Rows GoodsChoice::lastPricesOf(const QList<Values> &goods, const QString &column) const
{
    if (!isGoodsColumn(column) || !m_kind.sells() || m_document.definition().switchValue(u"ZHSHJ") != u"是")
        return {};
    QStringList ids;
    for (const Values &each : goods)
        ids += textOf(each, u"spid");
    return m_document.session().database().run(uR"(select t.spid, t.lasthshsj, t.lastshj from %1 t
            where t.dwbh = :partner and t.spid = any (string_to_array(:goods, ' ')))"_s.arg(lastPrices()),
        { { u"partner"_s, m_document.text(u"dwbh") }, { u"goods"_s, ids.join(u' ') },
            { u"level"_s, m_document.session().user().level } });
}

// More of what another document has brought, another batch say, costs what that one says.
bool GoodsChoice::takeOrderedPrice()
{
    if (!m_kind.trades() || m_kind.isReturn || !m_lines.has(u"xgdjbh"))
        return false;
    for (int row = 0; row < m_lines.count(); ++row)
        if (m_lines.textAt(row, u"spid") == m_lines.text(u"spid") && !m_lines.textAt(row, u"xgdjbh").isEmpty()
            && m_lines.valueAt(row, u"hshj").toDouble() > 0) {
            m_lines.set({ { u"hshj"_s, m_lines.valueAt(row, u"hshj") }, { u"dj"_s, m_lines.valueAt(row, u"dj") } });
            return true;
        }
    return false;
}

void GoodsChoice::takeLastPrice(const Rows &last)
{
    for (const Rows::Row each : last)
        if (each.text(u"spid") == m_lines.text(u"spid"))
            return m_lines.set({ { u"hshj"_s, each.value(u"lasthshsj") }, { u"dj"_s, each.value(u"lastshj") } });
}

// Lines that a lost window has left were priced for somebody unknown.
void GoodsChoice::changePartner(const QString &before)
{
    const bool isReversal = !m_document.reversed.isEmpty();
    if (!m_kind.sells() || isReversal || m_document.definition().switchValue(u"ZHSHJ") != u"是")
        return;
    m_lines.settle();
    const Rows others = m_document.session().database().run(uR"(select l.dj_sn, n.price
            from %1 l join spkfk g on g.spid = l.spid
            left join %2 o on o.dwbh = :before and o.spid = l.spid
            left join %2 t on t.dwbh = :partner and t.spid = l.spid
            cross join lateral (select coalesce(t.lasthshsj, g.hshsj) as price) n
            where l.gzid = :gzid and coalesce(l.xgdjbh, '') = '' and n.price > 0 and n.price <> l.hshj
              and ( :before = '' or n.price <> coalesce(o.lasthshsj, g.hshsj)) order by l.dj_sn)"_s.arg(
                                                                m_document.definition().workTable(), lastPrices()),
        { { u"before"_s, before }, { u"partner"_s, m_document.text(u"dwbh") }, { u"gzid"_s, m_document.id() },
            { u"level"_s, m_document.session().user().level } });
    if (others.isEmpty()
        || m_clerk.ask(u"这个客户有 %1 行商品的价格不同，改用该客户的价格吗？"_s.arg(others.count()),
               { .yesIsDefault = true, .title = u"客户已更改"_s })
            != true)
        return;
    QMap<int, double> prices;
    for (int row = 0; row < m_lines.count(); ++row)
        for (const Rows::Row other : others)
            if (m_lines.valueAt(row, u"dj_sn").toInt() == other.integer(u"dj_sn"))
                prices[row] = other.number(u"price");
    changePrices(prices, u"该客户的价格有 %1 行低于成本价，确定要改用吗？"_s);
}

void GoodsChoice::changePrices(const QMap<int, double> &prices, const QString &question)
{
    QList<Query> changes;
    int belowCost = 0;
    for (auto price = prices.begin(); price != prices.end(); ++price) {
        const LineNumbers line = [&](const QString &column) { return m_lines.valueAt(price.key(), column).toDouble(); };
        if (*price <= 0)
            continue;
        Values now = followingFrom(m_kind, u"hshj"_s, *price, line);
        now.set(u"hshj"_s, *price);
        changes += m_document.changeOf(price.key(), now);
        belowCost += m_kind.sells() && *price < taxedCost(line);
    }
    if (belowCost > 0 && m_clerk.ask(question.arg(belowCost), { .sign = Sign::Warning }) != true)
        return;
    m_document.session().database().runTogether(changes);
    m_lines.refresh();
    m_document.sumUp();
    if (!m_kind.isPurchase())
        return;
    const QString odd = m_document.session()
                            .database()
                            .run(u"select string_agg(odd_price(spid, hshj), e'\n' order by dj_sn) as odd from %1 "
                                 "where gzid = :gzid"_s.arg(m_document.definition().workTable()),
                                { { u"gzid"_s, m_document.id() } })
                            .first()
                            .text(u"odd");
    if (!odd.isEmpty())
        m_clerk.tell(odd, Sign::Warning, {});
}

// A cost adjustment starts from what the location holds.
void GoodsChoice::takeStockCost()
{
    const Rows stock = m_document.session().database().run(
        u"select chbdj, hwje, hwshl from hwsp where hw = :place and spid = :goods"_s,
        { { u"place"_s, m_lines.text(u"hw") }, { u"goods"_s, m_lines.text(u"spid") } });
    const Rows::Row row = stock.first();
    m_lines.set({ { u"ychbdj"_s, row.number(u"chbdj") }, { u"nchbdj"_s, row.number(u"chbdj") },
        { u"yhwje"_s, row.number(u"hwje") }, { u"hwje"_s, row.number(u"hwje") }, { u"hwshl"_s, row.number(u"hwshl") },
        { u"jec"_s, 0 } });
}
