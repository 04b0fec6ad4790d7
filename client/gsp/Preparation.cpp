/*
 * Builds the two sheets on which due maintenance is worked through: lines are generated, findings
 * typed in, and the whole posted as a record. preparation() describes what both share and
 * commandsOf() gives their buttons; the two functions at the end add the head table, titles, and
 * the generating and posting functions. The generated lines come from the database, so the sheet
 * is reloaded after each generation. Before posting, mayPost() looks for lines without a finding.
 */
#include "client/gsp/Preparation.h"

#include "client/gsp/Generation.h"
#include "client/gsp/Lines.h"
#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

// What was found already is lost with the sheet.
void plan(WorkSheet &sheet, const GenerationKind &kind)
{
    // Open input is settled and the sheet read anew first, so that the question below depends on
    // the lines that are stored now. An empty sheet has nothing to lose and isn't asked about.
    sheet.settle();
    sheet.reload();
    if (!sheet.lines().isEmpty()
        && !ask(&sheet, u"养护表还没有记账，重新生成将替换已经录入的养护结果，确定要继续吗？"_s,
            { .buttons = Question::OkCancel }))
        return;
    if (!generate(&sheet, sheet.session(), kind))
        return;
    // The function has written the lines in the database, so the sheet doesn't know them yet. The
    // cursor then goes to the first thing to fill in, the finding.
    sheet.reload();
    sheet.grid().setFocus();
    sheet.grid().setCurrentField(u"ZhiLiangZhuangKuang"_s);
}

void clearSheet(WorkSheet &sheet, const QString &question)
{
    sheet.settle();
    // Refused only if there are neither lines nor a code. A head that was left without lines can
    // still be cleared.
    if (sheet.lines().isEmpty() && sheet.head().text(u"FangAnCode").isEmpty())
        throw Refused(u"没有需要清空的养护表"_s);
    if (!ask(&sheet, question + sheet.head().text(u"FangAnCode") + u"吗？"_s, { .buttons = Question::OkCancel }))
        return;
    sheet.renew();
    tell(&sheet, u"养护表删除成功,请重新生成!"_s, Sign::Info);
}

void editCurrent(WorkSheet &sheet, MasterTable &table)
{
    sheet.settle();
    // Reads the sheet again only if the dialog has stored something; leaving it keeps the sheet as
    // it is.
    if (editLine(&sheet, sheet.session(), table, sheet.lines()))
        sheet.reload();
}

// Whoever posts says that all of it was looked after.
void mayPost(WorkSheet &sheet)
{
    // Collects the rows without a finding and asks once for all of them. With rows 1 and 3 open,
    // the question says 2, and a no puts the cursor on row 1.
    const QString finding = u"ZhiLiangZhuangKuang"_s;
    Dataset &lines = sheet.lines();
    QList<int> open;
    for (int row = 0; row < lines.count(); ++row)
        if (lines.textAt(row, finding).isEmpty())
            open += row;
    if (open.isEmpty()
        || ask(&sheet, u"还有 %1 行没有填写质量状况，记账后也算已经养护，确定要记账吗？"_s.arg(open.size())))
        return;
    lines.moveTo(open.first());
    sheet.grid().setFocus();
    sheet.grid().setCurrentField(finding);
    // Thrown without a text: it stops the posting, and the user, who has just said no, needs no
    // further message.
    throw Refused();
}

