#include "client/shell/Supervisor.h"

#include "client/shell/Passwords.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

[[noreturn]] void refuse(FieldGroup &fields, QStringView field, const QString &text)
{
    fields.focus(*fields.field(field));
    throw Refused(text);
}

// Her name. Those of the fields are those of the columns.
QString checked(Session &session, const QString &window, const QString &function, FieldGroup &fields, Leave kind)
{
    const QString name = fields.text(u"LoginName"), password = fields.text(u"pass");
    if (name.isEmpty())
        refuse(fields, u"LoginName", u"用户名不能为空,请正确输入用户名!"_s);
    if (password.isEmpty())
        refuse(fields, u"pass", u"口令不能为空，请重新输入"_s);
    const Rows found = session.database().run(uR"(
        select s.ZhyID, s.ZhyName, s.LoginName, s.pass, s.PermissionType, c.PermissionType as asks from S_Info_ZhiYuan s
        left join S_Info_ZhiYuan c on c.ZhyID = :cashier
        where lower(trim(s.LoginName)) = lower(trim(:name)) and s.beactive = '是' limit 1)"_s,
        { { u"name"_s, name }, { u"cashier"_s, session.user().id } });
    const Rows::Row staff = found.first();
    if (found.isEmpty())
        refuse(fields, u"LoginName", u"用户名不存在"_s);
    if (kind == Leave::Discount && staff.text(u"asks") == u"中药"_s && staff.text(u"PermissionType") != u"中药"_s)
        refuse(fields, u"LoginName", u"对不起,您没有中药权限,不能进行中药打折!"_s);
    if (!passwordFits(session, { window, staff.text(u"LoginName") }, staff.text(u"pass"), password))
        refuse(fields, u"pass", u"口令错误，请重新输入!"_s);

    Session supervisor(session);
    User user;
    user.id = staff.text(u"ZhyID");
    supervisor.setUser(user);
    if (kind == Leave::Quality && !hasInMenu(supervisor, function))
        refuse(fields, u"LoginName", u"此用户没有“不合格药品确认单”的权限，请质量管理人员来授权!"_s);
    if (kind != Leave::Quality && !supervisor.mayDo(function, u"20010"_s))
        refuse(fields, u"LoginName", u"此用户没有<提示高级口令通过>权限,请换其他用户名试试!"_s);
    return staff.text(u"ZhyName");
}

} // namespace

bool supervisorAllows(QWidget *at, Session &session, const QString &function, const QString &what, Leave kind)
{
    const QString title = u"高级口令认证"_s;
    Dialog dialog(at, title);
    QLabel *const asked = look::makeLabel(what, look::Text::Message);
    asked->setWordWrap(true);
    dialog.content()->addWidget(asked);
    auto *const form
        = new FieldForm({ { .name = u"LoginName"_s, .caption = u"用户名："_s, .width = 2 },
                            { .name = u"pass"_s, .caption = u"密  码："_s, .width = 2, .required = true } },
            FieldForm::Dialog);
    static_cast<QLineEdit *>(form->field(u"pass")->widget())->setEchoMode(QLineEdit::Password);
    dialog.content()->addWidget(form);
    dialog.addConfirm(u"确定(&Z)"_s, [&] {
        try {
            session.log(title, u"%1 同意: %2"_s.arg(checked(session, title, function, form->fields(), kind), what));
        } catch (const Refused &refused) {
            session.log(title, u"%1 未通过: %2 %3"_s.arg(form->fields().text(u"LoginName"), what, refused.text));
            throw;
        }
    });
    dialog.addCancel();
    dialog.resize(400, dialog.layout()->totalHeightForWidth(400)); // with all that is asked
    form->fields().focusFirst();
    return answerOf(&dialog) == QDialog::Accepted;
}

bool mayTakeBack(QWidget *at, Session &session, const QString &function, const QString &what)
{
    if (session.mayDo(function, u"20003"_s))
        return true;
    tell(at, u"对不起,你没有退货权限,请输入提示高级口令通过!"_s);
    if (!supervisorAllows(at, session, function, what))
        return false;
    tell(at, u"口令验证通过你可以退货了!"_s, Sign::Info);
    return true;
}

void mayChangeCard(QWidget *at, Session &session, const QString &what, double change)
{
    const QString till = u"Ls_Pos"_s;
    if (change > 0)
        needSupervisor(at, session, till, what);
    else if (change < 0 && !mayTakeBack(at, session, till, what))
        throw Refused();
}

void needSupervisor(QWidget *at, Session &session, const QString &function, const QString &what, Leave kind)
{
    if (!session.mayDo(function, u"20010"_s) && !supervisorAllows(at, session, function, what, kind))
        throw Refused();
}

void needQualitySupervisor(QWidget *at, Session &session, const QString &what)
{
    if (!supervisorAllows(at, session, u"Frmdjgsp620"_s, what, Leave::Quality))
        throw Refused();
}
