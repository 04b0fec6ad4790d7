#include "client/stock/Shortages.h"

#include "client/chooser/Chooser.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Message.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

const KeptLayout linesLayout{ KeptLayout::Lists, u"temp_StockoutRegisterDetail"_s, u"缺货登记明细临时表"_s };

// Packs that are typed say the quantity. Once there is one, another size of the pack doesn't change it.
void countPacks(WorkSheet &sheet, const QString &typed)
{
    Dataset &line = sheet.lines();
    const double packs = line.number(u"zhongbaoshl"), pack = line.number(u"zhongbaozhuang"),
                 wanted = line.number(u"bhshl");
    if (typed == u"bhshl")
        line.set(u"zhongbaoshl", 0);
    else if (typed == u"zhongbaozhuang" && wanted != 0)
        line.set(u"zhongbaoshl", pack > 0 ? rounded(wanted / pack, 2) : 0);
    else if ((typed == u"zhongbaozhuang" || typed == u"zhongbaoshl") && packs * pack > 0)
        line.set(u"bhshl", rounded(packs * pack, 2));
}

// What looks wrong is told, and stored all the same.
void judge(WorkSheet &sheet)
{
    Dataset &line = sheet.lines();
    const double wanted = line.number(u"bhshl"), pack = line.number(u"zhongbaozhuang");
    line.set(u"bhje", rounded(wanted * line.number(u"hshjj"), 2));
    const auto warn = [&sheet](const QString &text) { tellSoon(&sheet, text, nullptr, Sign::Error); };
    if (wanted == 0)
        warn(u"报货数量不能为零,只提示不拦截!"_s);
    else if (pack > 0 && std::fmod(wanted, pack) != 0) // many goods have none
        warn(u"报货数量不是中包装整数倍,请注意,只提示不拦截!"_s);
}

void warnOfNothing(WorkSheet &sheet)
{
    const QString unwanted
        = u"select from temp_StockoutRegisterDetail where GuidLock = :GuidLock and bhshl = 0 limit 1"_s;
    if (!sheet.session().database().run(unwanted, sheet.known()).isEmpty())
        tell(&sheet, u"有数量为零缺货商品,请填写，如果不填写将过滤掉！"_s);
}

void takeShelf(WorkSheet &sheet)
{
    sheet.call(u"SPSmart_ImportStockOutGoodsBy_jwh"_s);
    sheet.markChanged();
    tell(&sheet, u"按架位号生成缺货商品完成"_s, Sign::Info);
}

void keepDraft(WorkSheet &sheet)
{
    if (!ask(&sheet, u"确定要临时保存临时缺货登记单吗？"_s, { .buttons = Question::OkCancel }))
        return;
    sheet.call(u"SPSmart_StockOutGoodsSave_CaoGao"_s);
    sheet.renew();
    sheet.head().setValues({ { u"jwhCode"_s, {} }, { u"Remark"_s, {} } });
}

void takeDraft(WorkSheet &sheet)
{
    Database &database = sheet.session().database();
    Dataset drafts(database);
    drafts.open(u"select * from SmartStockoutRegisterMaster_CaoGao order by rq"_s);
    if (!pickRecord(&sheet, sheet.session(), drafts, u"SmartStockoutRegisterMaster_CaoGao"_s, u"缺货登记草稿主表"_s))
        return;
    const QString open = u"select from temp_StockoutRegisterDetail where GuidLock = :GuidLock limit 1"_s;
    if (!database.run(open, drafts.values()).isEmpty())
        throw Refused(u"此单据已经被打开,请确认后重试！"_s);
    if (!sheet.mayDrop())
        return;
    sheet.call(u"SPSmart_StockOutGoodsEdit_CaoGao"_s, drafts.values());
    sheet.head().setValues(drafts.values());
    sheet.open(drafts.values());
}

void deleteReports(WorkSheet &sheet)
{
    ChooserKind reports = openReports(sheet.session());
    reports.name = u"TfrmSmartStockOutGoodsBillDelete"_s;
    reports.title = u"删除缺货登记单"_s;
    reports.confirm.clear();
    choose(&sheet, sheet.session(), reports);
}

} // namespace

// One that is on order meanwhile stays.
ChooserKind openReports(Session &session)
{
    return { .heads
        = rowsOf(session, u"select * from SmartStockoutRegisterMaster where is_zx = '否' order by djbh desc"_s),
        .lines = rowsOf(session, u"select * from SmartStockoutRegisterDetail where djbh = :djbh order by dj_sn"_s),
        .headLayout = { KeptLayout::Lists, u"StockOutGoodsDetail"_s, u"缺货商品明细"_s },
        .lineLayout = linesLayout,
        .removal = { .caption = u"删除单据(&D)"_s,
            .question = u"确定要删除单据 %1 吗？"_s,
            .statements = { u"delete from SmartStockoutRegisterDetail d using SmartStockoutRegisterMaster m "
                            "where d.djbh = :djbh and m.djbh = d.djbh and m.is_zx = '否'"_s,
                u"delete from SmartStockoutRegisterMaster where djbh = :djbh and is_zx = '否'"_s },
            .done = u"单据删除成功!"_s },
        .none = u"没有缺货登记单可以选择"_s };
}

