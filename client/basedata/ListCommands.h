#pragma once

#include <QString>

class TPublicInfo;

// What the lists of goods and partners both can do.

// First purchases that quality control has agreed to and that have no record yet.
struct Approvals
{
    QString table;
    QString layout, title; // of the picker
};

// Lets the user choose an approval, and makes a record from it. It stays open until that is stored.
void addFromApproval(TPublicInfo &list, const Approvals &approvals);

// The documents kept for the current row; `kind` is DanWei or ShangPin.
void showFiles(TPublicInfo &list, const QString &kind, const QString &title);
