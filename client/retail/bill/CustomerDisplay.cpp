#include "client/retail/bill/CustomerDisplay.h"

#include "platform/devices/Port.h"

using namespace Qt::StringLiterals;

void ShowCustomerDisplay(const QString &port, QStringView item, const QString &value)
{
    const char lamp = item == u"单价" ? '1' : item == u"应收" ? '2' : item == u"找零" ? '4' : '\0';
    QByteArray bytes = "\x1B@";
    if (lamp)
        bytes = QByteArray("\x1Bs") + lamp + "\x1BQA" + value.trimmed().toLatin1() + '\r';
    sendTo(port, bytes, displayBaud);
}
