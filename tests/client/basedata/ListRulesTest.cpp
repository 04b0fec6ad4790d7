#include "tests/client/basedata/OpenLists.h"

#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Tree.h"

// What each of the smaller lists has of its own.
class ListRulesTest : public QObject, OpenLists
{
    Q_OBJECT

    // As the user does who finds the row, deletes it and says yes.
    void remove(TPublicInfo &list, const QString &id)
    {
        QVERIFY(list.rows().locate({ { list.table().keyColumn(), id } }));
        const Answer sure(u"确定要删除"_s, u"Tab, Return"_s);
        const Answer done(u"删除成功!"_s);
        press(u"Alt+D"_s);
    }

private slots:
    void refusals_data()
    {
        QTest::addColumn<QString>("module");
        QTest::addColumn<QString>("table");
        QTest::addColumn<QString>("row");
        QTest::addColumn<QString>("keys");
        QTest::addColumn<bool>("isHeadOffice");
        QTest::addColumn<bool>("isAsked"); // before it is refused
        QTest::addColumn<QString>("said");
        const auto row = [](const char *name, const QString &module, const QString &table, const QString &id,
                             const QString &keys, bool isHeadOffice, bool isAsked, const QString &said) {
            QTest::newRow(name) << module << table << id << keys << isHeadOffice << isAsked << said;
        };
        const QString places = u"FrmBase_Info_HuoWei"_s, place = u"huoweizl"_s, add = u"Alt+A"_s, remove = u"Alt+D"_s;
        row("a branch makes no location", places, place, {}, add, false, false, u"分店不允许建货位!"_s);
        row("nor deletes one", places, place, {}, remove, false, false, u"分店不能删除资料!"_s);
        row("nor goods, when it may not", u"FrmInfo_ShangPin"_s, u"spkfk"_s, {}, add, false, false,
            u"分店不允许建商品信息"_s);
        row("nor partners", u"FrmInfo_DanWei"_s, u"mchk"_s, {}, add, false, false, u"分店不允许建往来单位"_s);
        row("nor members", u"PublicInfo"_s, u"Base_Info_Card"_s, {}, add, false, false, u"分店不允许建会员信息"_s);
        row("a location with stock", places, place, u"HWI00000001"_s, remove, true, true,
            u"此商品货位库存大于零不能删除"_s);
        row("the location of split packs", places, place, u"HWI00001000"_s, remove, true, true, u"拆零库不允许删除!"_s);
        row("the one of rejects", places, place, u"HWI00001001"_s, remove, true, true, u"不合格品区不允许删除!"_s);
        row("a branch with deliveries", u"FrmInfo_FenDian"_s, u"Chain_Info_FenDian"_s, u"FDIUSED"_s, remove, true, true,
            u"这家分店已经有单据"_s);
        row("the administrator stays", u"FrmInfo_ZhiYuan"_s, u"S_Info_ZhiYuan"_s, u"admin"_s, remove, true, false,
            u"系统管理员不允许删除!"_s);
        row("as she is", u"FrmInfo_ZhiYuan"_s, u"S_Info_ZhiYuan"_s, u"admin"_s, u"Alt+E"_s, true, false,
            u"系统管理员不允许编辑!"_s);
        row("goods in stock", u"FrmInfo_ShangPin"_s, u"spkfk"_s, {}, remove, true, false,
            u"此商品有库存大于零不能删除"_s);
        row("the own shop stays", u"FrmInfo_FenDian"_s, u"Chain_Info_FenDian"_s, {}, remove, true, true,
            u"总店和本店不允许删除!"_s);
    }
    void refusals()
    {
        QFETCH(QString, module);
        QFETCH(QString, table);
        QFETCH(QString, row);
        QFETCH(QString, keys);
        QFETCH(bool, isHeadOffice);
        QFETCH(bool, isAsked);
        QFETCH(QString, said);
        setHeadOffice(isHeadOffice);
        shop.database().run(
            u"update S_ConfigList set ChildItemInputValue = '否' where ChildItemName like '分店是否允许建%'"_s);
        shop.database().run(u"update hwsp set hwshl = 0 where hw in ('HWI00001000', 'HWI00001001')"_s);
        shop.database().runScript(R"(
            insert into Chain_Info_FenDian (fdID, fdbs, fdbh, fdmch) values ('FDIUSED', 'USD', 'FD901', '老店') on conflict do nothing;
            insert into cwk (djbh, to_fdbs) values ('MCBTEST0001', 'USD') on conflict do nothing)");
        const QString all = u"select md5(string_agg(t::text, '' order by t::text)) from %1 t"_s.arg(table),
                      before = value(all);
        const auto list = open(module, table);
        QVERIFY(row.isEmpty() || list->rows().locate({ { list->table().keyColumn(), row } }));
        const Answer refused(said);
        std::optional<Answer> question;
        if (isAsked)
            question.emplace(u"确定要删除"_s, u"Tab, Return"_s);
        press(keys);
        QCOMPARE(value(all), before);
        setHeadOffice(true);
    }

