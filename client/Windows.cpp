#include "client/Windows.h"

#include "client/basedata/BaseData.h"
#include "client/cards/Cards.h"
#include "client/documents/Documents.h"
#include "client/documents/commands/Commands.h"
#include "client/files/Files.h"
#include "client/finance/Finance.h"
#include "client/gsp/Gsp.h"
#include "client/promotions/Promotions.h"
#include "client/query/windows/Queries.h"
#include "client/retail/Retail.h"
#include "client/shell/administration/Administration.h"
#include "client/stock/Stock.h"
#include "client/trace/Trace.h"

void registerWindows(Modules &modules)
{
    registerAdministration(modules);
    registerBaseData(modules);
    registerDocuments(modules);
    registerDocumentCommands();
    registerFiles(modules);
    registerQueries(modules);
    registerRetail(modules);
    registerPromotions(modules);
    registerCards(modules);
    registerStock(modules);
    registerFinance(modules);
    registerGsp(modules);
    registerTrace(modules);
}
