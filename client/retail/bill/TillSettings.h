#pragma once

#include "client/retail/bill/RetailProfile.h"

#include <QStringList>
#include <memory>

class Session;
struct TakenTill;

// How a screen for retail bills is set up at its workstation: the devices when it opens, the rest before each bill.
struct TillSettings
{
    // --- POSdevice.INI in the folder of the screen ---
    QString folder;
    QString tillId = {}; // the till, three letters; of several clients on a computer each has its own
    int number = 1; // of the till on this computer
    QStringList tills = {}; // of this computer, this one and those of other clients
    std::shared_ptr<TakenTill> taken = {}; // no other client is this till
    QString shopName;
    double maxQuantity = 5000;
    double maxPrice = 5000;
    QString focusAfterCheckout; // mx.field of the line, hz.field of the head
    QString printerPort;
    bool printsReceipt = false;
    bool asksBeforePrinting = true;
    bool printsByTemplate = false;
    QString cashBoxType; // empty: no drawer
    QString cashBoxPort;
    QString displayType; // empty: no display for the customer
    QString displayPort;
    bool submitsAtOnce = true; // a scanned article completes its line
    bool enterPays = true; // on an empty goods code
    QString account; // jzid
    QString locationId, location, department;

    // --- Software_Set.ini ---
    bool blocksBelowCost = false;
    bool warnsBelowCost = true;
    bool showsCost = false;
    bool blocksPrescription = true; // of drugs that need one
    bool needsTeam = true;
    bool keepsToCase = true; // no more of them than a doctor has handed over in the clinic
    QString printPromptDefault = {};
    bool printsHerbsInBatch = false;
    QString defaultSeller = {};
    bool keepsChosenSeller = false; // new lines take the one last chosen
    bool asksSupervisorForEachReturn = true;
    bool showsAllSellers = false;

    QString ownFile(const QString &name) const; // in the folder: other tills of this computer have another one
    QString lastReceipt() const { return ownFile(QStringLiteral("最后一张小票.txt")); }
};

// Refuses a till whose name isn't three letters long. A new till gets its files first.
TillSettings readTillSettings(Session &session, const RetailProfile &profile);
// What to tell when another computer has become this till, while the cable was out, say.
QString takenMeanwhile(Session &session, const TillSettings &settings);
// Printer or drawer. When it isn't found the cashier reads in which file it is set.
void atDevice(const TillSettings &settings, const std::function<void()> &work);
void takeSettingsOfComputer(const Session &session, const RetailProfile &profile, TillSettings &settings);
