/*
 * Two settings pages, one for the device UDI service and one for an outside interface. A field's
 * name is also the key of its setting, so the form drives both loading and storing. Secret values
 * are read through secretSetting and flagged again when they are kept, and both directions must
 * agree on which fields those are. Storing collects the fields, writes them in one transaction and
 * only then marks them as stored, which is what the check for unsaved typing relies on.
 */
#include "client/shell/DeviceDatabase.h"
#include "client/shell/Secrets.h"
#include "client/shell/SettingField.h"
#include "client/trace/Windows.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"

#include <QDesktopServices>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

// The two address keys are shared by the form and by test() and apply(), which read their fields
// by these names.
const QString section = u"器械UDI"_s, inUse = u"启用器械UDI"_s, applyAt = u"器械UDI申请网址"_s,
              testAt = u"器械UDINetTest"_s;
// Both pages have an appID and an appSecret; the section keeps their settings apart.
const QString outside = u"对外接口"_s;
// Being in this list makes a field secret and masked, and required while UDI is in use. The order
// must match the messages in store(), which are picked by index.
const QStringList accounts{ u"appID"_s, u"appSecret"_s, u"TYSHXYDM"_s };

class DeviceSettings : public Page
{
public:
    explicit DeviceSettings(Session &session);

private:
    void store();
    void test();
    void apply();

    Session &m_session;
    CheckField *m_inUse;
    FieldForm *m_form;
};

// The check box is not part of the form, so loading, storing and the check for changes each handle
// it separately.
DeviceSettings::DeviceSettings(Session &session)
    : m_session(session)
    , m_inUse(new CheckField(u"cxchckbx_UDI"_s, u"启用UDI"_s))
    , m_form(new FieldForm({ { .name = u"appID"_s, .caption = u"appID:"_s, .width = 2 },
                               { .name = u"appSecret"_s, .caption = u"appSecret:"_s, .width = 2 },
                               { .name = u"TYSHXYDM"_s, .caption = u"统一社会信用代码:"_s, .width = 2 },
                               { .name = u"器械UDIToken地址"_s, .caption = u"Token地址:"_s, .width = 2 },
                               { .name = u"器械UDID001"_s, .caption = u"D001接口地址:"_s, .width = 2 },
                               { .name = u"器械UDID003"_s, .caption = u"D003接口地址:"_s, .width = 2 },
                               { .name = testAt, .caption = u"P001 连通性测试:"_s, .width = 2 },
                               { .name = applyAt, .caption = u"申请网址:"_s, .width = 2 } },
          FieldForm::Dialog))
{
    setObjectName(u"TFrmUDI_CodeRule"_s);
    m_inUse->setText(session.setting(section, inUse));
    // The cast holds because the specs of the account fields name no kind and so give text fields;
    // an account of another kind would break it.
    for (Field *const field : m_form->fields().fields()) {
        const bool isSecret = accounts.contains(field->name());
        field->setText(
            isSecret ? secretSetting(session, section, field->name()) : session.setting(section, field->name()));
        if (isSecret)
            static_cast<TextField *>(field)->setEchoMode(QLineEdit::Password);
    }
    m_form->setMaximumWidth(760);
    // The 8 goes with the eight fields of the form; a further field needs more height.
    m_form->setFixedHeight(8 * look::dialogStep + 3 * look::dialogEdge);

    setCommands({ { .caption = u"保存设置(&S)"_s, .work = [this] { store(); }, .isMain = true },
        { .caption = u"测试网络(&T)"_s, .work = [this] { test(); } },
        { .caption = u"开始申请(&A)"_s, .work = [this] { apply(); } },
        { .caption = u"退出(&Q)"_s, .work = [this] { leave(); }, .startsGroup = true } });
    QHBoxLayout &top = addStrip();
    top.addWidget(m_inUse);
    top.addSpacing(look::fieldGap);
    top.addWidget(look::makeLabel(
        u"注意:appID和appSecret需要客户自行申请；没有填写地址时，UDI信息是模拟的。"_s, look::Text::Note));
    top.addStretch();
    add(m_form);
    setFocusProxy(m_inUse);
    keepTyped([this] { return m_form->fields().hasChanges() || m_inUse->hasChanges(); });
}

