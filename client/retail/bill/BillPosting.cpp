#include "client/retail/bill/BillPosting.h"

#include "client/retail/bill/BillPrice.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/SoldBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/BillBackups.h"
#include "client/shell/Session.h"
#include "platform/data/Rounding.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

BillPosting::BillPosting(Session &session, const TillSettings &settings, PayableBill &bill)
    : m_session(session)
    , m_settings(settings)
    , m_bill(bill)
{
}

void BillPosting::prepare(const Tenders &tenders)
{
    m_session.database().transaction([&] {
        writeTotals(tenders);
        m_session.database().callDeclared(u"SBP_ls_rq_check"_s, names());
    });
}

void BillPosting::postPrepared()
{
    m_session.database().transaction([&] {
        m_bill.storeHead(m_session.database(), day());
        backUp();
        postAtOnce();
    });
}

void BillPosting::post(const Tenders &tenders)
{
    if (m_isUncertain && isPosted())
        return;
    try {
        m_session.database().transaction([&] {
            writeTotals(tenders); // a refusal takes them back: money on its way to a phone belongs to its tenders
            backUp();
            postAtOnce();
        });
    } catch (const ConnectionLost &) {
        m_isUncertain = true;
        if (!isKnownAsPosted())
            throw;
    } catch (const DatabaseFault &fault) {
        m_session.WriteErrorMessage(m_bill.lshh(), m_bill.djbh(), fault.details, u"存储过程返回错误号"_s);
        throw;
    }
}

bool BillPosting::isKnownAsPosted()
{
    try {
        return isPosted();
    } catch (const ConnectionLost &) {
        return false;
    }
}

bool BillPosting::isPosted()
{
    const bool isPosted = isPaid(m_session, m_bill.lshh());
    m_isUncertain = false;
    return isPosted;
}

// That of the money, as the account books have it: the checkout may have been open over midnight.
Values BillPosting::day() const
{
    const QString time = m_session.time();
    return { { u"rq"_s, m_session.today() }, { u"ontime"_s, time }, { u"onhour"_s, time.left(2) } };
}

void BillPosting::writeTotals(const Tenders &tenders)
{
    QJsonArray given;
    int count = 0;
    for (int row = 0; row < m_bill.tenders.count(); ++row) {
        QJsonObject tender;
        for (const QString &column :
            { u"rowid"_s, u"shkje"_s, u"sshje"_s, u"zhaol"_s, u"moling"_s, u"cardid"_s, u"jifen"_s })
            tender.insert(column, m_bill.tenders.textAt(row, column));
        given += tender;
        count += m_bill.tenders.valueAt(row, u"sshje").toDouble() != 0
            || m_bill.tenders.textAt(row, u"kind") == Tenders::cash;
    }
    Values totals{ { u"shkje"_s, tenders.tendered() }, { u"sshje"_s, tenders.due() }, { u"zhaol"_s, tenders.change() },
        { u"moling"_s, tenders.roundOff() }, { u"yhje"_s, tenders.rebate() }, { u"ysje"_s, tenders.listed() },
        { u"zhkje"_s, rounded(tenders.listed() - tenders.due()) }, { u"jels_count"_s, count } };
    totals.set(day());
    m_bill.storeHead(m_session.database(), totals);
    m_session.database().run(uR"(
        update tmp_pos_jels j set (shkje, sshje, zhaol, moling, cardid, jifen) = (g.shkje, g.sshje, g.zhaol, g.moling, g.cardid, g.jifen)
        from jsonb_to_recordset(cast(:given as jsonb)) g(rowid integer, shkje numeric, sshje numeric, zhaol numeric, moling numeric, cardid text, jifen numeric)
        where j.lshh = :lshh and j.RowID = g.rowid)"_s,
        { { u"given"_s, QString::fromUtf8(QJsonDocument(given).toJson(QJsonDocument::Compact)) },
            { u"lshh"_s, m_bill.lshh() } });
}

// For the day on which the database is lost. The disk may take its time; a bill is sold without them too.
void BillPosting::backUp() const
{
    const QString day = m_session.today(), number = m_bill.djbh();
    backUpAside(day, number, u"mast"_s, m_bill.head);
    backUpAside(day, number, u"jels"_s, m_bill.tenders);
    backUpAside(day, number, u"mxls"_s, m_bill.lines);
}

Values BillPosting::names() const
{
    Values bill = m_session.context();
    bill.set({ { u"lshh"_s, m_bill.lshh() }, { u"lshh_id"_s, m_bill.lshh() }, { u"djbh"_s, m_bill.djbh() },
        { u"djlx"_s, m_bill.head.text(u"djlx") }, { u"ktid"_s, m_settings.ktid },
        { u"xiaoph_old"_s, m_bill.head.text(u"xiaoph_old") } });
    return bill;
}

