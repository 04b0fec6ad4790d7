#pragma once

#include <QString>

// What the scanned code of a medical device says. It comes as it is printed,
// "(01)06901234567892(17)260101(10)A12(21)7", or without brackets; then a separator should end what may have any
// length.
struct DeviceCode
{
    QString identifier; // the product, 14 characters; what begins otherwise comes as it was typed
    QString made = {}, expires = {}; // yyyy-mm-dd, or the month alone when the code has no day
    QString batch = {}, serial = {};
    QString text = {}; // as printed, and without commas: lines keep a list of them
    QString unseparated = {}; // when nothing tells where the batch ends: all of it, with the serial number

    QString batchAndSerial() const { return serial.isEmpty() ? batch : batch + u'/' + serial; }
};

DeviceCode deviceCode(const QString &scanned, bool hasSerial = true); // asked for what is `unseparated`
