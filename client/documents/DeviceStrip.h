#pragma once

#include "client/documents/DeviceScan.h"

#include <QWidget>

class QHBoxLayout;
class QLabel;
class QLineEdit;

// Below the lines of a document: the box into which devices are scanned, where that makes lines, and the codes of the
// current one.
class DeviceStrip : public QWidget
{
public:
    DeviceStrip(OpenDocument &document, LineEntry &lines, Clerk &clerk);

    // Codes that were scanned elsewhere in the window.
    bool knows(const QString &code) const;
    void scan(const QString &code);

private:
    void addScanBox(QHBoxLayout &all, const Dataset &lines);
    void scan();

    DeviceScan m_scan;
    QLineEdit *m_code = nullptr;
    QLabel *m_note = nullptr;
    bool m_isHalf = false; // a part of the code is still to be scanned
};

// Counts the pieces of the current line by scanning each of them.
void checkByScanning(QWidget *at, OpenDocument &document);
