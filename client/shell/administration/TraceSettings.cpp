#include "client/shell/administration/TraceSettings.h"

#include "client/shell/Services.h"
#include "client/shell/SettingField.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QHBoxLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

const QString section = u"码上放心"_s, inUse = u"启用码上放心"_s;

} // namespace

TFrmmsfx_set::TFrmmsfx_set(Session &session)
    : m_session(session)
    , m_headOffice(session.database())
    , m_isOn(new CheckField(u"cxchckbx_msfx"_s, u"启用码上放心"_s))
    , m_firm(new FieldForm({ { .name = u"ent_name"_s, .caption = u"码上放心企业名称:"_s, .width = 2 },
                               { .name = u"ent_id"_s, .caption = u"码上放心企业ID:"_s, .width = 2 },
                               { .name = u"ref_ent_id"_s, .caption = u"码上放心企业唯一ID:"_s, .width = 2 } },
          FieldForm::Dialog))
{
    m_isOn->setText(session.setting(section, inUse));
    m_headOffice.open(u"select * from Chain_Info_FenDian where IsNo_ZongDian = '是'"_s);
    m_headOffice.setTarget(u"Chain_Info_FenDian"_s);
    if (m_isOn->isChecked())
        m_firm->fields().setValues(m_headOffice.values());
    m_firm->setMaximumWidth(680);
    m_firm->setFixedHeight(3 * look::dialogStep + 3 * look::dialogEdge);

    setCommands({ { .caption = u"保存设置(&S)"_s, .work = [this] { save(); }, .isMain = true },
        { .caption = u"获取企业ID(&G)"_s, .work = [this] { fetchFirm(); } },
        { .caption = u"退出(&Q)"_s, .work = [this] { leave(); }, .startsGroup = true } });
    QHBoxLayout &top = addStrip();
    top.addWidget(m_isOn);
    top.addSpacing(look::fieldGap);
    top.addWidget(look::makeLabel(simulationNote(u"VZ_DurUdurir"_s), look::Text::Note));
    top.addStretch();
    add(m_firm);
    setFocusProxy(m_isOn);
    keepTyped([this] { return m_firm->fields().hasChanges() || m_isOn->hasChanges(); });
}

void TFrmmsfx_set::fetchFirm()
{
    if (!m_isOn->isChecked())
        throw Refused(u"请先启用码上放心，再获取信息！"_s);
    FieldGroup &firm = m_firm->fields();
    try {
        const TParcel reply = askTracePlatform(this, u"getentinfo"_s, { { u"ent_name"_s, firm.text(u"ent_name") } });
        refuseSimulated(u"VZ_DurUdurir"_s);
        for (const QString &id : { u"ent_id"_s, u"ref_ent_id"_s })
            firm.field(id)->restate(reply.text(id)); // not stored yet
    } catch (const Refused &refused) {
        throw withCompanyAdvice(refused);
    }
}

void TFrmmsfx_set::save()
{
    const bool isOn = m_isOn->isChecked();
    bool isKnown = true;
    for (Field *const field : m_firm->fields().fields()) {
        if (isOn && field->text().isEmpty()) {
            field->widget()->setFocus();
            throw Refused(field->caption().chopped(1) + u"不能为空!"_s);
        }
        isKnown = isKnown && !field->text().isEmpty();
    }
    m_session.database().transaction([&] {
        keepSetting(m_session, section, inUse, *m_isOn);
        if (isKnown) // a shop that doesn't use it keeps its name
            storeFirm();
    });
    m_firm->fields().setStored();
    m_isOn->setStored();
    tell(this, u"码上放心设置成功!"_s, Sign::Info);
}

void TFrmmsfx_set::storeFirm()
{
    for (const Field *const field : m_firm->fields().fields())
        if (field->hasChanges())
            m_headOffice.set(field->name(), field->text());
    if (const Field *const name = m_firm->field(u"ent_name"); name->hasChanges())
        m_headOffice.set(u"fdmch", name->text());
    m_headOffice.post();
    m_firm->fields().setValues(m_headOffice.values());
}
