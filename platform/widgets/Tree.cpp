/*
 * Builds trees from flat rows that name their parents, and plain lists with titled columns.
 * Tree::fill() places rows level by level through add(), which also enters each item in m_items,
 * where item() finds it again for selecting, ticking and unfolding. Ids and hidden values travel
 * with the items as data of column 0, so they can be read back from an item alone. A drag goes
 * from enter over move to drop, and markDropPlace() moves the highlight along with it.
 */
#include "platform/widgets/Tree.h"

#include "platform/widgets/CellDelegate.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QDropEvent>
#include <QHeaderView>

namespace {

constexpr int idRole = Qt::UserRole;
constexpr int hiddenRole = Qt::UserRole + 1;

// Ids that differ only in case or outer blanks mean the same item: " ab1" and "AB1 " both become
// "ab1". Lookups in m_items must go through this.
QString keyOf(const QString &id) { return id.trimmed().toCaseFolded(); }

} // namespace

QList<TreeRow> treeRows(const Rows &rows, QStringView id, QStringView parent, QStringView text)
{
    QList<TreeRow> result;
    result.reserve(rows.count());
    for (const Rows::Row row : rows)
        result.append({ row.text(id), row.text(parent), row.text(text), row.values() });
    return result;
}

Tree::Tree(int rowHeight, QWidget *parent)
    : QTreeWidget(parent)
    , m_rowHeight(rowHeight)
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setEditTriggers(NoEditTriggers);
    setFrameShape(NoFrame);
    setItemDelegate(new CellDelegate(this));
    setExpandsOnDoubleClick(true);
    setAcceptDrops(true);
}

QStringList Tree::fill(const QList<TreeRow> &rows, const QString &top)
{
    // What is unfolded must be read before clear(), which deletes the items that m_items points
    // to.
    QStringList unfolded = ids();
    unfolded.removeIf([this](const QString &id) { return !item(id)->isExpanded(); });
    clear();
    m_items.clear();
    QHash<QString, QList<qsizetype>> below;
    for (qsizetype i = 0; i < rows.size(); ++i)
        below[keyOf(rows.at(i).parent)] += i;

    // Works breadth first, so a parent has its item before its children look it up. take() hands
    // out each group once, so rows that are each other's parents can't loop. With C below B, B
    // below top and X below a missing Y, B is placed, then C; X is never reached and ends up among
    // the orphans.
    QList<qsizetype> open = below.take(keyOf(top));
    while (!open.isEmpty()) {
        const TreeRow &row = rows.at(open.takeFirst());
        add(row, item(row.parent));
        open += below.take(keyOf(row.id));
    }
    for (const QString &id : std::as_const(unfolded))
        if (QTreeWidgetItem *const same = item(id))
            same->setExpanded(true);
    QStringList orphans;
    for (const TreeRow &row : rows)
        if (!item(row.id))
            orphans += row.id;
    return orphans;
}

QTreeWidgetItem *Tree::add(const TreeRow &row, QTreeWidgetItem *parent)
{
    auto *item = parent ? new QTreeWidgetItem(parent) : new QTreeWidgetItem(this);
    item->setText(0, row.text);
    item->setData(0, idRole, row.id.trimmed());
    item->setData(0, hiddenRole, QVariant::fromValue(row.hidden));
    item->setSizeHint(0, { 0, m_rowHeight });
    // Items made before setCheckable(true) get no box, so it has to come before fill(). The first
    // state must be set too, as Qt shows a box only where there is a check state.
    if (m_isCheckable) {
        item->setFlags(item->flags() | Qt::ItemIsUserCheckable | Qt::ItemIsAutoTristate);
        item->setCheckState(0, Qt::Unchecked);
    }
    m_items.insert(keyOf(row.id), item);
    return item;
}

QTreeWidgetItem *Tree::item(const QString &id) const { return m_items.value(keyOf(id)); }

QString Tree::id(const QModelIndex &index) { return index.data(idRole).toString(); }

QString Tree::id(const QTreeWidgetItem *item) { return item ? item->data(0, idRole).toString() : QString(); }

Values Tree::hidden(const QTreeWidgetItem *item) { return item ? item->data(0, hiddenRole).value<Values>() : Values(); }

