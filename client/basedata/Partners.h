#pragma once

#include "client/basedata/MasterListKind.h"

// Suppliers and customers. Many come from an approval, where their papers were checked.
MasterListKind partners(Session &session);
