#pragma once

class BillScreen;

// A bill is put aside while the next customer is served, and taken up again at any till: what F10 does depends on
// whether there are goods on the bill.
void suspendOrRecall(BillScreen &screen);
