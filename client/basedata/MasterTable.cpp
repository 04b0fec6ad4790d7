#include "client/basedata/MasterTable.h"

#include "client/basedata/tables/Deleted.h"
#include "client/shell/ChangeNote.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/LowestRate.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "platform/data/Dataset.h"
#include "platform/data/Statement.h"
#include "platform/widgets/Message.h"

#include <QApplication>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

// Stands for a key or code until the row is stored.
QString placeholder() { return QUuid::createUuid().toString().toUpper().first(14); }

bool isPlaceholder(const QString &text) { return text.startsWith(u'{'); }

// By what people know a record again. The same may be meant twice: a family shares its phone number. But who has only
// forgotten the first one splits what is owed, in stock or on a card.
struct Known
{
    QString table;
    QStringList columns;
    QString text;
};
const Known known[]{
    { u"mchk"_s, { u"dwmch"_s }, u"单位“%1”已经建过"_s },
    { u"mchk"_s, { u"shh"_s }, u"统一社会信用代码 %1 已有单位"_s },
    { u"spkfk"_s, { u"spmch"_s, u"shpgg"_s, u"shengccj"_s }, u"“%1”已有商品"_s },
    { u"spkfk"_s, { u"sptm"_s }, u"条形码 %1 已有商品"_s },
    { u"S_Info_ZhiYuan"_s, { u"ZhyName"_s }, u"职员“%1”已经建过"_s },
    { u"Base_Info_Card"_s, { u"PhoneNumber"_s }, u"电话 %1 已有会员卡"_s },
};

} // namespace

MasterTable::MasterTable(Session &session, const MasterListKind &kind)
    : m_session(session)
    , m_kind(kind)
{
    const Rows rows = session.database().run(uR"(
        select t.*, r.InfoCodeRuleName, r.IsNo_TreeView, r.IsNo_FlCode, r.IsNo_FlCodeAddFlName, r.FlfaCode, r.CodeHead, z.zdysqls,
               listed_columns(t.tbname) as columns
        from (values (lower(:table))) wanted (name)
        left join tblist t on lower(t.tbname) = name
        left join S_InfoCodeRule r on lower(r.InfoCodeRuleName) = name
        left join zl_sel_fa z on lower(z.fangabh) = lower(:search))"_s,
        { { u"table"_s, kind.table }, { u"search"_s, kind.search.isEmpty() ? kind.table : kind.search } });
    const Rows::Row row = rows.first();
    const auto needed = [&](QStringView column, const QString &what) {
        if (row.text(column).isEmpty())
            throw Refused(u"表tblist里的"_s + what + u"为空,请检查"_s);
        return row.text(column);
    };
    m_caption = needed(u"TableChineseName", u"TableChineseName"_s);
    m_key = needed(u"idkey", u"ID字段"_s);
    m_code = needed(u"codefld", u"编号字段"_s);
    m_name = needed(u"namefld", u"名称字段"_s);
    if (row.text(u"InfoCodeRuleName").isEmpty() && kind.codes < MasterListKind::Codes::Typed)
        throw Refused(u"资料编码规则没有找打，请去表S_InfoCodeRule里添加"_s + kind.table);
    m_kind.table = row.text(u"tbname");
    m_series = row.text(u"codeflag");
    m_search = row.text(u"zdysqls");
    m_columns = row.text(u"columns").split(u',');
    m_hasStates = kind.first != MasterListKind::First::All && m_columns.contains(u"beactive");
    if (!row.isYes(u"IsNo_TreeView"))
        return;
    m_scheme = row.text(u"FlfaCode");
    m_showsClassCodes = row.isYes(u"IsNo_FlCodeAddFlName");
    m_codesByClass = row.isYes(u"IsNo_FlCode");
    m_isRuleSound = !m_codesByClass || row.text(u"CodeHead") == u"FlCode"_s;
}