QString Tree::currentId() const { return id(currentItem()); }

void Tree::select(const QString &id)
{
    if (QTreeWidgetItem *found = item(id)) {
        setCurrentItem(found);
        scrollToItem(found);
    }
}

QStringList Tree::ids() const
{
    QStringList ids;
    for (QTreeWidgetItemIterator each(const_cast<Tree *>(this)); *each; ++each)
        ids += id(*each);
    return ids;
}

// --- ticks ---

void Tree::setCheckable(bool checkable) { m_isCheckable = checkable; }

void Tree::setChecked(const QStringList &ids)
{
    QSet<QString> wanted;
    for (const QString &id : ids)
        wanted += keyOf(id);
    // Only items without children are set; Qt derives the others from what is below them. With B
    // and C below A and only B wanted, B is ticked and A reads as partly checked. An id of an item
    // with children has no effect by itself.
    for (QTreeWidgetItemIterator each(this); *each; ++each)
        if ((*each)->childCount() == 0)
            (*each)->setCheckState(0, wanted.contains(keyOf(id(*each))) ? Qt::Checked : Qt::Unchecked);
}

QStringList Tree::idsWith(Qt::CheckState state) const
{
    QStringList ids = this->ids();
    ids.removeIf([&](const QString &id) { return item(id)->checkState(0) != state; });
    return ids;
}

// --- rows dropped on an item ---

void Tree::dragEnterEvent(QDragEnterEvent *event)
{
    // The source is null for a drag from another program, so the cast refuses that as well as
    // widgets other than a Grid. A tree without onRowsDropped takes nothing, which is why
    // dropEvent() calls it unchecked.
    event->setAccepted(onRowsDropped && dynamic_cast<Grid *>(event->source()));
}

void Tree::dragMoveEvent(QDragMoveEvent *event)
{
    QTreeWidgetItem *const place = itemAt(event->position().toPoint());
    markDropPlace(place);
    event->setAccepted(place);
}

void Tree::dragLeaveEvent(QDragLeaveEvent *) { markDropPlace(nullptr); }

void Tree::dropEvent(QDropEvent *event)
{
    markDropPlace(nullptr);
    // The handler may throw, and an exception must not leave a Qt event handler.
    if (const QTreeWidgetItem *const place = itemAt(event->position().toPoint()))
        guarded(this, [&] { onRowsDropped(id(place)); });
}

void Tree::markDropPlace(QTreeWidgetItem *item)
{
    if (m_dropPlace)
        m_dropPlace->setBackground(0, {});
    if (item)
        item->setBackground(0, look::current);
    m_dropPlace = item;
}

// --- a list with titles ---

ReportList::ReportList(const QList<Title> &titles, QWidget *parent)
    : QTreeWidget(parent)
{
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setEditTriggers(NoEditTriggers);
    setAllColumnsShowFocus(true);
    setItemDelegate(new CellDelegate(this));
    setColumnCount(int(titles.size()));
    for (int i = 0; i < titles.size(); ++i) {
        headerItem()->setText(i, titles.at(i).text);
        headerItem()->setTextAlignment(i, titles.at(i).alignment | Qt::AlignVCenter);
        setColumnWidth(i, titles.at(i).width);
    }
}

QTreeWidgetItem *ReportList::add(const QStringList &texts, const Values &hidden, const QColor &colour)
{
    auto *item = new QTreeWidgetItem(this, texts);
    item->setData(0, hiddenRole, QVariant::fromValue(hidden));
    item->setSizeHint(0, { 0, look::gridRow });
    for (int i = 0; i < columnCount(); ++i) {
        // Cells take their alignment from the header, so the titles alone decide it for the whole
        // column.
        item->setTextAlignment(i, Qt::Alignment(headerItem()->textAlignment(i)));
        if (colour.isValid())
            item->setBackground(i, colour);
    }
    return item;
}

Values ReportList::current() const
{
    return currentItem() ? currentItem()->data(0, hiddenRole).value<Values>() : Values();
}

QList<Values> ReportList::selected() const
{
    QList<Values> all;
    for (const QTreeWidgetItem *item : selectedItems())
        all += item->data(0, hiddenRole).value<Values>();
    return all;
}
