#include "client/promotions/kinds/SchemeSheet.h"

#include "client/chooser/Chooser.h"
#include "client/promotions/kinds/Goods.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

QList<GridColumn> goodsColumns()
{
    return { { .field = u"plh"_s, .title = u"排列号"_s, .width = 56 },
        { .field = u"youxj"_s, .title = u"优先级"_s, .width = 56 },
        { .field = u"spbh"_s, .title = u"编号"_s, .width = 84 },
        { .field = u"spmch"_s, .title = u"名称"_s, .width = 160 },
        { .field = u"shpgg"_s, .title = u"规格"_s, .width = 96 },
        { .field = u"shengccj"_s, .title = u"生产厂商"_s, .width = 150, .editable = true },
        { .field = u"shpchd"_s, .title = u"产地"_s, .width = 70 } };
}

// --- what the sheets do ---

// A price that nobody has typed gives the article away.
void checkPresents(WorkSheet &sheet)
{
    QStringList free;
    sheet.lines().eachRow([&] {
        if (sheet.lines().number(u"cxjg") == 0)
            free += sheet.lines().text(u"spmch");
    });
    if (!free.isEmpty() && !ask(&sheet, u"%1的促销价为零，将免费赠送，确定吗？"_s.arg(free.join(u'、'))))
        throw Refused();
}

// Mistyped numbers. What can't be meant is refused.
void checkDoubts(WorkSheet &sheet)
{
    Values values = sheet.known();
    values.set(u"head"_s, filled(sheet.head().values()));
    const Rows found = sheet.session().database().run(uR"(
        select doubt from temp_cuxfamx t,
            doubtful_offer(jsonb_populate_record(null::cuxfamx, to_jsonb(t) || cast(:head as jsonb))) doubt
        where t.cxfabh = :cxfabh and doubt <> '' order by t.plh)"_s,
        values);
    QStringList doubts;
    for (const Rows::Row row : found)
        doubts += row.text(u"doubt");
    if (constexpr int most = 5; doubts.size() > most)
        doubts = doubts.first(most) + QStringList{ u"……共 %1 种商品"_s.arg(found.count()) };
    if (!doubts.isEmpty() && !ask(&sheet, doubts.join(u'\n') + u"\n确定要这样促销吗？"_s, { .sign = Sign::Warning }))
        throw Refused();
}

// What the head says counts for each line, whatever stands in it.
void checkScheme(WorkSheet &sheet, const PromotionKind &scheme)
{
    checkPeriod(sheet.head().values());
    for (const auto &[column, complaint] : scheme.notZero) {
        if (Field *const field = sheet.head().field(column)) {
            if (scheme.takes(field->text().toDouble()))
                continue;
            sheet.head().focus(*field);
            throw Refused(complaint);
        }
        for (int row = 0; row < sheet.lines().count(); ++row) {
            if (scheme.takes(sheet.lines().valueAt(row, column).toDouble()))
                continue;
            sheet.lines().moveTo(row);
            sheet.grid().setFocus();
            sheet.grid().setCurrentField(column);
            throw Refused(complaint);
        }
    }
    if (scheme.mayBeFree && !scheme.isReward)
        checkPresents(sheet);
    checkDoubts(sheet);
}

