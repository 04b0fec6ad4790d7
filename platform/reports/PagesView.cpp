/*
 * Scrolls, zooms and paints laid-out pages. arrange() turns the zoom, the page sizes and the size
 * of the view into m_scale, m_tops and the scroll bar ranges. paintEvent(), pageAt() and rectOf()
 * rely on these, so a change of report, zoom or size runs arrange() first. Scrolling moves no
 * pixels: scrollContentsBy() repaints the view and calls onPageChanged when another page has come
 * to the middle.
 */
#include "platform/reports/PagesView.h"

#include "platform/reports/PagePainter.h"
#include "platform/widgets/Look.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

namespace {

constexpr int gap = 14;
// Dots for a hundredth of a millimetre at 100 %, with 96 dots to the inch: A4, 21000 wide, takes
// about 794.
constexpr double fullSize = 96 / 2540.0;

} // namespace

PagesView::PagesView(QWidget *parent)
    : QAbstractScrollArea(parent)
{
    setObjectName("pages");
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setCursor(Qt::ArrowCursor);
}

void PagesView::setReport(const PrintedReport &report)
{
    m_report = report;
    arrange();
    showPage(0);
}

void PagesView::setZoom(int zoom)
{
    m_zoom = zoom;
    // Has to be read before arrange() replaces the tops it is found by.
    const int page = this->page();
    arrange();
    showPage(page);
}

void PagesView::arrange()
{
    // Not 0, since an empty report would divide by it below.
    QSize largest(1, 1);
    for (const PrintedPage &page : m_report.pages)
        largest = largest.expandedTo(page.size);
    const QSize room = viewport()->size() - QSize(2 * gap, 2 * gap);
    m_scale = m_zoom * fullSize / 100;
    if (m_zoom <= 0)
        m_scale = double(room.width()) / largest.width();
    if (m_zoom == FitPage)
        m_scale = std::min(m_scale, double(room.height()) / largest.height());
    // At least 5 %, also when the view is smaller than its gaps and the room is negative.
    m_scale = std::max(m_scale, fullSize / 20);

    m_tops.clear();
    int y = gap;
    for (const PrintedPage &page : m_report.pages) {
        m_tops.append(y);
        y += int(page.size.height() * m_scale) + gap;
    }
    // m_tops has to be complete by now: a smaller range can move the value, and that calls
    // scrollContentsBy(), which looks the page up.
    verticalScrollBar()->setRange(0, std::max(0, y - viewport()->height()));
    verticalScrollBar()->setPageStep(viewport()->height() - 40);
    verticalScrollBar()->setSingleStep(60);
    const int width = int(largest.width() * m_scale) + 2 * gap;
    horizontalScrollBar()->setRange(0, std::max(0, width - viewport()->width()));
    horizontalScrollBar()->setPageStep(viewport()->width());
    horizontalScrollBar()->setSingleStep(40);
    viewport()->update();
}

// The last page that starts at or above y, so the gap below a page counts as that page; 0 above
// the first.
int PagesView::pageAt(int y) const
{
    const auto next = std::ranges::upper_bound(m_tops, y);
    return std::max(0, int(next - m_tops.begin()) - 1);
}

int PagesView::page() const { return pageAt(verticalScrollBar()->value() + viewport()->height() / 2); }

void PagesView::showPage(int page)
{
    if (!m_tops.isEmpty())
        verticalScrollBar()->setValue(m_tops.at(std::clamp(page, 0, int(m_tops.size()) - 1)) - gap);
    // setValue() does nothing when the value stays the same, but the pages may be new.
    scrollContentsBy(0, 0);
}

QRect PagesView::rectOf(int page) const
{
    const QSize size = (QSizeF(m_report.pages.at(page).size) * m_scale).toSize();
    const int spare = viewport()->width() - size.width();
    const int x = spare > 2 * gap ? spare / 2 : gap - horizontalScrollBar()->value();
    return { QPoint(x, m_tops.at(page) - verticalScrollBar()->value()), size };
}

void PagesView::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    painter.fillRect(event->rect(), look::line);
    for (int page = pageAt(verticalScrollBar()->value()); page < m_report.pages.size(); ++page) {
        const QRect paper = rectOf(page);
        if (paper.top() > viewport()->height())
            break;
        painter.fillRect(paper, look::surface);
        painter.save();
        painter.setClipRect(paper);
        painter.translate(paper.topLeft());
        painter.scale(m_scale, m_scale);
        PagePainter(painter, *m_report.design).paint(m_report.pages.at(page));
        painter.restore();
    }
}

void PagesView::resizeEvent(QResizeEvent *)
{
    const int page = this->page();
    arrange();
    // A fixed zoom keeps the scroll position; a fitted one has moved the tops, so it goes to the
    // top of its page.
    if (m_zoom <= 0)
        showPage(page);
}

void PagesView::scrollContentsBy(int, int)
{
    viewport()->update();
    if (m_shownPage != page()) {
        m_shownPage = page();
        if (onPageChanged)
            onPageChanged();
    }
}

void PagesView::wheelEvent(QWheelEvent *event)
{
    if (!(event->modifiers() & Qt::ControlModifier))
        return QAbstractScrollArea::wheelEvent(event);
    // From m_scale, as m_zoom is no percentage when fitted. Rounds to tens: fitted at 87 %, up
    // gives 9.7, so 100, and down 7.7, so 80.
    const int percent = qRound(m_scale / fullSize * 10 + (event->angleDelta().y() > 0 ? 1 : -1)) * 10;
    setZoom(std::clamp(percent, 20, 400));
    if (onZoomed)
        onZoomed(m_zoom);
}

void PagesView::keyPressEvent(QKeyEvent *event)
{
    switch (event->key()) {
    case Qt::Key_PageDown:
    case Qt::Key_Space:
        return verticalScrollBar()->triggerAction(QScrollBar::SliderPageStepAdd);
    case Qt::Key_PageUp:
        return verticalScrollBar()->triggerAction(QScrollBar::SliderPageStepSub);
    case Qt::Key_Home:
        return showPage(0);
    case Qt::Key_End:
        // -1 for an empty report; showPage() then leaves the scroll bar alone.
        return showPage(int(m_tops.size()) - 1);
    default:
        QAbstractScrollArea::keyPressEvent(event);
    }
}
