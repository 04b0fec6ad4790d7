/*
 * Puts a table together from a model over the dataset, titles, view, footer, a search line and a
 * scroll bar, and passes between them what the user does. Edits come from the model through
 * canEdit and enter and go on to the dataset, run by guarded, whose result says whether they were
 * taken. Columns are built in showColumns from m_columns; what the user has moved or widened is
 * known only to titles and view until columns() reads it back. Rows are picked in two independent
 * ways: by the view's selection, and by ticks, which are held as key texts and not as row numbers.
 */
#include "platform/widgets/Grid.h"

#include "platform/widgets/GridFooter.h"
#include "platform/widgets/GridModel.h"
#include "platform/widgets/GridTitles.h"
#include "platform/widgets/GridView.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QRegularExpression>
#include <QScrollBar>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

Grid::Grid(QWidget *parent)
    : QWidget(parent)
    , m_model(new GridModel(this))
{
    m_model->mayEdit = [this](int row, int column) { return canEdit(row, column); };
    m_model->enter = [this](int row, int column, const QVariant &typed) { return enter(row, column, typed); };
    m_titles = new GridTitles(*m_model, this);
    m_view = new GridView(*this, *m_model, *m_titles);
    m_footer = new GridFooter(*m_model, *m_titles, this);

    m_finder = new QWidget(this);
    m_wanted = new QLineEdit(m_finder);
    m_wanted->installEventFilter(this);
    auto *finder = new QHBoxLayout(m_finder);
    finder->setContentsMargins(8, 3, 8, 3);
    finder->setSpacing(look::labelGap);
    auto *label = new QLabel(u"查找"_s, m_finder);
    look::setText(label, look::Text::Label);
    finder->addWidget(label);
    finder->addWidget(m_wanted, 1);
    m_finder->hide();

    // Below the footer, so that the sums stand right under their columns.
    auto *bar = new QScrollBar(Qt::Horizontal, this);
    QScrollBar *own = m_view->horizontalScrollBar();
    // The visible bar copies range and steps from the view's own bar, which remains the one that
    // really scrolls.
    connect(own, &QScrollBar::rangeChanged, bar, [bar, own](int least, int most) {
        bar->setRange(least, most);
        bar->setPageStep(own->pageStep());
        bar->setSingleStep(own->singleStep());
        // Later, since the range changes while the parts of the grid are being placed.
        QMetaObject::invokeMethod(
            bar, [bar] { bar->setVisible(bar->maximum() > 0); }, Qt::QueuedConnection);
    });
    // The two bars set each other, but this ends by itself: a bar given the value it already has
    // sends no signal. The footer is painted anew here because its sums have to move with the
    // columns.
    connect(own, &QScrollBar::valueChanged, bar, [this, bar, own] {
        bar->setValue(own->value()); // which may have moved on to the edge of a column
        m_footer->update();
    });
    // While the slider is held, the view gets the edge of a column instead of the raw value, and
    // the answer above then puts the bar there, too. Other ways of scrolling pass the value as it
    // is.
    connect(bar, &QScrollBar::valueChanged, own, [this, bar, own](int value) { // under the mouse it goes to and fro
        own->setValue(bar->isSliderDown() ? m_view->columnEdge(value, GridView::Left) : value);
    });
    bar->setFixedHeight(look::scrollBar);
    bar->hide();

    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);
    rows->addWidget(m_view, 1);
    rows->addWidget(m_finder);
    rows->addWidget(m_footer);
    rows->addWidget(bar);
    setFocusProxy(m_view);
    setContextMenuPolicy(Qt::ActionsContextMenu);

    // With Shift or Ctrl held, the column joins those already sorted by; without them it replaces
    // them.
    connect(m_titles, &QHeaderView::sectionClicked, this, [this](int column) {
        sortBy(column, QApplication::keyboardModifiers() & (Qt::ShiftModifier | Qt::ControlModifier));
    });
    m_titles->onFilter = [this](int column, const QString &text) {
        guarded(this, [&] { dataset()->setFilterText(text, { m_model->column(column).field }); });
    };
    m_titles->onFilterLeft = [this] { m_view->setFocus(); };
}

QAbstractItemView *Grid::view() const { return m_view; }

