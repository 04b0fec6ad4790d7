#include "client/documents/SaveRoute.h"

#include "client/documents/Verdict.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"

using namespace Qt::StringLiterals;

namespace {

// An earlier try is only now being stored, behind a connection that was lost. What this one did is taken back.
struct SavedMeanwhile
{
    QString number;
};

const QStringList ledgerPrefixes{ u"XSA"_s, u"JHA"_s, u"XSC"_s, u"JHC"_s };

struct LineNeed
{
    QString column, whenSwitchedOn, wrong, text; // `wrong`: the value that isn't allowed
};

const QList<LineNeed> &lineNeeds()
{
    static const QList<LineNeed> needs{
        { u"hw"_s, {}, {}, u"货位不能为空，请检查!"_s },
        { u"pihao"_s, u"是否拦截批号"_s, {}, u"批号不能为空，请检查!"_s },
        { u"baozhiqi"_s, u"是否拦截生产日期"_s, {}, u"生产日期不能为空，请检查,只提示不拦截!"_s },
        { u"sxrq"_s, u"是否拦截有效期"_s, {}, u"有效期不能为空，请检查，只提示不拦截!"_s },
        { u"gsp_check"_s, {}, u"未检"_s, u"检验标志有<未检>商品,请重新检验!"_s },
    };
    return needs;
}

} // namespace

SaveRoute::SaveRoute(OpenDocument &document, Clerk &clerk)
    : m_document(document)
    , m_definition(document.definition())
    , m_session(document.session())
    , m_database(document.session().database())
    , m_clerk(clerk)
    , m_route(m_database.run(
          u"select trim(lx) as lx, trim(tbname) as tbname from djsavetb where djlx = :type order by beizhu"_s,
          { { u"type"_s, m_definition.type() } }))
{
}

QStringList SaveRoute::steps(QStringView kind) const
{
    QStringList names;
    for (const Rows::Row step : m_route)
        if (step.text(u"lx") == kind)
            names += step.text(u"tbname");
    return names;
}

Values SaveRoute::ofDocument(const Values &more) const
{
    Values values{ { u"gzid"_s, m_document.gzid() } };
    values.set(more);
    return values;
}

void SaveRoute::refuseAt(const QString &box, const QString &text, const QString &title) const
{
    m_clerk.showHead(box);
    throw Refused::titled(title, text);
}

// --- before anything is written ---

void SaveRoute::check()
{
    if (m_route.isEmpty())
        throw Refused(u"这种单据没有定义保存步骤，不能保存"_s);
    m_document.head().post(); // takes what is still being typed
    checkPartnerAndPlace();
    if (m_definition.hasLines()) {
        m_document.lines().settle();
        if (m_document.lines().isEmpty())
            throw Refused::titled(u"没有明细记录提示！"_s, u"明细表里没有记录，请填写商品后再结账"_s);
    }
    m_document.SaveValue_tmp_dj_mast();
    checkRequired();
    checkPayment();
    if (m_definition.hasLines()) {
        checkLines();
        verify();
    }
}

void SaveRoute::checkPartnerAndPlace()
{
    const Dataset &head = m_document.head();
    const auto lacks = [&](QStringView box) { return head.has(box) && head.text(box).isEmpty(); };
    if (lacks(u"danwbh"))
        refuseAt(u"danwbh"_s, u"单位编号不能为空"_s);
    if (lacks(u"dwbh"))
        refuseAt(head.has(u"danwbh") ? u"danwbh"_s : u"dwbh"_s, u"单位内码不能为空"_s);
    if (lacks(u"huowname"))
        refuseAt(u"huowname"_s, u"请先确定货位，然后再填写商品"_s, u"货位填写错误提示！"_s);
    if (lacks(u"dchwname"))
        refuseAt(u"dchwname"_s, u"请先确定调出货位，然后再填写商品"_s, u"货位填写错误提示！"_s);
    if (lacks(u"drhwname"))
        refuseAt(u"drhwname"_s, u"请先确定调入货位，然后再填写商品"_s, u"货位填写错误提示！"_s);
    if (head.has(u"dchwname") && head.text(u"dchwname") == head.text(u"drhwname"))
        refuseAt(u"drhwname"_s, u"调入调出货位不能相同，请重新确定货位名称"_s, u"货位填写错误提示！"_s);
}

