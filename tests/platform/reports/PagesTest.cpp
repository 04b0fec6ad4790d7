/*
 * Lays out small templates with known rows and checks which texts land on which page, in what
 * order and at what place. The paper is mostly 100 mm high without margins, so the band heights in
 * a test add up directly to where a page ends; boxes are in hundredths of a millimetre. One helper
 * turns a report into a list of strings, its problems first and then one string a page, which the
 * shorter tests compare as a whole. Later tests build column lists through listTemplate and look
 * at sizes, overlaps and decimals.
 */
#include "tests/platform/reports/SampleShop.h"

#include "platform/data/Errors.h"
#include "platform/reports/ListTemplate.h"
#include "platform/reports/Pages.h"

#include <QImageWriter>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// A text without a box gets one that is large enough.
ReportTemplate design(QString bands, const QString &paper = u"100x100"_s)
{
    // Only items written without a box contain these words side by side, so a box given in a test
    // stays as it is.
    bands.replace(u"text text="_s, u"text box=0,0,50,5 text="_s);
    return ReportTemplate::parse((u"report margins=0,0,0,0 paper="_s + paper + u'\n' + bands).toUtf8());
}

// Rows with n from 1 up, the first three in class 甲 and the rest in 乙.
ReportData numbered(int rows)
{
    QList<Values> values;
    // At least one row is made even for none, because the columns are taken from the values. The
    // count set below then says how many rows there really are.
    for (int i = 1; i <= std::max(rows, 1); ++i)
        values.append(Values{ { u"n"_s, i }, { u"class"_s, i <= 3 ? u"甲"_s : u"乙"_s } });
    ReportData data;
    data.setRows(u"lines"_s, RowSource::of(values));
    data.sources.first().rows.count = [rows] { return rows; };
    return data;
}

// The texts of a page, from the top down.
QString read(const PrintedPage &page)
{
    QList<PrintedItem> items = page.items;
    // The sort is stable, so items at the same height keep their order.
    std::ranges::stable_sort(items, {}, [](const PrintedItem &item) { return item.box.y(); });
    QStringList texts;
    for (const PrintedItem &item : items)
        texts.append(item.text);
    return texts.join(u' ');
}

QStringList printed(const ReportTemplate &design, const ReportData &data)
{
    const PrintedReport report = layOut(design, data);
    // Problems come before the pages, so an unexpected one makes the comparison fail.
    QStringList pages = report.problems;
    for (const PrintedPage &page : report.pages)
        pages.append(read(page));
    return pages;
}

} // namespace

class PagesTest : public QObject
{
    Q_OBJECT

private slots:
    // Room for five rows a page: titles come again, page sums are of the page, totals of all.
    void fillsPages()
    {
        // Head 10, titles 20 and foot 20 leave 50 mm, which is five rows of 10. Page one sums 1 to
        // 5 = 15, page two 6 + 7 = 13, and the totals give 28. Without rows the titles and totals
        // are printed all the same.
        const ReportTemplate list = design(u"pagehead height=10\ntext text=\"[页码]/[总页数]\"\n"
                                           "titles height=20\ntext text=号\n"
                                           "data height=10\ntext text=[n]\n"
                                           "totals height=10\ntext text=\"共[合计(n)]\"\n"
                                           "pagefoot height=20\ntext text=\"页[合计(n)]\""_s);
        QCOMPARE(printed(list, numbered(7)), QStringList({ u"1/2 号 1 2 3 4 5 页15"_s, u"2/2 号 6 7 共28 页13"_s }));
        QCOMPARE(printed(list, numbered(0)), QStringList({ u"1/1 号 共0 页0"_s }));
    }

    // Its titles would fit, its first row wouldn't.
    void beginsATableOnTheNextPage()
    {
        ReportData data = numbered(3);
        data.setRows(u"more"_s, RowSource::of(QList<Values>{ { { u"m"_s, u"a"_s } } }));
        // Three rows of 25 mm leave 25. The titles of 10 would fit, but with the first row of 20
        // they need 30, so both go to the next page.
        QCOMPARE(printed(design(u"data height=25\ntext text=[n]\n"
                                "titles height=10\ntext text=题\ndata rows=more height=20\ntext text=[m]"_s),
                     data),
            QStringList({ u"1 2 3"_s, u"题 a"_s }));
    }

