/*
 * Describes the sheet on which goods of documents are invoiced line by line, with net amount, tax
 * and price. Chosen documents go into two working tables under the client's id: temp_fapiao_mx
 * holds the lines and temp_fapiao_hz the documents shown beside them. Each change to the lines is
 * followed by sum_invoice and a new reading of the side list, so that both agree. Saving, printing
 * and the sums work from these tables, not from the grid, which is why the sheet is settled first.
 * Two functions at the end also serve the sheet that registers invoices by amount.
 */
#include "client/finance/Invoices.h"

#include "client/chooser/Chooser.h"
#include "client/shell/BillRedisplay.h"
#include "client/shell/Calculator.h"
#include "client/shell/Period.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "client/shell/text/CapitalAmount.h"
#include "client/shell/text/Month.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/data/Tax.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

// The word for purchases differs from that of the registration sheet, so showBegun gets it passed
// in. The word for sales is the same in both and is written out in that statement.
const QString purchases = u"购进"_s, sales = u"销售"_s;

// Any other text, also an empty one, counts as a purchase.
bool isSale(WorkSheet &sheet) { return sheet.head().text(u"direction") == sales; }

// The working tables hold rows of several clients, so statements that change or sum them must be
// given this id.
Values mine(WorkSheet &sheet) { return { { u"clientid"_s, sheet.key().value(u"clientid") } }; }

// Serves both the field for the code and the one for the name, whichever was typed in. All three
// values go first, so a failed or abandoned search leaves no partner instead of the former one,
// and the choice of documents is then not narrowed to him.
void choosePartner(WorkSheet &sheet, const QString &typed)
{
    sheet.head().setValues({ { u"danwbh"_s, QString() }, { u"dwmch"_s, QString() }, { u"dwbh"_s, QString() } });
    if (typed.isEmpty())
        return;
    Dataset partners(sheet.session().database());
    // A code has to begin with the typed text, while mnemonic and name may contain it anywhere.
    partners.open(
        u"select danwbh, dwmch, dzhdh, lxr, lxrdh, zjm, dwbh from mchk where beactive = '是' and (danwbh ilike :typed "
        "|| '%' or zjm ilike '%' || :typed || '%' or dwmch ilike '%' || :typed || '%') order by danwbh limit 300"_s,
        { { u"typed"_s, typed } });
    if (partners.isEmpty())
        throw Refused(u"没有可选单位！"_s);
    if (!pickRecord(&sheet, sheet.session(), partners, u"Select_DanWei"_s, u"选择单位"_s, typed))
        throw Refused();
    sheet.head().setValues(partners.values());
}

// --- documents to invoice ---

const QStringList comparisons{ u"等于"_s, u"不等于"_s, u"大于"_s, u"小于"_s, u"大于等于"_s, u"小于等于"_s,
    u"左匹配"_s };

// The statement must call its column name.
QStringList names(Session &session, const QString &statement)
{
    QStringList names;
    for (const Rows rows = session.database().run(statement); const Rows::Row row : rows)
        names += row.text(u"name");
    return names;
}

