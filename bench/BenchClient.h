#pragma once

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"

// SERVER is the folder of its socket, a name, or name:port as with FarServer.
inline Connection shopAt(const QString &server, const QString &database)
{
    const QString port = server.section(u':', 1, 1);
    return { .host = server.section(u':', 0, 0),
        .port = port.isEmpty() ? 5432 : port.toInt(),
        .database = database,
        .user = QStringLiteral("shop"),
        .password = {} };
}

// Somebody who works in a shop, without a login.
struct BenchClient
{
    explicit BenchClient(const Connection &shop, const User &user = {})
        : database(shop)
        , session(database, ini)
    {
        session.setUser(user);
    }

    Database database;
    IniFile ini{ {} };
    Session session;
};
