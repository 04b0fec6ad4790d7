#pragma once

#include "client/basedata/MasterListKind.h"

// Who may do what: roles, and the groups of rights that they hold.
MasterListKind roles(Session &session);
MasterListKind permissionGroups(Session &session);
