// The commands of the till, and how it is left.

#include "client/retail/bill/Refusals.h"
#include "client/retail/till/BuyerIdentity.h"
#include "client/retail/till/CashierLock.h"
#include "client/retail/till/TillWindow.h"
#include "client/shell/CashDrawer.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/GridLayout.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"

#include <QApplication>
#include <QCloseEvent>

using namespace Qt::StringLiterals;

namespace {

struct Entry
{
    QString caption;
    QString name;
    QString keys = {};
};
const QList<Entry> mainMenu{
    { u"删除单品"_s, u"act_Delete_one_mxsp"_s, u"Ctrl+Del"_s },
    { u"取消整单交易"_s, u"act_DeleteAll"_s, u"Ctrl+F12"_s },
    { u"零售挂账"_s, u"act_GuaZhang"_s, u"F10"_s },
    { u"重复打印最后一张小票"_s, u"TB204"_s, u"Ctrl+Alt+P"_s },
    { u"打开钱箱"_s, u"TB202"_s, u"F4"_s },
    { u"捆绑促销"_s, u"ls_pos_cuxiao_kunbang"_s, u"Ctrl+K"_s },
    { u"收款"_s, u"TB205"_s, u"F12"_s },
    { u"锁定工作站"_s, u"TBItem7"_s, u"Ctrl+F7"_s },
    { u"选择销售员"_s, u"tbtm_mainupdatexshy"_s, u"F2"_s },
    { u"更新销售员"_s, u"tbtm_xshy"_s, u"Ctrl+F2"_s },
    { u"班组"_s, u"Action_banzu"_s, u"F1"_s },
    { u"会员卡选择"_s, u"Action_hyk"_s, u"F3"_s },
    { u"处方单录入"_s, u"act_chufanginput"_s, u"Ctrl+L"_s },
    { u"会员卡快速录入"_s, u"Action_hykkslr"_s, u"Alt+C"_s },
    { u"选择数量"_s, u"tbtm_shl"_s },
    { u"更换会员卡"_s, u"act_Chang_hyk"_s, u"Ctrl+F3"_s },
    { u"购买商品多份"_s, u"act_copys"_s, u"Ctrl+F5"_s },
    { u"单品折扣"_s, u"act_DanPinDaZhe"_s, u"F8"_s },
    { u"整单折扣"_s, u"act_ZhengDanZheKou"_s, u"F7"_s },
    { u"录入追溯码"_s, u"tbtm_msfx"_s, u"F11"_s },
};
const QList<Entry> otherMenu{
    { u"保存网格字段宽度"_s, u"TBItem15"_s },
    { u"万能打印设计"_s, u"TBItem4"_s },
    { u"万能打印设计（一批）"_s, u"TBItem17"_s },
    { u"提取零售历史单据"_s, u"tbtm_ExtractHistoryBill"_s },
};

// Which right a command needs.
const QList<std::pair<QString, QString>> rights{
    { u"20002"_s, u"act_ZhengDanZheKou"_s },
    { u"20003"_s, u"TBItem16"_s },
    { u"20005"_s, u"act_GuaZhang"_s },
    { u"20006"_s, u"TB202"_s },
    { u"20008"_s, u"TB204"_s },
    { u"20009"_s, u"TB205"_s },
    { u"20011"_s, u"act_DanPinDaZhe"_s },
};

} // namespace

void TLs_Pos_Frm::addCommands()
{
    const QHash<QString, void (TLs_Pos_Frm::*)()> works{
        { u"act_Delete_one_mxsp"_s, &TLs_Pos_Frm::act_Delete_one_mxspExecute },
        { u"act_DeleteAll"_s, &TLs_Pos_Frm::act_DeleteAllExecute },
        { u"TB204"_s, &TLs_Pos_Frm::reprint },
        { u"TB202"_s, &TLs_Pos_Frm::openDrawer },
        { u"TB205"_s, &TLs_Pos_Frm::LS_ShouKuan },
        { u"TBItem7"_s, &TLs_Pos_Frm::lock },
        { u"tbtm_mainupdatexshy"_s, &TLs_Pos_Frm::chooseSeller },
        { u"Action_banzu"_s, &TLs_Pos_Frm::Action_banzuExecute },
        { u"Action_hyk"_s, &TLs_Pos_Frm::Action_hykExecute },
        { u"act_Chang_hyk"_s, &TLs_Pos_Frm::act_Chang_hykExecute },
        { u"tbtm_shl"_s, &TLs_Pos_Frm::up_selectshl },
        { u"TBItem15"_s, &TLs_Pos_Frm::storeWidths },
        { u"TBItem4"_s, &TLs_Pos_Frm::WanNeng_Print_Design_xiaopiao },
        { u"TBItem17"_s, &TLs_Pos_Frm::WanNeng_Print_Design_xiaopiaoyipi },
        { u"TBItem2"_s, &TLs_Pos_Frm::startCalculator },
        { u"TBItem16"_s, &TLs_Pos_Frm::tellOfRefunds },
    };
    m_commands.run = [this, works](const QString &name) {
        if (const auto work = works.value(name))
            return (this->*work)();
        throw Refused(u"“%1”功能尚未开放。"_s.arg(m_commands.action(name)->text())); // its windows are still to come
    };
    const auto addMenu = [this](const QString &caption, const QList<Entry> &entries) {
        m_commands.add({ .caption = caption });
        for (const Entry &entry : entries)
            m_commands.add({ .caption = entry.caption,
                .name = entry.name,
                .shortcut = QKeySequence(entry.keys),
                .parent = caption.section(u'(', 0, 0),
                .isMain = entry.name == u"TB205" });
    };
    addMenu(u"POS主菜单(&A)"_s, mainMenu);
    addMenu(u"辅助功能"_s, otherMenu);
    m_commands.add({ { .caption = u"计算器(F5)"_s, .name = u"TBItem2"_s },
        { .caption = u"零售划价单修改(F9)"_s, .name = u"tbtm_tiqu_huajia"_s },
        { .caption = u"退出(&Q)"_s, .work = [this] { close(); } } });
}

