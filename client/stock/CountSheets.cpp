#include "client/stock/CountSheets.h"

#include "client/chooser/Chooser.h"
#include "client/chooser/HeadsAndLines.h"
#include "client/shell/BillBackups.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/stock/ShelfList.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"
#include "platform/widgets/Tree.h"

using namespace Qt::StringLiterals;

namespace {

const QStringList printed{ u"huowname#货位名称"_s, u"rq#日期"_s, u"djbh#单据编号"_s, u"bm#部门名称"_s, u"bgy#保管员"_s,
    u"all_kucun#全部库存"_s, u"jwhCode#架位号编号"_s, u"jwhName#架位号名称"_s, u"username#操作员"_s };

FieldSpec hidden(const QString &name) { return { .name = name, .width = 0 }; }

// --- a new sheet ---

// Classes of goods or shelves, by the shop's setting.
QWidget *whatToCount(WorkSheet &sheet)
{
    const QString classes = uR"(
        select 'ALL' as ID, 'RootNode' as PID, '全部' as caption, 'ALL' as jwhCode, '全部' as jwhName, -1 as place
        union all select ID, PID, FlCode || ':' || FlName, FlCode, FlName, NodeAbsoluteIndex from S_Info_Flfamx
        where FlfaCode = 'spkfk' order by place)"_s;
    const QString shelves = uR"(
        select 'ALL' as ID, 'RootNode' as PID, '全部' as caption, 'ALL' as jwhCode, '全部' as jwhName, 0 as place
        union all select jwhID, 'RootNode', jwhCode || ':' || jwhName, jwhCode, jwhName, 1 from Base_Info_jwh
        where beactive = '是' order by place, jwhName)"_s;
    const bool byClass = sheet.head().text(u"InfoSelectWay") == u"商品分类";
    auto *const tree = new Tree(look::classTreeRow);
    tree->fill(treeRows(sheet.session().database().run(byClass ? classes : shelves), u"ID", u"PID", u"caption"));
    QObject::connect(tree, &QTreeWidget::currentItemChanged, &sheet, [&sheet](const QTreeWidgetItem *item) {
        sheet.head().setValues(Tree::hidden(item));
        sheet.head().setText(u"jwhID", Tree::id(item));
    });
    tree->select(u"ALL"_s);
    return tree;
}

// The lines have to be those of what the head says.
QString choiceIn(WorkSheet &sheet)
{
    FieldGroup &head = sheet.head();
    const QStringList place = static_cast<LookupField *>(head.field(u"huowname"))->row();
    if (const QString typed = head.text(u"huowname"); place.isEmpty())
        throw Refused(typed.isEmpty() ? u"货位名称不能为空,请重新选择!"_s
                                      : u"货位“%1”不存在或没有库存，请按 F4 从列表中选择"_s.arg(typed));
    head.setText(u"hw", place.at(2));
    return QStringList{ place.at(2), head.text(u"jwhID"), head.text(u"all_kucun") }.join(u'|');
}

void fillSheet(WorkSheet &sheet)
{
    const QString choice = choiceIn(sheet);
    sheet.call(u"SBP_PanDian_New_GetRecords"_s);
    sheet.head().setText(u"filledFor", choice);
    tell(&sheet, u"获取盘点数据完成!"_s, Sign::Info);
}

// People count in the order in which they have sorted the lines.
void numberLines(WorkSheet &sheet)
{
    if (choiceIn(sheet) != sheet.head().text(u"filledFor"))
        throw Refused(u"盘点范围已经改变，请重新生成盘点数据!"_s);
    QStringList rows;
    for (int row = 0; row < sheet.lines().count(); ++row)
        rows += sheet.lines().textAt(row, u"RowID");
    sheet.session().database().run(uR"(
        update temp_PanDian_New_Records t set dj_sn = o.line
        from unnest(cast(:rows as bigint[])) with ordinality o(id, line) where t.RowID = o.id)"_s,
        { { u"rows"_s, u'{' + rows.join(u',') + u'}' } });
}

// --- an open sheet ---

const KeptLayout headsLayout{ KeptLayout::Lists, u"Base_PanDian_New_hz"_s, u"提取新建盘点表"_s };

