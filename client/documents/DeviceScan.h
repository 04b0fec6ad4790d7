#pragma once

#include "client/documents/LineEntry.h"

#include <QHash>

class TParcel;
struct DeviceCode;

// Medical devices are scanned into a document. Sales and returns take the batch from the stock, receipts from the code;
// an arrival only counts what was ordered. Each line keeps the codes that it was counted from; what came along with the
// goods is scanned again to check them.
class DeviceScan
{
public:
    DeviceScan(OpenDocument &document, LineEntry &lines, Clerk &clerk);

    // The shop works with such codes, and lines of this type keep them.
    static bool isUsed(const OpenDocument &document);
    static bool makesLines(const OpenDocument &document); // else they come with the lines, and can be counted

    bool knows(const QString &code) const; // else it may be anything
    // Tells the clerk what is still to be scanned of this device; empty when nothing is.
    QString take(const QString &typed);

private:
    void issue(const QString &scanned, const DeviceCode &device, bool isSerial);
    void receive(const QString &scanned, const DeviceCode &device, bool isSerial);
    void check(const QString &scanned, const DeviceCode &device, bool isSerial);

    DeviceCode read(const QString &typed, const TParcel &known);
    bool hasSerial(const DeviceCode &device);
    Found find(const QString &list, const QString &typed) const;
    Values product(const DeviceCode &device) const; // refuses what the shop doesn't have
    bool findAgain(const QString &scanned);
    void askAboutRepetition(const QString &scanned, bool isSerial, bool yesIsDefault);
    void enterBatch(const Values &batch);
    void count(const QString &scanned, const std::function<void()> &goToLine);

    OpenDocument &m_document;
    Dataset &m_lines;
    LineEntry &m_entry;
    Clerk &m_clerk;
    QHash<QString, bool> m_hasSerial; // by product, as the clerk has said
};

// The codes of a line begin with those of the pieces that were counted on this document. Behind them stand those that
// came along and wait to be scanned: where this one does, or -1.
qsizetype awaitedCode(const Dataset &line, const QString &code);
bool isCounted(const Dataset &line, const QString &code);
void countPiece(Dataset &line, const QString &code);
