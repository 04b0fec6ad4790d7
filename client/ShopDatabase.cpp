#include "client/ShopDatabase.h"

#include "client/NewShop.h"
#include "client/ServerLogin.h"
#include "platform/data/DatabaseInstaller.h"
#include "platform/data/IniFile.h"
#include "platform/data/ServerProof.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"

#include <QThread>

using namespace Qt::StringLiterals;

// Customers don't wait until somebody has put the server right.
static bool goesOnWithout(const ConnectionLost &proof)
{
    return ask(nullptr,
        proof.text
            + u"\n\n服务器没有换过、急着营业的，可以先照旧连接，之后尽快改好设置：在那以前，冒充服务器的人能得到密码。"
              "现在先照旧连接吗？"_s,
        { .sign = Sign::Warning });
}

ShopDatabase::ShopDatabase(IniFile &settings)
{
    connect(serverOf(settings));
    Progress::watch(*m_database);
    DatabaseInstaller installer(*m_database, QDir(u":/database"_s));
    NewShop shop(settings);
    const bool isNew = installer.isNew();
    if (isNew) {
        if (shop.exec() != QDialog::Accepted)
            throw Refused();
        if (!shop.isExample())
            installer.completeNew = [&] { shop.name(*m_database); };
    }
    if (installer.isUpToDate())
        return;
    Progress progress(nullptr, isNew ? u"正在准备数据库..."_s : u"正在升级药店的数据库，其他电脑请稍候..."_s);
    installer.bringUpToDate([&](int done, int of) { progress.step(done, of); });
    if (m_server) // it keeps no record of new sequences until then: after a crash they would give numbers twice
        m_database->run(u"checkpoint"_s);
    if (!isNew || shop.isExample())
        return;
    settings.set(u"备份控制"_s, u"退出软件提示备份"_s, u"是"_s); // until somebody ticks 不再提醒
    settings.save();
}

void ShopDatabase::connect(const Connection &server)
{
    if (server.host.isEmpty()) {
        Progress progress(nullptr, u"正在准备数据库..."_s);
        m_server.emplace(PrivateServer::usualFolder(), [&] { progress.step(0, 0); });
        m_database.emplace(m_server->connection());
    } else {
        waitFor(server);
    }
}

// After a power cut the workstations are often up before the server.
void ShopDatabase::waitFor(const Connection &server)
{
    Progress progress(nullptr, u"数据库服务器正在启动，请稍候..."_s, Progress::CanCancel);
    for (;;) {
        try {
            m_database.emplace(server);
            return;
        } catch (const ConnectionLost &lost) {
            if (lost.sqlState == unproven && goesOnWithout(lost)) {
                goOnWithoutProof(server.host);
                continue;
            }
            if (!lost.isStarting)
                throw;
            progress.step(0, 0);
            QThread::msleep(100);
        }
    }
}
