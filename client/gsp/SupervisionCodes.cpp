#include "client/gsp/TraceCodes.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/GridRows.h"
#include "client/shell/Session.h"
#include "client/worksheet/Hold.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QSplitter>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

class TFrmdzjgtm_import : public Page
{
public:
    explicit TFrmdzjgtm_import(Session &session);

private:
    QWidget *makeScanner();
    Grid *makeList(Dataset &rows, const QString &scheme, const QString &title);
    void findDocument(const QString &number);
    void scan();
    void save();
    void removeCode();
    void clear();

    Session &m_session;
    Hold m_hold; // codes of one workstation
    Dataset m_codes, m_lines;
    FieldGroup *m_head;
    TextField *m_code;
    CheckField *m_isSpecial;
};

TFrmdzjgtm_import::TFrmdzjgtm_import(Session &session)
    : m_session(session)
    , m_hold(session.database())
    , m_codes(session.database())
    , m_lines(session.database())
    , m_code(new TextField(u"dzjgm"_s))
    , m_isSpecial(new CheckField(u"is_ty"_s, u"是否特药"_s))
{
    if (!m_hold.take(u"GSP_dzjgm_tmp "_s + session.clientId()))
        throw Refused(u"“电子监管码录入”已在这台电脑的另一个客户端里打开，请先在那里关闭。"_s);
    setObjectName(u"TFrmdzjgtm_import"_s);
    setCommands({ { .caption = u"退出(&Q)"_s, .work = [this] { close(); } } });
    m_head = &addFields({ { .name = u"number"_s, .caption = u"输入出入库单据编号查询"_s, .width = 4 },
        { .name = u"dj_type"_s,
            .caption = u"录入单据类型:"_s,
            .kind = FieldSpec::Choice,
            .width = 4,
            .values = { u"采购入库"_s, u"退货出库"_s, u"调拨入库"_s, u"销售出库"_s, u"退货入库"_s, u"调拨出库"_s,
                u"库存盘点"_s } },
        { .name = u"rq"_s, .caption = u"日期:"_s, .kind = FieldSpec::Date, .width = 4 },
        { .name = u"username"_s, .caption = u"操作员:"_s, .width = 4 },
        { .name = u"djbh"_s, .caption = u"单据编号:"_s, .width = 4 },
        { .name = u"danwbh"_s, .caption = u"单位编号:"_s, .width = 4 },
        { .name = u"dwmch"_s, .caption = u"单位名称:"_s, .width = 4 },
        { .name = u"dzcode"_s, .caption = u"电子监管码单位编号:"_s, .width = 4 },
        { .name = u"beizhu"_s, .caption = u"备    注:"_s, .width = 4 } });
    m_head->onKey = [this](Field &field, QKeyEvent &key) {
        const bool finds = field.name() == u"number" && (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter);
        if (finds)
            guarded(
                this, [&] { findDocument(field.text()); }, field.widget());
        return finds;
    };

    m_head->onLeave = [this](Field &field, bool changed) {
        if (changed && field.name() == u"number") // else the codes would go to the document before
            findDocument(field.text());
    };

    session.database().run(uR"(
        update GSP_dzjgm_tmp set clientid = :own where clientid <> :own and RowID in (
            select distinct on (DataCode) RowID from GSP_dzjgm_tmp
            where clientid = any (string_to_array(:clients, ' ')) order by DataCode, clientid <> :own))"_s,
        { { u"own"_s, session.clientId() }, { u"clients"_s, session.workstations().join(u' ') } });
    m_codes.open(u"select * from GSP_dzjgm_tmp where clientid = :clientid order by RowID desc"_s,
        { { u"clientid"_s, session.clientId() } });
    auto *const both = new QSplitter;
    both->setChildrenCollapsible(false);
    Grid *const codes = makeList(m_codes, u"GSP_dzjgm_tmp"_s, u"电子监管码临时表"_s);
    codes->setEmptyText(u"先找到单据，再扫描电子监管码"_s);
    auto *const menu = new Commands(codes);
    menu->add(QList<Command>{
        { .caption = u"删除此码"_s, .work = [this] { removeCode(); }, .shortcut = QKeySequence(u"Ctrl+Del"_s) },
        { .caption = u"清空全部"_s, .work = [this] { clear(); }, .startsGroup = true } });
    both->addWidget(codes);
    Grid *const lines = makeList(m_lines, u"gsp_dzjgtm_djmx"_s, u"单据明细"_s);
    lines->setEmptyText(u"在最上面填写单据编号，按回车"_s);
    both->addWidget(lines);
    both->setSizes({ 560, 600 });
    auto *const work = new QWidget;
    auto *const rows = new QVBoxLayout(work);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(look::makeLine(Qt::Horizontal));
    rows->addWidget(makeScanner());
    rows->addWidget(look::makeLine(Qt::Horizontal));
    rows->addWidget(both, 1);
    setContent(work);
    setFocusProxy(m_head->field(u"number")->widget());
}

