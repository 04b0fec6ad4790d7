#include "client/retail/bill/BillHead.h"

#include "client/definitions/Definition.h"
#include "client/retail/bill/Refusals.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

BillHead::BillHead(Session &session, const TillSettings &settings, const Definition &definition)
    : m_session(session)
    , m_settings(settings)
    , m_definition(definition)
    , m_row(session.database())
{
    for (const Rows::Row field : definition.heads())
        if (field.text(u"lx") == u"B"_s)
            m_fields += field.text(u"fieldname");
    m_row.setTarget(u"tmp_pos_mast"_s);
}

Rows BillHead::begin()
{
    const User &user = m_session.user(); // the first article will ask for the others
    const Rows own = m_session.database()
                         .recallTogether({ cashier(m_session), sellersNamed(user.name), teamNamed(user.team) })
                         .first();
    const bool sells = own.first().isYes(u"isno_xshy");
    m_usualSeller = sells ? own.first().text(u"ZhyName") : m_settings.defaultSeller;
    const QList<Rows> answers = open(
        u"SBP_ls_rq_LoginInitializeBill(djlx => :djlx, djbs => :djbs, ktid => :ktid, fdbs => :fdbs, mkbh => :mkbh)"_s);
    greet();
    if (!sells && m_settings.keepsChosenSeller)
        m_row.set(u"xshy2", m_session.ini().value(u"界面控制", u"零售收款增加商品后更新销售员", m_usualSeller));
    return answers.last();
}

QList<Rows> BillHead::next(const QList<Query> &questions)
{
    const Values sellers = whoSells();
    Values kept{ { u"bzname"_s, sellers.value(u"bzname") }, { u"shky"_s, m_row.text(u"shky") },
        { u"xshy2"_s, m_settings.keepsChosenSeller ? m_usualSeller : sellers.value(u"xshy2") },
        { u"xshyid"_s, m_settings.keepsChosenSeller ? QVariant(QString()) : sellers.value(u"xshyid") } };
    const QList<Rows> answers = open(u"SBP_ls_rq_InitializeNextBill(djlx => :djlx, djbs => :djbs, lshh => :lshh, "
                                     "ktid => :ktid, djbh => :djbh, fdbs => :fdbs, mkbh => :mkbh)"_s,
        QList<Query>{ { u"select xiaoph from tmp_pos_mast where lshh = :lshh"_s, { { u"lshh"_s, serial() } } } }
            + questions);
    kept.set(u"xiaoph"_s, answers.first().first().text(u"xiaoph"));
    greet();
    m_row.set(kept);
    m_buyer = {};
    m_sellerName.clear();
    m_team.clear();
    m_before = {};
    return answers.sliced(1);
}

bool BillHead::isOver() const
{
    const Values bill{ { u"lshh"_s, serial() } };
    const QList<Rows> answers = m_session.database().runTogether(
        { { u"select from tmp_pos_mast where lshh = :lshh for update"_s, bill }, // it may be just being paid
            { u"select where is_paid(:lshh) or exists (select from tmp_pos_mast_hj where lshh = :lshh)"_s, bill } });
    return answers.first().isEmpty() || !answers.last().isEmpty();
}

Query BillHead::cashier(const Session &session)
{
    return { u"select ZhyName, isno_xshy from S_Info_ZhiYuan where ZhyID = :id and beactive = '是'"_s,
        { { u"id"_s, session.user().id } } };
}

Query BillHead::sellersNamed(const QString &name)
{
    return { u"select ZhyID, ZhyName from S_Info_ZhiYuan "
             "where beactive = '是' and isno_xshy = '是' and ZhyName = :name order by ZhyID"_s,
        { { u"name"_s, name } } };
}

Query BillHead::teamNamed(const QString &name)
{
    return { u"select from Info_banzu where beactive = '是' and bzname = :name limit 1"_s, { { u"name"_s, name } } };
}

Rows BillHead::take(const QString &slip)
{
    const QList<Rows> answers
        = open(u"SBP_ls_huajia_jiesuan(lshh => :slip, ktid => :ktid, fdbs => :fdbs, ZhyID => :ZhyID)"_s, {},
            { { u"slip"_s, slip } });
    checkDoctor();
    return answers.last();
}

void BillHead::keepWhoSells()
{
    if (m_before.isEmpty())
        m_before = whoSells();
}

Values BillHead::whoSells() const
{
    Values sellers;
    for (const QString &column : { u"xshy2"_s, u"xshyid"_s, u"bzname"_s }) {
        const QString now = m_row.text(column);
        const bool isBrought = !m_before.isEmpty() && now == m_brought.value(column).toString();
        sellers.set(column, isBrought ? m_before.value(column) : now); // else the cashier has chosen another one
    }
    return sellers;
}