// Checks first, then writes: a missing account throws before the transaction starts, so nothing is
// stored by halves.
void DeviceSettings::store()
{
    FieldGroup &fields = m_form->fields();
    fields.collect();
    static const QStringList missing{ u"appID不能为空!"_s, u"appSecret不能为空!"_s, u"公司统一社会信用代码不能为空"_s };
    // Accounts may stay empty while UDI is switched off. The first gap ends the loop: with appID
    // filled and appSecret empty, i is 1, the cursor goes to appSecret and its message is thrown.
    for (qsizetype i = 0; i < accounts.size() && m_inUse->isChecked(); ++i) {
        if (!fields.text(accounts.at(i)).isEmpty())
            continue;
        fields.focus(*fields.field(accounts.at(i)));
        throw Refused(missing.at(i));
    }
    // The switch and its accounts belong together, so one transaction keeps them all. If it
    // throws, the fields are not marked as stored and still count as changed.
    m_session.database().transaction([&] {
        keepSetting(m_session, section, inUse, *m_inUse);
        for (Field *const field : fields.fields())
            keepSetting(m_session, section, field->name(), *field, accounts.contains(field->name()));
    });
    fields.setStored();
    m_inUse->setStored();
    tell(this, u"器械UDI相关信息保存成功!"_s, Sign::Info);
}

// Tests the address that stands in the form, so it can be tried before it is saved.
void DeviceSettings::test()
{
    if (!isDeviceDatabaseThere(this, m_form->fields().text(testAt)))
        throw Refused(u"网络连接测试失败!"_s);
    tell(this, u"网络连接测试成功!"_s, Sign::Info);
}

// Like test(), this takes the typed address, saved or not. Both http and https pass the prefix
// test; an empty field has no scheme and is refused before the desktop is asked to open anything.
void DeviceSettings::apply()
{
    const QUrl page(m_form->fields().text(applyAt));
    if (!page.scheme().startsWith(u"http") || !QDesktopServices::openUrl(page))
        throw Refused(u"申请网址不能打开，请检查"_s);
}

// 对外接口: to whom the shop sends its data. Nothing sends them yet.
class ExternalInterface : public Page
{
public:
    explicit ExternalInterface(Session &session)
        : m_session(session)
        , m_form(
              new FieldForm({ { .name = u"appID"_s, .caption = u"appID:"_s, .width = 2 },
                                { .name = u"appSecret"_s, .caption = u"appSecret:"_s, .width = 2 },
                                { .name = u"统一社会信用代码"_s, .caption = u"统一社会信用代码:"_s, .width = 2 },
                                { .name = u"企业名称"_s, .caption = u"企业名称:"_s, .width = 2 },
                                { .name = u"接口地址"_s, .caption = u"接口地址:"_s, .width = 2 },
                                { .name = u"数据接收单位"_s, .caption = u"数据接收单位:"_s, .width = 2 },
                                { .name = u"自动同步"_s, .caption = u"自动同步"_s, .kind = FieldSpec::Check },
                                { .name = u"同步间隔"_s, .caption = u"每天间隔(小时):"_s, .kind = FieldSpec::Number } },
                  FieldForm::Dialog))
    {
        setObjectName(u"TExternalInterfacefrm"_s);
        for (Field *const field : m_form->fields().fields())
            field->setText(isSecret(*field) ? secretSetting(session, outside, field->name())
                                            : session.setting(outside, field->name()));
        // Only appSecret is masked. The appID is kept as a secret too, but stays readable on the
        // page.
        static_cast<TextField *>(m_form->field(u"appSecret"))->setEchoMode(QLineEdit::Password);
        m_form->setMaximumWidth(760);
        m_form->setFixedHeight(7 * look::dialogStep + 3 * look::dialogEdge);
        setCommands({ { .caption = u"保存设置(&S)"_s, .work = [this] { store(); }, .isMain = true },
            { .caption = u"退出(&Q)"_s, .work = [this] { leave(); }, .startsGroup = true } });
        addStrip().addWidget(
            look::makeLabel(u"这里只保存接口资料：本软件现在不向外发送数据，自动同步也不起作用。"_s, look::Text::Note));
        add(m_form);
        setFocusProxy(m_form->field(u"appID")->widget());
        // All the inputs are in the form here, so its fields alone tell whether something was
        // typed.
        keepTyped(m_form->fields());
    }

private:
    // Matches appID and appSecret. Loading and storing both ask here; a new field whose name
    // starts with app would become secret as well.
    static bool isSecret(const Field &field) { return field.name().startsWith(u"app"); }

    // No field is required here, so empty values are stored as they are.
    void store()
    {
        m_form->fields().collect();
        m_session.database().transaction([this] {
            for (Field *const field : m_form->fields().fields())
                keepSetting(m_session, outside, field->name(), *field, isSecret(*field));
        });
        // Comes after the transaction, so that a failed save leaves the fields marked as changed.
        m_form->fields().setStored();
        tell(this, u"保存成功!"_s, Sign::Info);
    }

    Session &m_session;
    FieldForm *m_form;
};

} // namespace

// The page gets no parent here, so the caller has to place or own it. It keeps a reference to the
// session, which must outlive it.
QWidget *deviceSettings(Session &session) { return new DeviceSettings(session); }

// The same terms of ownership and lifetime hold as for deviceSettings().
QWidget *externalInterface(Session &session) { return new ExternalInterface(session); }
