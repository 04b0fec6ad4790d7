#pragma once

#include "client/documents/DeviceScan.h"

#include <QWidget>

class QLineEdit;

// Below the lines of a document: the box into which devices are scanned, and the codes of the current line.
class DeviceStrip : public QWidget
{
public:
    DeviceStrip(OpenDocument &document, LineEntry &lines, Clerk &clerk);

private:
    void scan();

    DeviceScan m_scan;
    QLineEdit *cxtxtdt_UDICode;
};

// Counts the pieces of the current line by scanning each of them.
void checkByScanning(QWidget *at, Dataset &lines);
