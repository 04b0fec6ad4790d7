#include "client/stock/OldCountSheets.h"

#include "client/chooser/Chooser.h"
#include "client/definitions/Definition.h"
#include "client/shell/Modules.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/stock/CountSheets.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

Rows countedByOthers(WorkSheet &sheet)
{
    Values line = sheet.lines().values();
    line.set(u"me"_s, sheet.session().user().name);
    return sheet.session().database().run(u"select shpshl, counted_by from pdmx where djbh = :djbh and dj_sn = :dj_sn "
                                          "and pdbz = '是' and counted_by not in ('', :me)"_s,
        line);
}

void count(WorkSheet &sheet, const QString &column)
{
    Dataset &line = sheet.lines();
    if (column != u"shpshl")
        return;
    if (line.text(u"shpshl").isEmpty())
        throw Refused::titled(u"错误提示！"_s, u"输入值不能为空，请重新填写！"_s);
    const Query now = batchNow(line, u"pdmx"_s);
    mustBeRightBatch(line, sheet.session().database().run(now.sql, now.values));
    replaceCount(sheet, countedByOthers(sheet), true);
    line.set({ { u"pdbz"_s, u"是"_s }, { u"counted_at"_s, 0 } });
}

// It may have been posted from another workstation.
const QString notOpen = u"盘点表已经记账或删除，不能再录入"_s;

void mustBeOpen(WorkSheet &sheet)
{
    const QString open = u"select from pdhz where djbh = :djbh and pdbz = '否' and not is_being_posted(djbh)"_s;
    if (sheet.session().database().run(open, sheet.known()).isEmpty())
        throw Refused(notOpen);
}

void takeBack(WorkSheet &sheet)
{
    sheet.settle();
    if (sheet.lines().isEmpty())
        return;
    replaceCount(sheet, countedByOthers(sheet), false);
    sheet.lines().set({ { u"shpshl"_s, 0 }, { u"pdbz"_s, u"否"_s } });
    sheet.lines().post();
}

QString totals(WorkSheet &sheet)
{
    const Rows found
        = sheet.session().database().run(u"select count(*), coalesce(sum(zhmje), 0), coalesce(sum(shpje), 0), "
                                         "coalesce(sum(psje), 0) from pdmx where djbh = :djbh and pdbz = '是'"_s,
            sheet.known());
    const Rows::Row row = found.first();
    const auto money = [&row](int column) { return QString::number(row.value(column).toDouble(), 'f', 2); };
    const QString counted = u"已盘 %1 行"_s.arg(row.value(0).toString());
    return maySeeCost(sheet.session())
        ? counted + u"　帐面金额 %1　实盘金额 %2　差异金额 %3"_s.arg(money(1), money(2), money(3))
        : counted;
}

// Lines that nobody has counted go with the posting.
void mayPost(WorkSheet &sheet)
{
    const auto has = [&](const QString &counted) {
        const QString some = u"select from pdmx where djbh = :djbh and pdbz = '%1' limit 1"_s.arg(counted);
        return !sheet.session().database().run(some, sheet.known()).isEmpty();
    };
    if (!has(u"是"_s))
        throw Refused::titled(u"盘点提示！"_s, u"商品全部都没有盘点，无法盘点记帐，请重新确认商品"_s);
    QStringList left;
    if (has(u"否"_s))
        left
            += u"盘点表里还有未盘数据，是否确认盘点记帐？是：将继续盘点，并删除未盘的数据！；否：请完成盘点再盘点记帐"_s;
    if (const QString off = switchedOff(sheet, u"pdmx"_s, u"pdbz"_s); !off.isEmpty())
        left += u"%1已停用，库存不变，确定要记账吗？"_s.arg(off);
    if (!left.isEmpty() && !ask(&sheet, left.join(u'\n')))
        throw Refused();
    postPortions(sheet, [&] {
        const QString portion = u"select post_differences(:djbh, 50, :username)"_s;
        return sheet.session().database().run(portion, sheet.known()).first().value(0).toInt();
    });
}

void removeSheet(WorkSheet &sheet)
{
    if (!ask(&sheet, u"确定删除盘点表吗？删除（是），取消（否）"_s))
        return;
    mayForgetCounts(sheet, u"pdmx"_s, u"pdbz"_s, sheet.known().value(u"djbh").toString());
    sheet.lines().cancel();
    Database &database = sheet.session().database();
    const Values known = sheet.known();
    database.transaction([&] {
        const QString removed
            = u"delete from pdhz where djbh = :djbh and pdbz = '否' and not is_being_posted(djbh) returning djbh"_s;
        if (database.run(removed, known).isEmpty())
            throw Refused(u"盘点表已经记账，不能删除"_s);
        database.run(u"delete from pdmx where djbh = :djbh"_s, known);
        database.run(u"delete from looks where djbh = :djbh"_s, known);
    });
    tell(&sheet, known.value(u"djbh").toString() + u"单据删除完毕！"_s, Sign::Info);
    sheet.leave();
}

