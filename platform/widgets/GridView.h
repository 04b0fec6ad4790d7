#pragma once

#include "platform/widgets/CellDelegate.h"

#include <QPointer>
#include <QTableView>
#include <climits>
#include <optional>

class Grid;
class GridModel;
class GridTitles;

// The cells of a grid: how the user gets from one to the next, and what is typed into them.
//
// All ways to another row end in the selection model, which asks the dataset first. A refused text keeps its editor
// open, and nothing else can be reached until it is put right or taken back.
class GridView : public QTableView
{
public:
    GridView(Grid &grid, GridModel &model, GridTitles &titles);
    ~GridView() override;

    void followDataset(); // connects what the dataset says and asks
    void showRow(int row); // the dataset has moved
    bool step(bool forward, bool mayAppend); // to the next cell that can be edited; false: there is none
    void moveOn(); // Enter
    void spreadColumns(); // gives spare width to the widest text
    int widthOf(int column) const { return m_widths.value(column); }
    void setWidths(const QList<int> &widths);

    enum Towards { Left, Right };
    int columnEdge(int offset, Towards side) const; // where scrolling stops

    QWidget *openEditor() const { return m_editor; }
    void closeCell(); // takes what is typed
    void paintAhead();

    QRect visualRect(const QModelIndex &index) const override;
    QModelIndex indexAt(const QPoint &point) const override;
    void scrollTo(const QModelIndex &index, ScrollHint hint) override;
    void reset() override;
    void doItemsLayout() override;

protected:
    bool edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) override;
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;
    void rowsAboutToBeRemoved(const QModelIndex &parent, int start, int end) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void dataChanged(const QModelIndex &from, const QModelIndex &to, const QList<int> &roles) override;
    void startDrag(Qt::DropActions actions) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void updateGeometries() override;

private:
    friend class GridCells;
    friend class RowGate;

    bool mayLeaveRow(int row);
    bool hasPendingRow() const;
    void takeTyped(QWidget *editor, const QModelIndex &index); // throws when refused
    void commit(QWidget *editor, const QModelIndex &index);
    void collect();
    void refuse(QWidget *editor);
    void storeFromAfar(QWidget *there);
    bool handleKey(QKeyEvent *event); // true: a hook has used it up
    bool handleEditorKey(QKeyEvent *event);
    void sortByKey(Qt::SortOrder order);
    void toggleTicks();
    void removeRow();
    int nextEditable(int row, int fromVisual, bool forward) const;
    void updateHeights();
    void followOffset();
    void showChanges(); // soon
    void showChanges(int first, int last); // others can only have got another colour
    void unpainted(const std::function<void()> &work);
    void paintChanged(); // what looks otherwise by now, and nothing else
    QRect changedIn(int row, bool onlyColours) const;
    void painted(const QModelIndex &index, const QRect &rect, const CellDelegate::Look &look);
    void paintFrozen(QPainter &painter);
    void paintNotice(QPainter &painter);
    int figureWidth(int column) const;
    int neededWidth(int column) const;
    QList<int> narrowed(QList<int> widths, int missing) const;

    Grid &m_grid;
    GridModel &m_model;
    GridTitles &m_titles;
    class RowGate *m_gate;
    QPointer<QWidget> m_editor;
    QPersistentModelIndex m_edited;
    QString m_begun; // the text with which the editor opened
    bool m_isRefused = false; // the open editor's text
    bool m_isTaking = false; // a hook looks at what was typed; it may open a window
    bool m_isFollowing = false; // the move comes from the dataset
    bool m_isSpreading = false;
    bool m_isPlacing = false; // the range of the scroll bar changes
    bool m_wasCurrent = false; // the cell that is being clicked
    int m_column = 0; // the current one, also while there are no rows
    QHash<QPair<int, int>, CellDelegate::Look> m_onScreen; // by row and column
    int m_offset = 0; // at which the rows have been painted
    QRegion m_painting; // nothing: not on the screen
    bool m_hasNotice = false; // in place of rows
    bool m_isLeaving = false; // the current row, soon
    bool m_isAway = false; // the focus is in another page, and stays there
    std::optional<QPair<int, int>> m_changing; // rows that are soon compared with the screen
    mutable QHash<int, QPair<QString, int>> m_figures; // the longest of each column, and how wide that is
    QList<int> m_widths; // as set or dragged, without spare width
};
