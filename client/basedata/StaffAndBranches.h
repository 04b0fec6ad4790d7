#pragma once

#include "client/basedata/MasterListKind.h"

MasterListKind staff(Session &session);
MasterListKind branches(Session &session);

// Records of any table that the registry knows, kept by their users: codes are typed, all rows are shown and can be
// changed in the list, and a record can be begun from somebody of the staff.
MasterListKind publicRecords(Session &session);
