#include "client/shell/ChangePassword.h"

#include "client/shell/Login.h"
#include "client/shell/Session.h"
#include "platform/widgets/FieldGroup.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

TFrmChangePassword::TFrmChangePassword(Session &session, For whom, QWidget *at, const QString &staffId)
    : Dialog(at, whom == NewAdministrator ? u"设置管理员密码"_s : u"更换密码"_s)
    , m_session(session)
    , m_whom(whom)
    , m_fields(new FieldGroup(this))
    , m_staff(whom == LoggedInUser       ? session.user().id
              : whom == NewAdministrator ? u"admin"_s
                                         : staffId)
{
    setMinimumWidth(360);
    if (whom == NewAdministrator) {
        auto *const note = new QLabel(
            u"这是第一次使用。请为管理员（用户名 admin）设置密码，\n以后用它登录，并为其他人员开通用户。"_s);
        look::setText(note, look::Text::Note);
        content()->addWidget(note);
        content()->addSpacing(8);
    } else if (whom == LoggedInUser) {
        m_old = addPassword(u"原密码"_s, u"edt_OldPassword"_s);
    }
    m_new = addPassword(u"新密码"_s, u"edt_NewPassword"_s);
    m_again = addPassword(u"再输入一次新密码"_s, u"edt_AgainPassword"_s);
    QPushButton *const confirm = addConfirm(u"确定(&Z)"_s, [this] { save(); });
    m_fields->onEnd = [confirm] { confirm->click(); };
    addCancel();
}

QLineEdit *TFrmChangePassword::addPassword(const QString &caption, const QString &name)
{
    auto *const label = new QLabel(caption);
    look::setText(label, look::Text::Label);
    auto *const edit = new TextField(name);
    m_fields->add(edit);
    edit->setEchoMode(QLineEdit::Password);
    edit->setFixedHeight(look::dialogField);
    content()->addWidget(label);
    content()->addWidget(edit);
    return edit;
}

void TFrmChangePassword::save()
{
    if (m_new->text().trimmed() != m_again->text().trimmed()) {
        m_new->setFocus();
        throw Refused(u"两次输入的新密码不一致,请重新填写!"_s);
    }
    if (m_whom == LoggedInUser) {
        m_old->setFocus(); // where it stays when that is wrong
        checkedLogin(m_session, m_session.user().loginName, m_old->text(), windowTitle());
    }
    if (m_whom != NewAdministrator)
        storePassword(m_session.database(), m_staff, m_new->text());
    else if (!storeFirstPassword(m_session.database(), m_new->text()))
        return tell(this, u"管理员密码刚才已在另一台电脑上设置，请用那个密码登录。"_s);
    m_session.log(windowTitle(), u"密码已更换"_s); // the title says whose
    if (m_whom == LoggedInUser)
        tell(this, u"密码已更换，下次登录请用新密码。"_s, Sign::Info);
}
