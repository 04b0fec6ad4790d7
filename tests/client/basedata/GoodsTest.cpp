#include "tests/client/basedata/OpenLists.h"

#include "client/basedata/GoodsEntry.h"
#include "client/basedata/GoodsSideDialogs.h"
#include "client/basedata/SplitPackSettings.h"
#include "client/shell/Passwords.h"
#include "client/shell/Services.h"
#include "platform/data/Files.h"
#include "platform/widgets/FieldForm.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QTemporaryDir>

class GoodsTest : public QObject, OpenLists
{
    Q_OBJECT

    std::unique_ptr<TPublicInfo> open() { return OpenLists::open(u"FrmInfo_ShangPin"_s, u"spkfk"_s); }

    std::unique_ptr<TPublicInfo> openAt(const QString &code)
    {
        auto list = open();
        list->find(code);
        [&] { QCOMPARE(list->rows().text(u"spbh"), code); }();
        return list;
    }

    void set(const QString &section, const QString &name, const QString &setting)
    {
        shop.database().run(uR"(
            insert into S_ConfigList (RootItemName, ChildItemName, ChildItemInputValue) values (:section, :name, :value)
            on conflict (RootItemName, ChildItemName) do update set ChildItemInputValue = excluded.ChildItemInputValue)"_s,
            { { u"section"_s, section }, { u"name"_s, name }, { u"value"_s, setting } });
    }

    static TPublicInfoGridAdd &dialog()
    {
        return *static_cast<TPublicInfoGridAdd *>(QApplication::activeModalWidget());
    }
    static void fill(const QString &field, const QString &text)
    {
        Field *const typed = dialog().form().field(field);
        dialog().form().fields().focus(*typed);
        type(text);
        press(u"Tab"_s);
    }
    static void fillRequired()
    {
        dialog().row().set({ { u"shpgg"_s, u"10片"_s }, { u"dw"_s, u"盒"_s }, { u"shengccj"_s, u"恒远药业"_s },
            { u"hshjj"_s, 8 }, { u"lshj"_s, 12 }, { u"chflx"_s, u"甲类OTC"_s }, { u"businessscope"_s, u"化学药"_s } });
    }
    static Grid &gridIn(const QWidget &window)
    {
        return *static_cast<Grid *>(window.findChild<QAbstractItemView *>()->parentWidget());
    }
    static void choose(const QWidget &place, const QString &command)
    {
        for (QAction *const action : place.actions())
            if (action->text() == command)
                action->trigger();
        QTest::qWait(0);
    }

