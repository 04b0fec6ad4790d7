// Goods that enter a bill together: what a bundle holds, a doctor has prescribed, or somebody bought before.

#include "client/basedata/MasterList.h"
#include "client/chooser/Chooser.h"
#include "client/chooser/HeadsAndLines.h"
#include "client/definitions/LookUp.h"
#include "client/documents/DocumentForm.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/screen/BillCommands.h"
#include "client/retail/screen/BillScreen.h"
#include "client/retail/screen/BuyerIdentity.h"
#include "client/retail/screen/LookupDialogs.h"
#include "client/shell/BillBackups.h"
#include "client/shell/GoodsNote.h"
#include "client/shell/Session.h"
#include "client/shell/text/DatasetFile.h"
#include "platform/data/Format.h"
#include "platform/data/Json.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"
#include "platform/widgets/Scans.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

QString amount(const Values &row, QStringView column) { return asMoney(row.value(column).toDouble()); }

QString sums(const Values &head, const Dataset &)
{
    return u"应收金额：%1   实收金额：%2   折扣金额：%3"_s.arg(amount(head, u"ysje"), amount(head, u"sshje"),
        asMoney(head.value(u"ysje").toDouble() - head.value(u"sshje").toDouble()));
}

// The rows of a stored list about one document.
Rows storedGoods(Session &session, const QString &list, const QString &number)
{
    const Scheme scheme = schemeOf(session.database(), list);
    if (scheme.statement.isEmpty())
        throw Refused(u"提取单据时语句有误"_s);
    return StatementValues(session).with(u"djbh"_s, number).run(scheme.statement);
}

// Article, quantity and bundle only, so that the price is today's. Gifts come by themselves; what else was for nothing
// stays away unless it still is. An article has the code and name of today: another one may have the old code.
QList<Values> asBoughtAgain(const Session &session, const QList<Values> &lines)
{
    QStringList ids;
    for (const Values &line : lines)
        ids += line.value(u"spid").toString();
    QHash<QString, Values> now;
    for (const Rows all = session.database().run(u"select spid, spbh, spmch from spkfk where beactive = '是' "
                                                 "and spid = any (string_to_array(:ids, ','))"_s,
             { { u"ids"_s, ids.join(u',') } });
         const Rows::Row article : all)
        now[article.text(u"spid")] = article.values();
    QList<Values> goods;
    for (const Values &line : lines) {
        if (line.value(u"youxj").toInt() == Gift || line.value(u"shl").toDouble() <= 0)
            continue;
        Values again;
        for (const QString &column : { u"spid"_s, u"spbh"_s, u"spmch"_s, u"shl"_s, u"cxfabh"_s })
            again.set(column, line.value(column));
        again.set(now.value(line.value(u"spid").toString()));
        again.set(u"isFree"_s, line.value(u"dj").toDouble() == 0);
        goods += again;
    }
    if (goods.isEmpty())
        throw Refused(u"这张单据没有可以提取的商品"_s);
    return goods;
}

// The list has shown what they cost then.
void sellAtTodaysPrice(BillScreen &screen, const QList<Values> &lines)
{
    screen.lines().addSellable(asBoughtAgain(screen.session(), lines));
    const Dataset &bill = screen.lines().rows();
    const QString price = u"0.00##"_s;
    QStringList changed;
    for (const Values &line : lines)
        for (int row = 0; row < bill.count(); ++row) {
            const double then = line.value(u"dj").toDouble(), now = bill.valueAt(row, u"dj").toDouble();
            if (bill.textAt(row, u"spid") == line.value(u"spid").toString() && then != 0 && now != 0 && now != then)
                changed += u"%1 原为 %2 元，现为 %3 元"_s.arg(
                    bill.textAt(row, u"spmch"), formatted(then, price), formatted(now, price));
        }
    changed.removeDuplicates();
    if (!changed.isEmpty())
        screen.warnSoon(u"价格按今天的计算：\n"_s + changed.join(u'\n'));
}

