#include "client/basedata/Goods.h"

#include "client/basedata/GoodsEntry.h"
#include "client/basedata/GoodsSideDialogs.h"
#include "client/basedata/ListCommands.h"
#include "client/basedata/MasterList.h"
#include "client/basedata/SplitPackSettings.h"
#include "client/basedata/SplitPacks.h"
#include "client/shell/CloudCatalogue.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Statement.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

QString costing(const Session &session) { return session.setting(u"成本管理"_s, u"缺省成本核算方法"_s); }

void giveDefaults(Session &session, Dataset &row)
{
    row.set({ { u"shlv"_s, session.numberSetting(u"进销管理"_s, u"缺省税率"_s) }, { u"chbjs"_s, costing(session) } });
}

// --- classes: goods also carry the names of theirs, from the top down ---

QString levelColumn(int level) { return u"FlCodeNameLevel_%1"_s.arg(level); }

// Classes may lie deeper than any did before.
int makeLevelColumns(Database &database)
{
    const Rows known = database.run(uR"(
        select (select count(*) from pg_attribute where attrelid = 'spkfk'::regclass and attname like 'flcodenamelevel\_%'
                and not attisdropped) as columns,
               (select coalesce(max(NodeLevel), 0) + 1 from S_Info_Flfamx where FlfaCode = 'spkfk') as levels)"_s);
    int columns = known.first().integer(u"columns");
    for (; columns < known.first().integer(u"levels"); ++columns)
        database.run(u"alter table spkfk add column if not exists %1 text default ''"_s.arg(levelColumn(columns)));
    return columns;
}

Values classNames(Database &database, const QString &classId, int levels)
{
    Values names;
    for (int level = 0; level < levels; ++level)
        names.set(levelColumn(level), QString());
    const Rows path = database.run(uR"(
        with recursive path as (
            select PID, FlName, NodeLevel from S_Info_Flfamx where FlfaCode = 'spkfk' and ID = :class
            union all
            select c.PID, c.FlName, c.NodeLevel from S_Info_Flfamx c join path p on c.ID = p.PID where c.FlfaCode = 'spkfk')
        select NodeLevel, FlName from path)"_s,
        { { u"class"_s, classId } });
    for (const Rows::Row row : path)
        names.set(levelColumn(row.integer(u"NodeLevel")), row.text(u"FlName"));
    return names;
}

void moveNames(Session &session, const QStringList &ids, const QString &classId, int levels)
{
    Values values = classNames(session.database(), classId, levels);
    QString changes = u"LastModifyDateTime = :now, yishj = '否'"_s;
    for (int level = 0; level < levels; ++level)
        changes += u", %1 = :%1"_s.arg(levelColumn(level));
    values.set(u"now"_s, session.now());
    values.set(u"ids"_s, ids.join(u','));
    session.database().run(u"update spkfk set %1 where spid = any(string_to_array(:ids, ','))"_s.arg(changes), values);
}

// --- storing ---

// Those from an approval or the cloud know their prices with tax only.
void completePrices(Dataset &row)
{
    if (row.number(u"jj") == 0)
        matchPrice(row, u"hshjj"_s);
    if (row.number(u"shj") == 0)
        matchPrice(row, u"hshsj"_s);
}

void refuseKnownDevice(Session &session, const Dataset &row)
{
    if (row.state() != Dataset::State::Insert || row.text(u"cpbs").isEmpty()
        || !session.isOn(u"器械UDI"_s, u"启用器械UDI"_s))
        return;
    const Rows known = session.database().run(
        u"select spmch from spkfk where beactive = '是' and cpbs = :cpbs order by spbh limit 1"_s,
        { { u"cpbs"_s, row.text(u"cpbs") } });
    if (!known.isEmpty())
        throw Refused(u"此UDI码产品标识已存在,对应产品为:%1,请检查后重新操作"_s.arg(known.first().text(u"spmch")));
}

QString storeFirst(Session &session, Dataset &row, int levels)
{
    Database &database = session.database();
    row.set(classNames(database, row.text(u"FlfaID"), levels));
    completePrices(row);
    Values values = session.context();
    values.set({ { u"FangAnCode"_s, u"spkfk"_s }, { u"FangAnName"_s, u"商品信息管理"_s } });
    for (const QString &name : u"spid hshjj jj lshj huiytj"_s.split(u' '))
        values.set(name, row.value(name));
    const QString notice = database.callDeclared(u"SPBase_Info_BeforePost"_s, values).first().text(u"strresult");
    return notice == u"OK" ? QString() : notice;
}

// --- deleting ---

void refuseStocked(Session &session, const QString &article)
{
    if (session.database().run(u"select has_stock(:spid)"_s, { { u"spid"_s, article } }).first().value(0).toBool())
        throw Refused(u"此商品有库存大于零不能删除,请在“货位数量查询”里查看!"_s);
}

// --- commands ---

// What a platform knows it by stays with the article that it is copied from, as does that it isn't sold any more.
void addCopy(TPublicInfo &list)
{
    if (list.rows().text(u"spid").isEmpty())
        throw Refused(u"商品内码不能为空!请先选择商品。"_s);
    Session &session = list.session();
    Dataset source(session.database());
    list.table().openOne(source, list.rows().text(u"spid"));
    list.addFilled([&](Dataset &row) {
        row.copyRow(source,
            { u"spid"_s, u"spbh"_s, u"cpbs"_s, u"msfx_ProductCode"_s, u"drug_ent_base_info_id"_s,
                u"msfx_IsNo_HintTraceCode"_s, u"shpzt"_s, u"labelprint"_s });
        row.set({ { u"zjm"_s, GetPinyinInitials(source.text(u"spmch")) }, { u"chbjs"_s, costing(session) } });
    });
}

