#include "client/retail/bill/SoldBill.h"

#include "client/retail/bill/FirstTemplates.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "client/shell/text/CapitalAmount.h"
#include "client/shell/text/TextReceipt.h"
#include "platform/data/Dataset.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

struct Tables
{
    QString head, lines, tenders;
};

Tables tablesOf(BillPlace place)
{
    switch (place) {
    case BillPlace::Open:
        return { u"tmp_pos_mast"_s, u"tmp_pos_mxls"_s, u"tmp_pos_jels"_s };
    case BillPlace::Priced:
        return { u"Retail_Mast_huajia"_s, u"Retail_mxls_huajia"_s, u"retjels"_s }; // no tenders yet
    case BillPlace::Paid:
        return { u"pos_mast"_s, u"pos_mxls"_s, u"pos_jels"_s };
    case BillPlace::Posted:
        break;
    }
    return { u"retmast"_s, u"retmxls"_s, u"retjels"_s };
}

QList<Values> linesOf(const SoldBill &bill, bool areHerbs)
{
    QList<Values> lines;
    for (const Rows::Row line : bill.lines)
        if ((line.text(u"gsp_yshshx") == u"中药") == areHerbs)
            lines += line.values();
    return lines;
}

} // namespace

QList<Values> SoldBill::herbs() const { return linesOf(*this, true); }

QList<Values> SoldBill::otherGoods() const { return linesOf(*this, false); }

double SoldBill::priceOfHerbs() const
{
    double price = 0;
    for (const Values &herb : herbs())
        price += herb.value(u"sshje").toDouble();
    return rounded(price);
}

QString SoldBill::member() const
{
    const QString card = head.first().text(u"CardCode");
    return card.isEmpty() ? QString() : u"会员卡：%1 积分 %2"_s.arg(card, formatted(head.first().number(u"points")));
}

QStringList SoldBill::marks() const
{
    QStringList marks;
    if (head.first().text(u"djlx") == slipProfile.type)
        marks += u"【划价单】"_s;
    if (head.first().number(u"sshje") < 0 || head.first().text(u"djlx") == u"814")
        marks += u"【退货】"_s;
    if (const QString sale = lines.first().values().value(u"sale_xiaoph").toString(); !sale.isEmpty())
        marks += u"原小票号："_s + sale;
    if (const QString slip = head.first().values().value(u"slip").toString(); !slip.isEmpty()) // the customer has it
        marks += u"划价单号："_s + slip;
    for (const Rows::Row tender : tenders)
        if (const QString left = tender.text(u"left_on_card"); !left.isEmpty())
            marks += u"卡内余额：%1 元"_s.arg(asMoney(left.toDouble()));
    if (!copied.isEmpty())
        marks += { u"【重复打印】"_s, copied };
    return marks;
}

Batches batchesOf(const Dataset &lines)
{
    Batches pieces;
    for (int row = 0; row < lines.count(); ++row)
        pieces[{ lines.textAt(row, u"spid"), lines.textAt(row, u"pihao") }] += lines.valueAt(row, u"shl").toDouble();
    return pieces;
}

QString otherBatches(const Batches &seen, const SoldBill &bill)
{
    Batches pieces;
    for (const Rows::Row line : bill.lines)
        pieces[{ line.text(u"spid"), line.text(u"pihao") }] += line.number(u"shl");
    QStringList others;
    for (const Rows::Row line : bill.lines) {
        const std::pair batch(line.text(u"spid"), line.text(u"pihao"));
        const double more = rounded(pieces.take(batch) - seen.value(batch));
        if (more > 0 && !seen.contains({ batch.first, {} })) // of a pack that is opened now no batch was named
            others += u"%1 批号 %2 × %3"_s.arg(line.text(u"spmch"), batch.second, formatted(more));
    }
    return others.isEmpty() ? QString() : u"原来的批号已不够，请按小票上的批号交货：\n"_s + others.join(u'\n');
}

bool isPaid(Session &session, const QString &serial)
{
    const Values bill{ { u"lshh"_s, serial } };
    return session.database()
        .runTogether({ { u"select from tmp_pos_mast where lshh = :lshh for update"_s, bill },
            { u"select is_paid(:lshh) as paid"_s, bill } })
        .last()
        .first()
        .value(u"paid")
        .toBool();
}

bool isPaidByPhone(const Session &session, const QString &serial)
{
    const Rows orders = session.database().run(
        u"select * from mobile_order(:lshh) where order_sn is not null"_s, { { u"lshh"_s, serial } });
    return !orders.isEmpty();
}

