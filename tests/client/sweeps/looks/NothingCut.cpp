/*
 * Looks at a window in the room that small screens leave, and reports what can't be read or
 * reached there. For a page the main window takes the size of one screen after the other; a dialog
 * is judged as it opened and, if it is larger than the room with large letters, once more when
 * shrunk. At each size boxes are compared with their parent and neighbours, lists and bill are
 * checked, and painted texts are measured by how much of them is seen. resizeTo lets the layout
 * settle first, or old positions would be judged.
 */
#include "client/retail/screen/BillScreen.h"
#include "platform/widgets/Grid.h"
#include "tests/client/sweeps/Shown.h"
#include "tests/client/sweeps/looks/Look.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QRegularExpression>
#include <QScrollBar>
#include <QSplitter>
#include <QTabBar>
#include <QTableView>

namespace {

// On each screen that shops have, all of a text can be read, and no box lies on another one or beyond the edge. Only
// words in a list or box may end with an ellipsis.
class NothingCut : public Look
{
    using Look::Look;

    struct Screen
    {
        const char *name;
        QSize size; // of the main window between title and task bar
    };
    // Letters of 125 % leave 4/5 of the room: 1366 x 697 becomes 1092 x 557, rounded down.
    static constexpr QSize largeLetters{ 1366 * 4 / 5, 697 * 4 / 5 };
    static constexpr Screen screens[]{ { "1366 x 768", { 1366, 697 } }, { "1024 x 768", { 1024, 697 } },
        { "1366 x 768, letters of 125 %", largeLetters } };

    // What is partly out of sight and can be scrolled to.
    static bool isAtEdge(const QWidget &window, const QWidget *painted, const QRectF &box)
    {
        const QRectF place(painted->mapTo(&window, QPoint()), painted->size());
        // With the right edge at 800, a text that ends beyond 710 is let off.
        if (dynamic_cast<const Grid *>(painted->parentWidget())
            || qobject_cast<const QHeaderView *>(painted->parentWidget()))
            return box.right() > place.right() - 90; // a sum or title of columns that go on there
        // Goes up to the window, since an outer area may scroll where an inner one can't.
        for (const QWidget *each = painted; each && each != &window; each = each->parentWidget()) {
            const auto *const area = qobject_cast<const QAbstractScrollArea *>(each);
            if (!area || qobject_cast<const QHeaderView *>(each))
                continue;
            if (const auto *const table = qobject_cast<const QTableView *>(area)) { // its cells end at its edge, too
                // The cell under the middle of the text decides. If it sticks out on the left or
                // right, the text is let off without asking the scroll bars.
                const QPoint place = table->viewport()->mapFrom(&window, box.center().toPoint());
                const QRect cell = table->visualRect(table->indexAt(place));
                if (cell.left() < 0 || cell.right() >= table->viewport()->width() - 1)
                    return true;
            }
            const QRectF room(area->viewport()->mapTo(&window, QPoint()), area->viewport()->size());
            // Touching the edge by a pixel is enough, but it excuses a text only when the bar of
            // that direction can move. Where nothing scrolls, the text is measured like any other.
            const bool isBeside = box.left() < room.left() + 1 || box.right() > room.right() - 1;
            const bool isBelow = box.top() < room.top() + 1 || box.bottom() > room.bottom() - 1;
            if ((isBeside && area->horizontalScrollBar()->maximum() > 0)
                || (isBelow && area->verticalScrollBar()->maximum() > 0))
                return true;
        }
        return false;
    }

