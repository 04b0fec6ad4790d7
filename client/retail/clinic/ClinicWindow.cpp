#include "client/retail/clinic/ClinicWindow.h"

#include "client/basedata/MemberCards.h"
#include "client/basedata/RecordDialog.h"
#include "client/cards/MemberCard.h"
#include "client/definitions/LookUp.h"
#include "client/retail/screen/BillCommands.h"
#include "client/retail/screen/LookupDialogs.h"
#include "client/retail/slips/SlipStation.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/Modules.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"
#include "platform/widgets/Scans.h"

#include <QAbstractItemView>
#include <QCloseEvent>
#include <QKeyEvent>
#include <QPushButton>
#include <QScrollArea>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr int patientWidth = 336, leastPatientWidth = 280;

// The patient stands at the left, and nobody waits for change here.
BillScreenKind prescriptions()
{
    BillScreenKind kind = slipScreen(u"Ls_pos_huajia813"_s);
    kind.profile.prescribes = true;
    kind.keys = { u"act_ZhengDanZheKou"_s, u"act_DanPinDaZhe"_s, u"act_GuaZhang"_s, u"act_Delete_one_mxsp"_s };
    kind.hidden = { u"cardcode"_s, u"cardname"_s, u"jifen"_s, u"spbh"_s, u"pihao"_s, u"cxtype"_s };
    kind.results = {};
    return kind;
}

const QStringList yesOrNo{ u"是"_s, u"否"_s };

// Columns of the case, in the order in which a visit goes.
const QList<FieldSpec> caseFields{
    { .name = u"FaBingShiJian"_s, .caption = u"发病时间"_s, .kind = FieldSpec::Date, .width = 3 },
    { .name = u"IsNo_ChuZhen"_s, .caption = u"是否初诊"_s, .kind = FieldSpec::Choice, .width = 3, .values = yesOrNo },
    { .name = u"IsNo_ChuanRanBing"_s,
        .caption = u"是否传染病"_s,
        .kind = FieldSpec::Choice,
        .width = 3,
        .values = yesOrNo },
    { .name = u"XueXing"_s, .caption = u"血型"_s, .width = 3 },
    { .name = u"TiWen"_s, .caption = u"体温(℃)"_s, .width = 3 },
    { .name = u"XinLv"_s, .caption = u"心率(次/分)"_s, .width = 3 },
    { .name = u"HuXi"_s, .caption = u"呼吸(次/分)"_s, .width = 3 },
    { .name = u"XueYa"_s, .caption = u"血压(mmHg)"_s, .width = 3 },
    { .name = u"XueTang"_s, .caption = u"血糖(mmol/L)"_s, .width = 3 },
    { .name = u"LiaoXiao"_s,
        .caption = u"疗效"_s,
        .kind = FieldSpec::Choice,
        .width = 3,
        .values = { u"治愈"_s, u"有效"_s, u"无效"_s } },
    { .name = u"ShenHeRen"_s, .caption = u"审核人"_s, .width = 3 },
    { .name = u"ZhuSu"_s, .caption = u"主诉"_s, .kind = FieldSpec::Memo, .width = 6 },
    { .name = u"XianBingShi"_s, .caption = u"现病史"_s, .kind = FieldSpec::Memo, .width = 6 },
    { .name = u"JiWangShi"_s, .caption = u"既往史"_s, .kind = FieldSpec::Memo, .width = 6 },
    { .name = u"GeRenShi"_s, .caption = u"个人史"_s, .kind = FieldSpec::Memo, .width = 6 },
    { .name = u"TiGeJianCha"_s, .caption = u"体格检查"_s, .kind = FieldSpec::Memo, .width = 6 },
    { .name = u"ShiYanShiJianCha"_s, .caption = u"实验室检查"_s, .kind = FieldSpec::Memo, .width = 6 },
    { .name = u"LinChuangZhenDuan"_s, .caption = u"临床诊断"_s, .kind = FieldSpec::Memo, .width = 6 },
    { .name = u"ChuLiYiJian"_s, .caption = u"处理意见"_s, .kind = FieldSpec::Memo, .width = 6 },
    { .name = u"Remark"_s, .caption = u"备注"_s, .kind = FieldSpec::Memo, .width = 12 },
};

