/*
 * Drives the GSP windows with real key presses, from opening a window to saving, printing or
 * deleting, and then checks the datasets, the database tables and the log. The test slots share
 * one shop with one session, and Qt Test runs them in the order of declaration after initTestCase,
 * which sets the user and password that later slots sign and compare with. Each dialog is met by
 * an Answer object that has to exist before the key that brings the dialog up, so the last line of
 * a step is often the key press that sets everything above it going.
 */
#include "client/basedata/RecordDialog.h"
#include "client/chooser/HeadsAndLines.h"
#include "client/gsp/Gsp.h"
#include "client/gsp/RemindsCenter.h"
#include "client/query/QueryWindow.h"
#include "client/shell/Passwords.h"
#include "platform/data/Files.h"
#include "platform/widgets/Grid.h"
#include "tests/client/worksheet/OpenSheets.h"

#include <QDesktopServices>
#include <QTabWidget>

// Takes the place of the desktop's program for files: whatever local file is opened gets
// overwritten with a fixed text, which papers() later expects to find in the database.
class WordProcessor : public QObject
{
    Q_OBJECT

public:
    // Qt calls the handler by the name of the slot, so "open" has to stay a slot that takes a
    // QUrl.
    WordProcessor() { QDesktopServices::setUrlHandler(u"file"_s, this, "open"); }
    // The registration holds for the whole process, so it ends with this object and later file
    // URLs go to the desktop again.
    ~WordProcessor() override { QDesktopServices::unsetUrlHandler(u"file"_s); }

public slots:
    void open(const QUrl &file) { writeFile(file.toLocalFile(), "as it is now"); }
};

// What the quality staff of a shop does in a month, with real keys.
class QualityMonthTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets shop{ registerGsp };

    // Window is taken on trust: the cast at the end is static, so the caller has to name a class
    // the module really makes. QWidget will do where nothing more is needed. A Refused thrown
    // while opening passes through to the caller, which tableThatNobodyKnows relies on.
    template <class Window = HeadsAndLines>
    std::unique_ptr<Window> open(const QString &module, const QString &parameter = {})
    {
        std::unique_ptr<QWidget> window(
            shop.modules.find(module)->make(shop.session, { .function = {}, .caption = {}, .parameter = parameter }));
        window->resize(1170, 603);
        window->show();
        // QVERIFY leaves its function with a plain return, which doesn't compile where a value is
        // returned, hence the lambda. A failure marks the test as failed but leaves only the
        // lambda, and the window is still handed out.
        [&] { QVERIFY(QTest::qWaitForWindowActive(window.get())); }();
        window->setFocus(); // as the main window does
        return std::unique_ptr<Window>(static_cast<Window *>(window.release()));
    }
    QString value(const QString &sql) { return shop.value(sql); }
    // Reads just the newest row, so ask directly after the action whose entry is wanted.
    QString lastLogged() { return value(u"select UserOperation from S_Logs order by RowID desc limit 1"_s); }

    // The dialog that plans; she signs with her password.
    void plan(const QString &title, const QString &picture, const std::function<void()> &before = {})
    {
        // Runs once Alt+A at the end has opened the dialog; title and steps have to be in place
        // before that key. Inside, the function picture is called with :: because the parameter of
        // the same name hides it.
        const Answer planned(title, [picture, before] {
            {
                // A dialog within the dialog: F4 asks for the signature, and the password is the
                // one initTestCase stored. The block ends this answer before the planning goes on.
                const Answer signs(u"授权签字"_s, [] {
                    type(u"secret"_s);
                    press(u"Return, Return"_s);
                });
                press(u"F4"_s);
            }
            QApplication::activeModalWidget()->activateWindow(); // a desktop does that
            QTest::qWait(10);
            ::picture(QApplication::activeModalWidget(), picture);
            // The caller's own entries come after signing and before Alt+Z confirms the plan. An
            // empty function counts as false, so callers without entries leave it out.
            if (before)
                before();
            press(u"Alt+Z"_s);
            QTest::qWait(150); // a button that is pressed by its key takes a moment
        });
        press(u"Alt+A"_s);
    }

