#pragma once

#include <QDate>
#include <QString>

// Saved documents and bills are also written as texts, a folder a day, for the day on which the database is lost.
QString billBackupFolder(const QString &day); // yyyy-mm-dd
void makeBillBackupFolder(const QString &day); // throws Refused
// Folders of days more than 60 days back; folders with another name are left alone.
void removeOldBillBackups(const QDate &today);
