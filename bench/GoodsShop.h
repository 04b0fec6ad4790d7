#pragma once

#include "platform/data/DatabaseInstaller.h"
#include "platform/data/PrivateServer.h"

#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <QTextStream>

using namespace Qt::StringLiterals;

inline constexpr int rounds = 7;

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

// The middle one of several runs, in milliseconds.
inline double measured(const std::function<void(int round)> &work)
{
    QList<double> times;
    for (int round = 0; round < rounds; ++round) {
        QElapsedTimer time;
        time.start();
        work(round);
        times += time.nsecsElapsed() / 1e6;
    }
    std::sort(times.begin(), times.end());
    return times.at(rounds / 2);
}

inline void report(const QString &what, double ours, double bare)
{
    QTextStream(stdout) << what.leftJustified(44) << QString::number(ours, 'f', 1).rightJustified(8) << " ms"
                        << QString::number(bare, 'f', 1).rightJustified(9) << " ms bare"
                        << QString::number(ours / bare, 'f', 2).rightJustified(8) << " x\n";
}

inline int megabytes()
{
    QFile status(u"/proc/self/status"_s);
    if (status.open(QIODevice::ReadOnly))
        for (const QByteArray &line : status.readAll().split('\n'))
            if (line.startsWith("VmRSS:"))
                return line.simplified().split(' ').at(1).toInt() / 1024;
    return 0;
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
