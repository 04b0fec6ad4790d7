#include "client/query/windows/Queries.h"
#include "client/shell/Rights.h"

using namespace Qt::StringLiterals;

QueryKind singleProduct(Session &session)
{
    const QStringList paid = maySeeCost(session) ? QStringList() : QStringList{ u"hshj"_s, u"hsje"_s };
    const auto told = [](const QString &name, const QString &caption, int width) {
        return QueryBox{ .field = { .name = name, .caption = caption, .width = width, .readOnly = true } };
    };
    const auto answer
        = [](const QString &function) { return u"select * from %1(:BeginDate, :spid, :fdbs, :mkbh)"_s.arg(function); };
    const auto page = [&](const QString &title, const QString &function, const QString &layoutTitle,
                          const QStringList &withheld = {}) {
        const QString name = function.sliced(2);
        return QueryPage{ .title = title,
            .lists = { { .statement = answer(function),
                .layout = { KeptLayout::Lists, name, u"商品单品分析"_s + layoutTitle, withheld },
                .title = title == layoutTitle ? QString() : layoutTitle } },
            .report = name };
    };
    const auto price = [](const QString &field, const QString &title) {
        return GridColumn{ .field = field, .title = title, .format = u"0.00##"_s };
    };
    const QueryList stock{ .statement = answer(u"SPQuery_spdpfx"_s),
        .layout = { KeptLayout::OwnColumns, u"Query_spdpfx"_s },
        .columns = { { .field = u"kcshl"_s, .title = u"总库存数"_s, .format = u"0.##"_s },
            { .field = u"kcje"_s, .title = u"总库存金额"_s, .format = u"0.00"_s }, price(u"chbdj"_s, u"成本单价"_s),
            price(u"hshjj"_s, u"含税进价"_s), price(u"jj"_s, u"不含税进价"_s), price(u"lshj"_s, u"零售价"_s),
            price(u"zhjj"_s, u"最后进价"_s), price(u"zdjj"_s, u"最低进价"_s), price(u"zgjj"_s, u"最高进价"_s) },
        .title = u"库存信息"_s,
        .isFigures = true };
    const QueryList locations{ .statement = answer(u"SPQuery_spdpfx_hw"_s),
        .layout = { KeptLayout::OwnColumns, u"Query_spdpfx_hw"_s },
        .columns = { { u"hwbh"_s, u"货位编号"_s, 90 }, { u"huowname"_s, u"货位名称"_s, 150 },
            { u"hwshl"_s, u"货位数量"_s, 100 }, { u"chbdj"_s, u"成本单价"_s, 100 }, { u"hwje"_s, u"货位金额"_s, 100 } },
        .title = u"库存货位数量分布"_s };
    return { .title = u"商品单品分析"_s,
        .boxes
        = { { .field = { .name = u"BeginDate"_s, .caption = u"开始日期："_s, .kind = FieldSpec::Date, .width = 2 } },
            { .field = { .name = u"spmch"_s, .caption = u"商品名称："_s, .kind = FieldSpec::Picked, .width = 4 },
                .pick = u"CX_SP"_s,
                .pickWhenLeft = u"CX_SP"_s },
            told(u"shpgg"_s, u"规格\\型号："_s, 3), told(u"zhucr"_s, u"注册人/备案人："_s, 3),
            told(u"spbh"_s, u"商品编号："_s, 2), told(u"dw"_s, u"单位："_s, 1), told(u"zhuc"_s, u"注册证号："_s, 4),
            told(u"shengccj"_s, u"生产企业："_s, 5), told(u"spid"_s, {}, 0) },
        .pages = { { .title = u"总库存"_s, .lists = { stock, locations } },
            page(u"购进信息"_s, u"SPQuery_spdpfx_gjxx"_s, u"购进信息"_s, paid),
            page(u"销往信息"_s, u"SPQuery_spdpfx_xwxx"_s, u"销往信息"_s),
            page(u"商品出入库"_s, u"SPQuery_spdpfx_spcrk"_s, u"商品出入库"_s),
            page(u"批次库存信息"_s, u"SPQuery_spdpfx_lsrhz"_s, u"零售日汇总"_s) },
        .commands = { { .caption = u"查询(&R)"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"单据再现(F4)"_s, .name = u"document"_s, .startsGroup = true },
            { .caption = u"导出数据(F6)"_s, .name = u"export"_s },
            { .caption = u"打印预览"_s, .name = u"preview"_s, .startsGroup = true },
            { .caption = u"打印设置"_s, .name = u"design"_s },
            { .caption = u"退出(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
        .opensAt = 1,
        .report = { u"Query_spdpfx"_s, u"查询报表"_s } };
}
