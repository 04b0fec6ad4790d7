#include "client/documents/Review.h"

#include "client/chooser/HeadsAndLines.h"
#include "client/definitions/Scheme.h"
#include "client/shell/BillRedisplay.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QAction>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QSplitter>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

Rows schemeRow(Session &session, const QString &table, const QString &key, const QString &scheme)
{
    const Rows rows
        = session.database().run(u"select * from %1 where %2 = :scheme"_s.arg(table, key), { { u"scheme"_s, scheme } });
    if (rows.isEmpty())
        throw Refused(u"检索方案没有找到！请定义检索方案"_s + scheme);
    return rows;
}

} // namespace

ReviewKind reviewKind(Session &session, const QString &scheme)
{
    const Rows rows = schemeRow(session, u"dj_shgl"_s, u"shenhid"_s, scheme);
    const Rows::Row row = rows.first();
    const auto column = [&row](QStringView name) { return quotedName(row.text(name)); };
    const QString mark = u"update %1 set %2 = '%3', LastModifyDateTime = localtimestamp"_s;
    // Only what still has the other mark: two reviewers don't overwrite each other. Nor is anything approved that has
    // been changed since it was read.
    const QString which = u" where djbh = :djbh and coalesce(%1, '否') <> '%2' and coalesce(is_zx, '否') = '否' "
                          "and :version in ('', cast(xmin as text))"_s;
    const QString review = mark.arg(column(u"shmbtb"), column(u"bzfld"), u"是"_s)
        + u", %1 = :username , %2 = :today , %3 = :yj "_s.arg(
            column(u"whouser"), column(u"whoriqi"), column(u"whoyijian"))
        + which.arg(column(u"bzfld"), u"是"_s);
    const QString withdraw
        = mark.arg(column(u"shmbtb"), column(u"bzfld"), u"否"_s) + which.arg(column(u"bzfld"), u"否"_s);
    return { .name = u"Tskdjshenhe"_s,
        .title = row.text(u"dialog_cap"),
        .layout = u"shenhe_"_s + scheme,
        .left = { row.text(u"xuanzmc_z"), rowsOf(session, row.text(u"tt_sql_z")),
            rowsOf(session, row.text(u"mx_sql_z")), { { row.text(u"qdbutmc_z"), review } } },
        .right = { row.text(u"xuanzmc_f"), rowsOf(session, row.text(u"tt_sql_f")),
            rowsOf(session, row.text(u"mx_sql_f")), { { row.text(u"qdbutmc_f"), withdraw } } },
        .several = true,
        .opinion = u"审核意见"_s };
}

ReviewKind deletionKind(Session &session, const QString &scheme)
{
    const Rows rows = schemeRow(session, u"dj_shanchu_fa"_s, u"fangabh"_s, scheme);
    const Rows::Row row = rows.first();
    return { .name = u"Tdjshanchu"_s,
        .title = row.text(u"fangamch"),
        .layout = u"shenhe_"_s + scheme,
        .left = { u"可删除单据"_s, rowsOf(session, row.text(u"tt_sql_z")), rowsOf(session, row.text(u"mx_sql_z")),
            { { u"删除单据(&D)"_s, row.text(u"sql_back") } } },
        .right = { u"已删除单据"_s, rowsOf(session, row.text(u"tt_sql_f")), rowsOf(session, row.text(u"mx_sql_f")),
            { { u"恢复单据(&H)"_s, row.text(u"sql_unback") },
                { u"永久删除单据(&P)"_s, u"select remove_document( :djbh )"_s } },
            u"确定永久删除此单吗?"_s } };
}

ReviewWindow::ReviewWindow(Session &session, const ReviewKind &kind)
    : m_session(session)
    , m_kind(kind)
    , m_sides{ { Dataset(session.database()), new Grid }, { Dataset(session.database()), new Grid } }
    , m_lines(session.database())
    , m_lineGrid(new Grid)
{
    setObjectName(kind.name);
    setWindowTitle(kind.title);
    setCommands({ { .caption = u"刷新(&R)"_s, .work = [this] { read(); } },
        { .caption = u"保存网格宽度"_s,
            .work =
                [this] {
                    storeLayout(left(), m_session, { KeptLayout::OwnColumns, m_kind.layout + u"_left"_s });
                    storeLayout(right(), m_session, { KeptLayout::OwnColumns, m_kind.layout + u"_right"_s });
                    storeLayout(*m_lineGrid, m_session, { KeptLayout::OwnColumns, m_kind.layout + u"_down"_s });
                } },
        { .caption = u"退出(&Q)"_s, .work = [this] { close(); } } });

    auto *const states = new QSplitter;
    states->addWidget(makeSide(0));
    states->addWidget(makeSide(1));
    states->setSizes({ 640, 530 });
    auto *const both = new QSplitter(Qt::Vertical);
    both->setChildrenCollapsible(false);
    both->addWidget(states);
    auto *const lines = new Page;
    lines->addStrip().addWidget(m_shown = look::makeLabel({}));
    lines->setContent(m_lineGrid);
    both->addWidget(lines);
    both->setStretchFactor(0, 3);
    both->setStretchFactor(1, 2);
    setContent(both);
    m_lineGrid->setReadOnly(true);
    m_lineGrid->setDataset(&m_lines);
    setFocusProxy(&left());
    read();
    applyLayout(left(), session, { KeptLayout::OwnColumns, kind.layout + u"_left"_s, {}, { u"version"_s } });
    applyLayout(right(), session, { KeptLayout::OwnColumns, kind.layout + u"_right"_s, {}, { u"version"_s } });
    applyLayout(*m_lineGrid, session, { KeptLayout::OwnColumns, kind.layout + u"_down"_s });
}

