#include "client/shell/Period.h"

#include "platform/data/Errors.h"
#include "platform/widgets/FieldGroup.h"

using namespace Qt::StringLiterals;

void checkPeriod(FieldGroup &fields)
{
    Field *const start = fields.field(u"start_rq"_s), *const end = fields.field(u"end_rq"_s);
    if (!start || !end || end->text().isEmpty() || start->text() <= end->text())
        return;
    fields.focus(*start);
    throw Refused(u"开始日期不能晚于结束日期，请重新填写"_s);
}
