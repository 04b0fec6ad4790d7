#pragma once

#include <QString>
#include <optional>

class QWidget;
class Session;

// What a customer's card pays.
struct CardPayment
{
    QString cardId;
    double money = 0;
    double points = 0; // given up for it
};

// Finds a card by its code or its holder's phone, and asks for its password when it has one. It may hold less than is
// due. Nothing comes back when the cashier leaves. The card itself changes with the sale only.
std::optional<CardPayment> payWithMoney(QWidget *at, Session &session, double due); // TLs_pos_czk
std::optional<CardPayment> payWithPoints(QWidget *at, Session &session, double due); // TLs_pos_jfdx
