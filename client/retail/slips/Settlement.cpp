#include "client/retail/slips/Settlement.h"

#include "client/retail/bill/Counter.h"
#include "client/retail/bill/HandOver.h"
#include "client/retail/checkout/CheckoutDialog.h"
#include "client/retail/screen/BillCommands.h"
#include "client/shell/BookingNote.h"
#include "client/shell/GoodsScan.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "platform/data/Format.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QAbstractItemView>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QSplitter>

using namespace Qt::StringLiterals;

static const QString slipFunction = u"Ls_pos_huajia813"_s; // its rights count here too

TLs_huajia_jiesuan::TLs_huajia_jiesuan(Session &session)
    : m_session(session)
    , m_settings(readTillSettings(session, {}))
    , m_receipts(this, session, m_settings, u"810"_s)
    , m_payments(this, session, m_settings, m_receipts)
    , m_display(m_settings, [this](const QString &text) { tellSoon(this, text); })
    , m_slips(session.database())
    , m_lines(session.database())
{
    onClose = [this] { guarded(this, [this] { m_payments.endShift(); }); };
    setWindowTitle(u"零售划价单结算"_s);
    setCommands({ { .caption = u"重复打印小票(&P)"_s,
                      .work =
                          [this] {
                              const QString typed = m_fields->text(u"xiaoph"); // or the slip, which isn't paid yet
                              m_receipts.printNumbered(
                                  typed == m_number->text() ? QString() : typed, m_session.today());
                          } },
        { .caption = u"刷新(&R)"_s, .work = [this] { readSlips(); } },
        { .caption = u"退出"_s, .work = [this] { leave(); }, .startsGroup = true } });
    makeFinder();
    makeLists();
    const auto take = [this](const QString &code) {
        m_fields->setText(u"xiaoph", code);
        find();
    };
    takeScans(this, take, [this](const QString &code) {
        const Rows found = slipsEndingWith(code).heads;
        return found.count() == 1 && found.first().text(u"xiaoph").compare(code, Qt::CaseInsensitive) == 0;
    });
    m_display.show(u"初始", u"0.00"_s);
    session.database().runAside({ u"update tmp_pos_mast_hj set is_zx = '停' "
                                  "where rq <> day_in(0) and is_zx <> '停'"_s });
    readSlips();
    applyLayout(*m_grid, session, { KeptLayout::Lists, u"Ls_huajia_jiesuan"_s, u"零售划价单结算"_s });
    SetGridSumFooters(*m_grid);
    connect(&m_slips, &Dataset::currentRowChanged, this, [this] {
        if (m_slips.text(u"xiaoph") != m_shown)
            guarded(this, [this] { showLines(m_slips.text(u"xiaoph")); });
    });
}

void TLs_huajia_jiesuan::makeFinder()
{
    m_fields = &addFields({ { .name = u"xiaoph"_s, .caption = u"请输入单号后几位数字提取划价单"_s } });
    m_fields->onKey = [this](Field &, const QKeyEvent &key) {
        return (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) && (guarded(this, [this] { find(); }), true);
    };
    setFocusProxy(m_fields->field(u"xiaoph")->widget());

    QHBoxLayout &amounts = addStrip();
    const auto add = [&amounts](const QString &caption) {
        QLabel *const value = look::makeLabel({}, look::Text::TillValue);
        value->setMinimumWidth(88);
        amounts.addWidget(look::makeLabel(caption, look::Text::TillLabel));
        amounts.addWidget(value);
        amounts.addSpacing(look::fieldGap);
        return value;
    };
    m_number = add(u"小票号："_s);
    m_listed = add(u"应收金额："_s);
    m_paid = add(u"实收金额："_s);
    m_discount = add(u"折扣金额："_s);
    amounts.addStretch();
    amounts.addWidget(m_settle = new QPushButton(u"结  算"_s));
    m_settle->setFixedSize(120, look::tillField);
    m_settle->setProperty("mainCommand", true);
    connect(m_settle, &QPushButton::clicked, this, [this] { commanded(this, [this] { settle(); }); });
}

void TLs_huajia_jiesuan::makeLists()
{
    m_slipGrid = new Grid;
    m_slipGrid->setAlwaysMarked(true);
    m_slipGrid->setEmptyText(u"没有等待收款的划价单"_s);
    m_slipGrid->setColumns(
        { { .field = u"xiaoph"_s, .title = u"小票号"_s, .width = 170 }, { u"xshy2"_s, u"销售员"_s, 84 } });
    m_slipGrid->setDataset(&m_slips);
    m_slipGrid->onTaken = [this] { findChosen(); };
    connect(
        m_slipGrid->view(), &QAbstractItemView::clicked, this, [this] { commanded(this, [this] { findChosen(); }); });
    m_grid = new Grid;
    m_grid->setDataset(&m_lines);

    auto *const both = new QSplitter;
    both->setChildrenCollapsible(false);
    for (Grid *const grid : { m_slipGrid, m_grid }) {
        grid->setReadOnly(true);
        grid->setFooter(true);
        both->addWidget(grid);
    }
    both->setStretchFactor(1, 1);
    both->setSizes({ 290, 10000 });
    setContent(both);
}

