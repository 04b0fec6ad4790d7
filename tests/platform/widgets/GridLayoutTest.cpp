#include "platform/widgets/GridLayout.h"

#include "tests/support/TestShop.h"

#include <QTest>

using namespace Qt::StringLiterals;

class GridLayoutTest : public QObject
{
    Q_OBJECT

private slots:
    void storesAndUpdates_data();
    void storesAndUpdates();
    void readsTheShopsLists();

private:
    TestShop m_shop;
};

void GridLayoutTest::storesAndUpdates_data()
{
    QTest::addColumn<LayoutTable>("table");
    QTest::addColumn<bool>("keepsEditable");
    QTest::addColumn<bool>("keepsColour");
    QTest::addColumn<bool>("keepsFooter");
    QTest::newRow("lists") << LayoutTable::lists() << true << true << true;
    QTest::newRow("lists being changed") << LayoutTable::listsBeingChanged() << true << true << false;
    QTest::newRow("master lists") << LayoutTable::masterLists() << false << false << false;
    QTest::newRow("schemes") << LayoutTable::schemes() << false << true << false;
    QTest::newRow("editable grids") << LayoutTable::editableGrids() << false << true << false;
}

void GridLayoutTest::storesAndUpdates()
{
    QFETCH(LayoutTable, table);
    const GridLayout layout(m_shop.database(), table);
    QVERIFY(layout.read(u"nothing"_s).isEmpty());

    QList<GridColumn> columns{ { .field = u"spmch"_s, .title = u"名称"_s, .width = 150 },
        { .field = u"shl"_s,
            .title = u"数量"_s,
            .width = 70,
            .editable = true,
            .colour = QColor(255, 250, 0),
            .footer = GridColumn::Footer::Sum },
        { .field = u"id"_s, .title = u"内码"_s, .visible = false } };
    layout.store(u"test"_s, columns);
    layout.store(u"test"_s, columns); // anew, not once more
    const QList<GridColumn> stored = layout.read(u"test"_s);
    QCOMPARE(stored.size(), 3);
    QCOMPARE(stored.at(0).title, u"名称"_s);
    QCOMPARE(stored.at(0).width, 150);
    QVERIFY(!stored.at(0).colour.isValid());
    QTEST(stored.at(1).editable, "keepsEditable");
    QTEST(stored.at(1).colour == columns.at(1).colour, "keepsColour");
    QTEST(stored.at(1).footer == GridColumn::Footer::Sum, "keepsFooter");
    QVERIFY(stored.at(1).visible && !stored.at(2).visible);

    columns.swapItemsAt(0, 1);
    columns[0].width = 88;
    columns[0].title = u"typed by nobody"_s;
    columns.append({ .field = u"unknown"_s });
    layout.update(u"test"_s, columns);
    const QList<GridColumn> updated = layout.read(u"test"_s);
    QCOMPARE(updated.size(), 3);
    QCOMPARE(updated.at(0).field, u"shl"_s);
    QCOMPARE(updated.at(0).width, 88);
    QCOMPARE(updated.at(0).title, u"数量"_s);
}

void GridLayoutTest::readsTheShopsLists()
{
    const QList<GridColumn> goods = GridLayout(m_shop.database(), LayoutTable::masterLists()).read(u"spkfk"_s);
    QVERIFY(goods.size() > 5);
    QCOMPARE(goods.first().title, u"商品编号"_s);
    QVERIFY(goods.first().visible && !goods.last().visible);
}

QTEST_GUILESS_MAIN(GridLayoutTest)
#include "GridLayoutTest.moc"
