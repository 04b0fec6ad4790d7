/*
 * Shows the bands of a template one below the other, filled with data, and lets them be edited by
 * mouse, keyboard and dropped fields. Edits go to the Design; the canvas draws and measures its
 * own copies in m_bands, which follow only when refresh() runs. A mouse press stores the grip and
 * the template as it was, each move applies the whole way to that stored state, and the release
 * settles the band. Templates count in hundredths of a millimetre from the top left of a band, and
 * m_scale and the gutter turn them into dots.
 */
#include "platform/reports/DesignCanvas.h"

#include "platform/reports/BandPrinter.h"
#include "platform/reports/FieldNames.h"
#include "platform/reports/ListTemplate.h"
#include "platform/reports/PagePainter.h"
#include "platform/reports/TableColumns.h"
#include "platform/widgets/Look.h"

#include <QKeyEvent>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

using Kind = ReportBand::Kind;

constexpr int gutter = 72; // for the names of the bands
constexpr int bandGap = 7;
constexpr int reach = 4; // dots beside an edge that still take hold of it
constexpr int millimetre = 100;

int rightOf(const ReportItem &item) { return item.box.x() + item.box.width(); }

// To whole millimetres: 1249 becomes 1200, 1250 becomes 1300.
int rounded(int length) { return qRound(length / 100.0) * 100; }

} // namespace

DesignCanvas::DesignCanvas(Design &design, const ReportData &data, QWidget *parent)
    : QWidget(parent)
    , m_design(design)
    , m_data(data)
{
    setObjectName("canvas");
    // Focus by click and by Tab: without it no arrow key would arrive.
    setFocusPolicy(Qt::StrongFocus);
    // Moves must arrive with no button held too, for the cursor to show what can be taken hold of.
    setMouseTracking(true);
    setAcceptDrops(true);
    refresh();
}

// Must run after each change of the template, since bandAt(), rectOf() and the painting rely on
// the tops and heights that are stored here.
void DesignCanvas::refresh()
{
    const ReportTemplate &report = m_design.report();
    const QList<int> sources = sourcesOfBands(report, m_data);
    ReportScope scope = ReportScope::of(m_data);
    for (ReportScope::Place &place : scope.places)
        place.number = 1;

    m_bands.resize(report.bands.size());
    int y = bandGap;
    for (qsizetype i = 0; i < report.bands.size(); ++i) {
        m_bands[i].band = report.bands.at(i);
        m_bands[i].top = y;
        fill(m_bands[i], scopeOfBand(scope, report.bands.at(i), sources.at(i)));
        y += int(report.bands.at(i).height * m_scale) + bandGap;
    }
    // The strip of 60 dots belongs to no band, so a click there clears the choice.
    setFixedSize(gutter + int(report.printableWidth() * m_scale) + 2 * bandGap, y + 60);
    update();
}

void DesignCanvas::fitWidth(int width)
{
    // 900 dots for a paper of 19000 give (900 - 72 - 14) / 19000, about 0.043 dots a unit. Beyond
    // the limits below, the canvas gets wider or narrower than was asked for.
    const double scale = double(width - gutter - 2 * bandGap) / std::max(m_design.report().printableWidth(), 1);
    m_scale = std::clamp(scale, 96 / 2540.0, 200 / 2540.0); // letters of 7.5 points can still be read
    refresh();
}

void DesignCanvas::fill(ShownBand &shown, const ReportScope &scope)
{
    // Only in the copy: in the design each item has to be seen, and at its designed box, where
    // rectOf() looks for it. Going through the list by reference also detaches it from the
    // template's.
    for (ReportItem &item : shown.band.items) {
        item.grows = false;
        item.condition.clear();
    }
    QStringList problems;
    // The printed items point into shown.band.items, not into the printer, so they may outlive it.
    // Band and items have to be renewed together.
    shown.items = BandPrinter(m_design.report(), shown.band, m_data, scope, problems).print(scope).items;
    // A field without a value shows its name.
    const FieldNames names(m_data);
    for (PrintedItem &item : shown.items)
        if (item.text.trimmed().isEmpty() && !item.look->text.isEmpty()
            && item.look->kind != ReportItem::Kind::Picture) {
            item.text = names.shown(item.look->text);
            item.size = fontOf(m_design.report(), *item.look).pixelSize();
            // The distance of the two pointers is the number of the item. Only the copy gets the
            // pale ink.
            shown.band.items[item.look - shown.band.items.constData()].ink = look::inkOff;
        }
}