Dataset *Grid::dataset() const { return m_model->dataset(); }

void Grid::setDataset(Dataset *dataset)
{
    // This cuts only what was connected with m_view as the receiver. A new connection from the
    // dataset has to name m_view as well, or it would live on after another dataset is set.
    if (Dataset *before = m_model->dataset())
        disconnect(before, nullptr, m_view, nullptr);
    m_model->setDataset(dataset);
    if (!dataset)
        return;
    // A reset may bring other columns. This matters only while none were set, since showColumns
    // then takes them from the dataset.
    connect(dataset, &Dataset::modelReset, m_view, [this] {
        if (m_columns.isEmpty())
            showColumns();
    });
    showColumns();
    m_view->followDataset();
}

// --- columns ---

void Grid::setColumns(const QList<GridColumn> &columns)
{
    m_columns = columns;
    showColumns();
}

// Builds all columns anew: ticks first, then row numbers, then those of m_columns or, when there
// are none, one for each column of the dataset. The latter are not stored in m_columns, so they
// are read afresh each time. An open cell is closed first, as its column may move or go, and the
// current field is noted by name, because its number may be another one afterwards.
void Grid::showColumns()
{
    m_view->closeCell();
    const QString field = currentField();
    const auto widthFor = [this](const QString &title) {
        return m_titles->fontMetrics().horizontalAdvance(title) + 2 * look::cellPadding + 4;
    };
    QList<GridColumn> shown;
    if (!m_model->tickKey().isEmpty())
        shown += GridColumn{
            .field = GridModel::tickField, .title = m_tickTitle, .width = qMax(44, widthFor(m_tickTitle))
        };
    if (m_rowNumbers)
        shown += GridColumn{
            .field = GridModel::rowNumberField, .title = u"行号"_s, .width = qMax(42, widthFor(u"行号"_s))
        };
    shown += m_columns;
    if (m_columns.isEmpty() && dataset())
        for (const Dataset::Column &column : dataset()->columns())
            shown += GridColumn{ .field = column.name, .title = column.name };

    m_model->setColumns(shown);
    QList<int> widths;
    for (int i = 0; i < shown.size(); ++i) {
        // The user may have dragged titles about, and the new list stands for the order from left
        // to right. Going upwards works because sections 0 to i - 1 are in place already, and
        // moving section i to place i comes from the right of them.
        m_titles->moveSection(m_titles->visualIndex(i), i);
        m_titles->setSectionHidden(i, !shown.at(i).visible);
        widths += shown.at(i).width;
    }
    m_view->setWidths(widths);
    m_titles->refresh();
    if (dataset())
        m_view->showRow(dataset()->currentRow());
    setCurrentField(field);
}

// The columns as the user sees them now: in the order on the screen and with the present widths,
// hidden ones included. Ticks and row numbers are left out, since showColumns puts them in front
// again.
QList<GridColumn> Grid::columns() const
{
    QList<GridColumn> columns;
    for (int visual = 0; visual < m_titles->count(); ++visual) {
        const int at = m_titles->logicalIndex(visual);
        if (!GridModel::isOfData(m_model->column(at)))
            continue;
        columns += m_model->column(at);
        columns.last().width = m_view->widthOf(at);
    }
    return columns;
}

void Grid::changeColumn(QStringView field, const std::function<void(GridColumn &)> &change)
{
    // Read back first, or showColumns would undo what the user has moved and widened. If the
    // columns came from the dataset until now, they are fixed from here on, and a reset no longer
    // renews them.
    m_columns = columns();
    for (GridColumn &column : m_columns)
        if (field.compare(column.field, Qt::CaseInsensitive) == 0)
            change(column);
    showColumns();
}

void Grid::setFrozen(int columns)
{
    m_titles->setFrozen(columns);
    m_titles->viewport()->update();
    m_view->viewport()->update();
}

// The count goes by places on the screen, with ticks and row numbers among them: when both are
// shown, the first column of data is at place 2, and 3 columns are frozen. An unknown field
// changes nothing.
void Grid::freezeTo(const QString &field)
{
    for (int column = 0; column < m_model->columnCount(); ++column)
        if (m_model->column(column).field.compare(field, Qt::CaseInsensitive) == 0)
            setFrozen(m_titles->visualIndex(column) + 1);
}