private slots:
    void aNewGoodsIsVetted_data()
    {
        QTest::addColumn<double>("purchase");
        QTest::addColumn<double>("retail");
        QTest::addColumn<double>("member");
        QTest::addColumn<QString>("branch");
        QTest::addColumn<QString>("said");
        const QString headOffice = u"WWW"_s;
        QTest::newRow("sound") << 8.0 << 12.0 << 0.0 << headOffice << u"OK"_s;
        QTest::newRow("below cost") << 8.0 << 7.9 << 0.0 << headOffice << u"零售价低于含税进价，请检查"_s;
        QTest::newRow("for members") << 8.0 << 12.0 << 7.0 << headOffice << u"会员价低于含税进价，请检查"_s;
        QTest::newRow("negative") << -1.0 << 12.0 << 0.0 << headOffice << u"进价、零售价和会员价不能小于零，请检查"_s;
        QTest::newRow("a branch") << 8.0 << 12.0 << 0.0 << u"001"_s << u"分店不允许建商品信息，请由总店建档"_s;
    }
    void aNewGoodsIsVetted()
    {
        QFETCH(double, purchase);
        QFETCH(double, retail);
        QFETCH(double, member);
        QFETCH(QString, branch);
        set(u"连锁控制"_s, u"分店是否允许建商品信息"_s, u"否"_s);
        QString said;
        try {
            said = shop.database()
                       .call(u"SPBase_Info_BeforePost"_s,
                           { { u"FangAnCode"_s, u"spkfk"_s }, { u"FangAnName"_s, QString() }, { u"hshjj"_s, purchase },
                               { u"jj"_s, purchase }, { u"lshj"_s, retail }, { u"huiytj"_s, member },
                               { u"spid"_s, u"SPH1"_s }, { u"UserName"_s, QString() }, { u"fdbs"_s, branch } })
                       .first()
                       .text(u"strresult");
        } catch (const Refused &refused) {
            said = refused.text;
        }
        QTEST(said, "said");
    }

    // It is told that the price is low, and has its stock and the names of its classes.
    void aNewGoodsIsComplete()
    {
        const auto list = openAt(u"01020001"_s);
        const Answer entry(u"信息快速录入维护"_s, [&] {
            fillRequired();
            dialog().row().set(u"lshj", 7);
            fill(u"spmch"_s, u"退热贴"_s);
            fill(u"suming"_s, u"冰贴"_s);
            const Answer low(u"零售价低于含税进价"_s);
            press(u"Ctrl+S"_s);
        });
        press(u"Alt+A"_s);
        QCOMPARE(value(u"select concat_ws(' ', left(spbh, 4), zjm, FlCodeNameLevel_0, FlCodeNameLevel_1, chbdj, kcshl) "
                       "from spkfk join spkfjc using (spid) where spmch = '退热贴'"_s),
            u"0102 trtbt 化学药 解热镇痛药 7.07965 0.00"_s);
    }

    void saleIsStopped()
    {
        const auto list = openAt(u"01020001"_s);
        const Answer entry(u"信息快速录入维护"_s, [&] {
            fill(u"shpzt"_s, u"停售"_s);
            picture(&dialog(), u"goods-stopped"_s);
            press(u"Ctrl+S"_s);
        });
        press(u"Alt+E"_s);
        QCOMPARE(value(u"select CurrentState from SPRetail_SelectInfo('spbh', '01020001')"_s), u"停售"_s);
        shop.database().run(u"update spkfk set shpzt = ''"_s);
    }

    void pricesGoTogether_data()
    {
        QTest::addColumn<QString>("field");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("other");
        QTest::addColumn<QString>("follows");
        QTest::newRow("without tax") << u"hshjj"_s << u"113"_s << u"jj"_s << u"100"_s;
        QTest::newRow("with tax") << u"jj"_s << u"100"_s << u"hshjj"_s << u"113"_s;
        QTest::newRow("sales") << u"hshsj"_s << u"22.6"_s << u"shj"_s << u"20"_s;
        QTest::newRow("another rate") << u"shlv"_s << u"25"_s << u"jj"_s << u"80"_s;
    }
    void pricesGoTogether()
    {
        QFETCH(QString, field);
        QFETCH(QString, typed);
        QFETCH(QString, other);
        const auto list = open();
        const Answer entry(u"信息快速录入维护"_s, [&] {
            dialog().row().set({ { u"shlv"_s, 13 }, { u"hshjj"_s, 100 } });
            fill(field, typed);
            QTEST(dialog().row().text(other), "follows");
            dropTyped();
        });
        press(u"Alt+A"_s);
    }

    void numbersOfOtherGoods_data()
    {
        QTest::addColumn<QString>("field");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("said");
        QTest::addColumn<QString>("taken"); // empty: refused
        const QString device = u"06901234567892"_s, barcode = u"6900000099999"_s;
        QTest::newRow("barcode") << u"sptm"_s << barcode << u"此商品条码已经存在"_s << barcode;
        QTest::newRow("short barcode") << u"sptm"_s << u"69"_s << u"请注意条码位数不是13位"_s << u"69"_s;
        QTest::newRow("approval") << u"pizhwh"_s << u"国药准字X1"_s << u"此批准文号已经存在"_s << u"国药准字X1"_s;
        QTest::newRow("device") << u"cpbs"_s << u"(01)"_s + device + u"(17)260101"_s << u"此商品标识码已经存在"_s
                                << QString();
        QTest::newRow("short device") << u"cpbs"_s << u"0690"_s << u"产品标识码位数不是14位"_s << QString();
        QTest::newRow("new device") << u"cpbs"_s << u"010690123456780017260101"_s << QString() << u"06901234567800"_s;
    }
    void numbersOfOtherGoods()
    {
        QFETCH(QString, field);
        QFETCH(QString, typed);
        QFETCH(QString, said);
        QFETCH(QString, taken);
        shop.database().run(u"update spkfk set sptm = '6900000099999', pizhwh = '国药准字X1', cpbs = '06901234567892' "
                            "where spbh = '01020001'"_s);
        const auto list = open();
        const Answer entry(u"信息快速录入维护"_s, [&] {
            {
                std::optional<Answer> box;
                if (!said.isEmpty())
                    box.emplace(said);
                fill(field, typed);
                QTest::qWait(0);
            }
            QCOMPARE(dialog().form().field(field)->isRefused(), taken.isEmpty());
            if (!taken.isEmpty())
                QCOMPARE(dialog().row().text(field), taken);
            dropTyped();
        });
        press(u"Alt+A"_s);
    }

    // From the database of devices, which may not be there; one that the shop has already isn't entered again.
    void aDeviceFromItsCode()
    {
        set(u"器械UDI"_s, u"启用器械UDI"_s, u"是"_s);
        QTemporaryDir folder;
        QVERIFY(writeFile(folder.filePath(u"replies.json"_s),
            uR"({ "UDI_D003": [ { "when": { "ZXXSDYCPBS": "06901234567885" }, "reply": {
                "msg_code": "1", "spmch": "电子血压计", "shpgg": "YE1", "ylqxzcrbarmc": "江源器械", "leibie": "医疗器械",
                "zxxsdycpbs": "06901234567885" } } ] })"_s.toUtf8()));
        const auto list = open();
        for (const bool isKnown : { false, true }) {
            const Answer entry(u"信息快速录入维护"_s, [&] {
                auto *const code = dialog().findChild<QLineEdit *>(u"edt_UDICode"_s);
                code->setFocus();
                if (!isKnown) {
                    const Answer missing(u"获取UDI详细信息失败！没有安装服务组件"_s);
                    type(u"06901234567885"_s);
                    press(u"Return"_s);
                }
                QVERIFY(code->text().isEmpty());
                answerAs(u"PartnerGate"_s, folder.filePath(u"replies.json"_s));
                fillRequired();
                type(u"(01)06901234567885(17)260101"_s);
                press(u"Return"_s);
                QCOMPARE(dialog().row().text(u"spmch") + dialog().row().text(u"zhucr"), u"电子血压计江源器械"_s);
                picture(&dialog(), u"goods-udi"_s);
                if (!isKnown)
                    return press(u"Ctrl+S"_s);
                {
                    const Answer known(u"对应产品为:电子血压计"_s);
                    press(u"Ctrl+S"_s);
                }
                dropTyped();
            });
            press(u"Alt+A"_s);
        }
        QCOMPARE(value(u"select count(*) from spkfk where cpbs = '06901234567885'"_s), u"1"_s);
        set(u"器械UDI"_s, u"启用器械UDI"_s, u"否"_s);
    }

    // The catalogue knows other numbers than the shop gives.
    void aGoodsFromTheCloud()
    {
        QTemporaryDir folder;
        QVERIFY(writeFile(folder.filePath(u"replies.json"_s),
            uR"({ "CloudGet_ShangPin": [ { "reply": { "ProcessResult": 801, "PublicCloudInfo": [
                { "spid": "C0", "spbh": "C0", "spmch": "薄荷膏", "shpgg": "9g" },
                { "spid": "C1", "spbh": "C1", "spmch": "薄荷通吸入棒", "shpgg": "0.97g", "PublicCloudUploadState": "未上传" } ] } } ] })"_s
                .toUtf8()));
        const auto list = open();
        const Answer entry(u"信息快速录入维护"_s, [&] {
            {
                const Answer missing(u"云资料库不能使用，请手工录入"_s);
                choose(dialog(), u"云下载商品资料"_s);
            }
            answerAs(u"VZ_CloudGetInfo"_s, folder.filePath(u"replies.json"_s));
            fillRequired();
            {
                const Answer found(u"云下载商品信息"_s, [] {
                    picture(QApplication::activeModalWidget(), u"cloud"_s);
                    press(u"Down, Return"_s);
                });
                const Answer differs(u"要换成云资料吗"_s, [] {
                    picture(QApplication::activeModalWidget(), u"cloud-differs"_s);
                    press(u"N"_s);
                });
                choose(dialog(), u"云下载商品资料"_s);
            }
            press(u"Ctrl+S"_s);
        });
        press(u"Alt+A"_s);
        const Dataset &goods = list->rows();
        QCOMPARE(goods.text(u"spmch") + goods.text(u"shpgg") + goods.text(u"PublicCloudUploadState"),
            u"薄荷通吸入棒10片已上传"_s);
        QVERIFY(goods.text(u"spid") != u"C1"_s && goods.text(u"spbh") != u"C1"_s);
    }

    void anAgreedApprovalMakesOneGoods()
    {
        shop.database().run(uR"(
            insert into GSP_ShouYingYaoPin_Info (djbh, rq, spmch, shpgg, dw, shengccj, chflx, businessscope, shlv, hshjj, lshj, GSP_Agree_QS)
            values ('GAD1', '2026-12-01', '清咽滴丸', '24丸', '瓶', '松汀医药', '甲类OTC', '中成药', 0, 9, 15, '是'),
                   ('GAD2', '2026-12-02', '没有同意', '', '', '', '', '', 13, 1, 2, ''))"_s);
        const auto list = openAt(u"02010001"_s);
        for (const bool isStored : { false, true }) {
            const Answer approvals(u"首营药品审批表"_s, [] {
                picture(QApplication::activeWindow(), u"goods-approvals"_s);
                press(u"Return"_s);
            });
            const Answer entry(u"信息快速录入维护"_s, isStored ? u"Ctrl+S"_s : u"Esc"_s);
            press(u"F6"_s);
            QCOMPARE(value(u"select is_gsp from GSP_ShouYingYaoPin_Info where djbh = 'GAD1'"_s),
                isStored ? u"是"_s : u"否"_s);
        }
        QCOMPARE(
            value(u"select concat_ws(' ', left(spbh, 4), zjm, isno_ShouYing, FlCodeNameLevel_1, jj) from spkfk where "
                  "spmch = '清咽滴丸'"_s),
            u"0201 qydw 是 感冒用药 9"_s);
        const Answer none(u"首营药品审批表"_s, u"Esc"_s);
        press(u"F6"_s);
    }

    // However the entry was begun; a 0 that somebody types is a price.
    void aPriceThatNobodyHasFilledIn()
    {
        shop.database().runScript(R"(
            update spkfk set lshj = 0, hshjj = 0 where spbh = '01020003';
            insert into GSP_ShouYingYaoPin_Info (djbh, spmch, shpgg, dw, shengccj, chflx, businessscope, shlv, hshjj, GSP_Agree_QS)
            values ('GAD3', '润喉片', '24片', '盒', '松汀医药', '甲类OTC', '中成药', 13, 0, '是'))");
        std::unique_ptr<TPublicInfo> list;
        for (const std::function<void()> &begin :
            std::initializer_list<std::function<void()>>{ [&] { choose(*list, u"复制商品建档"_s); },
                [&] {
                    const Answer approvals(u"首营药品审批表"_s);
                    press(u"F6"_s);
                },
                [&] { press(u"Alt+E"_s); } }) {
            list = openAt(u"01020003"_s);
            {
                const Answer entry(u"信息快速录入维护"_s, [] {
                    for (const auto &[missing, typed] :
                        { std::pair(u"零售价"_s, u"12.5"_s), std::pair(u"含税进价"_s, u"0"_s) }) {
                        const Answer told(missing + u":不允许为空！"_s);
                        press(u"Ctrl+S"_s);
                        type(typed);
                    }
                    Answer isThere(u"已有商品：01020003"_s, u"Y"_s);
                    isThere.mustBeAsked = dialog().isNew() && dialog().row().text(u"spmch") != u"润喉片";
                    press(u"Ctrl+S"_s);
                });
                begin();
            }
            QCOMPARE(list->rows().number(u"lshj"), 12.5);
            QCOMPARE(list->rows().text(u"hshjj"), u"0"_s);
        }
    }

    void aCopyHasNumbersOfItsOwn()
    {
        shop.database().run(
            u"update spkfk set drug_ent_base_info_id = 'D1', msfx_ProductCode = '8100001', shpzt = '停售' where spbh = '01020001'"_s);
        const auto list = openAt(u"01020001"_s);
        {
            const Answer entry(u"信息快速录入维护"_s, [] {
                const Answer isThere(u"已有商品：01020001"_s, u"Y"_s);
                press(u"Ctrl+S"_s);
            });
            choose(*list, u"复制商品建档"_s);
        }
        QVERIFY(list->rows().text(u"spbh").startsWith(u"0102"_s) && list->rows().text(u"spbh") != u"01020001"_s);
        QCOMPARE(value(u"select count(*) from spkfk a join spkfk b using (spmch, sptm, pizhwh, lshj, FlfaID) "
                       "where a.spbh = '01020001' and b.spbh = '%1'"_s.arg(list->rows().text(u"spbh"))),
            u"1"_s);
        QCOMPARE(
            value(
                u"select count(*) from spkfk where 'D1' = drug_ent_base_info_id or '8100001' = msfx_ProductCode or shpzt = '停售'"_s),
            u"1"_s);
    }

    void aPackIsSoldByItsUnits()
    {
        const auto list = openAt(u"02010001"_s);
        shop.database().run(
            u"update spkfk set hshjj = 30, jj = 26.55, zjm = 'gm', pizhwh = 'Z1', IsNo_Card_zhksp = '否' where spbh = '02010001'"_s);
        {
            const Answer units(u"商品拆零设置"_s, [&] {
                press(u"Return, Return"_s);
                {
                    const Answer few(u"拆零系数要大于1"_s);
                    type(u"1"_s);
                    press(u"Return"_s);
                }
                type(u"3"_s);
                press(u"Return"_s);
                type(u"12.5"_s);
                picture(QApplication::activeWindow(), u"goods-split"_s);
                press(u"Return, Return"_s);
            });
            const Answer entry(u"信息快速录入维护"_s, [] {
                picture(&dialog(), u"goods-units"_s);
                press(u"Ctrl+S"_s);
            });
            const Answer done(u"已经插入<商品拆零设置>里"_s);
            choose(*list, u"建拆零商品(1步)"_s);
        }
        QCOMPARE(value(u"select concat_ws(' ', left(u.spbh, 2), u.spmch = '零)' || p.spmch, u.zjm, u.pizhwh, u.hshjj, "
                       "u.jj, u.lshj, u.FlCodeNameLevel_0, c.chlxs, u.IsNo_Card_zhksp) "
                       "from chlspdymx c join spkfk u on u.spid = chlsp_spid join spkfk p on p.spid = zhhsp_spid "
                       "where p.spbh = '02010001'"_s),
            u"99 t Lgm *Z1 10 8.85 12.5 拆零专柜 3 否"_s);
        const Answer again(u"此商品已经拆零"_s);
        choose(*list, u"建拆零商品(1步)"_s);
        const auto unit = openAt(u"990001"_s);
        const Answer unitOfUnit(u"此商品是拆零商品,不能再拆零!"_s);
        choose(*unit, u"建拆零商品(1步)"_s);
    }

    void packsAndUnitsAreMatched()
    {
        const QString units = u"select kcshl from spkfjc join spkfk using (spid) where spbh = '990001'"_s;
        const double before = value(units).toDouble();
        const auto list = open();
        const Answer settings(u"商品拆零设置"_s, [&] {
            auto &window = *static_cast<TInfo_shpchlsz *>(QApplication::activeModalWidget());
            const auto button = [&](const QString &caption) {
                for (QPushButton *const each : window.findChildren<QPushButton *>())
                    if (each->text() == caption)
                        each->click();
                QTest::qWait(0);
            };
            {
                const Answer pack(u"通用商品资料选择"_s, u"Return"_s);
                type(u"02010002"_s);
                press(u"Return"_s);
            }
            {
                const Answer missing(u"零散商品为空"_s);
                button(u"添加保存"_s);
            }
            {
                const Answer unit(u"通用商品资料选择"_s, u"Return"_s);
                type(u"990003"_s);
                press(u"Return"_s);
            }
            press(u"Shift+Tab"_s); // another one is typed over it
            {
                const Answer missing(u"零散商品为空"_s);
                type(u"990002"_s);
                button(u"添加保存"_s);
            }
            {
                const Answer unit(u"通用商品资料选择"_s, u"Return"_s);
                press(u"Return"_s);
            }
            press(u"Return"_s); // from the usual 5 to the button
            {
                const Answer stored(u"整零商品对应设置成功!"_s);
                press(u"Space"_s);
            }
            window.setWindowState(Qt::WindowNoState);
            window.resize(1366, 697);
            picture(&window, u"goods-split-settings"_s);
            {
                const Answer known(u"此商品已经拆零"_s);
                press(u"Space"_s);
            }
            Dataset &pairs = *gridIn(window).dataset();
            QVERIFY(pairs.locate({ { u"chl_spbh"_s, u"990001"_s } }));
            {
                const Answer opened(u"拆零成功！"_s);
                button(u"手动拆零"_s);
            }
            press(u"Esc"_s);
        });
        choose(*list, u"拆零设置(2步)"_s);
        QCOMPARE(value(units).toDouble() - before, 20.0);
        QCOMPARE(
            value(u"select chlxs from chlspdymx join spkfk on spid = zhhsp_spid where spbh = '02010002'"_s), u"5"_s);
    }

    // Its stock would be worth something else, or stay for ever.
    void stockKeepsItsGoodsAsTheyAre()
    {
        const auto list = openAt(u"01020001"_s);
        for (const auto &[field, other] : { std::pair(u"chbjs"_s, u"个别计价"_s), std::pair(u"jingd"_s, u"联营"_s) }) {
            const Answer entry(u"信息快速录入维护"_s, [&] {
                dialog().row().set(field, other);
                const Answer refused(u"还有库存，成本核算方法和经销方式不能修改"_s);
                press(u"Ctrl+S"_s);
                dropTyped();
            });
            press(u"Alt+E"_s);
        }
        shop.database().run(
            u"update hwsp set hwshl = 0 where spid = (select spid from spkfk where spbh = '01020001')"_s);
        const Answer entry(u"信息快速录入维护"_s, [&] {
            dialog().row().set(u"chbjs"_s, u"个别计价"_s);
            press(u"Ctrl+S"_s);
        });
        press(u"Alt+E"_s);
        QCOMPARE(value(u"select chbjs from spkfk where spbh = '01020001'"_s), u"个别计价"_s);
    }

    // Storing the columns neither shows them to her, nor hides them from the others.
    void whoMustntSeePurchasePrices()
    {
        const QString function
            = value(u"select gnbh from S_FunctionModuleList where RunModuleName = 'FrmInfo_ShangPin'"_s);
        shop.database().run(uR"(
            insert into S_PermissionList_gnbh_CaoZuo (qxID, gnbh, CaoZuoID)
            select r.qxID, :function, c.CaoZuoID from S_JueSe_UserList u join S_JueSe_QuanXianList r using (jsID), S_Info_CaoZuo c
            where u.ZhyID = 'ZYI00000002' and c.CaoZuoCode = '10010' on conflict do nothing)"_s,
            { { u"function"_s, function } });
        const auto sees = [&](const QString &user, bool stores) {
            User own = session.user();
            own.id = user;
            session.setUser(own);
            const ModuleCall call{ .function = function, .caption = {}, .parameter = u"spkfk"_s };
            const std::unique_ptr<TPublicInfo> list(
                static_cast<TPublicInfo *>(modules.find(u"FrmInfo_ShangPin"_s)->make(session, call)));
            if (stores) {
                list->show();
                const Answer stored(u"保存完成"_s);
                choose(list->grid(), u"网格宽度设置"_s);
            }
            bool inList = false, inDialog = false;
            for (const GridColumn &column : list->grid().columns())
                inList = inList || (column.field == u"hshjj" && column.visible);
            const Answer record(u"信息快速录入维护"_s, [&] {
                inDialog = !QApplication::activeModalWidget()->findChild<QWidget *>(u"hshjj"_s)->isHidden();
                press(u"Esc"_s);
            });
            list->editRecord();
            return inList == inDialog ? std::optional(inList) : std::nullopt;
        };
        const User before = session.user();
        QCOMPARE(sees(QString(), false), true);
        QCOMPARE(sees(u"ZYI00000002"_s, true), false);
        QCOMPARE(sees(QString(), false), true);
        session.setUser(before);
    }

    void movedGoodsTakeTheNamesOfTheirClass()
    {
        const auto list = openAt(u"01020001"_s);
        const QString id = list->rows().text(u"spid");
        list->table().move({ id }, list->table().classOf(u"02"_s).id);
        QCOMPARE(value(u"select FlCodeNameLevel_0 || '/' || FlCodeNameLevel_1 from spkfk where spid = '%1'"_s.arg(id)),
            u"中成药/"_s);
    }

    void goodsAreHiddenAndComeBack()
    {
        const QString hidden = u"select count(*) from spkfk where beactive = '隐'"_s;
        const QString others = value(u"select count(*) from spkfk where is_gsp = '否' and beactive = '是'"_s);
        const auto list = open();
        for (const bool isRight : { false, true }) {
            if (isRight)
                set(u"系统信息"_s, u"资料隐藏授权口令"_s, storedPassword(u"芝麻"_s));
            const Answer settings(u"高级设置"_s, [&] {
                const auto buttons = QApplication::activeModalWidget()->findChildren<QPushButton *>();
                type(u"芝麻"_s);
                {
                    const Answer said(isRight ? u"口令正确"_s : u"口令错误"_s);
                    press(u"Return"_s);
                }
                QCOMPARE(buttons.first()->isVisible(), isRight);
                for (int i = 0; isRight && i < 2; ++i) {
                    const Answer sure(i == 0 ? u"隐藏商品！"_s : u"恢复商品！"_s, u"Tab, Return"_s);
                    const Answer done(i == 0 ? u"已经隐藏！"_s : u"已经恢复！"_s);
                    buttons.at(i)->click();
                    QCOMPARE(value(hidden), i == 0 ? others : u"0"_s);
                }
                picture(QApplication::activeModalWidget(), u"goods-hiding"_s);
                press(u"Esc"_s);
            });
            choose(list->grid(), u"高级设置"_s);
        }
    }

    void aBranchHasItsOwnPrices()
    {
        shop.database().run(u"insert into Chain_Info_FenDian (fdID, fdbs, fdmch) values ('FDI1', '001', '城西店')"_s);
        const auto list = openAt(u"01020001"_s);
        const Answer prices(u"分店商品价格管理"_s, [] {
            type(u"9.9"_s);
            press(u"Return"_s);
            type(u"7.5"_s);
            press(u"Return"_s);
            picture(QApplication::activeWindow(), u"goods-branch-prices"_s);
            press(u"Tab, Return"_s);
        });
        press(u"Ctrl+F1"_s);
        QCOMPARE(value(u"select string_agg(fdmch || p.lshj || '/' || p.hshjj, ' ' order by p.fdbs) "
                       "from Chain_ShangPin_PriceList p join spkfk using (spid) where spbh = '01020001'"_s),
            u"城西店9.9/0 总店0/7.5"_s);
        QTRY_VERIFY(
            value(u"select string_agg(UserOperation, '') from S_Logs where RunModuleName = '分店商品价格管理'"_s)
                .startsWith(u"修改: 01020001 布洛芬缓释胶囊 城西店 零售价“0”改为“9.9”"_s));
    }

    // As other windows show it, with titles from the registry.
    void whatWasPaidBefore()
    {
        Dataset history(shop.database());
        history.open(u"select rq, djbh, pihao, chkshl, chkje, 1 as unknown from splsk limit 20"_s);
        TInfo_BaseShPZL_getlastjj dialog(nullptr, session, history);
        const Answer shown(u"商品历史进价查询"_s, [&] {
            picture(&dialog, u"goods-history"_s);
            press(u"Esc"_s);
        });
        dialog.exec();
        const QList<GridColumn> columns = gridIn(dialog).columns();
        QCOMPARE(columns.first().title, u"日期"_s);
        QCOMPARE(columns.last().title, u"unknown"_s);
    }

    void officersByMargin()
    {
        shop.database().run(u"update spkfk set wjy = '', hshjj = 7, lshj = 10 where spbh = '01020001'"_s);
        const auto list = openAt(u"01020001"_s);
        const Answer sure(u"全部商品的物价员吗"_s, u"Alt+Y"_s), done(u"个商品换了物价员"_s);
        choose(list->grid(), u"根据毛利率更新物价员"_s);
        QCOMPARE(value(u"select wjy from spkfk where spbh = '01020001'"_s), u"苗素芳"_s);
    }

    // Also through those that the list doesn't show at first.
    void theFilterRowFindsAll()
    {
        const auto list = open();
        for (QLineEdit *const field : list->grid().findChildren<QLineEdit *>())
            if (qobject_cast<QHeaderView *>(field->parentWidget()) && field->isVisible()) {
                field->setFocus();
                break;
            }
        type(u"990001"_s);
        QCOMPARE(list->rows().count(), 1);
        QCOMPARE(list->rows().text(u"spbh"), u"990001"_s);
    }

    void goodsOfOneOrigin()
    {
        shop.database().run(u"update spkfk set shpchd = '云南文山' where spbh in ('03010001', '03010002')"_s);
        const auto list = open();
        list->findChild<QLineEdit *>(u"cxtxtdt_shpchd"_s)->setFocus();
        type(u"文山"_s);
        press(u"Return"_s);
        QCOMPARE(list->rows().count(), 2);
    }
};

QTEST_MAIN(GoodsTest)
#include "GoodsTest.moc"
