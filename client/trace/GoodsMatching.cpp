/*
 * Ties the product part of a scanned trace code to one article of the shop. A scan runs lookUp(),
 * which fills m_drug; the second box runs find(), which fills m_goods; match() then asks its
 * questions and has storeMatch() write to the shop and, where it is remote, to the shared
 * database. The steps depend on that order: find() and match() refuse while m_drug is empty, and
 * forget() empties it when the code changes. m_given remembers which goods the user agreed to
 * unlink for the current code.
 */
#include "client/trace/GoodsMatching.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/shell/text/Pieces.h"
#include "client/trace/TracePlatform.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QLabel>
#include <QRegularExpression>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// Ends after the table name with a space, so that callers can append a join or a where. With
// "where false" it gives the columns and no rows.
const QString columns
    = u"select spid, sptm, spbh, spmch, suming, shengccj, shpgg, dw, shpchd, jixing, pizhwh, lshj, hshjj, "
      "msfx_IsNo_HintTraceCode, msfx_ProductCode, drug_ent_base_info_id from spkfk "_s;
// storeMatch() writes '' into goods that lose their drug. nullif turns an empty identity into
// null, which equals nothing; without it a drug with no identity would count as the same as all
// those unlinked goods.
const QString sameDrug = u"spid <> :spid and (msfx_ProductCode = :product "
                         "or drug_ent_base_info_id = nullif(:drug_ent_base_info_id, ''))"_s;
const KeptLayout keptColumns{ KeptLayout::Lists, u"TraceCode_spkfk"_s, u"追溯码资源码对应信息"_s };

const QString noCatalogue = u"获取阿里云资源码失败"_s, nothing = u"提示信息：无"_s;

// The names are keys of m_drug too: lookUp() copies the values by them and forget() clears by
// them.
const QList<FieldSpec> drugFields{
    { .name = u"physic_name"_s, .caption = u"药品名称:"_s, .width = 4, .readOnly = true },
    { .name = u"pkg_spec_crit"_s, .caption = u"规格:"_s, .width = 2, .readOnly = true },
    { .name = u"prepn_spec"_s, .caption = u"制剂规格:"_s, .width = 3, .readOnly = true },
    { .name = u"package_level"_s, .caption = u"码等级:"_s, .width = 3, .readOnly = true },
    { .name = u"ent_name"_s, .caption = u"生产厂商:"_s, .width = 4, .readOnly = true },
    { .name = u"prepn_type_desc"_s, .caption = u"剂型:"_s, .width = 2, .readOnly = true },
    { .name = u"approval_licence_no"_s, .caption = u"批准文号:"_s, .width = 3, .readOnly = true },
    { .name = u"drug_ent_base_info_id"_s, .caption = u"药品ID:"_s, .width = 3, .readOnly = true }
};

// Of 国药准字H98020001 what is written everywhere: H98020001.
QString approvalIn(const QString &text)
{
    // Takes the first run of one or two letters with six or more digits, in capitals. Without such
    // a run the result is empty, and checkApproval() then does not compare.
    static const QRegularExpression number(u"[A-Z]{1,2}\\d{6,}"_s);
    return number.match(text.toUpper()).captured();
}

} // namespace

