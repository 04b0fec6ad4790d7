#include "client/basedata/Goods.h"

#include "client/basedata/MasterList.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

void giveDefaults(Session &session, Dataset &row)
{
    row.set({ { u"shlv"_s, session.numberSetting(u"进销管理"_s, u"缺省税率"_s) },
        { u"chbjs"_s, session.setting(u"成本管理"_s, u"缺省成本核算方法"_s) } });
}

void refuseStocked(Session &session, const Dataset &row)
{
    const Rows stock = session.database().run(
        u"select from spkfjc where spid = :spid and kcshl <> 0"_s, { { u"spid"_s, row.text(u"spid") } });
    if (!stock.isEmpty())
        throw Refused(u"此商品有库存大于零不能删除,请去库存管理中心里查看!"_s);
}

} // namespace

MasterListKind goods(Session &session)
{
    return { .first = MasterListKind::First::Few,
        .codes = MasterListKind::Codes::AtOnce,
        .onlyHeadOfficeDeletes = true,
        .needsRequired = true,
        .followsRow = true,
        .alsoFound = u"sptm = :typed"_s,
        .onNewRow = [&session](Dataset &row) { giveDefaults(session, row); },
        .beforeDelete = [&session](const Dataset &row) { refuseStocked(session, row); },
        .onOpened
        = [](TPublicInfo &list) { list.showMoney(u"lshj huiytj huiytj2 huiytj3 hshjj jj hshsj shj"_s.split(u' ')); } };
}
