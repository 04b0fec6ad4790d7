#include "tests/client/basedata/OpenLists.h"

#include "client/shell/Services.h"
#include "platform/data/Files.h"
#include "platform/widgets/FieldForm.h"

#include <QTemporaryDir>
#include <QTreeWidget>

class PartnersTest : public QObject, OpenLists
{
    Q_OBJECT

private:
    std::unique_ptr<TPublicInfo> open() { return OpenLists::open(u"FrmInfo_DanWei"_s, u"mchk"_s); }

    static TPublicInfoGridAdd &dialog()
    {
        return *static_cast<TPublicInfoGridAdd *>(QApplication::activeModalWidget());
    }
    // What the picker of the multi-value field would do.
    static void chooseScope()
    {
        auto *const scope = dynamic_cast<ListField *>(dialog().form().field(u"businessscope"));
        const Answer values(u"字段值列表"_s, u"Space, Return"_s);
        scope->widget()->setFocus();
        press(u"Insert"_s);
    }

    static void choose(const QWidget &place, const QString &command)
    {
        for (QAction *const action : place.actions())
            if (action->text() == command)
                action->trigger();
        QTest::qWait(0);
    }

private slots:
    // Nothing is stored before all is right, and nothing typed is lost.
    void aRefusedPartnerStaysOpen()
    {
        const auto list = open();
        const Answer entry(u"信息快速录入维护"_s, [&] {
            type(u"青岚大药房"_s);
            {
                const Answer missing(u"经营范围:不允许为空！"_s);
                press(u"Alt+A"_s);
            }
            chooseScope();
            chooseScope(); // takes the tick away
            QCOMPARE(dialog().form().field(u"businessscope")->text(), QString());
            chooseScope();
            dialog().row().set(u"danwbh", u"01010001"_s);
            {
                const Answer used(u"编号 01010001 已被使用"_s);
                press(u"Alt+A"_s);
            }
            QCOMPARE(dialog().row().text(u"dwmch"), u"青岚大药房"_s);
            QVERIFY(dialog().row().text(u"dwbh").startsWith(u'{'));
            dialog().row().set(u"danwbh", u"01010099"_s);
            press(u"Alt+A"_s);
            QCOMPARE(dialog().row().text(u"danwbh"), u"01010100"_s); // the next one
            press(u"Esc"_s);
        });
        press(u"Alt+A"_s);
        QCOMPARE(
            value(
                u"select danwbh || zjm || (businessscope <> '') || yishj || fdbs from mchk where dwmch = '青岚大药房'"_s),
            u"01010099qldyftrue否WWW"_s);
        QCOMPARE(list->rows().text(u"dwmch"), u"青岚大药房"_s);

        const auto *const classes = list->findChild<QTreeWidget *>(); // on the new partner's class
        click(classes->viewport(), classes->visualItemRect(classes->currentItem()).center());
        QVERIFY(list->rows().count() > 1);
    }

    void anAgreedApprovalMakesOnePartner()
    {
        shop.database().run(u"insert into GSP_ShouYingQiYe_Info (djbh, dwmch, GSP_Agree_QS) "
                            "values ('SYQ1', '望溪制药', '是'), ('SYQ2', '被拒绝的公司', '否')"_s);
        const auto list = open();
        for (const bool isStored : { false, true }) {
            const Answer approvals(u"首营企业审批表"_s);
            const Answer entry(u"信息快速录入维护"_s, [&] {
                QCOMPARE(dialog().row().text(u"zjm"), u"wxzy"_s);
                chooseScope();
                isStored ? press(u"Ctrl+S"_s) : dropTyped();
            });
            press(u"F6"_s);
            QCOMPARE(
                value(u"select is_gsp from GSP_ShouYingQiYe_Info where djbh = 'SYQ1'"_s), isStored ? u"是"_s : u"否"_s);
        }
        QCOMPARE(value(u"select count(*) from mchk where dwmch = '望溪制药' and isno_ShouYing = '是'"_s), u"1"_s);
        const Answer none(u"首营企业审批表"_s, u"Esc"_s);
        press(u"F6"_s);
    }

