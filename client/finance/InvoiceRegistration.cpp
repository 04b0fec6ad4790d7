/*
 * Describes the sheet on which one invoice number is registered over amounts of several documents.
 * Choosing a partner, kind of business or period fills the side list with documents that are not
 * fully invoiced; taking one makes it a line with the amount still open, which may be lowered. The
 * lines are kept in a working table under the client's id, and posting hands them to a database
 * procedure. Since most steps change what is still open, the side list is read again after them.
 */
#include "client/finance/InvoiceRegistration.h"

#include "client/chooser/Chooser.h"
#include "client/finance/Invoices.h"
#include "client/shell/Period.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "client/shell/text/Month.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

namespace {

// The first two are more than captions: the head stores them, showSaved compares them, and the
// statement in documents tests for 采购. A change has to be made in all these places.
const QString sales = u"销售"_s, purchases = u"采购"_s, noPartner = u"单位内码不能为空！请先填写单位名称。"_s;

// A partner by name, code or mnemonic; what stood there before goes first.
void choosePartner(WorkSheet &sheet)
{
    FieldGroup &head = sheet.head();
    const QString typed = head.text(u"dwmch");
    // The keys go before the search, so a search that finds nothing or is given up cannot leave
    // the former partner's key beside a newly typed name.
    head.setValues({ { u"danwbh"_s, QString() }, { u"dwbh"_s, QString() } });
    // Without a partner the list is read all the same; its statement then finds nothing, which
    // empties it.
    if (typed.isEmpty())
        return SideList::of(sheet).read();
    Dataset partners(sheet.session().database());
    partners.open(
        u"select danwbh, dwmch, zjm, dwbh from mchk where beactive = '是' and (zjm ilike '%' || :typed || '%' "
        "or danwbh ilike '%' || :typed || '%' or dwmch ilike '%' || :typed || '%') order by dwmch limit 300"_s,
        { { u"typed"_s, typed } });
    if (partners.isEmpty())
        throw Refused(u"没有可选记录，记录数为零！"_s);
    // Giving up is a refusal without words: it ends the whole step, with the keys still empty.
    if (!pickRecord(&sheet, sheet.session(), partners, u"Select_DanWei"_s, u"选择往来单位"_s, typed))
        throw Refused();
    head.setValues(partners.values());
    SideList::of(sheet).read();
}

// The list is read before anything is checked, so it fits the head even when a message follows.
// The partner comes last, and the cursor is put where he is missing.
void search(WorkSheet &sheet)
{
    SideList::of(sheet).read();
    checkPeriod(sheet.head());
    if (!sheet.head().text(u"dwbh").isEmpty())
        return;
    sheet.head().focus(*sheet.head().field(u"dwmch"));
    throw Refused(noPartner);
}

// Reached both by taking a row of the side list and by the add button. The checks stand before
// append, so a refusal leaves no half-filled line behind.
void add(WorkSheet &sheet, const Values &document)
{
    sheet.settle();
    if (document.value(u"djbh").toString().isEmpty())
        throw Refused(u"请先在左边选择单据"_s);
    // A document may stand on the sheet once, as its number is part of the line key.
    if (sheet.lines().locate({ { u"djbh"_s, document.value(u"djbh") } }))
        throw Refused(u"添加单据编号重复,请重新添加！"_s);
    allowSecondInvoice(sheet, u"发票管理中心"_s, { document.value(u"djbh").toString() });
    // The proposal is all that is open: a document of 1000.00 with 400.00 invoiced gives 600.00.
    // It is set after the document's own values and before the line is posted.
    const double rest = rounded(document.value(u"hsje").toDouble() - document.value(u"IssueInvoiceAmount").toDouble());
    sheet.lines().append();
    sheet.lines().set(document);
    sheet.lines().set(u"NoIssueInvoiceAmount", rest);
    sheet.lines().post();
}

void checkAmount(WorkSheet &sheet)
{
    const Dataset &line = sheet.lines();
    // Returns have negative amounts, so sign and size are tested apart. With 1000.00 and 400.00
    // invoiced the rest is 600: 600.00 passes and 600.01 is refused. With a rest of -300, -300
    // passes, but 100 is refused because the product is negative. The 0.004 is less than a cent
    // and lets through the tiny errors of binary fractions.
    const double rest = line.number(u"hsje") - line.number(u"IssueInvoiceAmount"),
                 wanted = line.number(u"NoIssueInvoiceAmount");
    if (wanted * rest < 0 || qAbs(wanted) > qAbs(rest) + 0.004)
        throw Refused(u"未开发票金额不能大于单据金额减去已开发票金额！"_s);
}

// Offers the documents of the partner in the head whose invoiced amount differs from the total;
// unequal instead of smaller keeps negative documents in. The kind is found by the first three
// characters of the number through S_BillPosting: receipts for 采购, issues for any other text. An
// empty partner is excluded outright, so documents without one do not appear.
SideListKind documents(Session &session)
{
    return { .name = u"IssueInvoice"_s,
        .rows =
            [&session](const Values &head) {
                return session.database().run(uR"(
                select djbh, rq, hsje, username, IssueInvoiceAmount, dwbh from cwk
                where IssueInvoiceAmount <> hsje and dwbh <> '' and dwbh = :dwbh
                  and left(djbh, 3) in (select djbs from S_BillPosting
                                        where owed <> '' and sign = 1 and movement = case :direction when '采购' then 'receipt' else 'issue' end)
                  and rq between :start_rq and :end_rq
                order by djbh)"_s,
                    head);
            },
        .layout = { KeptLayout::Lists, u"IssueInvoice"_s, u"开发票单据"_s },
        .opens = false,
        .onTaken = [](WorkSheet &sheet, const Values &document) { add(sheet, document); } };
}

