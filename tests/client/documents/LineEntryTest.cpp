#include "platform/data/IniFile.h"
#include "tests/client/documents/AnyDocument.h"
#include "tests/support/TestShop.h"

using namespace Qt::StringLiterals;

// What a clerk is asked, told and refused while she keys in lines.
class LineEntryTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

    Rows run(const QString &sql, const Values &values = {}) { return shop.database().run(sql, values); }

    // The words of the refusal; empty when there is none.
    template <class Work> static QString refusal(Work &&work)
    {
        try {
            work();
            return {};
        } catch (const Refused &refused) {
            return refused.text;
        }
    }

private slots:
    void initTestCase()
    {
        registerDocumentCommands();
        User user;
        user.name = u"陆子安"_s;
        user.level = u"总部"_s;
        session.setUser(user);
    }

    void newLines()
    {
        KeyedDocument keyed(session, u"120"_s);
        Dataset &lines = keyed.document.lines();
        QCOMPARE(refusal([&] { lines.append(); }), u"请先确定货位，然后再填写商品"_s);
        QCOMPARE(keyed.clerk.at, u"huowname"_s);
        QCOMPARE(lines.count(), 0);

        keyed.type(u"huowname"_s, u"常温库"_s);
        lines.append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s); // nobody sells yet
        QCOMPARE(keyed.clerk.said, QStringList{ u"请先选择进货单位,再选择商品!"_s });
        QCOMPARE(keyed.clerk.at, u"danwbh"_s);
        QCOMPARE(lines.text(u"spbh"), QString());

        keyed.type(u"danwbh"_s, u"01010001"_s);
        for (int i = 1; i <= 3; ++i) {
            if (i > 1)
                lines.append();
            keyed.typeCell(u"spbh"_s, u"0101000%1"_s.arg(i));
            keyed.typeCell(u"shl"_s, QString::number(i));
            lines.post();
        }
        QCOMPARE(keyed.document.totals().value(u"shl").toDouble(), 6.0);
        lines.moveTo(1);
        lines.remove();
        QCOMPARE(lines.valueAt(1, u"dj_sn").toInt(), 3);
        QCOMPARE(lines.valueAt(1, u"dj_sort").toInt(), 2);
        lines.append();
        QCOMPARE(lines.integer(u"dj_sn"), 4);
        QCOMPARE(lines.integer(u"dj_sort"), 3);
    }

    // Which goods there are depends on who gets them.
    void partnersComeFirst_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("box");
        QTest::newRow("request") << u"410"_s << u"to_fdmch"_s;
        QTest::newRow("delivery") << u"420"_s << u"danwbh"_s;
        QTest::newRow("return to the warehouse") << u"430"_s << u"danwbh"_s;
    }
    void partnersComeFirst()
    {
        QFETCH(QString, type);
        QFETCH(QString, box);
        KeyedDocument keyed(session, type);
        keyed.document.lines().append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        QCOMPARE(keyed.clerk.said, QStringList{ u"请先选择门店,再选择商品!"_s });
        QCOMPARE(keyed.clerk.at, box);
    }

    // Another article has other batches.
    void goodsReplaced()
    {
        KeyedDocument keyed(session, u"120"_s);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.type(u"huowname"_s, u"常温库"_s);
        Dataset &line = keyed.document.lines();
        line.append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        keyed.typeCell(u"pihao"_s, u"P1"_s);
        keyed.typeCell(u"sxrq"_s, u"209812"_s);
        line.set(u"xgdjbh", u"JHG00010000"_s);
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        QCOMPARE(line.text(u"pihao"), u"P1"_s);
        keyed.typeCell(u"spbh"_s, u"01010002"_s);
        QCOMPARE(line.text(u"pihao") + line.text(u"sxrq") + line.text(u"xgdjbh"), QString());
        QCOMPARE(line.text(u"huowname"), u"常温库"_s);
    }

    // Whoever types what can't be stored is told at once, and the rest of the line stays as it was.
    void refusedInItsCell()
    {
        KeyedDocument keyed(session, u"120"_s);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.type(u"huowname"_s, u"常温库"_s);
        Dataset &line = keyed.document.lines();
        line.append();
        for (const auto &[column, text] :
            { std::pair(u"spbh"_s, u"01010001"_s), { u"shl"_s, u"5"_s }, { u"hshj"_s, u"8"_s } })
            keyed.typeCell(column, text);
        const Values before = line.values();
        QCOMPARE(refusal([&] { keyed.typeCell(u"shl"_s, u"0.125"_s); }), u"数量 0.125 最多两位小数，请重新填写"_s);
        QCOMPARE(refusal([&] { keyed.typeCell(u"hsje"_s, u"40.001"_s); }), u"金额 40.001 最多两位小数，请重新填写"_s);
        for (const Values::Value &each : before)
            QCOMPARE(line.text(each.name), each.value.toString().trimmed());
    }

    // The cost of all that a location holds; leaving it as it was is no gift.
    void costAdjusted()
    {
        KeyedDocument keyed(session, u"330"_s);
        keyed.type(u"huowname"_s, u"阴凉柜"_s);
        keyed.document.lines().append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        QVERIFY(keyed.document.lines().number(u"shl") > 0);
        keyed.document.lines().post();
        QCOMPARE(keyed.clerk.said, QStringList());
    }

    // A count is compared with the stock of its own batch, as it is then.
    void counted()
    {
        run(u"insert into Store_pihao_pici (GuidPiCi, hw, spid, shl, pihao) "
            "select 'SECOND', 'HWI00000003', spid, 7, 'P2' from spkfk where spbh = '01010001'"_s);
        KeyedDocument keyed(session, u"323"_s);
        Dataset &lines = keyed.document.lines();
        keyed.type(u"huowname"_s, u"阴凉柜"_s);
        keyed.clerk.suits = [](const Rows::Row &row) { return row.text(u"pihao") != u"P2"; };
        const auto add = [&] {
            lines.append();
            keyed.typeCell(u"spbh"_s, u"01010001"_s);
            return lines.number(u"zhmshl");
        };
        const double book = add();
        QCOMPARE(refusal([&] { lines.post(); }), u"请填写实盘数量，没有货时填 0"_s);
        run(u"update Store_pihao_pici set shl = shl - 1 where GuidPiCi = :GuidPiCi"_s, lines.values());
        keyed.typeCell(u"shpshl"_s, u"0"_s);
        lines.post();
        QCOMPARE(lines.number(u"psshl"), book - 1);
        QCOMPARE(add(), 0.0); // another part of it
        keyed.typeCell(u"shpshl"_s, u"4"_s);
        keyed.clerk.suits = [](const Rows::Row &row) { return row.text(u"pihao") == u"P2"; };
        keyed.lines.chooseAgain(u"pihao"_s);
        QCOMPARE(lines.number(u"zhmshl"), 7.0);
        QCOMPARE(lines.number(u"psshl"), 3.0);
    }

    void transfersNeedTwoPlaces()
    {
        KeyedDocument keyed(session, u"314"_s);
        Dataset &lines = keyed.document.lines();
        keyed.type(u"dchwname"_s, u"常温库"_s);
        QCOMPARE(refusal([&] { lines.append(); }), u"请先确定调入货位，然后再填写商品"_s);
        keyed.type(u"drhwname"_s, u"常温库"_s);
        QCOMPARE(refusal([&] { lines.append(); }), u"调入调出货位不能相同，请重新确定货位名称"_s);
        keyed.type(u"drhwname"_s, u"营业大厅"_s);
        lines.append();
        QCOMPARE(lines.text(u"dchw") + lines.text(u"drhw"), u"HWI00000002HWI00000001"_s);
    }

    void typedDates_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("column");
        QTest::addColumn<int>("days"); // from today
        QTest::addColumn<QString>("says"); // refused or told
        QTest::addColumn<bool>("taken");
        const QString over = u"填写日期已经失效,请注意!"_s, soon = u"填写有效期至已经小于180天,请注意!"_s;
        QTest::newRow("made today") << u"120"_s << u"baozhiqi"_s << 0 << QString() << true;
        QTest::newRow("made tomorrow") << u"120"_s << u"baozhiqi"_s << 1 << u"填写生产日期不大于今天,请注意!"_s
                                       << false;
        QTest::newRow("expires today") << u"120"_s << u"sxrq"_s << 0 << over << false;
        QTest::newRow("expires in 179 days") << u"120"_s << u"sxrq"_s << 179 << soon << true;
        QTest::newRow("expires in 180 days") << u"120"_s << u"sxrq"_s << 180 << QString() << true;
        QTest::newRow("opening stock may be old") << u"130"_s << u"sxrq"_s << 0 << QString() << true;
    }
    void typedDates()
    {
        QFETCH(QString, type);
        QFETCH(QString, column);
        QFETCH(int, days);
        QFETCH(QString, says);
        QFETCH(bool, taken);
        KeyedDocument keyed(session, type);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.type(u"huowname"_s, u"常温库"_s);
        keyed.document.lines().append();
        const QString day = session.now().date().addDays(days).toString(u"yyyy-MM-dd"_s);
        const QString refused = refusal([&] { keyed.typeCell(column, QString(day).remove(u'-')); });
        QCOMPARE(refused + keyed.clerk.said.join(u' '), says);
        QCOMPARE(keyed.document.lines().text(column), taken ? day : QString());
        if (!taken || says.isEmpty())
            return;
        keyed.typeCell(column, u"209812"_s);
        keyed.typeCell(column, QString(day).remove(u'-')); // told again, since it was put right
        QCOMPARE(keyed.clerk.said.size(), 2);
    }

    // A sale at 0, below cost and near its expiry.
    void pricesOfSales()
    {
        KeyedDocument keyed(session, u"220"_s);
        Dataset &lines = keyed.document.lines();
        keyed.type(u"danwbh"_s, u"01010001"_s);
        lines.append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        keyed.typeCell(u"shl"_s, u"1"_s);
        const double price = lines.number(u"hshj"), cost = lines.number(u"chbdj");
        QVERIFY(price > cost && cost > 0);

        keyed.typeCell(u"hshj"_s, u"0"_s);
        keyed.clerk.answer = false;
        QCOMPARE(refusal([&] { lines.post(); }), u"含税价不能为零，请重新输入"_s);
        QCOMPARE(keyed.clerk.at, u"hshj"_s);
        keyed.clerk.answer = true;
        lines.post();
        QCOMPARE(keyed.clerk.said.count(u"请确定该商品是否赠品"_s), 2);
        lines.set(u"beizhu", u"赠品"_s);
        lines.post(); // it is known by now
        QCOMPARE(keyed.clerk.said.count(u"请确定该商品是否赠品"_s), 2);

        keyed.typeCell(u"hshj"_s, QString::number(cost / 2));
        QVERIFY(refusal([&] { lines.post(); }).startsWith(u"当前售价已经低于成本价,不能销售,成本价为："_s));
        keyed.clerk.answer = std::nullopt;
        QCOMPARE(refusal([&] { lines.post(); }), u"对不起，低于成本价，你不能销售此商品"_s);
        keyed.clerk.answer = false;
        lines.post();
        QVERIFY(keyed.clerk.said.last().startsWith(u"当前售价已经低于成本价,但可以销售"_s));
        keyed.clerk.said.clear();
        lines.set(u"chbdj", cost * 2); // another batch, which costs more
        lines.post();
        QVERIFY(keyed.clerk.said.contains(u"当前售价已经低于成本价，请选择 是/否 拦截"_s));
    }

    void aWarningComesOnceForALine()
    {
        KeyedDocument keyed(session, u"220"_s);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        const auto enter = [&] {
            keyed.document.lines().append();
            keyed.typeCell(u"spbh"_s, u"01010001"_s);
            keyed.typeCell(u"shl"_s, u"1.5"_s);
            keyed.typeCell(u"shl"_s, u"2.5"_s);
        };
        enter();
        keyed.document.lines().post();
        enter();
        QCOMPARE(keyed.clerk.said.filter(u"输入值含有小数"_s).size(), 2);
    }

    // Whichever cell a price follows from.
    void eachWrongValueIsTold()
    {
        KeyedDocument keyed(session, u"120"_s);
        Dataset &lines = keyed.document.lines();
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.type(u"huowname"_s, u"常温库"_s);
        lines.append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        keyed.typeCell(u"shl"_s, u"10"_s);
        for (const int days : { 100, 70 })
            keyed.typeCell(u"sxrq"_s, session.now().date().addDays(days).toString(u"yyyyMMdd"_s));
        QCOMPARE(keyed.clerk.said.filter(u"小于180天"_s).size(), 2);

        const double price = lines.number(u"hshj");
        const auto told = [&keyed] { return keyed.clerk.said.filter(u"相差五倍"_s).size(); };
        for (const auto &[column, typed] :
            { std::pair(u"hshj"_s, price * 10), std::pair(u"hsje"_s, price), std::pair(u"je"_s, price / 2) }) {
            const qsizetype before = told();
            keyed.typeCell(column, QString::number(typed));
            lines.post();
            QCOMPARE(told(), before + 1);
        }
        keyed.typeCell(u"hshj"_s, QString::number(price));
        lines.post();
        keyed.clerk.written = u"15"_s; // meant as 85
        keyed.lines.discount(LineEntry::Goods::All);
        QCOMPARE(told(), 4);
    }

    void moreThanThereIs()
    {
        KeyedDocument keyed(session, u"220"_s);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.document.lines().append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        QVERIFY(refusal([&] { keyed.typeCell(u"shl"_s, u"100000"_s); }).contains(u"库存不足"_s));
        QCOMPARE(keyed.document.lines().number(u"shl"), 0.0);
        QCOMPARE(refusal([&] { keyed.typeCell(u"shl"_s, u"two"_s); }), u"“two”不是数字，请重新输入。"_s);
        QCOMPARE(refusal([&] { keyed.typeCell(u"shl"_s, u" "_s); }), u"数量输入值不能为空，请重新填写"_s);
        QCOMPARE(refusal([&] { keyed.document.lines().post(); }), u"数量不能为零"_s);
    }

    // What speaks against goods when they are chosen.
    void choosingGoods_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("change");
        QTest::addColumn<QString>("says");
        const QString batch = u"update Store_pihao_pici set "_s, goods = u"update spkfk set "_s,
                      partner = u"update mchk set "_s;
        QTest::newRow("good") << u"212"_s << batch + u"sxrq = '2039-01'"_s << QString();
        QTest::newRow("expired") << u"212"_s << batch + u"sxrq = '2020-01'"_s << u"有效期至已经失效,请停止销售!"_s;
        QTest::newRow("locked") << u"212"_s << batch + u"dangqzht = '锁定'"_s
                                << u"此商品已经被锁定,不能发生业务,请联系质管部处理!"_s;
        QTest::newRow("set aside") << u"212"_s << u"update huoweizl set hwlx = '退货区' where hwlx = '陈列区'"_s
                                   << u"此商品已经被锁定,不能发生业务,请联系质管部处理!"_s;
        QTest::newRow("locked, back to the supplier")
            << u"121"_s << batch + u"dangqzht = '锁定', pici_dwID = 'DWI00010000'"_s << QString();
        QTest::newRow("out of scope")
            << u"212"_s << goods + u"businessscope = '蛋白同化制剂', jixing = ''"_s
            << u"此商品所属经营范围【蛋白同化制剂】,不在【澜川和润制药有限公司】的经营范围中,不能发生业务,请联系质管部解决!"_s;
        QTest::newRow("codeine")
            << u"212"_s << goods + u"businessscope = '蛋白同化制剂', gsp_yshshx = '含可待因类'"_s
            << u"此商品是<含可待因类>,客户的经营范围里没有<含可待因类或者不是本省零售终端>,不能发生业务!"_s;
        QTest::newRow("insulin for a shop") << u"212"_s
                                            << goods + u"businessscope = '蛋白同化制剂', gsp_yshshx = '胰岛素'; "_s
                + partner + u"OperationMode = '零售'"_s
                                            << QString();
        QTest::newRow("termination")
            << u"212"_s << goods + u"gsp_yshshx = '终止妊娠类'; "_s + partner + u"OperationMode = '零售'"_s
            << u"此商品是<终止妊娠类>,客户的经营范围里没有<医疗机构执业许可证>,不能发生业务!"_s;
    }
    void choosingGoods()
    {
        QFETCH(QString, type);
        QFETCH(QString, change);
        QFETCH(QString, says);
        try {
            shop.database().transaction([&] {
                shop.database().runScript(
                    (change + u"; update Store_pihao_pici set sxrq = '2039-01' where sxrq <> '2020-01'"_s).toUtf8());
                KeyedDocument keyed(session, type);
                keyed.type(u"danwbh"_s, u"01010001"_s);
                keyed.document.lines().append();
                keyed.typeCell(u"spbh"_s, u"01010001"_s);
                QCOMPARE(keyed.clerk.said.value(0), says);
                QCOMPARE(keyed.document.lines().text(u"spid").isEmpty(), !says.isEmpty());
                throw Refused(); // the next case starts afresh
            });
        } catch (const Refused &refused) {
            QCOMPARE(refused.text, QString());
        }
    }

    void lastPrice()
    {
        run(u"insert into tejia (dwbh, spid, lasthshsj, lastshj) select m.dwbh, g.spid, 7.91, 7 from mchk m, spkfk g "
            "where m.danwbh = '01010001' and g.spbh = '01010001'"_s);
        KeyedDocument keyed(session, u"212"_s);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.document.lines().append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        QCOMPARE(keyed.document.lines().number(u"hshj"), 7.91);
        QCOMPARE(keyed.document.lines().number(u"dj"), 7.0);
    }

    // Lines come back after their window was closed, and may then be for somebody else.
    void lastPriceOfAnother()
    {
        run(u"delete from tmp_dj_XSG212"_s);
        {
            KeyedDocument closed(session, u"212"_s);
            closed.type(u"danwbh"_s, u"01010001"_s);
            closed.document.lines().append();
            closed.typeCell(u"spbh"_s, u"01010001"_s);
            closed.clerk.answer = false; // a low price stops nothing
            closed.typeCell(u"shl"_s, u"2"_s);
            closed.document.lines().post();
            QCOMPARE(closed.document.lines().number(u"hshj"), 7.91);
        }
        KeyedDocument next(session, u"212"_s);
        next.type(u"danwbh"_s, u"01010002"_s);
        QCOMPARE(next.document.lines().number(u"hshj"),
            run(u"select hshsj from spkfk where spbh = '01010001'"_s).first().number(u"hshsj"));
        next.document.discard();
    }

    // What is there already is priced for the new customer, and refused when that one may not have it.
    void customerChanged()
    {
        run(u"insert into tejia (dwbh, spid, lasthshsj, lastshj) select m.dwbh, g.spid, 20 + right(danwbh, "
            u"1)::integer, 20 "
            "from mchk m, spkfk g where m.danwbh in ('02010001', '02010002') and g.spbh = '01020001'"_s);
        KeyedDocument keyed(session, u"212"_s);
        keyed.type(u"danwbh"_s, u"02010001"_s);
        Dataset &lines = keyed.document.lines();
        for (const QString &price : { QString(), u"30"_s }) {
            lines.append();
            keyed.typeCell(u"spbh"_s, u"01020001"_s);
            keyed.typeCell(u"shl"_s, u"2"_s);
            if (!price.isEmpty())
                keyed.typeCell(u"hshj"_s, price);
            lines.post();
        }
        QCOMPARE(lines.textAt(0, u"hsje"), u"42"_s);
        keyed.clerk.answer = false;
        keyed.type(u"danwbh"_s, u"02010002"_s);
        QCOMPARE(lines.textAt(0, u"hsje") + u' ' + lines.textAt(1, u"hsje"), u"42 60"_s);
        keyed.clerk.answer = true;
        keyed.type(u"danwbh"_s, u"02010001"_s);
        keyed.type(u"danwbh"_s, u"02010002"_s);
        QCOMPARE(lines.textAt(0, u"hsje") + u' ' + lines.textAt(1, u"hsje"), u"44 44"_s);
        QVERIFY(refusal([&] { keyed.type(u"danwbh"_s, u"02040003"_s); }).contains(u"经营范围"_s));
        keyed.type(u"danwbh"_s, u"02010003"_s); // pays the list price, as the refused one would
        QVERIFY(lines.textAt(0, u"hsje") != u"44");
        keyed.document.discard();
    }

    // A code or a scanned barcode is enough, a part of the name asks.
    void exactGoods_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<int>("lists");
        QTest::newRow("code") << u"01010001"_s << 0;
        QTest::newRow("barcode") << run(u"select sptm from spkfk where spbh = '01010001'"_s).first().text(u"sptm") << 0;
        QTest::newRow("beginning") << u"0101000"_s << 1;
    }
    void exactGoods()
    {
        QFETCH(QString, typed);
        QFETCH(int, lists);
        KeyedDocument keyed(session, u"110"_s);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.document.lines().append();
        keyed.typeCell(u"spbh"_s, typed);
        QCOMPARE(keyed.clerk.lists.size(), lists);
        QCOMPARE(keyed.document.lines().text(u"spbh"), u"01010001"_s);
    }

    // A double click on the code of a sales order line takes several batches at once. What may not be sold is left out.
    void severalGoods_data()
    {
        QTest::addColumn<bool>("stopsAtCost");
        QTest::addColumn<QString>("lines");
        QTest::newRow("all") << false << u"1 1,2 1,3 1,4 1"_s;
        QTest::newRow("three cost more than they bring") << true << u"1 1"_s;
    }
    void severalGoods()
    {
        QFETCH(bool, stopsAtCost);
        KeyedDocument keyed(session, u"212"_s);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.document.lines().append();
        keyed.clerk.answer = stopsAtCost;
        keyed.clerk.several = 4;
        keyed.lines.chooseAgain(u"spbh"_s);
        QCOMPARE(keyed.clerk.lists, QStringList{ u"Tdj_SelectDBGridEhColumn_Muti"_s });
        QTEST(run(u"select string_agg(dj_sn || ' ' || shl, ',' order by dj_sn) from tmp_dj_XSG212 where gzid = :gzid"_s,
                  { { u"gzid"_s, keyed.document.id() } })
                  .value(0, 0)
                  .toString(),
            "lines");
        QCOMPARE(keyed.clerk.said.last().count(u"没有加入"_s), stopsAtCost ? 3 : 0);
        keyed.document.discard();
    }

    // Other boxes of the same goods: as many, for as much. Who hasn't said how many says it next.
    void anotherBatch()
    {
        for (const QString &type : { u"212"_s, u"220"_s }) {
            KeyedDocument keyed(session, type);
            Dataset &lines = keyed.document.lines();
            keyed.type(u"danwbh"_s, u"01010001"_s);
            lines.append();
            keyed.typeCell(u"spbh"_s, u"01010001"_s);
            keyed.clerk.several = 1;
            keyed.lines.chooseAgain(u"pihao"_s);
            QCOMPARE(lines.number(u"shl"), 0.0);
            QCOMPARE(lines.state(), Dataset::State::Insert);
            keyed.typeCell(u"shl"_s, u"8"_s);
            keyed.typeCell(u"hshj"_s, u"123"_s);
            lines.post();
            keyed.lines.chooseAgain(u"pihao"_s);
            QCOMPARE(lines.number(u"shl"), 8.0);
            QCOMPARE(lines.number(u"hsje"), 984.0);
            keyed.document.discard();
        }
    }

    // Where the shop wants it, the goods are followed by the question where they lie.
    void choosingPlaces()
    {
        run(u"update dj_gsetup set shurz = '是' where shezhibs = 'isno_hint_hw' and djlx in ('120', '121')"_s);
        run(u"update Store_pihao_pici set pici_dwID = '', sxrq = to_char(current_date + 5, 'yyyy-mm-dd') where spid = "
            "(select spid from spkfk where spbh = '01010002')"_s);
        for (const QString &type : { u"120"_s, u"121"_s }) {
            KeyedDocument keyed(session, type);
            keyed.type(u"danwbh"_s, u"01010001"_s);
            keyed.type(u"huowname"_s, u"常温库"_s);
            keyed.document.lines().append();
            keyed.typeCell(u"spbh"_s, u"01010002"_s);
            QCOMPARE(keyed.clerk.lists.last(), u"Tdj_SelectHwFa"_s);
            QVERIFY(keyed.clerk.said.contains( // within a week: back to the supplier they may go
                type == u"121" ? u"有效期至已到期,请注意!"_s : u"有效期至已到期,请停止销售!"_s));
            QCOMPARE(keyed.document.lines().text(u"spbh"), u"01010002"_s); // goods are taken without a place, too
            keyed.document.lines().set({ { u"GuidPiCi"_s, u"{that lies there}"_s } });
            if (type == u"120") {
                keyed.typeCell(u"pihao"_s, u"N1"_s);
                QCOMPARE(keyed.document.lines().text(u"GuidPiCi"), QString());
            }
        }
    }

    // A batch that can't be chosen isn't sold either by who leaves the list.
    void refusedPlace()
    {
        run(u"update dj_gsetup set shurz = '是' where shezhibs = 'isno_hint_hw' and djlx = '220'"_s);
        run(u"update Store_pihao_pici set sxrq = to_char(current_date + 5, 'yyyy-mm-dd') where spid = "
            "(select spid from spkfk where spbh = '01010002')"_s);
        KeyedDocument keyed(session, u"220"_s);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.type(u"huowname"_s, u"常温库"_s);
        keyed.document.lines().append();
        QCOMPARE(refusal([&] { keyed.typeCell(u"spbh"_s, u"01010002"_s); }), u"有效期至已到期,请停止销售!"_s);
        QCOMPARE(keyed.clerk.lists.last(), u"Tdj_SelectHwFa"_s);
        QCOMPARE(keyed.document.lines().text(u"spid"), QString());
        run(u"update dj_gsetup set shurz = '否' where shezhibs = 'isno_hint_hw' and djlx = '220'"_s);
    }

    // The place chosen last counts, not that of the batch from which the goods were taken.
    void chosenPlace()
    {
        run(u"update dj_gsetup set shurz = '是' where shezhibs = 'isno_hint_hw' and djlx = '220'"_s);
        run(u"update zl_sel_fa set zdysqls = 'select ''R9'' as hw, ''R9'' as pihao' where fangabh = 'HW_SP'"_s);
        KeyedDocument keyed(session, u"220"_s);
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.document.lines().append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        QCOMPARE(keyed.document.lines().text(u"hw") + keyed.document.lines().text(u"pihao"), u"R9R9"_s);
        run(u"update dj_gsetup set shurz = '否' where shezhibs = 'isno_hint_hw' and djlx = '220'"_s);
    }

    // Special prices stay, and a question comes before goods go below their cost.
    void discounts()
    {
        run(u"update spkfk set is_tjsp = '是' where spbh = '01010002'"_s);
        run(u"delete from tmp_dj_XSA220"_s);
        KeyedDocument keyed(session, u"220"_s);
        Dataset &lines = keyed.document.lines();
        keyed.type(u"danwbh"_s, u"01010001"_s);
        for (const QString &goods : { u"01010001"_s, u"01010002"_s }) {
            lines.append();
            keyed.typeCell(u"spbh"_s, goods);
            keyed.typeCell(u"shl"_s, u"2"_s);
            keyed.typeCell(u"hshj"_s, u"100"_s);
            lines.post();
        }
        const auto prices = [&] { return lines.textAt(0, u"hshj") + u' ' + lines.textAt(1, u"hshj"); };
        keyed.clerk.written = u"80"_s;
        keyed.lines.discount(LineEntry::Goods::All);
        QCOMPARE(prices(), u"80 100"_s);
        QCOMPARE(keyed.document.totals().value(u"hsje").toDouble(), 360.0);
        lines.moveTo(1);
        keyed.lines.discount(LineEntry::Goods::Current);
        QCOMPARE(prices(), u"80 80"_s);
        keyed.clerk.written = u"10"_s;
        keyed.clerk.answer = false;
        keyed.lines.discount(LineEntry::Goods::All);
        QCOMPARE(prices(), u"80 80"_s);
        for (const QString &rate : { u"0"_s, u"-5"_s, u"101"_s, u"8-5"_s }) {
            keyed.clerk.written = rate;
            QVERIFY(!refusal([&] { keyed.lines.discount(LineEntry::Goods::All); }).isEmpty());
        }
    }

    // The server may be far away: what goes over all lines asks it no more often when there are many.
    void manyLines()
    {
        for (const int count : { 5, 50 }) {
            const auto fill = [&](KeyedDocument &keyed) {
                keyed.type(u"danwbh"_s, u"01010001"_s);
                run(u"delete from "_s + keyed.definition.workTable());
                run(uR"(
                    insert into %1 (gzid, dj_sn, dj_sort, clientid, RowGuid, spid, spbh, spmch, shl, hshj, hsje, gsp_check)
                    select :gzid, n, n, :client, 'many' || n, spid, spbh, spmch, 2, 100, 200, '合格'
                    from (select *, row_number() over (order by spid) as n from spkfk where is_tjsp <> '是') g where n <= :count)"_s
                        .arg(keyed.definition.workTable()),
                    { { u"gzid"_s, keyed.document.id() }, { u"client"_s, session.clientId() }, { u"count"_s, count } });
                keyed.document.lines().reopen();
            };
            KeyedDocument sale(session, u"220"_s), arrival(session, u"112"_s);
            fill(sale);
            fill(arrival);
            const auto allows = [&](int most, const std::function<void()> &work) {
                const int before = shop.database().roundTrips();
                work();
                const int trips = shop.database().roundTrips() - before;
                QVERIFY2(trips <= most, qPrintable(u"%1 for %2 lines"_s.arg(trips).arg(count)));
            };
            sale.clerk.written = u"80"_s;
            allows(5, [&] { sale.lines.discount(LineEntry::Goods::All); });
            QCOMPARE(sale.document.totals().value(u"hsje").toDouble(), 160.0 * count);
            allows(12, [&] { sale.type(u"danwbh"_s, u"01010002"_s); });
            allows(4, [&] { arrival.lines.mark(u"不合格"_s, true); });
            allows(4, [&] { arrival.lines.mark(u"合格"_s, true); });
            run(u"delete from "_s + arrival.definition.workTable());
        }
    }

    // The order names the price, not the list of goods.
    void moreOfWhatWasOrdered()
    {
        KeyedDocument order(session, u"110"_s), arrival(session, u"111"_s);
        const auto add = [](KeyedDocument &keyed) {
            keyed.document.lines().append();
            keyed.typeCell(u"spbh"_s, u"01010001"_s);
            keyed.typeCell(u"shl"_s, u"10"_s);
        };
        order.type(u"danwbh"_s, u"01010001"_s);
        AnyDocument::fillHead(order);
        add(order);
        order.typeCell(u"hshj"_s, u"5.01"_s);
        const QString number = order.save();
        arrival.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == number; };
        arrival.command(u"dj_tiqu_TQ_JHF"_s);
        add(arrival);
        QCOMPARE(arrival.document.lines().number(u"hsje"), 50.1);
        arrival.document.lines().moveTo(0);
        arrival.typeCell(u"spbh"_s, u"01010001"_s); // the same again
        QCOMPARE(arrival.document.lines().number(u"hsje"), 50.1);
        arrival.document.discard();
    }

    void inspection()
    {
        KeyedDocument keyed(session, u"112"_s);
        Dataset &lines = keyed.document.lines();
        keyed.type(u"danwbh"_s, u"01010001"_s);
        keyed.type(u"huowname"_s, u"常温库"_s);
        lines.append();
        keyed.typeCell(u"spbh"_s, u"01010001"_s);
        keyed.typeCell(u"shl"_s, u"3.5"_s);
        lines.set({ { u"jshshl"_s, 2 }, { u"dhshl"_s, 5.5 }, { u"gsp_check"_s, u"部分不合格"_s } });
        lines.post();
        const double retail = lines.number(u"lshje");
        keyed.lines.splitCurrent();
        QStringList parts;
        double retailOfParts = 0;
        for (int row = 0; row < lines.count(); ++row) {
            parts += lines.textAt(row, u"shl") + u'+' + lines.textAt(row, u"jshshl") + lines.textAt(row, u"gsp_check");
            retailOfParts += lines.valueAt(row, u"lshje").toDouble();
        }
        QCOMPARE(parts, (QStringList{ u"1+2部分不合格"_s, u"1+0合格"_s, u"1+0合格"_s, u"0.5+0合格"_s }));
        QCOMPARE(retailOfParts, retail);
        keyed.lines.mark(u"不合格"_s, true);
        lines.moveTo(2);
        keyed.lines.mark(u"合格"_s, false);
        lines.append();
        keyed.lines.mark(u"合格"_s, false); // the empty line, not the one above
        lines.append();
        keyed.lines.copyCurrent();
        QCOMPARE(lines.count(), 4);
        QCOMPARE(run(u"select string_agg(gsp_check, ' ' order by dj_sn) from tmp_dj_JHG112"_s).value(0, 0).toString(),
            u"不合格 不合格 合格 不合格"_s);
        keyed.lines.setPlace(
            { { u"hw"_s, u"HWI00000003"_s }, { u"hwbh"_s, u"HW003"_s }, { u"huowname"_s, u"阴凉柜"_s } });
        QCOMPARE(lines.text(u"huowname"), u"阴凉柜"_s);
        QCOMPARE(run(u"select count(*) from tmp_dj_JHG112 where hw = 'HWI00000003'"_s).value(0, 0).toInt(), 4);
        lines.moveTo(2);
        QCOMPARE(lines.text(u"gsp_check"), u"合格"_s);
        keyed.typeCell(u"spbh"_s, u"01010002"_s);
        QCOMPARE(lines.text(u"gsp_check"), u"未检"_s);
    }
};

QTEST_GUILESS_MAIN(LineEntryTest)
#include "LineEntryTest.moc"
