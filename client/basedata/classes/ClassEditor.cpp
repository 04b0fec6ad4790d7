/*
 * Edits one classification scheme: the tree of its classes and a head with name and rule. Adding,
 * editing, deleting and moving go to the scheme at once, and the tree is then read anew, so nodes
 * don't outlive a change and are remembered by id. Saving sends the head together with the places
 * of all classes as the tree shows them. m_saved keeps what was shown after the last load or save
 * through store(), and leave() compares with it.
 */
#include "client/basedata/classes/ClassEditor.h"

#include "client/basedata/classes/ClassDialog.h"
#include "client/shell/CodeNumbers.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Tree.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>
#include <QSplitter>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

QString codeOf(const QTreeWidgetItem *node) { return Tree::hidden(node).value(u"FlCode").toString().trimmed(); }
QString nameOf(const QTreeWidgetItem *node) { return Tree::hidden(node).value(u"FlName").toString().trimmed(); }

// Counts from 0 for a class at the top. No node gives -1, so add() reaches level 0 by adding one
// when there is nothing above.
int levelOf(const QTreeWidgetItem *node)
{
    int level = -1;
    for (; node; node = node->parent())
        ++level;
    return level;
}

// After the last number it begins again: some may be free there.
QString codeAfter(const QString &code)
{
    try {
        return IncrementTrailingNumber(code);
    } catch (const Refused &) {
        // Only digits are replaced, so 99 becomes 00 and the length that the dialog checks stays
        // right. This is a proposal, which the user can overtype.
        return QString(code).replace(QRegularExpression(u"\\d"_s), u"0"_s);
    }
}

} // namespace

TFrmInfo_Flfa::TFrmInfo_Flfa(Session &session, const QString &scheme)
    : m_scheme(session, scheme)
{
    addCommands();
    auto *const middle = new QSplitter;
    middle->setChildrenCollapsible(false);
    middle->addWidget(makeTree());
    middle->addWidget(makeHead());
    middle->setSizes({ 400, 600 });
    setContent(middle);
    setFocusProxy(m_tree);
    showHead();
    showClasses();
    // Comes last, because shown() reads the head and the tree, which have to be filled by then.
    m_saved = shown();
}

// --- its parts ---

void TFrmInfo_Flfa::addCommands()
{
    // addBelow is the one command with a name, because makeTree() and clear() switch it on and off
    // by that name.
    setCommands({ { .caption = u"增加(&A)"_s, .work = [this] { addBeside(); }, .isMain = true },
        { .caption = u"增加子项(&Z)"_s, .name = u"addBelow"_s, .work = [this] { addBelow(); } },
        { .caption = u"编辑(&E)"_s, .work = [this] { edit(); } },
        { .caption = u"保存(&S)"_s, .work = [this] { save(); } },
        { .caption = u"向上"_s, .work = [this] { move(true); }, .shortcut = { u"Ctrl+Up"_s }, .startsGroup = true },
        { .caption = u"向下"_s, .work = [this] { move(false); }, .shortcut = { u"Ctrl+Down"_s } },
        { .caption = u"刷新(&R)"_s, .work = [this] { showClasses(m_tree->currentId()); }, .startsGroup = true },
        { .caption = u"删除(&D)"_s, .work = [this] { remove(); } },
        { .caption = u"退出(&Q)"_s, .work = [this] { leave(); }, .startsGroup = true } });
}

QWidget *TFrmInfo_Flfa::makeTree()
{
    m_tree = new Tree(look::classTreeRow);
    // Who comes with the keys is told why there can't be any below; a grey command would say nothing.
    connect(
        m_tree, &Tree::currentItemChanged, this, [this] { commands().setUsable(u"addBelow", m_tree->currentItem()); });
    // A click first changes the current item and then arrives here, so for the mouse the stricter
    // test by level has the last word.
    connect(m_tree, &Tree::itemClicked, this,
        [this](const QTreeWidgetItem *node) { commands().setUsable(u"addBelow", mayHaveChildren(node)); });

    m_tree->setContextMenuPolicy(Qt::ActionsContextMenu);
    auto *const empty = new QAction(u"清空全部"_s, m_tree);
    connect(empty, &QAction::triggered, this, [this] { commanded(this, [this] { clear(); }); });
    m_tree->addAction(empty);
    return m_tree;
}

QWidget *TFrmInfo_Flfa::makeHead()
{
    auto *const panel = new Page;
    m_head = &panel->addFields({ { .name = u"FlfaCode"_s, .caption = u"分类方案编号"_s, .width = 12 },
        { .name = u"FlfaName"_s, .caption = u"分类方案名称"_s, .width = 12 },
        { .name = u"FlfaRule"_s, .caption = u"分级规则"_s, .width = 12 } });
    m_change = new QPushButton;
    connect(m_change, &QPushButton::clicked, this, [this] { commanded(this, [this] { changeHead(); }); });
    m_levels = look::makeLabel({}, look::Text::Value);

    QHBoxLayout &below = panel->addStrip();
    below.addWidget(m_levels, 1);
    below.addWidget(m_change, 0, Qt::AlignTop);
    // The code of the scheme stays locked for good; setHeadOpen() switches the name and the rule
    // alone.
    m_head->field(u"FlfaCode")->setReadOnly(true);
    keepTyped(*m_head);
    setHeadOpen(false);
    return panel;
}

