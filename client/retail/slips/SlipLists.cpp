#include "client/retail/slips/SlipLists.h"

#include "client/chooser/HeadsAndLines.h"
#include "client/retail/slips/Settlement.h"
#include "client/shell/Calculator.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

void settleSlips(HeadsAndLines &monitor)
{
    if (monitor.heads().dataset()->isEmpty())
        throw Refused(u"没有单子需要结算"_s);
    showOver(&monitor, new TLs_huajia_jiesuan(monitor.session()));
}

// --- the manager ---

bool confirmed(HeadsAndLines &manager, const QString &question)
{
    return ask(&manager, question, { .buttons = Question::OkCancel });
}

// One after the other: a slip that can't go doesn't keep the others.
void deleteStopped(HeadsAndLines &manager)
{
    if (!confirmed(manager, u"确定要删除全部单据吗？"_s))
        return;
    Database &database = manager.session().database();
    const Rows stopped
        = database.run(u"select xiaoph, sshje from tmp_pos_mast_hj where is_zx = '停' order by xiaoph"_s);
    if (stopped.isEmpty())
        throw Refused(u"没有停售单据！"_s);
    QStringList failed;
    for (const Rows::Row slip : stopped) {
        try {
            database.callDeclared(u"SBP_ls_huajia_BillDelete"_s, slip.values());
            manager.session().log(
                u"零售划价单管理"_s, u"删除: %1 共 %2 元"_s.arg(slip.text(u"xiaoph"), asMoney(slip.number(u"sshje"))));
        } catch (const Refused &refused) {
            failed += slip.text(u"xiaoph") + u"："_s + refused.text;
        }
    }
    manager.read();
    if (!failed.isEmpty())
        throw Refused(u"以下停售单据没有删除：\n"_s + failed.join(u'\n'));
    tell(&manager, u"停售单据删除成功!"_s, Sign::Info);
}

void restore(HeadsAndLines &manager)
{
    manager.settle();
    if (manager.heads().dataset()->isEmpty())
        throw Refused(u"没有记录被选择！"_s);
    if (!confirmed(manager, u"确定要恢复划价单吗？"_s))
        return;
    const QString slip = manager.heads().dataset()->text(u"xiaoph");
    const Rows restored = manager.session().database().run(uR"(
        update tmp_pos_mast_hj
        set is_zx = '否', rq = day_in(0), ontime = to_char(localtime, 'hh24:mi:ss')
        where xiaoph = :slip returning xiaoph)"_s,
        { { u"slip"_s, slip } });
    manager.read();
    if (restored.isEmpty())
        throw Refused(u"划价单 %1 已经结算或删除。"_s.arg(slip));
    tell(&manager, u"零售划价单恢复成功，日期已经改到今天！"_s, Sign::Info);
}

} // namespace

