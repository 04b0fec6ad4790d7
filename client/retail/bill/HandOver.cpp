#include "client/retail/bill/HandOver.h"

#include "client/definitions/Definition.h"
#include "client/retail/bill/BillLines.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/SoldBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/Session.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

void handOver(Session &session, const TillSettings &settings, PayableBill &bill, const Tenders &amounts)
{
    Values slip = session.context();
    slip.set({ { u"lshh"_s, bill.lshh() }, { u"djbh"_s, bill.djbh() }, { u"djlx"_s, bill.head.text(u"djlx") },
        { u"ktid"_s, settings.ktid }, { u"xiaoph_old"_s, bill.head.text(u"xiaoph_old") } });
    session.database().transaction([&] {
        bill.storeHead(session.database(),
            { { u"ysje"_s, amounts.listed() }, { u"sshje"_s, amounts.paid() }, { u"moling"_s, amounts.roundOff() },
                { u"zhkje"_s, rounded(amounts.listed() - amounts.paid()) } });
        session.database().callDeclared(u"SBP_ls_rq_check_huajia"_s, slip);
        closePrescription(session.database(), bill);
        session.database().callDeclared(u"SBP_ls_rq_huajia"_s, slip);
    });
    bill.head.reopen(); // with the slip's number
}

QString takeSlip(Session &session, const TillSettings &settings, const QString &slip, Counter &counter)
{
    Values taken = session.context();
    taken.set({ { u"lshh"_s, slip }, { u"ktid"_s, settings.ktid } });
    const QString lshh = session.database().callDeclared(u"SBP_ls_huajia_jiesuan"_s, taken).first().text(u"lshh_new");
    if (isPaidByPhone(session, lshh)) // what was paid is what it costs
        return lshh;
    const Definition definition(session, slipProfile.type);
    BillHead head(session, settings, definition);
    head.take(lshh);
    BillLines lines(session, slipProfile, settings, definition, head, counter);
    lines.open();
    try {
        lines.settlePrices();
    } catch (const Refused &changed) {
        counter.warn(changed.text);
    }
    return lshh;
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
    bill.storeHead(session.database(), { { u"xiaoph_old"_s, QString() }, { u"lshh_hj"_s, QString() } });
}
