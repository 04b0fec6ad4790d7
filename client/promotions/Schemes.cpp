#include "client/promotions/Schemes.h"

#include "client/chooser/Chooser.h"
#include "client/promotions/Goods.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/Session.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"

#include <QAbstractItemView>

using namespace Qt::StringLiterals;

namespace {

const QPair<QString, QString> noPrice{ u"cxjg"_s, u"促销价不能为零,请修改促销价格!"_s };

FieldSpec box(const QString &name, const QString &caption, FieldSpec::Kind kind = FieldSpec::Number)
{
    return { .name = name, .caption = caption, .kind = kind, .width = 2 };
}

const QList<FieldSpec> period{ box(u"cxksrq"_s, u"开始日期"_s, FieldSpec::Date),
    box(u"cxkssj"_s, u"开始时间"_s, FieldSpec::Time), box(u"cxjsrq"_s, u"结束日期"_s, FieldSpec::Date),
    box(u"cxjssj"_s, u"结束时间"_s, FieldSpec::Time) };

const QList<QPair<QString, QString>> neededPeriod{ { u"cxksrq"_s, u"促销开始日期不能为空！"_s },
    { u"cxkssj"_s, u"促销开始时间不能为空！"_s }, { u"cxjsrq"_s, u"促销结束日期不能为空!"_s },
    { u"cxjssj"_s, u"促销结束时间不能为空!"_s } };

GridColumn typed(const QString &field, const QString &title)
{
    return { .field = field, .title = title, .width = 80, .editable = true, .colour = Qt::yellow };
}

const GridColumn listPrice{ .field = u"lshj"_s, .title = u"零售价"_s, .width = 80 };
const GridColumn rate{ .field = u"koul"_s, .title = u"扣率"_s, .width = 60, .editable = true };
const GridColumn special{ .field = u"is_tjsp"_s, .title = u"是否特价"_s, .width = 76, .editable = true };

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

void showNumber(WorkSheet &sheet) { sheet.head().setText(u"FangAnCode", sheet.key().value(u"cxfabh").toString()); }

// What the head says counts for each line, whatever stands in it.
void refuseZeros(WorkSheet &sheet, const PromotionKind &scheme)
{
    for (const auto &[column, complaint] : scheme.notZero) {
        if (Field *const field = sheet.head().field(column)) {
            if (scheme.isWhole ? field->text().toInt() > 0 : field->text().toDouble() > 0)
                continue;
            sheet.head().focus(*field);
            throw Refused(complaint);
        }
        for (int row = 0; row < sheet.lines().count(); ++row) {
            if (sheet.lines().valueAt(row, column).toDouble() > 0)
                continue;
            sheet.lines().moveTo(row);
            sheet.grid().setFocus();
            sheet.grid().setCurrentField(column);
            throw Refused(complaint);
        }
    }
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
                u"select spbh, spmch, shpgg, shengccj, cxjg, lshj from cuxfamx_save where cxfabh = :cxfabh order by plh"_s),
            .headLayout = { KeptLayout::OwnColumns, u"cxjkdt_tiqu"_s },
            .lineLayout = { KeptLayout::OwnColumns, u"cxjkdt_tiqu_mx"_s },
            .removal = { .caption = u"删除单据"_s,
                .question = u"确定删除保存促销方案吗？"_s,
                .statements = { u"delete from cuxfamx_save where cxfabh = :cxfabh"_s,
                    u"delete from cuxfahz_save where cxfabh = :cxfabh"_s },
                .done = u"促销方案删除成功"_s },
            .none = u"还没有保存的促销方案，请先在促销方案监控大厅保存！"_s });
    if (!chosen)
        return;
    Values which = sheet.key();
    which.set(u"kept"_s, chosen->head.value(u"cxfabh"));
    session.database().run(uR"(
        insert into temp_cuxfamx (cxfabh, plh, youxj, {columns})
        select :cxfabh, row_number() over (order by plh) + (select coalesce(max(plh), 0) from temp_cuxfamx where cxfabh = :cxfabh),
               youxj, {columns}
        from cuxfamx_save where cxfabh = :kept)"_s.replace(u"{columns}"_s,
                               u"spid, spbh, spmch, shpgg, shpchd, shengccj, lshj, koul, is_tjsp, cxjg, cxshl, cxje, "
                               "zengpshl, cxkoul"_s),
        which);
    sheet.head().setValues(
        { { u"FangAnName"_s, chosen->head.value(u"cxfamch") }, { u"Remark"_s, chosen->head.value(u"beizhu") } });
    sheet.reload();
    sheet.markChanged();
    tell(&sheet, u"促销方案提取完成"_s, Sign::Info);
}