ChooserKind openSheets(Session &session)
{
    return { .title = u"提取录入盘点表"_s,
        .heads = rowsOf(session, u"select * from Base_PanDian_New_hz where is_zx = '否' order by djbh"_s),
        .headLayout = headsLayout,
        .nothing = u"选择盘点单号为空,请重新选择!"_s };
}

QWidget *shelvesOf(WorkSheet &sheet)
{
    auto *const list = new ShelfList(sheet);
    list->setObjectName(u"lst_jwh"_s);
    return list;
}

void showSheet(WorkSheet &sheet, const Values &countSheet)
{
    for (const QString &field :
        { u"djbh"_s, u"bm"_s, u"bgy"_s, u"huowname"_s, u"all_kucun"_s, u"jwhCode"_s, u"jwhName"_s })
        sheet.head().setText(field, countSheet.value(field).toString().trimmed());
    static_cast<ShelfList *>(sheet.findChild<QWidget *>(u"lst_jwh"_s))->show(countSheet);
}

void openToCount(WorkSheet &sheet)
{
    ChooserKind kind = openSheets(sheet.session());
    kind.name = u"TFrmPanDian_Input_tiqu"_s;
    kind.title = u"提取盘点准备表"_s;
    kind.fields = { { .name = u"pdmx_all"_s, .caption = u"提取此单全部明细"_s, .kind = FieldSpec::Check, .width = 4 } };
    kind.initial = { { u"pdmx_all"_s, u"否"_s } };
    const std::optional<Chosen> chosen = choose(&sheet, sheet.session(), kind);
    if (!chosen)
        return;
    try {
        sheet.save(); // what was counted before
    } catch (const Refused &refused) { // posted meanwhile, say
        if (!ask(&sheet, refused.text + u"\n还没有保存的盘点数量将被放弃，仍要打开另一张盘点表吗？"_s))
            throw Refused();
    }
    sheet.clear();
    sheet.call(u"SBP_PanDian_Input_GetRecords"_s,
        { { u"djbh"_s, chosen->head.value(u"djbh") }, { u"pdmx_all"_s, chosen->fields.value(u"pdmx_all") } });
    sheet.setEmptyText(u"这张盘点表已经全部盘点，要看明细请再打开一次，并选“提取此单全部明细”"_s);
    showSheet(sheet, chosen->head);
}

void saveCounts(WorkSheet &sheet)
{
    sheet.save();
    if (!sheet.lines().isEmpty()) // also without a new count: the earlier ones may be gone with the sheet
        sheet.session().database().run(u"select open_sheet(:djbh)"_s, sheet.known());
    tell(&sheet, sheet.kind().done, Sign::Info);
}

void openToPost(WorkSheet &sheet)
{
    ChooserKind kind = openSheets(sheet.session());
    kind.name = u"TFrmPanDian_Tally_tiqu"_s;
    const std::optional<Chosen> chosen = choose(&sheet, sheet.session(), kind);
    if (!chosen)
        return;
    sheet.clear();
    sheet.call(u"SBP_PanDian_Tally_GetRecords"_s, { { u"djbh"_s, chosen->head.value(u"djbh") } });
    sheet.setEmptyText(u"这张盘点表还没有录入实盘数量"_s);
    showSheet(sheet, chosen->head);
}

void deleteSheets(WorkSheet &sheet)
{
    ChooserKind kind = openSheets(sheet.session());
    kind.name = u"TFrmPanDian_Input_Delete"_s;
    kind.title = u"删除盘点准备表"_s;
    kind.confirm.clear();
    kind.removal = { .caption = u"删除盘点单(&Z)"_s,
        .question = u"确定要删除盘点表 %1 吗？"_s,
        .statements = { u"select open_sheet(:djbh, to_count => true)"_s, // refuses one that is posted or being posted
            u"delete from looks where djbh = :djbh"_s, u"delete from Base_PanDian_New_mx where djbh = :djbh"_s,
            u"delete from Base_PanDian_New_hz where djbh = :djbh"_s },
        .done = u"盘点表删除成功!"_s,
        .check = [&sheet](const Values &head) {
            mayForgetCounts(
                sheet, u"Base_PanDian_New_mx"_s, u"IsNo_PanDian"_s, head.value(u"djbh").toString().trimmed());
        } };
    choose(&sheet, sheet.session(), kind);
}

// --- counting ---

