#include "client/shell/administration/ShopSettings.h"

#include "client/shell/PaymentService.h"
#include "client/shell/RecordForm.h"
#include "client/shell/Session.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

std::optional<QString> askChoice(QWidget *at, const QString &name, const QStringList &values, const QString &value)
{
    Dialog dialog(at, u"修改设置"_s);
    auto *const field = new ChoiceField(u"value"_s);
    field->setValues(values);
    field->Field::setText(value);
    field->setMinimumSize(280, look::dialogField);
    dialog.content()->addWidget(look::makeLabel(name));
    dialog.content()->addWidget(field);
    dialog.addConfirm(u"确定(&Z)"_s, [&] {
        if (!values.contains(field->text()))
            throw Refused(u"只能选择：%1"_s.arg(values.join(u"、"_s)));
    });
    dialog.addCancel();
    if (dialog.exec() != QDialog::Accepted)
        return std::nullopt;
    return field->text();
}

// The usual value of a setting tells whether it is a number.
void checkNumber(const QString &name, const QString &value, const QString &usual)
{
    bool isNumber = false, isValue = false;
    usual.toDouble(&isNumber);
    const double number = value.toDouble(&isValue);
    if (!isNumber)
        return;
    if (!isValue || !std::isfinite(number) || number < 0)
        throw Refused(u"%1只能填写数字，不能小于0!"_s.arg(name));
    if (name.contains(u"折扣"_s) && number > 100)
        throw Refused(u"%1不能大于100!"_s.arg(name));
}

} // namespace

ShopSettings::ShopSettings(Session &session)
    : m_session(session)
    , m_settings(session.database())
    , m_grid(new Grid)
    , m_wanted(new QLineEdit)
{
    setCommands({ { .caption = u"修改(&E)"_s, .work = [this] { change(); }, .isMain = true },
        { .caption = u"刷新(&R)"_s, .work = [this] { read(); } },
        { .caption = u"退出(&Q)"_s, .work = [this] { close(); }, .startsGroup = true } });
    read();
    m_grid->setColumns({ { .field = u"section"_s, .title = u"类别"_s, .width = 150 },
        { .field = u"name"_s, .title = u"设置"_s, .width = 340 },
        { .field = u"value"_s, .title = u"现在的值"_s, .width = 260 },
        { .field = u"usual"_s, .title = u"缺省值"_s, .width = 200 } });
    m_grid->setReadOnly(true);
    m_grid->setFooter(true);
    m_grid->setDataset(&m_settings);
    m_grid->onTaken = [this] { change(); };
    setContent(m_grid);

    QLabel *const label = look::makeLabel(u"按名称查找(&F):"_s);
    label->setBuddy(m_wanted);
    m_wanted->setFixedWidth(220);
    connect(m_wanted, &QLineEdit::textEdited, this, [this] { guarded(this, [this] { read(); }); });
    QHBoxLayout &below = addStrip();
    below.addWidget(label);
    below.addWidget(m_wanted);
    below.addStretch();
    below.addWidget(look::makeLabel(u"修改后立即对所有电脑生效"_s, look::Text::Note));
    setFocusProxy(m_grid);
}

// Accounts and keys have windows of their own, or none.
void ShopSettings::read()
{
    m_settings.open(uR"(
        select * from (
            select shezdm as section, shezmc as name, shurz as value, quesz as usual from gsetup
            union all
            select RootItemName, ChildItemName, ChildItemInputValue, ChildItemDefaultValue from S_ConfigList) s
        where name !~ '密钥|appID|appSecret|TYSHXYDM' and value not like 'rsa:%'
            and section || ' ' || name ilike '%' || :wanted || '%'
        order by section, name)"_s,
        { { u"wanted"_s, m_wanted->text().trimmed() } });
}

void ShopSettings::change()
{
    if (m_settings.isEmpty())
        return;
    const QString section = m_settings.text(u"section"), name = m_settings.text(u"name"),
                  before = m_settings.text(u"value");
    const QStringList values = fieldValues(m_session, name);
    const auto check = [&](const QString &typed) {
        checkNumber(name, typed, m_settings.text(u"usual"));
        if (const QString fault = faultOfPaymentAddress(typed); name == u"支付服务地址" && !fault.isEmpty())
            throw Refused(fault);
    };
    const std::optional<QString> value
        = values.isEmpty() ? askText(this, u"修改设置"_s, name, before, check) : askChoice(this, name, values, before);
    if (!value || *value == before)
        return;
    m_session.changeSetting(section, name, *value);
    m_session.log(windowTitle(), u"%1/%2: %3 → %4"_s.arg(section, name, before, *value));
    m_settings.refresh();
}
