#include "client/ShopDatabase.h"

#include "client/ServerLogin.h"
#include "platform/data/DatabaseInstaller.h"
#include "platform/widgets/Progress.h"

using namespace Qt::StringLiterals;

ShopDatabase::ShopDatabase(const IniFile &settings)
{
    Progress progress(nullptr, u"正在准备数据库..."_s);
    const Connection server = serverOf(settings);
    if (server.host.isEmpty()) {
        m_server.emplace(PrivateServer::usualFolder(), [&] { progress.step(0, 0); });
        m_database.emplace(m_server->connection());
    } else {
        m_database.emplace(server);
    }
    Progress::watch(*m_database);
    DatabaseInstaller installer(*m_database, QDir(u":/database"_s));
    if (!installer.isUpToDate())
        installer.bringUpToDate([&](int done, int of) { progress.step(done, of); });
}
