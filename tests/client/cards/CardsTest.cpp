#include "client/cards/Cards.h"
#include "client/cards/CardWindow.h"
#include "client/shell/Passwords.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "tests/client/retail/FarTill.h"

#include <QLineEdit>

// What happens at the counter with a member's card, beside what the till does.
class CardsTest : public QObject, OpenTill
{
    Q_OBJECT

private:
    std::unique_ptr<QWidget> open(Session &at, const QString &module, const QString &parameter = {})
    {
        Modules modules;
        registerCards(modules);
        const ModuleCall call{ .function = {}, .caption = {}, .parameter = parameter };
        std::unique_ptr<QWidget> window(modules.find(module)->make(at, call));
        window->resize(1170, 600);
        show(*window);
        return window;
    }
    void show(QWidget &window)
    {
        window.show();
        window.activateWindow();
        [&] { QVERIFY(QTest::qWaitForWindowActive(&window)); }();
        window.setFocus();
        QTest::qWait(0);
    }
    // The gift, too, comes with Enter, so the focus is on 保存.
    void enter(const QString &card, const QString &amount)
    {
        scan(card);
        scan(amount);
        press(u"Return"_s);
    }
    QString card(const QString &columns)
    {
        return value(u"select concat_ws(' ', %1) from Base_Info_Card where CardCode = '7WWW00003'"_s.arg(columns));
    }

private slots:
    // Both read the balance before either has posted.
    void toppedUpAtTwoWorkstations()
    {
        Database other(shop.connection());
        Session elsewhere(other, ini);
        elsewhere.setUser(session.user());
        const double before = card(u"ye"_s).toDouble(), cash = book(u"现金"_s);
        const std::unique_ptr<QWidget> here = open(session, u"FrmCardValueManage"_s);
        enter(u"7WWW00003"_s, u"100"_s);
        here->hide();
        const auto save = [] {
            const Answer next(u"储值卡充值管理"_s, u"Esc"_s);
            press(u"Return"_s);
        };
        {
            const std::unique_ptr<QWidget> there = open(elsewhere, u"FrmCardValueManage"_s);
            enter(u"7WWW00003"_s, u"50"_s);
            save();
        }
        show(*here);
        auto *const shown = static_cast<CardWindow *>(here.get());
        QCOMPARE(shown->number(u"ye"), before);
        shown->fields().focus(*shown->fields().field(u"GiveMoney"));
        press(u"Return"_s);
        save();
        picture(here.get(), u"top-up"_s);
        QCOMPARE(shown->number(u"ye"), before + 150);
        QCOMPARE(card(u"ye"_s).toDouble(), before + 150);
        QCOMPARE(book(u"现金"_s), cash + 150);
        QCOMPARE(number(u"select sum(CashMoney + GiveMoney) from DAT_CardRecords where CardID = '%1'"_s.arg(
                     card(u"CardID"_s))),
            before + 150);
        QCOMPARE(faults(), QString());
    }

    // The money is on the card, but the connection is lost before the window has read it again. She presses once more.
    void toppedUpOnce()
    {
        const double before = card(u"ye"_s).toDouble();
        const FarTill far(shop.connection(), folder.path(), false);
        const std::unique_ptr<QWidget> window = open(far.cashier->session, u"FrmCardValueManage"_s);
        enter(u"7WWW00003"_s, u"30"_s);
        far.line->lose("select * from Base_Info_Card");
        {
            const Answer lost(u"连接已断开"_s);
            press(u"Return"_s);
        }
        QCOMPARE(card(u"ye"_s).toDouble(), before + 30);
        const Answer next(u"储值卡充值管理"_s, u"Esc"_s);
        press(u"Return"_s);
        QCOMPARE(card(u"ye"_s).toDouble(), before + 30);
        QCOMPARE(static_cast<CardWindow *>(window.get())->number(u"ye"), before + 30);
    }

