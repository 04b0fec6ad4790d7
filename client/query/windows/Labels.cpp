#include "client/query/windows/Labels.h"

#include "client/definitions/LineDates.h"
#include "client/definitions/LookUp.h"
#include "client/shell/GridRows.h"
#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Files.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/RowPicker.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

constexpr int mostOfOne = 500; // more is a code that was scanned into the quantity

// Labels show the prices of today, whenever their goods were gathered.
const QString onLabels
    = u"t.recnum, t.spid, g.spbh, g.sptm, g.spmch, g.shpgg, g.dw, g.shengccj, g.shpchd, g.lshj, g.huiytj, t.shl, "
      "%1 as rq, t.pihao, t.sxrq from biaoqian_spkfk t join spkfk g on g.spid = t.spid"_s;

const ReportFolder forms{ u"print_report/Other_Report"_s, u"BiaoQian_"_s };

void add(WorkSheet &sheet, const Dataset &found)
{
    const Rows there
        = sheet.session().database().run(u"select from biaoqian_spkfk where spid = :spid"_s, found.values());
    if (!there.isEmpty())
        throw Refused(found.text(u"spmch") + u":已经在打印表里了!"_s);
    sheet.lines().append();
    sheet.lines().copyRow(found);
    sheet.lines().post();
}

// A double click takes one after the other, Enter takes one and is done.
void findGoods(WorkSheet &sheet, const QString &typed)
{
    Session &session = sheet.session();
    Dataset found(session.database());
    const auto [scheme, rows] = lookUp(session, { .hook = u"LS_BiaoQian"_s, .typed = typed + u'%' });
    found.open(rows);
    if (found.isEmpty())
        throw Refused(u"没有记录可以选择！"_s);
    const KeptLayout layout{ KeptLayout::OwnColumns, u"BiaoQian_Print"_s };
    RowPicker picker(&sheet, found,
        { .title = u"价签商品选择"_s,
            .columns = layoutColumns(session, layout, &found),
            .typed = typed,
            .check = [&] { add(sheet, found); },
            .storeLayout = [&](const QList<GridColumn> &) { storeLayout(picker.grid(), session, layout); } });
    picker.grid().setFooterNote(scheme.noteOfRest(rows.count()));
    picker.grid().onDoubleClick = [&](const QString &) {
        add(sheet, found);
        return true;
    };
    picker.pick();
}

// All or nothing: the list of the shop stays when there is nothing to take its place.
void import(WorkSheet &sheet)
{
    sheet.settle();
    sheet.reload(); // others add to it, too
    const int there = sheet.lines().count();
    if (there == 0)
        tell(&sheet, u"开始导入商品!"_s, Sign::Info);
    else if (!ask(&sheet, u"开始导入商品!\n打印表是大家共用的，里面的 %1 个商品将被替换，确定吗？"_s.arg(there)))
        return;
    Database &database = sheet.session().database();
    try {
        database.transaction([&] {
            sheet.clear();
            database.run(uR"(
                insert into biaoqian_spkfk (spid, spmch, shl, rq, pihao, sxrq)
                select spid, spmch, shl, rq, pihao, sxrq from base_biaoqian_import(:jwh, :wjy))"_s,
                sheet.known());
        });
    } catch (const Refused &refused) {
        throw Refused(refused.text + u"\n标签商品导入出错"_s);
    }
    sheet.reload();
    tell(&sheet, u"所有商品导入完成!"_s, Sign::Info);
}

// As many of each as its quantity says.
RowSource labels(const RowSource &goods)
{
    QList<int> places;
    const int quantity = goods.column(u"shl");
    for (int row = 0; row < goods.count(); ++row)
        places.resize(places.size() + qRound(goods.value(row, quantity).toDouble()), row);
    RowSource labels = goods;
    labels.count = [places] { return int(places.size()); };
    labels.value = [places, goods](int label, int column) { return goods.value(places.at(label), column); };
    return labels;
}

// The first form is the one for the list of goods.
void provideForm(Database &database)
{
    const QString folder = dataFolder() + u'/' + forms.folder;
    if (!QDir(folder).entryList({ forms.beginning + u"*.frf"_s }).isEmpty())
        return;
    const Rows form
        = database.run(u"select ReportID from S_Report where ReportCode = 'spkfk' and ReportName = '货架价签'"_s);
    QDir().mkpath(folder);
    if (!form.isEmpty())
        saveFile(
            folder + u'/' + forms.beginning + u"货架价签.frf"_s, reportText(database, form.first().text(u"ReportID")));
}

Report report(WorkSheet &sheet)
{
    sheet.settle();
    sheet.reload();
    provideForm(sheet.session().database());
    Report report(sheet.session(), forms);
    report.data.setRows(u"mx"_s, labels(rowsOf(sheet.grid())), u"商品价签"_s);
    return report;
}

