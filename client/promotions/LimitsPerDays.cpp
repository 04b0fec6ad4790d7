#include "client/promotions/LimitsPerDays.h"

#include "client/promotions/SettingBox.h"
#include "client/promotions/kinds/Goods.h"
#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"

using namespace Qt::StringLiterals;

WorkSheetKind limitsPerDays(Session &session)
{
    const auto dayAfter = [&session](int days) { return session.now().date().addDays(days).toString(Qt::ISODate); };
    const auto runs = [dayAfter](WorkSheet &sheet) {
        Dataset &line = sheet.lines();
        line.set({ { u"cxksrq"_s, dayAfter(0) }, { u"cxjsrq"_s, dayAfter(line.integer(u"cxts")) } });
    };
    return { .name = u"TFrmPromotion_hyxg"_s,
        .title = u"会员限购商品设置"_s,
        .owner = WorkSheetKind::Owner::Shop,
        .note = u"说明：比如一个星期内只能按促销价格购买2个，强调多少天内按比较低的促销价格最多买几个"_s,
        .table = u"Promotion_hyxg"_s,
        .rows = u"select t.*, g.sptm from Promotion_hyxg t left join spkfk g on g.spid = t.spid"_s,
        .order = u"t.spbh"_s,
        .layout = { KeptLayout::Lists, u"Promotion_hyxg"_s, u"会员限购商品设置"_s },
        .typed = { u"cxshl"_s, u"cxjg"_s, u"cxts"_s },
        .remove = u"删除单个商品"_s,
        .clearQuestion = u"确定要清空会员限购商品吗？"_s,
        .finders = { { .caption = u"添加商品"_s,
                         .adds = { .rows = promotedGoods(session,
                                       { .also = u"1 as cxshl, '是' as isno_hyxgfw_bendian, g.Beizhu, g.beizhu1"_s }),
                             .layout = u"cuxhyrspmx_select"_s,
                             .title = u"促销选择商品"_s,
                             .none = u"记录数为零,请重新选择!"_s,
                             .twice = u"此商品已添加，请勿重复添加"_s } },
            { .caption = u"查询商品"_s } },
        .done = u"保存成功!"_s,
        .switchedBy = u"会员按天数设置限购商品数量"_s,
        .onNewLine = runs,
        .onTyped =
            [runs](WorkSheet &sheet, const QString &column) {
                if (column == u"cxts")
                    runs(sheet);
                confirmPrice(sheet, column);
            },
        .commands = [](WorkSheet &) -> QList<Command> {
            return { { .caption = u"保存"_s, .name = u"save"_s, .shortcut = QKeySequence::Save, .isMain = true },
                { .caption = u"刷新"_s, .name = u"refresh"_s, .shortcut = QKeySequence::Refresh },
                { .caption = u"清空限购商品"_s, .name = u"clear"_s },
                { .caption = u"网格宽度设置(W)"_s, .name = u"layout"_s, .startsGroup = true },
                { .caption = u"退出(&Q)"_s, .name = u"close"_s } };
        },
        .onOpened =
            [](WorkSheet &sheet) {
                (new SettingBox(sheet.session(), u"启用会员按天数设置限购商品数量"_s, u"会员按天数设置限购商品数量"_s))
                    ->standIn(sheet);
            } };
}