// The server says itself which one it has opened, so that nobody waits twice.
QList<Rows> BillHead::open(const QString &call, QList<Query> questions, const Values &more)
{
    Values values = inputs();
    values.set(more);
    questions += { u"select set_config('retail.opened', lshh_new, true) from "_s + call, values };
    questions += { u"select * from tmp_pos_mxls where lshh = current_setting('retail.opened') order by plh, RowID"_s };
    questions += { u"select * from tmp_pos_mast where lshh = current_setting('retail.opened')"_s };
    QList<Rows> answers = m_session.database().runTogether(questions);
    const Rows opened = answers.takeLast();
    m_row.open(
        Query{ u"select * from tmp_pos_mast where lshh = :lshh"_s, { { u"lshh"_s, opened.first().text(u"lshh") } } },
        opened);
    return answers;
}

Values BillHead::inputs() const
{
    Values bill = m_session.context();
    bill.set(
        { { u"djlx"_s, m_definition.type() }, { u"djbs"_s, m_definition.prefix() }, { u"ktid"_s, m_settings.tillId } });
    if (m_row.isOpen())
        bill.set({ { u"lshh"_s, serial() }, { u"djbh"_s, number() } });
    return bill;
}

void BillHead::greet()
{
    for (const Rows::Row field : m_definition.heads())
        if (const QString value = m_definition.initialValue(field); field.text(u"lx") == u"B"_s && !value.isEmpty())
            m_row.set({ { field.text(u"fieldname"), value } });
    const User &user = m_session.user();
    m_row.set({ { u"shky"_s, user.name }, { u"bzname"_s, user.team }, { u"huowname"_s, m_settings.location },
        { u"xshy2"_s, m_usualSeller }, { u"bm"_s, m_settings.department } });
}

// --- what the fields say ---

void BillHead::check()
{
    static constexpr std::pair<QStringView, void (BillHead::*)()> checks[]{ { u"xshy2", &BillHead::checkSeller },
        { u"bzname", &BillHead::checkTeam }, { u"cardcode", &BillHead::checkNewCard },
        { u"yshname", &BillHead::checkDoctor } };
    if (m_row.text(u"shky").isEmpty())
        throw FieldRefused(u"shky"_s, u"收款员不能为空"_s);
    for (const QString &field : std::as_const(m_fields))
        for (const auto &[name, check] : checks)
            if (name.compare(field, Qt::CaseInsensitive) == 0)
                (this->*check)();
}

void BillHead::checkSeller()
{
    const QString name = m_row.text(u"xshy2");
    if (name.isEmpty())
        throw FieldRefused(u"xshy2"_s, u"销售员不能为空\n请按 F2，输入编号或助记码后回车"_s);
    if (name == m_sellerName && m_row.text(u"xshyid") == m_sellerId)
        return;
    const Rows staff = m_session.database().recallTogether({ sellersNamed(name) }).first();
    if (staff.isEmpty())
        throw FieldRefused(u"xshy2"_s, u"销售员填写有误，是否有空格或名字不全！\n请按 F2，输入编号或助记码后回车"_s);
    QStringList ids;
    for (const Rows::Row each : staff)
        ids += each.text(u"ZhyID");
    m_sellerId = ids.first();
    for (const QString &wanted : { m_session.user().id, m_row.text(u"xshyid") })
        if (ids.contains(wanted)) // of several with one name who was chosen, or else the cashier herself
            m_sellerId = wanted;
    m_sellerName = staff.first().text(u"ZhyName");
    m_row.set(u"xshyid", m_sellerId);
}

void BillHead::checkTeam()
{
    const QString team = m_row.text(u"bzname");
    if (!m_settings.needsTeam)
        return;
    if (team.isEmpty())
        throw FieldRefused(u"bzname"_s, u"班组不能为空\n请按 F1 选择"_s);
    if (team == m_team)
        return;
    if (m_session.database().recallTogether({ teamNamed(team) }).first().isEmpty())
        throw FieldRefused(u"bzname"_s, u"班组填写有误，是否有空格或名字不全！\n请按 F1 选择"_s);
    m_team = team;
}

// One that was found is asked for again when the bill is paid, not with every article.
void BillHead::checkNewCard()
{
    if (!m_buyer.isMember() || m_row.text(u"CardCode") != m_card)
        checkCard();
}

void BillHead::checkCard()
{
    const bool isKnown = m_buyer.isMember() && m_row.text(u"CardCode") == m_card;
    takeCard(findCard(isKnown ? m_buyer.cardId : QString()));
}