const QList<GridColumn> lineColumns{ { .field = u"plh"_s, .title = u"序号"_s, .width = 50 },
    { .field = u"spbh"_s, .title = u"编号"_s, .width = 90 }, { .field = u"spmch"_s, .title = u"名称"_s, .width = 180 },
    { .field = u"shpgg"_s, .title = u"规格"_s, .width = 110 },
    { .field = u"shpchd"_s, .title = u"产地"_s, .width = 90 },
    { .field = u"shl"_s, .title = u"数量"_s, .width = 60, .format = u"0.##"_s },
    { .field = u"dj"_s, .title = u"单价"_s, .width = 70, .format = u"0.00##"_s },
    { .field = u"sshje"_s, .title = u"实收金额"_s, .width = 80, .format = u"0.00"_s },
    { .field = u"lshj"_s, .title = u"零售价"_s, .width = 70, .format = u"0.00##"_s },
    { .field = u"ysje"_s, .title = u"应收金额"_s, .width = 80, .format = u"0.00"_s } };

// Leaves the focus where the next article is scanned.
std::optional<Chosen> chooseFor(BillScreen &screen, const ChooserKind &kind)
{
    screen.store();
    const std::optional<Chosen> chosen = choose(&screen, screen.session(), kind);
    screen.focusGoods();
    return chosen;
}

// --- prescriptions ---

void fill(BillScreen &screen, const Values &prescription)
{
    const QString number = prescription.value(u"djbh").toString().trimmed();
    Session &session = screen.session();
    Dataset &head = screen.head().row();
    session.database().call(u"take_prescription"_s, { { u"djbh"_s, number }, { u"lshh"_s, screen.head().serial() } });
    head.reopen();
    head.set({ { u"zhyysh"_s, prescription.value(u"zhyysh") }, { u"yshname"_s, prescription.value(u"yshname") } });
    try {
        QList<Values> goods;
        for (const Rows all = storedGoods(session, u"ls_chfmx"_s, number); const Rows::Row each : all)
            goods += each.values();
        screen.lines().addSellable(goods);
    } catch (const Refused &) {
        screen.head().dropPrescription();
        throw;
    }
}

ChooserKind prescriptions(Session &session, const std::function<void(const Values &prescription)> &take)
{
    const auto over = [](HeadsAndLines &list, QWidget *window, const QString &title) {
        window->setWindowTitle(title);
        showOver(&list, window);
        list.read();
    };
    return { .name = u"Tls_pos_RX_Input"_s,
        .title = u"处方药录入"_s,
        .heads = rowsOf(session, u"select * from GSP_ChuFang_hz where is_zx = '否' order by djbh desc"_s),
        .lines = rowsOf(session,
            u"select m.dj_sn as plh, g.spbh, g.spmch, g.shpgg, g.shpchd, m.shl, m.hshj as dj, m.hsje as sshje "
            "from GSP_ChuFang_mx m join spkfk g on g.spid = m.spid where m.djbh = :djbh order by m.dj_sort, m.dj_sn"_s),
        .headLayout = { KeptLayout::Lists, u"chufanghz"_s, u"处方单汇总"_s },
        .lineLayout = { KeptLayout::OwnColumns, u"chufangmx"_s },
        .empty = u"没有等待销售的处方单，请按“处方单录入”填写"_s,
        .lineColumns = lineColumns,
        .removal = { .caption = u"删除(&D)"_s,
            .question = u"确定要删除:%1单据吗？"_s,
            .statements = { uR"(
                delete from GSP_ChuFang_hz where djbh = :djbh and is_zx = '否'
                    and not exists (select from tmp_pos_mast where chfdjbh = :djbh and rq = day_in(0))
                    and not exists (select from gz_pos_mast where chfdjbh = :djbh))"_s,
                u"delete from GSP_ChuFang_mx where djbh = :djbh and djbh not in (select djbh from GSP_ChuFang_hz)"_s },
            .done = u"删除成功!"_s },
        .commands =
            [&session, over](HeadsAndLines &list) {
                return QList<Command>{ { .caption = u"处方单录入(&A)"_s,
                                           .work =
                                               [&, over] {
                                                   over(list, new Tdj_design_frm(session, u"812"_s), u"处方单"_s);
                                               } },
                    { .caption = u"处方医师建档(&E)"_s, .work = [&, over] {
                         over(list, new TPublicInfo(session, { .table = u"Base_Info_YiShi"_s }), u"开方医师管理"_s);
                     } } };
            },
        .confirm = u"提取处方单销售(&Z)"_s,
        .cancel = u"取 消(&X)"_s,
        .nothing = u"单据编号为空,请重新选择!"_s,
        .take =
            [take](const Chosen &chosen) {
                if (chosen.head.value(u"djbh").toString().trimmed().isEmpty())
                    throw Refused(u"单据编号为空,请重新选择!"_s);
                take(chosen.head);
            } };
}

