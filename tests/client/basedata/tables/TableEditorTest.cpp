#include "tests/client/basedata/OpenLists.h"

#include "client/basedata/tables/TableEditor.h"

#include <QAbstractItemView>

class TableEditorTest : public QObject, OpenLists
{
    Q_OBJECT

    std::unique_ptr<TInfo_BaseData_Frm> open(const QString &table)
    {
        return OpenLists::open<TInfo_BaseData_Frm>(u"Info_BaseData_Frm"_s, table);
    }
    QString drivers()
    {
        return value(u"select string_agg(concat_ws(' ', sjCode, sjName, zjm, PhoneNumber), '; ' order by sjID) "
                     "from Info_SiJi where beactive = '是'"_s);
    }

private slots:
    void init() { shop.database().run(u"delete from Info_SiJi"_s); }

    void driversByKeyboardAlone()
    {
        const auto editor = open(u"Info_SiJi"_s);
        const Answer entry(u"资料快速录入"_s, [this] {
            press(u"Return"_s); // the code as given
            type(u"赵平"_s);
            press(u"Return"_s);
            type(u"13900000001"_s);
            picture(QApplication::activeWindow(), u"quick-entry"_s);
            press(u"Alt+A"_s); // stored, and another one
            type(u"bh001"_s);
            {
                const Answer used(u"资料编码重复，请重新确定资料编码"_s);
                press(u"Return"_s);
            }
            press(u"Ctrl+A"_s);
            type(u"sj7"_s);
            press(u"Return"_s);
            type(u"钱平"_s);
            press(u"Alt+S"_s);
            press(u"Alt+C"_s);
        });
        press(u"Alt+A"_s);
        QCOMPARE(drivers(), u"BH001 赵平 zp 13900000001; SJ7 钱平 qp "_s);
        picture(editor.get(), u"drivers"_s);

        editor->setFocus();
        type(u"zp"_s);
        press(u"Return"_s);
        {
            const Answer sure(u"你确定删除此信息吗？"_s, u"Tab, Return"_s);
            const Answer done(u"资料已经删除了！"_s);
            press(u"Ctrl+Del"_s);
        }
        QCOMPARE(drivers(), u"SJ7 钱平 qp "_s);
        QCOMPARE(editor->rows().count(), 1); // not those that were looked for
        editor->setFocus();
        type(u"zp"_s);
        press(u"Return"_s);
        QCOMPARE(editor->rows().count(), 0);
        press(u"F5"_s);
        QCOMPARE(editor->rows().count(), 1);
        QCOMPARE(value(u"select sjName || left(sjCode, 3) || beactive from Info_SiJi where sjName = '赵平'"_s),
            u"赵平DEL清"_s);
    }

    // Who may pay with a book is 是 or 否, in the grid and in the quick entry.
    void onlyWhatTheListHas()
    {
        const QString before = value(u"select string_agg(iskzf, '' order by jsfsbh) from zhbuzl"_s);
        const auto editor = open(u"zhbuzl"_s);
        auto *const grid = static_cast<Grid *>(editor->findChild<QAbstractItemView *>()->parentWidget());
        grid->view()->setFocus();
        grid->setCurrentField(u"iskzf"_s);
        {
            const Answer refused(u"只能填写：是、否"_s);
            type(u"maybe"_s);
            press(u"Return"_s);
        }
        picture(editor.get(), u"account-books"_s);
        press(u"Esc, Esc"_s);
        QCOMPARE(value(u"select string_agg(iskzf, '' order by jsfsbh) from zhbuzl"_s), before);
    }

    // Esc in the quick entry takes back what was typed there, stored by Enter or still in its box, and a new row.
    void leftWithEsc()
    {
        shop.database().run(u"insert into Info_SiJi (sjID, sjCode, sjName) values ('1', 'A1', '孙平')"_s);
        const auto editor = open(u"Info_SiJi"_s);
        const QString loses = u"输入的内容还没有保存，确定要放弃吗？"_s;
        for (const QString &opens : { u"Ctrl+E"_s, u"Alt+A"_s }) {
            const Answer entry(u"资料快速录入"_s, [&] {
                press(u"Return"_s);
                type(u"周平"_s);
                press(u"Return"_s);
                type(u"13900000001"_s);
                {
                    const Answer stays(loses, u"Return"_s);
                    press(u"Esc"_s);
                }
                const Answer goes(loses, u"Tab, Return"_s);
                press(u"Esc"_s);
            });
            press(opens);
        }
        QCOMPARE(editor->rows().count(), 1);
        QCOMPARE(editor->rows().text(u"sjName"), u"孙平"_s);
        press(u"F5"_s);
        QCOMPARE(drivers(), u"A1 孙平  "_s);
    }

