#pragma once

#include <QString>

// What differs between the screens that price a retail bill: the till, the slip station, the clinic.
struct RetailProfile
{
    QString type = QStringLiteral("810"); // djlx
    QString settingsFolder = QStringLiteral("pos_set"); // in the data folder
    bool givesPartsOfGifts = true; // 3 bought where 2 bring 1: 1.5, elsewhere 1
    bool sellsOneAtDaysLimit = true; // of goods that members may buy again only after some days; elsewhere any number
};