    void numbersThatOtherGoodsHave_data()
    {
        QTest::addColumn<QString>("field");
        QTest::addColumn<QString>("number"); // empty: that of the first goods
        QTest::addColumn<QString>("said");
        QTest::addColumn<QString>("answer");
        QTest::addColumn<bool>("isTaken");
        const QString barcode = u"sptm"_s, approval = u"pizhwh"_s, known = u"此批准文号已经存在"_s, ok = u"Return"_s;
        QTest::newRow("a barcode") << barcode << QString() << u"商品条码重复，请检查后重新填写！"_s << ok << false;
        QTest::newRow("a short one") << barcode << u"690000000001"_s << u"请注意条码位数不是13位"_s << ok << true;
        QTest::newRow("an approval, a slip") << approval << QString() << known << ok << false;
        QTest::newRow("an approval, meant so") << approval << QString() << known << u"Esc"_s << true;
    }
    void numbersThatOtherGoodsHave()
    {
        QFETCH(QString, field);
        QFETCH(QString, number);
        QFETCH(QString, said);
        QFETCH(QString, answer);
        QFETCH(bool, isTaken);
        const auto list = open(u"PublicInfo"_s, u"spkfk"_s);
        const Answer entry(u"信息快速录入维护"_s, [&] {
            Field *const typed
                = static_cast<TPublicInfoGridAdd *>(QApplication::activeModalWidget())->form().field(field);
            typed->widget()->setFocus();
            type(number.isEmpty() ? list->rows().text(field) : number);
            {
                const Answer box(said, answer);
                press(u"Tab"_s);
            }
            QCOMPARE(typed->isRefused(), !isTaken);
            QCOMPARE(typed->widget()->hasFocus(), !isTaken);
            dropTyped();
        });
        press(u"Alt+A"_s);
    }

    // Who is there already is entered a second time only when that is meant, and under a code of his own.
    void enteredTwice_data()
    {
        QTest::addColumn<QString>("module");
        QTest::addColumn<QString>("table");
        QTest::addColumn<QString>("columns"); // that are those of the first row
        QTest::addColumn<QString>("said");
        const QString partners = u"FrmInfo_DanWei"_s, staff = u"FrmInfo_ZhiYuan"_s;
        QTest::newRow("a firm") << partners << u"mchk"_s << u"dwmch"_s << u"已经建过"_s;
        QTest::newRow("its number") << partners << u"mchk"_s << u"shh"_s << u"已有单位"_s;
        QTest::newRow("goods") << u"FrmInfo_ShangPin"_s << u"spkfk"_s << u"spmch shpgg shengccj"_s << u"已有商品"_s;
        QTest::newRow("a barcode") << u"FrmInfo_ShangPin"_s << u"spkfk"_s << u"sptm"_s << u"已有商品"_s;
        QTest::newRow("somebody") << staff << u"S_Info_ZhiYuan"_s << u"ZhyName"_s << u"已经建过"_s;
        QTest::newRow("a code") << staff << u"S_Info_ZhiYuan"_s << u"ZhyCode"_s << QString();
    }
    void enteredTwice()
    {
        QFETCH(QString, module);
        QFETCH(QString, table);
        QFETCH(QString, columns);
        QFETCH(QString, said);
        shop.database().run(u"update mchk set shh = '9137X' || danwbh"_s);
        const auto list = open(module, table);
        Dataset row(session.database());
        MasterTable &of = list->table();
        const Rows classes = of.hasClasses() ? of.classes() : Rows();
        of.openOne(row, QString());
        of.prepare(row, [&] {
            return classes.isEmpty() ? MasterClass() : of.classOf(classes[classes.count() - 1].text(u"FlCode"));
        });
        row.append();
        row.set(of.nameColumn(), u"新来的"_s);
        for (const QString &column : columns.split(u' '))
            row.set(column, list->rows().text(column).toLower() + u' ');
        if (said.isEmpty()) {
            row.set(columns, list->rows().text(columns).toLower());
            QVERIFY_THROWS_EXCEPTION(Refused, of.store(row));
            return;
        }
        {
            const Answer slip(said);
            QVERIFY_THROWS_EXCEPTION(Refused, of.store(row));
        }
        const Answer meant(said, u"Y"_s);
        of.store(row);
        row.set(u"zjm", u"xld"_s);
        of.store(row); // nothing is asked again
    }

