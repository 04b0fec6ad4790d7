#include "client/basedata/StorageLocations.h"

#include "client/shell/Session.h"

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
}

} // namespace

MasterListKind storageLocations(Session &session)
{
    return { .first = MasterListKind::First::Few,
        .afterEntry = MasterListKind::AfterEntry::SameList,
        .onlyHeadOfficeDeletes = true,
        .beforeAdd = [&session] { refuseBranch(session); },
        .alsoDelete = [&session](const QString &id) { refuseUsed(session, id); } };
}
