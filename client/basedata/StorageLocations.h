#pragma once

#include "client/basedata/MasterListKind.h"

// Places where stock is kept. Only the head office makes and deletes them, and none that holds stock.
MasterListKind storageLocations(Session &session);