// Two may have the same line before them.
const QString countedByOthers = uR"(
    select o.shpshl, o.counted_by
    from (select djbh, dj_sn, shpshl, counted_at, counted_by from temp_PanDian_Input_Records
          where clientid <> :clientid and PanDian_Flag = '是' and IsNo_PanDian = '是'
          union all
          select djbh, dj_sn, shpshl, counted_at, counted_by from Base_PanDian_New_mx where IsNo_PanDian = '是') o
    join temp_PanDian_Input_Records m on m.RowGuid = :RowGuid
    where o.djbh = :djbh and o.dj_sn = :dj_sn
      and (o.counted_at > m.counted_at or o.counted_at = m.counted_at and o.counted_by not in ('', :me))
    order by o.counted_at desc limit 1)"_s;

// Nobody counts by emptying a cell.
void countNow(WorkSheet &sheet)
{
    Dataset &line = sheet.lines();
    Values values = line.values();
    values.set(u"me"_s, sheet.session().user().name);
    const QList<Rows> now = sheet.session().database().runTogether(
        { { u"select open_sheet(:djbh, to_count => true)"_s, values }, // or she would go on for nothing
            { countedByOthers, values }, batchNow(line, u"Base_PanDian_New_mx"_s) });
    const bool isCounted = !line.text(u"shpshl").isEmpty();
    mustBeRightBatch(line, now.at(2));
    replaceCount(sheet, now.at(1), isCounted);
    line.set({ { u"shpshl"_s, isCounted ? QVariant(line.number(u"shpshl")) : QVariant() },
        { u"IsNo_PanDian"_s, isCounted ? u"是"_s : u"否"_s }, { u"PanDian_Flag"_s, u"是"_s }, { u"counted_at"_s, 0 } });
}

// What the posting leaves alone can't be counted on this sheet any more.
void mayPost(WorkSheet &sheet)
{
    const Rows found = sheet.session().database().run(
        u"select count(*) as uncounted from Base_PanDian_New_mx where djbh = :djbh and IsNo_PanDian <> '是'"_s,
        sheet.known());
    QStringList left;
    if (const int uncounted = found.first().integer(u"uncounted"); uncounted > 0)
        left += u"还有 %1 行没有盘点"_s.arg(uncounted);
    if (const QString off = switchedOff(sheet, u"Base_PanDian_New_mx"_s, u"IsNo_PanDian"_s); !off.isEmpty())
        left += u"%1已停用"_s.arg(off);
    if (!left.isEmpty()
        && !ask(&sheet, left.join(u"，"_s) + u"，这些商品的库存不变。记账后这张盘点表不能再录入，确定要记账吗？"_s))
        throw Refused();
}

// How far one is, and what the differences come to.
QString progress(WorkSheet &sheet)
{
    const Dataset &lines = sheet.lines();
    const int isCounted = lines.column(u"IsNo_PanDian"), difference = lines.column(u"psje");
    int counted = 0;
    DecimalSum missing, surplus;
    for (const int row : lines.sourceRows()) {
        if (lines.sourceText(row, isCounted) != u"是")
            continue;
        ++counted;
        const double amount = lines.sourceValue(row, difference).toDouble();
        (amount > 0 ? missing : surplus).add(std::abs(amount));
    }
    if (maySeeCost(sheet.session()))
        sheet.grid().setFooterNote(
            u"盘亏金额 %1　盘盈金额 %2"_s.arg(asMoney(missing.value()), asMoney(surplus.value())));
    const qsizetype left = lines.sourceRows().size() - counted;
    return left == 0 ? u"已盘 %1 行"_s.arg(counted) : u"已盘 %1 行，还有 %2 行"_s.arg(counted).arg(left);
}

void takeBack(WorkSheet &sheet)
{
    Dataset &line = sheet.lines();
    line.settle(); // what is still being typed would count again
    if (line.isEmpty() || !line.isYes(u"IsNo_PanDian"))
        return;
    line.enter(u"shpshl", QString());
    line.post();
}

void markCounts(WorkSheet &sheet, const QColor &colour)
{
    for (const GridColumn &column : sheet.grid().columns())
        sheet.grid().changeColumn(column.field, [](GridColumn &column) {
            const bool isCount = column.field == u"shpshl";
            column.editable = isCount;
            if (isCount)
                column.colour = Qt::cyan, column.textColour = Qt::blue;
        });
    sheet.grid().rowColour = [&lines = sheet.lines(), colour](int row) {
        return lines.textAt(row, u"IsNo_PanDian") == u"是" || lines.textAt(row, u"PanDian_Flag") == u"是" ? colour
                                                                                                          : QColor();
    };
}

