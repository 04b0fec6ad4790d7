/*
 * Checks master-data lists and the MasterTable behind them, partly by typing keys into real
 * windows and partly by calling the table directly. Direct tests keep to one order: openOne,
 * prepare, append where the row is new, set, then store, which either writes the row or throws
 * Refused. An Answer is set up before the key press or call that brings up its dialog, because the
 * dialog opens in the middle of that action. Outcomes are read back by SQL, from the list's
 * current rows, or as the text of the refusal.
 */
#include "tests/client/basedata/OpenLists.h"

#include "client/basedata/MemberCards.h"
#include "client/basedata/RecordDialog.h"
#include "client/basedata/StorageLocations.h"
#include "client/shell/MainWindow.h"
#include "client/shell/Passwords.h"
#include "client/shell/SystemLog.h"
#include "platform/widgets/FieldForm.h"

#include <QTabWidget>
#include <QTemporaryDir>
#include <thread>

// QObject has to stay the first base, as moc demands. Qt Test runs each private slot as a test of
// its own, except one ending in _data, which supplies the rows for its namesake.
class MasterListTest : public QObject, OpenLists
{
    Q_OBJECT

private slots:
    // The dialog must survive a failed save with its content, so that a second Ctrl+S is enough. A
    // count of 1 also shows that the failed attempt left no row of its own.
    void aFailureAfterwardsLeavesTheRecordOpen()
    {
        bool isLost = true;
        // std::exchange hands back the old true and leaves false, so the hook throws on its first
        // call and lets the second save through.
        MasterTable doctors(session, { .table = u"Base_Info_YiShi"_s, .alsoAdd = [&](const QString &) {
                                          if (std::exchange(isLost, false))
                                              throw Refused(u"服务器没有回答"_s);
                                      } });
        QWidget window;
        window.show();
        const Answer entry(u"信息快速录入维护"_s, [] {
            type(u"华佗"_s);
            {
                // The inner scope ends this expectation before the second Ctrl+S, which has to
                // store without a message.
                const Answer told(u"服务器没有回答"_s);
                press(u"Ctrl+S"_s);
                // Lets queued events run before the next key press.
                QTest::qWait(10);
            }
            press(u"Ctrl+S"_s);
        });
        enterRecord(&window, session, doctors);
        QCOMPARE(value(u"select count(*) from Base_Info_YiShi where YshName = '华佗'"_s), u"1"_s);
    }

