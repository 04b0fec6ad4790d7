#include "client/retail/bill/BillLines.h"

#include "client/definitions/Definition.h"
#include "client/definitions/LookUp.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/Session.h"
#include "platform/data/Rounding.h"

#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

// Finding goods and batches.

bool BillLines::chooseBatch() { return lookUp(u"pihao"_s, u"%"_s); }

bool BillLines::hasLookup(const QString &field) const
{
    return !m_definition.head(field).text(u"onexitfunc").isEmpty();
}

// What came from elsewhere, where nobody had to ask, and how much of it.
void BillLines::checkPrescription()
{
    const QString spid = m_rows.text(u"spid"), number = m_head.row().text(u"chfdjbh");
    if (!m_settings.blocksPrescription || m_head.isPrescribed(spid, inBill())
        || m_session.database()
               .run(u"select from spkfk where spid = :spid and isno_pchfxs = '是'"_s, { { u"spid"_s, spid } })
               .isEmpty())
        return;
    throw FieldRefused(u"shl"_s,
        (m_head.isPrescribed(spid, 0) ? u"处方单 %1 没有开这么多："_s.arg(number) : onPrescription) + nameOf({}));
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
    const bool needsPrescription = chosen->value(u"isno_pchfxs").toString().trimmed() == u"是"_s;
    if (needsPrescription && !m_head.isPrescribed(chosen->value(u"spid").toString(), 0)) {
        if (m_settings.blocksPrescription)
            throw Withdrawn(onPrescription + nameOf(*chosen));
        m_counter.warn(onPrescription + nameOf(*chosen));
    }
    take(*chosen, field.compare(u"spbh"_s, Qt::CaseInsensitive) == 0);
    const bool isHers = !typed.isEmpty() || (found.count() > 1 && !takesFirst);
    if (field.compare(u"pihao"_s, Qt::CaseInsensitive) == 0)
        m_rows.set(u"is_xuanpihao", isHers ? u"是"_s : u"否"_s);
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
            const QVariant listed = m_rows.value(u"lshj"); // today; a prescription says what it was
            take(each, false);
            m_rows.set(u"lshj", listed);
            if (m_rows.text(u"jingd") != consignment && !lookUp(u"pihao"_s, {}))
                throw Refused(); // the cashier has chosen none
            m_rows.set(also);
            if (m_rows.integer(u"youxj") != Bundle) // members may pay less than what somebody has written down
                m_rows.set(u"dj", m_rows.number(priceColumn(m_rows.currentRow())));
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