GoodsMatching::GoodsMatching(Session &session, Member member)
    : m_session(session)
    , m_member(member)
    , m_shop(this, session, member == A ? NodeDatabase::Own : NodeDatabase::Shop)
    , m_shared(this, session, member == A ? NodeDatabase::Own : NodeDatabase::HeadOffice)
    , m_goods(session.database())
    , m_grid(new Grid)
    , m_hint(look::makeLabel(nothing, look::Text::Value))
    , m_done(new MemoField(u"Memo1"_s))
{
    // Every match may have to be written to the shared database, so the page does not open without
    // it.
    if (!m_shared.isConnected())
        throw Refused(u"连接到码上放心云平台失败"_s);
    // Indexed by member, so the rows must stand in the order of the values of Member.
    static const struct
    {
        QString name, title, match;
    } members[] = { { u"TGetProductCodeFrm"_s, u"获取追溯码资源码"_s, u"开始匹配信息(&Z)"_s },
        { u"TGetProductCodeAFrm"_s, u"获取追溯码资源码A"_s, u"匹配信息(&Z)"_s },
        { u"TGetProductCode_BFrm"_s, u"获取追溯码资源码B"_s, u"匹配信息(&Z)"_s } };
    setObjectName(members[member].name);
    setWindowTitle(members[member].title);
    // The argument says whether to ask about goods already matched as soon as the code is looked
    // up. Where it is false the question is only put off: m_given stays empty, and match() asks.
    setCommands({ { .caption = u"获取追溯码信息(&G)"_s, .work = [this] { lookUp(m_member == Full); } },
        { .caption = members[member].match, .work = [this] { match(); }, .isMain = true },
        { .caption = u"设置网格宽度"_s,
            .work = [this] { storeLayout(*m_grid, m_session, keptColumns); },
            .startsGroup = true },
        { .caption = u"退出(&Q)"_s, .work = [this] { leave(); } } });

    auto *const form
        = new FieldForm(QList<FieldSpec>{ { .name = u"code"_s, .caption = u"请扫商品追溯码:"_s, .width = 4 },
                            { .name = u"goods"_s,
                                .caption = member == Full ? u"请扫商品条码:"_s : u"请扫商品条码\\助记码查找:"_s,
                                .width = 8 } }
                + drugFields,
            FieldForm::Head);
    add(form);
    m_fields = &form->fields();
    for (const QStringView scanned : { u"code", u"goods" })
        acceptScans(m_fields->field(scanned)->widget());
    m_fields->field(u"code")->onEdited = [this] { forget(); }; // they belonged to another code
    m_fields->onKey = [this](const Field &field, const QKeyEvent &key) { return keyInBox(field, key); };

    // An open dataset without rows gives the grid its columns before the kept layout is applied.
    m_goods.open(columns + u"where false"_s);
    m_grid->setReadOnly(true);
    m_grid->setDataset(&m_goods);
    m_grid->setEmptyText(u"扫追溯码，再扫商品条码；没有条码的商品按名称、助记码或批准文号查找"_s);
    // A click is watched besides the row change, because clicking the row that is already current
    // changes no row and still is a choice.
    const auto choose = [this] { m_isChosen = true; };
    connect(&m_goods, &Dataset::currentRowChanged, this, choose);
    connect(m_grid->view(), &QAbstractItemView::clicked, this, choose);
    m_grid->onTaken = [this, choose] {
        choose();
        match();
    };
    applyLayout(*m_grid, session, keptColumns);

    m_done->setReadOnly(true);
    // Tab passes over the list of finished matches, while its text can still be clicked and
    // copied.
    m_done->setFocusPolicy(Qt::ClickFocus);
    m_done->setFixedHeight(3 * look::gridRow);
    auto *const said = new QHBoxLayout;
    said->setContentsMargins(look::windowEdge, look::labelGap, look::windowEdge, look::labelGap);
    said->addWidget(m_hint);
    said->addStretch();
    said->addWidget(look::makeLabel(simulationNote(u"VZ_DurUdurir"_s), look::Text::Note));
    auto *const work = new QWidget;
    auto *const rows = new QVBoxLayout(work);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addLayout(said);
    rows->addWidget(m_grid, 1);
    rows->addWidget(m_done);
    setContent(work);
    setFocusProxy(m_fields->field(u"code")->widget());
}

// Enter is reported as handled in whichever box it was pressed, though only code and goods act on
// it. Other keys go on as usual.
bool GoodsMatching::keyInBox(const Field &field, const QKeyEvent &key)
{
    const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    if (isEnter && field.name() == u"code")
        guarded(
            this, [this] { lookUp(m_member != A); }, field.widget());
    else if (isEnter && field.name() == u"goods")
        guarded(
            this, [this] { find(); }, field.widget());
    return isEnter;
}

// Clears the drug and its display together, so that the page does not show a drug that match()
// would refuse.
void GoodsMatching::forget()
{
    m_drug = {};
    for (const FieldSpec &field : drugFields)
        m_fields->setText(field.name, {});
}