// --- places ---

QRect DesignCanvas::rectOf(const Design::Spot &spot) const
{
    // A spot without an item stands for its whole band. The band's number must be a valid one. At
    // 0.04 dots a unit, an x of 1000 lies at 72 + 40 = 112.
    const ShownBand &shown = m_bands.at(spot.band);
    const ReportItem *item = m_design.item(spot);
    const QRectF box = item ? QRectF(item->box) : QRectF(0, 0, m_design.report().printableWidth(), shown.band.height);
    return QRectF(
        gutter + box.x() * m_scale, shown.top + box.y() * m_scale, box.width() * m_scale, box.height() * m_scale)
        .toRect();
}

// The last band that begins at or above y. The gap below a band still counts as part of it, so
// that its lower edge can be reached from both sides; above the first and below the last band
// there is none.
int DesignCanvas::bandAt(int y) const
{
    int band = -1;
    for (int i = 0; i < m_bands.size(); ++i)
        if (y >= m_bands.at(i).top - 1)
            band = i;
    return band >= 0 && y <= m_bands.at(band).top + m_bands.at(band).band.height * m_scale + bandGap ? band : -1;
}

// The way back from rectOf(). Left of the paper x is negative, so callers that place something
// have to limit it.
QPoint DesignCanvas::inBand(const QPoint &place, int band) const
{
    return { int((place.x() - gutter) / m_scale), int((place.y() - m_bands.at(band).top) / m_scale) };
}

DesignCanvas::Grip DesignCanvas::gripAt(const QPoint &place) const
{
    const int band = bandAt(place.y());
    if (band < 0)
        return {};
    // The name of a band chooses the band, even where an item reaches close to the edge of the
    // paper.
    if (place.x() < gutter)
        return { Grip::Nothing, { band } };
    const QList<ReportItem> &items = m_design.report().bands.at(band).items;
    const Kind kind = m_design.report().bands.at(band).kind;
    const bool isTable = !tableBands(m_design.report(), band).isEmpty();
    // From behind, so that of overlapping items the later one is taken.
    for (int i = int(items.size()) - 1; i >= 0; --i) {
        const Design::Spot spot{ band, i };
        const QRect rect = rectOf(spot);
        if (!rect.adjusted(-reach, -reach, reach, reach).contains(place))
            continue;
        const bool left = std::abs(place.x() - rect.left()) <= reach,
                   right = std::abs(place.x() - rect.right()) <= reach;
        if (isTable) {
            const int at = right ? rightOf(items.at(i)) : items.at(i).box.x();
            const QList<int> edges = columnEdges(m_design.report(), band);
            const qsizetype edge = left || right ? edges.indexOf(at) : -1;
            // An edge resizes the column to its left: with edges at 0, 2000 and 5000, the one at
            // 2000 gives left 0 and width 2000. The outermost left edge has no such column, and a
            // press there takes the cell instead.
            if (edge > 0)
                return { Grip::ColumnEdge, spot, {}, edges.at(edge - 1), at - edges.at(edge - 1) };
            // Cells of totals and groups can be chosen but not dragged as a column. Dragging from
            // them draws the rubber band.
            if (rect.contains(place))
                return { kind == Kind::Titles || kind == Kind::Data ? Grip::Column : Grip::Nothing, spot };
            continue;
        }
        Qt::Edges edges;
        // Only an item that is chosen alone has edges to pull. Otherwise a press near an edge
        // would resize what was meant to be moved.
        if (m_design.chosen() == QList{ spot }) {
            // On a narrow item both sides are within reach, and the right one wins, so that even a
            // width of 0 can be pulled open. The top edge likewise gives way to the bottom one on
            // a flat item.
            edges.setFlag(Qt::LeftEdge, left && !right);
            edges.setFlag(Qt::RightEdge, right);
            edges.setFlag(Qt::TopEdge, std::abs(place.y() - rect.top()) <= reach && rect.height() > 2 * reach);
            edges.setFlag(Qt::BottomEdge, std::abs(place.y() - rect.bottom()) <= reach);
        }
        return { edges ? Grip::ItemEdge : Grip::Item, spot, edges };
    }
    const bool isBelow = place.y() >= m_bands.at(band).top + m_bands.at(band).band.height * m_scale - 1;
    return { isBelow ? Grip::BandEdge : Grip::Nothing, { band } };
}

