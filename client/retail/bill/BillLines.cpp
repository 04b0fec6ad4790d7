#include "client/retail/bill/BillLines.h"

#include "client/definitions/Definition.h"
#include "client/promotions/kinds/PromotionKind.h"
#include "client/retail/bill/LineAmounts.h"
#include "client/retail/bill/LowestRate.h"
#include "client/retail/bill/ReadOffers.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/bill/SoldBill.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

BillLines::BillLines(Session &session, const RetailProfile &profile, const TillSettings &settings,
    const Definition &definition, BillHead &head, Counter &counter)
    : m_session(session)
    , m_profile(profile)
    , m_settings(settings)
    , m_definition(definition)
    , m_head(head)
    , m_counter(counter)
    , m_rows(session.database())
{
    for (const Rows::Row field : definition.heads())
        if (field.text(u"lx") == u"L"_s)
            m_fields += field.text(u"fieldname");
    m_rows.setTarget(u"tmp_pos_mxls"_s);
    m_rows.onNewRow = [this] { giveDefaults(); };
    m_rows.beforePost = [this] {
        const QScopedValueRollback checking(m_isChecking, true);
        try {
            priceAndCheck();
        } catch (const Withdrawn &) {
            m_rows.cancel();
            throw;
        }
    };
    m_rows.afterPost = [this] { afterStored(); };
}

void BillLines::open()
{
    m_rows.open(
        u"select * from tmp_pos_mxls where lshh = :lshh order by plh, RowID"_s, { { u"lshh"_s, m_head.lshh() } });
    m_changed.clear();
    m_hasChanged = false;
    if (m_rows.isEmpty())
        m_edition = editionOfOffers(m_session);
    readRewards();
}

void BillLines::readRewards()
{
    m_rewards.clear();
    if (m_rows.isEmpty())
        return;
    const Rows rewards = m_session.database().run(
        u"select distinct spid from tmp_pos_mxls join cuxfamx c using (spid) where lshh = :lshh and c.youxj = :kind"_s,
        { { u"lshh"_s, m_head.lshh() }, { u"kind"_s, int(SpendAndGet) } });
    for (const Rows::Row row : rewards)
        m_rewards.insert(row.text(u"spid"));
}

void BillLines::followChanged()
{
    while (!m_changed.isEmpty()) {
        if (std::exchange(m_hasSplit, false))
            m_rows.refresh();
        follow(m_changed.firstKey(), m_changed.first());
        if (!m_hasSplit) // else once more, with the new line
            m_changed.remove(m_changed.firstKey());
    }
    if (std::exchange(m_hasChanged, false))
        m_rows.refresh();
}

void BillLines::showChanges()
{
    if (m_rows.isEditing())
        return;
    const QSet<QString> rewards = m_changed.isEmpty() ? QSet<QString>() : m_rewards;
    followChanged();
    if (std::exchange(m_hasBundleChanged, false))
        renewBundles();
    for (const QString &spid : rewards) { // what is spent is only known now
        m_changed.insert(spid, readOffers(m_session, spid, m_head.buyer()));
        followChanged();
    }
}

// --- the line under way ---

void BillLines::start()
{
    store();
    m_paidBefore.reset();
    if (m_rows.isEmpty()) // another customer, maybe
        m_told.clear();
    m_rows.append();
}

void BillLines::store()
{
    m_rows.settle(); // with what still stands in a field or cell
    showChanges();
    const bool isStale = m_edition != editionOfOffers(m_session) && !m_rows.isEmpty() && !m_isAdding;
    if (isStale && !isPaidByPhone(m_session, m_head.lshh())) // what was paid is what it costs
        welcomeBack();
}

void BillLines::dropUnfinished()
{
    if (m_rows.isEditing() && m_rows.text(u"spid").isEmpty())
        m_rows.cancel();
}

