#include "client/shell/administration/RoleSettings.h"

#include "client/shell/RecordPicker.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"

#include <QTabWidget>

using namespace Qt::StringLiterals;

namespace {

// Rows that belong to a role through a table that links both.
struct LinkKind
{
    QString linkTable;
    QString key; // of the rows, in both tables
    QString rows; // all that could belong to it; a statement
    QList<GridColumn> columns;
    QString add, remove, clear; // captions
    QString mayRemove, mayClear; // questions
    QString pickerLayout, pickerTitle;
};

LinkKind members()
{
    return { .linkTable = u"S_JueSe_UserList"_s,
        .key = u"ZhyID"_s,
        .rows
        = u"select ZhyName, ZhyCode, LoginName, zjm, ZhyID from S_Info_ZhiYuan where beactive = '是' and isno_czy = '是' order by ZhyName"_s,
        .columns = { { .field = u"ZhyName"_s, .title = u"用户名称"_s, .width = 140 },
            { .field = u"ZhyCode"_s, .title = u"用户编号"_s, .width = 120 },
            { .field = u"LoginName"_s, .title = u"登录名"_s, .width = 120 },
            { .field = u"zjm"_s, .title = u"助记码"_s } },
        .add = u"添 加(&A)"_s,
        .remove = u"删 除(&D)"_s,
        .clear = u"清空全部(F7)"_s,
        .mayRemove = u"确定删除用户吗?"_s,
        .mayClear = u"确定清空全部用户吗？"_s,
        .pickerLayout = u"JueSe_AddUser"_s,
        .pickerTitle = u"添加角色用户"_s };
}

LinkKind groups()
{
    return { .linkTable = u"S_JueSe_QuanXianList"_s,
        .key = u"qxID"_s,
        .rows = u"select qxName, qxCode, zjm, qxID from S_Info_QuanXian where beactive = '是' order by qxCode"_s,
        .columns = { { .field = u"qxName"_s, .title = u"权限组名称"_s, .width = 200 },
            { .field = u"qxCode"_s, .title = u"权限组编号"_s, .width = 120 },
            { .field = u"zjm"_s, .title = u"助记码"_s } },
        .add = u"添 加(&J)"_s,
        .remove = u"删 除(&K)"_s,
        .clear = u"清空全部(F8)"_s,
        .mayRemove = u"确定删除权限组吗?"_s,
        .mayClear = u"确定清空全部角色对应权限组吗？"_s,
        .pickerLayout = u"JueSe_AddPermission"_s,
        .pickerTitle = u"添加权限组"_s };
}

class LinkList : public Page
{
public:
    LinkList(Session &session, const QString &roleId, const LinkKind &kind)
        : m_session(session)
        , m_role(roleId)
        , m_kind(kind)
        , m_rows(session.database())
    {
        setCommands({ { .caption = kind.add, .work = [this] { add(); } },
            { .caption = kind.remove, .work = [this] { remove(); } },
            { .caption = kind.clear, .work = [this] { clear(); } } });
        m_grid = new Grid;
        m_grid->setColumns(kind.columns);
        m_grid->setReadOnly(true);
        m_grid->setMultiSelect(true);
        m_grid->setFooter(true);
        m_grid->setDataset(&m_rows);
        setContent(m_grid);
        read(m_rows, true);
    }

private:
    void read(Dataset &rows, bool linked)
    {
        rows.open(u"select * from ("_s + m_kind.rows + u") r where "_s + (linked ? QString() : u"not "_s)
                + u"exists (select from "_s + m_kind.linkTable + u" l where l.jsID = :role and l."_s + m_kind.key
                + u" = r."_s + m_kind.key + u')',
            { { u"role"_s, m_role } });
    }

    void add()
    {
        checkMayAppoint(m_session, m_role);
        Dataset offered(m_session.database());
        read(offered, false);
        TFrmCommSelectDataSetRecord picker(
            this, m_session, offered, m_kind.pickerLayout, m_kind.pickerTitle, { .several = true });
        if (!picker.pick())
            return;
        changeRights(m_session, u"S_Info_JueSe"_s, [&] {
            m_session.database().run(u"insert into "_s + m_kind.linkTable + u" (jsID, "_s + m_kind.key
                    + u") select :role, unnest(string_to_array(:keys, ',')) on conflict do nothing"_s,
                { { u"role"_s, m_role }, { u"keys"_s, keysOf(picker.grid()) } });
        });
        read(m_rows, true);
    }

    void remove()
    {
        checkMayAppoint(m_session, m_role);
        if (m_rows.isEmpty() || !ask(this, m_grid->naming(m_kind.mayRemove), { .buttons = Question::OkCancel }))
            return;
        changeRights(m_session, u"S_Info_JueSe"_s,
            [&] { unlink(u" and "_s + m_kind.key + u" = any(string_to_array(:keys, ','))"_s, keysOf(*m_grid)); });
        read(m_rows, true);
    }

    void clear()
    {
        checkMayAppoint(m_session, m_role);
        if (m_rows.isEmpty() || !ask(this, m_kind.mayClear, { .buttons = Question::OkCancel }))
            return;
        changeRights(m_session, u"S_Info_JueSe"_s, [&] { unlink({}, {}); });
        read(m_rows, true);
    }

    QString keysOf(const Grid &grid) const
    {
        QStringList keys;
        for (const int row : grid.selectedRows())
            keys += grid.dataset()->textAt(row, m_kind.key);
        return keys.join(u',');
    }

    void unlink(const QString &which, const QString &keys)
    {
        m_session.database().run(u"delete from "_s + m_kind.linkTable + u" where jsID = :role"_s + which,
            { { u"role"_s, m_role }, { u"keys"_s, keys } });
    }

    Session &m_session;
    QString m_role;
    LinkKind m_kind;
    Dataset m_rows;
    Grid *m_grid;
};

} // namespace

TFrmPermissionSettings_JueSe::TFrmPermissionSettings_JueSe(Session &session, const QString &roleId, QWidget *at)
    : Dialog(at, u"角色权限设置"_s)
{
    const Rows role = session.database().run(
        u"select jsCode, jsName from S_Info_JueSe where jsID = :id"_s, { { u"id"_s, roleId } });
    setWindowTitle(u"角色权限设置 - "_s + role.first().text(u"jsCode") + u' ' + role.first().text(u"jsName"));
    auto *const pages = new QTabWidget;
    pages->addTab(new LinkList(session, roleId, members()), u"角色信息"_s);
    pages->addTab(new LinkList(session, roleId, groups()), u"权限组操作设置"_s);
    content()->addWidget(pages);
    resize(680, 520);
    addCancel(u"关闭(&X)"_s);
}
