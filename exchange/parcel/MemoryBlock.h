#pragma once

#include "exchange/parcel/Parcel.h"

// Texts and parcels as memory blocks, for the exports of libraries: a length in 4 bytes, then so many bytes. Who
// receives a block frees it. Inside a program hand over the parcel itself.

char *Str2Mem(QByteArrayView text);
char *Parcel2Mem(const TParcel &parcel); // none for a parcel that never held a goods
void FreeMemory(char *block);

// These leave the block as it is.
QByteArray Mem2Str(const char *block); // empty for more than 100 MB
std::optional<TParcel> Mem2Parcel(const char *block);
std::optional<ParcelTable> Mem2Cds(const char *block);
