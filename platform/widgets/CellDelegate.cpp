/*
 * Paints the cells of tables, trees and lists, shows cut texts as tooltips and toggles check
 * boxes. Painting goes in two steps: look() gathers what a cell is painted from, the model's roles
 * by way of the virtual cell() and the view's focus and current row, and the second paint() turns
 * that into colours, box and text. The tooltip asks cell() too, so an override changes both.
 * Laid-out texts are kept between paints in a cache that belongs to one font at a time.
 */
#include "platform/widgets/CellDelegate.h"

#include "platform/widgets/Look.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QHeaderView>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QPainter>
#include <QTableView>
#include <QToolTip>
#include <QTreeView>

namespace {

constexpr int checkSize = 16;

bool isNumber(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Int:
    case QMetaType::LongLong:
    case QMetaType::Double:
        return true;
    default:
        return false;
    }
}

QRect checkRect(const QRect &cell, bool withText)
{
    // center() rounds down, hence the 1: a cell from 0 that is 40 wide has its centre at 19, the
    // box begins at 12 and leaves 12 on both sides.
    const int left = withText ? cell.left() + 3 : cell.center().x() - checkSize / 2 + 1;
    return { left, cell.center().y() - checkSize / 2 + 1, checkSize, checkSize };
}

QRect textRect(const QRect &cell, const CellDelegate::Cell &shown)
{
    const int left = shown.check ? checkSize + look::cellPadding : look::cellPadding;
    return cell.adjusted(left, 0, -look::cellPadding, 0);
}

// Where a row begins, the mark has its bar. Before an indented item of a tree, the style paints it.
bool beginsRow(const QAbstractItemView *view, const QStyleOptionViewItem &option, const QModelIndex &index)
{
    if (const auto *table = qobject_cast<const QTableView *>(view))
        return table->horizontalHeader()->sectionPosition(index.column()) == 0;
    // The offset is how far the tree is scrolled: at 30 its first column begins at -30. An
    // indented item begins further right and doesn't match.
    if (const auto *tree = qobject_cast<const QTreeView *>(view))
        return option.rect.left() == -tree->header()->offset();
    return true;
}

void paintCheck(QPainter *painter, const QStyleOptionViewItem &option, Qt::CheckState state, bool withText)
{
    QStyleOptionViewItem box(option);
    box.rect = checkRect(option.rect, withText);
    // The option may bring one of the three along; the style must find just the one that belongs
    // to the state.
    box.state &= ~(QStyle::State_On | QStyle::State_Off | QStyle::State_NoChange);
    box.state |= state == Qt::Checked ? QStyle::State_On
        : state == Qt::Unchecked      ? QStyle::State_Off
                                      : QStyle::State_NoChange;
    const QStyle *style = option.widget ? option.widget->style() : QApplication::style();
    style->drawPrimitive(QStyle::PE_IndicatorItemViewItemCheck, &box, painter, option.widget);
}

} // namespace

bool hasFocusInside(const QWidget *view)
{
    // Null while another program has the focus, which counts as not inside.
    const QWidget *focus = QApplication::focusWidget();
    return focus && (focus == view || view->isAncestorOf(focus));
}

CellDelegate::Cell CellDelegate::cell(const QAbstractItemView *view, const QModelIndex &index) const
{
    const QVariant value = index.data();
    const QVariant alignment = index.data(Qt::TextAlignmentRole);
    const QVariant check = index.data(Qt::CheckStateRole);
    const bool canEdit = view && view->editTriggers() != QAbstractItemView::NoEditTriggers;
    Cell cell = { .text = value.toString(),
        .rowColour = index.data(Qt::BackgroundRole).value<QColor>(),
        .textColour = index.data(Qt::ForegroundRole).value<QColor>(),
        .editable = canEdit && index.flags().testFlag(Qt::ItemIsEditable) };
    if (alignment.isValid()) // as flags or as a number
        cell.alignment = alignment.canConvert<Qt::Alignment>() ? alignment.value<Qt::Alignment>()
                                                               : Qt::Alignment(alignment.toInt());
    else if (isNumber(value))
        cell.alignment = Qt::AlignRight | Qt::AlignVCenter;
    // Without the role, check stays empty and no box is painted; Unchecked paints an empty box.
    if (check.isValid())
        cell.check = check.value<Qt::CheckState>();
    return cell;
}

CellDelegate::Look CellDelegate::look(const QAbstractItemView *view, const QModelIndex &index, bool isSelected) const
{
    const QModelIndex current = view ? view->currentIndex() : QModelIndex();
    const bool isTree = qobject_cast<const QTreeView *>(view);
    Look look{ .cell = cell(view, index), .isSelected = isSelected, .hasFocus = view && hasFocusInside(view) };
    // A row number in a tree counts below its parent, so items under different parents share it;
    // the selection tells them apart.
    look.isInCurrentRow = isTree ? isSelected : current.isValid() && current.row() == index.row();
    look.isMarked = look.hasFocus || m_alwaysMarked;
    look.isFramed = look.hasFocus && look.cell.editable && current == index;
    return look;
}

void CellDelegate::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const auto *view = qobject_cast<const QAbstractItemView *>(option.widget);
    paint(painter, option, index, look(view, index, option.state.testFlag(QStyle::State_Selected)));
}

