#pragma once

#include "platform/data/Database.h"

class BillScreen;
class QWidget;
class Session;
struct PayableBill;
struct TillSettings;

// What cashiers do with an open bill besides typing it. Each works on any screen.

// --- prices and people ---
void discountLine(BillScreen &screen); // F8
void discountBill(BillScreen &screen); // F7
void changeSeller(BillScreen &screen); // Ctrl+F2
void addCard(BillScreen &screen); // Alt+C

// --- goods from elsewhere, priced as of today ---
void addBundle(BillScreen &screen); // Ctrl+K
void fillPrescription(BillScreen &screen); // Ctrl+L
Query unprescribed(const QString &serial); // goods that no prescription allows
void checkPrescribed(const Rows &missing); // refuses more than the one of this bill names
void saveCombination(BillScreen &screen);
void addCombination(BillScreen &screen);
void addPastBill(BillScreen &screen);
void changeSlip(BillScreen &screen); // F9: as it was priced

void tellOfRefunds(BillScreen &screen); // F6: there is a window for them

// --- trace codes of the packs ---
void scanTraceCodes(BillScreen &screen); // F11
void remindOfTraceCodes(QWidget *at, Session &session, PayableBill &bill);

// --- before the customer pays ---
// What his goods ask for besides money, however they have come onto the bill. Its first answer is that to
// `unprescribed`.
void checkBeforePayment(QWidget *at, Session &session, const TillSettings &settings, PayableBill &bill);