QString MasterTable::classesCaption() const
{
    return m_session.database()
        .run(u"select FlfaName from S_Info_Flfahz where FlfaCode = :scheme"_s, { { u"scheme"_s, m_scheme } })
        .first()
        .text(u"FlfaName");
}

Rows MasterTable::classes() const
{
    return m_session.database().recall(uR"(
        select *, case when cast(:codes as boolean) then FlCode || ':' else '' end || FlName as caption
        from S_Info_Flfamx where FlfaCode = :scheme order by NodeAbsoluteIndex)"_s,
        { { u"scheme"_s, m_scheme }, { u"codes"_s, m_showsClassCodes } });
}

MasterClass MasterTable::classOf(const QString &code) const
{
    for (const Rows rows = classes(); const Rows::Row row : rows)
        if (row.text(u"FlCode") == code)
            return { row.text(u"ID"), code, row.text(u"FlName"), row.text(u"caption") };
    throw Refused(u"没有这个分类: "_s + code);
}

// --- lists ---

QString MasterTable::statement(const QString &which, const QString &order) const
{
    return u"select %1 from %2 where %3(%4) order by %5"_s.arg(m_columns.join(u','), quotedName(name()),
        m_hasStates ? u"beactive = '是' and "_s : QString(), which, quotedName(order.isEmpty() ? m_code : order));
}

// True for every row, and lets the server walk its index of codes until it has enough.
QString MasterTable::hasCode() const { return quotedName(m_code) + u" <> ''"_s; }

void MasterTable::openFirst(Dataset &rows) const
{
    if (atFirst() == 0)
        return openAll(rows);
    rows.open(statement(hasCode()) + u" limit %1"_s.arg(atFirst()));
}

int MasterTable::atFirst() const { return m_kind.first == MasterListKind::First::Few ? 25 : 0; }

void MasterTable::openAll(Dataset &rows) const { rows.open(statement(u"true"_s)); }

void MasterTable::openOne(Dataset &rows, const QString &id) const
{
    rows.open(statement(quotedName(m_key) + u" = :id"_s), { { u"id"_s, id.isEmpty() ? QVariant() : id } });
}

void MasterTable::openThese(Dataset &rows, const QStringList &ids) const
{
    rows.open(statement(u"cast(%1 as text) = any(string_to_array(:ids, ','))"_s.arg(quotedName(m_key))),
        { { u"ids"_s, ids.join(u',') } });
}

void MasterTable::openWhere(Dataset &rows, const QString &condition, const Values &values) const
{
    rows.open(statement(condition, m_name), values);
}

void MasterTable::openClass(Dataset &rows, const MasterClass &of) const
{
    const QString unclassified
        = u"not exists (select from S_Info_Flfamx c where c.FlfaCode = :scheme and c.ID = FlfaID)"_s;
    rows.open(statement(of.isUnclassified() ? u"FlfaID = :class or "_s + unclassified : u"FlfaID = :class"_s),
        { { u"scheme"_s, m_scheme }, { u"class"_s, of.id } });
}

void MasterTable::openFound(Dataset &rows, const QString &text, int atMost) const
{
    const QString limit = atMost > 0 ? u" limit %1"_s.arg(atMost) : QString();
    Values values{ { u"text"_s, u'%' + likePart(text) + u'%' }, { u"typed"_s, text } };
    if (m_search.isEmpty()) {
        QString which = u"%1 ilike :text or %2 ilike :text"_s.arg(quotedName(m_code), quotedName(m_name));
        if (m_columns.contains(u"zjm"))
            which += u" or zjm ilike :text"_s;
        if (!m_kind.alsoFound.isEmpty())
            which += u" or "_s + m_kind.alsoFound;
        if (atMost > 0)
            which = u"(%1) and %2"_s.arg(which, hasCode());
        return rows.open(statement(which) + limit, values);
    }
    for (const QString &name : parsed(m_search).names)
        values.set(name, likePart(text) + u'%');
    values.set({ { u"username"_s, m_session.user().name }, { u"bendian"_s, m_session.branch().id },
        { u"zydengji"_s, m_session.user().level } });
    try {
        rows.open(u"select %1 from (%2) found"_s.arg(m_columns.join(u','), m_search) + limit, values);
    } catch (const DatabaseFault &fault) {
        throw fault.saying(
            u"SQL语句有误，请去检索方案里修改：%1方案"_s.arg(m_kind.search.isEmpty() ? name() : m_kind.search));
    }
}

