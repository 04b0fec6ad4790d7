#include "client/stock/BatchCorrections.h"

#include "client/definitions/LineDates.h"
#include "client/shell/RecordForm.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "client/shell/text/Pieces.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

// The goods of the location that the head names, those for which the condition holds.
RowReader goods(Session &session, const QString &condition = u"true"_s, const QString &order = u"g.spmch"_s)
{
    return rowsOf(session, uR"(
        select s.hw, s.spid, h.huowname, s.hwshl, g.spbh, g.spmch, g.dw, g.shpgg, g.shengccj, g.shpchd, g.zjm, s.chbdj
        from hwsp s join spkfk g on g.spid = s.spid join huoweizl h on h.hw = s.hw
        where g.beactive = '是' and h.huowname = :huowname and %1 order by %2)"_s.arg(condition, order));
}

const QString differs
    = u"s.hwshl <> (select sum(p.shl) from Store_pihao_pici p where (p.hw, p.spid) = (s.hw, s.spid))"_s;

const QString hasNegative
    = u"exists (select from Store_pihao_pici p where (p.hw, p.spid) = (s.hw, s.spid) and p.shl < 0)"_s;

// What is corrected of one article, until its batches add up again.
struct Corrections
{
    QString complaint; // as long as they don't
    QStringList deleted = {}; // for the log
    double removed = 0;
};

using SharedCorrections = std::shared_ptr<Corrections>;

// What the location holds beyond what its batches will come to. Tills go on selling: both are asked for at this moment.
double difference(WorkSheet &sheet, const Corrections &corrections)
{
    const Rows now = sheet.session().database().run(uR"(
        select coalesce((select hwshl from hwsp where (hw, spid) = (:hw, :spid)), 0)
             - coalesce((select sum(shl) from Store_pihao_pici where (hw, spid) = (:hw, :spid)), 0))"_s,
        sheet.known());
    const Dataset &lines = sheet.lines();
    DecimalSum missing;
    missing.add(now.first().value(0).toDouble());
    missing.add(corrections.removed);
    for (const int row : lines.sourceRows())
        missing.add(lines.sourceValue(row, u"shl_before").toDouble() - lines.sourceValue(row, u"shl").toDouble());
    return missing.value();
}

// A count sheet that isn't posted yet will bring the batches in line with the shelf by itself. Who does it by hand
// before would have it done twice.
void warnOfCounts(WorkSheet &sheet, const Corrections &corrections)
{
    const Dataset &lines = sheet.lines();
    if (corrections.removed == 0 && std::ranges::all_of(lines.sourceRows(), [&](int row) {
            return lines.sourceValue(row, u"shl").toDouble() == lines.sourceValue(row, u"shl_before").toDouble();
        }))
        return;
    const Rows counted = sheet.session().database().run(uR"(
        select m.djbh from Base_PanDian_New_hz h join Base_PanDian_New_mx m using (djbh)
        where h.is_zx = '否' and m.IsNo_PanDian = '是' and m.psshl <> 0 and (h.hw, m.spid) = (:hw, :spid)
        union all
        select m.djbh from pdhz h join pdmx m using (djbh)
        where h.pdbz = '否' and m.pdbz = '是' and m.psshl <> 0 and (h.hw, m.spid) = (:hw, :spid) limit 1)"_s,
        sheet.known());
    if (!counted.isEmpty()
        && !ask(&sheet,
            u"盘点表 %1 已录入这种商品的差异，记账时会自动更正批次数量，现在修改会更正两次。\n仍要修改吗？"_s.arg(
                counted.first().text(u"djbh"))))
        throw Refused();
}

const QString state = u"dangqzht"_s;

// Boxes of a held number become free when its state is changed, or when they are counted to another number.
void needLeaveToFree(WorkSheet &sheet)
{
    const auto isHeld = [](const QString &state) { return !state.isEmpty() && state != u"合格"; };
    const Dataset &lines = sheet.lines();
    QHash<QString, double> stay;
    QStringList freed;
    for (const int row : lines.sourceRows()) {
        const QString number = lines.sourceText(row, u"pihao_before");
        if (isHeld(lines.sourceText(row, state)))
            stay[number] += lines.sourceValue(row, u"shl").toDouble();
        else if (isHeld(lines.sourceText(row, state + u"_before"_s)))
            freed += number;
    }
    const Rows held = sheet.session().database().run(uR"(
        select pihao, sum(shl) as shl from Store_pihao_pici
        where (hw, spid) = (:hw, :spid) and coalesce(dangqzht, '') not in ('', '合格') group by pihao)"_s,
        sheet.known());
    for (const Rows::Row row : held)
        if (stay.value(row.text(u"pihao")) < row.number(u"shl"))
            freed += row.text(u"pihao");
    freed.removeDuplicates();
    if (!freed.isEmpty())
        needQualitySupervisor(&sheet, sheet.session(),
            u"恢复销售 %1 批号 %2"_s.arg(SideList::of(sheet).rows().text(u"spmch"), freed.join(u'、')));
}

