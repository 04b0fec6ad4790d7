/*
 * Checks that inserting, removing, resizing and moving a column changes the titles, data and
 * totals together. Each test starts from the template parsed in init, calls one of the column
 * functions with a band and the left edge of a column, and compares the bands as short texts made
 * by cells. Positions are hundredths of a millimetre in the calls and whole millimetres in the
 * texts.
 */
#include "platform/reports/TableColumns.h"

#include <QTest>

using namespace Qt::StringLiterals;

// A table of three columns on a paper of 100 mm, with a label under the first two.
class TableColumnsTest : public QObject
{
    Q_OBJECT

    ReportTemplate design;

    // The cells of each band, from left to right: "0-30 a".
    QString cells(int band) const
    {
        // Sorted in a copy, because the order of the items in the design need not be that on the
        // paper, and the design must stay as it is.
        QList<ReportItem> items = design.bands.at(band).items;
        std::ranges::stable_sort(items, {}, [](const ReportItem &item) { return item.box.x(); });
        QStringList texts;
        for (const ReportItem &item : items)
            texts.append(
                u"%1-%2 %3"_s.arg(item.box.x() / 100).arg((item.box.x() + item.box.width()) / 100).arg(item.text));
        return texts.join(u'|');
    }

private slots:
    void init()
    {
        // The bands are numbered as they stand here: 0 page head, 1 titles, 2 data, 3 totals.
        // Without margins the table may be 10000 wide.
        design = ReportTemplate::parse(
            "report paper=100x100 margins=0,0,0,0\npagehead\ntext box=40,0,9,5 text=head\n"
            "titles\ntext box=0,0,20,6 text=A\ntext box=20,0,30,6 text=B\ntext box=50,0,20,6 text=C\n"
            "data\ntext box=0,0,20,6 text=[a]\ntext box=20,0,30,6 text=[b]\ntext box=50,0,20,6 text=[c]\n"
            "totals\ntext box=0,0,50,6 text=sum\ntext box=50,0,20,6 text=[s]");
    }

    // Runs after each test: the item in the page head is no part of the table and must not have
    // moved.
    void cleanup() { QCOMPARE(cells(0), u"40-49 head"_s); }

    void insertsBetweenOthers()
    {
        // The new edge at 20 lies inside the label under A and B, so that label grows from 50 to
        // 60 instead of being split.
        insertColumn(design, 2, 2000, { .name = u"x"_s, .title = u"X"_s }, 1000);
        QCOMPARE(cells(1), u"0-20 A|20-30 X|30-60 B|60-80 C"_s);
        QCOMPARE(cells(2), u"0-20 [a]|20-30 [x]|30-60 [b]|60-80 [c]"_s);
        QCOMPARE(cells(3), u"0-60 sum|60-80 [s]"_s);
    }

    void insertsAtTheEndAndFitsThePaper()
    {
        // 70 and 70 make 140 on a paper of 100, so all is scaled by 100/140: the edge at 50 comes
        // to 35.7, shown as 35.
        insertColumn(design, 1, 7000, { .name = u"x"_s }, 7000);
        QCOMPARE(cells(2), u"0-14 [a]|14-35 [b]|35-50 [c]|50-100 [x]"_s);
        QCOMPARE(cells(3), u"0-35 sum|35-50 [s]|50-100 "_s);
    }

    void removes()
    {
        removeColumn(design, 2, 2000);
        QCOMPARE(cells(1), u"0-20 A|20-40 C"_s);
        QCOMPARE(cells(3), u"0-20 sum|20-40 [s]"_s);
        // C has moved to 2000 by now. Its total stood under it alone and goes with it.
        removeColumn(design, 2, 2000);
        QCOMPARE(cells(2), u"0-20 [a]"_s);
        QCOMPARE(cells(3), u"0-20 sum"_s);
    }

    void resizes()
    {
        resizeColumn(design, 1, 0, 3000);
        QCOMPARE(cells(2), u"0-30 [a]|30-60 [b]|60-80 [c]"_s);
        QCOMPARE(cells(3), u"0-60 sum|60-80 [s]"_s);
        // 80 + 30 + 20 would be 130, so the table is narrowed until it ends exactly at the paper's
        // edge.
        resizeColumn(design, 1, 0, 8000);
        QCOMPARE(columnEdges(design, 1).last(), 10000);
    }

    void movesOneColumn()
    {
        moveColumn(design, 2, 2000, true);
        QCOMPARE(cells(1), u"0-20 A|20-40 C|40-70 B"_s);
        // B has left the columns under the label, which shrinks to A, while [s] stays with C.
        QCOMPARE(cells(3), u"0-20 sum|20-40 [s]"_s);
        moveColumn(design, 2, 4000, true); // it is the last one
        moveColumn(design, 2, 2000, false);
        QCOMPARE(cells(2), u"0-20 [c]|20-40 [a]|40-70 [b]"_s);
    }
};

QTEST_GUILESS_MAIN(TableColumnsTest)
#include "TableColumnsTest.moc"