bool isAsPaidByPhone(const Session &session, const QString &serial)
{
    const Rows bills = session.database().run(uR"(
        select from tmp_pos_mast m
        where m.lshh = :lshh and (mobile_order(m.lshh)).order_sn is not null
          and m.sshje + m.moling + m.yhje = (select sum(l.sshje) from tmp_pos_mxls l where l.lshh = m.lshh))"_s,
        { { u"lshh"_s, serial } });
    return !bills.isEmpty();
}

QList<Query> receiptOf(BillPlace place, const QString &serial)
{
    const Tables tables = tablesOf(place);
    const Values bill{ { u"lshh"_s, serial } };
    return { { uR"(
            select h.*, (select s.xiaoph from pos_mast_hj s where s.lshh = nullif(m.lshh_hj, '') and m.djlx = '810') as slip,
                (select c.jifen from Base_Info_Card c where c.CardID = m.cardid) as points
            from %1 m cross join lateral jsonb_populate_record(m, jsonb_build_object('shkje', m.shkje - ( -- nobody has given it yet
                select coalesce(sum(t.sshje), 0) from %2 t where (t.lshh, t.jsfsid) = (m.lshh, book_of('credit'))))) h
            where m.lshh = :lshh)"_s.arg(tables.head, tables.tenders),
                 bill },
        { u"select l.*, g.* from %1 l join spkfk g on g.spid = l.spid where l.lshh = :lshh order by l.plh"_s.arg(
              tables.lines),
            bill },
        { uR"(
            select coalesce(o.PayChannel, z.jsfsmch || coalesce(' ' || q.qianzhrxm, '')) as jsfsmch, t.*, z.jsfsbh, z.PrintCopies,
                case when z.kind = 'card' then (
                    select c.ye from %2 m join DAT_CardRecords r on r.djbh = m.djbh and r.lx = '消费'
                    join Base_Info_Card c on c.CardID = r.CardID where m.lshh = t.lshh limit 1) end as left_on_card
            from %1 t join zhbuzl z on z.jsfsid = t.jsfsid
            left join DAT_MobilePayOrder o on z.IsNo_MobilePay = '是' and o.lshh = t.lshh and o.state = '入账'
                and o.PayChannel like '模拟%' -- no money has moved
            left join qianzhz q on z.kind = 'credit' and q.lshh = t.lshh
            where t.lshh = :lshh and t.sshje <> 0 order by t.jsfsid)"_s.arg(tables.tenders, tables.head),
            bill },
        { uR"(
            select c.FlCode, c.FlName, s.shl, s.ysje, s.sshje
            from (select g.FlfaID, sum(l.shl) as shl, sum(l.ysje) as ysje, sum(l.sshje) as sshje
                  from %1 l join spkfk g on g.spid = l.spid where l.lshh = :lshh group by g.FlfaID) s
            left join S_Info_Flfamx c on c.ID = s.FlfaID and c.FlfaCode = 'spkfk' order by c.FlCode)"_s.arg(
              tables.lines),
            bill } };
}

SoldBill readBill(Session &session, BillPlace place, const QString &serial)
{
    return SoldBill(session.database().runTogether(receiptOf(place, serial)));
}

SoldBill openBillAsPaid(Session &session, const QString &serial)
{
    PayableBill bill(session.database(), serial);
    Tenders amounts(bill.tenders, bill.sum(u"ysje"), bill.sum(u"sshje"));
    if (bill.tenders.locate({ { u"kind"_s, Tenders::cash } }))
        amounts.choose(bill.tenders.text(u"jsfsid"));
    amounts.settle();
    const QList<Query> questions{ { u"savepoint unpaid"_s },
        { u"select from write_payment(:lshh, cast(:head as jsonb), cast(:tenders as jsonb))"_s,
            bill.paidWith(amounts) } };
    QList<Rows> answers;
    session.database().transaction([&] {
        answers = session.database().runTogether(
            questions + receiptOf(BillPlace::Open, serial) + QList<Query>{ { u"rollback to unpaid"_s } });
    });
    return SoldBill(answers.sliced(questions.size()));
}

SoldBill findBill(Session &session, const QString &serial)
{
    return billFound(session.database().runTogether(receiptAnywhere(serial)));
}

QList<Query> receiptAnywhere(const QString &serial)
{
    QList<Query> questions; // in the order in which it goes on: one that goes just now isn't missed
    for (const BillPlace place : { BillPlace::Open, BillPlace::Priced, BillPlace::Paid, BillPlace::Posted })
        questions += receiptOf(place, serial);
    return questions;
}

