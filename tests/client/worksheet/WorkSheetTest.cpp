/*
 * Drives a worksheet window by keystrokes and checks what it stores, what it posts and when it
 * agrees to close. One function describes the pay sheet, another registers it by name, and the
 * tests open it from there or build it directly with a part of their own. The slots share one
 * database and run in the order in which they stand, so a later one must clear or avoid the lines
 * that an earlier one has left. Messages are announced before the key or call that brings them.
 */
#include "client/worksheet/SheetPages.h"
#include "platform/widgets/Page.h"
#include "tests/client/worksheet/OpenSheets.h"

namespace {

// Sheets with different parts share the two tables without seeing each other's lines; each test
// takes part numbers that the others don't use.
WorkSheetKind paySheet(const QString &part = {})
{
    return { .title = u"工资表"_s,
        .opensEmpty = false,
        .head = { { .name = u"PaySheetMonth"_s, .caption = u"月份"_s, .width = 3 },
            { .name = u"Remark"_s, .caption = u"备注"_s, .width = 3 }, { .name = u"djbh"_s, .readOnly = true } },
        .needed = { { u"PaySheetMonth"_s, u"月份不能为空"_s } },
        .headTable = u"temp_ZhiYuan_PaySheetMaster"_s,
        .inputs = { { u"month"_s, u"PaySheetMonth"_s } },
        .table = u"temp_ZhiYuan_PaySheetDetail"_s,
        .part = part,
        .order = u"t.dj_sn"_s,
        .number = u"dj_sn"_s,
        .columns = { { .field = u"ZhyName"_s, .title = u"姓名"_s, .editable = true },
            { .field = u"BasePay"_s, .title = u"底薪"_s, .editable = true } },
        .typed = { u"ZhyName"_s, u"BasePay"_s },
        .mayAppend = true,
        .posts = u"take_pay_sheet"_s,
        .then = WorkSheetKind::Then::Closes,
        .onTyped =
            [](WorkSheet &sheet, const QString &column) {
                // The hook reads the typed value from the current line, so it is already there
                // when this runs. 9000 passes; the 99000 of the test is refused by the throw.
                if (column == u"BasePay" && sheet.lines().number(u"BasePay") > 9000)
                    throw Refused(u"太多了"_s);
            },
        .commands = [](WorkSheet &) -> QList<Command> {
            // The letter after the ampersand is the key: Alt+W posts and Alt+Q closes, as the
            // tests press them.
            return { { .caption = u"记账(&W)"_s, .name = u"post"_s },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s } };
        } };
}

void registerSheets(Modules &modules)
{
    modules.add(u"pay"_s,
        [](Session &session, const ModuleCall &call) { return new WorkSheet(session, paySheet(call.parameter)); });
}

} // namespace

class WorkSheetTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets sheets{ registerSheets };

    // The focus must be in Remark when this begins. The last Return stores the line and goes on to
    // the name of a new one, so a caller can type the next name at once.
    void typeLine(const QString &name, const QString &pay)
    {
        press(u"Return"_s); // from the last field of the head
        type(name);
        press(u"Return"_s);
        type(pay);
        press(u"Return"_s);
    }

