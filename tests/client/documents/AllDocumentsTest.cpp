#include "client/documents/DocumentForm.h"
#include "client/documents/Pull.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/client/documents/KeyedDocument.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QFile>

using namespace Qt::StringLiterals;

// Every type of document, keyed in as its definition says or taken from the one before, with the books behind it.
class AllDocumentsTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    QHash<QString, QString> saved; // the last number of a type

    Rows run(const QString &sql, const Values &values = {}) { return shop.database().run(sql, values); }

    // What people would type where there is no list.
    static QString sample(const Rows::Row &field)
    {
        static const QHash<QString, QString> texts{ { u"pihao"_s, u"P2612"_s }, { u"baozhiqi"_s, u"260101"_s },
            { u"sxrq"_s, u"203012"_s }, { u"nchbdj"_s, u"7"_s }, { u"nhshj"_s, u"12"_s } };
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
            hook.isEmpty() || hook.startsWith(u"get") ? keyed.type(name, sample(box)) : keyed.head.EdtDblClick(name);
        }
    }

    // What is still empty in the current line.
    void fillLine(KeyedDocument &keyed)
    {
        Dataset &lines = keyed.document.lines();
        for (const Rows::Row column : keyed.definition.lines()) {
            const QString name = column.text(u"fieldname"), hook = column.text(u"onexitfunc");
            const bool isEmpty = lines.text(name).isEmpty() || lines.text(name) == u"0";
            if (column.text(u"canedit") == u"Y" && isEmpty && name != u"jshshl")
                keyed.typeCell(name, hook.isEmpty() || hook.startsWith(u"get") ? sample(column) : QString());
        }
        lines.post();
    }

    // All lines of a saved document, as those that pull it will do.
    void takeSource(KeyedDocument &keyed, const QString &type)
    {
        const Values key{ { u"djbh"_s, saved.value(type) } };
        const Rows source
            = run(u"select rv_hz_sql, rv_mx_sql from djlxfa where djlx = :type"_s, { { u"type"_s, type } });
        const Rows head = run(source.first().text(u"rv_hz_sql"), key);
        copyHead(keyed.document, head.first().values());
        fillHead(keyed);
        Dataset &lines = keyed.document.lines();
        for (const Rows::Row line : run(source.first().text(u"rv_mx_sql"), key)) {
            lines.append();
            copyLine(lines, line.values());
            lines.set({ { u"xgdjbh"_s, saved.value(type) }, { u"recnum"_s, line.value(u"dj_sn") } });
            fillLine(keyed);
        }
        if (lines.has(u"gsp_check"))
            keyed.lines.mark(u"合格"_s, true);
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

        // Another shop of the chain, with goods, and somebody to exchange goods with.
        run(u"insert into Chain_Info_FenDian (fdID, fdbs, fdmch, zjm) values ('FD2', 'W02', '城东店', 'cdd')"_s);
        run(u"insert into mchk (dwbh, danwbh, dwmch, businessscope, OperationMode) "
            "select 'DWI99990001', '9901', '城东店', string_agg(distinct businessscope, '&'), '零售' from spkfk"_s);
        run(u"insert into mchk (dwbh, danwbh, dwmch, businessscope, OperationMode) "
            "select 'DWI99990002', '9902', fdmch, m.businessscope, '零售' from Chain_Info_FenDian, mchk m "
            "where IsNo_BenDian = '是' and m.dwbh = 'DWI99990001'"_s);
        run(u"update huoweizl set fdbs = 'W02' where huowname = '器械专柜'"_s);
        run(u"insert into lsdtxb (duifbsh, duifbh, duifname) values ('L1', '1', '院内药房')"_s);

        QFile invariants(QStringLiteral(DATABASE_SCRIPTS) + u"/../tests/database/posting/invariants.sql"_s);
        QVERIFY(invariants.open(QIODevice::ReadOnly));
        shop.database().runScript(invariants.readAll());
    }

    void keyedInAndSaved_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("source");
        const QString roads = u"100 110<100 111<110 112<111 120<112 121<120 122<121 123<122 113 117 130 "
                              "210 212<210 220<212 228 213 217 221<220 222<221 223<222 314 351 352<351 353 354<353 "
                              "315 316 317 323 330 410 420 421<420 422<421 430 431<430 432<431 433<432 "
                              "600 602 610 611 603 616 617 618 620 621 622 812 888 889"_s;
        for (const QString &road : roads.split(u' '))
            QTest::addRow("%s", qPrintable(road)) << road.section(u'<', 0, 0) << road.section(u'<', 1);
        const Rows forgotten = run(uR"(
            select djlx from djsavetb where lx = 'P' and djlx <> all (regexp_split_to_array(:roads, '[ <]')))"_s,
            { { u"roads"_s, roads } });
        QVERIFY2(forgotten.isEmpty(), qPrintable(forgotten.first().text(u"djlx")));
    }
    void keyedInAndSaved()
    {
        QFETCH(QString, type);
        QFETCH(QString, source);
        try {
            const bool isApproval = type.startsWith(u'6');
            const DocumentOptions options{ .boxes = isApproval ? u"BCLS"_s : u"BCL"_s };
            Tdj_design_frm window(session, type, options);
            window.resize(1170, 620);
            window.show();
            picture(&window, type);
            KeyedDocument keyed(session, type, options);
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
            const QString number = keyed.save();
            QCOMPARE(number.first(3), keyed.definition.prefix());
            saved.insert(type, number);
            const Rows broken = run(u"select * from broken()"_s);
            QVERIFY2(broken.isEmpty(), qPrintable(broken.first().text(u"rule") + broken.first().text(u"what")));
            if (!source.isEmpty())
                QCOMPARE(openOf(source), u"0"_s);
        } catch (const Refused &refused) {
            QFAIL(qPrintable(refused.text));
        } catch (const DatabaseFault &fault) {
            QFAIL(qPrintable(fault.text + fault.details));
        }
    }

    // How much of the last document of that type nobody has taken yet.
    QString openOf(const QString &type)
    {
        return run(u"select coalesce(sum(quantity), 0) as open from open_lines(:number)"_s,
            { { u"number"_s, saved.value(type) } })
            .first()
            .text(u"open");
    }
};

QTEST_MAIN(AllDocumentsTest)
#include "AllDocumentsTest.moc"
