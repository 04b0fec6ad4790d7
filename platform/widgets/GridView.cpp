#include "platform/widgets/GridView.h"

#include "platform/data/Soon.h"
#include "platform/widgets/Closing.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/GridFooter.h"
#include "platform/widgets/GridModel.h"
#include "platform/widgets/GridTitles.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QApplication>
#include <QBackingStore>
#include <QComboBox>
#include <QDrag>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QPaintEngine>
#include <QPainter>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QScrollBar>

using namespace Qt::StringLiterals;

namespace {

QRect withoutLines(const QRect &cell) { return cell.isEmpty() ? cell : cell.adjusted(0, 0, -1, -1); }

// 取消 and its like may be clicked whatever is typed.
bool leavesAll(const QWidget *widget) { return widget && widget->property("leavesAll").toBool(); }

// To the menu, or a window in another tab: she comes back to what she has begun.
bool leavesPage(const QWidget *from, const QWidget *to)
{
    while (from && !from->property("module").isValid())
        from = from->parentWidget();
    return from && to && !from->isAncestorOf(to);
}

bool isEnter(const QKeyEvent &key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; }

void setWrong(QWidget *editor, bool wrong)
{
    editor->setProperty("invalid", wrong);
    editor->update();
}

// Ctrl+Tab belongs to the tabs around the grid.
bool changesPage(const QKeyEvent &key)
{
    return (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab) && key.modifiers().testFlag(Qt::ControlModifier);
}

} // namespace

// Every way to another row ends here.
class RowGate : public QItemSelectionModel
{
public:
    RowGate(GridView &view, QAbstractItemModel *model)
        : QItemSelectionModel(model, &view)
        , m_view(view)
    {
    }

    void setCurrentIndex(const QModelIndex &to, SelectionFlags how) override
    {
        const QPersistentModelIndex kept(to); // leaving may drop an empty new row
        if (m_view.m_isFollowing || !to.isValid() || m_view.mayLeaveRow(to.row()))
            QItemSelectionModel::setCurrentIndex(kept, how);
    }

    using QItemSelectionModel::select;
    void select(const QItemSelection &rows, SelectionFlags how) override
    {
        // After a refused click, another row would look chosen.
        if (!m_view.m_isFollowing && m_view.hasPendingRow() && !rows.contains(currentIndex()))
            return;
        QItemSelectionModel::select(rows, how);
    }

private:
    GridView &m_view;
};

// What the cells show, and the editors in them.
class GridCells : public CellDelegate
{
public:
    GridCells(GridView &view)
        : CellDelegate(&view)
        , m_view(view)
    {
    }

    Cell cell(const QAbstractItemView *, const QModelIndex &index) const override
    {
        const GridModel &model = m_view.m_model;
        const int row = index.row(), column = index.column();
        const GridColumn &shown = model.column(column);
        Cell cell = { .text = model.text(row, column),
            .alignment = model.alignmentOf(column),
            .editable = model.flags(index).testFlag(Qt::ItemIsEditable) };
        if (const std::optional<bool> ticked = model.isTicked(row, column))
            cell.check = *ticked ? Qt::Checked : Qt::Unchecked;
        cell.rowColour = rowColour(row);
        giveColours(cell, row, shown);
        return cell;
    }

    QColor rowColour(int row) const
    {
        return m_view.m_grid.rowColour ? m_view.m_grid.rowColour(row) : m_view.m_model.rowColour(row);
    }

    void giveColours(Cell &cell, int row, const GridColumn &shown) const
    {
        const Grid &grid = m_view.m_grid;
        cell.columnColour = shown.colour;
        cell.textColour = shown.textColour;
        if (grid.cellColour)
            if (const QColor colour = grid.cellColour(row, shown.field); colour.isValid())
                cell.columnColour = colour;
        if (grid.textColour)
            if (const QColor colour = grid.textColour(row, shown.field); colour.isValid())
                cell.textColour = colour;
    }

