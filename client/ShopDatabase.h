#pragma once

#include "platform/data/PrivateServer.h"

#include <optional>

class IniFile;

// The database of this workstation, brought up to date: on the server that the settings name, else on a private one.
class ShopDatabase
{
public:
    explicit ShopDatabase(IniFile &settings);

    Database &database() { return *m_database; }

private:
    void connect(const Connection &server);
    void waitFor(const Connection &server);

    std::optional<PrivateServer> m_server; // has to outlive the connection
    std::optional<Database> m_database;
};