QWidget *TFrmdzjgtm_import::makeScanner()
{
    auto *const strip = new QWidget;
    auto *const across = new QHBoxLayout(strip);
    across->setContentsMargins(look::windowEdge, 8, look::windowEdge, 8);
    across->setSpacing(look::labelGap);
    QLabel *const label = look::makeLabel(u"录入扫描电子监管码(&M)"_s);
    label->setBuddy(m_code);
    m_code->setFixedWidth(260);
    connect(m_code, &QLineEdit::returnPressed, this, [this] {
        guarded(
            this, [this] { scan(); }, m_code);
    });
    auto *const store = new QPushButton(u"保存(&S)"_s);
    store->setProperty("mainCommand", true);
    connect(store, &QPushButton::clicked, this, [this] {
        guarded(
            this, [this] { save(); }, m_code);
    });
    across->addWidget(label);
    across->addWidget(m_code);
    across->addWidget(m_isSpecial);
    across->addSpacing(look::fieldGap);
    across->addWidget(store);
    across->addStretch();
    return strip;
}

Grid *TFrmdzjgtm_import::makeList(Dataset &rows, const QString &scheme, const QString &title)
{
    auto *const grid = new Grid;
    grid->setReadOnly(true);
    grid->setFooter(true);
    grid->setDataset(&rows);
    applyLayout(*grid, m_session, { KeptLayout::Schemes, scheme, title });
    return grid;
}

// What the head says of an earlier document never stays.
void TFrmdzjgtm_import::findDocument(const QString &number)
{
    m_head->setText(u"number", number); // it has been looked for
    Database &database = m_session.database();
    const Values key{ { u"djbh"_s, number } };
    const Rows document = database.call(u"gsp_dzjgtm_djhz"_s, key);
    const Rows partner = database.run(u"select danwbh, dwmch, dzcode from mchk where dwbh = :dwbh"_s,
        { { u"dwbh"_s, document.first().text(u"dwbh") } });
    for (const QString &field : { u"rq"_s, u"username"_s, u"djbh"_s })
        m_head->setText(field, document.first().text(field));
    for (const QString &field : { u"danwbh"_s, u"dwmch"_s, u"dzcode"_s })
        m_head->setText(field, partner.first().text(field));
    m_lines.open(database.call(u"gsp_dzjgtm_djmx"_s, key));
    if (number.isEmpty())
        return;
    if (document.isEmpty())
        throw Refused(u"没有找到单据: "_s + number);
    m_code->setFocus();
}

void TFrmdzjgtm_import::scan()
{
    const QString code = m_code->text();
    if (code.isEmpty())
        throw Refused(u"电子监管条码不能为空!"_s);
    if (m_codes.locate({ { u"DataCode"_s, code } })) {
        m_code->clear();
        throw Refused(u"此电子监管条码已录入,请检查!"_s);
    }
    m_code->selectAll(); // after a failure it can be sent again, or the next one is scanned over it
    m_head->collect();
    Values values = m_head->values();
    values.set({ { u"salelb"_s, u"JH"_s }, { u"DataCode"_s, code }, { u"CorpOrderID"_s, m_head->text(u"djbh") },
        { u"Actor"_s, m_head->text(u"username") }, { u"ActDate"_s, m_head->text(u"rq") },
        { u"ToCorpID"_s, m_head->text(u"dzcode") }, { u"Is_ty"_s, m_isSpecial->text() },
        { u"clientid"_s, m_session.clientId() } });
    m_session.database().callDeclared(u"gsp_dzjgtm_input"_s, values);
    m_code->clear();
    m_codes.reopen();
    m_codes.first(); // the one that was read
}

void TFrmdzjgtm_import::save()
{
    if (m_codes.isEmpty())
        throw Refused(u"电子监管码明细数据不能为空!"_s);
    m_session.database().call(
        u"gsp_dzjgtm_save"_s, { { u"salelb"_s, u"JH"_s }, { u"clientid"_s, m_session.clientId() } });
    m_code->clear();
    m_codes.reopen();
    tell(this, u"保存成功!"_s, Sign::Info);
}

void TFrmdzjgtm_import::removeCode()
{
    if (m_codes.isEmpty()
        || !ask(
            this, u"确定要删除电子监管码 %1 吗？"_s.arg(m_codes.text(u"DataCode")), { .buttons = Question::OkCancel }))
        return;
    m_session.database().run(u"delete from GSP_dzjgm_tmp where RowID = :RowID"_s, m_codes.values());
    m_codes.reopen();
}

void TFrmdzjgtm_import::clear()
{
    if (m_codes.isEmpty()
        || !ask(this, u"确定要清空全部 %1 个电子监管码吗？"_s.arg(m_codes.count()), { .buttons = Question::OkCancel }))
        return;
    m_session.database().run(
        u"delete from GSP_dzjgm_tmp where clientid = :clientid"_s, { { u"clientid"_s, m_session.clientId() } });
    m_codes.reopen();
    tell(this, u"清空完成!"_s, Sign::Info);
}

} // namespace

QWidget *supervisionCodes(Session &session, const QString &) { return new TFrmdzjgtm_import(session); }
