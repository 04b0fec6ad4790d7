/*
 * Describes the sheet on which a store asks another one for goods from the order list. The caller
 * gives the class of goods, which goes into the head; the user imports the open goods into
 * temp_PleaseGoodsDetail, corrects the quantities and posts, after which the sheet closes.
 * Requisitions that were posted but not yet carried out can be withdrawn from the same sheet
 * through a chooser.
 */
#include "client/stock/Requisition.h"

#include "client/chooser/Chooser.h"
#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

// Shared by the sheet and the chooser for deletion, so the lines of a requisition have the same
// columns in both.
const KeptLayout linesLayout{ KeptLayout::Lists, u"SmartPleaseGoodsDetail"_s, u"分店请货单"_s };

void takeGoods(WorkSheet &sheet)
{
    // Looks at open goods of every class, not just the one in the head, and only spares a
    // pointless call. What the import really did is told by the procedure's own strresult.
    const QString open = u"select from SmartQuoteGoodsSumList where OrderGoodsState = '1未订货' limit 1"_s;
    if (sheet.session().database().run(open).isEmpty())
        throw Refused(u"没有需要请货商品,请添加商品！"_s);
    tell(&sheet, sheet.call(u"SPSmart_PleaseGoodsImport"_s).value(u"strresult").toString(), Sign::Info);
}

void deleteRequisitions(WorkSheet &sheet)
{
    // Used only for its removal button: no `take` is given and the result of choose is ignored.
    // The djbh of the chosen head fills the parameter of both the lines query and
    // withdraw_requisition. Only heads with is_zx 否 are offered.
    Session &session = sheet.session();
    choose(&sheet, session,
        { .name = u"TfrmSmartPleaseGoodsBillDelete"_s,
            .title = u"删除分店请货单"_s,
            .heads = rowsOf(session, u"select * from SmartPleaseGoodsMaster where is_zx = '否' order by djbh desc"_s),
            .lines = rowsOf(session, u"select * from SmartPleaseGoodsDetail where djbh = :djbh order by dj_sn"_s),
            .headLayout = { KeptLayout::Lists, u"SmartPleaseGoodsMaster"_s, u"分店请货单汇总"_s },
            .lineLayout = linesLayout,
            .removal = { .caption = u"删除单据(&D)"_s,
                .question = u"确定要删除单据 %1 吗？"_s,
                .statements = { u"select withdraw_requisition(:djbh)"_s },
                .done = u"单据删除成功!"_s },
            .confirm = {},
            .none = u"没有缺货登记单可以选择"_s });
}

} // namespace

// FlCode has width 0 and carries the class code along unseen, while FlName shows its name.
// Department and clerk start from the user and the delivering store from the head office, so often
// nothing has to be chosen. The list for To_fdmch leaves out this store and inactive ones.
WorkSheetKind requisition(Session &session, const QString &classCode, const QString &className)
{
    return { .name = u"TFrmSmartPleaseGoods"_s,
        .title = u"分店请货单"_s,
        .closing = WorkSheetKind::Closing::Drops,
        .head = { { .name = u"djbh"_s, .caption = u"单据编号"_s, .width = 3, .readOnly = true },
            { .name = u"bm"_s,
                .caption = u"部门"_s,
                .kind = FieldSpec::Choice,
                .width = 3,
                .required = true,
                .listedOnly = true },
            { .name = u"ywy"_s,
                .caption = u"业务员"_s,
                .kind = FieldSpec::Choice,
                .width = 3,
                .required = true,
                .listedOnly = true },
            { .name = u"FlName"_s, .caption = u"单位分类"_s, .width = 3, .readOnly = true },
            { .name = u"To_fdmch"_s,
                .caption = u"发货门店"_s,
                .kind = FieldSpec::Choice,
                .width = 3,
                .required = true },
            { .name = u"Remark"_s, .caption = u"备注"_s, .width = 9 }, { .name = u"FlCode"_s, .width = 0 } },
        .initial = { { u"djbh"_s, u"MQH草"_s }, { u"FlCode"_s, classCode }, { u"FlName"_s, className },
            { u"To_fdmch"_s, session.headOffice().name }, { u"bm"_s, session.user().department },
            { u"ywy"_s, session.user().name } },
        .choices = { { u"bm"_s, { u"select bm from bmdoc where beactive = '是' order by bm"_s } },
            { u"ywy"_s,
                { u"select ZhyName from s_info_zhiyuan where beactive = '是' and isno_ywy = '是' order by ZhyName"_s } },
            { u"To_fdmch"_s,
                { u"select fdmch from Chain_Info_FenDian where beactive = '是' and IsNo_BenDian <> '是' order by fdmch"_s } } },
        .needed = { { u"bm"_s, u"部门不能为空,请重新填写！"_s }, { u"ywy"_s, u"业务员不能为空,请重新填写！"_s },
            { u"To_fdmch"_s, u"发货门店不能为空,请重新填写！"_s } },
        .table = u"temp_PleaseGoodsDetail"_s,
        .order = u"t.spmch"_s,
        .layout = linesLayout,
        .typed = { u"bhshl"_s },
        .remove = u"删除商品"_s,
        .posts = u"SPSmart_PleaseGoodsBillTally"_s,
        .none = u"没有请货商品，请先导入"_s,
        .done = u"单据记账成功！"_s,
        .then = WorkSheetKind::Then::Closes,
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            // The post command has no work of its own: the sheet books through the procedure named
            // in `.posts`, after the checks in `.needed`.
            return { { .caption = u"导入请货商品(&I)"_s, .work = [&sheet] { takeGoods(sheet); } },
                { .caption = u"单据记账(&W)"_s, .name = u"post"_s, .isMain = true },
                { .caption = u"刷新(&R)"_s, .name = u"refresh"_s },
                { .caption = u"删除作废单据"_s, .work = [&sheet] { deleteRequisitions(sheet); }, .startsGroup = true },
                { .caption = u"网格宽度设置"_s, .name = u"layout"_s },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .onOpened = [](WorkSheet &sheet) { sheet.setWindowTitle(u"分店请货单"_s); } };
}
