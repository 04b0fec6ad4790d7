#include "client/trace/Trace.h"
#include "client/documents/commands/Commands.h"
#include "client/query/QueryWindow.h"
#include "client/shell/DeviceDatabase.h"
#include "client/shell/Services.h"
#include "client/trace/DeviceCodesDialog.h"
#include "client/trace/Movement.h"
#include "client/trace/TracePlatform.h"
#include "exchange/nodes/MiddlewareSettings.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "tests/client/documents/KeyedDocument.h"
#include "tests/client/nodes/ServedDatabase.h"
#include "tests/client/retail/OpenTill.h"
#include "tests/exchange/nodes/Client.h"
#include "tests/support/WebStandIn.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QPlainTextEdit>
#include <QPushButton>

namespace {

// As the platform writes it.
QByteArray told(const QJsonObject &result)
{
    return QJsonDocument({ { u"msg_code"_s, u"SUCCESS"_s }, { u"result_jsontext"_s, result } }).toJson();
}
const QByteArray refused = R"({"msg_code": "FAIL", "msg_info": "企业没有权限"})", garbled = "<html>502</html>";

QJsonObject shipped(const QString &drug)
{
    return { { u"bill_code"_s, u"CK2612001"_s }, { u"bill_time"_s, u"2026-12-30 09:00:00"_s },
        { u"from_user_name"_s, u"松汀瑞渡制药"_s }, { u"from_ref_user_id"_s, u"S1"_s },
        { u"drug_ent_base_info_id"_s, drug }, { u"physic_name"_s, u"布洛芬"_s }, { u"produce_batch_no"_s, u"P7"_s },
        { u"code_count"_s, 2 } };
}

const QString firstCode = u"83456780000000000001"_s, secondCode = u"83456780000000000002"_s;
const QString expiry = QDate::currentDate().addYears(1).toString(Qt::ISODate); // before what the shop has: sold first

} // namespace

// The platforms stand at an address of this machine, and are slow, silent, refusing and garbled in turn.
class TraceTest : public QObject, OpenTill
{
    Q_OBJECT

private:
    WebStandIn platform;
    Modules modules;

    template <class Window = QWidget> std::unique_ptr<Window> show(const QString &module)
    {
        std::unique_ptr<QWidget> window(modules.find(module)->make(session, {}));
        window->resize(1170, 603);
        window->show();
        [&] { QVERIFY(QTest::qWaitForWindowActive(window.get())); }();
        window->setFocus(); // as the main window does
        return std::unique_ptr<Window>(static_cast<Window *>(window.release()));
    }
    static void waitFor(const QueryWindow &window) { QTRY_VERIFY(!window.isBusy()); }

    void drugAnswers(const QString &approval = {})
    {
        platform.answer = [approval](const QString &, const QJsonObject &question) {
            return told({ { u"code_full_info_dto"_s,
                QJsonArray{ QJsonObject{ { u"code"_s, question.value(u"codes"_s) }, { u"package_level"_s, u"1"_s },
                    { u"drug_ent_base_d_t_o"_s,
                        QJsonObject{ { u"physic_name"_s, u"布洛芬"_s }, { u"drug_ent_base_info_id"_s, u"D1"_s },
                            { u"approval_licence_no"_s, approval }, { u"pkg_spec_crit"_s, u"18袋"_s } } },
                    { u"code_produce_info_d_t_o"_s,
                        QJsonObject{ { u"produce_info_list"_s,
                            QJsonObject{ { u"produce_info_dto"_s,
                                QJsonArray{ QJsonObject{
                                    { u"batch_no"_s, u"P7"_s }, { u"expire_date"_s, expiry } } } } } } } } } } } });
        };
    }

private slots:
    void initTestCase()
    {
        registerTrace(modules);
        registerDocumentCommands();
        setUp(u"启用码上放心"_s, u"是"_s);
        setUp(u"追溯平台地址"_s, platform.address());
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        shop.database().run(u"update Chain_Info_FenDian set ref_ent_id = 'OWN'"_s);
        shop.database().run(u"update mchk set ref_ent_id = 'S1' where danwbh = '01010001'"_s);
        User user = session.user();
        user.department = u"采购部"_s;
        session.setUser(user);
        placeServices(session);
    }
    void cleanup() { platform.delay = 0; }

