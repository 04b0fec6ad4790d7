#pragma once

#include "exchange/parcel/Rsa.h"

#include <QString>
#include <optional>

// A pair of keys in the client's data folder that only this user can read.
std::optional<RsaKeys> keysIn(const QString &name);
RsaKeys keysMadeIn(const QString &name); // the stored ones, else new ones
void storeKeys(const QString &name, const RsaKeys &keys);
