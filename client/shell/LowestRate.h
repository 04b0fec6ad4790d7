#pragma once

class QWidget;
class Session;

// What a cashier may go down to by herself, in percent of the list price; 0 where the shop sets no limit. It holds for
// the price of a line, for a whole bill, and for what is taken off when it is paid.
double lowestRate(const Session &session);
// Asks whoever may have typed 8 for 80, wherever a rate is typed, and throws when she did. A rate that stands for many
// sales is doubted when it leaves less than half.
constexpr double leastMeant = 50;
void confirmRate(QWidget *at, double rate, double least = 10);