void SaveRoute::checkRequired()
{
    for (const Rows::Row box : m_definition.heads())
        if (u"BL"_s.contains(box.text(u"lx")) && box.text(u"isnull") == u"Y"
            && m_document.text(box.text(u"fieldname")).isEmpty())
            refuseAt(box.text(u"fieldname"), box.text(u"fieldtitle") + u"不能为空"_s);
}

void SaveRoute::checkPayment()
{
    if (m_document.head().isYes(u"isjs") && m_document.head().has(u"sjsz") && m_document.text(u"sjsz").toDouble() == 0)
        refuseAt(u"sjsz"_s, u"结算时实际收支不能为零，请重新确定"_s, u"结算金额填写错误提示！"_s);
}

void SaveRoute::checkLines()
{
    for (const LineNeed &need : lineNeeds()) {
        const bool isOn = need.whenSwitchedOn.isEmpty()
            || m_session.ini().value(u"界面控制", need.whenSwitchedOn, u"是"_s) == u"是";
        if (!isOn || !m_document.lines().has(need.column))
            continue;
        const Rows wrong = m_database.run(
            u"select dj_sn from %1 where gzid = :gzid and coalesce(%2, '') = :wrong order by dj_sn limit 1"_s.arg(
                m_definition.workTable(), need.column),
            ofDocument({ { u"wrong"_s, need.wrong } }));
        if (wrong.isEmpty())
            continue;
        m_document.lines().locate({ { u"dj_sn"_s, wrong.first().value(u"dj_sn") } });
        m_clerk.showColumn(need.column);
        throw Refused(need.text);
    }
}

void SaveRoute::verify()
{
    Values values = knownValues(m_document.lines().values());
    values.set(m_session.context());
    values.set(ofDocument({ { u"djlx"_s, m_definition.type() }, { u"djbs"_s, m_definition.prefix() },
        { u"dwbh"_s, m_document.text(u"dwbh") } }));
    if (const QString notice = judgement(m_database, u"SPBill_Verify_Save"_s, values); !notice.isEmpty())
        m_clerk.tell(notice);
}

// --- the transaction ---

QString SaveRoute::save()
{
    // The answer of an earlier try got lost: the stock is taken already, so no check may be asked again.
    const Rows open = m_database.run(u"select djbh from dj_gzrec where gzid = :gzid"_s, ofDocument());
    if (const QString saved = open.first().text(u"djbh"); !saved.isEmpty())
        return saved;
    check();
    const QString &replaced = m_document.xiugai_djbh;
    if (!replaced.isEmpty()
        && m_clerk.ask(u"重新修改单据将删除%1里老数据，并将修改后的数据重新保存到%1单据里"_s.arg(replaced), {}) != true)
        throw Refused();
    try {
        m_database.transaction([&] { write(); });
    } catch (const SavedMeanwhile &saved) {
        m_number = saved.number;
    } catch (const Refused &refused) {
        m_session.WriteErrorMessage(m_document.gzid(), m_number, refused.text, m_stage);
        throw;
    } catch (const DatabaseFault &fault) {
        m_session.WriteErrorMessage(m_document.gzid(), m_number, fault.text + fault.details, m_stage);
        throw;
    }
    return m_number;
}

void SaveRoute::write()
{
    m_stage = u"单据编号"_s;
    m_number = m_document.xiugai_djbh;
    if (m_number.isEmpty())
        m_number = m_database
                       .callDeclared(u"SOF_getmaxbh_fdbs"_s,
                           { { u"fdbs"_s, m_session.branch().id }, { u"biaoshi"_s, m_definition.prefix() },
                               { u"addflag"_s, 3 }, { u"mkbh"_s, Session::moduleCode() } })
                       .first()
                       .text(u"maxbh");
    else
        replaceOld();
    completeHead();
    if (!isReversal())
        sortLines();
    for (const QString &function : steps(u"P"))
        post(function);
    if (ledgerPrefixes.contains(m_definition.prefix()))
        checkLedger();
    m_stage = u"cwk提示4"_s;
    if (!isReversal())
        for (const QString &table : steps(u"H"))
            copyHead(table);
    m_stage = u"ywmxk提示5"_s;
    for (const QString &table : steps(u"M"))
        copyLines(table);
    if (isReversal())
        markReversed();
}

