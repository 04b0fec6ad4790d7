#pragma once

#include "platform/data/Rows.h"

#include <QStringList>
#include <QTreeWidget>
#include <functional>

// One row of a tree, in the table's words: ID and PID.
struct TreeRow
{
    QString id;
    QString parent;
    QString text;
    Values hidden = {}; // what the window wants to know of it later
};
// From rows with any columns; those that aren't id, parent or text are kept as hidden values.
QList<TreeRow> treeRows(const Rows &rows, QStringView id, QStringView parent, QStringView text);

// A menu, a class tree, a tree of ticks. Items are found by their id.
class Tree : public QTreeWidget
{
public:
    explicit Tree(int rowHeight, QWidget *parent = nullptr);

    // Rows may come in any order; those with `top` as their parent stand at the top. Rows whose parent is missing are
    // left out, and their ids come back. What was unfolded stays so.
    QStringList fill(const QList<TreeRow> &rows, const QString &top = QStringLiteral("RootNode"));
    QTreeWidgetItem *add(const TreeRow &row, QTreeWidgetItem *parent); // null: at the top

    QTreeWidgetItem *item(const QString &id) const; // null when there is none
    static QString id(const QTreeWidgetItem *item);
    static QString id(const QModelIndex &index);
    static Values hidden(const QTreeWidgetItem *item);
    QString currentId() const; // empty when there is none
    void select(const QString &id); // opens what is above it
    QStringList ids() const; // from top to bottom

    // Every item gets a box. A ticked one ticks all below it, and those above show whether all or some are.
    void setCheckable(bool checkable);
    void setChecked(const QStringList &ids); // those above follow
    QStringList idsWith(Qt::CheckState state) const; // from top to bottom

    // Rows dragged here from a Grid were let go on this item. It may throw Refused.
    std::function<void(const QString &id)> onRowsDropped;

protected:
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void markDropPlace(QTreeWidgetItem *item);

    QHash<QString, QTreeWidgetItem *> m_items;
    QTreeWidgetItem *m_dropPlace = nullptr;
    int m_rowHeight;
    bool m_isCheckable = false;
};

// Rows with titles, colours and values that aren't shown, for lists that nobody edits or sorts.
class ReportList : public QTreeWidget
{
public:
    struct Title
    {
        QString text;
        int width;
        Qt::Alignment alignment = Qt::AlignLeft;
    };

    explicit ReportList(const QList<Title> &titles, QWidget *parent = nullptr);

    QTreeWidgetItem *add(const QStringList &texts, const Values &hidden = {}, const QColor &colour = {});
    Values current() const; // the hidden values of the current row
    QList<Values> selected() const;
};