// To the edge of something else nearby, or to whole millimetres.
int DesignCanvas::snapped(int x) const
{
    // An edge less than 80 away beats the whole millimetre: 1230 goes to an edge at 1270, and
    // without one to 1200. Places are those from before the drag, and chosen items don't count,
    // since they would hold themselves back.
    int best = rounded(x), distance = 80;
    const QList<ReportBand> &bands = m_before.bands;
    for (int i = 0; i < bands.size(); ++i)
        for (int j = 0; j < bands.at(i).items.size(); ++j)
            for (const int edge : { bands.at(i).items.at(j).box.x(), rightOf(bands.at(i).items.at(j)) })
                if (std::abs(edge - x) < distance && !m_design.chosen().contains({ i, j })) {
                    distance = std::abs(edge - x);
                    best = edge;
                }
    return best;
}

// --- mouse ---

void DesignCanvas::mousePressEvent(QMouseEvent *event)
{
    m_pressed = event->position().toPoint();
    m_grip = gripAt(m_pressed);
    m_before = m_design.report();
    // Gives each drag a key of its own, so that two in a row are two steps to undo.
    ++m_drags;
    QList<Design::Spot> chosen = m_design.chosen();
    const bool isMore = event->modifiers() & (Qt::ControlModifier | Qt::ShiftModifier);
    if (m_grip.spot.band < 0)
        chosen.clear();
    else if (isMore && m_grip.spot.item >= 0 && chosen.contains(m_grip.spot))
        chosen.removeAll(m_grip.spot);
    else if (isMore && m_grip.spot.item >= 0)
        chosen.append(m_grip.spot);
    else if (!chosen.contains(m_grip.spot))
        chosen = { m_grip.spot };
    m_design.choose(chosen);
}

void DesignCanvas::mouseMoveEvent(QMouseEvent *event)
{
    const QPoint place = event->position().toPoint();
    if (event->buttons() & Qt::LeftButton) {
        // The first three dots don't count, so a click with an unsteady hand moves nothing. A
        // rubber band goes on even when it gets that small again.
        if ((place - m_pressed).manhattanLength() > 3 || !m_rubber.isNull())
            drag(place);
        return;
    }
    const Grip grip = gripAt(place);
    // Compared with a single edge on purpose: two at once are a corner, which gets the slanted
    // cursor.
    const bool isAcross = grip.kind == Grip::ColumnEdge || grip.edges == Qt::LeftEdge || grip.edges == Qt::RightEdge;
    const bool isUp = grip.kind == Grip::BandEdge || grip.edges == Qt::TopEdge || grip.edges == Qt::BottomEdge;
    setCursor(isAcross                    ? Qt::SizeHorCursor
            : isUp                        ? Qt::SizeVerCursor
            : grip.kind == Grip::ItemEdge ? Qt::SizeFDiagCursor
            : grip.spot.item >= 0         ? Qt::SizeAllCursor
                                          : Qt::ArrowCursor);
}

void DesignCanvas::drag(const QPoint &place)
{
    // The whole way since the press, not since the last move.
    const QPoint way = (QPointF(place - m_pressed) / m_scale).toPoint();
    const Grip grip = m_grip;
    if (grip.kind == Grip::Nothing) {
        m_rubber = QRect(m_pressed, place).normalized();
        update();
        return;
    }
    m_design.change(
        [&](ReportTemplate &report) {
            // Each move starts again from the state at the press, so rounding can't add up, and
            // dragging back restores what was there.
            report = m_before;
            ReportBand &band = report.bands[grip.spot.band];
            if (grip.kind == Grip::BandEdge)
                resizeBand(band, std::max(0, qRound((band.height + way.y()) / 50.0) * 50));
            else if (grip.kind == Grip::ColumnEdge)
                resizeColumn(report, grip.spot.band, grip.left, rounded(grip.width + way.x()));
            else if (grip.kind == Grip::Column)
                dragColumn(report, inBand(place, grip.spot.band).x());
            else
                dragItems(report, way);
        },
        u"drag%1"_s.arg(m_drags));
}

