#include "client/promotions/DayPicker.h"

#include "platform/data/Database.h"
#include "platform/widgets/Look.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

DayPicker::DayPicker(Database &database, const QString &table, const QString &column)
    : m_database(database)
    , m_table(table)
    , m_column(column)
{
    QStringList month;
    for (int day = 1; day <= 31; ++day)
        month += u"%1号"_s.arg(day);
    auto *const groups = new QVBoxLayout(this);
    groups->setContentsMargins(look::dialogEdge, look::labelGap, look::dialogEdge, look::labelGap);
    groups->setSpacing(look::fieldGap);
    groups->addWidget(makeDays(OfMonth, u"按天确定会员日"_s, month, 8));
    groups->addWidget(makeDays(OfWeek, u"按星期确定会员日"_s,
        { u"星期一"_s, u"星期二"_s, u"星期三"_s, u"星期四"_s, u"星期五"_s, u"星期六"_s, u"星期日"_s }, 8));
    groups->addStretch();
    for (const Rows::Row day : database.run(u"select youxj, %1 as day from %2"_s.arg(column, table)))
        if (const int kind = day.integer(u"youxj"); kind == OfMonth || kind == OfWeek)
            if (QCheckBox *const box = m_days[kind].value(day.integer(u"day") - 1))
                box->setChecked(true);
}

QWidget *DayPicker::makeDays(Kind kind, const QString &title, const QStringList &captions, int inRow)
{
    auto *const group = new QWidget;
    auto *const days = new QGridLayout(group);
    days->setContentsMargins({});
    days->setHorizontalSpacing(look::fieldGap);
    days->addWidget(look::makeLabel(title), 0, 0, 1, inRow, Qt::AlignLeft);
    for (const QString &caption : captions) {
        auto *const box = new QCheckBox(caption);
        box->setMinimumSize(look::buttonWidth, look::field);
        connect(box, &QCheckBox::clicked, this, [this] { m_hasChanged = true; });
        days->addWidget(box, 1 + int(m_days[kind].size()) / inRow, int(m_days[kind].size()) % inRow);
        m_days[kind] += box;
    }
    days->setColumnStretch(inRow, 1);
    return group;
}

void DayPicker::store() const
{
    QList<Query> steps{ { u"delete from "_s + m_table } };
    for (const Kind kind : { OfMonth, OfWeek })
        for (int day = 1; day <= m_days[kind].size(); ++day)
            if (m_days[kind].at(day - 1)->isChecked())
                steps += { u"insert into %1 (youxj, %2) values (:kind, :day)"_s.arg(m_table, m_column),
                    { { u"kind"_s, int(kind) }, { u"day"_s, day } } };
    m_database.runTogether(steps);
}
