#pragma once

#include <QColor>
#include <QFont>
#include <QList>
#include <QRectF>
#include <QString>

class QWidget;

// A text as it is painted in a window, whoever paints it.
struct PaintedText
{
    QString text;
    QRectF box, seen; // all of it, and the part that isn't clipped; in the window
    QFont font;
    QColor colour;
};
QList<PaintedText> paintedIn(QWidget &window);

// Everything that can be read in a window: what is painted, all cells of its lists, also those to scroll to, the pages
// of a preview, titles and tool tips.
QStringList shownIn(QWidget &window);
