#include "tests/client/basedata/OpenLists.h"

#include "client/basedata/classes/ClassEditor.h"
#include "platform/widgets/Tree.h"

#include <QLineEdit>
#include <QPushButton>

class ClassEditorTest : public QObject, OpenLists
{
    Q_OBJECT

    std::unique_ptr<TFrmInfo_Flfa> open(const QString &scheme)
    {
        return OpenLists::open<TFrmInfo_Flfa>(u"FrmInfo_Flfa"_s, scheme);
    }
    static Tree *tree(const TFrmInfo_Flfa &editor) { return static_cast<Tree *>(editor.findChild<QTreeWidget *>()); }
    static QString current(const TFrmInfo_Flfa &editor) { return tree(editor)->currentItem()->text(0); }
    static void select(const TFrmInfo_Flfa &editor, const QString &caption)
    {
        tree(editor)->setCurrentItem(
            tree(editor)->findItems(caption, Qt::MatchExactly | Qt::MatchRecursive).constFirst());
    }
    QString stored(const QString &scheme)
    {
        return value(u"select string_agg(NodeLevel || FlCode || FlName, ' ' order by NodeAbsoluteIndex) "
                     "from S_Info_Flfamx where FlfaCode = '%1'"_s.arg(scheme));
    }

private slots:
    void aNewSchemeIsFilledByKeyboard()
    {
        const auto editor = open(u"huoweizl"_s);
        QCOMPARE(current(*editor), u"WFL:未分类"_s);
        const auto enter = [](const QString &code, const QString &name) {
            return [=] {
                type(code);
                press(u"Return"_s);
                type(name);
                press(u"Return, Return"_s);
            };
        };
        {
            const Answer entry(u"维护分类方案"_s, [&] {
                type(u"12"_s);
                press(u"Return, Return"_s);
                {
                    const Answer wrong(u"定义长度为:1,"_s);
                    press(u"Return"_s);
                }
                enter(u"1"_s, u"阴凉库"_s)();
            });
            press(u"Alt+A"_s);
        }
        QCOMPARE(current(*editor), u"1:阴凉库"_s);
        {
            const Answer entry(u"维护分类方案"_s, [] { press(u"Return, Return, Return"_s); }); // as proposed
            press(u"Alt+Z"_s);
        }
        QCOMPARE(current(*editor), u"10:新名称"_s);
        {
            const Answer tooDeep(u"定义分级数为:2"_s);
            press(u"Alt+Z"_s);
        }
        {
            const Answer entry(u"维护分类方案"_s, [&] {
                const Answer used(u"分类编号重复,请重新添加!"_s);
                enter(u"10"_s, u"冷柜"_s)();
                type(u"11"_s); // the name is still there
                press(u"Return, Return, Return"_s);
            });
            press(u"Alt+A"_s);
        }
        {
            const Answer entry(u"维护分类方案"_s, enter(u"12"_s, u"冷藏柜"_s));
            press(u"Alt+E"_s);
        }
        press(u"Ctrl+Up"_s);
        QCOMPARE(current(*editor), u"12:冷藏柜"_s);
        {
            const Answer saved(u"保存分类成功!"_s);
            press(u"Alt+Q"_s);
        }
        QVERIFY(!editor->isVisible());
        QCOMPARE(stored(u"huoweizl"_s), u"0WFL未分类 01阴凉库 112冷藏柜 110新名称"_s);
    }

    void goodsCarryTheNewNamesOfTheirClass()
    {
        const auto editor = open(u"spkfk"_s);
        picture(editor.get(), u"classes"_s);
        select(*editor, u"0102:解热镇痛药"_s);
        {
            const Answer entry(u"维护分类方案"_s, [] {
                picture(QApplication::activeWindow(), u"class-entry"_s);
                press(u"Return"_s);
                type(u"退烧止痛药"_s);
                press(u"Return, Return"_s);
            });
            press(u"Alt+E"_s);
        }
        const QString names
            = u"select string_agg(distinct FlCodeNameLevel_0 || '/' || FlCodeNameLevel_1, ' ') from spkfk "
              "join S_Info_Flfamx on ID = FlfaID where FlCode = '0102'"_s;
        QCOMPARE(value(names), u"化学药/退烧止痛药"_s);
        press(u"Ctrl+Up, Ctrl+Up"_s); // past 0101, then out of 01
        QCOMPARE(value(names), u"退烧止痛药/"_s);
        QCOMPARE(stored(u"spkfk"_s).section(u' ', 0, 2), u"00102退烧止痛药 001化学药 10101抗感染药"_s);
    }

    void aThirdLevelComesWithTheRule()
    {
        const auto editor = open(u"mchk"_s);
        const auto *const change = editor->findChild<QPushButton *>();
        const auto changeRule = [&](const QString &rule, const QString &said) {
            editor->findChild<QLineEdit *>(u"FlfaRule"_s)->setFocus();
            press(u"Ctrl+A"_s);
            type(rule);
            const Answer answer(said);
            click(change, change->rect().center());
            QTest::qWait(0);
        };
        {
            const Answer open(u"现在可以修改分类名称!"_s);
            click(change, change->rect().center());
        }
        changeRule(u"2,2,x"_s, u"分类规则填写错误"_s);
        changeRule(u"20230101"_s, u"分类规则填写错误"_s); // scanned
        changeRule(u"2"_s, u"分级规则不能少于2级"_s); // there are classes on the second
        changeRule(u"2,2,3"_s, u"修改后保存分类名称成功!"_s);
        picture(editor.get(), u"classes-rule"_s);
        select(*editor, u"0101:药品生产企业"_s);
        {
            const Answer entry(u"维护分类方案"_s, [] { press(u"Return, Return, Return"_s); });
            press(u"Alt+Z"_s);
        }
        QCOMPARE(current(*editor), u"0101000:新名称"_s);
    }

