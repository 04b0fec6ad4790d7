#include "client/documents/SavedDocuments.h"
#include "client/documents/commands/Commands.h"
#include "client/files/Files.h"
#include "platform/data/IniFile.h"
#include "tests/client/documents/KeyedDocument.h"
#include "tests/support/TestShop.h"

#include <QFile>

using namespace Qt::StringLiterals;

class SavingTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

    Rows run(const QString &sql, const Values &values = {}) { return shop.database().run(sql, values); }
    QString one(const QString &sql, const Values &values = {}) { return run(sql, values).value(0, 0).toString(); }

    // 60 packs into the store, or an order for them.
    void fill(KeyedDocument &keyed, const QString &quantity = u"60"_s)
    {
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.type(u"huowname"_s, u"常温库"_s);
        keyed.document.lines().append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        if (keyed.document.lines().has(u"pihao")) {
            keyed.typeCell(u"pihao"_s, u"P1"_s);
            keyed.typeCell(u"baozhiqi"_s, u"260101"_s);
            keyed.typeCell(u"sxrq"_s, u"209812"_s);
        }
        keyed.typeCell(u"shl"_s, quantity);
        keyed.typeCell(u"hshj"_s, u"8.6"_s);
        keyed.document.lines().post();
    }

    // Stored with three lines of one article, each of a batch of its own.
    QString threeLines(const QString &type)
    {
        return one(uR"(
            select save(:type, '{"dwbh": "DWI00000001", "hw": "HWI00000001", "username": "陆子安", "ywy": "陆子安", "bm": "采购部"}',
                (select jsonb_agg(jsonb_build_object('spid', 'SPH00000001', 'shl', 4, 'hshj', 10, 'hw', 'HWI00000001',
                            'pihao', 'L' || n, 'sxrq', '2040-0' || n, 'baozhiqi', '2026-01-01')) from generate_series(1, 3) n)))"_s,
            { { u"type"_s, type } });
    }

    QString booked()
    {
        return one(u"select concat_ws(' ', (select count(*) from cwk), (select count(*) from ywmxk), (select count(*) "
                   u"from splsk), "
                   "(select count(*) from mxysyf), (select sum(yfye) from mchk), (select sum(kcje) from spkfjc))"_s);
    }
    static QString refusalOf(KeyedDocument &keyed)
    {
        try {
            return keyed.save();
        } catch (const Refused &refused) {
            return refused.text;
        }
    }

    void checkBooks()
    {
        const Rows broken = run(u"select * from broken()"_s);
        QVERIFY2(broken.isEmpty(), qPrintable(broken.first().text(u"rule") + broken.first().text(u"what")));
    }

    // It has a document open.
    std::unique_ptr<Database> otherClient(const QString &id)
    {
        auto client = std::make_unique<Database>(shop.connection());
        client->run(
            u"select pg_advisory_lock(hashtext('dj_gzrec'), hashtext(cast(:gzid as text)))"_s, { { u"gzid"_s, id } });
        return client;
    }

