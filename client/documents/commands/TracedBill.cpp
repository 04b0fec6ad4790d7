// What a supplier has reported to the drug trace platform as sent: a whole bill with its batches and codes.

#include "client/chooser/Filters.h"
#include "client/chooser/HeadsAndLines.h"
#include "client/documents/DocumentCommand.h"
#include "client/documents/Pull.h"
#include "client/documents/commands/Commands.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

QString askForBills(Session &session, const QString &function, const TParcel &question)
{
    TParcel request = question;
    request.set(u"ref_ent_id"_s, session.branch().refEntId);
    return askTracePlatform(nullptr, function, request).text(u"result_jsontext");
}

void fetchBills(Session &session, const Values &period)
{
    const QString bills = askForBills(session, u"listupout"_s,
        { { u"begin_date"_s, period.value(u"start_rq").toString() },
            { u"end_date"_s, period.value(u"end_rq").toString() }, { u"page_size"_s, u"200"_s },
            { u"page"_s, u"1"_s } });
    if (bills == u"{}")
        throw Refused(u"当前时间段无可显示数据"_s);
    const Values values{ { u"clientid"_s, session.clientId() }, { u"bills"_s, bills } };
    session.database().transaction([&] {
        session.database().run(u"delete from msfx_lsyd_listupout where clientid = :clientid"_s, values);
        session.database().run(uR"(
            insert into msfx_lsyd_listupout
            select r.* from jsonb_array_elements(cast(:bills as jsonb) -> 'bill_up_out_detail_do') e,
                jsonb_populate_record(null::msfx_lsyd_listupout, e || jsonb_build_object('rowguid', new_guid(),
                    'clientid', cast(:clientid as text), 'isno_checkcode', case when exists (select from spkfk g
                        where g.drug_ent_base_info_id = e ->> 'drug_ent_base_info_id') then '是' else '否' end)) r)"_s,
            values);
    });
}

void takeBill(OpenDocument &document, const Values &bill)
{
    Session &session = document.session();
    Database &database = session.database();
    const QString supplier = bill.value(u"from_ref_user_id").toString(), number = bill.value(u"djbh").toString();
    const Rows partners = database.run(
        u"select * from mchk where ref_ent_id = :id and beactive = '是' limit 1"_s, { { u"id"_s, supplier } });
    if (supplier.isEmpty() || partners.isEmpty())
        throw Refused(u"往来单位记录数为零,请重新查找"_s);
    const QString detail = askForBills(session, u"listupout_detail"_s,
        { { u"bill_code"_s, number }, { u"from_ref_user_id"_s, supplier },
            { u"to_ref_user_id"_s, session.branch().refEntId } });
    document.lines().settle();
    Values values = session.context();
    values.set({ { u"bill_code"_s, number }, { u"detail"_s, detail }, { u"gzid"_s, document.gzid() },
        { u"djlx"_s, document.definition().type() }, { u"djbs"_s, document.definition().prefix() } });
    database.transaction([&] {
        database.run(u"delete from msfx_temp_lsyd_listupout_detail where clientid = :clientid"_s, values);
        database.run(uR"(
            insert into msfx_temp_lsyd_listupout_detail
            select r.* from (select cast(:detail as jsonb) as bill) d,
                jsonb_array_elements(d.bill #> '{drug_infos_dto_list,drug_infos_dto}') e,
                jsonb_populate_record(null::msfx_temp_lsyd_listupout_detail, d.bill - 'drug_infos_dto_list' || e
                    || jsonb_build_object('rowguid', new_guid(), 'clientid', cast(:clientid as text), 'bill_code', cast(:bill_code as text),
                        'code', (select string_agg(c ->> 'code', ',') || ',' from
                            jsonb_array_elements(e #> '{code_info_list_dto_list,code_info_list_dto}') c))) r)"_s,
            values);
        database.callDeclared(u"SPCStore_pici"_s, values);
    });
    copyHead(document, partners.first().values());
    document.lines().reopen();
    document.down_hsje_hz();
}

void msfx_tqdj(OpenDocument &document, Clerk &clerk, const QString &)
{
    Session &session = document.session();
    if (session.setting(u"码上放心"_s, u"启用码上放心"_s) == u"否")
        throw Refused(u"请先开启使用码上放心"_s);
    const QString mine = u"from msfx_lsyd_listupout where clientid = :clientid"_s;
    const auto read = [&session](const QString &statement) {
        return [&session, statement](const Values &known) {
            Values values = known;
            values.set(u"clientid"_s, session.clientId());
            return session.database().run(statement, values);
        };
    };
    ChooserKind kind{ .name = u"TFrmdrugtrace_listupout_detail"_s,
        .title = u"码上放心查询上游出库单明细(带追溯码信息)"_s,
        .heads = read(u"select distinct bill_code as djbh, from_user_name, bill_time, from_ref_user_id %1 "
                      "order by bill_time desc, bill_code"_s.arg(mine)),
        .lines = read(u"select physic_name, pkg_spec, produce_batch_no, exprie_date, code_count, IsNo_CheckCode "
                      "%1 and bill_code = :djbh order by physic_name"_s.arg(mine)),
        .headLayout = { KeptLayout::OwnColumns, u"msfx_bills"_s, {}, { u"from_ref_user_id"_s } },
        .lineLayout = { KeptLayout::OwnColumns, u"msfx_lsyd_listupout"_s },
        .commands = [&](HeadsAndLines &window) -> QList<Command> {
            return { { .caption = u"查询本企业上游企业出库单据信息"_s, .work = [&] {
                          fetchBills(session, window.known());
                          window.read();
                      } } };
        },
        .take =
            [&document](const Chosen &chosen) {
                for (const Values &line : chosen.lines)
                    if (line.value(u"IsNo_CheckCode") == u"否"_s)
                        throw Refused(u"本单据有药品没有对码,请先对码再提取!"_s);
                takeBill(document, chosen.head);
            } };
    askForPeriod(kind, session, 7);
    clerk.choose(kind);
}

} // namespace

void addTracedBill() { addDocumentCommand(u"msfx_tqdj"_s, msfx_tqdj); }