void setRate(WorkSheet &sheet)
{
    sheet.settle();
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

const QList<PromotionKind> &promotionKinds()
{
    const auto number = [](const QString &name, const QString &caption) { return box(name, caption); };
    const auto title = [](const QString &complaint) { return QPair(u"FangAnName"_s, complaint); };
    static const QList<PromotionKind> all{
        { .kind = 1,
            .series = u"CXS"_s,
            .page = u"限时"_s,
            .save = u"保存（限时）(&S)"_s,
            .note = u"限时促销方案制作"_s,
            .head = period + QList{ number(u"koul"_s, u"扣  率"_s) },
            .initial = { { u"cxkssj"_s, u"00:00:01"_s }, { u"cxjssj"_s, u"23:59:59"_s }, { u"koul"_s, u"100"_s } },
            .today = { u"rq"_s, u"cxksrq"_s, u"cxjsrq"_s },
            .needed = QList{ title(u"促销方案名称不能为空！"_s) } + neededPeriod,
            .needsHeadFirst = false,
            .none = u"促销商品明细项不能为空,请添加商品！"_s,
            .notZero = { noPrice },
            .columns = { typed(u"cxjg"_s, u"促销价"_s), listPrice, rate, special },
            .layout = { KeptLayout::OwnColumns, u"cuxfamx_1"_s },
            .typed = { u"cxjg"_s },
            .done = u"限时促销单保存完成"_s },
        { .kind = 2,
            .series = u"CXL"_s,
            .page = u"限量"_s,
            .save = u"保存（限量）(&S)"_s,
            .note = u"限购促销方案制作"_s,
            .head = { number(u"cxshl"_s, u"促销数量"_s) },
            .initial = { { u"cxshl"_s, u"2"_s } },
            .needed = { title(u"限量促销方案名称不能为空！"_s), { u"cxshl"_s, u"促销数量不能为空！"_s } },
            .none = u"限量促销商品明细项不能为空,请添加商品！"_s,
            .notZero = { noPrice, { u"cxshl"_s, u"促销数量不能为零,请修改促销数量!"_s } },
            .columns = { typed(u"cxshl"_s, u"限购数量"_s), typed(u"cxjg"_s, u"限购价"_s), listPrice, rate, special },
            .layout = { KeptLayout::OwnColumns, u"cuxfamx_2"_s },
            .typed = { u"cxjg"_s },
            .done = u"限量促销单保存完成"_s },
        { .kind = 3,
            .series = u"CMZ"_s,
            .page = u"买赠"_s,
            .save = u"保存（买赠）(&S)"_s,
            .note = u"买赠促销方案制作"_s,
            .head = { number(u"cxshl"_s, u"购买数量"_s), number(u"zengpshl"_s, u"赠品数量"_s) },
            .initial = { { u"cxshl"_s, u"2"_s }, { u"zengpshl"_s, u"1"_s } },
            .needed = { title(u"买赠促销方案名称不能为空！"_s), { u"cxshl"_s, u"购买数量不能为空！"_s },
                { u"zengpshl"_s, u"赠品数量不能为空！"_s } },
            .none = u"买赠促销商品明细项不能为空,请添加商品！"_s,
            .notZero = { { u"cxshl"_s, u"购买数量不能为零,请修改购买数量!"_s },
                { u"zengpshl"_s, u"赠品数量不能为零,请修改赠品数量!"_s } },
            .columns = { listPrice, typed(u"cxjg"_s, u"促销价"_s), typed(u"cxshl"_s, u"购买数量"_s),
                typed(u"zengpshl"_s, u"赠品数量"_s), special, rate },
            .layout = { KeptLayout::OwnColumns, u"cuxfamx_3"_s },
            .typed = { u"cxjg"_s },
            .done = u"买赠促销单保存完成"_s },
        { .kind = 4,
            .series = u"CKB"_s,
            .page = u"捆绑"_s,
            .save = u"保存（捆绑）(&S)"_s,
            .note = u"捆绑促销方案制作"_s,
            .needed = { title(u"捆绑促销方案名称不能为空！"_s) },
            .none = u"捆绑促销商品明细项不能为空,请添加商品！"_s,
            .notZero = { { u"cxshl"_s, u"促销数量不能为零,请修改促销数量!"_s } },
            .columns = { typed(u"cxshl"_s, u"促销数量"_s), typed(u"cxjg"_s, u"促销价"_s), listPrice, special },
            .layout = { KeptLayout::OwnColumns, u"cuxfamx_4"_s },
            .typed = { u"cxshl"_s, u"cxjg"_s },
            .done = u"捆绑促销单保存完成"_s },
        { .kind = 5,
            .series = u"CJL"_s,
            .page = u"满加钱送礼"_s,
            .save = u"保存(&S)"_s,
            .note = u"注意：下面填写的品种是礼品。比如客户购物满28元，赠送三黄片1盒，填写成：三黄片 促销价：0元 "
                    u"促销金额：28\n"
                    "比如客户购物满28元，加1元送阿莫西林颗粒1盒，填写成：阿莫西林颗粒 促销价：1元 促销金额：28"_s,
            .head = { number(u"cxje"_s, u"促销金额"_s) },
            .initial = { { u"cxje"_s, u"28"_s } },
            .needed = { title(u"满足金额送礼品促销方案名称不能为空！"_s), { u"cxje"_s, u"促销金额不能为空！"_s } },
            .none = u"满足金额送礼品促销商品明细项不能为空,请添加商品！"_s,
            .notZero = { { u"cxje"_s, u"促销金额不能为零,请修改促销金额!"_s } },
            .columns = { typed(u"cxjg"_s, u"促销价"_s), { .field = u"cxje"_s, .title = u"促销金额"_s, .width = 80 },
                listPrice, special },
            .layout = { KeptLayout::OwnColumns, u"cuxfamx_5"_s },
            .typed = { u"cxjg"_s },
            .done = u"满足金额送礼品促销单保存完成"_s },
        { .kind = 8,
            .series = u"CBJ"_s,
            .page = u"买多逢偶数半价"_s,
            .save = u"保存(&S)"_s,
            .note = u"买第1盒原件第2盒半价第3盒原件第4盒半价(逢偶数半价)"_s,
            .needed = { title(u"促销方案名称不能为空！"_s) },
            .none = u"礼品促销商品明细项不能为空,请添加商品！"_s,
            .layout = { KeptLayout::Lists, u"BuyEvenHalfPrice"_s, u"买多缝偶数半价"_s },
            .done = u"买多逢偶数半价促销单保存完成"_s },
        { .kind = 7,
            .series = u"CLJ"_s,
            .page = u"买多立减"_s,
            .save = u"保存(&S)"_s,
            .note = u"买X盒立减Y元"_s,
            .head = { number(u"cxshl"_s, u"购买数量"_s), number(u"cxje"_s, u"立减金额"_s) },
            .initial = { { u"cxshl"_s, u"0"_s }, { u"cxje"_s, u"0"_s } },
            .needed = { title(u"促销方案名称不能为空！"_s) },
            .none = u"礼品促销商品明细项不能为空,请添加商品！"_s,
            .notZero
            = { { u"cxshl"_s, u"促销数量填写错误,请重新填写！"_s }, { u"cxje"_s, u"促销金额填写错误,请重新填写！"_s } },
            .isWhole = true,
            .layout = { KeptLayout::Lists, u"SubtractMoney"_s, u"买X盒立减Y元"_s },
            .done = u"买买X盒立减Y元促销单保存完成"_s },
    };
    return all;
}

WorkSheetKind schemeSheet(Session &session, const PromotionKind &scheme)
{
    Values initial{ { u"youxj"_s, QString::number(scheme.kind) }, { u"FangAnName"_s, QString() },
        { u"Remark"_s, QString() } };
    initial.set(scheme.initial);
    // These two start from the list price; nothing of theirs is asked twice, and their head stays for the next one.
    const bool isSimple = scheme.kind == 7 || scheme.kind == 8;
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
                .none = isSimple ? u"记录数为零,请重新选择!"_s : QString(),
                .takesEmpty = isSimple },
            .thenTypes = !scheme.typed.isEmpty() } },
        .posts = u"SPRetail_PromotionManage"_s,
        .none = scheme.none,
        .done = scheme.done,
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
        .beforePost = [scheme](WorkSheet &sheet) { refuseZeros(sheet, scheme); },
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
    if (scheme.kind == 1)
        kind.onTyped = [](WorkSheet &sheet, const QString &column) {
            if (column != u"cxjg" || sheet.lines().number(u"cxjg") != 0)
                return;
            const QString what = sheet.lines().text(u"cxjg").isEmpty() ? u"空"_s : u"零"_s;
            throw Refused::titled(u"错误提示！"_s, u"cxjg输入值不能为%1，请重新填写"_s.arg(what));
        };
    return kind;
}