    Look lookNow(const QModelIndex &index, bool isSelected) const
    {
        Look now = look(&m_view, index, isSelected);
        if (m_view.m_isLeaving)
            now.isSelected = now.isInCurrentRow = now.isFramed = false;
        return now;
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const Look now = lookNow(index, option.state.testFlag(QStyle::State_Selected));
        m_view.painted(index, option.rect, now);
        QStyleOptionViewItem inside(option);
        inside.rect = withoutLines(option.rect);
        CellDelegate::paint(painter, inside, index, now);
        const QRect &all = option.rect;
        painter->fillRect(all.right(), all.top(), 1, all.height(), look::hair);
        painter->fillRect(all.left(), all.bottom(), all.width(), 1, look::hair);
    }

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const GridColumn &column = m_view.m_model.column(index.column());
        // Whoever may not change the row hears it before typing.
        if (!guarded(&m_view, [&] { m_view.m_model.dataset()->edit(); }))
            return nullptr;
        QWidget *editor = nullptr;
        if (column.choices) {
            auto *list = new QComboBox(parent);
            list->setEditable(true);
            guarded(&m_view, [&] { list->addItems(column.choices()); });
            list->setCurrentIndex(-1);
            connect(list, &QComboBox::highlighted, list, [list] { // what was chosen in the open list stays
                list->setProperty("wasOpen", true);
            });
            editor = list;
        } else {
            auto *field = new QLineEdit(parent);
            field->setAlignment(m_view.m_model.alignmentOf(index.column()));
            editor = field;
        }
        const auto forgive = [this, editor] {
            setWrong(editor, false);
            if (m_view.m_grid.onEdited)
                guarded(&m_view, m_view.m_grid.onEdited);
        };
        if (auto *list = qobject_cast<QComboBox *>(editor))
            connect(list, &QComboBox::editTextChanged, editor, forgive);
        else
            connect(static_cast<QLineEdit *>(editor), &QLineEdit::textEdited, editor, forgive);
        editor->setFont(option.font);
        m_view.m_editor = editor;
        m_view.m_edited = index;
        m_view.m_begun = index.data(Qt::EditRole).toString();
        return editor;
    }

    void setEditorData(QWidget *editor, const QModelIndex &index) const override
    {
        const QString text = index.data(Qt::EditRole).toString();
        const bool isNews = m_view.m_isRefused && !m_view.m_isTaking && text != m_view.m_begun;
        if (!isNews
            && (lineIn(editor)->isModified() || (textIn(editor) != m_view.m_begun && !textIn(editor).isEmpty())))
            return; // the row was repainted while the user types
        if (isNews) {
            m_view.m_isRefused = false;
            m_view.m_begun = text;
            setWrong(editor, false);
        }
        if (auto *list = qobject_cast<QComboBox *>(editor)) {
            list->setCurrentIndex(list->findText(text)); // where the arrows go on from
            list->setEditText(text);
            list->lineEdit()->selectAll();
        } else {
            auto *field = static_cast<QLineEdit *>(editor);
            field->setText(text);
            field->selectAll();
        }
    }

    void setModelData(QWidget *editor, QAbstractItemModel *, const QModelIndex &index) const override
    {
        const Kept kept(editor); // Qt touches it once more afterwards
        m_view.commit(editor, index);
    }

    static QLineEdit *lineIn(QWidget *editor)
    {
        auto *const list = qobject_cast<QComboBox *>(editor);
        return list ? list->lineEdit() : static_cast<QLineEdit *>(editor);
    }
    static QString textIn(QWidget *editor) { return lineIn(editor)->text(); }

protected:
    bool eventFilter(QObject *editor, QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress && m_view.handleEditorKey(static_cast<QKeyEvent *>(event)))
            return true;
        if (event->type() == QEvent::KeyPress && isEnter(*static_cast<QKeyEvent *>(event))) {
            auto *const typed = static_cast<QWidget *>(editor);
            soon(typed, [this, typed] { // Qt would do it inside a slow statement, too
                emit commitData(typed);
                emit closeEditor(typed, SubmitModelCache);
            });
            return false;
        }
        if (event->type() == QEvent::FocusOut) {
            // Another window in front, such as a message or a question of a hook, isn't the end of typing.
            const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
            if (reason == Qt::ActiveWindowFocusReason || reason == Qt::PopupFocusReason || m_view.m_isTaking
                || leavesAll(QApplication::focusWidget()) || leavesPage(&m_view, QApplication::focusWidget()))
                return false;
        }
        return CellDelegate::eventFilter(editor, event);
    }

private:
    GridView &m_view;
};

GridView::GridView(Grid &grid, GridModel &model, GridTitles &titles)
    : QTableView(&grid)
    , m_grid(grid)
    , m_model(model)
    , m_titles(titles)
{
    setHorizontalHeader(&titles);
    setModel(&model);
    setSelectionModel(m_gate = new RowGate(*this, &model));
    setItemDelegate(new GridCells(*this));
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setMinimumSectionSize(1);
    verticalHeader()->setDefaultSectionSize(look::gridRow);
    setFrameShape(NoFrame);
    setWordWrap(false);
    setShowGrid(false); // each cell has its own lines: Qt leaves dots where it paints a part of them
    setCornerButtonEnabled(false);
    setHorizontalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff); // its bar stands below the footer
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setEditTriggers(DoubleClicked | SelectedClicked | EditKeyPressed | AnyKeyPressed);

    connect(&model, &QAbstractItemModel::dataChanged, this, [this] {
        if (m_grid.m_numbersInSight)
            scheduleDelayedItemsLayout(); // or more digits
    });
    connect(&model, &QAbstractItemModel::headerDataChanged, this, [this] {
        showChanges(); // one number more decimals
        scheduleDelayedItemsLayout();
    });
    const auto showFrom = [this](const QModelIndex &, int first) { showChanges(first, INT_MAX); };
    connect(&model, &QAbstractItemModel::rowsInserted, this, showFrom);
    connect(&model, &QAbstractItemModel::rowsRemoved, this, showFrom);
    connect(&model, &QAbstractItemModel::layoutChanged, this, [this] { showChanges(); });
    connect(&titles, &QHeaderView::sectionResized, this, [this](int column, int, int now) {
        if (!m_isSpreading && column < m_widths.size() && now > 0)
            m_widths[column] = now;
    });
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget *from, QWidget *to) {
        if (isAncestorOf(from) || isAncestorOf(to))
            showChanges(); // the mark of the row
        const bool hasLeft = from && to && m_grid.isAncestorOf(from) && !m_grid.isAncestorOf(to) && &m_grid != to
            && to->window() == window();
        if (!hasLeft || !m_grid.m_postsWhenLeft || !m_model.dataset() || m_isRefused || leavesAll(to) || m_isAway)
            return;
        if (leavesPage(from, to))
            storeFromAfar(to);
        else
            guarded(
                this, [this] { m_model.dataset()->settle(); }, this);
    });
}

