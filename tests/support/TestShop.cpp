/*
 * Gives a test a PostgreSQL database of its own, copied from a template, and drops it at the end.
 * Both are done from the database postgres, because a session can't drop the database it is in.
 * The shop's own connection therefore opens after the copy and closes before the drop.
 */
#include "tests/support/TestShop.h"

#include <QCoreApplication>
#include <QFile>

using namespace Qt::StringLiterals;

TestShop::TestShop(const QString &original)
{
    static int count = 0;
    // The process number keeps parallel tests apart, the counter the shops of one test: the second
    // shop of process 4321 is shop_4321_2.
    m_connection = server(u"shop_%1_%2"_s.arg(QCoreApplication::applicationPid()).arg(++count));
    copy(original, m_connection.database);
    m_database = std::make_unique<Database>(m_connection);
}

TestShop::~TestShop()
{
    m_database.reset();
    Database(server(u"postgres"_s)).run(u"drop database %1 with (force)"_s.arg(m_connection.database));
}

QString TestShop::original()
{
    // From here on database(), loadInvariants() and warnOfNothing() must not be called, as they
    // use m_database; connection() still works.
    m_database.reset();
    return m_connection.database;
}

// An older one is of a test that has crashed, or of an earlier round of ctest --repeat.
void TestShop::copy(const QString &original, const QString &name)
{
    static Database postgres(server(u"postgres"_s));
    postgres.run(u"drop database if exists %1 with (force)"_s.arg(name));
    postgres.run(u"create database %1 template %2 strategy file_copy"_s.arg(name, original));
}

void TestShop::loadInvariants()
{
    QFile file(checkout(u"tests/database/posting/invariants.sql"_s));
    if (!file.open(QIODevice::ReadOnly))
        qFatal("No invariants");
    m_database->runScript(file.readAll());
}

void TestShop::warnOfNothing()
{
    m_database->run(u"create or replace function GSP_sxrq180(tmpzydengji text, out ZhuangTai text, out MsgCation text) "
                    "language sql as $$ select '', '' $$"_s);
}

Connection TestShop::server(const QString &database)
{
    return { .host = QStringLiteral(TEST_SERVER), .database = database, .user = u"shop"_s, .password = {} };
}

QString TestShop::checkout(const QString &path) { return QStringLiteral(CHECKOUT "/") + path; }
