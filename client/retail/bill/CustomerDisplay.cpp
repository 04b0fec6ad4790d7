#include "client/retail/bill/CustomerDisplay.h"

#include "client/retail/bill/TillSettings.h"
#include "platform/data/Errors.h"
#include "platform/devices/Port.h"

using namespace Qt::StringLiterals;

CustomerDisplay::CustomerDisplay(const TillSettings &settings, const std::function<void(const QString &text)> &complain)
    : m_port(settings.displayType.isEmpty() ? QString() : settings.displayPort)
    , m_complain(complain)
{
}

void CustomerDisplay::show(QStringView item, const QString &value)
{
    if (m_port.isEmpty())
        return;
    try {
        ShowCustomerDisplay(m_port, item, value);
    } catch (const Refused &refused) {
        m_port.clear();
        m_complain(u"显示错误："_s + refused.text);
    }
}

void ShowCustomerDisplay(const QString &port, QStringView item, const QString &value)
{
    const char lamp = item == u"单价" ? '1' : item == u"应收" ? '2' : item == u"找零" ? '4' : '\0';
    QByteArray bytes = "\x1B@";
    if (lamp)
        bytes = QByteArray("\x1Bs") + lamp + "\x1BQA" + value.trimmed().toLatin1() + '\r';
    sendTo(port, bytes, displayBaud);
}
