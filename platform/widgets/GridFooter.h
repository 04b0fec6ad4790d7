#pragma once

#include <QWidget>

class GridModel;
class GridTitles;

// Count and sums below a grid, each under its column.
class GridFooter : public QWidget
{
public:
    GridFooter(GridModel &model, GridTitles &titles, QWidget *parent);

    void setNote(const QString &note);

protected:
    void paintEvent(QPaintEvent *event) override;
    QSize sizeHint() const override;

private:
    void forget();
    QString textOf(int column) const;

    GridModel &m_model;
    GridTitles &m_titles;
    QString m_note;
    mutable QList<QString> m_texts; // by column, counted when next painted
};