// Popup menu of the lines and the key that has no menu entry.
void TLs_Pos_Frm::addHiddenCommands()
{
    m_commands.add({ .caption = u"零售退货"_s, .name = u"TBItem16"_s, .shortcut = Qt::Key_F6 });
    for (const QString &name : { u"act_Delete_one_mxsp"_s, u"act_DeleteAll"_s, u"act_chufanginput"_s, u""_s,
             u"act_copys"_s, u"act_DanPinDaZhe"_s, u"act_ZhengDanZheKou"_s, u"tbtm_xshy"_s }) {
        QAction *command = m_commands.action(name);
        if (name.isEmpty()) {
            command = new QAction(m_grid);
            command->setSeparator(true);
        }
        m_grid->addAction(command);
    }
    m_grid->addAction(m_commands.add(
        { .caption = u"药品拆零1盒"_s, .name = u"act_ChaiLing"_s, .shortcut = QKeySequence(u"Shift+F3"_s) }));
}

void TLs_Pos_Frm::Setup_GongNeng()
{
    const QStringList codes = m_session.operationCodes(m_function);
    for (const auto &[code, command] : rights)
        m_commands.setAllowed(command, codes.contains(code));
    m_mayReturn = codes.contains(u"20003"_s);
    const bool mayChangePrice = codes.contains(u"20001"_s);
    m_grid->changeColumn(u"dj", [=](GridColumn &column) { column.editable = mayChangePrice; });
    if (Field *const price = m_lineFields->field(u"dj"))
        price->setReadOnly(!mayChangePrice);
}

void TLs_Pos_Frm::lock()
{
    log(u"锁定工作站"_s);
    lockTill(this, m_session);
}

void TLs_Pos_Frm::chooseSeller()
{
    m_headFields->focus(*m_headFields->field(u"xshy2"));
    lookUpHead(u"xshy2"_s, {}, false);
}

void TLs_Pos_Frm::Action_banzuExecute()
{
    log(u"选择班组"_s);
    m_headFields->focus(*m_headFields->field(u"bzname"));
    lookUpHead(u"bzname"_s, {}, false);
}

void TLs_Pos_Frm::Action_hykExecute()
{
    log(u"选择会员卡"_s);
    m_headFields->focus(*m_headFields->field(u"cardcode"));
}

void TLs_Pos_Frm::act_Chang_hykExecute()
{
    m_head.row().set({ { u"CardCode"_s, QString() }, { u"CardName"_s, QString() }, { u"jifen"_s, 0 } });
    m_headFields->focus(*m_headFields->field(u"cardcode"));
    log(u"更新会员卡"_s);
}

void TLs_Pos_Frm::tellOfRefunds() { tell(this, refundsElsewhere(), Sign::Info); }

QString TLs_Pos_Frm::refundsElsewhere() const
{
    return u"当你看到此提示,这是新版本,此处已经不能退货了,有专门的退货模块,请联系"_s
        + m_session.setting(u"系统信息"_s, u"技术服务电话"_s);
}

// --- the open bill ---

void TLs_Pos_Frm::act_Delete_one_mxspExecute()
{
    m_lines.dropUnfinished();
    if (m_lines.rows().isEmpty())
        throw Refused(u"没有商品可以删除!"_s);
    if (!ask(this, u"确定要删除你选择的这条商品吗？"_s, { .title = u"温馨提示"_s }))
        return;
    m_lines.remove();
    m_head.row().set(u"copys", 1);
    log(u"删除明细商品"_s);
    mxls_hz_sshje();
    hint(u"删除成功！"_s);
    m_lineFields->focusFirst();
}

