#pragma once

#include <QString>

class Session;
class Tenders;
struct Counter;
struct PayableBill;
struct TillSettings;

// A priced bill becomes a slip, which waits until a cashier takes the money. May be called again after any failure: the
// slip keeps its number.
void handOver(Session &session, PayableBill &bill, const Tenders &amounts);

// The bill (lshh) that pays a slip. It costs what the slip says, except that low prices for members are asked for
// again, and all prices on another day: the counter is told when that changes the sum.
QString takeSlip(Session &session, const TillSettings &settings, const QString &slip, Counter &counter);

// Whether the slip that this bill changes was paid or deleted meanwhile.
bool hasLostSlip(Session &session, const PayableBill &bill);
void becomeNewSlip(Session &session, PayableBill &bill);
