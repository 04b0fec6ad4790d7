// Makes the shop that the sweeps copy: it has something to show in every window. The crowded one has much of it.

#include "client/shell/Login.h"
#include "tests/client/query/PostedMonth.h"

#include <QTextStream>

namespace {

// Everybody can log in with the password “secret”, and one may do everything.
void hire(Database &database)
{
    const Rows staff = database.run(u"select ZhyID from S_Info_ZhiYuan where LoginName <> ''"_s);
    for (const Rows::Row each : staff)
        storePassword(database, each.text(u"ZhyID"), u"secret"_s);
    database.run(u"insert into S_JueSe_UserList (jsID, ZhyID) "
                 "select 'admin', ZhyID from S_Info_ZhiYuan where LoginName = 'yxm'"_s);
}

void runScript(Database &database, const QString &name)
{
    QFile script(TestShop::checkout(u"tests/client/sweeps/shop/"_s + name));
    if (!script.open(QIODevice::ReadOnly))
        qFatal("No script");
    database.runScript(script.readAll());
}

} // namespace

int main()
{
    try {
        Database server(TestShop::server(u"postgres"_s));
        server.run(u"create database busy template starter strategy file_copy"_s);
        {
            Database busy(TestShop::server(u"busy"_s));
            postMonth(busy);
            hire(busy);
            runScript(busy, u"lists.sql"_s);
        }
        server.run(u"create database crowded template busy strategy file_copy"_s);
        Database crowded(TestShop::server(u"crowded"_s));
        runScript(crowded, u"crowded.sql"_s);
        return 0;
    } catch (const DatabaseFault &fault) {
        QTextStream(stderr) << fault.text << '\n' << fault.details << '\n';
        return 1;
    }
}