void takeKept(WorkSheet &sheet, const PromotionKind &scheme)
{
    sheet.settle();
    Session &session = sheet.session();
    const QString title = u"提取促销方案"_s;
    const std::optional<Chosen> chosen = choose(&sheet, session,
        { .name = u"TLs_cxjkdt_tiqu"_s,
            .title = title,
            .key = u"cxfabh"_s,
            .heads = rowsOf(session,
                u"select cxfabh, cxfamch, rq, beizhu from cuxfahz_save where cxfabh like '%1%' order by cxfabh"_s.arg(
                    scheme.series)),
            .lines = rowsOf(session,
                u"select g.spbh, g.spmch, g.shpgg, g.shengccj, k.cxjg, g.lshj "
                "from cuxfamx_save k join spkfk g using (spid) where k.cxfabh = :cxfabh order by k.plh"_s),
            .headLayout = { KeptLayout::OwnColumns, u"cxjkdt_tiqu"_s },
            .lineLayout = { KeptLayout::OwnColumns, u"cxjkdt_tiqu_mx"_s },
            .headColumns = { { .field = u"cxfabh"_s, .title = u"方案编号"_s, .width = 120 },
                { .field = u"cxfamch"_s, .title = u"方案名称"_s, .width = 300 },
                { .field = u"rq"_s, .title = u"日期"_s, .width = 92 },
                { .field = u"beizhu"_s, .title = u"备注"_s, .width = 200 } },
            .removal = { .caption = u"删除单据"_s,
                .question = u"确定删除保存促销方案吗？"_s,
                .statements = { u"delete from cuxfamx_save where cxfabh = :cxfabh"_s,
                    u"delete from cuxfahz_save where cxfabh = :cxfabh"_s },
                .done = u"促销方案删除成功"_s },
            .none = u"还没有保存的促销方案，请先在促销方案监控大厅保存！"_s });
    if (!chosen)
        return;
    takeLines(sheet, u"cuxfamx_save"_s, chosen->head, scheme.today);
    sheet.markChanged();
    tell(&sheet, u"促销方案提取完成"_s, Sign::Info);
}

void setRate(WorkSheet &sheet)
{
    sheet.settle();
    if (sheet.head().text(u"koul").toDouble() <= 0)
        throw Refused(u"扣率填写有误,请重新填写！"_s);
    if (sheet.lines().isEmpty() || !ask(&sheet, u"确定修改扣率吗？"_s))
        return;
    sheet.session().database().run(uR"(
        update temp_cuxfamx set koul = cast(:koul as numeric), cxjg = round(lshj * cast(:koul as numeric) / 100, 2)
        where cxfabh = :cxfabh)"_s,
        sheet.known());
    sheet.reload();
    tell(&sheet, u"扣率修改完成！"_s, Sign::Info);
}

} // namespace

void takeLines(WorkSheet &sheet, const QString &table, const Values &scheme, const QStringList &fresh)
{
    Values which = sheet.key();
    which.set(u"scheme"_s, scheme.value(u"cxfabh"));
    QString copy = uR"(
        insert into temp_cuxfamx (cxfabh, plh, spid, {goods}, {offer})
        select :cxfabh, row_number() over (order by plh) + (select coalesce(max(plh), 0) from temp_cuxfamx where cxfabh = :cxfabh),
               spid, {goods}, {offer}
        from (select plh, spid, {offer} from {table} where cxfabh = :scheme) l
        join (select spid, {goods} from spkfk) g using (spid)
        where spid not in (select spid from temp_cuxfamx where cxfabh = :cxfabh))"_s;
    copy.replace(u"{table}"_s, table);
    copy.replace(u"{goods}"_s, u"spbh, spmch, shpgg, shpchd, shengccj, lshj, is_tjsp"_s);
    copy.replace(u"{offer}"_s, u"youxj, koul, cxjg, cxshl, cxje, zengpshl, cxkoul, cxksrq, cxkssj, cxjsrq, cxjssj"_s);
    sheet.session().database().run(copy, which);
    sheet.reload();
    sheet.head().setValues({ { u"FangAnName"_s, scheme.value(u"cxfamch") }, { u"Remark"_s, scheme.value(u"beizhu") } });
    for (Field *const field : sheet.head().fields()) {
        if (!sheet.lines().has(field->name()) || fresh.contains(field->name()))
            continue;
        QSet<QString> said;
        for (int row = 0; row < sheet.lines().count(); ++row)
            said += sheet.lines().textAt(row, field->name());
        field->setText(said.size() == 1 ? *said.cbegin() : QString());
    }
}

void showNumber(WorkSheet &sheet) { sheet.head().setText(u"FangAnCode", sheet.key().value(u"cxfabh").toString()); }