private slots:
    void initTestCase()
    {
        registerDocumentCommands();
        User user;
        user.name = u"陆子安"_s;
        user.level = u"总部"_s;
        user.department = u"采购部"_s;
        session.setUser(user);
        shop.loadInvariants();
        QFile documents(TestShop::checkout(u"tests/database/posting/documents.sql"_s));
        QVERIFY(documents.open(QFile::ReadOnly));
        shop.database().runScript(documents.readAll());
        shop.database().runScript(R"(
            create function fail() returns trigger language plpgsql as $$ begin raise 'broken here'; end $$;
            create function lose() returns trigger language plpgsql as $$ begin return null; end $$;
            create function cut() returns trigger language plpgsql as
                $$ begin perform pg_terminate_backend(pg_backend_pid()); return new; end $$;)");
    }

    void init() // or else the next document takes them over
    {
        run(u"delete from tmp_dj_JHA120"_s);
        run(u"delete from tmp_dj_JHF110"_s);
    }

    // Whatever breaks, nothing is posted, the document stands as it was typed, and the next try saves it.
    void brokenAtEachStep_data()
    {
        QTest::addColumn<QString>("breaks");
        QTest::addColumn<QString>("mends");
        const auto trigger = [](const char *name, const QString &when) {
            QTest::newRow(name) << u"create "_s + when
                                << u"drop trigger t on "_s + when.section(u" on "_s, 1).section(u' ', 0, 0);
        };
        QTest::newRow("number") << u"alter function SOF_getmaxbh_fdbs rename to gone"_s
                                << u"alter function gone rename to SOF_getmaxbh_fdbs"_s;
        trigger("head of the open document",
            u"trigger t before insert on tmp_dj_mast for each row execute function fail()"_s);
        trigger("posting", u"trigger t before insert on splsk for each row execute function fail()"_s);
        trigger("no ledger row", u"trigger t before insert on splsk for each row execute function lose()"_s);
        trigger("head", u"trigger t before insert on cwk for each row execute function fail()"_s);
        trigger("lines", u"trigger t before insert on ywmxk for each row execute function fail()"_s);
        trigger("connection", u"trigger t before insert on ywmxk for each row execute function cut()"_s);
        trigger("commit",
            u"constraint trigger t after insert on ywmxk deferrable initially deferred for each row execute function fail()"_s);
    }
    void brokenAtEachStep()
    {
        QFETCH(QString, breaks);
        QFETCH(QString, mends);
        KeyedDocument keyed(session, u"120"_s);
        fill(keyed);
        const QString before = booked();
        run(breaks);
        bool isSaved = true;
        try {
            keyed.save();
        } catch (const Refused &) {
            isSaved = false;
        } catch (const DatabaseFault &) {
            isSaved = false;
        }
        run(mends);
        QVERIFY(!isSaved);
        QCOMPARE(booked(), before);
        QCOMPARE(keyed.document.lines().text(u"shl"), u"60"_s);
        QCOMPARE(
            one(u"select count(*) from tmp_dj_JHA120 where gzid = :gzid"_s, { { u"gzid"_s, keyed.document.id() } }),
            u"1"_s);
        QCOMPARE(one(u"select count(*) from ErrorMessage where gzid = :gzid"_s, { { u"gzid"_s, keyed.document.id() } }),
            u"1"_s);
        keyed.typeCell(u"shl"_s, u"50"_s); // it can be corrected, too
        const QString number = keyed.save();
        QCOMPARE(one(u"select shl from ywmxk where djbh = :number"_s, { { u"number"_s, number } }), u"50"_s);
        checkBooks();
    }

    // The answer got lost: pressing again stores nothing twice, and doesn't miss the goods that are sold.
    void storedBefore()
    {
        KeyedDocument keyed(session, u"220"_s);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.document.lines().append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        keyed.typeCell(u"shl"_s,
            one(u"select shl from Store_pihao_pici where GuidPiCi = :batch"_s,
                { { u"batch"_s, keyed.document.lines().text(u"GuidPiCi") } }));
        SaveRoute route(keyed.document, keyed.clerk);
        const QString number = route.save();
        const QString after = booked();
        QCOMPARE(route.save(), number);
        QCOMPARE(booked(), after);
        checkBooks();
    }

    void refusedBeforeAnythingIsWritten_data()
    {
        QTest::addColumn<QString>("change"); // of the open document
        QTest::addColumn<QString>("says");
        QTest::addColumn<QString>("at");
        const QString lines = u"update tmp_dj_JHA120 set "_s;
        QTest::newRow("partner") << u"danwbh="_s << u"单位编号不能为空"_s << u"danwbh"_s;
        QTest::newRow("location") << u"huowname="_s << u"请先确定货位，然后再填写商品"_s << u"huowname"_s;
        QTest::newRow("required") << u"ywy="_s << u"采购员不能为空"_s << u"ywy"_s;
        QTest::newRow("paid from nowhere") << u"isjs=是"_s << u"现结时请先选择结算方式"_s << u"jsfsmch"_s;
        QTest::newRow("paid nothing") << u"isjs=是 jsfsbh=101 sjsz=0"_s << u"结算时实际收支不能为零，请重新确定"_s
                                      << u"sjsz"_s;
        QTest::newRow("year") << u"rq=2060-01-01"_s << QString() << u"rq"_s;
        QTest::newRow("batch") << lines + u"pihao = ''"_s << u"批号不能为空，请检查!"_s << u"pihao"_s;
        QTest::newRow("made") << lines + u"baozhiqi = null"_s << u"生产日期不能为空，请检查!"_s << u"baozhiqi"_s;
        QTest::newRow("herb") << lines + u"baozhiqi = null, spid = 'SPH00000259'"_s << QString() << u"baozhiqi"_s;
        QTest::newRow("place") << lines + u"hw = ''"_s << u"货位不能为空，请检查!"_s << u"huowname"_s;
        QTest::newRow("no lines") << u"delete from tmp_dj_JHA120"_s << u"明细表里没有记录，请填写商品后再结账"_s
                                  << QString();
    }
    void refusedBeforeAnythingIsWritten()
    {
        QFETCH(QString, change);
        QFETCH(QString, says);
        QFETCH(QString, at);
        KeyedDocument keyed(session, u"120"_s);
        fill(keyed);
        if (change.startsWith(u"update") || change.startsWith(u"delete")) {
            run(change);
            keyed.document.lines().reopen();
        } else {
            for (const QString &box : change.split(u' '))
                keyed.document.head().set(box.section(u'=', 0, 0), box.section(u'=', 1));
        }
        keyed.clerk.answer = false;
        try {
            keyed.save();
            QFAIL("saved");
        } catch (const Refused &refused) {
            QCOMPARE(refused.text, says);
            QCOMPARE(keyed.clerk.at, at);
        }
    }

    // Several lines may have the same goods: who is refused is told which one is meant, and taken there.
    void refusedLine()
    {
        const auto namesSecond = [](KeyedDocument &keyed) {
            const QString refusal = refusalOf(keyed);
            QVERIFY2(
                refusal.startsWith(u"第 2 行：商品“"_s) || refusal.startsWith(u"第 2 行：单据"_s), qPrintable(refusal));
            QCOMPARE(keyed.document.lines().currentRow(), 1);
            QCOMPARE(keyed.clerk.at, u"shl"_s);
        };
        for (const QString &change :
            { u"shl = 0"_s, u"sxrq = '2098-02-30'"_s, u"xgdjbh = 'JHG1', xgRowGuid = 'gone'"_s }) {
            KeyedDocument keyed(session, u"120"_s);
            for (int line = 0; line < 3; ++line)
                fill(keyed);
            run(u"update tmp_dj_JHA120 set %1 where dj_sn = 2"_s.arg(change));
            keyed.document.lines().reopen();
            namesSecond(keyed);
            keyed.document.discard();
        }

        const QString number = threeLines(u"120"_s);
        run(uR"(
            select save('220', '{"dwbh": "DWI00000001", "hw": "HWI00000001"}', jsonb_build_array(jsonb_build_object(
                'spid', spid, 'hw', hw, 'GuidPiCi', GuidPiCi, 'pihao', pihao, 'shl', 4, 'hshj', 20)))
            from splsk where djbh = :number and dj_sn = 2)"_s,
            { { u"number"_s, number } });
        KeyedDocument back(session, u"120"_s);
        back.clerk.suits = [&](const Rows::Row &row) { return !row.rows->has(u"djbh") || row.text(u"djbh") == number; };
        back.command(u"jxdjchongh"_s);
        namesSecond(back);
        back.document.discard();
    }

    // Paid at once: the money leaves the book, and nothing is owed.
    void paid()
    {
        KeyedDocument keyed(session, u"120"_s);
        fill(keyed);
        const QString debtsOfTheTill = u"107"_s;
        for (const QString &book : { u"nothing"_s, debtsOfTheTill }) {
            keyed.document.head().set({ { u"isjs"_s, u"是"_s }, { u"jsfsbh"_s, book }, { u"sjsz"_s, u"516"_s } });
            QVERIFY_THROWS_EXCEPTION(Refused, keyed.save());
        }
        keyed.document.head().set({ { u"jsfsbh"_s, u"101"_s }, { u"jsfsmch"_s, u"以前的账簿"_s } }); // in a draft
        QVERIFY_THROWS_EXCEPTION(Refused, keyed.save());
        keyed.type(u"jsfsmch"_s, u"现金"_s);
        const QString number = keyed.save();
        QCOMPARE(
            one(u"select jiansje from zhbuzhye where djbh = :number and jsfsid = (select jsfsid from zhbuzl where jsfsbh = '101')"_s,
                { { u"number"_s, number } }),
            u"516"_s);
        QCOMPARE(one(u"select jieqing from mxysyf where djbh = :number"_s, { { u"number"_s, number } }), u"是"_s);
        checkBooks();

        KeyedDocument back(session, u"120"_s); // whatever its head says of a payment
        back.document.head().set(u"jsfsbh", u"无"_s);
        back.command(u"jxdjchongh"_s);
        SaveRoute(back.document, back.clerk).save();
        QCOMPARE(one(u"select fieldvalue from tmp_dj_mast where gzid = :gzid and fieldname = 'sjsz'"_s, // for its paper
                     { { u"gzid"_s, back.document.id() } }),
            u"-516.00"_s);
        QCOMPARE(
            one(u"select sum(jiansje) || ' ' || (select sum(hsje - yisfje) from mxysyf where djbh = :number) "
                u"from zhbuzhye where djbh = :number and jsfsid = (select jsfsid from zhbuzl where jsfsbh = '101')"_s,
                { { u"number"_s, number } }),
            u"0.00 0.00"_s);
        checkBooks();
    }

    void deliveredBeforeTheOrder()
    {
        KeyedDocument keyed(session, u"110"_s);
        fill(keyed);
        keyed.document.head().set(u"dhrq", u"2020-01-01"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, keyed.save());
        QCOMPARE(keyed.clerk.at, u"dhrq"_s);
    }

    // Ticked at any moment, it pays all lines; a sum typed by hand stays.
    // A date far from today is asked about, once. Whoever types the whole number finds the document all the same.
    void datedNextYear()
    {
        const auto save = [this](bool isSure) {
            KeyedDocument keyed(session, u"120"_s);
            fill(keyed);
            keyed.type(u"rq"_s, session.now().date().addDays(300).toString(Qt::ISODate));
            keyed.clerk.answer = isSure;
            return keyed.save();
        };
        QVERIFY_THROWS_EXCEPTION(Refused, save(false));
        save(true);
        const QString number = save(false); // it isn't asked again
        for (const auto &[type, command] : { std::pair(u"120"_s, u"jxdjchongh"_s), { u"121"_s, u"getydjth_TH_JHA"_s },
                 { u"117"_s, u"dj_select_TJ_JHA"_s } }) {
            KeyedDocument next(session, type);
            next.clerk.number = number.toLower();
            next.command(command);
            QVERIFY2(next.document.lines().count() == 1, qPrintable(command));
            next.document.discard();
        }
    }

    void paidWithLinesToCome()
    {
        KeyedDocument keyed(session, u"120"_s);
        fill(keyed);
        keyed.document.head().set({ { u"isjs"_s, u"是"_s }, { u"sjsz"_s, keyed.document.amountToPay() } });
        fill(keyed, u"10"_s);
        QCOMPARE(keyed.document.text(u"sjsz"), u"602.00"_s);
        keyed.document.head().set(u"sjsz", u"100"_s);
        fill(keyed, u"10"_s);
        QCOMPARE(keyed.document.text(u"sjsz"), u"100"_s);
    }

    // A saved order is replaced under its number, and no longer once something was taken from it.
    void changed()
    {
        KeyedDocument first(session, u"110"_s);
        fill(first);
        const QString number = first.save();

        KeyedDocument second(session, u"110"_s);
        fill(second, u"40"_s);
        second.document.replaced = number;
        QVERIFY_THROWS_EXCEPTION(Refused, second.save()); // somebody else may have changed it
        const auto lock = [this, &number](KeyedDocument &keyed) {
            run(u"insert into tmp_dj_baohu (xgdjbh, gzid) values (:number, :gzid)"_s,
                { { u"number"_s, number }, { u"gzid"_s, keyed.document.id() } });
        };
        lock(second);
        second.clerk.answer = false;
        QVERIFY_THROWS_EXCEPTION(Refused, second.save());
        QCOMPARE(one(u"select shl from jxddmx where djbh = :number"_s, { { u"number"_s, number } }), u"60"_s);
        second.clerk.answer = true;
        QCOMPARE(second.save(), number);
        QCOMPARE(
            one(u"select string_agg(shl::text, ' ') from jxddmx where djbh = :number"_s, { { u"number"_s, number } }),
            u"40"_s);

        KeyedDocument arrival(session, u"111"_s);
        arrival.command(u"dj_tiqu_TQ_JHF"_s);
        QCOMPARE(arrival.document.text(u"dwmch"), u"澜川和润制药有限公司"_s);
        QCOMPARE(arrival.document.lines().text(u"xgdjbh"), number);
        arrival.typeCell(u"pihao"_s, u"P2"_s);
        arrival.typeCell(u"baozhiqi"_s, u"260101"_s);
        arrival.typeCell(u"sxrq"_s, u"209812"_s);
        arrival.typeCell(u"shl"_s, u"30"_s);
        arrival.save();
        QCOMPARE(
            one(u"select yiwchsl || is_zx from jxddmx where djbh = :number"_s, { { u"number"_s, number } }), u"30否"_s);
        QCOMPARE(SavedDocuments(session, u"110"_s).openLines(number, u"shl"_s, {}).first().number(u"hsje"), 86.0);

        KeyedDocument third(session, u"110"_s);
        fill(third);
        third.document.replaced = number;
        lock(third);
        QVERIFY_THROWS_EXCEPTION(Refused, third.save());
        QCOMPARE(one(u"select shl from jxddmx where djbh = :number"_s, { { u"number"_s, number } }), u"40"_s);
        checkBooks();
    }

    // An inspection was wrong, and its goods are in the store already: the entry is taken back, then it can be changed.
    void correctedAfterItsEntry()
    {
        KeyedDocument order(session, u"110"_s);
        fill(order);
        const auto goOn = [this](const QString &type, const QString &command, const QString &source) {
            KeyedDocument keyed(session, type);
            keyed.clerk.suits
                = [&source](const Rows::Row &row) { return !row.rows->has(u"djbh") || row.text(u"djbh") == source; };
            keyed.type(u"huowname"_s, u"常温库"_s);
            const QString paper = type == u"120" ? u"invoice"_s : u"with the goods"_s; // what those before don't know
            keyed.type(u"piaohao"_s, paper);
            keyed.command(command);
            if (keyed.document.text(u"piaohao") != paper)
                QTest::qFail("typed in vain", __FILE__, __LINE__);
            Dataset &lines = keyed.document.lines();
            lines.eachRow([&] {
                lines.set({ { u"pihao"_s, u"P1"_s }, { u"baozhiqi"_s, u"2026-01-01"_s }, { u"sxrq"_s, u"2098-12"_s } });
            });
            if (type == u"112")
                keyed.lines.mark(u"合格"_s, true);
            return keyed.save();
        };
        const QString arrival = goOn(u"111"_s, u"dj_tiqu_TQ_JHF"_s, order.save());
        const QString inspection = goOn(u"112"_s, u"dj_tiqu_TQ_JHH"_s, arrival);
        const QString entry = goOn(u"120"_s, u"kpdanjuget"_s, inspection);
        const Values changed{ { u"djbh"_s, inspection } };
        try {
            shop.database().call(u"refuse_taken"_s, changed);
            QFAIL("may be changed");
        } catch (const Refused &refused) {
            QVERIFY2(refused.text.contains(entry), qPrintable(refused.text));
        }
        KeyedDocument back(session, u"120"_s);
        back.command(u"jxdjchongh"_s);
        back.save();
        KeyedDocument corrected(session, u"112"_s);
        corrected.command(u"kpdanjuxg"_s);
        corrected.typeCell(u"shl"_s, u"50"_s);
        corrected.typeCell(u"dhshl"_s, u"50"_s); // the others haven't come yet
        corrected.document.lines().post();
        QCOMPARE(corrected.save(), inspection);
        checkBooks();
    }

    // What failed its inspection isn't put into the store, and the store hears of it. A wrong verdict can be taken
    // back.
    void failedGoods()
    {
        const auto inspect = [this](KeyedDocument &inspection, const QString &verdict) {
            inspection.lines.mark(verdict, true);
            return inspection.save();
        };
        const auto offered = [this] {
            KeyedDocument entry(session, u"120"_s);
            entry.command(u"kpdanjuget"_s);
            const QString offered = entry.document.lines().text(u"shl") + entry.clerk.said.join(u' ');
            entry.document.discard();
            return offered;
        };
        KeyedDocument first(session, u"112"_s), again(session, u"112"_s);
        fill(first);
        first.lines.mark(u"不合格"_s, true);
        QVERIFY_THROWS_EXCEPTION(Refused, first.save());
        QCOMPARE(first.clerk.at, u"jshyy"_s);
        first.typeCell(u"jshyy"_s, u"破损"_s);
        const QString older = offered();
        inspect(first, u"不合格"_s);
        QCOMPARE(offered(), older);
        KeyedDocument partly(session, u"112"_s);
        partly.command(u"kpdanjuxg"_s);
        partly.typeCell(u"jshshl"_s, u"10"_s);
        inspect(partly, u"合格"_s);
        QVERIFY2(offered().startsWith(u"50检验不合格的没有提取：阿莫西林胶囊"_s), qPrintable(offered()));
        again.command(u"kpdanjuxg"_s);
        again.typeCell(u"jshshl"_s, u"0"_s);
        inspect(again, u"合格"_s);
        QCOMPARE(offered(), u"60"_s);
        KeyedDocument entry(session, u"120"_s);
        entry.command(u"kpdanjuget"_s);
        const Dataset &lines = entry.document.lines();
        QCOMPARE(lines.number(u"lshje"), 60 * lines.number(u"lshj"));
        entry.document.discard();
    }

    // Only one person changes a document; what a lost window has locked is free again.
    void changedByTwo()
    {
        KeyedDocument first(session, u"110"_s);
        fill(first);
        const Values lock{ { u"number"_s, first.save() } };
        run(u"insert into dj_gzrec (gzid) values ('other')"_s);
        run(u"insert into tmp_dj_baohu (xgdjbh, gzid) values (:number, 'other')"_s, lock);
        std::unique_ptr<Database> other = otherClient(u"other"_s);
        KeyedDocument second(session, u"110"_s);
        fill(second, u"7"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, second.command(u"kpdanjuxg"_s));
        QCOMPARE(second.document.lines().text(u"shl"), u"7"_s);
        for (const QString &ends : { u"delete_document(:number)"_s, u"withdraw_document(:number)"_s })
            QVERIFY_THROWS_EXCEPTION(Refused, run(u"select "_s + ends, lock));
        other.reset();
        QTRY_COMPARE(one(u"select document_is_open('other')"_s), u"false"_s);
        second.clerk.suits = [this](const Rows::Row &row) { // she has changed it after this list was read
            run(u"update jxddmx set shl = 61 where djbh = :djbh"_s, row.values());
            run(u"update jxddhz set rq = '2026-12-01', zydengji = '总部东店' where djbh = :djbh"_s, row.values());
            return true;
        };
        second.command(u"kpdanjuxg"_s);
        QCOMPARE(second.document.lines().text(u"shl"), u"61"_s);
        QCOMPARE(second.document.text(u"rq") + second.document.text(u"zydengji"), u"2026-12-01总部东店"_s);
        QVERIFY(second.document.lines().number(u"kcshl") > 0); // what is in stock now
        run(u"update jxddhz set is_zx = '作废' where djbh = :number"_s, lock); // withdrawn meanwhile
        QVERIFY_THROWS_EXCEPTION(Refused, second.save());
        QCOMPARE(one(u"select is_zx from jxddhz where djbh = :number"_s, lock), u"作废"_s);
    }

    // What is typed in a second client on this computer is its own until that one is gone; then it is anybody's there.
    void twoClientsAtOnce()
    {
        QString left;
        {
            Database hers(shop.connection());
            Session second(hers, ini);
            {
                KeyedDocument keyed(second, u"110"_s);
                fill(keyed);
                left = keyed.document.id();
            } // she closes its tab
            KeyedDocument mine(session, u"110"_s);
            QCOMPARE(mine.document.lines().count(), 0);
        }
        QTRY_COMPARE(one(u"select document_is_open(:left)"_s, { { u"left"_s, left } }), u"false"_s);
        KeyedDocument next(session, u"110"_s);
        QCOMPARE(next.document.id(), left);
        QCOMPARE(next.document.lines().text(u"shl"), u"60"_s);
        next.document.discard();
    }

    // A change whose window was lost doesn't come back as a second document.
    void changeLost()
    {
        KeyedDocument first(session, u"110"_s);
        fill(first);
        const QString number = first.save();
        {
            KeyedDocument lost(session, u"110"_s);
            lost.command(u"kpdanjuxg"_s);
            QCOMPARE(lost.document.lines().count(), 1);
        }
        run(u"delete from tmp_dj_baohu"_s); // somebody else has changed it since
        KeyedDocument next(session, u"110"_s);
        QCOMPARE(next.document.lines().count(), 0);
        next.command(u"kpdanjuxg"_s);
        QCOMPARE(next.document.replaced, number);
    }

    // Two windows of one type, as when the till opens a prescription over the tab of another one.
    void besideEachOther()
    {
        KeyedDocument first(session, u"110"_s);
        fill(first);
        KeyedDocument second(session, u"110"_s);
        QCOMPARE(second.document.lines().count(), 0);
        fill(second, u"7"_s);
        const auto stored = [this](KeyedDocument &keyed) {
            return one(u"select shl from jxddmx where djbh = :number"_s, { { u"number"_s, keyed.save() } });
        };
        QCOMPARE(stored(first), u"60"_s);
        QCOMPARE(stored(second), u"7"_s);
    }

    // A draft serves everybody; one that somebody deletes meanwhile leaves the document of the other as it is.
    void draftOfTwo()
    {
        const auto scansOf = [this](const QString &document) {
            return one(
                u"select count(*) from S_PictureLibrary_File where ObjectID = :document and PictureName = 'a.pdf'"_s,
                { { u"document"_s, document } });
        };
        KeyedDocument mine(session, u"110"_s);
        fill(mine);
        run(u"insert into S_StoredFile (FileName) values ('a.pdf')"_s);
        run(u"insert into S_PictureLibrary_File (ObjectID, PictureName) values (:guid, 'a.pdf')"_s,
            { { u"guid"_s, mine.document.guid() } });
        mine.command(u"savecaogao"_s);
        KeyedDocument hers(session, u"110"_s), his(session, u"110"_s);
        hers.command(u"restcaogao"_s);
        hers.command(u"restcaogao"_s);
        hers.document.lines().first();
        QCOMPARE(hers.document.lines().text(u"shl") + hers.document.text(u"danwbh"), u"6001010001"_s);
        fill(his, u"5"_s);
        his.clerk.suits = [this](const Rows::Row &) {
            run(u"delete from caogaohz"_s);
            return true;
        };
        QVERIFY_THROWS_EXCEPTION(Refused, his.command(u"restcaogao"_s));
        QCOMPARE(his.document.lines().text(u"shl"), u"5"_s);
        removeFiles(session, one(u"select ObjectID from S_PictureLibrary_File where ObjectID like 'CAO%'"_s));
        mine.document.discard();
        QCOMPARE(scansOf(hers.save()), u"1"_s);
        QCOMPARE(one(u"select FileName from S_StoredFile"_s), u"a.pdf"_s);
    }

    // What one of them has saved the other saves once more only knowingly, also when her window was lost meanwhile.
    void draftSavedByTwo()
    {
        {
            KeyedDocument lost(session, u"110"_s);
            fill(lost);
            lost.command(u"savecaogao"_s);
        }
        KeyedDocument mine(session, u"110"_s), hers(session, u"110"_s), his(session, u"110"_s);
        mine.type(u"danwbh"_s, u"01010001"_s);
        mine.type(u"huowname"_s, u"常温库"_s);
        for (KeyedDocument *const each : { &hers, &his })
            each->command(u"restcaogao"_s);
        const QString number = hers.save();
        for (KeyedDocument *const each : { &mine, &his }) {
            each->clerk.answer = false;
            QVERIFY_THROWS_EXCEPTION(Refused, each->save());
            QVERIFY2(each->clerk.said.last().contains(number), qPrintable(each->clerk.said.last()));
        }
        run(u"delete from caogaohz"_s);
    }

    // Two have looked at one batch, and the first look is taken out again: the other one holds, as of its own moment.
    void countedInParts()
    {
        run(uR"(select save('130', '{"dwbh": "DWI00010000", "hw": "HWI00000001"}',
                '[{"spid": "SPH00000001", "shl": 10, "hshj": 10, "hw": "HWI00000001", "pihao": "HALF", "sxrq": "2040-01", "baozhiqi": "2026-01-01"}]'))"_s);
        KeyedDocument keyed(session, u"323"_s);
        Dataset &lines = keyed.document.lines();
        keyed.type(u"huowname"_s, u"营业大厅"_s);
        keyed.clerk.suits = [](const Rows::Row &row) { return row.text(u"pihao") == u"HALF"; };
        for (const QString &there : { u"4"_s, u"6"_s }) {
            lines.append();
            keyed.typeCell(u"spbh"_s, u"01010001"_s);
            keyed.typeCell(u"shpshl"_s, there);
            lines.post();
        }
        QCOMPARE(lines.number(u"psshl"), -6.0);
        lines.first();
        lines.remove();
        QCOMPARE(lines.count(), 1);
        QCOMPARE(lines.number(u"psshl"), 4.0);
        run(uR"(select save('316', '{"hw": "HWI00000001"}', jsonb_build_array(jsonb_build_object(
                'spid', spid, 'baosshl', 1, 'syje', 5, 'hw', hw, 'guidpici', GuidPiCi))) from Store_pihao_pici where pihao = 'HALF')"_s);
        keyed.save();
        QCOMPARE(one(u"select shl from Store_pihao_pici where pihao = 'HALF'"_s), u"5"_s);
        KeyedDocument back(session, u"323"_s); // who was wrong counts again
        QVERIFY_THROWS_EXCEPTION(Refused, back.command(u"jxdjchongh"_s));
        checkBooks();
    }

    // A reversal becomes further lines of the document that it takes back.
    void reversed()
    {
        KeyedDocument first(session, u"120"_s);
        fill(first);
        first.document.head().set({ { u"isjs"_s, u"是"_s }, { u"sjsz"_s, first.document.amountToPay() } });
        first.type(u"jsfsmch"_s, u"现金"_s);
        const QString number = first.save();
        const Values key{ { u"number"_s, number } };

        KeyedDocument back(session, u"120"_s);
        run(u"insert into fapiaogl (fapiaoh, fx, djbh) values ('FP1', '进', :number)"_s, key);
        back.command(u"jxdjchongh"_s);
        QVERIFY(back.clerk.said.join(u' ').contains(number + u" 已经开过发票 FP1"_s));
        run(u"delete from fapiaogl where djbh = :number"_s, key);
        QCOMPARE(back.document.text(u"isjs"), u"是"_s);
        back.command(u"dj_tiqu_TQ_JHF"_s); // other lines, so nothing is taken back any more, and nothing paid
        QCOMPARE(back.document.reversed + back.document.text(u"isjs"), u"否"_s);
        back.command(u"jxdjchongh"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, back.typeCell(u"shl"_s, u"-2"_s)); // a line goes back whole
        {
            KeyedDocument late(session, u"120"_s);
            late.command(u"jxdjchongh"_s);
            const SavedDocuments papers(session, u"120"_s);
            const double paid = papers.head(number).value(u"sjsz").toDouble();
            const QString reversal = back.save();
            QVERIFY(paid > 0);
            QCOMPARE(papers.head(number).value(u"sjsz").toDouble(), paid);
            QCOMPARE(papers.head(reversal).value(u"sjsz").toDouble(), -paid);
            QVERIFY2(refusalOf(late).contains(u"已经冲红"_s), qPrintable(refusalOf(late)));
            late.command(u"dj_tiqu_TQ_JHF"_s); // a new document, which isn't lost with its window
        }
        KeyedDocument found(session, u"120"_s);
        QVERIFY(!found.document.lines().isEmpty());
        found.document.discard();
        QCOMPARE(one(u"select dj_chonghong || is_chonghong || hsje from cwk where djbh = :number"_s, key), u"是是0"_s);
        QCOMPARE(
            one(u"select string_agg(is_chonghong || shl, ' ' order by dj_sn) from ywmxk where djbh = :number"_s, key),
            u"是60 是-60"_s);
        checkBooks();
    }

    // The first line of what was brought in is deleted: the others stay those that were on screen.
    void withoutTheFirstLine_data()
    {
        QTest::addColumn<QString>("source");
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("command");
        QTest::newRow("reversal") << u"220"_s << u"220"_s << u"jxdjchongh"_s;
        QTest::newRow("sales return") << u"220"_s << u"221"_s << u"getydjth_TH_XSA"_s;
        QTest::newRow("reversed purchase") << u"120"_s << u"120"_s << u"jxdjchongh"_s;
        QTest::newRow("purchase return") << u"120"_s << u"121"_s << u"getydjth_TH_JHA"_s;
        QTest::newRow("order picked") << u"210"_s << u"212"_s << u"dj_tiqu_TQ_XSF"_s;
        QTest::newRow("slip delivered") << u"212"_s << u"220"_s << u"kpdanjuget"_s;
        QTest::newRow("changed") << u"212"_s << u"212"_s << u"kpdanjuxg"_s;
    }
    void withoutTheFirstLine()
    {
        QFETCH(QString, source);
        QFETCH(QString, type);
        QFETCH(QString, command);
        run(u"update mchk set xsxde = 0, businessscope = (select string_agg(distinct businessscope, ',') from spkfk) "
            "where dwbh = 'DWI00000001'"_s);
        QString number = threeLines(u"120"_s);
        if (source != u"120")
            number = threeLines(source);
        const QString table
            = one(u"select lower(linetb) from S_BillPosting where djlx = :type"_s, { { u"type"_s, source } });
        const auto ids = [&](const QString &condition) {
            return one(u"select string_agg(RowGuid, ' ' order by dj_sn) from %1 where djbh = :number and %2"_s.arg(
                           table, condition),
                { { u"number"_s, number } });
        };
        const QString others = ids(u"true"_s).section(u' ', 1);

        KeyedDocument next(session, type);
        next.clerk.suits = [&](const Rows::Row &row) { return !row.rows->has(u"djbh") || row.text(u"djbh") == number; };
        next.command(command);
        QCOMPARE(next.document.lines().count(), 3);
        if (source == u"210") // it says nothing of places and batches
            next.document.lines().eachRow([&] {
                next.document.lines().set({ { u"hw"_s, u"HWI00000001"_s }, { u"pihao"_s, u"L1"_s },
                    { u"baozhiqi"_s, u"2026-01-01"_s }, { u"sxrq"_s, u"2040-01"_s } });
            });
        next.document.lines().first();
        next.document.lines().remove();
        if (next.document.lines().has(u"gsp_check"))
            next.lines.mark(u"合格"_s, true);
        next.save();
        QCOMPARE(ids(command == u"kpdanjuxg" ? u"true"_s
                         : type == source    ? u"chonghdjbh = '' and is_chonghong = '是'"_s
                                             : u"yiwchsl = 4"_s),
            others);
        checkBooks();
    }

    // Each of two people takes back other lines of one document.
    void reversedByTwo()
    {
        threeLines(u"120"_s);
        const Values sale{ { u"number"_s, threeLines(u"220"_s) } };
        KeyedDocument hers(session, u"220"_s), his(session, u"220"_s);
        for (KeyedDocument *const each : { &hers, &his })
            each->command(u"jxdjchongh"_s);
        hers.document.lines().first();
        hers.document.lines().remove();
        his.document.lines().last();
        his.document.lines().remove();
        his.document.lines().remove();
        hers.save();
        his.save();
        QCOMPARE(one(u"select concat_ws(' ', dj_chonghong, hsje, she) from cwk where djbh = :number"_s, sale),
            u"是 0.00 0.00"_s);
        checkBooks();
    }

    // Lines that were pulled from an order aren't taken for those that stand in their place by now.
    void changedMeanwhile()
    {
        KeyedDocument order(session, u"110"_s);
        fill(order);
        fill(order, u"7"_s);
        const QString number = order.save();
        const auto suits = [&](const Rows::Row &row) { return row.text(u"djbh") == number; };
        KeyedDocument arrival(session, u"111"_s);
        arrival.clerk.suits = suits;
        arrival.command(u"dj_tiqu_TQ_JHF"_s);
        arrival.document.lines().eachRow([&] {
            arrival.document.lines().set(
                { { u"pihao"_s, u"P1"_s }, { u"baozhiqi"_s, u"2026-01-01"_s }, { u"sxrq"_s, u"2098-12"_s } });
        });
        for (const bool isFirst : { true, false }) { // the second time the lines are numbered from 1 again
            KeyedDocument changed(session, u"110"_s);
            changed.clerk.suits = suits;
            changed.command(u"kpdanjuxg"_s);
            changed.document.lines().first();
            if (isFirst)
                changed.document.lines().remove();
            changed.save();
        }
        QVERIFY2(refusalOf(arrival).contains(u"已经没有"_s), qPrintable(refusalOf(arrival)));
        arrival.document.lines().first();
        arrival.document.lines().remove();
        arrival.save();
        QCOMPARE(one(u"select string_agg(shl || is_zx, ' ') from jxddmx where djbh = :number"_s,
                     { { u"number"_s, number } }),
            u"7是"_s);
    }

    // One article of an order comes in two batches, and the order is done.
    void twoBatchesOfOneLine()
    {
        KeyedDocument order(session, u"110"_s), arrival(session, u"111"_s);
        fill(order);
        const QString number = order.save();
        arrival.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == number; };
        arrival.command(u"dj_tiqu_TQ_JHF"_s);
        Dataset &lines = arrival.document.lines();
        lines.set(u"msfx_TraceCode", u"T1,T2"_s);
        lines.post();
        arrival.lines.copyCurrent();
        for (const auto &[row, batch, quantity] : { std::tuple{ 0, u"B1"_s, u"45"_s }, { 1, u"B2"_s, u"15"_s } }) {
            lines.moveTo(row);
            arrival.typeCell(u"pihao"_s, batch);
            arrival.typeCell(u"baozhiqi"_s, u"260101"_s);
            arrival.typeCell(u"sxrq"_s, u"209812"_s);
            arrival.typeCell(u"shl"_s, quantity);
            lines.post();
        }
        const Values saved{ { u"number"_s, arrival.save() } };
        QCOMPARE(one(u"select string_agg(shl || is_zx, ' ') from jxddmx where djbh = :number"_s,
                     { { u"number"_s, number } }),
            u"60是"_s);
        QCOMPARE(one(u"select string_agg(msfx_TraceCode, '') from gsp_jxdjmx where djbh = :number"_s, saved),
            u"T1,T2"_s); // nobody reports them twice
    }

    // What was typed doesn't go without a word. What was brought in can be brought in again.
    void pulledOverTypedLines()
    {
        threeLines(u"110"_s);
        KeyedDocument keyed(session, u"120"_s);
        fill(keyed);
        for (const bool answer : { false, true, false }) {
            keyed.clerk.answer = answer;
            try {
                keyed.command(u"dj_tiqu_TQ_JHF"_s);
            } catch (const Refused &) {
            }
            QCOMPARE(keyed.document.lines().count(), keyed.clerk.lists.size() == 1 ? 1 : 3);
        }
        keyed.typeCell(u"pihao"_s, u"P2"_s); // now there is something in it that the order doesn't know
        QVERIFY_THROWS_EXCEPTION(Refused, keyed.command(u"dj_tiqu_TQ_JHF"_s));
        QCOMPARE(keyed.document.lines().text(u"pihao"), u"P2"_s);

        keyed.command(u"savecaogao"_s); // nor does it go when somebody takes it up another day
        keyed.document.discard();
        keyed.document.beginNext();
        keyed.command(u"restcaogao"_s);
        keyed.document.lines().cancel();
        QVERIFY_THROWS_EXCEPTION(Refused, keyed.command(u"dj_tiqu_TQ_JHF"_s));
        QCOMPARE(keyed.document.lines().textAt(0, u"pihao"), u"P2"_s);
    }

    // A delivery note collects orders: each adds to what is there, and the batches are enough for all of them. What
    // their heads say goes with their lines.
    void severalOrdersInOneNote()
    {
        threeLines(u"120"_s);
        QStringList orders{ threeLines(u"210"_s), threeLines(u"210"_s) };
        run(u"update jxddhz set beizhu = '急', thfs = '自提' where djbh = :first"_s, { { u"first"_s, orders[0] } });
        KeyedDocument note(session, u"212"_s);
        for (const QString &order : orders + orders) { // of one that is there already the batches are chosen anew
            note.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == order; };
            note.command(u"ftph_PC_XSF"_s);
            note.type(u"thfs"_s, u"托运"_s);
        }
        QCOMPARE(note.clerk.said.join(u' ').count(u"此单据已经提取"_s), 2);
        QCOMPARE(note.document.text(u"beizhu") + note.document.text(u"thfs"), u"急托运"_s);
        KeyedDocument changed(session, u"212"_s);
        for (const QString &order : orders) {
            run(u"update jxddhz set ywy = djbh where djbh = :order"_s, { { u"order"_s, order } });
            changed.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == order; };
            changed.command(u"ftph_PC_XSF"_s);
        }
        const auto removeLine = [&] {
            changed.document.lines().first();
            changed.document.lines().remove();
        };
        const auto said = [&] { return changed.document.text(u"ywy") + changed.document.text(u"beizhu"); };
        QCOMPARE(said(), orders[0] + u"急"_s);
        while (changed.document.lines().textAt(0, u"xgdjbh") == orders[0])
            removeLine();
        QCOMPARE(said(), orders[1]);
        while (!changed.document.lines().isEmpty())
            removeLine();
        QCOMPARE(said() + changed.document.text(u"dwbh"), session.user().name);
        changed.document.discard();
        const Values saved{ { u"number"_s, note.save() } };
        QCOMPARE(one(u"select string_agg(xgdjbh || trim_scale(shl), ' ' order by xgdjbh) from "
                     "(select xgdjbh, sum(shl) as shl from jxdjmx where djbh = :number group by 1) s"_s,
                     saved),
            orders[0] + u"12 "_s + orders[1] + u"12"_s);
    }

    // Lines that the database brings with their batches end a reversal as any others do.
    void orderedInsteadOfReversed()
    {
        KeyedDocument sale(session, u"220"_s);
        threeLines(u"120"_s);
        const QString posted = threeLines(u"220"_s), ordered = threeLines(u"210"_s);
        sale.command(u"jxdjchongh"_s);
        QCOMPARE(sale.document.reversed, posted);
        sale.command(u"ftph_PC_XSF"_s);
        QCOMPARE(sale.document.lines().text(u"xgdjbh"), ordered);
        sale.lines.mark(u"合格"_s, true);
        QVERIFY(sale.save() > posted);
        QCOMPARE(one(u"select is_chonghong from cwk where djbh = :posted"_s, { { u"posted"_s, posted } }), u"否"_s);
        checkBooks();

        KeyedDocument correction(session, u"217"_s); // nor do lines that are added otherwise
        correction.document.reversed = posted;
        correction.command(u"dj_select_TJ_XSA"_s);
        QCOMPARE(correction.document.reversed, QString());
    }

    // What is taken back was another partner's, whatever the head says by now.
    void reversedForAnother()
    {
        KeyedDocument first(session, u"120"_s);
        fill(first);
        first.save();
        KeyedDocument back(session, u"120"_s);
        back.command(u"jxdjchongh"_s);
        back.type(u"danwbh"_s, u"01010002"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, back.save());
        back.type(u"danwbh"_s, u"01010001"_s);
        back.save();
        checkBooks();
    }

    // Goods go where the head says at the save, and never to another branch's location of the same name.
    void places()
    {
        run(u"insert into huoweizl (hw, hwbh, huowname, fdbs) values ('HWI00000000', 'W02', '常温库', 'W02')"_s);
        KeyedDocument receipt(session, u"120"_s);
        fill(receipt);
        const Values bought{ { u"number"_s, receipt.save() } };
        QCOMPARE(one(u"select hw from ywmxk where djbh = :number"_s, bought), u"HWI00000002"_s);

        KeyedDocument pulled(session, u"112"_s); // the place is known after the lines, and then another one
        pulled.type(u"danwbh"_s, u"01010001"_s);
        pulled.type(u"huowname"_s, u"常温库"_s);
        pulled.document.lines().append();
        pulled.document.lines().set(u"hw", QString());
        pulled.typeCell(u"spbh"_s, u"01010001"_s);
        pulled.document.lines().set(u"shl", 1);
        pulled.document.lines().post();
        pulled.type(u"huowname"_s, u"营业大厅"_s);
        QCOMPARE(pulled.document.lines().text(u"huowname"), u"营业大厅"_s);
        pulled.type(u"huowname"_s, u"阴凉柜"_s);
        QCOMPARE(pulled.document.lines().text(u"huowname"), u"阴凉柜"_s);
        pulled.document.discard();

        KeyedDocument move(session, u"314"_s);
        move.type(u"dchwname"_s, u"常温库"_s);
        move.type(u"drhwname"_s, u"营业大厅"_s);
        move.document.lines().append();
        move.typeCell(u"spbh"_s, u"01010001"_s);
        move.typeCell(u"shl"_s, u"2"_s);
        move.document.lines().post();
        move.type(u"drhwname"_s, u"阴凉柜"_s);
        const Values moved{ { u"number"_s, move.save() } };
        QCOMPARE(one(u"select string_agg(hw || rkshl, ' ' order by plh) from splsk where djbh = :number"_s, moved),
            u"HWI00000002-2.00 HWI00000003"_s + u"2.00"_s);
        checkBooks();
    }

    // A store asks another one for goods; nobody has to enter it as a partner first, or to know its stock.
    void requested()
    {
        run(u"insert into Chain_Info_FenDian (fdID, fdbs, fdmch) values ('FD3', 'W03', '城西店')"_s);
        KeyedDocument request(session, u"410"_s);
        request.type(u"to_fdmch"_s, u"城西"_s);
        request.document.lines().append();
        request.typeCell(u"spbh"_s, u"01020001"_s);
        request.typeCell(u"shl"_s, u"3"_s);
        const Values number{ { u"number"_s, request.save() } };
        QCOMPARE(one(u"select to_fdmch from SmartPleaseGoodsMaster where djbh = :number"_s, number), u"城西店"_s);
    }

    // What a till is selling stays as it was prescribed.
    void prescriptionAtATill()
    {
        KeyedDocument written(session, u"812"_s), changed(session, u"812"_s);
        for (const QString &box : { u"yshname"_s, u"gouyr"_s, u"lchzhd"_s })
            written.document.head().set(box, u"样品"_s);
        written.document.lines().append();
        written.typeCell(u"spbh"_s, u"01010001"_s);
        written.typeCell(u"shl"_s, u"2"_s);
        // A pharmacist with a licence has checked it, and nobody else signs for her.
        QVERIFY_THROWS_EXCEPTION(Refused, written.type(u"zhyysh"_s, u"尹小满"_s));
        QCOMPARE(refusalOf(written), u"审方药师不能为空"_s);
        written.type(u"zhyysh"_s, u"spy"_s);
        QCOMPARE(written.document.text(u"zhyysh"_s), u"沈佩云"_s);
        written.document.head().set(u"gouyr_age", u"13800000000"_s); // her telephone
        QVERIFY(refusalOf(written).contains(u"年龄"));
        written.document.head().set(u"gouyr_age", u"8个月"_s);
        const Values number{ { u"number"_s, written.save() } };
        changed.command(u"kpdanjuxg"_s);
        changed.typeCell(u"shl"_s, u"3"_s);
        run(u"insert into tmp_pos_mast (lshh, sktid, chfdjbh, rq) values ('L1', '01', :number, to_char(current_date, 'yyyy-mm-dd'))"_s,
            number);
        QVERIFY2(refusalOf(changed).contains(u"正在款台 01上销售"_s), qPrintable(refusalOf(changed)));
        run(u"delete from tmp_pos_mast"_s);
        QCOMPARE(changed.save(), number.value(u"number").toString());

        KeyedDocument late(session, u"812"_s);
        late.command(u"kpdanjuxg"_s);
        for (const QString &meanwhile :
            { u"update GSP_ChuFang_hz set is_zx = '是'"_s, u"delete from tmp_dj_baohu"_s }) {
            run(meanwhile);
            const QString refusal = refusalOf(late);
            QVERIFY2(
                refusal.contains(u"退出后重新"_s) && !refusal.contains(u"草稿"_s), qPrintable(refusal)); // it has none
        }
        late.document.discard();
    }

    // Two buyers see the same goods on the list of what has to be ordered.
    void orderedByTwo()
    {
        run(u"select quote_goods('Q1', spid, 5, '', dwmch) from spkfk, mchk where spbh = '01020001' and danwbh = '01010001'"_s);
        KeyedDocument first(session, u"110"_s), second(session, u"110"_s);
        first.command(u"quoted_goods"_s);
        second.command(u"quoted_goods"_s);
        QCOMPARE(second.document.lines().number(u"shl"), 5.0);
        const QString number = first.save();
        QVERIFY2(refusalOf(second).contains(number), qPrintable(refusalOf(second)));
        second.document.discard();
    }

    // A store with a database of its own is sent its goods once, also when one delivery takes several of its requests.
    // What another store has asked for doesn't travel with them.
    void requestedFromElsewhere()
    {
        run(u"insert into Chain_Info_FenDian (fdID, fdbs, fdmch) values ('FD4', 'W04', '城北店'), ('FD5', 'W05', '城南店')"_s);
        run(uR"(insert into rec_ftphhz (djbh, fdbs, khbhdj, yitiqu, is_zx)
                select 'MQHW0' || n, 'W0' || left(n, 1), :level, '否', '否' from unnest('{400001, 400002, 500001}'::text[]) n)"_s,
            { { u"level"_s, session.user().level } });
        run(u"insert into rec_ftphmx (djbh, dj_sn, spid, shl, RowGuid) "
            "select djbh, 1, spid, 2, 'ASKED' || djbh from spkfk, rec_ftphhz where spbh = '01020001' and djbh like 'MQHW0%'"_s);
        const auto take = [](KeyedDocument &delivery, const QString &request) {
            delivery.clerk.suits = [=](const Rows::Row &row) { return row.text(u"djbh") == request; };
            delivery.command(u"bh_tiqudj"_s);
            delivery.clerk.suits = {};
            delivery.document.lines().eachRow([&] { delivery.typeCell(u"pihao"_s, QString()); });
            delivery.document.lines().settle();
            delivery.lines.mark(u"合格"_s, true);
        };
        KeyedDocument mine(session, u"420"_s), hers(session, u"420"_s);
        take(hers, u"MQHW0400001"_s);
        take(mine, u"MQHW0400001"_s);
        take(mine, u"MQHW0400002"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, take(mine, u"MQHW0500001"_s));
        QCOMPARE(mine.document.text(u"bhdjbh"), u"MQHW0400001、MQHW0400002"_s);
        KeyedDocument part(session, u"420"_s);
        take(part, u"MQHW0400001"_s);
        take(part, u"MQHW0400002"_s);
        part.document.lines().last();
        part.document.lines().remove();
        QCOMPARE(part.document.text(u"bhdjbh"), u"MQHW0400001"_s);
        part.document.discard();
        const Values sent{ { u"number"_s, mine.save() } };
        QCOMPARE(one(u"select string_agg(xgRowGuid, ' ' order by dj_sn) from ywmxk where djbh = :number"_s, sent),
            u"ASKEDMQHW0400001 ASKEDMQHW0400002"_s);
        QVERIFY2(refusalOf(hers).contains(u"MQHW0400001 已被别人提取"_s), qPrintable(refusalOf(hers)));
        hers.document.discard();
        QCOMPARE(one(u"select string_agg(yitiqu, '' order by djbh) from rec_ftphhz where djbh like 'MQHW0%'"_s),
            u"是是否"_s);
        checkBooks();
    }

    // What a lost window has left comes back, each document by itself with its head; the lines of a stored one don't.
    void leftOverLines()
    {
        {
            KeyedDocument lost(session, u"120"_s), other(session, u"120"_s);
            fill(lost);
            run(u"insert into S_PictureLibrary_File (ObjectID, CertificateName) values (:guid, '随货同行单')"_s,
                { { u"guid"_s, lost.document.guid() } });
            fill(other, u"7"_s);
            other.type(u"danwbh"_s, u"01010002"_s);
        }
        KeyedDocument(session, u"120"_s); // lost again before anything is typed
        {
            KeyedDocument other(session, u"120"_s), found(session, u"120"_s);
            QCOMPARE(other.document.text(u"danwbh") + other.document.lines().text(u"shl"), u"010100027"_s);
            other.document.discard();
            QCOMPARE(found.document.lines().count(), 1);
            found.document.lines().append();
            QCOMPARE(found.document.lines().integer(u"dj_sn"), 2);
            found.document.lines().cancel();
            const QString number = SaveRoute(found.document, found.clerk).save();
            QCOMPARE(one(u"select ObjectID from S_PictureLibrary_File where CertificateName = '随货同行单'"_s), number);
        }
        KeyedDocument next(session, u"120"_s);
        QCOMPARE(next.document.lines().count(), 0);
    }

    // What 界面控制 in 系统设置 says of this computer.
    void whatALineMayLack_data()
    {
        QTest::addColumn<QString>("setting");
        QTest::addColumn<QString>("column");
        QTest::newRow("batch") << u"是否拦截批号"_s << u"pihao"_s;
        QTest::newRow("production date") << u"是否拦截生产日期"_s << u"baozhiqi"_s;
        QTest::newRow("expiry date") << u"是否拦截有效期"_s << u"sxrq"_s;
    }

    void whatALineMayLack()
    {
        QFETCH(QString, setting);
        QFETCH(QString, column);
        run(u"update spkfk set pizhwh = '' where spbh = '01010001'"_s); // a medicine all the same
        KeyedDocument keyed(session, u"120"_s);
        fill(keyed);
        keyed.document.lines().set(column, QString());
        keyed.document.lines().post();
        QVERIFY2(refusalOf(keyed).contains(u"不能为空，请检查"), qPrintable(refusalOf(keyed)));
        QCOMPARE(keyed.clerk.at, column);
        ini.set(u"界面控制"_s, setting, u"否"_s);
        const QString number = refusalOf(keyed);
        ini.set(u"界面控制"_s, setting, u"是"_s);
        QVERIFY2(number.startsWith(u"JHA"), qPrintable(number));
        checkBooks();
    }

    // What has no dates in stock can't get them from whoever sends it back.
    void sentBackWithoutDates()
    {
        const QString bought = one(uR"(
            select save('120', '{"dwbh": "DWI00000001", "hw": "HWI00000001", "username": "陆子安", "ywy": "陆子安", "bm": "采购部"}',
                (select jsonb_build_array(jsonb_build_object('spid', max(spid), 'shl', 2, 'hshj', 10, 'hw', 'HWI00000001',
                                                             'pihao', 'NODATE')) from spkfk where chflx = '非药品')))"_s);
        KeyedDocument back(session, u"121"_s);
        back.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == bought; };
        back.command(u"getydjth_TH_JHA"_s);
        back.clerk.answer = false;
        const QString number = refusalOf(back);
        QVERIFY2(number.startsWith(u"JHK"), qPrintable(number + back.clerk.said.join(u' ')));
    }
};

QTEST_GUILESS_MAIN(SavingTest)
#include "SavingTest.moc"