// The common gate of lookUp(), find() and match(): returns a code of the right length or throws.
// On failure the box is emptied first, so the message is chosen from the copy in code.
QString GoodsMatching::scannedCode()
{
    const QString code = m_fields->text(u"code");
    if (code.size() == traceCodeLength)
        return code;
    m_fields->setText(u"code", {});
    forget();
    m_fields->focus(*m_fields->field(u"code"));
    throw Refused(code.isEmpty() ? u"追溯码不能为空！"_s : u"追溯码输入错误,请重新输入！"_s);
}

// All that belongs to the previous code goes before the platform is asked. If that request fails,
// m_drug stays empty and match() cannot store the old drug under the new code.
void GoodsMatching::lookUp(bool asks)
{
    const QString code = scannedCode();
    forget();
    hint(nothing, false);
    m_goods.open(columns + u"where false"_s); // those found for another code
    // Consent holds for one code only.
    m_given.clear();
    // Only the product part is known at this point. Goods that share just the drug's identity turn
    // up in match(), once m_drug is filled.
    if (asks && !takesFrom(matched({ { u"product"_s, productCode(code) } })))
        return;
    try {
        m_drug = drugOf(this, m_session, code);
    } catch (const Refused &refused) {
        throw withCompanyAdvice(refused, u"请在“码上放心追溯码设置”里更正"_s);
    }
    for (const FieldSpec &field : drugFields)
        m_fields->setText(field.name, m_drug.value(field.name).toString());
    m_fields->focus(*m_fields->field(u"goods"));
}

void GoodsMatching::find()
{
    // Called for its check alone; the code itself is not needed here.
    scannedCode();
    if (m_drug.isEmpty()) {
        m_fields->focus(*m_fields->field(u"code"));
        throw Refused(u"请先获取追溯码信息"_s);
    }
    // Barcode and number must be equal to the typed text, the other columns need only contain it,
    // and zjm ignores case. With strpos a typed % or _ is an ordinary character, which it would
    // not be with like. The join leaves out goods that are not in managed_goods.
    m_goods.open(m_shop.read(columns + uR"(
        join managed_goods using (spid)
        where beactive = '是' and (:typed in (sptm, spbh) or strpos(spmch, :typed) > 0
            or strpos(lower(zjm), lower(:typed)) > 0 or strpos(pizhwh, :typed) > 0 or strpos(suming, :typed) > 0)
        order by spbh)"_s,
        { { u"typed"_s, m_fields->text(u"goods") } }, u"加载数据失败"_s));
    if (m_goods.isEmpty()) {
        m_fields->setText(u"goods", {});
        throw Refused(u"此商品不存在,请重新扫码"_s);
    }
    // A single hit needs no choice, so scanning a trace code and then a barcode completes a match
    // without touching the grid.
    if (m_goods.count() == 1)
        return match();
    // Must follow open(): a row change while the goods load would set the flag through choose, and
    // the first row would pass for the user's choice.
    m_isChosen = false;
    hint(u"提示信息:请选择商品，按回车匹配"_s, false);
    m_grid->view()->setFocus();
}

