#include "client/retail/bill/BillPosting.h"

#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/SoldBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/shell/BillBackups.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

BillPosting::BillPosting(Session &session, PayableBill &bill)
    : m_session(session)
    , m_bill(bill)
{
}

void BillPosting::prepare(const Tenders &tenders)
{
    m_session.database().callDeclared(u"prepare_bill"_s, m_bill.paidWith(tenders));
}

void BillPosting::postPrepared()
{
    Values bill = m_session.context();
    bill.set(u"lshh"_s, m_bill.serial());
    m_session.database().callDeclared(u"pay_bill"_s, bill);
    backUp();
}

void BillPosting::post(const Tenders &tenders)
{
    if (m_isUncertain && isPosted())
        return;
    Values bill = m_session.context();
    bill.set(m_bill.paidWith(tenders));
    try {
        m_session.database().callDeclared(u"pay_bill"_s, bill);
    } catch (const ConnectionLost &) {
        m_isUncertain = true;
        if (!isKnownAsPosted()) {
            backUp(); // it may have been sold
            throw;
        }
    } catch (const DatabaseFault &fault) {
        m_session.WriteErrorMessage(m_bill.serial(), m_bill.number(), fault.details, u"存储过程返回错误号"_s);
        throw;
    }
    backUp();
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
    const bool isPosted = isPaid(m_session, m_bill.serial());
    m_isUncertain = false;
    return isPosted;
}

// What was sold, for the day on which the database is lost. The disk may take its time; a bill is sold without them
// too.
void BillPosting::backUp() const
{
    const QString day = m_session.today(), number = m_bill.number();
    backUpAside(day, number, u"mast"_s, m_bill.head);
    backUpAside(day, number, u"jels"_s, m_bill.tenders);
    backUpAside(day, number, u"mxls"_s, m_bill.lines);
}