// Columns of the card.
const QList<FieldSpec> patientFields{
    { .name = u"chfdjbh"_s, .caption = u"处方号："_s, .width = 12, .readOnly = true },
    { .name = u"CardCode"_s, .caption = u"会员卡号："_s, .width = 12 },
    { .name = u"CardName"_s, .caption = u"姓名："_s, .width = 6, .readOnly = true },
    { .name = u"SexID"_s, .caption = u"性别："_s, .width = 6, .readOnly = true },
    { .name = u"age"_s, .caption = u"年龄："_s, .width = 6, .readOnly = true },
    { .name = u"marriage"_s, .caption = u"婚姻："_s, .width = 6, .readOnly = true },
    { .name = u"birthday"_s, .caption = u"出生日期："_s, .width = 12, .readOnly = true },
    { .name = u"profession"_s, .caption = u"职业："_s, .width = 12, .readOnly = true },
    { .name = u"PhoneNumber"_s, .caption = u"联系电话："_s, .width = 12, .readOnly = true },
    { .name = u"HomeAddress"_s, .caption = u"地址："_s, .width = 12, .readOnly = true },
    { .name = u"Remark"_s, .caption = u"备注："_s, .width = 12, .readOnly = true },
};

} // namespace

TFrmClinicDiagnose::TFrmClinicDiagnose(Session &session, const ModuleCall &)
    : m_session(session)
    , m_doctor(session.user().name)
    , m_history(session.database())
    , m_patient(new FieldForm(patientFields, FieldForm::Head))
    , m_case(new FieldForm(caseFields, FieldForm::Head))
{
    BillScreenKind kind = prescriptions();
    kind.finish = [this](BillScreen &bill) {
        patient().collect(); // her card may still be being typed
        const Dataset &head = bill.head().row();
        if (head.text(u"chfdjbh").isEmpty() // a prescription was taken off again, or the bill is somebody else's
            && head.text(u"CardCode") == m_card.value(u"CardCode").toString())
            writeHead();
        bill.store();
        const std::optional<QStringList> results = handOverSlip(bill, missingCase());
        m_mayHaveLeft = results.has_value();
        return results;
    };
    kind.onFirstGoods = [this] { askWhoseGoods(); };
    for (BillCommand &command : kind.commands) // the card stands at the left
        if (command.name == u"Action_hyk" || command.name == u"act_Chang_hyk")
            command.work = [this](BillScreen &) { patient().focus(*patient().field(u"CardCode")); };
        else if (command.name == u"Action_hykkslr")
            command.work = [this](BillScreen &) { enterCard(true); };
        else if (command.name == u"act_GuaZhang" || command.name == u"tbtm_tiqu_huajia") // bring back what has waited
            command.work = [this, work = command.work](BillScreen &bill) {
                bill.store();
                const bool isHers = !bill.head().row().text(u"CardCode").isEmpty();
                const std::function<void()> keepCase = isHers ? missingCase() : [] {};
                work(bill);
                if (bill.lines().totals().count == 0) // put aside, and a till may take it up
                    keepCase();
                if (bill.head().row().text(u"CardCode") != m_card.value(u"CardCode").toString()
                    && prescribesForAnother())
                    warnOfAnother();
            };
    kind.onNext = [this](BillScreen &) {
        if (m_billed == patient().text(u"chfdjbh")) {
            m_owner = m_card.value(u"CardCode").toString();
            m_hasLeft = true;
        }
        writeHead(); // one case may take several
    };
    kind.close = [this] { close(); };
    m_prescription = new BillScreen(session, kind);
    setProperty("fillsWindow", true);
    m_pages = new QTabWidget;
    m_pages->addTab(m_prescription, u"门诊处方"_s);
    m_pages->addTab(makeCase(), u"门诊病例"_s);
    auto *const columns = new QHBoxLayout(this);
    columns->setContentsMargins({});
    columns->setSpacing(0);
    columns->addWidget(makePatient());
    columns->addWidget(look::makeLine(Qt::Vertical));
    columns->addWidget(m_pages, 1);
    beginCase();
    m_case->fields().setValues({ { u"IsNo_ChuZhen"_s, u"是"_s }, { u"IsNo_ChuanRanBing"_s, u"否"_s } });
    writeHead();
}

