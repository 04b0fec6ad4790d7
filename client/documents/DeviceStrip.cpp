#include "client/documents/DeviceStrip.h"

#include "client/shell/Session.h"
#include "client/shell/text/DeviceCode.h"
#include "platform/data/Format.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Scans.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QShortcut>

using namespace Qt::StringLiterals;

namespace {

const QString howToScan = u"注意:需在英文输入法下扫描"_s;

// A scanner types, and then presses Enter.
QLineEdit *makeScanBox(QWidget *window, const std::function<void()> &scanned)
{
    auto *const box = new QLineEdit;
    acceptScans(box);
    keepSeparators(box);
    box->setAttribute(Qt::WA_InputMethodEnabled, false);
    for (const Qt::Key key : { Qt::Key_Return, Qt::Key_Enter })
        QObject::connect(
            new QShortcut(key, box, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, window, scanned);
    return box;
}

} // namespace

DeviceStrip::DeviceStrip(OpenDocument &document, LineEntry &lines, Clerk &clerk)
    : m_scan(document, lines, clerk)
{
    auto *const all = new QHBoxLayout(this);
    all->setContentsMargins(look::dialogEdge, 4, look::dialogEdge, 4);
    all->setSpacing(look::labelGap);
    if (DeviceScan::makesLines(document))
        addScanBox(*all, document.lines());
    else
        all->addWidget(look::makeLabel(u"UDI码"_s));

    auto *const codes = new QLineEdit;
    codes->setObjectName(u"cxm_UDICode"_s);
    codes->setReadOnly(true);
    codes->setFocusPolicy(Qt::ClickFocus);
    codes->setPlaceholderText(u"当前商品没有扫描UDI码"_s);
    const auto showCodes = [codes, &document] {
        codes->setText(document.lines().text(u"spbsm"));
        codes->setToolTip(codes->text().replace(u',', u'\n'));
        codes->setCursorPosition(0);
    };
    connect(&document.lines(), &Dataset::currentRowChanged, this, showCodes);
    connect(&document.lines(), &QAbstractItemModel::dataChanged, this, showCodes);
    showCodes(); // lines may have come back
    all->addWidget(codes, 1);
}

void DeviceStrip::addScanBox(QHBoxLayout &all, const Dataset &lines)
{
    m_code = makeScanBox(this, [this] { scan(); });
    m_code->setObjectName(u"cxtxtdt_UDICode"_s);
    m_code->setFixedWidth(330);
    auto *const take = new QPushButton(u"确定"_s);
    take->setFocusPolicy(Qt::NoFocus);
    connect(take, &QPushButton::clicked, this, [this] { scan(); });
    connect(m_code, &QLineEdit::cursorPositionChanged, this, [this] {
        if (m_isHalf && !m_code->hasSelectedText()) // the rest belongs behind it, wherever somebody has clicked
            m_code->end(false);
    });
    connect(&lines, &QAbstractItemModel::modelReset, m_code, &QLineEdit::clear); // of another document
    connect(
        new QShortcut(Qt::Key_F1, this, nullptr, nullptr, Qt::WindowShortcut), &QShortcut::activated, m_code, [this] {
            m_code->setFocus();
            m_code->selectAll();
        });
    all.addWidget(look::makeLabel(u"扫描UDI码(F1)"_s));
    all.addWidget(m_code);
    all.addWidget(take);
    all.addWidget(m_note = look::makeLabel(howToScan, look::Text::Note));
    all.addSpacing(look::fieldGap);
    connect(m_code, &QLineEdit::textChanged, m_note, [this](const QString &text) {
        if (text.isEmpty())
            m_note->setText(howToScan);
    });
}

bool DeviceStrip::knows(const QString &code) const { return m_code && m_scan.knows(code); }

void DeviceStrip::scan(const QString &code)
{
    m_code->setText(code);
    scan();
}

void DeviceStrip::scan()
{
    m_code->setFocus(); // and there it stays, unless the head lacks something
    QString missing;
    guarded(this, [&] { missing = m_scan.take(m_code->text().trimmed()); });
    m_isHalf = !missing.isEmpty();
    if (!m_isHalf)
        return m_code->clear(); // also a refused one: nothing of it may get into the next
    m_code->insert(separatorOfParts);
    m_note->setText(missing);
}

namespace {

class TScanCheckShlfrm : public Dialog
{
public:
    TScanCheckShlfrm(QWidget *at, OpenDocument &document)
        : Dialog(at, u"扫码核验数量"_s)
        , m_database(document.session().database())
        , m_lines(document.lines())
        , m_code(makeScanBox(this,
              [this] {
                  guarded(
                      this, [this] { scan(); }, m_code);
              }))
        , m_count(new QLineEdit)
        , m_codes(new QPlainTextEdit)
    {
        setObjectName(u"TScanCheckShlfrm"_s);
        const auto line = [this](const QString &caption, QLineEdit *box) {
            auto *const row = new QHBoxLayout;
            row->setSpacing(look::labelGap);
            auto *const label = look::makeLabel(caption);
            label->setFixedWidth(100);
            label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
            row->addWidget(label);
            row->addWidget(box, 1);
            content()->addLayout(row);
        };
        content()->setSpacing(look::labelGap);
        line(u"扫描UDI码"_s, m_code);
        line(u"扫码数量"_s, m_count);
        m_count->setReadOnly(true);
        m_count->setFocusPolicy(Qt::NoFocus);
        m_codes->setReadOnly(true);
        m_codes->setFocusPolicy(Qt::ClickFocus);
        content()->addWidget(m_codes, 1);
        addConfirm(u"确定"_s);
        resize(460, 360);
        show(m_lines.text(u"spbsm"));
    }

private:
    void show(const QString &codes)
    {
        m_count->setText(u"%1 / %2"_s.arg(m_lines.text(u"Scan_shl"), m_lines.text(u"shl")));
        m_codes->setPlainText(QString(codes).replace(u',', u'\n'));
    }

