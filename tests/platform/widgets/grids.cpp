/*
 * Saves pictures of grids that work on datasets held in memory. lines() turns a table of sample
 * goods into a dataset, which the document grid and the till grid each get afresh, so sorting or
 * typing in one does not reach the other. The row picker has a dataset of its own. The states
 * worth seeing are reached by simulated keys, sent to windows that are already shown, and save()
 * lets events run before every grab.
 */
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/RowPicker.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QDir>
#include <QTest>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// One sample row. The entries below are filled by position, so the order of the members matters:
// seven texts, then quantity and price.
struct Goods
{
    QString code, name, size, unit, maker, batch, expiry;
    int quantity;
    double price;
};

// The quantities steer what lines() does: 60, 100 and 80 are above 50 and get the tick, 50 itself
// does not, and the one row with 40 gets a background colour.
const QList<Goods> goods{
    { u"0101001"_s, u"阿莫西林胶囊"_s, u"0.25g*24粒"_s, u"盒"_s, u"安和制药有限公司"_s, u"260811"_s, u"2028-01-30"_s,
        60, 8.6 },
    { u"0101002"_s, u"头孢克肟分散片"_s, u"0.1g*6片"_s, u"盒"_s, u"北岭药业股份有限公司"_s, u"260818"_s,
        u"2028-02-30"_s, 30, 18.2 },
    { u"0101003"_s, u"罗红霉素缓释胶囊"_s, u"0.15g*6粒"_s, u"盒"_s, u"江源制药厂"_s, u"260825"_s, u"2028-03-30"_s, 40,
        12.4 },
    { u"0102001"_s, u"布洛芬缓释胶囊"_s, u"0.3g*20粒"_s, u"盒"_s, u"恒远药业有限公司"_s, u"260832"_s, u"2028-04-30"_s,
        50, 14.5 },
    { u"0102002"_s, u"对乙酰氨基酚片"_s, u"0.5g*12片"_s, u"盒"_s, u"安和制药有限公司"_s, u"260839"_s, u"2028-05-30"_s,
        100, 3.9 },
    { u"0102003"_s, u"氨酚黄那敏颗粒"_s, u"6g*10袋"_s, u"盒"_s, u"北岭药业股份有限公司"_s, u"260846"_s, u"2028-06-30"_s,
        80, 6.1 },
    { u"0103001"_s, u"感冒清热颗粒"_s, u"12g*10袋"_s, u"盒"_s, u"同源中药饮片有限公司"_s, u"260853"_s, u"2028-07-30"_s,
        24, 10.4 },
    { u"0103002"_s, u"板蓝根颗粒"_s, u"10g*20袋"_s, u"袋"_s, u"同源中药饮片有限公司"_s, u"260860"_s, u"2028-08-30"_s,
        30, 11.2 },
};

// Builds a new dataset from goods and hands it over to the caller, who has to keep it as long as a
// grid uses it.
std::unique_ptr<Dataset> lines()
{
    using Kind = Rows::Kind;
    auto data = std::make_unique<Dataset>(QList<Dataset::Column>{ { u"spbh"_s }, { u"spmch"_s }, { u"shpgg"_s },
        { u"dw"_s }, { u"shpchd"_s }, { u"pihao"_s }, { u"sxrq"_s }, { u"shl"_s, Kind::Number },
        { u"dj"_s, Kind::Number }, { u"je"_s, Kind::Number }, { u"youxj"_s }, { u"_bcolor"_s, Kind::Integer } });
    for (const Goods &each : goods) {
        data->append();
        // The amount is computed, as in 60 * 8.6 = 516, so it always fits the quantity and the
        // price of its row.
        data->set({ { u"spbh"_s, each.code }, { u"spmch"_s, each.name }, { u"shpgg"_s, each.size },
            { u"dw"_s, each.unit }, { u"shpchd"_s, each.maker }, { u"pihao"_s, each.batch }, { u"sxrq"_s, each.expiry },
            { u"shl"_s, each.quantity }, { u"dj"_s, each.price }, { u"je"_s, each.quantity * each.price },
            { u"youxj"_s, each.quantity > 50 ? u"是"_s : u"否"_s } });
        // Has to come before post(), while the row is still being filled in. The colour field is
        // not among lineColumns(), so it gets no column there.
        if (each.quantity == 40)
            data->set(u"_bcolor", 0x00FFFF);
        data->post();
    }
    // Goes back to the top after the last row was appended. The key presses in
    // photographDocument() count from here.
    data->first();
    return data;
}

