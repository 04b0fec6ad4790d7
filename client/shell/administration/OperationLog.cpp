#include "client/shell/administration/OperationLog.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/GridRows.h"
#include "client/shell/Period.h"
#include "client/shell/Session.h"
#include "platform/data/Statement.h"
#include "platform/widgets/FieldGroup.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"

using namespace Qt::StringLiterals;

TFrmSystemOperationLog::TFrmSystemOperationLog(Session &session)
    : m_log(session.database())
    , m_fields(addFields({ { .name = u"start_rq"_s, .caption = u"开始日期"_s, .kind = FieldSpec::Date },
          { .name = u"end_rq"_s, .caption = u"结束日期"_s, .kind = FieldSpec::Date },
          { .name = u"person"_s, .caption = u"操作员(&P)"_s } }))
{
    auto *const grid = new Grid;
    setCommands({ { .caption = u"查询(&A)"_s, .work = [this] { read(); }, .isMain = true },
        { .caption = u"导出数据(F6)"_s, .work = [&session, grid] { exportGrid(session, *grid, u"系统操作日志"_s); } },
        { .caption = u"退出(&Q)"_s, .work = [this] { close(); }, .startsGroup = true } });
    m_fields.setValues({ { u"start_rq"_s, session.today() }, { u"end_rq"_s, session.today() } });
    m_fields.onEnd = [this] { guarded(this, [this] { read(); }); };

    grid->setReadOnly(true);
    grid->setMultiSelect(true);
    grid->setFooter(true);
    grid->setEmptyText(u"<没有记录>"_s);
    read();
    grid->setDataset(&m_log);
    setFocusProxy(grid);
    applyLayout(*grid, session, { KeptLayout::Lists, u"S_Logs"_s, u"系统操作日志"_s });
    setContent(grid);
}

void TFrmSystemOperationLog::read()
{
    m_fields.collect();
    checkPeriod(m_fields);
    m_log.open(uR"(
        select * from S_Logs where OperationDate between :start_rq and :end_rq
          and (UserName ilike '%' || :like || '%' or UserName in (
              select ZhyName from S_Info_ZhiYuan
              where zjm ilike :like || '%' or lower(:person) in (lower(ZhyCode), lower(LoginName))))
        order by RowID desc)"_s,
        Values{ { u"start_rq"_s, m_fields.text(u"start_rq") }, { u"end_rq"_s, m_fields.text(u"end_rq") },
            { u"person"_s, m_fields.text(u"person") }, { u"like"_s, likePart(m_fields.text(u"person")) } });
}
