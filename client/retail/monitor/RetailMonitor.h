#pragma once

#include "client/query/QueryKind.h"

// 零售监控: what each cashier has taken today, by which tenders, and the goods sold.
QueryKind retailMonitor(Session &session);
