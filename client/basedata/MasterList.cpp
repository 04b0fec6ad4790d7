#include "client/basedata/MasterList.h"

#include "client/shell/GridRows.h"
#include "client/shell/Report.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/LookPaint.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Tree.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QShortcut>
#include <QSplitter>

using namespace Qt::StringLiterals;

namespace {

constexpr int foundWhileTyping = 100; // Enter shows the others

} // namespace

TPublicInfo::TPublicInfo(Session &session, const MasterListKind &kind)
    : m_session(session)
    , m_table(session, kind)
    , m_rows(session.database())
    , m_grid(new Grid)
    , m_menu(m_grid)
{
    fillGrid();
    fillMenu();
    addCommands();

    auto *const middle = new QSplitter;
    middle->setChildrenCollapsible(false);
    if (m_table.hasClasses())
        middle->addWidget(m_classes = makeTree());
    middle->addWidget(m_grid);
    middle->setStretchFactor(middle->count() - 1, 1);
    middle->setSizes({ look::classTreeWidth, 10000 });
    setContent(middle);
    makeBottom();
    setFocusProxy(m_wanted);
    onClose = [this] { m_rows.settle(); };

    connect(&m_rows, &Dataset::currentRowChanged, this, [this] { showPlace(); });
    showPlace();
    showWhetherAll(m_table.atFirst());
    if (kind.onOpened)
        kind.onOpened(*this);
}

TPublicInfo::~TPublicInfo() { qApp->disconnect(this); } // its parts lose the focus when nothing else is left of it

// --- its parts ---

KeptLayout TPublicInfo::keptLayout() const
{
    const MasterListKind &kind = m_table.kind();
    return { kind.isEditable ? KeptLayout::Lists : KeptLayout::MasterLists, m_table.name(), m_table.caption() };
}

void TPublicInfo::fillGrid()
{
    sayWhyEmpty();
    m_table.openFirst(m_rows);
    m_table.prepare(m_rows, [this] { return currentClass(); });
    m_grid->setReadOnly(!m_table.kind().isEditable);
    m_grid->setMultiSelect(true);
    m_grid->setFooter(true);
    m_grid->setDataset(&m_rows);
    applyLayout(*m_grid, m_session, keptLayout());
    m_grid->changeColumn(m_table.keyColumn(), [](GridColumn &column) { column.visible = false; });
    // The filter row looks through the rows that are there: who goes to it gets all.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, const QWidget *now) {
        if (m_isPart && m_grid->isAncestorOf(now) && qobject_cast<QHeaderView *>(now->parentWidget()))
            guarded(this, [this] { find(m_wanted->text()); });
    });
    m_grid->onTaken = [this] { m_table.kind().onTaken ? m_table.kind().onTaken(*this) : editRecord(); };
}

void TPublicInfo::addCommands()
{
    QList<Command> all{
        { .caption = m_table.kind().adds, .name = u"add"_s, .work = [this] { addRecord(); }, .isMain = true },
        { .caption = u"编辑(&E)"_s, .work = [this] { editRecord(); } },
        { .caption = u"保存(&S)"_s, .name = u"save"_s, .work = [this] { save(); } },
        { .caption = u"刷新(&R)"_s, .work = [this] { showAll(); }, .startsGroup = true }
    };
    if (m_table.kind().commands)
        all += m_table.kind().commands(*this);
    all += { .caption = u"删除(&D)"_s, .work = [this] { remove(); } };
    if (m_table.kind().prints)
        all += QList<Command>{
            { .caption = u"打印预览(&V)"_s, .work = [this] { report().preview(this); }, .startsGroup = true },
            { .caption = u"打印设计(&P)"_s, .work = [this] { report().design(this); } }
        };
    if (m_table.kind().storesColumns)
        all += { .caption = u"网格宽度设置(&W)"_s, .work = [this] { storeLayout(*m_grid, m_session, keptLayout()); } };
    all += { .caption = u"退出(&Q)"_s, .work = [this] { close(); }, .startsGroup = true };
    setCommands(all);
    if (m_table.hasClasses())
        commands().action(u"add")->setToolTip(u"请先选择左边分类再增加资料"_s);
    commands().setUsable(u"save", false);
    connect(&m_rows, &Dataset::stateChanged, this, [this] { commands().setUsable(u"save", m_rows.isEditing()); });
}

Report TPublicInfo::report()
{
    setProperty("paperOnly", !mayExport(m_session, m_table.name()));
    Report report(m_session, ReportCode{ m_table.name(), u"基础信息"_s });
    report.addRows(m_table.name(), *m_grid, m_table.caption());
    return report;
}

