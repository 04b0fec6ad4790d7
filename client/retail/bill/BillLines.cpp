#include "client/retail/bill/BillLines.h"

#include "client/definitions/Definition.h"
#include "client/definitions/LookUp.h"
#include "client/retail/bill/LineAmounts.h"
#include "client/retail/bill/ReadOffers.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView consignment = u"联营";

QString shown(double number) { return formatted(number); }

QString now(const Session &session) { return session.now().toString(u"yyyy-MM-ddHH:mm:ss"_s); }

} // namespace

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
    m_rewards.clear();
    if (m_rows.isEmpty())
        return;
    const Rows rewards = m_session.database().run(
        u"select distinct spid from tmp_pos_mxls join cuxfamx c using (spid) where lshh = :lshh and c.youxj = :kind"_s,
        { { u"lshh"_s, m_head.lshh() }, { u"kind"_s, int(SpendAndGet) } });
    for (const Rows::Row row : rewards)
        m_rewards.insert(row.text(u"spid"));
}

void BillLines::showChanges()
{
    if (m_rows.isEditing())
        return;
    while (!m_changed.isEmpty()) {
        follow(m_changed.firstKey(), m_changed.first());
        m_changed.remove(m_changed.firstKey());
    }
    if (std::exchange(m_hasChanged, false))
        m_rows.refresh();
    if (std::exchange(m_hasBundleChanged, false))
        dissolveBundles();
}

// --- the line under way ---

void BillLines::start()
{
    store();
    m_rows.append();
}

void BillLines::store()
{
    if (m_rows.isEditing())
        m_rows.settle();
    showChanges();
}

void BillLines::dropUnfinished()
{
    if (m_rows.isEditing() && m_rows.text(u"spid").isEmpty())
        m_rows.cancel();
}

void BillLines::giveDefaults()
{
    m_isBatchChosen = false;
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
    const bool counts = m_rows.number(u"dj") > 0; // a gift may go by itself
    m_hasBundleChanged = m_rows.integer(u"youxj") == Bundle;
    m_rows.remove();
    if (!counts || spid.isEmpty())
        return;
    m_changed.insert(spid, readOffers(m_session, spid, m_head.buyer()));
    showChanges();
}