// Every question comes before storeMatch(), so a refusal at any of them leaves the databases as
// they were. After storing, the boxes and the drug are cleared and the cursor returns to the code
// for the next scan.
void GoodsMatching::match()
{
    const QString code = scannedCode();
    if (m_drug.isEmpty()) {
        m_fields->focus(*m_fields->field(u"code"));
        throw Refused(u"请先获取追溯码信息"_s);
    }
    // One row stands for itself; of several, one must have been picked since the search.
    if (m_goods.isEmpty() || (m_goods.count() > 1 && !m_isChosen))
        throw Refused(u"商品内码不能为空，请重新选择品种"_s);
    refuseSimulated(u"VZ_DurUdurir"_s);
    const QString product = productCode(code);
    checkApproval();
    checkOtherCode(product);
    // Starts from the platform's answer because the statements in storeMatch() name their
    // parameters after its keys; what the shop adds is set on top.
    Values values = m_drug;
    values.set({ { u"spid"_s, m_goods.value(u"spid") }, { u"product"_s, product }, { u"id"_s, NewGuid() },
        { u"now"_s, m_session.now().toString(u"yyyy-MM-dd HH:mm:ss"_s) } });
    // Now the drug's identity is known too, so more goods may turn up than in lookUp(). If 001 was
    // agreed to there and 001 and 002 are found here, only 002 is asked about.
    if (!takesFrom(matched(values)))
        return;
    // Asked before storeMatch(), which could itself write the row that isShared() looks for. When
    // goods were unlinked for this code the shared entry is written anew even if it exists;
    // otherwise an existing one is left alone.
    const bool isTaken = m_given.isEmpty() && isShared(product);
    storeMatch(values, !isTaken);
    // Put together before m_goods is opened again and forget() empties the drug, as it reads from
    // both.
    const QString done = u"%1  %2 → %3 %4 %5"_s.arg(product, m_drug.value(u"physic_name").toString(),
        m_goods.text(u"spbh"), m_goods.text(u"spmch"), m_goods.text(u"shpgg"));
    m_session.log(windowTitle(), done);
    m_done->appendPlainText(done);
    // Reads the article back, so the grid shows what was stored.
    m_goods.open(m_shop.read(columns + u"where spid = :spid"_s, values, u"加载数据失败"_s));
    hint(isTaken ? u"提示信息:资源码已存在，不需要重复扫码！"_s : u"提示信息:资源码更新成功！"_s, isTaken);
    m_fields->setText(u"code", {});
    m_fields->setText(u"goods", {});
    forget();
    m_fields->focus(*m_fields->field(u"code"));
}

// Another strength stands right beside it in the list.
void GoodsMatching::checkApproval()
{
    const QString ofCode = m_drug.value(u"approval_licence_no").toString(), ofGoods = m_goods.text(u"pizhwh");
    // Asks only when both sides hold a recognisable number and these differ. 国药准字H98020001 and
    // H98020001 count as equal, and a side without a number raises no question.
    if (approvalIn(ofCode).isEmpty() || approvalIn(ofGoods).isEmpty() || approvalIn(ofCode) == approvalIn(ofGoods)
        || ask(this,
            u"追溯码的批准文号是 %1，%2 %3 的是 %4。确定是同一种药品吗？"_s.arg(
                ofCode, m_goods.text(u"spmch"), m_goods.text(u"shpgg"), ofGoods),
            { .sign = Sign::Warning }))
        return;
    m_fields->focus(*m_fields->field(u"goods"));
    // Carries no text: the user has just answered no and needs no further message.
    throw Refused();
}

void GoodsMatching::checkOtherCode(const QString &product)
{
    // Concerns the chosen article, whereas takesFrom() is about the others. An article without a
    // code, or with this same one, passes without a question.
    const QString before = m_goods.text(u"msfx_ProductCode");
    if (before.isEmpty() || before == product
        || ask(this,
            u"%1 %2 已经对应 %3 开头的追溯码，确定换成 %4 吗？"_s.arg(
                m_goods.text(u"spmch"), m_goods.text(u"shpgg"), before, product),
            { .sign = Sign::Warning }))
        return;
    m_fields->focus(*m_fields->field(u"goods"));
    throw Refused();
}

// The goods of this shop that a drug is matched with, by the beginning of its codes or by its identity.
QStringList GoodsMatching::matched(const Values &drug) const
{
    // The statement names both parameters, but lookUp() passes only the product. The empty
    // defaults fill that gap, and set() replaces them with whatever the caller has.
    Values known{ { u"spid"_s, QString() }, { u"drug_ent_base_info_id"_s, QString() } };
    known.set(drug);
    QStringList goods;
    for (const Rows rows
         = m_shop.read(u"select spbh, spmch from spkfk where beactive = '是' and "_s + sameDrug, known, noCatalogue);
         const Rows::Row row : rows)
        goods += row.text(u"spbh") + u' ' + row.text(u"spmch");
    // The texts serve as names in the question and also as the entries of m_given, so both calls
    // for one code must build them alike.
    return goods;
}

