/*
 * Lets the user tick which of one owner's work rows in tmp_dj_jsmx are settled, and for how much,
 * by document or by line. A value typed in the grid goes through take, which works out the
 * dependent amounts and posts the row; the post in turn renews the totals. takeAll instead changes
 * the table with one statement and reads the rows again. The totals and the check on confirming
 * ask the table, so ticked rows that the finder hides still count, and pending edits must be
 * settled first.
 */
#include "client/finance/SettlementTally.h"

#include "client/shell/LowestRate.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/TotalsPanel.h"

#include <QCheckBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

const QColor yellow(255, 255, 0), aqua(0, 255, 255);
constexpr int taken = 65535; // the colour of what is being settled at another workstation

// The rate and the two amounts derived from it are shown for whole documents only. By line, take
// still calculates with the jskl that the row already holds.
QList<GridColumn> columns(bool byLine)
{
    const auto amount = [](const QString &field, const QString &title) {
        return GridColumn{ .field = field, .title = title, .width = 92, .format = u"0.00"_s };
    };
    GridColumn settled = amount(u"cysyfk"_s, u"结算金额"_s);
    settled.editable = true;
    settled.colour = byLine ? yellow : aqua;
    settled.footer = GridColumn::Footer::Sum;
    const GridColumn tick{ .field = u"jieqing"_s,
        .title = u"结清"_s,
        .width = 46,
        .editable = true,
        .colour = yellow,
        .ticked = u"1"_s,
        .unticked = u"0"_s };
    const GridColumn number{ u"djbh"_s, u"单据编号"_s, 112 }, day{ u"rq"_s, u"日期"_s, 88 };
    if (byLine)
        return { number, day, { u"spbh"_s, u"商品编号"_s, 84 }, { u"spmch"_s, u"商品名称"_s, 150 },
            { u"shpgg"_s, u"规格"_s, 90 }, { u"shpchd"_s, u"产地"_s, 80 }, { u"shl"_s, u"开票数量"_s, 72, u"0.##"_s },
            amount(u"hsje"_s, u"开票金额"_s), amount(u"yisfje"_s, u"已结算金额"_s), settled, tick };
    return { number, day, { u"dwmch"_s, u"单位名称"_s, 180 }, { u"ywy"_s, u"业务员"_s, 64 },
        amount(u"hsje"_s, u"含税金额"_s),
        { .field = u"jskl"_s,
            .title = u"结算扣率"_s,
            .width = 68,
            .format = u"0.##"_s,
            .editable = true,
            .colour = yellow },
        amount(u"koulje"_s, u"扣率金额"_s), amount(u"yisfje"_s, u"已结算金额"_s), settled,
        amount(u"sjsz"_s, u"实际收支"_s), tick };
}

// The names are the keys under which showTotals supplies the values, so both must change together.
QList<Total> totals()
{
    return { { .name = u"hint"_s, .caption = u"注意"_s, .isText = true },
        { .name = u"count"_s, .caption = u"勾选"_s, .format = u"0"_s },
        { .name = u"cysyfk"_s, .caption = u"结算金额合计"_s } };
}

} // namespace