void BillLines::removeAll()
{
    m_rows.cancel();
    m_session.database().run(u"delete from tmp_pos_mxls where lshh = :lshh"_s, { { u"lshh"_s, m_head.lshh() } });
    m_rows.reopen();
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
    if (!m_isMultiplying)
        checkCopies();
    if (m_rows.text(u"spid").isEmpty())
        return m_rows.cancel();
    if (m_rows.integer(u"youxj") == Gift)
        throw Withdrawn(u"赠品不能修改,只能删除后重新设置赠品!"_s);

    PricedLine line = asPriced(m_rows.currentRow());
    line.isQuantityKept = (m_isPricingAnew || m_isMultiplying) && line.kind != SpendAndGet;
    m_offers = readOffers(m_session, m_rows.text(u"spid"), m_head.buyer());
    findPrice(line, { .offers = m_offers, .buyer = m_head.buyer(), .now = now(m_session) });
    m_others = line.others;
    if (!line.hint.isEmpty())
        m_counter.hint(line.hint);
    for (const QString &warning : std::as_const(line.warnings))
        m_counter.warn(warning);
    m_rows.set({ { u"dj"_s, line.price }, { u"lshj"_s, line.listPrice }, { u"shl"_s, line.quantity },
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

    const double cost = unitCost();
    setAmounts(cost);
    if (!m_isGift)
        checkCost(cost);
    m_counter.show(u"单价", shown(m_rows.number(u"dj")));
}

// A prescription for several doses is entered for all of them at once.
void BillLines::checkCopies()
{
    const double copies = m_head.copies(), quantity = m_rows.number(u"shl");
    if (copies <= 1)
        return;
    m_counter.hint(u"购买份数:%1份"_s.arg(shown(copies)));
    const double each = quantity / copies;
    if (each != std::floor(each))
        throw FieldRefused(
            u"shl"_s, u"购买数量填写有误,请注意填写购买数量应是: 购买数量 =  单份数量 * %1份!"_s.arg(shown(copies)));
    m_counter.warn(u"请注意购买数量是单份数量的 %1 倍!"_s.arg(shown(each)));
}

PricedLine BillLines::asPriced(int row) const
{
    const auto number = [&](QStringView column) { return m_rows.valueAt(row, column).toDouble(); };
    const auto isYes = [&](QStringView column) { return m_rows.textAt(row, column) == u"是"; };
    const QString spid = m_rows.textAt(row, u"spid");
    PricedLine line{ .listPrice = number(u"lshj"),
        .memberPrice = number(u"huiytj"),
        .dayPrice = number(u"zhkj"),
        .hasMemberPrice = isYes(u"is_hysp"),
        .joinsMemberDay = isYes(u"is_zhksp"),
        .joinsCardRate = isYes(u"IsNo_Card_zhksp"),
        .isSpecial = isYes(u"is_tjsp"),
        .isHerb = m_rows.textAt(row, u"gsp_yshshx") == u"中药"_s,
        .quantity = number(u"shl"),
        .price = number(u"dj"),
        .kind = m_rows.valueAt(row, u"youxj").toInt(),
        .kindText = m_rows.textAt(row, u"cxtype"),
        .isPriceKept = isYes(u"is_gaijia") };
    if (line.kind == DoctorPrice) // the line says the doctor's
        line.listPrice = m_session.database()
                             .run(u"select lshj from till_goods(array[:spid], :fdbs)"_s,
                                 { { u"spid"_s, spid }, { u"fdbs"_s, m_session.branch().id } })
                             .first()
                             .number(u"lshj");
    const QString usual = priceColumn(row);
    line.usualPrice = usual == u"lshj" ? line.listPrice : number(usual);
    const int place = m_rows.valueAt(row, u"plh").toInt();
    for (int other = 0; other < m_rows.count(); ++other) {
        const bool isNew = m_rows.state() == Dataset::State::Insert && other == m_rows.currentRow();
        if (other == row || isNew)
            continue;
        const bool isReward = m_rows.valueAt(other, u"youxj").toInt() == SpendAndGet;
        if (m_rows.textAt(other, u"is_tjsp") != u"是"_s && !isReward)
            line.spent += m_rows.valueAt(other, u"sshje").toDouble();
        if (m_rows.textAt(other, u"spid") != spid)
            continue;
        const double quantity = m_rows.valueAt(other, u"shl").toDouble();
        line.others += quantity;
        if (m_rows.valueAt(other, u"plh").toInt() > place)
            continue;
        line.before += quantity;
        line.rewardsBefore += isReward ? quantity : 0;
        if (m_rows.valueAt(other, u"dj").toDouble() > 0)
            line.paidBefore += quantity;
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
    if (quantity > m_settings.maxQuantity)
        throw FieldRefused(
            u"shl"_s, u"销售数量不能超过最大数量保护值:%1   请重新填写"_s.arg(shown(m_settings.maxQuantity)));
    if (most > 0 && m_others + quantity > most) // in one bill
        throw FieldRefused(
            u"shl"_s, u"销售数量不能超过管制特殊药品最大允许销售数量:%1   请重新填写"_s.arg(shown(most)));
    if (most > 0 || m_rows.text(u"jingd") == consignment || m_isPricingAnew)
        return;

    Rows verdict = askStock();
    if (verdict.first().integer(u"code") < 2 && takeFullerBatch())
        verdict = askStock();
    const QString text = (verdict.first().text(u"message") + u'\n' + verdict.first().text(u"detail")).trimmed();
    if (verdict.first().integer(u"code") == 1)
        throw FieldRefused(u"shl"_s, text);
    if (verdict.first().integer(u"code") == 0 && !text.isEmpty())
        m_counter.warn(text);
}

Rows BillLines::askStock() const
{
    Values line = m_head.inputs();
    line.set({ { u"fieldname"_s, u"shl"_s }, { u"dzyid"_s, m_session.user().id } });
    for (const QString &column : { u"spid"_s, u"GuidPiCi"_s, u"hw"_s, u"pihao"_s })
        line.set(column, m_rows.text(column));
    for (const QString &column : { u"plh"_s, u"shl"_s, u"dj"_s, u"lshj"_s })
        line.set(column, m_rows.value(column));
    return m_session.database().callDeclared(u"SBP_ls_dj_field_verify"_s, line);
}

// The batch that the line got by itself holds too little; another one may hold enough.
bool BillLines::takeFullerBatch()
{
    if (m_isBatchChosen)
        return false;
    const Rows fuller = m_session.database().run(uR"(
        with lots as (
            select b.*, b.shl - coalesce((select sum(t.shl) from tmp_pos_mxls t
                                          where (t.lshh, t.GuidPiCi) = (:lshh, b.GuidPiCi) and t.plh <> :plh), 0) as free
            from usable_batches('till', :spid) b)
        select l.GuidPiCi, l.hw, l.pihao, l.sxrq from lots l
        where l.free >= :shl and not exists (select from lots h where h.GuidPiCi = :GuidPiCi and h.free >= :shl)
        order by nullif(expiry_day(l.sxrq), ''), l.rq limit 1)"_s,
        { { u"lshh"_s, m_head.lshh() }, { u"plh"_s, m_rows.value(u"plh") }, { u"spid"_s, m_rows.text(u"spid") },
            { u"shl"_s, m_rows.value(u"shl") }, { u"GuidPiCi"_s, m_rows.text(u"GuidPiCi") } });
    if (fuller.isEmpty())
        return false;
    m_counter.hint(u"批号 %1 数量不足，改用批号 %2"_s.arg(m_rows.text(u"pihao"), fuller.first().text(u"pihao")));
    m_rows.set(fuller.first().values());
    return true;
}

void BillLines::checkPrice()
{
    const double price = m_rows.number(u"dj");
    if (price < 0)
        throw FieldRefused(u"dj"_s, u"单价不能为负数,请重新填写"_s);
    if (price > m_settings.maxPrice)
        throw FieldRefused(u"dj"_s, u"销售单价不能超过最大单价保护值:%1  请重新填写"_s.arg(shown(m_settings.maxPrice)));
    if (price != 0)
        return;
    if (!m_counter.ask(u"单价为零请问此商品是/否赠品88?"_s))
        throw Withdrawn(u"单价不能为零,请重新填写"_s);
    m_isGift = true;
    m_rows.set({ { u"youxj"_s, int(Gift) }, { u"cxtype"_s, u"赠品0元"_s } });
}

void BillLines::checkAmount()
{
    if (m_rows.number(u"dj") * m_rows.number(u"shl") == 0 && !m_isGift)
        throw FieldRefused(u"sshje"_s, u"金额不能为零，请重新填写"_s);
}

double BillLines::unitCost()
{
    if (m_rows.text(u"jingd") == consignment)
        return m_session.database()
            .run(u"select hshjj from spkfk where spid = :spid"_s, { { u"spid"_s, m_rows.text(u"spid") } })
            .first()
            .number(u"hshjj");
    const Rows places = m_session.database().run(uR"(
        select case when :method = '个别计价' then b.gebjj else h.chbdj end as cost
        from Store_pihao_pici b join hwsp h on (h.spid, h.hw) = (b.spid, b.hw) where b.GuidPiCi = :batch)"_s,
        { { u"method"_s, m_session.setting(u"成本管理"_s, u"缺省成本核算方法"_s) },
            { u"batch"_s, m_rows.text(u"GuidPiCi") } });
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
}

void BillLines::checkCost(double cost)
{
    if (m_rows.number(u"dj") > cost)
        return;
    const QString text = m_settings.showsCost ? u"零售价不能低于成本价:%1元,已拦截!"_s.arg(shown(cost))
                                              : u"零售价不能低于成本价,只提示不拦截!"_s;
    if (m_settings.blocksBelowCost && m_rows.isYes(u"is_tjsp"))
        throw FieldRefused(u"dj"_s, text);
    if (m_settings.blocksBelowCost)
        throw Withdrawn(text);
    if (m_settings.warnsBelowCost)
        m_counter.warn(text);
}

void BillLines::checkRate(double percent)
{
    if (!m_session.isOn(u"零售控制"_s, u"启用零售价最低折扣率拦截"_s))
        return;
    const Rows cashier = m_session.database().run(
        u"select PermissionType from S_Info_ZhiYuan where ZhyID = :id"_s, { { u"id"_s, m_session.user().id } });
    const bool sellsHerbs = cashier.first().text(u"PermissionType") == u"中药"_s;
    const double least
        = m_session.numberSetting(u"零售控制"_s, sellsHerbs ? u"零售中药最低折扣率"_s : u"零售价最低折扣率"_s, 80);
    if (percent < least && !m_counter.supervisorAllows())
        throw FieldRefused(u"dj"_s, u"折扣低于设定折扣,不准修改单价!"_s);
}

// It stays until a card is shown or it is changed again. Schemes that don't leave the price to the cashier say so.
void BillLines::takePrice(double price)
{
    if (price < 0)
        throw FieldRefused(u"dj"_s, u"单价不能为负数,请重新填写"_s);
    const int kind = m_rows.integer(u"youxj");
    const bool asks = QList<int>{ TimeLimited, QuantityLimited, BuyAndGet, SpendAndGet }.contains(kind);
    if (isFixed(kind) && !asks)
        throw FieldRefused(u"dj"_s, u"此商品的价格由“%1”决定，不能修改单价或打折"_s.arg(m_rows.text(u"cxtype")));
    if (const double listed = m_rows.number(u"lshj"); listed > 0)
        checkRate(rounded(price / listed * 100));
    const bool isKept = asks ? m_counter.ask(u"确定要修改促销价吗？"_s) : price != m_rows.number(u"lshj");
    m_rows.set(u"is_gaijia", isKept ? u"是"_s : u"否"_s);
}

void BillLines::discount(double price)
{
    if (m_rows.integer(u"youxj") == Gift)
        throw Refused(u"赠品不能修改,只能删除后重新设置赠品!"_s);
    takePrice(price);
    m_rows.set(u"dj", price);
    store();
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
        const Rows cheap
            = database.run(u"select spmch from tmp_pos_mxls where lshh = :lshh and youxj <> 98 and dj <= chbdj "
                           "order by plh limit 1"_s,
                { { u"lshh"_s, m_head.lshh() } });
        if (!cheap.isEmpty() && m_settings.blocksBelowCost)
            throw Refused(u"零售价不能低于成本价,已拦截!\n"_s + cheap.first().text(u"spmch"));
        if (!cheap.isEmpty() && m_settings.warnsBelowCost)
            m_counter.warn(u"零售价不能低于成本价,只提示不拦截!\n"_s + cheap.first().text(u"spmch"));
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

// --- promotions over several lines ---

void BillLines::afterStored()
{
    m_isBatchChosen = false;
    if (m_isGift)
        return;
    const QString spid = m_rows.text(u"spid");
    m_changed.insert(spid, m_offers);
    m_hasBundleChanged = m_hasBundleChanged || (m_rows.integer(u"youxj") == Bundle && !m_isAdding && !m_isMultiplying);
    if (m_offers.promotion && m_offers.promotion->kind == SpendAndGet)
        m_rewards.insert(spid);
}

void BillLines::follow(const QString &spid, const Offers &offers)
{
    if (offers.promotion && offers.promotion->kind == BuyAndGet)
        renewGifts(spid, *offers.promotion);
    priceOthers(spid, offers);
}

// Gifts follow what is bought, up and down.
void BillLines::renewGifts(const QString &spid, const Promotion &promotion)
{
    double paid = 0, given = 0;
    for (int row = 0; row < m_rows.count(); ++row)
        if (m_rows.textAt(row, u"spid") == spid)
            (m_rows.valueAt(row, u"dj").toDouble() > 0 ? paid : given) += m_rows.valueAt(row, u"shl").toDouble();
    const bool isReached = promotion.quantity > 0 && paid >= promotion.quantity;
    const double times = isReached ? paid / promotion.quantity : 0;
    const double gifts = rounded((m_profile.givesPartsOfGifts ? times : std::floor(times)) * promotion.gift);
    if (gifts == rounded(given))
        return;

    m_hasChanged = true;
    const Values what{ { u"lshh"_s, m_head.lshh() }, { u"spid"_s, spid }, { u"gifts"_s, gifts } };
    Database &database = m_session.database();
    database.transaction([&] {
        database.run(u"delete from tmp_pos_mxls where lshh = :lshh and spid = :spid and dj = 0"_s, what);
        if (gifts > 0)
            database.run(uR"(
        with bought as (select * from tmp_pos_mxls where lshh = :lshh and spid = :spid order by plh desc limit 1),
        free as (
            select b.GuidPiCi, b.hw, b.pihao, b.sxrq, b.rq,
                   b.shl - coalesce((select sum(t.shl) from tmp_pos_mxls t
                                     where (t.lshh, t.GuidPiCi) = (:lshh, b.GuidPiCi) and t.dj > 0), 0) as shl
            from usable_batches('till', :spid) b),
        lots as ( -- the same batch, if it holds enough; else another one; else several
            select f.*, row_number() over inTurn as place, sum(f.shl) over inTurn - f.shl as before
            from free f, bought where f.shl > 0
            window inTurn as (order by f.shl < :gifts, f.GuidPiCi <> bought.GuidPiCi, nullif(expiry_day(f.sxrq), ''), f.rq, f.GuidPiCi)),
        given as (
            select l.place, l.GuidPiCi, l.hw, l.pihao, l.sxrq,
                   case when l.place = (select count(*) from lots) then :gifts - l.before else least(l.shl, :gifts - l.before) end as shl
            from lots l where l.before < :gifts
            union all select 1, GuidPiCi, hw, pihao, sxrq, :gifts from bought where not exists (select from lots))
        insert into tmp_pos_mxls select gift.*
        from bought, given, (select max(plh) as plh from tmp_pos_mxls where lshh = :lshh) last,
             jsonb_populate_record(cast(null as tmp_pos_mxls), to_jsonb(bought) || to_jsonb(given) || jsonb_build_object(
                 'rowid', nextval(pg_get_serial_sequence('tmp_pos_mxls', 'rowid')), 'plh', last.plh + given.place,
                 'youxj', 98, 'cxtype', '赠品0元', 'msfx_tracecode', '', 'dj', 0, 'sshje', 0, 'ysje', 0, 'je', 0, 'she', 0, 'zhkje', 0, 'koul', 100,
                 'chbje', round(bought.chbdj * given.shl, 2), 'ml', -round(bought.chbdj * given.shl, 2))) gift)"_s,
                what);
    });
    if (gifts > 0)
        m_counter.hint(u"此商品正在执行买赠促销,买%1送%2"_s.arg(shown(paid), shown(gifts)));
}

// Pieces of this line's article that members pay less for, in the lines after it.
double BillLines::limitedBelow(int row) const
{
    double pieces = 0;
    for (int other = row + 1; other < m_rows.count(); ++other)
        if (m_rows.textAt(other, u"spid") == m_rows.textAt(row, u"spid")
            && m_rows.valueAt(other, u"youxj").toInt() == MemberLimit)
            pieces += m_rows.valueAt(other, u"shl").toDouble();
    return pieces;
}

// Lines whose price counts what else is on the bill.
void BillLines::priceOthers(const QString &spid, const Offers &offers)
{
    const bool isLimited = !offers.promotion && (offers.dayLimit || offers.daysLimit);
    const bool countsArticle = isLimited || (offers.promotion && dependsOnOthers(offers.promotion->kind));
    QJsonArray changed;
    QMap<QString, double> rewards; // given in lines above
    double notSpent = 0; // on what has just become a reward
    for (int row = 0; row < m_rows.count(); ++row) {
        const int kind = m_rows.valueAt(row, u"youxj").toInt();
        const QString article = m_rows.textAt(row, u"spid");
        const bool isSame = article == spid, isReward = kind == SpendAndGet;
        if (kind == Gift || kind == Bundle || !(isSame ? countsArticle : isReward || m_rewards.contains(article)))
            continue;
        if (isSame && isLimited && kind == MemberLimit)
            continue;
        PricedLine line = asPriced(row);
        if (isSame && isLimited) // what the lines above and the limited ones have left is for this one
            line.others = line.before + limitedBelow(row);
        line.isQuantityKept = !isReward;
        line.rewardsBefore = rewards.value(article);
        line.spent -= notSpent;
        const PricedLine before = line;
        findPrice(line,
            { .offers = isSame ? offers : readOffers(m_session, article, m_head.buyer()),
                .buyer = m_head.buyer(),
                .now = now(m_session) });
        if (line.kind == SpendAndGet) {
            rewards[article] += line.quantity;
            notSpent += isReward ? 0 : m_rows.valueAt(row, u"sshje").toDouble();
        }
        if (line.price != before.price || line.kindText != before.kindText || line.quantity != before.quantity)
            changed += QJsonObject{ { u"rowid"_s, m_rows.textAt(row, u"RowID") }, { u"dj"_s, line.price },
                { u"shl"_s, line.quantity }, { u"youxj"_s, line.kind }, { u"cxtype"_s, line.kindText } };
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
        m_session.database().call(u"price_till_line"_s, { { u"lshh"_s, m_head.lshh() } });
    });
}