// Other windows see what she has changed. What isn't right yet, or only begun, waits until she is back.
void GridView::storeFromAfar(QWidget *there)
{
    if (m_model.dataset()->state() != Dataset::State::Edit)
        return;
    const QScopedValueRollback away(m_isAway, true);
    guarded(this, [&] {
        try {
            storeLeaving([this] { m_model.dataset()->settle(); });
        } catch (const Refused &) {
            there->setFocus(); // the hook may have led back
        }
    });
}

GridView::~GridView() { qApp->disconnect(this); } // its parts lose the focus when nothing else is left of it

void GridView::followDataset()
{
    connect(m_model.dataset(), &Dataset::currentRowChanged, this, &GridView::showRow);
    connect(m_model.dataset(), &Dataset::collect, this, &GridView::collect);
    showRow(m_model.dataset()->currentRow());
}

// --- from row to row ---

bool GridView::hasPendingRow() const { return m_isRefused || (m_model.dataset() && m_model.dataset()->isEditing()); }

bool GridView::mayLeaveRow(int row)
{
    if (m_isRefused || m_isTaking || !m_model.dataset())
        return false;
    const QScopedValueRollback following(m_isFollowing, true);
    return guarded(
        this, [&] { m_model.dataset()->moveTo(row); }, this);
}

