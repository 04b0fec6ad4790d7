#include "client/shell/administration/GroupRights.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Tree.h"

#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QSplitter>
#include <QToolBar>

using namespace Qt::StringLiterals;

static QString titleFor(const QString &title, Session &session, const QString &groupId)
{
    const Rows group = session.database().run(
        u"select qxCode, qxName from S_Info_QuanXian where qxID = :id"_s, { { u"id"_s, groupId } });
    return title + u" - "_s + group.first().text(u"qxCode") + u' ' + group.first().text(u"qxName");
}

// What somebody has ticked and unticked, so that what a colleague gives and takes meanwhile stays: as inputs of both
// statements. Ids have no comma.
static Values changes(const QString &group, const QSet<QString> &before, const QSet<QString> &now)
{
    const auto listed = [](const QSet<QString> &ids) { return QStringList(ids.cbegin(), ids.cend()).join(u','); };
    return { { u"group"_s, group }, { u"taken"_s, listed(before - now) }, { u"given"_s, listed(now - before) } };
}

TFrmPermissionSettings_CaoZuo::TFrmPermissionSettings_CaoZuo(Session &session, const QString &groupId, QWidget *at)
    : Dialog(at, titleFor(u"权限组操作项设置"_s, session, groupId))
    , m_session(session)
    , m_group(groupId)
{
    m_tree = new Tree(look::menuTreeRow);
    m_tree->setCheckable(true);
    resize(480, 600);

    auto *const commands = new Commands(this);
    const auto tickAll = [this](Qt::CheckState state) {
        for (int i = 0; i < m_tree->topLevelItemCount(); ++i)
            m_tree->topLevelItem(i)->setCheckState(0, state);
    };
    commands->add({ { .caption = u"全选"_s, .work = [=] { tickAll(Qt::Checked); }, .shortcut = { u"Ctrl+A"_s } },
        { .caption = u"全不选"_s, .work = [=] { tickAll(Qt::Unchecked); }, .shortcut = { u"Ctrl+U"_s } } });
    content()->addWidget(commands->makeToolBar());
    content()->addWidget(m_tree, 1);

    if (m_group == u"admin"_s) { // and nothing to save, which would take all rights away
        auto *const note = new QLabel(u"系统管理员默认所有权限，不需要添加功能权限!"_s);
        look::setText(note, look::Text::Wrong);
        content()->addWidget(note);
        addCancel(u"关闭(&X)"_s);
        return;
    }
    fillTree();
    addConfirm(u"保 存"_s, [this] { save(); });
    addCancel();
    keepTyped([this] { return ticked() != m_given; });
}

void TFrmPermissionSettings_CaoZuo::fillTree()
{
    const Rows rows = m_session.database().run(uR"(
        select m.*, exists (select from S_QuanXian_FunctionList f where f.qxID = :group and f.gnbh = m.gnbh) as granted
        from S_MainMenu m order by NodeAbsoluteIndex)"_s,
        { { u"group"_s, m_group } });
    m_tree->fill(treeRows(rows, u"ID", u"PID", u"MenuName"));
    QStringList granted;
    for (const Rows::Row row : rows)
        if (row.value(u"granted").toBool() && row.integer(u"NodeLeaf") == 1) {
            granted += row.text(u"ID");
            m_given += row.text(u"gnbh");
        }
    m_tree->setChecked(granted);
}

QSet<QString> TFrmPermissionSettings_CaoZuo::ticked() const
{
    QSet<QString> functions;
    for (const QString &id : m_tree->idsWith(Qt::Checked))
        if (const Values entry = Tree::hidden(m_tree->item(id)); entry.value(u"NodeLeaf").toInt() == 1)
            functions += entry.value(u"gnbh").toString();
    return functions;
}

void TFrmPermissionSettings_CaoZuo::save()
{
    const Values now = changes(m_group, m_given, ticked());
    changeRights(m_session, u"S_Info_QuanXian"_s, [&] {
        m_session.database().runTogether({ { u"select from S_Info_QuanXian where qxID = :group for update"_s, now },
            { u"delete from S_QuanXian_FunctionList where qxID = :group and gnbh = any(string_to_array(:taken, ','))"_s,
                now },
            { u"insert into S_QuanXian_FunctionList (qxID, gnbh, gnlx, mkbh) "
              "select :group, unnest(string_to_array(:given, ',')), 'M', 'A' on conflict do nothing"_s,
                now },
            { u"delete from S_PermissionMenu where qxID = :group"_s, now },
            { uR"(
                with recursive entry as (
                    select m.* from S_MainMenu m join S_QuanXian_FunctionList f using (gnbh)
                    where f.qxID = :group and m.NodeLeaf = 1
                    union
                    select m.* from S_MainMenu m join entry on entry.PID = m.ID)
                insert into S_PermissionMenu (qxID, ID, MenuName, PID) select :group, ID, MenuName, PID from entry)"_s,
                now } });
    });
    tell(this, u"保存成功!"_s, Sign::Info);
}