// Its price is for all of its articles together.
void BillLines::dissolveBundles()
{
    const QString beyond = uR"(
        with sold as (select spid, sum(shl) as shl from tmp_pos_mxls where lshh = :lshh and youxj = 4 group by spid),
             sets as (select c.cxfabh, min(trunc(coalesce(s.shl, 0) / c.cxshl)) as times
                      from cuxfamx c left join sold s using (spid) where c.youxj = 4 and c.cxshl > 0 group by c.cxfabh)
        select s.spid from sold s
        where s.shl > coalesce((select sum(c.cxshl * b.times) from cuxfamx c join sets b using (cxfabh)
                                where c.youxj = 4 and c.spid = s.spid), 0))"_s;
    const QScopedValueRollback pricing(m_isPricingAnew, true);
    for (;;) {
        QStringList articles;
        for (const Rows rows = m_session.database().run(beyond, { { u"lshh"_s, m_head.lshh() } });
             const Rows::Row row : rows)
            articles += row.text(u"spid");
        if (articles.isEmpty())
            break;
        m_rows.eachRow([&] {
            if (m_rows.integer(u"youxj") != Bundle || !articles.contains(m_rows.text(u"spid")))
                return;
            m_rows.edit();
            m_rows.set({ { u"youxj"_s, int(ListPrice) }, { u"cxtype"_s, QString() },
                { u"dj"_s, m_rows.number(priceColumn(m_rows.currentRow())) } });
            m_rows.post();
        });
        m_counter.hint(u"捆绑促销的商品不完整，已恢复原价"_s);
    }
    showChanges();
}