void BillLines::giveDefaults()
{
    m_head.check();
    int last = 0;
    for (int row = 0; row < m_rows.count(); ++row)
        last = std::max(last, m_rows.valueAt(row, u"plh").toInt());
    Values line;
    for (const QString &field : m_head.fields())
        line.set(field, m_head.row().text(field));
    line.set({ { u"youxj"_s, 0 }, { u"lshh"_s, m_head.lshh() }, { u"plh"_s, last + 1 }, { u"sktid"_s, m_settings.ktid },
        { u"yishj"_s, u"否"_s }, { u"shl"_s, 1 }, { u"dj"_s, 0 }, { u"lshj"_s, 0 }, { u"je"_s, 0 }, { u"sshje"_s, 0 },
        { u"ysje"_s, 0 }, { u"koul"_s, 100 }, { u"chbdj"_s, 0 }, { u"xshyid"_s, m_head.sellerId() },
        { u"xshy"_s, m_head.sellerName() } });
    m_rows.set(line);
}

void BillLines::remove()
{
    const QString spid = m_rows.text(u"spid");
    const bool isGift = m_rows.integer(u"youxj") == Gift;
    m_hasBundleChanged = !m_rows.text(u"cxfabh").isEmpty();
    m_rows.remove();
    m_head.freePrescription();
    if (isGift || spid.isEmpty()) // a gift may go by itself
        return;
    m_changed.insert(spid, readOffers(m_session, spid, m_head.buyer()));
    showChanges();
}

void BillLines::removeAll()
{
    m_rows.cancel();
    m_session.database().run(u"delete from tmp_pos_mxls where lshh = :lshh"_s, { { u"lshh"_s, m_head.lshh() } });
    m_rows.reopen();
    m_head.freePrescription();
}

BillLines::Totals BillLines::totals() const
{
    Totals totals;
    for (int row = 0; row < m_rows.count(); ++row) {
        if (m_rows.state() == Dataset::State::Insert && row == m_rows.currentRow())
            continue;
        totals.listed += m_rows.valueAt(row, u"ysje").toDouble();
        totals.paid += m_rows.valueAt(row, u"sshje").toDouble();
        totals.quantity += m_rows.valueAt(row, u"shl").toDouble();
        ++totals.count;
    }
    return { rounded(totals.listed), rounded(totals.paid), rounded(totals.quantity), totals.count };
}

// --- storing it ---

void BillLines::priceAndCheck()
{
    if (!m_isMultiplying && !m_isPricingAnew)
        checkCopies();
    if (m_rows.text(u"spid").isEmpty())
        return m_rows.cancel();
    if (m_rows.integer(u"youxj") == Gift)
        throw Withdrawn(u"赠品不能修改,只能删除后重新设置赠品!"_s);

    PricedLine line = asPriced(m_rows.currentRow());
    m_offers = readOffers(m_session, m_rows.text(u"spid"), m_head.buyer());
    findPrice(line, { .offers = m_offers, .buyer = m_head.buyer(), .now = timeOfOffers(m_session) });
    if (!line.hint.isEmpty())
        m_counter.hint(line.hint);
    for (const QString &warning : std::as_const(line.warnings))
        m_counter.warn(warning);
    m_rest = line.rest;
    m_rows.set({ { u"dj"_s, line.price }, { u"lshj"_s, line.listPrice }, { u"shl"_s, line.quantity + line.rest },
        { u"youxj"_s, line.kind }, { u"cxtype"_s, line.kindText } });

    m_isGift = false;
    const QList<std::pair<QStringView, void (BillLines::*)()>> checks{ { u"spbh", &BillLines::checkCode },
        { u"shl", &BillLines::checkQuantity }, { u"dj", &BillLines::checkPrice },
        { u"sshje", &BillLines::checkAmount } };
    for (const QString &field : std::as_const(m_fields))
        for (const auto &[name, check] : checks)
            if (name.compare(field, Qt::CaseInsensitive) == 0)
                (this->*check)();

    constexpr int codeLength = 21; // with its comma
    if (m_rows.text(u"msfx_TraceCode").size() / codeLength > std::max(std::ceil(m_rows.number(u"shl")), 1.0)) {
        m_rows.set(u"msfx_TraceCode", QString()); // nobody knows which pack was put back
        m_counter.hint(u"数量减少，请重新扫描追溯码"_s);
    }

    if (m_rest > 0)
        m_rows.set(u"shl", line.quantity);
    const double cost = unitCost();
    setAmounts(cost);
    if (!m_isGift)
        checkCost(cost);
    m_counter.show(u"单价", formatted(m_rows.number(u"dj")));
}