// --- its parts ---

QWidget *TFrmClinicDiagnose::makePatient()
{
    m_side = new QWidget;
    auto *const rows = new QVBoxLayout(m_side);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_patient);
    acceptScans(
        patient().field(u"CardCode")->widget(), [this](const QString &code) { // an article goes to the prescription
            return !m_prescription->isVisible() || !m_prescription->isArticle(code);
        });
    patient().onKey = [this](Field &field, QKeyEvent &key) {
        if (field.isReadOnly() && m_pages->currentWidget() == m_prescription && m_prescription->typeGoods(key))
            return true;
        if (field.name() != u"CardCode")
            return false;
        const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter,
                   isEmpty = static_cast<QLineEdit *>(field.widget())->text().isEmpty(); // a blank finds all cards
        if (key.key() == Qt::Key_Tab || (isEnter && isEmpty)) { // also for who has none
            patient().collect();
            goOn();
            return true;
        }
        if (!isEnter)
            return false;
        if (const QString code = field.text(); m_prescription->isArticle(code)) {
            showPatient(); // as before
            m_pages->setCurrentWidget(m_prescription);
            m_prescription->takeScan(code);
        } else if (findPatient()) {
            goOn();
        }
        return true;
    };
    patient().onEnter = [](Field &field) {
        if (!field.isModified()) // what comes next replaces it
            static_cast<QLineEdit *>(field.widget())->selectAll();
    };
    patient().onLeave = [this](Field &field, bool isChanged) {
        if (isChanged)
            field.text().isEmpty() ? takePatient({}) : findPatient();
        else if (!field.isModified())
            showPatient(); // goods may have been scanned over a card that nobody has
    };
    setFocusProxy(patient().field(u"CardCode")->widget());

    auto *const cards = new QHBoxLayout;
    cards->setContentsMargins(look::dialogEdge, 0, look::dialogEdge, look::windowEdge);
    cards->setSpacing(look::buttonGap);
    cards->addStretch();
    for (const bool isNew : { true, false }) {
        auto *const button = new QPushButton(isNew ? u"建卡"_s : u"修改卡"_s);
        button->setProperty("leavesAll", isNew); // what was typed may be nobody's yet
        connect(button, &QPushButton::clicked, this, [=, this] { commanded(this, [=, this] { enterCard(isNew); }); });
        cards->addWidget(button);
    }
    rows->addLayout(cards);
    for (QPushButton *const button : m_side->findChildren<QPushButton *>()) // where the next scan would press it
        setTabOrder(button, patient().field(u"CardCode")->widget());
    rows->addWidget(makeHistory(), 1);
    return m_side;
}

QWidget *TFrmClinicDiagnose::makeHistory()
{
    m_cases = new Grid;
    m_cases->setObjectName(u"cases"_s);
    m_cases->setReadOnly(true);
    m_cases->setFooter(false);
    m_cases->setMinimumHeight(look::titleRow + 2 * look::gridRow);
    m_cases->setEmptyText(u"病人病例历史"_s);
    m_cases->setDataset(&m_history);
    readHistory();
    applyLayout(
        *m_cases, m_session, { KeptLayout::Lists, u"Clinic_PatientcaseHistory_Master"_s, u"门诊病人历史病例"_s });
    m_cases->onTaken = [this] { copyCase(); };
    connect(m_cases->view(), &QAbstractItemView::clicked, this, [this] { guarded(this, [this] { copyCase(); }); });
    return m_cases;
}

