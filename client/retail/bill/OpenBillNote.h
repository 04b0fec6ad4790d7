#pragma once

#include "platform/data/FileLock.h"

class Session;
struct TillSettings;

// Remembers at the workstation which bill is open. When the program ends in the middle of a sale, the next one can tell
// what became of it.
class OpenBillNote
{
public:
    static const QString file;
    explicit OpenBillNote(const TillSettings &settings);
    ~OpenBillNote();

    static bool isOnScreen(const QString &serial); // of this client: the cashier there ends it

    // Of the bill that was left open; empty when there is nothing to tell.
    QString whatBecameOfIt(Session &session) const;
    void keep(const QString &serial) const;
    void drop() const; // the till is left in good order

private:
    const TillSettings &m_settings;
    QString m_file;
    FileLock m_till; // a second screen of this till leaves the note alone
    bool m_isOurs;
};
