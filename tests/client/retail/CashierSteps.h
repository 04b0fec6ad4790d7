/*
 * Plays a cashier's working day through keystrokes, so that a test can hold each piece of work to
 * a number of waits for the server. One function returns such steps as a list, and another runs
 * the rest of the day at once, passing its steps to a callback. They share one till and one
 * database, and later steps need what earlier ones left there: a slip is handed over before it is
 * paid, and paid before the goods come back. Dialogs are answered by objects set up before the key
 * that raises them.
 */
#pragma once

#include "client/query/QueryWindow.h"
#include "client/retail/monitor/CreditSales.h"
#include "client/retail/refunds/Refunds.h"
#include "client/retail/slips/Settlement.h"
#include "client/retail/slips/SlipStation.h"
#include "client/shell/Passwords.h"
#include "tests/client/retail/OpenTill.h"

// What a cashier does with a bill of many articles, and how many times she may wait for the server meanwhile.
struct CashierStep
{
    QString name;
    int most;
    std::function<void()> work;
};

// Nothing is said of them when they are sold.
inline QStringList articlesToSell(Database &database)
{
    // The conditions keep a long bill from stopping half-way: stock must exceed 40, no sales limit
    // may be set, and lshj and huiytj must both lie above hshjj. Sorting by code makes the choice
    // repeatable. Sixty is the upper limit, and fewer matches give a shorter list.
    QStringList codes;
    for (const Rows goods = database.run(uR"(
            select spbh from spkfk join spkfjc using (spid) where kcshl > 40 and isno_pchfxs <> '是' and is_tjsp <> '是' and gsp_yshshx not in ('含麻黄碱类', '特殊药品复方制剂')
                and coalesce(MaxSaleVolume, 0) = 0 and lshj > hshjj and huiytj > hshjj order by spbh limit 60)"_s);
         const Rows::Row each : goods)
        codes += each.text(u"spbh");
    return codes;
}

// Nothing is pressed here; the caller runs the work later and in this order. The till is captured
// by reference and must outlive the list, while the article is copied. Order counts because F10
// puts a bill with goods aside, but brings up the list of suspended bills when the bill is empty.
inline QList<CashierStep> cashierSteps(AtTheTill &at, const QString &article)
{
    const auto ninety = [] { // percent
        type(u"90"_s);
        press(u"Return, Return"_s);
    };
    return {
        { u"scan another article"_s, 2, [=, &at] { at.scan(article); } },
        { u"scan it once more"_s, 2, [=, &at] { at.scan(article); } },
        { u"three of it"_s, 1,
            [] {
                press(u"Up"_s);
                type(u"3"_s);
                press(u"Return"_s);
            } },
        { u"show a member's card"_s, 5,
            [=, &at] {
                // Question and closing message follow one another, so both answers have to stand
                // ready before the card is scanned.
                const Answer refresh(u"请问是否刷新会员价？"_s), done(u"价格刷新完成"_s);
                press(u"F3"_s);
                at.scan(u"6WWW00001"_s);
            } },
        { u"scan for a member"_s, 2, [=, &at] { at.scan(article); } },
        { u"discount one article"_s, 2,
            [=] {
                const Answer discount(u"单品折扣"_s, ninety);
                press(u"F8"_s);
            } },
        { u"discount all"_s, 5,
            [=] {
                const Answer discount(u"零售整单折扣"_s, ninety), done(u"整单打折完成"_s);
                press(u"F7"_s);
            } },
        { u"two doses"_s, 5,
            [] {
                const Answer copies(u"填写购买份数"_s, [] {
                    type(u"2"_s);
                    press(u"Return"_s);
                });
                press(u"Ctrl+F5"_s);
            } },
        { u"put the bill aside"_s, 5,
            [] {
                const Answer remark(u"零售挂账备注"_s);
                press(u"F10"_s);
            } },
        { u"take it up again"_s, 6,
            [] {
                const Answer list(u"零售挂账单提取"_s);
                press(u"F10"_s);
            } },
        { u"take one article off"_s, 3,
            [] {
                const Answer sure(u"确定要删除你选择的这条商品吗？"_s, u"Tab, Return"_s);
                press(u"Ctrl+Del"_s);
            } },
        { u"take a member's money"_s, 6, [&at] { at.payCash(); } },
        { u"scan one, and take it off"_s, 7,
            [=, &at] {
                at.scan(article);
                const Answer sure(u"确定要删除此单全部商品吗？"_s, u"Tab, Return"_s);
                press(u"Ctrl+F12"_s);
            } },
    };
}