// --- what they show ---

void TFrmInfo_Flfa::showClasses(const QString &selected)
{
    const Rows classes = readClasses(selected);
    // PID is the stored parent and above the one under which the tree shows the class. Where they
    // differ, the stored place couldn't be used. Saving stores the places as shown, because
    // places() goes by the tree.
    for (const Rows::Row row : classes)
        if (row.text(u"above") != row.text(u"PID"))
            tellSoon(this, u"菜单加载失败,请重新调整菜单后保存!"_s, m_tree);
}

// As colleagues have left them; what is stored next begins there.
Rows TFrmInfo_Flfa::readClasses(const QString &selected)
{
    const Rows classes = m_scheme.classes();
    m_tree->fill(treeRows(classes, u"ID", u"above", u"caption"));
    // The top class becomes current first, as a fallback for when selected is empty or names a
    // class that is gone.
    m_tree->setCurrentItem(m_tree->topLevelItem(0));
    m_tree->select(selected);
    return classes;
}

void TFrmInfo_Flfa::showHead()
{
    setWindowTitle(m_scheme.name());
    m_head->setValues(
        { { u"FlfaCode"_s, m_scheme.code() }, { u"FlfaName"_s, m_scheme.name() }, { u"FlfaRule"_s, m_scheme.rule() } });
    m_head->setStored();
    // With levels of 2, 2 and 3 digits the first line tells of 3 levels and 7 digits in all, and
    // the line for the third level ends in three asterisks.
    const QList<int> &levels = m_scheme.levels();
    QStringList lines{ m_scheme.name()
        + u"共有%1级%2位长，每级位数如下图:"_s.arg(levels.size())
              .arg(std::accumulate(levels.cbegin(), levels.cend(), 0)) };
    for (qsizetype i = 0; i < levels.size(); ++i)
        lines += u"第%1级有%2位：%3"_s.arg(i + 1).arg(levels.at(i)).arg(QString(levels.at(i), u'*'));
    m_levels->setText(lines.join(u'\n'));
}

QList<ClassPlace> TFrmInfo_Flfa::places() const
{
    QList<ClassPlace> places;
    for (const QString &id : m_tree->ids()) {
        const QTreeWidgetItem *const above = m_tree->item(id)->parent();
        // A class without a node above it gets RootNode, the parent id that stands for the top.
        places += { id, above ? Tree::id(above) : u"RootNode"_s };
    }
    return places;
}

bool TFrmInfo_Flfa::mayHaveChildren(const QTreeWidgetItem *node) const
{
    // Levels count from 0: in a scheme of three levels a node on level 1 may have children, since
    // 2 is less than 3, and one on level 2 may not.
    return levelOf(node) + 1 < m_scheme.levels().size();
}

// --- changes ---

void TFrmInfo_Flfa::addBeside()
{
    const QTreeWidgetItem *const node = m_tree->currentItem();
    // Proposes the code after that of the current class, which needn't be the last of its row. In
    // an empty tree it is as many zeros as the first level has digits, 00 for two.
    add(node ? node->parent() : nullptr, node ? codeAfter(codeOf(node)) : QString(m_scheme.levels().value(0), u'0'));
}

void TFrmInfo_Flfa::addBelow()
{
    const QTreeWidgetItem *const node = m_tree->currentItem();
    if (!node)
        throw Refused(u"没有子节点!"_s);
    const int children = node->childCount();
    // With children, the code follows that of the last child. Without any, the class's own code
    // gets zeros for the next level: 01 with two more digits gives 0100. Below the last level
    // value() gives 0 and nothing is added.
    add(node,
        children > 0 ? codeAfter(codeOf(node->child(children - 1)))
                     : codeOf(node) + QString(m_scheme.levels().value(levelOf(node) + 1), u'0'));
}

void TFrmInfo_Flfa::add(const QTreeWidgetItem *above, const QString &code)
{
    // The parent is kept by its id, not by its node, because showClasses() fills the tree anew.
    // AddFlfaNode returns the id of the new class, which then becomes the selected one.
    const auto store = [this, parent = Tree::id(above)](const QString &code, const QString &name) {
        showClasses(m_scheme.AddFlfaNode(parent, code, name));
    };
    TFrmInfo_Flfa_Add(this, m_scheme, levelOf(above) + 1, code, u"新名称"_s, store).exec();
}

