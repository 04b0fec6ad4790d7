#include "client/promotions/LargeBills.h"

#include "client/basedata/RecordDialog.h"
#include "client/promotions/SettingBox.h"
#include "client/promotions/kinds/Goods.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/Session.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Format.h"
#include "platform/widgets/Message.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

const QString table = u"Retail_Promotion_MeetMoney"_s;
const QString section = u"零售控制"_s, leastMargin = u"满一定金额优惠低于毛利率设定值不参与促销"_s;

void checkDoubt(Session &session, const Dataset &reward)
{
    const QString doubt = session.database()
                              .run(uR"(
        select doubtful_reward(jsonb_populate_record(null::Retail_Promotion_MeetMoney, jsonb_build_object(
            'meetmoney', nullif(:MeetMoney, ''), 'subtractmoney', nullif(:SubtractMoney, ''),
            'discountrate', nullif(:DiscountRate, '')))) as doubt)"_s,
                                  reward.values())
                              .first()
                              .text(u"doubt");
    if (!doubt.isEmpty()
        && !ask(QApplication::activeWindow(), doubt + u"，确定要这样优惠吗？"_s, { .sign = Sign::Warning }))
        throw Refused();
}

void enter(WorkSheet &sheet, RecordEntry entry)
{
    Session &session = sheet.session();
    MasterTable rewards(session,
        { .table = table,
            .first = MasterListKind::First::All,
            .codes = MasterListKind::Codes::Typed,
            .deletion = MasterListKind::Deletion::Remove,
            .entersSeveral = false,
            .beforeStore =
                [&session](const Dataset &row) {
                    checkPeriod(row.values());
                    checkDoubt(session, row);
                },
            .beforeSave = [&session](Dataset &row) { row.set(u"fdbs", session.branch().id); } });
    const QString id = enterRecord(&sheet, session, rewards, entry);
    if (id.isEmpty())
        return;
    sheet.reload();
    sheet.lines().locate({ { rewards.keyColumn(), id } });
}

QString newCode(Session &session)
{
    const Rows last = session.database().run(u"select max(PromotionCode) as code from "_s + table);
    const QString code = last.first().text(u"code");
    return code.isEmpty() ? u"MJ001"_s : NextCodeNumber(code);
}

void add(WorkSheet &sheet)
{
    const Dataset &items = SideList::of(sheet).rows();
    if (items.isEmpty())
        throw Refused(u"没有记录被选择！"_s);
    const Values item{ { u"youxj"_s, items.value(u"youxj") },
        { u"PromotionItemName"_s, items.value(u"PromotionItemName") },
        { u"PromotionCode"_s, newCode(sheet.session()) } };
    enter(sheet, { .place = items.text(u"PromotionItemName"), .fill = [item](Dataset &row) { row.set(item); } });
}

void edit(WorkSheet &sheet)
{
    if (!sheet.lines().isEmpty())
        enter(sheet, { .id = sheet.lines().text(u"RowID"), .place = sheet.lines().text(u"PromotionItemName") });
}

void storeMargin(WorkSheet &sheet)
{
    sheet.settle();
    const QString margin = typedNumber(sheet.head().text(u"margin"));
    if (margin.isNull())
        throw Refused(u"输入值转化小数错误，请重新输入！"_s);
    sheet.session().changeSetting(section, leastMargin, margin);
    tell(&sheet, u"毛利率设置成功！"_s, Sign::Info);
}

QWidget *itemList(WorkSheet &sheet)
{
    return new SideList(sheet,
        { .rows = rowsOf(sheet.session(), u"select * from Retail_Promotion_MeetMoneyConfig order by RowID"_s),
            .layout = { KeptLayout::OwnColumns, u"Retail_Promotion_MeetMoneyConfig"_s },
            .columns = { { .field = u"youxj"_s, .title = u"优先级"_s, .width = 56 },
                { .field = u"PromotionItemName"_s, .title = u"促销项目名称"_s, .width = 110 },
                { .field = u"PromotionItemCode"_s, .title = u"促销项目编号"_s, .width = 90 },
                { .field = u"Remark"_s, .title = u"备注"_s, .width = 160 } },
            .opens = false,
            .onTaken = [](WorkSheet &window, const Values &) { add(window); } });
}

} // namespace

WorkSheetKind largeBills(Session &session)
{
    return { .name = u"TFrmPromotion_MeetMoney"_s,
        .title = u"满一定金额优惠促销设置"_s,
        .owner = WorkSheetKind::Owner::Shop,
        .note = u"毛利率低于设定值的商品不参与促销"_s,
        .empty = u"请先点“增加”"_s,
        .head = { { .name = u"margin"_s, .caption = u"设定最低毛利率(%)"_s, .kind = FieldSpec::Number, .width = 3 } },
        .initial = { { u"margin"_s, session.setting(section, leastMargin, u"0"_s) } },
        .table = table,
        .order = u"t.PromotionCode"_s,
        .layout = { KeptLayout::Lists, table, u"满一定金额优惠促销设置"_s },
        .isReadOnly = true,
        .remove = u"删除单个商品"_s,
        .removeQuestion = u"确定要删除此促销方案吗?"_s,
        .removed = u"删除成功!"_s,
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"增加(&A)"_s, .work = [&sheet] { add(sheet); }, .isMain = true },
                { .caption = u"编辑(&E)"_s, .work = [&sheet] { edit(sheet); } },
                { .caption = u"删除(&D)"_s, .name = u"remove"_s },
                { .caption = u"保存毛利率"_s, .work = [&sheet] { storeMargin(sheet); }, .startsGroup = true },
                { .caption = u"网格宽度设置(&W)"_s, .name = u"layout"_s },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .side = itemList,
        .sideWidth = 300,
        .onOpened =
            [](WorkSheet &sheet) {
                Session &session = sheet.session();
                (new SettingBox(session, u"启用满一定金额优惠促销"_s))->standIn(sheet);
                (new SettingBox(
                     session, u"促销结果是否提示并可以选择"_s, u"满一定金额优惠促销结果是否提示并可以选择"_s))
                    ->standIn(sheet);
                (new SettingBox(session, u"特价商品不参与促销"_s, u"满一定金额优惠特价商品不参与促销"_s))
                    ->standIn(sheet);
                sheet.grid().onTaken = [&sheet] { edit(sheet); };
            } };
}