// --- what somebody bought before ---

// Bills are kept as files. The database reads them, so that the lists know their columns.
Rows readAs(Session &session, const QString &table, const QJsonArray &rows, const QString &order)
{
    return session.database().run(
        u"select b.* from jsonb_populate_recordset(null::%1, cast(:rows as jsonb)) b order by %2"_s.arg(table, order),
        { { u"rows"_s, asText(rows) } });
}

Rows billsOf(Session &session, const QString &day)
{
    QJsonArray bills;
    const QDir folder(billBackupFolder(day));
    for (const QString &name : folder.entryList({ u"*_mast.txt"_s }, QDir::Files))
        if (const auto head = LoadDataSetFromJsonFile(folder.filePath(name));
            head && !head->isEmpty() && head->has(u"sktid"))
            bills += rowAsJson(*head, 0);
    return readAs(session, u"tmp_pos_mast"_s, bills, u"b.ontime desc, b.djbh desc"_s);
}

Rows linesOf(Session &session, const QString &day, const QString &number)
{
    QJsonArray all;
    const QString name = u"%1/%2_%3_mxls.txt"_s.arg(billBackupFolder(day), QString(day).remove(u'-'), number);
    if (const auto lines = LoadDataSetFromJsonFile(name))
        for (int row = 0; row < lines->count(); ++row)
            all += rowAsJson(*lines, row);
    return readAs(session, u"tmp_pos_mxls"_s, all, u"b.plh"_s);
}

// Who has bought it, whatever the number of the card is now.
Rows memberOf(const Session &session, const Values &bill)
{
    return session.database().run(u"select CardID, CardCode, CardName, jifen, PhoneNumber from Base_Info_Card "
                                  "where CardID = :cardid and beactive = '是'"_s,
        { { u"cardid"_s, bill.value(u"cardid") } });
}

QString sumsAndMember(const Session &session, const Values &bill, const Dataset &lines)
{
    const Rows card = memberOf(session, bill);
    if (card.isEmpty())
        return sums(bill, lines);
    const Rows::Row member = card.first();
    return sums(bill, lines)
        + u"   会员卡号：%1   姓名：%2   积分：%3   手机：%4"_s.arg(member.text(u"CardCode"), member.text(u"CardName"),
            formatted(member.number(u"jifen")), member.text(u"PhoneNumber"));
}

// To the customer who is here; when nobody has shown a card, to who bought it then.
void sellAgain(BillScreen &screen, const Chosen &bill)
{
    BillHead &head = screen.head();
    const Values before = head.row().values();
    const Rows card = memberOf(screen.session(), bill.head);
    const bool takesCard = !head.buyer().isMember() && !card.isEmpty();
    Values customer = before; // the old one's prescription was filled then
    customer.set({ { u"xshy2"_s, bill.head.value(u"xshy2") }, { u"xshyid"_s, bill.head.value(u"xshyid") } });
    if (takesCard)
        customer.set(card.first().values());
    head.welcomeBack(customer);
    try {
        if (takesCard)
            screen.takeCard();
        screen.lines().addSellable(asBoughtAgain(screen.session(), bill.lines));
    } catch (const Refused &) {
        if (takesCard)
            screen.dropCard();
        head.welcomeBack(before);
        throw;
    }
}

