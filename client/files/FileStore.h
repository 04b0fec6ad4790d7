#pragma once

#include <QString>

class Session;

// The ending of a file that may be kept: a document or picture, up to 20 MB. Refuses others.
QString kindOfFile(const QString &path);

// Keeps files where every workstation finds them: in the shared folder that the settings name (服务器图片管理,
// 图片存储路径), without one in the database. A file stays where it was stored when the settings change.
QString storeFile(Session &session, const QString &path); // what it is found by later: its name, behind its folder
QByteArray storedFile(Session &session, const QString &place);
void removeFile(Session &session, const QString &place); // unless a row still names it

// Shows the content of a stored file to the user: under a name that no program mistakes for a command.
void openFile(const QByteArray &content, const QString &place, const QString &name);
