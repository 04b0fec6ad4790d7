#pragma once

#include <QString>

class Session;
class Tenders;
struct PayableBill;
struct TillSettings;

// A priced bill becomes a slip, which waits until a cashier takes the money. May be called again after any failure: the
// slip keeps its number.
void handOver(Session &session, const TillSettings &settings, PayableBill &bill, const Tenders &amounts);
