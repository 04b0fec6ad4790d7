#include "client/retail/checkout/Receipts.h"

#include "client/retail/bill/RetailProfile.h"
#include "client/retail/bill/TillSettings.h"
#include "client/retail/checkout/PrintPrompt.h"
#include "client/shell/CashDrawer.h"
#include "client/shell/Report.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

Receipts::Receipts(QWidget *at, Session &session, const TillSettings &settings, const QString &type)
    : m_at(at)
    , m_session(session)
    , m_settings(settings)
    , m_type(type)
{
}

void Receipts::handOut(const SoldBill &bill, const std::function<void(const QString &text)> &say)
{
    const bool byTemplate = m_settings.printsByTemplate, hasDrawer = !m_settings.cashBoxType.isEmpty(),
               isSlip = bill.head.first().text(u"djlx") == slipProfile.type;
    const QString done = isSlip ? u"划价单已保存"_s : u"款已收过"_s; // nobody has paid a slip yet
    const QString notPrinted = u"打印失败，请检查是否缺纸，打印机数据线没有接好！"_s;
    const auto attempt = [&](const QString &failed, const std::function<void()> &work) {
        try {
            work();
        } catch (const Refused &refused) {
            if (m_settings.printsReceipt || hasDrawer) // else nobody misses it
                say(done + u'，' + failed + u'\n' + refused.text);
        }
    };
    if (hasDrawer && !byTemplate)
        attempt(u"钱箱没有打开！"_s, [this] { openDrawer(); });

    const bool hasDoses = bill.head.first().number(u"copys") > 1;
    PrintAnswer answer = byTemplate && hasDoses ? PrintAnswer::Batch : PrintAnswer::Receipt;
    if (!m_settings.printsReceipt)
        answer = PrintAnswer::None;
    else if (m_settings.asksBeforePrinting) {
        const QString one = u"打印小票"_s, batch = u"打印一批"_s;
        QString usual = m_settings.printPromptDefault;
        if (m_settings.printsHerbsInBatch && (hasDoses || isSlip))
            usual = hasDoses ? batch : one;
        answer = askToPrint(m_at, usual == batch && !hasDoses ? one : usual, hasDoses);
    }

    if (answer == PrintAnswer::None || byTemplate)
        attempt(u"小票没有保存！"_s, [&] { composeReceipt(m_settings, bill); }); // somebody may want it later
    if (answer != PrintAnswer::None)
        attempt(notPrinted, [&] { print(bill, answer == PrintAnswer::Batch); });
    else if (m_settings.printsReceipt && byTemplate && hasDrawer && !isSlip)
        OpenCashDrawerByPrinter();
}

void Receipts::print(const SoldBill &bill, bool wantsBatch)
{
    const bool inBatch = wantsBatch && !bill.herbs().isEmpty();
    if (m_settings.printsByTemplate) {
        receiptReport(m_session, m_settings, bill, inBatch).print(m_at, copiesOf(bill));
        return;
    }
    printReceipt(m_settings, bill, inBatch);
}

QString Receipts::screen() const { return m_type == slipProfile.type ? u"Ls_pos_huajia813"_s : u"Ls_Pos"_s; }

void Receipts::checkMayPrintAgain() const
{
    if (!m_session.mayDo(screen(), u"20008"_s))
        throw Refused(u"对不起，您没有“重复打印最后一张小票”的权限!"_s);
}

void Receipts::printAgain(const SoldBill &bill, bool wantsBatch)
{
    if (hasInMenu(m_session, screen()))
        checkMayPrintAgain();
    printCopy(bill, wantsBatch);
}

void Receipts::printCopy(SoldBill bill, bool wantsBatch)
{
    bill.copied = m_session.now().toString(u"yyyy-MM-dd hh:mm"_s);
    print(bill, wantsBatch);
}

void Receipts::printLast() { printNumbered({}, {}); }

void Receipts::printNumbered(const QString &digits, const QString &day)
{
    checkMayPrintAgain();
    const SoldBill bill
        = digits.isEmpty() ? lastBill(m_session, m_settings, m_type) : billNumbered(m_session, digits, day);
    if (bill.head.isEmpty())
        throw Refused(digits.isEmpty() ? u"本款台还没有收过款，没有小票可以打印。"_s
                                       : u"%1 没有小票号以 %2 结尾的小票，请检查日期和号码。"_s.arg(day, digits));
    const bool hasDoses = bill.head.first().number(u"copys") > 1;
    printCopy(bill, hasDoses && (m_settings.printsByTemplate || m_settings.printsHerbsInBatch)); // as at first
}

// An open bill has no number yet, and a barcode needs one.
void Receipts::design(const SoldBill &bill, bool inBatch)
{
    Report receipt = receiptReport(m_session, m_settings, bill, inBatch);
    const QString number = bill.head.first().text(u"xiaoph").replace(u"草"_s, u"00000001"_s);
    receipt.data.setVariable(u" 单据变量"_s, u"xiaoph#xiaoph"_s, number);
    receipt.design(m_at);
}

void Receipts::openDrawer()
{
    if (m_settings.printsByTemplate)
        OpenCashDrawerByPrinter();
    else
        atDevice(m_settings, [this] { OpenCashDrawerPort(m_settings.cashBoxPort); });
}

void afterPayment(const std::function<void()> &work)
{
    const QString done = u"这一单已经完成，请不要重复收款或退款。\n"_s;
    try {
        work();
    } catch (ConnectionLost &lost) {
        lost.text = done + u"与数据库服务器的连接已断开，恢复后可以继续。"_s;
        throw;
    } catch (DatabaseFault &fault) {
        fault.text.prepend(done);
        throw;
    } catch (Refused &refused) {
        if (!refused.text.isEmpty())
            refused.text.prepend(done);
        throw;
    }
}