// --- finding goods and batches ---

bool BillLines::chooseBatch()
{
    m_isBatchChosen = lookUp(u"pihao"_s, u"%"_s);
    return m_isBatchChosen;
}

bool BillLines::hasLookup(const QString &field) const
{
    return !m_definition.head(field).text(u"onexitfunc").isEmpty();
}

bool BillLines::lookUp(const QString &field, const QString &typed)
{
    if (!hasLookup(field))
        return true;
    const auto [scheme, found] = find(field, typed);
    if (found.isEmpty())
        throw FieldRefused(field, u"没有此商品："_s + (typed.isEmpty() ? m_rows.text(u"spbh") : typed));

    const bool takesFirst = typed.isEmpty() && asksFunction(); // as the stored statement does
    std::optional<Values> chosen;
    if (found.count() > 1 && !takesFirst)
        chosen = m_counter.choose({ scheme, found, typed });
    else if (const Rows::Row only = found.first();
             found.has(u"CurrentState") && only.text(u"CurrentState") != u"合格"_s)
        throw Withdrawn(u"此商品已经被锁定,不能销售,请联系质管部处理!\n"_s + nameOf(only.values()));
    else
        chosen = only.values();
    if (!chosen) {
        m_rows.cancel();
        return false;
    }
    const bool isPrescribed = !m_head.row().text(u"chfdjbh").isEmpty();
    if (chosen->value(u"isno_pchfxs").toString().trimmed() == u"是"_s && !isPrescribed) {
        const QString rule = u"此处方药必须凭医师处方购买,并请执业药师审核通过方能销售!\n"_s + nameOf(*chosen);
        if (m_settings.blocksPrescription)
            throw Withdrawn(rule);
        m_counter.warn(rule);
    }
    take(*chosen, field.compare(u"spbh"_s, Qt::CaseInsensitive) == 0);
    return true;
}

