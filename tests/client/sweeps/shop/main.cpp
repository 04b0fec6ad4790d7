// Makes the shop that the sweeps copy: it has something to show in every window.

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

} // namespace

int main()
{
    try {
        Database(TestShop::server(u"postgres"_s)).run(u"create database busy template starter strategy file_copy"_s);
        Database database(TestShop::server(u"busy"_s));
        postMonth(database);
        hire(database);
        QFile lists(TestShop::checkout(u"tests/client/sweeps/shop/lists.sql"_s));
        if (!lists.open(QIODevice::ReadOnly))
            qFatal("No script");
        database.runScript(lists.readAll());
        return 0;
    } catch (const DatabaseFault &fault) {
        QTextStream(stderr) << fault.text << '\n' << fault.details << '\n';
        return 1;
    }
}