// What counting and posting have in common.
WorkSheetKind countSheet(const QString &table)
{
    return { .closing = WorkSheetKind::Closing::Keeps,
        .head = { { .name = u"djbh"_s, .caption = u"单据编号"_s, .width = 2, .readOnly = true },
            { .name = u"rq"_s, .caption = u"日期"_s, .kind = FieldSpec::Date, .width = 2 },
            { .name = u"huowname"_s, .caption = u"盘点货位"_s, .width = 2, .readOnly = true },
            { .name = u"bm"_s, .caption = u"部门"_s, .kind = FieldSpec::Choice, .width = 2, .listedOnly = true },
            { .name = u"bgy"_s, .caption = u"保管员"_s, .kind = FieldSpec::Choice, .width = 2, .listedOnly = true },
            { .name = u"all_kucun"_s,
                .caption = u"全部库存数量"_s,
                .kind = FieldSpec::Check,
                .width = 2,
                .readOnly = true },
            hidden(u"jwhCode"_s), hidden(u"jwhName"_s) },
        .initial = { { u"djbh"_s, u"CPA草"_s }, { u"all_kucun"_s, u"是"_s } },
        .today = { u"rq"_s },
        .choices = { { u"bm"_s, { u"select bm from bmdoc where beactive = '是' order by bm"_s } },
            { u"bgy"_s,
                { u"select ZhyName from s_info_zhiyuan where beactive = '是' and isno_bgy = '是' order by ZhyName"_s } } },
        .table = table,
        .rows = u"select t.*, g.sptm from %1 t left join spkfk g on g.spid = t.spid"_s.arg(table),
        .order = u"t.djbh, t.dj_sn"_s,
        .layout = { KeptLayout::Lists, u"Base_PanDian_Input_mx"_s, u"录入盘点表"_s },
        .finders = { { .caption = u"助记码\\条码查找商品(&F)"_s, .thenTypes = true },
            { .caption = u"按商品编号左匹配(&B)"_s, .begins = { u"spbh"_s }, .thenTypes = true } },
        .state = progress,
        .side = shelvesOf };
}

} // namespace

WorkSheetKind newCount(Session &session, const QString &reportCode)
{
    const User &user = session.user();
    const QString way = session.setting(u"盘点控制"_s, u"盘点方式选择"_s);
    return { .name = u"TFrmPanDian_New"_s,
        .title = u"新建盘点表"_s,
        .owner = WorkSheetKind::Owner::Sheet,
        .note = u"1步>选择盘点货位　2步>选择库存数量　3步>选择左边的%1"_s.arg(way == u"商品分类" ? way : u"架位号"_s),
        .head = { { .name = u"huowname"_s,
                      .caption = u"盘点货位"_s,
                      .kind = FieldSpec::Lookup,
                      .width = 2,
                      .required = true },
            { .name = u"all_kucun"_s, .caption = u"全部库存数量"_s, .kind = FieldSpec::Check, .width = 2 },
            { .name = u"rq"_s, .caption = u"日期"_s, .width = 2, .readOnly = true },
            { .name = u"djbh"_s, .caption = u"单据编号"_s, .width = 2, .readOnly = true },
            { .name = u"bm"_s, .caption = u"部门"_s, .width = 2, .readOnly = true },
            { .name = u"bgy"_s, .caption = u"记账人"_s, .width = 2, .readOnly = true }, hidden(u"hw"_s),
            hidden(u"InfoSelectWay"_s), hidden(u"jwhID"_s), hidden(u"jwhCode"_s), hidden(u"jwhName"_s),
            hidden(u"filledFor"_s) },
        .initial = { { u"all_kucun"_s, u"是"_s }, { u"djbh"_s, u"CPD草"_s }, { u"bm"_s, user.department },
            { u"bgy"_s, user.name }, { u"InfoSelectWay"_s, way } },
        .today = { u"rq"_s },
        .choices = { { u"huowname"_s,
            { uR"(select huowname, hwbh, hw, zjm from huoweizl where beactive = '是' and hw in (select hw from hwsp)
                  order by huowname)"_s,
                { u"货位名称"_s, u"货位编号"_s } } } },
        .needed = { { u"huowname"_s, u"货位不能为空"_s } },
        .notMissed = { u"huowname"_s, u"all_kucun"_s },
        .table = u"temp_PanDian_New_Records"_s,
        .key = { u"GuidLock"_s },
        .order = u"t.spmch, t.pihao"_s,
        .layout = { KeptLayout::Lists, u"PanDian_New_Detail"_s, u"盘点新建明细表"_s },
        .isReadOnly = true,
        .posts = u"SBP_PanDian_New_SaveRecords"_s,
        .none = u"记录数为零,不能保存盘点表!"_s,
        .exitTitle = u"单据退出"_s,
        .reportCode = reportCode,
        .printed = printed,
        .onNew = [](WorkSheet &sheet) { sheet.head().setText(u"huowname", {}); },
        .beforePost = numberLines,
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"4步>>生成盘点数据"_s,
                         .work = [&sheet] { fillSheet(sheet); },
                         .shortcut = QKeySequence(u"Ctrl+G"_s) },
                { .caption = u"5步>>保存盘点数据(S)"_s, .name = u"post"_s, .isMain = true },
                { .caption = u"打印预览(&V)"_s, .name = u"preview"_s, .startsGroup = true },
                { .caption = u"打印设计(&P)"_s, .name = u"design"_s },
                { .caption = u"网格宽度设置(W)"_s, .name = u"layout"_s, .startsGroup = true },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s } };
        },
        .side = whatToCount,
        .onOpened = [](WorkSheet &sheet) { // what nobody has saved
            sheet.session().database().run(u"delete from temp_PanDian_New_Records "
                                           "where LastModifyDateTime < localtimestamp - interval '12 hours'"_s);
        } };
}