    // A table that no line of the program knows.
    void aNewTableNeedsRowsInTheRegistryOnly()
    {
        // The registry rows stand in for code: tblist names the key, code and name columns,
        // S_InfoCodeRule gives the head LC with three digits from 001, and two further tables give
        // captions and order of the fields.
        shop.database().runScript(R"(
            create table Info_Fridge (FridgeID text primary key, FridgeCode text, FridgeName text, zjm text,
                beactive text default '是', litres numeric, CreateUser text);
            insert into tblist (tbname, TableChineseName, idkey, codefld, namefld, codeflag)
                values ('Info_Fridge', '冷藏柜管理', 'FridgeID', 'FridgeCode', 'FridgeName', 'LCI');
            insert into S_InfoCodeRule (InfoCodeRuleName, CodeHead, FirstCodeNumber, NumberLength) values ('Info_Fridge', 'LC', '001', 3);
            insert into S_TableFieldDisplayStyle (TableName, FieldName, FieldChineseName, RowID) values
                ('Info_Fridge', 'FridgeCode', '编号', 1), ('Info_Fridge', 'FridgeName', '名称', 2), ('Info_Fridge', 'litres', '容积', 3);
            insert into S_GridColumnFieldWidthSet_Info (TableName, FieldName, FieldChineseName, RowID) values
                ('Info_Fridge', 'FridgeCode', '编号', 1), ('Info_Fridge', 'FridgeName', '名称', 2), ('Info_Fridge', 'litres', '容积', 3);)");
        const auto list = open(u"PublicInfo"_s, u"Info_Fridge"_s);
        {
            const Answer dialog(u"信息快速录入维护"_s, [] {
                type(u"医用冷藏柜"_s);
                // Return moves on from the name to the litres, so 250 lands there.
                press(u"Return"_s);
                type(u"250"_s);
                press(u"Alt+A"_s); // stored, and another one
                type(u"药品冰箱"_s);
                // Return alone carries the second entry past the empty litres to storing.
                press(u"Return, Return, Return"_s);
            });
            press(u"Alt+A"_s);
        }
        // Codes, keys, mnemonics and user were not typed. The mnemonic is made of pinyin initials,
        // 药品冰箱 giving ypbx. concat_ws leaves out nulls, so the second row shows nothing where the
        // first has 250.
        QCOMPARE(value(u"select string_agg(concat_ws(' ', FridgeID, FridgeCode, FridgeName, zjm, litres, beactive, "
                       u"CreateUser), '; ' "
                       "order by FridgeID) from Info_Fridge"_s),
            u"LCI00010000 LC001 医用冷藏柜 yylcg 250 是 王丽华; LCI00010001 LC002 药品冰箱 ypbx 是 王丽华"_s);
        // After the dialog the list stands on the row added last.
        QCOMPARE(list->rows().text(u"FridgeCode"), u"LC002"_s);
        QCOMPARE(list->rows().count(), 2);

        // The search also matches inside a mnemonic: lcg finds yylcg.
        type(u"lcg"_s);
        QCOMPARE(list->rows().text(u"FridgeCode"), u"LC001"_s);
        QCOMPARE(list->rows().count(), 1);
        {
            // Both answers are set up beforehand, since one Alt+D brings the question and then the
            // message. Consent takes a Tab before the Return.
            const Answer sure(u"确定要删除:医用冷藏柜吗？"_s, u"Tab, Return"_s);
            const Answer done(u"删除成功!"_s);
            press(u"Alt+D"_s);
        }
        // Deleting keeps the row: its code becomes DEL with ten digits, its name gets (删)
        // appended, and beactive turns from 是 to 清.
        QCOMPARE(value(u"select FridgeCode || FridgeName || beactive from Info_Fridge where FridgeCode like 'DEL%'"_s),
            u"DEL0000000001医用冷藏柜(删)清"_s);
        QCOMPARE(list->rows().text(u"FridgeCode"), u"LC002"_s); // there is still the other
    }

    // Each row breaks one entry for bmdoc and names the refusal expected. The key is set to a
    // space, not to an empty text, so a blank has to count as missing too.
    void aGapInTheRegistryIsNamed_data()
    {
        QTest::addColumn<QString>("gap");
        QTest::addColumn<QString>("said");
        QTest::newRow("table") << u"delete from tblist where tbname = 'bmdoc'"_s
                               << u"表tblist里的TableChineseName为空,请检查"_s;
        QTest::newRow("key") << u"update tblist set idkey = ' ' where tbname = 'bmdoc'"_s
                             << u"表tblist里的ID字段为空,请检查"_s;
        QTest::newRow("rule") << u"delete from S_InfoCodeRule where InfoCodeRuleName = 'bmdoc'"_s
                              << u"资料编码规则没有找打，请去表S_InfoCodeRule里添加bmdoc"_s;
    }
    void aGapInTheRegistryIsNamed()
    {
        QFETCH(QString, gap);
        // Stays empty if nothing is refused, so the comparison below fails then.
        QString said;
        try {
            shop.database().transaction([&] { // the refusal takes the gap back
                shop.database().run(gap);
                // Constructing the table is enough to bring the refusal; nothing is called on it.
                MasterTable departments(session, { .table = u"bmdoc"_s });
            });
        } catch (const Refused &refused) {
            said = refused.text;
        }
        QTEST(said, "said");
    }

    // Stock at a place of no data level is in no list.
    void aPlaceWithoutLevelGetsTheOwn()
    {
        MasterTable places(session, { .table = u"huoweizl"_s });
        Dataset row(shop.database());
        // No key is given, so the row to be stored comes from append.
        places.openOne(row, {});
        places.prepare(row, [] { return MasterClass{}; });
        row.append();
        // The level is set to a null string, and store has to put 总部 in its place.
        row.set({ { u"huowname"_s, u"展柜"_s }, { u"zydengji"_s, QString() } });
        places.store(row);
        QCOMPARE(value(u"select zydengji from huoweizl where huowname = '展柜'"_s), u"总部"_s);
    }

