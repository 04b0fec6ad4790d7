#pragma once

#include "platform/data/Database.h"

// A database of the test's own, gone at its end: a copy of the starter shop, or of another one.
class TestShop
{
public:
    explicit TestShop(const QString &original = QStringLiteral("starter"));
    ~TestShop();

    Database &database() { return *m_database; }
    void loadInvariants(); // what the books must always say: broken()
    void warnOfNothing(); // else the main window tells what expires, three seconds after a login
    const Connection &connection() const { return m_connection; }
    QString original(); // its name, for others to copy: from now on nobody is connected to it

    // The server of the run. As long as its starter shop is connected to, it can't be copied.
    static Connection server(const QString &database);
    static void copy(const QString &original, const QString &name);
    // A file or folder of this checkout: tests/database/posting/invariants.sql
    static QString checkout(const QString &path);

private:
    Connection m_connection;
    std::unique_ptr<Database> m_database;
};
