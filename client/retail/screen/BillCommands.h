#pragma once

#include "platform/data/Database.h"

class BillScreen;
class QWidget;
class Session;
struct PayableBill;

// What cashiers do with an open bill besides typing it. Each works on any screen.

// --- prices and people ---
void discountLine(BillScreen &screen); // F8
void discountBill(BillScreen &screen); // F7
void changeSeller(BillScreen &screen); // Ctrl+F2
void addCard(BillScreen &screen); // Alt+C

// --- goods from elsewhere, priced as of today ---
void addBundle(BillScreen &screen); // Ctrl+K
void fillPrescription(BillScreen &screen); // Ctrl+L
// For what a priced slip has of drugs that no prescription allows: the answer to `unprescribed`.
void requirePrescription(QWidget *at, Session &session, PayableBill &bill, const Rows &missing);
Query unprescribed(const QString &serial);
void saveCombination(BillScreen &screen);
void addCombination(BillScreen &screen);
void addPastBill(BillScreen &screen);
void changeSlip(BillScreen &screen); // F9: as it was priced

void tellOfRefunds(BillScreen &screen); // F6: there is a window for them

// --- trace codes of the packs ---
void scanTraceCodes(BillScreen &screen); // F11
void remindOfTraceCodes(BillScreen &screen); // before the customer pays
