#include "client/retail/bill/BillLines.h"

#include "client/definitions/Definition.h"
#include "client/promotions/kinds/PromotionKind.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/bill/SoldBill.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/GoodsNote.h"
#include "client/shell/LowestRate.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/data/Tax.h"

#include <ranges>

using namespace Qt::StringLiterals;

BillLines::BillLines(Session &session, const RetailProfile &profile, const TillSettings &settings,
    const Definition &definition, BillHead &head, Counter &counter)
    : m_session(session)
    , m_settings(settings)
    , m_definition(definition)
    , m_head(head)
    , m_counter(counter)
    , m_rows(session.database())
    , m_terms(session, profile)
{
    m_rows.setTarget(u"tmp_pos_mxls"_s);
    m_rows.setBuffered(true); // write() does it, with all lines that have changed
    m_rows.onNewRow = [this] { giveDefaults(); };
    m_rows.beforePost = [this] {
        try {
            storeLine();
        } catch (const Withdrawn &) {
            m_rows.cancel();
            throw;
        }
    };
    m_rows.afterPost = [this] {
        if (!m_isAdding)
            show();
    };
}

static Query linesOf(const QString &serial)
{
    return { u"select * from tmp_pos_mxls where lshh = :lshh order by plh, RowID"_s, { { u"lshh"_s, serial } } };
}

void BillLines::open()
{
    const Query lines = linesOf(m_head.serial());
    open(m_session.database().run(lines.sql, lines.values));
}

void BillLines::open(const Rows &read)
{
    m_written = read;
    m_seen = {};
    m_rows.open(linesOf(m_head.serial()), read);
    m_lostAnswers = m_session.database().lostAnswers();
    m_terms.begin();
}

// --- the line under way ---

void BillLines::start()
{
    store();
    if (!m_isAdding)
        beginIfEmpty();
    m_rows.append();
}

void BillLines::beginIfEmpty()
{
    if (!m_rows.isEmpty())
        return;
    m_told.clear(); // another customer, maybe
    m_declined.clear();
    m_seen = {};
    m_onPrescription.clear();
    m_terms.begin();
}

void BillLines::store()
{
    m_rows.settle(); // with what still stands in a field or cell
}

// While a line is being made the others show what they did.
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
    line.set({ { u"youxj"_s, 0 }, { u"lshh"_s, m_head.serial() }, { u"plh"_s, last + 1 },
        { u"sktid"_s, m_settings.tillId }, { u"yishj"_s, u"否"_s }, { u"shl"_s, 1 }, { u"dj"_s, 0 }, { u"lshj"_s, 0 },
        { u"je"_s, 0 }, { u"sshje"_s, 0 }, { u"ysje"_s, 0 }, { u"koul"_s, 100 }, { u"zhengdankoul"_s, 100 },
        { u"chbdj"_s, 0 }, { u"xshyid"_s, m_head.sellerId() }, { u"xshy"_s, m_head.sellerName() } });
    m_rows.set(line);
}

void BillLines::remove()
{
    const bool isNew = m_rows.state() == Dataset::State::Insert;
    if (isNew)
        logGone({ m_rows.values() });
    m_rows.cancel();
    if (isNew || m_rows.isEmpty())
        return;
    OnCounter goods = this->goods();
    const bool hadHerbs = hasHerbs();
    const QString article = m_rows.text(u"spid");
    m_declined.remove(article);
    const qsizetype item = goods.rows.indexOf(m_rows.currentRow());
    if (item >= 0)
        goods.items[item].pieces = 0;
    else // a gift may go by itself
        goods.changes += gone(m_rows.currentRow());
    price(goods);
    write(goods);
    for (const Priced &gift : std::as_const(goods.bill.gifts))
        if (item < 0 && goods.items[gift.item].article == article)
            m_declined[article] = gift.pieces;
    const std::optional<double> doctorRate = m_head.buyer().doctorRate;
    m_head.freePrescription();
    if (m_head.buyer().doctorRate != doctorRate) // he has gone with his prescription
        priceAnew();
    if (hadHerbs && m_head.copies() > 1 && !hasHerbs()) { // the doses were theirs
        m_head.row().set(u"copys", 1);
        m_head.store();
    }
}

