/*
 * Builds the windows that show finished records as heads with their lines: maintenance,
 * temperature and humidity, and the kinds that a shop defines itself. listOf() gives a complete
 * description for a head table and a line table joined by djbh, and each window then replaces what
 * differs. Most of the work is in small functions that the description calls back with the window.
 * They settle the window before they use the current line, and read it again after the database
 * has changed. Climate readings have no head table; their heads are the days found in the lines.
 */
#include "client/gsp/Records.h"

#include "client/basedata/RecordDialog.h"
#include "client/chooser/HeadsAndLines.h"
#include "client/gsp/Generation.h"
#include "client/gsp/Lines.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

void editCurrent(HeadsAndLines &window, MasterTable &table)
{
    // Settled first, so that the dialog gets the line that is current now. The window is read
    // again only if the dialog stored something.
    window.settle();
    if (editLine(&window, window.session(), table, *window.lines().dataset()))
        window.read();
}

// What begins with the typed text, in any letter case.
void findHeads(HeadsAndLines &window, const QStringList &columns, const QString &typed)
{
    Dataset &heads = *window.heads().dataset();
    // Empty text gives an empty function, which removes the filter. Otherwise a head stays if one
    // of the columns begins with the text: 2024 keeps the codes that start with 2024, not those
    // that have it further on. The test gets row numbers of the unfiltered data, hence
    // sourceValue().
    heads.setFilter(typed.isEmpty() ? std::function<bool(int)>() : [&heads, columns, typed](int row) {
        return std::ranges::any_of(columns, [&](const QString &column) {
            return heads.sourceValue(row, column).toString().startsWith(typed, Qt::CaseInsensitive);
        });
    });
    // The filter can change which head is current, so the window has to catch up with its lines.
    window.settle();
}

// Runs before a line is stored. The code is checked first, so a line without both is refused for
// its code.
void checkLine(const Dataset &line, const MasterTable &table)
{
    if (line.text(table.codeColumn()).isEmpty())
        throw Refused(u"编号不能为空"_s);
    if (line.text(table.nameColumn()).isEmpty())
        throw Refused(u"名称不能为空"_s);
}