WorkSheetKind countEntry(const Definition &definition, const Values &chosen)
{
    QList<FieldSpec> boxes = definition.fields(u"BCL");
    QStringList printed;
    for (FieldSpec &box : boxes) {
        box.readOnly = true;
        printed += box.name + u'#' + box.name;
    }
    QList<GridColumn> columns = definition.columns();
    columns.removeFirst(); // sheets have numbers of their own
    return { .name = u"Tpd_putin_frm"_s,
        .title = u"实盘数据录入"_s,
        .owner = WorkSheetKind::Owner::Chosen,
        .note = u"注意：盘点记账前请点击刷新！"_s,
        .head = boxes,
        .initial = chosen,
        .table = u"pdmx"_s,
        .key = { u"djbh"_s },
        .rows = u"select t.*, g.sptm, g.zjm from pdmx t left join spkfk g on g.spid = t.spid"_s,
        .order = u"t.jwh, t.xlh, t.spmch, t.dj_sn"_s,
        .layout = { KeptLayout::OwnColumns, u"pd_putinspmx"_s },
        .columns = columns,
        .typed = { u"shpshl"_s },
        .typesOne = true,
        .storesTyped = true,
        .finders = { { .caption = u"助记码\\编号\\条码查找(&F)"_s, .thenTypes = true } },
        .state = totals,
        .posts = u"SBP_PanDian_jizhang"_s,
        .then = WorkSheetKind::Then::Closes,
        .reportFolder = { u"print_report/PanDian_Report"_s, u"PanDian_shipan"_s },
        .printed = printed,
        .onTyped = count,
        .beforeLine = mustBeOpen,
        .beforePost = mayPost,
        .onPosted
        = [](WorkSheet &sheet,
              const Values &) { tell(&sheet, sheet.key().value(u"djbh").toString() + u"盘点记帐完成"_s, Sign::Info); },
        .commands = [](WorkSheet &sheet) -> QList<Command> {
            return { { .caption = u"盘点记账(&W)"_s, .name = u"post"_s, .isMain = true },
                { .caption = u"保存盘点表(&S)"_s,
                    .work =
                        [&sheet] {
                            sheet.save();
                            tell(&sheet, u"盘点表保存完毕！"_s, Sign::Info);
                        } },
                { .caption = u"取消标记(&V)"_s, .work = [&sheet] { takeBack(sheet); } },
                { .caption = u"盘点打印(&P)"_s, .name = u"preview"_s, .startsGroup = true },
                { .caption = u"打印设置"_s, .name = u"design"_s },
                { .caption = u"刷新(&R)"_s, .name = u"refresh"_s, .startsGroup = true },
                { .caption = u"删除盘点表"_s, .work = [&sheet] { removeSheet(sheet); } },
                { .caption = u"设置网格宽度"_s, .name = u"layout"_s },
                { .caption = u"关闭(&Q)"_s, .name = u"close"_s, .startsGroup = true } };
        },
        .onOpened =
            [chosen](WorkSheet &sheet) {
                for (const auto &[field, colour] : { std::pair(u"shpshl", Qt::yellow), std::pair(u"shpje", Qt::yellow),
                         std::pair(u"psje", Qt::green) })
                    sheet.grid().changeColumn(field, [colour](GridColumn &column) { column.colour = colour; });
                sheet.grid().rowColour = [&lines = sheet.lines()](int row) {
                    return lines.textAt(row, u"pdbz") == u"是" ? QColor(Qt::red) : QColor();
                };
                // A batch may have got its right number since: nobody finds it under the old one.
                sheet.session().database().run(
                    u"update pdmx m set pihao = b.pihao from Store_pihao_pici b "
                    "where m.djbh = :djbh and b.GuidPiCi = m.GuidPiCi and b.pihao <> m.pihao"_s,
                    chosen);
                sheet.open(chosen);
            } };
}

} // namespace

QWidget *countOldSheet(Session &session, const QString &sheet)
{
    const Rows found = session.database().run(
        u"select p.*, h.huowname from pdhz p left join huoweizl h on h.hw = p.hw where p.djbh = :djbh "
        "and p.pdbz = '否'"_s,
        { { u"djbh"_s, sheet.section(u' ', 1) } });
    if (found.isEmpty())
        throw Refused(notOpen);
    const Definition definition(session, sheet.section(u' ', 0, 0));
    return new WorkSheet(session, countEntry(definition, found.first().values()));
}

QWidget *chooseOldCount(Session &session, const QString &type)
{
    const QString open = uR"(
        select p.rq, p.djbh, p.pdbz, p.hw, h.huowname, p.jwh, p.filterbs, p.bm, p.ywy
        from pdhz p join huoweizl h on h.hw = p.hw where p.pdbz = '否' order by p.djbh)"_s;
    if (session.database().run(open).isEmpty())
        throw Refused::titled(u"盘点提示！"_s, u"没有盘点表生成，不需要盘点！"_s);
    auto *const chooser = new Chooser(nullptr, session,
        { .name = u"Tpd_select_frm"_s,
            .title = u"选择盘点单据"_s,
            .heads = rowsOf(session, open),
            .headLayout = { KeptLayout::OwnColumns, u"pd_select"_s },
            .confirm = u"确定(&Z)"_s,
            .cancel = u"放弃(&X)"_s });
    // A page among the others, once the dialog is gone.
    QObject::connect(chooser, &QDialog::accepted, chooser, [chooser, type] {
        QWidget *const client = chooser->parentWidget();
        const QString number = chooser->chosen().head.value(u"djbh").toString();
        soon(client, [client, type, number] {
            guarded(client, [&] {
                Workplace::of(client)->openModule(u"pd_putin_frm"_s, u"实盘数据录入 "_s + number, type + u' ' + number);
            });
        });
    });
    return chooser;
}
