/*
 * Lowers the price of an article by how many boxes are bought, and provides the window where these
 * promotions are made, changed and deleted. The window is the common promotion sheet with a list
 * at its side: taking a promotion from the list loads it into the sheet, and storing the sheet
 * reads the list again. Deleting a promotion works on the list's current row, deleting goods on
 * the sheet's current line.
 */
#include "client/chooser/Chooser.h"
#include "client/promotions/kinds/Parts.h"
#include "client/promotions/kinds/SchemeSheet.h"
#include "client/shell/Session.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"

#include <QAbstractItemView>

using namespace Qt::StringLiterals;
using namespace parts;

// The more boxes, the less each costs: the best of the article's grades that is reached.
static void price(Tariff &tariff, const Promotion &, const Taken &taken)
{
    // Looks through all grades of the article, not just the promotion passed in. With grades at 1,
    // 2 and 3 boxes, 4 boxes reach the third; of two grades with the same quantity the first
    // stays.
    const Promotion *reached = nullptr;
    for (const Promotion &grade : taken.article.promotions)
        if (grade.kind == ManyBoxes && grade.quantity <= taken.pieces
            && (!reached || grade.quantity > reached->quantity))
            reached = &grade;
    // Below the lowest grade the usual price holds, and no hint is shown.
    if (!reached)
        return tariff.take(taken.usualPrice);
    const QString text = u"满%1盒打%2折扣"_s.arg(formatted(reached->quantity), formatted(reached->rate));
    // Taken from the list price, not from a price already lowered: 10 at a rate of 85 is 8.5.
    // Three decimals are kept.
    tariff.take(rounded(taken.article.listPrice * reached->rate / 100, 3), ManyBoxes, text);
    tariff.hint = u"此商品正在执行促销"_s + text;
}

PromotionKind manyBoxes()
{
    // Goods may be added before the head is complete, unlike the default; the needed fields still
    // have to be there to store.
    return { .kind = ManyBoxes,
        .price = price,
        .isWindow = true,
        .series = u"CZK"_s,
        .page = u"促销方案明细"_s,
        .save = u"保存促销方案(&S)"_s,
        .note = u"某个商品：满1盒95折，满2盒90折，满3盒85折；只设置了3个方案时，买4盒、5盒也是85折。"
                "到了结束日期不会停止，要停止请删除方案"_s,
        .head = period + QList{ box(u"cxshl"_s, u"购买数量"_s), box(u"cxkoul"_s, u"促销扣率"_s) },
        .initial = { { u"cxkssj"_s, u"00:00:00"_s }, { u"cxjssj"_s, u"23:59:59"_s }, { u"cxshl"_s, u"2"_s },
            { u"cxkoul"_s, u"88"_s } },
        .today = { u"rq"_s, u"cxksrq"_s, u"cxjsrq"_s },
        .needed = QList{ named(u"买赠促销方案名称不能为空！"_s) } + neededPeriod
            + QList{ QPair(u"cxshl"_s, u"购买数量不能为空！"_s), QPair(u"cxkoul"_s, u"促销扣率不能为空！"_s) },
        .needsHeadFirst = false,
        .none = u"满XX盒打xx折扣促销商品明细项不能为空,请添加商品！"_s,
        .notZero = { { u"cxshl"_s, u"购买数量不能为零,请修改购买数量!"_s },
            { u"cxkoul"_s, u"促销扣率不能为零,请修改促销扣率!"_s } },
        .layout = { KeptLayout::Lists, u"temp_cuxfamx2"_s, u"促销方案明细"_s },
        .done = u"保存促销方案成功!"_s };
}

