#include "client/shell/CloudCatalogue.h"

#include "client/shell/RecordPicker.h"
#include "client/shell/Services.h"
#include "platform/data/Dataset.h"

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

} // namespace

void takeFromCloud(QWidget *at, Session &session, Dataset &row, const QString &lookup, const QStringList &except)
{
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
    for (const Values::Value &each : choose(at, session, recordsIn(reply), lookup))
        if (row.has(each.name) && !except.contains(each.name, Qt::CaseInsensitive))
            row.set(each.name, each.value);
    row.set({ { u"PublicCloudUploadState"_s, u"已上传"_s } });
}
