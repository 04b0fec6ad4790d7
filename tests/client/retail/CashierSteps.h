#pragma once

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
    QStringList codes;
    for (const Rows goods = database.run(uR"(
            select spbh from spkfk join spkfjc using (spid) where kcshl > 40 and isno_pchfxs <> '是' and is_tjsp <> '是' and gsp_yshshx not in ('含麻黄碱类', '特殊药品复方制剂')
                and coalesce(MaxSaleVolume, 0) = 0 and lshj > hshjj and huiytj > hshjj order by spbh limit 60)"_s);
         const Rows::Row each : goods)
        codes += each.text(u"spbh");
    return codes;
}

inline QList<CashierStep> cashierSteps(AtTheTill &at, const QString &article)
{
    const auto ninety = [] { // percent
        type(u"90"_s);
        press(u"Return, Return"_s);
    };
    return {
        { u"scan another article"_s, 3, [=, &at] { at.scan(article); } },
        { u"scan it once more"_s, 2, [=, &at] { at.scan(article); } },
        { u"three of it"_s, 1,
            [] {
                press(u"Up"_s);
                type(u"3"_s);
                press(u"Return"_s);
            } },
        { u"show a member's card"_s, 5,
            [=, &at] {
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