void BillLines::removeAll()
{
    m_rows.cancel();
    const Query clear{ u"delete from tmp_pos_mxls where lshh = :lshh"_s, { { u"lshh"_s, m_head.serial() } } };
    m_written = m_session.database().runTogether({ clear, linesOf(m_head.serial()) }).last();
    m_rows.follow(m_written);
    m_head.freePrescription();
}

QList<Values> BillLines::goodsLeaving() const
{
    QList<Values> goods;
    for (int row = 0; row < m_rows.count(); ++row) {
        goods += Values();
        for (const QString &column : { u"spmch"_s, u"shl"_s, u"sshje"_s })
            goods.last().set(column, m_rows.valueAt(row, column));
    }
    return goods;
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

void BillLines::storeLine()
{
    const QString article = m_rows.text(u"spid");
    if (article.isEmpty())
        return m_rows.cancel();
    if (m_rows.integer(u"youxj") == Gift)
        throw Withdrawn(u"赠品不能修改,只能删除后重新设置赠品!"_s);
    checkCopies();
    checkQuantity(m_rows.currentRow());
    if (m_rows.number(u"dj") < 0)
        throw FieldRefused(u"dj"_s, u"单价不能为负数,请重新填写"_s);

    OnCounter goods = this->goods();
    price(goods, { article });
    say(goods, { article });
    checkPrice(goods);
    if (m_rows.text(u"msfx_TraceCode").count(u',') > std::max(std::ceil(m_rows.number(u"shl")), 1.0)) {
        m_rows.set(u"msfx_TraceCode", QString()); // nobody knows which pack was put back
        m_counter.hint(u"数量减少，请重新扫描追溯码"_s);
    }
    if (m_isAdding)
        return;
    checkReturns(goods, { article });
    checkDiscounts(goods);
    const auto store = [&] { write(goods, { article }, [this] { checkCost(m_written, m_rows.integer(u"plh")); }); };
    try {
        if (m_settings.blocksBelowCost)
            m_session.database().transaction(store);
        else
            store();
    } catch (...) {
        if (m_rows.state() == Dataset::State::Insert)
            m_counter.showAhead(totals()); // without it again
        throw;
    }
    bool isDiscounted = false;
    for (const Rows::Row line : std::as_const(m_written))
        isDiscounted = isDiscounted || line.number(u"zhengdankoul") < 100;
    if (isDiscounted && m_rows.state() == Dataset::State::Insert)
        m_counter.hint(u"整单折扣不包括后来录入的商品，要一起打折请再按 F7"_s);
}

double BillLines::inBill(int row) const
{
    double pieces = 0;
    for (int other = 0; other < m_rows.count(); ++other)
        if (m_rows.textAt(other, u"spid") == m_rows.textAt(row, u"spid"))
            pieces += m_rows.valueAt(other, u"shl").toDouble();
    return pieces;
}

bool BillLines::hasHerbs() const
{
    for (int row = 0; row < m_rows.count(); ++row)
        if (isHerb(row))
            return true;
    return false;
}

// A prescription for several doses is entered for all of them at once. What is bought beside its herbs is no part of
// it.
void BillLines::checkCopies()
{
    const double copies = m_head.copies(), quantity = m_rows.number(u"shl");
    const bool isWeighed = isHerb(m_rows.currentRow());
    if (copies <= 1 || (!isWeighed && hasHerbs()))
        return;
    m_counter.hint(u"购买份数:%1份"_s.arg(formatted(copies)));
    const int decimals = isWeighed ? 2 : 0; // as in doses_fit
    const auto isWhole
        = [&](double pieces) { return rounded(rounded(pieces / copies, decimals) * copies) == rounded(pieces); };
    if (!isWhole(quantity) && !isWhole(inBill(m_rows.currentRow()))) // an offer or a batch may have split them
        throw FieldRefused(u"shl"_s,
            u"购买数量填写有误,请注意填写购买数量应是: 购买数量 =  单份数量 * %1份!"_s.arg(formatted(copies)));
    m_counter.warn(u"请注意单份数量是 %1，共 %2 份!"_s.arg(formatted(quantity / copies), formatted(copies)));
}

// A number that is too large can be typed anew. One piece more can't become less: without it the next one is scanned.
void BillLines::refuseQuantity(const QString &text) const
{
    if (m_rows.state() == Dataset::State::Insert && m_rows.number(u"shl") <= 1 && !m_rows.isYes(u"is_xuanpihao"))
        throw Withdrawn(text + u"\n这一件没有录入单据"_s);
    throw FieldRefused(u"shl"_s, text);
}

void BillLines::checkQuantity(int row)
{
    const double quantity = m_rows.valueAt(row, u"shl").toDouble(),
                 most = m_rows.valueAt(row, u"MaxSaleVolume").toDouble();
    if (quantity == 0)
        throw FieldRefused(u"shl"_s, u"数量不能为零，请重新填写"_s);
    if (quantity != rounded(quantity))
        throw FieldRefused(u"shl"_s, u"数量 %1 最多两位小数，请重新填写"_s.arg(quantity));
    const auto isWhole = [](double pieces) { return pieces == std::floor(pieces); };
    if (!isWhole(quantity) && !isWhole(rounded(inBill(row))) // an offer or a batch may have split them
        && !isSoldInParts(row))
        throw FieldRefused(u"shl"_s, u"%1 不拆零销售，数量必须是整数，请重新填写"_s.arg(m_rows.textAt(row, u"spmch")));
    if (quantity > m_settings.maxQuantity)
        throw FieldRefused(
            u"shl"_s, u"销售数量不能超过最大数量保护值:%1   请重新填写"_s.arg(formatted(m_settings.maxQuantity)));
    if (most > 0 && inBill(row) > most)
        refuseQuantity(u"销售数量不能超过管制特殊药品最大允许销售数量:%1   请重新填写"_s.arg(formatted(most)));
    if (!m_head.row().text(u"chfdjbh").isEmpty())
        checkPrescription(row);
}

void BillLines::checkPrice(const OnCounter &goods)
{
    const qsizetype item = goods.rows.indexOf(m_rows.currentRow());
    const Priced line = *std::ranges::find(goods.bill.lines, item, &Priced::item);
    if (line.price > m_settings.maxPrice)
        throw FieldRefused(
            u"dj"_s, u"销售单价不能超过最大单价保护值:%1  请重新填写"_s.arg(formatted(m_settings.maxPrice)));
    if (line.pieces < 0 && goods.items[item].price > line.listPrice)
        throw FieldRefused(u"dj"_s, u"退货单价不能高于零售价 %1 元，请重新填写"_s.arg(formatted(line.listPrice)));
    const bool isOffered = promotionKind(line.kind).mayBeFree;
    const auto explains = [&](const Priced &each) { // others of it are paid, or bring nothing in exchange
        return (each.price > 0) == (each.pieces > 0) && goods.items[each.item].article == m_rows.text(u"spid");
    };
    const bool isExplained = line.kind != Gift && std::ranges::any_of(goods.bill.lines, explains);
    if (line.price == 0 && line.pieces > 0 && !(isOffered && m_rows.state() != Dataset::State::Insert) && !isExplained
        && !m_counter.ask(u"单价为零请问此商品是/否赠品?"_s))
        throw Withdrawn(u"单价不能为零,请重新填写"_s); // what nobody has typed costs something again without its reason
    if (rounded(line.listPrice * line.pieces) == 0 || !m_rows.value(u"shlv").isValid())
        throw FieldRefused(u"dj"_s, u"过程：保存前金额计算有问题！，数量和单价填写有误请仔细检查更正"_s);
    m_counter.show(u"单价", formatted(line.price));
}

// Of the first line that costs no more than the shop has paid. A reward may, like any present.
void BillLines::checkCost(const Rows &lines, int number)
{
    for (const Rows::Row line : lines) {
        const double price = line.number(u"dj"), cost = taxedCost(line.number(u"chbdj"), line.number(u"shlv"));
        if (price == 0 || price > cost || promotionKind(line.integer(u"youxj")).isReward
            || (number != 0 && line.integer(u"plh") != number))
            continue;
        const QString text = u"零售价不能低于成本价%1,%2!\n%3"_s.arg(
            m_settings.showsCost ? u":%1元"_s.arg(formatted(cost)) : QString(),
            m_settings.blocksBelowCost ? u"已拦截"_s : u"只提示不拦截"_s, nameOf(line.values()));
        if (m_settings.blocksBelowCost && line.isYes(u"is_tjsp"))
            throw FieldRefused(u"dj"_s, text);
        if (m_settings.blocksBelowCost)
            throw Withdrawn(text);
        if (m_settings.warnsBelowCost)
            m_counter.warn(text);
        return;
    }
}

// The shop may have changed it since it was scanned.
double BillLines::listPrice()
{
    m_terms.know(goods().articles(), m_head.buyer());
    return m_terms.terms().articles.value(m_rows.text(u"spid")).listPrice;
}

// What nobody allows can be typed anew in a new line. One that is there already stays as it was.
void BillLines::refuse(const QString &field, const QString &text) const
{
    if (m_rows.state() == Dataset::State::Insert)
        throw FieldRefused(field, text);
    throw Withdrawn(text);
}

// However they came here: typed, pasted, multiplied. Their number is known now, and nothing else stands against them.
void BillLines::checkReturns(const OnCounter &goods, const QSet<QString> &asked)
{
    Returned back;
    QList<Values> lines;
    double money = 0;
    for (const Priced &line : goods.bill.lines) {
        const QString article = goods.items[line.item].article;
        if (line.pieces >= 0 || !asked.contains(article))
            continue;
        Returned::Goods &same = back.goods[article];
        same.pieces -= line.pieces;
        same.price = std::max(same.price, line.price);
        lines += Values{ { u"spmch"_s, m_rows.textAt(goods.rows[line.item], u"spmch") }, { u"shl"_s, -line.pieces } };
        money -= line.worth();
    }
    back.text = u"退货 %1 元: %2"_s.arg(asMoney(money), goodsNote(lines));
    if (!back.goods.isEmpty() && !m_counter.mayReturn(back))
        refuse(u"shl"_s, noReturn);
}

// What somebody allows is what she has read: so many pieces of an article at such a price. For more of them, or cheaper
// ones, she is asked again. Whoever has made a price, at this till, on a slip or on a bill put aside, has allowed it to
// all who may not make one themselves.
void BillLines::checkDiscounts(const OnCounter &goods)
{
    constexpr double cent = 0.01; // may come from rounding
    const double lowest = lowestRate(m_session) / 100;
    const bool mayPrice = m_counter.mayDo(u"20001"_s) || m_counter.mayDo(u"20011"_s),
               mayDiscountBill = mayPrice || m_counter.mayDo(u"20002"_s);
    const auto below = [&](double listed, double paid, double rate) { // of what she may ask for by herself
        const bool isHers = rate < 100 ? mayDiscountBill : mayPrice;
        const double money = rounded(rounded(listed * (isHers ? lowest : 1)) - paid);
        return listed > 0 && money > cent ? money : 0;
    };
    QMap<QString, QMap<double, double>> read; // pieces by article and price
    for (const Rows::Row line : m_written)
        if (const double pieces = line.number(u"shl"); line.isYes(u"is_gaijia")
            && below(line.number(u"lshj") * pieces, line.number(u"sshje"), line.number(u"zhengdankoul")) > 0)
            read[line.text(u"spid")][line.number(u"dj")] += pieces;
    double money = 0;
    QStringList cheap;
    for (const Priced &line : goods.bill.lines) {
        const double less
            = line.isMade ? below(line.listPrice * line.pieces, line.worth(), goods.items[line.item].rate) : 0;
        if (less == 0)
            continue;
        QMap<double, double> &known = read[goods.items[line.item].article];
        double rest = line.pieces;
        for (auto each = known.upperBound(line.price + cent / line.pieces); each != known.begin();) {
            --each;
            const double part = std::min(rest, *each);
            *each -= part;
            rest -= part;
        }
        if (rounded(rest) == 0)
            continue;
        money += less;
        cheap += u"%1 %2 只收 %3 元"_s.arg(
            m_rows.textAt(goods.rows[line.item], u"spmch"), formatted(line.pieces), asMoney(line.worth()));
    }
    const QString limit = mayPrice ? u"设定折扣"_s : u"零售价"_s;
    if (!cheap.isEmpty()
        && !m_counter.allowsDiscount(u"折扣低于%1 %2 元: %3"_s.arg(limit, asMoney(money), cheap.join(u'、'))))
        refuse(u"dj"_s,
            mayPrice ? u"折扣低于设定折扣,不准修改单价!"_s
                     : u"这个低价只准许了原来的数量。要多卖请按原价另录一行，或请有权限的人授权"_s);
}

// It stays until a card is shown or it is changed again. Schemes that don't leave the price to the cashier say so. The
// list price is no price of hers, but for what comes back: that brings less by itself.
void BillLines::takePrice(double price) { takePrice(price, listPrice()); }

void BillLines::takePrice(double price, double listed)
{
    if (price < 0)
        throw FieldRefused(u"dj"_s, u"单价不能为负数,请重新填写"_s);
    const int kind = m_rows.integer(u"youxj");
    if (isFixed(kind))
        throw FieldRefused(u"dj"_s, u"此商品的价格由“%1”决定，不能修改单价或打折"_s.arg(m_rows.text(u"cxtype")));
    const bool isKept = promotionKind(kind).mayBeChanged ? m_counter.ask(u"确定要修改促销价吗？"_s)
                                                         : price != listed || m_rows.number(u"shl") < 0;
    m_rows.set({ { u"is_gaijia"_s, isKept ? u"是"_s : u"否"_s }, { u"zhengdankoul"_s, 100 } });
}

void BillLines::takeBack(const QString &field)
{
    if (m_rows.state() != Dataset::State::Insert)
        return m_rows.cancel();
    if (field == u"shl")
        m_rows.set(u"shl", 1);
    if (field != u"dj" || m_rows.text(u"spid").isEmpty())
        return;
    m_rows.set(u"is_gaijia", u"否"_s);
    takeUsualPrice();
}

void BillLines::discount(double price)
{
    if (m_rows.integer(u"youxj") == Gift)
        throw Refused(u"赠品不能修改,只能删除后重新设置赠品!"_s);
    const double listed = listPrice(), pieces = std::abs(m_rows.number(u"shl"));
    if (rounded(price * pieces) > rounded(listed * pieces))
        throw Refused(u"打折后的单价不能高于零售价 %1 元，请重新填写"_s.arg(formatted(listed)));
    if (rounded(price, 4) == rounded(m_rows.number(u"dj"), 4)) // as shown: it still hangs on card and offers
        return;
    takePrice(price, listed);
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
    if (percent < 0 || percent > 100)
        throw Refused(u"折扣必须在 0 到 100 之间，例如打八五折填写 85"_s);
    dropUnfinished();
    OnCounter goods = goodsAt(percent);
    goods.isTold = true;
    price(goods);
    checkDiscounts(goods);
    try {
        m_session.database().transaction([&] { write(goods, {}, [this] { checkCost(m_written); }); });
    } catch (const Refused &) {
        m_rows.refresh(); // as they were
        throw;
    }
}

double BillLines::discounted(double percent)
{
    OnCounter goods = goodsAt(percent);
    price(goods);
    return goods.bill.worth();
}

double BillLines::rateFor(double amount)
{
    if (const double most = discounted(100); amount < 0 || amount > most)
        throw Refused(u"实收金额必须在 0 到 %1 元之间，请重新填写"_s.arg(asMoney(most)));
    double least = 0, rate = 100;
    while (rate - least > 0.00005) {
        const double middle = (least + rate) / 2;
        (discounted(middle) < amount ? least : rate) = middle;
    }
    return rounded(rate, 4);
}

void BillLines::setCopies(double copies)
{
    const double before = m_head.copies();
    Values bill = m_head.inputs();
    bill.set({ { u"copys"_s, copies }, { u"oldcopys"_s, before } });
    const QList<Rows> answers = m_session.database().runTogether({
        linesToKeep(),
        { uR"(select from SBP_ls_rq_copys(lshh => :lshh, djlx => :djlx, djbs => :djbs, ktid => :ktid, fdbs => :fdbs,
                                          mkbh => :mkbh, copys => :copys, oldcopys => :oldcopys))"_s,
            bill },
        { u"select * from tmp_pos_mast where lshh = :lshh"_s, bill },
        linesOf(m_head.serial()),
    });
    const QString lines = answers.first().first().text(u"lines");
    m_head.row().follow(answers[2]);
    m_rows.follow(answers[3]);
    try {
        OnCounter goods = this->goods();
        for (const int row : std::as_const(goods.rows))
            checkQuantity(row);
        price(goods, goods.articles());
        checkReturns(goods, goods.articles());
        checkDiscounts(goods);
        write(goods, goods.articles());
        say(goods, goods.articles());
    } catch (const Refused &) {
        m_head.row().set(u"copys", before);
        m_head.row().post();
        putBack(lines);
        throw;
    }
}

