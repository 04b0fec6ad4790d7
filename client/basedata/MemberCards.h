#pragma once

#include "client/basedata/MasterListKind.h"

// Cards of members, for their list and for whoever makes one quickly. Their code begins with that of their class:
// 6 has points, 7 money, 8 a discount.
//
//     MasterTable cards(session, memberCards(session));
//     const QString id = enterRecord(this, session, cards, { .to = cards.classOf(u"6"_s) });
MasterListKind memberCards(Session &session);
