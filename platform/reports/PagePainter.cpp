/*
 * Paints the items of laid-out pages with a painter that the caller has scaled. Each item goes
 * through the same steps: fill, then content by its kind, then frame. Texts arrive already parted
 * into lines, and nothing is wrapped or measured anew here.
 */
#include "platform/reports/PagePainter.h"

#include "platform/reports/BandPrinter.h"
#include "platform/reports/TextFit.h"

#include <QPainter>

void PagePainter::paint(const PrintedPage &page)
{
    for (const PrintedItem &item : page.items)
        paint(item);
}

void PagePainter::paint(const PrintedItem &item)
{
    // As a QRectF the right and bottom edges are exactly x + width and y + height; QRect would
    // give one less.
    const QRectF box(item.box);
    if (item.look->fill.isValid())
        painter.fillRect(box, item.look->fill);
    switch (item.look->kind) {
    case ReportItem::Kind::Text:
        paintText(item, box.adjusted(textMargin, 0, -textMargin, 0), item.look->across);
        break;
    case ReportItem::Kind::Line:
        painter.setPen(QPen(item.look->ink, item.look->lineWidth, Qt::SolidLine, Qt::FlatCap));
        // A line is the diagonal of its box, so a box without height gives a level one.
        painter.drawLine(box.topLeft(), box.bottomRight());
        break;
    case ReportItem::Kind::Picture:
        paintPicture(item);
        break;
    case ReportItem::Kind::Barcode:
        paintBarcode(item);
        break;
    }
    // Last, so that neither fill nor picture covers it.
    if (item.look->frame)
        paintFrame(item);
}

void PagePainter::paintFrame(const PrintedItem &item)
{
    const QRectF box(item.box);
    painter.setPen(QPen(item.look->ink, item.look->lineWidth, Qt::SolidLine, Qt::SquareCap));
    // Single sides are drawn one by one; their square caps close the corners where two meet.
    if (item.look->frame == allSides)
        return painter.drawRect(box);
    if (item.look->frame & Qt::LeftEdge)
        painter.drawLine(box.topLeft(), box.bottomLeft());
    if (item.look->frame & Qt::TopEdge)
        painter.drawLine(box.topLeft(), box.topRight());
    if (item.look->frame & Qt::RightEdge)
        painter.drawLine(box.topRight(), box.bottomRight());
    if (item.look->frame & Qt::BottomEdge)
        painter.drawLine(box.bottomLeft(), box.bottomRight());
}

void PagePainter::paintText(const PrintedItem &item, const QRectF &box, Qt::Alignment across)
{
    if (item.text.isEmpty())
        return;
    painter.setFont(font(item));
    painter.setPen(item.look->ink);

    const int high = lineHeight(item.size);
    const QStringList lines = item.text.split(u'\n');
    const double height = high * double(lines.size());
    double y = box.y();
    // Three lines of 400 in a box of 2000 begin 400 below its top. A text higher than its box
    // sticks out at both ends.
    if (item.look->down == Qt::AlignVCenter)
        y += (box.height() - height) / 2;
    else if (item.look->down == Qt::AlignBottom)
        y += box.height() - height;
    for (const QString &line : lines) {
        // Not clipped, so letters that reach over the box are painted whole.
        painter.drawText(QRectF(box.x(), y, box.width(), high),
            int(across | Qt::AlignVCenter) | Qt::TextSingleLine | Qt::TextDontClip, line);
        y += high;
    }
}

void PagePainter::paintPicture(const PrintedItem &item)
{
    if (item.picture.isNull())
        return;
    // Scaled to fit without distortion and centred, so one direction may leave room.
    const QSizeF size = QSizeF(item.picture.size()).scaled(item.box.size(), Qt::KeepAspectRatio);
    QRectF place({}, size);
    place.moveCenter(QRectF(item.box).center());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, item.picture);
}

void PagePainter::paintBarcode(const PrintedItem &item)
{
    QRectF box(item.box);
    // A value that gives no valid code is printed as text, so it can still be read.
    if (!item.barcode.isValid())
        return paintText(item, box, item.look->across);
    if (item.look->showsValue) {
        const int high = lineHeight(item.size);
        paintText(item, QRectF(box.x(), box.bottom() - high, box.width(), high), Qt::AlignHCenter);
        // The bars get what is left above the line with the value.
        box.setHeight(box.height() - high);
    }
    item.barcode.paint(painter, box);
}

// Asking the system for a font takes longer than writing with it.
const QFont &PagePainter::font(const PrintedItem &item)
{
    // Makes an entry if there is none; its size then tells whether it still has to be filled. The
    // key holds the address of the look, so the template must outlive the painter. The reference
    // holds until the next entry is added, so use it at once.
    QFont &font = m_fonts[{ item.look, item.size }];
    if (font.pixelSize() != item.size) {
        font = fontOf(m_design, *item.look);
        font.setPixelSize(item.size);
    }
    return font;
}