    // An empty list says how to fill it, a search without a hit doesn't.
    void nothingFound()
    {
        const auto list = open(u"FrmInfo_DanWei"_s, u"mchk"_s);
        list->find(u"没有这家"_s);
        QVERIFY2(list->grid().emptyText().contains(u"没有找到“没有这家”"), qPrintable(list->grid().emptyText()));
        list->find({});
        QVERIFY(list->grid().emptyText().contains(u"增加"));
    }

    void aPartnerWithOpenDebtsStays()
    {
        const QString id = value(u"select min(dwbh) from mchk where beactive = '是'"_s);
        shop.database().run(u"update mchk set yfye = 12.5 where dwbh = :id"_s, { { u"id"_s, id } });
        const auto list = open(u"FrmInfo_DanWei"_s, u"mchk"_s);
        QVERIFY(list->rows().locate({ { u"dwbh"_s, id } }));
        const Answer sure(u"确定要删除"_s, u"Tab, Return"_s);
        const Answer refused(u"结清以后才能删除"_s);
        press(u"Alt+D"_s);
    }

    void marksOfBranches_data()
    {
        QTest::addColumn<QString>("id");
        QTest::addColumn<QString>("column");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("said");
        const QString own = u"FDIWWW00001000"_s, other = u"FDITEST"_s, mark = u"fdbs"_s;
        QTest::newRow("that of a shop with data") << own << mark << u"ABC"_s << u"不能再修改"_s;
        QTest::newRow("somebody else's") << other << mark << u"WWW"_s << u"已被另一家分店使用"_s;
        QTest::newRow("the same in small letters") << other << mark << u"www"_s << u"已被另一家分店使用"_s;
        QTest::newRow("too short") << other << mark << u"AB"_s << u"必须是3位字母或数字"_s;
        QTest::newRow("none") << other << mark << QString() << u"分店标识不能为空"_s;
        QTest::newRow("of another shop") << own << u"IsNo_BenDian"_s << u"否"_s << u"这里就是本店"_s;
        QTest::newRow("without a head office") << own << u"IsNo_ZongDian"_s << u"否"_s << u"总店只能由另一家接替"_s;
        QTest::newRow("a second own shop") << other << u"IsNo_BenDian"_s << u"是"_s << u"本店不能大于1个"_s;
        QTest::newRow("a free one") << other << mark << u"abc"_s << QString();
    }
    void marksOfBranches()
    {
        QFETCH(QString, id);
        QFETCH(QString, column);
        QFETCH(QString, text);
        QFETCH(QString, said);
        shop.database().run(
            u"insert into Chain_Info_FenDian (fdID, fdbs, fdbh, fdmch, beactive, IsNo_BenDian, IsNo_ZongDian) "
            "values ('FDITEST', 'TST', 'FD900', '试验店', '是', '否', '否') on conflict do nothing"_s);
        const auto list = open(u"FrmInfo_FenDian"_s, u"Chain_Info_FenDian"_s);
        Dataset row(session.database());
        list->table().openOne(row, id);
        list->table().prepare(row, [] { return MasterClass(); });
        row.set(column, text);
        QString told;
        try {
            list->table().store(row);
        } catch (const Refused &refused) {
            told = refused.text;
        }
        QVERIFY2(said.isEmpty() ? told.isEmpty() : told.contains(said), qPrintable(told));
    }

