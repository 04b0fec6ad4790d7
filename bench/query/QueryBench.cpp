// How long queries take in a shop with 2,000,000 sold lines, and whether their windows stay alive meanwhile. The shop
// is made by bench/shop.sql; its server's folder or address and its name are the arguments.

#include "bench/BenchClient.h"
#include "bench/Measure.h"
#include "client/definitions/Scheme.h"
#include "client/query/DefinedQuery.h"
#include "client/query/QueryWindow.h"
#include "client/query/windows/Queries.h"

#include <QTimer>

namespace {

void show(QueryWindow &window)
{
    window.resize(1170, 626);
    window.show();
}

void waitFor(const std::function<bool()> &isDone)
{
    while (!isDone())
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

// From 查询 until the rows are painted, beside the statement alone.
void ask(const QString &what, QueryWindow &window, Database &database, const QString &bare, const Values &values)
{
    show(window);
    const double ours = measured([&](int) {
        window.run();
        waitFor([&] { return window.rows(0).isOpen(); });
        window.repaint();
    });
    report(what, ours, measured([&](int) { database.run(bare, values); }));
}

// The longest time for which the window didn't answer.
class Pauses
{
public:
    Pauses()
    {
        m_time.start();
        m_timer.callOnTimeout([this] { m_longest = qMax(m_longest, m_time.restart()); });
        m_timer.start(1);
    }
    void report(const QString &what) const
    {
        QTextStream(stdout) << what.leftJustified(44) << QString::number(m_longest).rightJustified(8)
                            << " ms at most without an answer, " << megabytes() << " MB\n";
    }

private:
    QTimer m_timer;
    QElapsedTimer m_time;
    qint64 m_longest = 0;
};

} // namespace

int main(int argc, char **argv)
{
    const BenchApplication application(argc, argv);
    if (argc != 3)
        return 1;
    User manager;
    manager.name = u"王丽华"_s;
    manager.level = u"总部"_s;
    BenchClient client({ .host = QString::fromLocal8Bit(argv[1]),
                           .database = QString::fromLocal8Bit(argv[2]),
                           .user = u"shop"_s,
                           .password = {} },
        manager);
    Database &database = client.database;
    Session &session = client.session;

    const QDate today = session.now().date(), month(today.year(), today.month(), 1);
    const QString yearAgo = today.addYears(-1).toString(Qt::ISODate);
    const Values lastMonth{ { u"start_rq"_s, month.addMonths(-1).toString(Qt::ISODate) },
        { u"end_rq"_s, month.addDays(-1).toString(Qt::ISODate) } };

    {
        QueryWindow ledger(session, goodsMovements(session));
        ledger.fields()->setValues({ { u"start_rq"_s, yearAgo }, { u"spbh"_s, u"88000099"_s } });
        ask(u"the ledger of an article, a year"_s, ledger, database,
            u"select k.* from splsk k join spkfk g on g.spid = k.spid where g.spbh = '88000099' and k.rq >= :from order by k.plh"_s,
            { { u"from"_s, yearAgo } });
    }
    {
        QueryWindow ranking(session, salesRanking(session));
        ranking.fields()->setValues(lastMonth);
        ask(u"what sold best in a month"_s, ranking, database,
            u"select g.spid, g.spbh, g.spmch, g.shpgg, g.dw, g.shengccj, g.shpchd, sum(k.chkshl), sum(k.xshe) as xshe, "
            "sum(k.chkje), sum(k.ml) from splsk k join spkfk g using (spid) where k.djbh like 'XS%' "
            "and k.rq between :start_rq and :end_rq group by g.spid order by 9 desc"_s,
            lastMonth);
    }
    {
        QueryWindow stock(session, totalStock(session));
        ask(u"the stock of all articles"_s, stock, database, schemeOf(database, u"spkfjc2"_s).statement,
            { { u"v_get"_s, QString() } });
    }
    {
        QueryWindow batches(session, stockByBatch(session));
        ask(u"the batches that are there"_s, batches, database, uR"(
            select h.huowname, g.spbh, g.spmch, g.shpgg, g.shpchd, b.pihao, sum(b.shl), max(b.rq), max(d.dwmch), max(b.sxrq), max(b.baozhiqi), g.spid
            from Store_pihao_pici b join spkfk g on g.spid = b.spid join huoweizl h on h.hw = b.hw
            left join mchk d on d.dwbh = b.pici_dwID where b.shl <> 0 group by h.hw, g.spid, b.pihao order by h.huowname, g.spbh)"_s,
            {});
    }
    const QString soon = uR"(
        select g.spbh, g.spmch, b.pihao, b.sxrq, b.shl - coalesce(w.shl, 0) as left_over, h.huowname, d.dwmch
        from Store_pihao_pici b left join (select GuidPiCi, sum(shl) as shl from pos_mxls group by GuidPiCi) w using (GuidPiCi)
        join spkfk g on g.spid = b.spid join huoweizl h on h.hw = b.hw left join mchk d on d.dwbh = b.pici_dwID
        where b.shl - coalesce(w.shl, 0) > 0 and b.sxrq between '0' and :until order by b.sxrq, g.spbh)"_s;
    const Values halfYear{ { u"until"_s, today.addDays(180).toString(Qt::ISODate) } };
    {
        QueryWindow expiring(session, definedQuery(session, u"KC_JXQ"_s, {}));
        ask(u"what expires in half a year"_s, expiring, database, soon, halfYear);
    }
    const auto compare = [&](const QString &what, const QString &ours, const QString &bare, const Values &values = {}) {
        report(what, measured([&](int) { database.run(ours); }), measured([&](int) { database.run(bare, values); }));
    };
    compare(u"the warnings after a login"_s, u"select * from GSP_sxrq180('总部')"_s, soon, halfYear);
    compare(u"price labels for all that is there"_s, u"select * from base_biaoqian_import()"_s, uR"(
        select g.spid, g.spmch, b.pihao, b.sxrq from spkfk g join spkfjc f using (spid)
        left join (select distinct on (spid) spid, pihao, sxrq from Store_pihao_pici where shl > 0 order by spid, sxrq) b using (spid)
        where f.kcshl > 0 order by g.spbh)"_s);
    const auto undone = [&](const std::function<void()> &work) { // the shop stays as it is
        try {
            database.transaction([&] {
                work();
                throw Refused();
            });
        } catch (const Refused &) {
        }
    };
    undone([&] {
        database.run(u"update spkfk set kcxx = 10 where spid like 'SPB%'"_s);
        compare(u"what runs short, by the sales of a month"_s,
            u"select SPSmart_StockCeilingFloorWarn('', '%1', '%2', '')"_s.arg(
                lastMonth.value(u"start_rq").toString(), lastMonth.value(u"end_rq").toString()),
            uR"(
            select g.spid, g.spbh, g.spmch, g.shpgg, b.shl, s.sold, (
                select d.dwmch from ywmxk y join cwk c using (djbh) join mchk d using (dwbh)
                where y.spid = g.spid and y.djbh like 'JHA%' order by c.rq desc limit 1) from spkfk g
            left join (select spid, sum(shl) as shl from Store_pihao_pici where shl <> 0 group by spid) b using (spid)
            left join (select spid, sum(chkshl) as sold from splsk where rq between :start_rq and :end_rq group by spid) s using (spid)
            where coalesce(b.shl, 0) < g.kcxx)"_s,
            lastMonth);
    });
    double closed = 0, summed = 0;
    undone([&] {
        const Values last
            = database.run(u"select jzhh, nian, yue, jzrq, '' as beizhu from jzlsk order by jzhh desc limit 1"_s)
                  .first()
                  .values();
        if (last.value(u"jzhh").toString().isEmpty())
            return;
        for (const QString &figures : u"jzlsk closed_stock ymhwjzhz xshymjzhk gjymjzhk"_s.split(u' '))
            database.run(u"delete from %1 where jzhh = :jzhh"_s.arg(figures), last);
        for (const QString &journal : { u"splsk"_s, u"zhbuzhye"_s })
            database.run(u"update %1 set yjzh = '否', jzhh = '' where jzhh = :jzhh"_s.arg(journal), last);
        undone([&] { closed = timed([&] { database.callDeclared(u"ymjz_proc"_s, last); }); });
        summed = timed([&] {
            for (const QString &journal : { u"splsk"_s, u"zhbuzhye"_s })
                database.run(
                    u"update %1 set yjzh = '是', jzhh = :jzhh where yjzh = '否' and rq <= :jzrq"_s.arg(journal), last);
            database.run(uR"(
                insert into closed_stock (jzhh, hw, spid, bqrsh, bqrj, cksl, ckcb, xshje, xsml, bqysh, bqye)
                select :jzhh, coalesce(k.hw, ''), k.spid, sum(k.rkshl), sum(k.rkje), sum(k.chkshl), sum(k.chkje), sum(k.xshe), sum(k.ml),
                       max(f.kcshl), max(f.kcje)
                from splsk k join spkfjc f using (spid) where k.jzhh = :jzhh group by grouping sets ((k.hw, k.spid), (k.spid)))"_s,
                last);
        });
    });
    if (closed > 0) // a young shop has closed no month yet
        report(u"a month's end"_s, closed, summed);
    const QueryKind lines{ .title = u"splsk"_s,
        .pages
        = { { .lists = { { .statement
                  = u"select k.rq, k.djbh, g.spmch, k.chkshl, k.chkje, k.xshe, k.ml, k.spid from splsk k join spkfk g "
                    "on g.spid = k.spid order by k.plh"_s,
                  .layout = { KeptLayout::OwnColumns, u"bench"_s } } } } } };
    {
        QueryWindow all(session, lines);
        show(all);
        const Pauses pauses;
        all.run();
        waitFor([&] { return !all.isBusy(); });
        all.repaint();
        QApplication::processEvents();
        pauses.report(u"%1 lines shown"_s.arg(all.rows(0).count()));
    }
    {
        QueryWindow stopped(session, lines);
        show(stopped);
        const Pauses pauses;
        stopped.run();
        QElapsedTimer time;
        time.start();
        waitFor([&] { return time.elapsed() > 500; });
        stopped.stop();
        time.restart();
        const auto works = [&] {
            return database
                       .run(u"select count(*) as n from pg_stat_activity where query like '%splsk k join%' and state = "
                            u"'active' "
                            "and pid <> pg_backend_pid()"_s)
                       .first()
                       .integer(u"n")
                > 0;
        };
        waitFor([&] { return !works(); });
        pauses.report(u"stopped, gone from the server after %1 ms"_s.arg(time.elapsed()));
    }
}
