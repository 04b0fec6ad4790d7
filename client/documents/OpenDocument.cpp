#include "client/documents/OpenDocument.h"

#include "client/documents/HeadWords.h"
#include "client/documents/Pull.h"
#include "client/documents/Signatures.h"
#include "client/files/Files.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/Json.h"

#include <QSet>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

// What is typed into: texts, checks, choices, and dates, which share their letter with the sums; and words that only
// stand there, which share theirs with the amounts in words.
QList<Dataset::Column> boxesOf(const Definition &definition)
{
    QList<Dataset::Column> columns;
    for (const Rows::Row field : definition.heads())
        if (u"BCLSP"_s.contains(field.text(u"lx")) && !isSum(field))
            columns += { .name = field.text(u"fieldname") };
    return columns;
}

// Those of this client. What else this workstation has in the database was lost with its window, unless another client
// runs there, too.
QStringList &openDocuments()
{
    static QStringList open;
    return open;
}

} // namespace

OpenDocument::OpenDocument(Session &session, const Definition &definition)
    : m_session(session)
    , m_definition(definition)
    , m_head(boxesOf(definition))
    , m_lines(session.database())
{
    m_head.append();
    m_lines.setTarget(definition.workTable(), { u"gzid"_s, u"dj_sn"_s });
}

OpenDocument::~OpenDocument() { openDocuments().removeAll(m_id); }

int OpenDocument::nextLine() const
{
    return m_session.database()
        .run(u"select coalesce(max(dj_sn), 0) + 1 as next from %1 where gzid = :gzid"_s.arg(m_definition.workTable()),
            { { u"gzid"_s, m_id } })
        .first()
        .integer(u"next");
}

Query OpenDocument::changeOf(int row, const Values &values) const
{
    QStringList changes;
    for (const Values::Value &each : values)
        if (m_lines.has(each.name))
            changes += each.name + u" = :"_s + each.name;
    Values line = values;
    line.set({ { u"gzid"_s, m_id }, { u"dj_sn"_s, m_lines.valueAt(row, u"dj_sn") } });
    return { u"update %1 set %2 where gzid = :gzid and dj_sn = :dj_sn"_s.arg(
                 m_definition.workTable(), changes.join(u", ")),
        line };
}

void OpenDocument::beginFirst()
{
    const Values lost = lostHead();
    if (lost.isEmpty())
        return begin(lost);
    m_session.database().transaction([&] { goOnWith(lost); });
}

void OpenDocument::goOnWith(const Values &lost)
{
    begin(lost);
    copyHead(*this, lost);
    if (const QString day = lost.value(u"rq").toString(); day == lost.value(u"riqi").toString())
        beOfToday(day);
    else if (m_head.has(u"rq")) // somebody has typed it
        m_head.set(u"rq", day);
    if (text(u"sjsz") == asMoney(lost.value(u"hsje").toDouble()))
        payAll(); // of the lines since then, too
    dropOwnSignatures(*this);
    keepHead();
}

void OpenDocument::beginNext() { begin({}); }

void OpenDocument::begin(const Values &lost)
{
    m_id = lost.isEmpty() ? nextNumber(m_session, u"LGZ"_s) : lost.value(u"gzid").toString();
    m_guid = lost.isEmpty() ? QUuid::createUuid().toString() : lost.value(u"guid").toString();
    const Values own{ { u"gzid"_s, m_id }, { u"clientid"_s, m_session.clientId() }, { u"key"_s, m_definition.key() } };
    m_session.database().runTogether({ hold(),
        { u"insert into dj_gzrec (gzid, clientid, gzdesc, djbhbs) values (:gzid, :clientid, '临时挂账', :key) "
          "on conflict (gzid) do update set clientid = excluded.clientid"_s,
            own },
        { u"delete from tmp_dj_mast where gzid = :gzid"_s, own }, writeHead() });
    openDocuments() += m_id;
    typedInto.clear();
    giveInitialValues();
    readLines();
    keepLines();
}

