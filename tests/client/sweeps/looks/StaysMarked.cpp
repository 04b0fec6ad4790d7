/*
 * Marks a row in the middle of each list that has at least two, refreshes the window and compares:
 * the marked rows must have the same values as before, and no new text may appear. Then it goes
 * back to the row marked at first and compares with what was shown there. Each move and refresh is
 * followed by rest(), or half-read details would be compared.
 */
#include "client/query/QueryWindow.h"
#include "platform/widgets/Grid.h"
#include "tests/client/sweeps/Shown.h"
#include "tests/client/sweeps/looks/Look.h"

#include <QAbstractItemView>
#include <QAction>

namespace {

// Whoever reads a list anew still has the row that she had marked, and beside it what belongs to that row: the next
// command is about it.
class StaysMarked : public Look
{
    using Look::Look;

    void rest(QWidget &window)
    {
        const auto *const query = dynamic_cast<const QueryWindow *>(&window);
        // Comes before the question whether it is busy, as reading may start a little late. For a
        // window that isn't a QueryWindow this wait is all there is.
        QTest::qWait(200); // until details follow
        if (!QTest::qWaitFor([&] { return !query || !query->isBusy(); }, 20000))
            walk.fault(u"still reads after 20 seconds"_s);
    }

    // One text for each list, in the order of `grids`, made of the values and not the number of
    // its current row: the same row may stand elsewhere after reading.
    static QStringList marked(const QList<Grid *> &grids)
    {
        QStringList rows;
        for (const Grid *const grid : grids) {
            QStringList cells;
            for (const Values::Value &each : grid->dataset()->values())
                cells += each.value.toString();
            rows += cells.join(u' ').simplified();
        }
        return rows;
    }

    void see(QWidget &window) override
    {
        const QList<QAction *> actions = window.actions();
        const auto refresh = std::ranges::find_if(actions,
            [](const QAction *action) { return action->isEnabled() && action->text().remove(u' ') == u"刷新"_s; });
        if (refresh == actions.end())
            return;
        QList<Grid *> grids;
        for (const QAbstractItemView *const view : window.findChildren<QAbstractItemView *>())
            if (auto *const grid = dynamic_cast<Grid *>(view->parentWidget());
                grid && view->isVisible() && grid->dataset())
                grids += grid;
        (*refresh)->trigger(); // some lists begin with a part of their rows
        rest(window);
        // Asks one way only: text that has gone isn't reported here.
        const auto mustShow = [&](const QStringList &known, const QString &after) {
            for (const QString &text : shownIn(window))
                if (!known.contains(text) && !text.endsWith(u'…'))
                    walk.fault(after + u" shows "_s + text);
        };
        for (Grid *const grid : std::as_const(grids)) {
            if (grid->dataset()->count() < 2)
                continue;
            const int first = grid->dataset()->currentRow();
            const QStringList atFirst = shownIn(window);
            // Row 1 of two, row 2 of five: with two or more it isn't the top one, where a list
            // that lost its mark might begin.
            grid->dataset()->moveTo(grid->dataset()->count() / 2);
            rest(window);
            const QStringList before = marked(grids), shown = shownIn(window);
            (*refresh)->trigger();
            rest(window);
            const QStringList now = marked(grids);
            // Looks at the other lists as well, since their rows may depend on the marked one.
            for (int i = 0; i < grids.size(); ++i)
                if (now.at(i) != before.at(i))
                    walk.fault(u"刷新 goes from %1 to %2"_s.arg(before.at(i), now.at(i)));
            mustShow(shown, u"刷新"_s);
            grid->dataset()->moveTo(first);
            rest(window);
            mustShow(atFirst, u"the way back to a row"_s);
        }
    }
};

} // namespace

std::unique_ptr<Look> staysMarked(Walk &walk) { return std::make_unique<StaysMarked>(walk); }