private slots:
    void initTestCase()
    {
        // The name in the session and the name in the table have to be the same person: records
        // are compared with the one, the signature's password is stored with the other.
        User user = shop.session.user();
        user.name = u"陆子安"_s;
        shop.session.setUser(user);
        shop.shop.database().run(u"update S_Info_ZhiYuan set pass = :pass, isno_czy = '是' where ZhyName = '陆子安'"_s,
            { { u"pass"_s, storedPassword(u"secret"_s) } });
    }

    void temperatures()
    {
        const auto records = open(u"FrmGSP_kfwsd_Record"_s, u"GSP_kfwsd"_s);
        // Two readings in one go: Alt+A stores the first and leaves the dialog open for the
        // second, Ctrl+S stores that and ends it.
        const Answer entered(u"信息快速录入维护"_s, [] {
            type(u"阴凉柜"_s);
            press(u"Tab, Tab, Tab"_s);
            type(u"18"_s);
            press(u"Tab"_s);
            type(u"55"_s);
            picture(QApplication::activeModalWidget(), u"reading"_s);
            press(u"Alt+A"_s); // and the next one
            type(u"冷藏柜"_s);
            press(u"Tab, Tab, Tab"_s);
            type(u"5"_s);
            press(u"Tab"_s);
            type(u"60"_s);
            press(u"Ctrl+S"_s);
        });
        press(u"Alt+A"_s);
        // The order shows that WenDu sorts as a number: 18 comes before 5, whereas as text 5 would
        // come first.
        QCOMPARE(
            value(u"select string_agg(rq || ShbName || WenDu || JiLuRen, ' ' order by WenDu desc) from GSP_kfwsd"_s),
            u"%1阴凉柜18陆子安 %1冷藏柜5陆子安"_s.arg(shop.session.today()));
        QCOMPARE(records->lines().dataset()->count(), 2);
        // Locating also makes this row the current one, so Alt+D below asks about this cabinet and
        // the log names its 18℃ and 55%.
        QVERIFY(records->lines().dataset()->locate({ { u"ShbName"_s, u"阴凉柜"_s } }));
        picture(records.get(), u"climate"_s);

        const Answer sure(u"确定要删除:阴凉柜"_s, u"Tab, Return"_s);
        const Answer done(u"删除成功"_s);
        press(u"Alt+D"_s);
        QCOMPARE(records->lines().dataset()->count(), 1);
        QVERIFY(lastLogged().contains(u"18℃ 55%"_s)); // an inspector asks what it was
    }

    // Planned, looked at, typed in, printed.
    void goodsOnDisplay()
    {
        const auto records = open(u"FrmGSP_chenlieyanghu"_s, u"GSP_chlyh_mxls"_s);
        {
            const Answer done(u"保存成功!"_s);
            plan(u"添加陈列养护药品"_s, u"plan-display"_s, [this] {
                QApplication::activeModalWidget()->findChild<QLineEdit *>(u"shpfl"_s)->setFocus();
                type(value(u"select FlCode from S_Info_Flfamx where FlName = '化学药'"_s)); // as good as its name
                press(u"Esc"_s); // the list
            });
        }
        Dataset &lines = *records->lines().dataset();
        // More than 10 is needed for what follows: the search by mnemonic has to bring the count
        // below 10, and printing has to bring it above 10 again.
        QVERIFY(lines.count() > 10);
        QCOMPARE(lines.text(u"YangHuRen"), u"陆子安"_s);
        press(u"F4, Return"_s); // the first one offered
        press(u"Return"_s);
        const Answer saved(u"保存成功!"_s);
        press(u"Alt+S"_s);
        // One row only, since the value was chosen in the current line and nowhere else.
        QCOMPARE(value(u"select count(*) from GSP_chlyh_mxls where ZhiLiangZhuangKuang = '质量正常'"_s), u"1"_s);
        const QString log = value(u"select UserOperation from S_Logs where UserOperation like '修改%'"_s);
        QVERIFY2(log.endsWith(u"质量状况“”改为“质量正常”"), qPrintable(log));
        picture(records.get(), u"records"_s);

        press(u"Alt+F"_s);
        type(records->heads().dataset()->text(u"djbh")); // as it stands on the paper
        press(u"Return"_s);
        QCOMPARE(records->heads().dataset()->count(), 1);

        press(u"Alt+G"_s);
        type(lines.text(u"zjm"));
        press(u"Return"_s);
        QVERIFY(lines.count() < 10);

        // The search by mnemonic is still on when printing starts, so the count inside the preview
        // shows whether printing looks past it.
        const Answer printed(u"打印预览"_s, [&lines] {
            QVERIFY(lines.count() > 10); // all of them
            picture(QApplication::activeModalWidget(), u"record-printed"_s);
            press(u"Alt+Q"_s);
        });
        press(u"Alt+V"_s);
    }

    // A sheet of this workstation becomes a record; what was looked after isn't due again.
    void stockInTwoSteps()
    {
        const auto sheet = open<WorkSheet>(u"FrmGSP_KuCunYangHu_ZhunBei"_s, u"temp_GSP_kcyh_mxls"_s);
        plan(u"添加库存质量养护商品"_s, u"plan-stock"_s, [this] {
            press(u"Tab"_s);
            type(u"2072-01-02"_s);
            // A date in the future is refused and the dialog stays open. Ctrl+A then marks the
            // wrong date so that today's replaces it, and plan() presses Alt+Z a second time.
            const Answer wrong(u"检查日期 2072-01-02 比今天晚"_s, u"Escape"_s);
            press(u"Alt+Z"_s);
            QTest::qWait(150);
            press(u"Ctrl+A"_s);
            type(shop.session.today());
        });
        // Taken before any search narrows the sheet; the messages, the printed lines and the
        // finished record are all measured against it.
        const int due = sheet->lines().count();
        QVERIFY(due > 10);
        sheet->grid().setFocus();
        // Typing goes into the current field of the grid. No Return follows yet, so the preview
        // below opens while the editor still holds the word.
        sheet->grid().setCurrentField(u"ZhiLiangZhuangKuang"_s);
        type(u"合格"_s);
        {
            const Answer printed(u"打印预览"_s, u"Alt+Q"_s);
            press(u"Alt+V"_s);
        }
        QCOMPARE(sheet->lines().text(u"ZhiLiangZhuangKuang"), u"合格"_s); // though it was still being typed
        press(u"Return"_s);
        picture(sheet.get(), u"preparation"_s);
        press(u"Alt+F"_s);
        type(sheet->lines().text(u"zjm"));
        press(u"Return"_s);
        QVERIFY(sheet->lines().count() < due);
        {
            // One line has been filled in, so due - 1 are open, 11 of 12 for example. Lines hidden
            // by the search count as well.
            const Answer open(u"还有 %1 行没有填写质量状况"_s.arg(due - 1), u"N"_s);
            press(u"Alt+T"_s);
        }
        // After N the sheet stands on a line that still lacks its status, no longer on the one
        // filled in above.
        QCOMPARE(sheet->lines().text(u"ZhiLiangZhuangKuang"), QString());
        // A part of the message is enough to match, so the number can be left out. Both answers
        // are set up before the one Alt+T that leads to them in turn.
        const Answer sure(u"没有填写质量状况"_s, u"Y"_s);
        const Answer next(u"单据记账退出"_s, [&] {
            QCOMPARE(sheet->lines().count(), due); // all of them are printed
            press(u"Tab, Tab, Return"_s);
        });
        press(u"Alt+T"_s);
        QCOMPARE(value(u"select count(*) from GSP_kcyh_mxls join GSP_kcyh_hz using (djbh) where yhy = '陆子安'"_s),
            QString::number(due));
        QCOMPARE(value(u"select ZhiLiangZhuangKuang from GSP_kcyh_mxls order by RowID limit 1"_s), u"合格"_s);
        const auto again = open<WorkSheet>(u"FrmGSP_KuCunYangHu_ZhunBei"_s, u"temp_GSP_kcyh_mxls"_s);
        QVERIFY(again->lines().isEmpty());
    }

    // What the shop records besides: here the near-expiry goods, one more added by its mnemonic.
    void ownKindOfRecord()
    {
        // Three batches in stock are made to expire in 20 days, before planning looks for them.
        // Goods with the fewest rows in gsp_stock come first, and spid and GuidPiCi settle ties so
        // that each run picks the same ones.
        shop.shop.database().run(
            u"update Store_pihao_pici set sxrq = to_char(current_date + 20, 'yyyy-mm-dd') where GuidPiCi in "
            "(select GuidPiCi from Store_pihao_pici p join huoweizl using (hw) where shl > 0 "
            "order by (select count(*) from gsp_stock s where s.spid = p.spid), spid, GuidPiCi limit 3)"_s);
        const auto records = open(u"FrmGSP_Info"_s, u"GSP_jxqcx_mxls"_s);
        press(u"Alt+F"_s);
        type(u"1999"_s);
        press(u"Return"_s); // what is generated is seen all the same
        {
            const Answer done(u"保存成功!"_s);
            plan(u"GSP信息添加"_s, u"plan-own"_s);
        }
        Dataset &lines = *records->lines().dataset();
        // May be more than the three prepared above, as other goods can be near expiry too; so
        // later counts are relative to it.
        const int expiring = lines.count();
        QCOMPARE(value(u"select count(*) from GSP_jxqcx_mxls where DaoQiTianShu = 20"_s), u"3"_s);
        // Boxes are found by the beginning of their accessible name. The loop doesn't stop at a
        // match, so with several the last one gets the focus.
        const auto typeInto = [](const HeadsAndLines &window, const QString &caption, const QString &text) {
            for (QLineEdit *const box : window.findChildren<QLineEdit *>())
                if (box->accessibleName().startsWith(caption))
                    box->setFocus();
            type(text);
            press(u"Return"_s);
        };
        typeInto(*records, u"输入助记码查找"_s, u"none"_s); // what isn't seen is there all the same
        // The mnemonic belongs to goods already in the record, so the window asks first. With 5
        // lines planned, N leaves 5 and Y makes 6; both also show that the search for "none" no
        // longer hides anything.
        for (const auto &[answer, added] : { std::pair(u"N"_s, 0), std::pair(u"Y"_s, 1) }) {
            const Answer again(u"已经在这张记录里"_s, answer);
            typeInto(*records, u"添加明细记录"_s,
                value(u"select zjm from GSP_jxqcx_mxls where DaoQiTianShu = 20 order by spid limit 1"_s));
            QCOMPARE(lines.count(), expiring + added);
        }
        // Takes out the current line through its menu action, which brings the record back to the
        // planned count.
        for (QAction *const action : records->lines().actions())
            if (action->text() == u"删除明细")
                action->trigger();
        QCOMPARE(value(u"select count(*) from GSP_jxqcx_mxls"_s), QString::number(expiring));
        picture(records.get(), u"own-records"_s);

        const Answer sure(u"确定要删除:"_s, u"Tab, Return"_s);
        const Answer done(u"表删除成功"_s);
        press(u"Alt+D"_s);
        QCOMPARE(value(u"select count(*) from GSP_jxqcx_mxls"_s), u"0"_s);
        QCOMPARE(records->heads().dataset()->count(), 0);
        QVERIFY(lastLogged().startsWith(u"删除: "_s)); // an inspector asks who it was

        // How many of a batch on the shelf are broken she has to say.
        const auto rejected = open(u"FrmGSP_Info"_s, u"GSP_bhgyp_mxls"_s);
        {
            const Answer saved(u"保存成功!"_s);
            plan(u"GSP信息添加"_s, {});
        }
        const Answer broken(u"信息快速录入维护"_s, [] {
            // The pointer turns null if the dialog is deleted after Ctrl+S, so the wait below can
            // ask it either way.
            const QPointer<QWidget> dialog = QApplication::activeModalWidget();
            picture(dialog, u"rejected-line"_s);
            dialog->findChild<QLineEdit *>(u"shl"_s)->setFocus();
            press(u"Ctrl+A"_s);
            type(u"2"_s);
            press(u"Tab"_s);
            type(u"破损"_s);
            press(u"Ctrl+S"_s);
            QTRY_VERIFY(!dialog || !dialog->isVisible());
        });
        typeInto(*rejected, u"添加明细记录"_s, value(u"select zjm from gsp_stock where hwlx = '陈列区' limit 1"_s));
        // The sum runs over the whole table, so it also shows that planning itself brought in no
        // quantity.
        QCOMPARE(value(u"select sum(shl) from GSP_bhgyp_mxls"_s).toDouble(), 2.0);
    }

    // The word processor is a stand-in that writes into the file.
    void papers()
    {
        Database &database = shop.shop.database();
        const auto list = open<QWidget>(u"FrmGSP_DocList"_s, u"GSP_DocList"_s);
        picture(list.get(), u"papers"_s);
        {
            const Answer empty(u"请先导入模板"_s);
            press(u"Alt+P"_s);
            QTest::qWait(10);
        }
        const QTemporaryDir folder;
        // Writes the file, then lets Alt+V open the file dialog, which gets the full path, and
        // expects the given message afterwards.
        const auto import = [&](const QString &name, const QByteArray &text, const QString &answer) {
            saveFile(folder.filePath(name), text);
            const Answer chosen(u"导入模板"_s, [&] {
                type(folder.filePath(name));
                press(u"Return"_s);
            });
            const Answer told(answer);
            press(u"Alt+V"_s);
            QTest::qWait(10);
        };
        import(u"notes.doc"_s, "aspirin, plasters", u"不是WORD文档"_s);
        // The ending isn't enough: plain text named .doc is refused and nothing is stored. The
        // next file, which begins like a ZIP archive, is accepted.
        QCOMPARE(value(u"select count(*) from GSP_DocList where DocData <> ''"_s), u"0"_s);
        import(u"rules.docx"_s, "PK\x03\x04 word/document.xml", u"导入word.dot模板文件成功"_s);
        database.run(u"update GSP_DocList set DocData = :text"_s, { { u"text"_s, QByteArray("as it was") } });
        WordProcessor processor;
        const Answer edited(u"编辑模板文件"_s, [&] {
            picture(QApplication::activeModalWidget(), u"paper"_s);
            // Changes the paper behind the open dialog. The first Return is therefore turned down
            // and the dialog stays; the second one saves, and the text from WordProcessor replaces
            // the colleague's.
            database.run(u"update GSP_DocList set DocData = :text"_s, { { u"text"_s, QByteArray("a colleague's") } });
            {
                const Answer told(u"刚被别人修改过"_s);
                press(u"Return"_s);
                QTest::qWait(10);
            }
            const Answer saved(u"文档模板保存成功"_s);
            press(u"Return"_s);
        });
        press(u"Alt+P"_s);
        QCOMPARE(database.run(u"select DocData from GSP_DocList"_s).first().value(0).toByteArray(), "as it is now"_ba);
        QVERIFY(lastLogged().endsWith(u"质量管理制度"_s));

        const Answer another(u"信息快速录入维护"_s, [] {
            auto *const entry = static_cast<TPublicInfoGridAdd *>(QApplication::activeModalWidget());
            // The values are put straight into the row, without typing. A code already in use is
            // refused with the dialog still open, so a new code and another Ctrl+S finish the same
            // entry.
            entry->row().set({ { u"DocCode"_s, u"ZLZD"_s }, { u"DocName"_s, u"岗位职责"_s } });
            {
                const Answer used(u"编号 ZLZD 已被使用"_s); // the menu opens them by it
                press(u"Ctrl+S"_s);
                QTest::qWait(10);
            }
            entry->row().set(u"DocCode", u"GWZZ"_s);
            press(u"Ctrl+S"_s);
        });
        press(u"Alt+A"_s);
        QCOMPARE(value(u"select string_agg(DocCode, ' ' order by DocID) from GSP_DocList"_s), u"ZLZD GWZZ"_s);
    }

    void supervisionCodes()
    {
        const QString number = value(u"select max(djbh) from ywmxk"_s);
        const auto window = open<QWidget>(u"Frmdzjgtm_import"_s);
        type(number);
        press(u"Alt+M"_s); // as good as Enter
        QTest::qWait(0);
        type(u"81000000000000000001"_s);
        press(u"Return"_s);
        // Typed again but not confirmed yet, because the message about the duplicate needs its
        // answer in place before Return.
        type(u"81000000000000000001"_s);
        {
            const Answer twice(u"此电子监管条码已录入"_s);
            press(u"Return"_s);
            QTest::qWait(10);
        }
        for (const QString &code : { u"81000000000000000002"_s, u"81000000000000000666"_s }) {
            type(code);
            press(u"Return"_s);
        }
        {
            // Ctrl+Del means the code entered last. Three were accepted, so two are left, the
            // number the next question names.
            const Answer wrong(u"确定要删除电子监管码 81000000000000000666 吗"_s, u"Tab, Return"_s);
            press(u"Ctrl+Del"_s);
        }
        {
            // Esc declines, so both codes are still there to be saved.
            const Answer sure(u"确定要清空全部 2 个"_s, u"Esc"_s);
            for (QAction *const action : window->findChildren<QAction *>())
                if (action->text() == u"清空全部")
                    action->trigger();
        }
        picture(window.get(), u"supervision-codes"_s);
        const Answer saved(u"保存成功!"_s);
        press(u"Alt+S"_s);
        QTest::qWait(150);
        // Saving files the codes under the order's number and empties the temporary table.
        QCOMPARE(value(u"select count(*) from DAT_dzjgm where CorpOrderID = '%1'"_s.arg(number)), u"2"_s);
        QCOMPARE(value(u"select count(*) from GSP_dzjgm_tmp"_s), u"0"_s);

        const auto kept = open<QueryWindow>(u"Frmdzjgtm_export"_s);
        // Retried for a while, since the rows may arrive after the window is shown.
        QTRY_COMPARE(kept->rows(0).count(), 2);
        picture(kept.get(), u"supervision-codes-saved"_s);
    }

    void drugsWithoutResourceCode()
    {
        const auto window = open(u"TraceCodeCheckFrm"_s);
        const int all = window->heads().dataset()->count();
        QVERIFY(all > 100);
        // The list holds drugs without a code, so giving the current one a code has to shorten it
        // by one after Alt+U.
        shop.shop.database().run(u"update spkfk set msfx_ProductCode = '8100000' where spid = '%1'"_s.arg(
            window->heads().dataset()->text(u"spid")));
        press(u"Alt+U"_s);
        QCOMPARE(window->heads().dataset()->count(), all - 1);
        picture(window.get(), u"trace-check"_s);
        {
            const Answer unknown(u"此商品不存在"_s);
            type(u"4711000"_s);
            press(u"Return"_s);
            QTest::qWait(10);
        }
        QCOMPARE(window->heads().dataset()->count(), all - 1);
        click(QApplication::focusWidget(), { 150, 10 }); // and it isn't marked any more
        type(window->heads().dataset()->text(u"sptm"));
        press(u"Return"_s);
        QCOMPARE(window->heads().dataset()->count(), 1);
    }

    void tableThatNobodyKnows()
    {
        // The table name is checked on opening, so each module has to throw; QFAIL is reached only
        // if one opens after all.
        for (const QString &module : { u"FrmGSP_KuCunYangHu"_s, u"FrmGSP_KuCunYangHu_ZhunBei"_s, u"FrmGSP_DocList"_s })
            try {
                open<QWidget>(module, u"nothing"_s);
                QFAIL("It can't open.");
            } catch (const Refused &refused) {
                QCOMPARE(refused.text, u"表S_TableList里的西文表名字段为空,请检查"_s);
            }
    }

    // What has expired must be seen: the keys that leave other windows don't leave this one.
    void warnings()
    {
        shop.shop.database().run(
            u"update mchk set yyzzyxq = to_char(current_date + 5, 'yyyy-mm-dd') where dwbh = (select min(dwbh) from mchk)"_s);
        shop.shop.database().runScript(R"(
            insert into Chain_Info_FenDian (fdID, fdbs, fdmch) values ('FDIABC', 'ABC', '城东店');
            insert into Chain_Lines values ('ABC', now() - interval '2 hours');
            insert into Chain_Letters (sender, receiver, kind, djbh, written, answered, fault) values
                ('WWW', 'ABC', 'document', 'MCB00010001', now() - interval '3 hours', now(), '“城东店”没有这些商品的档案：商品“01010001 阿莫西林胶囊”'),
                ('WWW', 'ABC', 'document', 'MCB00010002', now() - interval '1 hour', null, ''),
                ('WWW', 'ABC', 'document', 'MCB00010003', now(), null, ''))");
        TFrmRemindsCenter center(shop.session);
        auto *const pages = center.findChild<QTabWidget *>();
        // Of the three letters, the one with a fault and the one unanswered for an hour count, the
        // one just written doesn't. The third warning is the shop whose line has been quiet for
        // two hours.
        QCOMPARE(pages->tabText(2), u"连锁传送预警 3"_s); // what has left this minute isn't late
        pages->setCurrentIndex(2);
        picture(&center, u"warnings-chain"_s);
        pages->setCurrentIndex(0);
        center.SetRemindState(u"锁定"_s);
        // Has to stand before exec(), which returns only when the window closes. Esc and Return
        // leave the locked window open, and Tab, Return then closes it.
        const Answer told(u"预警中心"_s, [&center] {
            picture(&center, u"warnings"_s);
            press(u"Esc, Return"_s);
            QVERIFY(center.isVisible());
            press(u"Tab, Return"_s);
        });
        center.exec();
    }
};

// Supplies main() with a QApplication. The moc file is included because the classes with Q_OBJECT
// are defined here and not in a header.
QTEST_MAIN(QualityMonthTest)
#include "QualityMonthTest.moc"