// --- one row ---

void MasterTable::mayAdd(const MasterClass &to) const
{
    if (m_kind.beforeAdd)
        m_kind.beforeAdd();
    m_session.database().call(u"refuse_branch"_s, { { u"tab"_s, name() } });
    if (!hasClasses())
        return;
    if (to.id.isEmpty())
        throw Refused(u"请先选择分类项目再增加资料!"_s);
    if (!m_isRuleSound)
        throw Refused(u"分类填写错误，请检查！"_s);
    if (m_codesByClass && to.code == u"WFL"_s)
        throw Refused(u"不能选择未分类作为建档分类!"_s);
}

void MasterTable::prepare(Dataset &row, const std::function<MasterClass()> &current)
{
    row.setTarget(name(), { m_key });
    row.onNewRow = [this, &row, current] { giveDefaults(row, current()); };
    row.beforePost = [this, &row, current] { check(row, current()); };
}

void MasterTable::giveDefaults(Dataset &row, const MasterClass &to) const
{
    const QDateTime now = m_session.now();
    const QString user = m_session.user().name;
    if (row.columns().at(row.column(m_key)).kind == Rows::Kind::Text)
        row.set(m_key, placeholder()); // the database gives numbers by itself
    const MasterListKind::Codes codes = m_kind.codes;
    row.set(m_code,
        codes == MasterListKind::Codes::AtOnce      ? codeFor(to)
            : codes >= MasterListKind::Codes::Typed ? placeholder()
                                                    : u"{自动编号}"_s);
    row.set({ { u"beactive"_s, u"是"_s }, { u"fdbs"_s, m_session.branch().id },
        { u"zydengji"_s, m_session.user().level }, { u"CreateDateTime"_s, now }, { u"CreateUser"_s, user },
        { u"LastModifyDateTime"_s, now }, { u"LastModifyUser"_s, user } });
    if (hasClasses())
        row.set(u"FlfaID", to.id);
    if (m_kind.onNewRow)
        m_kind.onNewRow(row);
}

void MasterTable::check(Dataset &row, const MasterClass &to)
{
    if (m_hasStates)
        refuseDeleted(m_session, row, name(), m_key);
    if (row.text(m_code).isEmpty())
        throw Refused(u"编号不能为空"_s);
    if (row.text(m_name).isEmpty())
        throw Refused(u"名称不能为空"_s);
    row.set({ { u"LastModifyDateTime"_s, m_session.now() }, { u"LastModifyUser"_s, m_session.user().name },
        { u"yishj"_s, u"否"_s } });
    if (row.has(u"zydengji") && row.text(u"zydengji").isEmpty()) // nobody would see what is there
        row.set(u"zydengji", m_session.user().level);
    refuseRates(row);
    if (m_kind.beforeSave)
        m_kind.beforeSave(row);

    if (isPlaceholder(row.text(m_key))) {
        m_placeholders.set(m_key, row.text(m_key));
        row.set(m_key, nextNumber(m_session, m_series));
    }
    if (m_kind.codes < MasterListKind::Codes::Typed && isPlaceholder(row.text(m_code))) {
        m_placeholders.set(m_code, row.text(m_code));
        row.set(m_code, codeFor(to));
    }
    if (m_kind.codes != MasterListKind::Codes::Shared)
        refuseUsedCode(row);
    row.set({ { u"GuidLock"_s, row.text(m_key) } });
    if (m_kind.onFirstStore && row.state() == Dataset::State::Insert)
        m_notice = m_kind.onFirstStore(row);
}

