#pragma once

#include "client/retail/screen/BillScreen.h"

struct ModuleCall;

// The commands of those who price bills for the cashier, and how such a bill ends: here and in the clinic.
BillScreenKind slipScreen(const QString &function);
// Once that is confirmed, `prepare` comes first.
std::optional<QStringList> handOverSlip(
    BillScreen &station, const std::function<void()> &prepare = [] {});

// The slip station: a clerk prices the goods and hands the slip over, the customer pays at a till.
class TLs_pos_huajia : public BillScreen
{
public:
    TLs_pos_huajia(Session &session, const ModuleCall &call);
};