    // Services that aren't there say so, and the work goes on by hand.
    void servicesFillWhatTheyKnow()
    {
        QTemporaryDir folder;
        QVERIFY(writeFile(folder.filePath(u"replies.json"_s),
            uR"({
            "CloudGet_DanWei": [ { "reply": { "ProcessResult": 801, "dwbh": "C1", "danwbh": "C1", "dwmch": "松汀医药", "frdb": "钟明" } } ],
            "drugtrace_lsyd_getentinfo": [ { "when": { "ent_name": "松汀医药" },
                                             "reply": { "msg_code": "SUCCESS", "ref_ent_id": "R7", "ent_id": "E7" } } ] })"_s
                .toUtf8()));
        shop.database().run(
            u"update S_ConfigList set ChildItemInputValue = '是' where ChildItemName = '启用码上放心'"_s);
        const auto list = open();
        const Answer entry(u"信息快速录入维护"_s, [&] {
            {
                const Answer missing(u"没有安装服务组件"_s);
                choose(dialog(), u"云下载往来单位"_s);
            }
            answerAs(u"VZ_CloudGetInfo"_s, folder.filePath(u"replies.json"_s));
            choose(dialog(), u"云下载往来单位"_s);
            chooseScope();
            press(u"Ctrl+S"_s);
        });
        press(u"Alt+A"_s);
        QCOMPARE(
            list->rows().text(u"dwmch") + list->rows().text(u"frdb") + list->rows().text(u"PublicCloudUploadState"),
            u"松汀医药钟明已上传"_s);
        QVERIFY(list->rows().text(u"danwbh") != u"C1"_s && list->rows().text(u"dwbh") != u"C1"_s);

        answerAs(u"VZ_DurUdurir"_s, folder.filePath(u"replies.json"_s));
        const Answer fetched(u"【R7】成功"_s);
        choose(list->grid(), u"更新码上放心企业唯一ID"_s);
        QCOMPARE(list->rows().text(u"ent_id"), u"E7"_s);
    }

    // How much a customer may owe is typed by who handles the money of partners, and only seen by others.
    void creditLimit()
    {
        for (const bool mayChange : { true, false }) {
            User user = session.user();
            user.id = mayChange ? u"admin"_s : u"nobody"_s;
            session.setUser(user);
            const auto list = open();
            list->find(u"01010002"_s);
            const Answer entry(u"信息快速录入维护"_s, [&] {
                Field *const limit = dialog().form().field(u"xsxde");
                QCOMPARE(limit->isReadOnly(), !mayChange);
                if (!mayChange)
                    return press(u"Esc"_s);
                dialog().form().fields().focus(*limit);
                type(u"5000"_s);
                picture(&dialog(), u"credit-limit"_s);
                press(u"Ctrl+S"_s);
            });
            list->grid().setFocus();
            press(u"Return"_s);
            QCOMPARE(value(u"select trim_scale(xsxde)::text from mchk where danwbh = '01010002'"_s), u"5000"_s);
        }
        User user = session.user();
        user.id = u"admin"_s;
        session.setUser(user);
    }

    // Each band of margins has one officer.
    void priceOfficers()
    {
        const auto list = OpenLists::open(u"PublicInfo"_s, u"Base_Info_wjy"_s);
        const Answer entry(u"信息快速录入维护"_s, [] {
            const auto fill = [](const QString &field, const QString &text) {
                dialog().form().fields().focus(*dialog().form().field(field));
                press(u"Ctrl+A"_s);
                type(text);
                press(u"Tab"_s);
            };
            fill(u"wjy"_s, u"方平"_s);
            fill(u"from_mll"_s, u"35"_s);
            fill(u"to_mll"_s, u"45"_s);
            picture(&dialog(), u"price-officer"_s);
            {
                const Answer taken(u"已由物价员“苗素芳”负责"_s);
                press(u"Ctrl+S"_s);
            }
            fill(u"from_mll"_s, u"1000"_s);
            fill(u"to_mll"_s, u"2000"_s);
            press(u"Ctrl+S"_s);
        });
        press(u"Alt+A"_s);
        QCOMPARE(value(u"select wjyCode || zjm || from_mll from Base_Info_wjy where wjy = '方平'"_s), u"WJ004fp1000"_s);
        picture(list.get(), u"price-officers"_s);
    }

    void onlyTheHeadOfficeDeletes()
    {
        setHeadOffice(false);
        const auto list = open();
        const Answer refused(u"分店不能删除资料!"_s);
        press(u"Alt+D"_s);
        setHeadOffice(true);
    }
};

QTEST_MAIN(PartnersTest)
#include "PartnersTest.moc"
