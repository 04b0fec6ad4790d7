/*
 * Reports a movement of packs in stages that survive a lost answer. The report is first written to
 * msfx_OtherBillTemp under a fresh number, then sent, and moved to msfx_OtherBillRecord once the
 * platform has it. A refusal with a code removes the waiting row, while a refusal without one
 * leaves it there, to be found by unansweredMovement. The number in the caller's Movement tells a
 * first try from a repeated one, and a repeated one asks the platform for its state before
 * anything is sent again.
 */
#include "client/trace/Movement.h"

#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/shell/text/Pieces.h"
#include "client/trace/TracePlatform.h"

using namespace Qt::StringLiterals;

namespace {

// Its number is the time, or the next second that nobody has used.
QString written(Session &session, const Movement &movement)
{
    QString number;
    session.database().transaction([&] {
        // This lock mode conflicts with itself, so a second workstation waits here until the first
        // has stored its number. Without it, both could find the same second free and use one
        // number for two reports.
        session.database().run(u"lock table msfx_OtherBillTemp in share row exclusive mode"_s);
        const Rows rows = session.database().run(uR"(
            insert into msfx_OtherBillTemp (clientid, way, bill_Type, zhy, msfx_TraceCode, bill_code, bill_time)
            select :clientid, :way, :type, :kind, :codes, to_char(t, 'YYYYMMDDHH24MISS'), to_char(t, 'YYYY-MM-DD HH24:MI:SS')
            from generate_series(localtimestamp(0), localtimestamp(0) + interval '1 hour', interval '1 second') t
            where not exists (select from msfx_OtherBillTemp b where b.bill_code = to_char(t, 'YYYYMMDDHH24MISS'))
              and not exists (select from msfx_OtherBillRecord b where b.bill_code = to_char(t, 'YYYYMMDDHH24MISS'))
            order by t limit 1 returning bill_code)"_s,
            { { u"clientid"_s, session.clientId() }, { u"way"_s, movement.way }, { u"type"_s, movement.type },
                { u"kind"_s, movement.kind }, { u"codes"_s, movement.codes } });
        number = rows.first().text(u"bill_code");
    });
    return number;
}

bool hasArrived(QWidget *at, Session &session, const Rows::Row &report)
{
    // bill_time was written as YYYY-MM-DD HH24:MI:SS, so its first ten characters are the day. The
    // list is asked for that single day.
    const QString day = report.text(u"bill_time").left(10), number = report.text(u"bill_code");
    try {
        fetch(at, session, statesOfReports,
            { { u"begin_date"_s, day }, { u"end_date"_s, day }, { u"bill_type"_s, u"A"_s } });
    } catch (const Refused &refused) {
        // An empty day is an answer too: fetch has by then replaced the stored list with nothing,
        // so the query below finds no row and the result is false. Other refusals leave the
        // question open and go on to the caller.
        if (refused.text != statesOfReports.none)
            throw;
    }
    return !session.database()
                .run(u"select from msfx_QueryBillStatus where clientid = :clientid and bill_code = :number"_s,
                    { { u"clientid"_s, session.clientId() }, { u"number"_s, number } })
                .isEmpty();
}

void send(QWidget *at, const Session &session, const Rows::Row &report)
{
    // There is no partner in such a movement, so the head office's own id stands for the
    // reference, the sender and the receiver.
    const QString own = session.headOffice().refEntId;
    askTracePlatform(at, u"uploadinoutbill"_s,
        { { u"bill_code"_s, report.text(u"bill_code") }, { u"bill_time"_s, report.text(u"bill_time") },
            { u"bill_type"_s, report.text(u"bill_Type") }, { u"ref_user_id"_s, own }, { u"from_user_id"_s, own },
            { u"to_user_id"_s, own }, { u"physic_type"_s, u"3"_s }, { u"client_type"_s, u"2"_s },
            { u"oper_ic_code"_s, session.setting(u"码上放心"_s, u"追溯平台应用标识"_s) },
            { u"oper_ic_name"_s, session.user().name }, { u"trace_codes"_s, report.text(u"msfx_TraceCode") } });
}

} // namespace

void reportMovement(QWidget *at, Session &session, Movement &movement)
{
    refuseSimulated(u"VZ_DurUdurir"_s); // nobody would have heard of it
    Database &database = session.database();
    // Has to be read before the number is filled in below, as a first try has one from then on
    // too.
    const bool isRepeated = !movement.number.isEmpty();
    if (!isRepeated)
        movement.number = written(session, movement);
    const Values key{ { u"number"_s, movement.number }, { u"own"_s, session.headOffice().refEntId },
        { u"id"_s, NewGuid() } };
    const Rows rows = database.run(u"select * from msfx_OtherBillTemp where bill_code = :number"_s, key);
    if (rows.isEmpty()) // another window of this workstation has finished it
        return;
    const Rows::Row report = rows.first();
    // A first try is sent without asking. A repeated one that the platform already lists skips the
    // sending and is only moved to the records.
    if (!isRepeated || !hasArrived(at, session, report)) {
        try {
            send(at, session, report);
        } catch (const Refused &refused) {
            if (refused.code.isEmpty()) // nobody has answered: it may have arrived
                throw;
            // A repeated report that is refused is looked up once more, and if it is listed by
            // now, it counts as sent. When the lookup itself fails, its refusal leaves here and
            // the row stays.
            if (!isRepeated || !hasArrived(at, session, report)) {
                // Row and number go together, so that the next try is a first one again, with a
                // new number and the codes of that moment.
                database.run(u"delete from msfx_OtherBillTemp where bill_code = :number"_s, key);
                movement.number.clear();
                throw;
            }
        }
    }
    // Deleting and inserting are one statement, so a report is never in both tables or in neither.
    database.run(uR"(
        with sent as (delete from msfx_OtherBillTemp where bill_code = :number returning *)
        insert into msfx_OtherBillRecord (RowGuid, bill_Type, ref_user_id, from_user_id, to_user_id, bill_code, bill_time,
                                          msfx_TraceCode, zhy)
        select :id, bill_Type, :own, :own, :own, bill_code, bill_time, msfx_TraceCode, zhy from sent)"_s,
        key);
}

Movement unansweredMovement(const Session &session, const QString &way)
{
    // Numbers are times of fixed width, so their order as text is their order in time, and the
    // oldest open report comes first.
    const Rows rows = session.database().run(
        u"select * from msfx_OtherBillTemp where clientid = any (string_to_array(:clients, ' ')) and way = :way "
        "order by bill_code limit 1"_s,
        { { u"clients"_s, session.workstations().join(u' ') }, { u"way"_s, way } });
    const Rows::Row row = rows.first();
    return { way, row.text(u"zhy"), row.text(u"bill_Type"), row.text(u"msfx_TraceCode"), row.text(u"bill_code") };
}
