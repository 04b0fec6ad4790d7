/*
 * Describes the worksheet for the table hyxgspmx, whose lines carry a promotion price, a quantity
 * limit and a period for each article. The result is mostly data: fields of the head, columns,
 * texts and a query, to which the functions above it are attached as commands and checks. The
 * commands that renumber or change lines first settle the sheet, then update the table by SQL, and
 * reload so that the sheet shows what was stored. The numbers in xlh decide the order of the
 * lines.
 */
#include "client/promotions/DailyLimits.h"

#include "client/promotions/SettingBox.h"
#include "client/promotions/kinds/Goods.h"
#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

// Text that isn't a whole number is read as 0, so an empty field, 0, -1 and 2.5 are all refused
// with the given complaint.
int limit(WorkSheet &sheet, const QString &complaint)
{
    const int quantity = sheet.head().text(u"xgshl").toInt();
    if (quantity <= 0)
        throw Refused(complaint);
    return quantity;
}

// Up or down by one; its neighbour goes the other way.
void move(WorkSheet &sheet, int step)
{
    // What is still being typed is stored first, or the reload at the end would lose it.
    sheet.settle();
    const Dataset &lines = sheet.lines();
    const int row = lines.currentRow(), neighbour = row + step;
    if (lines.isEmpty())
        return;
    // At the first or last line there is no neighbour, and the empty text stands in for its spid.
    const Values moved{ { u"spid"_s, lines.text(u"spid") }, { u"step"_s, step },
        { u"other"_s, neighbour >= 0 && neighbour < lines.count() ? lines.textAt(neighbour, u"spid") : QString() } };
    // With step 1 the numbers 3 and 4 become 4 and 3. This is a swap only if the two are one
    // apart, as they are after numberAnew: 10 and 20 would become 11 and 19 and keep their order.
    // Lines are found by spid alone.
    sheet.session().database().run(u"update hyxgspmx set xlh = xlh + case spid when :spid then cast(:step as integer) "
                                   "else -cast(:step as integer) end where spid in (:spid, :other)"_s,
        moved);
    sheet.reload();
    // The reload may put the line in another row, so it is found again by its spid, and the same
    // command can be given several times in a row.
    sheet.lines().locate({ { u"spid"_s, moved.value(u"spid") } });
}

// Those that are shown, in their order.
void numberAnew(WorkSheet &sheet)
{
    sheet.settle();
    QStringList goods;
    // Lines that the sheet doesn't show at the moment aren't collected and keep their old numbers.
    for (int row = 0; row < sheet.lines().count(); ++row)
        goods += sheet.lines().textAt(row, u"spid");
    // The place in the list becomes the number, counted from 1: for the goods C,A,B the update
    // gives C 1, A 2 and B 3. The list is split at commas, so a spid must not contain one. An
    // empty list changes nothing.
    sheet.session().database().run(uR"(
        update hyxgspmx t set xlh = o.place from unnest(string_to_array(:goods, ',')) with ordinality o(spid, place)
        where t.spid = o.spid)"_s,
        { { u"goods"_s, goods.join(u',') } });
    sheet.reload();
}

void changeAll(WorkSheet &sheet)
{
    sheet.settle();
    // Head, period and quantity are checked before the update, because it has no condition: it
    // overwrites both dates and the quantity of every line in the table, including those that were
    // set one by one. Promotion prices stay as they are.
    sheet.checkHead();
    checkPeriod(sheet.known());
    limit(sheet, u"限购数量填写有误请重新填写"_s);
    sheet.session().database().run(
        u"update hyxgspmx set cxksrq = :cxksrq, cxjsrq = :cxjsrq, xgshl = cast(:xgshl as numeric)"_s, sheet.known());
    sheet.reload();
    tell(&sheet, u"更新成功！"_s, Sign::Info);
}

} // namespace