    // What was there stays until a good answer comes.
    void listOfDeliveries()
    {
        const auto window = show<QueryWindow>(u"Querylistupoutfrm"_s);
        platform.delay = 1200;
        platform.answer = [](const QString &, const QJsonObject &question) {
            QJsonObject line = shipped(u"D1"_s);
            line.insert(u"from_ent_name"_s, question.value(u"ref_ent_id"_s));
            return told({ { u"bill_up_out_detail_do"_s, QJsonArray{ line } } });
        };
        press(u"Alt+Z"_s);
        waitFor(*window);
        QTRY_COMPARE(window->rows(0).text(u"from_ent_name"), u"OWN"_s);
        picture(window.get(), u"deliveries"_s);
        platform.delay = 0;
        const std::pair<QString, QByteArray> failures[] = { { u"企业没有权限"_s, refused }, { u"无法识别"_s, garbled },
            { u"没有应答"_s, QByteArray() }, { u"无法识别"_s, told({ { u"other"_s, 1 } }) },
            { u"无法识别"_s, R"({"msg_code": "SUCCESS", "result_jsontext": "<502>"})" } };
        for (const auto &[text, reply] : failures) {
            platform.answer = [reply](const QString &, const QJsonObject &) { return reply; };
            const Answer box(text);
            press(u"Alt+Z"_s);
            QTest::qWait(50);
            QCOMPARE(value(u"select count(*) from msfx_lsyd_listupout"_s), u"1"_s);
        }
        platform.answer = [](const QString &, const QJsonObject &) { return told({}); };
        const Answer none(u"当前时间段无可显示数据"_s);
        press(u"Alt+Z"_s);
        waitFor(*window);
        QCOMPARE(window->rows(0).count(), 0);
    }

    // Each bill arrives once, whatever is heard of it.
    void otherBill_data()
    {
        QTest::addColumn<QByteArray>("first"); // answer to the upload; "silent" for none
        QTest::addColumn<bool>("hasArrived");
        QTest::addColumn<int>("sent");
        QTest::newRow("taken") << told({}) << true << 1;
        QTest::newRow("refused") << refused << false << 2;
        QTest::newRow("silent, lost") << QByteArray("silent") << false << 2;
        QTest::newRow("silent, taken") << QByteArray("silent") << true << 1;
        QTest::newRow("garbled, taken") << garbled << true << 1;
        QTest::newRow("closed, lost") << QByteArray() << false << 2;
    }
    void otherBill()
    {
        QFETCH(QByteArray, first);
        QFETCH(bool, hasArrived);
        QFETCH(int, sent);
        const QString codes = u',' + firstCode + u',' + secondCode;
        const int before = number(u"select count(*) from msfx_OtherBillRecord"_s);
        auto window = show(u"msfx_OtherChukufrm"_s);
        drugAnswers();
        scan(firstCode);
        scan(secondCode);
        QTRY_COMPARE(window->findChild<QLineEdit *>(u"batch_no"_s)->text(), u"P7"_s);
        {
            const Answer again(u"此商品已扫码"_s);
            scan(firstCode);
            QTest::qWait(20);
        }
        press(u"Tab, Tab"_s);
        type(u"损坏出库"_s);
        QList<QJsonObject> uploads;
        platform.answer = [&](const QString &function, const QJsonObject &question) -> std::optional<QByteArray> {
            if (function.endsWith(u"billstatus")) {
                if (!hasArrived)
                    return told({});
                return told({ { u"bill_deal_status_search_do"_s, QJsonArray{ uploads.last() } } });
            }
            if (!function.endsWith(u"uploadinoutbill"))
                return told({});
            uploads += question;
            if (uploads.size() > 1)
                return told({});
            return first == "silent" ? std::nullopt : std::optional(first);
        };
        const bool isTold = first != told({});
        if (isTold) {
            if (first == "silent") {
                QTimer::singleShot(1300, [] { press(u"Esc"_s); });
                press(u"Alt+S"_s);
            } else {
                const Answer failed(first == refused ? u"码上放心企业名称设置错误"_s : u"应答"_s);
                press(u"Alt+S"_s);
                QTest::qWait(100);
            }
            QTRY_VERIFY(!QApplication::activeModalWidget());
            QCOMPARE(number(u"select count(*) from msfx_OtherBillRecord"_s), before);
            if (first != refused) { // the program ends, and comes again
                window = show(u"msfx_OtherChukufrm"_s);
                picture(window.get(), u"movement-unanswered"_s);
                const Answer locked(u"请先按“同步信息”确认"_s);
                scan(u"83456780000000000003"_s);
                QTest::qWait(20);
            }
            QCOMPARE(window->findChild<QPlainTextEdit *>(u"cxm_TraceCode"_s)->toPlainText(), codes);
        }
        {
            const Answer done(u"上传成功"_s);
            press(u"Alt+S"_s);
            QTest::qWait(200);
        }
        QCOMPARE(uploads.size(), sent);
        QCOMPARE(uploads.last().value(u"bill_type"_s).toString(), u"215"_s);
        QCOMPARE(uploads.last().value(u"trace_codes"_s).toString(), codes);
        if (first != refused)
            QCOMPARE(uploads.last().value(u"bill_code"_s), uploads.first().value(u"bill_code"_s));
        QCOMPARE(value(u"select count(*) || max(bill_code) from msfx_OtherBillRecord"_s),
            QString::number(before + 1) + uploads.last().value(u"bill_code"_s).toString());
        QCOMPARE(window->findChild<QPlainTextEdit *>(u"cxm_TraceCode"_s)->toPlainText(), QString());
    }