    // The amounts stand there when another card is scanned. Its Enter saves nothing, and the money is for who stands in
    // the window. A phone is no amount.
    void anotherCardOntoSave()
    {
        const QString before = card(u"ye"_s),
                      ofOthers = u"select ye from Base_Info_Card where CardCode = '7WWW00005'"_s;
        const double other = number(ofOthers);
        const std::unique_ptr<QWidget> window = open(session, u"FrmCardValueManage"_s);
        enter(u"7WWW00003"_s, u"30"_s);
        scan(u"7WWW00005"_s);
        auto *const shown = static_cast<CardWindow *>(window.get());
        QTRY_COMPARE(shown->number(u"ye"), other);
        press(u"Return, Return"_s);
        {
            const Answer next(u"储值卡充值管理"_s, u"Esc"_s);
            press(u"Return"_s);
        }
        QCOMPARE(card(u"ye"_s), before);
        QCOMPARE(number(ofOthers), other + 30);
        scan(u"7WWW00003"_s);
        {
            const Answer phone(u"充值金额要填写数字"_s);
            scan(u"19900001023"_s);
        }
        QCOMPARE(card(u"ye"_s), before);
        shown->fields().setStored();
    }

    // Paper tells of money that is on the card.
    void receiptOfWhatIsBooked()
    {
        const std::unique_ptr<QWidget> window = open(session, u"FrmCardValueManage"_s);
        const auto preview = [&](const QString &opens) {
            const Answer answer(opens, u"Esc"_s);
            for (QAction *const action : window->findChildren<QAction *>())
                if (action->text().startsWith(u"打印预览"_s))
                    action->trigger();
            QTest::qWait(0);
        };
        enter(u"7WWW00003"_s, u"20"_s);
        preview(u"还没有保存"_s);
        {
            const Answer next(u"储值卡充值管理"_s, u"Esc"_s);
            press(u"Return"_s);
        }
        preview(u"打印预览"_s);
        enter(u"7WWW00005"_s, u"500"_s);
        preview(u"还没有保存"_s);
        static_cast<CardWindow *>(window.get())->fields().setStored();
    }

    // A number that was typed in small letters is found in capitals, and the other way round.
    void smallLetters()
    {
        shop.database().run(
            u"insert into Base_Info_Card (CardID, CardCode, CardName) values ('small', 'vip001', 'Wang')"_s);
        const std::unique_ptr<QWidget> window = open(session, u"FrmCardValueManage"_s);
        enter(u"Vip001"_s, u"20"_s);
        {
            const Answer next(u"储值卡充值管理"_s, u"Esc"_s);
            press(u"Return"_s);
        }
        QCOMPARE(value(u"select concat_ws(' ', CardCode, ye) from Base_Info_Card where CardID = 'small'"_s),
            u"VIP001 20.00"_s);
    }

    void moneyThatIsRefused()
    {
        const QString before = card(u"ye"_s);
        const std::unique_ptr<QWidget> window = open(session, u"FrmCardValueManage"_s);
        {
            const Answer unknown(u"记录数为零,请重新查找"_s);
            scan(u"4711"_s);
        }
        enter(u"7WWW00003"_s, u"-10"_s);
        {
            const Answer why(u"备注不能为空"_s);
            press(u"Return"_s);
        }
        type(u"退款"_s);
        press(u"Shift+Tab, Shift+Tab"_s);
        scan(u"-99999"_s);
        press(u"Return"_s);
        {
            const Answer note(u"充值金额为负数,请注意！"_s), tooMuch(u"余额不能为负数"_s);
            press(u"Return"_s);
        }
        scan(u"10"_s);
        scan(u"-99999"_s);
        {
            const Answer note(u"赠送金额为负数,请注意！"_s), tooMuch(u"赠送金额为负数过大"_s);
            press(u"Alt+S"_s);
            QTest::qWait(0);
        }
        QCOMPARE(card(u"ye"_s), before);
        // Another number, typed over the first: nothing of that card stays.
        auto *const fields = static_cast<CardWindow *>(window.get());
        fields->fields().focus(*fields->fields().field(u"CardCode"));
        type(u"7WWW00009"_s);
        press(u"Tab"_s);
        QTest::qWait(0);
        QVERIFY(fields->text(u"ye") != before);
        fields->fields().focus(*fields->fields().field(u"CardCode"));
        const Answer unknown(u"记录数为零,请重新查找"_s);
        scan(u"4711"_s);
        QCOMPARE(fields->text(u"CardName"), QString());
    }