QString BillLines::traceCodes() const
{
    QString codes;
    for (int row = 0; row < m_rows.count(); ++row)
        codes += m_rows.textAt(row, u"msfx_TraceCode");
    return codes;
}

// --- prices of another day, or for somebody else ---

void BillLines::heedCard(bool counts, bool alsoTyped, bool says)
{
    OnCounter goods = alsoTyped ? goodsAt(100) : this->goods();
    for (Item &item : goods.items)
        item.ignoresCard = !counts;
    goods.isTold = counts && !says; // until the next card is there
    if (goods.isTold && m_seen.isEmpty())
        m_seen = m_written;
    writeAnew(goods, says);
}

bool BillLines::hasLines(bool ignoringCard) const
{
    const OnCounter goods = this->goods();
    return std::ranges::find(goods.items, ignoringCard, &Item::ignoresCard) != goods.items.end();
}

void BillLines::priceAnew(bool alsoTyped)
{
    dropUnfinished();
    OnCounter goods = alsoTyped ? goodsAt(100) : this->goods();
    goods.isTold = alsoTyped;
    writeAnew(goods);
}

QStringList BillLines::typedPrices() const
{
    const OnCounter goods = this->goods();
    QStringList names;
    for (qsizetype i = 0; i < goods.items.size(); ++i)
        if (goods.items[i].price > 0)
            names += m_rows.textAt(goods.rows[i], u"spmch");
    names.removeDuplicates();
    return names;
}

