#pragma once

#include <QString>

// Puts what is missing for text receipts into a till's folder: settings and templates for paper of 58 mm, 32 letters
// wide. Files that are there stay as they are.
void provideReceiptTemplates(const QString &folder, const QString &shopName);
// All that stands in the folder names the shop as it is called now.
void renameShop(const QString &folder, const QString &before, const QString &now);