void saveAndPrint(WorkSheet &sheet)
{
    sheet.settle();
    if (!ask(&sheet, u"请确定是/否存盘并打印标签！"_s, { .yesIsDefault = true }))
        return;
    sheet.session().database().run(uR"(
        insert into biaoqian_spkfk_mxls (recnum, spid, spbh, sptm, spmch, shpgg, dw, shengccj, shpchd, lshj, huiytj, shl, rq, pihao, sxrq)
        select %1 order by t.recnum)"_s.arg(
        onLabels.arg(u"coalesce(nullif(t.rq, ''), to_char(current_date, 'yyyy-mm-dd'))"_s)));
    tell(&sheet, u"保存完毕，开始打印！"_s, Sign::Info);
    report(sheet).preview(&sheet);
}

void markPrinted(WorkSheet &sheet)
{
    sheet.session().database().run(
        u"update spkfk set labelprint = '已打印' where spid in (select spid from biaoqian_spkfk) and labelprint <> '已打印'"_s);
    tell(&sheet, u"已经表示已打印"_s, Sign::Info);
}

GridColumn toFill(const QString &field, const QString &title, int width)
{
    return { .field = field, .title = title, .width = width, .editable = true, .colour = QColor(255, 255, 0) };
}

} // namespace

WorkSheetKind priceLabels(Session &)
{
    return { .name = u"TBiaoQianPrint"_s,
        .title = u"商品价签"_s,
        .owner = WorkSheetKind::Owner::Shop,
        .note = u"注意：不能同时填写架位号和物价员"_s,
        .head = { { .name = u"jwh"_s, .caption = u"填写架位号："_s, .kind = FieldSpec::Lookup, .width = 3 },
            { .name = u"wjy"_s, .caption = u"填写物价员："_s, .kind = FieldSpec::Lookup, .width = 3 } },
        .choices = { { u"jwh"_s,
                         { u"select jwhCode, jwhName, zjm from Base_Info_jwh where beactive = '是' order by jwhCode"_s,
                             { u"架位号编号"_s, u"架位号名称"_s } } },
            { u"wjy"_s,
                { u"select distinct wjy from spkfk where beactive = '是' and wjy <> '' order by wjy"_s,
                    { u"物价员"_s } } } },
        .notMissed = { u"jwh"_s, u"wjy"_s },
        .table = u"biaoqian_spkfk"_s,
        .key = {},
        .rows = u"select "_s + onLabels.arg(u"t.rq"_s),
        .order = u"t.recnum"_s,
        .layout = { KeptLayout::OwnColumns, u"BiaoQian_mxls"_s },
        .columns = { { u"spbh"_s, u"商品编号"_s, 84 }, { u"sptm"_s, u"条码"_s, 120 },
            { u"spmch"_s, u"商品名称"_s, 170 }, { u"shpgg"_s, u"规格"_s, 100 }, { u"dw"_s, u"单位"_s, 44 },
            { u"shpchd"_s, u"产地"_s, 80 }, { u"lshj"_s, u"零售价"_s, 76, u"0.00##"_s },
            { u"huiytj"_s, u"会员价"_s, 76, u"0.00"_s }, toFill(u"shl"_s, u"数量"_s, 56),
            toFill(u"rq"_s, u"日期"_s, 92), toFill(u"pihao"_s, u"批号"_s, 90), toFill(u"sxrq"_s, u"有效期至"_s, 92) },
        .typed = { u"shl"_s },
        .remove = u"删除商品"_s,
        .clearQuestion = u"确定要清空打印表里的所有商品吗？"_s,
        .cleared = u"清空完成!"_s,
        .finders = { { .caption = u"编号\\名称\\助记码查找(&S)"_s, .work = findGoods } },
        .reportFolder = forms,
        .onTyped =
            [](WorkSheet &sheet, const QString &column) {
                const QString typed = sheet.lines().text(column);
                if (column == u"sxrq" && !typed.isEmpty())
                    sheet.lines().set(column, lineDate(typed, DateForm::Month).text);
            },
        .beforeLine =
            [](WorkSheet &sheet) {
                if (const double wanted = sheet.lines().number(u"shl"); wanted < 0 || wanted > mostOfOne)
                    throw Refused(u"标签数量应在 0 到 %1 之间，请重新填写！"_s.arg(mostOfOne));
            },
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"保存打印价签(&W)"_s, .work = [&sheet] { saveAndPrint(sheet); }, .isMain = true },
                { .caption = u"按条件导入商品资料(&I)"_s, .work = [&sheet] { import(sheet); } },
                { .caption = u"标明已打印过(&M)"_s, .work = [&sheet] { markPrinted(sheet); } },
                { .caption = u"打印(&P)"_s, .work = [&sheet] { report(sheet).preview(&sheet); }, .startsGroup = true },
                { .caption = u"打印设置"_s, .work = [&sheet] { report(sheet).design(&sheet); } },
                { .caption = u"清空商品"_s, .name = u"clear"_s, .startsGroup = true },
                { .caption = u"设置网格宽度"_s, .name = u"layout"_s },
                { .caption = u"关闭(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .lineCommands
        = [](WorkSheet &) -> QList<Command> { return { { .caption = u"数据导出"_s, .name = u"export"_s } }; } };
}
