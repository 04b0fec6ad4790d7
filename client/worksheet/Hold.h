#pragma once

#include "platform/data/Database.h"

// What this client works on and no other may: it has a name until it works on something else, or ends in whatever way.
class Hold
{
public:
    explicit Hold(Database &database)
        : m_database(database)
    {
    }
    ~Hold(); // else the next one would have to wait for the end of the program
    Hold(const Hold &) = delete;
    Hold &operator=(const Hold &) = delete;

    bool take(const QString &name); // instead of the one before; empty: none. False when another client has it

private:
    Database &m_database;
    QString m_name;
};
