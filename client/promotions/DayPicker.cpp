/*
 * Shows check boxes for the days of the month and of the week and keeps them in step with a table
 * that has one row for each ticked day. Both groups share the list m_days, where each entry
 * remembers whether its day is stored. Reading sets that mark together with the tick, and whatever
 * differs later counts as changed. Storing writes just those differences and leaves the marks
 * alone, so read has to follow before hasChanged is false again.
 */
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
    // Comes last, since it fills in the boxes that makeDays has put into m_days.
    read();
}

QWidget *DayPicker::makeDays(Kind kind, const QString &title, const QStringList &captions, int inRow)
{
    auto *const group = new QWidget;
    auto *const days = new QGridLayout(group);
    days->setContentsMargins({});
    days->setHorizontalSpacing(look::fieldGap);
    days->addWidget(look::makeLabel(title), 0, 0, 1, inRow, Qt::AlignLeft);
    for (int day = 0; day < captions.size(); ++day) {
        auto *const box = new QCheckBox(captions.at(day));
        box->setMinimumSize(look::buttonWidth, look::field);
        // Row 0 holds the title. With 8 in a row, the 11th has index 10 and lands in row 2, column
        // 2.
        days->addWidget(box, 1 + day / inRow, day % inRow);
        // Days count from 1, so Monday is 1 and Sunday 7.
        m_days += { kind, day + 1, box };
    }
    // An empty column after the last takes up the spare width, so the boxes stay together at the
    // left.
    days->setColumnStretch(inRow, 1);
    return group;
}

void DayPicker::read()
{
    // Kind and number belong together: 3 is the third of the month or a Wednesday.
    QSet<std::pair<int, int>> stored;
    for (const Rows::Row day : m_database.run(u"select youxj, %1 as day from %2"_s.arg(m_column, m_table)))
        stored += { day.integer(u"youxj"), day.integer(u"day") };
    // Ticks that weren't stored are lost here.
    for (Day &day : m_days) {
        day.isStored = stored.contains({ day.kind, day.number });
        day.box->setChecked(day.isStored);
    }
}

QList<DayPicker::Day> DayPicker::changes() const
{
    QList<Day> changed = m_days;
    changed.removeIf([](const Day &day) { return day.box->isChecked() == day.isStored; });
    return changed;
}

void DayPicker::store() const
{
    QList<Query> steps;
    for (const Day &day : changes()) {
        const Values which{ { u"kind"_s, int(day.kind) }, { u"day"_s, day.number } };
        // The delete comes first for a ticked day too, so a row that someone else has added
        // meanwhile isn't doubled. For a day no longer ticked it is all that is needed.
        steps += { u"delete from %1 where youxj = :kind and %2 = :day"_s.arg(m_table, m_column), which };
        if (day.box->isChecked())
            steps += { u"insert into %1 (youxj, %2) values (:kind, :day)"_s.arg(m_table, m_column), which };
    }
    m_database.runTogether(steps);
}
