#pragma once

#include <QString>

class Session;

// Keeps files where every workstation finds them: in the shared folder that the settings name (服务器图片管理,
// 图片存储路径), without one in the database. Takes documents and pictures only, up to 20 MB.
QString storeFile(Session &session, const QString &path); // what it is found by later
QByteArray storedFile(Session &session, const QString &place);
void removeFile(Session &session, const QString &place); // unless a row still names it

// A file of the user's own, to look at it: under a name that no program mistakes for a command.
void openStoredFile(Session &session, const QString &place, const QString &name);