// Something that is true of all boxes of a batch number.
struct Correction
{
    QString number, column, title, was, now;
};

QList<Correction> correctionsEverywhere(const Dataset &lines)
{
    const QString number = u"pihao"_s;
    QList<Correction> found;
    for (const int row : lines.sourceRows()) {
        const auto text = [&](const QString &column) { return lines.sourceValue(row, column).toString(); };
        if (lines.sourceValue(row, u"shl_before").isNull()) // it is new
            continue;
        for (const auto &[column, title] : { std::pair{ number, u""_s }, { u"baozhiqi"_s, u"生产日期"_s },
                 { u"sxrq"_s, u"有效期至"_s }, { state, u""_s } })
            if (text(column) != text(column + u"_before"_s))
                found += { text(column == number ? u"pihao_before"_s : number), column, title,
                    text(column + u"_before"_s), text(column) };
    }
    return found;
}

// Boxes that came with another delivery may really have the same number and another date, or keep the old number.
QString described(WorkSheet &sheet, const Correction &done)
{
    Values asked = sheet.known();
    asked.set({ { u"number"_s, done.number }, { u"now"_s, done.now } });
    const Rows others = sheet.session().database().run(uR"(
        select string_agg(distinct h.huowname, '、') as places from Store_pihao_pici b join huoweizl h on h.hw = b.hw
        where b.spid = :spid and b.pihao = :number and b.shl <> 0 and coalesce(b.%1, '') <> :now)"_s.arg(done.column),
        asked);
    const QString places = others.first().text(u"places");
    const QString was = done.was.isEmpty() || done.column == u"pihao" ? QString() : u"由“%1”"_s.arg(done.was);
    return u"批号“%1” %2在所有货位%3改为“%4”"_s.arg(done.number, done.title, was, done.now)
        + (places.isEmpty() ? QString() : u"；另一次进货的没有改，在%1"_s.arg(places));
}

// As they are when they are stored: what was typed and refused before was never true.
QStringList quantityNotes(const Dataset &lines)
{
    QStringList notes;
    for (const int row : lines.sourceRows()) {
        const double was = lines.sourceValue(row, u"shl_before").toDouble(),
                     is = lines.sourceValue(row, u"shl").toDouble();
        if (was != is)
            notes += u"批号“%1” 数量 %2 改为 %3"_s.arg(lines.sourceValue(row, u"pihao").toString()).arg(was).arg(is);
    }
    return notes;
}

const QStringList typed{ u"pihao"_s, u"baozhiqi"_s, u"sxrq"_s, u"shl"_s, state };

QList<Values> newBatches(const Dataset &lines)
{
    QList<Values> batches;
    for (const int row : lines.sourceRows()) {
        if (!lines.sourceValue(row, u"shl_before").isNull())
            continue;
        batches += Values();
        for (const QString &column : typed)
            batches.last().set(column, lines.sourceValue(row, column));
    }
    return batches;
}

// The stock as it is by now, with the batches that nobody wants to type again.
void lookAgain(WorkSheet &sheet, const QList<Values> &added)
{
    sheet.reload();
    SideList::of(sheet).read();
    for (const Values &batch : added) {
        sheet.lines().append();
        sheet.lines().set(batch);
        sheet.lines().post();
    }
    sheet.lines().first();
}