    void groupsRows()
    {
        const QString bands = u"group by=class height=5 %1\ntext text=[class]\n"
                              "data height=5\ntext text=[n]\n"
                              "groupend by=class height=5\ntext text=\"=[合计(n)]/[计数()]\""_s;
        // The foot counts only its own group: 1 + 2 + 3 = 6 of three rows, then 4 + 5 = 9 of two.
        // With newpage the second group begins a page, while the first leaves no empty page before
        // it.
        QCOMPARE(printed(design(bands.arg(QString())), numbered(5)), QStringList{ u"甲 1 2 3 =6/3 乙 4 5 =9/2"_s });
        QCOMPARE(printed(design(bands.arg(u"newpage=yes"_s)), numbered(5)),
            QStringList({ u"甲 1 2 3 =6/3"_s, u"乙 4 5 =9/2"_s }));
    }

    void keepsAGroupHeadWithItsFirstRow()
    {
        // Head and three rows take 10 + 66 = 76 mm. The next head would fit into the remaining 24,
        // but not together with a row of 22, so it moves on with it.
        const ReportTemplate groups
            = design(u"group by=class height=10\ntext text=[class]\ndata height=22\ntext text=[n]"_s);
        QCOMPARE(printed(groups, numbered(4)), QStringList({ u"甲 1 2 3"_s, u"乙 4"_s }));
    }

    void gathersWhatBelongsTogether()
    {
        ReportData data;
        data.setRows(u"bills"_s,
            RowSource::of(QList<Values>{ { { u"day"_s, u"二"_s }, { u"djbh"_s, u"A"_s } },
                { { u"day"_s, u"一"_s }, { u"djbh"_s, u"B"_s } }, { { u"day"_s, u"二"_s }, { u"djbh"_s, u"C"_s } } }));
        data.setRows(u"lines"_s,
            RowSource::of(
                QList<Values>{ { { u"djbh"_s, u"C"_s }, { u"n"_s, 1 } }, { { u"djbh"_s, u"A"_s }, { u"n"_s, 2 } } }));
        // The days aren't sorted: groups come in the order in which their value first appears, and
        // C is fetched up to A. 行号 runs on over the groups, the linked lines follow their own
        // bill, and the foot counts bills, not lines.
        QCOMPARE(printed(design(u"group by=day height=5\ntext text=[day]\ndata height=5\ntext text=\"[行号][djbh]\"\n"
                                "groupend by=day height=5\ntext text=\"=[计数()]\"\n"
                                "data rows=lines within=bills link=djbh height=5\ntext text=[n]"_s),
                     data),
            QStringList{ u"二 1A 2 2C 1 =2 一 3B =1"_s });
    }

    void printsLinkedRows()
    {
        ReportData data;
        data.setRows(u"bills"_s, RowSource::of(QList<Values>{ { { u"djbh"_s, u"A"_s } }, { { u"djbh"_s, u"B"_s } } }));
        data.setRows(u"lines"_s,
            RowSource::of(QList<Values>{ { { u"bill"_s, u"B"_s }, { u"n"_s, 1 } },
                { { u"bill"_s, u"A"_s }, { u"n"_s, 2 } }, { { u"bill"_s, u"B"_s }, { u"n"_s, 3 } } }));
        // In link=bill=djbh the column of the lines comes first and that of the bills second. A
        // single name, as in the test before, serves for both.
        const ReportTemplate bills = design(u"data rows=bills height=5\ntext text=[djbh]\n"
                                            "data rows=lines within=bills link=bill=djbh height=5\ntext text=[n]\n"
                                            "totals height=5\ntext text=\"=[合计(n)]\""_s);
        // The totals come after the lines of each bill and sum only those: 2 for A, 1 + 3 = 4 for
        // B.
        QCOMPARE(printed(bills, data), QStringList{ u"A 2 =2 B 1 3 =4"_s });
    }

