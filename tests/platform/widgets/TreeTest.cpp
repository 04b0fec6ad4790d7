#include "platform/widgets/Tree.h"
#include "platform/widgets/Look.h"

#include <QApplication>
#include <QTest>

using namespace Qt::StringLiterals;

class TreeTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }
    void rowsInAnyOrder();
    void ticksFollowParentsAndChildren();

private:
    QList<TreeRow> m_rows{ { u"11"_s, u"1"_s, u"零售POS收款"_s, { { u"gnbh"_s, u"A1"_s } } },
        { u"1"_s, u"RootNode"_s, u"零售"_s }, { u"12"_s, u"1 "_s, u"零售划价"_s }, { u"2"_s, u"rootnode"_s, u"采购"_s },
        { u"21"_s, u"2"_s, u"采购订单"_s }, { u"9"_s, u"8"_s, u"孤儿"_s }, { u"91"_s, u"9"_s, u"孤儿之子"_s },
        { u"7"_s, u"7"_s, u"自己之子"_s } };
};

void TreeTest::rowsInAnyOrder()
{
    Tree tree(look::menuTreeRow);
    QCOMPARE(tree.fill(m_rows), QStringList({ u"9"_s, u"91"_s, u"7"_s }));
    QCOMPARE(tree.topLevelItemCount(), 2);
    tree.select(u"11"_s);
    QCOMPARE(tree.currentId(), u"11"_s);
    QVERIFY(tree.currentItem()->parent()->isExpanded());
    QCOMPARE(Tree::hidden(tree.currentItem()).value(u"GNBH").toString(), u"A1"_s);
    QCOMPARE(tree.fill(m_rows).size(), 3); // again: nothing left from before
    QCOMPARE(tree.topLevelItemCount(), 2);
}

void TreeTest::ticksFollowParentsAndChildren()
{
    Tree tree(look::classTreeRow);
    tree.setCheckable(true);
    tree.fill(m_rows);
    tree.expandAll();
    tree.show();
    tree.setChecked({ u"11"_s, u"21"_s });
    QCOMPARE(tree.idsWith(Qt::Checked), QStringList({ u"11"_s, u"2"_s, u"21"_s }));
    QCOMPARE(tree.idsWith(Qt::PartiallyChecked), QStringList({ u"1"_s }));
    tree.select(u"1"_s);
    QTest::keyClick(&tree, Qt::Key_Space);
    QCOMPARE(tree.idsWith(Qt::Unchecked), QStringList());
    tree.select(u"21"_s);
    QTest::keyClick(&tree, Qt::Key_Space);
    QCOMPARE(tree.idsWith(Qt::Unchecked), QStringList({ u"2"_s, u"21"_s }));
}

QTEST_MAIN(TreeTest)
#include "TreeTest.moc"
