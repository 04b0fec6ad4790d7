/*
 * Describes a worksheet on which a member's points are exchanged for gifts. The lines live in
 * tmp_GiftExchange; the gift list at the side and the add command both put gifts there through
 * addGift(), which wants a card first. Before posting, check() reads the card again, compares its
 * points with the lines and asks the holder; SBP_ls_jifen_Reward then books the exchange. The log
 * and the backup are written from the lines still on the sheet.
 */
#include "client/cards/GiftExchange.h"

#include "client/cards/MemberCard.h"
#include "client/shell/BillBackups.h"
#include "client/shell/CardPassword.h"
#include "client/shell/Session.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Format.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

const CardSearch search{ u"Card_jifen_Manage"_s, u"会员卡积分管理"_s, u"总店没有此卡,请联系总店核实！错误信息：-"_s };

// Adds up quantity times points over the lines: 2 of 300 and 1 of 150 need 750, no lines need 0.
// check(), the state text and the log share this sum.
double pointsNeeded(const WorkSheet &sheet)
{
    double points = 0;
    for (int row = 0; row < sheet.lines().count(); ++row)
        points
            += sheet.lines().valueAt(row, u"shl").toDouble() * sheet.lines().valueAt(row, u"ExchangeJiFen").toDouble();
    return points;
}

void addGift(WorkSheet &sheet, const Values &gift)
{
    sheet.settle();
    if (sheet.head().text(u"CardID").isEmpty()) {
        sheet.head().focus(*sheet.head().field(u"CardCode"));
        throw Refused(u"会员卡号填写错误，请重新输入！"_s);
    }
    Dataset &lines = sheet.lines();
    // Adds a new line with shl 1 even if the gift is already there, so taking it twice makes two
    // lines.
    lines.append();
    // The line keeps its own copy of the gift's points, which pointsNeeded() reads.
    for (const QString &column : { u"GiftID"_s, u"GiftCode"_s, u"GiftName"_s, u"ExchangeJiFen"_s })
        lines.set(column, gift.value(column));
    lines.set({ { u"cardid"_s, sheet.head().text(u"CardID") }, { u"shl"_s, 1 } });
    lines.post();
}

// Throws to stop the posting. The order matters: the card is read again before its points are
// compared, and the holder is asked last, when the points are known to suffice.
void check(WorkSheet &sheet)
{
    FieldGroup &head = sheet.head();
    if (head.text(u"CardCode").isEmpty())
        throw Refused(u"请填写会员卡号"_s);
    showCard(sheet.session(), head);
    if (head.text(u"CardID").isEmpty())
        throw Refused(u"请重新填写会员卡,会员卡内码为空!"_s);
    // Exactly enough passes: 750 points for 750 needed.
    if (head.text(u"jifen").toDouble() < pointsNeeded(sheet))
        throw Refused(u"积分不够，不能兑奖，请攒够积分再兑奖！"_s);
    if (!holderAgrees(&sheet, sheet.session(), head.text(u"CardID")))
        throw Refused();
    // The gifts are for who pays, also when another card was there first.
    sheet.session().database().run(
        u"update tmp_GiftExchange set cardid = :CardID where GuidLock = :GuidLock"_s, sheet.known());
    // The update went past the sheet straight to the table; without reloading, the lines here, and
    // the backup made from them, could still hold the former card.
    sheet.reload();
}

QWidget *gifts(WorkSheet &sheet)
{
    return new SideList(sheet,
        { .rows = rowsOf(sheet.session(), u"select * from Base_Info_Gift where beactive = '是' order by GiftCode"_s),
            .layout = { KeptLayout::Lists, u"LiPinList"_s, u"礼品列表"_s },
            .opens = false,
            .onTaken = addGift });
}

} // namespace

