#include "client/retail/bill/PayableBill.h"
#include "client/retail/screen/BillCommands.h"
#include "client/retail/screen/BillScreen.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

const QString offline = u"网络状态:断网，按产品码核对"_s;

// Each pack has one of its own, behind a comma.
bool lacksCodes(const Dataset &lines, int row)
{
    return lines.textAt(row, u"msfx_IsNo_HintTraceCode") == u"是"
        && lines.textAt(row, u"msfx_TraceCode").count(u',') < lines.valueAt(row, u"shl").toDouble();
}

bool areWanted(const Session &session) { return session.isOn(u"码上放心"_s, u"启用码上放心"_s); }

// One code after the other, as quickly as they are scanned.
class TPos_ScanCheckShlfrm : public Dialog
{
public:
    TPos_ScanCheckShlfrm(QWidget *at, Session &session, const QString &serial)
        : Dialog(at, u"扫码核验数量"_s)
        , m_session(session)
        , m_serial(serial)
        , m_lines(session.database())
        , m_code(new TextField(u"TraceCode"_s))
        , m_said(look::makeLabel(u"请扫描药品追溯码"_s, look::Text::Total))
        , m_network(look::makeLabel({}, look::Text::Note))
    {
        const bool isSetUp = !session.setting(u"码上放心"_s, u"追溯平台地址"_s).isEmpty();
        m_asksPlatform = isSetUp && !ask({}, std::chrono::seconds(3)).text(u"msg_code").isEmpty();
        auto *const top = new QHBoxLayout;
        top->addWidget(look::makeLabel(u"补录码上放心追溯码"_s, look::Text::Heading));
        top->addStretch();
        top->addWidget(m_network);
        m_network->setText(m_asksPlatform ? u"网络状态:联网"_s : offline);
        content()->addLayout(top);
        acceptScans(m_code);
        m_code->setMinimumHeight(look::tillField);
        look::setText(m_code, look::Text::TillValue);
        content()->addWidget(m_code);
        content()->addWidget(m_said);

        m_lines.open(
            u"select *, regexp_count(msfx_TraceCode, ',') as scanned from tmp_pos_mxls where lshh = :lshh order by plh"_s,
            { { u"lshh"_s, serial } });
        auto *const grid = new Grid;
        grid->setReadOnly(true);
        grid->setColumns({ { .field = u"spbh"_s, .title = u"商品编号"_s, .width = 100 },
            { .field = u"spmch"_s, .title = u"商品名称"_s, .width = 200 },
            { .field = u"pihao"_s, .title = u"批号"_s, .width = 110 },
            { .field = u"shl"_s, .title = u"数量"_s, .width = 70, .format = u"0.##"_s },
            { .field = u"scanned"_s, .title = u"已扫"_s, .width = 70 },
            { .field = u"msfx_TraceCode"_s, .title = u"追溯码"_s, .width = 330 } });
        grid->setDataset(&m_lines);
        grid->rowColour = [this](int row) { return lacksCodes(m_lines, row) ? QColor(Qt::yellow) : QColor(); };
        const KeptLayout layout{ KeptLayout::OwnColumns, u"TraceCode_Retail"_s, u"零售追溯码"_s };
        applyLayout(*grid, session, layout);
        content()->addWidget(grid, 1);
        auto *const store = new QPushButton(u"保存网格宽度"_s);
        store->setShortcut(u"Alt+W"_s); // Tab stays with what is scanned
        store->setFocusPolicy(Qt::NoFocus);
        store->setAutoDefault(false);
        connect(store, &QPushButton::clicked, this,
            [=, this, &session] { guarded(this, [=, &session] { storeLayout(*grid, session, layout); }); });
        addAtRight(store);
        QPushButton *const done = addConfirm(u"录入完成,保存数据"_s, [this] {
            if (!m_code->text().isEmpty() && !take())
                throw Refused();
        });
        done->setAutoDefault(false); // the Enter of the scanner belongs to the code
        done->setDefault(false);
        resize(980, 560);
        connect(m_code, &QLineEdit::returnPressed, this, [this] {
            guarded(
                this, [this] { m_code->text().isEmpty() ? accept() : void(take()); }, m_code);
        });
        m_code->setFocus();
    }

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
            Dialog::keyPressEvent(event);
    }

private:
    // A refused code is said beside its box: a message would swallow the next ones.
    bool take()
    {
        const QString code = m_code->text();
        m_code->setText({});
        try {
            const QString known = m_asksPlatform && code.size() == 20 ? askPlatform(code) : QString();
            const Rows answer = m_session.database().call(
                u"take_trace_code"_s, { { u"lshh"_s, m_serial }, { u"code"_s, code }, { u"known"_s, known } });
            say(u"%1  %2"_s.arg(answer.first().value(0).toString(), code), false);
            m_lines.reopen();
            return true;
        } catch (const Refused &refused) {
            say(refused.text + u"  "_s + code, true);
            return false;
        }
    }

    // Without an answer this code and the next ones are checked as they are without a network.
    QString askPlatform(const QString &code)
    {
        try {
            const TParcel reply = ask(code, std::chrono::seconds(5));
            checkTraceReply(reply);
            return reply.text(u"result_jsontext");
        } catch (const Refused &refused) {
            if (!refused.code.isEmpty())
                throw; // by the platform
            m_asksPlatform = false;
            m_network->setText(offline);
            return {};
        }
    }

    TParcel ask(const QString &code, std::chrono::seconds patience)
    {
        return askService(this,
            { .service = u"VZ_DurUdurir"_s,
                .function = u"drugtrace_lsyd_codedetail"_s,
                .request = { { u"ref_ent_id"_s, m_session.headOffice().refEntId }, { u"codes"_s, code } },
                .doing = u"正在查询码上放心平台..."_s,
                .limit = patience });
    }

    void say(const QString &text, bool isWrong)
    {
        m_said->setText(text);
        look::setText(m_said, isWrong ? look::Text::Wrong : look::Text::Total);
    }

    Session &m_session;
    const QString m_serial;
    Dataset m_lines;
    TextField *m_code;
    QLabel *m_said, *m_network;
    bool m_asksPlatform;
};

} // namespace

void scanTraceCodes(BillScreen &screen)
{
    screen.store();
    TPos_ScanCheckShlfrm(&screen, screen.session(), screen.head().serial()).exec();
    screen.lines().rows().refresh();
    screen.store(); // the head has them too
    screen.focusGoods();
}

// The customer may pay without them.
static void offerToScan(QWidget *at, Session &session, PayableBill &bill)
{
    bool isMissing = false;
    for (int row = 0; row < bill.lines.count(); ++row)
        isMissing = isMissing || lacksCodes(bill.lines, row);
    if (!isMissing || !areWanted(session))
        return;
    Dialog dialog(at, u"补录追溯码提示框"_s);
    dialog.content()->addWidget(
        look::makeLabel(u"发现有药品没有扫描录入<码上放心追溯码>\n请确认是否重新扫码?"_s, look::Text::Message));
    dialog.addConfirm(u"重新扫码"_s)->setFocus();
    dialog.addCancel(u"不扫结账"_s);
    if (answerOf(&dialog) != QDialog::Accepted)
        return;
    TPos_ScanCheckShlfrm(at, session, bill.serial()).exec();
    bill.lines.refresh();
}

void remindOfTraceCodes(QWidget *at, Session &session, PayableBill &bill)
{
    offerToScan(at, session, bill);
    QString codes;
    for (int row = 0; row < bill.lines.count(); ++row)
        codes += bill.lines.textAt(row, u"msfx_TraceCode");
    bill.head.set(u"msfx_TraceCode", codes);
}
