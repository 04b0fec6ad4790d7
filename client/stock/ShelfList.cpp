#include "client/stock/ShelfList.h"

#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

using namespace Qt::StringLiterals;

ShelfList::ShelfList(WorkSheet &sheet)
    : m_sheet(sheet)
    , m_shelves(sheet.session().database())
    , m_list(new Grid)
    , m_place(look::makeLabel({}, look::Text::Note))
{
    QHBoxLayout &row = addStrip();
    auto *const label = look::makeLabel(u"查找架位号(&J)"_s);
    auto *const box = new QLineEdit;
    label->setBuddy(box);
    row.addWidget(label);
    row.addWidget(box, 1);
    add(look::makeLine(Qt::Horizontal));
    setContent(m_list);
    addStrip().addWidget(m_place);
    connect(box, &QLineEdit::returnPressed, this, [this, box] {
        guarded(
            this, [&] { find(box->text().trimmed()); }, box);
    });

    show({});
    m_list->setColumns({ { .field = u"jwhCode"_s, .title = u"架位号编号"_s, .width = 90 },
        { .field = u"jwhName"_s, .title = u"架位号名称"_s, .width = 120 } });
    m_list->setReadOnly(true);
    m_list->setAlwaysMarked(true);
    m_list->setDataset(&m_shelves);
    connect(&m_shelves, &Dataset::currentRowChanged, this, [this] { tellPlace(); });
}

// A sheet is made for one shelf or class, or for all.
void ShelfList::show(const Values &countSheet)
{
    Values values{ { u"jwhCode"_s, {} }, { u"jwhName"_s, {} }, { u"jwhID"_s, {} } };
    values.set(countSheet);
    m_shelves.open(uR"(
        select cast(:jwhCode as text) as jwhCode, cast(:jwhName as text) as jwhName, 0 as place where :jwhID <> ''
        union all
        select jwhCode, jwhName, 1 from Base_Info_jwh where beactive = '是' and :jwhID = 'ALL'
        order by place, jwhCode)"_s,
        values);
}

void ShelfList::find(const QString &text)
{
    const Rows found = m_sheet.session().database().run(uR"(
        select jwhCode, jwhName from Base_Info_jwh
        where beactive = '是' and (jwhCode ilike :text or jwhName ilike :text or zjm ilike :text) order by jwhCode)"_s,
        { { u"text"_s, u'%' + text + u'%' } });
    if (found.isEmpty())
        throw Refused(u"记录数为零!"_s);
    m_shelves.open(found);
    m_list->setFocus();
}

void ShelfList::tellPlace()
{
    m_place->setText(m_shelves.isEmpty() ? QString() : u"当前位置:"_s + m_shelves.text(u"jwhName"));
}
