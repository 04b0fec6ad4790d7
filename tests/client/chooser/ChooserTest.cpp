#include "client/chooser/Chooser.h"
#include "client/chooser/HeadsAndLines.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QLabel>
#include <QTest>

using namespace Qt::StringLiterals;

// Three documents with two, one and three lines.
class ChooserTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

    ChooserKind documents()
    {
        return { .title = u"单据"_s,
            .heads = rowsOf(session, u"select distinct djbh from doc order by djbh"_s),
            .lines = rowsOf(session, u"select * from doc where djbh = :djbh order by line"_s),
            .ticks = ChooserKind::Ticks::AllLines,
            .tickKey = u"line"_s };
    }
    QString value(const QString &sql) { return shop.database().run(sql).first().value(0).toString(); }

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        shop.database().run(u"create table doc (djbh text, line integer, what text not null default '', "
                            "hsje numeric default 10, primary key (djbh, line))"_s);
        shop.database().run(u"insert into doc values ('A', 1), ('A', 2), ('B', 1), ('C', 1), ('C', 2), ('C', 3)"_s);
    }

    // Quicker than the lines follow: nobody takes one document with the lines of another.
    void downAndEnterAtOnce()
    {
        const Answer list(u"单据"_s, u"Down, Return"_s);
        const std::optional<Chosen> chosen = choose(nullptr, session, documents());
        QVERIFY(chosen);
        QCOMPARE(chosen->head.value(u"djbh"), u"B"_s);
        QCOMPARE(chosen->lines.size(), 1);
        QCOMPARE(chosen->lines.first().value(u"djbh"), u"B"_s);
    }

    // What can't be taken loses no choice.
    void refused()
    {
        ChooserKind kind = documents();
        bool isAllowed = false;
        kind.take = [&](const Chosen &chosen) {
            if (!std::exchange(isAllowed, true))
                throw Refused(u"现在不行"_s);
            QCOMPARE(chosen.lines.size(), 2);
        };
        const Answer list(u"单据"_s, [] {
            press(u"Down, Down, Tab, Space"_s); // without the first line
            {
                const Answer no(u"现在不行"_s);
                press(u"Return"_s);
                QTest::qWait(150);
            }
            press(u"Return"_s);
            QTest::qWait(150);
        });
        const std::optional<Chosen> chosen = choose(nullptr, session, kind);
        QVERIFY(chosen);
        QCOMPARE(chosen->head.value(u"djbh"), u"C"_s);
    }

    // One document is looked up after the other; all that were ticked are taken, and only what is ticked.
    void collected()
    {
        ChooserKind kind = documents();
        kind.lines = {};
        kind.heads = rowsOf(session,
            u"select djbh, sum(hsje) as hsje from doc where :number in ('', djbh) group by djbh order by djbh"_s);
        kind.ticks = ChooserKind::Ticks::Heads;
        kind.fields = { { .name = u"number"_s, .caption = u"编号"_s } };
        const Answer list(u"单据"_s, [] {
            auto &content = dynamic_cast<Chooser &>(*QApplication::activeModalWidget()).content();
            for (const QString &number : { u"A"_s, u"B"_s, u"C"_s, u"B"_s }) {
                content.fields()->setText(u"number", number);
                content.read();
                content.heads().setFocus();
                press(u"Space"_s);
            }
            const auto labels = content.findChildren<QLabel *>();
            QVERIFY(std::ranges::any_of(labels, [](const QLabel *label) {
                return label->isVisible()
                    && label->text() == u"已选 2 行（其中 2 行现在没有列出），共 1 行，勾选金额 50.00";
            }));
            press(u"Return"_s);
        });
        const std::optional<Chosen> chosen = choose(nullptr, session, kind);
        QVERIFY(chosen);
        QStringList numbers;
        for (const Values &head : chosen->heads)
            numbers += head.value(u"djbh").toString();
        QCOMPARE(numbers, (QStringList{ u"A"_s, u"C"_s }));
    }

    // In a tab: what is typed goes to its own document, and a refused line lets nobody leave it.
    void typedInto()
    {
        ChooserKind kind = documents();
        kind.ticks = ChooserKind::Ticks::None;
        kind.lineColumns = { { .field = u"line"_s }, { .field = u"what"_s, .editable = true } };
        kind.typedInto = u"doc"_s;
        kind.beforeLine = [](Dataset &line) {
            if (line.text(u"what") == u"错")
                throw Refused(u"填写错误"_s);
        };
        HeadsAndLines window(session, kind);
        window.resize(900, 500);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        window.lines().setFocus();
        window.lines().setCurrentField(u"what"_s);
        type(u"好"_s);
        window.heads().dataset()->next();
        window.settle();
        QCOMPARE(value(u"select string_agg(djbh || line, ' ') from doc where what = '好'"_s), u"A1"_s);

        window.lines().dataset()->set(u"what", u"错"_s);
        window.heads().dataset()->next();
        {
            const Answer wrong(u"填写错误"_s);
            QTest::qWait(200); // the lines would follow now
        }
        QCOMPARE(window.heads().dataset()->text(u"djbh"), u"B"_s);
        QCOMPARE(window.lines().dataset()->text(u"what"), u"错"_s);
        {
            const Answer stays(u"没有保存，仍要退出吗？"_s);
            QVERIFY(!window.close());
        }
        window.lines().dataset()->cancel();
        QVERIFY(window.close());
    }
};

QTEST_MAIN(ChooserTest)
#include "ChooserTest.moc"