ChooserKind pastBills(BillScreen &screen)
{
    Session &session = screen.session();
    const auto dayOf = [&session](const Values &known) {
        const QString day = known.value(u"day").toString().trimmed();
        return day.isEmpty() ? session.today() : day;
    };
    return { .name = u"TLs_ExtractHistoryBill"_s,
        .title = u"零售提取历史单据"_s,
        .heads = [=, &session](const Values &known) { return billsOf(session, dayOf(known)); },
        .lines = [=, &session](
                     const Values &known) { return linesOf(session, dayOf(known), known.value(u"djbh").toString()); },
        .headLayout = { KeptLayout::OwnColumns, u"history_mast"_s },
        .lineLayout = { KeptLayout::OwnColumns, u"pos_mxls_hj"_s },
        .headColumns = { { .field = u"djbh"_s, .title = u"单据编号"_s, .width = 170 },
            { .field = u"ontime"_s, .title = u"时间"_s, .width = 80 },
            { .field = u"sshje"_s, .title = u"实收金额"_s, .width = 90, .format = u"0.00"_s },
            { .field = u"CardCode"_s, .title = u"会员卡号"_s, .width = 120 },
            { .field = u"CardName"_s, .title = u"会员名称"_s, .width = 100 },
            { .field = u"shky"_s, .title = u"收款员"_s, .width = 90 } },
        .lineColumns = lineColumns,
        .fields = { { .name = u"day"_s, .caption = u"日期"_s, .kind = FieldSpec::Date, .width = 3 } },
        .initial = { { u"day"_s, session.today() } },
        .note = [&session](const Values &bill, const Dataset &lines) { return sumsAndMember(session, bill, lines); },
        .confirm = u"提取单据"_s,
        .cancel = u"取 消(&X)"_s,
        .take = [&screen](const Chosen &chosen) { sellAgain(screen, chosen); } };
}

// --- combinations ---

ChooserKind combinations(BillScreen &screen)
{
    Session &session = screen.session();
    return { .name = u"TLs_pos_zytiqu"_s,
        .title = u"提取常用药方"_s,
        .key = u"zycf_name"_s,
        .heads = rowsOf(session, uR"(
            select * from zycf_shpzb where zycf_name like '%' || :name || '%'
                and (:card = '' or CardName like '%' || :card || '%'
                     or cardid in (select CardID from Base_Info_Card where CardCode ilike :card || '%'
                                     or PhoneNumber like :card || '%' or zjm ilike '%' || :card || '%'))
            order by rq desc, ontime desc)"_s),
        .lines = rowsOf(session, u"select * from zycf_shpmx where zycf_name = :zycf_name order by plh"_s),
        .headLayout = { KeptLayout::OwnColumns, u"ls_pos_zytiqu_shang"_s },
        .lineLayout = { KeptLayout::OwnColumns, u"ls_pos_zytiqu_xia"_s },
        .headColumns = { { .field = u"zycf_name"_s, .title = u"商品组合名称"_s, .width = 220 },
            { .field = u"CardCode"_s, .title = u"会员卡号"_s, .width = 120 },
            { .field = u"CardName"_s, .title = u"会员名称"_s, .width = 100 },
            { .field = u"shky"_s, .title = u"收款员"_s, .width = 90 },
            { .field = u"rq"_s, .title = u"日期"_s, .width = 100 },
            { .field = u"ontime"_s, .title = u"时间"_s, .width = 80 } },
        .lineColumns = lineColumns,
        .fields = { { .name = u"name"_s, .caption = u"商品组合名称"_s, .width = 4 },
            { .name = u"card"_s, .caption = u"会员卡号、名称、电话"_s, .width = 4 } },
        .removal = { .caption = u"删除商品组合"_s,
            .question = u"确定要删除商品组合：%1 吗？"_s,
            .statements = { u"delete from zycf_shpmx where zycf_name = :zycf_name"_s,
                u"delete from zycf_shpzb where zycf_name = :zycf_name"_s },
            .done = u"商品组合删除成功"_s },
        .take = [&screen](const Chosen &chosen) {
            if (!ask(&screen, u"确定是/否提取商品组合：%1"_s.arg(chosen.head.value(u"zycf_name").toString().trimmed()),
                    { .yesIsDefault = true }))
                throw Refused();
            sellAtTodaysPrice(screen, chosen.lines);
        } };
}

} // namespace

