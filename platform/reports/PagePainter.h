#pragma once

#include "platform/reports/Pages.h"

#include <QFont>

class QPainter;

// Paints pages alike on screen, printer and PDF. The painter counts in hundredths of a millimetre.
class PagePainter
{
public:
    PagePainter(QPainter &painter, const ReportTemplate &design)
        : painter(painter)
        , m_design(design)
    {
    }

    void paint(const PrintedPage &page);
    void paint(const PrintedItem &item);

private:
    void paintText(const PrintedItem &item, const QRectF &box, Qt::Alignment across);
    void paintFrame(const PrintedItem &item);
    void paintPicture(const PrintedItem &item);
    void paintBarcode(const PrintedItem &item);
    const QFont &font(const PrintedItem &item);

    QPainter &painter;
    const ReportTemplate &m_design;
    QHash<std::pair<const ReportItem *, int>, QFont> m_fonts;
};
