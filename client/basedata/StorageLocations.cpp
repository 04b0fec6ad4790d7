/*
 * Describes the list of storage places and guards two steps: a branch is refused when it begins a
 * new place, and a change that would put held stock back on sale needs a quality supervisor first.
 */
#include "client/basedata/StorageLocations.h"

#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "platform/data/Dataset.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

void refuseBranch(const Session &session)
{
    if (!session.branch().isHeadOffice)
        throw Refused(u"分店不允许建货位!"_s);
}

// What lies there is for sale as soon as its place is one for goods that are sold.
void needLeaveToSell(Session &session, const Dataset &place)
{
    // Compares the stored place with the entered one. A row comes back if the stored place is
    // judged, the new hwlx isn't among the judged ones and some stock there isn't zero. New or
    // empty places give none and pass unasked. coalesce is needed because a null hwlx would make
    // the "not in" null and hide the row.
    const Rows judged = session.database().run(uR"(
        select p.huowname from places p
        where p.hw = :hw and p.judged and coalesce(:hwlx, '') not in (select hwlx from places where judged)
          and exists (select from hwsp s where s.hw = p.hw and s.hwshl <> 0))"_s,
        place.values());
    if (!judged.isEmpty())
        needQualitySupervisor(
            QApplication::activeWindow(), session, u"恢复销售“%1”里的所有商品"_s.arg(judged.first().text(u"huowname")));
}

} // namespace

MasterListKind storageLocations(Session &session)
{
    return { .first = MasterListKind::First::Few,
        .afterEntry = MasterListKind::AfterEntry::SameList,
        .onlyHeadOfficeDeletes = true,
        .beforeAdd = [&session] { refuseBranch(session); },
        .beforeStore = [&session](const Dataset &place) { needLeaveToSell(session, place); } };
}