ChooserKind documentsToInvoice(WorkSheet &sheet)
{
    Session &session = sheet.session();
    // The head is copied when the chooser is made; the function below then adds the chooser's own
    // fields at each search, so period and partner stay those of the opening.
    const Values head = sheet.known();
    return { .name = u"TFaPiao_sele_dj"_s,
        .title = u"选择单据"_s,
        .heads =
            [&session, head, pattern = isSale(sheet) ? u"^XS[ABC]"_s : u"^JH[ABC]"_s](const Values &fields) {
                // Joins three sources of parameters: head, chooser fields and the pattern for the
                // document number. Documents already on this sheet are left out, while those on
                // any sheet's working table, also another client's, are marked in zhengzaikp. An
                // unknown state shows all, an empty partner, department or salesman does not
                // narrow, and without a remark the comparison is skipped. The words in the
                // statement must match the values offered in the fields below.
                Values known = head;
                known.set(fields);
                known.set(u"pattern"_s, pattern);
                return session.database().run(uR"(
                select a.yikaifp, a.is_fpwc, case when a.djbh in (select h.djbh from temp_fapiao_hz h) then '是' else '' end as zhengzaikp,
                       a.djbh, a.rq, m.dwmch, a.je, a.she, a.hsje, a.username, a.bm, a.ywy, a.beizhu
                from cwk a join mchk m using (dwbh)
                where is_searched(a.djbh, a.rq, :number, :start_rq, :end_rq) and a.djbh ~ :pattern and (:dwbh = '' or a.dwbh = :dwbh)
                  and not exists (select from temp_fapiao_hz h where h.clientid = :clientid and h.djbh = a.djbh)
                  and case :state when '未开发票单据' then a.is_fpwc = '否' when '已开发票单据' then a.yikaifp = '是' else true end
                  and a.ywy like :ywy || '%' and a.bm like :bm || '%'
                  and case when :remark = '' then true
                           when :comparison = '不等于' then a.beizhu <> :remark when :comparison = '大于' then a.beizhu > :remark
                           when :comparison = '小于' then a.beizhu < :remark when :comparison = '大于等于' then a.beizhu >= :remark
                           when :comparison = '小于等于' then a.beizhu <= :remark
                           when :comparison = '左匹配' then starts_with(a.beizhu, :remark) else a.beizhu = :remark end
                order by a.rq, a.djbh)"_s,
                    known);
            },
        .headLayout = { KeptLayout::Lists, u"FaPiao_sele_dj"_s, u"选择单据"_s },
        .ticks = ChooserKind::Ticks::Heads,
        .fields = { { .name = u"state"_s,
                        .caption = u"单据："_s,
                        .kind = FieldSpec::Choice,
                        .values = { u"所有单据"_s, u"未开发票单据"_s, u"已开发票单据"_s },
                        .listedOnly = true },
            { .name = u"bm"_s,
                .caption = u"部门名称："_s,
                .kind = FieldSpec::Choice,
                .values = names(session, u"select bm as name from bmdoc where beactive = '是' order by bmbh"_s) },
            { .name = u"ywy"_s,
                .caption = u"业务员："_s,
                .kind = FieldSpec::Choice,
                .values = names(
                    session, u"select ZhyName as name from S_Info_ZhiYuan where beactive = '是' order by ZhyCode"_s) },
            { .name = u"number"_s, .caption = u"单据编号："_s },
            { .name = u"comparison"_s,
                .caption = u"备注："_s,
                .kind = FieldSpec::Choice,
                .values = comparisons,
                .listedOnly = true },
            { .name = u"remark"_s, .caption = u""_s } },
        .initial = { { u"state"_s, u"所有单据"_s }, { u"comparison"_s, comparisons.first() } },
        .confirm = u"选择(&Z)"_s,
        .cancel = u"放弃(&X)"_s,
        .take =
            [&sheet](const Chosen &chosen) {
                // The question about the other book comes before the database call, so a no adds
                // none of the ticked documents. The numbers travel as one text with spaces between
                // them, and add_to_invoice gets them in a single call.
                QStringList numbers;
                for (const Values &document : chosen.heads)
                    numbers += document.value(u"djbh").toString();
                allowSecondInvoice(sheet, u"发票登记中心"_s, numbers);
                Values values = mine(sheet);
                values.set(u"documents"_s, numbers.join(u' '));
                sheet.session().database().call(u"add_to_invoice"_s, values);
            } };
}

// They are no goods beside those of the document that they correct.
void showCorrected(WorkSheet &sheet)
{
    // Sums the quantity of ticked lines whose document only changes a price. The total in the
    // footer includes these pieces, so the note tells how many of them are no goods of their own;
    // with none, it is empty.
    const Rows corrected = sheet.session().database().run(
        u"select sum(shl) as shl from temp_fapiao_mx "
        "where clientid = :clientid and xzflag = 1 and (rule_of(djbh)).movement = 'price'"_s,
        mine(sheet));
    const QString pieces = formatted(corrected.first().number(u"shl"));
    sheet.grid().setFooterNote(pieces == u"0" ? QString() : u"数量中 %1 件只补差价"_s.arg(pieces));
}

