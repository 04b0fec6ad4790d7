#pragma once

class QWidget;
class Session;

// What a cashier may go down to by herself, in percent of the list price; 0 where the shop sets no limit. It holds for
// the price of a line, for a whole bill, and for what is taken off when it is paid.
double lowestRate(const Session &session);
// Who types 8 for 80 is asked wherever she types a rate, and throws when she says so. One that stands for many sales is
// asked about when it leaves less than half already.
constexpr double leastMeant = 50;
void confirmRate(QWidget *at, double rate, double least = 10);
