#include "client/basedata/StaffAndBranches.h"

#include "client/basedata/MasterList.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "client/shell/text/Pieces.h"

using namespace Qt::StringLiterals;

namespace {

void takeLogin(Session &session, const QString &id)
{
    session.database().run(
        u"update S_Info_ZhiYuan set LoginName = '', isno_czy = '否' where ZhyID = :id"_s, { { u"id"_s, id } });
}

// Without these two no client starts any more.
void refuseOwnShop(Session &session, const QString &id)
{
    const Rows branch = session.database().run(
        u"select from Chain_Info_FenDian where fdID = :id and '是' in (IsNo_BenDian, IsNo_ZongDian)"_s,
        { { u"id"_s, id } });
    if (!branch.isEmpty())
        throw Refused(u"总店和本店不允许删除!"_s);
}

void addFromStaff(TPublicInfo &list)
{
    Session &session = list.session();
    Dataset staff(session.database());
    staff.open(u"select * from S_Info_ZhiYuan where beactive = '是' order by ZhyName"_s);
    if (!pickRecord(&list, session, staff, u"S_Info_ZhiYuan"_s, u"职员信息管理"_s))
        return;
    list.addFilled([&staff](Dataset &row) {
        row.copyRow(staff, { u"FlfaID"_s, u"CreateDateTime"_s, u"CreateUser"_s });
        row.set({ { u"RowGuid"_s, NewGuid() } });
    });
}

void stampBranch(Session &session, Dataset &row)
{
    const Branch &own = session.branch();
    row.set({ { u"fdbs"_s, own.id }, { u"yishj"_s, own.isHeadOffice ? u"是"_s : u"否"_s } });
}

} // namespace

MasterListKind staff(Session &session)
{
    return { .codes = MasterListKind::Codes::AtOnce,
        .afterEntry = MasterListKind::AfterEntry::ChangedRowAlone,
        .alsoDelete = [&session](const QString &id) { takeLogin(session, id); } };
}

MasterListKind branches(Session &session)
{
    return { .deletion = MasterListKind::Deletion::Remove,
        .onNewRow = [](Dataset &row) { row.set(u"fdbs", QString()); }, // its own mark, for the user to give
        .alsoDelete = [&session](const QString &id) { refuseOwnShop(session, id); } };
}

MasterListKind publicRecords(Session &session)
{
    return { .first = MasterListKind::First::All,
        .codes = MasterListKind::Codes::Typed,
        .deletion = MasterListKind::Deletion::Remove,
        .onlyHeadOfficeDeletes = true,
        .isEditable = true,
        .beforeSave = [&session](Dataset &row) { stampBranch(session, row); },
        .commands = [](TPublicInfo &list) -> QList<Command> {
            return { { .caption = u"提取资料"_s, .work = [&list] { addFromStaff(list); } } };
        } };
}