WorkSheetKind shortages(Session &session, const QString &)
{
    return { .name = u"TfrmSmartStockOutGoodsList"_s,
        .title = u"缺货登记单"_s,
        .owner = WorkSheetKind::Owner::Sheet,
        .closing = WorkSheetKind::Closing::Drops,
        .note = u"注意：可以手工录入单个品种，也可以按架位号导入商品"_s,
        .head = { { .name = u"bm"_s,
                      .caption = u"部门"_s,
                      .kind = FieldSpec::Choice,
                      .width = 3,
                      .required = true,
                      .listedOnly = true },
            { .name = u"ywy"_s,
                .caption = u"业务员"_s,
                .kind = FieldSpec::Choice,
                .width = 3,
                .required = true,
                .listedOnly = true },
            { .name = u"rq"_s, .caption = u"日期"_s, .kind = FieldSpec::Date, .width = 3 },
            { .name = u"djbh"_s, .caption = u"单据编号"_s, .width = 3, .readOnly = true },
            { .name = u"jwhCode"_s, .caption = u"架位号"_s, .kind = FieldSpec::Lookup, .width = 3 },
            { .name = u"Remark"_s, .caption = u"备注"_s, .width = 9 } },
        .initial
        = { { u"djbh"_s, u"MDJ草"_s }, { u"bm"_s, session.user().department }, { u"ywy"_s, session.user().name } },
        .today = { u"rq"_s },
        .choices = { { u"bm"_s, { u"select bm from bmdoc where beactive = '是' order by bm"_s } },
            { u"ywy"_s, { u"select ZhyName from s_info_zhiyuan where beactive = '是' order by ZhyName"_s } },
            { u"jwhCode"_s,
                { u"select jwhCode, jwhName, zjm from Base_Info_jwh where beactive = '是' order by jwhName"_s,
                    { u"架位编号"_s, u"架位名称"_s } } } },
        .needed = { { u"bm"_s, u"部门不能为空,请重新填写！"_s }, { u"ywy"_s, u"业务员不能为空,请重新填写！"_s } },
        .headTable = u"temp_StockoutRegisterMaster"_s,
        .table = u"temp_StockoutRegisterDetail"_s,
        .key = { u"GuidLock"_s },
        .order = u"t.dj_sn"_s,
        .number = u"dj_sn"_s,
        .layout = linesLayout,
        .typed = { u"spmch"_s, u"bhshl"_s },
        .cells = { { u"spmch"_s,
            { .rows = storedList(session, u"SmartStockOutGoodsList"_s),
                .layout = u"SmartStockOutGoodsList"_s,
                .title = u"缺货登记选择商品"_s,
                .none = u"记录数不能为零!"_s } } },
        .mayAppend = true,
        .remove = u"删除商品"_s,
        .clearQuestion = u"确定要清空单据吗？"_s,
        .finders = { { .caption = u"输入助记码/名称查找(&F)"_s } },
        .posts = u"SPSmart_StockOutGoodsBillTally"_s,
        .none = u"没有记录，不能报货！"_s,
        .question = u"确定要记账吗？"_s,
        .done = u"单据记账保存完成"_s,
        .onNewLine = [](WorkSheet &sheet) { sheet.lines().set(u"bhshl", 0); },
        .onTyped = countPacks,
        .beforeLine = judge,
        .beforePost = warnOfNothing,
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"单据记账(&W)"_s, .name = u"post"_s, .isMain = true },
                { .caption = u"保存草稿(S)"_s, .work = [&sheet] { keepDraft(sheet); } },
                { .caption = u"提取草稿"_s, .work = [&sheet] { takeDraft(sheet); } },
                { .caption = u"按架位号导入缺货商品"_s, .work = [&sheet] { takeShelf(sheet); }, .startsGroup = true },
                { .caption = u"增加(&A)"_s, .name = u"add"_s },
                { .caption = u"删除作废单据"_s, .work = [&sheet] { deleteReports(sheet); } },
                { .caption = u"刷新(&R)"_s, .name = u"refresh"_s },
                { .caption = u"清空全部数据"_s, .name = u"clear"_s },
                { .caption = u"退出"_s, .name = u"close"_s, .startsGroup = true } };
        } };
}