void GridView::showRow(int row)
{
    if (m_isFollowing)
        return;
    const QScopedValueRollback following(m_isFollowing, true);
    const QModelIndex to = m_model.index(row, m_column);
    if (to != currentIndex())
        m_gate->setCurrentIndex(to, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

// The view looks for another current row, but the dataset has already decided.
void GridView::rowsAboutToBeRemoved(const QModelIndex &parent, int start, int end)
{
    const QScopedValueRollback following(m_isFollowing, true);
    if (m_edited.row() >= start && m_edited.row() <= end) {
        m_editor = nullptr;
        m_isRefused = false;
    }
    QTableView::rowsAboutToBeRemoved(parent, start, end);
}

void GridView::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    if (current.isValid())
        m_column = current.column();
    for (const int row : { previous.row(), current.row() })
        showChanges(row, row);
}

// --- from cell to cell ---

int GridView::nextEditable(int row, int fromVisual, bool forward) const
{
    for (int visual = fromVisual; visual >= 0 && visual < m_titles.count(); visual += forward ? 1 : -1) {
        const int column = m_titles.logicalIndex(visual);
        if (!m_titles.isSectionHidden(column) && m_grid.canEdit(row, column))
            return column;
    }
    return -1;
}

bool GridView::step(bool forward, bool mayAppend)
{
    if (m_grid.isReadOnly() || !m_model.dataset())
        return false;
    const int row = currentIndex().row();
    const int here = m_titles.visualIndex(m_column);
    const int column = row < 0 ? -1 : nextEditable(row, here + (forward ? 1 : -1), forward);
    if (column >= 0) {
        setCurrentIndex(m_model.index(row, column));
        return true;
    }
    const int next = row + (forward ? 1 : -1);
    const bool isBeyond = next < 0 || next >= m_model.rowCount();
    if (isBeyond && !(forward && mayAppend && m_grid.m_mayAppend))
        return false;
    if (isBeyond
        && !guarded(
            this, [this] { m_model.dataset()->append(); }, this))
        return true;
    const int first = nextEditable(next, forward ? 0 : m_titles.count() - 1, forward);
    if (first < 0 && !isBeyond)
        return false;
    // An untouched new row has made place for another one.
    setCurrentIndex(m_model.index(qMin(next, m_model.rowCount() - 1), qMax(first, 0)));
    return true;
}

void GridView::moveOn()
{
    guarded(this, [this] {
        if (!m_grid.onEnter || !m_grid.onEnter(m_grid.currentField()))
            step(true, true);
    });
}

// --- typing ---

bool GridView::edit(const QModelIndex &index, EditTrigger trigger, QEvent *event)
{
    if (trigger == SelectedClicked && !m_wasCurrent)
        trigger = NoEditTriggers; // the click only chose the cell
    if (trigger == AnyKeyPressed
        || trigger == EditKeyPressed) // a click waits for a second one, and keeps keys out meanwhile
        QTableView::edit(index, CurrentChanged, nullptr);
    return !m_isRefused && index.row() == currentIndex().row() && QTableView::edit(index, trigger, event);
}

void GridView::takeTyped(QWidget *editor, const QModelIndex &index)
{
    QLineEdit *const line = GridCells::lineIn(editor);
    const QString typed = line->text();
    const bool isAsBefore = typed == m_begun && (typed.isEmpty() || (!line->isModified() && !m_isRefused));
    m_isRefused = m_isRefused && !isAsBefore;
    if (isAsBefore)
        return;
    const QScopedValueRollback taking(m_isTaking, true);
    line->setModified(false); // the hook may close the editor
    m_model.dataset()->enter(m_model.column(index.column()).field, typed);
    m_begun = typed;
    m_isRefused = false;
}

void GridView::commit(QWidget *editor, const QModelIndex &index)
{
    if (m_isTaking || editor != m_editor)
        return;
    try {
        takeTyped(editor, index);
    } catch (...) {
        showCaught(this, m_editor);
        if (m_editor) // a hook may have read the rows again
            refuse(m_editor);
    }
}

// The cursor goes back to the text, also when nothing is said.
void GridView::refuse(QWidget *editor)
{
    m_isRefused = true;
    m_begun = m_edited.data(Qt::EditRole).toString();
    setWrong(editor, true);
    if (!m_isAway)
        soon(editor, [editor] { focusToRetype(editor); });
}

void GridView::collect()
{
    if (!m_editor || m_isTaking)
        return;
    try {
        takeTyped(m_editor, m_edited);
    } catch (...) {
        if (m_editor)
            refuse(m_editor);
        throw;
    }
    if (m_editor)
        closeEditor(m_editor, QAbstractItemDelegate::NoHint);
}

void GridView::closeCell()
{
    if (!m_editor || m_isTaking)
        return;
    commit(m_editor, m_edited);
    if (m_editor)
        closeEditor(m_editor, QAbstractItemDelegate::NoHint);
}

// New rows or columns: what was typed belongs to the old ones.
void GridView::reset()
{
    m_editor = nullptr;
    m_isRefused = false;
    m_onScreen.clear();
    QTableView::reset();
}

void GridView::closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint)
{
    const bool isOther = m_editor && editor != m_editor;
    if (m_isTaking || isOther || (m_isRefused && hint != QAbstractItemDelegate::RevertModelCache))
        return;
    m_isRefused = false;
    // A window that a hook has opened took the focus along, and gives it back to this one only later.
    const bool isAt = window()->focusWidget() == editor;
    if (std::exchange(m_editor, nullptr))
        QTableView::closeEditor(editor, QAbstractItemDelegate::NoHint);
    if (isAt)
        setFocus();
    if (m_model.dataset()->state() == Dataset::State::Edit && !m_model.dataset()->isTouched())
        m_model.dataset()->cancel(); // it was only looked at
    if (m_isFollowing) // nobody has pressed Enter: another row became the current one, or this one is removed
        return;
    if (hint == QAbstractItemDelegate::SubmitModelCache)
        moveOn();
    else if (hint == QAbstractItemDelegate::EditNextItem || hint == QAbstractItemDelegate::EditPreviousItem)
        focusNextPrevChild(hint == QAbstractItemDelegate::EditNextItem);
}

// --- keys and mouse ---

bool GridView::handleKey(QKeyEvent *event)
{
    bool isUsed = false;
    const bool isWell = guarded(
        this, [&] { isUsed = m_grid.onKey && m_grid.onKey(m_grid.currentField(), event); },
        m_editor ? m_editor.data() : this);
    return isUsed || !isWell;
}

// Up and Down leave the cell, as they do when it isn't open.
bool GridView::handleEditorKey(QKeyEvent *event)
{
    if (handleKey(event))
        return true;
    if (event->key() == Qt::Key_Delete && event->modifiers() == Qt::ControlModifier && m_grid.m_mayRemove) {
        removeRow(); // not a word of its text
        return true;
    }
    if (changesPage(*event)) {
        closeCell();
        QApplication::sendEvent(parentWidget(), event);
        return true;
    }
    const bool leaves = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down;
    const bool goesThroughList = qobject_cast<QComboBox *>(m_editor) && !m_editor->property("wasOpen").toBool();
    if (!leaves || event->modifiers() != Qt::NoModifier || goesThroughList)
        return false;
    closeCell();
    if (!m_editor)
        keyPressEvent(event);
    return true;
}