void TFrmInfo_Flfa::edit()
{
    const QTreeWidgetItem *const node = m_tree->currentItem();
    if (!node)
        return;
    if (nameOf(node) == u"未分类"_s)
        throw Refused(u"系统默认分类,不能编辑!"_s);
    ClassName shown{ codeOf(node), nameOf(node) };
    // shown is captured by reference so that it can be changed between two confirmations of the
    // same dialog; exec() returns before it goes out of scope.
    const auto store = [this, id = Tree::id(node), &shown](const QString &code, const QString &name) {
        try {
            // Passes along what the user was shown, so that a class changed by a colleague
            // meanwhile raises RowChanged instead of being overwritten unseen.
            m_scheme.UpdateFlfaNode(id, shown, { code, name });
        } catch (const RowChanged &) {
            // The tree and shown are brought up to date, and the error goes on to the dialog,
            // which keeps what was typed. Confirming again then compares with the colleague's
            // version and can succeed.
            showClasses(id);
            shown = { codeOf(m_tree->item(id)), nameOf(m_tree->item(id)) }; // now she knows
            throw;
        }
        showClasses(id);
    };
    TFrmInfo_Flfa_Add(this, m_scheme, levelOf(node), shown.code, shown.name, store).exec();
}

void TFrmInfo_Flfa::remove()
{
    const QTreeWidgetItem *const node = m_tree->currentItem();
    if (!node || !ask(this, u"你确认要删除\"%1\"吗?"_s.arg(node->text(0)), { .buttons = Question::OkCancel }))
        return;
    // Must be read before the deletion, since showClasses() replaces the nodes. The selection goes
    // to the line above the deleted class.
    const QString above = Tree::id(m_tree->itemAbove(node));
    m_scheme.DeleteFlfaNode(Tree::id(node));
    showClasses(above);
}

// From the screen only.
void TFrmInfo_Flfa::clear()
{
    if (!ask(this, u"你确认要清空所有分类码？"_s, { .buttons = Question::OkCancel }))
        return;
    // The scheme isn't touched, so a refresh brings the classes back. With no node left, nothing
    // can be added below one.
    m_tree->fill({});
    commands().setUsable(u"addBelow", false);
}

void TFrmInfo_Flfa::move(bool up)
{
    const QString id = m_tree->currentId();
    // The move is worked out on the classes as they are stored now, so a colleague's changes
    // aren't undone by arranging an older tree.
    readClasses(id);
    QList<ClassPlace> moved = places();
    // If MoveFlfaNode gives false, nothing is stored and the selection stays.
    if (!MoveFlfaNode(moved, id, up))
        return;
    m_scheme.arrange(moved);
    showClasses(id);
}

QStringList TFrmInfo_Flfa::shown() const
{
    // Name, rule and the captions in tree order make up the snapshot, so a changed head, a renamed
    // class and a different order all show up in a comparison.
    QStringList shown{ m_head->text(u"FlfaName"), m_head->text(u"FlfaRule") };
    for (const QString &id : m_tree->ids())
        shown += m_tree->item(id)->text(0);
    return shown;
}

void TFrmInfo_Flfa::save()
{
    store();
    tell(this, u"保存分类成功!"_s, Sign::Info);
}

void TFrmInfo_Flfa::store()
{
    m_head->collect();
    // The places are taken from freshly read classes, not from the tree as it stood. Classes that
    // colleagues have added are thus included, and a tree emptied by clear() isn't saved as an
    // empty one.
    readClasses(m_tree->currentId());
    m_scheme.save(m_head->text(u"FlfaName"), m_head->text(u"FlfaRule"), places());
    setHeadOpen(false);
    // Follows the save, because the head is filled from the scheme; earlier it would put the old
    // name and rule back over the typed ones.
    showHead();
    showClasses(m_tree->currentId());
    m_saved = shown();
}

void TFrmInfo_Flfa::leave()
{
    const auto saveAll = [this] {
        checkCommand(this);
        // shown() reads the fields, so text still being typed has to be taken over before the
        // comparison.
        m_head->collect();
        shown() == m_saved ? store() : save(); // who has only looked is told nothing
    };
    if (!mayClose(this, saveAll))
        return;
    showHead(); // what couldn't be saved is given up
    close();
}

void TFrmInfo_Flfa::changeHead()
{
    // One button does two steps: the first press unlocks the name and the rule, the second stores
    // them.
    if (!m_isHeadOpen) {
        setHeadOpen(true);
        tell(this, u"现在可以修改分类名称!"_s, Sign::Info);
        m_head->focus(*m_head->field(u"FlfaName"));
        return;
    }
    m_head->collect();
    // No places go along, as this step is about the head; store() is what sends the order of the
    // classes.
    m_scheme.save(m_head->text(u"FlfaName"), m_head->text(u"FlfaRule"), {});
    // Locked only after the save has gone through. If it throws, the fields stay open with what
    // was typed.
    setHeadOpen(false);
    showHead();
    tell(this, u"修改后保存分类名称成功!"_s, Sign::Info);
}

void TFrmInfo_Flfa::setHeadOpen(bool open)
{
    m_isHeadOpen = open;
    m_change->setText(open ? u"保存"_s : u"修改"_s);
    m_head->field(u"FlfaName")->setReadOnly(!open);
    m_head->field(u"FlfaRule")->setReadOnly(!open);
}
