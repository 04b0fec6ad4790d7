#pragma once

#include <QStringList>

class Dialog;
class Session;
struct PayableBill;

// A card that is scanned when its bill is about to end belongs to that bill, or to none: the next one is somebody
// else's. True for a card, which `ending` then heeds once the scanner is done.
bool isShownCard(Dialog *ending, Session &session, const PayableBill &bill, const QString &code);

// Those that came too late for the bill that is over now.
QStringList dropLateCards(Session &session);
