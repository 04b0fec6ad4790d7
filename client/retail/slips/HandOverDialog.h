#pragma once

#include "client/retail/bill/Tenders.h"
#include "platform/widgets/Dialog.h"

class Session;
struct PayableBill;
struct TillSettings;

// Shows what the customer will pay, and hands the bill over as a slip. Accepted: it waits for the cashier.
class TLs_Pos_huajia_ShouKuan : public Dialog
{
public:
    TLs_Pos_huajia_ShouKuan(QWidget *at, Session &session, PayableBill &bill, const std::function<void()> &prepare);

    const Tenders &amounts() const { return m_amounts; }

private:
    Tenders m_amounts;
};
