#include "client/basedata/classes/ClassOrder.h"

#include <QTest>

using namespace Qt::StringLiterals;

class ClassOrderTest : public QObject
{
    Q_OBJECT

    // "a a:b c" is a, b below a, and c.
    static QList<ClassPlace> places(const QString &text)
    {
        QList<ClassPlace> places;
        for (const QString &each : text.split(u' '))
            places += { each.section(u':', -1), each.contains(u':') ? each.section(u':', 0, 0) : u"RootNode"_s };
        return places;
    }

private slots:
    void aClassGoesOneRowUpOrDown_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("moved");
        QTest::addColumn<bool>("up");
        QTest::addColumn<QString>("after");
        QTest::newRow("up, with all below it") << u"a b b:c"_s << u"b"_s << true << u"b b:c a"_s;
        QTest::newRow("up, out of its parent") << u"a a:b a:c"_s << u"b"_s << true << u"b a a:c"_s;
        QTest::newRow("up, into the branch above") << u"a a:b a:c d"_s << u"d"_s << true << u"a a:b a:d a:c"_s;
        QTest::newRow("up, first") << u"a b"_s << u"a"_s << true << u"a b"_s;
        QTest::newRow("down, past its own") << u"a a:b c d"_s << u"a"_s << false << u"c a a:b d"_s;
        QTest::newRow("down, to the end") << u"a b"_s << u"a"_s << false << u"b a"_s;
        QTest::newRow("down, into the branch below") << u"a b b:c"_s << u"a"_s << false << u"b b:a b:c"_s;
        QTest::newRow("down, out of its parent") << u"a a:b c"_s << u"b"_s << false << u"a c b"_s;
        QTest::newRow("down, last") << u"a b b:c"_s << u"b"_s << false << u"a b b:c"_s;
        QTest::newRow("down, never below itself") << u"a a:b b:c b:d e"_s << u"a"_s << false << u"a a:b b:c b:d e"_s;
    }
    void aClassGoesOneRowUpOrDown()
    {
        QFETCH(QString, before);
        QFETCH(QString, moved);
        QFETCH(bool, up);
        QFETCH(QString, after);
        QList<ClassPlace> order = places(before);
        QCOMPARE(MoveFlfaNode(order, moved, up), before != after);
        QCOMPARE(order, places(after));
    }
};

QTEST_APPLESS_MAIN(ClassOrderTest)
#include "ClassOrderTest.moc"