// What both sheets have in common. The callers must still set name, title, head table, posting
// function and commands. The field djbh has no width but is needed: a number in it shows on
// opening that the sheet was posted. The input CheckDate is filled from the head field rq.
WorkSheetKind preparation(Session &session, const QString &name)
{
    // Refuses a table that isn't fully registered before a sheet is built. The double-click
    // handler shares the object and keeps it alive.
    const LineTable table = lineTable(session, name);
    return { .opensEmpty = false,
        .head = { { .name = u"FangAnCode"_s, .caption = u"方案编号："_s, .width = 3 },
            { .name = u"FangAnName"_s, .caption = u"方案名称："_s, .width = 5 },
            { .name = u"rq"_s, .caption = u"检查日期："_s, .width = 4, .readOnly = true },
            { .name = u"huowname"_s, .caption = u"养护仓库："_s, .width = 3, .readOnly = true },
            { .name = u"yhy"_s, .caption = u"养护员："_s, .width = 5, .readOnly = true },
            { .name = u"djbh"_s, .width = 0 } },
        .inputs = { { u"CheckDate"_s, u"rq"_s } },
        .table = name,
        .rows = u"select t.*, g.sptm from %1 t left join spkfk g on g.spid = t.spid"_s.arg(name),
        .order = u"t.RowID"_s,
        .layout = { KeptLayout::Lists, name },
        .typed = { u"ZhiLiangZhuangKuang"_s, u"YangHuCuoShi"_s },
        .finders = { { .caption = u"输入助记码/编号查找(&F) "_s, .thenTypes = true } },
        .exitTitle = u"单据记账退出"_s,
        .reportCode = name,
        .reportType = u"基础信息"_s,
        .printed = { u"FangAnCode#方案编号"_s, u"FangAnName#方案名称"_s, u"huowname#货位名称"_s, u"djbh#单据编号"_s,
            u"CheckDate#检查日期"_s, u"yhy#养护员员"_s, u"rq#日期"_s },
        .beforePost = mayPost,
        .onOpened = [&session, table](WorkSheet &sheet) {
            // Only the offering matters here; the returned list of columns isn't needed.
            offerValues(sheet.grid(), session);
            sheet.grid().onDoubleClick = [&sheet, table](const QString &) {
                editCurrent(sheet, *table);
                return true;
            };
            if (!sheet.head().text(u"djbh").isEmpty()) // posted before it was closed
                sheet.renew();
        } };
}

// Returns a function that the sheet calls later, so everything is captured by value, the table as
// a shared pointer. Entries with `work` act through this file; those with only a `name` stand for
// the sheet's own commands.
std::function<QList<Command>(WorkSheet &)> commandsOf(
    Session &session, const QString &name, const QString &planning, const GenerationKind &kind, const QString &clearing)
{
    return [=, table = lineTable(session, name)](WorkSheet &sheet) -> QList<Command> {
        return { { .caption = planning, .work = [&sheet, kind] { plan(sheet, kind); } },
            { .caption = u"单据记账(&T)"_s, .name = u"post"_s, .isMain = true },
            { .caption = u"单据保存(&S)"_s,
                .work =
                    [&sheet] {
                        sheet.save();
                        tell(&sheet, u"保存成功!"_s, Sign::Info);
                    } },
            { .caption = u"编辑(&E)"_s, .work = [&sheet, table] { editCurrent(sheet, *table); } },
            { .caption = u"刷新(&R)"_s, .name = u"refresh"_s },
            { .caption = u"清空数据(&D)"_s, .work = [&sheet, clearing] { clearSheet(sheet, clearing); } },
            { .caption = u"打印预览(&V)"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设计(&P)"_s, .name = u"design"_s },
            { .caption = u"网格宽度设置(&W)"_s, .name = u"layout"_s },
            { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
    };
}

} // namespace

// The functions belong in pairs: what GSP_zhongdianyanghu_mxls generates is posted by
// GSP_zhongdianyanghu_mxls_Tally. `name` must be the same table in preparation(), commandsOf() and
// the generation kind, or lines would be made in one table and shown from another.
QWidget *keyGoodsPreparation(Session &session, const QString &name)
{
    WorkSheetKind kind = preparation(session, name);
    kind.name = u"TFrmGSP_zhongdianyanghu_ZhunBei"_s;
    kind.title = u"库存药品重点养护记录"_s;
    kind.headTable = u"temp_GSP_zhdyh_hz"_s;
    kind.layout.title = u"准备库存药品重点养护"_s;
    kind.posts = u"GSP_zhongdianyanghu_mxls_Tally"_s;
    kind.commands = commandsOf(
        session, name, u"商品重点养护检查计划(&A)"_s, keyGoodsMaintenance(name), u"确定要删除有问题重点养护表:"_s);
    return new WorkSheet(session, kind);
}

// Built like the sheet above, with its own head table, its own pair of functions and
// stockMaintenance() as the kind.
QWidget *stockPreparation(Session &session, const QString &name)
{
    WorkSheetKind kind = preparation(session, name);
    kind.name = u"TFrmGSP_KuCunYangHu_ZhunBei"_s;
    kind.title = u"库存药品质量养护记录"_s;
    kind.headTable = u"temp_GSP_kcyh_hz"_s;
    kind.layout.title = u"准备库存药品质量养护"_s;
    kind.posts = u"GSP_kucunyanghu_mxls_Tally"_s;
    kind.commands = commandsOf(
        session, name, u"库存商品养护检查计划(&A)"_s, stockMaintenance(name), u"确定要删除有问题养护表:"_s);
    return new WorkSheet(session, kind);
}
