#pragma once

#include "client/retail/checkout/OpenPayments.h"
#include "client/retail/screen/BillScreen.h"

struct ModuleCall;

// The till: a bill screen whose bills end with the money in the drawer.
class TLs_Pos_Frm : public BillScreen
{
public:
    TLs_Pos_Frm(Session &session, const ModuleCall &call);

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    bool hasGoods();

    OpenPayments m_payments;
};
