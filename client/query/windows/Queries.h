#pragma once

#include "client/query/QueryKind.h"

class Modules;

// Adds the queries of the menu.
void registerQueries(Modules &modules);

QueryKind goodsMovements(Session &session); // 商品总帐帐页
QueryKind locationMovements(Session &session); // 货位商品帐页
QueryKind stockByLocation(Session &session);
QueryKind stockByBatch(Session &session);
QueryKind stockOfTheDay(Session &session); // 商品历史库存查询
QueryKind singleProduct(Session &session);
QueryKind salesRanking(Session &session);
QueryKind totalStock(Session &session);
QueryKind locationTransfers(Session &session);
QueryKind closingReports(Session &session, const QString &closing = {}); // its jzhh; without it the last one

// The reports on what was sold and moved today or since the month was closed, by the names of their modules.
QStringList businessReports();
QueryKind businessReport(const QString &name);
