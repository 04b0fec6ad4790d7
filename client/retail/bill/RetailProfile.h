#pragma once

#include <QString>

// What differs between the bills of the till, and those of slip station and clinic. Prices don't.
struct RetailProfile
{
    QString type = QStringLiteral("810"); // djlx
    QString settingsFolder = QStringLiteral("pos_set"); // in the data folder
    bool endsAsSlip = false; // a cashier takes the money later
    bool givesPartsOfGifts = true; // 3 bought where 2 bring 1: 1.5, elsewhere 1
    bool prescribes = false; // a doctor makes it
};

inline const RetailProfile slipProfile{ QStringLiteral("813"), QStringLiteral("pos_set_huajia"), true, false };
