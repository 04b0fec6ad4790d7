#include "client/retail/screen/CashierLock.h"

#include "client/shell/Passwords.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

class LockDialog : public Dialog
{
public:
    LockDialog(QWidget *at, Session &session, const QString &title, const QString &label, bool mayLeave)
        : Dialog(at, title)
        , m_mayLeave(mayLeave)
    {
        auto *const password = new QLineEdit;
        password->setEchoMode(QLineEdit::Password);
        password->setMinimumSize(280, look::dialogField);
        content()->addWidget(look::makeLabel(label));
        content()->addWidget(password);
        addConfirm(u"确定(&Z)"_s, [this, &session, password] {
            const Rows staff
                = session.database().run(u"select pass from S_Info_ZhiYuan where ZhyID = :id and beactive = '是'"_s,
                    { { u"id"_s, session.user().id } });
            if (staff.isEmpty()) { // her password opens nothing any more
                tell(this, u"此收款员已停用，请主管输入高级口令解锁"_s);
                if (!supervisorAllows(this, session, u"Ls_Pos"_s, u"解锁工作站"_s))
                    throw Refused();
                return;
            }
            password->selectAll(); // what is typed next begins anew
            if (!passwordFits(session, { windowTitle(), session.user().loginName }, staff.first().text(u"pass"),
                    password->text()))
                throw Refused(u"口令错误，请重新输入\n这里要填 %1 登录时用的密码"_s.arg(session.user().loginName));
        });
        if (mayLeave)
            addCancel();
        else
            setWindowFlag(Qt::WindowCloseButtonHint, false);
        password->setFocus();
    }

protected:
    void reject() override
    {
        if (m_mayLeave)
            Dialog::reject();
    }

private:
    bool m_mayLeave;
};

} // namespace

void lockTill(QWidget *at, Session &session)
{
    LockDialog(at, session, u"锁定工作站"_s, u"请输入收款员口令解锁-->>"_s, false).exec();
}

bool passwordTyped(QWidget *at, Session &session)
{
    return LockDialog(at, session, u"交班锁定"_s, u"请输入交班口令（您的登录密码）："_s, true).exec()
        == QDialog::Accepted;
}

Leaving askHowToLeave(QWidget *at)
{
    Dialog dialog(at, u"系统退出提示"_s);
    takeLetters(&dialog);
    dialog.content()->addWidget(
        look::makeLabel(u"离岗后由您继续收款；交班后由下一位收款员登录。"_s, look::Text::Message));
    Leaving answer = Leaving::Stay;
    const auto add = [&](const QString &caption, Leaving meaning) {
        return dialog.addButton(caption, [&answer, &dialog, meaning] {
            answer = meaning;
            dialog.accept();
        });
    };
    add(u"离岗(&L)"_s, Leaving::Away);
    add(u"交班(&J)"_s, Leaving::HandOver);
    QPushButton *const stay = dialog.addCancel(u"取消"_s);
    stay->setDefault(true);
    stay->setFocus();
    dialog.exec();
    return answer;
}
