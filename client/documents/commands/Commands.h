#pragma once

#include "client/chooser/ChooserKind.h"

class Session;

// Adds what the toolbars of documents offer besides saving and printing.
void registerDocumentCommands();

// Each file adds its own.
void addDrafts();
void addSources();
void addChanges();
void addReversal();
void addPriceHistory();
void addCloudCatalogue();
void addTracedBill();
void addFiles();
void addFieldValues();
void addSuppliers();

// Where saved documents are listed, those that nothing has taken from can be deleted.
ChooserKind::Removal removalOfSaved(Session &session);
