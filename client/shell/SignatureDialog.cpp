#include "client/shell/SignatureDialog.h"

#include "client/shell/Passwords.h"
#include "client/shell/Session.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"

#include <QLabel>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

void check(Session &session, const QString &window, FieldGroup &fields)
{
    const auto refuse = [&fields](QStringView field, const QString &title, const QString &text) {
        fields.focus(*fields.field(field));
        throw Refused::titled(title, text);
    };
    const QString name = fields.text(u"ZhyName"), password = fields.text(u"pass");
    if (name.isEmpty())
        refuse(u"ZhyName", u"用户名输入提示!"_s, u"用户名不能为空,请先填写用户名"_s);
    if (password.isEmpty())
        refuse(u"pass", u"口令输入提示!"_s, u"口令不能为空,请正确输入口令!"_s);
    const Rows staff = session.database().run(
        u"select pass, LoginName from S_Info_ZhiYuan where beactive = '是' "
        "and isno_czy = '是' and ZhyName = :name and (:id = '' or ZhyID = :id) order by ZhyID limit 1"_s,
        { { u"name"_s, name }, { u"id"_s, session.user().id } });
    if (staff.isEmpty()
        || !passwordFits(session, { window, staff.first().text(u"LoginName") }, staff.first().text(u"pass"), password))
        refuse(u"pass", u"用户名输入提示!"_s, u"口令错误,请重新输入"_s);
}

} // namespace

QString signature(QWidget *at, Session &session)
{
    Dialog dialog(at, u"授权签字"_s);
    dialog.setObjectName(u"TFrmdjgsp_QianMing"_s);
    dialog.content()->addWidget(look::makeLabel(u"请选择签名人员并输入授权口令完成签名"_s));
    auto *const form
        = new FieldForm({ { .name = u"ZhyName"_s, .caption = u"主管签名"_s, .width = 2, .readOnly = true },
                            { .name = u"pass"_s, .caption = u"授权口令"_s, .width = 2, .required = true } },
            FieldForm::Dialog);
    FieldGroup &fields = form->fields();
    static_cast<QLineEdit *>(fields.field(u"pass")->widget())->setEchoMode(QLineEdit::Password);
    fields.setText(u"ZhyName", session.user().name);
    dialog.content()->addWidget(form);
    dialog.addConfirm(u"确  定(&Z)"_s, [&] { check(session, dialog.windowTitle(), fields); });
    dialog.addCancel();
    dialog.resize(440, dialog.sizeHint().height());
    fields.focus(*fields.field(u"pass"));
    return dialog.exec() == QDialog::Accepted ? fields.text(u"ZhyName") : QString();
}