namespace {

void change(WorkSheet &sheet, const Values &scheme)
{
    if (!sheet.mayDrop())
        return;
    sheet.renew();
    const QString copy = u"select copy_rows('cuxfamx', 'temp_cuxfamx', 'cxfabh', :scheme, "
                         "jsonb_build_object('cxfabh', cast(:cxfabh as text), 'lastmodifydatetime', localtimestamp))"_s;
    Values which = sheet.key();
    which.set(u"scheme"_s, scheme.value(u"cxfabh"));
    sheet.session().database().run(copy, which);
    sheet.reload();
    sheet.head().setValues(scheme);
    sheet.head().setValues({ { u"FangAnCode"_s, scheme.value(u"cxfabh") },
        { u"FangAnName"_s, scheme.value(u"cxfamch") }, { u"Remark"_s, scheme.value(u"beizhu") } });
}

void removeGoods(WorkSheet &sheet, bool everywhere)
{
    sheet.settle();
    if (sheet.lines().isEmpty())
        return;
    const QString name = sheet.lines().text(u"spmch");
    const QString question
        = everywhere ? u"确定要删除所有优<先级=95>促销方案里的商品%1吗？"_s : u"确定要删除此商品%1吗？"_s;
    if (!ask(&sheet, question.arg(name), { .buttons = Question::OkCancel }))
        return;
    const Values goods = sheet.lines().values();
    sheet.lines().remove();
    if (everywhere)
        sheet.session().database().run(u"delete from cuxfamx where youxj = 95 and spid = :spid"_s, goods);
    tell(&sheet, everywhere ? u"所有优<先级=95>促销方案里的商品%1成功!"_s.arg(name) : u"删除成功!"_s, Sign::Info);
}

void removeScheme(WorkSheet &sheet)
{
    SideList &list = SideList::of(sheet);
    if (list.rows().isEmpty())
        throw Refused(u"没有记录被选择！"_s);
    const Values scheme = list.rows().values();
    Database &database = sheet.session().database();
    database.transaction([&] {
        database.run(u"delete from cuxfahz where cxfabh = :cxfabh"_s, scheme);
        database.run(u"delete from cuxfamx where cxfabh = :cxfabh"_s, scheme);
    });
    list.read();
    tell(&sheet, u"促销方案编号%1删除成功!"_s.arg(scheme.value(u"cxfabh").toString()), Sign::Info);
}

QWidget *schemeList(WorkSheet &sheet)
{
    auto *const list = new SideList(sheet,
        { .rows = rowsOf(sheet.session(), u"select * from cuxfahz where youxj = 95 order by cxfamch, cxfabh"_s),
            .layout = { KeptLayout::OwnColumns, u"cuxfahz_95"_s },
            .columns = { { .field = u"cxfamch"_s, .title = u"促销项目名称"_s, .width = 150 },
                { .field = u"cxfabh"_s, .title = u"促销项目编号"_s, .width = 104 },
                { .field = u"youxj"_s, .title = u"优先级"_s, .width = 52 } },
            .opens = false,
            .onTaken = change });
    QObject::connect(list->grid().view(), &QAbstractItemView::clicked, &sheet,
        [&sheet, list] { guarded(&sheet, [&] { change(sheet, list->rows().values()); }); });
    return list;
}

} // namespace

