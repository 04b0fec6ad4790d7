#pragma once

#include "bench/Measure.h"
#include "platform/data/DatabaseInstaller.h"
#include "platform/data/PrivateServer.h"

#include <QTemporaryDir>

inline void makeGoods(Database &database)
{
    database.run(uR"(
        insert into spkfk (spid, spbh, spmch, shpgg, dw, shengccj, shpchd, pizhwh, zjm, sptm, hshjj, lshj, huiytj, chflx)
        select 'B' || i, to_char(i, 'FM0000000'),
            (array['阿莫西林', '布洛芬', '板蓝根', '感冒清热', '头孢克肟', '维生素', '复方丹参'])[i % 7 + 1] || i
                || (array['胶囊', '颗粒', '片'])[i % 3 + 1],
            i % 50 || 'mg*' || i % 40 || '粒', '盒',
            (array['安和制药有限公司', '北岭药业股份有限公司', '江源制药厂'])[i % 3 + 1], '本地', '国药准字H' || 20000000 + i,
            (array['amxl', 'blf', 'blg', 'gmqr', 'tbkw', 'wss', 'ffds'])[i % 7 + 1] || i, 6900000000000 + i,
            i % 500 / 10.0, i % 700 / 10.0, i % 690 / 10.0, (array['处方药', '甲类OTC', '乙类OTC'])[i % 3 + 1]
        from generate_series(1, 50000) i)"_s);
    database.run(u"vacuum analyze spkfk"_s);
}

// A server of its own with a shop of 50,000 goods, gone at the end.
class GoodsShop
{
public:
    GoodsShop()
    {
        QFile::setPermissions(m_folder.path(), QFile::permissions(m_folder.path()) | QFile::ExeGroup | QFile::ExeOther);
        m_server = std::make_unique<PrivateServer>(m_folder.filePath(u"server"_s));
        Database database(connection());
        DatabaseInstaller(database, QDir(QStringLiteral(DATABASE_SCRIPTS))).bringUpToDate();
        makeGoods(database);
    }
    Connection connection() const { return m_server->connection(); }

private:
    QTemporaryDir m_folder;
    std::unique_ptr<PrivateServer> m_server;
};