void BillLines::writeAnew(OnCounter &goods, bool says)
{
    price(goods);
    write(goods);
    if (says)
        say(goods, goods.articles());
}

void BillLines::welcomeBack()
{
    const QList<Rows> answers = m_session.database().runTogether({ linesOf(m_head.serial()),
        { uR"(
            select l.plh, state, concat_ws(' ', l.spbh, l.spmch) as name
            from tmp_pos_mxls l join spkfk g using (spid)
            cross join lateral (select case when g.beactive = '否' then '已停用' else till_state(l.spid) end as state) s
            where l.lshh = :lshh and (state <> '合格'
                or (g.isno_pchfxs = '是' and :blocks = '是' and not is_prescribed(:number, l.spid, 0))))"_s,
            { { u"lshh"_s, m_head.serial() }, { u"number"_s, m_head.row().text(u"chfdjbh") },
                { u"blocks"_s, m_settings.blocksPrescription ? u"是"_s : u"否"_s } } } });
    open(answers.first());
    const Totals before = totals();
    OnCounter goods = this->goods();
    goods.isKept = true;
    for (int row = 0; row < m_rows.count(); ++row) // one that the customer has left stays away
        if (isGiven(row))
            goods.changed += m_rows.textAt(row, u"spid");
    for (const Rows::Row line : answers.last())
        for (qsizetype i = 0; i < goods.rows.size(); ++i)
            if (m_rows.valueAt(goods.rows[i], u"plh").toInt() == line.integer(u"plh")) {
                const QString state = line.text(u"state");
                leaveOut(goods, i, state == u"合格" ? onPrescription + line.text(u"name") : state);
            }
    price(goods);
    write(goods);
    say(goods, goods.articles());
    const bool isWhole = std::ranges::all_of(goods.items, &Item::pieces); // else that was told
    if (const QString change = changeSince(before); isWhole && !change.isEmpty())
        m_counter.warn(change);
}