static const QString openSlips = u"select * from tmp_pos_mast_hj where is_zx <> '停' order by xiaoph"_s,
                     linesOf = u"select * from tmp_pos_mxls_hj where xiaoph = "_s;

// The current one stays, or it is the first. Answers what is `also` asked.
QList<Rows> TLs_huajia_jiesuan::readSlips(const QList<Query> &also)
{
    const Values current{ { u"xiaoph"_s, m_slips.text(u"xiaoph") } };
    const Query slips{ openSlips },
        lines{ linesOf
                + u"(select xiaoph from tmp_pos_mast_hj where is_zx <> '停' "
                  "order by xiaoph = :xiaoph desc, xiaoph limit 1) order by plh"_s,
            current };
    const QList<Rows> answers = m_session.database().runTogether(QList<Query>{ slips, lines } + also);
    const Dataset::Quiet quiet(m_slips);
    m_slips.open(slips, answers[0]);
    m_slips.locate(current);
    showLines(m_slips.text(u"xiaoph"), answers[1]);
    return answers.sliced(2);
}

void TLs_huajia_jiesuan::showLines(const QString &slip, const Rows &lines)
{
    m_shown = slip;
    m_lines.open({ linesOf + u":xiaoph order by plh"_s, { { u"xiaoph"_s, slip } } }, lines);
    const QString found = m_number->text();
    m_grid->setFooterNote(
        found.isEmpty() || found == slip ? QString() : u"这里只是查看 %1，结算的是 %2"_s.arg(slip, found));
}

void TLs_huajia_jiesuan::showLines(const QString &slip)
{
    showLines(slip, m_session.database().run(linesOf + u":xiaoph order by plh"_s, { { u"xiaoph"_s, slip } }));
}

TLs_huajia_jiesuan::Slips TLs_huajia_jiesuan::slipsEndingWith(const QString &digits) const
{
    const Values values{ { u"digits"_s, digits } };
    const QString ending = u"is_zx <> '停' and right(xiaoph, length(:digits)) = upper(:digits)"_s;
    const QList<Rows> answers
        = m_session.database().runTogether({ { u"select * from tmp_pos_mast_hj where "_s + ending, values },
            { linesOf + u"any (select xiaoph from tmp_pos_mast_hj where %1) order by plh"_s.arg(ending), values },
            { openSlips } });
    return { answers[0], answers[1], answers[2] };
}

// One of last evening, say.
void TLs_huajia_jiesuan::checkNotStopped(const QString &digits) const
{
    const Rows stopped = m_session.database().run(
        u"select xiaoph, rq from tmp_pos_mast_hj "
        "where is_zx = '停' and :digits <> '' and right(xiaoph, length(:digits)) = upper(:digits) order by rq desc"_s,
        { { u"digits"_s, digits } });
    if (!stopped.isEmpty())
        throw Refused(u"划价单 %1 是 %2 的，已经停用。\n请先在“零售划价单管理”里按“恢复划价单”，再来结算。"_s.arg(
            stopped.first().text(u"xiaoph"), stopped.first().text(u"rq")));
}

void TLs_huajia_jiesuan::find()
{
    const QString typed = m_fields->text(u"xiaoph");
    const Slips found = slipsEndingWith(typed);
    if (found.heads.count() != 1) {
        m_fields->setText(u"xiaoph", {});
        if (found.heads.isEmpty() && isArticle(m_session, typed))
            throw Refused(u"商品 %1 没有录入：这里只结算划价单，请在“零售POS收款”里扫描。"_s.arg(typed));
        if (found.heads.isEmpty())
            checkNotStopped(typed);
        readSlips(); // the list may have shown it
        throw Refused(found.heads.isEmpty() ? u"没找到单子，请检查输入单号是否正确！"_s
                                            : u"找到多个单子，请检查输入单号是否正确！"_s);
    }
    showFound(found);
    m_fields->setText(u"xiaoph", m_number->text()); // slips of several stations end alike
    if (typed.isEmpty()) // the only one; one Enter too many mustn't take the next customer's money for it
        m_fields->focusFirst();
    else
        m_settle->setFocus();
}

// Who has found one already only looks at the others.
void TLs_huajia_jiesuan::findChosen()
{
    if (!m_fields->text(u"xiaoph").isEmpty())
        return;
    m_fields->setText(u"xiaoph", m_slips.text(u"xiaoph"));
    find();
}

