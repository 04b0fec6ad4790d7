#pragma once

class QString;
class Session;

// Places the service for payments where the setting says now, wherever it was changed: no money goes on in a simulation
// that somebody has ended. Whoever pays or gives back asks for it first.
void placePayments(const Session &session);
// Only an example shop takes simulated money. Any other one without a provider refuses here, before goods leave.
void requirePayments(const Session &session);

// What is wrong with an address for payments. Empty when nobody on the way can read what goes there, or answer instead.
QString faultOfPaymentAddress(const QString &place);
