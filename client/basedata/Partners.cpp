#include "client/basedata/Partners.h"

#include "client/basedata/CloudCatalogue.h"
#include "client/basedata/MasterList.h"
#include "client/shell/Modules.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"

#include <QAction>

using namespace Qt::StringLiterals;

namespace {

struct Approvals
{
    QString table;
    QString layout, title; // of the picker
};

// An approval makes one partner. It stays open until that is stored.
void addFromApproval(TPublicInfo &list, const Approvals &approvals)
{
    Database &database = list.session().database();
    Dataset approved(database);
    approved.open(u"select * from %1 where is_gsp = '否' order by djbh desc"_s.arg(approvals.table));
    if (!pickRecord(&list, list.session(), approved, approvals.layout, approvals.title))
        return;
    list.addFilled(
        [&](Dataset &row) {
            const QString code = row.text(u"danwbh");
            row.copyRow(approved, { u"dwbh"_s, u"beactive"_s, u"FlfaID"_s });
            if (row.text(u"danwbh").isEmpty())
                row.set(u"danwbh", code);
            row.set({ { u"zjm"_s, GetPinyinInitials(approved.text(u"dwmch")) }, { u"is_gsp"_s, u"是"_s },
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

void showFiles(TPublicInfo &list)
{
    auto *const workplace = Workplace::of(&list);
    if (workplace && !list.rows().isEmpty())
        workplace->openModule(u"FrmInfoFile_ShangPin"_s, u"企业资质文件管理"_s,
            u"DanWei&%1&%2"_s.arg(list.rows().text(u"dwbh"), list.rows().text(u"dwmch")));
}

void fetchEnterpriseId(TPublicInfo &list)
{
    if (list.rows().isEmpty())
        return;
    const TParcel reply = callService(
        u"VZ_DurUdurir"_s, u"drugtrace_lsyd_getentinfo"_s, { { u"ent_name"_s, list.rows().text(u"dwmch") } });
    if (reply.text(u"msg_code") != u"SUCCESS")
        throw Refused(
            reply.text(u"msg_info") + u"\n码上放心企业名称设置错误，请去-->往来单位信息管理 里设置企业名称"_s);
    const QString enterprise = reply.text(u"ref_ent_id");
    list.session().database().run(u"update mchk set ref_ent_id = :ref, ent_id = :ent where dwbh = :dwbh"_s,
        { { u"ref"_s, enterprise }, { u"ent"_s, reply.text(u"ent_id") }, { u"dwbh"_s, list.rows().text(u"dwbh") } });
    list.rows().refresh();
    tell(&list, u"码上放心更新企业唯一标识【%1】成功!"_s.arg(enterprise), Sign::Info);
}

void onOpened(TPublicInfo &list)
{
    list.grid().setFilterRow(true);
    list.showMoney(u"yshye yfye xsyfkye cgyfkye xsxde ghxde yshjzh yfjzh"_s.split(u' '));
    list.menu().action(u"export")->setShortcut({}); // F6 is the approvals' here
    list.menu().add({ .caption = u"企业资质文件管理"_s, .work = [&list] { showFiles(list); } });
    if (list.session().isOn(u"码上放心"_s, u"启用码上放心"_s))
        list.menu().add({ .caption = u"更新码上放心企业唯一ID"_s, .work = [&list] { fetchEnterpriseId(list); } });
}

QList<Command> commands(TPublicInfo &list)
{
    const Approvals suppliers{ u"GSP_ShouYingQiYe_Info"_s, u"DanWei_shouyingqy"_s, u"首营企业审批表"_s };
    const Approvals customers{ u"GSP_KeHuZiZhi_Info"_s, u"DanWei_KeHuZiZhi"_s, u"客户资质审核表"_s };
    return { { .caption = u"提取首营企业建档(F6)"_s,
                 .work = [&list, suppliers] { addFromApproval(list, suppliers); },
                 .startsGroup = true },
        { .caption = u"提取客户资质建档(F7)"_s, .work = [&list, customers] { addFromApproval(list, customers); } } };
}

QList<Command> newRowCommands(TPublicInfoGridAdd &dialog)
{
    return { { .caption = u"云下载往来单位"_s, .work = [&dialog] {
                  takeFromCloud(dialog.row(), u"CloudGet_DanWei"_s, { u"dwbh"_s, u"danwbh"_s });
              } } };
}

} // namespace

MasterListKind partners(Session &)
{
    return { .first = MasterListKind::First::Few,
        .codes = MasterListKind::Codes::AtOnce,
        .onlyHeadOfficeDeletes = true,
        .needsRequired = true,
        .followsRow = true,
        .commands = commands,
        .onOpened = onOpened,
        .newRowCommands = newRowCommands };
}
