#pragma once

#include "exchange/parcel/Parcel.h"

class QWidget;
class Session;

// What the database of medical devices has about a product; msg_code 300: nothing. Gets a token first where none is
// valid.
TParcel askDeviceDatabase(QWidget *at, Session &session, const QString &identifier);
// Asks it for the token that its queries need; session.udiToken() has it then.
void Get_Token(QWidget *at, Session &session);
// Whether an address answers at all.
bool isDeviceDatabaseThere(QWidget *at, const QString &address);

// The service itself: it goes by the address in each request.
TParcel callDeviceDatabase(const QString &function, const TParcel &request);
