#pragma once

#include "client/query/QueryKind.h"

class Session;

// Posted settlements of a type, which can be taken back: what they settled is open again.
QueryKind settlementReversal(Session &session, const QString &type);
