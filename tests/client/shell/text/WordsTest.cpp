/*
 * Checks three helpers for text against fixed tables: amounts in Chinese capital numerals, the
 * initials by which a name is typed, and the splitting and cleaning of strings. The functions keep
 * no state between the rows, so a new case is just another row.
 */
#include "client/shell/text/CapitalAmount.h"
#include "client/shell/text/Pieces.h"
#include "client/shell/text/PinyinInitials.h"

#include <QTest>

using namespace Qt::StringLiterals;

class WordsTest : public QObject
{
    Q_OBJECT

private slots:
    void amounts_data()
    {
        QTest::addColumn<double>("amount");
        QTest::addColumn<QString>("words");
        const auto row = [](double amount, const char16_t *words) {
            QTest::newRow(qPrintable(QString::number(amount, 'f', 3))) << amount << QString::fromUtf16(words);
        };
        row(0, u"零元整");
        // Rounds to zero, and the sign has to go with it.
        row(-0.001, u"零元整");
        row(0.05, u"伍分");
        // 整 closes an amount that has no 分: 0.5 gets it, 0.05 above doesn't.
        row(0.5, u"伍角整");
        row(1.5, u"壹元伍角整");
        // Multiplied by 100 it is 100.49999999999999, so plain rounding would lose the 分.
        row(1.005, u"壹元零壹分"); // its double lies below
        row(1001, u"壹仟零壹元整");
        row(10000.5, u"壹万元伍角整");
        row(1234567.89, u"壹佰贰拾叁万肆仟伍佰陆拾柒元捌角玖分");
        row(-3.2, u"负叁元贰角整");
        row(100000000, u"壹亿零元整");
        row(100000001, u"壹亿零零壹元整");
        row(120000000.3, u"壹亿贰仟万元叁角整");
    }
    void amounts()
    {
        QFETCH(double, amount);
        QTEST(MoneyToChineseCapital(amount), "words");
    }

    void initials_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("typed");
        const auto row = [](const char16_t *name, const char *typed) {
            QTest::newRow(typed) << QString::fromUtf16(name) << QString::fromLatin1(typed);
        };
        row(u"阿莫西林胶囊", "amxljn");
        // Full-width digits and signs become plain ones, letters small, and the blank goes.
        row(u"维生素C片 ０．２５g", "wsscp0.25g");
        row(u"逍遥丸（浓缩丸）", "xyw(nsw)");
        row(u"干扰素α2b Ⅲ", "grsa2b3");
        // The reading depends on the word: 枸 is j here and g in 枸杞子 below.
        row(u"枸橼酸铋钾", "jysbj");
        row(u"枸杞子", "gqz");
        row(u"参苓白术散", "slbzs");
        row(u"手术衣", "ssy");
        row(u"重组人胰岛素", "czryds");
        row(u"沈阳咳特灵", "syktl");
        row(u"一\n二、", "ye");
    }
    void initials()
    {
        QFETCH(QString, name);
        QTEST(GetPinyinInitials(name), "typed");
    }

    void pieces()
    {
        // An empty piece between two separators is dropped, but the one behind the last separator
        // stays.
        QCOMPARE(SplitText(u"a@@b@"_s, u"@"_s), (QStringList{ u"a"_s, u"b"_s, u""_s }));
        QCOMPARE(SplitText(u""_s, u"->>"_s), QStringList(u""_s));
        QCOMPARE(SplitText(u"x->>->>y"_s, u"->>"_s), (QStringList{ u"x"_s, u"y"_s }));
        // Two literals, because the 8 would otherwise be read as a further digit of the escape
        // \x1d.
        QCOMPARE(StripControlChars(u"\x1d"
                                   "8100\r\n"_s),
            u"8100"_s);
    }
};

QTEST_GUILESS_MAIN(WordsTest)
#include "WordsTest.moc"
