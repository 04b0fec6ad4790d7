#pragma once

#include <QString>

struct TextFile
{
    QString name;
    QString text;
};

// Whether a template is one that this program or an earlier one has written for the shop, and nobody has changed.
bool isUntouched(const QByteArray &file, const QString &shopName);
// Writes templates that are missing, and brings those up to date that nobody has changed.
void provideTemplates(const QString &folder, const QList<TextFile> &files, const QString &shopName);

// All that text receipts need in a till's folder: settings and templates for paper of 58 mm, 32 letters wide. A slip
// sends the customer to the cashier.
void provideReceiptTemplates(const QString &folder, bool isSlip, const QString &shopName);
// All that stands in the folder names the shop as it is called now.
void renameShop(const QString &folder, const QString &before, const QString &now);