    // As the line has it, if it does.
    QString codeOf(const QString &scanned) const
    {
        const QString whole = deviceCode(scanned, false).text;
        return awaitedCode(m_lines, whole) >= 0 || isCounted(m_lines, whole) ? whole : deviceCode(scanned).text;
    }

    bool isOfOtherGoods(const QString &scanned) const
    {
        const DeviceCode device = deviceCode(scanned);
        return device.text.startsWith(u"(01)")
            && !m_database
                    .run(uR"(
                select from spkfk g where spid = :spid and coalesce(cpbs, '') <> :product
                    and (cpbs <> '' or exists (select from spkfk o where o.cpbs = :product)))"_s,
                        { { u"spid"_s, m_lines.text(u"spid") }, { u"product"_s, device.identifier } })
                    .isEmpty();
    }

    void scan()
    {
        const QString scanned = m_code->text().trimmed(), code = codeOf(scanned), codes = m_lines.text(u"spbsm");
        const bool isAwaited = awaitedCode(m_lines, code) >= 0;
        m_code->clear();
        if (code.isEmpty())
            return;
        const double counted = m_lines.number(u"Scan_shl"), quantity = m_lines.number(u"shl");
        if (!isAwaited && isCounted(m_lines, code))
            throw Refused(u"此商品编码已录入,请更换！"_s);
        if (counted >= quantity)
            throw Refused(u"此商品--<%1>--扫码数量大于单据数量:%2,请停止扫码！"_s.arg(
                m_lines.text(u"spmch"), m_lines.text(u"shl")));
        if (!isAwaited && ((codes.count(u',') + 1 >= quantity && !codes.isEmpty()) || isOfOtherGoods(scanned)))
            throw Refused(u"单据上没有此编码，请核对商品！"_s);
        countPiece(m_lines, code);
        m_lines.post();
        show(m_lines.text(u"spbsm"));
        if (counted + 1 == quantity)
            tell(this, u"数量校对完成,请停止扫码！"_s, Sign::Info);
    }

    Database &m_database;
    Dataset &m_lines;
    QLineEdit *m_code, *m_count;
    QPlainTextEdit *m_codes;
};

} // namespace

void checkByScanning(QWidget *at, OpenDocument &document)
{
    document.lines().settle();
    if (document.lines().text(u"spid").isEmpty())
        throw Refused(u"请先选择需要扫码的品种!"_s);
    TScanCheckShlfrm(at, document).exec();
}
