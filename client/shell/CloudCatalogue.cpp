#include "client/shell/CloudCatalogue.h"

#include "client/shell/RecordPicker.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/FieldGroup.h"
#include "platform/widgets/Message.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

// A library sends a table, an address a list of objects; one record may also be the answer itself.
QList<Values> recordsIn(const TParcel &reply)
{
    QList<Values> records;
    if (!reply.has(u"PublicCloudInfo")) {
        Values values;
        for (const Goods &field : reply)
            values.set(field.name, field.value());
        return { values };
    }
    const QJsonDocument list = QJsonDocument::fromJson(reply.text(u"PublicCloudInfo").toUtf8());
    for (const QJsonValue &each : list.array()) {
        Values values;
        const QJsonObject fields = each.toObject();
        for (auto field = fields.begin(); field != fields.end(); ++field)
            values.set(field.key(), field.value().toVariant().toString());
        records += values;
    }
    const ParcelTable table = list.isArray() ? ParcelTable() : reply.table(u"PublicCloudInfo");
    for (int row = 0; row < table.count(); ++row) {
        Values values;
        for (const ParcelTable::Column &column : table.columns())
            values.set(column.name, table.value(row, column.name));
        records += values;
    }
    if (records.isEmpty())
        throw Refused(u"下载云商品记录数为零！"_s);
    return records;
}

// Of one alone there is nothing to choose: the service's own dialog did that.
Values choose(QWidget *at, Session &session, const QList<Values> &records, const QString &lookup)
{
    if (records.size() == 1)
        return records.first();
    const bool isGoods = lookup == u"CloudGet_ShangPin";
    // What people know a record by comes first.
    QList<Dataset::Column> columns;
    for (const QString &name : u"sptm spmch dwmch shpgg dw shengccj pizhwh"_s.split(u' '))
        if (records.first().contains(name))
            columns += { name };
    for (const Values::Value &field : records.first())
        if (std::none_of(
                columns.cbegin(), columns.cend(), [&](const auto &column) { return column.name == field.name; }))
            columns += { field.name };
    Dataset found(columns);
    for (const Values &record : records) {
        found.append();
        found.set(record);
        found.post();
    }
    found.first();
    if (!pickRecord(at, session, found, isGoods ? u"spkfk"_s : u"mchk"_s,
            (isGoods ? u"云下载商品信息"_s : u"云下载往来单位"_s) + simulationNote(u"VZ_CloudGetInfo"_s)))
        throw Refused();
    return found.values();
}

bool isSame(const QString &one, const QString &other)
{
    bool isNumber = false, areNumbers = false;
    const double number = one.toDouble(&isNumber), otherNumber = other.toDouble(&areNumbers);
    return isNumber && areNumbers ? number == otherNumber : one == other;
}

bool mayReplace(QWidget *at, Session &session, const Dataset &row, const Values &values)
{
    QStringList told;
    for (const Values::Value &each : values) {
        if (told.size() == 8) {
            told += u"…"_s;
            break;
        }
        const Rows known = session.database().run(
            u"select chnname from fldlist where lower(fdname) = lower(:column)"_s, { { u"column"_s, each.name } });
        told += u"%1：%2 → %3"_s.arg(
            known.isEmpty() ? each.name : known.first().text(u"chnname"), row.text(each.name), each.value.toString());
    }
    const std::optional<bool> answer = askOrLeave(at,
        u"云资料与已填写的内容不同：\n%1\n要换成云资料吗？点“否”保留已填写的，只补空白项。"_s.arg(told.join(u'\n')));
    if (!answer)
        throw Refused();
    return *answer;
}

} // namespace

void takeFromCloud(
    QWidget *at, Session &session, Dataset &row, const QString &lookup, const QStringList &except, FieldGroup *fields)
{
    if (fields)
        fields->collect();
    QString typed;
    for (const QString &column : { u"sptm"_s, u"spmch"_s, u"dwmch"_s })
        typed = typed.isEmpty() ? row.text(column) : typed;
    const TParcel reply = askService(at,
        { .service = u"VZ_CloudGetInfo"_s,
            .function = lookup,
            .request = { { u"CloudGetInfo"_s, lookup }, { u"Find"_s, typed } },
            .doing = u"正在查找云资料库..."_s });
    if (!reply.has(u"ProcessResult") && !reply.text(u"msg_info").isEmpty())
        throw Refused(u"云资料库不能使用，请手工录入。"_s + reply.text(u"msg_info"));
    if (reply.integer(u"ProcessResult") != 801)
        return; // the user has left it
    const Values record = choose(at, session, recordsIn(reply), lookup);
    refuseSimulated(u"VZ_CloudGetInfo"_s);
    Values filled, replaced;
    for (const Values::Value &each : record) {
        const QString before = row.text(each.name), now = each.value.toString();
        if (before.isEmpty() && isSame(u"0"_s, now)) // a price that the catalogue doesn't know
            continue;
        if (!row.has(each.name) || except.contains(each.name, Qt::CaseInsensitive) || isSame(before, now)
            || now.isEmpty() || each.name.compare(u"zjm", Qt::CaseInsensitive) == 0)
            continue;
        const Field *const field = fields ? fields->field(each.name) : nullptr;
        const bool isTyped = !before.isEmpty() && (!fields || (field && field->hasChanges()));
        (isTyped ? replaced : filled).set(each.name, each.value);
    }
    if (replaced.isEmpty() || mayReplace(at, session, row, replaced))
        filled.set(replaced);
    for (const QString &name : { u"spmch"_s, u"dwmch"_s }) // it is found by its letters
        if (filled.contains(name) && row.has(u"zjm"))
            filled.set(u"zjm"_s, GetPinyinInitials(filled.value(name).toString()));
    row.set(filled);
    row.set({ { u"PublicCloudUploadState"_s, u"已上传"_s } });
}
