#pragma once

#include <QString>

class Session;
class Tenders;
struct PayableBill;
struct TillSettings;

// A priced bill becomes a slip, which waits until a cashier takes the money. May be called again after any failure: the
// slip keeps its number.
void handOver(Session &session, const TillSettings &settings, PayableBill &bill, const Tenders &amounts);

// Whether the slip that this bill changes was paid or deleted meanwhile.
bool hasLostSlip(Session &session, const PayableBill &bill);
void becomeNewSlip(Session &session, PayableBill &bill);