// All of it counts at once or not at all: others sell and count these goods meanwhile. Who was slower looks again.
// Answers what has changed at other locations, too.
QStringList store(WorkSheet &sheet, const Corrections &corrections)
{
    sheet.settle();
    if (difference(sheet, corrections) != 0) {
        sheet.grid().setFocus();
        throw Refused(corrections.complaint);
    }
    warnOfCounts(sheet, corrections);
    needLeaveToFree(sheet);
    Database &database = sheet.session().database();
    const QStringList log = corrections.deleted + quantityNotes(sheet.lines());
    const QList<Correction> everywhere = correctionsEverywhere(sheet.lines());
    const QList<Values> added = newBatches(sheet.lines());
    QStringList told;
    try {
        database.transaction([&] {
            database.run(u"select lock_for_posting('', spids => array[ :spid ])"_s, sheet.known());
            const Rows goods = database.run(uR"(
                select concat_ws(' ', h.huowname, g.spbh, g.spmch) as name,
                       cast(array(select b from Store_pihao_pici b where (b.hw, b.spid) = (h.hw, g.spid)) as text) as batches
                from spkfk g join huoweizl h on h.hw = :hw where g.spid = :spid)"_s,
                sheet.known());
            sheet.lines().applyChanges();
            Values corrected = sheet.known();
            corrected.set({ { u"before"_s, goods.first().value(u"batches") } });
            database.run(u"select carry_costs( :hw, :spid, cast( :before as Store_pihao_pici[]))"_s, corrected);
            database.run(u"set constraints print_together, hold_together immediate"_s);
            sheet.reload();
            if (difference(sheet, corrections) != 0)
                throw RowChanged(QString());
            for (const Correction &done : everywhere)
                told += described(sheet, done);
            told.removeDuplicates();
            for (const QString &done : log + told)
                sheet.session().log(sheet.windowTitle(), goods.first().text(u"name") + u' ' + done);
        });
    } catch (const RowChanged &) {
        lookAgain(sheet, added);
        throw Refused(u"这些批次刚刚有出入库，没有保存，请按现在的数量重新修改。"_s);
    }
    return told;
}

void removeBatch(WorkSheet &sheet, Corrections &corrections)
{
    if (sheet.lines().isEmpty()
        || !ask(&sheet, sheet.grid().naming(u"确定要删除批号吗？"_s), { .buttons = Question::OkCancel }))
        return;
    corrections.deleted
        += u"批号“%1” 删除，数量 %2"_s.arg(sheet.lines().text(u"pihao"), sheet.lines().text(u"shl_before"));
    corrections.removed += sheet.lines().number(u"shl_before");
    sheet.lines().remove();
}

void removeEmptyBatches(WorkSheet &sheet)
{
    sheet.letGo();
    const QString place = sheet.head().text(u"huowname");
    sheet.session().database().call(u"drop_empty_batches"_s, { { u"huowname"_s, place } });
    sheet.reload();
    tell(&sheet, place + u":批次数量是零的批号清除完成"_s, Sign::Info);
}

void addBatch(WorkSheet &sheet)
{
    sheet.lines().append();
    sheet.lines().post();
    sheet.grid().setFocus();
    sheet.grid().setCurrentField(u"pihao"_s);
}

// The goods of another place, when the batches of these add up. Its code or its letters will do.
void showPlace(WorkSheet &sheet, Field &place)
{
    SideList &goods = SideList::of(sheet);
    if (!guarded(&sheet, [&] { sheet.letGo(); }))
        return place.setText(goods.rows().text(u"huowname"));
    const Rows meant = sheet.session().database().run(
        u"select huowname from huoweizl where beactive = '是' "
        "and upper( :huowname ) in (upper(huowname), upper(hwbh), upper(zjm)) "
        "order by upper(huowname) = upper( :huowname ) desc, upper(hwbh) = upper( :huowname ) desc limit 1"_s,
        sheet.known());
    if (meant.isEmpty() && !place.text().isEmpty())
        throw Refused(u"没有货位“%1”，请按 F4 从列表中选择。"_s.arg(place.text()));
    if (!meant.isEmpty())
        place.setText(meant.first().text(u"huowname"));
    goods.read();
}

void refresh(WorkSheet &sheet)
{
    sheet.settle();
    if (sheet.lines().hasChanges() && !mayLoseTyped(&sheet))
        return;
    SideList::of(sheet).read();
    sheet.reload();
}

// Whether a batch has expired, and whether it may be sold, is seen from the text.
void tidy(WorkSheet &sheet, const QString &column)
{
    Dataset &batch = sheet.lines();
    const QString typed = batch.text(column);
    if (column == state) {
        if (const QStringList known = onlyValues(sheet.session(), state); !known.contains(typed))
            throw Refused(u"质量状态只能是%1。"_s.arg(known.join(u'、')));
    } else if (!typed.isEmpty() && column == u"sxrq") {
        batch.set(column, lineDate(typed, DateForm::Month).text);
    } else if (!typed.isEmpty() && column == u"baozhiqi") {
        batch.set(column, lineDate(typed, DateForm::Day, u"生产日期"_s).text);
    }
}

const QString before = u"t.shl as shl_before, t.pihao as pihao_before, t.baozhiqi as baozhiqi_before, "
                       "t.sxrq as sxrq_before, t.dangqzht as dangqzht_before"_s;

