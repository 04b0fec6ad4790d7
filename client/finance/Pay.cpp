/*
 * Describes the monthly pay of staff to the shared list and sheet windows: a master list filled
 * from staff records, and the sheet of one month in two views. No pay is calculated here; the
 * functions ask their questions and then hand over to server procedures through the sheet. A
 * month's sheet comes in by generate or extract, is worked on in the temp_ tables that paySheet
 * names, may be summed, and is then saved. Both views use the same head and line tables, so a
 * change to those reaches both.
 */
#include "client/finance/Pay.h"

#include "client/basedata/MasterList.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "client/shell/text/Month.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Message.h"

#include <QApplication>

using namespace Qt::StringLiterals;

// --- what is paid every month ---

static void takeFromStaff(Session &session, Dataset &row)
{
    // Only active staff without a row in DAT_ZhiYuan_Pay are offered, so nobody gets a second one
    // this way. Both refusals come before `row` is touched: with a message when nobody is left,
    // without one when the picker is cancelled.
    Dataset staff(session.database());
    staff.open(u"select * from S_Info_ZhiYuan s where beactive = '是' "
               "and not exists (select from DAT_ZhiYuan_Pay p where p.ZhyID = s.ZhyID) order by ZhyName"_s);
    if (staff.isEmpty())
        throw Refused(u"所有职员都已经提取"_s);
    if (!pickRecord(QApplication::activeWindow(), session, staff, u"S_Info_ZhiYuan"_s, u"职员信息管理"_s))
        throw Refused();
    row.copyRow(staff, { u"FlfaID"_s, u"Remark"_s, u"CreateDateTime"_s, u"CreateUser"_s });
}

// The handler for new rows keeps a reference to `session`, which must outlive the returned kind.
MasterListKind payMaster(Session &session)
{
    return { .codes = MasterListKind::Codes::Shared, // that of her record; who has left may have had the same
        .deletion = MasterListKind::Deletion::Remove,
        .adds = u"提取员工资料(&A)"_s,
        .entersSeveral = false,
        .onNewRow = [&session](Dataset &row) { takeFromStaff(session, row); } };
}

// --- the sheet of a month ---

namespace {

// generate() builds its dialog from this list too, so a field added here also appears there and
// goes along to SPZhiYuan_PaySheetCreate.
const QList<FieldSpec> head{ { .name = u"PaySheetMonth"_s, .caption = u"工资表月份"_s, .width = 3, .readOnly = true },
    { .name = u"PaySheetName"_s, .caption = u"工资表名称"_s, .width = 5 },
    { .name = u"djbh"_s, .caption = u"单据编号"_s, .width = 4, .readOnly = true },
    { .name = u"StartDate"_s, .caption = u"工资计算开始日期"_s, .kind = FieldSpec::Date, .width = 3 },
    { .name = u"EndDate"_s, .caption = u"工资计算结束日期"_s, .kind = FieldSpec::Date, .width = 5 },
    { .name = u"Remark"_s, .caption = u"备注"_s, .width = 4 } };

bool isSure(WorkSheet &sheet, const QString &question)
{
    return ask(&sheet, question, { .buttons = Question::OkCancel });
}

void generate(WorkSheet &sheet)
{
    Dialog dialog(&sheet, u"生成当月工资表"_s);
    QList<FieldSpec> specs = head;
    specs.removeIf([](const FieldSpec &field) { return field.name == u"djbh"; });
    for (FieldSpec &field : specs) {
        field.width = 1;
        // The month is read-only in the sheet's head but has to be typed here, since the name and
        // both dates follow from it.
        field.readOnly = false;
    }
    auto *const form = new FieldForm(specs, FieldForm::Dialog);
    FieldGroup &fields = form->fields();
    // For 2024-02 the name becomes 2024-02月工资表, and 2024-02-01 is what firstOfMonth and
    // lastOfMonth get to work out the dates.
    const auto nameAfter = [&fields](const QString &month) {
        fields.setValues({ { u"PaySheetMonth"_s, month }, { u"PaySheetName"_s, month + u"月工资表"_s },
            { u"StartDate"_s, firstOfMonth(month + u"-01"_s) }, { u"EndDate"_s, lastOfMonth(month + u"-01"_s) } });
    };
    nameAfter(sheet.session().today().left(7));
    // A changed month overwrites a name and dates typed earlier. An impossible one such as 2024-13
    // leaves them as they are.
    fields.onLeave = [nameAfter](const Field &field, bool hasChanged) {
        if (hasChanged && field.name() == u"PaySheetMonth" && QDate::fromString(field.text(), u"yyyy-MM"_s).isValid())
            nameAfter(field.text());
    };
    dialog.content()->addWidget(form);
    dialog.addConfirm(u"确 定(&Z)"_s, [&] {
        // Must come before the query and the call, which both read fields.values().
        fields.collect();
        // A month may have several saved sheets; the question names the one with the lowest djbh.
        const Rows saved = sheet.session().database().run(
            u"select djbh from DAT_ZhiYuan_PaySheetMaster where PaySheetMonth = :PaySheetMonth order by djbh limit 1"_s,
            fields.values());
        if (!saved.isEmpty()
            && !ask(&dialog,
                u"%1 的工资表 %2 已经保存，要修改请用“提取工资表”。\n确定还要再生成一张吗？"_s.arg(
                    fields.text(u"PaySheetMonth"), saved.first().text(u"djbh")),
                { .sign = Sign::Warning }))
            throw Refused();
        // Lines that are saved or unchanged are replaced without a question.
        if (!sheet.lines().isEmpty() && sheet.hasChanged()
            && !ask(&dialog, u"当前工资表还没有保存，重新生成将替换它，确定要继续吗？"_s))
            throw Refused();
        sheet.call(u"SPZhiYuan_PaySheetCreate"_s, fields.values());
        // What was just generated is not saved yet. Marked as changed, it makes the next
        // generate() ask before replacing it.
        sheet.markChanged();
    });
    dialog.addCancel(u"取 消(&X)"_s);
    dialog.keepTyped(fields);
    dialog.resize(720, dialog.sizeHint().height());
    fields.focusFirst();
    dialog.exec();
}

void extract(WorkSheet &sheet)
{
    Session &session = sheet.session();
    Dataset saved(session.database());
    saved.open(u"select * from DAT_ZhiYuan_PaySheetMaster order by PaySheetMonth desc, djbh desc"_s);
    if (saved.isEmpty())
        throw Refused(u"还没有保存的工资表"_s);
    // The question about dropping the current sheet comes only after a record was picked, so
    // cancelling the picker asks nothing more.
    if (!pickRecord(&sheet, session, saved, u"DAT_ZhiYuan_PaySheetMaster"_s, u"员工工资表主表"_s) || !sheet.mayDrop())
        return;
    sheet.call(u"SPZhiYuan_PaySheetEdit"_s, { { u"djbh"_s, saved.text(u"djbh") } });
}

void addUp(WorkSheet &sheet)
{
    if (isSure(sheet, u"确定要开始汇总工资表吗？"_s))
        sheet.call(u"SPZhiYuan_PaySheetSum"_s);
}

void save(WorkSheet &sheet)
{
    if (isSure(sheet, u"确定要保存工资表吗？"_s))
        sheet.save();
}

void removeLine(WorkSheet &sheet)
{
    // The test for lines comes first, so an empty sheet neither asks nor removes.
    if (!sheet.lines().isEmpty() && isSure(sheet, sheet.grid().naming(u"确定要删除吗？"_s)))
        sheet.lines().remove();
}

} // namespace

