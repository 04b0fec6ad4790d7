/*
 * Keeps the faults that are accepted, each with the reason why, and looks them up. reasonFor()
 * goes through the list from the top with the way to a window and the text of a fault, and gives
 * the reason of the first entry whose two patterns both match. The texts of faults are matched as
 * the sweeps word them, so whoever rewords a fault there has to adapt its pattern here.
 */
#include "tests/client/sweeps/Walk.h"

#include <QRegularExpression>

namespace {

// One accepted fault. Both patterns must match, so an entry can hold for one fault in one window,
// for one fault wherever it turns up, or for a whole group of either.
struct Exception
{
    // They are searched for anywhere in the text, and upper and lower case differ. ^ and $ stand
    // for the ends of the whole text: with both, 商品分类 fits only itself, while 收款结帐$ also fits a
    // longer way that ends in it.
    QString way, fault; // patterns; an empty one fits all
    QString reason;
};

// An entry should be as narrow as its reason. “changed retskyls” from ForbiddenSweep is accepted
// in whatever window, but “changed spkfk” isn't, as the pattern lists two tables and ends with $.
// A group can be used again by \\1: “5” becomes “-5” is accepted in a saved document, “5” becomes
// “-6” isn't. Signs such as + ( [ { need their backslashes, or they change what the pattern means.
const QList<Exception> exceptions{
    // No internal mark
    { u"^(收钱吧支付设置|UDI编码规则设置|对外接口)$"_s,
        u"^(\\S+/(code|device_id|remark|客户端id|(terminal|merchant|store)_(sn|key|name))|app_id\\(应用ID\\)|"
        u"appID:|Token地址:|//device_id命名规则为：.*|例如：药店简称\\+pos\\+001|注意:appID和appSecret.*)$"_s,
        u"an account is filled in by the names that its provider has for it"_s },
    { u"^系统设置$"_s,
        u"^(器械UDI(Token地址|NetTest)|商品分类、jwh|零售收款后执行存储过程SBP_ls_rq_zdy|.*例如 /mnt/file.*)$"_s,
        u"settings have the names under which the files of shops keep them"_s },
    { u"报表选择$"_s, u"^(\\{[-0-9A-F]+(\\}|…)|\\S+_\\S*(\\.frf|…))$"_s,
        u"who exchanges templates tells them by file and id"_s },
    { u"^库房温湿度记录 .*报表设计"_s, u"^\\[(wendu|shidu)_after\\]$"_s,
        u"a caption with a sign, like 湿度(%), can't stand between [ and ]"_s },
    { {}, u"^(没有找到设备“|缺少文件).*POSdevice.INI|^没有找到外部接口程序："_s,
        u"names the file that somebody has to put right"_s },
    { u"^(商品|往来单位)分类$"_s, u"^(spkfk|mchk)$"_s, u"the code of the scheme, by which settings name it"_s },
    // Nothing is cut
    { u"商品帐页$"_s, u"shortened “货位结"_s, u"the title of columns that go on beyond the edge"_s },
    // Forbidden
    { {}, u"^changed (retskyls|dj_gzrec)$"_s, u"a window that closes ends a shift, and holds its document no more"_s },
    // Stays marked
    { u"^零售监控$"_s, u" shows 截至 "_s, u"it says when it was read"_s },
    // Every command by keyboard
    { u"打印预览|报表设计"_s, u"focus on (QAbstractScrollArea pages|QWidget canvas)$"_s,
        u"the page moves with the arrows and hides nothing that could have the focus instead"_s },
    { {}, u"focus on QScrollArea"_s, u"it only scrolls"_s },
    // A scan is no text and no answer
    { u"^(会员|商品价签)"_s,
        u"^a scan .* changes (cuxiao_jfbs_zdyspmx|promotion_hyxg|cuxhyrspmx|hyxgspmx|biaoqian_spkfk)$"_s,
        u"an article that is scanned joins the list"_s },
    // What is typed comes back
    { {}, u"^a refusal changes .*签字"_s, u"nobody has signed what was typed since"_s },
    { {}, u"^in the saved document .*: “(.+)” becomes “-\\1”$"_s, u"what goes back counts below zero"_s },
    { u"^促销方案监控大厅 > 限时$"_s, u"koul isn't stored$"_s,
        u"the price that was typed into the line counts instead"_s },
    { u"^促销方案监控大厅 > 限量$"_s, u"限购数量 cxshl isn't stored$"_s,
        u"the quantity in the head counts for each line"_s },
    { {}, u" zjm( isn't stored$|: .* becomes)"_s, u"it follows from the name"_s },
    { u"^会员积分规则设置"_s, u" (jfbs\\d?_f?jfr|QueryCondition|leastMargin)( isn't stored$|:)"_s,
        u"it stands in the head and in the list: the last text counts"_s },
    { u"商品拆零设置$"_s, u" spmch isn't stored$"_s, u"goods are found by it"_s },
    { u"^商品价签打印"_s, u" (jwh|wjy)( isn't stored|:|$)"_s, u"goods are found by it"_s },
    { u"^(储值卡|会员卡积分|礼品兑换)"_s, u"^closing loses .* CardCode$"_s, u"a card is found by it"_s },
    { u"^(电子监管码录入|其他[出入]库|获取追溯码资源码)"_s, u"^closing loses .*(dzjgm|TraceCode| code| goods)$"_s,
        u"a code that Enter hasn't confirmed isn't scanned yet"_s },
    { u"^(单位预付款管理|新建盘点表)"_s, u"^closing loses .* (jsfsbh|huowname)$"_s,
        u"it is chosen, and again as quickly"_s },
    { u"^会员限购商品明细"_s, u"^closing loses .* xgshl$"_s, u"it is for goods that are added next"_s },
    { u"^发票管理中心"_s, u"fapiaodm isn't stored$"_s, u"it only stands on the printed invoice"_s },
    { u"^发票管理中心"_s, u"shlv isn't stored$"_s, u"it is the rate for lines that are added after it"_s },
    { u"单品修改金额$"_s, u"^(Esc loses|a refusal changes)"_s, u"it asks for one number, in one of three forms"_s },
    { u"收款结帐$"_s, u"^a refusal changes"_s, u"a rebate or a way that can't be used gives way at once"_s },
    { u"零售整单折扣$"_s, u"^a refusal changes 实收金额"_s, u"it follows from the rate"_s },
    // Others save there: what comes first is more than somebody guesses who knows no more than what she is told.
    { {}, u"^nothing can be saved in 生成盘点单"_s, u"its boxes only choose what is counted: OldCountSheetsTest"_s },
    { {}, u"^nothing can be saved in 新修改批次数量"_s,
        u"what is taken from a batch another one must get: BatchCorrectionsTest"_s },
    { {}, u"^nothing can be saved in 采购退货复核单"_s, u"the goods have gone back already: AllDocumentsTest"_s },
    // The log tells who has done it
    { u"^录入盘点表"_s, u"^the log doesn't tell who wrote base_pandian_new_mx$"_s, u"it tells who books the count"_s },
    { u"^商品价签打印"_s, u"^the log doesn't tell who wrote biaoqian"_s, u"it lists printed labels"_s },
    // Few questions
    { u"^促销方案监控大厅"_s, u"^waits"_s, u"each of its seven kinds has a sheet with a number of its own"_s },
    // Any keys, any order
    { {}, u"^输入的(数字太大|日期不正确)"_s, u"says what is wrong: nobody means such a number"_s },
    { {}, u"重新填写yyyy-mm-dd"_s, u"tells how a date is typed"_s },
    { u"锁定工作站"_s, u"^no key leaves"_s, u"it opens by the password only"_s },
    { u"^零售POS|^门诊诊断"_s, u"^can't be left"_s, u"a bill in hand is paid or deleted first"_s },
};

} // namespace

// An empty result means that no entry fits. An entry therefore needs a reason that isn't empty, or
// it would look the same as none.
QString reasonFor(const QString &way, const QString &fault)
{
    // Where two entries fit, the upper one gives the reason. A pattern with a mistake in its
    // syntax matches nothing, so its entry has no effect.
    for (const Exception &each : exceptions)
        if (way.contains(QRegularExpression(each.way)) && fault.contains(QRegularExpression(each.fault)))
            return each.reason;
    return {};
}