// The order counts: the database first brings the sums up to date, then the side list and the
// footer note read them.
void showSums(WorkSheet &sheet)
{
    sheet.session().database().call(u"sum_invoice"_s, mine(sheet));
    SideList::of(sheet).read();
    showCorrected(sheet);
}

void addDocuments(WorkSheet &sheet)
{
    sheet.settle();
    // A wrong period is reported before the chooser opens. If the chooser is given up, nothing has
    // been written and the sheet stays as it is.
    checkPeriod(sheet.head());
    if (!choose(&sheet, sheet.session(), documentsToInvoice(sheet)))
        return;
    // The new lines were written by the database, so the grid has to fetch them before sums are
    // shown.
    sheet.reload();
    showSums(sheet);
}

// --- the lines ---

void takeTyped(WorkSheet &sheet, const QString &column)
{
    // Keeps the figures of a line in step after one was typed, so that net and tax together give
    // the total. Which figure gives way depends on the column that changed; the others are left as
    // they are.
    Dataset &line = sheet.lines();
    const double rate = line.number(u"shlv"), total = line.number(u"hsje");
    if (column == u"shl") {
        // Both amounts start from their unit price and the tax is the difference. Three pieces at
        // 11.30 with tax and 10.00 without give 33.90 and 30.00, so the tax is 3.90. Rounding the
        // tax by itself could leave the three a cent apart.
        const double quantity = line.number(u"shl"), amount = rounded(line.number(u"hshj") * quantity, 2),
                     net = rounded(line.number(u"dj") * quantity, 2);
        line.set({ { u"hsje"_s, amount }, { u"je"_s, net }, { u"she"_s, rounded(amount - net, 2) } });
    } else if (column == u"shlv") {
        // The total stands and is split anew: 113.00 at 13 percent becomes 100.00 net and 13.00
        // tax. The unit price is not rounded here, since later quantities are multiplied with it.
        const double net = rounded(netOfTax(total, rate));
        line.set({ { u"je"_s, net }, { u"dj"_s, netOfTax(line.number(u"hshj"), rate) },
            { u"she"_s, rounded(total - net, 2) } });
    } else if (column == u"je") {
        line.set(u"she", rounded(total - line.number(u"je"), 2)); // net and tax are the amount, always
    } else if (column == u"she" || column == u"hsje") {
        // Here the net amount gives way: with a tax of 13.00, a total typed as 120.00 gives 107.00
        // net.
        line.set(u"je", rounded(total - line.number(u"she"), 2));
    }
}

// One rate for all lines; an empty box brings back what the documents say.
void changeTax(WorkSheet &sheet)
{
    sheet.settle();
    sheet.head().collect();
    const QString rate = sheet.head().text(u"shlv");
    // Asked beforehand because the update overwrites rates and net amounts typed by hand in the
    // client's lines, ticked or not.
    if (!ask(&sheet,
            rate.isEmpty() ? u"“税率”没有填写。要把全部明细恢复为单据上的税率吗？"_s
                           : u"要把全部明细的税率改为 %1% 吗？"_s.arg(rate)))
        return;
    Values values = mine(sheet);
    values.set(u"rate"_s, rate);
    // The empty text becomes null and coalesce then takes the rate of the document line itself,
    // found by number and line. Prices and totals with tax stay; the net is worked out from them
    // and the tax is the rest, so 226.00 at 13 percent gives 200.00 and 26.00. The net unit price
    // keeps 11 places, so that multiplying it by a quantity stays exact to the cent.
    sheet.session().database().run(uR"(
        update temp_fapiao_mx m set shlv = t.rate, dj = net_of_tax(m.hshj, t.rate, 11), je = net_of_tax(m.hsje, t.rate),
                                    she = m.hsje - net_of_tax(m.hsje, t.rate)
        from ywmxk l, lateral (select coalesce(nullif(:rate, '')::numeric, l.shlv) as rate) t
        where m.clientid = :clientid and (l.djbh, l.dj_sn) = (m.djbh, m.dj_sn))"_s,
        values);
    sheet.reload();
    showSums(sheet);
    tell(&sheet, u"税额更新完毕!"_s, Sign::Info);
}

