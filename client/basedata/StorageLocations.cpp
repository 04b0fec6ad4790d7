#include "client/basedata/StorageLocations.h"

#include "client/shell/Session.h"
#include "platform/data/Dataset.h"

using namespace Qt::StringLiterals;

namespace {

void refuseBranch(const Session &session)
{
    if (!session.branch().isHeadOffice)
        throw Refused(u"分店不允许建货位!"_s);
}

void refuseUsed(Session &session, const QString &location)
{
    const Values id{ { u"hw"_s, location } };
    if (!session.database().run(u"select from hwsp where hw = :hw and hwshl <> 0 limit 1"_s, id).isEmpty())
        throw Refused(u"此商品货位库存大于零不能删除,请去货位数量查询查看!"_s);
    if (location == u"HWI00001000"_s)
        throw Refused(u"拆零库不允许删除!"_s);
    if (location == u"HWI00001001"_s)
        throw Refused(u"不合格品区不允许删除!"_s);
    if (session.database().run(u"select is_place_used(:hw)"_s, id).first().value(0).toBool())
        throw Refused(u"这个货位已经有单据，不能删除!"_s);
}

void checkLocation(Session &session, const Dataset &row)
{
    if (!session.database()
             .run(u"select from huoweizl where hw = :hw and fdbs <> :mark and is_place_used(hw)"_s,
                 { { u"hw"_s, row.text(u"hw") }, { u"mark"_s, row.text(u"fdbs") } })
             .isEmpty())
        throw Refused(u"这个货位已经有库存或单据，分店标识不能再修改!"_s);
}

} // namespace

MasterListKind storageLocations(Session &session)
{
    return { .first = MasterListKind::First::Few,
        .afterEntry = MasterListKind::AfterEntry::SameList,
        .onlyHeadOfficeDeletes = true,
        .beforeAdd = [&session] { refuseBranch(session); },
        .beforeSave = [&session](Dataset &row) { checkLocation(session, row); },
        .alsoDelete = [&session](const QString &id) { refuseUsed(session, id); } };
}
