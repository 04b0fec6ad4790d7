/*
 * Holds the rules by which the master list keeps staff, branches and the records of other tables.
 * Each function returns a kind whose callbacks fill a new row, check or complete it before it is
 * saved, or act on deletion; they stop the work by throwing Refused. For branches, the question
 * about a change of head office and the update that carries it out go by the same test,
 * takesOver(). Public records get their staff number and the mark of the own shop as they are
 * saved.
 */
#include "client/basedata/StaffAndBranches.h"

#include "client/basedata/MasterList.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/text/Pieces.h"
#include "platform/widgets/Message.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

void takeLogin(Session &session, const QString &id)
{
    // Both checks throw, so the login is blanked only after they have passed. The update leaves
    // the rest of the staff record as it is.
    checkInMenu(session, u"S_Info_ZhiYuan"_s);
    checkMayTakeLogin(session, id);
    session.database().run(
        u"update S_Info_ZhiYuan set LoginName = '', isno_czy = '否' where ZhyID = :id"_s, { { u"id"_s, id } });
}

// Another branch becomes head office in place of the own shop, as which every new one begins.
bool takesOver(Session &session, const Dataset &row)
{
    // The own shop is head office now, and the row claims to be while being neither marked as the
    // own shop nor carrying its mark. The own shop's record saved unchanged is therefore no
    // takeover.
    return session.branch().isHeadOffice && row.isYes(u"IsNo_ZongDian") && !row.isYes(u"IsNo_BenDian")
        && row.text(u"fdbs") != session.branch().id;
}

void askForHeadOffice(Session &session, const Dataset &row)
{
    // The refusal has no text: the user has just answered no and needs no message about it.
    if (takesOver(session, row)
        && !ask(QApplication::activeWindow(),
            u"现在本店就是总店。把总店改为“%1”，本店成为它的分店吗？"_s.arg(row.text(u"fdmch"))))
        throw Refused();
}

// Every document, location and number carries a branch's mark.
void checkBranch(Session &session, Dataset &row)
{
    // Blanks and small letters are evened out first, so " ab1 " is compared and stored as AB1.
    QString mark = row.text(u"fdbs").trimmed().toUpper();
    if (mark.isEmpty())
        throw Refused(u"分店标识不能为空!"_s);
    const Values kept{ { u"id"_s, row.text(u"fdID") }, { u"mark"_s, mark } };
    // If this record already has the mark in the table, it is kept as it is. A new or changed one
    // goes through branchMark.
    if (session.database().run(u"select from Chain_Info_FenDian where fdID = :id and fdbs = :mark"_s, kept).isEmpty())
        mark = branchMark(mark); // an older one may be of another length
    row.set(u"fdbs", mark);
    // The own shop gives up the title before the query below counts. Otherwise hasmain would still
    // find it and the takeover would be refused as a second head office.
    if (takesOver(session, row))
        session.database().run(u"update Chain_Info_FenDian set IsNo_ZongDian = '否' where IsNo_BenDian = '是'"_s);
    // All three questions leave out the record itself, so saving it again doesn't clash with its
    // own mark or titles. hasown can be true only if this row claims to be the own shop too.
    const Rows answer = session.database().run(uR"(
        select exists (select from Chain_Info_FenDian where fdID <> :id and fdbs = :mark) as istaken,
            exists (select from Chain_Info_FenDian where fdID <> :id and IsNo_BenDian = '是' and :own = '是') as hasown,
            exists (select from Chain_Info_FenDian where fdID <> :id and IsNo_ZongDian = '是') as hasmain)"_s,
        { { u"id"_s, row.text(u"fdID") }, { u"mark"_s, mark }, { u"own"_s, row.text(u"IsNo_BenDian") } });
    const Rows::Row found = answer.first();
    if (found.value(u"istaken").toBool())
        throw Refused(u"分店标识 %1 已被另一家分店使用，请重新填写！"_s.arg(mark));
    if (found.value(u"hasown").toBool())
        throw Refused(u"连锁店信息表里本店不能大于1个"_s);
    // Equality covers both wrong cases. If another branch is head office and this one claims it as
    // well, there would be two; if neither is, there would be none. So exactly one remains, and
    // the title is given up by naming a successor.
    if (found.value(u"hasmain").toBool() == row.isYes(u"IsNo_ZongDian"))
        throw Refused(row.isYes(u"IsNo_ZongDian") ? u"连锁店信息表里总店不能大于1个"_s
                                                  : u"总店只能由另一家接替：请在那一家填写“是否总店”"_s);
}