    // What lies among rejected goods isn't sold because their place is called otherwise.
    void aPlaceOfRejectedGoodsStaysOne()
    {
        // Moves stock to the place that is about to change its kind.
        shop.database().run(u"update hwsp set hw = 'HWI00000008' where hw = 'HWI00000006'"_s);
        MasterListKind kind = storageLocations(session);
        kind.table = u"huoweizl"_s;
        MasterTable places(session, kind);
        Dataset row(shop.database());
        places.openOne(row, u"HWI00000008"_s);
        places.prepare(row, [] { return MasterClass{}; });
        row.set(u"hwlx", u"不合格品区"_s);
        // Turning the place into one for rejected goods goes through without a question. Only the
        // way back asks for a password.
        places.store(row);
        row.set(u"hwlx", u"合格品区"_s);
        // Esc leaves the password dialog without approval, and store must then throw.
        const Answer leaves(u"高级口令认证"_s, u"Esc"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, places.store(row));
    }

    // The next key means the row that was marked.
    void readAgain()
    {
        const auto list = open(u"PublicInfo"_s, u"Base_Info_YiShi"_s);
        // The highest active code is chosen so that a list falling back to its first row in code
        // order would be noticed.
        const QString last
            = value(u"select YshCode from Base_Info_YiShi where beactive = '是' order by YshCode desc limit 1"_s);
        type(last);
        QCOMPARE(list->rows().count(), 1);
        // Reading again must empty the search field and show more than the one row found, yet keep
        // the current row.
        press(u"Alt+R"_s);
        QVERIFY(list->rows().count() > 1);
        QCOMPARE(list->rows().text(u"YshCode"), last);
        QCOMPARE(list->findChild<QLineEdit *>(u"cxtxtdt_Find"_s)->text(), QString());
    }

    // The direct update plays another client that deletes the record between opening and storing.
    // store must notice that and not write the new name over a deleted row.
    void deletedWhileItIsTypedInto()
    {
        MasterTable places(session, { .table = u"huoweizl"_s });
        Dataset row(shop.database());
        places.openOne(row, u"HWI00000009"_s);
        places.prepare(row, [] { return MasterClass{}; });
        row.set(u"huowname", u"展柜"_s);
        shop.database().run(u"update huoweizl set beactive = '清' where hw = 'HWI00000009'"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, places.store(row));
    }

    // With HW999 taken, the three digits have no number left after the highest. The refusal comes
    // while the dialog is open, so the typed text has to be dropped before it can close, and no
    // row may remain.
    void aFullNumberRangeIsRefused()
    {
        shop.database().run(u"update huoweizl set hwbh = 'HW999' where hwbh = 'HW011'"_s);
        const auto list = open(u"FrmBase_Info_HuoWei"_s, u"huoweizl"_s);
        const Answer entry(u"信息快速录入维护"_s, [&] {
            type(u"新柜"_s);
            {
                const Answer full(u"之后已经没有可用的编号"_s);
                press(u"Ctrl+S"_s);
            }
            dropTyped();
        });
        press(u"Alt+A"_s);
        QCOMPARE(value(u"select count(*) from huoweizl where huowname = '新柜'"_s), u"0"_s);
    }

    // Two clients draw codes from the same range at the same time, one on a second thread and one
    // on the test's own. Neither may get a code or key twice, and no number may be skipped.
    void twoClientsAddGoodsAtOnce()
    {
        const int each = 25;
        const auto client = [&](int number) {
            // Each thread works on its own connection and session, as a Qt SQL connection belongs
            // to the thread that made it.
            Database database(shop.connection());
            Session own(database, ini);
            MasterTable goods(own, { .table = u"spkfk"_s, .codes = MasterListKind::Codes::AtOnce });
            const MasterClass to = goods.classOf(u"0101"_s);
            Dataset row(database);
            goods.openOne(row, {});
            goods.prepare(row, [&] { return to; });
            // One prepared dataset serves all the rows; only append, set and store are repeated.
            for (int i = 0; i < each; ++i) {
                row.append();
                row.set(u"spmch", u"新商品%1-%2"_s.arg(number).arg(i));
                goods.store(row);
            }
        };
        std::thread other(client, 1);
        client(2);
        // Both clients must be done before the rows are counted.
        other.join();
        const Rows codes = shop.database().run(
            u"select count(distinct spbh) as codes, count(distinct spid) as ids, max(spbh) as last, "
            "min(spbh) as first from spkfk where spmch like '新商品%'"_s);
        QCOMPARE(codes.first().integer(u"codes"), 2 * each);
        QCOMPARE(codes.first().integer(u"ids"), 2 * each);
        // With 50 different codes, a distance of 49 from first to last leaves no room for a gap.
        QCOMPARE(
            codes.first().text(u"last").toInt() - codes.first().text(u"first").toInt(), 2 * each - 1); // without gaps
    }

