#include "client/shell/administration/Users.h"

#include "client/shell/ChangePassword.h"
#include "client/shell/Login.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Statement.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QFormLayout>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

static const QString function = u"FrmRights_User"_s;

TFrmRights_User::TFrmRights_User(Session &session)
    : m_session(session)
    , m_users(session.database())
{
    setCommands({ { .caption = u"增加(&A)"_s, .work = [this] { add(); }, .isMain = true },
        { .caption = u"删除(&D)"_s, .work = [this] { takeLogin(); } },
        { .caption = u"更换密码(&P)"_s, .work = [this] { changePassword(); } },
        { .caption = u"刷新(&R)"_s,
            .work =
                [this] {
                    const Values current{ { u"ZhyID"_s, m_users.text(u"ZhyID") } };
                    m_wanted->clear();
                    read();
                    m_users.locate(current);
                } },
        { .caption = u"退出(&Q)"_s, .work = [this] { close(); }, .startsGroup = true } });

    m_list = new Grid;
    m_list->setColumns({ { .field = u"ZhyName"_s, .title = u"用户名称"_s, .width = 200 },
        { .field = u"ZhyCode"_s, .title = u"用户编号"_s, .width = 120 },
        { .field = u"LoginName"_s, .title = u"登录名称"_s, .width = 150 },
        { .field = u"zjm"_s, .title = u"助记码"_s } });
    m_list->setReadOnly(true);
    m_list->setFooter(true);
    m_list->setDataset(&m_users);
    setFocusProxy(m_list);

    m_wanted = new QLineEdit;
    m_wanted->setFixedSize(200, look::field);
    auto *const caption = new QLabel(u"按助记码查找(&F):"_s);
    caption->setBuddy(m_wanted);
    look::setText(caption, look::Text::Label);
    connect(m_wanted, &QLineEdit::returnPressed, this, [this] {
        guarded(this, [this] { read(); });
        m_wanted->selectAll();
    });

    setContent(m_list);
    QHBoxLayout &below = addStrip();
    below.addWidget(caption);
    below.addWidget(m_wanted);
    below.addStretch();
    read();
}

void TFrmRights_User::read()
{
    m_users.open(
        u"select ZhyID, ZhyName, ZhyCode, LoginName, zjm from S_Info_ZhiYuan "
        "where beactive = '是' and isno_czy = '是' "
        "and concat_ws(chr(10), ZhyName, ZhyCode, LoginName, zjm) ilike '%' || :find || '%' order by ZhyName, ZhyCode"_s,
        { { u"find"_s, likePart(m_wanted->text().trimmed()) } });
}

void TFrmRights_User::add()
{
    if (TFrmRights_User_Add(m_session, this).exec() == QDialog::Accepted)
        read();
}

// By the key: of two people with one name only the chosen one loses the login.
void TFrmRights_User::takeLogin()
{
    if (m_users.isEmpty())
        return;
    const QString id = m_users.text(u"ZhyID"), name = m_users.text(u"ZhyName");
    if (id == u"admin"_s)
        throw Refused(u"系统管理员不允许删除!"_s);
    checkInMenu(m_session, function);
    checkMayTakeLogin(m_session, id);
    if (!ask(this, m_list->naming(u"确定要删除用户吗"_s), { .buttons = Question::OkCancel }))
        return;
    m_session.database().transaction([&] {
        m_session.database().run(u"delete from S_JueSe_UserList where ZhyID = :id"_s, { { u"id"_s, id } });
        m_session.database().run(
            u"update S_Info_ZhiYuan set LoginName = '', isno_czy = '否' where ZhyID = :id"_s, { { u"id"_s, id } });
    });
    m_session.log(windowTitle(), u"删除用户:"_s + name);
    read();
    tell(this, u"已经成功删除:"_s + name, Sign::Info);
}

void TFrmRights_User::changePassword()
{
    if (m_users.isEmpty())
        return;
    checkInMenu(m_session, function);
    checkMayGivePassword(m_session, m_users.text(u"ZhyID"));
    const QString name = m_users.text(u"ZhyName");
    TFrmChangePassword dialog(m_session, TFrmChangePassword::Staff, this, m_users.text(u"ZhyID"));
    dialog.setWindowTitle(dialog.windowTitle() + u" - "_s + name);
    if (dialog.exec() == QDialog::Accepted)
        tell(this, u"密码已更换:"_s + name, Sign::Info);
}