bool MasterTable::changesRate(const Dataset &row, const QString &rate) const
{
    const Rows stored = m_session.database().run(
        u"select %1 from %2 where %3 = :id"_s.arg(quotedName(rate), quotedName(name()), quotedName(m_key)),
        { { u"id"_s, row.text(m_key) } });
    const QString now = row.text(rate);
    const bool isNone
        = now.isEmpty() || (rate == u"koul" && row.number(rate) == 100) || (rate == u"xsxde" && row.number(rate) == 0);
    return stored.isEmpty() ? !isNone : now != stored.first().text(rate);
}

void MasterTable::refuseRates(const Dataset &row) const
{
    for (const QString &rate : withheldRates(m_session, name()))
        if (changesRate(row, rate))
            throw Refused(u"您没有权限更改折扣率、会员等级或赊销限额!"_s);
}

// The tills ask nobody any more about a discount that stands on a card.
bool MasterTable::goesBelow(const Dataset &row, double least) const
{
    const QString rate = u"koul"_s;
    return ratesAtTills(name()).contains(rate) && !row.text(rate).isEmpty() && row.number(rate) < least
        && changesRate(row, rate);
}

// Once for all that a save needs it for.
void MasterTable::askForLeave(const Dataset &row) const
{
    if (goesBelow(row, leastMeant))
        confirmRate(QApplication::activeWindow(), row.number(u"koul"), leastMeant);
    const QString rate = goesBelow(row, lowestRate(m_session)) ? u"折扣率 "_s + row.text(u"koul") : QString();
    QStringList what{ rate, m_kind.needsLeave ? m_kind.needsLeave(row) : QString() };
    what.removeAll(QString());
    if (!what.isEmpty())
        needSupervisor(QApplication::activeWindow(), m_session, u"Ls_Pos"_s,
            u"%1 %2 %3"_s.arg(row.text(m_code), row.text(m_name), what.join(u'、')),
            rate.isEmpty() ? Leave::Anything : Leave::Discount);
}

QString MasterTable::codeFor(const MasterClass &to) const
{
    return nextCode(m_session, name(), m_codesByClass ? to.code : QString());
}

void MasterTable::askAboutSame(const Dataset &row) const
{
    QStringList all;
    for (const Known &each : known) {
        if (each.table.compare(name(), Qt::CaseInsensitive) != 0 || row.text(each.columns.first()).isEmpty())
            continue;
        QStringList same, typed;
        for (const QString &column : each.columns) {
            same += u"lower(btrim(coalesce(%1, ''))) = lower(btrim(coalesce(:%1, '')))"_s.arg(column);
            typed += row.text(column);
        }
        const Rows found = m_session.database().run(uR"(
            select string_agg(%1 || ' ' || %2, '、' order by %1) as others from %3
            where %4 and beactive = '是' and %5 <> :%5 and not exists (select from %3 where %5 = :%5 and %4))"_s.arg(
                                                        m_code, m_name, name(), same.join(u" and "), m_key),
            row.values());
        if (const QString others = found.first().text(u"others"); !others.isEmpty())
            all += each.text.arg(typed.join(u' ').simplified()) + u'：' + others;
    }
    if (!all.isEmpty() && !ask(QApplication::activeWindow(), all.join(u'\n') + u"\n仍要保存吗？"_s))
        throw Refused();
}

// A code that was changed must be free, in small letters too. Until the end of the transaction nobody else can take it.
void MasterTable::refuseUsedCode(const Dataset &row) const
{
    Database &database = m_session.database();
    const Values code{ { u"tbl"_s, name() }, { u"code"_s, row.text(m_code) }, { u"id"_s, row.text(m_key) },
        { u"within_transaction"_s, true } };
    const bool isReserved = !database.callDeclared(u"reserve_code"_s, code).first().value(0).toBool();
    const Rows others = database.run(uR"(
        select bool_or(cast(%1 as text) = :id) as isitsown, bool_or(cast(%1 as text) <> :id) as isused
        from %2 where %3 in (:code, upper(:code), lower(:code))%4)"_s.arg(quotedName(m_key), quotedName(name()),
                                         quotedName(m_code), m_hasStates ? u" and beactive = '是'"_s : QString()),
        code);
    if (!others.first().value(u"isitsown").toBool() && (isReserved || others.first().value(u"isused").toBool()))
        throw Refused(u"编号 %1 已被使用，请重新填写！"_s.arg(row.text(m_code)));
}

