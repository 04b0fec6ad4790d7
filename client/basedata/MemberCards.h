#pragma once

#include "client/basedata/MasterListKind.h"

// Cards of members, for their list and for whoever makes one quickly. Their code begins with that of their class:
// 6 has points, 7 money, 8 a discount.
//
//     MasterTable cards(session, memberCards());
//     const QString id = enterRecord(this, session, cards, { .to = cards.classOf(u"6"_s) });
inline MasterListKind memberCards()
{
    return { .table = QStringLiteral("Base_Info_Card"),
        .first = MasterListKind::First::Few,
        .codes = MasterListKind::Codes::AtOnce,
        .followsRow = true,
        .dialogTitle = QStringLiteral("卡信息快速录入维护") };
}
