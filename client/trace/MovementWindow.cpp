/*
 * Gives the two windows in which packs are scanned that came or went without a document. Scanned
 * codes gather in one comma-separated text, and the drug behind the last one is fetched in the
 * background just for show. The main command turns text and chosen kind into a Movement and hands
 * it to reportMovement. As long as that Movement has a number, its answer is outstanding: scanning
 * is refused, the kind is locked, and the next report repeats the old one unchanged. An open
 * report is also picked up when a window is opened.
 */
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/trace/Movement.h"
#include "client/trace/TracePlatform.h"
#include "client/trace/Windows.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"
#include "platform/widgets/Scans.h"

#include <QCloseEvent>
#include <QLabel>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// In what the two windows differ.
struct Way
{
    QString name, title;
    // Goes into the captions and is stored with each report. An unanswered report is found again
    // by this text, so a changed value would leave earlier ones unfound.
    QString way;
    QList<std::pair<QString, QString>> kinds; // with the platform's numbers for them
};

// What is shown of the drug behind the last code.
const QList<FieldSpec> drugFields{
    { .name = u"physic_name"_s, .caption = u"药品名称:"_s, .width = 4, .readOnly = true },
    { .name = u"pkg_spec_crit"_s, .caption = u"规格:"_s, .width = 2, .readOnly = true },
    { .name = u"prepn_spec"_s, .caption = u"制剂规格:"_s, .width = 3, .readOnly = true },
    { .name = u"prepn_type_desc"_s, .caption = u"剂型:"_s, .width = 3, .readOnly = true },
    { .name = u"ent_name"_s, .caption = u"生产厂商:"_s, .width = 4, .readOnly = true },
    { .name = u"approval_licence_no"_s, .caption = u"批准文号:"_s, .width = 3, .readOnly = true },
    { .name = u"drug_ent_base_info_id"_s, .caption = u"药品ID:"_s, .width = 3, .readOnly = true },
    { .name = u"batch_no"_s, .caption = u"批号:"_s, .width = 4, .readOnly = true },
    { .name = u"expire_date"_s, .caption = u"有效期:"_s, .width = 3, .readOnly = true }
};

class MovementWindow : public Page
{
public:
    MovementWindow(Session &session, const Way &way);

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void scan();
    void take(const QString &code);
    void remove(const QString &code);
    void showDrug(const QString &code);
    void report();
    void showOpen();

    Session &m_session;
    const Way m_way;
    FieldGroup *m_fields;
    MemoField *m_codes;
    QLabel *m_count, *m_hint;
    int m_asked = 0; // only what is said of the last code counts
    // Its other members may be filled while the number is empty, after a refusal by the platform.
    // Only the number tells whether a report is open.
    Movement m_open; // has a number when nobody has answered
};

MovementWindow::MovementWindow(Session &session, const Way &way)
    : m_session(session)
    , m_way(way)
    , m_codes(new MemoField(u"cxm_TraceCode"_s))
    , m_count(look::makeLabel({}))
    , m_hint(look::makeLabel(simulationNote(u"VZ_DurUdurir"_s), look::Text::Note))
    , m_open(unansweredMovement(session, way.way))
{
    setObjectName(way.name);
    setWindowTitle(way.title);
    setCommands({ { .caption = u"同步信息(&S)"_s, .work = [this] { report(); }, .isMain = true },
        { .caption = u"退出(&Q)"_s, .work = [this] { leave(); }, .startsGroup = true } });
    QStringList kinds;
    for (const auto &[kind, type] : way.kinds)
        kinds += kind;
    auto *const form = new FieldForm(
        QList<FieldSpec>{ { .name = u"edt_TraceCode"_s, .caption = u"扫追溯码:"_s, .width = 4 },
            { .name = u"chk_IsNo_Delete"_s, .caption = u"删除追溯码"_s, .kind = FieldSpec::Check, .width = 2 },
            { .name = u"cbb_RuKuWay"_s,
                .caption = u"选择%1方式:"_s.arg(way.way),
                .kind = FieldSpec::Choice,
                .width = 6,
                .values = kinds } }
            + drugFields,
        FieldForm::Head);
    add(form);
    m_fields = &form->fields();
    acceptScans(m_fields->field(u"edt_TraceCode")->widget());
    // Return and Enter in the code box take the code, and the result tells that the key was dealt
    // with. Other keys and other fields give false.
    m_fields->onKey = [this](Field &field, QKeyEvent &key) {
        const bool isScanned
            = field.name() == u"edt_TraceCode" && (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter);
        if (isScanned)
            guarded(
                this, [this] { scan(); }, field.widget());
        return isScanned;
    };

    m_codes->setReadOnly(true);
    m_codes->setFocusPolicy(Qt::ClickFocus);
    const auto count = [this] {
        // Each code stands behind a comma, so the text starts with an empty part, and a deleted
        // code leaves another one. For example, ",A,B" counts 2, and ",,B" counts 1 after A was
        // deleted.
        m_count->setText(u"本单追溯码：%1 个"_s.arg(m_codes->text().split(u',', Qt::SkipEmptyParts).size()));
    };
    // Connected before showOpen fills in the codes of an open report, so that they are counted
    // too.
    connect(m_codes, &QPlainTextEdit::textChanged, this, count);
    count();
    auto *const above = new QHBoxLayout;
    above->addWidget(m_count);
    above->addStretch();
    above->addWidget(m_hint);
    auto *const work = new QWidget;
    auto *const rows = new QVBoxLayout(work);
    rows->setContentsMargins(look::windowEdge, look::labelGap, look::windowEdge, look::windowEdge);
    rows->setSpacing(look::labelGap);
    rows->addLayout(above);
    rows->addWidget(m_codes, 1);
    setContent(work);
    setFocusProxy(m_fields->field(u"edt_TraceCode")->widget());
    // Comes last because it changes the fields, the codes and the hint that are set up above.
    showOpen();
}