    // Of two windows at one machine the first gets no answer: the other one reports its own codes all the same.
    void otherBillBesideAnother()
    {
        QStringList reported;
        bool isSilent = true;
        platform.answer = [&](const QString &function, const QJsonObject &question) -> std::optional<QByteArray> {
            if (function.endsWith(u"uploadinoutbill") && isSilent)
                return std::nullopt;
            if (function.endsWith(u"uploadinoutbill"))
                reported += question.value(u"trace_codes"_s).toString();
            return told({});
        };
        const auto fill = [](const QString &code) {
            type(code);
            press(u"Return, Tab, Tab"_s);
            type(u"盘盈入库"_s);
        };
        const auto other = show(u"msfx_OtherRukufrm"_s), first = show(u"msfx_OtherRukufrm"_s);
        fill(firstCode);
        QTimer::singleShot(1300, [] { press(u"Esc"_s); });
        press(u"Alt+S"_s);
        QTRY_VERIFY(!QApplication::activeModalWidget());
        isSilent = false;
        for (QWidget *const window : { other.get(), first.get() }) {
            window->activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(window));
            window->setFocus();
            if (window == other.get())
                fill(secondCode);
            const Answer done(u"上传成功"_s);
            press(u"Alt+S"_s);
            QTest::qWait(200);
        }
        QCOMPARE(reported, (QStringList{ u',' + secondCode, u',' + firstCode }));
    }

    // A drug goes its way by its codes: from the supplier's bill, whose drug the shop doesn't know yet, to the
    // customer.
    void fromSupplierToCustomer()
    {
        shop.database().run(
            u"update spkfk set drug_ent_base_info_id = '', msfx_ProductCode = '', is_gsp = '否'"_s); // as keyed by the
                                                                                                     // shop
        drugAnswers(value(u"select pizhwh from spkfk where spbh = '01020001'"_s));
        {
            const auto matching = show(u"GetProductCodeFrm"_s);
            for (const QString &goods : { u"01010001"_s, u"01020001"_s }) { // the first by mistake
                const Answer again(goods == u"01020001" ? u"此商品已对码，确定重新对码吗"_s : u"确定是同一种药品吗"_s,
                    u"Tab, Return"_s);
                scan(firstCode);
                QTRY_COMPARE(QApplication::focusWidget()->objectName(), u"goods"_s);
                picture(matching.get(), u"matching"_s);
                scan(goods);
                QTest::qWait(20);
            }
            drugAnswers();
            QCOMPARE(value(u"select string_agg(spbh || msfx_IsNo_HintTraceCode, ' ') from spkfk "
                           "where drug_ent_base_info_id = 'D1' or msfx_ProductCode = '8345678'"_s),
                u"01020001是"_s);
            {
                const Answer keeps(u"原来对应的 01020001"_s, u"Esc"_s); // the same drug, under another code
                scan(u"84456780000000000001"_s);
                QTRY_COMPARE(QApplication::focusWidget()->objectName(), u"goods"_s);
                scan(u"01010001"_s);
                QTRY_COMPARE(QApplication::focusWidget()->objectName(), u"code"_s);
                QCOMPARE(value(u"select spbh from spkfk where drug_ent_base_info_id = 'D1'"_s), u"01020001"_s);
            }
            {
                scan(u"84456780000000000001"_s);
                QTRY_COMPARE(QApplication::focusWidget()->objectName(), u"goods"_s);
                const Answer missing(u"商品内码不能为空，请重新选择品种"_s); // those before belong to their own code
                press(u"Alt+Z"_s);
                QTest::qWait(20);
                matching->setFocus();
                press(u"Ctrl+A"_s);
            }
            {
                scan(u"84456780000000000001"_s);
                QTRY_COMPARE(QApplication::focusWidget()->objectName(), u"goods"_s);
                type(u"胶囊"_s);
                press(u"Return"_s);
                const Answer missing(u"商品内码不能为空，请重新选择品种"_s); // nobody has chosen one of them
                press(u"Alt+Z"_s);
                QTest::qWait(20);
                matching->setFocus();
                press(u"Ctrl+A"_s);
            }
            {
                scan(u"84456780000000000001"_s);
                QTRY_COMPARE(QApplication::focusWidget()->objectName(), u"goods"_s);
                const Answer keeps(u"已经对应 8345678 开头的追溯码"_s, u"Esc"_s);
                scan(u"01020001"_s);
                QTest::qWait(20);
                QCOMPARE(value(u"select msfx_ProductCode from spkfk where spbh = '01020001'"_s), u"8345678"_s);
                matching->setFocus();
                press(u"Ctrl+A"_s);
            }
            const Answer known(u"此商品已对码，确定重新对码吗"_s, u"Esc"_s);
            scan(secondCode);
            QTest::qWait(20);
            picture(matching.get(), u"matched"_s);
        }
        platform.answer = [](const QString &function, const QJsonObject &) {
            if (!function.endsWith(u"detail"))
                return told({ { u"bill_up_out_detail_do"_s, QJsonArray{ shipped(u"D1"_s) } } });
            return told({ { u"bill_type"_s, u"1"_s },
                { u"drug_infos_dto_list"_s,
                    QJsonObject{ { u"drug_infos_dto"_s,
                        QJsonArray{ QJsonObject{ { u"drug_ent_base_info_id"_s, u"D1"_s },
                            { u"produce_batch_no"_s, u"P7"_s }, { u"produce_date"_s, u"2026-06-01"_s },
                            { u"valid_end_date"_s, expiry }, { u"least_pkg_amount"_s, u"2"_s },
                            { u"code_info_list_dto_list"_s,
                                QJsonObject{ { u"code_info_list_dto"_s,
                                    QJsonArray{ QJsonObject{ { u"code"_s, firstCode } },
                                        QJsonObject{ { u"code"_s, secondCode } } } } } } } } } } } });
        };
        {
            const auto window = show<QueryWindow>(u"Querylistupoutfrm"_s);
            press(u"Alt+Z"_s);
            waitFor(*window);
            QTRY_COMPARE(window->rows(0).text(u"IsNo_CheckCode"), u"是"_s);
        }
        // Received, inspected, put into the store.
        QString number;
        for (const auto &[type, command] : { std::pair(u"111"_s, u"msfx_tqdj"_s),
                 std::pair(u"112"_s, u"dj_tiqu_TQ_JHH"_s), std::pair(u"120"_s, u"kpdanjuget"_s) }) {
            KeyedDocument document(session, type);
            document.type(u"huowname"_s, u"营业大厅"_s);
            document.command(command);
            if (type == u"111")
                document.typeCell(u"hshj"_s, u"10"_s);
            document.document.lines().settle();
            if (type == u"112")
                document.lines.mark(u"合格"_s, true);
            number = document.save();
        }
        QCOMPARE(value(u"select pihao || msfx_TraceCode from ywmxk where djbh = '%1'"_s.arg(number)),
            u"P7"_s + firstCode + u',' + secondCode);
        { // once, and for its supplier only
            KeyedDocument again(session, u"111"_s);
            const auto refusal = [&again] {
                try {
                    again.command(u"msfx_tqdj"_s);
                } catch (const Refused &refused) {
                    return refused.text;
                }
                return QString();
            };
            QVERIFY2(refusal().contains(u"已由单据 JHH"_s), qPrintable(refusal()));
            again.type(u"danwbh"_s, u"01010002"_s);
            again.document.lines().append();
            again.typeCell(u"spbh"_s, u"01020001"_s);
            again.typeCell(u"shl"_s, u"1"_s);
            again.document.lines().post();
            QVERIFY2(refusal().contains(u"请另开一张"_s), qPrintable(refusal()));
            again.document.discard();
        }

        open();
        scan(u"01020001"_s);
        {
            const Answer codes(u"扫码核验数量"_s, [&] {
                drugAnswers();
                scan(firstCode);
                QTest::qWait(50);
                press(u"Return"_s);
            });
            press(u"F11"_s);
        }
        payCash();
        const auto open = show<QueryWindow>(u"QueryNotUploadBillfrm"_s);
        waitFor(*open);
        QCOMPARE(open->rows(0).text(u"djbh"), number);
        const QString receipt = value(u"select djbh from retmxls where msfx_TraceCode = ',%1'"_s.arg(firstCode));
        type(receipt);
        open->findChild<QTabWidget *>()->setCurrentIndex(2);
        press(u"Return"_s);
        waitFor(*open);
        QTRY_COMPARE(open->rows(0).text(u"msfx_TraceCode"), u',' + firstCode);
        picture(open.get(), u"not-reported"_s);

        // The platform has got the receipt by another way; it counts from when the shop hears of it.
        const auto isReported = [&] {
            return value(
                u"select string_agg(IsNo_Upload, '') from (select IsNo_Upload from ywmxk where djbh = '%1' "
                "union all select IsNo_Upload from retmxls where msfx_TraceCode = ',%2') l"_s.arg(number, firstCode));
        };
        const auto states = show<QueryWindow>(u"Querybillstatusfrm"_s);
        for (const auto &[state, reported] :
            { std::pair(u"0"_s, u"否否"_s), std::pair(u"3"_s, u"否是"_s), std::pair(u"4"_s, u"否否"_s) }) {
            platform.answer = [=](const QString &, const QJsonObject &) {
                const QJsonObject bill{ { u"bill_code"_s, receipt }, { u"result_type"_s, state } };
                return told({ { u"bill_deal_status_search_do"_s, QJsonArray{ bill } } });
            };
            press(u"Alt+Z"_s);
            waitFor(*states);
            QTRY_COMPARE(states->rows(0).text(u"result_type"), state);
            QCOMPARE(isReported(), reported);
        }
        QCOMPARE(faults(), QString());
    }

    // What one shop of a chain has matched the others know. A node that says nothing keeps nobody from working.
    void overNodes()
    {
        TestShop office;
        TestNode node;
        const auto answer = [&](const TParcel &task) {
            return answerOf((databaseIn(task) == u"office" ? office : shop).connection(), task).value_or(TParcel());
        };
        node.answerTasks(answer);
        ClientMiddleware nodes;
        aim(nodes.UserConn, node.ports);
        nodes.UserNodeDataBaseID = u"shop"_s;
        nodes.RootNodeDataBaseID = u"office"_s;
        QVERIFY(nodes.UserConn.Connect());
        session.setMiddleware(&nodes);
        const auto alone = qScopeGuard([this] { session.setMiddleware(nullptr); });
        const QString matched = u"select string_agg(spbh, '') from spkfk where msfx_ProductCode = '8345678'"_s;
        shop.database().run(u"update spkfk set msfx_ProductCode = ''"_s);
        drugAnswers();
        {
            const auto matching = show(u"GetProductCodeFrm"_s);
            node.mangleReplies([](const QByteArray &) { return QByteArray(); });
            QTimer::singleShot(1300, [&] {
                picture(QApplication::activeModalWidget(), u"node-silent"_s);
                press(u"Esc"_s);
            });
            scan(firstCode);
            QTRY_VERIFY(!QApplication::activeModalWidget());
            matching->activateWindow(); // a desktop does that
            QVERIFY(QTest::qWaitForWindowActive(matching.get()));
            node.mangleReplies({});
            node.answerTasks([](const TParcel &) { return TestNode::failure("7", "full"); });
            {
                const Answer refused(u"获取阿里云资源码失败"_s);
                press(u"Return"_s); // the code still stands there
                QTest::qWait(50);
            }
            node.answerTasks(answer);
            press(u"Return"_s);
            QTRY_COMPARE(QApplication::focusWidget()->objectName(), u"goods"_s);
            scan(u"01020001"_s);
            QTRY_COMPARE(value(matched), u"01020001"_s);
            QTRY_COMPARE(office.database().run(matched).value(0, 0).toString(), u"01020001"_s);
            QTRY_COMPARE(
                office.database().run(u"select physic_name from msfx_Goods"_s).value(0, 0).toString(), u"布洛芬"_s);
            const Answer known(u"此商品已对码，确定重新对码吗"_s, u"Esc"_s);
            scan(secondCode);
            QTest::qWait(100);
        }
        nodes.UserConn.Disconnect();
        QVERIFY_THROWS_EXCEPTION(Refused, show(u"GetProductCodeFrm"_s));
    }

    // The database of medical devices, at an address: what it says of a product, and what its codes must have.
    void devices()
    {
        for (const QString &name : { u"器械UDID003"_s, u"器械UDINetTest"_s })
            setUp(name, platform.address() + u"/D003"_s);
        setUp(u"启用器械UDI"_s, u"是"_s);
        placeServices(session);
        const QString code = u"(01)06901234567892(17)971231(10)A12"_s;
        shop.database().run(u"update spkfk set cpbs = '06901234567892' where spbh = '01020001'"_s);
        shop.database().run(
            u"update Store_pihao_pici set pihao = 'A12' where spid = (select spid from spkfk where spbh = '01020001')"_s);
        platform.answer = [](const QString &, const QJsonObject &question) {
            const bool isKnown = question.value(u"ZXXSDYCPBS"_s).toString().endsWith(u'2');
            const QJsonArray devices{ QJsonObject{ { u"cpmctymc"_s, u"一次性使用无菌注射器"_s },
                { u"ggxh"_s, u"5ml"_s }, { u"ylqxzcrbarmc"_s, u"青岚医疗器械有限公司"_s },
                { u"scbssfbhsxrq"_s, u"是"_s }, { u"scbssfbhph"_s, u"是"_s } } };
            return QJsonDocument(
                { { u"returnCode"_s, 1 }, { u"returnMsg"_s, u"ok"_s },
                    { u"dataSet"_s, QJsonObject{ { u"deviceInfo"_s, isKnown ? devices : QJsonArray() } } } })
                .toJson();
        };
        const auto center = show(u"FrmUDI_TraceCenter"_s);
        auto *const lists = center->findChild<QTabWidget *>();
        scan(u"06901234567892"_s);
        scan(code); // another one at once
        lists->setCurrentIndex(2);
        const auto &window = static_cast<const QueryWindow &>(*lists->parentWidget());
        QTRY_COMPARE(window.rows(0).text(u"spbh"), u"01020001"_s);
        const Answer codes(u"录入UDI码"_s, [&] {
            {
                const Answer missing(u"UDI码中缺少批号"_s);
                scan(u"(01)06901234567892(17)971231"_s);
                QTest::qWait(100);
            }
            QApplication::activeModalWidget()->findChild<QLineEdit *>()->clear();
            {
                const Answer unknown(u"无数据,请检查UDI码是否正确"_s);
                scan(u"(01)06901234567893(17)971231"_s);
                QTest::qWait(100);
            }
            {
                const Answer ofAnother(u"和这一行的商品不同"_s, u"Esc"_s);
                scan(u"(01)06901234567882(17)971231(10)A12"_s);
                QTest::qWait(100);
            }
            {
                const Answer ofAnother(u"这一行的批号是“A12”"_s, u"Esc"_s);
                scan(u"(01)06901234567892(17)971231(10)A13"_s);
                QTest::qWait(100);
            }
            scan(code);
            QTest::qWait(100);
            picture(QApplication::activeModalWidget(), u"device-codes"_s);
            press(u"Alt+Z"_s);
            QTest::qWait(150);
        });
        const Answer stored(u"UDI编码录入成功"_s);
        picture(center.get(), u"device-center"_s);
        press(u"Alt+U"_s);
        QCOMPARE(value(u"select count(*) from Store_pihao_pici where spbsm = '%1'"_s.arg(code)), u"1"_s);

        const auto settings = show(u"FrmUDI_CodeRule"_s);
        picture(settings.get(), u"device-settings"_s);
        const Answer there(u"网络连接测试成功"_s);
        press(u"Alt+T"_s);
        QTest::qWait(200);
    }

    void whoGetsTheData()
    {
        const auto window = show(u"ExternalInterfacefrm"_s);
        window->findChild<QLineEdit *>(u"appSecret"_s)->setFocus();
        type(u"secret"_s);
        const Answer done(u"保存成功"_s);
        press(u"Alt+S"_s);
        QTest::qWait(150);
        QVERIFY(session.setting(u"对外接口"_s, u"appSecret"_s).startsWith(u"rsa:"));
        picture(window.get(), u"external-interface"_s);
    }

    // Without addresses the windows can be tried all the same, and nothing of what they show gets into the books.
    void simulated()
    {
        const QString known = u"select md5(string_agg(cast(g as text), '')) from spkfk g"_s, before = value(known);
        setUp(u"追溯平台地址"_s, {});
        setUp(u"器械UDID003"_s, {});
        placeServices(session);
        const auto window = show<QueryWindow>(u"Querylistupoutfrm"_s);
        press(u"Alt+Z"_s);
        QTRY_COMPARE(window->rows(0).text(u"bill_code"), u"MN0001"_s);
        fetchDelivery(window.get(), session, u"MN0001"_s, u"2"_s);
        QCOMPARE(value(u"select code from msfx_temp_lsyd_listupout_detail"_s), firstCode + u',' + secondCode + u',');
        QCOMPARE(drugOf(window.get(), session, firstCode).value(u"physic_name").toString(), u"示例药品"_s);
        QCOMPARE(askDeviceDatabase(window.get(), session, u"06901234567892"_s).text(u"dw"), u"支"_s);

        const auto matching = show(u"GetProductCodeFrm"_s);
        scan(u"84456780000000000001"_s);
        QTRY_COMPARE(QApplication::focusWidget()->objectName(), u"goods"_s);
        {
            const Answer refused(u"示例内容只供查看"_s);
            scan(u"01010001"_s);
            QTest::qWait(20);
        }
        QCOMPARE(value(known), before);
        Movement movement{ u"入库"_s, u"其他入库"_s, u"113"_s, firstCode, {} };
        QVERIFY_THROWS_EXCEPTION(Refused, reportMovement(window.get(), session, movement));
    }
};

QTEST_MAIN(TraceTest)
#include "TraceTest.moc"