QString MasterTable::store(Dataset &row)
{
    m_placeholders = {};
    m_notice.clear();
    askForLeave(row);
    if (m_kind.beforeStore)
        m_kind.beforeStore(row);
    askAboutSame(row);
    const bool isNew = row.state() == Dataset::State::Insert;
    const QString changes = changeNote(m_session, name(), row.changes());
    try {
        row.post([&] {
            if (isNew && m_kind.alsoAdd)
                m_kind.alsoAdd(row.text(m_key));
        });
        m_session.log(caption(),
            u"%1: %2 %3 %4"_s.arg(isNew ? u"增加"_s : u"修改"_s, row.text(m_code), row.text(m_name), changes)
                .trimmed());
    } catch (...) {
        if (row.isEditing()) // others may get the numbers now
            row.set(m_placeholders);
        throw;
    }
    if (m_kind.onStored)
        m_kind.onStored();
    return m_notice;
}

void MasterTable::remove(const Dataset &rows, const QString &also) const
{
    Database &database = m_session.database();
    const Values row{ { u"id"_s, rows.text(m_key) }, { u"name"_s, rows.text(m_name) + u"(删)"_s },
        { u"now"_s, m_session.now() }, { u"user"_s, m_session.user().name } };
    database.transaction([&] {
        if (m_kind.alsoDelete)
            m_kind.alsoDelete(rows.text(m_key));
        const QString which = u" where %1 = :id"_s.arg(quotedName(m_key));
        if (m_kind.deletion == MasterListKind::Deletion::Remove) {
            database.run(u"delete from "_s + quotedName(name()) + which, row);
            return;
        }
        QString changes = u"beactive = '清', %1 = :code, %2 = :name"_s.arg(quotedName(m_code), quotedName(m_name));
        if (rows.has(u"yishj"))
            changes += u", yishj = '否'"_s;
        if (rows.has(u"LastModifyUser"))
            changes += u", LastModifyDateTime = :now, LastModifyUser = :user"_s;
        Values changed = row;
        changed.set(u"code"_s, codeOfDeleted());
        database.run(u"update "_s + quotedName(name()) + u" set "_s + changes + which, changed);
    });
    m_session.log(caption(), u"删除: %1 %2 %3"_s.arg(rows.text(m_code), rows.text(m_name), also).trimmed());
}

// Deleted rows give their code back and are counted instead. Asking for a code keeps others from counting meanwhile.
QString MasterTable::codeOfDeleted() const
{
    Database &database = m_session.database();
    const QString first = u"DEL0000000000"_s;
    database.call(u"reserve_code"_s, { { u"tbl"_s, name() }, { u"code"_s, first }, { u"within_transaction"_s, true } });
    const QString greatest
        = database
              .run(u"select max(%1 collate \"C\") as code from %2 where beactive = '清' and %1 like 'DEL%'"_s.arg(
                  quotedName(m_code), quotedName(name())))
              .first()
              .text(u"code");
    return IncrementTrailingNumber(greatest.isEmpty() ? first : greatest);
}

void MasterTable::move(const QStringList &ids, const QString &classId) const
{
    Database &database = m_session.database();
    database.transaction([&] {
        database.run(u"update %1 set FlfaID = :class where %2 = any(string_to_array(:ids, ','))"_s.arg(
                         quotedName(name()), quotedName(m_key)),
            { { u"class"_s, classId }, { u"ids"_s, ids.join(u',') } });
        if (m_kind.alsoMove)
            m_kind.alsoMove(ids, classId);
    });
}
