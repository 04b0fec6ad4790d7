#include "client/retail/bill/Shift.h"

#include "client/retail/bill/TillSettings.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

void Shift::begin(const QString &djbh, const QString &lshh)
{
    m_djbh = djbh;
    m_firstBill = lshh;
    m_number = m_session.database()
                   .run(uR"(
        insert into retskyls (djbh, guard_sn, shkyid, jzid, shky, rq, shgrq, shgshj)
        select :djbh, coalesce((select max(guard_sn) + 1 from retskyls where djbh = :djbh), 0), :id, :account, :name, :day, :day, localtimestamp
        returning guard_sn)"_s,
                       { { u"djbh"_s, djbh }, { u"id"_s, m_session.user().id }, { u"account"_s, m_settings.account },
                           { u"name"_s, m_session.user().name }, { u"day"_s, m_session.today() } })
                   .first()
                   .integer(u"guard_sn");
}

// The goods of a bill may have left the stock already or not; its money counts either way.
void Shift::end(const QString &how)
{
    m_session.database().run(uR"(
        update retskyls s set lgrq = :day, lgshj = localtimestamp, biaoshi = :how, yishj = '否', mastcount = b.count,
            ysje = b.ysje, sshje = b.sshje, shkje = b.shkje, zhaol = b.zhaol, moling = b.moling
        from (select count(*) as count, coalesce(sum(ysje), 0) as ysje, coalesce(sum(sshje), 0) as sshje, coalesce(sum(shkje), 0) as shkje,
                     coalesce(sum(zhaol), 0) as zhaol, coalesce(sum(moling), 0) as moling
              from (select * from retmast where lshh >= :first union all select * from pos_mast where lshh >= :first) m
              where (m.sktid, m.shkyid) = (:till, :id)) b
        where (s.djbh, s.guard_sn) = (:djbh, :number))"_s,
        { { u"day"_s, m_session.today() }, { u"how"_s, how }, { u"first"_s, m_firstBill },
            { u"till"_s, m_settings.ktid }, { u"id"_s, m_session.user().id }, { u"djbh"_s, m_djbh },
            { u"number"_s, m_number } });
}

void Shift::handOver()
{
    m_session.database().transaction([this] {
        end(u"交班"_s);
        m_session.database().run(u"insert into maxbh as counter (biaoshi, recnum) values (:till, 1) "
                                 "on conflict (biaoshi) do update set recnum = counter.recnum + 1"_s,
            { { u"till"_s, u'X' + m_settings.ktid } });
    });
}