    void putsLabelsBesideEachOther()
    {
        // Paper of 90 mm gives three labels of 30 side by side, and two rows of 40 fit on a page,
        // so the seventh label needs a second page. Item 4 is the second label of the second row:
        // x = 30 + 1 mm, y = 40 mm.
        const PrintedReport report
            = layOut(design(u"data height=40 across=3\ntext box=1,0,20,5 text=[n]"_s, u"90x100"_s), numbered(7));
        QCOMPARE(report.pages.size(), 2);
        QCOMPARE(report.pages[0].items[4].box.topLeft(), QPoint(3100, 4000));
        QCOMPARE(read(report.pages[1]), u"7"_s);
    }

    // The second line of the item moves down, the frame beside the text gets as high, the roll gets longer.
    void makesRoomForLongTexts()
    {
        // At 10 points a character is about 3.5 mm wide, so five fit into 20 mm and the fourteen
        // need three lines, which are two breaks.
        const ReportTemplate receipt
            = design(u"data height=10\n"
                     "text box=0,0,20,5 grow=yes size=10 text=\"医用外科口罩平面耳挂式灭菌级\"\n"
                     "text box=20,0,10,5 frame=all text=a\n"
                     "text box=0,5,20,5 text=b"_s,
                u"30xroll"_s);
        const PrintedPage page = layOut(receipt, numbered(1)).pages.first();
        const int grown = page.items[0].box.height();
        QCOMPARE(page.items[0].text.count(u'\n'), 2);
        QVERIFY(grown > 1300 && grown < 1600); // three lines
        QCOMPARE(page.items[1].box.height(), grown);
        // Stood at 500, right below the text, and is pushed down by as much as that grew. The roll
        // ends below it, 500 further on.
        QCOMPARE(page.items[2].box.y(), grown);
        QCOMPARE(page.size.height(), grown + 500);
    }

    void makesLettersSmallerWhereNothingGrows()
    {
        // Neither item may grow. The number gets smaller letters until it fits whole, below 353,
        // which is 10 points in hundredths of a millimetre. The long text can't be made small
        // enough and ends in an ellipsis.
        const ReportTemplate cell
            = design(u"data height=5\ntext box=0,0,15,5 size=10 text=1234567.89\n"
                     "text box=0,0,15,5 size=10 text=\"一二三四五六七八九十一二三四五六七八九十\""_s);
        const PrintedPage page = layOut(cell, numbered(1)).pages.first();
        QCOMPARE(page.items[0].text, u"1234567.89"_s);
        QVERIFY(page.items[0].size < 353);
        QVERIFY(page.items[1].text.endsWith(u'…'));
    }

