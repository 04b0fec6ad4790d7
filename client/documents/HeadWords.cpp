#include "client/documents/HeadWords.h"

#include "client/definitions/Definition.h"
#include "client/shell/text/CapitalAmount.h"
#include "platform/data/Database.h"

using namespace Qt::StringLiterals;

QString headCaption(const Definition &definition, const QString &field)
{
    static const QHash<QString, QString> common{ { u"gzid"_s, u"挂帐标志"_s }, { u"clientid"_s, u"本机标志"_s },
        { u"djbh"_s, u"单据编号"_s }, { u"koul"_s, u"扣率"_s }, { u"jskl"_s, u"结算扣率"_s },
        { u"username"_s, u"操作员"_s }, { u"is_zx"_s, u"审核"_s }, { u"shenhe"_s, u"执行"_s },
        { u"jingd"_s, u"经营方式"_s }, { u"rq"_s, u"日期"_s }, { u"riqi"_s, u"日期"_s }, { u"kaiprq"_s, u"开票日期"_s },
        { u"ontime"_s, u"时间"_s }, { u"xuanze"_s, u"选择状态"_s }, { u"zhy"_s, u"摘要"_s },
        { u"djbs"_s, u"单据标识"_s }, { u"djlx"_s, u"单据类型"_s }, { u"dj_xiugai"_s, u"单据修改"_s },
        { u"bendian"_s, u"本店标识"_s }, { u"dj_chonghong"_s, u"单据冲红"_s }, { u"chonghdjbh"_s, u"冲红单据编号"_s },
        { u"fdbs"_s, u"分店标识"_s }, { u"mkbh"_s, u"模块编号"_s }, { u"guid"_s, u"唯一标识"_s } };
    return common.value(field.toLower(), definition.head(field).text(u"fieldtitle"));
}

bool isSum(const Rows::Row &box)
{
    return (box.text(u"lx") == u"S" || box.text(u"lx") == u"P") && !box.text(u"expcontent").isEmpty();
}

Values totalsOf(Database &database, const Definition &definition, const QString &lines, const Values &values)
{
    const Query asked = askTotals(definition, lines, values);
    return totalsIn(database.run(asked.sql, asked.values), definition);
}

Query askTotals(const Definition &definition, const QString &lines, const Values &values)
{
    QStringList sums{ u"count(*)"_s };
    for (const Rows::Row box : definition.heads())
        if (isSum(box))
            sums += box.text(u"expcontent") + u" as "_s + quotedName(box.text(u"fieldname"));
    return { u"select %1 from %2"_s.arg(sums.join(u", "), lines), values };
}

Values totalsIn(const Rows &rows, const Definition &definition)
{
    Values totals;
    for (const Rows::Row box : definition.heads()) {
        if (!isSum(box))
            continue;
        const QVariant sum = rows.first().value(box.text(u"fieldname"));
        totals.set(box.text(u"fieldname"), box.text(u"lx") == u"P" ? MoneyToChineseCapital(sum.toDouble()) : sum);
    }
    return totals;
}