WorkSheetKind countEntry(Session &, const QString &)
{
    WorkSheetKind kind = countSheet(u"temp_PanDian_Input_Records"_s);
    kind.name = u"TFrmPanDian_Input"_s;
    kind.title = u"录入盘点表"_s;
    kind.closing = WorkSheetKind::Closing::Saves;
    kind.typed = { u"shpshl"_s };
    kind.storesTyped = true;
    kind.clearQuestion = u"确定要清空临时表数据吗？"_s;
    kind.saves = u"SBP_PanDian_Input_Save_pdb"_s;
    kind.savesTyped = true;
    kind.done = u"盘点表保存成功!"_s;
    kind.onTyped = [](WorkSheet &sheet, const QString &) { countNow(sheet); };
    kind.afterSave = [](WorkSheet &sheet) {
        if (!sheet.lines().isEmpty())
            backUpAside(sheet.session().today(), sheet.head().text(u"djbh"), u"mast"_s, sheet.lines());
    };
    kind.commands = [](WorkSheet &sheet) -> QList<Command> {
        return { { .caption = u"打开新盘点表(&O)"_s, .work = [&sheet] { openToCount(sheet); } },
            { .caption = u"保存盘点数据(S)"_s, .work = [&sheet] { saveCounts(sheet); }, .isMain = true },
            { .caption = u"删除盘点表(&D)"_s, .work = [&sheet] { deleteSheets(sheet); } },
            { .caption = u"取消盘点标记(&V)"_s, .work = [&sheet] { takeBack(sheet); }, .startsGroup = true },
            { .caption = u"清空临时表(&P)"_s, .name = u"clear"_s },
            { .caption = u"网格宽度设置(W)"_s, .name = u"layout"_s, .startsGroup = true },
            { .caption = u"退出(&Q)"_s, .name = u"close"_s } };
    };
    kind.onOpened = [](WorkSheet &sheet) { markCounts(sheet, QColor(245, 222, 179)); };
    return kind;
}