QWidget *TFrmClinicDiagnose::makeCase()
{
    auto *const page = new Page;
    page->setCommands(
        { { .caption = u"新开单据"_s, .work = [this] { startAnew(); }, .shortcut = QKeySequence(Qt::CTRL | Qt::Key_N) },
            { .caption = u"保存病例"_s,
                .work = [this] { saveCase(); },
                .shortcut = QKeySequence(Qt::CTRL | Qt::Key_S),
                .isMain = true },
            { .caption = u"打印病例"_s,
                .work = [this] { printCase(false); },
                .shortcut = QKeySequence(Qt::CTRL | Qt::Key_P),
                .startsGroup = true },
            { .caption = u"打印设计"_s, .work = [this] { printCase(true); } },
            { .caption = u"退出(&Q)"_s, .work = [this] { close(); }, .startsGroup = true } });
    auto *const texts = new QScrollArea; // where letters are large they need more than the prescription
    texts->setFrameShape(QFrame::NoFrame);
    texts->setFocusPolicy(Qt::NoFocus);
    texts->setWidgetResizable(true);
    texts->setWidget(m_case);
    page->setContent(texts);
    return page;
}

// --- the patient ---

// False when the doctor has chosen nobody: then it stays the patient before, and she is told who that is.
bool TFrmClinicDiagnose::findPatient()
{
    const Field &code = *patient().field(u"CardCode");
    CardSearch search{ u"Card_jifen_Manage"_s, u"会员卡积分管理"_s };
    if (!m_card.isEmpty())
        search.none
            += u"\n没有找到“%1”，处方仍开给 %2（%3）。\n要开给没有会员卡的病人，请清空会员卡号。"_s.arg(code.text(),
                m_card.value(u"CardName").toString().trimmed(), m_card.value(u"CardCode").toString().trimmed());
    static_cast<QLineEdit *>(code.widget())->selectAll(); // when there is none, what comes next replaces it
    const Values card = chooseCard(this, m_session, code.text(), search);
    if (!card.isEmpty())
        return takePatient(card);
    showPatient();
    return false;
}

void TFrmClinicDiagnose::goOn()
{
    if (m_pages->currentWidget() == m_prescription)
        m_prescription->focusGoods();
    else
        m_case->fields().focusFirst();
}

// False when what was written for the patient before is to be saved first.
bool TFrmClinicDiagnose::takePatient(const Values &card)
{
    m_prescription->catchUp(); // the patient before may have left
    const QString code = card.value(u"CardCode").toString(), before = m_card.value(u"CardCode").toString();
    const Dataset &head = m_prescription->head().row();
    const bool isNamed = before.isEmpty() && !m_prescription->lines().rows().isEmpty()
        && head.text(u"chfdjbh") == patient().text(u"chfdjbh"); // the goods were for nobody yet
    const bool isOfAnother = m_case->fields().hasChanges()
        ? !before.isEmpty() && before != code // written without a patient, it is hers
        : m_owner.value_or(code) != code && (m_hasLeft || !isNamed);
    if (isOfAnother && !beginCase()) {
        showPatient();
        return false;
    }
    if (!m_owner && m_case->fields().text(u"FaBingShiJian") == std::exchange(m_day, m_session.today()))
        m_case->fields().setText(u"FaBingShiJian", m_day); // the window has been open overnight
    m_card = card;
    m_mayHaveLeft = false;
    showPatient();
    readHistory();
    m_prescription->lines().dropUnfinished();
    if (!isNamed && prescribesForAnother()) {
        if (code.isEmpty() || head.text(u"CardCode") != code)
            warnOfAnother();
        return true;
    }
    const Values counting = m_prescription->head().card();
    const bool isSame = !code.isEmpty() && counting.value(u"CardCode").toString() == code;
    if (!isSame)
        m_prescription->dropCard(card.isEmpty() ? BillScreen::Next::NoCard : BillScreen::Next::Card);
    writeHead();
    if (!card.isEmpty())
        m_prescription->takeCard(isSame ? counting : Values());
    return true;
}

