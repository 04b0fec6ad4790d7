// Installs the shop that every test copies.

#include "platform/data/DatabaseInstaller.h"
#include "tests/support/TestShop.h"

#include <QTextStream>

using namespace Qt::StringLiterals;

// Starting from template0 replaces any earlier starter, so a repeated run builds the shop from
// nothing. A DatabaseFault is printed and gives exit code 1, which tells the caller.
int main()
{
    try {
        TestShop::copy(u"template0"_s, u"starter"_s);
        Database database(TestShop::server(u"starter"_s));
        DatabaseInstaller(database, QDir(u":/database"_s)).bringUpToDate();
        return 0;
    } catch (const DatabaseFault &fault) {
        QTextStream(stderr) << fault.text << '\n' << fault.details << '\n';
        return 1;
    }
}
