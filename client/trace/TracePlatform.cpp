/*
 * Asks the drug trace platform and turns its JSON answers into values or table rows. Answers about
 * a single code go through drugIn, which both the waiting drugOf and callers with their own reply
 * use. Lists are gathered completely in memory and only then replace what the table held, so a
 * refusal on the way leaves the stored rows alone. Helpers at the top read absent members as
 * empty, while listIn refuses an answer that lacks its list.
 */
#include "client/trace/TracePlatform.h"

#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/shell/text/Pieces.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

// Together they end a fetch of all pages after 200 * 50 = 10000 rows.
constexpr int pageSize = 200, mostPages = 50;

const QString deliveryDrugs
    = u"drug_ent_base_info_id least_pkg_amount least_prepn_amount package_spec prepn_spec "
      "prepn_unit prod_name prod_seq_no produce_batch_no produce_date product_ent_name valid_end_date"_s;
const QString deliveryHead
    = u"bill_type bill_type_name ent_recv_id ent_recv_name ent_send_id ent_send_name store_out_date"_s;

// Going through QVariant turns numbers into text as well. A missing key gives an empty text.
QString textOf(const QJsonObject &object, const QString &key) { return object.value(key).toVariant().toString(); }

// Follows a path such as "a.b.c" one object at a time. A missing step becomes an empty object, so
// the result is undefined and nothing is thrown.
QJsonValue valueAt(const QJsonObject &object, const QString &path)
{
    QJsonValue value = object;
    for (const QString &key : path.split(u'.'))
        value = value.toObject().value(key);
    return value;
}

// Without its list an answer isn't what was asked for.
QJsonArray listIn(const QJsonObject &answer, const QString &path)
{
    const QJsonValue value = valueAt(answer, path);
    if (!value.isArray())
        throw Refused(u"追溯平台的应答无法识别，请稍后再试"_s);
    return value.toArray();
}

// Text that isn't a JSON object gives an empty object here. What that means is left to the caller:
// fetch takes it as no rows, and listIn refuses it.
QJsonObject resultOf(const TParcel &reply)
{
    return QJsonDocument::fromJson(reply.text(u"result_jsontext").toUtf8()).object();
}

const QString notStored = u"零售药店查询本企业上游企业出库单据信息失败!"_s;

} // namespace

const TraceList shippedToUs{ u"listupout"_s, u"bill_up_out_detail_do"_s, u"msfx_lsyd_listupout"_s,
    u"bill_code bill_out_id bill_time bill_time_format bill_type code_count drug_ent_base_info_id exprie_date "
    "exprie_date_format from_ent_name from_ref_user_id from_user_id from_user_name physic_info physic_name pkg_spec "
    "prepn_count prepn_spec prepn_unit produce_batch_no produce_date produce_date_format status to_ref_user_id "
    "to_user_id to_user_name"_s,
    u"当前时间段无可显示数据"_s };
// In the last statement one report may have several states, and one of 1 or 3 is enough for 是, so
// 4 beside 3 is still reported. The update named documents runs although nothing reads from it, as
// PostgreSQL carries out data-changing parts of a with in any case. Lines that already have the
// right mark aren't written again.
const TraceList statesOfReports{ u"query_billstatus"_s, u"bill_deal_status_search_do"_s, u"msfx_QueryBillStatus"_s,
    u"store_inout_seq_no physic_type from_user_name bill_time result_type upload_flag process_date bill_code bill_type "
    "to_user_name from_user_id"_s,
    u"无可显示数据"_s,
    // Reports that have the number of a document or a receipt: its lines are reported, unless the platform failed
    // later.
    uR"(
        with told as (
            select bill_code, case when bool_or(result_type in ('1', '3')) then '是' else '否' end as reported
            from msfx_QueryBillStatus where clientid = :clientid and result_type in ('1', '3', '4') group by bill_code),
        documents as (
            update ywmxk l set IsNo_Upload = t.reported from told t
            where l.djbh = t.bill_code and l.msfx_TraceCode <> '' and l.IsNo_Upload <> t.reported)
        update retmxls l set IsNo_Upload = t.reported from told t
        where l.djbh = t.bill_code and l.msfx_TraceCode <> '' and l.IsNo_Upload <> t.reported)"_s };

// The length depends on how the code begins: 8 characters after 89 or 82, 6 after 1, otherwise 7.
// So 8912345678... gives 89123456, and 8112345678... gives 8112345. The code must have at least as
// many characters as are taken.
QString productCode(const QString &traceCode)
{
    const bool isLong = traceCode.startsWith(u"89") || traceCode.startsWith(u"82");
    return traceCode.first(isLong ? 8 : traceCode.startsWith(u'1') ? 6 : 7);
}

Values drugOf(QWidget *at, const Session &session, const QString &code)
{
    return drugIn(askTracePlatform(
        at, u"codedetail"_s, { { u"ref_ent_id"_s, session.headOffice().refEntId }, { u"codes"_s, code } }));
}

