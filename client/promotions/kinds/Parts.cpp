#include "client/promotions/kinds/Parts.h"

using namespace Qt::StringLiterals;

namespace parts {

const QPair<QString, QString> noPrice{ u"cxjg"_s, u"促销价不能为零,请修改促销价格!"_s };

FieldSpec box(const QString &name, const QString &caption, FieldSpec::Kind kind)
{
    return { .name = name, .caption = caption, .kind = kind, .width = 2 };
}

const QList<FieldSpec> period{ box(u"cxksrq"_s, u"开始日期"_s, FieldSpec::Date),
    box(u"cxkssj"_s, u"开始时间"_s, FieldSpec::Time), box(u"cxjsrq"_s, u"结束日期"_s, FieldSpec::Date),
    box(u"cxjssj"_s, u"结束时间"_s, FieldSpec::Time) };

const QList<QPair<QString, QString>> neededPeriod{ { u"cxksrq"_s, u"促销开始日期不能为空！"_s },
    { u"cxkssj"_s, u"促销开始时间不能为空！"_s }, { u"cxjsrq"_s, u"促销结束日期不能为空!"_s },
    { u"cxjssj"_s, u"促销结束时间不能为空!"_s } };

GridColumn typed(const QString &field, const QString &title)
{
    return { .field = field, .title = title, .width = 80, .editable = true, .colour = Qt::yellow };
}

const GridColumn listPrice{ .field = u"lshj"_s, .title = u"零售价"_s, .width = 80 };
const GridColumn rate{ .field = u"koul"_s, .title = u"扣率"_s, .width = 60, .editable = true };
const GridColumn special{ .field = u"is_tjsp"_s, .title = u"是否特价"_s, .width = 76, .editable = true };

QPair<QString, QString> named(const QString &complaint) { return { u"FangAnName"_s, complaint }; }

} // namespace parts
