/*
 * Keeps a tree of classes in S_Info_Flfamx, and its name and code rule in S_Info_Flfahz. The
 * constructor sees to it that a head row exists and reads it into the members. Each later change
 * hands its work to change(), which locks the head row first and, for goods, copies the class
 * names to spkfk afterwards, all in one transaction. A new class gets a large place number and
 * sorts last until storeOrder() numbers the listed classes from 0. Work that can't be done throws
 * Refused from inside the transaction.
 */
#include "client/basedata/classes/ClassScheme.h"

#include "client/shell/Session.h"
#include "client/shell/text/Pieces.h"
#include "platform/data/Joined.h"

#include <QHash>
#include <QRegularExpression>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

const QString top = u"RootNode"_s;
const QString goods = u"spkfk"_s;

// Larger than behindOthers, so a class just added sorts below those from addMissing() that haven't
// been arranged yet.
constexpr int behindAll = 999999999; // until the classes are arranged
constexpr int behindOthers = 88888888;

// The id of a class and those of all below it.
const QString subtree = uR"(
    with recursive class as (
        select ID from S_Info_Flfamx where FlfaCode = :scheme and ID = :id
        union
        select c.ID from S_Info_Flfamx c join class on c.PID = class.ID where c.FlfaCode = :scheme) )"_s;

} // namespace

ClassScheme::ClassScheme(Session &session, const QString &code)
    : m_session(session)
    , m_code(code)
{
    session.database().transaction([this] {
        // Has to come before readHead(), which takes the first row without checking that there is
        // one. A head row that is already there stays as it is.
        m_session.database().run(uR"(
            insert into S_Info_Flfahz (FlfaCode, FlfaName, FlfaRule, zjm) values (:scheme, '分类方案名称', '1,1', 'flfamc')
            on conflict do nothing)"_s,
            { { u"scheme"_s, m_code } });
        readHead();
        // The code is as many nines as the first level has characters: the rule 2,2 gives 99. It
        // needs the levels that readHead() has just filled.
        if (m_code == goods)
            addMissing(QString(m_levels.value(0), u'9'), u"拆零专柜"_s);
        addMissing(u"WFL"_s, u"未分类"_s);
    });
}

void ClassScheme::readHead()
{
    const Rows head = m_session.database().run(
        u"select * from S_Info_Flfahz where FlfaCode = :scheme"_s, { { u"scheme"_s, m_code } });
    m_name = head.first().text(u"FlfaName");
    m_rule = head.first().text(u"FlfaRule");
    // Cleared first because save() calls this again on the same object; otherwise the levels would
    // pile up. A part that is no number counts as 0.
    m_levels.clear();
    for (const QString &level : SplitText(m_rule, u","_s))
        m_levels += level.toInt();
}

void ClassScheme::addMissing(const QString &code, const QString &name)
{
    // Either the name or the code is enough to count as present, so a class that was only renamed
    // or only given another code isn't added a second time when the scheme is next opened.
    m_session.database().run(uR"(
        insert into S_Info_Flfamx (ID, FlfaCode, FlCode, FlName, PID, NodeAbsoluteIndex)
        select :id, :scheme, :code, :name, :top, :place
        where not exists (select from S_Info_Flfamx where FlfaCode = :scheme and (FlName = :name or FlCode = :code)))"_s,
        { { u"id"_s, NewGuid() }, { u"scheme"_s, m_code }, { u"code"_s, code }, { u"name"_s, name }, { u"top"_s, top },
            { u"place"_s, behindOthers } });
}

// Adds up the widths from level 0 to the given one: with the rule 2,3,2, level 1 gives 5. For -1,
// the level of the top, the range is empty and the result is 0.
int ClassScheme::GetFlCodeLength(int level) const
{
    if (level >= m_levels.size())
        throw Refused(u"等级不能大于分类规则定义分级数，定义分级数为:%1"_s.arg(m_levels.size()));
    return std::accumulate(m_levels.cbegin(), m_levels.cbegin() + level + 1, 0);
}

Rows ClassScheme::classes() const
{
    // The join of the table with itself leaves p.ID null when the parent row is gone, and above
    // then becomes RootNode; the stored PID isn't touched. Classes that share a place number, such
    // as several new ones, follow their codes.
    return m_session.database().run(uR"(
        select c.*, c.FlCode || ':' || c.FlName as caption, coalesce(p.ID, :top) as above
        from S_Info_Flfamx c left join S_Info_Flfamx p on p.FlfaCode = c.FlfaCode and p.ID = c.PID
        where c.FlfaCode = :scheme order by c.NodeAbsoluteIndex, c.FlCode collate "C")"_s,
        { { u"scheme"_s, m_code }, { u"top"_s, top } });
}

// --- changes ---

