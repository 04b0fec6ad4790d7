#include "client/query/DefinedQuery.h"
#include "client/query/QueryWindow.h"
#include "client/query/windows/Queries.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/client/query/PostedMonth.h"
#include "tests/support/TestShop.h"

#include <QApplication>
#include <QTabWidget>
#include <QTest>

using namespace Qt::StringLiterals;

// Whoever asks about the same month gets the same sum: by goods, location, partner, person or day, from the documents,
// the ledger, the stock, the books and the closing.
class OneMonthTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    static constexpr double lost = 17.68; // broken in postMonth()

    double value(const QString &sql) { return shop.database().run(sql).first().value(0).toDouble(); }

    // What one column of the upper list adds up to, with the boxes as they open or as they are given.
    double sum(const QueryKind &kind, int page, const QString &column, const Values &boxes = {})
    {
        QueryWindow query(session, kind);
        if (!boxes.isEmpty())
            query.fields()->setValues(boxes);
        query.findChild<QTabWidget *>()->setCurrentIndex(page);
        query.run();
        if (!QTest::qWaitFor([&] { return !query.isBusy(); }, 10000))
            return -1;
        qint64 hundredths = 0;
        query.rows(0).eachRow([&] { hundredths += qRound64(query.rows(0).number(column) * 100); });
        return double(hundredths) / 100;
    }
    double defined(const QString &id, int page, const QString &column, const Values &boxes = {})
    {
        return sum(definedQuery(session, id, {}), page, column, boxes);
    }

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        User user;
        user.name = u"王丽华"_s;
        user.level = u"总部"_s;
        session.setUser(user);
        postMonth(shop.database());
    }

    void salesAreTheSame()
    {
        const double sold = value(u"select sum(xshe) from splsk where djbh like 'XS%'"_s);
        QVERIFY(sold > 0);
        QCOMPARE(sum(salesRanking(session), 0, u"xshe"_s), sold);
        for (int page = 1; page < 4; ++page) // by goods; by partner and day; by person
            QCOMPARE(defined(u"XS_MX"_s, page, u"je"_s) + defined(u"LS_MX"_s, page, u"je"_s), sold);
        QCOMPARE(defined(u"XS_MX"_s, 0, u"je"_s), defined(u"XS_MX"_s, 1, u"je"_s));
        QCOMPARE(defined(u"LS_MX"_s, 0, u"sshje"_s), defined(u"LS_MX"_s, 2, u"sshje"_s));
        for (const QString &report : businessReports())
            QCOMPARE(sum(businessReport(report), 0, u"xshe"_s), sold);
    }

    void aWholeNameMeansOnePerson()
    {
        const auto sold = [this] { return defined(u"XS_MX"_s, 0, u"hsje"_s, { { u"ywy"_s, u"周"_s } }); };
        QVERIFY(sold() != 0); // by 周凯
        shop.database().run(u"insert into S_Info_ZhiYuan (ZhyID, ZhyName) values ('ZHOU', '周')"_s);
        QCOMPARE(sold(), 0.0);
    }

    void twoOfOneNameAreTwo()
    {
        const auto by = [this](const QString &name) {
            QueryWindow sales(session, definedQuery(session, u"XS_MX"_s, {}));
            sales.findChild<QTabWidget *>()->setCurrentIndex(3);
            sales.run();
            [&] { QTRY_VERIFY(!sales.isBusy()); }();
            return sales.rows(0).locate({ { u"ywy"_s, name } }) ? sales.rows(0).number(u"hsje") : 0;
        };
        const double sold = by(u"周凯"_s);
        shop.database().runScript(R"(
            insert into S_Info_ZhiYuan (ZhyID, ZhyCode, ZhyName) values ('KAI', 'K2', '周凯'), ('KAI3', 'K3', '周凯');
            update cwk set ywyid = 'KAI' where ywy = '周凯';)");
        QCOMPARE(by(u"周凯 K2"_s), sold);
        QVERIFY(sold != 0);
        shop.database().run(u"delete from S_Info_ZhiYuan where ZhyID like 'KAI%'"_s);
    }

    // Whatever has corrected it since.
    void costsAreTheSame()
    {
        const double issued = value(u"select bqye from zhbuzl where jsfsbh = '511'"_s), ofSales = issued - lost,
                     corrected = value(u"select sum(chkje) from splsk where chkshl = 0"_s);
        QVERIFY(value(u"select count(distinct left(djbh, 3)) from splsk where chkshl = 0 and chkje <> 0"_s) >= 3);
        for (const QString &report : businessReports())
            if (report != u"jczc_drxsebb_frm")
                QCOMPARE(sum(businessReport(report), 0, u"chkje"_s), issued);
        QCOMPARE(sum(salesRanking(session), 0, u"chkje"_s), ofSales);
        for (int page = 1; page < 4; ++page)
            QCOMPARE(
                defined(u"XS_MX"_s, page, u"chbje"_s) + defined(u"LS_MX"_s, page, u"chbje"_s), ofSales - corrected);
    }

    void purchasesAreTheSame()
    {
        const double bought = value(u"select sum(rkje) from splsk where djbh ~ '^JH[ABC]'"_s);
        QCOMPARE(defined(u"CG_MX"_s, 0, u"je"_s), bought);
        QCOMPARE(defined(u"CG_MX"_s, 1, u"je"_s), bought);
        QCOMPARE(defined(u"CG_MX"_s, 2, u"je"_s), bought);
    }

    void stockIsTheSame()
    {
        const double stock = value(u"select bqye from zhbuzl where jsfsbh = '135'"_s);
        QCOMPARE(sum(totalStock(session), 0, u"kcje"_s), stock);
        QCOMPARE(sum(stockByLocation(session), 0, u"jzje"_s), stock);
        QCOMPARE(sum(stockByBatch(session), 0, u"shl"_s), sum(totalStock(session), 0, u"kcshl"_s));
        const QueryKind moved = businessReport(u"jczc_drjxcbb_frm"_s);
        QCOMPARE(sum(moved, 0, u"zrjcje"_s) + sum(moved, 0, u"rkje"_s) - sum(moved, 0, u"chkje"_s),
            sum(moved, 0, u"jrjcje"_s));
    }

    void debtsAreTheSame()
    {
        for (const QString &debt : { u"yshye"_s, u"yfye"_s }) {
            const double owed = value(u"select sum(%1) from mchk"_s.arg(debt));
            QVERIFY(owed > 0);
            for (const int page : { 0, 1, debt == u"yshye" ? 2 : 3 }) // each side has ages of its own
                QCOMPARE(defined(u"CW_WL"_s, page, debt), owed);
        }
    }

    void paidInPart()
    {
        const double owed = defined(u"CW_WL"_s, 1, u"hsje"_s), paid = defined(u"CW_WL"_s, 1, u"yisfje"_s);
        shop.database().runScript(R"(
            select settle_owed('JHJ1', jsonb_build_array(jsonb_build_object('djbh', djbh, 'dj_sn', 1, 'jiesje', 910),
                                                         jsonb_build_object('djbh', djbh, 'dj_sn', 2, 'jiesje', 90)))
            from save('120', jsonb_build_object('dwbh', (select max(dwbh) from mchk)),
                      line('SPH00000001', 1, 910) || line('SPH00000002', 1, 1065.40)) djbh;)");
        QCOMPARE(defined(u"CW_WL"_s, 1, u"hsje"_s), owed + 1975.40);
        QCOMPARE(defined(u"CW_WL"_s, 1, u"yisfje"_s), paid + 1000);
    }

    void theClosingSaysSoToo()
    {
        const double sold = sum(salesRanking(session), 0, u"xshe"_s), stock = sum(totalStock(session), 0, u"kcje"_s),
                     margin = sum(businessReport(u"jczc_bqcblrb_frm"_s), 0, u"ml"_s) + lost;
        shop.database().run(
            u"select ymjz_proc(:today, left(:today, 4), substr(:today, 6, 2))"_s, { { u"today"_s, session.today() } });
        const QueryKind reports = closingReports(session);
        for (int page = 0; page < 2; ++page) {
            QCOMPARE(sum(reports, page, u"xshje"_s), sold);
            QCOMPARE(sum(reports, page, u"xsml"_s), margin);
            QCOMPARE(sum(reports, page, u"bqye"_s), stock);
        }
        QCOMPARE(sum(reports, 2, u"bqye"_s), value(u"select sum(yfye) from mchk"_s));
        QCOMPARE(sum(reports, 3, u"bqye"_s), value(u"select sum(yshye) from mchk"_s));
        QCOMPARE(sum(businessReport(u"jczc_bqcblrb_frm"_s), 0, u"xshe"_s), 0.0); // a new month
    }

    // Whatever is taken back, corrected or dated back later: what is over stays as it was.
    void thePastStays()
    {
        const QString today = session.today(),
                      past = QDate::fromString(today, Qt::ISODate).addDays(-1).toString(Qt::ISODate);
        QString later = uR"(
            update splsk set rq = '%1';
            update cwk set rq = '%1';
            update mxysyf set rq = '%1';
            do $$
            declare
                one constant text := (select min(dwbh) from mchk where dwbh <> 'DWI00010000');
                bought constant text := (select max(djbh) from cwk where djbh like 'JHA%');
                sale text := (select djbh from cwk where djbh like 'XSA%' and ywy = '周凯');
            begin
                update mxysyf set yisfje = 10 where djbh = sale;
                perform red_reverse(sale);
                perform red_reverse(bought);
                sale := save('220', jsonb_build_object('dwbh', one, 'rq', '%1'), line('SPH00000001', 4, 9.99));
                perform save('217', jsonb_build_object('dwbh', one), jsonb_build_array(jsonb_build_object('spid', 'SPH00000001',
                    'shl', 4, 'yhshj', 9.99, 'nhshj', 8.86, 'je', -4, 'hsje', -4.52, 'hw', 'HWI00000001', 'xgdjbh', sale, 'recnum', 1)));
            end $$;)"_s;
        shop.database().runScript(later.replace(u"%1"_s, past).toUtf8());
        for (const QString &day : { past, today }) {
            const Values days{ { u"start_rq"_s, day }, { u"end_rq"_s, day } };
            const QString posted = u"select sum(%1) from splsk where rq = '%2' and djbh ~ '^%3'"_s;
            QCOMPARE(sum(salesRanking(session), 0, u"xshe"_s, days), value(posted.arg(u"xshe"_s, day, u"XS"_s)));
            for (int page = 0; page < 3; ++page) {
                QCOMPARE(defined(u"XS_MX"_s, page, u"je"_s, days), value(posted.arg(u"xshe"_s, day, u"XS[ABC]"_s)));
                QCOMPARE(defined(u"CG_MX"_s, page, u"je"_s, days), value(posted.arg(u"rkje"_s, day, u"JH[ABC]"_s)));
            }
        }
        QVERIFY(value(u"select sum(xshe) from splsk where djbh ~ '^XS[ABC]' and rq = '%1'"_s.arg(past)) > 0);

        QueryWindow purchases(session, definedQuery(session, u"CG_MX"_s, {}));
        purchases.run();
        QTRY_VERIFY(!purchases.isBusy());
        const Rows reversal
            = shop.database().run(u"select max(chonghdjbh) as djbh from ywmxk where djbh like 'JHA%'"_s);
        QVERIFY(purchases.rows(0).locate(reversal.first().values())); // not under the number of what it takes back

        // Paid in part before it was taken back: the customer gets something, and isn't owed and owing.
        QueryWindow unsettled(session, definedQuery(session, u"CW_WL"_s, {}));
        unsettled.findChild<QTabWidget *>()->setCurrentIndex(1);
        unsettled.run();
        QTRY_VERIFY(!unsettled.isBusy());
        QStringList owed;
        unsettled.rows(0).eachRow([&] {
            if (unsettled.rows(0).text(u"ywy") == u"周凯")
                owed += unsettled.rows(0).text(u"rq") + u' ' + unsettled.rows(0).text(u"yshye");
        });
        QCOMPARE(owed, QStringList(past + u" -10"_s));
    }

    // Who recalls a batch finds all that was sold of it, also under the number that it had by mistake.
    void soldUnderItsOldNumber()
    {
        shop.database().run(u"update Store_pihao_pici set pihao = 'RIGHT' where spid = 'SPH00000001'"_s);
        for (const QString &sales : { u"XS_MX"_s, u"LS_MX"_s }) {
            const double sold = defined(sales, 0, u"shl"_s, { { u"shangpin"_s, u"01010001"_s } });
            QVERIFY(sold > 0);
            QCOMPARE(defined(sales, 0, u"shl"_s, { { u"pihao"_s, u"RIGHT"_s } }), sold);
        }
    }

    // A code can stand within that of another article.
    void theWholeCodeMeansOneArticle()
    {
        shop.database().run(u"update spkfk set spbh = '10001' where spid = 'SPH00000002'"_s); // there is 01010001
        const auto bought = [this](const QString &code) {
            return defined(u"CG_MX"_s, 0, u"shl"_s, { { u"shangpin"_s, code } });
        };
        QVERIFY(bought(u"10001"_s) != 0);
        QCOMPARE(bought(u"10001"_s) + bought(u"01010001"_s), bought(u"0001"_s));
    }

    // What is paid has left the shelf, though the books still have it.
    void whatWaitsForTheEvening()
    {
        const double stock = sum(stockByBatch(session), 0, u"shl"_s);
        const auto sold = [this] {
            shop.database().call(u"count_sales"_s);
            const double counted = value(u"select zhouxl from spkfjc where spid = 'SPH00000001'"_s);
            [&] { QCOMPARE(value(u"select sum(shl) from SPQuery_spdpfx_lsrhz('', 'SPH00000001')"_s), counted); }();
            return counted;
        };
        const double before = sold();
        shop.database().runScript(R"(
            create table bill as select open_bill() as lshh;
            select scan(lshh, '01010001', 3) from bill;
            select pay(lshh, at_once => false) from bill;)");
        QCOMPARE(sum(stockByBatch(session), 0, u"shl"_s), stock);
        QCOMPARE(sum(stockByBatch(session), 0, u"waiting"_s), 3.0);
        QCOMPARE(sold(), before + 3);
    }

    // The batch that was sold, not the average of what is left.
    void aUnitCostsItsShare()
    {
        shop.database().runScript(R"(
            insert into spkfk (spid, spbh, spmch, dw, chbjs, shlv) values ('ONE', 'ONE', '试品', '盒', '个别计价', 0);
            do $$
            declare
                partner constant text := (select min(dwbh) from mchk where dwbh <> 'DWI00010000');
            begin
                perform save('120', jsonb_build_object('dwbh', partner, 'hw', 'HWI00000001'), jsonb_build_array(
                    line('ONE', 10, 11) -> 0 || '{"pihao": "A", "sxrq": "2098-01"}',
                    line('ONE', 10, 13) -> 0 || '{"pihao": "B", "sxrq": "2099-01"}'));
                perform save('220', jsonb_build_object('dwbh', partner), line('ONE', 1, 50));
            end $$;)");
        QCOMPARE(sum(goodsMovements(session), 0, u"chbdj"_s, { { u"spbh"_s, u"ONE"_s } }), 9.74);
    }
};

QTEST_MAIN(OneMonthTest)
#include "OneMonthTest.moc"