// The two windows differ in name, title, closing, layout, the columns typed into and the command
// that generates; the rest is common to both.
WorkSheetKind paySheet(Session &, PayColumns columns)
{
    const bool hasItems = columns == PayColumns::Items;
    return { .name = hasItems ? u"TFrmInfo_ZhiYuan_PaySheet"_s : u"TFrmInfo_ZhiYuan_PaySheet_xishu"_s,
        .title = hasItems ? u"员工工资表"_s : u"员工工资系数表"_s,
        // A sheet that is open here can't be opened elsewhere, so closing the window of its items lets it go.
        .closing = hasItems ? WorkSheetKind::Closing::Drops : WorkSheetKind::Closing::Keeps,
        .opensEmpty = false,
        .head = head,
        .headTable = u"temp_ZhiYuan_PaySheetMaster"_s,
        .table = u"temp_ZhiYuan_PaySheetDetail"_s,
        .lineKey = { u"clientid"_s, u"dj_sn"_s },
        .order = u"t.djbh, t.dj_sn"_s,
        .layout = { KeptLayout::Lists, hasItems ? u"ZhiYuan_PaySheetDetail"_s : u"ZhiYuan_PaySheet_xishu"_s,
            u"员工工资表从表"_s },
        .typed = hasItems ? QStringList{ u"OtherAdd"_s, u"OtherSubtract"_s } : QStringList{ u"TiChengRate"_s },
        .finders = { { .caption = u"输入助记码/名称查找(&F) "_s,
            .contains = { u"zjm"_s, u"ZhyName"_s, u"ZhyCode"_s },
            .thenTypes = true } },
        .saves = u"SPZhiYuan_PaySheetSave"_s,
        .reportCode = u"ZhiYuan_PaySheetDetail"_s,
        .reportType = u"基础信息"_s,
        .printed = { u"PaySheetMonth#工资表月份"_s, u"PaySheetName#工资表名称"_s, u"djbh#单据编号"_s,
            u"StartDate#工资计算开始日期"_s, u"EndDate#工资计算结束日期"_s, u"Remark#备注"_s, u"username#操作员"_s },
        .commands = [hasItems](WorkSheet &sheet) -> QList<Command> {
            // Entries with `work` run the functions above; those with only a name are left to the
            // sheet. The lambdas refer to `sheet`, so the commands must not outlive it.
            QList<Command> commands{
                { .caption = u"保存工资表(&S)"_s, .work = [&sheet] { save(sheet); }, .isMain = true },
                { .caption = u"提取工资表(&E)"_s, .work = [&sheet] { extract(sheet); } },
                { .caption = u"工资表汇总(&H)"_s, .work = [&sheet] { addUp(sheet); } },
                { .caption = u"刷新(&R)"_s, .name = u"refresh"_s },
                { .caption = u"打印预览(&V)"_s, .name = u"preview"_s, .startsGroup = true },
                { .caption = u"打印设计(&P)"_s, .name = u"design"_s },
                { .caption = u"删除(&D)"_s, .work = [&sheet] { removeLine(sheet); } },
                { .caption = u"网格宽度设置(&W)"_s, .name = u"layout"_s },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true }
            };
            // Only the window of items can generate a month. The one for shares works on a sheet
            // that is already there or extracted.
            if (hasItems)
                commands.prepend({ .caption = u"生成当月工资表(&A)"_s, .work = [&sheet] { generate(sheet); } });
            return commands;
        } };
}