void Grid::setRowNumbers(bool shown)
{
    m_rowNumbers = shown;
    showColumns();
}

void Grid::setFilterRow(bool shown) { m_titles->setFilterRow(shown); }

// Sorted by A and B, both ascending, a plain click on B leaves B alone, descending; with Ctrl, A
// stays first and B turns to descending in its place. A column not sorted by yet is added at the
// end with Ctrl, and begins with the order that a new SortKey has.
void Grid::sortBy(int column, bool besides)
{
    const GridColumn &clicked = m_model->column(column);
    if (!dataset() || !GridModel::isOfData(clicked))
        return;
    QList<SortKey> keys = dataset()->sortKeys();
    const auto known = std::find_if(keys.begin(), keys.end(),
        [&](const SortKey &key) { return key.column.compare(clicked.field, Qt::CaseInsensitive) == 0; });
    SortKey key{ clicked.field };
    if (known != keys.end() && known->order == Qt::AscendingOrder)
        key.order = Qt::DescendingOrder;
    if (!besides)
        keys = { key };
    else if (known != keys.end())
        *known = key;
    else
        keys += key;
    guarded(
        this,
        [&] {
            dataset()->sortBy(keys);
            if (isReadOnly()) // she looks for the most or the first; where she types, her row stays hers
                dataset()->moveTo(0);
        },
        m_view);
    // The current row may have gone to quite another place by sorting.
    m_view->scrollTo(m_view->currentIndex(), QAbstractItemView::EnsureVisible);
    m_titles->viewport()->update();
}

// --- what can be done ---

void Grid::setReadOnly(bool readOnly)
{
    m_model->setReadOnly(readOnly);
    m_view->viewport()->update();
    m_titles->viewport()->update();
}

bool Grid::isReadOnly() const { return m_model->isReadOnly(); }

// Asked by the model for its cells and by editCell. The numbers are tested first, so mayEdit gets
// only a row from 0 on and a column that can be typed into.
bool Grid::canEdit(int row, int column) const
{
    if (row < 0 || column < 0 || column >= m_model->columnCount() || !m_model->isTypedInto(column))
        return false;
    return !mayEdit || mayEdit(row, m_model->column(column).field);
}

bool Grid::enter(int row, int column, const QVariant &typed)
{
    // The tick is set before onTicked runs, so that ticks() already has it there.
    if (GridModel::isTick(m_model->column(column))) {
        m_model->tick(row, typed.toBool());
        return !onTicked || guarded(this, onTicked, m_view);
    }
    // The row isn't passed on: the dataset must already stand on the row that is being edited.
    return guarded(
        this, [&] { dataset()->enter(m_model->column(column).field, typed); }, m_view);
}

void Grid::setMultiSelect(bool multi)
{
    m_view->setSelectionMode(multi ? QAbstractItemView::ExtendedSelection : QAbstractItemView::SingleSelection);
}

void Grid::setDragRows(bool drag) { m_view->setDragEnabled(drag); }

// --- the current cell ---

QString Grid::currentField() const
{
    const int column = m_view->currentIndex().column();
    return column < 0 ? QString() : m_model->column(column).field;
}

void Grid::setCurrentField(const QString &field)
{
    // Without a current row, or when the column is unknown or hidden, the current cell stays where
    // it is.
    const int column = m_model->columnOf(field), row = m_view->currentIndex().row();
    if (column >= 0 && row >= 0 && !m_titles->isSectionHidden(column))
        m_view->setCurrentIndex(m_model->index(row, column));
}

void Grid::editCell()
{
    // The cast picks the public edit(index) of the base class, whatever overloads GridView has.
    if (m_view->currentIndex().isValid() && canEdit(m_view->currentIndex().row(), m_view->currentIndex().column()))
        static_cast<QAbstractItemView *>(m_view)->edit(m_view->currentIndex());
}

// What stands in the open editor, even if it hasn't been taken yet; without an editor, the value
// of the current cell as it would be edited, or nothing when there is no cell.
QString Grid::typedText() const
{
    if (const auto *field = qobject_cast<const QLineEdit *>(m_view->openEditor()))
        return field->text();
    if (const auto *list = qobject_cast<const QComboBox *>(m_view->openEditor()))
        return list->currentText();
    const QModelIndex at = m_view->currentIndex();
    return at.isValid() ? at.data(Qt::EditRole).toString() : QString();
}