SettlementTally::SettlementTally(QWidget *at, Session &session, const QString &owner, bool byLine)
    : Dialog(at, byLine ? u"按单据明细勾兑"_s : u"请填写结算金额"_s)
    , m_session(session)
    , m_owner(owner)
    , m_byLine(byLine)
    , m_hint((byLine ? u"没有勾选结清的明细不结算"_s : u"分期付款先点击结清，再修改结算金额"_s)
          + u"；余下不足 1 元的，一并减免结清"_s)
    , m_rows(session.database())
    , m_grid(new Grid)
    , m_totals(new TotalsPanel(totals()))
    , m_all(new QCheckBox(u"全结清(&A)"_s))
{
    setObjectName(byLine ? u"Tdj_xsjsd_djmxjq"_s : u"Tdj_xsjsd_jieqing"_s);
    setEdges(0);
    // A document is marked when another owner has ticked it and that owner's advisory lock cannot
    // be had, which means that it is held elsewhere. Ticked rows left behind without a lock mark
    // nothing. For unmarked rows the case yields null, which the loop below reads as an empty
    // text.
    m_rows.open(
        u"select t.*, case when djbh in (select djbh from tmp_dj_jsmx where clientid <> :owner and jieqing = 1 "
        "and not pg_try_advisory_xact_lock(hashtextextended('tmp_jsmxk ' || clientid, 0))) " // it is still open there
        "then %1 end as _bcolor from tmp_dj_jsmx t where clientid = :owner order by djbh, %2"_s.arg(taken)
            .arg(byLine ? u"dj_sn"_s : u"rq"_s),
        { { u"owner"_s, owner } });
    m_rows.setTarget(u"tmp_dj_jsmx"_s, { u"RowID"_s });
    // Going backwards leaves the first marked document in the hint, as each hit overwrites the one
    // before.
    for (int row = m_rows.count() - 1; row >= 0; --row)
        if (!m_rows.textAt(row, u"_bcolor").isEmpty())
            m_hint = u"黄色的单据正在另一台电脑上结算，如 "_s + m_rows.textAt(row, u"djbh");
    if (byLine)
        content()->addWidget(makeFinder());
    makeGrid();
    content()->addWidget(m_grid, 1);
    content()->addWidget(m_totals);

    connect(m_all, &QCheckBox::clicked, this, [this](bool checked) { guarded(this, [&] { takeAll(checked); }); });
    addAtLeft(m_all);
    // Settling comes first, so that a value still being typed is in the table when it is asked for
    // ticked rows. The select names no columns, since only the presence of a row matters.
    addConfirm(u"确定(&Z)"_s, [this] {
        m_rows.settle();
        showTotals();
        if (m_session.database()
                .run(u"select from tmp_dj_jsmx where clientid = :owner and jieqing = 1 limit 1"_s,
                    { { u"owner"_s, m_owner } })
                .isEmpty())
            throw Refused(u"还没有勾选结清的单据"_s);
    });
    addCancel();
    resize(1100, 600);
    m_grid->setFocus();
    m_grid->setCurrentField(u"jieqing"_s);
    showTotals();
}

QWidget *SettlementTally::makeFinder()
{
    m_finder = new FieldForm({ { .name = u"spbh"_s, .caption = u"商品编号(&B)："_s, .kind = FieldSpec::Picked },
                                 { .name = u"spmch"_s, .caption = u"商品名称："_s, .readOnly = true },
                                 { .name = u"shpgg"_s, .caption = u"规格/产地："_s, .readOnly = true },
                                 { .name = u"djbh"_s, .caption = u"单据编号(&N)："_s } },
        FieldForm::Filters);
    FieldGroup &fields = m_finder->fields();
    // The cast holds only as long as spbh is declared as Picked above.
    static_cast<PickField *>(fields.field(u"spbh"))->onOpen = [this] { chooseGoods(); };
    fields.onLeave = [this](Field &field, bool changed) {
        if (!changed)
            return;
        if (field.name() == u"spbh")
            chooseGoods();
        find();
    };
    return m_finder;
}

void SettlementTally::chooseGoods()
{
    FieldGroup &fields = m_finder->fields();
    const QString typed = fields.text(u"spbh");
    // The earlier choice is dropped before anything can fail, and an emptied box thus lifts the
    // limit to one article. m_goods keeps the spid, which find compares, not the spbh that the
    // user sees.
    m_goods.clear();
    fields.setValues({ { u"spmch"_s, QString() }, { u"shpgg"_s, QString() } });
    if (typed.isEmpty())
        return;
    Dataset goods(m_session.database());
    goods.open(u"select * from spkfk g where beactive = '是' and is_found(g, :typed) order by spmch"_s,
        { { u"typed"_s, typed } });
    if (goods.isEmpty())
        throw Refused(u"无商品可以选择"_s);
    if (!pickRecord(this, m_session, goods, u"spkfk"_s, u"通用增加商品"_s, typed))
        throw Refused();
    m_goods = goods.text(u"spid");
    fields.setValues({ { u"spbh"_s, goods.text(u"spbh") }, { u"spmch"_s, goods.text(u"spmch") },
        { u"shpgg"_s, goods.text(u"shpgg") + u'/' + goods.text(u"shpchd") } });
}

void SettlementTally::find()
{
    const QString number = m_finder->fields().text(u"djbh");
    // The number is copied into the filter, whereas m_goods is read each time it runs. An empty
    // value lets all rows pass, and part of a number is enough: 012 finds a number such as A0123.
    m_rows.setFilter([this, number](int row) {
        return (m_goods.isEmpty() || m_rows.sourceValue(row, u"spid").toString() == m_goods)
            && m_rows.sourceValue(row, u"djbh").toString().contains(number, Qt::CaseInsensitive);
    });
    showTotals();
}

