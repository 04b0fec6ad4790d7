#include "client/stock/Shipping.h"

#include "client/chooser/Chooser.h"
#include "client/chooser/HeadsAndLines.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/Period.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "client/shell/text/Month.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

// --- a new one ---

void addDeliveries(WorkSheet &sheet, const QString &typed)
{
    checkPeriod(sheet.head());
    Session &session = sheet.session();
    Values known = sheet.known();
    known.set({ { u"typed"_s, typed }, { u"customer"_s, u'%' + typed + u'%' } });
    const QString deliveries = uR"(
        select c.djbh, c.rq, c.thfs, m.dwmch, c.hsje, m.WarehouseAddress, c.ywy, c.username, m.danwbh
        from cwk c join mchk m on m.dwbh = c.dwbh
        where c.djbs = 'XSA' and c.dj_chonghong = '否' and c.yifahuo = '否'
          and exists (select from unshipped_lines u where u.djbh = c.djbh)
          and (is_searched(c.djbh, c.rq, :typed, :start_rq, :end_rq)
               or c.rq between :start_rq and :end_rq
                  and (m.danwbh ilike :customer or m.zjm ilike :customer or m.dwmch ilike :customer))
          and not exists (select from wlgl_add_dj w where w.lshh = :lshh and w.djbh = c.djbh) order by c.djbh)"_s;
    const std::optional<Chosen> chosen = choose(&sheet, session,
        { .name = u"Twms_fhgl_xzhzdj"_s,
            .title = u"选择出库汇总单"_s,
            .heads
            = [&session, deliveries, known](const Values &) { return session.database().run(deliveries, known); },
            .headLayout = { KeptLayout::OwnColumns, u"wms_fhgl_xzhzdj"_s },
            .headColumns = { { .field = u"djbh"_s, .title = u"单据编号"_s, .width = 110, .colour = Qt::yellow },
                { .field = u"rq"_s, .title = u"开票日期"_s, .width = 92 },
                { .field = u"thfs"_s, .title = u"提货方式"_s, .width = 80 },
                { .field = u"dwmch"_s, .title = u"单位名称"_s, .width = 200 },
                { .field = u"hsje"_s, .title = u"含税金额"_s, .width = 90, .format = u"0.00"_s, .colour = Qt::yellow },
                { .field = u"WarehouseAddress"_s, .title = u"仓库地址"_s, .width = 160 },
                { .field = u"ywy"_s, .title = u"业务员"_s, .width = 70 },
                { .field = u"username"_s, .title = u"操作员"_s, .width = 70 },
                { .field = u"danwbh"_s, .title = u"编号"_s, .width = 84 } },
            .ticks = ChooserKind::Ticks::Heads,
            .none = u"此单据不存在！"_s });
    if (!chosen)
        return;
    session.database().transaction([&] {
        for (const Values &delivery : chosen->heads)
            sheet.callOnly(u"add_to_shipment"_s, { { u"djbh"_s, delivery.value(u"djbh") } });
    });
    sheet.reload();
    sheet.markChanged();
}

