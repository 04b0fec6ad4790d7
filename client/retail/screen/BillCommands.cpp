// What can be done with a bill besides typing it.

#include "client/retail/screen/BillCommands.h"
#include "client/retail/screen/BillScreen.h"
#include "client/retail/screen/CashierLock.h"
#include "client/retail/screen/SuspendedBills.h"
#include "client/shell/Calculator.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

void deleteLine(BillScreen &screen)
{
    BillLines &lines = screen.lines();
    lines.dropUnfinished();
    if (lines.rows().isEmpty())
        throw Refused(u"没有商品可以删除!"_s);
    if (!ask(&screen, screen.grid().naming(u"确定要删除你选择的这条商品吗？"_s), { .title = u"温馨提示"_s }))
        return;
    lines.remove();
    if (lines.rows().isEmpty()) // else the others are still that many doses, for the same buyer
        screen.head().row().set({ { u"copys"_s, 1 }, { u"idcard"_s, QString() }, { u"idcardName"_s, QString() },
            { u"lxrdh"_s, QString() } });
    screen.leavePayment();
    screen.hint(u"删除成功！"_s);
    screen.focusGoods();
}

void deleteAll(BillScreen &screen)
{
    screen.log(u"全部删除"_s);
    if (ask(&screen, u"确定要删除此单全部商品吗？"_s, { .title = u"温馨提示"_s })) {
        screen.giveUpGoods();
        screen.focusGoods();
    }
}

void reprint(BillScreen &screen)
{
    screen.log(u"重复打印最后一张小票"_s);
    screen.receipts().printLast();
}

void openDrawer(BillScreen &screen)
{
    screen.log(u"打开钱箱"_s);
    screen.receipts().openDrawer();
}

void lock(BillScreen &screen)
{
    screen.log(u"锁定工作站"_s);
    lockTill(&screen, screen.session());
}

void chooseTeam(BillScreen &screen)
{
    screen.log(u"选择班组"_s);
    screen.chooseHead(u"bzname"_s);
}

void chooseSeller(BillScreen &screen)
{
    screen.log(u"选择销售员"_s);
    if (screen.settings().showsAllSellers)
        screen.chooseHead(u"xshy2"_s);
    else
        screen.focusHead(u"xshy2");
}

void chooseQuantity(BillScreen &screen)
{
    screen.log(u"选择数量"_s);
    screen.focusLastQuantity();
}

void chooseCard(BillScreen &screen)
{
    screen.log(u"选择会员卡"_s);
    screen.focusHead(u"cardcode");
}

void changeCard(BillScreen &screen)
{
    screen.changeCard();
    screen.log(u"更新会员卡"_s);
}

// A prescription for several doses.
void buyCopies(BillScreen &screen)
{
    screen.log(u"购买多份"_s);
    screen.store();
    const QString before = formatted(screen.head().copies());
    const std::optional<QString> copies = askText(&screen, u"填写购买份数"_s,
        u"当前购买份数为：%1\n购买商品份数："_s.arg(before), before, [](const QString &typed) {
            const QString number = typedNumber(typed);
            if (number.isNull())
                throw Refused(u"请输入数字"_s);
            if (number.toInt() < 1)
                throw Refused(u"购买份数必须是不小于 1 的整数，请重新填写"_s);
        });
    if (!copies)
        return;
    const int wanted = typedNumber(*copies).toInt();
    screen.lines().setCopies(wanted);
    screen.hint(u"购买份数:%1份"_s.arg(wanted));
    screen.focusGoods();
}

// The single units of an article have run out: one more pack is opened.
void splitPack(BillScreen &screen)
{
    screen.log(u"拆零"_s);
    screen.lines().dropUnfinished(); // the last one was meant
    const Rows packs = screen.session().database().run(
        u"select zhhsp_spid from chlspdymx where chlsp_spid = :spid order by zhhsp_spid limit 1"_s,
        { { u"spid"_s, screen.lines().rows().text(u"spid") } });
    if (packs.isEmpty())
        throw Refused(u"此商品不是拆零商品，不能拆零，请在“商品信息管理”里用“拆零设置”检查"_s);
    Values pack = screen.session().context();
    pack.set(u"zhhsp_spid"_s, packs.first().text(u"zhhsp_spid"));
    const Rows answer = screen.session().database().callDeclared(u"SBP_ls_ChaiLing"_s, pack);
    if (answer.first().text(u"return") != u"0")
        throw Refused(answer.first().text(u"strresult"));
    screen.lines().priceAnew(); // the line is sold from the pack
    tell(&screen, u"拆零成功！"_s, Sign::Info);
}

