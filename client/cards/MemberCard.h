#pragma once

#include "platform/data/Values.h"

#include <functional>

class FieldGroup;
class QWidget;
class Session;

// A member's card in a head, whose fields are named like its columns: CardCode is typed, the others follow it.
struct CardSearch
{
    QString layout; // of the list to choose from
    QString title;
    QString none = QStringLiteral("记录数为零,请重新查找");
};

// Looks for a number, a part of the phone or of the mnemonic. Empty when the user leaves the list.
Values chooseCard(QWidget *at, Session &session, const QString &typed, const CardSearch &search);
// The same for what stands as CardCode; false when it stays, marked, and the next one replaces it.
bool findCard(QWidget *at, Session &session, FieldGroup &fields, const CardSearch &search);
// A card scanned in this window becomes its CardCode, whatever has the focus, as if `find` followed an Enter there.
void takeCards(QWidget *window, Session &session, FieldGroup &fields, const std::function<void()> &find);
// The usable card with the very number that stands there, as it is now; no field keeps what belongs to another one.
void showCard(Session &session, FieldGroup &fields);
