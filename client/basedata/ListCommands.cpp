#include "client/basedata/ListCommands.h"

#include "client/basedata/MasterList.h"
#include "client/shell/Modules.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"

using namespace Qt::StringLiterals;

void addFromApproval(TPublicInfo &list, const Approvals &approvals)
{
    Database &database = list.session().database();
    const MasterTable &table = list.table();
    Dataset approved(database);
    approved.open(
        u"select * from %1 where is_gsp = '否' and GSP_Agree_QS = '是' order by djbh desc"_s.arg(approvals.table));
    if (!pickRecord(&list, list.session(), approved, approvals.layout, approvals.title))
        return;
    list.addFilled(
        [&](Dataset &row) {
            const QString code = row.text(table.codeColumn());
            row.copyRow(approved, { table.keyColumn(), u"beactive"_s, u"FlfaID"_s });
            if (row.text(table.codeColumn()).isEmpty())
                row.set(table.codeColumn(), code);
            row.set({ { u"zjm"_s, GetPinyinInitials(approved.text(table.nameColumn())) }, { u"is_gsp"_s, u"是"_s },
                { u"isno_ShouYing"_s, u"是"_s } });
        },
        [&](const QString &) {
            const Rows taken = database.run(
                u"update %1 set is_gsp = '是' where djbh = :djbh and is_gsp = '否'"_s.arg(approvals.table),
                { { u"djbh"_s, approved.text(u"djbh") } });
            if (taken.affected() == 0)
                throw Refused(u"这份审批已被别人提取建档!"_s);
        });
}

void showFiles(TPublicInfo &list, const QString &kind, const QString &title)
{
    auto *const workplace = Workplace::of(&list);
    if (workplace && !list.rows().isEmpty())
        workplace->openModule(u"FrmInfoFile_ShangPin"_s, title,
            u"%1&%2&%3"_s.arg(
                kind, list.rows().text(list.table().keyColumn()), list.rows().text(list.table().nameColumn())));
}