    // Nothing vanishes under its goods.
    void aClassIsDeletedOnlyWhenNothingBelongsToIt()
    {
        const auto editor = open(u"spkfk"_s);
        const auto removeWith = [&](const QString &caption, const QString &answer) {
            select(*editor, caption);
            const Answer sure(u"你确认要删除\"%1\"吗?"_s.arg(caption), u"Tab, Return"_s);
            if (answer.isEmpty())
                return press(u"Alt+D"_s);
            const Answer refused(answer);
            press(u"Alt+D"_s);
        };
        removeWith(u"02:中成药"_s, u"请先把它们移到其他分类"_s);
        QCOMPARE(current(*editor), u"02:中成药"_s);
        shop.database().run(u"update hwsp set hwshl = 0"_s); // what is in stock stays
        shop.database().run(u"update spkfk set beactive = '清' where FlCodeNameLevel_0 = '中成药'"_s);
        removeWith(u"02:中成药"_s, {});
        QCOMPARE(value(u"select count(*) from S_Info_Flfamx where FlfaCode = 'spkfk' and FlCode like '02%'"_s), u"0"_s);
    }

    void whatOthersHaveDeletedIsSaid()
    {
        const auto editor = open(u"spkfk"_s);
        select(*editor, u"10:日用百货"_s);
        shop.database().run(u"update spkfk set FlfaID = '' where FlCodeNameLevel_0 = '日用百货'"_s);
        shop.database().run(u"delete from S_Info_Flfamx where FlName = '日用百货'"_s);
        {
            const Answer entry(u"维护分类方案"_s, [] {
                const Answer gone(u"上级分类已被别人删除，请刷新。"_s);
                press(u"Return, Return, Return"_s);
                press(u"Esc"_s);
            });
            press(u"Alt+Z"_s);
        }
        const Answer saved(u"保存分类成功!"_s);
        press(u"Alt+S"_s);
    }

    void twoPeopleChangeTheSameClasses()
    {
        const auto editor = open(u"mchk"_s), other = open(u"mchk"_s);
        const QString node = current(*editor), code = node.section(u':', 0, 0), name = node.section(u':', 1);
        const auto activate = [](TFrmInfo_Flfa &window) {
            window.activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(&window));
        };
        const auto rename = [&](TFrmInfo_Flfa &at, const QString &code, const QString &name, const QString &also = {}) {
            activate(at);
            const Answer entry(u"维护分类方案"_s, [&] {
                type(code);
                press(u"Return"_s);
                type(name);
                press(u"Return, Return"_s);
                press(also);
            });
            press(u"Alt+E"_s);
        };
        rename(*editor, u"08"_s, name);
        select(*editor, u"0102:药品批发企业"_s);
        press(u"Ctrl+Up"_s);
        const QString order = stored(u"mchk"_s);
        rename(*other, code, u"新供应商"_s);
        QCOMPARE(stored(u"mchk"_s), QString(order).replace(u"08"_s + name, u"08新供应商"_s));
        {
            const Answer told(u"“%1”刚被别人改为“新供应商”"_s.arg(name));
            select(*editor, u"08:"_s + name);
            rename(*editor, u"08"_s, u"老供应商"_s, u"Return, Return, Return"_s); // once more, knowingly
        }
        activate(*other);
        const Answer saved(u"保存分类成功!"_s);
        press(u"Alt+Q"_s);
        QCOMPARE(stored(u"mchk"_s), QString(order).replace(u"08"_s + name, u"08老供应商"_s));
    }

    void aRenamedFirstClassIsNotMadeAgain()
    {
        const QString counters
            = u"select string_agg(FlName, ' ') from S_Info_Flfamx where FlfaCode = 'spkfk' and FlCode = '99'"_s;
        shop.database().run(u"update S_Info_Flfamx set FlName = '拆零柜台' where FlName = '拆零专柜'"_s);
        open(u"spkfk"_s);
        QCOMPARE(value(counters), u"拆零柜台"_s);
    }

    // Whatever can't be saved, she decides whether she leaves.
    void aFailedSaveIsLeft()
    {
        const auto editor = open(u"mchk"_s);
        const QString before = stored(u"mchk"_s);
        shop.database().run(u"alter table S_Info_Flfamx rename column yishj to gone"_s);
        {
            const Answer stays(u"没有保存，仍要退出吗？"_s, u"N"_s);
            press(u"Alt+Q"_s);
        }
        QVERIFY(editor->isVisible());
        shop.database().run(u"alter table S_Info_Flfamx rename column gone to yishj"_s);
        {
            const Answer opened(u"现在可以修改分类名称"_s);
            editor->findChild<QPushButton *>()->click();
        }
        editor->findChild<QLineEdit *>(u"FlfaRule"_s)->setText(u"二,2"_s);
        {
            const Answer stays(u"输入的内容还没有保存"_s, u"N"_s);
            QVERIFY(!editor->close());
        }
        const Answer leaves(
            u"分类规则填写错误，请填写每级的位数，用逗号分开，例如 2,2\n没有保存，仍要退出吗？"_s, u"Y"_s);
        press(u"Alt+Q"_s);
        QVERIFY(!editor->isVisible());
        QCOMPARE(stored(u"mchk"_s), before);
    }
};

QTEST_MAIN(ClassEditorTest)
#include "ClassEditorTest.moc"