QWidget *TPublicInfo::makeTree()
{
    QLabel *const title = look::makeLabel(m_table.classesCaption());
    title->setFixedHeight(look::titleRow);
    title->setContentsMargins(look::windowEdge, 0, 0, 0);
    m_tree = new Tree(look::classTreeRow);
    readClasses();
    connect(m_tree, &Tree::currentItemChanged, this, [this] { showClass(); });
    connect(m_tree, &Tree::itemClicked, this, [this] { showClass(); }); // also the one that was current already
    m_grid->setDragRows(true);
    m_tree->onRowsDropped = [this](const QString &id) { moveTo(id); };

    auto *const panel = new Page;
    panel->add(title);
    panel->setContent(m_tree);
    return panel;
}

// As they are by now; the same one stays current, and its rows are listed.
void TPublicInfo::readClasses()
{
    const QSignalBlocker still(m_tree);
    const QString current = m_tree->currentId();
    m_tree->fill(treeRows(m_table.classes(), u"ID", u"PID", u"caption"));
    m_tree->setCurrentItem(m_tree->topLevelItem(0));
    m_tree->select(current);
}

void TPublicInfo::showEvent(QShowEvent *event)
{
    if (m_tree)
        guarded(this, [this] { readClasses(); });
    Page::showEvent(event);
}

