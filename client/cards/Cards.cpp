/*
 * Registers the card modules by name and adapts the two kinds of card list. The money, points,
 * password and gift windows are made elsewhere; the lists get their row colours, locked columns
 * and a guard on deletion here. The guard and the colours are callbacks that read the list's own
 * rows at the moment they are called.
 */
#include "client/cards/Cards.h"

#include "client/basedata/MasterList.h"
#include "client/basedata/MemberCards.h"
#include "client/basedata/tables/TableEditor.h"
#include "client/cards/CardMoney.h"
#include "client/cards/GiftExchange.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Format.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

QWidget *cardList(Session &session, const ModuleCall &)
{
    MasterListKind kind = memberCards(session);
    kind.onOpened = [](TPublicInfo &list) {
        list.grid().rowColour = [&rows = list.rows()](int row) {
            return rows.textAt(row, u"IsNo_blocked") == u"是" ? QColor(Qt::red) : QColor();
        };
        // Behind the sign stands which price the level has.
        list.grid().changeColumn(u"MemberLevel", [](GridColumn &column) { column.format = u"@"_s; });
    };
    return new TPublicInfo(session, kind);
}

// The cards of the older kind. Who holds them and what is on them isn't typed into the list.
QWidget *oldCardList(Session &session, const ModuleCall &call)
{
    // The table name comes with the call, which is how one function serves two modules.
    auto *const list = new TInfo_BaseData_Frm(session, call.parameter.trimmed());
    // Throwing from here stops the removal. With ye 0 and jifen 120 only the points are named in
    // the question; with both at 0 it returns and asks nothing.
    list->rows().beforeRemove = [list, &session] {
        const Dataset &card = list->rows();
        const QString money = card.number(u"ye") != 0 ? u"储值 %1 元"_s.arg(asMoney(card.number(u"ye"))) : QString(),
                      points = card.number(u"jifen") != 0 ? u"积分 "_s + formatted(card.number(u"jifen")) : QString();
        if (money.isEmpty() && points.isEmpty())
            return;
        const QString lost = u"旧卡 %1 %2 上还有%3"_s.arg(card.text(u"kkhcode"), card.text(u"kkhname"), money + points);
        if (!ask(list, lost + u"，删除后就没有了。仍要删除吗？"_s, { .sign = Sign::Warning }))
            throw Refused();
        // Comes after the user's yes, so a supervisor isn't called for a removal that is given up.
        needSupervisor(list, session, u"Ls_Pos"_s, u"删除："_s + lost);
    };
    for (const QString &column : { u"kkhcode"_s, u"kkhname"_s, u"jifen"_s, u"ye"_s })
        list->grid().changeColumn(column, [&column](GridColumn &changed) {
            // All four columns are locked; jifen and ye also turn yellow, as their names don't
            // start with kkh.
            changed.editable = false;
            if (!column.startsWith(u"kkh"))
                changed.colour = Qt::yellow;
        });
    list->addStrip().addWidget(
        look::makeLabel(u"这里是旧卡，收银台不认。收银台用的会员和储值卡在“会员信息管理”里建立"_s, look::Text::Note));
    list->grid().rowColour = [&rows = list->rows()](int row) {
        return rows.textAt(row, u"isdj") == u"是" ? QColor(255, 57, 255) : QColor();
    };
    return list;
}

} // namespace

void registerCards(Modules &modules)
{
    modules.add(u"FrmInfo_Card"_s, cardList);
    // Fits makers that take just a session to the signature the modules want. make is copied, as
    // it may be called after this function has returned.
    const auto add = [&modules](const QString &name, QWidget *(*make)(Session &)) {
        modules.add(name, [make](Session &session, const ModuleCall &) { return make(session); });
    };
    add(u"FrmCardValueManage"_s, topUp);
    add(u"FrmCard_jifen_Manage"_s, changePoints);
    add(u"FrmCardChangePassword"_s, changeCardPassword);
    modules.add(u"jifen_duihuan_frm"_s,
        [](Session &session, const ModuleCall &) { return new WorkSheet(session, giftExchange(session)); });
    for (const QString &name : { u"info_hyk_frm"_s, u"info_czk_frm"_s })
        modules.add(name, oldCardList);
}
