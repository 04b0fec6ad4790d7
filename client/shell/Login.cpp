#include "client/shell/Login.h"

#include "client/shell/Emblem.h"
#include "client/shell/Passwords.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QDesktopServices>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>
#include <QUrl>

using namespace Qt::StringLiterals;

static void keepPassword(Database &database, const QString &staffId, const QString &password)
{
    database.run(u"update S_Info_ZhiYuan set pass = :pass where ZhyID = :id"_s,
        { { u"pass"_s, storedPassword(password) }, { u"id"_s, staffId } });
}

User checkedLogin(Session &session, const QString &loginName, const QString &password, const QString &window)
{
    const Rows found = session.database().run(uR"(
        select z.*, exists (select from S_JueSe_UserList u where u.ZhyID = z.ZhyID and u.jsID = 'admin') as administrator
        from S_Info_ZhiYuan z where beactive = '是' and lower(trim(LoginName)) = lower(trim(:name)))"_s,
        { { u"name"_s, loginName } });
    if (found.isEmpty() || loginName.trimmed().isEmpty())
        throw LoginRefused(LoginRefused::Name, u"用户名填写错误,请重新输入用户名!"_s);

    const Rows::Row staff = found.first();
    if (!passwordFits(session, { window, staff.text(u"LoginName") }, staff.text(u"pass"), password))
        throw LoginRefused(LoginRefused::Password,
            staff.text(u"pass").isEmpty() ? u"您还没有密码,请找管理员设置!"_s : u"密码输入错误,请重新输入密码!"_s);
    if (isOldForm(staff.text(u"pass")))
        keepPassword(session.database(), staff.text(u"ZhyID"), password);

    return { .id = staff.text(u"ZhyID"),
        .code = staff.text(u"ZhyCode"),
        .name = staff.text(u"ZhyName"),
        .loginName = staff.text(u"LoginName"),
        .level = staff.text(u"InfoLevel"),
        .department = staff.text(u"suoshubumen"),
        .team = staff.text(u"custom_bzname"),
        .isReviewer = staff.isYes(u"isno_shky"),
        .isAdministrator = staff.value(u"administrator").toBool() };
}

void storePassword(Database &database, const QString &staffId, const QString &password)
{
    if (password.trimmed().isEmpty())
        throw Refused(u"密码不能为空,请重新填写!"_s);
    constexpr int leastLetters = 6;
    const Rows administers = database.run(
        u"select from S_JueSe_UserList where jsID = 'admin' and ZhyID = :id"_s, { { u"id"_s, staffId } });
    if (password.trimmed().size() < leastLetters && !administers.isEmpty()) // he may do everything
        throw Refused(u"管理员的密码至少 %1 位，请重新填写!"_s.arg(leastLetters));
    keepPassword(database, staffId, password);
}

bool storeFirstPassword(Database &database, const QString &password)
{
    bool isFirst = false;
    database.transaction([&] {
        isFirst = !database.run(u"select from S_Info_ZhiYuan where ZhyID = 'admin' and trim(pass) = '' for update"_s)
                       .isEmpty();
        if (isFirst)
            storePassword(database, u"admin"_s, password);
    });
    return isFirst;
}

void checkStillAllowed(const Session &session)
{
    const Rows taken = session.database().recall(
        u"select from S_Info_ZhiYuan where ZhyID = :id and (beactive <> '是' or trim(LoginName) = '')"_s,
        { { u"id"_s, session.user().id } });
    if (!taken.isEmpty())
        throw Refused(u"您的登录已被取消，不能再开始新的业务。请与系统管理员联系。"_s);
}

bool lacksAdministratorPassword(Database &database)
{
    return !database.run(u"select from S_Info_ZhiYuan where ZhyID = 'admin' and beactive = '是' and trim(pass) = ''"_s)
                .isEmpty();
}