WorkSheetKind giftExchange(Session &)
{
    const auto shown = [](const QString &name, const QString &caption, int width) {
        return FieldSpec{ .name = name, .caption = caption, .width = width, .readOnly = true };
    };
    return { .name = u"Tjifen_duihuan_frm"_s,
        .title = u"礼品兑换"_s,
        .owner = WorkSheetKind::Owner::Sheet,
        .closing = WorkSheetKind::Closing::Drops,
        .head = { { .name = u"CardCode"_s, .caption = u"会员卡号"_s, .width = 3, .required = true },
            shown(u"CardName"_s, u"会员卡姓名"_s, 3), shown(u"PhoneNumber"_s, u"联系方式"_s, 3),
            shown(u"djbh"_s, u"单据编号"_s, 3), shown(u"CardType"_s, u"卡类型"_s, 3), shown(u"jifen"_s, u"积分"_s, 3),
            shown(u"BenDianJiFen"_s, u"本店积分"_s, 3), shown(u"CardID"_s, u"会员卡内码"_s, 3),
            { .name = u"Remark"_s, .caption = u"备注"_s, .width = 6 }, { .name = u"djbs"_s, .width = 0 } },
        .initial = { { u"djbs"_s, u"JFD"_s } },
        .notMissed = { u"CardCode"_s },
        .table = u"tmp_GiftExchange"_s,
        .key = { u"GuidLock"_s },
        .order = u"t.RowID"_s,
        .layout = { KeptLayout::Lists, u"LiPinDuiHuan"_s, u"礼品兑换"_s },
        .isReadOnly = true,
        .remove = u"减少礼品"_s,
        .removed = u"删除成功"_s,
        .state =
            [](WorkSheet &sheet) {
                return u"需要积分 %1，当前可用积分 %2"_s.arg(
                    formatted(pointsNeeded(sheet)), formatted(sheet.head().text(u"jifen").toDouble()));
            },
        .posts = u"SBP_ls_jifen_Reward"_s,
        .none = u"请填写兑换礼品"_s,
        .question = u"确定兑奖商品都填写正确吗？"_s,
        .done = u"礼品兑换完成!"_s,
        .onNew =
            [](WorkSheet &sheet) {
                // The card number stays for a new sheet; the card is read again to show its
                // present points.
                sheet.head().setText(u"Remark", {});
                showCard(sheet.session(), sheet.head());
            },
        .onField =
            [](WorkSheet &sheet, Field &changed) {
                // A number that finds no usable card empties CardID, and addGift() then refuses.
                if (changed.name() == u"CardCode")
                    showCard(sheet.session(), sheet.head());
            },
        .beforePost = check,
        .onPosted =
            [](WorkSheet &sheet, const Values &answer) {
                const QString number = answer.value(u"djbh_new").toString();
                // The lines must still be on the sheet here: the points in the log and the backup
                // are both taken from them.
                sheet.session().log(sheet.windowTitle(),
                    u"%1 会员卡 %2 用去积分 %3"_s.arg(
                        number, sheet.head().text(u"CardCode"), formatted(pointsNeeded(sheet))));
                backUpBill(sheet.session().today(), number, u"mast"_s, sheet.lines());
            },
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"积分兑奖(&D)"_s, .name = u"post"_s, .isMain = true },
                { .caption = u"添加礼品(&A)"_s,
                    .work =
                        [&sheet] {
                            // An empty gift list has no record to take, so the command does
                            // nothing.
                            if (const Dataset &list = SideList::of(sheet).rows(); !list.isEmpty())
                                addGift(sheet, list.values());
                        } },
                { .caption = u"减少礼品"_s, .name = u"remove"_s },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .side = gifts,
        .sideWidth = 420,
        .onOpened =
            [](WorkSheet &sheet) {
                // Once a card is chosen the focus goes to the gifts; when the search is cancelled
                // it stays on the card number. Enter and the scanner both go through here.
                const auto find = [&sheet] {
                    if (findCard(&sheet, sheet.session(), sheet.head(), search))
                        SideList::of(sheet).grid().setFocus();
                };
                takeCards(&sheet, sheet.session(), sheet.head(), find);
                sheet.head().onKey = [find](Field &field, const QKeyEvent &key) {
                    if (field.name() != u"CardCode" || (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter))
                        return false;
                    find();
                    return true;
                };
                sheet.setFocusProxy(sheet.head().field(u"CardCode")->widget());
            } };
}