WorkSheetKind manyBoxes(Session &session)
{
    const QString today = session.today();
    const PromotionKind scheme{ .kind = 95,
        .series = u"CZK"_s,
        .page = u"促销方案明细"_s,
        .save = u"保存促销方案(&S)"_s,
        .note = u"某个商品：满1盒95折，满2盒90折，满3盒85折；只设置了3个方案时，买4盒、5盒也是85折。"
                "到了结束日期不会停止，要停止请删除方案"_s,
        .head = period + QList{ box(u"cxshl"_s, u"购买数量"_s), box(u"cxkoul"_s, u"促销扣率"_s) },
        .initial = { { u"cxksrq"_s, today }, { u"cxkssj"_s, u"00:00:00"_s }, { u"cxjsrq"_s, today },
            { u"cxjssj"_s, u"23:59:59"_s }, { u"cxshl"_s, u"2"_s }, { u"cxkoul"_s, u"88"_s } },
        .needed = QList{ QPair(u"FangAnName"_s, u"买赠促销方案名称不能为空！"_s) } + neededPeriod
            + QList{ QPair(u"cxshl"_s, u"购买数量不能为空！"_s), QPair(u"cxkoul"_s, u"促销扣率不能为空！"_s) },
        .needsHeadFirst = false,
        .none = u"满XX盒打xx折扣促销商品明细项不能为空,请添加商品！"_s,
        .notZero = { { u"cxshl"_s, u"购买数量不能为零,请修改购买数量!"_s },
            { u"cxkoul"_s, u"促销扣率不能为零,请修改促销扣率!"_s } },
        .layout = { KeptLayout::Lists, u"temp_cuxfamx2"_s, u"促销方案明细"_s },
        .done = u"保存促销方案成功!"_s };
    WorkSheetKind kind = schemeSheet(session, scheme);
    kind.name = u"TFrmPromotion_zhkcx"_s;
    kind.remove.clear();
    kind.finders.first().caption = u"添加促销品种(&F)"_s;
    kind.sideWidth = 320;
    kind.side = schemeList;
    kind.onPosted = [](WorkSheet &sheet, const Values &) { SideList::of(sheet).read(); };
    kind.onNew = [](WorkSheet &sheet) { // the next grade runs as long as this one
        sheet.head().setValues({ { u"FangAnName"_s, QString() }, { u"Remark"_s, QString() }, { u"cxshl"_s, u"2"_s },
            { u"cxkoul"_s, u"88"_s } });
        showNumber(sheet);
    };
    kind.commands = [](WorkSheet &sheet) -> QList<Command> {
        return { { .caption = u"保存促销方案(&S)"_s, .name = u"post"_s, .isMain = true },
            { .caption = u"增加(&A)"_s,
                .work =
                    [&sheet] {
                        if (sheet.mayDrop())
                            sheet.renew();
                    } },
            { .caption = u"刷新(&R)"_s, .work = [&sheet] { SideList::of(sheet).read(); } },
            { .caption = u"删除促销方案"_s, .work = [&sheet] { removeScheme(sheet); }, .startsGroup = true },
            { .caption = u"网格宽度设置(&W)"_s, .name = u"layout"_s, .startsGroup = true },
            { .caption = u"退出(&Q)"_s, .name = u"close"_s } };
    };
    kind.lineCommands = [](WorkSheet &sheet) -> QList<Command> {
        return { { .caption = u"删除本促销方案明细此商品"_s,
                     .work = [&sheet] { removeGoods(sheet, false); },
                     .shortcut = QKeySequence(u"Ctrl+Del"_s) },
            { .caption = u"删除所有《满xx盒打xx折扣》促销方案里选中此商品"_s,
                .work = [&sheet] { removeGoods(sheet, true); } } };
    };
    kind.onOpened = [](WorkSheet &sheet) {
        showNumber(sheet);
        sheet.session().database().run(
            u"delete from temp_cuxfamx where LastModifyDateTime < localtimestamp - interval '24 hours'"_s);
    };
    return kind;
}