void TLs_huajia_jiesuan::showFound(const Slips &found)
{
    m_found = found.heads.first().values();
    m_number->setText(m_found.value(u"xiaoph").toString());
    showSums(m_found.value(u"ysje").toDouble(), m_found.value(u"sshje").toDouble());
    showLines(m_number->text(), found.lines);
    const Dataset::Quiet quiet(m_slips);
    m_slips.open({ openSlips }, found.all);
    m_slips.locate({ { u"xiaoph"_s, m_number->text() } });
}

void TLs_huajia_jiesuan::showSums(double listed, double paid)
{
    m_listed->setText(asMoney(listed));
    m_paid->setText(asMoney(paid));
    m_discount->setText(asMoney(listed - paid));
}

void TLs_huajia_jiesuan::settle()
{
    if (!m_session.mayDo(slipFunction, u"20009"_s))
        throw Refused(u"对不起，你没有收款权限"_s);
    const QString typed = m_fields->text(u"xiaoph"), shown = m_number->text();
    if (typed.isEmpty()) {
        m_fields->focusFirst();
        throw Refused(u"票号不能为空,请重新输入！"_s);
    }
    if (typed.compare(shown, Qt::CaseInsensitive) != 0) // the next customer's number, without Enter
        find();
    else if (const Slips slip = slipsEndingWith(shown); !slip.heads.isEmpty())
        showFound(slip); // it may have been changed, or others looked at
    if (m_lines.isEmpty())
        throw Refused(u"没有商品需要结账！"_s);

    takeSettingsOfComputer(m_session, {}, m_settings);
    const QString slip = m_found.value(u"lshh").toString();
    Counter counter{ .warn = [this](const QString &text) { tell(this, text); },
        .mayReturn = [this](const Returned &goods) { return mayTakeBack(this, m_session, slipFunction, goods.text); } };
    QString serial;
    try {
        serial = takeSlip(m_session, m_settings, slip, counter);
    } catch (const Refused &) {
        refresh();
        throw;
    }
    const Query lines{ u"select * from tmp_pos_mxls where lshh = :lshh order by plh"_s, { { u"lshh"_s, serial } } };
    PayableBill bill(m_session.database(), serial, { unprescribed(serial), lines });
    bill.function = slipFunction;
    showSums(bill.sum(u"ysje"), bill.sum(u"sshje")); // what it costs now
    m_lines.open(lines, bill.answers.last());
    const auto giveUp = [&] {
        const Values left{ { u"lshh"_s, serial }, { u"slip"_s, m_number->text() } };
        m_session.database().runTogether({
            { uR"(
                update tmp_pos_mxls_hj h set msfx_TraceCode = l.msfx_TraceCode from tmp_pos_mxls l
                where l.lshh = :lshh and h.xiaoph = :slip and (h.plh, h.spid, h.shl) = (l.plh, l.spid, l.shl))"_s,
                left }, // nobody scans them twice
            { u"select discard_till_bill(:lshh)"_s, left }, // and its prescription is free
        });
        showSums(m_found.value(u"ysje").toDouble(), m_found.value(u"sshje").toDouble());
        refresh();
    };
    try {
        checkBeforePayment(this, m_session, m_settings, bill);
    } catch (const Refused &) {
        giveUp();
        throw;
    }
    const BillNote note(m_session, u"零售划价单 %1 收款 %2 元"_s.arg(m_number->text(), m_paid->text()), serial);
    if (TLs_Pos_ShouKuan(this, m_session, bill, m_display).exec() != QDialog::Accepted) {
        giveUp();
        return m_payments.look();
    }
    afterPayment([&] {
        m_session.database().runAside(
            { u"select SBP_ls_huajia_jiesuan_clear(:lshh, :slip, :till)"_s,
                { { u"lshh"_s, serial }, { u"slip"_s, slip }, { u"till"_s, m_settings.tillId } } },
            [this](const DatabaseFault &fault) { tellSoon(this, fault.text); });
        const SoldBill sold = billFound(refresh(receiptAnywhere(serial)));
        m_receipts.handOut(sold, [this](const QString &text) { tell(this, text); });
        if (const QString others = otherBatches(batchesOf(bill.lines), sold); !others.isEmpty())
            tell(this, others);
    });
}

// A slip that is gone is no longer offered for payment, whoever took the money.
QList<Rows> TLs_huajia_jiesuan::refresh(const QList<Query> &also)
{
    const QList<Rows> answers = readSlips(also);
    for (int row = 0; row < m_slips.count(); ++row)
        if (m_slips.textAt(row, u"lshh") == m_found.value(u"lshh").toString())
            return answers;
    m_found = {};
    for (QLabel *const label : { m_number, m_listed, m_paid, m_discount })
        label->clear();
    m_grid->setFooterNote({});
    m_fields->setText(u"xiaoph", {});
    m_fields->focusFirst();
    return answers;
}
