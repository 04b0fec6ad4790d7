#pragma once

#include <QStringList>

class Dialog;
class QWidget;
class Session;
struct PayableBill;

// A card that is scanned when its bill is about to end belongs to that bill, or to none: the next one is somebody
// else's. True for a card, which `ending` then heeds once the scanner is done.
bool isShownCard(Dialog *ending, Session &session, const PayableBill &bill, const QString &code);

// The same for goods, where the bill can still get them.
bool isShownArticle(Dialog *ending, Session &session, const PayableBill &bill, const QString &code);

// True when something was scanned while a question stood over the bill: it comes onto that bill before it ends.
bool waitsForScans(QWidget *at);

// Those that came too late for the bill that is over now.
QStringList dropLateCards(Session &session);
QString dropLateScans(); // all that is left, and what to say of it; nothing when there is none
