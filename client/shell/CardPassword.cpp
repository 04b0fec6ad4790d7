#include "client/shell/CardPassword.h"

#include "client/shell/Passwords.h"
#include "client/shell/Session.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"

using namespace Qt::StringLiterals;

bool cardPasswordFits(const Session &session, const QString &window, const Values &card, const QString &typed)
{
    const QString own = card.value(u"mima").toString();
    return passwordFits(session, { window, u"会员卡 "_s + card.value(u"CardCode").toString() },
        own.isEmpty() ? storedPassword(session.setting(u"零售控制"_s, u"会员卡初始密码"_s)) : own, typed);
}

bool holderAgrees(QWidget *at, Session &session, const QString &cardId)
{
    const Rows asks = session.database().run(
        u"select CardCode, CardName, mima from Base_Info_Card where CardID = :id and AskPassword = '是'"_s,
        { { u"id"_s, cardId } });
    if (asks.isEmpty())
        return true;
    const Values card = asks.first().values();
    Dialog dialog(at, u"会员卡密码"_s);
    auto *const form
        = new FieldForm({ { .name = u"CardName"_s, .caption = u"会员名称:"_s, .width = 2, .readOnly = true },
                            { .name = u"mima"_s, .caption = u"卡密码:"_s, .width = 2, .required = true } },
            FieldForm::Dialog);
    FieldGroup &fields = form->fields();
    fields.setText(u"CardName", card.value(u"CardName").toString());
    static_cast<QLineEdit *>(fields.field(u"mima")->widget())->setEchoMode(QLineEdit::Password);
    dialog.content()->addWidget(form);
    dialog.addConfirm(u"确定(&Z)"_s, [&] {
        if (cardPasswordFits(session, dialog.windowTitle(), card, fields.text(u"mima")))
            return;
        fields.setText(u"mima", {});
        fields.focus(*fields.field(u"mima"));
        throw Refused(u"密码错误，请重新输入!"_s);
    });
    dialog.addCancel();
    dialog.resize(400, dialog.sizeHint().height());
    fields.focusFirst();
    return dialog.exec() == QDialog::Accepted;
}
