#pragma once

#include <QDate>
#include <QString>

class Dataset;

// Saved documents and bills are also written as texts, a folder a day, for the day on which the database is lost.
QString billBackupFolder(const QString &day); // yyyy-mm-dd
void makeBillBackupFolder(const QString &day); // throws Refused
// One part of a bill: its head "mast", its tenders "jels" or its lines "mxls". False when it can't be written; the bill
// is stored all the same. LoadDataSetFromJsonFile reads it again.
bool backUpBill(const QString &day, const QString &number, const QString &part, const Dataset &rows);
// The same without waiting for the disk: as the rows are now.
void backUpAside(const QString &day, const QString &number, const QString &part, const Dataset &rows);
void finishBackups(); // before they are read
// Folders of days more than 60 days back; folders with another name are left alone.
void removeOldBillBackups(const QDate &today);
