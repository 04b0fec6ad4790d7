#pragma once

#include "client/retail/bill/SoldBill.h"
#include "client/retail/bill/TillSettings.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
struct KeptLayout;

// One retail bill or priced slip as it was, wherever it is by now, and its receipt once more.
class Tcaxun_recur_ls : public Page
{
public:
    Tcaxun_recur_ls(Session &session, const QString &bill); // its lshh or djbh

private:
    Grid *makeGrid(Dataset &rows, const KeptLayout &layout);
    void print(bool inBatch);

    Session &m_session;
    SoldBill m_bill;
    Dataset m_head, m_tenders, m_lines;
};