double BillLines::inBill() const
{
    double pieces = m_rows.number(u"shl");
    for (int row = 0; row < m_rows.count(); ++row)
        if (row != m_rows.currentRow() && m_rows.textAt(row, u"spid") == m_rows.text(u"spid"))
            pieces += m_rows.valueAt(row, u"shl").toDouble();
    return pieces;
}

// A prescription for several doses is entered for all of them at once.
void BillLines::checkCopies()
{
    const double copies = m_head.copies(), quantity = m_rows.number(u"shl");
    if (copies <= 1)
        return;
    m_counter.hint(u"购买份数:%1份"_s.arg(formatted(copies)));
    const double each = quantity / copies, all = inBill() / copies; // an offer or a batch may have split them
    if (each != std::floor(each) && all != std::floor(all))
        throw FieldRefused(u"shl"_s,
            u"购买数量填写有误,请注意填写购买数量应是: 购买数量 =  单份数量 * %1份!"_s.arg(formatted(copies)));
    m_counter.warn(u"请注意购买数量是单份数量的 %1 倍!"_s.arg(formatted(each)));
}

PricedLine BillLines::asPriced(int row) const
{
    const auto number = [&](QStringView column) { return m_rows.valueAt(row, column).toDouble(); };
    const auto isYes = [&](QStringView column) { return m_rows.textAt(row, column) == u"是"; };
    const QString spid = m_rows.textAt(row, u"spid");
    PricedLine line{ .listPrice = number(u"lshj"),
        .memberPrice = number(u"huiytj"),
        .dayPrice = number(u"zhkj"),
        .hasMemberPrice = isYes(u"is_hysp") && number(u"huiytj") > 0,
        .joinsMemberDay = isYes(u"is_zhksp"),
        .joinsCardRate = isYes(u"IsNo_Card_zhksp"),
        .isSpecial = isYes(u"is_tjsp"),
        .isHerb = m_rows.textAt(row, u"gsp_yshshx") == u"中药"_s,
        .quantity = number(u"shl"),
        .price = number(u"dj"),
        .kind = m_rows.valueAt(row, u"youxj").toInt(),
        .kindText = m_rows.textAt(row, u"cxtype"),
        .isPriceKept = isYes(u"is_gaijia"),
        .isQuantityKept = m_rows.state() != Dataset::State::Insert || row != m_rows.currentRow(),
        .isOfBundle = !m_rows.textAt(row, u"cxfabh").isEmpty() };
    if (line.kind == DoctorPrice) // the line says the doctor's
        line.listPrice = m_session.database()
                             .run(u"select lshj from till_goods(array[:spid], :fdbs)"_s,
                                 { { u"spid"_s, spid }, { u"fdbs"_s, m_session.branch().id } })
                             .first()
                             .number(u"lshj");
    const QString usual = priceColumn(row);
    line.usualPrice = usual == u"lshj" ? line.listPrice : number(usual);
    const BundledPieces bundled = m_bundled.value(m_rows.textAt(row, u"RowID"));
    line.bundled = bundled.quantity;
    line.bundlePrice = bundled.price;
    const int place = m_rows.valueAt(row, u"plh").toInt();
    for (int other = 0; other < m_rows.count(); ++other) {
        const bool isNew = m_rows.state() == Dataset::State::Insert && other == m_rows.currentRow();
        if (other == row || isNew)
            continue;
        const int kind = m_rows.valueAt(other, u"youxj").toInt();
        const bool isReward = promotionKind(kind).isReward, isSame = m_rows.textAt(other, u"spid") == spid;
        const bool isAlike = isSame && kind != Gift && kind != Bundle && m_rows.textAt(other, u"is_gaijia") != u"是";
        const double quantity = m_rows.valueAt(other, u"shl").toDouble();
        if (isReward || isAlike)
            line.alike += isSame ? quantity : 0;
        else if (m_rows.textAt(other, u"is_tjsp") != u"是")
            line.spent += m_rows.valueAt(other, u"sshje").toDouble();
        if (!isSame || kind == Bundle) // what it costs has been said
            continue;
        line.others += quantity;
        if (m_rows.valueAt(other, u"dj").toDouble() > 0)
            line.paid += quantity;
        if (kind == MemberLimit)
            line.limited += quantity;
        if (m_rows.valueAt(other, u"plh").toInt() > place)
            continue;
        line.before += quantity;
        line.rewardsBefore += isReward ? quantity : 0;
    }
    return line;
}