    void goodsByKeyboardAlone()
    {
        const auto list = open(u"FrmInfo_ShangPin"_s, u"spkfk"_s);
        {
            // Each Return goes on to the next field, so an empty text passes over one. The
            // purchase price is typed in full-width digits, which must be read as 16.
            const Answer entry(u"信息快速录入维护"_s, [] {
                // name, common name, specification, unit, maker, holder, approval, mnemonic, prices, tax, kind, scope
                for (const QString &typed : { u"布洛芬混悬滴剂"_s, u""_s, u"15ml:0.6g"_s, u"瓶"_s, u"恒远药业"_s, u""_s,
                         u""_s, u""_s, u"25.8"_s, u""_s, u"１６"_s, u"13"_s, u"甲类OTC"_s, u"化学药"_s }) {
                    type(typed);
                    press(u"Return"_s);
                }
                picture(QApplication::activeWindow(), u"goods-entry"_s);
                press(u"Ctrl+S"_s);
            });
            press(u"Alt+A"_s);
        }
        // The mnemonic was left empty above, so finding the row by these initials shows that it
        // was made from the name.
        type(u"blfhxdj"_s);
        QCOMPARE(list->rows().count(), 1);
        const Dataset &goods = list->rows();
        // The code starts with the class, 0101.
        QCOMPARE(goods.text(u"spbh").first(4) + goods.text(u"dw") + goods.text(u"chflx"), u"0101瓶甲类OTC"_s);
        // 25.8 less 16 gives 9.8; QCOMPARE allows for the rounding of doubles.
        QCOMPARE(goods.number(u"lshj") - goods.number(u"hshjj"), 9.8);
    }

    // Who doesn't see the first one enters it again.
    void severalInOneGo()
    {
        const auto list = open(u"FrmBase_Info_BuMen"_s, u"bmdoc"_s);
        const int before = list->rows().count();
        const Answer entry(u"信息快速录入维护"_s, [] {
            type(u"早"_s);
            // Alt+A inside the dialog stores the first department and offers an empty entry, while
            // Ctrl+S stores the second and ends. The list must then show both.
            press(u"Alt+A"_s);
            type(u"晚"_s);
            press(u"Ctrl+S"_s);
        });
        press(u"Alt+A"_s);
        QCOMPARE(list->rows().count(), before + 2);
    }

    // As a till does, without a list.
    void aMemberCardMadeQuickly()
    {
        MasterTable cards(session, memberCards(session));
        const Answer entry(u"卡信息快速录入维护"_s, [] {
            auto &dialog = *static_cast<TPublicInfoGridAdd *>(QApplication::activeModalWidget());
            QVERIFY(dialog.form().field(u"ye")->isReadOnly());
            QVERIFY(dynamic_cast<ChoiceField *>(dialog.form().field(u"xshy"))->valuesWanted().contains(u"白若兰"_s));
            type(u"周会员"_s);
            {
                // Esc with unsaved text brings a warning, and the dialog has to stay open, since
                // Ctrl+S follows in it.
                const Answer stays(u"还没有保存"_s);
                press(u"Esc"_s);
            }
            press(u"Ctrl+S"_s);
        });
        // There is no parent window and no list to take a class from, so the class is handed over.
        // The key returned finds the new card.
        const QString id = enterRecord(nullptr, session, cards, { .to = cards.classOf(u"6"_s) });
        // The card code begins with the class 6 followed by WWW, and zhy are the initials of 周会员.
        QCOMPARE(
            value(u"select left(CardCode, 4) || zjm from Base_Info_Card where CardID = '%1'"_s.arg(id)), u"6WWWzhy"_s);
        // No password was typed, yet one must be stored. It is checked by passwordFits, not by
        // comparing texts.
        QVERIFY(passwordFits(value(u"select mima from Base_Info_Card where CardID = '%1'"_s.arg(id)), u"88888888"_s));
    }

