#include "client/shell/CashDrawer.h"

#include "platform/data/Errors.h"
#include "platform/devices/Port.h"

// ESC @ sets the printer up, ESC p opens: pin 0, then how long the current is on and off.

void OpenCashDrawerByPrinter()
{
    try {
        sendToPrinter({}, QByteArray::fromHex("1B401B700032C8"));
    } catch (const Refused &) { // nor has this till a drawer then
    }
}

void OpenCashDrawerPort(const QString &port) { sendTo(port, QByteArray::fromHex("1B70003CFF")); }