void OpenDocument::readLines()
{
    if (!m_definition.hasLines())
        return;
    const Values id{ { u"gzid"_s, m_id } };
    const QString table = m_definition.workTable();
    const Query lines{ u"select * from %1 where gzid = :gzid order by gzid, dj_sn"_s.arg(table), id };
    const QList<Rows> answers
        = m_session.database().runTogether({ lines, askTotals(m_definition, table + u" where gzid = :gzid"_s, id) });
    m_lines.open(lines, answers.first());
    takeTotals(answers.last());
}

void OpenDocument::keepLines()
{
    for (int row = 0; row < m_lines.count(); ++row)
        typedInto.insert(m_lines.textAt(row, u"RowGuid"));
}

// Until it is done with, or the program ends in whatever way. With the connection the hold is lost, too.
Query OpenDocument::hold() const
{
    return { u"select pg_try_advisory_lock(hashtext('dj_gzrec'), hashtext(cast(:gzid as text))) "
             "where not document_is_open(:gzid)"_s,
        { { u"gzid"_s, m_id } } };
}

// What lost windows of this type have left on this computer.
QStringList OpenDocument::lostOnes() const
{
    const Rows lost = m_session.database().run(
        u"select gzid from dj_gzrec where clientid = any (string_to_array(:clients, ' ')) and djbhbs = :key "
        "and gzid <> all (cast(:open as text[])) "
        "and pg_try_advisory_xact_lock(hashtext('dj_gzrec'), hashtext(gzid))"_s, // that of another client is held
        { { u"clients"_s, m_session.workstations().join(u' ') }, { u"key"_s, m_definition.key() },
            { u"open"_s, u'{' + openDocuments().join(u',') + u'}' } });
    QStringList ids;
    for (const Rows::Row each : lost)
        ids += each.text(u"gzid");
    return ids;
}

// The last of them goes on with its head, its files and its draft. Lines must not come back that are stored: by a save,
// or because they only changed or took back a saved document.
Values OpenDocument::lostHead() const
{
    const QStringList ids = lostOnes();
    if (ids.isEmpty())
        return {};
    const QString lost = u"r.gzid = any (cast(:lost as text[]))"_s, lines = m_definition.workTable();
    QList<Query> steps;
    if (m_definition.hasLines())
        steps += { uR"(
            delete from %1 where gzid in (
                select r.gzid from dj_gzrec r where %2 and (r.djbh <> ''
                    or exists (select from tmp_dj_baohu b where b.gzid = r.gzid)
                    or exists (select from tmp_dj_mast m where m.gzid = r.gzid
                               and (m.fieldname = 'chonghdjbh' and m.fieldvalue <> ''
                                    or m.fieldname = 'djbh' and m.fieldvalue not like '%草稿')))))"_s.arg(
            lines, lost) };
    const QString empty = m_definition.hasLines()
        ? u"%1 and not exists (select from %2 l where l.gzid = r.gzid)"_s.arg(lost, lines)
        : lost;
    steps += { u"delete from tmp_dj_mast where gzid in (select r.gzid from dj_gzrec r where %1)"_s.arg(empty) };
    steps += { u"delete from dj_gzrec r where "_s + empty };
    steps += {
        u"select fieldname, fieldvalue from tmp_dj_mast where gzid = (select max(r.gzid) from dj_gzrec r where %1)"_s
            .arg(lost)
    };
    for (Query &step : steps)
        step.values = { { u"lost"_s, u'{' + ids.join(u',') + u'}' } };
    Values head;
    for (const QList<Rows> answers = m_session.database().runTogether(steps); const Rows::Row box : answers.last())
        head.set(box.text(u"fieldname"), box.value(u"fieldvalue"));
    return head;
}

QString OpenDocument::drafts() const { return m_definition.hasLines() ? u"caogaohz"_s : u"caogaohz_djgsp"_s; }

void OpenDocument::followDraft(const QString &number)
{
    m_session.database().run(
        u"update dj_gzrec set draft = :draft where gzid = :gzid"_s, { { u"draft"_s, number }, { u"gzid"_s, m_id } });
}