// The members must be given in the order in which WorkSheetKind declares them, as C++ demands of
// designated initialisers. An article that is added brings its list price lshj as cxjg, so the
// promotion price starts there and is then typed over.
WorkSheetKind dailyLimits(Session &session)
{
    // For the columns whose values make up the offer: they can be edited and are marked in yellow.
    const auto typed = [](const QString &field, const QString &title, int width) {
        return GridColumn{ .field = field, .title = title, .width = width, .editable = true, .colour = Qt::yellow };
    };
    return { .name = u"TLs_cx_hyxgspmx"_s,
        .title = u"会员限购商品明细"_s,
        .owner = WorkSheetKind::Owner::Shop,
        .head = { { .name = u"cxksrq"_s, .caption = u"开始日期"_s, .kind = FieldSpec::Date, .width = 2 },
            { .name = u"cxjsrq"_s, .caption = u"结束日期"_s, .kind = FieldSpec::Date, .width = 2 },
            { .name = u"xgshl"_s, .caption = u"促销数量"_s, .kind = FieldSpec::Number, .width = 2 } },
        .initial = { { u"xgshl"_s, u"2"_s } },
        .today = { u"cxksrq"_s, u"cxjsrq"_s },
        .needed = { { u"cxksrq"_s, u"开始日期不能为空"_s }, { u"cxjsrq"_s, u"结束日期不能为空"_s } },
        .needsHeadFirst = true,
        .notMissed = { u"cxksrq"_s, u"cxjsrq"_s, u"xgshl"_s },
        .table = u"hyxgspmx"_s,
        .rows = u"select t.*, g.sptm from hyxgspmx t left join spkfk g on g.spid = t.spid"_s,
        .order = u"t.xlh, t.spbh"_s,
        .number = u"xlh"_s,
        .layout = { KeptLayout::OwnColumns, u"hyxgspmx"_s },
        .columns = { { .field = u"xlh"_s, .title = u"序列号"_s, .width = 60, .editable = true },
            { .field = u"spbh"_s, .title = u"编号"_s, .width = 84 },
            { .field = u"spmch"_s, .title = u"名称"_s, .width = 150 },
            { .field = u"shpgg"_s, .title = u"规格"_s, .width = 90 },
            { .field = u"shpchd"_s, .title = u"产地"_s, .width = 64 },
            { .field = u"dw"_s, .title = u"单位"_s, .width = 44 }, typed(u"xgshl"_s, u"限购数量"_s, 72),
            typed(u"cxjg"_s, u"促销价"_s, 72), typed(u"cxksrq"_s, u"促销开始日期"_s, 100),
            typed(u"cxjsrq"_s, u"促销结束日期"_s, 100), { .field = u"huiytj"_s, .title = u"会员价"_s, .width = 68 },
            { .field = u"lshj"_s, .title = u"零售价"_s, .width = 68 },
            { .field = u"zjm"_s, .title = u"助记码"_s, .width = 80 } },
        .typed = { u"xgshl"_s, u"cxjg"_s },
        .typesOne = true,
        .remove = u"删除商品"_s,
        .clearQuestion = u"确定要清空全部会员限购商品吗？"_s,
        .cleared = u"清空成功！"_s,
        .finders = { { .caption = u"添加商品(&F)"_s,
                         .adds = { .rows = promotedGoods(
                                       session, { .anywhere = true, .alsoSpecial = true, .also = u"g.lshj as cxjg"_s }),
                             .layout = u"hyxgspmx"_s,
                             .title = u"会员限购商品明细"_s,
                             .none = u"无商品可以选择"_s,
                             .takesEmpty = false,
                             .twice = u"此商品已经选过，请重新选择！"_s },
                         .thenTypes = true },
            { .caption = u"助记码查找(&S)"_s } },
        .onNewLine =
            [](WorkSheet &sheet) {
                // The quantity is checked before anything is copied, so a new line can't take over
                // a limit that isn't positive.
                limit(sheet, u"限购数量填写有误请重新填写"_s);
                // Works because the fields of the head bear the names of the columns: cxksrq,
                // cxjsrq and xgshl of the head become the line's first values, which can still be
                // changed there.
                sheet.lines().set(sheet.head().values());
            },
        .onTyped = confirmPrice,
        .beforeLine =
            [](WorkSheet &sheet) {
                // These checks run before a line is stored. The simple ones come first, so that a
                // missing price or date gets its own message before checkOffer looks at the whole
                // line.
                if (sheet.lines().number(u"cxjg") == 0)
                    throw Refused(u"促销价不能为零，请重新填写"_s);
                if (sheet.lines().text(u"cxksrq").isEmpty() || sheet.lines().text(u"cxjsrq").isEmpty())
                    throw Refused(u"开始日期和结束日期不能为空"_s); // no till would know until when
                checkOffer(sheet.lines());
            },
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            // Entries with only a name ask for something the worksheet itself provides; those with
            // work bring their own function. They hold the sheet by reference and so must not
            // outlive it.
            return { { .caption = u"刷新(&R)"_s, .name = u"refresh"_s },
                { .caption = u"上一步"_s, .work = [&sheet] { move(sheet, -1); }, .startsGroup = true },
                { .caption = u"下一步"_s, .work = [&sheet] { move(sheet, 1); } },
                { .caption = u"重编序号"_s, .work = [&sheet] { numberAnew(sheet); } },
                { .caption = u"更新促销信息"_s, .work = [&sheet] { changeAll(sheet); }, .startsGroup = true },
                { .caption = u"清空单据"_s, .name = u"clear"_s },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .onOpened
        = [](WorkSheet &sheet) { (new SettingBox(sheet.session(), u"启用会员限购商品"_s))->standIn(sheet); } };
}
