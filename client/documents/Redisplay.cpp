#include "client/documents/Redisplay.h"

#include "client/files/Files.h"
#include "client/query/GoodsLedger.h"
#include "client/shell/BillRedisplay.h"
#include "client/shell/GridRows.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"

using namespace Qt::StringLiterals;

// What is bought, and what changes stock at its cost.
static bool tellsCost(const Session &session, const QString &type)
{
    return !session.database()
                .run(u"select from S_BillPosting where djlx = :type "
                     "and (partner = 'supplier' or movement in ('receipt', 'move', 'loss', 'cost'))"_s,
                    { { u"type"_s, type } })
                .isEmpty();
}

static QString typeOf(Session &session, const QString &number)
{
    const QString type = SavedDocuments::typeOf(session, number);
    if (type.isEmpty()) {
        const Rows booked = session.database().run(
            u"select zhy from splsk where djbh = :number limit 1"_s, { { u"number"_s, number } });
        throw Refused(booked.isEmpty()
                ? u"没有找到单据"_s + number
                : u"%1 是系统自动记的账（%2），没有单据"_s.arg(number, booked.first().text(u"zhy")));
    }
    if (tellsCost(session, type) && !maySeeCost(session) && !hasInMenu(session, type))
        throw Refused(u"这张单据有进价，您没有查看进价的权限!"_s);
    return type;
}

TCaXun_recur_Frm::TCaXun_recur_Frm(Session &session, const QString &number)
    : m_session(session)
    , m_view(new DocumentView(session, typeOf(session, number)))
{
    setObjectName(u"TCaXun_recur_Frm"_s);
    setWindowTitle(m_view->definition().title() + u' ' + number);
    m_view->show(number);
    setFocusProxy(m_view);
    setProperty("paperOnly", !mayExport(session));

    const Values &head = m_view->head();
    QList<Command> commands{
        { .caption = u"重新打印单据(F8)"_s, .work = [this] { print(Templates::Ordinary); }, .isMain = true }
    };
    if (m_view->grid() && hasColdSheet(session, m_view->definition()))
        commands += { .caption = u"打印冷链单"_s, .work = [this] { print(Templates::ColdChain); } };
    commands += { .caption = u"业务资料"_s,
        .work =
            [=, this] {
                showFiles(this, m_session, { FiledObject::Document, number, windowTitle() });
            },
        .startsGroup = true };
    if (const QString partner = head.value(u"dwbh").toString(); !partner.isEmpty())
        commands += { .caption = u"单位资质文件管理"_s, .work = [=, this] {
                         showFiles(this, m_session,
                             { FiledObject::Partner, partner, m_view->head().value(u"dwmch").toString(), true });
                     } };
    if (!m_view->reversal().isEmpty())
        commands += { .caption = u"冲红单据"_s, .work = [this] { OpenBillRedisplay(this, m_view->reversal()); } };
    commands += { .caption = u"退出单据(&Q)"_s, .work = [this] { close(); }, .startsGroup = true };
    setCommands(commands);
    setContent(m_view);
    Grid *const grid = m_view->grid();
    if (!grid)
        return;
    const auto offer = [this, grid](const QString &caption, const std::function<void()> &work) {
        auto *const action = new QAction(caption, grid);
        connect(action, &QAction::triggered, this, [=, this] { commanded(this, work, grid); });
        grid->addAction(action);
    };
    offer(u"来源单据"_s, [this] { OpenBillRedisplay(this, m_view->lines().text(u"xgdjbh")); });
    offer(u"商品账页"_s, [this] { showGoodsLedger(this, m_session, m_view->lines().text(u"spid")); });
    offer(u"商品资质文件预览"_s, [this] {
        const Dataset &line = m_view->lines();
        showFiles(this, m_session, { FiledObject::Goods, line.text(u"spid"), line.text(u"spmch"), true });
    });
    offer(u"商品资质文件上传管理"_s, [this] { showBatchFiles(this, m_session, m_view->lines()); });
    offer(u"数据导出"_s, [this, grid] { exportGrid(m_session, *grid, m_view->definition().title()); });
    grid->onDoubleClick = [this](const QString &) {
        OpenBillRedisplay(this, m_view->lines().text(u"xgdjbh"));
        return true;
    };
}

// It may have been reversed or corrected meanwhile.
void TCaXun_recur_Frm::showEvent(QShowEvent *event)
{
    Page::showEvent(event);
    if (event->spontaneous() || !std::exchange(m_wasShown, true))
        return;
    guarded(this, [this] {
        const int row = m_view->lines().currentRow();
        m_view->show(m_view->head().value(u"djbh").toString());
        if (row < m_view->lines().count())
            m_view->lines().moveTo(row);
    });
}

void TCaXun_recur_Frm::print(Templates templates)
{
    const PrintedDocument printed = m_view->printed();
    if (templates == Templates::ColdChain && !hasColdLines(m_view->grid()))
        throw Refused(u"此单无冷链商品,不能打印冷链单"_s);
    Report report = documentReport(m_session, printed, templates);
    const Rows settled
        = m_session.database().call(u"settled_documents"_s, { { u"djbh"_s, m_view->head().value(u"djbh") } });
    if (!settled.isEmpty())
        report.data.setRows(u"settled"_s, RowSource::of(settled), u"本次结算的单据"_s);
    report.preview(this);
}