// Goods lose their drug only when she has read which. False: they keep it.
bool GoodsMatching::takesFrom(const QStringList &goods)
{
    // Goods agreed to earlier for this code are left out, and if none remain the answer is yes
    // without a question. On a no the code box is emptied and m_given stays unchanged.
    QStringList asked = goods;
    asked.removeIf([this](const QString &each) { return m_given.contains(each); });
    const QString names = asked.join(u"、"_s);
    if (!asked.isEmpty()
        && !ask(this, u"此商品已对码，确定重新对码吗？\n原来对应的 %1 将不再对应。"_s.arg(names),
            { .buttons = Question::OkCancel, .sign = Sign::Warning, .title = u"提示"_s })) {
        hint(u"提示信息:已对码！"_s + names, true);
        m_fields->setText(u"code", {});
        m_fields->focus(*m_fields->field(u"code"));
        return false;
    }
    m_given += asked;
    return true;
}

// Whether another shop of the chain has matched it.
bool GoodsMatching::isShared(const QString &product) const
{
    // A shared database that is not remote is not queried; the answer is then false and match()
    // treats the drug as new.
    return m_shared.isRemote()
        && !m_shared
                .read(u"select physic_name from msfx_Goods where msfx_ProductCode = :product"_s,
                    { { u"product"_s, product } }, noCatalogue)
                .isEmpty();
}

// A drug is one article: the one that it was matched with last.
void GoodsMatching::storeMatch(const Values &values, bool isNew) const
{
    // All of them are locked in one order, others may match just now.
    const NodeDatabase::Statement others{ uR"(
        update spkfk set msfx_ProductCode = '', drug_ent_base_info_id = '', msfx_IsNo_HintTraceCode = '否'
        from (select spid as goods from spkfk where spid = :spid or %1 order by spid for update) matched
        where spid = goods and spid <> :spid)"_s.arg(sameDrug),
        values };
    // Runs after the statement above, which also locks this article; updating it first would take
    // its lock out of the spid order. The %1 takes a further column: nothing for the shop,
    // LastModifyDateTime for the shared database.
    const QString goods = uR"(
        update spkfk set msfx_ProductCode = :product, pkg_spec_crit = :pkg_spec_crit, prepn_spec = :prepn_spec,
            physic_type_desc = :physic_type_desc, prepn_type_desc = :prepn_type_desc, package_level = :package_level,
            drug_ent_base_info_id = :drug_ent_base_info_id, msfx_IsNo_HintTraceCode = '是'%1
        where spid = :spid)"_s;
    // Receipts that are being entered know it at once.
    QList<NodeDatabase::Statement> shop{ others, { goods.arg(QString()), values },
        { u"update tmp_dj_JHG112 set drug_ent_base_info_id = :drug_ent_base_info_id where spid = :spid"_s, values } };
    // Deleting first makes this a replacement: an entry for the same product goes, and the new one
    // gets the fresh :id.
    const QList<NodeDatabase::Statement> drug{ { u"delete from msfx_Goods where msfx_ProductCode = :product"_s,
                                                   values },
        { uR"(
            insert into msfx_Goods (GoodsGUID, msfx_ProductCode, physic_name, approval_licence_no, pkg_spec_crit,
                prepn_type_desc, ent_name, drug_ent_base_info_id, prepn_spec, exprie, ref_ent_id, physic_type_desc, package_level)
            values (:id, :product, :physic_name, :approval_licence_no, :pkg_spec_crit, :prepn_type_desc, :ent_name,
                :drug_ent_base_info_id, :prepn_spec, :exprie, :ref_ent_id, :physic_type_desc, :package_level))"_s,
            values } };
    // Without a remote database the drug entry goes to the shop's connection, in the same run as
    // the goods.
    if (!m_shared.isRemote())
        return m_shop.run(shop + drug, u"执行更新语句失败User"_s);
    // The shop comes first. If its run throws, the shared database is not touched.
    m_shop.run(shop, u"执行更新语句失败User"_s);
    QList<NodeDatabase::Statement> shared{ others, { goods.arg(u", LastModifyDateTime = :now"_s), values } };
    // With isNew false only the links of the goods are updated there, and the drug entry that
    // another shop made stays.
    m_shared.run(isNew ? shared + drug : shared, u"执行更新语句失败Root"_s);
}

void GoodsMatching::hint(const QString &text, bool isWrong)
{
    // Text and look are set together, so an ordinary hint also takes away the look of an earlier
    // wrong one.
    m_hint->setText(text);
    look::setText(m_hint, isWrong ? look::Text::Wrong : look::Text::Value);
}