// Those of the kind that the sheet makes. Without one its documents can be invoiced again.
void showSaved(WorkSheet &sheet)
{
    Session &session = sheet.session();
    const bool isSale = sheet.head().text(u"direction") == sales;
    const auto amount = [](const QString &field, const QString &title) {
        return GridColumn{ .field = field, .title = title, .width = 100, .format = u"0.00"_s };
    };
    // The kind of an invoice is not read from the invoice itself but from its documents: one whose
    // rule has the right owed value is enough. The newest 2000 are shown, and the lines are
    // fetched by the djbh of the chosen head.
    choose(&sheet, session,
        { .name = u"registered_invoices"_s,
            .title = isSale ? u"销售发票"_s : u"采购发票"_s,
            .key = u"djbh"_s,
            .heads = rowsOf(session, uR"(
                select m.InvoiceNo, m.djbh, to_char(m.CreateDateTime, 'yyyy-mm-dd') as rq, p.dwmch, m.je as kaipje, m.username, m.Remark
                from DAT_InvoiceMaster m left join mchk p using (dwbh)
                where exists (select from DAT_InvoiceDetail d where d.djbh = m.djbh and (rule_of(d.xgdjbh)).owed = '%1')
                order by m.djbh desc limit 2000)"_s.arg(isSale ? u"yshye"_s : u"yfye"_s)),
            .lines = rowsOf(session, uR"(
                select c.djbh as xgdjbh, c.rq, c.hsje, d.je as kaipje from DAT_InvoiceDetail d join cwk c on c.djbh = d.xgdjbh
                where d.djbh = :djbh order by c.djbh)"_s),
            .headLayout = { KeptLayout::OwnColumns, u"DAT_InvoiceMaster"_s },
            .lineLayout = { KeptLayout::OwnColumns, u"DAT_InvoiceDetail"_s },
            .headColumns = { { u"InvoiceNo"_s, u"发票号"_s, 130 }, { u"djbh"_s, u"登记编号"_s, 110 },
                { u"rq"_s, u"登记日期"_s, 92 }, { u"dwmch"_s, u"单位名称"_s, 260 }, amount(u"kaipje"_s, u"开票金额"_s),
                { u"username"_s, u"操作员"_s, 90 }, { u"Remark"_s, u"备注"_s, 160 } },
            .lineColumns = { { u"xgdjbh"_s, u"单据编号"_s, 110 }, { u"rq"_s, u"日期"_s, 92 },
                amount(u"hsje"_s, u"单据金额"_s), amount(u"kaipje"_s, u"开票金额"_s) },
            .removal = { .caption = u"删除发票(&D)"_s,
                .question = u"确定要删除发票登记 %1 吗？里面的单据可以重新开票。"_s,
                .statements = { u"select delete_invoice_record(:djbh, :username, :fdbs)"_s },
                .done = u"发票登记 %1 已删除"_s },
            .confirm = {},
            .cancel = u"关闭(&X)"_s,
            .none = u"还没有登记的发票"_s });
    // A deletion in the window opens documents again, so the list beside the sheet is read
    // afterwards.
    SideList::of(sheet).read();
}

} // namespace

