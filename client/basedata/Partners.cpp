#include "client/basedata/Partners.h"

#include "client/basedata/ListCommands.h"
#include "client/basedata/MasterList.h"
#include "client/shell/CloudCatalogue.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"

#include <QAction>

using namespace Qt::StringLiterals;

namespace {

void fetchEnterpriseId(TPublicInfo &list)
{
    if (list.rows().isEmpty())
        return;
    TParcel reply;
    try {
        reply = askTracePlatform(&list, u"getentinfo"_s, { { u"ent_name"_s, list.rows().text(u"dwmch") } });
    } catch (const Refused &refused) {
        throw withCompanyAdvice(refused, u"请在“往来单位管理”里设置企业名称"_s);
    }
    refuseSimulated(u"VZ_DurUdurir"_s);
    const QString enterprise = reply.text(u"ref_ent_id");
    list.session().database().run(u"update mchk set ref_ent_id = :ref, ent_id = :ent where dwbh = :dwbh"_s,
        { { u"ref"_s, enterprise }, { u"ent"_s, reply.text(u"ent_id") }, { u"dwbh"_s, list.rows().text(u"dwbh") } });
    list.rows().refresh();
    tell(&list, u"码上放心更新企业唯一标识【%1】成功!"_s.arg(enterprise), Sign::Info);
}

void onOpened(TPublicInfo &list)
{
    list.grid().setFilterRow(true);
    list.menu().action(u"export")->setShortcut({}); // F6 is the approvals' here
    list.menu().add(
        { .caption = u"企业资质文件管理"_s, .work = [&list] { showFiles(list, u"DanWei"_s, u"企业资质文件管理"_s); } });
    if (list.session().isOn(u"码上放心"_s, u"启用码上放心"_s))
        list.menu().add({ .caption = u"更新码上放心企业唯一ID"_s, .work = [&list] { fetchEnterpriseId(list); } });
}

QList<Command> commands(TPublicInfo &list)
{
    const Approvals suppliers{ u"GSP_ShouYingQiYe_Info"_s, u"DanWei_shouyingqy"_s, u"首营企业审批表"_s };
    return { { .caption = u"提取首营企业建档(F6)"_s,
        .work = [&list, suppliers] { addFromApproval(list, suppliers); },
        .startsGroup = true } };
}

QList<Command> newRowCommands(TPublicInfoGridAdd &dialog)
{
    return { { .caption = u"云下载往来单位"_s, .work = [&dialog] {
                  takeFromCloud(&dialog, dialog.session(), dialog.row(), u"CloudGet_DanWei"_s,
                      { u"dwbh"_s, u"danwbh"_s }, &dialog.form().fields());
              } } };
}

} // namespace

MasterListKind partners(Session &)
{
    return { .first = MasterListKind::First::Few,
        .codes = MasterListKind::Codes::AtOnce,
        .onlyHeadOfficeDeletes = true,
        .followsRow = true,
        .own = u"DWI00010000"_s,
        .commands = commands,
        .onOpened = onOpened,
        .newRowCommands = newRowCommands };
}
