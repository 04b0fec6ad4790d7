#pragma once

#include <QString>
#include <functional>

class Session;

// What is booked, money above all, is first noted at this workstation. When the program ends in the middle, the next
// one tells whether it was.

// Books by `work`, whole or not at all.
void bookNoted(Session &session, const QString &what, const std::function<void()> &work);
// A retail bill, before anybody takes or gives money for it.
void noteBill(const Session &session, const QString &what, const QString &serial);
void forgetBooking(const Session &session); // nobody wonders about it
// Of what was noted last, once; empty when there is nothing to tell.
QString whatBecameOfBooking(Session &session);