QList<GridColumn> lineColumns()
{
    using enum GridColumn::Footer;
    // The widths add up to 966, which fits the 1170 of the first picture but not the 700 of the
    // frozen one. The two summed columns come to 414 pieces and an amount of 3746.6. The texts for
    // ticked and unticked must be the very ones that lines() writes.
    return {
        { .field = u"spbh"_s, .title = u"商品编号"_s, .width = 80, .editable = true },
        { .field = u"spmch"_s, .title = u"商品名称"_s, .width = 150 },
        { .field = u"shpgg"_s, .title = u"规格"_s, .width = 94 },
        { .field = u"dw"_s, .title = u"单位"_s, .width = 42 },
        { .field = u"shpchd"_s, .title = u"生产厂家"_s, .width = 140 },
        { .field = u"pihao"_s, .title = u"批号"_s, .width = 86, .editable = true },
        { .field = u"sxrq"_s, .title = u"有效期至"_s, .width = 90, .editable = true },
        { .field = u"shl"_s,
            .title = u"数量"_s,
            .width = 70,
            .format = u"0.##"_s,
            .editable = true,
            .colour = Qt::yellow,
            .footer = Sum },
        { .field = u"dj"_s,
            .title = u"金额|单价"_s,
            .width = 78,
            .format = u"0.00"_s,
            .editable = true,
            .textColour = Qt::blue },
        { .field = u"je"_s, .title = u"金额|合计"_s, .width = 92, .format = u"#,##0.00"_s, .footer = Sum },
        { .field = u"youxj"_s,
            .title = u"特价"_s,
            .width = 44,
            .editable = true,
            .ticked = u"是"_s,
            .unticked = u"否"_s },
    };
}

void save(QWidget &window, const QString &folder, const QString &name)
{
    // Runs the event loop for a moment, so that pending layout and painting are done before the
    // grab.
    QTest::qWait(20);
    window.grab().save(folder + u'/' + name + u".png"_s);
}

void photographDocument(const QString &folder)
{
    // Declared before the grid, so it is destroyed after it; the grid is given only a bare
    // pointer.
    const std::unique_ptr<Dataset> data = lines();
    Grid grid;
    grid.resize(1170, 420);
    grid.setDataset(data.get());
    grid.setRowNumbers(true);
    grid.setTickKey(u"spbh"_s);
    grid.setMayAppend(true);
    grid.setFooterNote(u"当前位置: 01:西药/布洛芬缓释胶囊"_s);
    grid.setColumns(lineColumns());
    grid.show();
    grid.activateWindow();
    QTest::qWait(10);
    grid.setCurrentField(u"spmch"_s);
    // From the first row two steps down lead to the third, where Space is pressed, and one more to
    // the fourth. That is the product named in the footer note. The current field is one that
    // can't be edited.
    press(u"Down, Down, Space, Down"_s);
    grid.setCurrentField(u"shl"_s);
    save(grid, folder, u"grid-document"_s);
    // From now on each typed value is refused by the exception. The return type must be written
    // out, as a body that only throws gives the compiler nothing to deduce it from.
    data->onTyped = [](const QString &, const QVariant &) -> std::optional<QVariant> { throw Refused(); };
    type(u"9x"_s);
    press(u"Return"_s);
    save(grid, folder, u"grid-refused"_s);
    // Leaves the refused entry behind before the rows are sorted and the next picture is prepared.
    press(u"Esc"_s);
    // Highest price first: 18.2, 14.5, 12.4 and so on down to 3.9.
    data->sortBy({ { u"dj"_s, Qt::DescendingOrder } });
    grid.setFilterRow(true);
    // The first four columns take 80 + 150 + 94 + 42 = 366 of the 700 pixels. The amount column
    // starts at 830, so making it current below shows the rest scrolled beside the frozen part.
    grid.setFrozen(4);
    grid.resize(700, 420);
    grid.setCurrentField(u"je"_s);
    save(grid, folder, u"grid-frozen"_s);
}

// The same goods in the large size of the till, with fewer columns, no footer and only the
// quantity open for editing. The widths add up to 1018 of 1366.
void photographTill(const QString &folder)
{
    const std::unique_ptr<Dataset> data = lines();
    Grid grid;
    grid.resize(1366, 310);
    grid.setSize(Grid::Size::Till);
    grid.setRowNumbers(true);
    grid.setFooter(false);
    grid.setAlwaysMarked(true);
    grid.setDataset(data.get());
    grid.setColumns({ { .field = u"spbh"_s, .title = u"商品编号"_s, .width = 108 },
        { .field = u"spmch"_s, .title = u"商品名称"_s, .width = 300 },
        { .field = u"shpgg"_s, .title = u"规格"_s, .width = 160 },
        { .field = u"pihao"_s, .title = u"批号"_s, .width = 110 },
        { .field = u"shl"_s,
            .title = u"数量"_s,
            .width = 90,
            .editable = true,
            .colour = Qt::yellow,
            .textColour = Qt::darkGreen },
        { .field = u"dj"_s,
            .title = u"单价"_s,
            .width = 110,
            .format = u"0.00"_s,
            .colour = Qt::yellow,
            .textColour = Qt::blue },
        { .field = u"je"_s,
            .title = u"实收金额"_s,
            .width = 140,
            .format = u"0.00"_s,
            .colour = Qt::yellow,
            .textColour = Qt::red } });
    grid.show();
    save(grid, folder, u"grid-till"_s);
}

