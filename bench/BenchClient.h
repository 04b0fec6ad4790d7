#pragma once

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"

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