WorkSheetKind schemeSheet(Session &session, const PromotionKind &scheme)
{
    Values initial{ { u"youxj"_s, QString::number(scheme.kind) }, { u"FangAnName"_s, QString() },
        { u"Remark"_s, QString() } };
    initial.set(scheme.initial);
    const bool isSimple = scheme.startsAtListPrice; // nothing is asked twice, and the head stays for the next one
    const bool hasRate = scheme.initial.contains(u"koul");
    QStringList typedInHead{ u"FangAnName"_s };
    for (const FieldSpec &field : scheme.head)
        if (field.name != u"koul")
            typedInHead += field.name;

    WorkSheetKind kind{ .name = scheme.series,
        .title = scheme.page,
        .owner = WorkSheetKind::Owner::Sheet,
        .closing = WorkSheetKind::Closing::Drops,
        .note = scheme.note,
        .head = QList<FieldSpec>{ { .name = u"FangAnCode"_s, .caption = u"单据编号"_s, .width = 2, .readOnly = true },
                    { .name = u"FangAnName"_s, .caption = u"方案名称"_s, .width = 4, .required = true },
                    { .name = u"rq"_s, .caption = u"制单日期"_s, .kind = FieldSpec::Date, .width = 2 },
                    { .name = u"Remark"_s, .caption = u"备注"_s, .width = 4 },
                    { .name = u"youxj"_s, .caption = u"优先级"_s, .width = 2, .readOnly = true } }
            + scheme.head,
        .initial = initial,
        .today = scheme.today,
        .needed = scheme.needed,
        .needsHeadFirst = scheme.needsHeadFirst,
        .headTyped = typedInHead,
        .table = u"temp_cuxfamx"_s,
        .key = { u"cxfabh"_s },
        .drawKey = [&session, series = scheme.series] { return nextNumber(session, series); },
        .order = u"t.plh"_s,
        .number = u"plh"_s,
        .layout = scheme.layout,
        .columns = scheme.columns.isEmpty() ? QList<GridColumn>() : goodsColumns() + scheme.columns,
        .typed = scheme.typed,
        .typesOne = true,
        .remove = isSimple ? u"删除商品"_s : u"删除促销商品"_s,
        .removeQuestion = isSimple ? QString() : u"确定删除商品？"_s,
        .removed = isSimple ? QString() : u"商品删除成功"_s,
        .finders = { { .caption = u"添加商品(助记码/编号/名称/条码)(&F)"_s,
            .adds = { .rows = promotedGoods(
                          session, { .anywhere = !isSimple, .also = isSimple ? u"g.lshj as cxjg"_s : u"0 as cxjg"_s }),
                .layout = u"cxsp_SubtractMoney"_s,
                .title = u"促销选择商品"_s,
                .none = u"记录数为零,请重新选择!\n停用的和特价的商品不能促销。"_s,
                .takesEmpty = isSimple,
                .twice = u"此商品已经在方案里了！"_s },
            .thenTypes = !scheme.typed.isEmpty() } },
        .posts = u"SPRetail_PromotionManage"_s,
        .none = scheme.none,
        .done = scheme.done,
        .switchedBy = u"启用商品促销"_s,
        .onNew =
            [initial, isSimple](WorkSheet &sheet) {
                Values again = initial;
                if (isSimple)
                    again = { { u"FangAnName"_s, QString() } };
                else if (sheet.head().field(u"koul"))
                    again.set(u"koul"_s, sheet.head().text(u"koul"));
                sheet.head().setValues(again);
                showNumber(sheet);
            },
        .onNewLine = [](WorkSheet &sheet) { sheet.lines().set(sheet.head().values()); },
        .beforeLine = [](WorkSheet &sheet) { checkOffer(sheet.lines()); },
        .beforePost = [scheme](WorkSheet &sheet) { checkScheme(sheet, scheme); },
        .commands = [scheme, isSimple, hasRate](WorkSheet &sheet) -> QList<Command> {
            QList<Command> all{ { .caption = scheme.save, .name = u"post"_s, .isMain = true } };
            if (!isSimple)
                all += { .caption = u"提取促销方案"_s, .work = [&sheet, scheme] { takeKept(sheet, scheme); } };
            if (hasRate)
                all += { .caption = u"快速修改扣率"_s, .work = [&sheet] { setRate(sheet); } };
            return all
                + QList<Command>{ { .caption = u"网格宽度设置"_s, .name = u"layout"_s, .startsGroup = true },
                      { .caption = u"关闭(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .onOpened = showNumber };
    kind.onTyped = scheme.onTyped;
    return kind;
}