// Head first: deleted lines give back what they had taken from their source.
void SaveRoute::replaceOld()
{
    if (!m_definition.hasLines())
        return; // the posting function knows whether an approval may still be changed
    for (const QString &kind : { u"H"_s, u"M"_s })
        for (const QString &table : steps(kind))
            m_database.run(
                u"delete from %1 where djbh = :number"_s.arg(quotedName(table)), { { u"number"_s, m_number } });
}

void SaveRoute::completeHead()
{
    setHead(u"djbh"_s, storedNumber());
    const auto place = [&](const QString &box, const QString &field, const QString &caption) {
        if (!m_document.head().has(box))
            return;
        const Rows places = m_database.run(
            u"select hw from huoweizl where huowname = :name"_s, { { u"name"_s, m_document.text(box) } });
        setHead(field, places.first().text(u"hw"), caption);
    };
    place(u"huowname"_s, u"hw"_s, u"货位内码"_s);
    place(u"dchwname"_s, u"dchw"_s, u"调出货位内码"_s);
    place(u"drhwname"_s, u"drhw"_s, u"调入货位内码"_s);
}

void SaveRoute::setHead(const QString &field, const QString &value, const QString &caption)
{
    m_database.run(uR"(
        insert into tmp_dj_mast (gzid, fieldname, fieldvalue, readflag, fieldtype, indjfa, chnname, clientid, djbhbs)
        values (:gzid, :field, :value, 'N', '字符', 'N', :caption, :clientid, :key)
        on conflict (gzid, fieldname) do update set fieldvalue = excluded.fieldvalue)"_s,
        ofDocument({ { u"field"_s, field }, { u"value"_s, value }, { u"caption"_s, caption },
            { u"clientid"_s, m_session.clientId() }, { u"key"_s, m_definition.key() } }));
}

void SaveRoute::sortLines()
{
    QStringList order;
    for (const QString &column : m_definition.switchValue(u"ONSORTFLD").split(u';', Qt::SkipEmptyParts))
        order += quotedName(column.trimmed());
    if (order.isEmpty() || !m_definition.hasLines())
        return;
    m_stage = u"单据排序"_s;
    try {
        m_database.run(uR"(
            update %1 l set dj_sn = n.place, dj_sort = n.place
            from (select dj_sn, max(dj_sn) over () + 5000 + row_number() over (order by %2) as place
                  from %1 where gzid = :gzid) n
            where l.gzid = :gzid and l.dj_sn = n.dj_sn)"_s.arg(m_definition.workTable(), order.join(u", ")),
            ofDocument());
    } catch (const DatabaseFault &fault) {
        throw DatabaseFault(u"按字段打印排序出错，请检查排序字段"_s, fault.details, fault.sqlState);
    }
}

void SaveRoute::post(const QString &function)
{
    m_stage = u"提示存储过程1"_s;
    Rows answer;
    try {
        answer = m_database.callDeclared(function,
            ofDocument({ { u"djlxbs"_s, m_definition.type() }, { u"fdbs"_s, m_session.branch().id },
                { u"mkbh"_s, Session::moduleCode() }, { u"djbh_tiqu"_s, m_document.text(u"kaipiaodjbh") },
                { u"djkp_xiugai_flag"_s, m_document.xiugai_djbh.isEmpty() ? u"否"_s : u"是"_s } }));
    } catch (const Refused &refused) {
        throw Refused(u"错误号1："_s + refused.code + u"错误提示："_s + refused.text, refused.code);
    } catch (const ConnectionLost &) {
        throw;
    } catch (const DatabaseFault &fault) {
        m_stage = u"提示存储过程2"_s;
        throw DatabaseFault(u"错误类型中断跳出,错误提示："_s + fault.text, fault.details, fault.sqlState);
    }
    if (const QString saved = answer.first().text(u"djbh_saved"); !saved.isEmpty())
        throw SavedMeanwhile{ saved };
}

void SaveRoute::checkLedger()
{
    const Rows missing = m_database.run(uR"(
        select l.dj_sn from %1 l left join splsk s on (s.djbh, s.dj_sn, s.spid) = (:number, l.dj_sn, l.spid)
        where l.gzid = :gzid group by l.dj_sn having count(s.plh) <> 1)"_s.arg(m_definition.workTable()),
        ofDocument({ { u"number"_s, storedNumber() } }));
    if (missing.isEmpty())
        return;
    m_stage = u"提示存储过程3"_s;
    throw Refused::titled(u"单据记账错误处理方法！"_s,
        u"splsk没有检测到单据编号，单据没有保存，请再保存一次；仍不成功请保存草稿并与管理员联系"_s);
}