QWidget *slipMonitor(Session &session)
{
    const QColor red(255, 0, 0);
    return new HeadsAndLines(session,
        { .name = u"TLs_huajia_jk"_s,
            .title = u"零售划价结算"_s,
            .key = u"lshh"_s,
            .heads = rowsOf(session, u"select rq, lshh, sshje, shky from pos_mast_hj order by lshh"_s),
            .lines = rowsOf(session, uR"(
                select l.lshh, g.spbh, g.spmch, g.shpgg, g.shpchd, l.shl, l.dj, l.sshje, l.pihao, l.ysje, l.xiaoph, l.xshy
                from pos_mxls_hj l join spkfk g on g.spid = l.spid where l.lshh = :lshh order by l.plh)"_s),
            .headLayout = { KeptLayout::OwnColumns, u"pos_mast_hj"_s },
            .lineLayout = { KeptLayout::OwnColumns, u"pos_mxls_hj"_s, u"零售划价监控"_s },
            .headColumns = { { .field = u"rq"_s, .title = u"日期"_s, .width = 92 },
                { .field = u"lshh"_s, .title = u"流水号"_s, .width = 150, .textColour = red },
                { .field = u"sshje"_s, .title = u"实收金额"_s, .width = 90, .format = u"0.00"_s, .textColour = red },
                { .field = u"shky"_s, .title = u"收款员"_s, .width = 84 } },
            .lineColumns
            = { { u"lshh"_s, {}, 108 }, { u"spbh"_s, {}, 84 }, { u"spmch"_s, {}, 160 }, { u"shpgg"_s, {}, 96 },
                { u"shpchd"_s, {}, 64 }, { u"shl"_s, {}, 56 }, { u"dj"_s, {}, 70, u"0.00##"_s }, { u"sshje"_s, {}, 80 },
                { u"pihao"_s, {}, 84 }, { u"ysje"_s, {}, 80 }, { u"xiaoph"_s, {}, 122 }, { u"xshy"_s, {}, 90 } },
            .removal = { .caption = u"删除小票"_s,
                .question = u"是否确定删除此单据%1"_s,
                .statements = { u"delete from pos_mast_hj where lshh = :lshh"_s,
                    u"delete from pos_jels_hj where lshh = :lshh"_s, u"delete from pos_mxls_hj where lshh = :lshh"_s },
                .done = u"%1号单据已经删除！"_s },
            .commands =
                [](HeadsAndLines &window) {
                    return QList<Command>{
                        { .caption = u"收款结算(&S)"_s, .work = [&window] { settleSlips(window); }, .isMain = true },
                        { .caption = u"刷新(&F)"_s, .name = u"refresh"_s },
                        { .caption = u"计算器"_s, .work = [&window] { startCalculator(window.session()); } },
                        { .caption = u"删除小票"_s, .name = u"remove"_s },
                        { .caption = u"退出"_s, .name = u"close"_s, .startsGroup = true }
                    };
                },
            .onOpened =
                [](HeadsAndLines &window) {
                    ApplyFldListCaptions(window.lines(), window.session());
                    SetGridSumFooters(window.heads());
                    SetGridSumFooters(window.lines());
                    window.heads().dataset()->last(); // after years there are many
                } });
}

QWidget *slipManager(Session &session)
{
    return new HeadsAndLines(session,
        { .name = u"TLs_huajia_manage"_s,
            .title = u"零售划价单管理"_s,
            .key = u"xiaoph"_s,
            .heads = rowsOf(session,
                u"select *, case is_zx when '停' then '已停用' else '待结算' end as state from tmp_pos_mast_hj order by xiaoph"_s),
            .lines = rowsOf(session, u"select * from tmp_pos_mxls_hj where xiaoph = :xiaoph order by plh"_s),
            .headLayout = { KeptLayout::OwnColumns, u"tmp_pos_mast_hj"_s },
            .lineLayout = { KeptLayout::Lists, u"Ls_huajia_jiesuan"_s, u"零售划价单结算"_s },
            .headColumns = { { .field = u"xiaoph"_s, .title = u"小票号"_s, .width = 150 },
                { .field = u"state"_s, .title = u"状态"_s, .width = 64 },
                { .field = u"xshy2"_s, .title = u"销售员"_s, .width = 84 } },
            .place = ChooserKind::Heads::AtLeft,
            .removal = { .caption = u"删除划价单(&D)"_s,
                .question = u"确定要删除此单吗？"_s,
                .statements = { u"select SBP_ls_huajia_BillDelete(:xiaoph)"_s },
                .done = u"单据删除成功!"_s },
            .commands =
                [](HeadsAndLines &window) {
                    return QList<Command>{ { .caption = u"刷新(&R)"_s, .name = u"refresh"_s },
                        { .caption = u"删除划价单(&D)"_s, .name = u"remove"_s },
                        { .caption = u"删除全部停售划价单(&V)"_s, .work = [&window] { deleteStopped(window); } },
                        { .caption = u"恢复划价单(&E)"_s, .work = [&window] { restore(window); } },
                        { .caption = u"退出(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
                },
            .onOpened =
                [](HeadsAndLines &window) {
                    window.heads().textColour = [&rows = *window.heads().dataset()](int row, const QString &) {
                        return rows.textAt(row, u"is_zx") == u"停" ? QColor(Qt::red) : QColor();
                    };
                } });
}