void photographPicker(const QString &folder)
{
    // The columns stand in the same order as the texts of each partner below, because the loop
    // matches them by position alone.
    Dataset data({ { u"danwbh"_s }, { u"dwmch"_s }, { u"zjm"_s }, { u"kind"_s }, { u"ywy"_s }, { u"until"_s },
        { u"balance"_s, Rows::Kind::Number } });
    const QList<QStringList> partners{
        { u"DW000126"_s, u"北岭药业股份有限公司"_s, u"blyygfyxgs"_s, u"供应商"_s, u"陈志远"_s, u"2027-06-30"_s,
            u"12860"_s },
        { u"DW000131"_s, u"安和制药有限公司"_s, u"ahzyyxgs"_s, u"供应商"_s, u"陈志远"_s, u"2027-11-15"_s, u"0"_s },
        { u"DW000140"_s, u"江源制药厂"_s, u"jyzyc"_s, u"供应商"_s, u"周凯"_s, u"2026-12-20"_s, u"3540.5"_s },
        { u"DW000152"_s, u"恒远药业有限公司"_s, u"hyyyyxgs"_s, u"供应商"_s, u"周凯"_s, u"2028-03-01"_s, u"860"_s },
        { u"DW000178"_s, u"城东社区卫生服务站"_s, u"cdsqwsfwz"_s, u"客户"_s, u"孙悦"_s, u"2028-01-31"_s, u"2210"_s },
        { u"DW000190"_s, u"明德堂连锁药房"_s, u"mdtlsyf"_s, u"客户"_s, u"孙悦"_s, u"2027-08-08"_s, u"15300"_s },
    };
    for (const QStringList &partner : partners) {
        data.append();
        for (int i = 0; i < partner.size(); ++i)
            data.set(data.columns().at(i).name, partner.at(i));
        data.post();
    }
    data.first();
    RowPicker picker(nullptr, data,
        { .title = u"选择往来单位"_s,
            .columns = { { .field = u"danwbh"_s, .title = u"单位编号"_s, .width = 92 },
                { .field = u"dwmch"_s, .title = u"单位名称"_s, .width = 240 },
                { .field = u"zjm"_s, .title = u"助记码"_s, .width = 118 },
                { .field = u"kind"_s, .title = u"类别"_s, .width = 70 },
                { .field = u"ywy"_s, .title = u"业务员"_s, .width = 70 },
                { .field = u"until"_s, .title = u"许可证效期"_s, .width = 100 },
                { .field = u"balance"_s, .title = u"应付余额"_s, .width = 90, .format = u"0.00"_s } },
            .storeLayout = [](const QList<GridColumn> &) {} });
    // Dates written year first sort correctly as text. "2026-12-20" is less than "2027" and turns
    // red, while "2027-06-30" is greater, being longer with the same start. An invalid QColor
    // stands for no colour of its own.
    picker.grid().textColour = [&](int row, const QString &field) {
        return field == u"until"_s && data.textAt(row, u"until") < u"2027"_s ? QColor(Qt::red) : QColor();
    };
    // Must be set up before pick(), which waits for the user: these steps run while the picker is
    // open, and reject() ends the wait. The title has to match the one given to the picker.
    const Answer user(u"选择往来单位"_s, [&] {
        save(picker, folder, u"row-picker"_s);
        // Three of the six short codes contain these letters, so the second picture has something
        // to find.
        type(u"yy"_s);
        press(u"Down"_s);
        save(picker, folder, u"row-picker-finds"_s);
        picker.reject();
    });
    picker.pick();
}

} // namespace

// Grids to look at: `grids FOLDER` saves their pictures.
int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    applyLook(application);
    // Without an argument the pictures go to the current directory.
    const QString folder = QString::fromLocal8Bit(argc > 1 ? argv[1] : ".");
    QDir().mkpath(folder);
    photographDocument(folder);
    photographTill(folder);
    photographPicker(folder);
    return 0;
}