void addBundle(BillScreen &screen)
{
    screen.log(u"捆绑促销"_s);
    Session &session = screen.session();
    chooseFor(screen,
        { .name = u"TLS_cxkubang_sele"_s,
            .title = u"捆绑促销"_s,
            .key = u"cxfabh"_s,
            .heads = rowsOf(session,
                u"select cxfabh, cxfamch, rq, fdbs from cuxfahz "
                "where youxj = %1 and promotion_state(cxfabh) = '进行中' order by cxfamch"_s.arg(Bundle)),
            .lines = rowsOf(session,
                u"select c.plh, g.spbh, g.spmch, g.shpchd, g.shpgg, c.cxshl, c.cxjg, g.lshj "
                "from cuxfamx c join spkfk g using (spid) where c.cxfabh = :cxfabh order by c.plh"_s),
            .headLayout = { KeptLayout::OwnColumns, u"KunBangCuxiao_hz"_s },
            .lineLayout = { KeptLayout::OwnColumns, u"KunBangCuxiao"_s, u"捆绑促销"_s },
            .headColumns = { { .field = u"cxfabh"_s, .title = u"方案编号"_s, .width = 110 },
                { .field = u"cxfamch"_s, .title = u"方案名称"_s, .width = 130 },
                { .field = u"rq"_s, .title = u"日期"_s, .width = 92 },
                { .field = u"fdbs"_s, .title = u"分店标识"_s, .width = 80 } },
            .lineColumns = { { .field = u"plh"_s, .title = u"序号"_s, .width = 50 },
                { .field = u"spbh"_s, .title = u"编号"_s, .width = 90 },
                { .field = u"spmch"_s, .title = u"名称"_s, .width = 180 },
                { .field = u"shpchd"_s, .title = u"产地"_s, .width = 90 },
                { .field = u"shpgg"_s, .title = u"规格"_s, .width = 110 },
                { .field = u"cxshl"_s, .title = u"促销数量"_s, .width = 80, .format = u"0.##"_s },
                { .field = u"cxjg"_s, .title = u"促销价格"_s, .width = 80, .format = u"0.00"_s },
                { .field = u"lshj"_s, .title = u"零售价"_s, .width = 80, .format = u"0.00##"_s } },
            .confirm = u"确  定(&Z)"_s,
            .cancel = u"取 消(&X)"_s,
            .none = u"没有正在进行的捆绑促销，请在“促销方案监控大厅”里查看"_s,
            .take = [&](const Chosen &chosen) {
                const QString bundle = chosen.head.value(u"cxfabh").toString();
                screen.lines().add(storedGoods(session, u"ls_kunbangcx"_s, bundle), { { u"cxfabh"_s, bundle } });
            } });
}

void fillPrescription(BillScreen &screen)
{
    screen.log(u"处方药录入"_s);
    chooseFor(
        screen, prescriptions(screen.session(), [&screen](const Values &prescription) { fill(screen, prescription); }));
}

Query unprescribed(const QString &serial)
{
    return { uR"(
        select goods_label(l.spid) as goods, (select p.djbh from GSP_ChuFang_hz p where p.djbh = m.chfdjbh) as number
        from tmp_pos_mxls l join tmp_pos_mast m using (lshh) join spkfk g using (spid)
        where l.lshh = :lshh and l.shl > 0 and g.isno_pchfxs = '是' and not is_prescribed(m.chfdjbh, l.spid,
            (select sum(t.shl) from tmp_pos_mxls t where (t.lshh, t.spid) = (l.lshh, l.spid))) order by l.plh limit 1)"_s,
        { { u"lshh"_s, serial } } };
}

void checkPrescribed(const Rows &missing)
{
    if (missing.isEmpty())
        return;
    if (const QString number = missing.first().text(u"number"); !number.isEmpty())
        throw Refused(
            u"处方单 %1 里没有这么多%2，请先修改划价单或处方单"_s.arg(number, missing.first().text(u"goods")));
}

// The clerk who has priced it was only warned.
static void requirePrescription(QWidget *at, Session &session, PayableBill &bill, const Rows &missing)
{
    Database &database = session.database();
    const auto checkGoods = [&](const Rows &missing) {
        checkPrescribed(missing);
        if (missing.isEmpty())
            return true;
        tell(at, onPrescription + missing.first().text(u"goods"));
        return false;
    };
    if (checkGoods(missing))
        return;
    const auto take = [&](const Values &prescription) {
        database.transaction([&] {
            database.call(
                u"take_prescription"_s, { { u"djbh"_s, prescription.value(u"djbh") }, { u"lshh"_s, bill.serial() } });
            database.run(u"update tmp_pos_mast set zhyysh = :doctor, yshname = :name where lshh = :lshh"_s,
                { { u"doctor"_s, prescription.value(u"zhyysh") }, { u"name"_s, prescription.value(u"yshname") },
                    { u"lshh"_s, bill.serial() } });
            const Query left = unprescribed(bill.serial());
            checkGoods(database.run(left.sql, left.values));
        });
    };
    if (!choose(at, session, prescriptions(session, take)))
        throw Refused();
    bill.head.reopen();
}