    QString problemOf(QWidget &window, const PaintedText &each) const
    {
        // Letters, too, but only capitals: “1,23…” is a figure, “Tablets…” isn't. What is left of
        // a shortened figure reads like another figure, so it is a fault even in a cell.
        static const QRegularExpression figure(u"^[-0-9A-Z.,:% ]*[0-9][-0-9A-Z.,:% ]*…$"_s);
        const QPointF middle = each.seen.center();
        const QWidget *const painted = window.childAt(int(middle.x()), int(middle.y()));
        if (each.text.trimmed().isEmpty() || each.seen.isEmpty() || !painted || isAtEdge(window, painted, each.box))
            return {};
        // Two pixels of the width may be missing. Of a box 20 high, 15 seen are enough and 13 are
        // not.
        const bool isCut = each.seen.width() < each.box.width() - 2 || each.seen.height() < each.box.height() * 0.7;
        const QWidget *const parent = painted ? painted->parentWidget() : nullptr;
        // Titles of columns aren't cells: an ellipsis is a fault there even after a word.
        const bool isCell = qobject_cast<const QLineEdit *>(painted)
            || (qobject_cast<const QAbstractItemView *>(parent) && !qobject_cast<const QHeaderView *>(parent));
        const bool isShort = each.text.endsWith(u'…') && (!isCell || each.text.contains(figure));
        return isCut ? u"cut"_s : isShort ? u"shortened"_s : QString();
    }

    // Parts of a box belong to it, and what moves the edge between two lists to both.
    static bool isPart(const QWidget &widget)
    {
        if (qobject_cast<const QSplitterHandle *>(&widget))
            return true;
        for (const QWidget *each = widget.parentWidget(); each; each = each->parentWidget())
            if (qobject_cast<const QLineEdit *>(each) || qobject_cast<const QComboBox *>(each)
                || qobject_cast<const QAbstractItemView *>(each) || qobject_cast<const QTabBar *>(each))
                return true;
        return false;
    }

    static bool isScrolled(const QWidget *page)
    {
        // A viewport holds something larger that is moved about in it, so its children may reach
        // beyond it.
        const auto *const area = qobject_cast<const QAbstractScrollArea *>(page->parentWidget());
        return area && area->viewport() == page;
    }

    // Somebody may know a box by its text or caption.
    static QString nameOf(const QWidget &box)
    {
        const QString text = box.property("text").toString();
        return QLatin1String(box.metaObject()->className()) + u" “"_s
            + (!text.isEmpty()                       ? text
                    : box.accessibleName().isEmpty() ? box.objectName()
                                                     : box.accessibleName())
            + u'”';
    }

    // Goes down box by box. A geometry is relative to the parent, so only children of the same one
    // are compared. isPart ends the way down at fields, lists and tabs, whose inner widgets may
    // lie on each other.
    void lookForHidden(const QWidget &page, const QString &screen)
    {
        QList<const QWidget *> boxes;
        for (const QObject *const each : page.children())
            if (const auto *const box = qobject_cast<const QWidget *>(each);
                box && box->isVisible() && !box->isWindow() && !isPart(*box) && !box->geometry().isEmpty())
                boxes += box;
        for (auto box = boxes.cbegin(); box != boxes.cend(); ++box) {
            if (!isScrolled(&page) && !page.rect().contains((*box)->geometry()))
                walk.fault(screen + u": beyond the edge: "_s + nameOf(**box));
            // Starting behind the box reports a pair once. Boxes that merely touch don't
            // intersect: one from 0 to 9 and one that begins at 10 pass.
            for (auto other = box + 1; other != boxes.cend(); ++other)
                if ((*box)->geometry().intersects((*other)->geometry()))
                    walk.fault(screen + u": "_s + nameOf(**other) + u" lies on "_s + nameOf(**box));
            lookForHidden(**box, screen);
        }
    }

    static BillScreen *billIn(QWidget &window)
    {
        // findChildren leaves out the window itself, which may be the bill.
        QList<QWidget *> places = window.findChildren<QWidget *>();
        places.prepend(&window);
        for (QWidget *const each : std::as_const(places))
            if (auto *const bill = dynamic_cast<BillScreen *>(each); bill && bill->isVisible())
                return bill;
        return nullptr;
    }