WorkSheetKind newShipment(Session &session)
{
    return { .name = u"Twms_fhgl_add"_s,
        .title = u"填写发货单"_s,
        .owner = WorkSheetKind::Owner::Sheet,
        .closing = WorkSheetKind::Closing::Drops,
        .note = u"可以按日期查询单子也可以按单位查询，也可以两个条件同时查询；输入单据编号也能找到"_s,
        .head = { { .name = u"lshh"_s, .caption = u"流水号"_s, .width = 3, .readOnly = true },
            { .name = u"qidian"_s, .caption = u"起点"_s, .width = 3, .required = true },
            { .name = u"PlateNumber"_s,
                .caption = u"车牌号"_s,
                .kind = FieldSpec::Lookup,
                .width = 3,
                .required = true },
            { .name = u"sjName"_s, .caption = u"司机"_s, .kind = FieldSpec::Lookup, .width = 3, .required = true },
            { .name = u"PhoneNumber"_s, .caption = u"司机电话"_s, .width = 3 },
            { .name = u"thfs"_s,
                .caption = u"配送方式"_s,
                .kind = FieldSpec::Choice,
                .width = 3,
                .required = true,
                .values = { u"密闭货车"_s, u"冷藏车运输"_s, u"密闭货车+保温箱"_s } },
            { .name = u"fhrq"_s, .caption = u"发货日期"_s, .kind = FieldSpec::Date, .width = 3 },
            { .name = u"fhy"_s, .caption = u"发货人"_s, .kind = FieldSpec::Lookup, .width = 3 },
            { .name = u"beizhu"_s, .caption = u"备注"_s, .width = 6 },
            { .name = u"start_rq"_s, .caption = u"开始日期"_s, .kind = FieldSpec::Date, .width = 3 },
            { .name = u"end_rq"_s, .caption = u"结束日期"_s, .kind = FieldSpec::Date, .width = 3 } },
        .initial = { { u"qidian"_s, u"仓库"_s }, { u"fhy"_s, session.user().name },
            { u"start_rq"_s, firstOfMonth(session.today()) } },
        .today = { u"fhrq"_s, u"end_rq"_s },
        .choices
        = { { u"PlateNumber"_s,
                { u"select PlateNumber, CarCode, CarName, zjm from Info_Car where beactive = '是' order by CarName"_s,
                    { u"车牌号"_s, u"编号"_s, u"名称"_s } } },
            { u"sjName"_s,
                { u"select sjName, PhoneNumber, DrivingLicenseNo, sjCode, zjm from Info_SiJi where beactive = '是' order by sjName"_s,
                    { u"司机"_s, u"电话"_s, u"驾驶证号"_s } } },
            { u"fhy"_s,
                { u"select ZhyName, ZhyCode, PhoneNumber, zjm from S_Info_ZhiYuan where beactive = '是' "
                  "and isno_fhy = '是' order by ZhyName"_s,
                    { u"姓名"_s, u"编号"_s, u"电话"_s } } } },
        .needed = { { u"qidian"_s, u"起点不能为空"_s }, { u"PlateNumber"_s, u"车牌号不能为空"_s },
            { u"sjName"_s, u"司机不能为空"_s }, { u"thfs"_s, u"配送方式不能为空"_s } },
        .notMissed = { u"start_rq"_s, u"end_rq"_s },
        .table = u"wlgl_add_dj"_s,
        .key = { u"lshh"_s },
        .drawKey = [&session] { return nextNumber(session, u"lsh"_s); },
        .order = u"t.djbh, t.dj_sort"_s,
        .layout = { KeptLayout::OwnColumns, u"wlgl_add_dj"_s, u"填写发货单"_s },
        .columns = { { .field = u"djbh"_s, .title = u"单据编号"_s, .width = 110, .colour = Qt::yellow },
            { .field = u"dj_sort"_s, .title = u"序号"_s, .width = 44 },
            { .field = u"rq"_s, .title = u"日期"_s, .width = 92 },
            { .field = u"dwmch"_s, .title = u"单位名称"_s, .width = 160 },
            { .field = u"spbh"_s, .title = u"编号"_s, .width = 84 },
            { .field = u"spmch"_s, .title = u"名称"_s, .width = 150 },
            { .field = u"shpgg"_s, .title = u"规格"_s, .width = 90 },
            { .field = u"shengccj"_s, .title = u"生产企业"_s, .width = 130 },
            { .field = u"pihao"_s, .title = u"批号"_s, .width = 70 },
            { .field = u"shl"_s, .title = u"数量"_s, .width = 60, .footer = GridColumn::Footer::Sum },
            { .field = u"hshj"_s, .title = u"单价"_s, .width = 70 },
            { .field = u"hsje"_s,
                .title = u"含税金额"_s,
                .width = 90,
                .format = u"0.00"_s,
                .footer = GridColumn::Footer::Sum },
            { .field = u"WarehouseAddress"_s, .title = u"仓库地址"_s, .width = 160 },
            { .field = u"ywy"_s, .title = u"业务员"_s, .width = 70 },
            { .field = u"username"_s, .title = u"操作员"_s, .width = 70 },
            { .field = u"danwbh"_s, .title = u"编号"_s, .width = 84 } },
        .isReadOnly = true,
        .remove = u"删除品种"_s,
        .removeQuestion = u"是否删除明细商品!"_s,
        .finders = { { .caption = u"按销往单位助记码查询(&F)"_s, .work = addDeliveries } },
        .posts = u"save_shipment"_s,
        .mayBeEmpty = true,
        .question = u"是否保存发货单？"_s,
        .then = WorkSheetKind::Then::Closes,
        .onField =
            [](WorkSheet &sheet, Field &changed) {
                if (changed.name() != u"sjName")
                    return;
                const QString listed = dynamic_cast<LookupField &>(changed).row().value(1);
                Field *const phone = sheet.head().field(u"PhoneNumber"_s);
                if (!listed.isEmpty() || !phone->hasChanges()) // the phone of another one is worse than none
                    phone->setText(listed);
            },
        .commands = [](WorkSheet &) -> QList<Command> {
            return { { .caption = u"保存(&S)"_s, .name = u"post"_s, .isMain = true },
                { .caption = u"关闭(&Q)"_s, .name = u"close"_s } };
        },
        .onOpened =
            [](WorkSheet &sheet) {
                sheet.setWindowTitle(u"填写发货单"_s);
                sheet.head().setText(u"lshh", sheet.key().value(u"lshh").toString());
                // What was left at this workstation. A second client there holds its own.
                sheet.session().database().run(uR"(
                    delete from wlgl_add_dj where lshh in (
                        select lshh from (select distinct lshh from wlgl_add_dj where clientid = :clientid and lshh <> :lshh) l
                        where pg_try_advisory_xact_lock(hashtext('wlgl_add_dj ' || lshh))))"_s,
                    sheet.known());
            } };
}