// A written prescription names who has checked it. What a doctor of the clinic prescribes is checked before it leaves.
static void requirePharmacist(QWidget *at, Session &session, PayableBill &bill)
{
    Database &database = session.database();
    if (bill.head.text(u"chfdjbh").isEmpty() || !bill.head.text(u"zhyysh").isEmpty()
        || database
               .run(uR"(
                   select from tmp_pos_mxls l join spkfk g using (spid)
                   where l.lshh = :lshh and l.shl > 0 and g.isno_pchfxs = '是'
                     and not exists (select from GSP_ChuFang_hz p where p.djbh = :chfdjbh) limit 1)"_s,
                   bill.head.values())
               .isEmpty())
        return;
    const auto [scheme, pharmacists] = lookUp(session, { .hook = u"YS"_s, .typed = u"%"_s });
    if (pharmacists.isEmpty())
        throw Refused(u"处方药要由执业药师审方。请先在“员工信息管理”里填写药师的执业药师证号"_s);
    const std::optional<Values> chosen = chooseForHead(at, session, scheme, pharmacists);
    if (!chosen)
        throw Refused();
    database.run(u"update tmp_pos_mast set zhyysh = :name where lshh = :lshh"_s,
        { { u"name"_s, chosen->value(u"zhyysh") }, { u"lshh"_s, bill.serial() } });
    bill.head.reopen();
}

void checkBeforePayment(QWidget *at, Session &session, const TillSettings &settings, PayableBill &bill)
{
    if (settings.blocksPrescription) { // the doctor may have corrected it since
        requirePrescription(at, session, bill, bill.answers.first());
        requirePharmacist(at, session, bill);
    }
    const auto said = [&bill] {
        QStringList said;
        for (const QString &column : { u"idcard"_s, u"idcardName"_s, u"lxrdh"_s, u"msfx_TraceCode"_s })
            said += bill.head.text(column);
        return said;
    };
    const QStringList before = said();
    if (bill.head.text(u"idcard").isEmpty()) // else the screen has just asked, or the clerk who has priced it
        requireBuyer(at, bill.head, bill.lines);
    remindOfTraceCodes(at, session, bill);
    if (said() != before)
        session.database().run(uR"(
            update tmp_pos_mast set (idcard, idcardName, lxrdh, msfx_TraceCode) = (:idcard, :idcardName, :lxrdh, :msfx_TraceCode)
            where lshh = :lshh)"_s,
            bill.head.values());
}

void addPastBill(BillScreen &screen)
{
    finishBackups(); // the last customer's, too
    screen.log(u"提取零售历史单据"_s);
    chooseFor(screen, pastBills(screen));
}

void addCombination(BillScreen &screen)
{
    screen.log(u"提取常用组合"_s);
    chooseFor(screen, combinations(screen));
}