bool BillHead::keepCard() { return keepCard(findCard(m_row.text(u"cardid"))); }

bool BillHead::keepCard(const Rows &cards)
{
    try {
        takeCard(cards);
        return true;
    } catch (const FieldRefused &) {
        m_row.set(u"CardCode", QString());
        forgetCard();
        return false;
    }
}

Rows BillHead::findCard(const QString &id) const
{
    const Query card = cardOf(id, m_row.text(u"CardCode"));
    return m_row.text(u"CardCode").isEmpty() ? Rows() : m_session.database().run(card.sql, card.values);
}

// By the number only what somebody has just typed: it may have changed since, and be another member's now.
Query BillHead::cardOf(const QString &id, const QString &code)
{
    return { u"select CardID, CardCode, CardName, coalesce(koul, 100) as koul, MemberLevel from Base_Info_Card "
             "where %1 and beactive = '是' and IsNo_blocked <> '是' limit 1"_s.arg(
                 id.isEmpty() ? u"CardCode = upper(:code)"_s : u"CardID = :id"_s),
        { { u"id"_s, id }, { u"code"_s, code } } };
}

void BillHead::takeCard(const Rows &cards)
{
    for (const QString &column : { u"CardCode"_s, u"CardName"_s })
        if (!cards.isEmpty() && cards.first().text(column).compare(m_row.text(column), Qt::CaseInsensitive) != 0)
            m_row.set(column, cards.first().text(column));
    m_card = m_row.text(u"CardCode");
    Buyer buyer{ .doctorRate = m_buyer.doctorRate };
    if (!m_card.isEmpty() && cards.isEmpty()) // what it has made cheaper stays so until the card is taken off the bill
        throw FieldRefused(u"cardcode"_s, u"会员卡号经检测是无效的，请重新确定会员卡号\n不用会员卡时请清空卡号"_s);
    if (!m_card.isEmpty()) {
        buyer.cardId = cards.first().text(u"CardID");
        buyer.rate = cards.first().number(u"koul");
        buyer.level = cards.first().text(u"MemberLevel");
    }
    m_buyer = buyer;
    m_row.set(u"koul", buyer.rate);
}

Values BillHead::card() const
{
    if (!m_buyer.isMember())
        return {};
    return { { u"CardCode"_s, m_card }, { u"CardName"_s, m_row.text(u"CardName") }, { u"cardid"_s, m_buyer.cardId },
        { u"jifen"_s, m_row.value(u"jifen") } };
}

void BillHead::forgetCard()
{
    m_row.set({ { u"CardName"_s, QString() }, { u"cardid"_s, QString() }, { u"jifen"_s, 0 }, { u"koul"_s, 100 } });
    m_buyer = Buyer{ .doctorRate = m_buyer.doctorRate };
}

void BillHead::forgetCustomer()
{
    m_row.set(whoSells());
    m_before = {};
    if (!oldSlip().isEmpty())
        m_row.set(u"xiaoph", m_settings.tillId + u"草"_s);
    for (const QString &column : { u"CardCode"_s, u"yshname"_s, u"zhyysh"_s, u"chfdjbh"_s, u"idcard"_s, u"idcardName"_s,
             u"lxrdh"_s, u"msfx_TraceCode"_s, u"xiaoph_old"_s })
        m_row.set(column, QString());
    m_row.set({ { u"copys"_s, 1 }, { u"lshh_hj"_s, QString() } });
    forgetCard();
    m_buyer = {};
}

bool BillHead::welcomeBack(const Values &head, QList<Query> first)
{
    const QString seller = head.value(u"xshy2").toString().trimmed(), number = head.value(u"chfdjbh").toString();
    first += { sellersNamed(seller), cardOf(head.value(u"cardid").toString(), head.value(u"CardCode").toString()),
        prescribedIn(number) };
    QList<Rows> answers = m_session.database().runTogether(first);
    hearPrescribed(number, answers.takeLast()); // before the cashier changes what a doctor has handed over
    const Rows card = answers.takeLast(), sellers = answers.takeLast();
    keepWhoSells();
    for (const QString &column :
        { u"CardCode"_s, u"CardName"_s, u"jifen"_s, u"yshname"_s, u"zhyysh"_s, u"chfdjbh"_s, u"copys"_s })
        if (head.contains(column))
            m_row.set(column, head.value(column));
    if (!sellers.isEmpty()) // else she doesn't sell any more
        m_row.set({ { u"xshy2"_s, seller }, { u"xshyid"_s, head.value(u"xshyid") } });
    m_brought = { { u"xshy2"_s, m_row.text(u"xshy2") }, { u"xshyid"_s, m_row.text(u"xshyid") },
        { u"bzname"_s, m_row.text(u"bzname") } };
    checkDoctor();
    const bool isValid = keepCard(card);
    store(); // other tills see whose prescription is here
    return isValid;
}