    // Every shop begins as its own head office. It becomes a branch when the real one is entered, and numbers as one.
    void theHeadOfficeIsEntered_data()
    {
        QTest::addColumn<QString>("answer");
        QTest::addColumn<QString>("headOffice");
        QTest::addColumn<QString>("number");
        QTest::newRow("by mistake") << u"Esc"_s << u"WWW"_s << u"SPH0"_s;
        QTest::newRow("indeed") << u"Alt+Y"_s << u"HHH"_s << u"SPHW"_s;
    }
    void theHeadOfficeIsEntered()
    {
        QFETCH(QString, answer);
        QFETCH(QString, headOffice);
        QFETCH(QString, number);
        const auto list = open(u"FrmInfo_FenDian"_s, u"Chain_Info_FenDian"_s);
        Dataset row(session.database());
        list->table().openOne(row, QString());
        list->table().prepare(row, [] { return MasterClass(); });
        row.append();
        row.set({ { u"fdbs"_s, u"hhh"_s }, { u"fdmch"_s, u"真总店"_s }, { u"IsNo_ZongDian"_s, u"是"_s } });
        const Answer question(u"把总店改为“真总店”"_s, answer);
        guarded(list.get(), [&] { list->table().store(row); });
        QCOMPARE(
            value(u"select string_agg(fdbs, ' ') from Chain_Info_FenDian where IsNo_ZongDian = '是'"_s), headOffice);
        QCOMPARE(session.branch().isHeadOffice, headOffice == u"WWW");
        QCOMPARE(value(u"select left(next_number('SPH'), 4)"_s), number);
        if (row.isEditing())
            row.cancel();
        shop.database().runScript("update Chain_Info_FenDian set IsNo_ZongDian = '否' where fdbs = 'HHH';"
                                  "delete from Chain_Info_FenDian where fdbs = 'HHH'");
        setHeadOffice(true);
    }

    void staffLoseTheirLogin()
    {
        const QString id = value(u"select ZhyID from S_Info_ZhiYuan where LoginName = 'zrn'"_s);
        remove(*open(u"FrmInfo_ZhiYuan"_s, u"S_Info_ZhiYuan"_s), id);
        QCOMPARE(
            value(
                u"select concat_ws(',', ZhyCode, ZhyName, LoginName, isno_czy, beactive) from S_Info_ZhiYuan where ZhyID = '%1'"_s
                    .arg(id)),
            u"DEL0000000001,周瑞宁(删),,否,清"_s);
    }

    void aRoleGoesWithItsMembersAndRights()
    {
        const QString id = value(u"select jsID from S_Info_JueSe where jsName = '收银员'"_s);
        remove(*open(u"FrmInfo_JueSe"_s, u"S_Info_JueSe"_s), id);
        QCOMPARE(value(u"select (select count(*) from S_Info_JueSe where jsID = '%1') + (select count(*) from "
                       u"S_JueSe_UserList where jsID = '%1') "
                       "+ (select count(*) from S_JueSe_QuanXianList where jsID = '%1')"_s.arg(id)),
            u"0"_s);
    }