void TPublicInfo::makeBottom()
{
    QLabel *const label = look::makeLabel(u"输入助记码/名称查找(&F) "_s);
    m_wanted = new QLineEdit;
    m_wanted->setObjectName(u"cxtxtdt_Find"_s);
    m_wanted->setFixedWidth(220);
    m_wanted->setClearButtonEnabled(true);
    label->setBuddy(m_wanted);
    connect(m_wanted, &QLineEdit::textEdited, this,
        [this](const QString &text) { guarded(this, [&] { find(text, foundWhileTyping); }); });
    connect(m_wanted, &QLineEdit::returnPressed, this, [this] {
        guarded(this, [this] { find(m_wanted->text()); });
        m_wanted->selectAll(); // the next scan begins anew
    });
    connect(new QShortcut(Qt::Key_Down, m_wanted, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
        m_grid->view(), [this] { m_grid->view()->setFocus(); });

    m_bottom = &addStrip();
    m_bottom->addWidget(label);
    m_bottom->addWidget(m_wanted);
    m_bottom->addStretch();
}

void TPublicInfo::fillMenu()
{
    const auto write = [this] { exportGrid(m_session, *m_grid, m_table.caption(), m_table.name()); };
    m_menu.add({ { .caption = u"导出数据(Grid)方法一"_s,
                     .name = u"export"_s,
                     .work = write,
                     .shortcut = QKeySequence(Qt::Key_F6) },
        { .caption = u"导出数据方法二"_s, .work = write } });
    if (m_table.hasClasses())
        m_menu.add({ .caption = u"显示/隐藏左侧树状图"_s,
            .work = [this] { m_classes->setVisible(!m_classes->isVisible()); } });
    m_menu.add({ .caption = u"全选"_s, .work = [this] { m_grid->selectAll(); }, .shortcut = QKeySequence::SelectAll });
}

void TPublicInfo::showPlace()
{
    // What was looked for may lie in any class.
    const QTreeWidgetItem *const own = m_tree ? m_tree->item(m_rows.text(u"FlfaID")) : nullptr;
    const QString place = own ? own->text(0) + u'/' : QString();
    m_grid->setFooterNote(u"当前位置: "_s + place + m_rows.text(m_table.nameColumn()));
}

// --- which rows ---

MasterClass TPublicInfo::currentClass() const
{
    if (!m_tree || !m_tree->currentItem())
        return {};
    const Values values = Tree::hidden(m_tree->currentItem());
    return { m_tree->currentId(), values.value(u"FlCode").toString(), values.value(u"FlName").toString(),
        m_tree->currentItem()->text(0) };
}

void TPublicInfo::showClass()
{
    const MasterClass current = currentClass();
    if (current.id == m_shownClass)
        return;
    guarded(this, [&] {
        sayWhyEmpty();
        m_table.openClass(m_rows, current);
        m_shownClass = current.id;
        m_isPart = false;
    });
}

void TPublicInfo::showAll()
{
    const Values current{ { m_table.keyColumn(), m_rows.text(m_table.keyColumn()) } };
    m_shownClass.clear();
    m_isPart = false;
    m_wanted->clear();
    sayWhyEmpty();
    m_table.openAll(m_rows);
    m_rows.locate(current);
    if (m_tree)
        readClasses();
}

void TPublicInfo::find(const QString &text, int atMost)
{
    m_shownClass.clear();
    const bool isFirst = atMost > 0 && text.trimmed().isEmpty();
    sayWhyEmpty(text.trimmed());
    if (isFirst)
        m_table.openFirst(m_rows);
    else
        m_table.openFound(m_rows, text.trimmed(), atMost);
    showWhetherAll(isFirst ? m_table.atFirst() : atMost);
}

// What is missing: a record at all, or one that was looked for.
void TPublicInfo::sayWhyEmpty(const QString &wanted)
{
    const QString adds = captionOf(m_table.kind().adds).text;
    m_grid->setEmptyText(wanted.isEmpty() ? u"这里没有记录，可以点“%1”建立"_s.arg(adds)
                                          : u"没有找到“%1”，请换个编号、名称或助记码再找"_s.arg(wanted));
}

void TPublicInfo::showWhetherAll(int atMost)
{
    m_isPart = atMost > 0 && m_rows.count() == atMost;
    if (m_isPart)
        m_grid->setFooterNote(u"只显示前%1条，按回车显示全部"_s.arg(atMost));
}

void TPublicInfo::showWhere(const QString &condition, const Values &values)
{
    m_shownClass.clear();
    m_isPart = false;
    m_table.openWhere(m_rows, condition, values);
}

void TPublicInfo::moveTo(const QString &classId)
{
    QStringList ids, names;
    for (const int row : m_grid->selectedRows()) {
        ids += m_rows.textAt(row, m_table.keyColumn());
        names += m_rows.textAt(row, m_table.nameColumn());
    }
    m_table.move(ids, classId);
    m_session.log(m_table.caption(),
        u"移到分类“%1”: %2 条 %3"_s.arg(m_tree->item(classId)->text(0))
            .arg(ids.size())
            .arg(names.join(u'、').left(300)));
    if (m_table.kind().staysAfterMove)
        return m_rows.refresh();
    m_shownClass.clear();
    m_tree->select(classId);
    m_tree->currentItem()->setExpanded(true);
    showClass();
}

// --- what is done with them ---

void TPublicInfo::addRecord()
{
    const MasterClass to = classOfNew();
    enter({ .to = to, .place = placeOf(to) });
}

void TPublicInfo::addFilled(
    const std::function<void(Dataset &)> &fill, const std::function<void(const QString &)> &alsoStore)
{
    const MasterClass to = classOfNew();
    enter({ .to = to, .place = placeOf(to), .fill = fill, .alsoStore = alsoStore });
}

void TPublicInfo::editRecord()
{
    if (m_rows.isEmpty())
        return;
    const QString id = m_rows.text(m_table.keyColumn());
    if (id == u"admin"_s)
        throw Refused(u"系统管理员不允许编辑!"_s);
    followRow();
    enter({ .id = id, .place = placeOf(m_table.kind().followsRow ? currentClass() : MasterClass()) });
}

MasterClass TPublicInfo::classOfNew()
{
    if (m_table.kind().own.isEmpty() || m_rows.text(m_table.keyColumn()) != m_table.kind().own)
        followRow();
    const MasterClass to = currentClass();
    m_table.mayAdd(to);
    return to;
}

// To the class of the current row, without listing it.
void TPublicInfo::followRow()
{
    const QString id = m_rows.text(u"FlfaID");
    if (!m_table.kind().followsRow || !m_tree || !m_tree->item(id))
        return;
    m_shownClass = id;
    m_tree->select(id);
    m_shownClass.clear();
}

QString TPublicInfo::placeOf(const MasterClass &shown) const { return m_classes ? shown.caption : m_table.caption(); }

void TPublicInfo::enter(RecordEntry entry)
{
    using enum MasterListKind::AfterEntry;
    QStringList ids;
    entry.onStored = [&ids](const QString &id) { ids += id; };
    enterRecord(this, m_session, m_table, entry);
    if (ids.isEmpty())
        return;
    const MasterListKind::AfterEntry shown = m_table.kind().afterEntry;
    if ((shown == SameList || (shown == ChangedRowAlone && entry.id.isEmpty()))
        && std::all_of(ids.cbegin(), ids.cend(), [this](const QString &id) {
               return m_rows.refreshRow({ { m_table.keyColumn(), id } });
           }))
        return;
    m_shownClass.clear();
    m_isPart = true;
    m_table.openThese(m_rows, ids);
    m_rows.locate({ { m_table.keyColumn(), ids.last() } });
}

void TPublicInfo::save()
{
    m_rows.post();
    tell(this, u"保存成功!"_s, Sign::Info);
}

void TPublicInfo::remove()
{
    if (m_rows.isEmpty())
        return;
    if (m_rows.text(m_table.keyColumn()) == u"admin"_s)
        throw Refused(u"系统管理员不允许删除!"_s);
    if (m_table.kind().onlyHeadOfficeDeletes && !m_session.branch().isHeadOffice)
        throw Refused(u"分店不能删除资料!"_s);
    if (m_table.kind().beforeDelete)
        m_table.kind().beforeDelete(m_rows);
    const QString lost = m_table.kind().isLost ? m_table.kind().isLost(m_rows) : QString();
    if (!ask(this, u"确定要删除:"_s + m_rows.text(m_table.nameColumn()) + u"吗？"_s + lost,
            { .buttons = Question::OkCancel }))
        return;
    m_table.remove(m_rows, lost);
    m_rows.refresh();
    if (m_rows.isEmpty() && m_shownClass.isEmpty()) { // it was found, or had just been entered: there are others
        m_wanted->clear();
        find({}, foundWhileTyping);
    }
    tell(this, u"删除成功!"_s, Sign::Info);
}
