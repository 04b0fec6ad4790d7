#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/GridColumn.h"

#include <QSet>
#include <QWidget>

class GridFooter;
class GridModel;
class GridTitles;
class GridView;
class QAbstractItemView;
class QLineEdit;

// Shows a dataset and lets the user work on it. The current row is the dataset's: who moves one moves the other.
//
// Keys: typing or F2 edits the cell, F4 opens what it offers, Enter goes on to the next cell that can be edited and at
// the end to a new row, Tab does the same and leaves the grid at its end, Esc takes back the cell, then the row. Space
// ticks. Ctrl+F finds, Alt+Up and Alt+Down sort by the current column. Where nothing can be edited, Enter takes the
// row.
//
// Actions of the widget are its popup menu. Hooks may throw Refused, but for those that give colours.
class Grid : public QWidget
{
public:
    explicit Grid(QWidget *parent = nullptr);

    void setDataset(Dataset *dataset);
    Dataset *dataset() const;

    // --- columns ---
    // Without any, the grid shows all columns of the dataset.
    void setColumns(const QList<GridColumn> &columns);
    bool hasOwnColumns() const { return !m_columns.isEmpty(); }
    QList<GridColumn> columns() const; // as the user has arranged them
    void changeColumn(QStringView field, const std::function<void(GridColumn &)> &change);
    void setFrozen(int columns); // the first ones stay when the others are scrolled
    void freezeTo(const QString &field); // those up to this one, when it is there
    void setRowNumbers(bool shown);
    void setFilterRow(bool shown);

    // --- what can be done ---
    void setReadOnly(bool readOnly); // the grid only; the dataset can still be changed
    bool isReadOnly() const;
    void setMayAppend(bool may) { m_mayAppend = may; }
    void setMayRemove(bool may) { m_mayRemove = may; } // Ctrl+Del, after a question
    void setMultiSelect(bool multi);
    void setDragRows(bool drag); // to a Tree, which gets this grid as their source
    // A changed row is stored when the focus goes elsewhere in the window. Off where fields beside the grid edit the
    // same row.
    void setPostsWhenLeft(bool posts) { m_postsWhenLeft = posts; }

    // --- the current cell ---
    QString currentField() const;
    void setCurrentField(const QString &field); // in the current row
    void editCell(); // opens the current cell
    QString typedText() const; // of the open editor, else of the current cell

    // --- chosen rows, in the order shown ---
    QList<int> selectedRows() const;
    void selectAll();
    void eachSelectedRow(const std::function<void()> &work); // makes each current in turn; they stay selected
    QString naming(const QString &question) const; // with what they are, before they go

    // --- boxes to tick before each row, kept by a column that tells the rows apart. They outlive a new reading and a
    // filter, but count only as long as their rows are seen ---
    void setTickKey(const QString &field, const QString &title = QStringLiteral("选择"));
    const QSet<QString> &ticks() const;
    void setTicks(const QSet<QString> &keys);
    void tickAll(); // the rows shown now
    void untickAll() { setTicks({}); }
    void eachTickedRow(const std::function<void()> &work);
    int tickedCount() const;

    // --- looks ---
    enum class Size { List, Picker, Checkout, Till };
    void setSize(Size size);
    // The current row keeps its colour while the focus is elsewhere: fields beside the grid belong to it.
    void setAlwaysMarked(bool always);
    // As long as numbers would be out of sight, all columns give what their figures and titles don't need.
    void setNumbersInSight(bool always) { m_numbersInSight = always; }
    void setEmptyText(const QString &text) { m_emptyText = text; }
    QString emptyText() const { return m_emptyText; }
    void setFooter(bool shown);
    void setFooterNote(const QString &text); // at its right end
    void setFooterCounts(const std::function<bool(int row)> &counts); // the chosen rows, say; else all
    // What figures mean that their titles don't say: before that note, and on paper.
    void setRemark(const QString &text);
    QString remark() const { return m_remark; }

    // Shows at once what has changed in this window, while the server works and no events go on. The current row looks
    // as when it is left, since that comes next.
    void paintAhead();

    void findText(const QString &text, bool backwards = false);

    // --- hooks ---
    std::function<void()> onTaken; // Enter or a double click where nothing can be edited
    std::function<bool(const QString &field)> onEnter; // true: the hook has decided where to go
    std::function<bool(const QString &field, QKeyEvent *event)> onKey; // also while editing; true: the key is used up
    std::function<bool(const QString &field)> onDoubleClick; // true: done
    std::function<void()> onEdited; // after each change to the open cell: typedText() has it, the dataset not yet
    std::function<void()> onTicked;
    std::function<bool(int row, const QString &field)> mayEdit; // besides GridColumn::editable
    // Colours as they would stand in the data; an invalid one is none. The first replaces the column _bcolor, the
    // others those of the grid's column.
    std::function<QColor(int row)> rowColour;
    std::function<QColor(int row, const QString &field)> cellColour;
    std::function<QColor(int row, const QString &field)> textColour;

    QAbstractItemView *view() const;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    friend class GridView;
    friend class GridFooter;

    void showColumns();
    bool canEdit(int row, int column) const;
    bool enter(int row, int column, const QVariant &typed);
    void sortBy(int column, bool besides);
    void openFinder();
    void showNotes();

    GridModel *m_model;
    GridView *m_view;
    GridTitles *m_titles;
    GridFooter *m_footer;
    QWidget *m_finder;
    QLineEdit *m_wanted;
    QList<GridColumn> m_columns; // as given, without ticks and row numbers
    QString m_tickTitle;
    bool m_rowNumbers = false;
    bool m_mayAppend = false;
    bool m_mayRemove = false;
    bool m_postsWhenLeft = true;
    bool m_numbersInSight = false;
    QString m_emptyText;
    QString m_remark, m_footerNote;
};