bool BillHead::isPrescribed(const QString &article, double quantity)
{
    const QString number = m_row.text(u"chfdjbh");
    if (number.isEmpty())
        return false;
    const auto isNamed
        = [&] { return m_prescribed.contains(QString()) || m_prescribed.value(article, -1) >= rounded(quantity); };
    if (m_prescription != number || !(isNamed() || m_isCase)) { // the doctor may have corrected it
        const Query goods = prescribedIn(number);
        hearPrescribed(number, m_session.database().run(goods.sql, goods.values));
    }
    return isNamed();
}

bool BillHead::blocksOthers() const
{
    return m_settings.blocksPrescription || (m_isCase && m_prescription == m_row.text(u"chfdjbh"));
}

Query BillHead::prescribedIn(const QString &number) const
{
    return { uR"(
        select spid, sum(shl) as shl, '否' as is_case from GSP_ChuFang_mx where djbh = :number group by spid
        union all select spid, sum(l.shl), '是' from tmp_pos_mxls l join spkfk g using (spid)
        where l.lshh = :lshh and :keeps = '是' and :number <> ''
            and not exists (select from GSP_ChuFang_hz where djbh = :number)
            and (g.isno_pchfxs is distinct from '是' or is_prescribed(:number, '', 0)) -- its case may still be written
        group by spid
        union all select '', 0, '否'
        where :keeps = '否' and not exists (select from GSP_ChuFang_hz where djbh = :number))"_s,
        { { u"number"_s, number }, { u"lshh"_s, serial() },
            { u"keeps"_s, m_settings.keepsToCase ? u"是"_s : u"否"_s } } };
}

void BillHead::hearPrescribed(const QString &number, const Rows &goods)
{
    m_prescription = number;
    m_isCase = goods.first().isYes(u"is_case");
    m_prescribed.clear();
    for (const Rows::Row each : goods)
        m_prescribed[each.text(u"spid")] = each.number(u"shl");
}

void BillHead::freePrescription()
{
    const Values prescription{ { u"number"_s, m_row.text(u"chfdjbh") }, { u"lshh"_s, serial() } };
    if (prescription.value(u"number").toString().isEmpty()
        || m_session.database()
               .run(uR"(
                   select from GSP_ChuFang_hz p where p.djbh = :number and not exists (
                       select from GSP_ChuFang_mx c join tmp_pos_mxls l using (spid) where c.djbh = p.djbh and l.lshh = :lshh))"_s,
                   prescription)
               .isEmpty())
        return;
    dropPrescription();
}

void BillHead::dropPrescription()
{
    for (const QString &column : { u"chfdjbh"_s, u"zhyysh"_s, u"yshname"_s })
        m_row.set(column, QString());
    checkDoctor();
    store(); // another till may take it
}

void BillHead::checkDoctor()
{
    m_buyer.doctorRate.reset();
    const QString name = m_row.text(u"yshname");
    if (name.isEmpty())
        return;
    const Rows doctors = m_session.database().run(
        u"select coalesce(koul, 100) as koul from Base_Info_YiShi where beactive = '是' and YshName = :name limit 1"_s,
        { { u"name"_s, name } });
    if (!doctors.isEmpty())
        m_buyer.doctorRate = doctors.first().number(u"koul");
}

// A prescription that none of its goods has followed can be taken again.
void BillHead::catchUp()
{
    try {
        m_row.settle();
    } catch (const RowChanged &) { // what was typed stays
        m_row.post();
    }
    m_row.reopen();
    freePrescription();
}

void BillHead::keep()
{
    checkNewCard();
    m_row.set({ { u"cardid"_s, m_buyer.cardId }, { u"rq"_s, m_session.today() } });
    m_row.settle();
}

void BillHead::store()
{
    const QString time = m_session.time();
    m_row.set({ { u"lgnname"_s, m_session.user().loginName }, { u"cardid"_s, m_buyer.cardId }, { u"ontime"_s, time },
        { u"onhour"_s, time.left(2) }, { u"bm"_s, m_settings.department }, { u"shkyid"_s, m_session.user().id },
        { u"guard_sn"_s, shift }, { u"jzid"_s, m_settings.account }, { u"rq"_s, m_session.today() } });
    m_row.post();
}
