#include "client/promotions/Promotions.h"
#include "client/worksheet/SheetPages.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "tests/client/retail/OpenTill.h"

#include <QCheckBox>
#include <QLineEdit>

// What members get besides promotions: set in its window, and charged at the till.
class MemberRulesTest : public QObject, OpenTill
{
    Q_OBJECT

private:
    std::unique_ptr<QWidget> window(const QString &module)
    {
        till->hide();
        Modules modules;
        registerPromotions(modules);
        std::unique_ptr<QWidget> made(modules.find(module)->make(session, {}));
        made->resize(1170, 600);
        made->show();
        [&] { QVERIFY(QTest::qWaitForWindowActive(made.get())); }();
        made->setFocus();
        return made;
    }
    static QCheckBox *box(QWidget &window, const QString &caption)
    {
        for (auto *const each : window.findChildren<QCheckBox *>())
            if (each->text() == caption)
                return each;
        return nullptr;
    }
    // One article for the member; what the till charges.
    double memberPays(const QString &code)
    {
        till->show();
        till->activateWindow();
        [&] { QVERIFY(QTest::qWaitForWindowActive(till.get())); }();
        till->setFocus();
        QTest::qWait(0);
        press(u"F3"_s);
        type(u"6WWW00001"_s);
        press(u"Return"_s);
        scan(code);
        const double price = till->lines().totals().paid;
        payCash();
        return price;
    }

private slots:
    void initTestCase()
    {
        setUp(u"业务控制"_s, u"打印前提示"_s, u"否"_s);
        setUp(u"打印机"_s, u"端口"_s, folder.filePath(u"printer"_s));
        open();
    }

    void memberDay()
    {
        std::unique_ptr<QWidget> days = window(u"Ls_cx_hyrdz"_s);
        const QStringList week{ u"一"_s, u"二"_s, u"三"_s, u"四"_s, u"五"_s, u"六"_s, u"日"_s };
        click(box(*days, u"星期"_s + week.at(session.now().date().dayOfWeek() - 1)), { 5, 5 });
        auto *const rate = dynamic_cast<QLineEdit *>(days->findChild<QWidget *>(u"koul"_s));
        const auto save = [&](const QString &percent, const QString &answer) {
            rate->setFocus();
            rate->selectAll();
            type(percent);
            const Answer told(answer);
            press(u"Alt+Z"_s);
        };
        shop.database().run(u"insert into cuxhyr (youxj, hyr) values (1, 31)"_s); // somebody else's day stays
        save(u"150"_s, u"扣率填写错误"_s);
        save(u"8"_s, u"100 元只算 8 元"_s); // Enter is no
        save(u"80"_s, u"“启用商品打折”没有打开，收款时暂不生效"_s);
        click(box(*days, u"启用商品打折"_s), { 5, 5 });
        save(u"80"_s, u"会员日打折方案保存成功"_s);
        QCOMPARE(number(u"select count(*) from cuxhyr"_s), 2);
        picture(days.get(), u"member-days"_s);
        SheetPages &pages = static_cast<SheetPages &>(*days);
        pages.pages().setCurrentIndex(1);
        pages.pages().currentWidget()->setFocus();
        scan(u"01020002"_s); // never takes part
        picture(days.get(), u"member-days-goods"_s);
        days->close();
        open(); // works the prices out
        QCOMPARE(memberPays(u"01020001"_s), 16.8 * 0.8);
        QCOMPARE(memberPays(u"01020002"_s), 18.9);
        setUp(u"启用商品打折"_s, u"否"_s);
    }