void GridView::keyPressEvent(QKeyEvent *event)
{
    if (m_editor) // has had it; Enter stays here, or it would press a dialog's button
        return event->setAccepted(isEnter(*event));
    if (handleKey(event))
        return;
    Dataset *data = m_model.dataset();
    const bool isLastRow = currentIndex().row() == m_model.rowCount() - 1;
    const bool mayAppend = m_grid.m_mayAppend && !m_grid.isReadOnly() && data;
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (!m_grid.isReadOnly() && (mayAppend || nextEditable(currentIndex().row(), 0, true) >= 0))
            return moveOn();
        if (m_grid.onTaken && currentIndex().isValid())
            return void(commanded(this, m_grid.onTaken, this));
        return event->ignore();
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        if (changesPage(*event))
            return event->ignore();
        return event->setAccepted(step(event->key() == Qt::Key_Tab, false));
    case Qt::Key_Escape:
        if (data && data->isEditing())
            return void(guarded(this, [&] { data->cancel(); }));
        return event->ignore();
    case Qt::Key_Up:
    case Qt::Key_Down:
        if (event->modifiers() == Qt::AltModifier)
            return sortByKey(event->key() == Qt::Key_Up ? Qt::AscendingOrder : Qt::DescendingOrder);
        if (event->key() == Qt::Key_Down && isLastRow && mayAppend) {
            if (data->state() != Dataset::State::Insert || data->isTouched())
                guarded(
                    this, [&] { data->append(); }, this);
            return;
        }
        break;
    case Qt::Key_F4: // what the cell offers, as in a field
        m_grid.editCell();
        if (auto *const list = qobject_cast<QComboBox *>(m_editor))
            list->showPopup();
        return;
    case Qt::Key_Space:
        if (!m_model.tickKey().isEmpty() && !m_grid.canEdit(currentIndex().row(), m_column))
            return toggleTicks();
        break;
    case Qt::Key_Delete:
        if (event->modifiers() == Qt::ControlModifier && m_grid.m_mayRemove)
            return removeRow();
        if (event->modifiers() == Qt::NoModifier && m_grid.canEdit(currentIndex().row(), m_column))
            return void(m_grid.enter(currentIndex().row(), m_column, QString()));
        return event->ignore();
    default:
        break;
    }
    QTableView::keyPressEvent(event);
}

void GridView::sortByKey(Qt::SortOrder order)
{
    const bool hasColumn = m_column < m_model.columnCount(); // not before the first query
    if (m_model.dataset() && hasColumn && GridModel::isOfData(m_model.column(m_column)))
        guarded(
            this,
            [&] {
                m_model.dataset()->sortBy({ { m_model.column(m_column).field, order } });
            },
            this);
}

void GridView::toggleTicks()
{
    const QList<int> rows = m_grid.selectedRows();
    const int column = m_model.columnOf(GridModel::tickField);
    const bool ticked = !rows.isEmpty() && !m_model.isTicked(rows.first(), column).value_or(true);
    for (const int row : rows)
        m_model.tick(row, ticked);
    if (m_grid.onTicked)
        guarded(this, m_grid.onTicked, this);
}

void GridView::removeRow()
{
    guarded(
        this,
        [this] {
            if (!m_model.dataset()->isEmpty() && ask(this, m_grid.naming(u"确定要删除当前记录吗?"_s)))
                m_model.dataset()->remove();
        },
        this);
}

void GridView::mousePressEvent(QMouseEvent *event)
{
    m_wasCurrent = indexAt(event->position().toPoint()) == currentIndex();
    QTableView::mousePressEvent(event);
    if (m_isRefused && m_editor)
        m_editor->setFocus();
}

void GridView::mouseDoubleClickEvent(QMouseEvent *event)
{
    const QModelIndex at = indexAt(event->position().toPoint());
    if (!at.isValid() || event->button() != Qt::LeftButton || at.row() != currentIndex().row())
        return QTableView::mouseDoubleClickEvent(event);
    QTableView::edit(at, CurrentChanged, nullptr); // the first click opens no cell any more
    bool isDone = false;
    const bool isWell = guarded(
        this,
        [&] {
            isDone = m_grid.onDoubleClick && m_grid.onDoubleClick(m_model.column(at.column()).field);
            if (!isDone && m_grid.onTaken && !m_grid.canEdit(at.row(), at.column())) {
                checkCommand(this);
                m_grid.onTaken();
                isDone = true;
            }
        },
        this);
    if (isWell && !isDone)
        QTableView::mouseDoubleClickEvent(event);
}

void GridView::startDrag(Qt::DropActions)
{
    auto *drag = new QDrag(&m_grid);
    drag->setMimeData(m_model.mimeData({}));
    const QString caption = u"%1条"_s.arg(m_grid.selectedRows().size());
    QPixmap picture(fontMetrics().horizontalAdvance(caption) + 2 * look::cellPadding, look::gridRow);
    picture.fill(look::current);
    QPainter painter(&picture);
    painter.setPen(look::ink);
    painter.setFont(font());
    painter.drawText(picture.rect(), Qt::AlignCenter, caption);
    painter.end();
    drag->setPixmap(picture);
    const Kept kept(this); // events go on
    drag->exec(Qt::MoveAction | Qt::CopyAction);
}

// --- widths ---

void GridView::setWidths(const QList<int> &widths)
{
    m_widths = widths;
    m_figures.clear();
    spreadColumns();
}