// Sets the mark on the client's lines in one statement, past the grid; therefore open typing is
// settled before, and the grid is loaded and summed anew after.
void markAll(WorkSheet &sheet, int flag)
{
    sheet.settle();
    Values values = mine(sheet);
    values.set(u"flag"_s, flag);
    sheet.session().database().run(u"update temp_fapiao_mx set xzflag = :flag where clientid = :clientid"_s, values);
    sheet.reload();
    showSums(sheet);
}

// Puts the number that the database hands out into the head, over whatever stood there. Save
// therefore calls it after emptying the old number, not before.
void drawNumber(WorkSheet &sheet)
{
    sheet.head().setText(u"fapiaoh",
        sheet.session()
            .database()
            .call(u"SOF_getmaxbh_fapiao"_s, { { u"biaoshi"_s, u"FPH"_s }, { u"addflag"_s, 3 } })
            .first()
            .text(u"maxbh"));
}

// Fills the report from the working tables, so what is still being typed in the grid would be
// missing; save and the print command settle the sheet beforehand. The names given to it are those
// by which a print layout finds its data, so renaming one empties its place on paper.
Report report(WorkSheet &sheet)
{
    Database &database = sheet.session().database();
    Report report(sheet.session(), ReportCode{ u"FPH"_s, u"财务报表"_s });
    const Rows lines = database.run(u"select * from printed_invoice(:clientid)"_s, mine(sheet));
    report.data.setRows(u"mx"_s, RowSource::of(lines), u"发票明细"_s);
    // Summed over the same function as the lines, so total and lines agree on paper. Without lines
    // the coalesce makes the sums 0 instead of null.
    const Rows sums = database.run(
        u"select coalesce(sum(shl), 0) as shl, coalesce(sum(je), 0) as je, coalesce(sum(she), 0) as she, "
        "coalesce(sum(hsje), 0) as hsje from printed_invoice(:clientid)"_s,
        mine(sheet));
    const auto give
        = [&report](const QString &name, const QString &text) { report.data.setVariable(u"单据变量"_s, name, text); };
    // Counts partners with at least one ticked line; a document whose lines are all unticked does
    // not add its partner.
    const Rows partners = database.run(uR"(
        select distinct m.danwbh, m.dwmch from temp_fapiao_hz h join mchk m using (dwbh)
        where h.clientid = :clientid and exists (select from temp_fapiao_mx l where (l.clientid, l.djbh, l.xzflag) = (h.clientid, h.djbh, 1)))"_s,
        mine(sheet));
    const bool isOne = partners.count() == 1; // then it is his invoice, whoever was looked for last
    // With several partners, code and name stay empty, as no single one would be right.
    give(u"danwbh"_s, isOne ? partners.first().text(u"danwbh") : QString());
    give(u"dwmch"_s, isOne ? partners.first().text(u"dwmch") : QString());
    give(u"fapiaohao"_s, sheet.head().text(u"fapiaoh"));
    give(u"fapiaodaima"_s, sheet.head().text(u"fapiaodm"));
    give(u"kaiprq"_s, sheet.head().text(u"kaiprq"));
    give(u"username"_s, sheet.session().user().name);
    give(u"cap_hsje"_s, MoneyToChineseCapital(sums.first().number(u"hsje")));
    for (const QString &sum : { u"shl"_s, u"je"_s, u"she"_s, u"hsje"_s })
        give(sum, sums.first().text(sum));
    return report;
}