// The rest of the day, with as many articles: a slip is priced, changed and paid, it all comes back, and then somebody
// buys it on a prescription. `step` does the work, for which she may wait that often.
inline void restOfTheDay(AtTheTill &at, const QStringList &articles,
    const std::function<void(const QString &name, int most, const std::function<void()> &work)> &step)
{
    // Handing over the shift types 2468 at the end of the day. An account without a password gets
    // that one here, and one that has a password keeps it.
    const Values password{ { u"id"_s, at.session.user().id }, { u"stored"_s, storedPassword(u"2468"_s) } };
    if (!at.session.database()
             .run(u"select from S_Info_ZhiYuan where ZhyID = :id and coalesce(pass, '') = ''"_s, password)
             .isEmpty())
        at.session.database().run(u"update S_Info_ZhiYuan set pass = :stored where ZhyID = :id"_s, password);
    // It lives until the function ends and answers as many print questions as come, or none at
    // all.
    Answer prints(u"零售打印提示"_s, u"Esc"_s);
    prints.mustBeAsked = false;
    prints.isForAll = true;
    std::unique_ptr<QWidget> window;
    // Takes ownership of the window and destroys the one before. A failed QVERIFY leaves only this
    // lambda, so the steps after it still run.
    const auto open = [&](QWidget *next) {
        window.reset(next);
        next->resize(1366, 603);
        next->show();
        QVERIFY(QTest::qWaitForWindowActive(next));
        next->setFocus();
        QTest::qWait(0);
    };
    const auto pays = [] { return std::make_unique<Answer>(u"收款结帐"_s, u"1, Return, Return, Return"_s); };

    step(u"open the slip station"_s, 11, [&] {
        open(new TLs_pos_huajia(
            at.session, ModuleCall{ .function = u"Ls_pos_huajia813"_s, .caption = {}, .parameter = u"813"_s }));
    });
    // Scanned outside a step, so these waits are held against no limit.
    for (const QString &article : articles)
        at.scan(article);
    step(u"hand a slip over"_s, 5, [] {
        const Answer handsOver(u"划价结账"_s);
        press(u"F12"_s);
    });
    step(u"take it back"_s, 9, [] {
        const Answer sure(u"确定要修改零售划价单"_s, u"O"_s), slips(u"零售划价单提取"_s);
        press(u"F9"_s);
    });
    step(u"hand it over again"_s, 6, [] {
        const Answer sure(u"清空当前单据明细"_s, u"O"_s), handsOver(u"划价结账"_s);
        press(u"F12"_s);
    });
    // The argument of open() is built before the old window is dropped there. Resetting first
    // makes sure that the slip station is gone before the payment window comes into being.
    window.reset();
    step(u"open the payment of slips"_s, 3, [&] { open(new TLs_huajia_jiesuan(at.session)); });
    type(at.value(u"select right(xiaoph, 4) from tmp_pos_mast_hj"_s));
    step(u"find it"_s, 1, [] { press(u"Return"_s); });
    step(u"take the money"_s, 6, [&] {
        const auto checkout = pays();
        press(u"Return"_s);
    });

    window.reset();
    step(u"open the refunds"_s, 4, [&] { open(new TFrmLs_pos_refund(at.session)); });
    type(at.value(u"select right(xiaoph, 4) from retmast where djlx = '810' order by lshh desc limit 1"_s));
    step(u"find the sale"_s, 1, [] { press(u"Return"_s); });
    step(u"choose all of it"_s, 3, [] {
        const Answer lines(u"零售退货选择"_s, u"Ctrl+A, Space, Return"_s);
        press(u"Return"_s);
    });
    step(u"give the money back"_s, 6, [&] {
        const auto checkout = pays();
        press(u"Alt+R"_s);
    });
    window.reset();

    // The joined codes serve twice: as the list that string_to_array takes apart again, and as the
    // number that ties the head of the prescription to its lines. No code may contain a space.
    const Values codes{ { u"codes"_s, articles.join(u' ') } };
    at.session.database().runTogether({
        { u"update spkfk set isno_pchfxs = '是' where spbh = any (string_to_array(:codes, ' '))"_s, codes },
        { u"insert into GSP_ChuFang_hz (djbh, is_zx) values (:codes, '否')"_s, codes },
        { u"insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl) select :codes, row_number() over (), spid, 1 "
          "from spkfk where spbh = any (string_to_array(:codes, ' '))"_s,
            codes },
    });
    at.open();
    step(u"fill a prescription"_s, 11, [] {
        const Answer list(u"处方药录入"_s);
        press(u"Ctrl+L"_s);
    });
    QCOMPARE(at.till->lines().totals().count, articles.size());
    step(u"put it aside"_s, 4, [] {
        const Answer remark(u"零售挂账备注"_s);
        press(u"F10"_s);
    });
    step(u"take it up again"_s, 6, [] {
        const Answer list(u"零售挂账单提取"_s);
        press(u"F10"_s);
    });
    step(u"take the money for it"_s, 5, [&] { at.payCash(); });
    // This has no condition and resets the mark for the whole table, not just for the articles
    // sold here.
    at.session.database().run(u"update spkfk set isno_pchfxs = '否'"_s);

    // The way to pay is chosen by its RowID, which is looked up because it is typed at the
    // checkout below.
    const QString credit = at.value(u"select RowID from tmp_pos_jels where jsfsmch = '欠款' limit 1"_s);
    for (const QString &article : articles)
        at.scan(article);
    step(u"sell on credit"_s, 6, [&] {
        const Answer checkout(u"收款结帐"_s, [&] {
            const Answer owes(u"欠款"_s, [] {
                type(u"李建国"_s);
                press(u"Return"_s);
            });
            press(credit + u", Return"_s);
            press(u"Return, Return"_s);
        });
        press(u"F12"_s);
    });
    step(u"hand the shift over"_s, 4, [&] {
        // Closing the till raises both dialogs, and the second wants the password stored at the
        // start.
        const Answer leaving(u"系统退出提示"_s, u"J"_s), sure(u"交班锁定"_s, [] {
            type(u"2468"_s);
            press(u"Return"_s);
        });
        QVERIFY(at.till->close());
    });
    at.till.reset();
    step(u"open the debts"_s, 4, [&] {
        open(new QueryWindow(at.session, creditSales()));
        // Waiting inside the step counts the loading of the list towards its limit.
        QTRY_VERIFY(!static_cast<QueryWindow &>(*window).isBusy());
    });
    step(u"take the money for one"_s, 4, [&] {
        const Answer sure(u"清账选是"_s, u"Tab, Return"_s), done(u"清帐完成"_s);
        static_cast<QueryWindow &>(*window).commands().action(u"clear")->trigger();
        QTRY_VERIFY(!static_cast<QueryWindow &>(*window).isBusy());
    });
}
