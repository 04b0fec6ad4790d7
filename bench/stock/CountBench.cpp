// How long a count takes in a shop of ten years, beside the plain statements that any program would need. The shop is
// made by bench/shop.sql; its server's folder or address and its name are the arguments. It is brought up to date
// first.

#include "bench/BenchClient.h"
#include "bench/Measure.h"
#include "client/shell/Modules.h"
#include "client/shell/text/Pieces.h"
#include "client/stock/Stock.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/DatabaseInstaller.h"

#include <QTemporaryDir>

#include <thread>

namespace {

const QString hall = u"HWI00000001"_s;

class Counting
{
public:
    Counting(Database &database, Session &session)
        : m_database(database)
        , m_session(session)
    {
        registerStock(m_modules);
    }

    void makeSheet(bool alsoEmpty)
    {
        Values sheet = m_session.context();
        sheet.set({ { u"GuidLock"_s, NewGuid() }, { u"InfoSelectWay"_s, u"ALL"_s }, { u"hw"_s, hall },
            { u"all_kucun"_s, alsoEmpty ? u"是"_s : u"否"_s }, { u"jwhID"_s, u"ALL"_s }, { u"jwhCode"_s, u"ALL"_s },
            { u"jwhName"_s, u"全部"_s }, { u"huowname"_s, u"营业大厅"_s }, { u"rq"_s, m_session.today() },
            { u"bm"_s, QString() }, { u"bgy"_s, QString() } });
        const double listed = timed([&] { m_database.callDeclared(u"SBP_PanDian_New_GetRecords"_s, sheet); });
        report(alsoEmpty ? u"a new count sheet, empty batches too"_s : u"a new count sheet, what is in stock"_s, listed,
            copied(u"temp_PanDian_New_Records"_s, uR"(
                (GuidLock, spid, spbh, spmch, zjm, shpgg, dw, shengccj, shpchd, hw, GuidPiCi, pihao, sxrq, baozhiqi, zhmshl, zhmje, chbdj, lshj, hshsj)
                select :GuidLock, g.spid, g.spbh, g.spmch, g.zjm, g.shpgg, g.dw, g.shengccj, g.shpchd, p.hw, max(b.GuidPiCi), b.pihao, max(b.sxrq),
                       max(b.baozhiqi), sum(b.shl), round(sum(b.shl) * p.chbdj, 2), p.chbdj, g.lshj, g.hshsj
                from Store_pihao_pici b join spkfk g using (spid) join hwsp p using (hw, spid)
                where b.hw = :hw and (b.shl <> 0 or :all_kucun = '是' and b.sxrq > to_char(current_date, 'yyyy-mm-dd')) and g.beactive = '是'
                group by g.spid, p.hw, p.spid, b.pihao order by g.spmch, b.pihao)"_s,
                sheet));
        const double saved = timed([&] {
            m_sheet = m_database.callDeclared(u"SBP_PanDian_New_SaveRecords"_s, sheet).first().text(u"djbh_new");
        });
        report(u"    saved"_s, saved,
            copied(u"Base_PanDian_New_mx"_s, u"select * from Base_PanDian_New_mx where djbh = :djbh"_s,
                { { u"djbh"_s, m_sheet } }));
    }