void DesignCanvas::dragItems(ReportTemplate &report, const QPoint &way) const
{
    const QRect held = report.bands.at(m_grip.spot.band).items.at(m_grip.spot.item).box;
    const int band = m_grip.spot.band;
    if (m_grip.kind == Grip::ItemEdge) {
        int left = held.x(), top = held.y(), right = left + held.width(), bottom = top + held.height();
        // The side that is pulled stops 50 short of the other one, so an item can't be turned
        // inside out. Heights may go down to 0, which a level line needs.
        if (m_grip.edges & Qt::LeftEdge)
            left = std::min(snapped(left + way.x()), right - 50);
        if (m_grip.edges & Qt::RightEdge)
            right = std::max(snapped(right + way.x()), left + 50);
        if (m_grip.edges & Qt::TopEdge)
            top = std::min(rounded(top + way.y()), bottom);
        if (m_grip.edges & Qt::BottomEdge)
            bottom = std::max(rounded(bottom + way.y()), top);
        report.bands[band].items[m_grip.spot.item].box = QRect(left, top, right - left, bottom - top);
        return;
    }
    // Worked out for the held item alone and used for all chosen ones, so that they keep their
    // distances.
    const QPoint step(snapped(held.x() + way.x()) - held.x(), rounded(held.y() + way.y()) - held.y());
    for (const Design::Spot &spot : m_design.chosen())
        if (m_design.item(spot))
            report.bands[spot.band].items[spot.item].box.translate(step);
}

// The column changes places with each neighbour whose middle the mouse has passed.
void DesignCanvas::dragColumn(ReportTemplate &report, int x) const
{
    const int band = m_grip.spot.band;
    int left = report.bands.at(band).items.at(m_grip.spot.item).box.x();
    while (true) {
        const QList<int> edges = columnEdges(report, band);
        const qsizetype at = edges.indexOf(left);
        // The width of the column to the right, or 0 when there is none or `left` isn't an edge;
        // the loop then ends.
        const int next = at >= 0 && at + 2 < edges.size() ? edges.at(at + 2) - edges.at(at + 1) : 0;
        const int previous = at > 0 ? left - edges.at(at - 1) : 0;
        // With edges 0, 1000 and 3000 the first column moves once x is above 2000, and then begins
        // at 2000 itself. To go back, x would have to be below 1000, so the two moves can't
        // alternate for ever.
        if (next > 0 && x > edges.at(at + 1) + next / 2) {
            moveColumn(report, band, left, true);
            left += next;
        } else if (previous > 0 && x < left - previous / 2) {
            moveColumn(report, band, left, false);
            left -= previous;
        } else {
            return;
        }
    }
}

void DesignCanvas::mouseReleaseEvent(QMouseEvent *event)
{
    if (!m_rubber.isNull()) {
        QList<Design::Spot> chosen;
        for (int band = 0; band < m_bands.size(); ++band)
            for (int item = 0; item < m_bands.at(band).band.items.size(); ++item)
                if (m_rubber.intersects(rectOf({ band, item })))
                    chosen.append({ band, item });
        // Cleared before choose(), which tells the listener, so that nothing is drawn from a
        // rubber band that is over.
        m_rubber = {};
        m_design.choose(chosen);
        update();
        return;
    }
    // An item that was let go over another band belongs to that one.
    const int band = bandAt(event->position().toPoint().y());
    const Design::Spot from = m_grip.spot;
    // Only for one freely placed item that has really moved. Table cells have another grip and
    // stay in their band.
    if (m_grip.kind != Grip::Item || m_design.chosen().size() != 1 || band < 0 || band == from.band
        || m_design.report() == m_before)
        return;
    // Boxes count from the top of their own band, so the distance between the two tops is added.
    // From a band at 100 dots to one at 300, at 0.04 dots a unit, that is -5000: a y of 5600
    // becomes 600.
    const int down = int((m_bands.at(from.band).top - m_bands.at(band).top) / m_scale);
    m_design.change(
        [&](ReportTemplate &report) {
            ReportItem item = report.bands[from.band].items.takeAt(from.item);
            item.box.translate(0, down);
            item.box.moveTop(std::max(0, rounded(item.box.y())));
            report.bands[band].items.append(item);
        },
        u"drag%1"_s.arg(m_drags));
    m_design.choose({ { band, int(m_design.report().bands.at(band).items.size()) - 1 } });
}

