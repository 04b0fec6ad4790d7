/*
 * Lists the settlements of one type that are not yet reversed, and reverses the one the user
 * picks. settlementReversal only describes the window: its boxes fill the named parameters of the
 * statement, and its command hands the window to reverse. There the number is read from the list,
 * confirmed and passed to the database procedure, after which the query runs again so that the
 * list shows the new state.
 */
#include "client/finance/SettlementReversal.h"

#include "client/definitions/Definition.h"
#include "client/query/QueryWindow.h"
#include "client/shell/BookingNote.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/Session.h"
#include "client/shell/text/Month.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

static void reverse(QueryWindow &window, const QString &prefix)
{
    const QString number = window.rows(0).text(u"djbh");
    if (number.isEmpty())
        throw Refused(u"请先选择要冲红的结算单"_s);
    if (!ask(&window, u"请确定是否冲红!\n"_s + number, { .sign = Sign::Warning, .title = u"单据冲红提示"_s }))
        return;
    Session &session = window.session();
    Database &database = session.database();
    // The new number is drawn inside the noted step, so a user who answers no uses none up. The
    // procedure gets both: ndjbh is the fresh number, ydjbh the settlement being reversed.
    bookNoted(session, window.windowTitle() + u' ' + number, [&] {
        database.call(u"SBP_jsd_ch"_s,
            { { u"ndjbh"_s, nextNumber(session, prefix) }, { u"ydjbh"_s, number }, { u"djlx"_s, prefix },
                { u"username"_s, session.user().name } });
    });
    tell(&window, u"冲红成功！"_s, Sign::Info);
    window.run();
}

QueryKind settlementReversal(Session &session, const QString &type)
{
    const Definition definition(session, type);
    const QString today = session.today();
    const auto day = [](int columns, const QString &name, const QString &caption, const QString &start) {
        return QueryBox{ .field = { .name = name, .caption = caption, .kind = FieldSpec::Date, .width = columns },
            .start = start };
    };
    QList<GridColumn> columns = definition.columns();
    columns.removeFirst(); // they are no lines of a document
    // The dates start as the whole current month: in mid May, 1 May to 31 May. The unit's name
    // takes no part in the search, which goes by danwbh. The layout name ends in the type, so that
    // types keep their columns apart. The command captures a copy of the prefix, because
    // definition is gone once this function returns.
    return { .title = definition.title(),
        .boxes = { day(2, u"start_rq"_s, u"开始日期："_s, firstOfMonth(today)),
            day(2, u"end_rq"_s, u"结束日期："_s, lastOfMonth(today)),
            { .field = { .name = u"djbh"_s, .caption = u"单据编号："_s, .width = 2 } },
            { .field = { .name = u"danwbh"_s, .caption = u"单位编号："_s, .kind = FieldSpec::Picked, .width = 2 },
                .matches = QueryBox::Beginning,
                .pick = u"DW"_s,
                .pickWhenLeft = u"DW"_s },
            { .field = { .name = u"dwmch"_s, .caption = u"单位名称："_s, .width = 4, .readOnly = true },
                .matches = QueryBox::Nothing } },
        .pages = { { .lists = { { .statement = u"select a.rq, a.djbh, b.danwbh, b.dwmch, a.zhy, a.je, a.she, a.hsje, "
                                               "a.bm, a.ywy from cwk a join mchk b using (dwbh) "
                                               "where is_searched(a.djbh, a.rq, :djbh, :start_rq, :end_rq) "
                                               "and a.djbh like '%1%' and a.dj_chonghong = '否' "
                                               "and b.danwbh ilike :danwbh order by a.djbh"_s.arg(definition.prefix()),
                         .layout = { KeptLayout::OwnColumns, u"dj_jsd_chonghong_"_s + type, definition.title() },
                         .columns = columns,
                         .key = { u"djbh"_s } } } } },
        .commands = { { .caption = u"查询(&F)"_s, .name = u"query"_s },
            { .caption = u"开始冲红(&Z)"_s, .name = u"reverse"_s, .isMain = true },
            { .caption = u"放弃(&X)"_s, .name = u"leave"_s, .startsGroup = true } },
        .onCommand
        = [prefix = definition.prefix()](QueryWindow &window, const QString &) { reverse(window, prefix); } };
}