// She has got her slip, and her doctor may still be writing the case. What is scanned next may be somebody else's.
void TFrmClinicDiagnose::askWhoseGoods()
{
    if (!std::exchange(m_mayHaveLeft, false) || m_card.isEmpty()
        || ask(this,
            u"%1 的处方已经交到收款台。\n现在录入的商品还是开给这位病人吗？"_s.arg(
                m_card.value(u"CardName").toString().trimmed()),
            { .yesIsDefault = true }))
        return;
    if (!beginCase())
        throw Refused();
    takePatient({});
}

void TFrmClinicDiagnose::showPatient()
{
    for (const FieldSpec &field : patientFields)
        if (field.name != u"chfdjbh")
            patient().setText(field.name, m_card.value(field.name).toString().trimmed());
    const QDate born = QDate::fromString(patient().text(u"birthday"), Qt::ISODate),
                today = QDate::fromString(m_session.today(), Qt::ISODate);
    if (!born.isValid() || born > today)
        return;
    const int years = today.year() - born.year();
    patient().setText(u"age", QString::number(born.addYears(years) > today ? years - 1 : years));
}

// The patient before has left, and her goods aren't handed over yet.
bool TFrmClinicDiagnose::prescribesForAnother()
{
    const Dataset &head = m_prescription->head().row();
    if (m_prescription->lines().rows().isEmpty() || head.text(u"chfdjbh") == patient().text(u"chfdjbh"))
        return false;
    const QString card = head.text(u"CardCode");
    return !fillsPrescription() || (!card.isEmpty() && card != m_card.value(u"CardCode").toString());
}

void TFrmClinicDiagnose::warnOfAnother()
{
    m_prescription->warnSoon(
        u"处方里是另一位顾客%1的商品，再扫描的也算在这一位名下。\n请先收款或挂账，再给左边的病人开方。"_s.arg(
            m_prescription->head().row().text(u"CardName")));
}

// A written one, whose number stands where that of the case would.
bool TFrmClinicDiagnose::fillsPrescription()
{
    const QString number = m_prescription->head().row().text(u"chfdjbh");
    return !number.isEmpty()
        && !m_session.database()
                .run(u"select from GSP_ChuFang_hz where djbh = :number"_s, { { u"number"_s, number } })
                .isEmpty();
}

void TFrmClinicDiagnose::writeHead()
{
    Dataset &head = m_prescription->head().row();
    if (!fillsPrescription())
        head.set(u"chfdjbh", m_billed = patient().text(u"chfdjbh"));
    head.set({ { u"CardCode"_s, m_card.value(u"CardCode").toString() },
        { u"CardName"_s, m_card.value(u"CardName").toString() }, { u"jifen"_s, m_card.value(u"jifen").toDouble() } });
}

void TFrmClinicDiagnose::enterCard(bool isNew)
{
    MasterListKind kind = memberCards(m_session);
    kind.needed = { { u"PhoneNumber"_s, u"联系电话不能为空"_s } };
    MasterTable cards(m_session, kind);
    RecordEntry entry;
    if (isNew) {
        entry.to = cards.classOf(u"6"_s);
    } else {
        patient().collect();
        if (m_card.isEmpty())
            throw Refused(u"会员卡号不允许为空，请先建卡再开处方！"_s);
        entry.id = m_card.value(u"CardID").toString();
    }
    const QString id = enterRecord(this, m_session, cards, entry);
    if (id.isEmpty())
        return;
    const Rows card
        = m_session.database().run(u"select * from Base_Info_Card where CardID = :id"_s, { { u"id"_s, id } });
    if (takePatient(card.first().values()))
        goOn();
}

void TFrmClinicDiagnose::readHistory()
{
    m_history.open(
        u"select * from Clinic_PatientcaseHistory_Master where CardID = :card and CardID <> '' order by chfdjbh"_s,
        { { u"card"_s, m_card.value(u"CardID").toString() } });
}

// --- the case ---