// The event isn't used: keyPressEvent() calls this with null for Enter and F2.
void DesignCanvas::mouseDoubleClickEvent(QMouseEvent *)
{
    if (m_design.item(m_design.current()) && onEdit)
        onEdit();
}

// --- keys ---

void DesignCanvas::keyPressEvent(QKeyEvent *event)
{
    // A whole millimetre, or a tenth of one with Ctrl. Shift sizes instead of moving.
    const int step = event->modifiers() & Qt::ControlModifier ? millimetre / 10 : millimetre;
    const bool resizes = event->modifiers() & Qt::ShiftModifier;
    switch (event->key()) {
    case Qt::Key_Left:
        return moveByKey({ -step, 0 }, resizes);
    case Qt::Key_Right:
        return moveByKey({ step, 0 }, resizes);
    case Qt::Key_Up:
        return moveByKey({ 0, -step }, resizes);
    case Qt::Key_Down:
        return moveByKey({ 0, step }, resizes);
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_F2:
        return mouseDoubleClickEvent(nullptr);
    case Qt::Key_Escape:
        // With nothing chosen, Escape goes on to QWidget, which leaves it to the parent, such as a
        // dialog that closes on it.
        if (!m_design.chosen().isEmpty())
            return m_design.choose({});
        break;
    }
    QWidget::keyPressEvent(event);
}

void DesignCanvas::moveByKey(const QPoint &way, bool resizes)
{
    const Design::Spot spot = m_design.current();
    const ReportItem *item = m_design.item(spot);
    // Presses in a row share the key and are undone together, until another kind of change or
    // another choice comes between.
    const QString key = resizes ? u"size by key"_s : u"move by key"_s;
    if (!item)
        return;
    // Outside a table all chosen items follow the key. In a table only the column of the current
    // item does, and only sideways, since a cell can't leave its row.
    if (tableBands(m_design.report(), spot.band).isEmpty()) {
        m_design.changeChosen(
            [&](ReportItem &each) {
                // Neither side gets below 0.
                if (resizes)
                    each.box.setSize((each.box.size() + QSize(way.x(), way.y())).expandedTo({ 0, 0 }));
                else
                    each.box.translate(way);
            },
            key);
        return;
    }
    if (resizes && way.x() != 0)
        m_design.change(
            [&](ReportTemplate &report) {
                // `item` points into the design's own template, which change() replaces only after
                // this has run, so its box is still the old one here.
                resizeColumn(report, spot.band, item->box.x(), item->box.width() + way.x());
            },
            key);
    else if (way.x() != 0)
        m_design.change([&](ReportTemplate &report) { moveColumn(report, spot.band, item->box.x(), way.x() > 0); });
}

// Tab walks through the items, and leaves the canvas after the last one.
bool DesignCanvas::focusNextPrevChild(bool next)
{
    QList<Design::Spot> all;
    for (int band = 0; band < m_bands.size(); ++band)
        for (int item = 0; item < m_bands.at(band).band.items.size(); ++item)
            all.append({ band, item });
    const qsizetype at = all.indexOf(m_design.current());
    // When no item is current, Tab begins at the first one and Shift+Tab at the last. Going past
    // either end, or having no items at all, hands the focus on.
    const qsizetype to = at < 0 ? (next ? 0 : all.size() - 1) : at + (next ? 1 : -1);
    if (to < 0 || to >= all.size())
        return QWidget::focusNextPrevChild(next);
    m_design.choose({ all.at(to) });
    return true;
}

// --- fields that are dropped ---

bool DesignCanvas::isTableOf(int band, const DesignFields::Field &field) const
{
    // Decides whether a field becomes a new column: the band has to belong to a table, and that
    // table has to list the rows the field comes from. A variable, with a source below 0, never
    // does.
    return field.source >= 0 && !tableBands(m_design.report(), band).isEmpty()
        && sourcesOfBands(m_design.report(), m_data).at(band) == field.source;
}

