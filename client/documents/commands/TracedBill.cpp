// What a supplier has reported to the drug trace platform as sent: a whole bill with its batches and codes.

#include "client/chooser/Filters.h"
#include "client/chooser/HeadsAndLines.h"
#include "client/documents/DocumentCommand.h"
#include "client/documents/Pull.h"
#include "client/documents/commands/Commands.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/trace/GoodsMatching.h"
#include "client/trace/TracePlatform.h"
#include "platform/widgets/Grid.h"

using namespace Qt::StringLiterals;

namespace {

void fetchBills(HeadsAndLines &window)
{
    const Values known = window.known();
    Values question{ { u"begin_date"_s, known.value(u"start_rq") }, { u"end_date"_s, known.value(u"end_rq") } };
    if (const QString supplier = known.value(u"from_user_id").toString(); !supplier.isEmpty())
        question.set(u"from_user_id"_s, supplier);
    try {
        fetch(&window, window.session(), shippedToUs, question, NodeDatabase::Shop);
    } catch (const Refused &) {
        window.read(); // it may be that there are none
        throw;
    }
}

// Bills of one supplier only. Nobody's id stays behind another text.
void findSupplier(HeadsAndLines &window, const Field &typed)
{
    if (typed.name() != u"from_user")
        return;
    window.fields()->setText(u"from_user_id", {});
    if (typed.text().isEmpty())
        return;
    Dataset partners(window.session().database());
    partners.open(
        NodeDatabase(&window, window.session(), NodeDatabase::Shop)
            .read(u"select ent_name, ref_ent_id, ent_id, zjm from mchk where beactive = '是' and ent_name <> '' "
                  "and (zjm ilike :typed or ent_name ilike :typed) order by ent_name"_s,
                { { u"typed"_s, u'%' + typed.text() + u'%' } }, u"本店查找失败！错误信息："_s));
    if (partners.isEmpty())
        throw Refused(u"记录数为零,请重新查找"_s);
    if (pickRecord(
            &window, window.session(), partners, u"mxfs_Select_ent_name"_s, u"码上放心选择企业名称"_s, typed.text()))
        window.fields()->setValues(
            { { u"from_user"_s, partners.value(u"ent_name") }, { u"from_user_id"_s, partners.value(u"ent_id") } });
}

int unmatched(const Dataset &lines)
{
    int count = 0;
    for (int row = 0; row < lines.count(); ++row)
        count += lines.textAt(row, u"IsNo_CheckCode") == u"否";
    return count;
}

void takeBill(OpenDocument &document, Clerk &clerk, const Values &bill)
{
    refuseSimulated(u"VZ_DurUdurir"_s);
    Session &session = document.session();
    const QString supplier = bill.value(u"from_ref_user_id").toString(), number = bill.value(u"djbh").toString();
    if (supplier.isEmpty())
        throw Refused(u"单位内码ref_ent_id不允许为空"_s);
    const Rows partners = session.database().run(
        u"select danwbh, dwmch, dwbh, businessscope from mchk where ref_ent_id = :id and beactive = '是' limit 1"_s,
        { { u"id"_s, supplier } });
    if (partners.isEmpty())
        throw Refused(
            u"往来单位记录数为零,请重新查找\n没有单位的“追溯平台企业标识”是 %1，请先在“往来单位管理”里给“%2”填写"_s.arg(
                supplier, bill.value(u"from_user_name").toString()));
    try {
        fetchDelivery(nullptr, session, number, supplier);
    } catch (const Refused &refused) {
        throw withCompanyAdvice(refused, u"请在“往来单位管理”里设置企业名称"_s);
    }
    Values values = session.context();
    values.set({ { u"bill_code"_s, number }, { u"from_ref_user_id"_s, supplier }, { u"gzid"_s, document.id() },
        { u"djlx"_s, document.definition().type() }, { u"djbs"_s, document.definition().prefix() } });
    Values head = partners.first().values();
    if (document.definition().rule().text(u"movement") == u"none") { // on arrival: the papers that came with the goods
        QStringList papers = document.text(u"piaohao").split(u'、', Qt::SkipEmptyParts);
        papers.removeAll(number);
        head.set({ { u"piaohao"_s, (papers << number).join(u'、') } });
    }
    pullInto(document, clerk, head, {},
        { .replaces = false, .also = [&] { session.database().callDeclared(u"SPCStore_pici"_s, values); } });
}

void pullTracedBill(OpenDocument &document, Clerk &clerk, const QString &)
{
    Session &session = document.session();
    if (session.setting(u"码上放心"_s, u"启用码上放心"_s) == u"否")
        throw Refused(u"请先在“码上放心追溯码设置”里启用码上放心"_s);
    const auto read = [&session](const QString &statement) {
        return [&session, statement](const Values &known) {
            Values values = known;
            values.set(u"clientid"_s, session.clientId());
            return NodeDatabase(nullptr, session, NodeDatabase::Shop).read(statement, values, u"加载数据失败"_s);
        };
    };
    ChooserKind kind{ .name = u"TFrmdrugtrace_listupout_detail"_s,
        .title = u"码上放心查询上游出库单明细(带追溯码信息)"_s,
        .heads
        = read(u"select distinct bill_code as djbh, from_user_name, bill_time, from_ref_user_id "
               "from msfx_lsyd_listupout where clientid = :clientid order by bill_time, from_user_name, bill_code"_s),
        .lines = read(uR"(
            select physic_name, pkg_spec, produce_batch_no, coalesce(nullif(exprie_date_format, ''), exprie_date) as exprie_date,
                   code_count,
                   case when exists (select from spkfk g where g.drug_ent_base_info_id = l.drug_ent_base_info_id
                                     and g.drug_ent_base_info_id <> '' and g.beactive = '是') then '是' else '否' end as IsNo_CheckCode
            from msfx_lsyd_listupout l where clientid = :clientid and bill_code = :djbh order by physic_name)"_s),
        .headLayout = { KeptLayout::OwnColumns, u"msfx_bills"_s, {}, { u"from_ref_user_id"_s } },
        .lineLayout = { KeptLayout::OwnColumns, u"msfx_lsyd_listupout"_s },
        .headColumns = { { .field = u"djbh"_s, .title = u"单据编号"_s, .width = 200 },
            { .field = u"from_user_name"_s, .title = u"发货单位"_s, .width = 400 },
            { .field = u"bill_time"_s, .title = u"日期"_s, .width = 160 } },
        .find = u"查询本企业上游企业出库单据信息(&S)"_s,
        .beforeFind = fetchBills,
        .onField = findSupplier,
        .commands = [](HeadsAndLines &window) -> QList<Command> {
            return { { .caption = u"码上放心药品对码(&M)"_s, .work = [&window] {
                          showOver(&window, new GoodsMatching(window.session(), GoodsMatching::B));
                          window.read();
                      } } };
        },
        .onOpened =
            [](HeadsAndLines &window) {
                const Dataset &lines = *window.lines().dataset();
                window.lines().rowColour = [&lines](int row) {
                    return lines.textAt(row, u"IsNo_CheckCode") == u"否" ? QColor(Qt::red) : QColor();
                };
                window.lines().textColour = [&lines](int row, const QString &) { // the current row is never red
                    const bool isMissed = row == lines.currentRow() && lines.textAt(row, u"IsNo_CheckCode") == u"否";
                    return isMissed ? QColor(Qt::red) : QColor();
                };
            },
        .note =
            [](const Values &, const Dataset &lines) {
                const int count = unmatched(lines);
                return lines.isEmpty() ? QString()
                    : count > 0        ? u"本单据有%1个药品没有对码,请对码后再试！"_s.arg(count)
                                       : u"本单全部药品对码成功!"_s;
            },
        .confirm = u"开始提取出库单(&Z)"_s,
        .take =
            [&document, &clerk](const Chosen &chosen) {
                for (const Values &line : chosen.lines)
                    if (line.value(u"IsNo_CheckCode") == u"否"_s)
                        throw Refused(u"本单据有药品没有对码,请先对码再提取!"_s);
                takeBill(document, clerk, chosen.head);
            } };
    askForPeriod(kind, session, 0);
    kind.fields += { { .name = u"from_user"_s, .caption = u"发货单位"_s, .width = 5 },
        { .name = u"from_user_id"_s, .width = 0 } };
    clerk.choose(kind);
}

} // namespace

void addTracedBill() { addDocumentCommand(u"msfx_tqdj"_s, pullTracedBill); }