WorkSheetKind countPosting(Session &, const QString &reportCode)
{
    WorkSheetKind kind = countSheet(u"temp_PanDian_Tally_Records"_s);
    kind.name = u"TFrmPanDian_Tally"_s;
    kind.title = u"记账盘点表"_s;
    kind.isReadOnly = true;
    kind.posts = u"SBP_PanDian_Tally_pdb"_s;
    kind.exitTitle = u"单据记账退出"_s;
    kind.reportCode = reportCode;
    kind.printed = printed;
    kind.onNew = [initial = kind.initial](WorkSheet &sheet) { showSheet(sheet, initial); };
    kind.beforePost = [](WorkSheet &sheet) {
        mayPost(sheet);
        postPortions(sheet, [&] { return sheet.callOnly(u"post_count_portion"_s).value(u"waiting").toInt(); });
    };
    kind.commands = [](WorkSheet &sheet) -> QList<Command> {
        return { { .caption = u"打开完成盘点表(&O)"_s, .work = [&sheet] { openToPost(sheet); } },
            { .caption = u"盘点记账(S)"_s, .name = u"post"_s, .isMain = true },
            { .caption = u"打印预览(&V)"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设计(&P)"_s, .name = u"design"_s },
            { .caption = u"网格宽度设置(W)"_s, .name = u"layout"_s, .startsGroup = true },
            { .caption = u"退出(&Q)"_s, .name = u"close"_s } };
    };
    kind.onOpened = [](WorkSheet &sheet) { markCounts(sheet, Qt::red); };
    return kind;
}

Query batchNow(const Dataset &line, const QString &table)
{
    return { u"select batch_number(GuidPiCi, pihao) from %1 where djbh = :djbh and dj_sn = :dj_sn"_s.arg(table),
        line.values() };
}

void mustBeRightBatch(Dataset &line, const Rows &found)
{
    if (found.isEmpty())
        throw Refused(u"盘点表已被删除"_s);
    const QString batch = line.text(u"pihao"), right = found.value(0, 0).toString();
    line.set(u"pihao", right);
    if (batch != right && !line.text(u"shpshl").isEmpty()) // what was looked for isn't there
        throw Refused(u"批号“%1”已更正为“%2”，请核对后再输入实盘数量"_s.arg(batch, right));
}

void replaceCount(WorkSheet &sheet, const Rows &others, bool isCounted)
{
    Dataset &line = sheet.lines();
    const Rows::Row before = others.first();
    if (!others.isEmpty() && !(isCounted && before.number(u"shpshl") == line.number(u"shpshl"))) {
        const QString was = before.text(u"shpshl"), now = isCounted ? line.text(u"shpshl") : u"未盘点"_s,
                      by = before.text(u"counted_by").isEmpty() ? u"别人"_s : before.text(u"counted_by");
        if (!ask(&sheet, u"%1 已由%2录入 %3，确定要改为 %4 吗？"_s.arg(line.text(u"spmch"), by, was, now)))
            throw Refused();
        sheet.session().log(sheet.kind().title,
            u"%1 %2 %3 批号“%4” %5录入 %6，改为 %7"_s.arg(
                line.text(u"djbh"), line.text(u"spbh"), line.text(u"spmch"), line.text(u"pihao"), by, was, now));
    }
    line.set(u"counted_by", isCounted ? sheet.session().user().name : QString());
}

void mayForgetCounts(WorkSheet &sheet, const QString &table, const QString &column, const QString &number)
{
    const QString counts = u"select string_agg(distinct counted_by, '、') as names, count(*) as lines from %1 "
                           "where djbh = :number and %2 = '是' and counted_by not in ('', :me)"_s;
    const Rows found = sheet.session().database().run(
        counts.arg(table, column), { { u"number"_s, number }, { u"me"_s, sheet.session().user().name } });
    const Rows::Row others = found.first();
    if (others.integer(u"lines") == 0)
        return;
    const QString lost = u"盘点表 %1 有%2已录入的 %3 行"_s.arg(number, others.text(u"names"), others.text(u"lines"));
    if (!ask(&sheet, lost + u"，删除后要重新盘点。仍要删除吗？"_s, { .sign = Sign::Warning }))
        throw Refused();
    sheet.session().log(sheet.kind().title, u"同意删除: "_s + lost);
}

void postPortions(WorkSheet &sheet, const std::function<int()> &next)
{
    Progress progress(&sheet, u"正在记账，请稍候..."_s);
    for (int all = 0, waiting = 1; waiting > 0; progress.step(all - waiting, all)) {
        waiting = next();
        all = qMax(all, waiting);
    }
}

QString switchedOff(WorkSheet &sheet, const QString &table, const QString &column)
{
    const QString off = u"select string_agg(distinct spmch, '、') as names from %1 m where djbh = :djbh and %2 = '是' "
                        "and not exists (select from usable_goods u where u.spid = m.spid)"_s;
    return sheet.session().database().run(off.arg(table, column), sheet.known()).first().text(u"names");
}
