#pragma once

#include "client/basedata/MasterListKind.h"

MasterListKind goods(Session &session);