Query OpenDocument::writeHead() const
{
    const QString today = m_session.today(), branch = m_session.branch().id;
    QJsonArray rows;
    QSet<QString> known;
    const auto add = [&](const QString &name, const QVariant &value, const QString &type, const QString &caption,
                         const QString &readOnly) {
        if (known.contains(name.toLower()))
            return;
        known.insert(name.toLower());
        rows += QJsonObject{ { u"fieldname"_s, name }, { u"fieldvalue"_s, value.toString() },
            { u"readflag"_s, readOnly }, { u"fieldtype"_s, type }, { u"chnname"_s, caption } };
    };
    const auto fixed = [&](const QString &name, const QVariant &value, const QString &type = u"字符"_s) {
        add(name, value, type, headCaption(m_definition, name), u"N"_s);
    };
    fixed(u"gzid"_s, m_id);
    fixed(u"clientid"_s, m_session.clientId());
    fixed(u"djbh"_s, newNumber());
    fixed(u"koul"_s, u"100"_s);
    fixed(u"jskl"_s, u"100"_s, u"实数"_s);
    fixed(u"username"_s, m_session.user().name);
    fixed(u"is_zx"_s, u"否"_s);
    fixed(u"shenhe"_s, u"否"_s);
    fixed(u"jingd"_s, u"经销"_s);
    fixed(u"rq"_s, today);
    fixed(u"riqi"_s, today);
    fixed(u"kaiprq"_s, today);
    fixed(u"ontime"_s, m_session.time());
    fixed(u"XUANZE"_s, 1, u"整数"_s);
    fixed(u"zhy"_s, m_definition.description());
    fixed(u"djbs"_s, m_definition.prefix());
    fixed(u"djlx"_s, m_definition.type());
    fixed(u"dj_xiugai"_s, u"否"_s);
    fixed(u"bendian"_s, branch);
    fixed(u"dj_chonghong"_s, u"否"_s);
    fixed(u"chonghdjbh"_s, reversed);
    fixed(u"fdbs"_s, branch);
    fixed(u"mkbh"_s, Session::moduleCode());
    fixed(u"guid"_s, m_guid);
    for (const Rows::Row field : m_definition.heads())
        add(field.text(u"fieldname"), field.text(u"v_default"), field.text(u"fldtype"), field.text(u"fieldtitle"), {});
    for (const Rows::Row each : m_definition.switches())
        add(each.text(u"shezhibs"), each.text(u"shurz"), {}, each.text(u"shezmc"), {});
    return { uR"(
        insert into tmp_dj_mast (gzid, fieldname, fieldvalue, readflag, fieldtype, chnname, clientid, djbhbs)
        select :gzid, b.fieldname, b.fieldvalue, b.readflag, b.fieldtype, b.chnname, :clientid, :key
        from jsonb_populate_recordset(null::tmp_dj_mast, cast(:boxes as jsonb)) b)"_s,
        { { u"gzid"_s, m_id }, { u"clientid"_s, m_session.clientId() }, { u"key"_s, m_definition.key() },
            { u"boxes"_s, asText(rows) } } };
}

QString OpenDocument::initialText(const Rows::Row &field) const
{
    const QString name = field.text(u"fieldname");
    const QHash<QString, QString> fixed{
        { u"rq"_s, m_session.today() },
        { u"dhrq"_s, m_session.today() },
        { u"koul"_s, u"100"_s },
        { u"guid"_s, m_guid },
        { u"djbh"_s, newNumber() },
        { u"ontime"_s, m_session.time() },
        { u"sjsz"_s, u"0.00"_s },
        { u"zydengji"_s, m_session.user().level },
        { u"bm"_s, m_session.user().department },
    };
    const QString value = fixed.value(name, m_definition.initialValue(field));
    if (field.text(u"lx") == u"C")
        return value == u"是" ? value : u"否"_s;
    if (field.text(u"lx") == u"P" && value.isEmpty())
        return u"零"_s;
    return value;
}

void OpenDocument::giveInitialValues()
{
    for (const Rows::Row field : m_definition.heads())
        if (m_head.has(field.text(u"fieldname")))
            m_head.set(field.text(u"fieldname"), initialText(field));
    m_initialHead = m_head.values();
}

void OpenDocument::beOfToday(const QString &before)
{
    if (m_head.has(u"rq"))
        m_head.set(u"rq", m_session.today());
    if (m_head.has(u"dhrq") && text(u"dhrq") == before)
        m_head.set(u"dhrq", m_session.today());
}

