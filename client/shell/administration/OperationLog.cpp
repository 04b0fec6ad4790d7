#include "client/shell/administration/OperationLog.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/GridRows.h"
#include "client/shell/Session.h"
#include "platform/data/Statement.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

using namespace Qt::StringLiterals;

TFrmSystemOperationLog::TFrmSystemOperationLog(Session &session)
    : m_log(session.database())
{
    auto *const grid = new Grid;
    setCommands({ { .caption = u"查询(&A)"_s, .work = [this] { read(); }, .isMain = true },
        { .caption = u"导出数据(&E)"_s, .work = [&session, grid] { exportGrid(session, *grid, u"系统操作日志"_s); } },
        { .caption = u"退出(&Q)"_s, .work = [this] { close(); }, .startsGroup = true } });

    QHBoxLayout &days = addStrip();
    const auto day = [&](const QString &caption, const QString &name) {
        auto *const label = new QLabel(caption);
        look::setText(label, look::Text::Label);
        auto *const field = new DateField(name);
        field->setFixedSize(130, look::field);
        field->Field::setText(session.today());
        days.addWidget(label);
        days.addWidget(field);
        days.addSpacing(look::fieldGap);
        return field;
    };
    m_from = day(u"开始日期"_s, u"StartDate"_s);
    m_to = day(u"结束日期"_s, u"EndDate"_s);
    QLabel *const label = look::makeLabel(u"操作员(&P)"_s);
    m_person = new QLineEdit;
    m_person->setFixedWidth(130);
    label->setBuddy(m_person);
    connect(m_person, &QLineEdit::returnPressed, this, [this] { guarded(this, [this] { read(); }); });
    days.addWidget(label);
    days.addWidget(m_person);
    days.addStretch();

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
    m_from->tidy();
    m_to->tidy();
    m_log.open(u"select * from S_Logs where OperationDate between :first and :last "
               "and UserName ilike '%' || :person || '%' order by RowID desc"_s,
        { { u"first"_s, m_from->text() }, { u"last"_s, m_to->text() },
            { u"person"_s, likePart(m_person->text().trimmed()) } });
}
