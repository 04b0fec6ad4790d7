#pragma once

#include "platform/data/Database.h"

class Session;
struct TillSettings;

// A cashier's time at a till, from the opening of the screen to leaving or handing over; a row of retskyls.
class Shift
{
public:
    Shift(Session &session, const TillSettings &settings);
    ~Shift();
    Shift(const Shift &) = delete;
    Shift &operator=(const Shift &) = delete;

    void begin(const QString &firstBill); // its number
    int number() const { return m_number; } // guard_sn
    void leave();
    void handOver();

private:
    void endInterrupted(const Rows &open);
    static QString name(const QString &firstBill, int number); // held while it lasts
    Query end(const QString &how) const;

    Session &m_session;
    const TillSettings &m_settings;
    QString m_firstBill;
    int m_number = 0;
};
