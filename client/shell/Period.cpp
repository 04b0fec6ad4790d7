#include "client/shell/Period.h"

#include "client/shell/Session.h"
#include "platform/data/Errors.h"
#include "platform/widgets/FieldGroup.h"
#include "platform/widgets/Message.h"

#include <QDate>
#include <QSet>

using namespace Qt::StringLiterals;

void requireDay(FieldGroup &fields, Field &day)
{
    if (!day.text().isEmpty())
        return;
    fields.focus(day);
    throw Refused(u"日期不能为空，请重新填写"_s);
}

void checkPeriod(FieldGroup &fields)
{
    Field *const start = fields.field(u"start_rq"_s), *const end = fields.field(u"end_rq"_s);
    for (Field *const day : { start, end })
        if (day)
            requireDay(fields, *day);
    if (!start || !end || start->text() <= end->text())
        return;
    fields.focus(*start);
    throw Refused(u"开始日期不能晚于结束日期，请重新填写"_s);
}

bool isMeant(const Session &session, const QString &caption, const QString &date,
    const std::function<bool(const QString &question)> &isSure, int daysAhead)
{
    static QSet<QString> meant;
    const QString today = session.today(), known = today + date;
    const qint64 days = QDate::fromString(today, Qt::ISODate).daysTo(QDate::fromString(date, Qt::ISODate));
    if ((days >= -31 && days <= daysAhead) || meant.contains(known))
        return true;
    if (!isSure(u"%1 %2 比今天%3 %4 天，确定没有填错吗？"_s.arg(caption, date, days > 0 ? u"晚"_s : u"早"_s)
                    .arg(qAbs(days))))
        return false;
    meant += known;
    return true;
}

void checkDay(QWidget *at, const Session &session, FieldGroup &fields, const QString &name)
{
    Field *const day = fields.field(name);
    if (!day || day->isReadOnly()
        || isMeant(session, day->caption().remove(u'：').remove(u':'), day->text(),
            [at](const QString &question) { return ask(at, question); }))
        return;
    fields.focus(*day);
    throw Refused();
}