// Numbers, dates and codes are read whole or wrongly. Those of the first rows tell how long they are.
int GridView::figureWidth(int column) const
{
    static const QRegularExpression figure(u"^[-0-9A-Z.,:% ]*[0-9][-0-9A-Z.,:% ]*$"_s);
    QString longest;
    if (m_model.isNumber(column) && m_model.column(column).ticked.isEmpty())
        longest = m_model.longestNumber(column);
    else
        for (int row = 0; row < qMin(m_model.rowCount(), 40); ++row)
            if (const QString text = m_model.text(row, column); text.size() > longest.size())
                longest = text;
    auto &[known, width] = m_figures[column];
    if (known != longest) {
        known = longest;
        const bool isFigure = longest.size() < 24 && longest.contains(figure);
        width = isFigure ? fontMetrics().horizontalAdvance(longest) + 2 * look::cellPadding + 2 : 0;
    }
    return width;
}

// One price with four decimals gives them to its whole column, and all of them must stay readable.
int GridView::neededWidth(int column) const
{
    const bool isNarrowed = m_widths.at(column) < look::gridRow; // somebody wants to see as good as nothing of it
    const int width = isNarrowed ? m_widths.at(column) : qMax(m_widths.at(column), figureWidth(column));
    const QString &pattern = m_model.column(column).format;
    const qsizetype usual = pattern.size() - pattern.count(u'#');
    if (usual == pattern.size() || !m_model.isNumber(column) || m_model.formatOf(column).size() <= usual)
        return width;
    return qMax(width, fontMetrics().horizontalAdvance(m_model.longestNumber(column)) + 2 * look::cellPadding);
}

// Each column that can gives its share of what is missing. As long as that isn't enough, none does.
QList<int> GridView::narrowed(QList<int> widths, int missing) const
{
    if (missing <= 0)
        return widths;
    const auto givenBy = [this](int column) {
        const GridColumn &shown = m_model.column(column);
        if (m_grid.m_numbersInSight) {
            if (m_titles.isSectionHidden(column) || !GridModel::isOfData(shown))
                return 0;
            const int width = m_widths.at(column);
            const int title = m_titles.fontMetrics().horizontalAdvance(shown.title) + 2 * look::cellPadding + 4;
            const int kept = shown.takesSpare || m_model.isNumber(column) ? width * 3 / 4 : width / 2;
            return qMax(0, width - std::max({ kept, figureWidth(column), title }));
        }
        const bool varies = shown.fullWidth > 0 || shown.takesSpare; // with its texts; most need less
        return !varies || m_titles.isSectionHidden(column) ? 0 : m_widths.at(column) / (shown.takesSpare ? 10 : 5);
    };
    int all = 0;
    for (int column = 0; column < m_widths.size(); ++column)
        all += givenBy(column);
    if (missing > all)
        return widths;
    for (int column = 0; column < widths.size() && missing > 0; ++column) {
        const int given = givenBy(column), share = given == 0 ? 0 : (missing * given + all - 1) / all;
        widths[column] -= share;
        missing -= share;
        all -= given;
    }
    return widths;
}

void GridView::spreadColumns()
{
    if (m_widths.size() != m_model.columnCount()) // the columns are being changed
        return;
    const QScopedValueRollback spreading(m_isSpreading, true);
    int taker = -1, sum = 0;
    QList<int> needed = m_widths;
    for (int column = 0; column < m_widths.size(); ++column) {
        if (m_titles.isSectionHidden(column))
            continue;
        sum += needed[column] = neededWidth(column);
        const GridColumn &shown = m_model.column(column);
        const bool isText = GridModel::isOfData(shown) && !m_model.isNumber(column);
        const bool isChosen = taker >= 0 && m_model.column(taker).takesSpare;
        if (!isChosen && (shown.takesSpare || (isText && (taker < 0 || m_widths.at(column) > m_widths.at(taker)))))
            taker = column;
    }
    int spare = qMax(0, viewport()->width() - sum);
    QList<int> widths = narrowed(needed, sum - viewport()->width());
    for (int column = 0; column < widths.size(); ++column) {
        const int more = std::clamp(m_model.column(column).fullWidth - widths.at(column), 0, spare);
        if (m_titles.isSectionHidden(column))
            continue;
        widths[column] += more;
        spare -= more;
    }
    if (taker >= 0)
        widths[taker] += spare;
    for (int column = 0; column < widths.size(); ++column)
        if (!m_titles.isSectionHidden(column))
            m_titles.resizeSection(column, widths.at(column));
}

void GridView::resizeEvent(QResizeEvent *event)
{
    QTableView::resizeEvent(event);
    m_grid.m_footer->update();
    spreadColumns();
}

void GridView::doItemsLayout()
{
    spreadColumns();
    updateGeometries(); // Qt would also paint all anew
}

// --- frozen columns: painted over what is scrolled, so all that asks for a place must know ---

QRect GridView::visualRect(const QModelIndex &index) const
{
    QRect rect = withoutLines(QTableView::visualRect(index));
    if (index.isValid() && m_titles.visualIndex(index.column()) < m_titles.frozen())
        rect.moveLeft(m_titles.sectionPosition(index.column()));
    return rect;
}

QModelIndex GridView::indexAt(const QPoint &point) const
{
    const QModelIndex index = QTableView::indexAt(point);
    if (!index.isValid() || point.x() >= m_titles.frozenWidth())
        return index;
    return index.siblingAtColumn(m_titles.logicalIndexAt(point.x() - m_titles.offset()));
}