TFrmLogin::TFrmLogin(Session &session, QWidget *parent)
    : QDialog(parent)
    , m_session(session)
{
    setWindowTitle(u"用户登录"_s);
    setFixedSize(600, 340);

    auto *const emblem = new EmblemPanel(
        session.title(), session.branch().company.isEmpty() ? session.branch().name : session.branch().company);
    emblem->setFixedWidth(250);

    const auto label = [](const QString &text, look::Text kind) {
        auto *const label = new QLabel(text);
        look::setText(label, kind);
        return label;
    };
    const auto edit = [this](const QString &name) {
        auto *const edit = new QLineEdit;
        edit->setObjectName(name);
        edit->setFixedHeight(look::confirmButton);
        connect(edit, &QLineEdit::textEdited, this, [this] { say({}); });
        return edit;
    };
    m_name = edit(u"edt_UserName"_s);
    m_password = edit(u"edt_Password"_s);
    m_password->setEchoMode(QLineEdit::Password);
    m_message = label({}, look::Text::Wrong);
    m_message->setObjectName(u"lbl_tishi"_s);
    m_message->setFixedHeight(28);

    auto *const enter = new QPushButton(u"登录"_s);
    auto *const leave = new QPushButton(u"退出"_s);
    enter->setObjectName(u"btn_Login"_s);
    enter->setProperty("mainCommand", true);
    for (QPushButton *const button : { enter, leave })
        button->setAutoDefault(false); // Enter in the name goes on to the password
    connect(enter, &QPushButton::clicked, this, [this] { guarded(this, [this] { logIn(); }); });
    connect(leave, &QPushButton::clicked, this, [this] { cancel(); });

    auto *const buttons = new QHBoxLayout;
    buttons->setSpacing(look::buttonGap);
    for (QPushButton *const button : { enter, leave }) {
        button->setFixedHeight(34);
        buttons->addWidget(button, 1);
    }

    auto *const below = new QHBoxLayout;
    below->addWidget(label(u"V202411"_s, look::Text::Small));
    below->addStretch();
    if (const QString address = session.setting(u"系统信息"_s, u"官方网址"_s);
        !address.isEmpty() && !session.isDeviceEdition()) {
        auto *const website = new QLabel(u"<a href='site'>官方网站</a>"_s);
        website->setFocusPolicy(Qt::NoFocus);
        connect(website, &QLabel::linkActivated, this,
            [address] { QDesktopServices::openUrl(QUrl::fromUserInput(address)); });
        below->addWidget(website);
    }

    m_server = new QToolButton;
    m_server->setText(u"服务器设置(&S)"_s);
    m_server->setAutoRaise(true);
    m_server->setFocusPolicy(Qt::TabFocus);
    m_server->hide();
    connect(m_server, &QToolButton::clicked, this, [this] { guarded(this, m_changeServer); });
    below->addWidget(m_server);

    auto *const right = new QVBoxLayout;
    right->setContentsMargins(32, 28, 32, 16);
    right->setSpacing(4);
    right->addWidget(label(u"用户登录"_s, look::Text::Heading));
    right->addSpacing(10);
    right->addWidget(label(u"用户名"_s, look::Text::Label));
    right->addWidget(m_name);
    right->addSpacing(8);
    right->addWidget(label(u"密码"_s, look::Text::Label));
    right->addWidget(m_password);
    right->addSpacing(4);
    right->addWidget(m_message);
    right->addSpacing(4);
    right->addLayout(buttons);
    right->addStretch();
    right->addLayout(below);

    auto *const all = new QHBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(emblem);
    all->addLayout(right, 1);

    connect(m_name, &QLineEdit::returnPressed, m_password, [this] { focusToRetype(m_password); });
    connect(m_password, &QLineEdit::returnPressed, enter, &QPushButton::click);
}

void TFrmLogin::offerServer(const std::function<void()> &change)
{
    m_changeServer = change;
    m_server->show();
}

void TFrmLogin::say(const QString &text, QLineEdit *wrongField)
{
    m_message->setText(text);
    for (QLineEdit *const edit : { m_name, m_password }) {
        edit->setProperty("invalid", edit == wrongField);
        edit->update();
    }
    if (wrongField) {
        wrongField->setFocus();
        wrongField->selectAll();
    }
}

void TFrmLogin::logIn()
{
    m_session.log(windowTitle(), u"开始登陆"_s);
    if (m_name->text().trimmed().isEmpty())
        return say(u"用户名不能为空,请重新填写!"_s, m_name);
    if (m_password->text().trimmed().isEmpty())
        return say(u"密码不能为空,请重新填写!"_s, m_password);
    try {
        m_session.setUser(checkedLogin(m_session, m_name->text(), m_password->text()));
    } catch (const LoginRefused &refused) {
        if (refused.field == LoginRefused::Name)
            m_session.log(windowTitle(), u"登录失败: "_s + m_name->text().trimmed());
        return say(refused.text, refused.field == LoginRefused::Name ? m_name : m_password);
    }
    m_session.log(windowTitle(), u"登陆成功: "_s + m_session.user().loginName);
    accept();
}

void TFrmLogin::cancel()
{
    m_session.log(windowTitle(), u"退出登陆"_s);
    reject();
}
