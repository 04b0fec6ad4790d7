#include "client/retail/bill/Tenders.h"

#include "client/retail/bill/Refusals.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr double mostChange = 1000; // a customer doesn't give that much more than he owes; a scanned barcode does

[[noreturn]] void refuse(const QString &text) { throw FieldRefused(u"shkje"_s, text); }

} // namespace

Tenders::Tenders(Dataset &rows, double listed, double sum)
    : m_rows(rows)
    , m_listed(rounded(listed))
    , m_sum(rounded(sum))
    , m_paid(rounded(m_sum, 1))
    , m_roundOff(rounded(m_sum - m_paid))
{
    if (rows.isEmpty())
        throw Refused(u"收款方式不能为空,请重新结账！"_s);
    rows.eachRow([&] { rows.set({ { u"shkje"_s, 0 }, { u"sshje"_s, 0 }, { u"zhaol"_s, 0 }, { u"moling"_s, 0 } }); });
}

double Tenders::due() const { return rounded(m_paid - m_rebate); }

double Tenders::change() const { return rounded(tendered() - due()); }

double Tenders::sumOf(QStringView column) const
{
    double sum = 0;
    for (int row = 0; row < m_rows.count(); ++row)
        sum += m_rows.valueAt(row, column).toDouble();
    return rounded(sum);
}

double Tenders::others(const QString &method) const
{
    double sum = 0;
    for (int row = 0; row < m_rows.count(); ++row)
        if (m_rows.textAt(row, u"jsfsid") != method)
            sum += m_rows.valueAt(row, u"shkje").toDouble();
    return rounded(sum);
}

void Tenders::setRebate(double rebate)
{
    if (std::abs(rebate) > std::abs(m_paid)) // or the drawer would pay for a bill that costs nothing
        throw FieldRefused(u"yhje"_s, u"优惠金额不能大于实收金额,请重新填写！"_s);
    if (rebate * m_paid < 0) // nobody pays more than the goods cost, or gets more back
        throw FieldRefused(u"yhje"_s, u"优惠金额填写错误,请重新填写！"_s);
    const bool isExact = change() == 0; // nobody has counted money yet
    m_rebate = rounded(rebate);
    if (isExact && m_rows.locate({ { u"kind"_s, cash } }) && m_rows.number(u"shkje") != 0)
        choose(m_rows.text(u"jsfsid"));
    m_rows.eachRow([&] { // what he has given stays
        if (m_rows.text(u"kind") == cash && m_rows.number(u"shkje") != 0)
            m_rows.set({ { u"sshje"_s, rounded(due() - others(m_rows.text(u"jsfsid"))) },
                { u"moling"_s, rounded(m_roundOff + m_rebate) } });
    });
}

void Tenders::setRefund(double due, double rebate)
{
    m_rebate = rounded(rebate);
    m_paid = rounded(due + rebate);
    m_roundOff = rounded(m_sum - m_paid);
}

bool Tenders::isCoveredWithout(const QString &method) const
{
    const double rest = rounded(due() - others(method));
    return due() >= 0 ? rest <= 0 : rest >= 0;
}

// What cards pay beside this way, when that leaves a rest: the customer has shown them for it.
double Tenders::cardsBeside(const QString &method) const
{
    double sum = 0;
    for (int row = 0; row < m_rows.count(); ++row)
        if (m_rows.textAt(row, u"jsfsid") != method && !m_rows.textAt(row, u"cardid").isEmpty())
            sum += m_rows.valueAt(row, u"shkje").toDouble();
    return std::abs(rounded(sum)) < std::abs(due()) ? rounded(sum) : 0;
}

double Tenders::openFor(const QString &method) const
{
    return rounded(due() - (isCoveredWithout(method) ? cardsBeside(method) : others(method)));
}

void Tenders::choose(const QString &method, double amount)
{
    const bool isCovered = isCoveredWithout(method), keepsCards = cardsBeside(method) != 0;
    m_rows.eachRow([&] {
        const bool isChosen = m_rows.text(u"jsfsid") == method;
        const bool isCash = m_rows.text(u"kind") == cash;
        if (isChosen)
            m_rows.set({ { u"shkje"_s, amount }, { u"sshje"_s, isCash ? amount : 0 }, { u"zhaol"_s, 0 },
                { u"moling"_s, isCash ? rounded(m_roundOff + m_rebate) : 0 } });
        else if (isCovered && !(keepsCards && !m_rows.text(u"cardid").isEmpty()))
            m_rows.set({ { u"shkje"_s, 0 }, { u"sshje"_s, 0 }, { u"zhaol"_s, 0 }, { u"moling"_s, 0 } });
    });
    if (!m_rows.locate({ { u"jsfsid"_s, method } }))
        throw Refused(u"结算方式定位错误,请重新结账!"_s);
}

void Tenders::checkSign(const QString &name, double given) const
{
    if (given > 0 && due() < 0)
        refuse(u"退货时%1要填负数,例如 %2"_s.arg(name, formatted(-given)));
    if (given < 0 && due() > 0)
        refuse(u"正常销售%1不能为负数,请重新结账!"_s.arg(name));
}

void Tenders::settle()
{
    double otherwise = 0; // than in cash
    m_rows.eachRow([&] {
        checkSign(m_rows.text(u"jsfsmch"), m_rows.number(u"shkje"));
        if (m_rows.text(u"kind") == cash)
            return;
        const double given = rounded(m_rows.number(u"shkje"));
        otherwise += given;
        m_rows.set({ { u"sshje"_s, given }, { u"zhaol"_s, 0 } });
        if (given == 0) // shown, and then another way was chosen
            m_rows.set({ { u"cardid"_s, QString() }, { u"jifen"_s, 0 } });
    });
    otherwise = rounded(otherwise);
    const double wanted = due();
    if (wanted >= 0 ? otherwise > wanted : otherwise < wanted)
        refuse(u"非现金实收金额汇总不能大于单据总实收总额!"_s);

    m_rows.eachRow([&] {
        if (m_rows.text(u"kind") == cash)
            m_rows.set(
                { { u"sshje"_s, rounded(wanted - otherwise) }, { u"moling"_s, m_roundOff }, { u"zhaol"_s, change() } });
    });
    if (const double collected = sumOf(u"sshje"); collected != wanted)
        refuse(u"实收金额%1和收款方式汇总金额%2不一致,请重新核对钱物"_s.arg(asMoney(wanted), asMoney(collected)));
    if (m_paid > 0 && change() < 0)
        refuse(u"还差 %1 元，请重新输入收款金额。\n其余用别的方式付款，请按 F6 选择"_s.arg(asMoney(-change())));
    if (change() >= mostChange)
        refuse(u"收款金额 %1 元填写有误,请重新填写"_s.arg(asMoney(tendered())));
    if (m_paid < 0 && change() > 0)
        refuse(u"退货时找零不能为正请重新输入,请重新核对钱物"_s);
    if (m_paid == 0 && change() != 0)
        refuse(u"收款金额为零时找零只能为零，重新输入,请重新核对钱物"_s);
}
