#include "client/query/windows/Queries.h"
#include "tests/client/worksheet/OpenSheets.h"

#include <QAbstractItemView>

class LabelsTest : public QObject
{
    Q_OBJECT

    OpenSheets sheets{ registerQueries };

    QString value(const QString &sql) { return sheets.value(sql); }

private slots:
    void goodsAreGatheredAndPrinted()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"BiaoQianPrint"_s);
        type(value(u"select sptm from spkfk where spbh = '01010001'"_s)); // scanned: one after the other
        press(u"Return"_s);
        type(u"0101000"_s);
        {
            const Answer several(u"价签商品选择"_s, [] {
                QWidget *const rows = QApplication::activeModalWidget()->findChild<QAbstractItemView *>()->viewport();
                const auto doubleClick = [rows](int y) {
                    QTest::mouseClick(rows, Qt::LeftButton, {}, { 20, y });
                    QTest::mouseDClick(rows, Qt::LeftButton, {}, { 20, y });
                };
                {
                    const Answer twice(u"已经在打印表里了"_s);
                    doubleClick(10);
                    QTest::qWait(50);
                }
                doubleClick(40);
                doubleClick(70);
                press(u"Escape"_s);
            });
            press(u"Return"_s);
        }
        QCOMPARE(value(u"select count(*) from biaoqian_spkfk"_s), u"3"_s);

        for (const auto &[column, typed, shown, refusal] :
            { std::tuple(u"rq"_s, u"20270105"_s, u"2027-01-05"_s, u"日期填写有误"_s),
                std::tuple(u"sxrq"_s, u"2905"_s, u"2029-05"_s, u"月份错误"_s) }) {
            sheet->grid().setFocus();
            sheet->grid().setCurrentField(column);
            {
                const Answer noMonth(refusal);
                type(u"2027-13-01"_s);
                press(u"Return"_s);
            }
            press(u"Ctrl+A"_s);
            type(typed);
            press(u"Return"_s);
            QCOMPARE(sheet->lines().text(column), shown);
        }

        // Three of the last one, at the price that counts when they are printed.
        sheet->lines().last();
        sheet->lines().set(u"shl", 3);
        const QString goods = sheet->lines().text(u"spid");
        sheets.shop.database().run(u"update spkfk set lshj = 77.7 where spid = '%1'"_s.arg(goods));
        {
            const Answer yes(u"存盘并打印标签"_s);
            const Answer saved(u"保存完毕，开始打印"_s);
            const Answer paper(u"打印预览"_s, [] {
                picture(QApplication::activeModalWidget(), u"labels-printed"_s);
                press(u"Alt+Q"_s);
            });
            press(u"Alt+W"_s);
        }
        QCOMPARE(
            value(u"select shl || ' ' || lshj from biaoqian_spkfk_mxls where spid = '%1'"_s.arg(goods)), u"3 77.7"_s);
        picture(sheet.get(), u"labels"_s);
        const Answer marked(u"已经表示已打印"_s);
        press(u"Alt+M"_s);
        QCOMPARE(value(u"select count(*) from spkfk where labelprint = '已打印'"_s), u"3"_s);
    }

    // With the batch that is sold, not the one that is held. What can't be imported leaves the list as it was.
    void aShelfIsImported()
    {
        sheets.shop.database().run(u"insert into Store_pihao_pici (GuidPiCi, hw, spid, shl, pihao, sxrq, dangqzht) "
                                   "select 'H', 'HWI00000001', min(spid), 1, 'H', '2026-01', '召回' "
                                   "from jwh_vs_spid join Base_Info_jwh using (jwhID) where jwhCode = 'JW001'"_s);
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"BiaoQianPrint"_s);
        sheet->head().setText(u"jwh", u"JW001"_s);
        {
            const Answer stays(u"里面的 3 个商品将被替换"_s, u"Escape"_s);
            press(u"Alt+I"_s);
        }
        QCOMPARE(sheet->lines().count(), 3);
        {
            const Answer begins(u"开始导入商品"_s, u"Alt+Y"_s);
            const Answer done(u"所有商品导入完成"_s);
            press(u"Alt+I"_s);
        }
        const int there = sheet->lines().count();
        QCOMPARE(there,
            value(u"select count(*) from jwh_vs_spid join Base_Info_jwh using (jwhID) where jwhCode = 'JW001'"_s)
                .toInt());
        QVERIFY(!sheet->lines().locate({ { u"pihao"_s, u"H"_s } }));
        sheet->head().setText(u"wjy", u"谁"_s);
        {
            const Answer begins(u"开始导入商品"_s, u"Alt+Y"_s);
            const Answer failed(u"标签商品导入出错"_s);
            press(u"Alt+I"_s);
        }
        sheet->reload();
        QCOMPARE(sheet->lines().count(), there);
    }
};

QTEST_MAIN(LabelsTest)
#include "LabelsTest.moc"