// One at a time, so that none builds on a class that is just being deleted.
void ClassScheme::change(const std::function<void()> &work) const
{
    m_session.database().transaction([&] {
        // The row lock lasts until the transaction ends, so a second change to the same scheme
        // waits here. Changes to other schemes lock other rows and go on.
        m_session.database().run(
            u"select from S_Info_Flfahz where FlfaCode = :scheme for update"_s, { { u"scheme"_s, m_code } });
        // Runs before the goods are renamed, so they get the names as just changed. If it throws,
        // the renaming is skipped.
        work();
        if (m_code == goods)
            renameOnGoods();
    });
}

// Call it from within change(): the lock there keeps another change from taking the code between
// this check and the write. Leaving out ownId lets a class keep its own code; for a new class that
// id matches no row yet.
void ClassScheme::refuseUsedCode(const QString &code, const QString &ownId) const
{
    const Rows others = m_session.database().run(
        u"select from S_Info_Flfamx where FlfaCode = :scheme and FlCode = :code and ID <> :id"_s,
        { { u"scheme"_s, m_code }, { u"code"_s, code }, { u"id"_s, ownId } });
    if (!others.isEmpty())
        throw Refused(u"分类编号重复,请重新添加!"_s);
}

QString ClassScheme::AddFlfaNode(const QString &parent, const QString &code, const QString &name)
{
    const QString id = NewGuid();
    change([&] {
        refuseUsedCode(code, id);
        // The parent is looked up by the insert itself. RootNode has no row of its own, so the
        // union supplies it with level -1, which puts a class under the top on level 0. A parent
        // that is gone yields no row, and nothing is inserted.
        const Rows added = m_session.database().run(uR"(
            insert into S_Info_Flfamx (ID, FlfaCode, FlCode, FlName, PID, NodeAbsoluteIndex, NodeLevel)
            select :id, :scheme, :code, :name, above.ID, :place, above.NodeLevel + 1
            from (select ID, NodeLevel from S_Info_Flfamx where FlfaCode = :scheme union all select :top, -1) above
            where above.ID = :parent)"_s,
            { { u"id"_s, id }, { u"scheme"_s, m_code }, { u"code"_s, code }, { u"name"_s, name },
                { u"place"_s, behindAll }, { u"top"_s, top }, { u"parent"_s, parent.isEmpty() ? top : parent } });
        if (added.affected() == 0)
            throw Refused(u"上级分类已被别人删除，请刷新。"_s);
    });
    return id;
}

void ClassScheme::UpdateFlfaNode(const QString &id, const ClassName &shown, const ClassName &typed)
{
    change([&] {
        Values node{ { u"scheme"_s, m_code }, { u"id"_s, id } };
        // Read under the lock, so that joined() gets the current values beside what was shown and
        // what was typed.
        const Rows now = m_session.database().run(
            u"select FlCode, FlName from S_Info_Flfamx where FlfaCode = :scheme and ID = :id"_s, node);
        if (now.isEmpty())
            throw Refused(u"这个分类已被别人删除，请刷新。"_s);
        const QString code = joined(shown.code, typed.code, now.first().text(u"FlCode"));
        // Checks the joined code and not the typed one, because the joined one is what gets
        // stored.
        refuseUsedCode(code, id);
        node.set({ { u"code"_s, code }, { u"name"_s, joined(shown.name, typed.name, now.first().text(u"FlName")) } });
        m_session.database().run(uR"(
            update S_Info_Flfamx set FlCode = :code, FlName = :name, LastModifyDateTime = localtimestamp, yishj = '否'
            where FlfaCode = :scheme and ID = :id)"_s,
            node);
    });
}

void ClassScheme::DeleteFlfaNode(const QString &id)
{
    change([&] {
        // The union in subtree drops ids that were already found, so the recursion ends even if
        // parents form a ring.
        m_session.database().run(subtree + u"delete from S_Info_Flfamx where ID in (select ID from class)"_s,
            { { u"scheme"_s, m_code }, { u"id"_s, id } });
    });
}

void ClassScheme::arrange(const QList<ClassPlace> &places)
{
    change([&] { storeOrder(places); });
}

