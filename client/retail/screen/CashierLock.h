#pragma once

class QWidget;
class Session;

// Holds the till until the cashier's own password is typed.
void lockTill(QWidget *at, Session &session);
// The same before a shift is handed over; false when the cashier leaves.
bool passwordTyped(QWidget *at, Session &session);

enum class Leaving { Stay, Away, HandOver };
Leaving askHowToLeave(QWidget *at);