void SettlementTally::makeGrid()
{
    m_grid->setColumns(columns(m_byLine));
    m_grid->setDataset(&m_rows);
    m_grid->setFooter(true);
    m_grid->setRowNumbers(true);
    m_rows.onTyped = [this](const QString &column, const QVariant &typed) { return take(column, typed); };
    m_rows.afterPost = [this] { showTotals(); };
}

std::optional<QVariant> SettlementTally::take(const QString &column, const QVariant &typed)
{
    // What is still open: of 100.00 with 30.00 settled before, 70.00. Ticking proposes this amount
    // and unticking sets 0.
    const double open = rounded(m_rows.number(u"hsje") - m_rows.number(u"yisfje"), 2);
    if (column == u"jieqing") {
        m_rows.set({ { u"cysyfk"_s, typed.toString() == u"1" ? open : 0 }, { u"jieqing"_s, typed } });
    } else if (column == u"jskl") {
        if (typed.toDouble() < 0 || typed.toDouble() > 100)
            throw Refused(u"结算扣率只能是 0 到 100"_s);
        confirmRate(this, typed.toDouble());
        m_rows.set(u"jskl", typed);
    } else if (column == u"cysyfk") {
        const double settled = typed.toDouble();
        if (!m_byLine && m_rows.integer(u"jieqing") != 1)
            throw Refused(u"结清标志没打√,不能修改结算金额!"_s);
        // The product is negative when the signs differ, so an open -50 accepts -50 to 0 but not
        // 10. The 0.004 absorbs binary fractions while staying below a cent: with 70.00 open,
        // 70.01 is refused.
        if (settled * open < 0 || std::abs(settled) > std::abs(open) + 0.004)
            throw Refused(u"结算金额不能超过未结金额"_s);
        m_rows.set(u"cysyfk", typed);
    } else {
        return typed;
    }
    // An unticked row counts as 0 here. The deduction is what remains after rounding, so both
    // parts add up to the settled amount: 33.33 at 95 gives 31.66 received and 1.67 deducted.
    const double settled = m_rows.integer(u"jieqing") == 1 ? m_rows.number(u"cysyfk") : 0,
                 received = rounded(settled * m_rows.number(u"jskl") / 100, 2);
    m_rows.set({ { u"sjsz"_s, received }, { u"koulje"_s, rounded(settled - received, 2) } });
    m_rows.post(); // the total follows at once
    return std::nullopt;
}

// Documents are settled whole, also those of which only some lines are shown.
void SettlementTally::takeAll(bool all)
{
    m_rows.settle();
    QStringList shown;
    for (int row = 0; row < m_rows.count(); ++row)
        shown += m_rows.textAt(row, u"djbh");
    shown.removeDuplicates();
    // Does in one statement what take does row by row, with the same rounding. The numbers travel
    // as one text split at spaces, so a number must not contain a space; with no rows shown the
    // array is empty and nothing changes. The rows in memory are stale afterwards, hence the
    // refresh.
    m_session.database().run(uR"(
        update tmp_dj_jsmx set cysyfk = s.settled, sjsz = s.received, koulje = s.settled - s.received, jieqing = case when :all then 1 else 0 end
        from (select RowID as place, a.settled, round(a.settled * jskl / 100, 2) as received
              from tmp_dj_jsmx, lateral (select case when :all then hsje - yisfje else 0 end as settled) a) s
        where RowID = s.place and clientid = :owner and djbh = any (string_to_array(:shown, ' ')))"_s,
        { { u"all"_s, all }, { u"owner"_s, m_owner }, { u"shown"_s, shown.join(u' ') } });
    m_rows.refresh();
    showTotals();
}

void SettlementTally::showTotals()
{
    // An aggregate without grouping yields one row even when nothing is ticked, so first() has a
    // row to read, and coalesce turns the null sum into 0.
    Values totals = m_session.database()
                        .run(u"select count(*) as count, coalesce(sum(cysyfk), 0) as cysyfk from tmp_dj_jsmx "
                             "where clientid = :owner and jieqing = 1"_s,
                            { { u"owner"_s, m_owner } })
                        .first()
                        .values();
    totals.set(u"hint"_s, m_hint);
    m_totals->show(totals);
    // Unlike the totals, the box speaks for the shown rows only, and an empty list does not count
    // as all ticked. setChecked emits no clicked signal, so setting the box here does not start
    // takeAll.
    bool hasAll = !m_rows.isEmpty();
    for (int row = 0; row < m_rows.count(); ++row)
        hasAll = hasAll && m_rows.valueAt(row, u"jieqing").toInt() == 1;
    m_all->setChecked(hasAll);
}