bool BillLines::asksFunction() const
{
    return m_session.setting(u"零售控制"_s, u"零售收款选择商品方式"_s) != u"检索方案"_s;
}

// What was found, or the article of the line when it is a batch.
QString BillLines::nameOf(const Values &found) const
{
    const auto text = [&](const QString &column) {
        const QString said = found.value(column).toString().trimmed();
        return said.isEmpty() ? m_rows.text(column) : said;
    };
    return text(u"spbh"_s) + u' ' + text(u"spmch"_s);
}

Found BillLines::find(const QString &field, const QString &typed)
{
    const QString hook = m_definition.head(field).text(u"onexitfunc");
    if (!m_lists.contains(hook)) // read once: scans can't wait
        m_lists.insert(hook, schemeOf(m_session.database(), hook));
    const Scheme &list = m_lists[hook];
    if (!asksFunction())
        return ::lookUp(m_session, list,
            { .hook = hook,
                .typed = typed,
                .head = m_head.row().values(),
                .line = m_rows.values(),
                .faulty = u"选择货位方案号时sql语句出错"_s });
    Values inputs = m_head.inputs();
    inputs.set({ { u"SelectItem"_s, field }, { u"InputParam"_s, typed == u"%" ? QString() : typed },
        { u"spid"_s, m_rows.text(u"spid") } });
    return { list, m_session.database().callDeclared(u"SPRetail_SelectInfo"_s, inputs) };
}