TFrmRights_User_Add::TFrmRights_User_Add(Session &session, QWidget *at)
    : Dialog(at, u"增加登录用户"_s)
    , m_session(session)
{
    m_staff = new LookupField(u"cxlkpcmbx_ZhyName"_s);
    m_loginName = new TextField(u"edt_LoginName"_s);
    const auto password = [](const QString &name) {
        auto *const edit = new TextField(name);
        edit->setEchoMode(QLineEdit::Password);
        return edit;
    };
    m_password = password(u"edt_Password"_s);
    m_repeated = password(u"edt_Confirm"_s);

    auto *const form = new QFormLayout;
    form->setLabelAlignment(Qt::AlignRight | Qt::AlignVCenter);
    auto *const fields = new FieldGroup(this);
    const auto row = [&](const QString &caption, auto *edit) {
        fields->add(edit);
        edit->setFixedSize(240, look::dialogField);
        auto *const label = new QLabel(caption);
        look::setText(label, look::Text::Label);
        form->addRow(label, edit);
    };
    row(u"职员名称："_s, m_staff);
    row(u"登  录 名："_s, m_loginName);
    row(u"口      令："_s, m_password);
    row(u"确认口令："_s, m_repeated);
    row(u"角      色："_s, m_role = new ChoiceField(u"role"_s));
    QStringList roles;
    for (const Rows::Row role : session.database().run(u"select jsName from S_Info_JueSe order by jsCode"_s))
        roles += role.text(u"jsName");
    m_role->setValues(roles);
    m_role->setListedOnly(true);
    content()->addLayout(form);
    QPushButton *const confirm = addConfirm(u"确 定"_s, [this] { save(); });
    addCancel(u"取 消"_s);
    keepTyped(*fields);
    fields->onEnd = [confirm] { confirm->click(); };

    QList<QStringList> staff;
    for (const Rows::Row row :
        session.database().run(u"select ZhyName, ZhyCode, zjm, ZhyID from S_Info_ZhiYuan "
                               "where beactive = '是' and isno_czy = '否' order by ZhyName, ZhyCode"_s))
        staff += { row.text(u"ZhyName"), row.text(u"ZhyCode"), row.text(u"zjm"), row.text(u"ZhyID") };
    m_staff->setRows({ u"职员名称"_s, u"职员编号"_s, u"助记码"_s }, staff);
    m_staff->onEdited = [this] {
        const QStringList chosen = m_staff->row();
        m_role->Field::setText({});
        if (chosen.isEmpty())
            return;
        m_loginName->Field::setText(GetPinyinInitials(chosen.first()));
        m_role->Field::setText(
            m_session.database()
                .run(u"select jsName from S_JueSe_UserList join S_Info_JueSe using (jsID) where ZhyID = :id "
                     "order by jsCode limit 1"_s,
                    { { u"id"_s, chosen.value(3) } })
                .first()
                .text(u"jsName"));
    };
}

void TFrmRights_User_Add::save()
{
    Database &database = m_session.database();
    const QString loginName = m_loginName->text();
    const auto refuse = [](QLineEdit *at, const QString &text) {
        at->setFocus();
        at->selectAll();
        throw Refused(text);
    };
    if (loginName.isEmpty())
        refuse(m_loginName, u"注册名不能为空!"_s);
    if (m_password->QLineEdit::text() != m_repeated->QLineEdit::text())
        refuse(m_password, u"密码输入不一致,请重新输入!"_s);
    if (m_password->text().isEmpty())
        refuse(m_password, u"密码不能为空,请重新填写!"_s);
    if (!database
             .run(u"select from S_Info_ZhiYuan where beactive = '是' and lower(LoginName) = lower(:name)"_s,
                 { { u"name"_s, loginName } })
             .isEmpty())
        refuse(m_loginName, u"注册名已经存在,请换个名字试试!"_s);
    const QStringList chosen = m_staff->row();
    if (chosen.isEmpty())
        refuse(m_staff, u"职员名称不存在，请重新填写!\n新职员请先在“员工信息管理”里增加。"_s);
    if (m_role->text().isEmpty() && m_session.user().isAdministrator) {
        m_role->setFocus();
        throw Refused(u"请选择角色，没有角色的用户登录后看不到任何菜单!"_s);
    }
    m_role->tidy();

    const Rows roles
        = database.run(u"select jsID from S_Info_JueSe where jsName = :role "
                       "union select jsID from S_JueSe_UserList where ZhyID = :id"_s, // from an earlier login
            { { u"role"_s, m_role->text() }, { u"id"_s, chosen.value(3) } });
    for (const Rows::Row role : roles)
        checkMayAppoint(m_session, role.text(u"jsID"));

    changeRights(m_session, function, [&] {
        const Rows staff = database.run(u"update S_Info_ZhiYuan set LoginName = :name, isno_czy = '是' "
                                        "where beactive = '是' and isno_czy = '否' and ZhyID = :id returning ZhyID"_s,
            { { u"name"_s, loginName }, { u"id"_s, chosen.value(3) } });
        if (staff.isEmpty())
            refuse(m_staff, u"职员名称不存在，请重新填写!\n新职员请先在“员工信息管理”里增加。"_s);
        database.run(
            u"insert into S_JueSe_UserList (jsID, ZhyID) select jsID, :id from S_Info_JueSe where jsName = :role "
            "on conflict do nothing"_s,
            { { u"id"_s, chosen.value(3) }, { u"role"_s, m_role->text() } });
        storePassword(database, staff.first().text(u"ZhyID"), m_password->text());
    });
    m_session.log(windowTitle(), u"增加用户:%1 %2 %3"_s.arg(chosen.first(), loginName, m_role->text()).trimmed());
    if (roles.isEmpty())
        tell(this, u"用户已增加，还没有角色，登录后看不到任何菜单。\n请系统管理员在“角色管理”里把他加入一个角色。"_s);
}