// What both windows have in common. `table` holds the batches, or what has one number together.
WorkSheetKind correction(const QString &table, const SharedCorrections &corrections)
{
    return { .owner = WorkSheetKind::Owner::Chosen,
        .head = { { .name = u"huowname"_s, .caption = u"选择货位"_s, .kind = FieldSpec::Choice, .width = 4 } },
        .choices = { { u"huowname"_s,
            { u"select huowname from huoweizl where beactive = '是' and hw in (select hw from hwsp) order by huowname"_s } } },
        .table = table,
        .key = { u"hw"_s, u"spid"_s },
        .rows = u"select t.*, %1 from %2 t"_s.arg(before, table),
        .typed = { u"pihao"_s, u"baozhiqi"_s, u"sxrq"_s, u"shl"_s },
        .state =
            [corrections](WorkSheet &sheet) {
                const double missing = difference(sheet, *corrections);
                return missing == 0 ? QString()
                    : missing > 0   ? u"批次合计比货位数量少 %1"_s.arg(missing)
                                    : u"批次合计比货位数量多 %1"_s.arg(-missing);
            },
        .onField = showPlace,
        .onTyped = tidy,
        .beforeLeave =
            [corrections](WorkSheet &sheet) {
                if (!sheet.lines().hasChanges())
                    return;
                if (const QStringList told = store(sheet, *corrections); !told.isEmpty())
                    tell(&sheet, told.join(u'\n'), Sign::Info);
            },
        .sideWidth = 480,
        .onOpened =
            [corrections](WorkSheet &sheet) {
                sheet.lines().setBuffered(true);
                sheet.grid().changeColumn(state, [&sheet](GridColumn &column) {
                    column.choices = [&sheet] { return fieldValues(sheet.session(), state); };
                });
                QObject::connect(&sheet.lines(), &Dataset::opened, &sheet, [corrections] {
                    corrections->deleted.clear();
                    corrections->removed = 0;
                });
            } };
}

} // namespace

WorkSheetKind batchCorrection(Session &session, const QString &)
{
    const auto corrections = std::make_shared<Corrections>(u"修改批次数量汇总和货位数量不一致,请重新修改后再保存！"_s);
    WorkSheetKind kind = correction(u"Store_pihao_pici"_s, corrections);
    kind.name = u"TFrmupdate_pihao_pici"_s;
    kind.title = u"进货批次表"_s;
    kind.rows
        = u"select t.*, %1, d.dwmch from Store_pihao_pici t left join mchk d on d.dwbh = t.pici_dwID"_s.arg(before);
    kind.needed = { { u"huowname"_s, u"货位不能为空"_s } }; // the first thing that is asked for
    kind.order = u"t.pihao, t.GuidPiCi"_s;
    kind.layout = { KeptLayout::Lists, u"pici_pcsp"_s, u"批次表"_s };
    kind.onNewLine = [](WorkSheet &sheet) {
        const QString batch = NewGuid();
        sheet.lines().set({ { u"GuidPiCi"_s, batch }, { u"pici_from"_s, batch },
            { u"gebjj"_s, SideList::of(sheet).rows().value(u"chbdj") }, { u"pici_dwID"_s, u"DWI00010000"_s },
            { u"shl"_s, 0 }, { u"dangqzht"_s, u"合格"_s }, { u"rq"_s, sheet.session().today() } });
    };
    kind.commands = [corrections](WorkSheet &sheet) -> QList<Command> {
        const auto save = [&sheet, corrections] {
            const QStringList told = store(sheet, *corrections);
            tell(&sheet, (QStringList(u"批次数量修改保存成功保存！"_s) + told).join(u'\n'), Sign::Info);
        };
        return { { .caption = u"增加(&A)"_s, .work = [&sheet] { addBatch(sheet); } },
            { .caption = u"编辑(&E)"_s, .work = [&sheet] { sheet.grid().editCell(); } },
            { .caption = u"保存(&S)"_s, .work = save, .isMain = true },
            { .caption = u"删除"_s, .work = [&sheet, corrections] { removeBatch(sheet, *corrections); } },
            { .caption = u"刷新(&R)"_s, .work = [&sheet] { refresh(sheet); }, .startsGroup = true },
            { .caption = u"退出(&Q)"_s, .name = u"close"_s } };
    };
    kind.side = [&session](WorkSheet &sheet) {
        return new SideList(sheet,
            { .rows = goods(session),
                .layout = { KeptLayout::Lists, u"pici_hwsp"_s, u"批次货位数量"_s },
                .finders = { { u"助记码/条码/编号(&F)"_s, goods(session, u"is_found(g, :typed)"_s) } },
                .all = u"全部商品"_s,
                .choices = { { u"过滤货位数量和批次表数量不一致商品"_s, goods(session, differs) },
                    { u"批次表数量为负数商品"_s, goods(session, hasNegative, u"g.spbh"_s) } } });
    };
    return kind;
}

