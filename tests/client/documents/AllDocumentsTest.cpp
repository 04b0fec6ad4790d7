#include "client/chooser/HeadsAndLines.h"
#include "client/documents/DocumentForm.h"
#include "client/documents/Redisplay.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/client/documents/AnyDocument.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QFile>
#include <QLabel>

using namespace Qt::StringLiterals;

// Every type of document, keyed in as its definition says or taken from the one before, with the books behind it.
class AllDocumentsTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    AnyDocument any{ session };

    Rows run(const QString &sql, const Values &values = {}) { return shop.database().run(sql, values); }

    bool offers(const QString &type, const QString &command)
    {
        return !run(u"select from menutab where djlx = :type and functionname = :command"_s,
            { { u"type"_s, type }, { u"command"_s, command } })
                    .isEmpty();
    }

    void checkBooks()
    {
        const Rows broken = run(u"select * from broken()"_s);
        if (!broken.isEmpty())
            throw Refused(broken.first().text(u"rule") + broken.first().text(u"what"));
    }

    QString keyIn(const QString &type, const QString &source)
    {
        KeyedDocument keyed(session, type);
        any.fill(keyed, source);
        if (offers(type, u"savecaogao"_s)) {
            keyed.command(u"savecaogao"_s);
            keyed.command(u"restcaogao"_s);
            AnyDocument::fillHead(keyed); // signs again
        }
        return saved(keyed);
    }

    // With the books in order, and nothing left of the source.
    QString saved(KeyedDocument &keyed)
    {
        const bool takes
            = keyed.definition.prefix() != u"JHB" && keyed.definition.prefix() != u"XSB"; // but for a price
        const bool hasSource = takes && keyed.definition.hasLines() && keyed.document.lines().has(u"xgdjbh");
        const Values source{ { u"taken"_s, hasSource ? keyed.document.lines().text(u"xgdjbh") : QString() } };
        const QString number = keyed.save();
        checkBooks();
        const Rows open = run(u"select coalesce(sum(quantity), 0) as open from open_lines(:taken)"_s, source);
        if (number.first(3) != keyed.definition.prefix() || open.first().number(u"open") != 0)
            throw Refused(number + u" leaves "_s + open.first().text(u"open"));
        return number;
    }

    void change(const QString &type, const QString &number)
    {
        KeyedDocument keyed(session, type);
        keyed.command(u"kpdanjuxg"_s);
        QCOMPARE(keyed.document.replaced, number);
        AnyDocument::fillHead(keyed); // signs again
        QCOMPARE(saved(keyed), number);
    }

    void letPapersEnd(const QString &day) { run(u"update mchk set wtsyxq = :day"_s, { { u"day"_s, day } }); }

    void reverse(const QString &type, const QString &number)
    {
        TCaXun_recur_Frm first(session, number); // to be printed once more
        first.show();
        first.hide(); // behind another page
        KeyedDocument keyed(session, type);
        keyed.command(u"jxdjchongh"_s);
        QCOMPARE(keyed.document.reversed, number);
        const QString reversal = keyed.save();
        checkBooks();
        first.show();
        TCaXun_recur_Frm again(session, reversal);
        QCOMPARE(again.view().head().value(u"djbh").toString(), reversal);
        QVERIFY(again.findChild<QLabel *>(u"notes"_s)->text().startsWith(u"冲红 "_s + number));
        QVERIFY(first.findChild<QLabel *>(u"notes"_s)->text().contains(u"已冲红："_s + reversal));
        QCOMPARE(first.view().lines().count(), again.view().lines().count());
        QCOMPARE(first.view().head().value(u"dj_chonghong").toString(), u"否"_s); // its paper is what it was
        QCOMPARE(run(u"select dj_chonghong from cwk where djbh = :number"_s, { { u"number"_s, number } })
                     .first()
                     .text(u"dj_chonghong"),
            u"是"_s);
    }

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        User user;
        user.id = run(u"select ZhyID from S_Info_ZhiYuan where ZhyName = '陆子安'"_s).first().text(u"ZhyID");
        user.name = u"陆子安"_s;
        user.level = u"总部"_s;
        user.department = u"采购部"_s;
        session.setUser(user);
        run(u"insert into S_JueSe_UserList (jsID, ZhyID) values ('JSI00000001', :user)"_s, // managers may give points
            { { u"user"_s, user.id } });

        any.addPartners();
        shop.loadInvariants();
    }

    // With an empty shop each entry of 提取单据 says so, in words that are true.
    void nothingToTake()
    {
        struct Seeker : TestClerk
        {
            explicit Seeker(Session &session)
                : session(session)
            {
            }
            bool choose(const ChooserKind &kind) override
            {
                HeadsAndLines list(session, kind);
                said += !list.heads().dataset()->isEmpty() ? kind.title : kind.none.isEmpty() ? kind.empty : kind.none;
                return false;
            }
            Session &session;
        };
        const QStringList known{ u"没有单子可以选择！"_s, u"没有符合条件的记录"_s, u"报货清单里没有未订货的商品！"_s };
        QStringList wrong;
        const Rows entries = run(uR"(
            select e.djlx, e.lctitle, e.functionname from menutab e join menutab m on m.djlx = e.djlx and m.lx = e.lx
            where m.lctitle like '提取单据%' and e.menubh like m.menubh || '_' and e.lctitle !~ '追溯平台|云下载'
            order by 1, 2)"_s);
        QVERIFY(!entries.isEmpty());
        for (const Rows::Row entry : entries) {
            any.goWhereItIsMade(entry.text(u"djlx"));
            const Definition definition(session, entry.text(u"djlx"));
            OpenDocument document(session, definition);
            document.beginFirst();
            Seeker clerk(session);
            try {
                runDocumentCommand(entry.text(u"functionname"), document, clerk);
            } catch (const Refused &refused) {
                clerk.said += refused.text;
            }
            document.discard();
            if (clerk.said.size() != 1 || !known.contains(clerk.said.first()))
                wrong += definition.title() + entry.text(u"lctitle") + clerk.said.join(u' ');
        }
        any.goHome();
        QVERIFY2(wrong.isEmpty(), qPrintable(wrong.join(u'\n')));
    }

    // Nothing of the last document stands in the next one, of whatever type.
    void beginsAnew()
    {
        static const QStringList own{ u"guid"_s, u"ontime"_s };
        QStringList kept;
        for (const AnyDocument::Road &road : AnyDocument::roads()) {
            const Definition definition(session, road.type);
            OpenDocument document(session, definition);
            document.beginFirst();
            const Values first = document.head().values();
            for (const Values::Value &box : first)
                document.head().set(box.name, u"1"_s);
            document.discard();
            document.beginNext();
            for (const Values::Value &box : first)
                if (!own.contains(box.name.toLower()) && document.text(box.name) != box.value.toString())
                    kept += definition.title() + u' ' + box.name;
            document.discard();
        }
        QVERIFY2(kept.isEmpty(), qPrintable(kept.join(u'\n')));
    }

    // A list that the shop has made for itself says how its documents are deleted: for all of them, or each for itself.
    void deletedAsTheListSays()
    {
        struct Remover : TestClerk
        {
            bool choose(const ChooserKind &kind) override
            {
                for (const Rows heads = kind.heads({}); const Rows::Row head : heads)
                    kind.removal.also(head.values());
                return true;
            }
        };
        shop.database().runScript(R"(
            create table gone (how text);
            insert into djselefa (fangabh, fangamch, sql_text, delete_sql) values
                ('OWN', '自建', 'select ''D1'' as djbh', 'insert into gone values ( :djbh )->>insert into gone values ( :djbs || :djlx )'),
                ('EACH', '自建', 'select ''D2'' as djbh, ''insert into gone values ( :djbh || :djlx )'' as delete_sql', '');)");
        const Definition definition(session, u"220"_s);
        OpenDocument document(session, definition);
        document.beginFirst();
        Remover clerk;
        runDocumentCommand(u"dj_tiqu_OWN"_s, document, clerk);
        runDocumentCommand(u"ftph_EACH"_s, document, clerk);
        document.discard();
        QCOMPARE(run(u"select string_agg(how, ' ' order by how) as how from gone"_s).first().text(u"how"),
            u"D1 D2220 XSA220"_s);
        run(u"delete from djselefa where fangamch = '自建'"_s);
    }

    // Whatever takes the place of a document that is being changed has nothing of it: neither its number nor its
    // papers. Somebody else can change it at once.
    void anotherInItsPlace_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("box");
        QTest::newRow("order") << u"110"_s << u"beizhu"_s;
        QTest::newRow("registration") << u"600"_s << u"dwmch"_s;
    }
    void anotherInItsPlace()
    {
        QFETCH(QString, type);
        QFETCH(QString, box);
        const auto keyIn = [&](KeyedDocument &keyed, const QString &text) {
            keyed.type(box, text);
            any.fill(keyed, {});
        };
        const auto scansOf = [this](const QString &document) {
            return run(
                u"select from S_PictureLibrary_File where ObjectID = :document"_s, { { u"document"_s, document } })
                .count();
        };
        KeyedDocument saved(session, type), other(session, type), begun(session, type), open(session, type);
        keyIn(saved, u"甲"_s);
        keyIn(other, u"乙"_s);
        keyIn(begun, u"丙"_s);
        const QString number = saved.save(), otherNumber = other.save();
        begun.command(u"savecaogao"_s);
        begun.document.discard();

        open.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == number; };
        open.command(u"kpdanjuxg"_s);
        open.clerk.suits = {};
        open.command(u"restcaogao"_s);
        QCOMPARE(open.document.text(box) + open.document.text(u"djbh"), u"丙"_s + open.document.newNumber());
        run(u"insert into S_PictureLibrary_File (ObjectID, PictureName) values (:guid, 'scan.pdf')"_s,
            { { u"guid"_s, open.document.guid() } });
        open.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == otherNumber; };
        open.command(u"kpdanjuxg"_s);
        saved.document.beginNext();
        saved.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == number; };
        saved.command(u"kpdanjuxg"_s);
        QCOMPARE(saved.document.text(box), u"甲"_s);
        saved.document.discard();
        AnyDocument::fillHead(open);
        QCOMPARE(open.save(), otherNumber);
        QCOMPARE(scansOf(otherNumber), 0);

        open.document.beginNext();
        open.command(u"kpdanjuxg"_s);
        open.clerk.suits = {};
        open.command(u"restcaogao"_s);
        AnyDocument::fillHead(open);
        const QString third = open.save();
        QVERIFY2(third != number && third != otherNumber, qPrintable(third));
        for (const QString &each : { number, otherNumber, third })
            shop.database().call(u"delete_document"_s, { { u"djbh"_s, each } });
    }

    void keyedInAndSaved_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("source");
        QStringList types;
        for (const auto &[type, source] : AnyDocument::roads()) {
            QTest::addRow("%s %s", qPrintable(type), qPrintable(source)) << type << source;
            types += type;
        }
        const Rows forgotten
            = run(u"select djlx from djsavetb where lx = 'P' and djlx <> all (string_to_array(:types, ' '))"_s,
                { { u"types"_s, types.join(u' ') } });
        QVERIFY2(forgotten.isEmpty(), qPrintable(forgotten.first().text(u"djlx")));
    }
    void keyedInAndSaved()
    {
        QFETCH(QString, type);
        QFETCH(QString, source);
        any.goWhereItIsMade(type);
        const QString past = u"2020-01-01"_s; // the partner's papers stop new business only
        const QString until = u"113 117 121 122 123 213 217 221 222 223"_s.contains(type) ? past : QString();
        letPapersEnd(until);
        try {
            Tdj_design_frm window(session, type);
            window.resize(1170, 620);
            window.show();
            picture(&window, type);
            QString number = keyIn(type, source);
            if (offers(type, u"jxdjchongh"_s)) {
                letPapersEnd(past);
                reverse(type, number);
                letPapersEnd(until);
                number = keyIn(type, source); // what it had taken is open again
            }
            if (offers(type, u"kpdanjuxg"_s)) {
                change(type, number);
                if (!source.isEmpty()) {
                    shop.database().call(u"delete_document"_s, { { u"djbh"_s, number } });
                    number = keyIn(type, source); // what it had taken is open again
                }
            }
            TCaXun_recur_Frm again(session, number);
            QCOMPARE(again.view().definition().type(), type);
            QCOMPARE(again.view().lines().isEmpty(), !again.view().definition().hasLines());
            again.resize(1170, 620);
            again.show();
            picture(&again, type + u"-again"_s);
        } catch (const Refused &refused) {
            QFAIL(qPrintable(refused.text));
        } catch (const DatabaseFault &fault) {
            QFAIL(qPrintable(fault.text + fault.details));
        }
    }
};

QTEST_MAIN(AllDocumentsTest)
#include "AllDocumentsTest.moc"