void OpenDocument::followDay()
{
    const QString day = m_initialHead.value(u"rq").toString(), today = m_session.today();
    if (m_id.isEmpty() || day.isEmpty() || day == today || !isUntouched())
        return;
    Values days;
    for (const Values::Value &box : m_initialHead)
        if (box.value.toString() == day)
            days.set(box.name, today);
    m_head.set(days);
    m_initialHead.set(days);
}

bool OpenDocument::isBlank() const
{
    return m_id.isEmpty() || (isUntouched() && !hasFiles(m_session, m_guid)); // without an id it is done with
}

bool OpenDocument::isUntouched() const
{
    static const QStringList following{ u"ontime"_s, u"jsfsbh"_s, u"jsfsmch"_s }; // the clock, and whether it is paid
    for (const Values::Value &box : m_initialHead)
        if (!following.contains(box.name, Qt::CaseInsensitive) && m_head.text(box.name) != box.value.toString())
            return false;
    return lacksLines();
}

bool OpenDocument::lacksLines() const
{
    const bool isBegun = m_lines.count() == 1 && m_lines.state() == Dataset::State::Insert && !m_lines.isTouched();
    return m_lines.isEmpty() || isBegun;
}

bool OpenDocument::comesBack() const { return !lacksLines() && replaced.isEmpty() && reversed.isEmpty(); }

// Its head alone may be there for what comes next.
bool OpenDocument::isBegun() const
{
    return !replaced.isEmpty() || !(m_definition.hasLines() ? lacksLines() : isUntouched());
}

void OpenDocument::discard()
{
    if (m_definition.hasLines())
        m_lines.cancel(); // or the row being typed would come back
    const Values id{ { u"gzid"_s, m_id } };
    QList<Query> steps;
    if (m_definition.hasLines())
        steps += { u"delete from %1 where gzid = :gzid"_s.arg(m_definition.workTable()), id };
    for (const QString &table : { u"tmp_dj_mast"_s, u"dj_gzrec"_s, u"tmp_dj_baohu"_s })
        steps += { u"delete from %1 where gzid = :gzid"_s.arg(table), id };
    steps += { u"select pg_advisory_unlock(hashtext('dj_gzrec'), hashtext(cast(:gzid as text))) "
               "where document_is_open(:gzid)"_s,
        id };
    if (!reversed.isEmpty())
        steps += { u"select keep_sent(:number)"_s, { { u"number"_s, reversed } } };
    m_session.database().runTogether(steps);
    removeFiles(m_session, m_guid); // those of a saved one have its number by now
    replaced.clear();
    reversed.clear();
    source.clear();
    sources = {};
    openDocuments().removeAll(m_id);
    m_id.clear();
}

void OpenDocument::refill(bool isAnother, const std::function<void()> &steps)
{
    const QString files = m_guid, before = replaced, takenBack = reversed;
    const bool isNew = isAnother && isBegun();
    if (isAnother)
        replaced.clear();
    if (isNew)
        m_guid = QUuid::createUuid().toString();
    try {
        m_session.database().transaction(steps);
    } catch (...) {
        m_guid = files;
        replaced = before;
        reversed = takenBack; // its lines are there again
        throw;
    }
    if (!takenBack.isEmpty() && takenBack != reversed)
        m_session.database().run(u"select keep_sent(:number)"_s, { { u"number"_s, takenBack } });
    if (!isNew)
        return;
    removeFiles(m_session, files);
    m_head.set(m_initialHead);
    giveInitialValues(); // of today
    typedInto.clear();
}

void OpenDocument::dropLines()
{
    const Values key{ { u"gzid"_s, m_id }, { u"changed"_s, replaced }, { u"new"_s, newNumber() },
        { u"guid"_s, m_guid } };
    QList<Query> steps{ { u"delete from tmp_dj_baohu where gzid = :gzid and xgdjbh <> :changed"_s, key },
        { u"update dj_gzrec set draft = '' where gzid = :gzid"_s, key } };
    if (m_definition.hasLines())
        steps += { u"delete from %1 where gzid = :gzid"_s.arg(m_definition.workTable()), key };
    if (replaced.isEmpty())
        steps += { uR"(
            update tmp_dj_mast set fieldvalue = case fieldname when 'dj_chonghong' then '否' when 'djbh' then :new
                                                when 'guid' then :guid else '' end
            where gzid = :gzid and fieldname in ('dj_chonghong', 'chonghdjbh', 'djbh', 'guid'))"_s,
            key };
    m_session.database().runTogether(steps);
    reversed.clear();
}