    // One who has forgotten her card is found, and gets no second one unnoticed. A family shares its number.
    void aMemberIsFoundByHerTelephone()
    {
        // Taking the smallest CardID gives the number to exactly one card.
        shop.database().run(
            u"update Base_Info_Card set PhoneNumber = '12000009876' where CardID = (select min(CardID) from Base_Info_Card)"_s);
        MasterTable cards(session, memberCards(session));
        Dataset row(shop.database());
        // The last four digits are enough to find the card, and the password column must not come
        // along with it.
        cards.openFound(row, u"9876"_s);
        QCOMPARE(row.count(), 1);
        QVERIFY(!row.has(u"mima"));

        cards.openOne(row, {});
        cards.prepare(row, [&] { return cards.classOf(u"6"_s); });
        row.append();
        row.set({ { u"CardName"_s, u"周会员"_s }, { u"PhoneNumber"_s, u"12000009876"_s } });
        {
            // Without a Y the question counts as declined and store throws. The row keeps its
            // values, so the next attempt needs no new append.
            const Answer whose(u"电话 12000009876 已有会员卡"_s);
            QVERIFY_THROWS_EXCEPTION(Refused, cards.store(row));
        }
        {
            const Answer whose(u"电话 12000009876 已有会员卡"_s, u"Y"_s);
            cards.store(row);
        }
        // No answer is set up here: changing the name of a stored card must not raise the question
        // about its number again.
        row.set(u"CardName", u"周家人"_s);
        cards.store(row);
    }

    void opensAndClosesAsATab()
    {
        // Declared before the log and the window, so the folder is removed after both are gone.
        const QTemporaryDir folder;
        SystemLog log(folder.path());
        User administrator = session.user();
        administrator.isAdministrator = true;
        session.setUser(administrator);
        TClientMainFrm window(session, modules, log, u"安和堂大药房 城东店"_s);
        window.resize(1366, 697);
        window.show();
        // Key presses need an active window.
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QVERIFY(
            window.open(value(u"select gnbh from S_FunctionModuleList where RunModuleName = 'FrmInfo_ShangPin'"_s)));
        auto *const tabs = window.findChild<QTabWidget *>();
        QCOMPARE(tabs->count(), 2);
        type(u"bl"_s);
        picture(&window, u"main-window"_s);
        press(u"Alt+Q"_s);
        // Waits for the count, as the tab may go only once events have been handled.
        QTRY_COMPARE(tabs->count(), 1);
    }

    // Each list of the menu, its dialog for a new row, and that for an old one.
    void everyListOpens()
    {
        // Runs through the menu as the database holds it, so a list added there is tried as well.
        // Entries whose module isn't registered or that name no table are passed over.
        const Rows functions = shop.database().run( // other than lists: classes, small tables
            u"select * from S_FunctionModuleList where RunModuleName not in ('FrmInfo_Flfa', 'Info_BaseData_Frm') "
            "order by gnbh"_s);
        int opened = 0;
        for (const Rows::Row function : functions) {
            if (!modules.find(function.text(u"RunModuleName")) || function.text(u"RunPara").isEmpty())
                continue;
            const QString table = function.text(u"RunPara");
            const auto list = open(function.text(u"RunModuleName"), table);
            picture(list.get(), table + u"-list"_s);
            const auto look = [&](const QString &name) {
                // Copies are captured because name refers to a temporary that is gone by the time
                // the dialog opens.
                return [=] {
                    picture(QApplication::activeWindow(), table + name);
                    press(u"Esc"_s);
                };
            };
            const Answer dialog(u"信息快速录入维护"_s, look(u"-new"_s));
            press(u"Alt+A"_s);
            // Editing needs a current row, and the one with the key admin is left out.
            if (!list->rows().isEmpty() && list->rows().text(list->table().keyColumn()) != u"admin"_s) {
                const Answer old(u"信息快速录入维护"_s, look(u"-edit"_s));
                press(u"Alt+E"_s);
            }
            ++opened;
        }
        // Keeps the test from passing when the loop has skipped nearly everything; the number
        // opened is shown on failure.
        QVERIFY2(opened >= 14, qPrintable(QString::number(opened)));
    }
};

// Supplies main with a QApplication. The moc output is included below because the Q_OBJECT class
// is declared in a .cpp file.
QTEST_MAIN(MasterListTest)
#include "MasterListTest.moc"
