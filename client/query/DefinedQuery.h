#pragma once

#include "client/query/QueryKind.h"

// A query that stands in the definition tables, by its id. `function` is the one of the menu whose rights count.
QueryKind definedQuery(Session &session, const QString &id, const QString &function);