// Codes that no platform has yet aren't lost without a question.
void MovementWindow::closeEvent(QCloseEvent *event)
{
    // An open report doesn't hold the window back, as it is kept in the database and shown again
    // next time. Commas are taken out before the test because they remain when all codes were
    // deleted.
    event->setAccepted(mayClose(this, [this] {
        if (m_open.number.isEmpty() && !m_codes->text().remove(u',').isEmpty())
            throw Refused(u"扫描的追溯码还没有同步到平台"_s);
    }));
}

// A report whose answer never came is finished first, with just what it had.
void MovementWindow::showOpen()
{
    const bool isOpen = !m_open.number.isEmpty();
    // The kind was written down with the open report, so another choice here would have no effect
    // on what is sent. Once no report is open, the same line unlocks it.
    m_fields->field(u"cbb_RuKuWay")->setReadOnly(isOpen);
    if (!isOpen)
        return;
    m_fields->setText(u"cbb_RuKuWay", m_open.kind);
    m_codes->Field::setText(m_open.codes);
    m_hint->setText(u"上次同步没有得到平台应答，请再按“同步信息”确认"_s);
    look::setText(m_hint, look::Text::Wrong);
}

void MovementWindow::scan()
{
    const QString code = m_fields->text(u"edt_TraceCode");
    // Emptied before the checks, so that after a refusal the next scan doesn't land behind the old
    // code.
    m_fields->setText(u"edt_TraceCode", {});
    if (code.size() != traceCodeLength)
        throw Refused(u"请扫描20位追溯码"_s);
    if (!m_open.number.isEmpty())
        throw Refused(u"上次同步没有得到平台应答，请先按“同步信息”确认，再扫描下一单"_s);
    // Asked for before the code is added or deleted, so the drug is also shown when the code turns
    // out to be there already.
    showDrug(code);
    if (m_fields->text(u"chk_IsNo_Delete") == u"是")
        remove(code);
    else
        take(code);
}

void MovementWindow::take(const QString &code)
{
    const QString codes = m_codes->text();
    // Entries are separated by commas, so a code of 20 digits can only be found as a whole entry,
    // not across two of them.
    if (codes.contains(code, Qt::CaseInsensitive))
        throw Refused(u"此商品已扫码,请更换！"_s);
    // The comma goes in front of the first code as well: the text grows from "" to ",A" and then
    // ",A,B". It is reported in just this form.
    m_codes->Field::setText(codes + u',' + code);
}

void MovementWindow::remove(const QString &code)
{
    // A refused question also unticks the box, so the next scan adds a code instead of asking
    // again.
    if (!ask(this, u"已选择删除,是否确定删除此追溯码？"_s,
            { .buttons = Question::OkCancel, .sign = Sign::Warning, .title = u"提示"_s }))
        return m_fields->setText(u"chk_IsNo_Delete", u"否"_s);
    QString codes = m_codes->text();
    const qsizetype at = codes.indexOf(code, 0, Qt::CaseInsensitive);
    if (at < 0)
        throw Refused(u"此商品追溯码不存在,不能删除"_s);
    m_codes->Field::setText(codes.remove(at, code.size()));
    tell(this, u"此追溯码已删除"_s, Sign::Info);
}

