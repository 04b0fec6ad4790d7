#include "client/retail/screen/BuyerIdentity.h"

#include "platform/data/Dataset.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QLabel>

using namespace Qt::StringLiterals;

static bool isControlled(const Dataset &lines)
{
    const QStringList controlled{ u"含麻黄碱类"_s, u"特殊药品复方制剂"_s };
    for (int row = 0; row < lines.count(); ++row)
        if (controlled.contains(lines.textAt(row, u"gsp_yshshx")))
            return true;
    return false;
}

// Its last character follows from the others, so that one that is mistyped shows.
static bool isIdentityNumber(const QString &number)
{
    int sum = 0;
    for (int place = 0; place < 17; ++place) {
        if (number[place] < u'0' || number[place] > u'9')
            return false;
        sum += number[place].digitValue() * ((1 << (17 - place)) % 11);
    }
    return number[17].toUpper() == u"10X98765432"[sum % 11];
}

void requireBuyer(QWidget *at, Dataset &head, const Dataset &lines)
{
    if (!isControlled(lines))
        return;
    Dialog dialog(at, u"检查身份证号"_s);
    auto *const form = new FieldForm({ { .name = u"idcard"_s, .caption = u"请输入身份证号："_s, .width = 2 },
                                         { .name = u"idcardName"_s, .caption = u"姓名："_s, .width = 2 },
                                         { .name = u"lxrdh"_s, .caption = u"联系电话："_s, .width = 2 } },
        FieldForm::Dialog);
    acceptScans(form->field(u"lxrdh")->widget()); // the telephone of a member is no card here
    dialog.content()->addWidget(look::makeLabel(u"购买管制商品，请出示身份证存档"_s, look::Text::Heading));
    dialog.content()->addWidget(form);
    Values buyer; // typed already, when the checkout was left
    for (const QString &field : { u"idcard"_s, u"idcardName"_s, u"lxrdh"_s })
        buyer.set(field, head.text(field));
    form->fields().setValues(buyer);
    dialog.addConfirm(u"确 定"_s, [&] {
        FieldGroup &fields = form->fields();
        const auto refuse = [&](QStringView field, const QString &text) {
            fields.focus(*fields.field(field));
            throw Refused(text);
        };
        if (fields.text(u"idcardName").isEmpty())
            refuse(u"idcardName", u"姓名不能为空,请重新输入!"_s);
        if (fields.text(u"idcard").size() != 18)
            refuse(u"idcard", u"身份证号长度不等于18位,请重新输入!"_s);
        if (!isIdentityNumber(fields.text(u"idcard")) && fields.text(u"idcard") != buyer.value(u"idcard").toString()
            && !ask(&dialog, u"身份证号的最后一位和前面的数字不符，可能输错了。\n证件上确实是这个号码吗？"_s,
                { .sign = Sign::Warning }))
            refuse(u"idcard", {});
        if (fields.text(u"lxrdh").isEmpty())
            refuse(u"lxrdh", u"联系电话不能为空,请重新输入!"_s);
        buyer = fields.values();
    });
    dialog.addCancel(u"取 消"_s);
    dialog.keepTyped(form->fields());
    dialog.resize(460, dialog.sizeHint().height());
    form->fields().focusFirst();
    if (answerOf(&dialog) != QDialog::Accepted)
        throw Refused();
    head.set(buyer);
}
