#pragma once

#include <QString>

class TPublicInfo;

// What the lists of goods and partners both can do.

// First purchases that were approved and have no record yet.
struct Approvals
{
    QString table;
    QString layout, title; // of the picker
    QString condition = QStringLiteral("is_gsp = '否'");
};

// Lets the user choose an approval, and makes a record from it. It stays open until that is stored.
void addFromApproval(TPublicInfo &list, const Approvals &approvals);

// The documents kept for the current row; `kind` is DanWei or ShangPin.
void showFiles(TPublicInfo &list, const QString &kind, const QString &title);