// --- chosen rows and ticks ---

QString Grid::naming(const QString &question) const
{
    constexpr qsizetype mostRows = 5, mostTexts = 3; // code, name and size say which goods they are
    static const QRegularExpression mnemonic(u"^[a-z]*$"_s);
    const QList<int> rows = selectedRows();
    QStringList names;
    for (const int row : rows.first(std::min(rows.size(), mostRows))) {
        QStringList texts;
        for (int visual = 0; visual < m_titles->count() && texts.size() < mostTexts; ++visual) {
            const int column = m_titles->logicalIndex(visual);
            if (!m_titles->isSectionHidden(column) && GridModel::isOfData(m_model->column(column))
                && !m_model->isNumber(column))
                texts += m_model->text(row, column);
            // Removed within the loop, so that empty texts and those of small letters alone don't
            // use up one of the three places.
            texts.removeIf([](const QString &text) { return text.contains(mnemonic); });
        }
        names += texts.join(u' ');
    }
    if (rows.size() > mostRows)
        names += u"……共 %1 条"_s.arg(rows.size());
    return question + u'\n' + names.join(u'\n');
}

QList<int> Grid::selectedRows() const
{
    QList<int> rows;
    // Several ranges can cover the same row, for instance when single cells are chosen in it; that
    // is why the rows are sorted and made unique below. Without a selection the current row counts
    // as chosen.
    for (const QItemSelectionRange &range : m_view->selectionModel()->selection())
        for (int row = range.top(); row <= range.bottom(); ++row)
            rows += row;
    if (rows.isEmpty() && m_view->currentIndex().isValid())
        rows += m_view->currentIndex().row();
    std::sort(rows.begin(), rows.end());
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
    return rows;
}

void Grid::selectAll() { m_view->selectAll(); }

// Makes each chosen row the current one and calls the work for it. The indexes follow their rows
// when others are removed or moved, and turn invalid when their own row goes, which is then
// skipped. An exception from the work ends the whole run.
void Grid::eachSelectedRow(const std::function<void()> &work)
{
    QList<QPersistentModelIndex> rows; // the work may remove some
    for (const int row : selectedRows())
        rows += dataset()->index(row, 0);
    for (const QPersistentModelIndex &row : std::as_const(rows)) {
        if (!row.isValid())
            continue;
        dataset()->moveTo(row.row());
        work();
    }
    using Flag = QItemSelectionModel::SelectionFlag;
    // Moving the current row can reduce the selection to one row, so the rows that are left are
    // selected again. A single row needs no such help.
    for (const QPersistentModelIndex &row : std::as_const(rows))
        if (rows.size() > 1 && row.isValid())
            m_view->selectionModel()->select(m_model->index(row.row(), 0), Flag::Select | Flag::Rows);
}

// An empty key takes the column of ticks away. The title is stored first, because showColumns
// measures and shows it.
void Grid::setTickKey(const QString &field, const QString &title)
{
    m_tickTitle = title;
    m_model->setTickKey(field);
    showColumns();
}

const QSet<QString> &Grid::ticks() const { return m_model->ticks(); }

void Grid::tickAll()
{
    // Begins with the present ticks, so those whose rows the dataset doesn't have just now are
    // kept. One call of setTicks at the end means one onTicked, not one for each row.
    QSet<QString> keys = m_model->ticks();
    for (int row = 0; row < dataset()->count(); ++row)
        keys.insert(dataset()->textAt(row, m_model->tickKey()));
    setTicks(keys);
}

void Grid::setTicks(const QSet<QString> &keys)
{
    m_model->setTicks(keys);
    if (onTicked)
        guarded(this, onTicked);
}

void Grid::eachTickedRow(const std::function<void()> &work)
{
    // Rows are compared by key: if two have the same one, the work is done for both. The ticks are
    // looked up afresh at each row, so a tick that the work changes counts for the rows after it.
    dataset()->eachRow([&] {
        if (m_model->ticks().contains(dataset()->text(m_model->tickKey())))
            work();
    });
}

