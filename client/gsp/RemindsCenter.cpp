#include "client/gsp/RemindsCenter.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/GridRows.h"
#include "client/shell/Session.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"

#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

using namespace Qt::StringLiterals;

constexpr int soon = 30; // days

TFrmRemindsCenter::TFrmRemindsCenter(Session &session)
    : Dialog(nullptr, u"预警中心"_s)
    , m_session(session)
    , m_goods(session.database())
    , m_certificates(session.database())
    , m_chain(session.database())
    , m_pages(new QTabWidget)
{
    setObjectName(u"TFrmRemindsCenter"_s);
    resize(1000, 560);
    setEdges(0);
    m_goods.open(u"select * from GSP_sxrqyj where starts_with(zydengji, :level) order by sxrq, spbh"_s,
        { { u"level"_s, session.user().level } });
    m_certificates.open(u"select danwbh, dwmch, CertificateName, validuntil, DaoQiTianShu from GSP_danwei_zhengzhao_yj "
                        "order by danwbh, CertificateName"_s);
    addPage(u"商品效期预警"_s, u"商品效期预警:180天内效期商品,联系质管部处理!"_s, m_goods, u"sxrq180"_s);
    addPage(u"往来单位资质预警"_s, u"往来单位资质效期预警:60天内近效期往来单位资质,联系质管部处理!"_s, m_certificates,
        u"danweizhengzhao60"_s);
    m_chain.open(u"select * from chain_warnings()"_s);
    if (m_chain.count() > 0)
        addPage(u"连锁传送预警"_s, u"连锁传送预警:还没有送到其他门店、或者收不下的单据，以及中断的线路"_s, m_chain,
            u"liansuoyj"_s);
    const QList<const Dataset *> pages{ &m_goods, &m_certificates, &m_chain };
    for (qsizetype page = pages.size(); page-- > 0;) // the first that has something to say
        if (pages[page]->count() > 0)
            m_pages->setCurrentIndex(int(page));
    content()->addWidget(m_pages);
    m_close = addConfirm(u"关闭"_s);
    m_pages->currentWidget()->setFocus(); // the arrows move in the list, Ctrl+Tab leads to the next one
}

void TFrmRemindsCenter::addPage(const QString &title, const QString &message, Dataset &rows, const QString &layout)
{
    auto *const grid = new Grid;
    grid->setReadOnly(true);
    grid->setFooter(true);
    grid->setDataset(&rows);
    applyLayout(*grid, m_session, { KeptLayout::OwnColumns, layout, title });
    grid->textColour = [&rows](int row, const QString &field) {
        const bool isDay = field == u"sxrq" || field == u"validuntil" || field == u"DaoQiTianShu";
        return isDay && rows.valueAt(row, u"DaoQiTianShu").toInt() < soon ? QColor(Qt::red) : QColor();
    };
    auto *const menu = new Commands(grid);
    menu->add({ .caption = u"数据导出Excel"_s, .work = [=, this] { exportGrid(m_session, *grid, title); } });

    QLabel *const note = look::makeLabel(message, look::Text::Note);
    note->setContentsMargins(look::windowEdge, 8, look::windowEdge, 8);
    auto *const page = new QWidget;
    page->setFocusProxy(grid);
    auto *const all = new QVBoxLayout(page);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(note);
    all->addWidget(grid, 1);
    m_pages->addTab(page, u"%1 %2"_s.arg(title).arg(rows.count()));
}

void TFrmRemindsCenter::SetRemindState(const QString &state)
{
    m_mustBeSeen = state == u"锁定";
    setWindowFlag(Qt::WindowCloseButtonHint, !m_mustBeSeen);
    if (!m_mustBeSeen)
        return;
    m_close->setAutoDefault(false); // an Enter that was meant for another window
    m_close->setDefault(false);
}

void TFrmRemindsCenter::reject()
{
    if (!m_mustBeSeen)
        Dialog::reject();
}