void CellDelegate::paint(
    QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index, const Look &look) const
{
    const auto *view = qobject_cast<const QAbstractItemView *>(option.widget);
    const Cell &shown = look.cell;
    QColor background = look::surface;
    if (look.isInCurrentRow || look.isSelected)
        background = look.isMarked ? look::current : look::currentAway;
    else if (shown.rowColour.isValid())
        background = look::rowTint(shown.rowColour);
    else if (shown.columnColour.isValid())
        background = look::columnTint(shown.columnColour);

    // The frame is what a smaller fill leaves of the accent colour, 2 pixels on each side. The
    // background changes too, since the ink of the text is chosen against it.
    if (look.isFramed) {
        background = look::surface;
        painter->fillRect(option.rect, look::accent);
        painter->fillRect(option.rect.adjusted(2, 2, -2, -2), background);
    } else {
        painter->fillRect(option.rect, background);
        if (look.isInCurrentRow && look.hasFocus && beginsRow(view, option, index))
            painter->fillRect(
                QRect(option.rect.topLeft(), QSize(look::currentBar, option.rect.height())), look::accent);
    }
    if (shown.check)
        paintCheck(painter, option, *shown.check, !shown.text.isEmpty());
    if (shown.text.isEmpty())
        return;
    QRect room = textRect(option.rect, shown);
    if (qobject_cast<const QTableView *>(view)) // a number that ends beyond the edge would read as another one
        room.setRight(std::min(room.right(), view->viewport()->width() - look::cellPadding / 2));
    painter->setFont(option.font);
    painter->setPen(shown.textColour.isValid() ? look::textInk(shown.textColour, background) : look::ink);
    QStaticText text = laidOut(shown.text, option.font);
    // In a table the room can be less than nothing, for a cell that begins beyond the viewport's
    // edge; that one ends here too.
    if (text.size().width() > room.width()) {
        if (room.width() < option.fontMetrics.horizontalAdvance(u'…')) // it would stand in the next cell
            return;
        text = laidOut(option.fontMetrics.elidedText(shown.text, Qt::ElideRight, room.width()), option.font);
    }
    // A text of 60 in a room of 100 leaves 40: it begins at 40 when aligned right, at 20 when
    // centred, else at 0. Its height is centred whatever the alignment says.
    const QSizeF spare = QSizeF(room.size()) - text.size();
    const double left = shown.alignment & Qt::AlignRight ? spare.width()
        : shown.alignment & Qt::AlignHCenter             ? spare.width() / 2
                                                         : 0;
    painter->drawStaticText(room.topLeft() + QPointF(left, spare.height() / 2), text);
}

QStaticText CellDelegate::laidOut(const QString &text, const QFont &font) const
{
    // The key is the text alone, so a layout made for another font must not stay.
    if (m_font != font) {
        m_texts.clear();
        m_font = font;
    }
    if (const QStaticText *const known = m_texts.object(text))
        return *known;
    QStaticText made(QString(text).replace(u'\n', u' '));
    // Otherwise a text with tags in it could be shown as rich text.
    made.setTextFormat(Qt::PlainText);
    made.prepare({}, font);
    // The cache owns its own copy and may drop it at a later insert, so the caller gets another.
    m_texts.insert(text, new QStaticText(made));
    return made;
}

bool CellDelegate::helpEvent(
    QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option, const QModelIndex &index)
{
    if (!index.isValid()) // the empty part of the view
        return false;
    if (event->type() != QEvent::ToolTip || index.data(Qt::ToolTipRole).isValid())
        return QStyledItemDelegate::helpEvent(event, view, option, index);
    const Cell shown = cell(view, index);
    const bool isCut = option.fontMetrics.horizontalAdvance(shown.text) > textRect(option.rect, shown).width();
    // An empty text hides the tip of the cell that the mouse was over before.
    QToolTip::showText(event->globalPos(), isCut ? shown.text.toHtmlEscaped() : QString(), view);
    return true;
}

// The base class isn't asked. False leaves the event to the view, which may then begin to edit;
// true means that the model took the new state.
bool CellDelegate::editorEvent(
    QEvent *event, QAbstractItemModel *model, const QStyleOptionViewItem &option, const QModelIndex &index)
{
    const QVariant check = index.data(Qt::CheckStateRole);
    const Qt::ItemFlags needed = Qt::ItemIsUserCheckable | Qt::ItemIsEnabled;
    if (!check.isValid() || (index.flags() & needed) != needed)
        return false;
    if (event->type() == QEvent::MouseButtonRelease) {
        const bool hasText = !index.data().toString().isEmpty();
        const QPoint at = static_cast<QMouseEvent *>(event)->position().toPoint();
        // Beside a text only the box and 3 pixels round it count, 22 by 22 in all, so that the
        // text can be clicked without toggling. Without a text the whole cell toggles.
        if (!(hasText ? checkRect(option.rect, true).adjusted(-3, -3, 3, 3) : option.rect).contains(at))
            return false;
    } else if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent *>(event)->key() != Qt::Key_Space) {
        return false;
    }
    // Partly checked counts as not checked and becomes checked.
    const bool wasChecked = check.value<Qt::CheckState>() == Qt::Checked;
    return model->setData(index, wasChecked ? Qt::Unchecked : Qt::Checked, Qt::CheckStateRole);
}
