/*
 * Makes up the data that the report tests and the saved sample reports are laid out with.
 * sampleGoods computes as many rows as asked from a short table and the row's index, so the same
 * count gives the same rows. sampleShop adds titles to their columns, a second source with
 * payments, and the variables of a bill's head and of the shop.
 */
#pragma once

#include "platform/reports/ReportData.h"

// A purchase, some price labels and a sold bill of an invented pharmacy.

inline QList<Values> sampleGoods(int count)
{
    using namespace Qt::StringLiterals;
    struct Goods
    {
        QStringView name, size, unit, maker;
        double price;
    };
    static constexpr Goods goods[] = {
        { u"阿莫西林胶囊", u"0.25g*24粒", u"盒", u"安和制药有限公司", 12.8 },
        { u"头孢克肟分散片", u"0.1g*6片", u"盒", u"北岭药业股份有限公司", 26.5 },
        { u"布洛芬缓释胶囊", u"0.3g*20粒", u"盒", u"恒远药业有限公司", 21.9 },
        { u"复方甘草片", u"100片", u"瓶", u"江源制药厂", 28 },
        { u"医用外科口罩（平面耳挂式，灭菌级，独立包装）", u"17.5cm*9.5cm*10只*20袋", u"盒", u"同源医疗器械有限公司",
            39.9 },
        { u"藿香正气口服液", u"10ml*10支", u"盒", u"恒远药业有限公司", 19.6 },
        { u"板蓝根颗粒", u"10g*20袋", u"袋", u"同源中药饮片有限公司", 16.8 },
        { u"硝苯地平控释片", u"30mg*7片", u"盒", u"安和制药有限公司", 32.4 },
    };
    QList<Values> rows;
    for (int i = 0; i < count; ++i) {
        // The table is used again from its start: row 8 is the first product once more, but with
        // its own number, batch and barcode.
        const Goods &each = goods[i % std::size(goods)];
        // The amount stays between 10 and 99: i = 13 gives 91 % 90 = 1, so 11. The price is 68 %
        // of the retail price in whole cents: 12.8 * 68 = 870.4 is rounded to 870, so 8.70.
        const double amount = 10 + i * 7 % 90, price = std::round(each.price * 68) / 100;
        // The month i % 10 + 3 runs from 3 to 12 and so skips February, which has no 30th.
        rows.append(
            Values{ { u"spbh"_s, u"%1"_s.arg(101001 + i, 7, 10, QChar(u'0')) }, { u"spmch"_s, each.name.toString() },
                { u"shpgg"_s, each.size.toString() }, { u"dw"_s, each.unit.toString() },
                { u"shpchd"_s, each.maker.toString() }, { u"pihao"_s, QString::number(260811 + i) },
                { u"sxrq"_s, u"2028-%1-30"_s.arg(i % 10 + 3, 2, 10, QChar(u'0')) }, { u"shl"_s, amount },
                { u"hshj"_s, price }, { u"hsje"_s, amount * price }, { u"lshj"_s, each.price },
                { u"sshje"_s, amount * each.price }, { u"sptm"_s, u"690123456%1"_s.arg(i, 3, 10, QChar(u'0')) } });
    }
    return rows;
}

inline ReportData sampleShop(int lines)
{
    using namespace Qt::StringLiterals;
    ReportData data;
    RowSource goods = RowSource::of(sampleGoods(lines));
    const QStringList titles{ u"商品编号"_s, u"商品名称"_s, u"规格"_s, u"单位"_s, u"生产厂家"_s, u"批号"_s,
        u"有效期至"_s, u"数量"_s, u"含税价"_s, u"含税金额"_s, u"零售价"_s, u"零售金额"_s, u"条形码"_s };
    // Titles are matched to columns by position, so the list above must keep the order and the
    // number of the fields in sampleGoods.
    for (qsizetype i = 0; i < titles.size(); ++i)
        goods.columns[i].title = titles.at(i);
    data.setRows(u"frDBDataSet1"_s, goods, u"单据明细"_s);
    // The two payments add up to 158.30, which cap_sshje below spells out in words; change them
    // together.
    data.setRows(u"frDBDataSet_jels"_s,
        RowSource::of(QList<Values>{ { { u"jsfsmch"_s, u"微信支付"_s }, { u"sshje"_s, 100.0 } },
            { { u"jsfsmch"_s, u"医保卡"_s }, { u"sshje"_s, 58.3 } } }),
        u"付款方式"_s);
    // These texts are fixed and don't follow the number of lines.
    const QList<std::pair<QString, QString>> head{ { u"djbh#单据编号"_s, u"JHA2612310008"_s },
        { u"dwmch#供应商名称"_s, u"北岭药业股份有限公司"_s }, { u"rq#日期"_s, u"2026-12-31"_s },
        { u"ontime#时间"_s, u"17:26:08"_s }, { u"kfmch#入库货位"_s, u"合格品区 A-03"_s },
        { u"ywy#业务员"_s, u"陈志远"_s }, { u"username#制单人"_s, u"王丽华"_s }, { u"cardname#会员"_s, u"李秀英"_s },
        { u"cap_hsje#金额大写"_s, u"伍仟壹佰壹拾元陆角整"_s }, { u"cap_sshje#实收大写"_s, u"壹佰伍拾捌元叁角整"_s } };
    for (const auto &[name, value] : head)
        data.setVariable(u"单据变量"_s, name, value);
    data.setVariable(u"单据变量"_s, u"CompanyName#公司名称"_s, u"安和堂大药房"_s);
    data.setVariable(u"单据变量"_s, u"CompanyAddress#公司地址"_s, u"城东区建设路 18 号"_s);
    data.setVariable(u"单据变量"_s, u"PhoneNumber#公司电话"_s, u"400-555-0100"_s);
    return data;
}