void SaveRoute::copyHead(const QString &table)
{
    const Rows values = m_database.run(
        u"select lower(trim(fieldname)) as name, fieldvalue as value from tmp_dj_mast where gzid = :gzid"_s,
        ofDocument());
    Values head;
    for (const Rows::Row each : values)
        head.set(each.text(u"name"), each.text(u"value"));
    head.set(u"djbh"_s, m_number);
    head.set(u"fdbs"_s, m_session.branch().id);
    const QString &prefix = m_definition.prefix();
    const bool sends = prefix == u"MTB" || prefix == u"MCB" || prefix == u"MTA";
    if (sends || prefix == u"MTF" || prefix == u"MRC") {
        const QString side = sends ? u"from_"_s : u"to_"_s;
        head.set(side + u"fdbs"_s, m_session.branch().id);
        head.set(side + u"fdmch"_s, m_session.branch().name);
    }

    const Rows columns = m_database.run(uR"(
        select a.attname as name, t.typcategory as kind
        from pg_attribute a join pg_type t on t.oid = a.atttypid
        where a.attrelid = cast(:table as regclass) and a.attnum > 0 and not a.attisdropped)"_s,
        { { u"table"_s, table } });
    QStringList names, places;
    for (const Rows::Row column : columns) {
        const QString name = column.text(u"name");
        const bool isLeftOut = !head.contains(name)
            || (column.text(u"kind") != u"S" && head.value(name).toString().isEmpty()); // it keeps its default
        if (isLeftOut)
            continue;
        names += quotedName(name);
        places += u':' + name;
    }
    m_database.run(
        u"insert into %1 (%2) values (%3)"_s.arg(quotedName(table), names.join(u", "), places.join(u", ")), head);
}

void SaveRoute::copyLines(const QString &table)
{
    const Rows columns = m_database.run(uR"(
        select a.attname as name
        from pg_attribute a join pg_attribute b on b.attname = a.attname and b.attnum > 0 and not b.attisdropped
        where a.attrelid = cast(:table as regclass) and b.attrelid = cast(:work as regclass)
          and a.attnum > 0 and not a.attisdropped and a.attname not in ('djbh', 'chonghdjbh', 'fdbs'))"_s,
        { { u"table"_s, table }, { u"work"_s, m_definition.workTable() } });
    const Rows own = m_database.run(uR"(
        select a.attname as name from pg_attribute a
        where a.attrelid = cast(:table as regclass) and a.attname in ('djbh', 'chonghdjbh', 'fdbs'))"_s,
        { { u"table"_s, table } });
    const Values keys{ { u"djbh"_s, storedNumber() }, { u"chonghdjbh"_s, isReversal() ? m_number : QString() },
        { u"fdbs"_s, m_session.branch().id } };
    QStringList names, values;
    for (const Rows::Row column : columns) {
        names += quotedName(column.text(u"name"));
        values += u"l."_s + names.last();
    }
    for (const Rows::Row column : own) {
        names += column.text(u"name");
        values += u"cast(:"_s + column.text(u"name") + u" as text)"_s;
    }
    m_database.run(u"insert into %1 (%2) select %3 from %4 l where l.gzid = :gzid order by l.dj_sn"_s.arg(
                       quotedName(table), names.join(u", "), values.join(u", "), m_definition.workTable()),
        ofDocument(keys));
}

// The lines taken back, in both directions, and what is left of the document.
void SaveRoute::markReversed()
{
    m_stage = u"单据冲红"_s;
    const Values both{ { u"number"_s, m_number }, { u"reversed"_s, m_document.chonghong_djbh } };
    m_database.run(uR"(
        update ywmxk a set is_chonghong = '是' from ywmxk b
        where b.chonghdjbh = :number and a.djbh = b.djbh
          and (a.dj_sn = b.dj_sn or (a.spid, a.dj_sort) = (b.spid, b.dj_sort)))"_s,
        both);
    m_database.run(uR"(
        update cwk c set is_chonghong = '是', hsje = s.hsje, je = s.je, ml = s.ml,
                         dj_chonghong = case when s.is_open then '否' else '是' end
        from (select sum(hsje) as hsje, sum(je) as je, sum(ml) as ml, bool_or(is_chonghong <> '是') as is_open
              from ywmxk where djbh = :reversed) s
        where c.djbh = :reversed)"_s,
        both);
}