// In the given order; each list leaves some of them out.
QList<Command> usualCommands(HeadsAndLines &window, const LineTable &table)
{
    // saveFirst() relies on the first two places, and climateRecords() looks for the name
    // `remove`. Keep both in step when this list changes.
    return { { .caption = u"编辑(&E)"_s, .work = [&window, table] { editCurrent(window, *table); } },
        { .caption = u"保存(&S)"_s, .name = u"save"_s }, { .caption = u"刷新(&R)"_s, .name = u"refresh"_s },
        { .caption = u"打印预览(&V)"_s, .name = u"preview"_s, .startsGroup = true },
        { .caption = u"打印设计(&P)"_s, .name = u"design"_s },
        { .caption = u"删除(&D)"_s, .name = u"remove"_s, .startsGroup = true },
        { .caption = u"网格宽度设置(&W)"_s, .name = u"layout"_s },
        { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
}

// Enter goes from one finding to the next, and from the last to the next line.
void prepareLines(HeadsAndLines &window, const LineTable &table)
{
    Grid &lines = window.lines();
    // The table is captured as a shared pointer, because the handler is used long after this
    // function has ended.
    lines.onDoubleClick = [&window, table](const QString &) {
        editCurrent(window, *table);
        return true;
    };
    // The columns are determined once, when the window opens. With findings A and B, Enter in A
    // goes to B; in B, at + 1 equals the size 2, so the next line is taken and the cursor returns
    // to A. In another column indexOf() gives -1, and false leaves the key to the grid.
    lines.onEnter = [&lines, findings = offerValues(lines, window.session())](const QString &field) {
        const qsizetype at = findings.indexOf(field);
        if (at < 0)
            return false;
        const bool isLast = at + 1 == findings.size();
        if (isLast)
            lines.dataset()->next();
        lines.setCurrentField(findings.at(isLast ? 0 : at + 1));
        return true;
    };
    lines.freezeTo(table->nameColumn());
}

void generateRecord(HeadsAndLines &window, const GenerationKind &kind)
{
    window.settle();
    if (!generate(&window, window.session(), kind))
        return;
    // A new head has been made, so the heads are read too. They are sorted by djbh downwards,
    // which is why the first one is the new record.
    window.readAll();
    window.heads().dataset()->first(); // the newest
    // Moves the window on to the new head, so that the cursor set below lands in its lines.
    window.settle();
    window.lines().setFocus();
    // Stops at the first column that is visible and can be typed into. Without one, only the focus
    // moves to the lines.
    for (const GridColumn &column : window.lines().columns())
        if (column.editable && column.visible)
            return window.lines().setCurrentField(column.field); // what is to be filled in
}

QList<Command> saveFirst(HeadsAndLines &window, const LineTable &table)
{
    QList<Command> commands = usualCommands(window, table);
    // Exchanges edit and save, the first two entries of usualCommands().
    commands.swapItemsAt(0, 1);
    return commands;
}

// Common description of a record window, from which the callers change parts. The code column
// registered for the line table must be the one with the number of the record, because lines are
// found by comparing it with the head's djbh. generateRecord() needs the heads in falling order.
// Removal deletes the lines before their head, both by djbh.
ChooserKind listOf(Session &session, const LineTable &table, const QString &headTable)
{
    const QString name = table->name(), lines = quotedName(name), heads = quotedName(headTable);
    return { .title = table->caption(),
        .heads = rowsOf(session, u"select * from %1 order by djbh desc"_s.arg(heads)),
        .lines = rowsOf(session,
            u"select * from %1 where %2 = :djbh order by %3"_s.arg(lines, table->codeColumn(), table->keyColumn())),
        .headLayout = { KeptLayout::Schemes, headTable, u"表字段显示样式"_s },
        .lineLayout = { KeptLayout::Lists, name, table->caption() },
        .place = ChooserKind::Heads::AtLeft,
        .headBoxes = { { u"输入助记码/编号查找(&F) "_s,
            [](HeadsAndLines &window, const QString &typed) {
                findHeads(window, { u"FangAnCode"_s, u"djbh"_s }, typed);
            } } },
        .removal = { .question = u"确定要删除有问题养护表:%1吗？"_s,
            .statements
            = { u"delete from %1 where djbh = :djbh"_s.arg(lines), u"delete from %1 where djbh = :djbh"_s.arg(heads) },
            .done = u"养护表删除成功,请重新生成!"_s,
            .named = u"FangAnCode"_s },
        .commands = [table](HeadsAndLines &window) { return usualCommands(window, table); },
        .onOpened = [table](HeadsAndLines &window) { prepareLines(window, table); },
        .typedInto = name,
        .beforeLine = [table](Dataset &line) { checkLine(line, *table); },
        .report =
            [&session, name] {
                return Report(session, ReportCode{ name, u"基础信息"_s });
            } };
}

// Adds an entry for removing a single line to the menu. Call it after onOpened has its final
// value, since a later assignment would drop the entry. stockRecords() doesn't call it, so its
// window lacks the entry.
void mayRemoveLines(ChooserKind &kind)
{
    // The former handler is copied into the new one before the assignment, so the call inside
    // reaches the old handler and not itself.
    kind.onOpened = [open = kind.onOpened](HeadsAndLines &window) {
        open(window);
        window.lineMenu().add({ .caption = u"删除明细"_s, .name = u"removeLine"_s });
    };
}

// Goods among the lines that are shown.
void findGoods(HeadsAndLines &window, const QString &typed)
{
    Dataset &lines = *window.lines().dataset();
    // The database decides which goods match, by the same text that is typed; the filter then only
    // compares spid. So goods are found by properties that the lines themselves don't show.
    QSet<QString> found;
    for (const Rows rows = window.session().database().run(
             u"select spid from spkfk g where is_found(g, :typed)"_s, { { u"typed"_s, typed } });
         const Rows::Row row : rows)
        found += row.text(u"spid");
    // The set is copied into the filter, which is used after this function has ended. Empty text
    // shows all the lines again.
    lines.setFilter(typed.isEmpty() ? std::function<bool(int)>() : [&lines, found](int row) {
        return found.contains(lines.sourceValue(row, u"spid").toString());
    });
}

// Whatever the lines are about: goods, places ...
auto findIn(const LineTable &table)
{
    // Compares the lines' own columns, so it needs no list of goods. Unlike findHeads() it accepts
    // the text anywhere in the value: 12 finds 0123 here but not there.
    const QStringList columns{ u"zjm"_s, table->codeColumn(), table->nameColumn() };
    return [columns](HeadsAndLines &window, const QString &typed) {
        Dataset &lines = *window.lines().dataset();
        lines.setFilter(typed.isEmpty() ? std::function<bool(int)>() : [&lines, columns, typed](int row) {
            return std::ranges::any_of(columns, [&](const QString &column) {
                return lines.sourceValue(row, column).toString().contains(typed, Qt::CaseInsensitive);
            });
        });
    };
}

} // namespace

QWidget *displayRecords(Session &session, const QString &name)
{
    const LineTable table = lineTable(session, name);
    ChooserKind kind = listOf(session, table, u"GSP_chlyh_hz"_s);
    kind.name = u"TFrmGSP_chenlieyanghu"_s;
    // The head table is read with a fixed location added, so that reports find a huowname here as
    // in the other records.
    kind.heads
        = rowsOf(session, u"select *, '陈列区' as huowname from GSP_chlyh_hz order by djbh desc"_s); // for papers
    kind.empty = u"请先点“药品陈列养护检查计划”"_s;
    kind.lineBoxes = { { u"输入助记码/名称查找(&G) "_s, findGoods } };
    // The generating command goes in front of the usual ones. It gets the name of the line table,
    // which is also the key of the plan.
    kind.commands = [table](HeadsAndLines &window) {
        return QList<Command>{ { .caption = u"药品陈列养护检查计划(&A)"_s,
                   .work = [&window, table] { generateRecord(window, displayMaintenance(table->name())); },
                   .isMain = true } }
        + usualCommands(window, table);
    };
    mayRemoveLines(kind);
    return new HeadsAndLines(session, kind);
}

// Has no command to generate: its records come from posting the sheet for key goods, as the text
// for the empty list says. Save stands before edit, since findings are typed into the grid.
QWidget *keyGoodsRecords(Session &session, const QString &name)
{
    const LineTable table = lineTable(session, name);
    ChooserKind kind = listOf(session, table, u"GSP_zhdyh_hz"_s);
    kind.name = u"TFrmGSP_zhongdianyanghu"_s;
    kind.empty = u"在“准备药品重点养护”里记账的养护表会在这里"_s;
    kind.headLayout.title = u"GSP重点养护汇总"_s;
    kind.commands = [table](HeadsAndLines &window) { return saveFirst(window, table); };
    mayRemoveLines(kind);
    return new HeadsAndLines(session, kind);
}

// Like the window for key goods, with its own head table, but single lines can't be removed
// through the menu.
QWidget *stockRecords(Session &session, const QString &name)
{
    const LineTable table = lineTable(session, name);
    ChooserKind kind = listOf(session, table, u"GSP_kcyh_hz"_s);
    kind.name = u"TFrmGSP_KuCunYangHu"_s;
    kind.empty = u"在“准备库存药品质量养护”里记账的养护表会在这里"_s;
    kind.commands = [table](HeadsAndLines &window) { return saveFirst(window, table); };
    return new HeadsAndLines(session, kind);
}

// --- temperature and humidity ---

// Of today, by whoever is logged in.
static void beginReading(const Session &session, Dataset &reading)
{
    // One reading of the clock serves both fields, so date and time can't fall on different sides
    // of midnight.
    const QDateTime now = session.now();
    reading.set({ { u"rq"_s, now.toString(u"yyyy-MM-dd"_s) }, { u"CheckTime"_s, now.toString(u"HH:mm"_s) },
        { u"JiLuRen"_s, session.user().name } });
}

static void addReadings(HeadsAndLines &window, MasterTable &table)
{
    const QString id = enterRecord(&window, window.session(), table, { .place = table.caption() });
    if (id.isEmpty())
        return;
    // The day is read back because it may have been changed in the dialog. A reading entered for
    // yesterday has to be looked for under yesterday.
    const Rows reading = window.session().database().run(
        u"select %1 as day from %2 where %3 = :id"_s.arg(table.codeColumn(), table.name(), table.keyColumn()),
        { { u"id"_s, id } });
    // The order is needed: the first reading of a day adds a head, so all is read again; then the
    // day is located, the window settled on it, and only then can the reading be found among the
    // lines.
    window.readAll();
    window.heads().dataset()->locate({ { table.codeColumn(), reading.first().text(u"day") } });
    window.settle();
    window.lines().dataset()->locate({ { table.keyColumn(), id } });
}

static void removeReading(HeadsAndLines &window, const MasterTable &table)
{
    window.settle();
    const Dataset &readings = *window.lines().dataset();
    // An empty day ends without a question.
    if (readings.isEmpty()
        || !ask(&window, u"确定要删除:"_s + readings.text(table.nameColumn()) + u"吗？"_s,
            { .buttons = Question::OkCancel }))
        return;
    // Describes the reading in one text: 08:30, 21 and 55 give 08:30 21℃ 55%. The last percent
    // sign has no digit behind it, so arg() leaves it alone.
    table.remove(
        readings, u"%1 %2℃ %3%"_s.arg(readings.text(u"CheckTime"), readings.text(u"WenDu"), readings.text(u"ShiDu")));
    window.read();
    tell(&window, u"删除成功!"_s, Sign::Info);
}

// One table serves as heads and lines: grouping by day makes the heads, and the lines are the
// readings of the chosen day. Hence much of what listOf() sets up for djbh is replaced here,
// including the key. The function given to lineTable() fills in each new reading.
QWidget *climateRecords(Session &session, const QString &name)
{
    const LineTable table = lineTable(session, name, [&session](Dataset &reading) { beginReading(session, reading); });
    const QString day = table->codeColumn();
    ChooserKind kind = listOf(session, table, name);
    kind.name = u"TFrmGSP_kfwsd_Record"_s;
    kind.empty = u"请先点“增加”"_s;
    kind.key = day;
    kind.heads = rowsOf(session, u"select %1 from %2 group by %1 order by %1 desc"_s.arg(day, quotedName(name)));
    // The parameter carries the name of the day column, because that is the key the heads supply.
    // If the column is rq, this reads: where rq = :rq.
    kind.lines = rowsOf(session,
        u"select * from %2 where %1 = :%1 order by %3, %1, CheckTime"_s.arg(
            day, quotedName(name), table->nameColumn()));
    // The list of days needs a layout name of its own, apart from that of the readings.
    kind.headLayout.name = name + u"Master"_s;
    kind.headBoxes = { { u"日期查找(&F) "_s,
        [day](HeadsAndLines &window, const QString &typed) { findHeads(window, { day }, typed); } } };
    kind.lineBoxes = { { u"输入助记码查找(&G) "_s, findIn(table) } };
    // Readings are entered and changed in the dialog, so the grid isn't opened for typing.
    kind.typedInto.clear();
    // The removal from listOf() deletes by djbh, which a day doesn't have. Here the command
    // removes one reading instead.
    kind.removal = {};
    kind.commands = [table](HeadsAndLines &window) {
        QList<Command> commands = usualCommands(window, table);
        commands.prepend(
            { .caption = u"增加(&A)"_s, .work = [&window, table] { addReadings(window, *table); }, .isMain = true });
        for (Command &command : commands)
            if (command.name == u"remove") {
                // Without its name the entry no longer stands for the window's own removal, and
                // `work` takes effect. Caption and place in the list stay.
                command.name.clear();
                command.work = [&window, table] { removeReading(window, *table); };
            }
        return commands;
    };
    kind.report = [&session, name] { return Report(session, ReportFolder{ u"print_report/CaXun_Report"_s, name }); };
    return new HeadsAndLines(session, kind);
}

// --- the shop's own kinds ---

static void addLine(HeadsAndLines &window, const Values &scheme, MasterTable &table, const QString &typed)
{
    // Lets the database find what was typed, has the user pick one of the results and appends it
    // to the current record. A batch that is already there is added again only on request.
    Session &session = window.session();
    Dataset &lines = *window.lines().dataset();
    const Values head = window.heads().dataset()->values();
    if (window.heads().dataset()->isEmpty())
        throw Refused(u"请先生成单据明细!"_s);
    // The function takes its inputs by name, so the head's djbh and rq are given once more under
    // the names tmpdjbh and CheckDate.
    Values inputs = head;
    inputs.set({ { u"djbs"_s, scheme.value(u"djbs") }, { u"tmpdjbh"_s, head.value(u"djbh") },
        { u"CheckDate"_s, head.value(u"rq") }, { u"zjm"_s, typed }, { u"username"_s, session.user().name } });
    Dataset found(session.database());
    found.open(session.database().callDeclared(u"GSP_Info_SelectMX"_s, inputs));
    if (found.isEmpty())
        throw Refused(u"没有找到“%1”，请输入编号、助记码或名称"_s.arg(typed));
    // Leaving the choice adds nothing. Otherwise `found` stands on the picked row, which the code
    // below copies.
    if (!pickRecord(&window, session, found, table.name(), table.caption(), typed))
        return;
    // Filtered lines would be missed by locate(), and the same batch could be added without a
    // question.
    lines.setFilter({});
    const Values batch{ { u"spid"_s, found.text(u"spid") }, { u"pihao"_s, found.text(u"pihao") } };
    // The question is skipped if the result has no spid, as for records about places. locate()
    // moves to the line it finds, so the quantity shown is that of the existing line.
    if (found.has(u"spid") && lines.locate(batch)
        && !ask(&window,
            u"“%1”批号 %2 已经在这张记录里，数量 %3。\n确定要再添加一行吗？"_s.arg(
                found.text(u"spmch"), found.text(u"pihao"), formatted(lines.number(u"shl")))))
        return; // it is the current line now
    lines.append();
    lines.copyRow(found);
    lines.post();
    // has() comes first, because not every kind of record has a quantity.
    if (lines.has(u"shl") && lines.number(u"shl") == 0) // how many are broken only she knows
        editCurrent(window, table);
}

// The scheme's code does double duty: it finds the scheme and is also the name of the line table.
// The head table is named in the scheme. The row is copied into the commands, so a scheme changed
// later takes effect when the window is opened again.
QWidget *ownRecords(Session &session, const QString &code)
{
    const Values scheme = session.database()
                              .run(u"select * from GSP_Info_FangAn where FangAnCode = :code"_s, { { u"code"_s, code } })
                              .first()
                              .values();
    const LineTable table = lineTable(session, code);
    ChooserKind kind = listOf(session, table, scheme.value(u"FangAn_Table_hz").toString().trimmed());
    kind.name = u"TFrmGSP_Info"_s;
    kind.empty = u"请先点“生成单据明细”"_s;
    kind.title = scheme.value(u"FangAnName").toString().trimmed();
    kind.headLayout.title = table->caption();
    // Only the caption changes; the search from listOf() by FangAnCode and djbh stays.
    kind.headBoxes.first().caption = u"输入编号查找(&F) "_s;
    // The first box only filters the lines, the second adds one. The table is shared by both the
    // handlers and the commands.
    kind.lineBoxes = { { u"输入助记码查找(&G) "_s, findIn(table) },
        { u"添加明细记录(&M) "_s, [scheme, table](HeadsAndLines &window, const QString &typed) {
             addLine(window, scheme, *table, typed);
         } } };
    kind.removal.question = u"确定要删除:%1吗？"_s;
    kind.removal.done = u"表删除成功,请重新生成!"_s;
    kind.commands = [table, scheme](HeadsAndLines &window) {
        return QList<Command>{ { .caption = u"生成单据明细(&A)"_s,
                   .work = [&window, scheme] { generateRecord(window, ownRecord(scheme)); },
                   .isMain = true } }
        + usualCommands(window, table);
    };
    mayRemoveLines(kind);
    // Replaces the report of listOf(), which is looked up by code, with one from a folder, under
    // the name of the scheme.
    kind.report = [&session, code] { return Report(session, ReportFolder{ u"print_report/CaXun_Report"_s, code }); };
    return new HeadsAndLines(session, kind);
}