void addFromStaff(TPublicInfo &list)
{
    Session &session = list.session();
    Dataset staff(session.database());
    staff.open(u"select * from S_Info_ZhiYuan where beactive = '是' order by ZhyName"_s);
    if (!pickRecord(&list, session, staff, u"S_Info_ZhiYuan"_s, u"职员信息管理"_s))
        return;
    // The lambda reads the picked row of staff by reference, so staff has to live until addFilled
    // has returned.
    list.addFilled([&staff](Dataset &row) {
        row.copyRow(staff, { u"FlfaID"_s, u"CreateDateTime"_s, u"CreateUser"_s });
        // The new row must not share the GUID of the staff record it was filled from.
        row.set({ { u"RowGuid"_s, NewGuid() } });
    });
}

// A record about somebody has his number, also when only the name was typed, or typed over that of a colleague.
void giveStaffNumber(Session &session, Dataset &row)
{
    // A brace at the start marks the placeholder that publicRecords() puts into new rows: no
    // number has been typed yet.
    const bool isMissing = row.text(u"ZhyCode").startsWith(u'{');
    // Two rows are enough to tell nobody, one person and several of the same name apart.
    const Rows staff = session.database().run(uR"(
        select ZhyCode, exists (select from S_Info_ZhiYuan o where o.ZhyCode = :code and o.ZhyName <> :name) as isanothers
        from S_Info_ZhiYuan where ZhyName = :name and beactive = '是' limit 2)"_s,
        { { u"name"_s, row.text(u"ZhyName") }, { u"code"_s, row.text(u"ZhyCode") } });
    // One active person of that name gives the number, if none was typed or the typed one belongs
    // to somebody of another name. Say a record for A is overtyped with the name B: A's number is
    // then replaced by B's. A typed number that isn't another's stays, even if the name is unknown
    // or shared; without a number, those two cases are refused.
    if (staff.count() == 1 && (isMissing || staff.first().value(u"isanothers").toBool()))
        row.set(u"ZhyCode", staff.first().text(u"ZhyCode"));
    else if (isMissing)
        throw Refused(u"职员“%1”%2，请填写职员编号"_s.arg(
            row.text(u"ZhyName"), staff.isEmpty() ? u"不在职员资料里"_s : u"有同名的人"_s));
}

void stampBranch(Session &session, Dataset &row)
{
    const Branch &own = session.branch();
    // Runs at each save, so a record that is changed carries the mark of the shop that changed it
    // last.
    row.set({ { u"fdbs"_s, own.id }, { u"yishj"_s, own.isHeadOffice ? u"是"_s : u"否"_s } });
}

} // namespace

MasterListKind staff(Session &session)
{
    return { .codes = MasterListKind::Codes::AtOnce,
        .afterEntry = MasterListKind::AfterEntry::ChangedRowAlone,
        // Documents belong to the level of who made them; those of nobody's level are found by nobody.
        .onNewRow = [&session](Dataset &row) { row.set(u"InfoLevel", session.user().level); },
        .beforeSave =
            [](Dataset &row) {
                // onNewRow proposes the user's own level, but it can be emptied again, so it is
                // tested at each save.
                if (row.text(u"InfoLevel").isEmpty())
                    throw Refused(u"资料级别不能为空，否则同事看不到其单据!"_s);
            },
        .alsoDelete = [&session](const QString &id) { takeLogin(session, id); } };
}

MasterListKind branches(Session &session)
{
    // The question comes in beforeStore, which sees the row as const and changes nothing.
    // checkBranch runs in beforeSave, where it may still put the evened mark into the row.
    return { .deletion = MasterListKind::Deletion::Remove,
        .onNewRow = [](Dataset &row) { row.set(u"fdbs", QString()); }, // its own mark, for the user to give
        .beforeStore = [&session](const Dataset &row) { askForHeadOffice(session, row); },
        .beforeSave = [&session](Dataset &row) { checkBranch(session, row); } };
}

MasterListKind publicRecords(Session &session)
{
    return { .first = MasterListKind::First::All,
        .codes = MasterListKind::Codes::Shared,
        .deletion = MasterListKind::Deletion::Remove,
        .onlyHeadOfficeDeletes = true,
        .isEditable = true,
        .onNewRow =
            [](Dataset &row) {
                // The kind serves many tables, and not each of them has a staff number.
                if (row.has(u"ZhyCode"))
                    row.set(u"ZhyCode", u"{自动编号}"_s);
            },
        .beforeSave =
            [&session](Dataset &row) {
                // The dates are compared as text, which gives their order when the year comes
                // first, as in 2024-03-01 before 2024-11-01. An empty next date passes.
                if (const QString next = row.text(u"NextCheckDate"); !next.isEmpty() && next < row.text(u"CheckDate"))
                    throw Refused(u"下次体检日期不能早于体检日期，请重新填写"_s);
                giveStaffNumber(session, row);
                stampBranch(session, row);
            },
        .commands = [](TPublicInfo &list) -> QList<Command> {
            return { { .caption = u"提取资料"_s, .work = [&list] { addFromStaff(list); } } };
        } };
}