WorkSheetKind batchNumberCorrection(Session &session, const QString &)
{
    const auto corrections
        = std::make_shared<Corrections>(u"货位数量与批次数量不一致,请修改批次数量与货位数量保持一致"_s);
    WorkSheetKind kind = correction(u"sphwph"_s, corrections);
    kind.name = u"TKuCun_PiCi_Xiugai"_s;
    kind.title = u"商品批次数量"_s;
    const QString locations = u"select huowname from huoweizl where beactive = '是' order by hwbh"_s;
    kind.choices = { { u"huowname"_s, { locations } } };
    if (const Rows first = session.database().run(locations + u" limit 1"_s); !first.isEmpty())
        kind.initial = { { u"huowname"_s, first.first().text(u"huowname") } };
    kind.lineKey = { u"hw"_s, u"spid"_s, u"pihao"_s };
    kind.order = u"t.pihao"_s;
    kind.layout = { KeptLayout::OwnColumns, u"sphwph_xiugai"_s, u"商品批次数量"_s };
    kind.columns = { { .field = u"pihao"_s, .title = u"批号"_s, .width = 110, .editable = true },
        { .field = u"baozhiqi"_s, .title = u"生产日期"_s, .width = 100, .editable = true },
        { .field = u"sxrq"_s, .title = u"有效期至"_s, .width = 100, .editable = true },
        { .field = u"shl"_s, .title = u"数量"_s, .width = 80, .editable = true, .footer = GridColumn::Footer::Sum },
        { .field = u"gebjj"_s, .title = u"个别计价"_s, .width = 90 } };
    kind.onNewLine = [](WorkSheet &sheet) {
        sheet.lines().set({ { u"shl"_s, 0 }, { u"pihao"_s, u""_s }, { u"dangqzht"_s, u"合格"_s } });
    };
    kind.commands = [corrections](WorkSheet &sheet) -> QList<Command> {
        const auto save = [&sheet, corrections] {
            const QStringList told = store(sheet, *corrections);
            tell(&sheet, (QStringList(u"保存完成"_s) + told).join(u'\n'), Sign::Info);
        };
        return { { .caption = u"增加批号(&A)"_s, .name = u"add"_s },
            { .caption = u"保存(&S)"_s, .work = save, .isMain = true },
            { .caption = u"删除批号"_s,
                .work = [&sheet, corrections] { removeBatch(sheet, *corrections); },
                .shortcut = QKeySequence(u"Ctrl+Del"_s) },
            { .caption = u"清除批次数量为零的批号"_s,
                .work = [&sheet] { removeEmptyBatches(sheet); },
                .startsGroup = true },
            { .caption = u"刷新(&R)"_s, .work = [&sheet] { refresh(sheet); } },
            { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
    };
    kind.side = [&session](WorkSheet &sheet) {
        const auto byCode = [&session](const QString &condition) { return goods(session, condition, u"g.spbh"_s); };
        return new SideList(sheet,
            { .rows = byCode(u"true"_s),
                .layout = { KeptLayout::OwnColumns, u"hwsp_xiugai"_s, u"货位数量"_s },
                .columns = { { .field = u"huowname"_s, .title = u"货位名称"_s, .width = 90 },
                    { .field = u"hwshl"_s, .title = u"货位数量"_s, .width = 70, .colour = Qt::yellow },
                    { .field = u"spbh"_s, .title = u"编号"_s, .width = 84 },
                    { .field = u"spmch"_s, .title = u"名称"_s, .width = 150 },
                    { .field = u"dw"_s, .title = u"单位"_s, .width = 44 },
                    { .field = u"shpgg"_s, .title = u"规格"_s, .width = 96 },
                    { .field = u"shpchd"_s, .title = u"产地"_s, .width = 70 } },
                .finders = { { u"助记码/条码(&F)"_s, byCode(u"is_found(g, :typed)"_s) },
                    { u"商品编码(&B)"_s, byCode(u"g.spbh ilike :typed || '%'"_s) } },
                .all = u"全部商品"_s,
                .choices = { { u"过滤出货位数量为负数商品"_s, byCode(u"s.hwshl < 0"_s) },
                    { u"过滤出批次数量为负数商品"_s, byCode(hasNegative) },
                    { u"过滤出货位批次数量不一致商品"_s, byCode(differs) } } });
    };
    return kind;
}