// With a number of its own. False when what was written is to be saved first.
bool TFrmClinicDiagnose::beginCase()
{
    if (!mayLoseCase())
        return false;
    patient().setText(u"chfdjbh", nextNumber(m_session, u"CHF"_s));
    m_owner.reset();
    m_hasLeft = false;
    for (Field *const field : m_case->fields().fields())
        field->setText({});
    m_day = m_session.today();
    m_case->fields().setValues(
        { { u"FaBingShiJian"_s, m_day }, { u"LiaoXiao"_s, u"治愈"_s }, { u"ShenHeRen"_s, m_doctor } });
    return true;
}

void TFrmClinicDiagnose::startAnew()
{
    if (!beginCase())
        return;
    takePatient({});
    patient().focus(*patient().field(u"CardCode"));
}

void TFrmClinicDiagnose::copyCase()
{
    if (m_history.isEmpty() || !mayLoseCase())
        return;
    m_case->fields().setValues(m_history.values());
    m_pages->setCurrentIndex(1);
}

void TFrmClinicDiagnose::saveCase()
{
    patient().collect();
    tell(this, storeCase().first().text(u"strresult"), Sign::Info);
}

Rows TFrmClinicDiagnose::storeCase()
{
    m_case->fields().collect();
    Values written = m_session.context();
    written.set(m_case->fields().values());
    written.set({ { u"chfdjbh"_s, patient().text(u"chfdjbh") }, { u"CardCode"_s, patient().text(u"CardCode") },
        { u"CardID"_s, m_card.value(u"CardID").toString() } });
    const Rows answer = m_session.database().callDeclared(u"SPClinic_CasesSave"_s, written);
    m_case->fields().setStored();
    m_owner = patient().text(u"CardCode");
    m_history.refresh();
    return answer;
}

// Drugs on prescription leave with a case that names patient and doctor. Asks for what is missing, and answers how to
// keep the case.
std::function<void()> TFrmClinicDiagnose::missingCase()
{
    const Query drugs = unprescribed(m_prescription->head().serial());
    const Rows missing = m_session.database().run(drugs.sql, drugs.values);
    if (missing.isEmpty() || !missing.first().text(u"number").isEmpty()) // the cashier compares a written one
        return [] {};
    requirePatient(missing.first().text(u"goods"));
    Dataset &head = m_prescription->head().row();
    if (head.text(u"CardCode") == m_card.value(u"CardCode").toString()) {
        m_case->fields().collect();
        m_case->fields().setValues(prescriber(m_case->fields().values()));
        writeHead();
        m_prescription->store();
        return [this] { storeCase(); };
    }
    if (head.text(u"chfdjbh").isEmpty()) { // from the counter
        head.set(u"chfdjbh", nextNumber(m_session, u"CHF"_s));
        m_prescription->store();
    }
    const Rows kept
        = m_session.database().run(u"select * from Clinic_PatientcaseHistory_Master where chfdjbh = :number"_s,
            { { u"number"_s, head.text(u"chfdjbh") } });
    Values written = m_session.context();
    written.set(prescriber(kept.isEmpty() ? Values{ { u"ShenHeRen"_s, m_doctor } } : kept.first().values()));
    written.set({ { u"number"_s, head.text(u"chfdjbh") }, { u"card"_s, head.text(u"CardCode") },
        { u"id"_s, m_prescription->head().buyer().cardId }, { u"user"_s, m_session.user().name },
        { u"day"_s, m_session.today() } });
    return [this, written] { // her goods have waited, and somebody else stands at the left
        m_session.database().run(uR"(
            insert into Clinic_PatientcaseHistory_Master (
                chfdjbh, CardCode, CardID, ShenHeRen, LinChuangZhenDuan, FaBingShiJian, username, fdbs)
            values (:number, :card, :id, :ShenHeRen, :LinChuangZhenDuan, :day, :user, :fdbs)
            on conflict (chfdjbh) do update set (CardCode, CardID, ShenHeRen, LinChuangZhenDuan)
                = (excluded.CardCode, excluded.CardID, excluded.ShenHeRen, excluded.LinChuangZhenDuan))"_s,
            written);
    };
}