void OpenDocument::keepHead()
{
    QJsonObject values;
    for (const Values &all : { m_head.values(), m_totals })
        for (const Values::Value &each : all)
            values.insert(each.name.toLower(), each.value.toString().trimmed());
    const Values parameters{ { u"gzid"_s, m_id }, { u"values"_s, asText(values) } };
    m_session.database().runTogether({ hold(),
        { uR"(
        update tmp_dj_mast m set fieldvalue = v.value
        from jsonb_each_text(cast(:values as jsonb)) v
        where m.gzid = :gzid and lower(trim(m.fieldname)) = v.key and m.fieldvalue is distinct from v.value)"_s,
            parameters } });
}

void OpenDocument::storeHead()
{
    keepHead();
    if (m_head.isYes(u"isjs") && !text(u"jsfsbh").isEmpty() && reversed.isEmpty())
        m_session.database().run(uR"(
            insert into tmp_dj_mast (gzid, fieldname, fieldvalue, readflag, fieldtype, indjfa, chnname, clientid, djbhbs)
            values (:gzid, 'jsfsid', :book, 'N', '字符', 'N', '结算方式内码', :clientid, :key)
            on conflict (gzid, fieldname) do update set fieldvalue = excluded.fieldvalue)"_s,
            { { u"gzid"_s, m_id }, { u"book"_s, accountBook() }, { u"clientid"_s, m_session.clientId() },
                { u"key"_s, m_definition.key() } });
}

// The book that takes the money of a document paid at once. In a draft its code may be another one's by now.
QString OpenDocument::accountBook() const
{
    const Rows books
        = m_session.database().run(u"select jsfsid from usable_books where isnode = '是' and jsfsbh = :code "
                                   "and :name in ('', jsfsmch) order by jsfsid"_s,
            { { u"code"_s, text(u"jsfsbh") }, { u"name"_s, text(u"jsfsmch") } });
    if (books.isEmpty())
        throw Refused::titled(
            u"帐薄编号填写错误提示！"_s, u"帐薄编号可能无效，得到的帐薄内码为空，请重新确定帐薄编号"_s);
    return books.first().text(u"jsfsid");
}

QString OpenDocument::lineBeingTyped() const
{
    QJsonObject line;
    for (const Values::Value &each : m_lines.values())
        if (const QString text = each.value.toString(); !text.isEmpty())
            line.insert(each.name.toLower(), text);
    return asText(line);
}

QString OpenDocument::amountToPay() const { return asMoney(m_totals.value(u"hsje").toDouble()); }

void OpenDocument::sumUp()
{
    if (!m_definition.hasLines())
        return;
    QString lines = u"%1 where gzid = :gzid"_s;
    Values values{ { u"gzid"_s, m_id } };
    if (m_lines.isEditing()) {
        lines = uR"((select * from %1 where gzid = :gzid and dj_sn <> cast(:dj_sn as integer)
            union all select * from jsonb_populate_record(null::%1, cast(:line as jsonb))) l)"_s;
        values.set({ { u"dj_sn"_s, m_lines.integer(u"dj_sn") }, { u"line"_s, lineBeingTyped() } });
    }
    const Query totals = askTotals(m_definition, lines.arg(m_definition.workTable()), values);
    takeTotals(m_session.database().run(totals.sql, totals.values));
}

void OpenDocument::payAll()
{
    if (m_head.isYes(u"isjs"))
        m_head.set(u"sjsz", amountToPay());
}

void OpenDocument::takeTotals(const Rows &answer)
{
    const QString before = amountToPay();
    m_totals = totalsIn(answer, m_definition);
    sources.follow(m_head, m_lines, !lacksLines());
    if (text(u"sjsz") == before)
        payAll(); // however many lines follow
    if (onTotals)
        onTotals();
}