// Nobody waits for it: the next code may be scanned at once.
void MovementWindow::showDrug(const QString &code)
{
    // Cleared at once, as the answer comes later and may be a refusal. The former drug would
    // otherwise stand there as if it belonged to the new code.
    for (const FieldSpec &field : drugFields)
        m_fields->setText(field.name, {});
    // The lambda takes its turn from m_asked when it is made, which raises the counter with each
    // scan.
    callService(this,
        { .service = u"VZ_DurUdurir"_s,
            .function = u"drugtrace_lsyd_codedetail"_s,
            .request = { { u"ref_ent_id"_s, m_session.headOffice().refEntId }, { u"codes"_s, code } } },
        [this, code, turn = ++m_asked](const TParcel &reply) {
            // Answers may come in another order than the scans. After two scans m_asked is 2, so
            // an answer with turn 1 is dropped, whether it comes before or after the other.
            if (turn != m_asked)
                return;
            try {
                m_fields->setValues(drugIn(reply));
                m_hint->setText(simulationNote(u"VZ_DurUdurir"_s));
                look::setText(m_hint, look::Text::Note);
            } catch (const Refused &refused) { // the code counts all the same
                m_hint->setText(u"%1：%2"_s.arg(code, refused.text));
                look::setText(m_hint, look::Text::Wrong);
            }
        });
}

void MovementWindow::report()
{
    // A code still in the box isn't part of the list and would silently be missing from the
    // report.
    if (!m_fields->text(u"edt_TraceCode").isEmpty()) {
        m_fields->focusFirst();
        throw Refused(u"还有一个追溯码没有录入，请按回车录入或先清空"_s);
    }
    const QString kind = m_fields->text(u"cbb_RuKuWay");
    // Finds the platform's number for the chosen kind, such as 111 for 盘盈入库. An empty or unknown
    // kind ends at cend() and is refused before anything is written down.
    const auto chosen
        = std::find_if(m_way.kinds.cbegin(), m_way.kinds.cend(), [&](const auto &each) { return each.first == kind; });
    if (chosen == m_way.kinds.cend()) {
        m_fields->focus(*m_fields->field(u"cbb_RuKuWay"));
        throw Refused(
            kind.isEmpty() ? u"请先选择%1方式"_s.arg(m_way.way) : u"%1方式选择错误,请重新选择"_s.arg(m_way.way));
    }
    // Only a new report is built from the window. An open one keeps the number, kind and codes
    // that were written down, since the platform may already have exactly those.
    if (m_open.number.isEmpty())
        m_open = { m_way.way, kind, chosen->second, m_codes->text() };
    try {
        reportMovement(this, m_session, m_open);
    } catch (const Refused &refused) {
        // reportMovement has changed m_open by now: with a number the window locks itself for a
        // repetition, and with the number cleared it is free for corrections.
        showOpen();
        if (refused.code.isEmpty()) // 取消, or nobody has answered
            throw;
        // The platform has answered with a code, so trying again unchanged wouldn't help. The text
        // says that the upload failed, and the code is passed on with it.
        throw withCompanyAdvice(
            Refused(u"上传失败："_s + refused.text, refused.code), u"请在“码上放心追溯码设置”里更正"_s);
    }
    // Has to be empty before showOpen runs below, which then unlocks the kind for the next report.
    m_open = {};
    tell(this, u"上传成功"_s, Sign::Info);
    m_codes->Field::setText({});
    m_fields->setText(u"cbb_RuKuWay", {});
    m_hint->clear();
    showOpen();
    m_fields->focusFirst();
}

} // namespace

// The types here are the numbers for incoming movements. The other window differs only in its
// names, its way and its kinds.
QWidget *movementsIn(Session &session)
{
    return new MovementWindow(session,
        { u"Tmsfx_OtherRukufrm"_s, u"其他入库"_s, u"入库"_s,
            { { u"盘盈入库"_s, u"111"_s }, { u"其他入库"_s, u"113"_s } } });
}

QWidget *movementsOut(Session &session)
{
    return new MovementWindow(session,
        { u"Tmsfx_OtherChukufrm"_s, u"其他出库"_s, u"出库"_s,
            { { u"盘亏出库"_s, u"214"_s }, { u"其他出库"_s, u"217"_s }, { u"销毁出库"_s, u"205"_s },
                { u"损坏出库"_s, u"215"_s } } });
}