void BillLines::checkCode()
{
    if (m_rows.text(u"spbh").isEmpty())
        throw FieldRefused(u"spbh"_s, u"商品编号不能为空!"_s);
}

void BillLines::checkQuantity()
{
    const double quantity = m_rows.number(u"shl"), most = m_rows.number(u"MaxSaleVolume");
    if (quantity == 0)
        throw FieldRefused(u"shl"_s, u"数量不能为零，请重新填写"_s);
    if (quantity != rounded(quantity))
        throw FieldRefused(u"shl"_s, u"数量 %1 最多两位小数，请重新填写"_s.arg(quantity));
    if (quantity < 0 && !m_isPricingAnew && !m_counter.mayReturn()) // however it came here: typed, pasted, multiplied
        throw FieldRefused(u"shl"_s, noReturn);
    if (quantity > m_settings.maxQuantity)
        throw FieldRefused(
            u"shl"_s, u"销售数量不能超过最大数量保护值:%1   请重新填写"_s.arg(formatted(m_settings.maxQuantity)));
    if (most > 0 && inBill() > most)
        throw FieldRefused(
            u"shl"_s, u"销售数量不能超过管制特殊药品最大允许销售数量:%1   请重新填写"_s.arg(formatted(most)));
    if (!m_isPricingAnew && !m_head.row().text(u"chfdjbh").isEmpty())
        checkPrescription();
    if (most > 0 || m_rows.text(u"jingd") == consignment || m_isPricingAnew)
        return;

    Rows verdict = askStock(Stock::OfBatch);
    if (verdict.first().integer(u"code") < 2 && !m_rows.isYes(u"is_xuanpihao")) // other batches may have the rest
        verdict = askStock(Stock::OfGoods);
    const QString text = (verdict.first().text(u"message") + u'\n' + verdict.first().text(u"detail")).trimmed();
    if (verdict.first().integer(u"code") == 1)
        throw FieldRefused(u"shl"_s, text);
    if (verdict.first().integer(u"code") == 0 && !text.isEmpty() && !m_told.contains(text)) {
        m_told += text;
        m_counter.warn(text);
    }
}

Rows BillLines::askStock(Stock stock) const
{
    Values line = m_head.inputs();
    line.set(
        { { u"fieldname"_s, u"shl"_s }, { u"dzyid"_s, m_session.user().id }, { u"spid"_s, m_rows.text(u"spid") } });
    for (const QString &column : { u"GuidPiCi"_s, u"hw"_s, u"pihao"_s })
        line.set(column, stock == Stock::OfBatch ? m_rows.text(column) : QString());
    for (const QString &column : { u"plh"_s, u"shl"_s, u"dj"_s, u"lshj"_s })
        line.set(column, m_rows.value(column));
    return m_session.database().callDeclared(u"SBP_ls_dj_field_verify"_s, line);
}

// The batch that a line got by itself may hold too little, for it or for the lines before.
void BillLines::spreadOverBatches(const QString &spid)
{
    const Rows batches = m_session.database().run(
        u"select spread_till_lines(:lshh, :spid) as text"_s, { { u"lshh"_s, m_head.lshh() }, { u"spid"_s, spid } });
    const QString text = batches.first().text(u"text");
    if (text.isEmpty())
        return;
    m_hasSplit = m_hasChanged = true;
    m_counter.hint(u"一个批号数量不足，请按批号取货：%1"_s.arg(text));
}