void designReceipt(BillScreen &screen, bool inBatch)
{
    screen.lines().store();
    screen.receipts().design(openBillAsPaid(screen.session(), screen.head().serial()), inBatch);
}

void designOneReceipt(BillScreen &screen)
{
    screen.log(u"万能打印设计"_s);
    designReceipt(screen, false);
}

void storeWidths(BillScreen &screen)
{
    screen.definition().keepWidths(screen.grid().columns());
    tell(&screen, u"单据明细字段宽度保存成功！"_s, Sign::Info);
}

} // namespace

QString refundsElsewhere() { return u"此处不能退货,有专门的退货模块。\n顾客退货请到“零售POS退货”"_s; }

void tellOfRefunds(BillScreen &screen) { tell(&screen, refundsElsewhere(), Sign::Info); }

QList<BillCommand> billCommands()
{
    using enum BillCommand::Place;
    return {
        { u"删除单品"_s, u"act_Delete_one_mxsp"_s, u"Ctrl+Del"_s, deleteLine },
        { u"取消整单交易"_s, u"act_DeleteAll"_s, u"Ctrl+F12"_s, deleteAll },
        { u"零售挂账"_s, u"act_GuaZhang"_s, u"F10"_s, suspendOrRecall, Main, u"20005"_s },
        { u"重复打印最后一张小票"_s, u"TB204"_s, u"Ctrl+Alt+P"_s, reprint, Main, u"20008"_s },
        { u"打开钱箱"_s, u"TB202"_s, u"F4"_s, openDrawer, Main, u"20006"_s },
        { u"捆绑促销"_s, u"ls_pos_cuxiao_kunbang"_s, u"Ctrl+K"_s, addBundle },
        { u"收款"_s, u"TB205"_s, u"F12"_s, &BillScreen::finish, Main, u"20009"_s },
        { u"锁定工作站"_s, u"TBItem7"_s, u"Ctrl+F7"_s, lock },
        { u"选择销售员"_s, u"tbtm_mainupdatexshy"_s, u"F2"_s, chooseSeller },
        { u"更新销售员"_s, u"tbtm_xshy"_s, u"Ctrl+F2"_s, changeSeller },
        { u"班组"_s, u"Action_banzu"_s, u"F1"_s, chooseTeam },
        { u"会员卡选择"_s, u"Action_hyk"_s, u"F3"_s, chooseCard },
        { u"处方单录入"_s, u"act_chufanginput"_s, u"Ctrl+L"_s, fillPrescription },
        { u"会员卡快速录入"_s, u"Action_hykkslr"_s, u"Alt+C"_s, addCard },
        { u"选择数量"_s, u"tbtm_shl"_s, {}, chooseQuantity },
        { u"更换会员卡"_s, u"act_Chang_hyk"_s, u"Ctrl+F3"_s, changeCard },
        { u"购买商品多份"_s, u"act_copys"_s, u"Ctrl+F5"_s, buyCopies },
        { u"单品折扣"_s, u"act_DanPinDaZhe"_s, u"F8"_s, discountLine, Main, u"20011"_s },
        { u"整单折扣"_s, u"act_ZhengDanZheKou"_s, u"F7"_s, discountBill, Main, u"20002"_s },
        { u"保存网格字段宽度"_s, u"TBItem15"_s, {}, storeWidths, Extras },
        { u"万能打印设计"_s, u"TBItem4"_s, {}, designOneReceipt, Extras },
        { u"万能打印设计（一批）"_s, u"TBItem17"_s, {}, [](BillScreen &screen) { designReceipt(screen, true); },
            Extras },
        { u"计算器(F5)"_s, u"TBItem2"_s, {}, [](BillScreen &screen) { startCalculator(screen.session()); }, Bar },
        { u"零售划价单修改(F9)"_s, u"tbtm_tiqu_huajia"_s, {}, changeSlip, Bar },
        { u"退出(&Q)"_s, u"TBItem3"_s, {}, &BillScreen::leave, Bar },
        { u"药品拆零1盒"_s, u"act_ChaiLing"_s, u"Shift+F3"_s, splitPack, Hidden },
    };
}
