#include "client/promotions/Promotions.h"
#include "tests/client/worksheet/OpenSheets.h"

class LimitsPerDaysTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets sheets{ registerPromotions };

private slots:
    void typed()
    {
        const QString code = sheets.value(u"select min(spbh) from spkfk where beactive = '是' and is_tjsp = '否'"_s);
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPromotion_hyxg"_s);
        const auto add = [&] {
            type(code);
            press(u"Return"_s);
        };
        add();
        {
            const Answer refused(u"此商品已添加，请勿重复添加"_s);
            add();
        }
        QCOMPARE(sheet->lines().count(), 1);

        sheet->grid().setFocus();
        sheet->grid().setCurrentField(u"cxshl"_s);
        type(u"2"_s);
        press(u"Return"_s);
        type(u"9.9"_s);
        press(u"Return"_s);
        {
            const Answer refused(u"不是整数"_s);
            type(u"7.5"_s);
            press(u"Return"_s);
        }
        type(u"7"_s);
        press(u"Return"_s);
        const QString week = sheets.session.now().date().addDays(7).toString(Qt::ISODate);
        QCOMPARE(sheets.value(u"select concat_ws(' ', spbh, cxshl, cxjg, cxts, cxksrq, cxjsrq, isno_hyxgfw_bendian) "
                              "from Promotion_hyxg"_s),
            u"%1 2 9.9 7 %2 %3 是"_s.arg(code, sheets.session.today(), week));
        picture(sheet.get(), u"limits"_s);

        // The last cell leads back to the box, for the next goods.
        QVERIFY(qobject_cast<QLineEdit *>(QApplication::focusWidget()));
        sheet->grid().setFocus();
        press(u"Ctrl+Del"_s);
        QCOMPARE(sheets.value(u"select count(*) from Promotion_hyxg"_s), u"0"_s);
    }

    void switched()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPromotion_hyxg"_s);
        const bool wasOn = sheets.session.isOn(u"零售控制"_s, u"会员按天数设置限购商品数量"_s);
        sheet->findChild<QCheckBox *>()->setFocus();
        press(u"Space"_s);
        QCOMPARE(sheets.session.isOn(u"零售控制"_s, u"会员按天数设置限购商品数量"_s), !wasOn);
    }
};

QTEST_MAIN(LimitsPerDaysTest)
#include "LimitsPerDaysTest.moc"
