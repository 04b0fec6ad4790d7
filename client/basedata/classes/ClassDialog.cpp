/*
 * Asks for the code and name of one class and hands them to the store callback, which the caller
 * supplies for adding or changing. The fields are tested for emptiness on leaving, and the length
 * of the code on confirming, before store runs.
 */
#include "client/basedata/classes/ClassDialog.h"

#include "client/basedata/classes/ClassScheme.h"
#include "platform/data/Errors.h"
#include "platform/widgets/FieldForm.h"

using namespace Qt::StringLiterals;

TFrmInfo_Flfa_Add::TFrmInfo_Flfa_Add(
    QWidget *at, const ClassScheme &scheme, int level, const QString &code, const QString &name, const Store &store)
    : Dialog(at, u"维护分类方案"_s)
    , m_form(new FieldForm({ { .name = u"FlCode"_s, .caption = u"分类编号"_s, .width = 12 },
                               { .name = u"FlName"_s, .caption = u"分类名称"_s, .width = 12 } },
          FieldForm::Head))
{
    FieldGroup &fields = m_form->fields();
    fields.setValues({ { u"FlCode"_s, code }, { u"FlName"_s, name } });
    fields.onLeave = [](Field &field, bool) {
        if (field.text().isEmpty())
            throw Refused(field.caption() + u"不能为空！"_s);
    };
    content()->addWidget(m_form);
    // The length is worked out once, when the dialog is made, and both it and store are copied
    // into the lambda. The check comes first, so store never gets a code of the wrong length.
    addConfirm(u"确 定"_s, [this, length = scheme.GetFlCodeLength(level), store] {
        check(length);
        store(m_form->fields().text(u"FlCode"), m_form->fields().text(u"FlName"));
    });
    addCancel(u"取 消"_s);
    keepTyped(fields);
    resize(420, sizeHint().height());
    fields.focusFirst();
}

void TFrmInfo_Flfa_Add::check(int length)
{
    FieldGroup &fields = m_form->fields();
    // Takes over the text still being typed, so that the length is measured on what the user sees.
    fields.collect();
    fields.focusFirst(); // what is refused from here on is the code
    if (fields.text(u"FlCode").size() != length)
        throw Refused(u"输入编号与分类定义长度不一致,定义长度为:%1,请重新正确填写!"_s.arg(length));
}