// Its window lists the promotions, which are changed there, too.
namespace {

// Replaces what is on the sheet by a stored promotion. The question about unsaved work comes
// first, and a no leaves everything as it is. The sheet is emptied before the head and the lines
// are filled, so nothing of the former promotion remains.
void change(WorkSheet &sheet, const Values &scheme)
{
    if (!sheet.mayDrop())
        return;
    sheet.renew();
    sheet.head().setValues(scheme);
    takeLines(sheet, u"cuxfamx"_s, scheme);
    // The list's row has the number as cxfabh and the head has it as FangAnCode, so it is copied
    // by hand. It comes last, over any number that a renewed sheet shows.
    sheet.head().setText(u"FangAnCode", scheme.value(u"cxfabh").toString());
}

void removeGoods(WorkSheet &sheet, bool everywhere)
{
    // Finishes a line that is being typed, so the check for emptiness and the name in the question
    // rest on what is really there.
    sheet.settle();
    if (sheet.lines().isEmpty())
        return;
    const QString name = sheet.lines().text(u"spmch");
    const QString question
        = everywhere ? u"确定要删除所有优<先级=95>促销方案里的商品%1吗？"_s : u"确定要删除此商品%1吗？"_s;
    if (!ask(&sheet, question.arg(name), { .buttons = Question::OkCancel }))
        return;
    // Copied before the line goes, as the statement below still needs its spid.
    const Values goods = sheet.lines().values();
    sheet.lines().remove();
    // Reaches beyond this sheet: the article leaves the stored lines of every promotion with
    // priority 95.
    if (everywhere)
        sheet.session().database().run(u"delete from cuxfamx where youxj = 95 and spid = :spid"_s, goods);
    tell(&sheet, everywhere ? u"所有优<先级=95>促销方案里的商品%1成功!"_s.arg(name) : u"删除成功!"_s, Sign::Info);
}

// Deletes the promotion chosen in the side list, which needn't be the one on the sheet.
void removeScheme(WorkSheet &sheet)
{
    SideList &list = SideList::of(sheet);
    if (list.rows().isEmpty())
        throw Refused(u"没有记录被选择！"_s);
    const Values scheme = list.rows().values();
    if (!ask(&sheet, u"确定要删除促销方案“%1”吗？"_s.arg(scheme.value(u"cxfamch").toString())))
        return;
    Database &database = sheet.session().database();
    // Head and lines go together; otherwise a failure between the two would leave lines without a
    // promotion.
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
    // A click loads the promotion as well as onTaken does. guarded takes the errors here, because
    // an exception must not leave a Qt slot.
    QObject::connect(list->grid().view(), &QAbstractItemView::clicked, &sheet,
        [&sheet, list] { guarded(&sheet, [&] { change(sheet, list->rows().values()); }); });
    return list;
}

} // namespace

// Starts from the sheet that promotions share and replaces what differs, so later changes to
// schemeSheet reach this window, too, except for what is set again below.
WorkSheetKind manyBoxesWindow(Session &session)
{
    WorkSheetKind kind = schemeSheet(session, manyBoxes());
    kind.name = u"TFrmPromotion_zhkcx"_s;
    // The common command to remove a line gives way to the two in lineCommands, which ask their
    // own questions.
    kind.remove.clear();
    kind.finders.first().caption = u"添加促销品种(&F)"_s;
    kind.sideWidth = 320;
    kind.side = schemeList;
    kind.onPosted = [](WorkSheet &sheet, const Values &) {
        SideList &list = SideList::of(sheet);
        list.read();
        list.rows().locate({ { u"cxfabh"_s, sheet.head().text(u"FangAnCode") } }); // 删除促销方案 means this one now
    };
    kind.onNew = [](WorkSheet &sheet) { // the next grade runs as long as this one
        // Beginning and end are left out on purpose of this list and stay as they are; quantity
        // and rate return to the values that the kind begins with.
        sheet.head().setValues({ { u"FangAnName"_s, QString() }, { u"Remark"_s, QString() }, { u"cxshl"_s, u"2"_s },
            { u"cxkoul"_s, u"88"_s } });
        showNumber(sheet);
    };
    kind.commands = [](WorkSheet &sheet) -> QList<Command> {
        return { { .caption = u"保存促销方案(&S)"_s, .name = u"post"_s, .isMain = true },
            { .caption = u"增加(&A)"_s,
                .work =
                    [&sheet] {
                        // Only asks and renews; onNew then fills the head.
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
    // Shows a number for the first promotion, as onNew does for later ones, and clears lines from
    // temp_cuxfamx that haven't been changed for 24 hours. Younger ones stay.
    kind.onOpened = [](WorkSheet &sheet) {
        showNumber(sheet);
        sheet.session().database().run(
            u"delete from temp_cuxfamx where LastModifyDateTime < localtimestamp - interval '24 hours'"_s);
    };
    return kind;
}