void BillPosting::postAtOnce()
{
    Database &database = m_session.database();
    const Values bill = names();
    database.callDeclared(u"SBP_ls_rq_check"_s, bill); // holds the bill and its goods until all is done
    if (database.run(u"select is_paid(:lshh) as paid"_s, bill).first().value(u"paid").toBool())
        return;
    moveCards();
    database.callDeclared(u"SBP_ls_ChaiLing_ShouKuan"_s, bill);
    closePrescription(database, m_bill);
    database.callDeclared(u"SBP_ls_rq_submit"_s, bill);
    if (m_settings.postsStockAtOnce)
        database.callDeclared(u"SBP_ls_rq_cjkc_new"_s, bill);
    if (m_settings.runsOwnStep)
        database.callDeclared(u"SBP_ls_rq_zdy"_s, bill);
    rememberLimits();
}

// What cards pay with, as the tenders say. A customer who shows no other card is known by this one.
void BillPosting::moveCards()
{
    bool hasCards = false;
    for (int row = 0; row < m_bill.tenders.count(); ++row)
        hasCards = hasCards
            || (!m_bill.tenders.textAt(row, u"cardid").isEmpty()
                && m_bill.tenders.valueAt(row, u"sshje").toDouble() != 0);
    if (!hasCards)
        return;
    const QString card
        = u"from tmp_pos_jels j join Base_Info_Card c on c.CardID = j.cardid join zhbuzl z using (jsfsid) "
          "where j.lshh = :lshh and j.sshje <> 0 order by j.RowID"_s;
    Database &database = m_session.database();
    const Values which{ { u"lshh"_s, m_bill.lshh() } };
    const Rows tenders = database.run(u"select j.*, z.kind, c.CardCode "_s + card, which);
    database.run(
        u"update tmp_pos_mast set (cardid, CardCode, CardName) = (select c.CardID, c.CardCode, c.CardName %1 limit 1) "
        "where lshh = :lshh and cardid = ''"_s.arg(card),
        which);
    for (const Rows::Row tender : tenders) {
        const double money = tender.number(u"sshje"), points = tender.number(u"jifen");
        Values payment = names();
        payment.set({ { u"CardID"_s, tender.text(u"cardid") }, { u"CardCode"_s, tender.text(u"CardCode") },
            { u"username"_s, m_session.user().name } });
        if (tender.text(u"kind") == Tenders::points) {
            payment.set({ { u"djbs"_s, u"LJF"_s }, { u"dx_jifen"_s, points }, { u"jfdxje"_s, money },
                { u"dx_koul"_s, points / money }, { u"Remark"_s, u"积分兑现"_s }, { u"call_id"_s, m_bill.djbh() } });
            database.callDeclared(u"SBP_ls_JiFenDuiXian"_s, payment);
            continue;
        }
        payment.set({ { u"CashMoney"_s, -money }, { u"GiveMoney"_s, 0 }, { u"IsNo_ZongDian"_s, u"是"_s },
            { u"Remark"_s, u"零售储值卡刷卡"_s } });
        database.callDeclared(u"SPC_ZD_Update_Card_ChuZhi"_s, payment);
        database.callDeclared(u"SBP_ls_Card_ChongZhi"_s, payment);
    }
}

// Which goods a member has bought at a price for members that comes only so often. What comes back wasn't bought.
void BillPosting::rememberLimits()
{
    const QString card = m_bill.head.text(u"cardid");
    bool hasLimited = false;
    for (int row = 0; row < m_bill.lines.count(); ++row)
        hasLimited = hasLimited || m_bill.lines.valueAt(row, u"xiangoushl").toDouble() != 0;
    if (card.isEmpty() || !hasLimited)
        return;
    m_session.database().run(uR"(
        insert into Retail_Promotion_hyxgspsl as bought (CardID, spid, rq, xsshl)
        select :card, l.spid, coalesce(sale.rq, :day), sum(l.xiangoushl)
        from tmp_pos_mxls l left join retmast sale on sale.xiaoph = l.sale_xiaoph and l.sale_xiaoph <> ''
        where l.lshh = :lshh and l.xiangoushl <> 0 group by l.spid, sale.rq
        on conflict (CardID, spid, rq) do update set xsshl = bought.xsshl + excluded.xsshl)"_s,
        { { u"card"_s, card }, { u"day"_s, m_bill.head.text(u"rq") }, { u"lshh"_s, m_bill.lshh() } });
}
