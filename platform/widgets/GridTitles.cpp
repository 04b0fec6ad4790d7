#include "platform/widgets/GridTitles.h"

#include "platform/widgets/GridModel.h"
#include "platform/widgets/Look.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int groupedLevel = 24; // of titles that stand below others

} // namespace

GridTitles::GridTitles(GridModel &model, QWidget *parent)
    : QHeaderView(Qt::Horizontal, parent)
    , m_model(model)
{
    setSectionsClickable(true);
    setSectionsMovable(true);
    setHighlightSections(false);
    setMinimumSectionSize(20);
    setTextElideMode(Qt::ElideRight);
    connect(this, &QHeaderView::sectionResized, this, [this] { placeFilters(); });
    connect(this, &QHeaderView::sectionMoved, this, [this] { placeFilters(); });
}

void GridTitles::refresh()
{
    m_levels = 1;
    for (int i = 0; i < m_model.columnCount(); ++i)
        m_levels = qMax(m_levels, int(partsOf(i).size()));
    if (m_hasFilterRow)
        setFilterRow(true);
    updateGeometry();
    viewport()->update();
}

QStringList GridTitles::partsOf(int column) const { return m_model.column(column).title.split(u'|'); }

int GridTitles::levelHeight() const { return m_levels > 1 ? groupedLevel : QHeaderView::sizeHint().height(); }

QSize GridTitles::sizeHint() const
{
    return { QHeaderView::sizeHint().width(), m_levels * levelHeight() + (m_hasFilterRow ? look::field : 0) };
}

int GridTitles::frozen() const
{
    int width = 0, visual = 0;
    for (; visual < qMin(m_frozen, count()); ++visual) {
        width += sectionSize(logicalIndex(visual));
        if (width > viewport()->width() * 2 / 3)
            break;
    }
    return visual;
}

int GridTitles::frozenWidth() const
{
    int width = 0;
    for (int visual = 0, columns = frozen(); visual < columns; ++visual)
        width += sectionSize(logicalIndex(visual));
    return width;
}

// --- painting ---

void GridTitles::paintEvent(QPaintEvent *event)
{
    QHeaderView::paintEvent(event);
    const int columns = frozen();
    if (offset() == 0 || columns == 0)
        return;
    QPainter painter(viewport());
    int left = 0;
    for (int visual = 0; visual < columns; ++visual) {
        const int column = logicalIndex(visual);
        if (!isSectionHidden(column))
            paintSection(&painter, QRect(left, 0, sectionSize(column), viewport()->height()), column);
        left += sectionSize(column);
    }
}

void GridTitles::paintSection(QPainter *painter, const QRect &rect, int column) const
{
    const QStringList parts = partsOf(column);
    const int height = levelHeight();
    painter->save();
    painter->setClipRect(rect);
    for (int depth = 0; depth < parts.size() - 1; ++depth) {
        const QRect group = groupRect(rect, column, depth);
        paintTitle(painter, QRect(group.left(), depth * height, group.width(), height), column, parts.at(depth), true);
    }
    const int top = int(parts.size() - 1) * height;
    paintTitle(painter, QRect(rect.left(), top, rect.width(), rect.height() - top), column, parts.last(), false);
    painter->restore();
}

// Over all neighbours whose titles begin alike.
QRect GridTitles::groupRect(const QRect &rect, int column, int depth) const
{
    const QStringList beginning = partsOf(column).first(depth + 1);
    const auto belongs = [&](int visual) {
        if (visual < 0 || visual >= count())
            return false;
        const QStringList parts = partsOf(logicalIndex(visual));
        return parts.size() > depth + 1 && parts.first(depth + 1) == beginning;
    };
    QRect group = rect;
    const int own = visualIndex(column);
    for (int visual = own - 1; belongs(visual); --visual)
        group.setLeft(group.left() - sectionSize(logicalIndex(visual)));
    for (int visual = own + 1; belongs(visual); ++visual)
        group.setRight(group.right() + sectionSize(logicalIndex(visual)));
    return group;
}