void saveCombination(BillScreen &screen)
{
    screen.log(u"保存常用组合"_s);
    screen.store();
    if (screen.lines().rows().isEmpty())
        throw Refused(u"没有商品可以保存!"_s);
    Session &session = screen.session();
    Dialog dialog(&screen, u"保存常用药方"_s);
    auto *const form = new FieldForm({ { .name = u"CardCode"_s, .caption = u"会员卡号："_s },
                                         { .name = u"CardName"_s, .caption = u"会员名称："_s, .readOnly = true },
                                         { .name = u"CardID"_s, .width = 0 },
                                         { .name = u"zycf_name"_s, .caption = u"商品组合名称："_s, .width = 2 } },
        FieldForm::Dialog);
    dialog.content()->addWidget(form);
    FieldGroup &fields = form->fields();
    acceptScans(fields.field(u"CardCode")->widget());
    const auto findCard = [&](const QString &typed) {
        const auto [scheme, found] = lookUp(session, { .hook = u"HYK"_s, .typed = typed + u'%' });
        if (found.isEmpty())
            throw Refused(u"记录数为零"_s);
        const std::optional<Values> card
            = found.count() == 1 ? found.first().values() : chooseForHead(&dialog, session, scheme, found);
        if (card)
            fields.setValues(*card);
        return card.has_value();
    };
    fields.onLeave = [&](Field &field, bool changed) {
        if (!changed || field.name() != u"CardCode")
            return;
        fields.setValues({ { u"CardName"_s, QString() }, { u"CardID"_s, QString() } });
        if (!field.text().isEmpty() && !findCard(field.text()))
            throw Refused();
    };
    fields.onKey = [&](Field &field, const QKeyEvent &key) {
        const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        if (isEnter && field.name() == u"CardCode" && field.text().isEmpty())
            findCard({}); // any of all; with Esc it is nobody's
        return false;
    };
    dialog.addConfirm(u"确定(&Z)"_s, [&] {
        fields.collect();
        if (fields.text(u"zycf_name").isEmpty()) {
            fields.focus(*fields.field(u"zycf_name"));
            throw Refused(u"商品组合名称不能为空！"_s);
        }
        screen.head().row().set(u"hw", screen.settings().locationId);
        screen.head().store();
        session.database().call(u"save_combination"_s,
            { { u"lshh"_s, screen.head().serial() }, { u"zycf_name"_s, fields.text(u"zycf_name") },
                { u"CardID"_s, fields.text(u"CardID") } });
    });
    dialog.addCancel();
    dialog.keepTyped(fields);
    dialog.resize(520, dialog.sizeHint().height());
    fields.focusFirst();
    const QString gone = goodsNote(screen.lines().goodsLeaving());
    if (dialog.exec() != QDialog::Accepted)
        return;
    session.log(u"保存常用组合"_s, gone);
    screen.begin();
    screen.focusGoods();
}

void changeSlip(BillScreen &screen)
{
    screen.log(u"零售划价单修改"_s);
    Session &session = screen.session();
    chooseFor(screen,
        { .name = u"TLs_HuaJia_djtiqu"_s,
            .title = u"零售划价单提取"_s,
            .key = u"xiaoph"_s,
            .heads
            = rowsOf(session, u"select * from tmp_pos_mast_hj where is_zx = '否' order by right(xiaoph, 8) desc"_s),
            .lines = rowsOf(session, u"select * from tmp_pos_mxls_hj where xiaoph = :xiaoph order by plh"_s),
            .headLayout = { KeptLayout::OwnColumns, u"pos_mast_hj"_s },
            .lineLayout = { KeptLayout::OwnColumns, u"pos_mxls_hj"_s, u"零售划价单提取"_s },
            .headColumns = { { .field = u"xiaoph"_s, .title = u"小票号"_s, .width = 122 },
                { .field = u"xshy2"_s, .title = u"销售员"_s, .width = 84 },
                { .field = u"rq"_s, .title = u"日期"_s, .width = 92 },
                { .field = u"shky"_s, .title = u"收款员"_s, .width = 84 } },
            .lineColumns = lineColumns,
            .note = sums,
            .confirm = u"提取零售划价单"_s,
            .cancel = u"取 消(&X)"_s,
            .take = [&](const Chosen &chosen) {
                const QString number = chosen.head.value(u"xiaoph").toString().trimmed();
                const int open = screen.lines().totals().count;
                if (!ask(&screen,
                        u"确定要修改零售划价单 %1 吗？\n点“确定”，原单商品移到这里修改，小票号不变；点“取消”，什么都不改变。"_s
                                .arg(number)
                            + (open > 0 ? u"\n当前单据已录入的 %1 种商品也将被删除。"_s.arg(open) : QString()),
                        { .buttons = Question::OkCancel, .sign = Sign::Warning, .title = u"警告"_s }))
                    throw Refused();
                const QString gone = goodsNote(screen.lines().goodsLeaving());
                const Values shown = open > 0 ? Values() : screen.shownCard(); // else it goes with those goods
                Values bill = screen.head().inputs();
                bill.set(u"xiaoph"_s, number);
                screen.head().keepWhoSells();
                session.database().callDeclared(u"SBP_ls_huajia_djtiqu"_s, bill);
                if (open > 0)
                    session.log(u"取消整单交易"_s, gone);
                session.log(u"零售划价单修改"_s, number + u' ' + goodsNote(chosen.lines));
                screen.head().row().reopen();
                screen.welcomeBack(screen.withCard(shown, screen.head().row().values())); // the list's may be old
                screen.lines().welcomeBack();
            } });
}
