#pragma once

class Session;

// What a cashier may go down to by herself, in percent of the list price; 0 where the shop sets no limit. It holds for
// the price of a line, for a whole bill, and for what is taken off when it is paid.
double lowestRate(const Session &session);
