#pragma once

#include <QString>

class Field;
class Grid;
class QKeyEvent;
class Session;

// The next article is scanned while the focus is still in a remark, a date or a quantity: with the Enter of the scanner
// its barcode stands behind what somebody has typed there before. Without a code it was no scan.
struct GoodsScan
{
    QString code, before;
};
GoodsScan goodsScan(Session &session, const QString &typed, const QKeyEvent &key);
GoodsScan goodsScan(Session &session, const Field &field, const QKeyEvent &key);

// The same in the open cell of a grid, which keeps what was typed before, or gets back what stood there, and over one
// that can't be opened. Gets every key of the grid; answers the code.
QString takeGoodsScan(Session &session, Grid &grid, const QKeyEvent &key);
