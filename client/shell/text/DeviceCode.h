#pragma once

#include <QString>

// What the scanned code of a medical device says: "(01)06901234567892(17)260101(10)A12(21)0007".
struct DeviceCode
{
    QString identifier; // the product, 14 characters; shorter ones come as they were typed
    QString made = {}, expires = {}; // yyyy-mm-dd, or the month alone when the code has no day
    QString batch = {}, serial = {};

    QString batchAndSerial() const { return serial.isEmpty() ? batch : batch + u'/' + serial; }
};

DeviceCode deviceCode(const QString &scanned);