// The checks and questions come before anything is written, so up to the call of save_invoice the
// user can go back with the sheet unchanged.
void save(WorkSheet &sheet)
{
    sheet.settle();
    sheet.head().collect();
    if (sheet.head().text(u"fapiaoh").isEmpty()) {
        sheet.head().focus(*sheet.head().field(u"fapiaoh"));
        throw Refused(u"发票号码不能为空"_s);
    }
    checkDay(&sheet, sheet.session(), sheet.head(), u"kaiprq"_s);
    if (!ask(&sheet, u"请检查：税率、发票号码、发票代码、金额、税额是否填写正确？"_s, { .yesIsDefault = true }))
        return;
    // Filled before saving, because it reads the working rows that the saving deals with. The
    // preview further down thus shows the invoice as it was confirmed.
    Report invoice = report(sheet);
    // The same two letters are looked for in showSaved; they must stay alike, or stored invoices
    // would not be listed.
    sheet.callOnly(u"save_invoice"_s, { { u"fx"_s, isSale(sheet) ? u"销"_s : u"进"_s } });
    // Printing has a guard of its own: the invoice is stored by now, and the sheet still has to be
    // made ready for the next one.
    if (ask(&sheet, u"是/否打印发票"_s))
        guarded(&sheet, [&] { invoice.preview(&sheet); });
    // Direction, period, invoice code, date and tax rate stay for the next invoice; what belongs
    // to this one is emptied.
    sheet.head().setValues({ { u"danwbh"_s, QString() }, { u"dwmch"_s, QString() }, { u"dwbh"_s, QString() },
        { u"fapiaoh"_s, QString() }, { u"beizhu"_s, QString() } });
    sheet.reload();
    sheet.markStored();
    SideList::of(sheet).read();
    // The tick box holds 是 when set. The next number is drawn after the head was emptied,
    // otherwise it would be lost again.
    if (sheet.head().text(u"counts") == u"是")
        drawNumber(sheet);
    tell(&sheet, u"发票存盘完成！"_s, Sign::Info);
}

// Those of the kind that the sheet makes. Without one its goods can be invoiced again.
void showSaved(WorkSheet &sheet)
{
    Session &session = sheet.session();
    // One letter serves twice: in the title and as the stored kind that the statement looks for.
    const QString side = isSale(sheet) ? u"销"_s : u"进"_s;
    const auto amount = [](const QString &field, const QString &title) {
        return GridColumn{ .field = field, .title = title, .width = 100, .format = u"0.00"_s };
    };
    // fapiaogl has a row for each document of an invoice, so the heads are grouped: two documents
    // of 100.00 and 50.00 make one invoice of 150.00, and the partners' names are joined. The kind
    // fx is selected though it has no column, because the statements for lines and deletion need
    // it together with the number.
    choose(&sheet, session,
        { .name = u"saved_invoices"_s,
            .title = side + u"项发票"_s,
            .key = u"fapiaoh"_s,
            .heads = rowsOf(session,
                uR"(
                select f.fapiaoh, f.fx, f.kaiprq, string_agg(distinct m.dwmch, '、') as dwmch, sum(f.kaipze) as kaipze, sum(f.je) as je, sum(f.she) as she, f.beizhu
                from fapiaogl f left join mchk m using (dwbh) where f.fx = '%1'
                group by f.fapiaoh, f.fx, f.kaiprq, f.beizhu order by f.kaiprq desc, f.fapiaoh desc limit 2000)"_s.arg(
                    side)),
            .lines = rowsOf(session, uR"(
                select d.djbh, g.spbh, g.spmch, g.shpgg, d.shl, d.hshj, d.hsje, d.shlv, d.je, d.she
                from fapiaodet d join fapiaogl f using (fapiaoh, djbh) join spkfk g using (spid)
                where f.fapiaoh = :fapiaoh and f.fx = :fx order by d.djbh, d.dj_sn)"_s),
            .headLayout = { KeptLayout::OwnColumns, u"fapiaogl"_s },
            .lineLayout = { KeptLayout::OwnColumns, u"fapiaodet"_s },
            .headColumns = { { u"fapiaoh"_s, u"发票号码"_s, 130 }, { u"kaiprq"_s, u"开票日期"_s, 92 },
                { u"dwmch"_s, u"单位名称"_s, 260 }, amount(u"kaipze"_s, u"开票总额"_s), amount(u"je"_s, u"金额"_s),
                amount(u"she"_s, u"税额"_s), { u"beizhu"_s, u"备注"_s, 160 } },
            .lineColumns
            = { { u"djbh"_s, u"单据编号"_s, 110 }, { u"spbh"_s, u"药品编号"_s, 84 }, { u"spmch"_s, u"药品名称"_s, 170 },
                { u"shpgg"_s, u"药品规格"_s, 100 }, { u"shl"_s, u"数量"_s, 64, u"0.##"_s },
                { u"hshj"_s, u"含税价"_s, 76, u"0.00##"_s }, amount(u"hsje"_s, u"含税金额"_s),
                { u"shlv"_s, u"税率"_s, 50, u"0.##"_s }, amount(u"je"_s, u"金额"_s), amount(u"she"_s, u"税额"_s) },
            .removal = { .caption = u"删除发票(&D)"_s,
                .question = u"确定要删除发票 %1 吗？里面的商品可以重新开票。"_s,
                .statements = { u"select delete_invoice(:fapiaoh, :fx, :username, :fdbs)"_s },
                .done = u"发票 %1 已删除"_s },
            .confirm = {},
            .cancel = u"关闭(&X)"_s,
            .none = u"还没有保存的发票"_s });
}