    void aRecordBegunFromSomebodyOfTheStaff()
    {
        const auto list = open(u"PublicRecord"_s, u"GSP_ZhiYuan_JianKang"_s);
        const Answer staff(u"职员信息管理"_s, u"Down, Return"_s);
        const Answer entry(u"信息快速录入维护"_s, [] {
            {
                const Answer day(u"体检日期:不允许为空"_s), result(u"体检结果:不允许为空"_s); // marked as required
                press(u"Ctrl+S"_s);
                type(u"2026-01-05"_s);
                press(u"Ctrl+S"_s);
            }
            type(u"合格"_s);
            press(u"Ctrl+S"_s);
        });
        for (QAction *const action : list->actions())
            if (action->text() == u"提取资料"_s)
                action->trigger();
        QCOMPARE(list->rows().count(), 1);
        QVERIFY(!list->rows().text(u"ZhyName").isEmpty() && list->rows().text(u"RowGuid").size() == 38);
        QCOMPARE(list->rows().text(u"yishj") + list->rows().text(u"CreateUser"), u"是王丽华"_s);

        const QString other
            = value(u"select ZhyCode || ' ' || ZhyName from S_Info_ZhiYuan where beactive = '是' "
                    "and ZhyCode <> '%1' and ZhyID <> 'admin' limit 1"_s.arg(list->rows().text(u"ZhyCode")));
        list->rows().edit();
        list->rows().set(u"ZhyName", other.section(u' ', 1));
        list->rows().post();
        QCOMPARE(list->rows().text(u"ZhyCode"), other.section(u' ', 0, 0)); // not that of whom it was about
        list->rows().set(u"NextCheckDate", u"2026-01-04"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, list->rows().post());
        list->rows().cancel();
    }

    void recordsAreChangedInTheList()
    {
        shop.database().run(
            u"insert into GSP_ZhiYuan_PeiXun (ZhyCode, ZhyName, Teacher) values ('ZY1', '周瑞宁', '沈')"_s);
        shop.database().run(
            u"update S_GridColumnFieldWidthSet_Base set ColumnEdit = '是' where TableName = 'GSP_ZhiYuan_PeiXun' and FieldName = 'Teacher'"_s);
        const auto list = open(u"PublicRecord"_s, u"GSP_ZhiYuan_PeiXun"_s);
        list->grid().view()->setFocus();
        list->grid().setCurrentField(u"Teacher"_s);
        type(u"顾明哲"_s);
        const Answer stored(u"保存成功!"_s);
        press(u"Alt+S"_s);
        QCOMPARE(value(u"select Teacher || LastModifyUser || fdbs from GSP_ZhiYuan_PeiXun"_s), u"顾明哲王丽华WWW"_s);
    }

    void columnsAreKeptAndRowsPrinted()
    {
        const auto list = open(u"FrmBase_Info_HuoWei"_s, u"huoweizl"_s);
        {
            const Answer kept(u"网格字体宽度颜色大小保存完成"_s);
            press(u"Alt+W"_s);
        }
        const QList<GridColumn> columns = list->grid().columns();
        QVERIFY(std::none_of(columns.cbegin(), columns.cend(),
            [](const GridColumn &each) { return each.visible && each.field == u"hw"; }));
        const Answer preview(u"货位"_s, [] {
            picture(QApplication::activeModalWidget(), u"locations-print"_s);
            press(u"Esc"_s);
        });
        press(u"Alt+V"_s);
    }

    void aClassMadeMeanwhile()
    {
        const auto list = open(u"FrmInfo_DanWei"_s, u"mchk"_s);
        auto *const classes = static_cast<Tree *>(list->findChild<QTreeWidget *>());
        const QString current = classes->ids().last();
        classes->select(current);
        const int rows = list->rows().count();
        shop.database().run(u"insert into S_Info_Flfamx (ID, FlfaCode, FlCode, FlName, PID, NodeAbsoluteIndex) "
                            "values ('NEW', 'mchk', '88', '新分类', 'RootNode', 88)"_s);
        list->hide(); // she looks at another window
        list->show();
        QVERIFY(classes->item(u"NEW"_s));
        QCOMPARE(classes->currentId(), current);
        QCOMPARE(list->rows().count(), rows);
    }

    void rowsMoveToAnotherClass()
    {
        const auto list = open(u"FrmInfo_DanWei"_s, u"mchk"_s);
        auto *const classes = static_cast<Tree *>(list->findChild<QTreeWidget *>());
        const QString to = value(u"select ID from S_Info_Flfamx where FlfaCode = 'mchk' and FlCode = '0202'"_s);
        const int there = value(u"select count(*) from mchk where FlfaID = '%1'"_s.arg(to)).toInt();
        list->grid().selectAll();
        classes->onRowsDropped(to);
        QCOMPARE(list->rows().count(), there + 25);
        QCOMPARE(classes->currentId(), to);
    }
};

QTEST_MAIN(ListRulesTest)
#include "ListRulesTest.moc"
