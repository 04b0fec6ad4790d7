#include "client/retail/bill/BillLines.h"

#include "client/definitions/Definition.h"
#include "client/definitions/LookUp.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/bill/RetailProfile.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/Session.h"
#include "platform/data/Rounding.h"

#include <QRegularExpression>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

// Finding goods and batches.

bool BillLines::chooseBatch() { return lookUp(u"pihao"_s, u"%"_s); }

bool BillLines::hasLookup(const QString &field) const
{
    return !m_definition.head(field).text(u"onexitfunc").isEmpty();
}

bool BillLines::isOnPrescription(const QString &article)
{
    if (!m_onPrescription.contains(article)) { // it has come with another bill, as others may have
        for (int row = 0; row < m_rows.count(); ++row)
            m_onPrescription[m_rows.textAt(row, u"spid")] = false;
        for (const Rows goods
             = m_session.database().run(u"select spid from spkfk where isno_pchfxs = '是' and (spid = "
                                        ":spid or spid in (select spid from tmp_pos_mxls where lshh = :lshh))"_s,
                 { { u"spid"_s, article }, { u"lshh"_s, m_head.serial() } });
             const Rows::Row each : goods)
            m_onPrescription[each.text(u"spid")] = true;
    }
    return m_onPrescription.value(article);
}

bool BillLines::isHerb(int row) const { return m_rows.textAt(row, u"gsp_yshshx") == u"中药"; }

bool BillLines::isSoldInParts(int row)
{
    return isHerb(row)
        || m_session.database()
               .run(u"select sold_in_parts(:spid)"_s, { { u"spid"_s, m_rows.textAt(row, u"spid") } })
               .first()
               .value(0)
               .toBool();
}

// Nobody sells more than a prescription names.
void BillLines::checkPrescription(int row)
{
    const QString article = m_rows.textAt(row, u"spid"), number = m_head.row().text(u"chfdjbh");
    if (!m_head.blocksOthers() || !isOnPrescription(article) || m_head.isPrescribed(article, inBill(row)))
        return;
    const QString name
        = nameOf({ { u"spbh"_s, m_rows.textAt(row, u"spbh") }, { u"spmch"_s, m_rows.textAt(row, u"spmch") } });
    refuseQuantity(
        (m_head.isPrescribed(article, 0) ? u"处方单 %1 没有开这么多："_s.arg(number) : onPrescription) + name);
}

// With goods on the bill the cashier may believe that she is at the checkout already. No whole code is money, nor is
// the brand with which a name begins.
bool BillLines::isMoney(const QString &typed, const Values &found)
{
    static const QRegularExpression sum(u"^[1-9][0-9]{0,3}$"_s);
    return m_definition.type() != slipProfile.type && totals().count > 0 && sum.match(typed).hasMatch()
        && !found.value(u"spbh").toString().endsWith(typed) && !found.value(u"spmch").toString().startsWith(typed)
        && m_session.database().run(u"select from unnest(goods_of_code(:typed))"_s, { { u"typed"_s, typed } }).isEmpty()
        && !m_counter.ask(u"没有编号为 %1 的商品，要录入 %2 吗？\n如果 %1 是顾客付的钱，请取消，再按 F12 收款。"_s.arg(
            typed, nameOf(found)));
}

bool BillLines::lookUp(const QString &field, const QString &typed)
{
    const bool isBatch = field.compare(u"pihao"_s, Qt::CaseInsensitive) == 0;
    if (!hasLookup(field) || (isBatch && typed.isEmpty() && getsBatch(field)))
        return true;
    return takeFound(field, typed, find(field, typed));
}

