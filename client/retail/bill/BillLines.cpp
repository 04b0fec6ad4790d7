#include "client/retail/bill/BillLines.h"

#include "client/retail/bill/LineAmounts.h"
#include "client/retail/bill/ReadOffers.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/bill/TillSettings.h"
#include "client/definitions/Definition.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView consignment = u"联营";

QString shown(double number) { return formatted(number); }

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
    m_hasChanged = false;
}

void BillLines::showChanges()
{
    if (m_hasChanged && !m_rows.isEditing()) {
        m_hasChanged = false;
        m_rows.reopen();
    }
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
    const bool brings = m_rows.number(u"dj") > 0;
    m_rows.remove();
    if (!brings || spid.isEmpty())
        return;
    const Offers offers = readOffers(m_session, spid, m_head.buyer());
    if (offers.promotion && offers.promotion->kind == BuyAndGet)
        renewGifts(spid, *offers.promotion);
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
    checkCopies();
    if (m_rows.text(u"spid").isEmpty())
        return m_rows.cancel();
    if (m_rows.integer(u"youxj") == Gift)
        throw Withdrawn(u"赠品不能修改,只能删除后重新设置赠品!"_s);

    m_priced = asPriced();
    m_offers = readOffers(m_session, m_rows.text(u"spid"), m_head.buyer());
    findPrice(m_priced,
        { .offers = m_offers, .buyer = m_head.buyer(), .now = m_session.now().toString(u"yyyy-MM-ddHH:mm:ss"_s) });
    if (!m_priced.hint.isEmpty())
        m_counter.hint(m_priced.hint);
    for (const QString &warning : std::as_const(m_priced.warnings))
        m_counter.warn(warning);
    m_rows.set({ { u"dj"_s, m_priced.price }, { u"lshj"_s, m_priced.listPrice }, { u"shl"_s, m_priced.quantity },
        { u"youxj"_s, m_priced.kind }, { u"cxtype"_s, m_priced.kindText } });

    m_isGift = false;
    const QList<std::pair<QStringView, void (BillLines::*)()>> checks{ { u"spbh", &BillLines::checkCode },
        { u"shl", &BillLines::checkQuantity }, { u"dj", &BillLines::checkPrice },
        { u"sshje", &BillLines::checkAmount } };
    for (const QString &field : std::as_const(m_fields))
        for (const auto &[name, check] : checks)
            if (name.compare(field, Qt::CaseInsensitive) == 0)
                (this->*check)();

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

PricedLine BillLines::asPriced() const
{
    PricedLine line{ .listPrice = m_rows.number(u"lshj"),
        .memberPrice = m_rows.number(u"huiytj"),
        .dayPrice = m_rows.number(u"zhkj"),
        .hasMemberPrice = m_rows.isYes(u"is_hysp"),
        .joinsMemberDay = m_rows.isYes(u"is_zhksp"),
        .joinsCardRate = m_rows.isYes(u"IsNo_Card_zhksp"),
        .isSpecial = m_rows.isYes(u"is_tjsp"),
        .isHerb = m_rows.text(u"gsp_yshshx") == u"中药"_s,
        .quantity = m_rows.number(u"shl"),
        .price = m_rows.number(u"dj"),
        .kind = m_rows.integer(u"youxj"),
        .kindText = m_rows.text(u"cxtype"),
        .isPriceKept = m_isPriceKept };
    const QString spid = m_rows.text(u"spid");
    for (int row = 0; row < m_rows.count(); ++row) {
        if (row == m_rows.currentRow())
            continue;
        if (m_rows.textAt(row, u"is_tjsp") != u"是"_s)
            line.spent += m_rows.valueAt(row, u"sshje").toDouble();
        if (m_rows.textAt(row, u"spid") != spid)
            continue;
        const double quantity = m_rows.valueAt(row, u"shl").toDouble();
        line.others += quantity;
        if (m_rows.valueAt(row, u"dj").toDouble() > 0)
            line.othersPaid += quantity;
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
    if (most > 0 && quantity > most)
        throw FieldRefused(
            u"shl"_s, u"销售数量不能超过管制特殊药品最大允许销售数量:%1   请重新填写"_s.arg(shown(most)));
    if (most > 0 || m_rows.text(u"jingd") == consignment)
        return;

    Values line = m_head.inputs();
    line.set({ { u"fieldname"_s, u"shl"_s }, { u"dzyid"_s, m_session.user().id } });
    for (const QString &column : { u"spid"_s, u"GuidPiCi"_s, u"hw"_s, u"pihao"_s })
        line.set(column, m_rows.text(column));
    for (const QString &column : { u"plh"_s, u"shl"_s, u"dj"_s, u"lshj"_s })
        line.set(column, m_rows.value(column));
    const Rows verdicts = m_session.database().callDeclared(u"SBP_ls_dj_field_verify"_s, line);
    if (verdicts.isEmpty())
        return;
    const Rows::Row verdict = verdicts.first();
    const QString text = verdict.text(u"message") + u'\n' + verdict.text(u"detail");
    if (verdict.integer(u"code") == 1)
        throw FieldRefused(u"shl"_s, text.trimmed());
    if (verdict.integer(u"code") == 0)
        m_counter.warn(text.trimmed());
}

void BillLines::checkPrice()
{
    const double price = m_rows.number(u"dj");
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

void BillLines::takePrice(double price)
{
    const double listed = m_rows.number(u"lshj");
    try {
        if (listed > 0)
            checkRate(price / listed * 100);
    } catch (const FieldRefused &) {
        m_rows.set(u"dj", listed);
        throw;
    }
    const QList<int> overridable{ TimeLimited, QuantityLimited, BuyAndGet, SpendAndGet };
    if (overridable.contains(m_rows.integer(u"youxj")))
        m_isPriceKept = m_counter.ask(u"确定要修改促销价吗？"_s);
}

// --- promotions over several lines ---

void BillLines::afterStored()
{
    m_isPriceKept = false;
    const QString spid = m_rows.text(u"spid");
    if (m_offers.promotion && m_offers.promotion->kind == BuyAndGet && !m_isGift)
        renewGifts(spid, *m_offers.promotion);
    if (m_priced.priceOfAll)
        priceAll(spid, *m_priced.priceOfAll);
}

// Gifts follow what is bought, up and down.
void BillLines::renewGifts(const QString &spid, const Promotion &promotion)
{
    double paid = 0, given = 0;
    for (int row = 0; row < m_rows.count(); ++row)
        if (m_rows.textAt(row, u"spid") == spid)
            (m_rows.valueAt(row, u"dj").toDouble() > 0 ? paid : given) += m_rows.valueAt(row, u"shl").toDouble();
    const bool isReached = promotion.quantity > 0 && paid >= promotion.quantity;
    if (!isReached && given == 0)
        return;

    m_hasChanged = true;
    const double times = isReached ? paid / promotion.quantity : 0;
    const double gifts = rounded((m_profile.givesPartsOfGifts ? times : std::floor(times)) * promotion.gift);
    const Values what{ { u"lshh"_s, m_head.lshh() }, { u"spid"_s, spid }, { u"gifts"_s, gifts } };
    Database &database = m_session.database();
    database.transaction([&] {
        database.run(u"delete from tmp_pos_mxls where lshh = :lshh and spid = :spid and dj = 0"_s, what);
        if (gifts > 0)
            database.run(uR"(
        insert into tmp_pos_mxls select gift.*
        from (select * from tmp_pos_mxls where lshh = :lshh and spid = :spid order by plh desc limit 1) bought,
             (select max(plh) + 1 as plh from tmp_pos_mxls where lshh = :lshh) next,
             (select cast(:gifts as numeric) as shl) given,
             jsonb_populate_record(cast(null as tmp_pos_mxls), to_jsonb(bought) || jsonb_build_object(
                 'rowid', nextval(pg_get_serial_sequence('tmp_pos_mxls', 'rowid')), 'plh', next.plh, 'shl', given.shl,
                 'youxj', 98, 'cxtype', '赠品0元', 'dj', 0, 'sshje', 0, 'ysje', 0, 'je', 0, 'she', 0, 'zhkje', 0, 'koul', 100,
                 'chbje', round(bought.chbdj * given.shl, 2), 'ml', -round(bought.chbdj * given.shl, 2))) gift)"_s,
                what);
    });
    if (gifts > 0)
        m_counter.hint(u"此商品正在执行买赠促销,买%1送%2"_s.arg(shown(paid), shown(gifts)));
}

void BillLines::priceAll(const QString &spid, double price)
{
    m_hasChanged = true;
    m_session.database().transaction([&] {
        m_session.database().run(
            u"update tmp_pos_mxls set dj = :price where lshh = :lshh and spid = :spid and youxj <> 98"_s,
            { { u"price"_s, price }, { u"lshh"_s, m_head.lshh() }, { u"spid"_s, spid } });
        m_session.database().call(u"price_till_line"_s, { { u"lshh"_s, m_head.lshh() } });
    });
}

// --- finding goods and batches ---

bool BillLines::hasLookup(const QString &field) const
{
    return !m_definition.head(field).text(u"onexitfunc").isEmpty();
}

bool BillLines::lookUp(const QString &field, const QString &typed)
{
    if (!hasLookup(field))
        return true;
    if (!m_schemes.contains(field))
        m_schemes.insert(field, schemeOf(m_session.database(), m_definition.head(field).text(u"onexitfunc")));
    const Scheme &scheme = m_schemes[field];
    const Rows found = find(field, scheme, typed);
    if (found.isEmpty())
        throw FieldRefused(field, u"没有此商品"_s);

    std::optional<Values> chosen;
    if (found.count() > 1)
        chosen = m_counter.choose({ scheme, found, typed });
    else if (const Rows::Row only = found.first();
             found.has(u"CurrentState") && only.text(u"CurrentState") != u"合格"_s)
        throw Withdrawn(u"此商品已经被锁定,不能销售,请联系质管部处理!"_s);
    else
        chosen = only.values();
    if (!chosen) {
        m_rows.cancel();
        return false;
    }
    const bool isPrescribed = !m_head.row().text(u"chfdjbh").isEmpty();
    if (chosen->value(u"isno_pchfxs").toString().trimmed() == u"是"_s && !isPrescribed) {
        const QString rule = u"此处方药必须凭医师处方购买,并请执业药师审核通过方能销售!"_s;
        if (m_settings.blocksPrescription)
            throw Withdrawn(rule);
        m_counter.warn(rule);
    }
    take(*chosen, field.compare(u"spbh"_s, Qt::CaseInsensitive) == 0);
    return true;
}

Rows BillLines::find(const QString &field, const Scheme &scheme, const QString &typed)
{
    if (m_session.setting(u"零售控制"_s, u"零售收款选择商品方式"_s) != u"检索方案"_s) {
        Values inputs = m_head.inputs();
        inputs.set({ { u"SelectItem"_s, field }, { u"InputParam"_s, typed }, { u"spid"_s, m_rows.text(u"spid") } });
        return m_session.database().callDeclared(u"SPRetail_SelectInfo"_s, inputs);
    }
    if (scheme.statement.isEmpty())
        throw Refused(u"检索方案没有找到！请定义检索方案"_s + scheme.code);
    return StatementValues(m_session)
        .withFields(u"mx"_s, [this](const QString &column) { return m_rows.text(column); })
        .withFields(u"hz"_s, [this](const QString &column) { return m_head.row().text(column); })
        .with(u"spid"_s, m_rows.text(u"spid"))
        .otherwise(typed)
        .run(scheme.statement);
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
    const double price = found.value(priceColumn()).toDouble();
    m_rows.set({ { u"dj"_s, price }, { u"sshje"_s, rounded(price * m_rows.number(u"shl")) } });
}

void BillLines::add(const QList<Values> &goods, const Values &also)
{
    store();
    const QString before = keptLines();
    QString name;
    try {
        for (const Values &each : goods) {
            name = each.value(u"spmch").toString().trimmed();
            start();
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

QString BillLines::priceColumn() const
{
    const Buyer &buyer = m_head.buyer();
    if (!buyer.isMember() || !m_rows.isYes(u"is_hysp"))
        return u"lshj"_s;
    const QString ofLevel = buyer.level.section(u'@', 1, 1).trimmed();
    const bool hasLevels = m_session.isOn(u"零售控制"_s, u"启用会员等级对应等级会员价"_s);
    return hasLevels && !ofLevel.isEmpty() && m_rows.has(ofLevel) ? ofLevel : u"huiytj"_s;
}

void BillLines::priceForMember()
{
    m_rows.eachRow([this] {
        const int kind = m_rows.integer(u"youxj");
        const bool isFixed
            = (kind >= BuyAndGet && kind <= EverySecondHalf) || (kind >= MemberLimit && kind <= SpecialPrice);
        if (isFixed)
            return;
        m_rows.edit();
        if (m_head.buyer().rate == 100)
            m_rows.set(u"dj", m_rows.number(priceColumn()));
        m_rows.post();
    });
    showChanges();
}
