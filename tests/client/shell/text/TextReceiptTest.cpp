/*
 * Prints a small bill through receipt templates in temporary folders and compares the text that
 * comes out. lines() and refusesOddFormats() put a single template line through receiptBand();
 * wholeReceipt() has PrintPosReceipt() join several templates in the order that POSdevice.INI
 * gives; refund() and firstTemplates() use the templates that provideReceiptTemplates() writes.
 * Templates and receipts are in the code page, so texts are converted on the way in and out.
 */
#include "client/shell/text/TextReceipt.h"
#include "client/shell/text/ReceiptTemplates.h"

#include "platform/data/CodePage.h"
#include "platform/data/Errors.h"
#include "platform/data/Files.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class TextReceiptTest : public QObject
{
    Q_OBJECT

private:
    QTemporaryDir folder;
    // The amounts belong together: 12.5 was the price and 10.0 is paid, which makes the 2.50
    // saved, and 2.0 of that is the discount on the whole bill. The second tender is zero and must
    // not be printed.
    const ReceiptRows bill{
        .head = RowSource::of(
            QList<Values>{ { { u"djbh"_s, u"XS001"_s }, { u"ysje"_s, 12.5 }, { u"sshje"_s, 10.0 }, { u"yhje"_s, 2.0 },
                { u"spmch"_s, u"阿莫西林"_s }, { u"shop"_s, u"安和大药房城东店"_s }, { u"total"_s, 1234.5 } } }),
        .tenders = RowSource::of(QList<Values>{ { { u"jsfsmch"_s, u"现金"_s }, { u"sshje"_s, 10.0 } },
            { { u"jsfsmch"_s, u"会员卡"_s }, { u"sshje"_s, 0.0 } } }),
        .lines
        = RowSource::of(QList<Values>{ { { u"spmch"_s, u"阿莫西林胶囊"_s }, { u"shl"_s, 2 }, { u"sshje"_s, 8.0 } },
            { { u"spmch"_s, u"创口贴"_s }, { u"shl"_s, 1 }, { u"sshje"_s, 4.0 } } }),
    };

    void write(const QString &name, const QString &text)
    {
        // A failed QVERIFY leaves this helper, not the test that called it; the test is marked as
        // failed but goes on.
        QVERIFY(writeFile(folder.filePath(name), toCodePage(text)));
    }
    // A file that can't be read gives "none", so a comparison fails with a readable text.
    QString read(const QString &name) { return fromCodePage(readFile(folder.filePath(name)).value_or("none")); }

private slots:
    void lines_data()
    {
        QTest::addColumn<QString>("line");
        QTest::addColumn<QString>("printed");
        const auto row = [](const char16_t *line, const char16_t *printed) {
            QTest::newRow(qPrintable(QString::fromUtf16(line)))
                << QString::fromUtf16(line) << QString::fromUtf16(printed);
        };
        row(u"'No:'+formatS('%-6s',[djbh])+'|'", u"No:XS001 |");
        row(u"formatS('%-4s',[spmch])+'|'", u"阿莫西林|");
        row(u"formatS('%-10s',[spmch])+'|'", u"阿莫西林  |"); // a Chinese character is two wide
        row(u"formatS('%10s',[spmch])", u"  阿莫西林");
        // Five columns hold two characters and half of the third; the half is dropped, and the
        // four columns left are padded to six.
        row(u"formatS('%-6.5s',[spmch])+'|'", u"阿莫  |"); // never half a character
        row(u"formatS('%5s',[nothing])+'|'", u"     |");
        row(u"formatN('%.2f',[nothing])", u"0.00");
        // Field names are found whatever their case: SSHJE is sshje.
        row(u"formatN('%8.2f',[SSHJE])", u"   10.00");
        // With blanks inside the brackets formatN prints zero, while formatS in the next row still
        // finds the 10.
        row(u"formatN('%.2f',[ SSHJE ])", u"0.00");
        row(u"formatS('%s',[ SSHJE ])", u"10");
        row(u"formatN('￥%.1f元',[ysje])", u"￥12.5元");
        // The letter n groups the thousands: 1,234.50 has eight characters and is padded to ten.
        row(u"formatN('%10.2n|',[total])", u"  1,234.50|");
        row(u"formatN('100%% %.1f%%',[ysje])", u"100% 12.5%");
        row(u"' 共'+'  元 '", u" 共  元 ");
        // The bill has no field cap_sshje; the prefix asks for sshje in capital numerals, here
        // 10.0.
        row(u"formatS('%s',[cap_sshje])", u"壹拾元整");
        row(u"", u"");
    }
    void lines()
    {
        QFETCH(QString, line);
        write(u"one.txt"_s, line + u"\r\n"_s);
        const QByteArray text = receiptBand(folder.filePath(u"one.txt"_s), Band::Once, bill.head);
        QVERIFY(text.endsWith("\r\n"));
        QTEST(fromCodePage(text.chopped(2)), "printed");
    }

    // Formats are data, not programs.
    void refusesOddFormats()
    {
        for (const auto &line :
            { u"formatN('%d',[ysje])"_s, u"formatS('%n',[djbh])"_s, u"formatS('%2.2f',[djbh])"_s }) {
            write(u"one.txt"_s, line);
            QVERIFY_THROWS_EXCEPTION(Refused, receiptBand(folder.filePath(u"one.txt"_s), Band::Once, bill.head));
        }
    }

    void wholeReceipt()
    {
        // Each section names its data source, and the template file has the same name with .txt
        // behind it.
        write(u"POSdevice.INI"_s,
            u"[打印小票]\r\n打印段数=4\r\n打印段0=头\r\n打印段1=明细\r\n打印段2=付款\r\n打印段3=尾\r\n"
            "[头]\r\n数据源=小票头\r\n[明细]\r\n数据源=商品明细\r\n"
            "[付款]\r\n数据源=付款方式分类汇总\r\n[尾]\r\n数据源=小票尾\r\n"_s);
        write(u"小票头.txt"_s,
            u"'      安和大药房'\r\n'单号：'+formatS('%s',[djbh])\r\n'--------------------------------'\r\n"_s);
        write(u"商品明细.txt"_s,
            u"formatS('%s',[spmch])\r\n'   x'+formatN('%-6.0f',[shl])+formatN('%22.2f',[sshje])\r\n"_s);
        // No line end here, yet what follows in the receipt must start on a new line.
        write(u"付款方式分类汇总.txt"_s, u"formatS('%-10s',[jsfsmch])+formatN('%22.2f',[sshje])"_s);
        // The blank before the second formatS stands outside quotes and isn't printed.
        write(u"小票尾.txt"_s, u"'实收金额'+formatN('%24.2f',[sshje])\r\n formatS('%s',[cap_sshje])"_s);
        PrintPosReceipt(folder.path(), u"最后一张小票.txt"_s, bill);
        // Two lines come from no template: 整单优惠 from the discount 2.0, behind the tenders, and
        // 本次为您节省 as 12.5 - 10.0. The others add up to 32 columns, such as 10 + 22 for a tender.
        const QString expected = uR"(      安和大药房
单号：XS001
--------------------------------
阿莫西林胶囊
   x2                       8.00
创口贴
   x1                       4.00
现金                       10.00
整单优惠                   -2.00
实收金额                   10.00
本次为您节省：2.50元
壹拾元整
)"_s;
        QCOMPARE(read(u"最后一张小票.txt"_s).remove(u'\r'), expected);
        qInfo().noquote() << u'\n' + expected;

        CopyTextFile(folder.filePath(u"最后一张小票.txt"_s), folder.filePath(u"port"_s));
        QCOMPARE(read(u"port"_s), read(u"最后一张小票.txt"_s));
        // Nothing has made the folder "no room"; the receipt must reach the printer, here a plain
        // file, even so.
        PrintPosReceipt(folder.path(), u"no room/for.txt"_s, bill, folder.filePath(u"printer"_s));
        QCOMPARE(read(u"printer"_s), read(u"port"_s));

        ReceiptRows batch = bill;
        // Herbs get a line of their own between the goods and the tenders.
        batch.herbs = 8.5;
        PrintPosReceipt(folder.path(), u"batch.txt"_s, batch);
        QVERIFY(read(u"batch.txt"_s).contains(u"4.00\r\n中草药 1份                  8.50\r\n现金"_s));

        // Comes last because the folder is of no use for a whole receipt afterwards. The bands
        // before the missing one are already in the file when Refused is thrown.
        QFile::remove(folder.filePath(u"付款方式分类汇总.txt"_s));
        QVERIFY_THROWS_EXCEPTION(Refused, PrintPosReceipt(folder.path(), u"broken.txt"_s, bill));
        QVERIFY(read(u"broken.txt"_s).endsWith(u"4.00\r\n"_s)); // up to the missing one
    }

    // Who gets money back reads so, and what has become of the offer.
    void refund()
    {
        const QTemporaryDir till;
        provideReceiptTemplates(till.path(), false, u"安和大药房"_s);
        for (const auto &[rebate, text] : { std::pair(-5.0, u"扣回优惠                    5.00"_s),
                 std::pair(2.3, u"补退优惠                   -2.30"_s) }) {
            // The discount on the goods is 2.00 in both rounds, whatever the rebate. With -5.0 the
            // amount paid is -11.8, and -18.8 + 11.8 + 5.0 = -2.0; with 2.3 it is -19.1, and -18.8
            // + 19.1 - 2.3 = -2.0. A refund prints these amounts with the sign turned.
            const ReceiptRows back{
                .head = RowSource::of(
                    QList<Values>{ { { u"ysje"_s, -18.8 }, { u"sshje"_s, -16.8 - rebate }, { u"yhje"_s, rebate } } }),
                .tenders = bill.tenders,
                .lines = bill.lines,
                .marks = { u"【退货】"_s },
            };
            PrintPosReceipt(till.path(), u"last.txt"_s, back);
            const QString receipt = fromCodePage(readFile(till.filePath(u"last.txt"_s)).value());
            QVERIFY(receipt.trimmed().startsWith(u"【退货】"));
            QVERIFY2(receipt.contains(u"商品优惠                    2.00\r\n"_s + text), qPrintable(receipt));
            QVERIFY(receipt.contains(u"退款金额") && !receipt.contains(u"实收") && !receipt.contains(u"节省"));
        }
    }

    // A new till prints at once, and its lines fit the paper. Later programs know these templates, and bring them up to
    // date unless somebody has changed them.
    void firstTemplates()
    {
        const QTemporaryDir fresh;
        const QString till = fresh.filePath(u"pos_set"_s), shop = u"安和大药房城东店"_s;
        // Both sets go into one folder, which doesn't exist at first; after either round the text
        // files there must still count as untouched.
        for (const bool isSlip : { true, false }) {
            provideReceiptTemplates(till, isSlip, shop);
            for (const QFileInfo &file : QDir(till).entryInfoList({ u"*.txt"_s }))
                QVERIFY2(isUntouched(readFile(file.filePath()).value(), shop), qPrintable(file.fileName()));
        }
        PrintPosReceipt(till, u"last.txt"_s, bill);
        const QByteArray receipt = readFile(till + u"/last.txt"_s).value();
        for (const QByteArray &line : receipt.split('\n'))
            QVERIFY2(line.size() <= 33, line); // with the CR
        // The name is centred: eight characters take 16 of 32 columns, which leaves eight blanks
        // before it.
        QVERIFY(fromCodePage(receipt).startsWith(u"        安和大药房城东店\r\n单号：XS001\r\n"_s));

        // Must stay as it is to the byte: it stands for a template that an earlier program wrote,
        // and a changed character would make it somebody's own.
        const QString first
            = u"'        安和大药房城东店'\r\n'单号：'+formatS('%s',[djbh])\r\n'小票号：'+formatS('%s',[xiaoph])\r\n"
              "'时间：'+formatS('%s',[rq])+' '+formatS('%s',[ontime])\r\n'收银员：'+formatS('%s',[shky])\r\n"
              "'--------------------------------'\r\n"_s;
        for (const auto &[text, isKept] : { std::pair(first, false), std::pair(first + u"'own'"_s, true) }) {
            QVERIFY(writeFile(till + u"/小票头.txt"_s, toCodePage(text)));
            provideReceiptTemplates(till, false, shop);
            QCOMPARE(readFile(till + u"/小票头.txt"_s) == toCodePage(text), isKept);
        }
    }
};

QTEST_GUILESS_MAIN(TextReceiptTest)
#include "TextReceiptTest.moc"