bool BillLines::takeFound(const QString &field, const QString &typed, const Found &goods)
{
    const bool isBatch = field.compare(u"pihao"_s, Qt::CaseInsensitive) == 0;
    const bool isGoods = field.compare(u"spbh"_s, Qt::CaseInsensitive) == 0;
    const auto withdraw = [this](const QString &text, const QString &name) {
        m_rows.cancel();
        throw Withdrawn(text + name);
    };
    const auto &[scheme, found] = goods;
    if (found.isEmpty() && isBatch && typed.isEmpty())
        withdraw(u"没有此商品："_s, nameOf({}));
    if (found.isEmpty())
        throw FieldRefused(field, u"没有此商品："_s + (typed.isEmpty() ? m_rows.text(u"spbh") : typed));

    std::optional<Values> chosen;
    if (found.count() > 1)
        chosen = m_counter.choose({ scheme, found, typed });
    else if (const Rows::Row only = found.first();
             found.has(u"CurrentState") && only.text(u"CurrentState") != u"合格"_s)
        withdraw(lockedGoods + u'\n', nameOf(only.values()) + u'\n' + only.text(u"CurrentState"));
    else if (!isGoods || !isMoney(typed, only.values()))
        chosen = only.values();
    if (!chosen) {
        m_rows.cancel();
        return false;
    }
    const bool needsPrescription = chosen->value(u"isno_pchfxs").toString().trimmed() == u"是"_s;
    if (chosen->contains(u"isno_pchfxs") && !isBatch)
        m_onPrescription[chosen->value(u"spid").toString()] = needsPrescription;
    if (needsPrescription && !m_head.isPrescribed(chosen->value(u"spid").toString(), 0)) {
        if (m_head.blocksOthers())
            withdraw(onPrescription, nameOf(*chosen));
        m_counter.warn(prescribedOnly + nameOf(*chosen));
    }
    take(*chosen, isGoods);
    if (isBatch && typed == u"%" && found.count() == 1)
        m_counter.hint(u"只有这一个批号可以销售"_s);
    if (isBatch)
        m_rows.set(u"is_xuanpihao", !typed.isEmpty() || found.count() > 1 ? u"是"_s : u"否"_s);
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

Scheme BillLines::listOf(const QString &field) const
{
    return schemeOf(m_session.database(), m_definition.head(field).text(u"onexitfunc"));
}

// Its first batch, when it is written. Only a list of the shop's own may take another one.
bool BillLines::getsBatch(const QString &field) const
{
    return asksFunction() || listOf(field).statement.contains(u"SPRetail_SelectInfo"_s, Qt::CaseInsensitive);
}

LookUp BillLines::wanted(const QString &field, const QString &typed) const
{
    return { .hook = m_definition.head(field).text(u"onexitfunc"),
        .typed = typed,
        .head = textOf(m_head.row()),
        .line = textOf(m_rows),
        .faulty = u"选择货位方案号时sql语句出错"_s };
}

Found BillLines::find(const QString &field, const QString &typed)
{
    const Scheme list = listOf(field);
    const bool isUsual = list.statement.contains(u"SPRetail_SelectInfo"_s, Qt::CaseInsensitive);
    if (!asksFunction() && isUsual && field.compare(u"spbh"_s, Qt::CaseInsensitive) == 0) {
        m_terms.know({}, m_head.buyer()); // or what comes now would be forgotten
        const QList<Rows> answers = m_session.database().runTogether(
            { asked(m_session, list, wanted(field, typed)), m_terms.offersOf(typed, m_head.buyer()) });
        m_terms.hear(answers.last());
        return { list, answers.first() };
    }
    if (!asksFunction())
        return ::lookUp(m_session, list, wanted(field, typed));
    Values inputs = m_head.inputs();
    inputs.set({ { u"SelectItem"_s, field }, { u"InputParam"_s, typed == u"%" ? QString() : typed },
        { u"spid"_s, m_rows.text(u"spid") } });
    return { list, m_session.database().callDeclared(u"SPRetail_SelectInfo"_s, inputs) };
}

QList<Found> BillLines::findGoods(const QStringList &codes)
{
    const QString field = u"spbh"_s;
    QList<Found> found;
    QList<LookUp> all;
    for (const QString &code : codes)
        if (asksFunction())
            found += find(field, code);
        else
            all += wanted(field, code);
    return all.isEmpty() ? found : lookUpAll(m_session, listOf(field), all);
}

void BillLines::take(const Values &found, bool isGoods)
{
    Values known;
    for (const Values::Value &each : found)
        if (each.value.isValid())
            known.set(each.name, each.value);
    m_rows.set(known);
    if (isGoods)
        takeUsualPrice();
}

void BillLines::takeUsualPrice()
{
    const QString article = m_rows.text(u"spid");
    m_terms.know({ article }, m_head.buyer());
    const double price = usualPrice(m_terms.terms().articles.value(article), m_head.buyer());
    m_rows.set({ { u"dj"_s, price }, { u"sshje"_s, rounded(price * m_rows.number(u"shl")) } });
}

static bool has(const Rows &found, const Values &article)
{
    const QString id = article.value(u"spid").toString(), code = article.value(u"spbh").toString().trimmed();
    for (const Rows::Row goods : found)
        if (goods.text(u"spbh") == code && (id.isEmpty() || goods.text(u"spid") == id))
            return true;
    return false;
}

void BillLines::add(const QList<Values> &goods, const Values &also)
{
    store();
    m_head.check(); // no article's fault
    const Query kept = linesToKeep();
    const QString before = m_session.database().run(kept.sql, kept.values).first().text(u"lines");
    QString name;
    try {
        const QScopedValueRollback adding(m_isAdding, true);
        QStringList codes;
        for (const Values &each : goods)
            codes += each.value(u"spbh").toString().trimmed();
        const QList<Found> found = findGoods(codes);
        QSet<QString> articles;
        QList<int> numbers;
        QSet<int> free; // of these
        for (const Found &each : found)
            if (each.rows.count() == 1)
                articles += each.rows.first().text(u"spid");
        beginIfEmpty();
        m_terms.know(articles, m_head.buyer());
        for (qsizetype i = 0; i < goods.size(); ++i) {
            name = goods[i].value(u"spmch").toString().trimmed();
            start();
            numbers += m_rows.integer(u"plh");
            if (goods[i].value(u"isFree").toBool())
                free += numbers.last();
            if (!has(found[i].rows, goods[i])) // others only look like it, or have its code now
                throw Refused(u"没有此商品："_s + codes[i]);
            if (!takeFound(u"spbh"_s, codes[i], found[i])) // what may not be sold stops here
                throw Refused();
            take(goods[i], false);
            if (m_rows.text(u"jingd") != consignment && !lookUp(u"pihao"_s, {}))
                throw Refused(); // the cashier has chosen none
            m_rows.set(also);
            store();
        }
        name.clear(); // the database says itself which one it refuses
        OnCounter all = this->goods();
        price(all, articles);
        leaveOutPaid(all, free);
        checkReturns(all, articles);
        checkDiscounts(all);
        write(all, articles);
        for (const int number : std::as_const(numbers))
            checkCost(m_written, number);
    } catch (const Refused &refused) {
        putBack(before);
        const bool saysWhich = refused.text.isEmpty() || refused.text.contains(name);
        throw Refused(saysWhich ? refused.text : name + u'\n' + refused.text);
    } catch (const ConnectionLost &) {
        dropUnwritten();
        throw;
    }
}

void BillLines::addSellable(QList<Values> goods)
{
    m_head.check();
    try {
        return add(goods);
    } catch (const Refused &refused) {
        if (goods.size() == 1 || refused.text.isEmpty())
            throw;
    }
    std::ranges::stable_partition(
        goods, [](const Values &each) { return !each.value(u"isFree").toBool(); }); // earns it
    QStringList refusals;
    for (const Values &each : std::as_const(goods))
        try {
            add(QList{ each });
        } catch (const Refused &refused) {
            refusals += QString(refused.text).remove(lockedGoods).simplified(); // a line for each
        }
    const QString all = refusals.join(u'\n');
    if (refusals.size() == goods.size())
        throw Refused(all);
    if (!all.isEmpty())
        m_counter.warn(u"有 %1 种商品没有加入单据，其余的已加入：\n\n%2"_s.arg(refusals.size()).arg(all));
}

// Else they would look like goods that can be put aside.
void BillLines::dropUnwritten()
{
    m_rows.cancel();
    for (int row = m_rows.count() - 1; row >= 0; --row)
        if (isUnwritten(row)) {
            m_rows.moveTo(row);
            m_rows.remove();
        }
}

void BillLines::add(const Rows &goods, const Values &also)
{
    QList<Values> all;
    for (const Rows::Row each : goods)
        all += each.values();
    add(all, also);
}

Query BillLines::linesToKeep() const
{
    return { u"select cast(jsonb_agg(to_jsonb(l)) as text) as lines from tmp_pos_mxls l where lshh = :lshh"_s,
        { { u"lshh"_s, m_head.serial() } } };
}

// All of them, because promotions change the others, too.
void BillLines::putBack(const QString &lines)
{
    m_rows.cancel();
    m_session.database().runTogether({
        { u"delete from tmp_pos_mxls where lshh = :lshh"_s, { { u"lshh"_s, m_head.serial() } } },
        { u"insert into tmp_pos_mxls select * from "
          "jsonb_populate_recordset(null::tmp_pos_mxls, cast(nullif(:lines, '') as jsonb))"_s,
            { { u"lines"_s, lines } } },
    });
    open();
}