    void count()
    {
        const std::unique_ptr<WorkSheet> sheet = open(u"FrmPanDian_Input"_s);
        sheet->head().setText(u"djbh"_s, m_sheet);
        const double opened = timed([&] {
            sheet->call(u"SBP_PanDian_Input_GetRecords"_s, { { u"djbh"_s, m_sheet }, { u"pdmx_all"_s, u"是"_s } });
        });
        const Values workstation = m_session.context();
        Values here = workstation;
        here.set(u"djbh"_s, m_sheet);
        const QString now = uR"(
            (RowGuid, clientid, djbh, dj_sn, spid, hw, pihao, spbh, spmch, zjm, shpgg, shengccj, shpchd, dw, zhmshl, zhmje, chbdj, lshj, hshsj, sxrq)
            select new_guid(), :clientid, m.djbh, m.dj_sn, m.spid, m.hw, b.pihao, m.spbh, m.spmch, m.zjm, m.shpgg, m.shengccj, m.shpchd, m.dw,
                   b.shl, round(b.shl * p.chbdj, 2), p.chbdj, m.lshj, m.hshsj, m.sxrq
            from Base_PanDian_New_mx m join Store_pihao_pici b using (GuidPiCi) join hwsp p on (p.hw, p.spid) = (b.hw, b.spid)
            where m.djbh = :djbh)"_s;
        const QString shown = u"select t.*, g.sptm from temp_PanDian_Input_Records t join spkfk g using (spid) "
                              "where t.clientid = :clientid order by t.djbh, t.dj_sn"_s;
        const double read = measured([&](int) { Dataset(m_database).open(shown, workstation); });
        report(u"opened to be counted"_s, opened, read + copied(u"temp_PanDian_Input_Records"_s, now, here));
        Dataset &lines = sheet->lines();
        int row = 0;
        const double typed = measured([&](int) {
            lines.moveTo(row += 100);
            lines.enter(u"shpshl", u"3"_s);
            lines.settle();
            sheet->repaint();
        });
        report(u"a count typed"_s, typed, measured([&](int) {
            m_database.run(u"select sum(shl) from Store_pihao_pici where (hw, spid) = (:hw, :spid)"_s, lines.values());
            m_database.run(
                u"update Base_PanDian_New_mx set shpshl = 3 where (djbh, dj_sn) = (:djbh, :dj_sn)"_s, lines.values());
            m_database.run(u"select count(*), sum(psje) from temp_PanDian_Input_Records where clientid = :clientid"_s,
                lines.values());
        }));
        const double few = timed([&] { sheet->save(); });
        report(u"seven of them saved"_s, few, read);
        report(u"nothing new saved"_s, timed([&] { sheet->save(); }), read);
        m_database.run(uR"(
            update temp_PanDian_Input_Records
            set (shpshl, psshl, psje, IsNo_PanDian, PanDian_Flag, counted_at, plh) = (zhmshl - dj_sn % 2, dj_sn % 2, dj_sn % 2 * chbdj, '是', '是',
                extract(epoch from clock_timestamp()) * 1000000, (select max(plh) from splsk)) where clientid = :clientid and zhmshl > 0)"_s,
            workstation);
        lines.reopen();
        lines.enter(u"shpshl", u"3"_s);
        const double all = timed([&] { sheet->save(); });
        report(u"all saved"_s, all, read + timed([&] {
            m_database.run(
                u"update Base_PanDian_New_mx set shpshl = shpshl, counted_at = counted_at + 1 where djbh = :djbh"_s,
                { { u"djbh"_s, m_sheet } });
        }));
    }

    void post()
    {
        Values sheet = m_session.context();
        sheet.set({ { u"djbh"_s, m_sheet }, { u"rq"_s, QString() }, { u"bm"_s, QString() }, { u"bgy"_s, QString() } });
        QTextStream(stdout) << "opened to be posted in "
                            << timed([&] { m_database.callDeclared(u"SBP_PanDian_Tally_GetRecords"_s, sheet); })
                            << " ms\n";
        QList<double> portions, waits;
        std::atomic<bool> isPosting = true;
        std::thread till([&] { waits = waitsOfTill(isPosting); });
        const double all = timed([&] {
            for (int waiting = 1; waiting > 0;)
                portions += timed([&] {
                    waiting = m_database.callDeclared(u"post_count_portion"_s, sheet).first().integer(u"waiting");
                });
        });
        isPosting = false;
        till.join();
        const double end = timed([&] { m_database.callDeclared(u"SBP_PanDian_Tally_pdb"_s, sheet); });
        QTextStream(stdout) << "posted in " << all / 1000 << " s, a portion in " << middle(portions)
                            << " ms, the longest in " << *std::ranges::max_element(portions) << ", the first in "
                            << portions.first() << ", the end in " << end << "\n"
                            << "a till that sells just what is being posted waits for " << middle(waits)
                            << " ms, the longest for " << *std::ranges::max_element(waits) << ", " << waits.size()
                            << " bills\n";
    }

private:
    // The worst of customers takes the very goods that are next.
    QList<double> waitsOfTill(const std::atomic<bool> &isPosting)
    {
        QList<double> waits;
        Database till(m_database.connection());
        while (isPosting) {
            const Rows next = till.run(u"select min(spid) as spid from (select spid from looks where djbh = :sheet and "
                                       "psshl is null order by spid limit 1) l"_s,
                { { u"sheet"_s, m_sheet } });
            waits += timed([&] {
                till.run(
                    u"select lock_for_posting('till', spids => array[cast(:spid as text)])"_s, next.first().values());
            });
        }
        return waits;
    }

    std::unique_ptr<WorkSheet> open(const QString &module)
    {
        const ModuleCall call{ .function = {}, .caption = {}, .parameter = {} };
        std::unique_ptr<WorkSheet> sheet(static_cast<WorkSheet *>(m_modules.find(module)->make(m_session, call)));
        sheet->resize(1170, 640);
        sheet->show();
        return sheet;
    }

    // Rows written into a table like that one.
    double copied(const QString &table, const QString &rows, const Values &values)
    {
        m_database.run(u"create table copied (like %1 including all)"_s.arg(table));
        const double took = timed([&] { m_database.run(u"insert into copied "_s + rows, values); });
        m_database.run(u"drop table copied"_s);
        return took;
    }

    Database &m_database;
    Session &m_session;
    Modules m_modules;
    QString m_sheet;
};

} // namespace

int main(int argc, char **argv)
{
    const BenchApplication application(argc, argv);
    if (argc != 3)
        return 1;
    const QTemporaryDir folder;
    qputenv("XDG_DATA_HOME", folder.path().toUtf8());
    const Connection shop{ .host = QString::fromLocal8Bit(argv[1]),
        .database = QString::fromLocal8Bit(argv[2]),
        .user = u"shop"_s,
        .password = {} };
    {
        Database database(shop);
        DatabaseInstaller(database, QDir(QStringLiteral(DATABASE_SCRIPTS))).bringUpToDate();
    }
    User keeper;
    keeper.name = u"王丽华"_s;
    keeper.level = u"总部"_s;
    BenchClient client(shop, keeper);
    Counting counting(client.database, client.session);
    counting.makeSheet(true);
    counting.makeSheet(false);
    counting.count();
    counting.post();
}
