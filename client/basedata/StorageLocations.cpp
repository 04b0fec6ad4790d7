#include "client/basedata/StorageLocations.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

void refuseBranch(const Session &session)
{
    if (!session.branch().isHeadOffice)
        throw Refused(u"分店不允许建货位!"_s);
}

} // namespace

MasterListKind storageLocations(Session &session)
{
    return { .first = MasterListKind::First::Few,
        .afterEntry = MasterListKind::AfterEntry::SameList,
        .onlyHeadOfficeDeletes = true,
        .beforeAdd = [&session] { refuseBranch(session); } };
}