int Grid::tickedCount() const { return int(m_model->tickedRows().size()); }

// --- looks ---

void Grid::setSize(Size size)
{
    struct Sizes
    {
        int row, text, title;
    };
    // Chosen by the number of the Size value, so this order must be that of the enumeration, and a
    // new size needs its line here.
    static constexpr Sizes sizes[]
        = { { look::gridRow, look::textSize, look::labelSize }, { look::pickerRow, look::textSize, look::labelSize },
              { look::checkoutRow, 17, look::textSize }, { look::tillRow, 20, 16 } };
    const Sizes &chosen = sizes[int(size)];
    const auto setTextSize = [](QWidget *widget, int pixels) {
        QFont font = widget->font();
        font.setPixelSize(pixels);
        widget->setFont(font);
    };
    m_view->verticalHeader()->setDefaultSectionSize(chosen.row);
    setTextSize(m_view, chosen.text);
    setTextSize(m_titles, chosen.title);
    // The columns for ticks and row numbers are measured in the font of the titles, which has just
    // changed.
    showColumns();
}

void Grid::setAlwaysMarked(bool always)
{
    static_cast<CellDelegate *>(m_view->itemDelegate())->setAlwaysMarked(always);
}

void Grid::setFooter(bool shown) { m_footer->setVisible(shown); }

void Grid::setFooterCounts(const std::function<bool(int row)> &counts) { m_footer->setCounts(counts); }

void Grid::setFooterNote(const QString &text)
{
    m_footerNote = text;
    showNotes();
}

void Grid::setRemark(const QString &text)
{
    m_remark = text;
    showNotes();
}

void Grid::showNotes()
{
    const bool hasBoth = !m_remark.isEmpty() && !m_footerNote.isEmpty();
    // The wide space stands only between two texts; one alone is shown without it.
    m_footer->setNote(m_remark + (hasBoth ? u"　"_s : QString()) + m_footerNote);
}

void Grid::paintAhead() { m_view->paintAhead(); }

// --- finding ---

void Grid::keyPressEvent(QKeyEvent *event)
{
    // Keys arrive here when the view hasn't used them, as its parent gets them next.
    if (event->matches(QKeySequence::Find))
        openFinder();
    else
        QWidget::keyPressEvent(event);
}

void Grid::openFinder()
{
    // If the current column has a filter field among the titles, that is used for finding; the
    // search line opens only without one.
    if (QLineEdit *field = m_titles->filterField(m_view->currentIndex().column()))
        return field->setFocus();
    m_finder->show();
    m_wanted->setFocus();
    m_wanted->selectAll();
}

bool Grid::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::KeyPress)
        return QWidget::eventFilter(object, event);
    const auto *key = static_cast<QKeyEvent *>(event);
    // Enter and Escape are used up here. Let through, they could go on to a dialog around the grid
    // and press its default button or close it.
    switch (key->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        findText(m_wanted->text(), key->modifiers() == Qt::ShiftModifier);
        return true;
    case Qt::Key_Escape:
        m_finder->hide();
        m_view->setFocus();
        return true;
    default:
        return false;
    }
}

void Grid::findText(const QString &text, bool backwards)
{
    const int rows = m_model->rowCount();
    if (text.isEmpty() || rows == 0)
        return;
    const int from = m_view->currentIndex().row();
    for (int i = 1; i <= rows; ++i) {
        // Goes round once and comes to the current row last. With 5 rows and row 3 current, it
        // looks at 4, 0, 1, 2, 3, and backwards at 2, 1, 0, 4, 3. Adding rows - i instead of
        // taking i away keeps the sum from falling below zero there, since % would keep the minus
        // sign. Forwards without a current row, -1 + 1 begins at row 0.
        const int row = (from + (backwards ? rows - i : i)) % rows;
        for (int visual = 0; visual < m_titles->count(); ++visual) {
            const int column = m_titles->logicalIndex(visual);
            // Each row gives only its first match from the left, so finding again goes on to
            // another row if one matches.
            if (!m_titles->isSectionHidden(column) && m_model->text(row, column).contains(text, Qt::CaseInsensitive))
                return m_view->setCurrentIndex(m_model->index(row, column));
        }
    }
    QApplication::beep();
}
