#pragma once

class QWidget;
class Session;

// What a cashier may go down to by herself, in percent of the list price; 0 where the shop sets no limit. It holds for
// the price of a line, for a whole bill, and for what is taken off when it is paid.
double lowestRate(const Session &session);
// Who types less means something else, perhaps: 9 for 90. Throws when she does.
constexpr double leastMeant = 50;
void confirmRate(QWidget *at, double rate);
