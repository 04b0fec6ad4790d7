#pragma once

#include <QList>
#include <QRect>
#include <QString>

class QPainter;

// The dark bars or squares of a barcode, in modules.
struct Barcode
{
    int width = 0;
    int rows = 0; // 1: bars over the whole height
    QList<QRect> dark;

    // "ean", "code128", "code39", "qr" or "datamatrix"; empty: EAN where the digits allow it, else Code 128. Invalid
    // for a value that the symbology can't hold.
    static Barcode of(const QString &value, const QString &symbology = {});

    bool isValid() const { return width > 0; }
    // In the middle of `box`, each module a whole number of the device's dots: scanners need it.
    void paint(QPainter &painter, const QRectF &box) const;
};
