#include "client/shell/CloudCatalogue.h"

#include "client/shell/Services.h"
#include "platform/data/Dataset.h"

using namespace Qt::StringLiterals;

namespace {

Values recordIn(const TParcel &reply)
{
    Values record;
    if (!reply.has(u"PublicCloudInfo")) { // a recorded one
        for (const Goods &goods : reply)
            record.set(goods.name, goods.value());
        return record;
    }
    const ParcelTable table = reply.table(u"PublicCloudInfo");
    if (table.isEmpty())
        throw Refused(u"下载云商品记录数为零！"_s);
    for (const ParcelTable::Column &column : table.columns())
        record.set(column.name, table.value(0, column.name));
    return record;
}

} // namespace

void takeFromCloud(QWidget *at, Dataset &row, const QString &lookup, const QStringList &except)
{
    const TParcel reply = askService(at, { u"VZ_CloudGetInfo"_s, lookup, { { u"CloudGetInfo"_s, lookup } } });
    if (!reply.has(u"ProcessResult") && !reply.text(u"msg_info").isEmpty())
        throw Refused(u"云资料库不能使用，请手工录入。"_s + reply.text(u"msg_info"));
    if (reply.integer(u"ProcessResult") != 801)
        return; // the user has left it
    for (const Values::Value &each : recordIn(reply))
        if (row.has(each.name) && !except.contains(each.name, Qt::CaseInsensitive))
            row.set(each.name, each.value);
    row.set({ { u"PublicCloudUploadState"_s, u"已上传"_s } });
}
