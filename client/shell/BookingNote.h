#pragma once

#include <QString>
#include <functional>

class Session;

// What is booked, money above all, is first noted at this workstation. When the program ends in the middle, the next
// one tells whether it was.

// Books by `work`, whole or not at all. What doesn't book throws.
void bookNoted(Session &session, const QString &what, const std::function<void()> &work);
// A retail bill, as long as somebody takes or gives money for it.
class BillNote
{
public:
    BillNote(const Session &session, const QString &what, const QString &serial);
    ~BillNote();
    BillNote(const BillNote &) = delete;
    BillNote &operator=(const BillNote &) = delete;

private:
    const Session &m_session;
};
void forgetBooking(const Session &session); // nobody wonders about it
// Of what was noted last, once, also by clients of this computer that have ended. Empty when there is nothing to tell.
QString whatBecameOfBooking(Session &session);