void GridTitles::paintTitle(QPainter *painter, const QRect &rect, int column, const QString &text, bool isGroup) const
{
    QStyleOptionHeader option;
    initStyleOption(&option);
    option.rect = rect;
    option.section = column;
    option.text = text;
    option.position = visualIndex(column) == count() - 1 ? QStyleOptionHeader::End : QStyleOptionHeader::Middle;
    option.textAlignment = isGroup ? Qt::AlignCenter : m_model.alignmentOf(column);
    const GridColumn &shown = m_model.column(column);
    if (!isGroup && GridModel::isOfData(shown)) {
        if (m_model.isTypedInto(column))
            option.palette.setColor(QPalette::ButtonText, look::accent);
        if (const std::optional<Qt::SortOrder> order = m_model.sortOrder(column))
            option.sortIndicator
                = *order == Qt::AscendingOrder ? QStyleOptionHeader::SortDown : QStyleOptionHeader::SortUp;
    }
    style()->drawControl(QStyle::CE_Header, &option, painter, this);
}

// --- the mouse over frozen titles means what is seen there, not what has been scrolled below them ---

std::unique_ptr<QMouseEvent> GridTitles::unscrolled(QMouseEvent *event) const
{
    QPointF at = event->position();
    if (at.x() < frozenWidth())
        at.rx() -= offset();
    auto moved = std::make_unique<QMouseEvent>(event->type(), at, event->scenePosition(), event->globalPosition(),
        event->button(), event->buttons(), event->modifiers());
    return moved;
}

void GridTitles::mousePressEvent(QMouseEvent *event) { QHeaderView::mousePressEvent(unscrolled(event).get()); }

void GridTitles::mouseMoveEvent(QMouseEvent *event) { QHeaderView::mouseMoveEvent(unscrolled(event).get()); }

void GridTitles::mouseReleaseEvent(QMouseEvent *event) { QHeaderView::mouseReleaseEvent(unscrolled(event).get()); }

void GridTitles::mouseDoubleClickEvent(QMouseEvent *event)
{
    QHeaderView::mouseDoubleClickEvent(unscrolled(event).get());
}

// --- the filter row ---

void GridTitles::setFilterRow(bool shown)
{
    m_hasFilterRow = shown;
    qDeleteAll(m_filters);
    m_filters.clear();
    for (int column = 0; shown && column < m_model.columnCount(); ++column) {
        auto *field = new QLineEdit(this);
        field->setClearButtonEnabled(false);
        field->installEventFilter(this);
        field->setEnabled(GridModel::isOfData(m_model.column(column)));
        field->setText(m_model.dataset() ? m_model.dataset()->filterText({ m_model.column(column).field }) : QString());
        connect(field, &QLineEdit::textChanged, this, [this, column](const QString &text) { onFilter(column, text); });
        m_filters += field;
    }
    updateGeometry();
    placeFilters();
}

void GridTitles::updateGeometries()
{
    setViewportMargins(0, 0, 0, m_hasFilterRow ? look::field : 0);
    QHeaderView::updateGeometries();
    placeFilters();
}

void GridTitles::placeFilters()
{
    for (int column = 0; column < m_filters.size(); ++column) {
        const bool isFrozen = visualIndex(column) < frozen();
        const int left = isFrozen ? sectionPosition(column) : sectionViewportPosition(column);
        QLineEdit *field = m_filters.at(column);
        field->setGeometry(left, height() - look::field, sectionSize(column), look::field);
        field->setVisible(!isSectionHidden(column) && (isFrozen || left + sectionSize(column) > frozenWidth()));
        if (isFrozen)
            field->raise();
    }
}

bool GridTitles::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key == Qt::Key_Down || key == Qt::Key_Return || key == Qt::Key_Enter) {
            onFilterLeft();
            return true;
        }
        if (auto *field = qobject_cast<QLineEdit *>(object);
            field && key == Qt::Key_Escape && !field->text().isEmpty()) {
            field->clear();
            return true;
        }
    }
    return QHeaderView::eventFilter(object, event);
}
