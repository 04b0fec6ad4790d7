#include "client/documents/commands/Commands.h"

void registerDocumentCommands()
{
    addDrafts();
    addSources();
    addChanges();
    addReversal();
    addPriceHistory();
    addCloudCatalogue();
    addTracedBill();
    addFiles();
    addFieldValues();
    addSuppliers();
}
