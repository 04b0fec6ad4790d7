/*
 * Builds two windows of tabs, one for members' discount days and one for points days. Each begins
 * with a page where days are picked and ends with a sheet of goods that are treated differently;
 * the points window has a sheet of rules between them. Saving a first page stores its days and
 * refreshes what depends on them in one transaction, then reads the days again. In the sheet of
 * rules, head fields and lines show the same multipliers and are kept equal by hooks.
 */
#include "client/promotions/SpecialDays.h"

#include "client/promotions/DayPicker.h"
#include "client/promotions/SettingBox.h"
#include "client/promotions/kinds/DailyRules.h"
#include "client/promotions/kinds/Goods.h"
#include "client/shell/LowestRate.h"
#include "client/shell/Session.h"
#include "client/shell/text/Pieces.h"
#include "client/worksheet/SheetPages.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QHBoxLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

// Goods for which something else holds than for all others.
WorkSheetKind listedGoods(const QString &table, const QString &title, const RowReader &goods, const QString &picker)
{
    // The caller still sets clearQuestion, and for the points goods the typed columns, on the kind
    // returned here.
    return { .name = table,
        .title = title,
        .owner = WorkSheetKind::Owner::Shop,
        .table = table,
        .order = u"t.RowID"_s,
        .layout = { KeptLayout::Lists, table, title },
        .remove = u"删除单个商品"_s,
        .finders = { { .caption = u"添加商品(&F)"_s,
            .adds
            = { .rows = goods, .layout = picker, .title = u"促销选择商品"_s, .none = u"记录数为零,请重新选择!"_s } } },
        .commands = [](WorkSheet &) -> QList<Command> {
            return { { .caption = u"清空所有商品"_s, .name = u"clear"_s },
                { .caption = u"网格宽度设置(&W)"_s, .name = u"layout"_s, .startsGroup = true },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        } };
}

class DaysPage : public Page
{
public:
    DaysPage(DayPicker *days, const QString &save, const std::function<void()> &work)
    {
        // Covers only the days; a page with further fields registers those itself, as memberDays
        // does with the rate.
        keepTyped([days] { return days->hasChanged(); });
        setCommands({ { .caption = save, .name = u"save"_s, .work = work, .isMain = true },
            { .caption = u"退出(&Q)"_s, .work = [this] { leave(); }, .startsGroup = true } });
    }
};

// Checks and asks before the transaction begins, so a refused rate leaves the days unstored, too.
// Afterwards days and rate are read back, and the rate counts as unchanged again.
void storeMemberDays(QWidget *at, Session &session, DayPicker &days, Field &rate)
{
    bool isWhole = false;
    const int percent = rate.text().toInt(&isWhole);
    // Whole percents from 1 to 100 pass: 88 does, while 0, 101, 88.5 and an empty field are
    // refused. 100 leaves the price as it is.
    if (!isWhole || percent < 1 || percent > 100) {
        rate.widget()->setFocus();
        throw Refused(u"扣率填写错误错误,请重新填写！"_s);
    }
    // A rate that was accepted earlier isn't asked about again when just the days change.
    if (rate.hasChanges())
        confirmRate(at, percent, leastMeant);
    session.database().transaction([&] {
        days.store();
        if (rate.hasChanges()) // else a newer one stays
            session.changeSetting(u"零售控制"_s, u"会员日全场折扣扣率"_s, QString::number(percent));
        session.database().call(u"base_hyrcxfa"_s, { { u"koul"_s, percent } });
    });
    days.read();
    rate.setText(session.setting(u"零售控制"_s, u"会员日全场折扣扣率"_s));
    // Without this the text just set could still count as typed, and the next save would ask and
    // store again.
    rate.setStored();
    tell(at, u"会员日打折方案保存成功!"_s + unlessOn(session, u"启用商品打折"_s), Sign::Info);
}

// --- points ---

void checkRule(WorkSheet &sheet)
{
    // Blanks alone count as empty, since the text is trimmed first.
    for (const auto &[column, missing] :
        { QPair(u"FangAnName"_s, u"方案名称"_s), QPair(u"QueryCondition"_s, u"适用条件"_s) })
        if (sheet.lines().text(column).trimmed().isEmpty())
            throw Refused(u"积分规则的%1不能为空，请先填写！"_s.arg(missing));
}

// A rule's multipliers stand in the head and in the list; what is typed in one shows in the other.
struct Level
{
    QString code, caption;
};
// The codes are those of lines in the list, and they begin the names of the head's fields: jfbs1
// gives jfbs1_jfr for points days and jfbs1_fjfr for other days. Level 4 has no fields here; lines
// of the goods with their own multiplier get youxj 4.
const QList<Level> levels{ { u"jfbs1"_s, u"1级 缺省积分倍数：积分日"_s }, { u"jfbs2"_s, u"2级 中药积分倍数：积分日"_s },
    { u"jfbs3"_s, u"3级 低毛利积分倍数：积分日"_s }, { u"jfbs5"_s, u"5级 特价积分倍数：积分日"_s } };
const QString leastMargin = u"leastMargin"_s;

// Runs work with each line that has fields in the head as the current one, so work may read its
// columns directly. Rules that users added have a GUID as their code, match no field and are
// passed over.
void eachLevel(WorkSheet &sheet, const std::function<void(const QString &code)> &work)
{
    sheet.lines().eachRow([&] {
        const QString code = sheet.lines().text(u"FangAnCode");
        if (sheet.head().field(code + u"_jfr"_s))
            work(code);
    });
}

// Copies from the lines to the head, when the sheet opens and as its hook after a line; takeLevel
// goes the other way.
void showLevels(WorkSheet &sheet)
{
    const auto show = [&](const QString &name, const QString &column) {
        if (Field *const field = sheet.head().field(name); !field->hasChanges()) // else it is about to be taken
            field->setText(sheet.lines().text(column));
    };
    eachLevel(sheet, [&](const QString &code) {
        show(code + u"_jfr"_s, u"jfbs_jfr"_s);
        show(code + u"_fjfr"_s, u"jfbs_fjfr"_s);
        // The third level has one more field: its condition is the margin below which it holds.
        if (code == u"jfbs3")
            show(leastMargin, u"QueryCondition"_s);
    });
}

// Finds line and column from the name of the field: jfbs2_fjfr leads to the line jfbs2 and its
// column jfbs_fjfr, leastMargin to the line jfbs3 and its QueryCondition. The value is posted at
// once, so that it needn't wait for the save command.
void takeLevel(WorkSheet &sheet, const Field &changed)
{
    const bool isMargin = changed.name() == leastMargin;
    const QString code = isMargin ? u"jfbs3"_s : changed.name().section(u'_', 0, 0);
    const QString column = isMargin         ? u"QueryCondition"_s
        : changed.name().endsWith(u"_fjfr") ? u"jfbs_fjfr"_s
                                            : u"jfbs_jfr"_s;
    if (changed.text().isEmpty())
        throw Refused(changed.caption() + u"不能为空，请填写数字！"_s);
    Dataset &lines = sheet.lines();
    // The line must be the current one before anything is entered, else the number would land in
    // another rule.
    if (!lines.locate({ { u"FangAnCode"_s, code } }))
        throw Refused(u"这条规则刚被别人删除，请重新打开本窗口"_s);
    try {
        lines.enter(column, changed.text());
        lines.post();
    } catch (...) { // the box keeps what is typed
        // Takes the line out of editing before the error goes on; otherwise the refused number
        // would stay pending in it.
        lines.cancel();
        throw;
    }
}

WorkSheetKind pointsLevels(const std::function<void()> &save)
{
    const auto number = [](const QString &name, const QString &caption, int width) {
        return FieldSpec{ .name = name, .caption = caption, .kind = FieldSpec::Number, .width = width };
    };
    QList<FieldSpec> head;
    // These names are a contract with eachLevel and takeLevel, which build them and take them
    // apart again at the underscore.
    for (const Level &level : levels) {
        head += number(level.code + u"_jfr"_s, level.caption, 4);
        head += number(level.code + u"_fjfr"_s, u"非积分日"_s, 2);
    }
    head += number(leastMargin, u"3级 毛利率设定值低于"_s, 4);
    return { .name = u"CuXiao_jfbs_Rule"_s,
        .title = u"积分倍数规则列表"_s,
        .owner = WorkSheetKind::Owner::Shop,
        .note = u"积分倍数为： 0 代表不积分，1 为默认1元积一分，2代表1元积2分；可以设置小数积分倍数，例如 "
                u"1.5倍。可以在下面的列表里"
                "添加2级规则，例如医疗器械：条件填写商品的特殊管理药品分类"_s,
        .head = head,
        .table = u"CuXiao_jfbs_Rule"_s,
        .order = u"t.youxj, t.FangAnName"_s,
        .layout = { KeptLayout::Lists, u"CuXiao_jfbs_Rule"_s, u"积分倍数规则列表"_s },
        .typed = { u"FangAnName"_s, u"QueryCondition"_s, u"jfbs_jfr"_s, u"jfbs_fjfr"_s },
        .remove = u"删除规则"_s,
        .removeQuestion = u"确定要删除此积分规则吗？"_s,
        .onField = takeLevel,
        .onNewLine =
            [](WorkSheet &sheet) {
                // A new rule gets a code of its own, so it can't be mistaken for one of the fixed
                // levels, and begins with a multiplier of 1 on all days.
                sheet.lines().set(
                    { { u"FangAnCode"_s, NewGuid() }, { u"youxj"_s, 2 }, { u"jfbs_jfr"_s, 1 }, { u"jfbs_fjfr"_s, 1 } });
            },
        .beforeLine = checkRule,
        .afterLine = showLevels,
        .commands = [save](WorkSheet &) -> QList<Command> {
            return { { .caption = u"保存积分规则(&Z)"_s, .work = save, .isMain = true },
                { .caption = u"增加规则(&A)"_s, .name = u"add"_s },
                { .caption = u"网格宽度设置(&W)"_s, .name = u"layout"_s, .startsGroup = true },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .onOpened = showLevels };
}

// The new days and the refreshed rules are stored together or not at all, so the tills don't count
// by days that the rules don't know yet.
void storePointsRules(QWidget *at, Session &session, DayPicker &days)
{
    Database &database = session.database();
    database.transaction([&] {
        days.store();
        database.call(u"points_levels"_s);
        // Comes after the days are stored, because whether today is a points day is looked up in
        // their table.
        refreshPointsRules(session);
    });
    days.read();
    tell(at, u"积分日积分倍数规则设置成功!"_s, Sign::Info);
}

} // namespace

QWidget *memberDays(Session &session)
{
    auto *const pages = new SheetPages;
    auto *const days = new DayPicker(session.database(), u"cuxhyr"_s, u"hyr"_s);
    auto *const rate = new NumberField(u"koul"_s);
    rate->setText(session.setting(u"零售控制"_s, u"会员日全场折扣扣率"_s));
    rate->setFixedWidth(60);

    // The page gets the work as a closure over the widgets, so the rate must exist before the page
    // does.
    auto *const first = new DaysPage(
        days, u"保存打折方案(&Z)"_s, [pages, &session, days, rate] { storeMemberDays(pages, session, *days, *rate); });
    QHBoxLayout &strip = first->addStrip();
    strip.addWidget(new SettingBox(session, u"启用商品打折"_s));
    strip.addSpacing(look::fieldGap);
    strip.addWidget(look::makeLabel(u"会员日全场扣率"_s));
    strip.addWidget(rate);
    strip.addWidget(look::makeLabel(u"%"_s));
    strip.addSpacing(look::fieldGap);
    strip.addWidget(new SettingBox(session, u"会员日折扣价高于会员价使用会员价"_s));
    strip.addStretch();
    first->add(look::makeLine(Qt::Horizontal));
    first->setContent(days);
    first->setFocusProxy(rate);
    // The constructor has registered the days; a changed rate has to hold back closing as well.
    first->keepTyped([rate] { return rate->hasChanges(); });
    pages->add(first, u"会员日折扣设置"_s);

    WorkSheetKind goods
        = listedGoods(u"cuxhyrspmx"_s, u"会员日不打折商品"_s, promotedGoods(session), u"cuxhyrspmx_select"_s);
    goods.clearQuestion = u"确定要清空全部会员日不打折商品吗？"_s;
    pages->add(new WorkSheet(session, goods), u"会员日不参加打折商品"_s);
    return pages;
}

QWidget *pointsRules(Session &session)
{
    // Called before the sheet of rules is built, so that it opens on the lines as this call leaves
    // them.
    session.database().call(u"points_levels"_s);
    auto *const pages = new SheetPages;
    auto *const days = new DayPicker(session.database(), u"CuXiao_jfr"_s, u"jfr"_s);
    const auto save = [pages, &session, days] { storePointsRules(pages, session, *days); };
    auto *const first = new DaysPage(days, u"保存积分规则(&Z)"_s, save);
    first->setContent(days);
    pages->add(first, u"会员积分日确定"_s);
    // The sheet can't be captured while it is being constructed, so its command finds it through
    // the tabs. Index 1 holds as long as the days are added first and the rules second.
    auto *const rules = new WorkSheet(session, pointsLevels([pages, save] {
        // A line still being typed is stored first, or refused, before the days and rules are
        // saved.
        static_cast<WorkSheet *>(pages->pages().widget(1))->settle();
        save();
    }));
    pages->add(rules, u"会员积分倍数规则设置"_s);

    // Special prices are let in here, unlike in promotions. The goods' own multiplier is read
    // under both column names, so that a new line begins with it for points days and for others.
    WorkSheetKind goods = listedGoods(u"CuXiao_jfbs_zdyspmx"_s, u"商品特殊积分倍数设置"_s,
        promotedGoods(session, { .alsoSpecial = true, .also = u"g.jfbs as jfbs_jfr, g.jfbs as jfbs_fjfr"_s }),
        u"CuXiao_jfbs_select"_s);
    goods.typed = { u"jfbs_jfr"_s, u"jfbs_fjfr"_s };
    goods.typesOne = true;
    goods.finders.first().thenTypes = true;
    goods.clearQuestion = u"确定要清空全部特殊积分商品吗？"_s;
    goods.onNewLine = [](WorkSheet &sheet) { sheet.lines().set(u"youxj", 4); };
    pages->add(new WorkSheet(session, goods), u"商品特殊积分倍数设置"_s);
    return pages;
}