    // A cashier has no time to scroll: goods, quantity, price, sum and commands are there.
    void lookAtBill(BillScreen &bill, const QString &screen)
    {
        // Begins with the bill itself and goes up to the main window: a scroll bar with room to
        // move at one of these levels means that part of the bill is hidden.
        for (const QWidget *each = &bill; each; each = each->parentWidget())
            if (const auto *const area = qobject_cast<const QAbstractScrollArea *>(each);
                area && (area->verticalScrollBar()->maximum() > 0 || area->horizontalScrollBar()->maximum() > 0))
                walk.fault(screen + u": the bill is larger than its window"_s);
        // Only sideways: a bill with many lines may scroll down.
        if (bill.grid().view()->horizontalScrollBar()->maximum() > 0)
            walk.fault(screen + u": the goods are wider than their list"_s);
    }

    // People see what they will find before they ask for it.
    void lookForHeadings(const QWidget &window, const QString &screen)
    {
        // A length of 0 means that no column is shown. A list that hides its header isn't asked.
        for (const QTableView *const list : window.findChildren<QTableView *>())
            if (list->isVisible() && !list->horizontalHeader()->isHidden() && list->horizontalHeader()->length() == 0)
                walk.fault(screen + u": a list without headings"_s);
    }

    void look(QWidget &window, const QString &screen)
    {
        lookForHidden(window, screen);
        lookForHeadings(window, screen);
        if (BillScreen *const bill = billIn(window))
            lookAtBill(*bill, screen);
        for (const PaintedText &each : paintedIn(window))
            if (const QString problem = problemOf(window, each); !problem.isEmpty())
                walk.fault(screen + u": "_s + problem + u" “"_s + each.text + u'”');
    }

    // Fields that flow into another row ask the boxes around them for its height.
    static void resizeTo(QWidget &window, const QSize &size)
    {
        window.resize(size);
        // Each wait lets the event loop handle pending layout requests, which can post new ones
        // for the box further out.
        for (int level = 0; level < 4; ++level)
            QTest::qWait(1);
    }

    void see(QWidget &window) override
    {
        // An empty bill has no goods whose texts could be cut. One that has lines already is
        // judged with those.
        if (BillScreen *const bill = billIn(window); bill && bill->lines().rows().isEmpty())
            for (const QString &code : { u"01010003"_s, u"01030006"_s, u"01020009"_s }) // long names, a high price
                bill->takeScan(code);
        if (window.isWindow()) {
            look(window, u"1366 x 768"_s);
            const QSize size = window.size();
            // boundedTo takes the smaller of each side: 1200 x 500 becomes 1092 x 500, while 800 x
            // 500 stays and needs no second look. A dialog whose minimum is larger doesn't shrink
            // that far, which the next lines report.
            resizeTo(window, size.boundedTo(largeLetters));
            if (window.width() > largeLetters.width() || window.height() > largeLetters.height())
                walk.fault(u"needs %1 x %2"_s.arg(window.width()).arg(window.height()));
            if (window.size() != size)
                look(window, u"letters of 125 %"_s);
            return window.resize(size);
        }
        for (const Screen &screen : screens) {
            resizeTo(*walk.client, screen.size);
            if (walk.client->width() > screen.size.width() || walk.client->height() > screen.size.height())
                walk.fault(u"%1: needs %2 x %3"_s.arg(QLatin1String(screen.name))
                               .arg(walk.client->width())
                               .arg(walk.client->height()));
            // A hidden menu may have whatever width it likes.
            if (const QWidget *const menu = walk.client->findChild<QSplitter *>()->widget(0);
                menu->isVisible() && menu->width() < 180)
                walk.fault(QLatin1String(screen.name) + u": leaves the menu %1 wide"_s.arg(menu->width()));
            picture(walk.client.get(), u"%1 %2"_s.arg(walk.way(), QLatin1String(screen.name)).replace(u'/', u'-'));
            look(window, QLatin1String(screen.name));
        }
        // Back to the first screen, so that a dialog opened next is judged over a main window of
        // the size that its first look names.
        walk.client->resize(screens[0].size);
    }
};

} // namespace

std::unique_ptr<Look> nothingCut(Walk &walk) { return std::make_unique<NothingCut>(walk); }
