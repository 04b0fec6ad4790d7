#pragma once

#include "client/retail/bill/PriceRules.h"

class Session;

QString timeOfOffers(const Session &session); // now, as they keep their hours

// What promotions and member prices say of an article now, as far as the shop has switched them on.
Offers readOffers(const Session &session, const QString &spid, const Buyer &buyer);
// Another one when settings, offers or the day have changed since: prices that were found before are void.
int editionOfOffers(const Session &session);
