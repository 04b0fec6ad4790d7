#pragma once

class QString;
class QWidget;
class Session;

enum class Leave {
    Anything,
    Discount, // a herb seller's needs somebody who knows herbs
    Quality, // whoever may open that function
};

// Somebody with the right 20010 allows what the cashier may not do alone. `function` is the till's in the menu. She
// reads `what` she allows, and the log keeps it with both names.
bool supervisorAllows(
    QWidget *at, Session &session, const QString &function, const QString &what, Leave kind = Leave::Anything);
// Goods come back with the right 20003, or when a supervisor allows it.
bool mayTakeBack(QWidget *at, Session &session, const QString &function, const QString &what);
// Before a member's card gets money or points as a present (change > 0), or loses some. Throws when nobody allows it.
void mayChangeCard(QWidget *at, Session &session, const QString &what, double change);
// What only somebody with the right 20010 may do. Throws when nobody allows it.
void needSupervisor(
    QWidget *at, Session &session, const QString &function, const QString &what, Leave kind = Leave::Anything);
// What somebody has judged as not to be sold is sold again only when one of those signs who confirm rejected goods,
// also when she does it herself. Throws when nobody signs.
void needQualitySupervisor(QWidget *at, Session &session, const QString &what);