// Who prescribes, and for what. Asks for what the case doesn't say.
Values TFrmClinicDiagnose::prescriber(const Values &written)
{
    const auto [scheme, doctors] = lookUp(m_session, { .hook = u"YSH"_s, .typed = u"%"_s });
    if (doctors.isEmpty())
        throw Refused(u"处方药必须由医师开方。请先在“开方医师管理”里登记本店的医师"_s);
    QStringList names;
    for (const Rows::Row doctor : doctors)
        names += doctor.text(u"yshname");
    m_doctor = written.value(u"ShenHeRen").toString();
    if (!names.contains(m_doctor)) {
        const std::optional<Values> chosen = chooseForHead(this, m_session, scheme, doctors);
        if (!chosen)
            throw Refused();
        m_doctor = chosen->value(u"yshname").toString();
    }
    QString diagnosis = written.value(u"LinChuangZhenDuan").toString().trimmed();
    if (diagnosis.isEmpty())
        diagnosis = askText(this, u"临床诊断"_s, u"处方药要有临床诊断："_s, {}, [](const QString &typed) {
            if (typed.trimmed().isEmpty())
                throw Refused(u"请填写临床诊断"_s);
        }).value_or(QString());
    if (diagnosis.isEmpty())
        throw Refused();
    return { { u"ShenHeRen"_s, m_doctor }, { u"LinChuangZhenDuan"_s, diagnosis } };
}

void TFrmClinicDiagnose::requirePatient(const QString &goods)
{
    if (!m_prescription->head().row().text(u"CardCode").isEmpty())
        return;
    if (m_card.isEmpty()) {
        patient().focus(*patient().field(u"CardCode"));
        throw Refused(u"会员卡号不允许为空，请先建卡再开处方！\n处方药要有病人："_s + goods);
    }
    if (!ask(this,
            u"处方里有处方药，还没有病人：%1\n要开给左边的 %2（%3）吗？"_s.arg(
                goods, m_card.value(u"CardName").toString().trimmed(), m_card.value(u"CardCode").toString().trimmed())))
        throw Refused();
    writeHead();
    m_prescription->takeCard();
}

bool TFrmClinicDiagnose::mayLoseCase()
{
    return !m_case->fields().hasChanges()
        || ask(this, u"当前病例填写的内容还没有保存，确定要放弃吗？"_s, { .sign = Sign::Warning });
}

void TFrmClinicDiagnose::printCase(bool designs)
{
    patient().collect();
    m_case->fields().collect();
    const QString category = u" 单据变量"_s;
    Report report(m_session, ReportCode{ u"815"_s, u"基础信息"_s });
    report.data.setVariable(category, u"rq#日期"_s, m_session.today());
    for (const auto &[name, caption] : { std::pair(u"CardName"_s, u"会员名称"_s), { u"CardCode"_s, u"会员卡号"_s },
             { u"PhoneNumber"_s, u"联系方法"_s }, { u"chfdjbh"_s, u"处方号"_s }, { u"SexID"_s, u"性别"_s },
             { u"age"_s, u"年龄"_s } })
        report.data.setVariable(category, name + u'#' + caption, patient().text(name));
    for (const Field *const field : m_case->fields().fields())
        report.data.setVariable(category, field->name() + u'#' + field->caption().section(u'(', 0, 0), field->text());
    report.data.setRows(u"case"_s,
        RowSource::of(
            m_session.database().run(u"select * from Clinic_PatientcaseHistory_Master where chfdjbh = :number"_s,
                { { u"number"_s, patient().text(u"chfdjbh") } })),
        u"门诊病人历史病例"_s);
    designs ? report.design(this) : void(report.preview(this));
}

void TFrmClinicDiagnose::resizeEvent(QResizeEvent *event)
{
    m_side->setFixedWidth(std::clamp(width() / 4, leastPatientWidth, patientWidth));
    QWidget::resizeEvent(event);
}

void TFrmClinicDiagnose::closeEvent(QCloseEvent *event)
{
    event->setAccepted(guarded(this, [this] {
        m_prescription->refuseGoods();
        if (!mayLoseCase())
            throw Refused();
        m_prescription->putAway();
    }));
}