void TLs_Pos_Frm::act_DeleteAllExecute()
{
    log(u"全部删除"_s);
    if (ask(this, u"确定要删除此单全部商品吗？"_s, { .title = u"温馨提示"_s })) {
        m_lines.removeAll();
        mxls_hz_sshje();
        m_lineFields->focusFirst();
    }
    log(u"取消整单交易"_s);
}

// Some drugs are sold only to people who show who they are.
void TLs_Pos_Frm::requireBuyer()
{
    const QStringList controlled{ u"含麻黄碱类"_s, u"特殊药品复方制剂"_s };
    const Dataset &rows = m_lines.rows();
    bool isControlled = false;
    for (int row = 0; row < rows.count(); ++row)
        isControlled = isControlled || controlled.contains(rows.textAt(row, u"gsp_yshshx"));
    if (!isControlled)
        return;
    const std::optional<BuyerIdentity> buyer = askBuyer(this);
    if (!buyer)
        throw Refused();
    m_head.row().set(
        { { u"idcard"_s, buyer->idNumber }, { u"idcardName"_s, buyer->name }, { u"lxrdh"_s, buyer->phone } });
}

// Where they are scanned is still to come; the cashier hears of it, and sells.
void TLs_Pos_Frm::recallTraceCodes()
{
    const Dataset &rows = m_lines.rows();
    bool isMissing = false;
    for (int row = 0; row < rows.count(); ++row)
        isMissing = isMissing
            || (rows.textAt(row, u"msfx_IsNo_HintTraceCode") == u"是"_s
                && rows.textAt(row, u"msfx_TraceCode").isEmpty());
    if (isMissing && m_session.isOn(u"码上放心"_s, u"启用码上放心"_s))
        hint(u"有商品还没有录入追溯码"_s);
}

void TLs_Pos_Frm::chooseFromList(const QString &column)
{
    if (Field *const quantity = m_lineFields->field(u"shl"))
        m_lineFields->focus(*quantity);
    if (column != u"ywyfyl" && column != u"shfxmlx")
        return;
    Dataset values(m_session.database());
    values.open(
        u"select * from S_Info_FieldDictList where FieldName = :column order by RowID"_s, { { u"column"_s, column } });
    if (values.isEmpty() || !pickRecord(this, m_session, values, column, column + u"<-->字段值"_s))
        return;
    m_lines.rows().set(column, values.text(u"FieldDictValue"));
    m_lines.store();
}

// --- receipts and drawer ---

void TLs_Pos_Frm::reprint()
{
    log(u"重复打印最后一张小票"_s);
    m_receipts.printLast();
}

void TLs_Pos_Frm::openDrawer()
{
    log(u"打开钱箱"_s);
    m_receipts.openDrawer();
}

void TLs_Pos_Frm::WanNeng_Print_Design_xiaopiao()
{
    log(u"万能打印设计"_s);
    designReceipt(false);
}

void TLs_Pos_Frm::WanNeng_Print_Design_xiaopiaoyipi() { designReceipt(true); }

void TLs_Pos_Frm::designReceipt(bool inBatch)
{
    m_lines.store();
    m_receipts.design(readBill(m_session, BillPlace::Open, m_head.lshh()), inBatch);
}

void TLs_Pos_Frm::storeWidths()
{
    for (const GridColumn &column : m_grid->columns())
        m_session.database().run(u"update mxtable set gridwidth = :width where djlx = :type and fieldname = :field"_s,
            { { u"width"_s, QString::number(column.width) }, { u"type"_s, m_definition.type() },
                { u"field"_s, column.field } });
    tell(this, u"单据明细字段宽度保存成功！"_s, Sign::Info);
}

// --- leaving ---

void TLs_Pos_Frm::closeEvent(QCloseEvent *event)
{
    event->setAccepted(false);
    guarded(this, [&] { event->setAccepted(mayLeave()); });
}

bool TLs_Pos_Frm::mayLeave()
{
    m_lines.dropUnfinished();
    if (!m_lines.rows().isEmpty())
        throw Refused(u"请将当前商品处理后再退出！可以结帐或删除"_s);
    switch (askHowToLeave(this)) {
    case Leaving::Away:
        m_shift.leave();
        m_note.drop();
        return true;
    case Leaving::HandOver:
        if (!passwordTyped(this, m_session))
            return false;
        m_shift.handOver();
        m_note.drop();
        qApp->setProperty("startsAgain", true); // for the next cashier, when this run has ended
        QTimer::singleShot(0, qApp, [] { QApplication::exit(); });
        return true;
    case Leaving::Stay:
        break;
    }
    return false;
}