void BillLines::checkPrice()
{
    const double price = m_rows.number(u"dj");
    if (price < 0)
        throw FieldRefused(u"dj"_s, u"单价不能为负数,请重新填写"_s);
    if (price > m_settings.maxPrice)
        throw FieldRefused(
            u"dj"_s, u"销售单价不能超过最大单价保护值:%1  请重新填写"_s.arg(formatted(m_settings.maxPrice)));
    if (price != 0)
        return;
    const int kind = m_rows.integer(u"youxj");
    const bool isOffered = promotionKind(kind).mayBeFree;
    const bool isKnown = isOffered && m_rows.state() != Dataset::State::Insert;
    if (!isKnown && !m_counter.ask(u"单价为零请问此商品是/否赠品88?"_s))
        throw Withdrawn(u"单价不能为零,请重新填写"_s);
    m_isGift = true;
    if (!isOffered)
        m_rows.set({ { u"youxj"_s, int(Gift) }, { u"cxtype"_s, u"赠品0元"_s } });
}

void BillLines::checkAmount()
{
    if (m_rows.number(u"dj") * m_rows.number(u"shl") == 0 && !m_isGift)
        throw FieldRefused(u"sshje"_s, u"金额不能为零，请重新填写"_s);
}

double BillLines::unitCost()
{
    const Rows places = m_session.database().run(uR"(
        select unit_cost(g.spid, coalesce(b.hw, ''), b.GuidPiCi) as cost
        from spkfk g left join Store_pihao_pici b on (b.spid, b.GuidPiCi) = (g.spid, :batch)
        where g.spid = :spid and (g.jingd = '联营' or b.GuidPiCi <> '' or units_in_packs(g.spid) > 0))"_s,
        { { u"spid"_s, m_rows.text(u"spid") }, { u"batch"_s, m_rows.text(u"GuidPiCi") } });
    if (places.isEmpty())
        throw Withdrawn(u"本货位没有此商品，请重新确定商品或重新确定货位"_s);
    return places.first().number(u"cost");
}

void BillLines::setAmounts(double cost)
{
    const std::optional<LineAmounts> amounts
        = amountsOf(m_rows.number(u"shl"), m_rows.number(u"dj"), m_rows.number(u"lshj"), m_rows.number(u"shlv"), cost);
    if (!amounts || !m_rows.value(u"shlv").isValid())
        throw FieldRefused(u"dj"_s, u"过程：保存前金额计算有问题！，数量和单价填写有误请仔细检查更正"_s);
    m_rows.set({ { u"sshje"_s, amounts->sshje }, { u"ysje"_s, amounts->ysje }, { u"je"_s, amounts->je },
        { u"she"_s, amounts->she }, { u"chbdj"_s, cost }, { u"chbje"_s, amounts->chbje }, { u"ml"_s, amounts->ml },
        { u"koul"_s, amounts->koul }, { u"zhkje"_s, amounts->zhkje } });
    if (m_isGift && m_rows.integer(u"youxj") != Gift) // nobody saves what an offer gives away
        m_rows.set({ { u"ysje"_s, 0 }, { u"koul"_s, 100 }, { u"zhkje"_s, 0 } });
}

QString BillLines::belowCost(const QString &article, double cost) const
{
    return u"零售价不能低于成本价%1,%2!\n%3"_s.arg(m_settings.showsCost ? u":%1元"_s.arg(formatted(cost)) : QString(),
        m_settings.blocksBelowCost ? u"已拦截"_s : u"只提示不拦截"_s, article);
}

void BillLines::checkCost(double cost)
{
    if (m_rows.number(u"dj") > cost)
        return;
    const QString text = belowCost(nameOf(m_rows.values()), cost);
    if (m_settings.blocksBelowCost && m_rows.isYes(u"is_tjsp"))
        throw FieldRefused(u"dj"_s, text);
    if (m_settings.blocksBelowCost)
        throw Withdrawn(text);
    if (m_settings.warnsBelowCost)
        m_counter.warn(text);
}

