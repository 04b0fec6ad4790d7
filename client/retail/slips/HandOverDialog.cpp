#include "client/retail/slips/HandOverDialog.h"

#include "client/retail/bill/HandOver.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/checkout/ShownCard.h"
#include "platform/data/Format.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

TLs_Pos_huajia_ShouKuan::TLs_Pos_huajia_ShouKuan(
    QWidget *at, Session &session, PayableBill &bill, const std::function<void()> &prepare)
    : Dialog(at, u"划价结账"_s)
    , m_amounts(bill.tenders, bill.sum(u"ysje"), bill.sum(u"sshje"))
{
    auto *const rows = new QGridLayout;
    rows->setHorizontalSpacing(look::fieldGap);
    rows->setVerticalSpacing(look::labelGap);
    const auto add = [&](const QString &caption, const QString &value, look::Text text) {
        const int row = rows->rowCount();
        rows->addWidget(look::makeLabel(caption, look::Text::TillLabel), row, 0);
        rows->addWidget(look::makeLabel(value, text), row, 1, Qt::AlignRight);
    };
    if (const QString card = bill.head.text(u"CardCode"); !card.isEmpty()) // it may be that of the patient before
        add(u"会员："_s, bill.head.text(u"CardName") + u' ' + card, look::Text::TillValue);
    add(u"应收金额："_s, asMoney(m_amounts.sum()), look::Text::TillValue);
    add(u"抹零："_s, asMoney(m_amounts.roundOff()), look::Text::TillValue);
    add(u"实收金额："_s, asMoney(m_amounts.paid()), look::Text::AmountToCollect);
    content()->addLayout(rows);
    QPushButton *const confirm = addConfirm(u"确定(&Z)"_s, [&, this] {
        if (hasLostSlip(session, bill)) {
            if (!ask(this,
                    u"原划价单 %1 已经收款或删除。\n要把现在的商品作为新的划价单吗？已经收过款的商品请先删除。"_s.arg(
                        bill.head.text(u"xiaoph_old"))))
                throw Refused();
            becomeNewSlip(session, bill);
        }
        prepare();
        handOver(session, bill, m_amounts);
    });
    addCancel(u"取  消"_s);
    acceptScans(this, [&, this](const QString &code) { return isShownCard(this, session, bill, code) && false; });
    resize(420, 270);
    confirm->setFocus();
}