TFrmPermissionList_gnbh_CaoZuo::TFrmPermissionList_gnbh_CaoZuo(Session &session, const QString &groupId, QWidget *at)
    : Dialog(at, titleFor(u"功能权限和操作项对应表"_s, session, groupId))
    , m_session(session)
    , m_group(groupId)
    , m_functions(session.database())
{
    resize(900, 560);
    m_functions.open(uR"(
        select gnbh, gnmch from S_FunctionModuleList f
        where exists (select from S_QuanXian_FunctionList q where q.qxID = :group and q.gnbh = f.gnbh)
          and exists (select from S_Info_gnbhVSCaoZuo o where o.gnbh = f.gnbh)
        order by gnmch)"_s,
        { { u"group"_s, m_group } });

    auto *const functions = new Grid;
    functions->setColumns({ { .field = u"gnmch"_s, .title = u"功能名称"_s, .width = 320 } });
    functions->setReadOnly(true);
    functions->setFooter(true);
    functions->setEmptyText(u"没有可以设置操作项的功能"_s);
    functions->setDataset(&m_functions);
    applyLayout(
        *functions, session, { KeptLayout::Schemes, u"PermissionList_gnbh_CaoZuo"_s, u"功能模块和操作项列表"_s });

    auto *const find = new QLineEdit;
    find->setPlaceholderText(u"功能查找"_s);
    find->setFixedHeight(look::field);
    connect(find, &QLineEdit::textChanged, this, [this](const QString &text) {
        guarded(this, [&] { m_functions.setFilterText(text.trimmed(), { u"gnmch"_s }); });
    });

    m_operations = new QListWidget;
    auto *const commands = new Commands(this);
    commands->add({ { .caption = u"全选"_s, .work = [this] { tickAll(true); }, .shortcut = { u"Ctrl+A"_s } },
        { .caption = u"全不选"_s, .work = [this] { tickAll(false); }, .shortcut = { u"Ctrl+N"_s } } });

    const auto column = [](const QList<QWidget *> &widgets) {
        auto *const side = new QWidget;
        auto *const layout = new QVBoxLayout(side);
        layout->setContentsMargins({});
        for (QWidget *const widget : widgets)
            layout->addWidget(widget);
        return side;
    };
    auto *const sides = new QSplitter;
    sides->addWidget(column({ find, functions }));
    QToolBar *const ticking = commands->makeToolBar();
    ticking->setFixedHeight(look::field);
    sides->addWidget(column({ ticking, m_operations }));
    content()->addWidget(sides, 1);
    QPushButton *const save = addButton(u"保存(&D)"_s, [this] { this->save(); });
    save->setProperty("mainCommand", true);
    save->setAutoDefault(false); // Enter is for the find box
    addCancel(u"退出(&Q)"_s)->setAutoDefault(false);
    keepTyped([this] {
        keepTicks();
        return !m_changed.isEmpty();
    });

    connect(&m_functions, &Dataset::currentRowChanged, this, [this] {
        keepTicks();
        guarded(this, [this] { showOperations(); });
    });
    showOperations();
}

void TFrmPermissionList_gnbh_CaoZuo::showOperations()
{
    m_operations->clear();
    m_given.clear();
    m_shown.clear(); // without an answer nothing is shown, and nothing taken away
    const QString function = m_functions.text(u"gnbh");
    const Rows rows = m_session.database().run(uR"(
        select c.CaoZuoID, c.CaoZuoName, exists (
            select from S_PermissionList_gnbh_CaoZuo p where (p.qxID, p.gnbh, p.CaoZuoID) = (:group, f.gnbh, c.CaoZuoID)) as granted
        from S_Info_gnbhVSCaoZuo f join S_Info_CaoZuo c using (CaoZuoID) where f.gnbh = :function order by CaoZuoCode)"_s,
        { { u"group"_s, m_group }, { u"function"_s, function } });
    m_shown = function;
    QSet<QString> granted;
    for (const Rows::Row row : rows)
        if (row.value(u"granted").toBool())
            granted += row.text(u"CaoZuoID");
    const Ticks ticks = m_changed.value(m_shown, { granted, granted });
    m_given = ticks.before;
    for (const Rows::Row row : rows) {
        auto *const item = new QListWidgetItem(row.text(u"CaoZuoName"), m_operations);
        item->setData(Qt::UserRole, row.text(u"CaoZuoID"));
        item->setCheckState(ticks.now.contains(row.text(u"CaoZuoID")) ? Qt::Checked : Qt::Unchecked);
    }
}

// Who goes on to the next function saves all of them afterwards.
void TFrmPermissionList_gnbh_CaoZuo::keepTicks()
{
    QSet<QString> ticked;
    for (int i = 0; i < m_operations->count(); ++i)
        if (const QListWidgetItem *const each = m_operations->item(i); each->checkState() == Qt::Checked)
            ticked += each->data(Qt::UserRole).toString();
    if (ticked == m_given)
        m_changed.remove(m_shown);
    else
        m_changed.insert(m_shown, { m_given, ticked });
}

void TFrmPermissionList_gnbh_CaoZuo::tickAll(bool ticked)
{
    for (int i = 0; i < m_operations->count(); ++i)
        m_operations->item(i)->setCheckState(ticked ? Qt::Checked : Qt::Unchecked);
}

void TFrmPermissionList_gnbh_CaoZuo::save()
{
    keepTicks();
    changeRights(m_session, u"S_Info_QuanXian"_s, [&] {
        for (const auto &[function, ticks] : m_changed.asKeyValueRange()) {
            Values now = changes(m_group, ticks.before, ticks.now);
            now.set(u"function"_s, function);
            m_session.database().runTogether(
                { { u"delete from S_PermissionList_gnbh_CaoZuo where qxID = :group "
                    "and gnbh = :function and CaoZuoID = any(string_to_array(:taken, ','))"_s,
                      now },
                    { u"insert into S_PermissionList_gnbh_CaoZuo (qxID, gnbh, CaoZuoID) "
                      "select :group, :function, unnest(string_to_array(:given, ',')) on conflict do nothing"_s,
                        now } });
        }
    });
    m_changed.clear();
    showOperations();
    tell(this, u"保存成功!"_s, Sign::Info);
}
