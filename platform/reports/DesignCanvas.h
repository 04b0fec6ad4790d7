#pragma once

#include "platform/reports/Design.h"
#include "platform/reports/DesignFields.h"
#include "platform/reports/Expression.h"
#include "platform/reports/Pages.h"

#include <QWidget>

// The bands of a template below each other, filled with the first row of the real data. Texts are moved, pulled larger
// and dropped here; in a table whole columns are.
//
// Keys: arrows move by a millimetre, with Ctrl by a tenth, with Shift they change the size; Tab goes to the next item,
// Enter edits its text.
class DesignCanvas : public QWidget
{
public:
    DesignCanvas(Design &design, const ReportData &data, QWidget *parent = nullptr);

    void refresh(); // the template has changed
    void fitWidth(int width);
    void add(const DesignFields::Field &field); // where the chosen item or band is
    QRect rectOf(const Design::Spot &spot) const; // where it is shown

    std::function<void()> onEdit; // the text of the chosen item
    std::function<std::optional<DesignFields::Field>()> dragged;

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    // What the mouse would take hold of.
    struct Grip
    {
        enum Kind { Nothing, Item, ItemEdge, Column, ColumnEdge, BandEdge };
        Kind kind = Nothing;
        Design::Spot spot;
        Qt::Edges edges = {};
        int left = 0; // of the column that gets wider
        int width = 0;
    };
    struct ShownBand
    {
        ReportBand band; // as it is shown: nothing grows, nothing is left out
        QList<PrintedItem> items;
        int top = 0;
    };

    Grip gripAt(const QPoint &place) const;
    int bandAt(int y) const; // -1 when there is none
    QPoint inBand(const QPoint &place, int band) const; // hundredths of a millimetre
    void drag(const QPoint &place);
    void dragItems(ReportTemplate &report, const QPoint &way) const;
    void dragColumn(ReportTemplate &report, int x) const;
    int snapped(int x) const;
    void moveByKey(const QPoint &way, bool resizes);
    void drop(const DesignFields::Field &field, int band, const QPoint &place);
    bool isTableOf(int band, const DesignFields::Field &field) const;
    QString textOf(const DesignFields::Field &field, int band) const;

    void fill(ShownBand &shown, const ReportScope &scope);
    void paintBand(QPainter &painter, int band) const;
    void paintChosen(QPainter &painter) const;

    Design &m_design;
    const ReportData &m_data;
    QList<ShownBand> m_bands;
    double m_scale = 96 / 2540.0;

    Grip m_grip;
    QPoint m_pressed;
    ReportTemplate m_before; // the drag
    int m_drags = 0;
    QRect m_rubber;
    int m_dropEdge = -1; // where a dragged field would become a column
    int m_dropBand = -1;
};