    void partsATextThatIsLongerThanThePage()
    {
        ReportData data;
        data.setRows(
            u"lines"_s, RowSource::of(QList<Values>{ { { u"memo"_s, u"病史一二三四五六七 "_s.repeated(100'000) } } }));
        const PrintedReport report
            = layOut(design(u"head height=50\ndata height=5\ntext box=0,0,100,5 grow=yes text=[memo]"_s), data);
        // Each repetition has 史 once, so the count shows whether letters were lost or printed
        // twice where the pages part the text.
        qsizetype letters = 0;
        for (const PrintedPage &page : report.pages) {
            letters += page.items.first().text.count(u'史');
            QVERIFY(page.items.first().box.bottom() < 10000);
        }
        QCOMPARE(letters, 100'000);
    }

    // Upright, though a phone that was held upright saves them lying.
    void findsPictures()
    {
        QImage red(4, 2, QImage::Format_RGB32), blue(3, 3, QImage::Format_RGB32);
        red.fill(Qt::red);
        blue.fill(Qt::blue);
        const QTemporaryDir folder;
        QImageWriter phone(folder.filePath(u"a.jpg"_s));
        // The picture is 4 by 2 and marked as turned by 90 degrees. Read upright it is 2 wide,
        // which tells it from one whose mark was ignored.
        phone.setTransformation(QImageIOHandler::TransformationRotate90);
        QVERIFY(phone.write(red));
        QFile file(folder.filePath(u"a.jpg"_s));
        QVERIFY(file.open(QIODevice::ReadOnly));
        ReportData data;
        data.setRows(u"lines"_s,
            RowSource::of(QList<Values>{ { { u"photo"_s, file.readAll() }, { u"file"_s, file.fileName() } } }));
        data.pictures.insert(u"picture1"_s, blue);
        const PrintedReport report = layOut(design(u"data\npicture name=picture1\npicture text=[photo]\n"
                                                   "picture text=[file]\npicture text=/nowhere.png"_s),
            data);
        QList<int> widths;
        for (const PrintedItem &item : report.pages.first().items)
            widths.append(item.picture.width());
        // In order: the named picture, the bytes in a field, the path in a field, and the file
        // that isn't there. That one leaves an empty item and a problem, and the others are still
        // printed.
        QCOMPARE(widths, QList({ 3, 2, 2, 0 }));
        QCOMPARE(report.problems, QStringList{ u"图片“/nowhere.png”打不开"_s });
    }

    void knowsTheNumberOfPagesInTheBody()
    {
        // Rows of 60 mm stand one to a page. The first page already prints the 3, which is known
        // only once all rows are laid out.
        QCOMPARE(printed(design(u"data height=60\ntext text=\"[n]/[总页数]\""_s), numbered(3)),
            QStringList({ u"1/3"_s, u"2/3"_s, u"3/3"_s }));
    }

    void tellsWhatIsMissingAndPrintsTheRest()
    {
        const PrintedReport report
            = layOut(design(u"data height=5\ntext text=\"[n] [nix]\"\nbarcode code=ean text=[class]"_s), numbered(2));
        // Both rows meet both problems, yet each is told once. The unknown field prints as nothing
        // and the barcode keeps its text, so the other contents still come out.
        QCOMPARE(report.problems, QStringList({ u"数据行 [nix]：没有这个字段或变量"_s, u"“甲”不能印成条码"_s }));
        QCOMPARE(read(report.pages.first()), u"1  甲 2  甲"_s);
    }

    // However many columns a list has, nothing in it is smaller than 7 points, stands over something else, or is
    // missing.
    void aWideListCanBeRead_data()
    {
        QTest::addColumn<int>("columns");
        for (const int columns : { 6, 20, 45 })
            QTest::addRow("%d", columns) << columns;
    }
    void aWideListCanBeRead()
    {
        QFETCH(int, columns);
        // Repeated every five columns. The fourth value is empty, so there are columns without any
        // contents.
        const QStringList values{ u"澜川和润制药有限公司"_s, u"XSA00010000"_s, u"2026-12-31"_s, {}, u"-123456.78"_s };
        RowSource rows;
        for (int i = 0; i < columns; ++i)
            rows.columns += { .name = u"c%1"_s.arg(i),
                .title = u"第%1列"_s.arg(i),
                .kind = i % 5 == 4 ? Rows::Kind::Number : Rows::Kind::Text,
                .format = i % 5 == 4 ? u"0.00"_s : QString(),
                .width = 80 };
        rows.count = [] { return 40; };
        rows.value = [&values](int, int column) { return QVariant(values.at(column % 5)); };
        ReportData data;
        data.setRows(u"rows"_s, rows);
        const PrintedReport report = layOut(listTemplate(u"销售明细"_s, rows), data);
        QString all;
        for (const PrintedPage &page : report.pages)
            for (const PrintedItem &item : page.items) {
                // Line breaks are taken out, so that wrapped titles and names are found again
                // below.
                all += QString(item.text).remove(u'\n') + u' ';
                // 7 points in hundredths of a millimetre, rounded down to 246.
                QVERIFY2(item.text.isEmpty() || item.size >= 7 * 2540 / 72, qPrintable(item.text));
                QVERIFY(item.box.right() <= page.size.width() - report.design->margins.right());
                // The other box is made smaller by one unit on each side, because neighbouring
                // cells may touch.
                for (const PrintedItem &other : page.items)
                    QVERIFY2(&other == &item || !other.box.adjusted(1, 1, -1, -1).intersects(item.box),
                        qPrintable(item.text + u" / "_s + other.text));
            }
        for (int i = 0; i < columns; ++i)
            QVERIFY2(i % 5 == 3 || all.contains(u"第%1列"_s.arg(i)), qPrintable(QString::number(i)));
        // The name fills the columns 0, 5, 10 and so on. That is the number of columns divided by
        // five and rounded up, 2 for 6 columns and 9 for 45, in each of the 40 rows.
        QCOMPARE(all.count(values.first()), 40 * ((columns + 4) / 5));
    }

    void aMonthOfAnArticleStandsInOneLine()
    {
        RowSource rows;
        for (int i = 0; i < 18; ++i)
            rows.columns += { .name = u"c%1"_s.arg(i),
                .title = u"本期出库 其中销售 成本"_s,
                .kind = Rows::Kind::Number,
                .format = u"0.00"_s,
                .width = 80 };
        rows.count = [] { return 1; };
        rows.value = [](int, int) { return QVariant(184786.48); };
        ReportData data;
        data.setRows(u"rows"_s, rows);
        const PrintedPage page = layOut(listTemplate(u"进销存汇总表"_s, rows), data).pages.first();
        // Collects the heights at which the values stand. One height means the row wasn't parted
        // into several lines, and an empty set would fail as well.
        QSet<int> heights;
        for (const PrintedItem &item : page.items)
            if (item.text == u"184786.48")
                heights += item.box.y();
        QCOMPARE(heights.size(), 1);
    }

    // Whatever numbers they have where they are kept.
    void aListCountsItsRows()
    {
        const QList<Values> lines{ { { u"dj_sort"_s, 30 }, { u"spmch"_s, u"三七粉"_s } },
            { { u"dj_sort"_s, 12 }, { u"spmch"_s, u"当归"_s } } };
        RowSource rows = RowSource::of(lines);
        // The column has the title of a row number but holds 30 and 12. The list has to print 1
        // and 2 in its place.
        rows.columns[rows.column(u"dj_sort")].title = u"行号"_s;
        ReportData data;
        data.setRows(u"rows"_s, rows);
        const PrintedPage page = layOut(listTemplate(u"明细"_s, rows), data).pages.first();
        QStringList texts;
        for (const PrintedItem &item : page.items)
            texts += item.text;
        QVERIFY2(texts.join(u' ').contains(u"1 三七粉 2 当归"_s), qPrintable(texts.join(u' ')));
    }

    void numbersOfAColumnHaveTheSameDecimals()
    {
        const QList<QVariantList> numbers{ { 7.0, 8.708, 3.0, 57.15 }, { 12.0, 8.8258, 0.5, 0.0 } };
        RowSource rows{ .columns
            = { { .name = u"pieces"_s, .format = u"0.##"_s }, { .name = u"price"_s, .format = u"0.00##"_s },
                { .name = u"grams"_s, .format = u"0.##"_s }, { .name = u"rate"_s } },
            .count = [] { return 2; },
            .value = [&](int row, int column) { return numbers.at(row).at(column); } };
        for (RowSource::Column &column : rows.columns)
            column.kind = Rows::Kind::Number;
        ReportData data;
        data.setRows(u"rows"_s, rows);
        const PrintedReport report = layOut(listTemplate(u"单价"_s, withEqualDecimals(rows)), data);
        QString printed;
        for (const PrintedItem &item : report.pages.first().items)
            printed += item.text + u' ';
        // The value with the most decimals decides for its column: 8.8258 makes 8.708 into 8.7080,
        // 0.5 makes 3 into 3.0, and 57.15 makes 0 into 0.00 even without a format. Whole pieces
        // stay 7 and 12. The 1 and 2 in front are row numbers.
        QVERIFY2(printed.contains(u"1 7 8.7080 3.0 57.15 2 12 8.8258 0.5 0.00"), qPrintable(printed));
    }

    void stopsWhenAsked()
    {
        // The progress callback is the way to break off: what it throws has to come out of layOut
        // unchanged.
        QVERIFY_THROWS_EXCEPTION(Refused,
            layOut(design(u"data height=5\ntext text=[n]"_s), numbered(10'000), [](int, int) { throw Refused(); }));
    }
};

// Laying out measures letters, so this needs an application with fonts.
QTEST_MAIN(PagesTest)
#include "PagesTest.moc"
