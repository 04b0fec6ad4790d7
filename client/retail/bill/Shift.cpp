#include "client/retail/bill/Shift.h"

#include "client/retail/bill/TillSettings.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

static QStringList openHere; // the screens of one client know of each other

Shift::Shift(Session &session, const TillSettings &settings)
    : m_session(session)
    , m_settings(settings)
{
}

Shift::~Shift() { openHere.removeOne(name(m_firstBill, m_number)); }

QString Shift::name(const QString &firstBill, int number) { return u"retskyls %1 %2"_s.arg(firstBill).arg(number); }

void Shift::begin(const QString &firstBill)
{
    const Values shift{ { u"djbh"_s, firstBill }, { u"id"_s, m_session.user().id },
        { u"account"_s, m_settings.account }, { u"name"_s, m_session.user().name } };
    const QList<Rows> answers = m_session.database().runTogether({ { uR"(
        select djbh, guard_sn
        from (select distinct on (shkyid) * from retskyls
              where left(djbh, 6) = left(:djbh, 6) order by shkyid, djbh desc, guard_sn desc) last_of_each
        where coalesce(biaoshi, '') = '')"_s,
                                                                       shift },
        { uR"(
        insert into retskyls (djbh, guard_sn, shkyid, jzid, shky, rq, shgrq, shgshj, taking)
        select :djbh, coalesce((select max(guard_sn) + 1 from retskyls where djbh = :djbh), 0), :id, :account, :name,
               day_in(0), day_in(0), date_trunc('second', localtimestamp),
               nextval('taking_serial')
        returning guard_sn)"_s,
            shift } });
    endInterrupted(answers.first());
    m_firstBill = firstBill;
    m_number = answers.last().first().integer(u"guard_sn");
    openHere += name(m_firstBill, m_number);
    m_session.database().hold(openHere.last());
}

// A shift of the till has no end when its client was killed: what it has sold till then counts. It may also still go
// on, in the clinic beside the slip station, or in another client of this computer.
void Shift::endInterrupted(const Rows &open)
{
    for (const Rows::Row each : open) {
        m_firstBill = each.text(u"djbh");
        m_number = each.integer(u"guard_sn");
        const QString shift = name(m_firstBill, m_number);
        if (openHere.contains(shift) || !m_session.database().hold(shift))
            continue;
        leave();
        m_session.database().letGo(shift);
    }
}

// Money counts in the shift when it came: by its number, or by the clock where a program from before an update has
// begun the shift and given it none.
Query Shift::end(const QString &how) const
{
    return { uR"(
        update retskyls s set lgrq = day_in(0), lgshj = localtimestamp, biaoshi = :how, yishj = '否', mastcount = b.count,
            ysje = b.ysje, sshje = b.sshje, shkje = b.shkje, zhaol = b.zhaol, moling = b.moling
        from retskyls begun cross join lateral (
            select count(t.lshh) as count, coalesce(sum(ysje), 0) as ysje, coalesce(sum(sshje), 0) as sshje, coalesce(sum(shkje), 0) as shkje,
                   coalesce(sum(zhaol), 0) as zhaol, coalesce(sum(moling), 0) as moling
            from takings t
            where t.taking > begun.taking and (t.sktid, t.shkyid) = (:till, begun.shkyid)
              and (begun.taking > 0 or t.rq || ' ' || t.ontime >= to_char(begun.shgshj, 'yyyy-mm-dd hh24:mi:ss'))) b
        where (s.djbh, s.guard_sn) = (:djbh, :number) and (begun.djbh, begun.guard_sn) = (s.djbh, s.guard_sn))"_s,
        { { u"how"_s, how }, { u"till"_s, m_settings.tillId }, { u"djbh"_s, m_firstBill },
            { u"number"_s, m_number } } };
}

void Shift::leave() { m_session.database().runTogether({ end(u"离岗"_s) }); }

void Shift::handOver()
{
    m_session.database().runTogether({ end(u"交班"_s),
        { u"insert into maxbh as counter (biaoshi, recnum) values (:till, 1) "
          "on conflict (biaoshi) do update set recnum = counter.recnum + 1"_s,
            { { u"till"_s, u'X' + m_settings.tillId } } } });
}
