#pragma once

#include <QHeaderView>

class GridModel;
class QLineEdit;

// The titles of a grid: groups above their columns, marks of the order that the dataset really has, and below them a
// row of fields that filter.
class GridTitles : public QHeaderView
{
public:
    GridTitles(GridModel &model, QWidget *parent);

    void refresh(); // after a change of columns
    void setFrozen(int columns) { m_frozen = columns; }
    int frozen() const; // fewer where the others would have no room
    int frozenWidth() const;

    void setFilterRow(bool shown);
    QLineEdit *filterField(int column) const { return m_filters.value(column); }
    std::function<void(int column, const QString &text)> onFilter;
    std::function<void()> onFilterLeft; // towards the rows

    QSize sizeHint() const override;
    void placeFilters();

protected:
    void paintEvent(QPaintEvent *event) override;
    void paintSection(QPainter *painter, const QRect &rect, int column) const override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void updateGeometries() override;
    // Rows that change or are chosen look the same up here.
    void dataChanged(const QModelIndex &, const QModelIndex &, const QList<int> &) override { }
    void currentChanged(const QModelIndex &, const QModelIndex &) override { }
    QRegion visualRegionForSelection(const QItemSelection &) const override { return {}; }
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QStringList partsOf(int column) const;
    QRect groupRect(const QRect &rect, int column, int depth) const;
    void paintTitle(QPainter *painter, const QRect &rect, int column, const QString &text, bool isGroup) const;
    std::unique_ptr<QMouseEvent> unscrolled(QMouseEvent *event) const;
    int levelHeight() const;

    GridModel &m_model;
    int m_levels = 1;
    int m_frozen = 0;
    bool m_hasFilterRow = false;
    QList<QLineEdit *> m_filters; // by column
};