void removeDocument(WorkSheet &sheet)
{
    // The number is noted before settling, so that a new reading of the side list in between
    // cannot change which document goes.
    Values document = mine(sheet);
    document.set(u"djbh"_s, SideList::of(sheet).rows().text(u"djbh"));
    sheet.settle();
    Database &database = sheet.session().database();
    // Lines and document go together or not at all; otherwise a document without lines, or lines
    // without their document, could be left on the sheet.
    database.transaction([&] {
        for (const QString &table : { u"temp_fapiao_mx"_s, u"temp_fapiao_hz"_s })
            database.run(u"delete from %1 where clientid = :clientid and djbh = :djbh"_s.arg(table), document);
    });
    sheet.reload();
    SideList::of(sheet).read();
}

// Lists the documents on this sheet with the sums over them. Taking a row displays the document
// and changes nothing; removing one is a command of the sheet.
SideListKind chosenDocuments(Session &session)
{
    const auto amount = [](const QString &field, const QString &title) {
        return GridColumn{
            .field = field, .title = title, .width = 78, .format = u"0.00"_s, .footer = GridColumn::Footer::Sum
        };
    };
    return { .name = u"temp_fapiao_hz"_s,
        .rows =
            [&session](const Values &head) {
                return session.database().run(
                    u"select * from temp_fapiao_hz where clientid = :clientid order by djbh"_s, head);
            },
        .layout = { KeptLayout::OwnColumns, u"temp_fapiao_hz"_s },
        .columns = { { u"djbh"_s, u"单据编号"_s, 106 }, amount(u"yuankpze"_s, u"原开票总额"_s),
            amount(u"kaipze"_s, u"开票总额"_s), amount(u"je"_s, u"金额"_s), amount(u"she"_s, u"税额"_s),
            { u"ywy"_s, u"业务员"_s, 60 } },
        .opens = false,
        .onTaken = [](WorkSheet &sheet,
                       const Values &document) { OpenBillRedisplay(&sheet, document.value(u"djbh").toString()); } };
}

// All that is typed is in sight beside the documents.
QList<GridColumn> lineColumns()
{
    // Editable figures are yellow and summed in the footer. Quantities show decimals just where
    // there are some, money has two places.
    const auto typed = [](const QString &field, const QString &title, int width) {
        return GridColumn{ .field = field,
            .title = title,
            .width = width,
            .format = field == u"shl" ? u"0.##"_s : u"0.00"_s,
            .editable = true,
            .colour = QColor(255, 255, 0),
            .footer = GridColumn::Footer::Sum };
    };
    // A rate can be typed like the others, but a sum of percentages says nothing, so it has no
    // footer.
    GridColumn rate = typed(u"shlv"_s, u"税率"_s, 42);
    rate.format = u"0.##"_s;
    rate.footer = GridColumn::Footer::None;
    // The values of the tick are those that markAll writes and the statements test as xzflag = 1.
    return { { .field = u"xzflag"_s,
                 .title = u"选择"_s,
                 .width = 40,
                 .editable = true,
                 .ticked = u"1"_s,
                 .unticked = u"0"_s },
        { u"djbh"_s, u"单据编号"_s, 106 }, { u"spmch"_s, u"药品名称"_s, 130 }, { u"shpgg"_s, u"药品规格"_s, 88 },
        { u"dw"_s, u"单位"_s, 40 }, { u"yikfapsl"_s, u"已开票数量"_s, 80, u"0.##"_s }, typed(u"shl"_s, u"数量"_s, 46),
        { u"hshj"_s, u"含税价"_s, 56, u"0.00##"_s }, typed(u"hsje"_s, u"含税金额"_s, 72), rate,
        { u"dj"_s, u"单价"_s, 80, u"0.0000##"_s }, typed(u"je"_s, u"金额"_s, 64), typed(u"she"_s, u"税额"_s, 56),
        { u"spbh"_s, u"药品编号"_s, 80 }, { u"shpchd"_s, u"产地"_s, 80 } };
}

} // namespace

