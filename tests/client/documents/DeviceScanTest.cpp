#include "client/documents/DeviceStrip.h"
#include "client/documents/DocumentForm.h"
#include "client/documents/commands/Commands.h"
#include "client/shell/Services.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/client/documents/KeyedDocument.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QLineEdit>

using namespace Qt::StringLiterals;

// Medical devices, scanned instead of typed.
class DeviceScanTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

    Rows run(const QString &sql, const Values &values = {}) { return shop.database().run(sql, values); }

    // "quantity/counted batch expires" of each line.
    static QString counted(Dataset &lines)
    {
        QStringList all;
        lines.eachRow([&] {
            all += u"%1/%2 %3 %4"_s.arg(
                lines.text(u"shl"), lines.text(u"Scan_shl"), lines.text(u"pihao"), lines.text(u"sxrq"));
        });
        return all.join(u", "_s);
    }

    static void scan(KeyedDocument &keyed, const QStringList &codes)
    {
        DeviceScan devices(keyed.document, keyed.lines, keyed.clerk);
        for (const QString &code : codes)
            devices.take(u"(01)06901234567892"_s + code);
    }

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        registerDocumentCommands();
        User user;
        user.name = u"陆子安"_s;
        user.level = u"总部"_s;
        user.department = u"采购部"_s;
        session.setUser(user);
        run(u"update S_ConfigList set ChildItemInputValue = '是' where ChildItemName = '启用器械UDI'"_s);
        run(u"update spkfk set cpbs = '06901234567892' where spbh = '01010001'"_s);
        // This product's codes have a batch, an expiry date and a serial number.
        installService(u"PartnerGate"_s, [](const QString &, const TParcel &request) -> TParcel {
            if (request.text(u"ZXXSDYCPBS") != u"06901234567892")
                return { { u"msg_code"_s, u"300"_s } };
            return { { u"msg_code"_s, u"1"_s }, { u"scbssfbhsxrq"_s, u"是"_s }, { u"scbssfbhph"_s, u"是"_s },
                { u"scbssfbhxlh"_s, u"是"_s } };
        });
    }

    void received()
    {
        KeyedDocument receipt(session, u"120"_s);
        receipt.type(u"danwbh"_s, u"01010001"_s);
        receipt.type(u"huowname"_s, u"常温库"_s);
        const QString first = u"(17)981231(10)A(21)1"_s;
        scan(receipt, { first, u"(17)981231(10)A(21)2"_s, first, u"(17)9912"_s }); // twice on purpose; half a code
        QCOMPARE(counted(receipt.document.lines()), u"2/2 A/1 2098-12-31, 1/1 A/2 2098-12-31"_s);
        receipt.clerk.answer = false;
        QVERIFY_THROWS_EXCEPTION(Refused, scan(receipt, { first }));
        QCOMPARE(receipt.document.lines().count(), 2);
        receipt.clerk.answer = true;
        receipt.document.lines().eachRow([&] { receipt.typeCell(u"baozhiqi"_s, u"260101"_s); });
        receipt.save();

        // Sold from the batch that the code names, never more than is there.
        KeyedDocument sale(session, u"220"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, scan(sale, { first })); // to whom?
        sale.type(u"danwbh"_s, u"01010001"_s);
        scan(sale, { u"(17)981231(10)A(21)2"_s, first, first });
        QCOMPARE(counted(sale.document.lines()), u"1/1 A/2 2098-12-31, 2/2 A/1 2098-12-31"_s);
        QCOMPARE(sale.document.lines().number(u"hsje"), 2 * sale.document.lines().number(u"hshj"));
    }

    // An arrival is counted against its order, each batch in a line of its own.
    void checkedAgainstTheOrder()
    {
        KeyedDocument arrival(session, u"111"_s);
        arrival.type(u"danwbh"_s, u"01010001"_s);
        const QString one = u"(17)981200(10)A(21)1"_s;
        QVERIFY_THROWS_EXCEPTION(Refused, scan(arrival, { one })); // nobody has ordered it
        arrival.document.lines().append();
        arrival.typeCell(u"spbh"_s, u"01010001"_s);
        arrival.document.lines().set({ { u"ddshl"_s, 3 }, { u"shl"_s, 3 }, { u"hshj"_s, 8 } });
        arrival.document.lines().post();
        scan(arrival, { one, one });
        QVERIFY(!arrival.clerk.said.join(u' ').contains(u"请更换品种"_s));
        scan(arrival, { u"(17)990630(10)B(21)7"_s });
        QCOMPARE(counted(arrival.document.lines()), u"2/2 A/1 2098-12, 1/1 B/7 2099-06-30"_s);
        QVERIFY(arrival.clerk.said.join(u' ').contains(u"此商品完成数量核对,请更换品种"_s));

        // The codes come with the goods into the stock.
        arrival.document.lines().eachRow([&] { arrival.typeCell(u"baozhiqi"_s, u"260101"_s); });
        arrival.save();
        KeyedDocument inspection(session, u"112"_s), receipt(session, u"120"_s);
        inspection.command(u"dj_tiqu_TQ_JHH"_s);
        inspection.type(u"huowname"_s, u"常温库"_s);
        inspection.lines.setPlace(
            run(u"select hw, hwbh, huowname from huoweizl where huowname = '常温库'"_s).first().values());
        inspection.lines.mark(u"合格"_s, true);
        inspection.save();
        receipt.command(u"kpdanjuget"_s);
        const QString number = receipt.save();
        QCOMPARE(run(u"select string_agg(spbsm, ',' order by dj_sn) from ywmxk where djbh = :number"_s,
                     { { u"number"_s, number } })
                     .value(0, 0)
                     .toString()
                     .count(u"(21)"_s),
            3);
    }

    // However goods come into a document, the line is the same: what they cost this partner, the batch, the place, and
    // the purchase that goes back. None goes back twice, or from somebody else.
    void sameByEachDoor()
    {
        const QString udi = u"(17)981231(10)26042(21)5"_s, goods = u"01010001"_s;
        const QString barcode
            = run(u"select sptm from spkfk where spbh = :goods"_s, { { u"goods"_s, goods } }).first().text(u"sptm");
        const auto begin = [&](KeyedDocument &keyed, const QString &partner = u"01010001"_s) {
            keyed.type(u"danwbh"_s, partner);
            keyed.type(u"huowname"_s, u"常温库"_s);
            keyed.clerk.several = 1;
            keyed.clerk.suits
                = [](const Rows::Row &row) { return !row.rows->has(u"pihao") || row.text(u"pihao") == u"26042"; };
        };
        const auto key = [&](KeyedDocument &keyed, const QString &code, const Values &more = {}) {
            keyed.document.lines().append();
            keyed.typeCell(u"spbh"_s, code);
            keyed.typeCell(u"shl"_s, u"1"_s);
            for (const Values::Value &each : more)
                keyed.typeCell(each.name, each.value.toString());
            keyed.document.lines().post();
        };
        const auto trade = [&](const QString &type, const Values &more) {
            KeyedDocument keyed(session, type);
            begin(keyed);
            key(keyed, goods, more);
            return keyed.save();
        };
        for (int receipt = 0; receipt < 2; ++receipt)
            trade(u"120"_s,
                { { u"shl"_s, u"4"_s }, { u"pihao"_s, u"26042"_s }, { u"baozhiqi"_s, u"260101"_s },
                    { u"sxrq"_s, u"981231"_s }, { u"hshj"_s, u"20.25"_s } });
        trade(u"220"_s, { { u"shl"_s, u"2"_s }, { u"hshj"_s, u"25"_s } });

        for (const auto &[type, price] : { std::pair(u"120"_s, 0.0), { u"121"_s, 20.25 }, { u"123"_s, 20.25 },
                 { u"212"_s, 25.0 }, { u"220"_s, 25.0 }, { u"221"_s, 25.0 }, { u"223"_s, 25.0 } }) {
            QStringList lines;
            for (const QString &door : { goods, barcode, udi, u"list"_s, u"copy"_s, u"draft"_s }) {
                KeyedDocument keyed(session, type);
                begin(keyed);
                if (door == udi)
                    scan(keyed, { udi });
                else
                    key(keyed, door == barcode ? barcode : goods);
                if (door == u"list")
                    keyed.lines.chooseAgain(u"spbh"_s);
                if (door == u"copy") {
                    keyed.lines.copyCurrent();
                    keyed.document.lines().moveTo(0);
                    keyed.document.lines().remove();
                }
                if (door == u"draft") {
                    keyed.command(u"savecaogao"_s);
                    keyed.document.dropLines();
                    keyed.command(u"restcaogao"_s);
                    keyed.document.lines().cancel();
                }
                const Dataset &line = keyed.document.lines();
                QStringList all;
                for (const QString &column :
                    u"spid shl hshj dj hsje je she GuidPiCi hw xgdjbh recnum xgRowGuid"_s.split(u' '))
                    all += line.text(column);
                lines += all.join(u' ');
                if (price > 0)
                    QCOMPARE(line.number(u"hshj"), price);
                keyed.document.discard();
            }
            for (const QString &line : std::as_const(lines))
                QCOMPARE(line, lines.first());
        }

        KeyedDocument back(session, u"223"_s), other(session, u"223"_s), sale(session, u"220"_s);
        const QString slip = trade(u"221"_s, {});
        begin(back);
        scan(back, { udi });
        QVERIFY_THROWS_EXCEPTION(Refused, scan(back, { udi }));
        QCOMPARE(counted(back.document.lines()), u"1/1 26042 2098-12-31"_s);
        const Values source
            = run(u"select djbh as xgdjbh, dj_sn as recnum, RowGuid as xgRowGuid from jxdjmx where djbh = :slip"_s,
                { { u"slip"_s, slip } })
                  .first()
                  .values();
        back.document.lines().set(source);
        back.document.lines().post();
        QVERIFY_THROWS_EXCEPTION(Refused, scan(back, { udi })); // the slip has only one
        QCOMPARE(counted(back.document.lines()), u"1/1 26042 2098-12-31"_s);
        back.save();
        begin(other, u"01020001"_s);
        begin(sale);
        QVERIFY_THROWS_EXCEPTION(Refused, scan(other, { udi }));
        QVERIFY_THROWS_EXCEPTION(Refused, scan(sale, { u"(17)981231(10)260424(21)5"_s })); // begins like the other
        QCOMPARE(other.document.lines().count() + sale.document.lines().count(), 0);

        // Pieces that another paper names are counted, not added.
        trade(u"212"_s, { { u"shl"_s, u"2"_s } });
        sale.command(u"kpdanjuget"_s);
        scan(sale, { udi, udi });
        QCOMPARE(counted(sale.document.lines()), u"2/2 26042 2098-12-31"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, scan(sale, { udi }));
        trade(u"221"_s, {}); // the last piece that was sold
        KeyedDocument last(session, u"223"_s);
        last.command(u"dj_tiqu_TQ_XSK"_s);
        scan(last, { udi });
        QCOMPARE(counted(last.document.lines()), u"1/1 26042 2098-12-31"_s);
    }

    // The pieces that go back are known from the note to the books, by way of the check.
    void returned()
    {
        KeyedDocument receipt(session, u"120"_s), note(session, u"121"_s);
        receipt.type(u"danwbh"_s, u"01010001"_s);
        receipt.type(u"huowname"_s, u"常温库"_s);
        const QString one = u"(17)981231(10)R(21)1"_s, other = u"(17)981231(10)R(21)12"_s;
        scan(receipt, { other, one });
        QCOMPARE(receipt.clerk.said, QStringList()); // two pieces, and not one twice
        receipt.document.lines().eachRow([&] { receipt.typeCell(u"baozhiqi"_s, u"260101"_s); });
        receipt.save();
        run(u"update Store_pihao_pici set dangqzht = '召回' where pihao like 'R/%'"_s); // which is why they go back
        note.type(u"danwbh"_s, u"01010001"_s);
        scan(note, { other });
        note.save();
        QString number;
        for (const QString &type : { u"122"_s, u"123"_s }) {
            KeyedDocument next(session, type);
            next.command(u"kpdanjuget"_s);
            Dataset &lines = next.document.lines();
            QCOMPARE(counted(lines).section(u' ', 0, 0), u"1/0"_s);
            if (type == u"123") {
                scan(next, { other });
                next.lines.mark(u"合格"_s, true);
            } else {
                const Answer counts(u"扫码核验数量"_s, [&] {
                    const Answer wrong(u"单据上没有此编码"_s), done(u"数量校对完成"_s);
                    for (const QString &code : { one, other }) {
                        ::type(code);
                        press(u"Return"_s);
                        QTest::qWait(10);
                    }
                    QApplication::activeModalWidget()->close();
                });
                checkByScanning(nullptr, next.document);
            }
            QCOMPARE(counted(lines).section(u' ', 0, 0), u"1/1"_s);
            number = next.save();
        }
        QVERIFY(run(u"select spbsm from ywmxk where djbh = :number"_s, { { u"number"_s, number } })
                    .first()
                    .text(u"spbsm")
                    .endsWith(other));
    }

    void byHand()
    {
        Tdj_design_frm form(session, u"120"_s);
        form.resize(1170, 620);
        form.show();
        form.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        type(u"01010001"_s);
        press(u"Return"_s);
        QTest::qWait(10);
        form.findChild<QLineEdit *>(u"huowname"_s)->setFocus();
        type(u"HW002"_s);
        press(u"F1"_s);
        QTest::qWait(10);
        type(u"(01)06901234567892(17)981231(10)A(21)1"_s);
        press(u"Return"_s);
        Dataset &lines = form.document().lines();
        QCOMPARE(counted(lines), u"1/1 A/1 2098-12-31"_s);
        QCOMPARE(QApplication::focusWidget()->objectName(), u"cxtxtdt_UDICode"_s);
        {
            const Answer unknown(u"无数据,请检查UDI码是否正确"_s);
            type(u"(01)00000000000000(17)981231"_s);
            press(u"Return"_s);
            QTest::qWait(10);
        }
        auto *const box = form.findChild<QLineEdit *>(u"cxtxtdt_UDICode"_s);
        QCOMPARE(box->text(), QString()); // nothing of the refused one gets into the next
        type(u"(01)06901234567892(17)981231"_s);
        press(u"Return"_s);
        QTest::mouseClick(box, Qt::LeftButton, {}, { 30, 5 }); // nor half a code, wherever somebody clicks
        type(u"(01)06901234567892(17)981231(10)A(21)2"_s);
        press(u"Return"_s);
        QCOMPARE(counted(lines), u"1/1 A/1 2098-12-31, 1/1 A/2 2098-12-31"_s);
        picture(&form, u"devices"_s);

        for (const QString &part : { u"0106901234567892"_s, u"17981231"_s }) { // a label may have several codes
            type(part);
            press(u"Return"_s);
        }
        type(u"10A21\x1d" // a batch number, and the rest follows
             u"21007"_s);
        press(u"Return"_s);
        QCOMPARE(counted(lines).section(u", "_s, 2), u"1/1 A21/007 2098-12-31"_s);

        auto *const remark = form.findChild<QLineEdit *>(u"beizhu"_s); // the next one belongs to the lines, too
        remark->setFocus();
        type(u"01069012345678921798123110A\x1d" // without brackets, as most scanners send it
             u"213"_s);
        press(u"Return"_s);
        QTRY_COMPARE(lines.count(), 4);
        QCOMPARE(remark->text(), QString());
        QCOMPARE(lines.text(u"spbsm"), u"(01)06901234567892(17)981231(10)A(21)3"_s);

        form.findChild<Grid *>(u"DBGridEh1"_s)->setFocus(); // nor is it the code of an article
        lines.append();
        type(u"01069012345678921798123110A\x1d"
             u"213"_s);
        {
            const Answer again(u"此UDI码已扫描"_s, u"Esc"_s);
            press(u"Return"_s);
            QTest::qWait(50);
        }
        QCOMPARE(lines.count(), 4);

        lines.set(u"shl", 3);
        lines.post();
        const Answer counts(u"扫码核验数量"_s, [&] {
            type(u"S2"_s);
            press(u"Return"_s);
            {
                const Answer again(u"此商品编码已录入,请更换！"_s);
                type(u"S2"_s);
                press(u"Return"_s);
                QTest::qWait(10);
            }
            picture(QApplication::activeModalWidget(), u"devices-count"_s);
            {
                const Answer other(u"单据上没有此编码"_s);
                type(u"(01)06955555555552(17)981231(10)A"_s);
                press(u"Return"_s);
                QTest::qWait(10);
            }
            const Answer done(u"数量校对完成,请停止扫码！"_s);
            type(u"S,1"_s); // another piece, though S2 begins like it
            press(u"Return"_s);
            QCOMPARE(lines.number(u"Scan_shl"), 3.0);
            QApplication::activeModalWidget()->close();
        });
        checkByScanning(&form, form.document());
        form.document().discard();
    }

    // Where nobody knows what a code of this product has, it has what it says.
    void withoutService()
    {
        installService(u"PartnerGate"_s, [](const QString &, const TParcel &) -> TParcel {
            return { { u"msg_code"_s, u"1"_s } };
        });
        KeyedDocument receipt(session, u"120"_s);
        receipt.type(u"danwbh"_s, u"01010001"_s);
        receipt.type(u"huowname"_s, u"常温库"_s);
        scan(receipt, { u"(17)981231(10)N"_s, u"(10)M(21)1"_s, u""_s }); // the last one waits for more
        for (const bool hasSerial : { true, false }) { // the clerk looks at the box, once for all of its kind
            DeviceScan others(receipt.document, receipt.lines, receipt.clerk);
            receipt.clerk.answer = hasSerial;
            receipt.clerk.said.clear();
            others.take(u"01069012345678921026081121S2"_s);
            others.take(u"01069012345678921026081221S2"_s);
            QCOMPARE(receipt.clerk.said.size(), 1);
        }
        QCOMPARE(counted(receipt.document.lines()),
            u"1/1 N 2098-12-31, 1/1 M/1 , 1/1 260811/S2 , 1/1 260812/S2 , 1/1 26081121S2 , 1/1 26081221S2 "_s);
        receipt.document.discard();
    }
};

QTEST_MAIN(DeviceScanTest)
#include "DeviceScanTest.moc"
