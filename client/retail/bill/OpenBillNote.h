#pragma once

#include "platform/data/FileLock.h"

class Session;
struct TillSettings;

// Remembers at the workstation which bill had goods last. When the program ends in the middle of a sale, or before the
// cashier has seen its end, the next one can tell what became of it.
class OpenBillNote
{
public:
    static const QString file;
    explicit OpenBillNote(const TillSettings &settings);
    ~OpenBillNote();

    static bool isOnScreen(const QString &serial); // of this client: the cashier there ends it

    // Of that bill; empty when there is nothing to tell.
    QString whatBecameOfIt(Session &session) const;
    void show(const QString &serial); // a bill without goods yet
    void keep(const QString &serial);
    void drop(); // the till is left in good order

private:
    const TillSettings &m_settings;
    QString m_file, m_kept;
    FileLock m_till; // a second screen of this till leaves the note alone
    bool m_isOurs;
};
