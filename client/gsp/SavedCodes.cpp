#include "client/gsp/TraceCodes.h"

#include "client/query/QueryWindow.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

QWidget *savedSupervisionCodes(Session &session, const QString &)
{
    const auto day = [&session](const QString &name, const QString &caption) {
        return QueryBox{ .field = { .name = name, .caption = caption, .kind = FieldSpec::Date, .width = 3 },
            .start = session.today() };
    };
    const QueryList codes{ .statement = uR"(
        select DataCode, dj_type, CorpOrderID as djbh, ActDate, Actor, ToCorpID, Is_ty, beizhu, CreateDateTime
        from DAT_dzjgm
        where case when :number = '' then to_char(CreateDateTime, 'yyyy-mm-dd') between :first and :last
                   else CorpOrderID = upper(:number) end
        order by CorpOrderID, DataCode)"_s,
        .layout = { KeptLayout::OwnColumns, u"DAT_dzjgm"_s },
        .columns = { { .field = u"DataCode"_s, .title = u"电子监管码"_s, .width = 180 },
            { .field = u"dj_type"_s, .title = u"单据类型"_s, .width = 90 },
            { .field = u"djbh"_s, .title = u"单据编号"_s, .width = 120 },
            { .field = u"ActDate"_s, .title = u"单据日期"_s, .width = 96 },
            { .field = u"Actor"_s, .title = u"操作员"_s, .width = 80 },
            { .field = u"ToCorpID"_s, .title = u"监管码单位编号"_s, .width = 120 },
            { .field = u"Is_ty"_s, .title = u"特药"_s, .width = 50 },
            { .field = u"beizhu"_s, .title = u"备注"_s, .width = 150 },
            { .field = u"CreateDateTime"_s, .title = u"录入时间"_s, .width = 150 } } };
    return new QueryWindow(session,
        { .title = u"电子监管码导出"_s,
            .boxes = { day(u"first"_s, u"录入日期:"_s), day(u"last"_s, u"至:"_s),
                { .field = { .name = u"number"_s, .caption = u"单据编号:"_s, .width = 4 }, .entered = u"query"_s } },
            .pages = { { .lists = { codes } } },
            .commands = { { .caption = u"查询(&Z)"_s, .name = u"query"_s, .isMain = true },
                { .caption = u"导出数据(&E)"_s, .name = u"export"_s },
                { .caption = u"单据再现(F4)"_s, .name = u"document"_s, .startsGroup = true },
                { .caption = u"网格宽度设置(&W)"_s, .name = u"columns"_s },
                { .caption = u"退出(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
            .runsAtOnce = true });
}
