#include "client/query/DefinedQuery.h"

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

const QString calendar = u"getrq"_s;

QueryBox::Matches matchesOf(const QString &operation, const QString &box)
{
    static const QHash<QString, QueryBox::Matches> known{ { u"="_s, QueryBox::Exactly }, { u">"_s, QueryBox::Exactly },
        { u"<"_s, QueryBox::Exactly }, { u">="_s, QueryBox::Exactly }, { u"<="_s, QueryBox::Exactly },
        { u"模糊"_s, QueryBox::Anywhere }, { u"左匹配"_s, QueryBox::Beginning }, { u"右匹配"_s, QueryBox::End } };
    if (!known.contains(operation))
        tell(nullptr, box + u"抬头上运算符错误"_s, Sign::Warning, u"打印提示！"_s);
    return known.value(operation, QueryBox::Nothing);
}

QString startOf(const QString &field, const QString &box, const Session &session)
{
    if (field == u"rq" && (box == u"start_rq" || box == u"end_rq"))
        return session.today();
    if (field == u"ontime" && (box == u"start_time" || box == u"end_time"))
        return session.ini().value(
            u"界面控制"_s, box == u"start_time" ? u"查询默认开始时间"_s : u"查询默认结束时间"_s, u"14:30:00"_s);
    const QHash<QString, QString> usual{ { u"username"_s, session.user().name },
        { u"zydengji"_s, session.user().level }, { u"yujts"_s, u"180"_s }, { u"mll"_s, u"0"_s }, { u"fdv"_s, u"0"_s } };
    return usual.value(field);
}

QueryBox boxOf(const Rows::Row &row, const Session &session)
{
    const QString name = row.text(u"paraid"), field = row.text(u"fieldname");
    const QString pick = row.text(u"ondblfunc"), pickWhenLeft = row.text(u"onexitfunc");
    const bool isDate = pick == calendar || pickWhenLeft == calendar;
    const bool isNumber = QStringList{ u"yujts"_s, u"mll"_s, u"fdv"_s }.contains(field);
    return { .field = { .name = name,
                 .caption = row.text(u"caption"),
                 .kind = isDate       ? FieldSpec::Date
                     : isNumber       ? FieldSpec::Number
                     : pick.isEmpty() ? FieldSpec::Text
                                      : FieldSpec::Picked,
                 .width = row.integer(u"fieldwidth") },
        .matches = matchesOf(row.text(u"paragx"), name),
        .start = startOf(field, name, session),
        .pick = isDate ? QString() : pick,
        .pickWhenLeft = isDate ? QString() : pickWhenLeft,
        .fills = field };
}

QueryPage pageOf(const Rows::Row &row, const QString &id)
{
    const QString rows = row.text(u"zdysqls"), details = row.text(u"zcxsqls");
    QueryPage page{ .title = row.text(u"pagecap"),
        .lists = { { .statement = rows,
            .layout = { KeptLayout::OwnColumns, id + row.text(u"pageid") },
            .failure
            = u"查询数据集sql语句出错C_Array_DataSet[v].Open,请检查后改正,还有可能是数据量太大超时引起的："_s + rows,
            .printedAs = u"frDBDataSet_"_s + row.text(u"datasetid") } },
        .report = id + u'_' + row.text(u"printname") };
    if (row.text(u"havezcx") == u"Y" && !details.isEmpty())
        page.lists += { .statement = details,
            .layout = { KeptLayout::OwnColumns, id + row.text(u"datasetid") + u"_zcx"_s },
            .title = u"的明细"_s,
            .follows = true,
            .failure = u"数据集滚动时，查询子数据集sql语句出错,请检查后改正："_s + details };
    return page;
}

} // namespace

QueryKind definedQuery(Session &session, const QString &id, const QString &function)
{
    const Values query{ { u"id"_s, id } };
    if (!session.database()
             .run(uR"(
                select from (select paraid from queryfmx where queryid = :id and lx = 'P'
                             union all select fieldname from queryjg where queryid = :id
                             union all select pageid from qrpage where queryid = :id
                             union all select datasetid from queryset where queryid = :id) named(name)
                group by lower(name) having count(*) > 1)"_s,
                 query)
             .isEmpty())
        throw Refused::titled(u"错误提示"_s, u"创建控件时，控件名字重复，请检查查询汇总查询字段名字是否重复！"_s);
    QueryKind kind{ .title = session.database()
                                 .run(u"select runtitle from queryfa where queryid = :id"_s, query)
                                 .first()
                                 .text(u"runtitle"),
        .remark = session.database()
                      .run(uR"(
                        select string_agg(labtitle, '　' order by posy, posx, fieldtaborder) from queryfmx l
                        where queryid = :id and lx = 'L' and not exists (
                            select from queryfmx p where (p.queryid, p.lx, p.paraid) = (l.queryid, 'P', l.paraid)))"_s,
                          query)
                      .first()
                      .value(0)
                      .toString(),
        .pages = {},
        .opensCounts = false,
        .report = { id, u"查询报表"_s },
        .exportRight = function };
    for (const Rows::Row row : session.database().run(uR"(
             select p.*, l.labtitle as caption from queryfmx p
             left join queryfmx l on l.queryid = p.queryid and l.lx = 'L' and l.paraid = p.paraid
             where p.queryid = :id and p.lx = 'P' order by p.fieldtaborder)"_s,
             query))
        kind.boxes += boxOf(row, session);
    for (const Rows::Row row : session.database().run(uR"(
             select p.pageid, p.pagecap, p.datasetchn as printname, s.datasetid, s.zdysqls, s.havezcx, s.zcxsqls
             from qrpage p join queryset s using (queryid, datasetid) where p.queryid = :id order by s.datasetid)"_s,
             query))
        kind.pages += pageOf(row, id);
    if (kind.pages.isEmpty())
        throw Refused(u"没有找到查询方案"_s + id);
    kind.runsAtOnce = kind.boxes.isEmpty(); // there is nothing to fill in
    return kind;
}