// The names in the head double as parameters of the side list's statement, and dwbh is carried
// there at width 0 because the statement and the check before posting need it. A new sheet starts
// with sales and the current month. Only the amount to invoice can be typed in a line, and
// checkAmount sees it before the line is stored.
WorkSheetKind invoiceRegistration(Session &session)
{
    const QString today = session.today();
    return { .name = u"TInvoiceManageCenterForm"_s,
        .title = u"发票登记中心"_s,
        .opensEmpty = false,
        .note = u"双击或回车把左边的单据添加到准备开发票单据"_s,
        .empty = u"请先选择单位，再添加左边的单据"_s,
        .head = { { .name = u"direction"_s,
                      .caption = u"业务类型："_s,
                      .kind = FieldSpec::Choice,
                      .width = 2,
                      .values = { sales, purchases },
                      .listedOnly = true },
            { .name = u"dwmch"_s, .caption = u"单位名称："_s, .kind = FieldSpec::Picked, .width = 4 },
            { .name = u"danwbh"_s, .caption = u"单位编号："_s, .width = 3, .readOnly = true },
            { .name = u"djbh_new"_s, .caption = u"单据编号："_s, .width = 3, .readOnly = true },
            { .name = u"start_rq"_s, .caption = u"开始日期："_s, .kind = FieldSpec::Date, .width = 2 },
            { .name = u"end_rq"_s, .caption = u"结束日期："_s, .kind = FieldSpec::Date, .width = 2 },
            { .name = u"InvoiceNo"_s, .caption = u"填写发票号："_s, .width = 3 },
            { .name = u"Remark"_s, .caption = u"备注："_s, .width = 5 }, { .name = u"dwbh"_s, .width = 0 },
            { .name = u"djbs"_s, .width = 0 } },
        .initial
        = { { u"direction"_s, sales }, { u"start_rq"_s, firstOfMonth(today) }, { u"end_rq"_s, lastOfMonth(today) } },
        .needed = { { u"dwbh"_s, noPartner }, { u"InvoiceNo"_s, u"发票号不允许为空,请重新填写!"_s } },
        .notMissed = { u"direction"_s, u"dwmch"_s, u"start_rq"_s, u"end_rq"_s },
        .table = u"temp_Invoice_Records"_s,
        .lineKey = { u"clientid"_s, u"djbh"_s },
        .order = u"t.djbh"_s,
        .layout = { KeptLayout::Lists, u"PrepareIssueInvoice"_s, u"准备开发票单据"_s },
        .typed = { u"NoIssueInvoiceAmount"_s },
        .remove = u"删除(&D)"_s,
        .posts = u"SBP_InvoiceRecord_Save"_s,
        .none = u"没有准备开发票的单据，请先添加单据"_s,
        .done = u"发票录入完成！"_s,
        .then = WorkSheetKind::Then::Stays,
        .onField =
            [](WorkSheet &sheet, Field &changed) {
                // Fields that narrow the side list lead to a new reading; a partner takes the
                // longer way, since his key has to be found first. The ending _rq covers both
                // dates.
                if (changed.name() == u"dwmch")
                    choosePartner(sheet);
                else if (changed.name() == u"direction" || changed.name().endsWith(u"_rq"))
                    SideList::of(sheet).read();
            },
        .beforeLine = checkAmount,
        .onPosted =
            [](WorkSheet &sheet, const Values &answer) {
                // The number given by the procedure is shown, while invoice number and remark are
                // emptied so that they do not slip into the next invoice. Partner and period stay
                // for going on.
                sheet.head().setValues({ { u"djbh_new"_s, answer.value(u"djbh_new") }, { u"InvoiceNo"_s, QString() },
                    { u"Remark"_s, QString() } });
                sheet.reload();
                SideList::of(sheet).read();
            },
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"保存(&S)"_s, .name = u"post"_s, .isMain = true },
                { .caption = u"查询(&Z)"_s, .work = [&sheet] { search(sheet); } },
                { .caption = u"添加(&A)"_s, .work = [&sheet] { add(sheet, SideList::of(sheet).rows().values()); } },
                { .caption = u"已存发票(&E)"_s, .work = [&sheet] { showSaved(sheet); } },
                { .caption = u"设置网格宽度(&W)"_s, .name = u"layout"_s, .startsGroup = true },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s } };
        },
        .side = [&session](WorkSheet &sheet) { return new SideList(sheet, documents(session)); },
        .sideWidth = 480,
        .onOpened =
            [](WorkSheet &sheet) {
                // The head must be restored from the lines left in the working table before the
                // side list is read, since that reading depends on partner and direction.
                showBegun(sheet, u"temp_Invoice_Records"_s, purchases);
                SideList::of(sheet).read();
            } };
}