// Restores the head for lines left in the working table from an earlier session. The first
// document by number decides direction and partner; with no rows the head keeps its initial
// values. The table name is put into the statement as text, and its rows need djbh, dwbh and
// clientid. The column names of the answer are those of the head fields.
void showBegun(WorkSheet &sheet, const QString &chosen, const QString &purchases)
{
    Values asked = sheet.key();
    asked.set(u"purchases"_s, purchases);
    const Rows begun = sheet.session().database().run(
        u"select case (rule_of(h.djbh)).owed when 'yshye' then '销售' else :purchases end as direction, m.danwbh, "
        u"m.dwmch, "
        u"m.dwbh "
        "from %1 h join mchk m using (dwbh) where h.clientid = :clientid order by h.djbh limit 1"_s.arg(chosen),
        asked);
    if (!begun.isEmpty())
        sheet.head().setValues(begun.first().values());
}

// Asks when documents are already invoiced in the other book, the one named by the caller; a no
// ends the caller's step through an empty refusal. The numbers are joined with spaces and split
// again in the statement, so a number must not contain one.
void allowSecondInvoice(WorkSheet &sheet, const QString &other, const QStringList &documents)
{
    // Without group by the aggregates give exactly one row, so first() is there even if nothing
    // was found; the documents are then empty and no question is asked. At most five numbers are
    // named: for seven documents the text has five and 等.
    const Rows known = sheet.session().database().run(uR"(
        select array_to_string((array_agg(distinct djbh))[:5], '、') || case when count(distinct djbh) > 5 then '等' else '' end as documents,
               array_to_string((array_agg(distinct invoice))[:5], '、') as invoices
        from invoices_of(string_to_array(:documents, ' ')) where book = :other)"_s,
        { { u"other"_s, other }, { u"documents"_s, documents.join(u' ') } });
    const Rows::Row invoiced = known.first();
    if (!invoiced.text(u"documents").isEmpty()
        && !ask(&sheet,
            u"%1 在“%2”已经开过发票 %3。\n要再开一次吗？"_s.arg(
                invoiced.text(u"documents"), other, invoiced.text(u"invoices"))))
        throw Refused();
}

