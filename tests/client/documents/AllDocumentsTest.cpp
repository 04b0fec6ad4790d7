#include "client/documents/DocumentForm.h"
#include "client/documents/Redisplay.h"
#include "client/documents/Signatures.h"
#include "client/documents/commands/Commands.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/client/documents/KeyedDocument.h"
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
    const QString home = session.branch().id;

    Rows run(const QString &sql, const Values &values = {}) { return shop.database().run(sql, values); }

    // What people would type where there is no list.
    static QString sample(const Rows::Row &field)
    {
        static const QHash<QString, QString> texts{ { u"pihao"_s, u"P2612"_s }, { u"baozhiqi"_s, u"260101"_s },
            { u"sxrq"_s, u"203012"_s }, { u"nchbdj"_s, u"7"_s } };
        const bool isDate = field.text(u"ondblfunc") == u"getdate";
        return texts.value(field.text(u"fieldname"),
            isDate                                  ? u"2030-12-31"_s
                : field.text(u"fldtype") == u"字符" ? u"样品"_s
                                                    : u"2"_s);
    }

    void fillHead(KeyedDocument &keyed)
    {
        for (const Rows::Row box : keyed.definition.heads()) {
            const QString name = box.text(u"fieldname"), hook = box.text(u"onexitfunc");
            if (box.text(u"isnull") != u"Y" || !u"BL"_s.contains(box.text(u"lx"))
                || !keyed.document.text(name).isEmpty())
                continue;
            isSignature(box)                                ? keyed.head.wanted(name)
                : hook.isEmpty() || hook.startsWith(u"get") ? keyed.type(name, sample(box))
                                                            : keyed.head.wanted(name);
        }
    }

    // What is still empty in the current line, and another price.
    void fillLine(KeyedDocument &keyed)
    {
        Dataset &lines = keyed.document.lines();
        for (const Rows::Row column : keyed.definition.lines()) {
            const QString name = column.text(u"fieldname"), hook = column.text(u"onexitfunc");
            const bool isEmpty = lines.text(name).isEmpty() || lines.text(name) == u"0";
            const bool isNeither = name == u"jshshl" || (name == u"baoyshl" && lines.number(u"baosshl") != 0);
            if (column.text(u"canedit") == u"Y" && isEmpty && !isNeither)
                keyed.typeCell(name, hook.isEmpty() || hook.startsWith(u"get") ? sample(column) : QString());
        }
        if (lines.has(u"nhshj"))
            keyed.typeCell(u"nhshj"_s, QString::number(lines.number(u"yhshj") + 1));
        lines.post();
    }

    // By a command of its toolbar, with what the source doesn't know.
    void takeSource(KeyedDocument &keyed, const QString &command)
    {
        const QList<Command> toolbar = keyed.definition.commands();
        QVERIFY2(std::any_of(toolbar.begin(), toolbar.end(), [&](const Command &each) { return each.name == command; }),
            qPrintable(command));
        keyed.command(command);
        fillHead(keyed);
        if (!keyed.definition.hasLines())
            return;
        Dataset &lines = keyed.document.lines();
        QVERIFY(!lines.isEmpty());
        for (int line = 0; line < lines.count(); ++line) {
            lines.moveTo(line);
            fillLine(keyed);
        }
        if (lines.has(u"gsp_check"))
            keyed.lines.mark(u"合格"_s, true);
    }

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
        keyed.clerk.suits = [&](const Rows::Row &row) { // not from a place to itself
            return row.text(u"drhwname").isEmpty() || row.text(u"drhwname") != keyed.document.text(u"dchwname");
        };
        if (!source.isEmpty()) {
            takeSource(keyed, source);
        } else {
            fillHead(keyed);
            if (keyed.definition.hasLines()) {
                keyed.document.lines().append();
                fillLine(keyed);
            }
        }
        if (offers(type, u"savecaogao"_s)) {
            keyed.command(u"savecaogao"_s);
            keyed.command(u"restcaogao"_s);
            fillHead(keyed); // signs again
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
        fillHead(keyed); // signs again
        QCOMPARE(saved(keyed), number);
    }

    void reverse(const QString &type, const QString &number)
    {
        KeyedDocument keyed(session, type);
        keyed.command(u"jxdjchongh"_s);
        QCOMPARE(keyed.document.reversed, number);
        const QString reversal = keyed.save();
        checkBooks();
        TCaXun_recur_Frm both(session, number), again(session, reversal); // to be printed once more
        QCOMPARE(again.view().head().value(u"djbh").toString(), reversal);
        QVERIFY(again.findChild<QLabel *>(u"notes"_s)->text().startsWith(u"冲红 "_s + number));
        QCOMPARE(both.view().lines().count(), 2 * again.view().lines().count());
        QCOMPARE(run(u"select dj_chonghong from cwk where djbh = :number"_s, { { u"number"_s, number } })
                     .first()
                     .text(u"dj_chonghong"),
            u"是"_s);
    }

    void ownStore(const QString &fdbs)
    {
        shop.database().run(
            u"alter table Chain_Info_FenDian disable trigger keep_used_branch_marks"_s); // one database plays all
        run(u"update Chain_Info_FenDian set IsNo_BenDian = case fdbs when :fdbs then '是' else '否' end"_s,
            { { u"fdbs"_s, fdbs } });
    }
    // The client is that of another store, and hasn't heard that the ledger stays that of the home store.
    void workFor(const QString &fdbs, const QString &ledger)
    {
        ownStore(fdbs);
        session.look();
        run(u"alter table Chain_Info_FenDian disable trigger tell_clients"_s);
        ownStore(ledger);
        run(u"alter table Chain_Info_FenDian enable trigger tell_clients"_s);
    }

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        registerDocumentCommands();
        User user;
        user.id = run(u"select ZhyID from S_Info_ZhiYuan where ZhyName = '陆子安'"_s).first().text(u"ZhyID");
        user.name = u"陆子安"_s;
        user.level = u"总部"_s;
        user.department = u"采购部"_s;
        session.setUser(user);

        // Another shop of the chain, with goods, and somebody to exchange goods with.
        run(u"insert into Chain_Info_FenDian (fdID, fdbs, fdmch, zjm) values ('FD2', 'W02', '城东店', 'cdd')"_s);
        shop.database().runScript(R"(
            set session_replication_role = replica; -- nobody may give a place that is in use to another shop
            update huoweizl set fdbs = 'W02' where huowname = '器械专柜';
            reset session_replication_role;)");
        run(u"insert into lsdtxb (duifbsh, duifbh, duifname) values ('L1', '1', '院内药房')"_s);

        shop.loadInvariants();
    }

    void keyedInAndSaved_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("source");
        const QString roads
            = u"100 110<dj_tiqu_TQ_JHE 111<dj_tiqu_TQ_JHF 112<dj_tiqu_TQ_JHH 120<kpdanjuget 113<dj_select_TJ_JHA "
              "117<dj_select_TJ_JHA 121<getydjth_TH_JHA 122<kpdanjuget 123<kpdanjuget 130 "
              "210 212<dj_tiqu_TQ_XSF 220<kpdanjuget 210 220<ftph_PC_XSF 212 228<kpdanjuget 213<dj_select_TJ_XSA "
              "217<dj_select_TJ_XSA 221<getydjth_TH_XSA 222<kpdanjuget 223<kpdanjuget "
              "314 351 352<kpdanjuget 353 354<kpdanjuget 315 316<kpdanjuget 317 323 330 "
              "410 420<bh_tiqudj 421<dj_tiqu_TQ_MCB 422<kpdanjuget 410 420<ftph_PC_MQH "
              "421 422<kpdanjuget 430 431<kpdanjuget 432<dj_tiqu_TQ_MTB 433<kpdanjuget 432 433<kpdanjuget "
              "600 602<dj_select_QY_GPK 610<dj_select_QY_GPP 611<dj_select_QY_GPQ "
              "603 616<dj_select_YP_GAA 617<dj_select_YP_GAB 618<dj_select_YP_GAC "
              "620 621<dj_select_YP_GBF 622<dj_select_YP_GBC 316<dj_tiqu_TQ_GBC 812 888 889"_s;
        for (const QString &road : roads.split(u' '))
            QTest::addRow("%s", qPrintable(road)) << road.section(u'<', 0, 0) << road.section(u'<', 1);
        const Rows forgotten = run(uR"(
            select djlx from djsavetb where lx = 'P' and djlx <> all (regexp_split_to_array(:roads, '(<\S+)? ')))"_s,
            { { u"roads"_s, roads } });
        QVERIFY2(forgotten.isEmpty(), qPrintable(forgotten.first().text(u"djlx")));
    }
    void keyedInAndSaved()
    {
        QFETCH(QString, type);
        QFETCH(QString, source);
        const QString own = u"410 421 422 432 433"_s.contains(type) ? u"W02"_s : home;
        workFor(own, type == u"410" ? own : home);
        try {
            Tdj_design_frm window(session, type);
            window.resize(1170, 620);
            window.show();
            picture(&window, type);
            QString number = keyIn(type, source);
            if (offers(type, u"jxdjchongh"_s)) {
                reverse(type, number);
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
