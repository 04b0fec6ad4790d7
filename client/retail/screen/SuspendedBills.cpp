#include "client/retail/screen/SuspendedBills.h"

#include "client/chooser/Chooser.h"
#include "client/retail/screen/BillScreen.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/widgets/Dialog.h"

using namespace Qt::StringLiterals;

namespace {

void suspend(BillScreen &screen)
{
    if (!screen.head().oldSlip().isEmpty())
        throw Refused(u"正在修改零售划价单:%1,不能挂账!"_s.arg(screen.head().oldSlip()));
    const std::optional<QString> remark = askText(&screen, u"零售挂账备注"_s, u"请在此处填写挂账原因："_s);
    if (!remark)
        return;
    screen.head().keep();
    screen.session().database().call(
        u"suspend_bill"_s, { { u"lshh"_s, screen.head().serial() }, { u"remark"_s, remark->trimmed() } });
    screen.forgetCustomer();
    screen.lines().open();
    screen.focusGoods();
    screen.hint(u"挂账单保存成功!"_s);
}

QString sums(const Values &, const Dataset &lines)
{
    double listed = 0, paid = 0;
    for (int row = 0; row < lines.count(); ++row) {
        listed += lines.valueAt(row, u"ysje").toDouble();
        paid += lines.valueAt(row, u"sshje").toDouble();
    }
    return u"应收金额：%1   实收金额：%2   折扣金额：%3"_s.arg(asMoney(listed), asMoney(paid), asMoney(listed - paid));
}

// The head is known from the list; the function takes it out of the database together with the lines.
void recall(BillScreen &screen, const Values &suspended)
{
    if (!screen.head().oldSlip().isEmpty()) // whose goods have all been taken off: these aren't its
        screen.forgetCustomer();
    const Values customer = screen.withCard(screen.shownCard(), suspended);
    Values bill = screen.head().inputs();
    bill.set(u"gzdjbh"_s, suspended.value(u"gzdjbh"));
    const QString takeOut = u"select from SBP_ls_GuaZhang(djlx => :djlx, djbs => :djbs, lshh => :lshh, ktid => :ktid, "
                            "djbh => :djbh, gzdjbh => :gzdjbh, fdbs => :fdbs, mkbh => :mkbh)"_s;
    screen.welcomeBack(customer, { { takeOut, bill } });
}

ChooserKind suspendedBills(BillScreen &screen)
{
    Session &session = screen.session();
    return { .name = u"TLs_pos_gz_tiqu"_s,
        .title = u"零售挂账单提取"_s,
        .key = u"gzdjbh"_s,
        .heads = rowsOf(session, u"select * from gz_pos_mast order by gzdjbh desc"_s),
        .lines = rowsOf(session, u"select * from gz_pos_mxls where gzdjbh = :gzdjbh order by gzlshh, plh"_s),
        .headLayout = { KeptLayout::OwnColumns, u"gz_pos_mast"_s },
        .lineLayout = { KeptLayout::Lists, u"gz_pos_mxls"_s, u"零售挂账单提取"_s },
        .headColumns = { { .field = u"gzdjbh"_s, .title = u"挂账编号"_s, .width = 104 },
            { .field = u"Remark"_s, .title = u"挂账备注"_s, .width = 300 },
            { .field = u"rq"_s, .title = u"日期"_s, .width = 92 },
            { .field = u"xshy2"_s, .title = u"销售员"_s, .width = 84 } },
        .removal = { .caption = u"删除挂账单(&D)"_s,
            .question = u"确定要删除挂账单吗？"_s,
            .statements = { u"delete from gz_pos_mxls where gzdjbh = :gzdjbh"_s,
                u"delete from gz_pos_mast where gzdjbh = :gzdjbh"_s },
            .done = u"单据删除成功!"_s },
        .note = sums,
        .confirm = u"提取挂账单(&Z)"_s,
        .cancel = u"退出(&X)"_s,
        .take = [&screen](const Chosen &chosen) { recall(screen, chosen.head); } };
}

} // namespace

void suspendOrRecall(BillScreen &screen)
{
    screen.log(u"零售挂账"_s);
    screen.takeTyped();
    if (!screen.lines().rows().isEmpty())
        return suspend(screen);
    if (const std::optional<Chosen> chosen = choose(&screen, screen.session(), suspendedBills(screen))) {
        screen.hint(u"已提取挂账单 "_s + chosen->head.value(u"gzdjbh").toString());
        screen.lines().welcomeBack();
    }
    screen.focusGoods();
}