QWidget *ReviewWindow::makeSide(int side)
{
    const ReviewKind::Side &kind = side == 0 ? m_kind.left : m_kind.right;
    auto *const part = new Page;
    auto *const strip = new QWidget;
    strip->setFixedHeight(look::toolbar);
    auto *const across = new QHBoxLayout(strip);
    across->setContentsMargins(look::windowEdge, 0, look::windowEdge, 0);
    across->addWidget(look::makeLabel(kind.title, look::Text::Value));
    across->addStretch();
    if (side == 0 && !m_kind.opinion.isEmpty()) {
        auto *const number = new QLineEdit;
        number->setObjectName(u"djbh"_s);
        number->setFixedWidth(110);
        connect(number, &QLineEdit::textChanged, this,
            [this](const QString &text) { m_sides[0].rows.setFilterText(text.trimmed(), { u"djbh"_s }); });
        across->addWidget(look::makeLabel(u"查找单据编号"_s));
        across->addWidget(number);
        across->addWidget(look::makeLabel(m_kind.opinion));
        across->addWidget(m_opinion = new QLineEdit);
    }
    auto *const commands = new Commands(this);
    for (const auto &[caption, statement] : kind.commands) {
        const QString question = statement == kind.commands.last().second ? kind.question : QString();
        commands->add({ .caption = caption, .work = [=, this, caption = caption, statement = statement] {
                           change(side, statement, question, caption.section(u'(', 0, 0));
                       } });
    }
    across->addWidget(commands->makeToolBar());
    part->add(strip);

    Dataset &heads = m_sides[side].rows;
    Grid *const grid = m_sides[side].grid;
    grid->setReadOnly(true);
    if (m_kind.several) {
        grid->setTickKey(u"djbh"_s);
        const auto offer = [grid](const QString &caption, void (Grid::*work)()) {
            auto *const action = new QAction(caption, grid);
            connect(action, &QAction::triggered, grid, work);
            grid->addAction(action);
        };
        offer(u"全选"_s, &Grid::tickAll);
        offer(u"全不选"_s, &Grid::untickAll);
    }
    grid->setAlwaysMarked(true);
    grid->setEmptyText(u"没有单据"_s);
    grid->setDataset(&heads);
    grid->onTaken = [this, &heads] { OpenBillRedisplay(this, heads.text(u"djbh")); };
    connect(&heads, &Dataset::currentRowChanged, this, [this, side] { guarded(this, [=, this] { showLines(side); }); });
    part->setContent(grid);
    return part;
}

void ReviewWindow::read()
{
    m_sides[1].rows.open(m_kind.right.heads({}));
    m_sides[0].rows.open(m_kind.left.heads({}));
    showLines(m_sides[0].rows.isEmpty() ? 1 : 0);
}

void ReviewWindow::showLines(int side)
{
    const QString number = m_sides[side].rows.text(u"djbh");
    m_lines.open((side == 0 ? m_kind.left : m_kind.right).lines({ { u"djbh"_s, number } }));
    m_shown->setText(number.isEmpty() ? u"单据明细"_s : number + u" 的明细"_s);
}

// All of them or none: a document that somebody else has changed meanwhile is named, and nothing happens.
void ReviewWindow::change(int side, const QString &statement, const QString &question, const QString &act)
{
    QList<Values> documents;
    Dataset &heads = m_sides[side].rows;
    const auto add = [&] { documents += heads.values(); };
    if (m_kind.several)
        m_sides[side].grid->eachTickedRow(add);
    else if (!heads.isEmpty())
        add();
    if (documents.isEmpty())
        throw Refused(u"先选择需要%1的单据!"_s.arg(QString(act).remove(u"通过"_s).remove(u"单据"_s)));
    if (!question.isEmpty() && !ask(this, question))
        return;
    const QString opinion = m_opinion ? m_opinion->text().trimmed() : QString();
    try {
        m_session.database().transaction([&] {
            QList<Query> changes;
            for (const Values &document : std::as_const(documents))
                changes += StatementValues(m_session)
                               .with(u"djbh"_s, document.value(u"djbh").toString())
                               .with(u"version"_s, document.value(u"version").toString())
                               .with(u"today"_s, m_session.today())
                               .with(u"yj"_s, opinion)
                               .asked(statement);
            const QList<Rows> done = m_session.database().runTogether(changes);
            for (qsizetype i = 0; i < done.size(); ++i)
                if (done[i].affected() == 0)
                    throw Refused(
                        documents[i].value(u"djbh").toString() + u" 已被别人修改、处理或使用，请核对后重试。"_s);
        });
    } catch (const Refused &) {
        read();
        throw;
    }
    QStringList numbers;
    for (const Values &document : std::as_const(documents))
        numbers += document.value(u"djbh").toString();
    m_session.log(m_kind.title, act + u": "_s + numbers.join(u' '));
    QSet<QString> others = m_sides[side].grid->ticks(); // what is done may come back
    for (const QString &number : std::as_const(numbers))
        others.remove(number);
    m_sides[side].grid->setTicks(others);
    read();
}