SoldBill billFound(QList<Rows> answers)
{
    for (; !answers.isEmpty(); answers.resize(answers.size() - 4))
        if (const SoldBill bill(answers.last(4)); !bill.head.isEmpty())
            return bill;
    return {};
}

SoldBill lastBill(Session &session, const TillSettings &settings, const QString &type)
{
    const QString serial = session.database()
                               .run(uR"(
        select max(lshh) as lshh from (
            (select lshh from retmast where (sktid, djlx) = (:till, :type) order by lshh desc limit 1) union all
            (select lshh from pos_mast where (sktid, djlx) = (:till, :type) order by lshh desc limit 1) union all
            (select lshh from Retail_Mast_huajia where (sktid, djlx) = (:till, :type) order by lshh desc limit 1)) b)"_s,
                                   { { u"till"_s, settings.tillId }, { u"type"_s, type } })
                               .first()
                               .text(u"lshh");
    return findBill(session, serial);
}

SoldBill billNumbered(Session &session, const QString &digits, const QString &day)
{
    const Rows found = session.database().run(
        u"select lshh, xiaoph from sold_bills where rq = :day and right(xiaoph, length(:digits)) = upper(:digits) "
        "order by xiaoph"_s,
        { { u"day"_s, day }, { u"digits"_s, digits } });
    if (found.count() > 1)
        throw Refused(u"%1 有 %2 张小票以 %3 结尾，例如 %4，请多输入几位。"_s.arg(
            day, QString::number(found.count()), digits, found.first().text(u"xiaoph")));
    return found.isEmpty() ? SoldBill() : findBill(session, found.first().text(u"lshh"));
}

static void composeReceipt(const TillSettings &settings, const SoldBill &bill, bool inBatch, const QString &port)
{
    Values head = bill.head.first().values();
    head.set(u"shop"_s, settings.shopName);
    head.set(u"member"_s, bill.member());
    PrintPosReceipt(settings.folder, settings.lastReceipt(),
        { .head = RowSource::of(QList<Values>{ head }),
            .tenders = RowSource::of(bill.tenders),
            .lines = inBatch ? RowSource::of(bill.otherGoods()) : RowSource::of(bill.lines),
            .classes = RowSource::of(bill.classes),
            .marks = bill.marks(),
            .herbs = inBatch ? std::optional(bill.priceOfHerbs()) : std::nullopt },
        port);
}

void composeReceipt(const TillSettings &settings, const SoldBill &bill, bool inBatch)
{
    composeReceipt(settings, bill, inBatch, {});
}

void printReceipt(const TillSettings &settings, const SoldBill &bill, bool inBatch)
{
    atDevice(settings, [&] { composeReceipt(settings, bill, inBatch, settings.printerPort); });
}

Report receiptReport(Session &session, const TillSettings &settings, const SoldBill &bill, bool inBatch)
{
    const QString type = bill.head.first().text(u"djlx"), key = bill.head.first().text(u"djbh").left(3) + type;
    Report report(session, ReportFolder{ QDir(settings.folder).dirName(), key + (inBatch ? u"yipi"_s : u"mx"_s) });
    report.first = firstReport(type == slipProfile.type, inBatch, settings.shopName);
    report.completed = [first = report.first](const ReportTemplate &design) { return withItsDuties(design, first); };
    report.data.setRows(u"frDBDataSet_mxls"_s, RowSource::of(bill.lines), u"商品明细"_s);
    report.data.setRows(u"frDBDataSet_mast"_s, RowSource::of(bill.head), u"单据"_s);
    report.data.setRows(u"frDBDataSet_jels"_s, RowSource::of(bill.tenders), u"付款方式"_s);
    report.data.setRows(u"frDBDataSet_spflhz"_s, RowSource::of(bill.classes), u"商品分类汇总"_s);
    const QString category = u" 单据变量"_s;
    for (const QString &column : bill.head.columns())
        report.data.setVariable(category, column.toLower() + u'#' + column.toLower(), bill.head.first().text(column));
    report.data.setVariable(
        category, u"cap_sshje#cap_sshje"_s, MoneyToChineseCapital(bill.head.first().number(u"sshje")));
    report.data.setVariable(category, u"member#member"_s, bill.member());
    report.data.setVariable(category, u"herbs#herbs"_s, bill.priceOfHerbs());
    report.data.setVariable(category, u"marks#marks"_s, bill.marks().join(u'\n'));
    return report;
}

int copiesOf(const SoldBill &bill)
{
    int copies = 1;
    for (const Rows::Row tender : bill.tenders)
        copies = std::max(copies, tender.integer(u"PrintCopies"));
    return copies;
}
