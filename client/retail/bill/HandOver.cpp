#include "client/retail/bill/HandOver.h"

#include "client/definitions/Definition.h"
#include "client/retail/bill/BillLines.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/bill/SoldBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

void handOver(Session &session, PayableBill &bill, const Tenders &amounts)
{
    Values slip = session.context();
    slip.set({ { u"lshh"_s, bill.serial() },
        { u"head"_s,
            bill.keep({ { u"ysje"_s, amounts.listed() }, { u"sshje"_s, amounts.paid() },
                { u"moling"_s, amounts.roundOff() }, { u"zhkje"_s, rounded(amounts.listed() - amounts.paid()) } }) } });
    bill.head.set(u"xiaoph", session.database().callDeclared(u"hand_over_slip"_s, slip).first().value(0));
    bill.head.post();
}

// The customer may have them in his bag: a gift whose offer has ended, say.
static QString goneFrom(const Rows &slip, const Dataset &bill)
{
    QMap<QString, double> gone; // pieces, by name
    for (const Rows::Row line : slip)
        gone[line.text(u"spmch")] += line.number(u"shl");
    for (int row = 0; row < bill.count(); ++row)
        gone[bill.textAt(row, u"spmch")] -= bill.valueAt(row, u"shl").toDouble();
    QString text;
    for (const auto &[name, pieces] : gone.asKeyValueRange())
        if (rounded(pieces) > 0)
            text += u"\n不再包括：%1 × %2"_s.arg(name, formatted(pieces));
    return text;
}

// What the clerk has taken back, or a supervisor has allowed him to.
static QMap<QString, Returned::Goods> takenBack(const Rows &slip)
{
    QMap<QString, Returned::Goods> back;
    for (const Rows::Row line : slip)
        if (const double pieces = -line.number(u"shl"); pieces > 0) {
            Returned::Goods &same = back[line.text(u"spid")];
            same.pieces += pieces;
            same.price = std::max(same.price, line.number(u"dj"));
        }
    return back;
}

QString takeSlip(Session &session, const TillSettings &settings, const QString &slip, Counter &counter)
{
    const Definition definition(session, slipProfile.type);
    BillHead head(session, settings, definition);
    const Rows goods = head.take(slip);
    if (const QString card = head.row().text(u"CardCode"); !head.keepCard()) {
        head.row().post();
        counter.warn(cardLost(card));
    }
    Counter here = counter;
    here.mayReturn = [&counter, allowed = takenBack(goods)](
                         const Returned &back) { return back.isWithin(allowed) || counter.mayReturn(back); };
    BillLines lines(session, slipProfile, settings, definition, head, here);
    lines.open(goods);
    try {
        lines.settlePrices();
    } catch (const Withdrawn &) { // what comes back would bring more by now; the prescription is free again
        session.database().call(u"discard_till_bill"_s, { { u"lshh"_s, head.serial() } });
        throw;
    } catch (const Refused &changed) {
        counter.warn(changed.text + goneFrom(goods, lines.rows()));
    }
    return head.serial();
}

bool hasLostSlip(Session &session, const PayableBill &bill)
{
    const QString slip = bill.head.text(u"xiaoph_old");
    return !slip.isEmpty()
        && session.database()
               .run(u"select from tmp_pos_mast_hj where xiaoph = :slip"_s, { { u"slip"_s, slip } })
               .isEmpty();
}

void becomeNewSlip(Session &session, PayableBill &bill)
{
    session.database().run(u"update tmp_pos_mast set (xiaoph_old, lshh_hj) = ('', '') where lshh = :lshh"_s,
        { { u"lshh"_s, bill.serial() } });
    bill.head.reopen();
}
