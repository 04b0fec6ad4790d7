#include "client/ShopDatabase.h"

#include "platform/data/DatabaseInstaller.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Progress.h"

using namespace Qt::StringLiterals;

// The server may be given with its port, as name:port.
static Connection connectionOf(const Values &login)
{
    const QStringList server = login.value(u"servername").toString().split(u':');
    const QString port = server.value(1, u"5432"_s);
    return { .host = server.first(),
        .port = port.toInt(),
        .database = login.value(u"aliasesname").toString(),
        .user = login.value(u"username").toString(),
        .password = login.value(u"password").toString() };
}

ShopDatabase::ShopDatabase(const IniFile &settings)
{
    Progress progress(nullptr, u"正在准备数据库..."_s);
    const Values login = settings.section(u"数据库登录");
    if (login.value(u"servername").toString().isEmpty()) {
        m_server.emplace(PrivateServer::usualFolder(), [&] { progress.step(0, 0); });
        m_database.emplace(m_server->connection());
    } else {
        m_database.emplace(connectionOf(login));
    }
    DatabaseInstaller installer(*m_database, QDir(u":/database"_s));
    if (!installer.isUpToDate())
        installer.bringUpToDate([&](int done, int of) { progress.step(done, of); });
}