    void points()
    {
        const double before = number(u"select jifen from Base_Info_Card where CardCode = '6WWW00001'"_s);
        mayAlso(u"20010"_s, u"Ls_Pos"_s);
        const std::unique_ptr<QWidget> window = open(session, u"FrmCard_jifen_Manage"_s);
        scan(u"01000"_s); // the end of her phone number
        scan(u"2.555"_s); // the paper would say another number than the card
        {
            const Answer refused(u"最多两位小数"_s);
            press(u"Return"_s);
        }
        static_cast<CardWindow *>(window.get())->fields().setText(u"jifen_add", u"2.5"_s);
        {
            const Answer next(u"会员卡积分管理"_s, u"Esc"_s);
            press(u"Return"_s);
        }
        QCOMPARE(number(u"select jifen from Base_Info_Card where CardCode = '6WWW00001'"_s), before + 2.5);
        picture(window.get(), u"points"_s);

        scan(u"01000"_s);
        scan(u"1150"_s);
        {
            const Answer slip(u"输入值超过500分"_s, u"Esc"_s);
            press(u"Return"_s);
        }
        QCOMPARE(number(u"select jifen from Base_Info_Card where CardCode = '6WWW00001'"_s), before + 2.5);
    }

    void password()
    {
        const std::unique_ptr<QWidget> window = open(session, u"FrmCardChangePassword"_s);
        scan(u"7WWW00003"_s);
        press(u"Return"_s); // it has none yet
        scan(u"2468"_s);
        scan(u"2469"_s);
        const QString sure = u"确定要修改储值卡密码吗？"_s;
        {
            const Answer yes(sure, u"Tab, Return"_s), differs(u"不一致"_s);
            press(u"Return"_s);
        }
        picture(window.get(), u"password"_s);
        scan(u"2468"_s);
        picture(window.get(), u"password2"_s);
        {
            const Answer yes(sure, u"Tab, Return"_s), done(u"付款时还不问密码"_s);
            press(u"Return"_s);
        }
        QVERIFY(passwordFits(card(u"mima"_s), u"2468"_s));

        // Another one is set by who knows it, or with a supervisor's leave.
        scan(u"7WWW00003"_s);
        press(u"Return"_s);
        scan(u"1357"_s);
        scan(u"1357"_s);
        {
            const Answer yes(sure, u"Tab, Return"_s), leaves(u"高级口令认证"_s, u"Esc"_s), missing(u"原密码不能为空"_s);
            press(u"Return"_s);
        }
        scan(u"2469"_s);
        press(u"Return, Return"_s);
        {
            const Answer yes(sure, u"Tab, Return"_s), wrong(u"原密码错误"_s);
            press(u"Return"_s);
        }
        QVERIFY(passwordFits(card(u"mima"_s), u"2468"_s));
        scan(u"2468"_s);
        press(u"Return, Return"_s);
        const Answer yes(sure, u"Tab, Return"_s), done(u"密码修改成功！"_s);
        press(u"Return"_s);
        QVERIFY(passwordFits(card(u"mima"_s), u"1357"_s));
    }