QList<Command> commands(TPublicInfo &list)
{
    const Approvals drugs{ u"GSP_ShouYingYaoPin_Info"_s, u"ShangPin_shouyingyp"_s, u"首营药品审批表"_s };
    return { { .caption = u"提取首营商品建档(F6)"_s,
                 .work = [&list, drugs] { addFromApproval(list, drugs); },
                 .startsGroup = true },
        { .caption = u"复制商品建档"_s, .work = [&list] { addCopy(list); } },
        { .caption = u"建拆零商品(1步)"_s, .work = [&list] { addSplitPack(list); }, .startsGroup = true },
        { .caption = u"拆零设置(2步)"_s, .work = [&list] { TInfo_shpchlsz(&list, list.session()).exec(); } } };
}

void showBranchPrices(TPublicInfo &list)
{
    if (!list.rows().isEmpty())
        TFrmChain_ShangPin_PriceManage(&list, list.session(), list.rows()).exec();
}

void assignOfficers(TPublicInfo &list)
{
    checkMaySeeCost(list.session()); // the margin of an article tells it
    if (!ask(&list, u"确定按毛利率更新全部商品的物价员吗？"_s))
        return;
    const int given = list.session().database().call(u"base_mllgxwjy"_s).first().value(0).toInt();
    list.session().log(u"根据毛利率更新物价员"_s, u"%1 个商品换了物价员"_s.arg(given));
    list.rows().refresh();
    tell(&list, u"更新成功！%1 个商品换了物价员"_s.arg(given), Sign::Info);
}

void addOriginSearch(TPublicInfo &list)
{
    auto *const origin = new QLineEdit;
    origin->setObjectName(u"cxtxtdt_shpchd"_s);
    origin->setFixedWidth(120);
    origin->setClearButtonEnabled(true);
    QObject::connect(origin, &QLineEdit::returnPressed, &list, [&list, origin] {
        guarded(&list, [&] {
            list.showWhere(
                u"shpchd ilike :origin"_s, { { u"origin"_s, u'%' + likePart(origin->text().trimmed()) + u'%' } });
        });
        origin->selectAll();
    });
    QHBoxLayout &bottom = list.bottom();
    const int end = bottom.count() - 1; // before what keeps the fields at the left
    bottom.insertSpacing(end, look::fieldGap);
    bottom.insertWidget(end + 1, look::makeLabel(u"产地"_s));
    bottom.insertWidget(end + 2, origin);
    QLabel *const note
        = look::makeLabel(u"注意:此处只准添加非首营品种,首营品种请在“首营药品登记”里添加"_s, look::Text::Note);
    note->setWordWrap(true); // or the window is wider than small screens
    note->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    bottom.addWidget(note, 100);
}

void onOpened(TPublicInfo &list)
{
    list.grid().setFilterRow(true);
    addOriginSearch(list);
    list.menu().action(u"export")->setShortcut({}); // F6 is the approvals' here
    list.menu().add(
        { { .caption = u"分店价格管理"_s, .work = [&list] { showBranchPrices(list); }, .shortcut = { u"Ctrl+F1"_s } },
            { .caption = u"商品资质文件管理"_s,
                .work = [&list] { showFiles(list, u"ShangPin"_s, u"商品资质文件管理"_s); } },
            { .caption = u"根据毛利率更新物价员"_s, .work = [&list] { assignOfficers(list); } },
            { .caption = u"高级设置"_s, .work = [&list] { TInfo_BaseShpzl_gaoji(&list, list.session()).exec(); } } });
}

QList<Command> newRowCommands(TPublicInfoGridAdd &dialog)
{
    return { { .caption = u"云下载商品资料(&S)"_s, .work = [&dialog] {
                  takeFromCloud(&dialog, dialog.session(), dialog.row(), u"CloudGet_ShangPin"_s,
                      { u"spid"_s, u"spbh"_s }, &dialog.form().fields());
              } } };
}

} // namespace

MasterListKind goods(Session &session)
{
    const int levels = makeLevelColumns(session.database());
    return { .first = MasterListKind::First::Few,
        .codes = MasterListKind::Codes::AtOnce,
        .afterEntry = MasterListKind::AfterEntry::SameList,
        .onlyHeadOfficeDeletes = true,
        .storesColumns = false,
        .staysAfterMove = true,
        .followsRow = true,
        .entersSeveral = false,
        .alsoFound = u"sptm = :typed"_s,
        .onNewRow = [&session](Dataset &row) { giveDefaults(session, row); },
        .beforeStore = [&session](const Dataset &row) { refuseKnownDevice(session, row); },
        .beforeSave =
            [&session](Dataset &row) {
                if (row.text(u"chbjs").isEmpty())
                    row.set(u"chbjs", costing(session));
            },
        .onFirstStore = [&session, levels](Dataset &row) { return storeFirst(session, row, levels); },
        .beforeDelete = [&session](const Dataset &row) { refuseStocked(session, row.text(u"spid")); },
        .alsoMove = [&session, levels](
                        const QStringList &ids, const QString &classId) { moveNames(session, ids, classId, levels); },
        .commands = commands,
        .onOpened = onOpened,
        .newRowCommands = newRowCommands,
        .onEntry = prepareGoodsEntry,
        .onChanged = afterGoodsField };
}
