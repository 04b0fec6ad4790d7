#pragma once

#include "exchange/parcel/JSon.h"

// Of the network adapter whose first address this is, as "00-1B-44-11-3A-B7"; empty when there is none.
QString GetMacFromIP(const QString &localIp);

// Posts an object and receives an array. Without an answer it is false with no error.
bool JsonCall(const QString &url, const TJSon &input, TJSonArray &output, QString &error);