    // What is on a card of the older kind is typed nowhere, and doesn't go with it unasked.
    void oldCards()
    {
        shop.database().run(u"insert into lsczk (cardid, kkhcode, kkhname, ye) values ('C1', '1301', '王平', 50)"_s);
        const std::unique_ptr<QWidget> list = open(session, u"info_czk_frm"_s, u"lsczk"_s);
        {
            const Answer entry(u"资料快速录入"_s, [] {
                auto *const money = QApplication::activeModalWidget()->findChild<QLineEdit *>(u"ye"_s);
                QVERIFY(money->isReadOnly());
                press(u"Esc"_s);
            });
            press(u"Ctrl+E"_s);
        }
        const Answer sure(u"你确定删除此信息吗？"_s, u"Tab, Return"_s), loses(u"还有储值 50.00 元"_s);
        press(u"Ctrl+Del"_s);
        QCOMPARE(value(u"select kkhcode || beactive from lsczk"_s), u"1301是"_s);
    }

    void gifts()
    {
        shop.database().run(
            u"update Base_Info_Card set jifen = (select ExchangeJiFen from Base_Info_Gift where beactive = '是' "
            "order by GiftCode limit 1) where CardCode = '6WWW00001'"_s);
        const std::unique_ptr<QWidget> window = open(session, u"jifen_duihuan_frm"_s);
        auto *const sheet = static_cast<WorkSheet *>(window.get());
        {
            const Answer nobody(u"会员卡号填写错误"_s);
            press(u"Alt+A"_s);
        }
        shop.database().run(u"update Base_Info_Card set IsNo_blocked = '是' where CardCode = '7WWW00005'"_s);
        type(u"7WWW00005"_s);
        {
            const Answer blocked(u"会员卡号填写错误"_s);
            press(u"Alt+A"_s);
        }
        scan(u"7WWW00003"_s);
        press(u"Return"_s); // a gift for whoever was there first
        sheet->head().focus(*sheet->head().field(u"CardCode"));
        scan(u"6WWW00001"_s);
        const QString points = u"当前可用积分 "_s + QString::number(sheet->head().text(u"jifen").toDouble());
        QTRY_VERIFY(std::ranges::any_of(
            sheet->findChildren<QLabel *>(), [&](const QLabel *label) { return label->text().endsWith(points); }));
        press(u"Return"_s); // another one of the first gift
        QCOMPARE(sheet->lines().count(), 2);
        picture(window.get(), u"gifts"_s);
        {
            const Answer tooFew(u"积分不够"_s);
            press(u"Alt+D"_s);
        }
        {
            const Answer gone(u"删除成功"_s);
            sheet->commands().action(u"remove")->trigger();
        }
        shop.database().run(
            u"update Base_Info_Card set AskPassword = '是', mima = :mima where CardCode = '6WWW00001'"_s,
            { { u"mima"_s, storedPassword(u"2468"_s) } });
        {
            const Answer holder(u"会员卡密码"_s, u"Esc"_s);
            press(u"Alt+D"_s);
        }
        QCOMPARE(sheet->lines().count(), 1);
        {
            const Answer holder(u"会员卡密码"_s,
                [] {
                    type(u"2468"_s);
                    press(u"Alt+Z"_s);
                }),
                sure(u"确定兑奖商品都填写正确吗？"_s, u"Tab, Return"_s), done(u"礼品兑换完成!"_s, [&] {
                    QCOMPARE(sheet->lines().text(u"cardid"), sheet->head().text(u"CardID")); // as it is backed up
                    press(u"Return"_s);
                });
            press(u"Alt+D"_s);
        }
        QCOMPARE(number(u"select jifen from Base_Info_Card where CardCode = '6WWW00001'"_s), 0.0);
        QTRY_COMPARE(number(u"select count(*) from S_logs where UserOperation like '%6WWW00001 用去积分%'"_s), 1.0);
        QVERIFY(sheet->lines().isEmpty());
        QCOMPARE(sheet->head().text(u"jifen").toDouble(), 0.0);
    }
};

QTEST_MAIN(CardsTest)
#include "CardsTest.moc"
