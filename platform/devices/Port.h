#pragma once

#include <QByteArray>
#include <QString>

// Where text receipts, drawer pulses and display texts go. A port is named as people know it: LPT1, COM2, a path such
// as /dev/usb/lp0 or that of a file, or the name of a printer, which gets the bytes as they are.
//
// All of these return when the device has taken the bytes, and refuse within a second when it is missing or doesn't
// take them: a sale never waits for a printer. A file is made, or emptied, first.

void sendTo(const QString &port, const QByteArray &bytes, int baud = 9600);
// An empty name is the default printer of the system.
void sendToPrinter(const QString &printer, const QByteArray &bytes);

inline constexpr int displayBaud = 2400; // of customer displays