void DesignCanvas::dragEnterEvent(QDragEnterEvent *event)
{
    // The field is asked from `dragged` and not read from the event, so a drag that this function
    // knows nothing of is refused.
    if (dragged && dragged())
        event->acceptProposedAction();
}

void DesignCanvas::dragMoveEvent(QDragMoveEvent *event)
{
    const QPoint place = event->position().toPoint();
    m_dropBand = bandAt(place.y());
    // Set back at each move: paintChosen() marks an edge of the table when there is one, else the
    // frame of the whole band.
    m_dropEdge = -1;
    const auto field = dragged ? dragged() : std::nullopt;
    event->setAccepted(field && m_dropBand >= 0);
    if (event->isAccepted() && isTableOf(m_dropBand, *field)) {
        const int x = inBand(place, m_dropBand).x();
        const QList<int> edges = columnEdges(m_design.report(), m_dropBand);
        // The nearest edge, as drop() takes it too, so that the mark shows where the column will
        // go: 1400 between 1000 and 3000 goes to 1000.
        m_dropEdge = *std::ranges::min_element(edges, {}, [x](int edge) { return std::abs(edge - x); });
    }
    update();
}

void DesignCanvas::dragLeaveEvent(QDragLeaveEvent *)
{
    m_dropBand = m_dropEdge = -1;
    update();
}

void DesignCanvas::dropEvent(QDropEvent *event)
{
    const QPoint place = event->position().toPoint();
    const int band = bandAt(place.y());
    if (const auto field = dragged ? dragged() : std::nullopt; field && band >= 0)
        drop(*field, band, inBand(place, band));
    // After a drop Qt sends no leave event, so the marks are cleared here.
    dragLeaveEvent(nullptr);
    setFocus();
}

// Puts a field in without a mouse: into the current band, or else a variable into the first band
// and a column into the first data band that lists its rows. Where there is none, nothing happens.
void DesignCanvas::add(const DesignFields::Field &field)
{
    const QList<ReportBand> &bands = m_design.report().bands;
    int band = m_design.current().band;
    if (band < 0) {
        const QList<int> sources = sourcesOfBands(m_design.report(), m_data);
        for (int i = 0; i < bands.size() && band < 0; ++i)
            if (field.source < 0 || (bands.at(i).kind == Kind::Data && sources.at(i) == field.source))
                band = i;
    }
    if (band < 0)
        return;
    // Behind the chosen item, or behind all.
    int x = 0, y = 0;
    // The right edge of that item is an edge of its column as well, so in a table the new column
    // comes directly behind it.
    if (const ReportItem *item = m_design.item(m_design.current()))
        x = rightOf(*item), y = item->box.y();
    else
        for (const ReportItem &each : bands.at(band).items)
            if (rightOf(each) > x)
                x = rightOf(each), y = each.box.y();
    drop(field, band, { x, y });
}

void DesignCanvas::drop(const DesignFields::Field &field, int band, const QPoint &place)
{
    // A variable has no rows to measure, and gets 30 millimetres.
    const int width = field.source < 0 ? 3000
                                       : columnWidth(m_data.sources.at(field.source).rows,
                                           m_data.sources.at(field.source).rows.column(field.column.name));
    if (isTableOf(band, field)) {
        const QList<int> edges = columnEdges(m_design.report(), band);
        const int edge = *std::ranges::min_element(edges, {}, [&](int each) { return std::abs(each - place.x()); });
        m_design.change([&](ReportTemplate &report) { insertColumn(report, band, edge, field.column, width); });
    } else {
        m_design.change([&](ReportTemplate &report) {
            ReportBand &into = report.bands[band];
            // Keeps the item on the paper: a width of 3000 on 19000 leaves 16000 as the furthest
            // left edge, and one wider than the paper starts at 0.
            const int room = std::max(report.printableWidth() - width, 0);
            // As high as the band, but from 300 to 500: a band of 400 gives 400, one of 200 gives
            // 300 and one of 800 gives 500.
            const int height = std::min(500, std::max(into.height, 300));
            into.items.append(
                { .box = { std::clamp(rounded(place.x()), 0, room),
                      std::clamp(rounded(place.y()), 0, std::max(into.height - height, 0)), width, height },
                    .text = textOf(field, band),
                    .format = field.column.format });
        });
    }
    m_design.choose({ { band, int(m_design.report().bands.at(band).items.size()) - 1 } });
}

