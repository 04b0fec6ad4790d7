#include "client/documents/Redisplay.h"
#include "client/documents/commands/Commands.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/client/documents/AnyDocument.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QFile>
#include <QLabel>

using namespace Qt::StringLiterals;

// What a clerk sees of a delivery to another shop of the chain. The other shop answers as the test says.
class ChainTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

    QString value(const QString &sql, const Values &values = {})
    {
        return shop.database().run(sql, values).first().value(0).toString();
    }
    void answer(const QString &kind, const QString &fault = {})
    {
        shop.database().run(u"update Chain_Letters set answered = now(), fault = :fault where kind = :kind"_s,
            { { u"fault"_s, fault }, { u"kind"_s, kind } });
    }
    QString way(const QString &number)
    {
        TCaXun_recur_Frm document(session, number);
        document.resize(1170, 620);
        document.show();
        picture(&document, u"delivery"_s);
        const auto *const said = document.findChild<QLabel *>(u"notes"_s);
        return said->isVisible() ? said->text() : QString();
    }

    QString deliver(const QString &shop)
    {
        return value(uR"(
            select save('420', jsonb_build_object('to_fdbs', f.fdbs, 'to_fdmch', f.fdmch, 'ywy', '钟立业', 'bm', '仓储部'),
                        jsonb_build_array(jsonb_build_object('spid', spid, 'shl', 2, 'hw', hw)))
            from Chain_Info_FenDian f, batches_left
            where f.fdbs = :shop and shl > 9 and sxrq > '2028' order by GuidPiCi limit 1)"_s,
            { { u"shop"_s, shop } });
    }

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        registerDocumentCommands();
        User user;
        user.name = u"王丽华"_s;
        user.level = u"总部"_s;
        session.setUser(user);
        QFile documents(TestShop::checkout(u"tests/database/posting/documents.sql"_s));
        QVERIFY(documents.open(QFile::ReadOnly));
        shop.database().runScript(documents.readAll());
        shop.database().runScript(R"(
            set client_min_messages = error;
            insert into Chain_Info_FenDian (fdID, fdbs, fdmch) values ('FDIABC', 'ABC', '城东店'), ('FDINEW', 'NEW', '新店');
            insert into Chain_Lines values ('ABC');
            create publication to_abc for table Chain_Letters)");
    }

    void toAShopThatHasNotJoined()
    {
        const QString number = deliver(u"NEW"_s);
        QCOMPARE(way(number), u"“新店”还没有接入连锁，接入后自动送达"_s);
        QCOMPARE(value(u"select djbh from chain_warnings() where fdmch = '新店'"_s), number);
        shop.database().run(u"select red_reverse(:number)"_s, { { u"number"_s, number } });
    }

    void aDeliveryOnItsWay()
    {
        const QString number = deliver(u"ABC"_s);
        QVERIFY2(way(number).startsWith(u"还没有送到“城东店”"_s), qPrintable(way(number)));
        answer(u"document"_s, u"“城东店”没有这些商品的档案：感冒灵"_s);
        QVERIFY2(way(number).startsWith(u"没有收下：“城东店”没有"_s), qPrintable(way(number)));
        answer(u"document"_s);
        QVERIFY2(way(number).startsWith(u"已送到“城东店”"_s), qPrintable(way(number)));

        // It is taken back only when the other shop hasn't received it.
        const auto takeBack = [&] {
            KeyedDocument back(session, u"420"_s);
            try {
                back.command(u"jxdjchongh"_s);
                back.save();
                return QString();
            } catch (const Refused &refused) {
                back.document.discard();
                return refused.text;
            }
        };
        shop.database().runScript(R"(
            create function reply() returns trigger language plpgsql as $$
            begin
                new.answered := now();
                new.fault := case when exists (select from Chain_Letters where kind = 'recall') then '' else '已收货' end;
                return new;
            end $$;
            create trigger reply before insert on Chain_Letters for each row when (new.kind = 'recall') execute function reply())");
        QCOMPARE(takeBack(), u"已收货"_s);
        {
            // She may think better of it. Then the other shop can receive it.
            KeyedDocument back(session, u"420"_s);
            back.command(u"jxdjchongh"_s);
            QCOMPARE(value(u"select count(*) from recalls(:number)"_s, { { u"number"_s, number } }), u"2"_s);
            back.document.discard();
            QCOMPARE(value(u"select count(*) from recalls(:number)"_s, { { u"number"_s, number } }), u"0"_s);
        }
        QCOMPARE(takeBack(), QString());
        QCOMPARE(
            value(u"select sum(shl) from ywmxk where djbh = :number"_s, { { u"number"_s, number } }).toDouble(), 0.0);
    }

    // Another shop sends back what it may not sell: it doesn't get among the goods for sale here by a stroke of the
    // key.
    void badBoxesComeBack()
    {
        shop.database().runScript(uR"(
            create temp table boxes as select distinct on (spid) GuidPiCi, spid, hw from batches_left
            where state = '合格' and shl > 9 and sxrq > '2028' order by spid limit 2;
            update Store_pihao_pici set dangqzht = '召回' where GuidPiCi = (select min(GuidPiCi) from boxes))"_s
                                      .toUtf8());
        const QString sent = value(uR"(
            select save('431', jsonb_build_object('to_fdbs', own_branch(), 'ywy', '钟立业', 'bm', '仓储部'),
                        jsonb_agg(to_jsonb(b) || '{"shl": 2}' order by GuidPiCi)) from boxes b)"_s);
        KeyedDocument arrival(session, u"432"_s);
        arrival.type(u"huowname"_s, u"营业大厅"_s);
        arrival.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == sent; };
        arrival.command(u"dj_tiqu_TQ_MTB"_s);
        AnyDocument::fillHead(arrival);
        arrival.clerk.answer = false;
        arrival.lines.mark(u"合格"_s, true);
        const Dataset &lines = arrival.document.lines();
        QCOMPARE(lines.textAt(0, u"gsp_check") + lines.textAt(0, u"beizhu"), u"不合格召回"_s);
        QCOMPARE(lines.textAt(1, u"gsp_check") + lines.textAt(1, u"beizhu"), u"合格"_s);
        QCOMPARE(
            value(
                u"select string_agg(huowname, ' ' order by dj_sn) from jxdjmx join huoweizl using (hw) where djbh = :number"_s,
                { { u"number"_s, arrival.save() } }),
            u"不合格品区 营业大厅"_s);
    }
};

QTEST_MAIN(ChainTest)
#include "ChainTest.moc"
