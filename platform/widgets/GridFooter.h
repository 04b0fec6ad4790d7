#pragma once

#include <QWidget>
#include <functional>

class GridModel;
class GridTitles;

// Count and sums below a grid, each under its column.
class GridFooter : public QWidget
{
public:
    GridFooter(GridModel &model, GridTitles &titles, QWidget *parent);

    void setNote(const QString &note);
    void setCounts(const std::function<bool(int row)> &counts);

protected:
    void paintEvent(QPaintEvent *event) override;
    QSize sizeHint() const override;

private:
    void forget();
    QList<int> counted() const;
    QString textOf(int column) const;

    GridModel &m_model;
    GridTitles &m_titles;
    QString m_note;
    std::function<bool(int row)> m_counts;
    mutable QList<QString> m_texts; // by column, counted when next painted
};