// --- those that haven't left yet ---

void send(HeadsAndLines &window)
{
    window.settle();
    if (window.heads().dataset()->isEmpty())
        throw Refused(u"没有记录被选择！"_s);
    const QString number = window.heads().dataset()->text(u"lshh");
    if (!ask(&window, u"确定发货单 %1 发货吗？发货后不能撤销。"_s.arg(number)))
        return;
    window.session().database().call(u"send_shipment"_s, { { u"lshh"_s, number } });
    window.session().log(u"仓库发货管理中心"_s, u"发货: "_s + number);
    window.read();
    tell(&window, u"发货成功!"_s, Sign::Info);
}

void add(HeadsAndLines &window)
{
    window.settle();
    auto *const sheet = new WorkSheet(window.session(), newShipment(window.session()));
    const Values made = sheet->key();
    showOver(&window, sheet);
    window.read();
    window.heads().dataset()->locate(made);
}

} // namespace

QWidget *shippingCentre(Session &session)
{
    return new HeadsAndLines(session,
        { .name = u"Twms_fhglzx_frm"_s,
            .title = u"发货单"_s,
            .key = u"lshh"_s,
            .heads = rowsOf(session, u"select * from wlglhz where fhbz = '否' order by lshh"_s),
            .lines = rowsOf(session, u"select * from wlglmx where lshh = :lshh order by djbh, dj_sort"_s),
            .headLayout = { KeptLayout::Schemes, u"wlglhz"_s, u"物流发货单汇总"_s },
            .lineLayout = { KeptLayout::Lists, u"wlglmx"_s, u"物流发货单明细"_s },
            .empty = u"请先点“填写发货单”"_s,
            .removal = { .caption = u"删除"_s,
                .question = u"确定要删除发货单 %1 吗？它的单据可以重新发货。"_s,
                .statements = { u"select drop_shipment(:lshh)"_s },
                .done = u"删除成功!"_s },
            .commands = [](HeadsAndLines &window) -> QList<Command> {
                return { { .caption = u"填写发货单(&A)"_s, .work = [&window] { add(window); } },
                    { .caption = u"发 货(&S)"_s, .work = [&window] { send(window); }, .isMain = true },
                    { .caption = u"删除"_s, .name = u"remove"_s },
                    { .caption = u"打印预览(&V)"_s, .name = u"preview"_s, .startsGroup = true },
                    { .caption = u"打印设置(&P)"_s, .name = u"design"_s },
                    { .caption = u"网格宽度设置"_s, .name = u"layout"_s },
                    { .caption = u"刷新(&R)"_s, .name = u"refresh"_s, .startsGroup = true },
                    { .caption = u"关闭(&Q)"_s, .name = u"close"_s } };
            },
            .typedInto = u"wlglmx"_s,
            .report =
                [&session] {
                    return Report(session, ReportCode{ u"wlglmx"_s, u"物流报表"_s });
                } });
}