// A column of other rows needs their name, a variable that is called as a column of these its caption.
QString DesignCanvas::textOf(const DesignFields::Field &field, int band) const
{
    const QString plain = columnText(field.column);
    const int source = sourcesOfBands(m_design.report(), m_data).at(band);
    // Counts -1 as the first source, as scopeOfBand() does, so that the text names what printing
    // will read. The brackets come off to put the name of the source before the column: [price] of
    // items becomes [items.price].
    if (field.source >= 0 && field.source != std::max(source, 0))
        return u"[%1.%2]"_s.arg(m_data.sources.at(field.source).name, plain.mid(1).chopped(1));
    // The bare name would find the column of these rows and not the variable. With the caption it
    // is told apart: [total#Sum].
    const bool isHidden
        = field.source < 0 && source >= 0 && m_data.sources.at(source).rows.column(field.column.name) >= 0;
    return isHidden && !field.column.title.isEmpty() ? u"[%1#%2]"_s.arg(field.column.name, field.column.title) : plain;
}

// --- painting ---

void DesignCanvas::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const int width = int(m_design.report().printableWidth() * m_scale);
    // All papers come first, then the items, then the marks. In one pass, the paper of the next
    // band would cover an item that reaches beyond its own.
    for (int band = 0; band < m_bands.size(); ++band) {
        const ShownBand &shown = m_bands.at(band);
        const QRect paper(gutter, shown.top, width, int(shown.band.height * m_scale));
        const bool isChosen = m_design.current().band == band;
        painter.fillRect(paper, look::surface);
        painter.setPen(look::line);
        painter.drawRect(paper.adjusted(-1, -1, 0, 0));
        // A width of 600 for three labels across gives lines at 200 and 400, and all behind the
        // first label is tinted.
        for (int beside = 1; beside < shown.band.across; ++beside) { // room of the next labels
            const int x = gutter + width * beside / shown.band.across;
            painter.fillRect(QRect(QPoint(x, paper.top()), paper.bottomRight()), look::panel);
            painter.drawLine(x, paper.top(), x, paper.bottom());
        }
        painter.setPen(isChosen ? look::accent : look::inkSoft);
        // At least 18 dots high, so that the name of a flat band can still be read.
        painter.drawText(QRect(0, shown.top, gutter - 8, std::max(paper.height(), 18)), Qt::AlignRight | Qt::AlignTop,
            bandName(shown.band.kind));
    }
    for (int band = 0; band < m_bands.size(); ++band)
        paintBand(painter, band);
    paintChosen(painter);
}

void DesignCanvas::paintBand(QPainter &painter, int band) const
{
    const ShownBand &shown = m_bands.at(band);
    painter.save();
    painter.translate(gutter, shown.top);
    // From here on, boxes are drawn in the units of the template.
    painter.scale(m_scale, m_scale);
    PagePainter page(painter, m_design.report());
    for (const PrintedItem &item : shown.items) {
        if (!item.look->frame) {
            // An item without a frame gets a thin outline, on the canvas only, to show where it
            // ends. A pen of width 0 stays one dot wide at any scale.
            painter.setPen(QPen(look::hair, 0));
            painter.drawRect(item.box);
        }
        page.paint(item);
    }
    painter.restore();
}

void DesignCanvas::paintChosen(QPainter &painter) const
{
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(look::accent, 2));
    // Band spots are passed over here; a chosen band shows by the colour of its name.
    for (const Design::Spot &spot : m_design.chosen())
        if (m_design.item(spot))
            painter.drawRect(rectOf(spot));
    // The line runs through all bands of the table, not just the one below the mouse.
    if (m_dropEdge >= 0)
        for (const int band : tableBands(m_design.report(), m_dropBand)) {
            const QRect rect = rectOf({ band });
            const int x = gutter + int(m_dropEdge * m_scale);
            painter.drawLine(x, rect.top(), x, rect.bottom());
        }
    else if (m_dropBand >= 0)
        painter.drawRect(rectOf({ m_dropBand }));
    if (!m_rubber.isNull()) {
        painter.setPen(QPen(look::accent, 1));
        painter.drawRect(m_rubber);
    }
}