Values drugIn(const TParcel &reply)
{
    checkTraceReply(reply);
    const QJsonArray codes = listIn(resultOf(reply), u"code_full_info_dto"_s);
    if (codes.isEmpty())
        throw Refused(u"追溯平台没有这个追溯码的信息"_s);
    const QJsonObject code = codes.first().toObject();
    if (textOf(code.value(u"code_status_type_d_t_o"_s).toObject(), u"code_status"_s) == u"E")
        throw Refused(u"追溯码错误,请重新扫描!"_s);
    const QJsonObject drug = code.value(u"drug_ent_base_d_t_o"_s).toObject();
    const QJsonObject maker = code.value(u"p_user_ent_d_t_o"_s).toObject();
    // Only the first production entry is used. If there is none, the object is empty, and batch
    // and dates come out as empty texts.
    const QJsonObject made
        = valueAt(code, u"code_produce_info_d_t_o.produce_info_list.produce_info_dto"_s).toArray().first().toObject();
    // Values keep the platform's own key names, so a window shows them by giving its fields the
    // same names.
    Values values{ { u"code"_s, textOf(code, u"code"_s) }, { u"package_level"_s, textOf(code, u"package_level"_s) } };
    const auto take = [&values](const QJsonObject &from, const QString &keys) {
        for (const QString &key : keys.split(u' '))
            values.set(key, textOf(from, key));
    };
    take(drug,
        u"physic_name approval_licence_no pkg_spec_crit prepn_type_desc drug_ent_base_info_id prepn_spec exprie physic_type_desc"_s);
    take(maker, u"ent_name ref_ent_id"_s);
    take(made, u"batch_no expire_date produce_date_str"_s);
    return values;
}

void fetch(QWidget *at, Session &session, const TraceList &list, const Values &question, NodeDatabase::Place place)
{
    TParcel request{ { u"ref_ent_id"_s, session.headOffice().refEntId },
        { u"page_size"_s, QString::number(pageSize) } };
    // Comes after the defaults, so a page_size in the question takes the place of 200.
    for (const Values::Value &each : question)
        request.set(each.name, each.value.toString());
    // A question that names its page gets that page only, whatever its size.
    const bool isOnePage = question.contains(u"page");
    QStringList columns = list.columns.split(u' ');
    // Counted before the shop's own columns are added. The first ones are read from the answer,
    // and the rest are appended to each row in the same order as here.
    const qsizetype told = columns.size();
    const bool hasKey = list.table == shippedToUs.table;
    columns += u"clientid"_s;
    if (hasKey)
        columns += u"RowGuid"_s;

    QList<QVariantList> rows;
    for (int page = 1; page <= mostPages; ++page) {
        if (!isOnePage)
            request.set(u"page"_s, QString::number(page));
        const QJsonObject answer = resultOf(askTracePlatform(at, list.function, request));
        // An empty answer counts as a page without rows. One that has content but not the expected
        // list is refused.
        const QJsonArray found = answer.isEmpty() ? QJsonArray() : listIn(answer, list.rows);
        for (const QJsonValue &each : found) {
            QVariantList row;
            for (const QString &column : columns.first(told))
                row += textOf(each.toObject(), column);
            row += session.clientId();
            if (hasKey)
                row += NewGuid();
            rows += row;
        }
        // A page that isn't full is the last one. With exactly 400 rows, pages 1 and 2 are full,
        // and an empty page 3 ends the loop.
        if (isOnePage || found.size() < pageSize)
            break;
    }
    const NodeDatabase database(at, session, place);
    const auto store = [&] { database.replace(list.table, columns, rows, notStored); };
    if (list.follows.isEmpty())
        store();
    else
        session.database().transaction([&] {
            // Has to come first, as the statement that follows reads the rows that were just
            // stored.
            store();
            session.database().run(list.follows, session.context());
        });
    // Thrown only after the empty list was stored, so rows of an earlier question are gone by
    // then. Callers that recognise this text rely on it.
    if (rows.isEmpty())
        throw Refused(list.none);
}

void fetchDelivery(QWidget *at, Session &session, const QString &number, const QString &supplier)
{
    const QString own = session.headOffice().refEntId;
    const QJsonObject bill = resultOf(askTracePlatform(at, u"listupout_detail"_s,
        { { u"ref_ent_id"_s, own }, { u"to_ref_user_id"_s, own }, { u"bill_code"_s, number },
            { u"from_ref_user_id"_s, supplier } }));
    const QStringList head = deliveryHead.split(u' '), drug = deliveryDrugs.split(u' ');
    QList<QVariantList> rows;
    // One row per drug. The bill's own data is repeated in each of them, as there is no separate
    // table for it here.
    for (const QJsonValue &each : listIn(bill, u"drug_infos_dto_list.drug_infos_dto"_s)) {
        const QJsonObject line = each.toObject();
        // Here each code is followed by a comma, as in "A,B,". A drug without a code list gets an
        // empty text and keeps its row.
        QString codes;
        for (const QJsonValue &code : valueAt(line, u"code_info_list_dto_list.code_info_list_dto"_s).toArray())
            codes += textOf(code.toObject(), u"code"_s) + u',';
        // The values must stand in the order of the column names below: the four of the shop, then
        // the bill's, then the drug's.
        QVariantList row{ NewGuid(), session.clientId(), number, codes };
        for (const QString &key : head)
            row += textOf(bill, key);
        for (const QString &key : drug)
            row += textOf(line, key);
        rows += row;
    }
    NodeDatabase(at, session, NodeDatabase::Shop)
        .replace(u"msfx_temp_lsyd_listupout_detail"_s,
            QStringList{ u"RowGuid"_s, u"clientid"_s, u"bill_code"_s, u"code"_s } + head + drug, rows, notStored);
}
