#pragma once

class QString;
class QWidget;
class Session;
class Values;

// A card that never got a password of its own has that of all new cards.
bool cardPasswordFits(const Session &session, const QString &window, const Values &card, const QString &typed);
// Whoever takes something off a card that asks for its password has its holder type it. False: nobody has.
bool holderAgrees(QWidget *at, Session &session, const QString &cardId);