void BillLines::checkRate(double percent)
{
    if (percent < lowestRate(m_session) && !m_counter.supervisorAllows())
        throw FieldRefused(u"dj"_s, u"折扣低于设定折扣,不准修改单价!"_s);
}

// It stays until a card is shown or it is changed again. Schemes that don't leave the price to the cashier say so.
void BillLines::takePrice(double price)
{
    if (price < 0)
        throw FieldRefused(u"dj"_s, u"单价不能为负数,请重新填写"_s);
    const int kind = m_rows.integer(u"youxj");
    if (isFixed(kind))
        throw FieldRefused(u"dj"_s, u"此商品的价格由“%1”决定，不能修改单价或打折"_s.arg(m_rows.text(u"cxtype")));
    if (const double listed = m_rows.number(u"lshj"); listed > 0)
        checkRate(rounded(price / listed * 100));
    const bool isKept
        = promotionKind(kind).mayBeChanged ? m_counter.ask(u"确定要修改促销价吗？"_s) : price != m_rows.number(u"lshj");
    m_rows.set(u"is_gaijia", isKept ? u"是"_s : u"否"_s);
}

void BillLines::discount(double price)
{
    if (m_rows.integer(u"youxj") == Gift)
        throw Refused(u"赠品不能修改,只能删除后重新设置赠品!"_s);
    takePrice(price);
    m_rows.set(u"dj", price);
    try {
        store();
    } catch (const Refused &) {
        m_rows.cancel(); // or the next scan would try it again
        throw;
    }
}

void BillLines::discountAll(double percent)
{
    if (percent == 100)
        return priceAnew(true);
    checkRate(percent);
    Values bill = m_head.inputs();
    bill.set({ { u"koul"_s, percent }, { u"sshje"_s, 0 }, { u"flag"_s, u"ok"_s } });
    Database &database = m_session.database();
    database.transaction([&] {
        database.callDeclared(u"SBP_ls_rq_ZhengDanZheKou"_s, bill);
        const Rows cheap = database.run(
            u"select spmch, chbdj from tmp_pos_mxls l where lshh = :lshh and youxj <> 98 and dj <= chbdj "
            "and not is_given(l) order by plh limit 1"_s,
            { { u"lshh"_s, m_head.lshh() } });
        if (cheap.isEmpty())
            return;
        const QString text = belowCost(cheap.first().text(u"spmch"), cheap.first().number(u"chbdj"));
        if (m_settings.blocksBelowCost)
            throw Refused(text);
        if (m_settings.warnsBelowCost)
            m_counter.warn(text);
    });
    open();
}

void BillLines::setCopies(double copies)
{
    const double before = m_head.copies();
    const QString lines = keptLines();
    Values bill = m_head.inputs();
    bill.set({ { u"copys"_s, copies }, { u"oldcopys"_s, before } });
    m_session.database().callDeclared(u"SBP_ls_rq_copys"_s, bill);
    m_head.row().reopen();
    open();
    const QScopedValueRollback multiplying(m_isMultiplying, true);
    try {
        m_rows.eachRow([this] {
            if (m_rows.integer(u"youxj") == Gift)
                return;
            m_rows.edit();
            m_rows.post();
        });
    } catch (const Refused &) {
        putBack(lines);
        m_head.row().set(u"copys", before);
        m_head.row().post();
        throw;
    }
    showChanges();
}

QString BillLines::traceCodes() const
{
    QString codes;
    for (int row = 0; row < m_rows.count(); ++row)
        codes += m_rows.textAt(row, u"msfx_TraceCode");
    return codes;
}

QString BillLines::priceColumn(int row) const
{
    const Buyer &buyer = m_head.buyer();
    if (!buyer.isMember() || m_rows.textAt(row, u"is_hysp") != u"是")
        return u"lshj"_s;
    const QString ofLevel = buyer.level.section(u'@', 1, 1).trimmed();
    const bool hasLevels = m_session.isOn(u"零售控制"_s, u"启用会员等级对应等级会员价"_s);
    for (const QString &column : { hasLevels ? ofLevel : QString(), u"huiytj"_s })
        if (m_rows.valueAt(row, column).toDouble() > 0)
            return column;
    return u"lshj"_s; // nobody has made one for members
}