private slots:
    void initTestCase()
    {
        // An empty remark ends the function before the insert. Otherwise people gets the number of
        // lines stored for this client, which shows that they were in the table when the function
        // ran.
        sheets.shop.database().runScript(R"(
            create table taken (month text, remark text, call_id text, people bigint);
            create function take_pay_sheet(clientid text, month text, Remark text, call_id text) returns void
            language plpgsql as $$ begin
                if Remark = '' then perform refuse(1, '备注不能为空'); end if;
                insert into taken select take_pay_sheet.month, take_pay_sheet.Remark, take_pay_sheet.call_id, count(*) from temp_ZhiYuan_PaySheetDetail t
                where t.clientid = take_pay_sheet.clientid;
            end $$;)");
    }

    // The head is kept with its lines. What a hook refuses doesn't reach the line.
    void keptUntilItIsPosted()
    {
        {
            const std::unique_ptr<WorkSheet> sheet = sheets.open(u"pay"_s);
            type(u"2026-12"_s);
            press(u"Return"_s);
            typeLine(u"周小雨"_s, u"5000"_s);
            type(u"林晓"_s);
            press(u"Return"_s);
            {
                // Stands ready before the Return that makes the hook throw.
                const Answer refused(u"太多了"_s);
                type(u"99000"_s);
                press(u"Return"_s);
            }
            press(u"Esc"_s);
            QCOMPARE(sheet->lines().number(u"BasePay"), 0);
        } // the program ends without closing it

        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"pay"_s);
        QCOMPARE(sheet->head().text(u"PaySheetMonth"), u"2026-12"_s);
        QCOMPARE(
            sheets.value(u"select string_agg(dj_sn || ZhyName, ',') from temp_ZhiYuan_PaySheetDetail"_s), u"1周小雨"_s);
        {
            // The remark is still empty, so the first attempt is refused and the sheet stays open
            // for the second.
            const Answer refused(u"备注不能为空"_s);
            press(u"Alt+W"_s);
        }
        sheet->head().field(u"Remark")->widget()->setFocus();
        type(u"年末"_s);
        press(u"Alt+W"_s); // what is still being typed counts
        QCOMPARE(sheets.value(u"select month || remark || people from taken"_s), u"2026-12年末1"_s);
        QTRY_VERIFY(sheet->isHidden());
    }

    // Two windows on one table; two clients on one computer.
    void toldApart()
    {
        // Lines left by the slot before would be counted as lines of the first window below.
        sheets.shop.database().run(u"delete from temp_ZhiYuan_PaySheetDetail"_s);
        const std::unique_ptr<WorkSheet> one = sheets.open(u"pay"_s), other = sheets.open(u"pay"_s, u"2"_s);
        other->head().field(u"Remark")->widget()->setFocus();
        typeLine(u"周小雨"_s, u"5000"_s);
        // The line has to be stored before the other window reads again, or the zero would prove
        // nothing.
        other->settle();
        one->reload();
        QCOMPARE(one->lines().count(), 0);

        QString ended;
        {
            // The same ini with a connection of its own: one computer, but another client id.
            Database second(sheets.shop.connection());
            Session session(second, sheets.ini);
            ended = session.clientId();
            QVERIFY(session.clientId() != sheets.session.clientId());
            QCOMPARE(WorkSheet(session, paySheet(u"2"_s)).lines().text(u"ZhyName"), QString()); // not the other's line
            WorkSheet hers(session, paySheet(u"5"_s));
            hers.head().setText(u"Remark", u"她的"_s);
            hers.lines().append();
            hers.lines().set(u"ZhyName", u"林晓"_s);
            hers.lines().post();
            QCOMPARE(WorkSheet(sheets.session, paySheet(u"5"_s)).lines().textAt(0, u"ZhyName"), QString());
        }
        // Her session has ended with the scope. Once the first session lists her id, it also finds
        // the line and the remark that she left in part 5.
        QTRY_VERIFY(sheets.session.workstations().contains(ended));
        const std::unique_ptr<WorkSheet> left = sheets.open(u"pay"_s, u"5"_s);
        QCOMPARE(left->lines().textAt(0, u"ZhyName") + left->head().text(u"Remark"), u"林晓她的"_s);
        one->close();
    }

    // Pages and dialogs go only when the sheet lets them.
    void leftTogether()
    {
        // The hook holds a reference to this, so a change takes effect in the sheet that is
        // already open.
        bool mayGo = false;
        WorkSheetKind kind = paySheet(u"3"_s);
        kind.beforeLeave = [&mayGo](WorkSheet &) {
            if (!mayGo)
                throw Refused(u"数量不一致"_s);
        };
        SheetPages pages;
        pages.add(new QWidget, u"1"_s);
        pages.add(new WorkSheet(sheets.session, kind), u"2"_s);
        pages.show();
        {
            const Answer stays(u"数量不一致"_s);
            QVERIFY(!pages.close());
            QTest::qWait(10);
        }
        // The refusal has brought the page of the objecting sheet to the front.
        QCOMPARE(pages.pages().currentIndex(), 1);
        mayGo = true;
        QVERIFY(pages.close());

        auto *const sheet = new WorkSheet(sheets.session, paySheet(u"4"_s));
        sheet->setWindowTitle(u"对话框"_s);
        const Answer opened(u"对话框"_s, [] { press(u"Alt+Q"_s); });
        showOver(nullptr, sheet);
    }
};

QTEST_MAIN(WorkSheetTest)
#include "WorkSheetTest.moc"