    // Without a name it would be an empty line wherever one is chosen.
    void whatEveryRowNeeds()
    {
        const SimpleTable books(session, u"zhbuzl"_s);
        Dataset rows(shop.database());
        books.openAll(rows);
        books.prepare(rows);
        rows.append();
        rows.enter(u"iskzf", u"是"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, rows.post());
        rows.enter(u"jsfsmch", u"消费券"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, rows.post()); // whether money is booked on it
        rows.enter(u"isnode", u"是"_s);
        rows.post();
    }

    // What it lacks is typed at once, in the quick entry and in the grid.
    void whereSomethingLacks()
    {
        const auto editor = open(u"zhbuzl"_s);
        const Answer entry(u"资料快速录入"_s, [&] {
            press(u"Return"_s);
            type(u"提货券"_s);
            for (const auto &[caption, field] :
                { std::pair(u"可收付款"_s, u"iskzf"_s), std::pair(u"是否末级"_s, u"isnode"_s) }) {
                {
                    const Answer missing(caption + u":不允许为空"_s);
                    press(u"Alt+S"_s);
                }
                QTRY_COMPARE(QApplication::focusWidget()->objectName(), field);
                type(u"是"_s);
            }
            press(u"Alt+S, Alt+C"_s);
        });
        press(u"Alt+A"_s);
        QCOMPARE(value(u"select PrintCopies from zhbuzl where jsfsmch = '提货券'"_s), u"1"_s);

        auto *const grid = static_cast<Grid *>(editor->findChild<QAbstractItemView *>()->parentWidget());
        editor->rows().enter(u"isnode", QString());
        {
            const Answer missing(u"是否末级:不允许为空"_s);
            press(u"Alt+D"_s);
            QTest::qWait(20);
        }
        QCOMPARE(grid->currentField(), u"isnode"_s);
        editor->rows().cancel();
    }

    void rowsAndWidthsOfTheGrid()
    {
        shop.database().run(u"insert into Info_SiJi (sjID, sjCode, sjName) values ('1', 'A1', '孙平')"_s);
        const auto editor = open(u"Info_SiJi"_s);
        auto *const grid = static_cast<Grid *>(editor->findChild<QAbstractItemView *>()->parentWidget());
        grid->view()->setFocus();
        press(u"Down, F2"_s); // below the last one
        type(u"b7"_s);
        press(u"Return"_s);
        type(u"周平"_s);
        {
            const Answer saved(u"保存成功！"_s);
            press(u"Alt+D"_s);
        }
        QCOMPARE(drivers(), u"A1 孙平  ; B7 周平 zp "_s);
        QTRY_COMPARE(value(u"select UserOperation from S_Logs order by RowID desc limit 1"_s), u"增加: B7 周平"_s);

        grid->changeColumn(u"sjName", [](GridColumn &column) { column.width = 177; });
        const Answer kept(u"保存网格字段宽度成功！"_s);
        for (QAction *const action : editor->actions())
            if (action->text() == u"保存宽度"_s)
                action->trigger();
        QCOMPARE(value(u"select gridwidth from zilfld where tbname = 'Info_SiJi' and fdname = 'sjName'"_s), u"177"_s);
    }

    void nothingIsStoredInADeletedRow()
    {
        const SimpleTable books(session, u"zhbuzl"_s);
        Dataset mine(shop.database()), theirs(shop.database());
        for (Dataset *const rows : { &mine, &theirs }) {
            books.openAll(*rows);
            books.prepare(*rows);
            rows->last();
        }
        mine.enter(u"jsfsmch", u"消费券"_s);
        books.remove(theirs);
        QVERIFY_THROWS_EXCEPTION(Refused, mine.post());
        QCOMPARE(mine.text(u"jsfsmch"), u"消费券"_s);
    }

    void twoWorkstationsNeverGetOneCode()
    {
        Database otherDatabase(shop.connection());
        Session other(otherDatabase, ini);
        const SimpleTable here(session, u"Info_Car"_s), there(other, u"Info_Car"_s);
        Dataset mine(shop.database()), theirs(otherDatabase);
        for (const auto &[table, rows] : { std::pair(&here, &mine), std::pair(&there, &theirs) }) {
            table->openAll(*rows);
            table->prepare(*rows);
            rows->append();
        }
        QVERIFY(mine.text(u"CarCode") != theirs.text(u"CarCode"));
        QVERIFY_THROWS_EXCEPTION(Refused, theirs.enter(u"CarCode", mine.text(u"CarCode")));
    }
};

QTEST_MAIN(TableEditorTest)
#include "TableEditorTest.moc"