void BillLines::priceAnew(bool alsoTyped)
{
    const QScopedValueRollback pricing(m_isPricingAnew, true);
    m_rows.eachRow([&] { priceLineAnew(alsoTyped); });
    showChanges();
}

void BillLines::priceLineAnew(bool alsoTyped)
{
    const int kind = m_rows.integer(u"youxj");
    if (kind == Gift || kind == Bundle || (m_rows.isYes(u"is_gaijia") && !alsoTyped))
        return;
    m_rows.edit();
    m_rows.set({ { u"dj"_s, m_rows.number(priceColumn(m_rows.currentRow())) }, { u"is_gaijia"_s, u"否"_s } });
    m_rows.post();
}

void BillLines::welcomeBack()
{
    dropUnfinished();
    m_paidBefore = totals().paid;
    m_edition = editionOfOffers(m_session);
    renewGoods();
    QStringList gone;
    {
        const QScopedValueRollback pricing(m_isPricingAnew, true);
        m_rows.eachRow([&] {
            try {
                checkPrescription();
                priceLineAnew(false);
            } catch (const Refused &refused) {
                m_rows.cancel();
                gone += m_rows.text(u"RowID");
                m_counter.warn(m_rows.text(u"spmch") + u" 现在不能这样销售，已从单据中去掉\n"_s + refused.text);
            }
            m_changed.insert(m_rows.text(u"spid"), readOffers(m_session, m_rows.text(u"spid"), m_head.buyer()));
            m_hasBundleChanged = m_hasBundleChanged || !m_rows.text(u"cxfabh").isEmpty();
        });
    }
    for (const QString &row : std::as_const(gone))
        if (m_rows.locate({ { u"RowID"_s, row } }))
            remove();
    showChanges();
}

// What the lines say of their articles is of the day on which these were scanned.
void BillLines::renewGoods()
{
    const Values bill{ { u"lshh"_s, m_head.lshh() }, { u"fdbs"_s, m_session.branch().id } };
    m_session.database().transaction([&] {
        m_session.database().run(uR"(
            update tmp_pos_mxls l
            set (lshj, huiytj, huiytj2, huiytj3, zhkj, is_hysp, is_zhksp, IsNo_Card_zhksp, is_tjsp)
                = (g.lshj, g.huiytj, g.huiytj2, g.huiytj3, g.zhkj, g.is_hysp, g.is_zhksp, g.IsNo_Card_zhksp, g.is_tjsp)
            from till_goods(array(select distinct spid from tmp_pos_mxls where lshh = :lshh), :fdbs) g
            where l.lshh = :lshh and l.spid = g.spid and l.youxj <> 98)"_s,
            bill);
        m_session.database().call(u"price_till_line"_s, { { u"lshh"_s, m_head.lshh() } });
    });
    m_rows.refresh();
    readRewards();
}

void BillLines::settlePrices()
{
    const double before = std::exchange(m_paidBefore, {}).value_or(totals().paid);
    if (m_head.buyer().isMember() && !isPaidByPhone(m_session, m_head.lshh())) {
        const Rows limited = m_session.database().run(
            u"select distinct l.spid from tmp_pos_mxls l cross join lateral member_limits(:card, l.spid, :today) "
            "where l.lshh = :lshh"_s,
            { { u"card"_s, m_head.buyer().cardId }, { u"today"_s, m_session.today() }, { u"lshh"_s, m_head.lshh() } });
        for (const Rows::Row article : limited)
            m_changed.insert(article.text(u"spid"), readOffers(m_session, article.text(u"spid"), m_head.buyer()));
        showChanges();
    }
    if (const double now = totals().paid; now != before)
        throw Refused(
            u"价格刚才有变化，本单原为 %1 元，现为 %2 元，请核对后再收款"_s.arg(asMoney(before), asMoney(now)));
}