void GridView::scrollTo(const QModelIndex &index, ScrollHint hint)
{
    QScrollBar *bar = horizontalScrollBar();
    const int kept = bar->value(), frozen = m_titles.frozenWidth();
    const bool isFrozen = m_titles.visualIndex(index.column()) < m_titles.frozen();
    QTableView::scrollTo(index, hint);
    if (isFrozen)
        bar->setValue(kept);
    else if (const int left = columnViewportPosition(index.column()); left < frozen)
        bar->setValue(bar->value() + left - frozen);
}

// The next place, from there on or back, at which no column is cut at its left, where its text begins.
int GridView::columnEdge(int offset, Towards side) const
{
    const int room = viewport()->width() - m_titles.frozenWidth();
    int edge = 0;
    for (int visual = m_titles.frozen(); visual < m_titles.count() && edge < offset; ++visual) {
        const int width = m_titles.sectionSize(m_titles.logicalIndex(visual));
        if (edge + width > offset && width > room)
            return offset; // else its end could never be seen
        if (edge + width > offset && side == Left)
            break;
        edge += width;
    }
    return edge;
}

// The last stop also begins with a whole column.
void GridView::updateGeometries()
{
    QScrollBar *const bar = horizontalScrollBar();
    const int place = bar->value();
    {
        const QScopedValueRollback placing(m_isPlacing, true);
        updateHeights();
        bar->setMaximum(columnEdge(bar->maximum(), Right));
        bar->setValue(columnEdge(qMin(place, bar->maximum()), Left));
    }
    followOffset();
    if (const int moved = m_titles.offset() - bar->value(); moved != 0)
        scrollContentsBy(moved, 0);
}

// Who aims at a row meets it, though the empty last one goes when she clicks: the list stays where it is under the
// mouse, with room for one row at its end.
void GridView::updateHeights()
{
    QHeaderView *const rows = verticalHeader();
    QScrollBar *const bar = verticalScrollBar();
    const int offset = rows->offset(), top = bar->value(), room = viewport()->height() - (rows->length() - offset);
    if (offset == 0 || room <= 0 || room > rows->defaultSectionSize() || !viewport()->underMouse())
        return QTableView::updateGeometries();
    const QSignalBlocker still(bar);
    QTableView::updateGeometries();
    bar->setMaximum(top);
    bar->setValue(top);
    rows->setOffset(offset);
}

// Where the last row ends at the edge, Qt moves them all without painting them there.
void GridView::followOffset()
{
    const int before = std::exchange(m_offset, verticalHeader()->offset());
    if (before == m_offset)
        return;
    viewport()->scroll(0, before - m_offset);
    updateEditorGeometries(); // they are in their place already
}

void GridView::scrollContentsBy(int dx, int dy)
{
    if (m_isPlacing && dx != 0) // to and fro
        return;
    followOffset();
    QTableView::scrollContentsBy(dx, dy);
    m_offset = verticalHeader()->offset();
    m_onScreen.removeIf([this](const auto &cell) {
        const int row = cell.key().first, top = rowViewportPosition(row);
        return row < m_model.rowCount() && (top + rowHeight(row) <= 0 || top >= viewport()->height());
    });
    showChanges(); // Qt may have forgotten to move what was to be painted
    m_titles.placeFilters();
    if (dx != 0) {
        viewport()->update();
        m_titles.viewport()->update();
        horizontalScrollBar()->setValue(columnEdge(horizontalScrollBar()->value(), dx > 0 ? Left : Right));
    }
}

// --- painting ---

void GridView::showChanges() { showChanges(0, INT_MAX); }

void GridView::showChanges(int first, int last)
{
    if (!m_changing)
        QMetaObject::invokeMethod(this, &GridView::paintChanged, Qt::QueuedConnection); // and before it is painted
    const auto [from, to] = m_changing.value_or(QPair(first, last));
    m_changing = { std::min(from, first), std::max(to, last) };
}

// Where Qt would paint whole rows, or all of them anew, as it does each time a cell opens or closes.
void GridView::unpainted(const std::function<void()> &work)
{
    const bool wasDark = viewport()->testAttribute(Qt::WA_UpdatesDisabled);
    viewport()->setAttribute(Qt::WA_UpdatesDisabled);
    work();
    viewport()->setAttribute(Qt::WA_UpdatesDisabled, wasDark);
}

void GridView::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    unpainted([&] { QTableView::selectionChanged(selected, deselected); });
    for (const QItemSelection &rows : { selected, deselected })
        for (const QItemSelectionRange &range : rows)
            showChanges(range.top(), range.bottom());
}

void GridView::dataChanged(const QModelIndex &from, const QModelIndex &to, const QList<int> &roles)
{
    unpainted([&] { QTableView::dataChanged(from, to, roles); });
    showChanges(from.row(), to.row());
}

void GridView::focusInEvent(QFocusEvent *event)
{
    unpainted([&] { QTableView::focusInEvent(event); });
    showChanges();
}

void GridView::focusOutEvent(QFocusEvent *event)
{
    unpainted([&] { QTableView::focusOutEvent(event); });
    showChanges();
}

