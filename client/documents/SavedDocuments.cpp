#include "client/documents/SavedDocuments.h"

#include "client/definitions/Scheme.h"
#include "client/documents/HeadWords.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

SavedDocuments::SavedDocuments(Session &session, const QString &type)
    : m_session(session)
    , m_definition(session, type)
{
    const Rows rows = session.database().run(
        u"select b.headtb, lower(b.linetb) = 'ywmxk' as posted, d.rv_hz_sql, d.rv_mx_sql from djlxfa d join S_BillPosting b using (djlx) where d.djlx = :type"_s,
        { { u"type"_s, type } });
    m_table = rows.first().text(u"headtb").toLower();
    m_head = rows.first().text(u"rv_hz_sql");
    m_lines = rows.first().text(u"rv_mx_sql");
    if (m_head.isEmpty())
        throw Refused(u"“%1”没有定义再现语句"_s.arg(m_definition.title()));
    if (!rows.first().value(u"posted").toBool())
        return;
    // Of these a reversal is shown, too: further lines of the document that it takes back. Each paper has its own.
    for (QString *const statement : { &m_head, &m_lines })
        statement->replace(u":djbh"_s, u"reversed_document( :djbh )"_s);
    m_lines = u"select s.* from (%1) s where :djbh = coalesce(nullif(s.chonghdjbh, ''), s.djbh)"_s.arg(m_lines);
}

Values inBoxes(Values head)
{
    if (!head.contains(u"enterprisetype"))
        return head;
    const bool makes = QStringList{ u"是"_s, u"生产企业"_s }.contains(head.value(u"enterprisetype").toString());
    head.set({ { u"enterprisetype"_s, makes ? u"是"_s : u"否"_s }, { u"jingyinqy"_s, makes ? u"否"_s : u"是"_s } });
    return head;
}

QString SavedDocuments::typeOf(Session &session, const QString &number)
{
    return session.database().call(u"document_type"_s, { { u"djbh"_s, number } }).first().text(u"document_type");
}

Values SavedDocuments::head(const QString &number) const
{
    const Rows rows = StatementValues(m_session).with(u"djbh"_s, number).run(m_head);
    if (rows.isEmpty())
        return {};
    Values head = inBoxes(rows.first().values());
    const QString stored = head.value(u"djbh").toString();
    const bool isReversal = stored != number;
    head.set(u"chonghdjbh"_s, isReversal ? stored : QString());
    if (head.contains(u"dj_chonghong"))
        head.set(u"dj_chonghong"_s, isReversal ? u"是"_s : u"否"_s);
    if (!isReversal)
        return head;
    head.set(u"djbh"_s, number);
    head.set(m_session.database()
                 .run(u"select min(s.rq) as rq, paid_back(:number) as sjsz "
                      "from ywmxk l join splsk s using (djbh, dj_sn) where l.chonghdjbh = :number"_s,
                     { { u"number"_s, number } })
                 .first()
                 .values());
    return head;
}

Rows SavedDocuments::lines(const QString &number) const
{
    return StatementValues(m_session).with(u"djbh"_s, number).run(m_lines);
}

Values SavedDocuments::totals(const QString &number) const
{
    return totalsOf(m_session.database(), m_definition, u"(%1) s"_s.arg(m_lines), { { u"djbh"_s, number } });
}

// What was sent lies at a place of the shop that it comes from. That an inspection has passed a line is true there
// only, that boxes were sent as bad ones stays true; what a line has taken from elsewhere is taken.
Rows SavedDocuments::openLines(const QString &number, const QString &quantity, const QString &place) const
{
    const QString statement = uR"(
        select case when r.movement = 'send' and to_jsonb(s) ->> 'gsp_check' = '不合格' then '不合格' else '未检' end as gsp_check, 0 as jshshl, '' as jshyy, '' as origin, 0 as Scan_shl,
            o.quantity as dhshl, o.quantity as ddshl, abs(s.%1) as whole,
            least(o.quantity, abs(s.%1)) as %1, open.hsje, open.je, cast( :djbh as text) as xgdjbh, s.dj_sn as recnum, s.RowGuid as xgRowGuid,
            h.hw, h.hwbh, h.huowname, s.*
        from (%2) s join open_lines( :djbh ) o on o.line = s.RowGuid cross join rule_of( :djbh ) r
        cross join lateral (select round(coalesce(a.hsje, 0) * p.part, 2) as hsje, round(coalesce(a.je, 0) * p.part, 2) as je
                            from jsonb_to_record(to_jsonb(s)) a(hsje numeric, je numeric),
                                 (select least(o.quantity / nullif(abs(s.%1), 0), 1) as part) p) open
        left join huoweizl h on h.hw = coalesce(case when r.movement <> 'send' then nullif(s.hw, '') end, nullif( :place , ''),
            (select p.hw from places p join spkfk g on g.public_hwmch = p.huowname where p.here and g.spid = s.spid order by 1 limit 1))
        where o.quantity > 0 and s.%1 <> 0 order by s.dj_sn)"_s;
    return StatementValues(m_session)
        .with(u"djbh"_s, number)
        .with(u"place"_s, place)
        .run(statement.arg(quotedName(quantity), m_lines));
}

Rows SavedDocuments::list(const QString &condition, const Values &known) const
{
    QStringList columns{ u"r.head ->> 'djbh' as djbh"_s, u"r.head ->> 'rq' as rq"_s };
    for (const Rows::Row box : m_definition.heads()) {
        const QString name = box.text(u"fieldname").toLower();
        const bool isAmount = name == u"hsje" || name == u"je", isFirst = name == u"djbh" || name == u"rq";
        if (box.integer(u"fieldwidth") > 0 && !isFirst && (isAmount || u"BL"_s.contains(box.text(u"lx"))))
            columns += (isAmount ? u"cast(r.head ->> '%1' as numeric) as %1"_s : u"r.head ->> '%1' as %1"_s).arg(name);
    }
    // The head of each is read by the statement that shows it again. Nothing goes on with a partner who is given up.
    const QString statement = uR"(
        select %1 from (
            select h.djbh from %2 h where %3
              and not exists (select from mchk m where m.dwbh = to_jsonb(h) ->> 'dwbh' and m.beactive <> '是')
              and not exists (select from lsdtxb l where l.duifbsh = to_jsonb(h) ->> 'duifbsh' and l.beactive <> '是')
            order by h.djbh desc limit 2000) source
        cross join lateral (select to_jsonb(s) as head from (%4) s limit 1) r order by source.djbh desc)"_s;
    return StatementValues(m_session)
        .with([&known](const QString &name) {
            return known.contains(name) ? std::optional(known.value(name).toString().trimmed()) : std::nullopt;
        })
        .run(statement.arg(
            columns.join(u", "), m_table, condition, QString(m_head).replace(u":djbh"_s, u"source.djbh"_s)));
}
