/*
 * Puts goods into whatever a window collects them in. addLines() first fills the head of a
 * document that lacks lines, then looks for a bill screen and scans articles there; only without
 * one does it fill the grids that can be edited. Both ways count what is there already and add
 * just the rest.
 */
#include "tests/client/sweeps/Lines.h"

#include "client/documents/DocumentForm.h"
#include "client/retail/screen/BillScreen.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "tests/client/retail/CashierSteps.h"

namespace {

void fillHead(OpenDocument &document)
{
    // One row joins a partner and two places, so first() needs all three in the database.
    document.head().set(
        document.session()
            .database()
            .run(u"select d.*, h.*, h.hw as dchw, h.huowname as dchwname, e.hw as drhw, e.huowname as drhwname "
                 "from mchk d, huoweizl h, huoweizl e "
                 "where d.danwbh = '01010001' and h.hw = 'HWI00000001' and e.hw = 'HWI00000002'"_s)
            .first()
            .values());
}

void fillBill(BillScreen &screen, int count)
{
    static const QStringList codes = articlesToSell(screen.session().database());
    const int there = int(screen.lines().totals().count);
    // With 1 there and 2 wanted, one code is scanned, the second. With 3 there the difference is
    // -1, which mid() would take for all the rest; qMax makes it 0.
    for (const QString &code : codes.mid(there, qMax(0, count - there)))
        guarded(&screen, [&] { screen.takeScan(code); });
}

// Goods with a batch, as lines of documents name them.
Rows goodsToList(Database &database)
{
    // One batch for each article, at most 50 articles. The amounts agree: 10 and 13 percent of it,
    // 1.3, make 11.3.
    return database.run(uR"(
        select p.*, g.*, 1 as shl, 1 as kpshl, 13 as shlv, 11.3 as dbje, 10 as dj, 10 as je, 1.3 as she, 11.3 as hshj,
               11.3 as hsje, '合格' as gsp_check, g.spid as djbh, g.spid as lshh
        from (select distinct on (spid) * from Store_pihao_pici where shl > 9 order by spid, guidpici) p
        join spkfk g using (spid) order by g.spid limit 50)"_s);
}

// Past what follows from a typed one.
void fillLines(Dataset &lines, const Rows &goods, int count)
{
    try {
        for (int n = lines.count(); n < count; ++n) {
            lines.append();
            // Looks again before each value, because setting one may have filled others.
            for (const Values::Value &each : goods[n].values())
                if (lines.has(each.name) && (lines.text(each.name).isEmpty() || lines.text(each.name) == u"0"))
                    lines.set(each.name, each.value);
            lines.post();
        }
    } catch (const std::exception &) { // it wants something else first
        // Drops the line that was begun; those already posted stay.
        lines.cancel();
    }
}

} // namespace

void addLines(QWidget &window, Database &database, int count)
{
    const QPointer<QWidget> still(&window);
    // Asked once, by the first call; later calls reuse the same rows.
    static const Rows goods = goodsToList(database);
    if (!still)
        return;
    if (auto *const form = dynamic_cast<Tdj_design_frm *>(&window); form && form->document().lacksLines())
        fillHead(form->document());
    QList<QWidget *> parts = window.findChildren<QWidget *>();
    // findChildren() leaves out the window itself, which may be the screen or the grid.
    parts.prepend(&window);
    for (QWidget *const each : std::as_const(parts))
        if (auto *const screen = dynamic_cast<BillScreen *>(each))
            return fillBill(*screen, count);
    for (QWidget *const each : std::as_const(parts))
        if (auto *const grid = dynamic_cast<Grid *>(each); grid && grid->isVisible() && !grid->isReadOnly()
            && grid->dataset() && grid->dataset()->has(u"spid") && !grid->dataset()->isReadOnly())
            fillLines(*grid->dataset(), goods, count);
}