void ClassScheme::storeOrder(const QList<ClassPlace> &places) const
{
    // Levels follow from the parent's level, so the list must name each parent before its
    // children. The top has -1, a class under it gets 0, and one under that gets 1.
    QHash<QString, int> levels{ { top, -1 } };
    QStringList ids, parents, depths;
    for (const ClassPlace &place : places) {
        const int level = levels.value(place.parent) + 1;
        levels.insert(place.id, level);
        ids += place.id;
        parents += place.parent;
        depths += QString::number(level);
    }
    // The three lists travel as comma-separated texts and are unnested side by side, so they must
    // be equally long and no id may contain a comma. Ordinality counts from 1, hence place - 1 for
    // numbers from 0.
    const Rows arranged = m_session.database().run(uR"(
        update S_Info_Flfamx c
        set PID = p.parent, NodeAbsoluteIndex = p.place - 1, NodeLevel = p.level::integer,
            LastModifyDateTime = localtimestamp, yishj = '否'
        from unnest(string_to_array(:ids, ','), string_to_array(:parents, ','), string_to_array(:levels, ','))
             with ordinality p (id, parent, level, place)
        where c.FlfaCode = :scheme and c.ID = p.id)"_s,
        { { u"scheme"_s, m_code }, { u"ids"_s, ids.join(u',') }, { u"parents"_s, parents.join(u',') },
            { u"levels"_s, depths.join(u',') } });
    // Fewer updated rows than places means that a listed id no longer exists in this scheme.
    // Classes that aren't in the list keep their place and parent.
    if (arranged.affected() < places.size())
        throw Refused(u"有分类已被别人删除，请刷新后再保存。"_s);
}

void ClassScheme::save(const QString &name, const QString &rule, const QList<ClassPlace> &places)
{
    if (name.isEmpty())
        throw Refused(u"分类方案名称不能为空！"_s);
    // One or more numbers from 1 to 99, separated by single commas: 2,2 passes, while 0,2 and 2,
    // and 100 don't.
    static const QRegularExpression numbers(u"^[1-9]\\d?(,[1-9]\\d?)*$"_s);
    if (!numbers.match(rule).hasMatch())
        throw Refused(u"分类规则填写错误，请填写每级的位数，用逗号分开，例如 2,2"_s);
    // Copied because readHead() below overwrites m_name and m_rule, and joined() needs the values
    // from before that.
    const QString shownName = m_name, shownRule = m_rule;
    change([&] {
        readHead(); // as colleagues have left it
        const QString now = joined(shownRule, rule, m_rule);
        // Compares with m_levels as just read again, not with those from when the scheme was
        // opened. A rule of 2,2,3 has two commas and so three levels.
        refuseFewerLevels(int(now.count(u',')) + 1);
        m_session.database().run(
            u"update S_Info_Flfahz set FlfaName = :name, FlfaRule = :rule where FlfaCode = :scheme"_s,
            { { u"scheme"_s, m_code }, { u"name"_s, joined(shownName, name, m_name) }, { u"rule"_s, now } });
        storeOrder(places);
    });
    // Brings the members in line with the joined values that were stored.
    readHead();
}

void ClassScheme::refuseFewerLevels(int levels) const
{
    if (levels >= m_levels.size())
        return;
    // Levels count from 0, so the highest one plus 1 is how many are in use. With classes down to
    // level 1 that is 2: a rule of 2,2,2 may shrink to 2,2, but not to 2.
    const int used = m_session.database()
                         .run(u"select max(NodeLevel) + 1 as levels from S_Info_Flfamx where FlfaCode = :scheme"_s,
                             { { u"scheme"_s, m_code } })
                         .first()
                         .integer(u"levels");
    if (levels < used)
        throw Refused(u"已有第%1级的分类，分级规则不能少于%1级"_s.arg(used));
}

// Goods carry the names of their classes, from the top down.
void ClassScheme::renameOnGoods() const
{
    // Walks down from RootNode and collects the names on the way. Padding with six empty texts and
    // cutting to six gives each path the same length: A, B becomes A, B and four empty names, and
    // deeper levels are dropped. The last condition spares goods whose names already match, so
    // their LastModifyDateTime stays. Classes that no chain of parents ties to RootNode aren't in
    // path, and goods on them keep their names.
    m_session.database().run(uR"(
        with recursive class as (
            select ID, array[FlName] as names from S_Info_Flfamx where FlfaCode = 'spkfk' and PID = 'RootNode'
            union all
            select c.ID, p.names || c.FlName from S_Info_Flfamx c join class p on c.PID = p.ID where c.FlfaCode = 'spkfk'
        ), path as (
            select ID, (names || array_fill(''::text, array[6]))[1:6] as names from class
        )
        update spkfk
        set FlCodeNameLevel_0 = names[1], FlCodeNameLevel_1 = names[2], FlCodeNameLevel_2 = names[3],
            FlCodeNameLevel_3 = names[4], FlCodeNameLevel_4 = names[5], FlCodeNameLevel_5 = names[6],
            LastModifyDateTime = localtimestamp, yishj = '否'
        from path
        where FlfaID = path.ID
          and array[FlCodeNameLevel_0, FlCodeNameLevel_1, FlCodeNameLevel_2, FlCodeNameLevel_3, FlCodeNameLevel_4,
                    FlCodeNameLevel_5] <> names)"_s);
}
