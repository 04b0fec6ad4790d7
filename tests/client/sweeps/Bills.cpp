/*
 * Tells how somebody works at one counter window: how goods get on the bill, which numbers can be
 * typed over, which keys end it and when nothing is left. cashierAt() tries a visible bill screen
 * first, then the refund window, and gives nothing for other windows. The steps run later, when
 * the caller calls them, and refer to the window and the database, so both must outlive the
 * Cashier.
 */
#include "tests/client/sweeps/Bills.h"

#include "client/retail/refunds/Refunds.h"
#include "client/retail/screen/BillScreen.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "tests/client/sweeps/Lines.h"
#include "tests/support/TestUser.h"

#include <QTest>

using namespace Qt::StringLiterals;

namespace {

BillScreen *billScreenIn(QWidget &window)
{
    if (auto *const screen = dynamic_cast<BillScreen *>(&window))
        return screen;
    for (QWidget *const each : window.findChildren<QWidget *>())
        if (auto *const screen = dynamic_cast<BillScreen *>(each))
            return screen;
    return nullptr;
}

// All that a customer has brought back of the last sale.
void bringBack(QWidget &refunds, Database &database)
{
    // The greatest xiaoph counts as the last sale. first() needs a row, so something must have
    // been sold before.
    const Rows sales
        = database.run(u"select xiaoph, rq from sold_bills where djlx = '810' order by xiaoph desc limit 1"_s);
    eachField(refunds, [&](Field &field) {
        if (field.name() == u"day")
            field.setText(sales.first().text(u"rq"));
    });
    refunds.findChild<QWidget *>(u"slip"_s)->setFocus();
    type(sales.first().text(u"xiaoph"));
    press(u"Return"_s);
    // Made before the key that may bring up the dialog, and kept until the function ends.
    const Answer lines(u"零售退货选择"_s, u"Ctrl+A, Space, Return"_s);
    press(u"Return"_s);
}

} // namespace

std::optional<Cashier> cashierAt(QWidget &window, Database &database)
{
    // Returns a step for later, so the keys are copied into it. Both answers exist before the keys
    // are pressed and last until the step ends.
    const auto pay = [](const QString &keys) {
        return [keys] {
            Answer checkout(u"收款结帐"_s, u"1, Return, Return, Return"_s), handOver(u"划价结账"_s);
            checkout.mustBeAsked = handOver.mustBeAsked = false; // one of them
            press(keys);
        };
    };
    Cashier cashier;
    if (BillScreen *const screen = billScreenIn(window); screen && screen->isVisible()) {
        // The local screen is copied, as it is gone when the step runs; the references lead to the
        // caller's own objects.
        cashier.takeGoods = [&, screen] {
            addLines(window, database, 2);
            screen->focusLastQuantity();
        };
        cashier.isDone = [screen] { return screen->lines().totals().count == 0; };
        cashier.ends = { { u"paying"_s, pay(u"F12"_s) },
            { u"the next scan"_s,
                [=] {
                    QTest::qWait(100); // nobody is as fast as a scanner
                    type(u"01020003"_s);
                    press(u"Return"_s);
                    // pay() only makes the step, and the second brackets run it at once: F12
                    // follows the scan without a pause.
                    pay(u"F12"_s)();
                } },
            { u"putting aside"_s, [] { press(u"F10"_s); } }, { u"giving up"_s, [] { press(u"Ctrl+F12"_s); }, false } };
        // A place names either a field or a grid column, and the other half stays empty.
        eachField(*screen, [&](const Field &field) {
            if ((field.name() == u"shl" || field.name() == u"dj") && !field.isReadOnly())
                cashier.places += { field.name(), {} };
        });
        for (const GridColumn &column : screen->grid().columns())
            if (column.editable && column.visible)
                cashier.places += { {}, column.field };
    } else if (dynamic_cast<TFrmLs_pos_refund *>(&window)) {
        cashier.takeGoods = [&] { bringBack(window, database); };
        cashier.isDone = [&] { return gridsOf(window).first()->dataset()->isEmpty(); };
        cashier.ends = { { u"paying back"_s, pay(u"Alt+R"_s) } };
        cashier.places = { { {}, u"shl"_s } };
    } else {
        return {};
    }
    return cashier;
}
