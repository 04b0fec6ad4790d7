/*
 * A dialog that gathers device codes into one comma-separated text. Enter in the code field runs
 * scan(), which parses the code, looks its identifier up in the device database, compares it with
 * the line and appends it to the memo. The memo alone holds the result that EnteredCodes() hands
 * back, so edits by hand count as well.
 */
#include "client/trace/DeviceCodesDialog.h"

#include "client/shell/DeviceDatabase.h"
#include "client/shell/text/DeviceCode.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QAction>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// 18 characters are refused by scan(), 19 go on to be parsed.
constexpr int shortestCode = 19; // an identifier with something behind it

} // namespace

TRInputUDICodefrm::TRInputUDICodefrm(QWidget *at, Session &session, const Line &line)
    : Dialog(at, u"录入UDI码"_s)
    , m_session(session)
    , m_identifier(line.identifier)
    , m_batch(line.batch)
    , m_code(new TextField(u"cxtxtdt_TraceCode"_s))
    , m_entered(new MemoField(u"cxm_TraceCode"_s))
{
    setObjectName(u"TRInputUDICodefrm"_s);
    content()->addWidget(look::makeLabel(u"名称:"_s + line.name, look::Text::Value));
    content()->addWidget(look::makeLabel(u"规格/型号:"_s + line.model, look::Text::Value));
    acceptScans(m_code);
    keepSeparators(m_code);
    m_code->setAttribute(Qt::WA_InputMethodEnabled, false);
    QLabel *const label = look::makeLabel(u"扫描UDI码："_s);
    auto *const top = new QHBoxLayout;
    top->setSpacing(look::labelGap);
    top->addWidget(label);
    top->addWidget(m_code, 1);
    top->addSpacing(look::fieldGap);
    top->addWidget(look::makeLabel(u"单据数量--->：%1"_s.arg(line.quantity), look::Text::Value));
    content()->addLayout(top);

    // Codes may be mended by hand, too.
    m_entered->Field::setText(line.codes);
    // Tab leaves the memo instead of putting a tab character among the codes.
    m_entered->setTabChangesFocus(true);
    auto *const clear = new QAction(u"清空"_s, m_entered);
    connect(clear, &QAction::triggered, m_entered, &QPlainTextEdit::clear);
    m_entered->addAction(clear);
    m_entered->setContextMenuPolicy(Qt::ActionsContextMenu);
    content()->addWidget(m_entered, 1);

    // A code that is still in the field is not yet part of EnteredCodes(), so confirming would
    // drop it.
    QPushButton *const done = addConfirm(u"确定录入(&Z)"_s, [this] {
        if (!m_code->text().isEmpty())
            throw Refused(u"还有一个UDI码没有录入，请按回车录入或先清空"_s);
    });
    done->setAutoDefault(false); // the Enter of the scanner belongs to the code
    done->setDefault(false);
    connect(m_code, &QLineEdit::returnPressed, this, [this] {
        guarded(
            this, [this] { scan(); }, m_code);
    });
    // The capture is evaluated here, after the memo got the line's codes; taken earlier, those
    // codes would count as typed.
    keepTyped([this, known = EnteredCodes()] { return EnteredCodes() != known; });
    resize(620, 420);
    m_code->setFocus();
}

QString TRInputUDICodefrm::EnteredCodes() const { return m_entered->text(); }

// Checks run from cheap to costly: length, parsing, lookup, then the questions, and the memo
// changes only at the end. Whatever stops the scan before that leaves the entered codes as they
// were.
void TRInputUDICodefrm::scan()
{
    const QString scanned = m_code->text();
    if (scanned.isEmpty())
        throw Refused(u"UDI码不能为空"_s);
    if (scanned.size() < shortestCode)
        throw Refused(u"UDI码不完整，请重新扫码"_s);
    const DeviceCode code = deviceCode(scanned);
    const TParcel device = askDeviceDatabase(this, m_session, code.identifier);
    if (device.text(u"msg_code") == u"300") {
        m_code->Field::setText({});
        throw Refused(u"无数据,请检查UDI码是否正确"_s);
    }
    // A line without a known identifier takes a code of another product without a question.
    if (!m_identifier.isEmpty() && code.identifier != m_identifier
        && !ask(this,
            u"这个UDI码是“%1 %2”的，和这一行的商品不同，确定录入吗？"_s.arg(
                device.text(u"spmch"), device.text(u"shpgg")),
            { .sign = Sign::Warning })) {
        m_code->Field::setText({});
        return;
    }
    // A part is required when the database answers 是 for it. The order decides the message: with
    // both dates required and missing, the production date is named.
    const struct
    {
        QString whether, part, missing;
    } parts[] = { { u"scbssfbhscrq"_s, code.made, u"UDI码中缺少生产日期"_s },
        { u"scbssfbhsxrq"_s, code.expires, u"UDI码中缺少失效日期"_s },
        { u"scbssfbhph"_s, code.batch, u"UDI码中缺少批号"_s },
        { u"scbssfbhxlh"_s, code.serial, u"UDI码中缺少序列号"_s } };
    for (const auto &each : parts)
        if (device.text(each.whether) == u"是" && each.part.isEmpty())
            throw Refused(each.missing); // the code stays, to be mended
    const QStringList batches{ code.batch, code.batchAndSerial(), code.unseparated }; // as the shop may have typed it
    // No question when either side has no batch. Case is ignored: AB12 in the code fits ab12 in
    // the line.
    if (!m_batch.isEmpty() && !code.batch.isEmpty() && !batches.contains(m_batch, Qt::CaseInsensitive)
        && !ask(this, u"这个UDI码的批号是“%1”，这一行的批号是“%2”，确定录入吗？"_s.arg(code.batch, m_batch),
            { .sign = Sign::Warning })) {
        m_code->Field::setText({});
        return;
    }
    const QString codes = m_entered->text();
    const bool isAgain = codes.contains(code.text, Qt::CaseInsensitive);
    // Emptied before the question, so the field is free for the next scan after either answer;
    // from here on code.text is used.
    m_code->Field::setText({});
    if (isAgain && !ask(this, u"此UDI码已扫描,确定要重复扫描吗？"_s, { .buttons = Question::OkCancel }))
        return;
    // The first code stands alone, the next ones follow a comma: A, then A,B.
    m_entered->Field::setText(codes.isEmpty() ? code.text : codes + u',' + code.text);
}