void GridView::paintChanged()
{
    executeDelayedItemsLayout(); // in a paint event, it leaves traces beside the grid
    const auto [first, last] = std::exchange(m_changing, {}).value_or(QPair(0, -1));
    const int rows = m_model.rowCount();
    if (rows == 0)
        m_onScreen.clear();
    if (std::exchange(m_hasNotice, false) || m_onScreen.isEmpty())
        return viewport()->update();
    int below = 0;
    for (int row = rowAt(0); row >= 0 && row < rows && below < viewport()->height(); ++row) {
        below = rowViewportPosition(row) + rowHeight(row);
        if (const QRect changed = changedIn(row, row < first || row > last); !changed.isEmpty())
            viewport()->update(changed);
    }
    if (m_onScreen.removeIf([rows](const auto &cell) { return cell.key().first >= rows; }) > 0)
        viewport()->update(0, below, viewport()->width(), viewport()->height() - below);
}

// The colours of a row may come from what others say.
QRect GridView::changedIn(int row, bool onlyColours) const
{
    const auto *const cells = static_cast<const GridCells *>(itemDelegate());
    const QColor rowColour = onlyColours ? cells->rowColour(row) : QColor();
    QRect changed;
    for (int column = 0; column < m_model.columnCount(); ++column) {
        const QModelIndex index = m_model.index(row, column);
        const QRect cell = visualRect(index).adjusted(0, 0, 1, 1) & viewport()->rect(); // with its lines
        if (m_titles.isSectionHidden(column) || cell.isEmpty())
            continue;
        const auto before = m_onScreen.constFind({ row, column });
        if (before == m_onScreen.cend()) {
            changed |= cell;
            continue;
        }
        CellDelegate::Look now = *before;
        if (onlyColours) {
            now.cell.rowColour = rowColour;
            cells->giveColours(now.cell, row, m_model.column(column));
        } else {
            now = cells->lookNow(index, m_gate->isSelected(index));
        }
        if (now != *before)
            changed |= cell;
    }
    return changed;
}

void GridView::paintAhead()
{
    const QScopedValueRollback leaving(m_isLeaving, true);
    const int row = currentIndex().row();
    executeDelayedItemsLayout();
    viewport()->update(changedIn(row, false));
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    QCoreApplication::sendPostedEvents(window(), QEvent::UpdateRequest);
    showChanges(row, row); // it may stay the current one
}

void GridView::painted(const QModelIndex &index, const QRect &rect, const CellDelegate::Look &look)
{
    if (m_painting.isEmpty())
        return;
    const QPair<int, int> cell(index.row(), index.column());
    if (const auto before = m_onScreen.constFind(cell); before != m_onScreen.cend() && *before == look)
        return;
    if ((QRegion(rect & viewport()->rect()) - m_painting).isEmpty()) {
        m_onScreen.insert(cell, look);
    } else { // the rest of it, too
        m_onScreen.remove(cell);
        showChanges();
    }
}

void GridView::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    QBackingStore *const screen = backingStore();
    const bool isOnScreen
        = screen && painter.paintEngine()->paintDevice() == screen->paintDevice(); // else in a picture
    m_painting = isOnScreen ? event->region() : QRegion();
    painter.end();
    const int offset = verticalHeader()->offset();
    if (isOnScreen && std::exchange(m_offset, offset) != offset) // the others stand where they were
        viewport()->update();
    QTableView::paintEvent(event);
    painter.begin(viewport());
    if (m_titles.frozen() > 0 && m_titles.offset() > 0)
        paintFrozen(painter);
    paintNotice(painter);
}

void GridView::paintFrozen(QPainter &painter)
{
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    option.state &= ~QStyle::State_HasFocus;
    for (int row = rowAt(0); row >= 0 && row < m_model.rowCount(); ++row) {
        const int top = rowViewportPosition(row);
        if (top > viewport()->height())
            break;
        for (int visual = 0; visual < m_titles.frozen(); ++visual) {
            const QModelIndex index = m_model.index(row, m_titles.logicalIndex(visual));
            if (m_titles.isSectionHidden(index.column()))
                continue;
            option.rect = visualRect(index).adjusted(0, 0, 1, 1); // with its lines
            option.state.setFlag(QStyle::State_Selected, m_gate->isSelected(index));
            itemDelegate()->paint(&painter, option, index);
        }
    }
}

void GridView::paintNotice(QPainter &painter)
{
    if (m_model.rowCount() > 0)
        return;
    m_hasNotice = true;
    if (hasFocus()) // as the first row would show it
        painter.fillRect(0, 0, look::currentBar, look::gridRow, look::accent);
    const bool isFiltered = m_model.dataset() && !m_model.dataset()->sourceRows().isEmpty();
    painter.setPen(look::inkSoft);
    painter.drawText(viewport()->rect().adjusted(look::dialogEdge, look::dialogEdge, -look::dialogEdge, 0),
        Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap,
        isFiltered ? u"没有符合筛选条件的记录"_s : m_grid.m_emptyText);
}