void BillLines::settlePrices()
{
    const Totals before = totals();
    OnCounter goods = this->goods();
    goods.isTold = true;
    const auto gifts = [&goods](const BillPrice &bill) {
        QMap<QString, double> gifts;
        for (const Priced &gift : bill.gifts)
            gifts[goods.items[gift.item].article] = gift.pieces;
        return gifts;
    };
    const QMap<QString, double> offered
        = gifts(priceOf(goods.items, m_terms.hasChanged() ? m_terms.before() : m_terms.terms()));
    m_terms.forget();
    m_terms.know(goods.articles(), m_head.buyer());
    m_terms.settle(); // changeSince() tells
    goods.bill = priceOf(goods.items, m_terms.terms());
    const QMap<QString, double> given = gifts(goods.bill);
    for (const QString &article : goods.articles()) // a gift that the customer doesn't want stays away
        if (offered.value(article) != given.value(article))
            goods.changed += article;
    checkReturns(goods, goods.articles()); // they may bring more since something else has left the bill
    const bool isRefused
        = std::ranges::any_of(goods.bill.tariffs, [](const Tariff &each) { return !each.refusal.isEmpty(); });
    if (isRefused || !changes(goods).isEmpty()) {
        if (isAsPaidByPhone(m_session, m_head.serial())) // what was paid is what it costs, also when it comes back
            return;
        price(goods);
        write(goods);
    }
    m_session.database().runAside(
        { u"update tmp_pos_mast set cuxiao = cast(nullif(:terms, '') as jsonb) where lshh = :lshh"_s,
            { { u"terms"_s, m_terms.kept(goods.bill) }, { u"lshh"_s, m_head.serial() } } });
    if (const QString change = changeSince(before); !change.isEmpty())
        throw Refused(change);
}

void BillLines::followShop()
{
    m_terms.know(goods().articles(), m_head.buyer());
    if (m_terms.hasChanged())
        settlePrices();
}

QString BillLines::changeSince(const Totals &before) const
{
    const Totals now = totals();
    if (now.paid != before.paid)
        return u"价格有变化，本单原为 %1 元，现为 %2 元，请核对后再收款"_s.arg(asMoney(before.paid), asMoney(now.paid));
    if (now.quantity != before.quantity) // the customer may have a gift in his bag
        return u"赠品有变化，本单原有 %1 件商品，现有 %2 件，请核对后再收款"_s.arg(
            formatted(before.quantity), formatted(now.quantity));
    return {};
}