    void points()
    {
        std::unique_ptr<QWidget> rules = window(u"Ls_hyjfgz_set"_s);
        picture(rules.get(), u"points-days"_s);
        SheetPages &pages = static_cast<SheetPages &>(*rules);
        pages.pages().setCurrentIndex(1);
        auto *const levels = static_cast<WorkSheet *>(pages.pages().currentWidget());
        shop.database().run(u"update CuXiao_jfbs_Rule set jfbs_fjfr = 7 where FangAnCode = 'jfbs1'"_s);
        levels->head().focus(*levels->head().field(u"jfbs1_fjfr"));
        type(u"2"_s);
        {
            const Answer told(u"刚被别人改为“7”"_s);
            press(u"Alt+Z"_s);
        }
        QCOMPARE(number(u"select jfbs_fjfr from CuXiao_jfbs_Rule where FangAnCode = 'jfbs1'"_s), 7.0);
        {
            const Answer done(u"规则设置成功"_s);
            press(u"Alt+Z"_s);
        }
        picture(rules.get(), u"points-rules"_s);
        QCOMPARE(levels->lines().count(), 5);
        levels->commands().action(u"add")->trigger();
        scan(u"医疗器械三倍"_s);
        press(u"Return"_s);
        scan(u"3"_s);
        {
            const Answer missing(u"适用条件不能为空"_s); // or it would hold for all goods without a class
            scan(u"3"_s);
            QTest::qWait(0);
        }
        levels->lines().cancel();
        QCOMPARE(number(u"select count(*) from CuXiao_jfbs_Rule"_s), 5);
        pages.pages().setCurrentIndex(2);
        pages.pages().currentWidget()->setFocus();
        for (const QString &text : { u"01020003"_s, u"5"_s, u"4"_s })
            scan(text);
        picture(rules.get(), u"points-goods"_s);
        rules->close();
        const auto held = [&] { return number(u"select jifen from Base_Info_Card where CardCode = '6WWW00001'"_s); };
        double before = held();
        const double paid = memberPays(u"01020001"_s);
        QCOMPARE(held() - before, 2 * paid);
        before = held();
        const double other = memberPays(u"01020003"_s);
        QCOMPARE(held() - before, 4 * other);
    }

    void dailyLimit()
    {
        std::unique_ptr<QWidget> limits = window(u"Ls_cx_hyxgspmx"_s);
        auto *const sheet = static_cast<WorkSheet *>(limits.get());
        click(box(*limits, u"启用会员限购商品"_s), { 5, 5 });
        sheet->head().setText(u"xgshl", u"1"_s);
        for (const QString &code : { u"01020009"_s, u"01020010"_s }) {
            sheet->setFocus();
            press(u"Alt+F"_s);
            scan(code);
            press(u"Return"_s); // one a day
            {
                const Answer mistyped(u"的促销价 2.6 元不到零售价"_s, u"N"_s);
                scan(u"2.6"_s);
            }
            scan(u"26"_s);
        }
        QCOMPARE(
            value(
                u"select string_agg(spbh || ' ' || xlh || ' ' || xgshl || ' ' || cxjg, ', ' order by xlh) from hyxgspmx"_s),
            u"01020009 1 1 26, 01020010 2 1 26"_s);
        sheet->grid().setFocus();
        sheet->grid().setCurrentField(u"cxjsrq"_s);
        type(u"991231"_s);
        press(u"Return"_s);
        QCOMPARE(value(u"select max(cxjsrq) from hyxgspmx"_s), u"2099-12-31"_s);
        picture(limits.get(), u"daily-limits"_s);
        limits->close();
        QCOMPARE(memberPays(u"01020009"_s), 26.0);
        const Answer again(u"超出限购数量"_s);
        QCOMPARE(memberPays(u"01020009"_s), 28.0);
    }

    void largeBill()
    {
        std::unique_ptr<QWidget> rewards = window(u"FrmPromotion_MeetMoney"_s);
        click(box(*rewards, u"启用满一定金额优惠促销"_s), { 5, 5 });
        picture(rewards.get(), u"large-bills"_s);
        {
            const Answer entry(u"录入"_s, [] {
                type(u"满20减3"_s);
                press(u"Return"_s);
                type(u"20"_s);
                press(u"Return"_s);
                type(u"3"_s);
                press(u"Return, Return"_s);
                type(u"2026-01-01"_s);
                press(u"Return"_s);
                type(u"2025-12-31"_s);
                {
                    const Answer refused(u"结束时间不能早于开始时间"_s);
                    press(u"Ctrl+S"_s);
                }
                type(u"2098-12-31"_s);
                picture(QApplication::activeModalWidget(), u"large-bill"_s);
                press(u"Ctrl+S"_s);
            });
            press(u"Alt+A"_s);
        }
        QCOMPARE(
            value(u"select concat_ws(' ', youxj, PromotionItemName, PromotionCode, MeetMoney, SubtractMoney, fdbs) "
                  "from Retail_Promotion_MeetMoney"_s),
            u"1 满额立减 MJ001 20 3 "_s + session.branch().id);
        rewards->close();
        const double cash = book(u"现金"_s);
        memberPays(u"01030002"_s);
        QCOMPARE(book(u"现金"_s), cash + 20.4 - 3);
        QCOMPARE(faults(), QString());
    }
};

QTEST_MAIN(MemberRulesTest)
#include "MemberRulesTest.moc"
