#include "client/retail/screen/BuyerIdentity.h"

#include "platform/data/Errors.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QLabel>

using namespace Qt::StringLiterals;

std::optional<BuyerIdentity> askBuyer(QWidget *at, const BuyerIdentity &known)
{
    Dialog dialog(at, u"检查身份证号"_s);
    auto *const form = new FieldForm({ { .name = u"idcard"_s, .caption = u"请输入身份证号："_s, .width = 2 },
                                         { .name = u"idcardName"_s, .caption = u"姓名："_s, .width = 2 },
                                         { .name = u"lxrdh"_s, .caption = u"联系电话："_s, .width = 2 } },
        FieldForm::Dialog);
    acceptScans(form->field(u"lxrdh")->widget()); // the telephone of a member is no card here
    dialog.content()->addWidget(look::makeLabel(u"购买管制商品，请出示身份证存档"_s, look::Text::Heading));
    dialog.content()->addWidget(form);
    form->fields().setValues(
        { { u"idcard"_s, known.idNumber }, { u"idcardName"_s, known.name }, { u"lxrdh"_s, known.phone } });
    BuyerIdentity buyer;
    dialog.addConfirm(u"确 定"_s, [&] {
        FieldGroup &fields = form->fields();
        const auto refuse = [&](QStringView field, const QString &text) {
            fields.focus(*fields.field(field));
            throw Refused(text);
        };
        buyer = { fields.text(u"idcard"), fields.text(u"idcardName"), fields.text(u"lxrdh") };
        if (buyer.name.isEmpty())
            refuse(u"idcardName", u"姓名不能为空,请重新输入!"_s);
        if (buyer.idNumber.size() != 18)
            refuse(u"idcard", u"身份证号长度不等于18位,请重新输入!"_s);
        if (buyer.phone.isEmpty())
            refuse(u"lxrdh", u"联系电话不能为空,请重新输入!"_s);
    });
    dialog.addCancel(u"取 消"_s);
    dialog.keepTyped(form->fields());
    dialog.resize(460, dialog.sizeHint().height());
    form->fields().focusFirst();
    return answerOf(&dialog) == QDialog::Accepted ? std::optional(buyer) : std::nullopt;
}