void BillLines::take(const Values &found, bool isGoods)
{
    Values known;
    for (const Values::Value &each : found)
        if (each.value.isValid())
            known.set(each.name, each.value);
    m_rows.set(known);
    if (!isGoods)
        return;
    const double price = found.value(priceColumn(m_rows.currentRow())).toDouble();
    m_rows.set({ { u"dj"_s, price }, { u"sshje"_s, rounded(price * m_rows.number(u"shl")) } });
}

void BillLines::add(const QList<Values> &goods, const Values &also)
{
    store();
    const QScopedValueRollback adding(m_isAdding, true);
    const QString before = keptLines();
    QString name;
    try {
        for (const Values &each : goods) {
            name = each.value(u"spmch").toString().trimmed();
            start();
            if (!lookUp(u"spbh"_s, each.value(u"spbh").toString().trimmed())) // what may not be sold stops here
                throw Refused();
            take(each, false);
            if (m_rows.text(u"jingd") != consignment && !lookUp(u"pihao"_s, {}))
                throw Refused(); // the cashier has chosen none
            m_rows.set(also);
            store();
        }
    } catch (const Refused &refused) {
        putBack(before);
        throw Refused(refused.text.isEmpty() ? QString() : name + u'\n' + refused.text);
    }
}

void BillLines::add(const Rows &goods, const Values &also)
{
    QList<Values> all;
    for (const Rows::Row each : goods)
        all += each.values();
    add(all, also);
}