// Puts the functions above together into the sheet. A line is identified by client, document and
// line number, and temp_fapiao_hz is kept beside the lines. Typing in a line goes through
// takeTyped, which balances the amounts, and once the line is done through showSums. The partner
// and period in the head serve the choice of documents and are not part of what is asked about as
// unsaved.
WorkSheetKind invoices(Session &session)
{
    const QString today = session.today();
    return { .name = u"TFaPiao_GL_Frm"_s,
        .title = u"发票管理中心"_s,
        .opensEmpty = false,
        .head = { { .name = u"direction"_s,
                      .caption = u"业务类型："_s,
                      .kind = FieldSpec::Choice,
                      .width = 2,
                      .values = { purchases, sales },
                      .listedOnly = true },
            { .name = u"danwbh"_s, .caption = u"单位编号："_s, .kind = FieldSpec::Picked, .width = 2 },
            { .name = u"dwmch"_s, .caption = u"单位名称："_s, .kind = FieldSpec::Picked, .width = 4 },
            { .name = u"start_rq"_s, .caption = u"开始日期："_s, .kind = FieldSpec::Date, .width = 2 },
            { .name = u"end_rq"_s, .caption = u"结束日期："_s, .kind = FieldSpec::Date, .width = 2 },
            { .name = u"fapiaoh"_s, .caption = u"发票号码："_s, .width = 2 },
            { .name = u"fapiaodm"_s, .caption = u"发票代码："_s, .width = 2 },
            { .name = u"beizhu"_s, .caption = u"备注："_s, .width = 3 },
            { .name = u"kaiprq"_s, .caption = u"开票日期："_s, .kind = FieldSpec::Date, .width = 2 },
            { .name = u"shlv"_s, .caption = u"税率："_s, .kind = FieldSpec::Number, .width = 2 },
            { .name = u"counts"_s, .caption = u"自动跳号"_s, .kind = FieldSpec::Check, .width = 1 },
            { .name = u"dwbh"_s, .width = 0 } },
        .initial = { { u"direction"_s, purchases }, { u"start_rq"_s, firstOfMonth(today) },
            { u"end_rq"_s, lastOfMonth(today) } },
        .today = { u"kaiprq"_s },
        .notMissed = { u"direction"_s, u"danwbh"_s, u"dwmch"_s, u"start_rq"_s, u"end_rq"_s,
            u"counts"_s }, // for choosing documents
        .table = u"temp_fapiao_mx"_s,
        .lineKey = { u"clientid"_s, u"djbh"_s, u"dj_sn"_s },
        .beside = { u"temp_fapiao_hz"_s },
        .order = u"t.djbh, t.dj_sn"_s,
        .layout = { KeptLayout::OwnColumns, u"temp_fapiao_mx"_s },
        .columns = lineColumns(),
        .typed = { u"shl"_s, u"hsje"_s },
        .storesTyped = true, // what is chosen counts at once, also beside the documents
        .onField =
            [](WorkSheet &sheet, Field &changed) {
                // Either field can start the search; the text of the changed one is what is looked
                // for.
                if (changed.name() == u"danwbh" || changed.name() == u"dwmch")
                    choosePartner(sheet, changed.text());
                else if (changed.name() == u"counts")
                    drawNumber(sheet);
            },
        .onTyped = takeTyped,
        .afterLine = showSums,
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"选择单据(&A)"_s, .work = [&sheet] { addDocuments(sheet); } },
                { .caption = u"保存(&S)"_s, .work = [&sheet] { save(sheet); }, .isMain = true },
                { .caption = u"更新税额(&U)"_s, .work = [&sheet] { changeTax(sheet); } },
                { .caption = u"移除单据"_s, .work = [&sheet] { removeDocument(sheet); } },
                { .caption = u"已存发票(&E)"_s, .work = [&sheet] { showSaved(sheet); } },
                { .caption = u"打印(&P)"_s,
                    .work =
                        [&sheet] {
                            // The report reads stored lines, so a figure still in the editor must
                            // be written first.
                            sheet.settle();
                            report(sheet).preview(&sheet);
                        },
                    .startsGroup = true },
                { .caption = u"打印设计(&D)"_s, .work = [&sheet] { report(sheet).design(&sheet); } },
                { .caption = u"计算器(F5)"_s, .work = [&sheet] { startCalculator(sheet.session()); } },
                { .caption = u"退出(&T)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .lineCommands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"全选"_s, .work = [&sheet] { markAll(sheet, 1); } },
                { .caption = u"全不选"_s, .work = [&sheet] { markAll(sheet, 0); } } };
        },
        .side = [&session](WorkSheet &sheet) { return new SideList(sheet, chosenDocuments(session)); },
        .sideWidth = 266,
        .onOpened =
            [](WorkSheet &sheet) {
                sheet.setFocusProxy(sheet.head().field(u"direction")->widget());
                // Restored in this order: direction and partner from the documents left over, then
                // the footer note from their lines.
                showBegun(sheet, u"temp_fapiao_hz"_s, purchases);
                showCorrected(sheet);
                // Footer sums take ticked rows alone, so they agree with the statements that
                // filter by xzflag = 1. The function asks the lines at each call and therefore
                // follows a changed tick.
                sheet.grid().setFooterCounts(
                    [&lines = sheet.lines()](int row) { return lines.textAt(row, u"xzflag") == u"1"; });
            } };
}