QString BillLines::keptLines() const
{
    return m_session.database()
        .run(u"select cast(jsonb_agg(to_jsonb(l)) as text) as lines from tmp_pos_mxls l where lshh = :lshh"_s,
            { { u"lshh"_s, m_head.lshh() } })
        .first()
        .text(u"lines");
}

// All of them, because promotions change the others, too.
void BillLines::putBack(const QString &lines)
{
    m_rows.cancel();
    Database &database = m_session.database();
    database.transaction([&] {
        database.run(u"delete from tmp_pos_mxls where lshh = :lshh"_s, { { u"lshh"_s, m_head.lshh() } });
        database.run(u"insert into tmp_pos_mxls select * from "
                     "jsonb_populate_recordset(null::tmp_pos_mxls, cast(nullif(:lines, '') as jsonb))"_s,
            { { u"lines"_s, lines } });
    });
    open();
}

QString BillLines::priceColumn(int row) const
{
    const Buyer &buyer = m_head.buyer();
    if (!buyer.isMember() || m_rows.textAt(row, u"is_hysp") != u"是")
        return u"lshj"_s;
    const QString ofLevel = buyer.level.section(u'@', 1, 1).trimmed();
    const bool hasLevels = m_session.isOn(u"零售控制"_s, u"启用会员等级对应等级会员价"_s);
    return hasLevels && !ofLevel.isEmpty() && m_rows.has(ofLevel) ? ofLevel : u"huiytj"_s;
}

void BillLines::priceAnew(bool alsoTyped)
{
    const QScopedValueRollback pricing(m_isPricingAnew, true);
    m_rows.eachRow([&] {
        const int kind = m_rows.integer(u"youxj");
        if (kind == Gift || kind == Bundle || (m_rows.isYes(u"is_gaijia") && !alsoTyped))
            return;
        m_rows.edit();
        m_rows.set({ { u"dj"_s, m_rows.number(priceColumn(m_rows.currentRow())) }, { u"is_gaijia"_s, u"否"_s } });
        m_rows.post();
    });
    showChanges();
}
