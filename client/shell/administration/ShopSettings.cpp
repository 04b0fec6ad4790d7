#include "client/shell/administration/ShopSettings.h"

#include "client/shell/LowestRate.h"
#include "client/shell/Passwords.h"
#include "client/shell/PaymentService.h"
#include "client/shell/RecordForm.h"
#include "client/shell/Session.h"
#include "platform/data/Files.h"
#include "platform/data/IniFile.h"
#include "platform/data/Joined.h"
#include "platform/data/Json.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

const QString ofThisComputer = u"界面控制"_s; // in Software_Set.ini

// Keeps it open when the value is refused.
void askChoice(QWidget *at, const QString &label, const QStringList &values, const QString &value,
    const std::function<void(const QString &)> &keep)
{
    Dialog dialog(at, u"修改设置"_s);
    auto *const field = new ChoiceField(u"value"_s);
    field->setValues(values);
    field->setListedOnly(true);
    field->Field::setText(value);
    field->setMinimumSize(280, look::dialogField);
    dialog.content()->addWidget(look::makeLabel(label));
    dialog.content()->addWidget(field);
    dialog.addConfirm(u"确定(&Z)"_s, [&] {
        field->tidy();
        keep(field->text());
    });
    dialog.addCancel();
    dialog.exec();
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
        { .field = u"value"_s, .title = u"现在的值"_s, .width = 200 },
        { .field = u"says"_s, .title = u"单位或可以填写的值"_s, .width = 300 },
        { .field = u"usual"_s, .title = u"缺省值"_s, .width = 160 } });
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
    below.addWidget(look::makeLabel(
        u"修改后对所有电脑生效，标题等界面文字在重新启动后更新；界面控制只对这台电脑"_s, look::Text::Note));
    setFocusProxy(m_grid);
}

// Accounts, keys and the interface to other firms have windows of their own, or none.
void ShopSettings::read()
{
    const Values current{ { u"section"_s, m_settings.text(u"section") }, { u"name"_s, m_settings.text(u"name") } };
    const Dataset::Quiet quiet(m_settings);
    QJsonObject own;
    for (const Values::Value &each : m_session.ini().section(ofThisComputer))
        own.insert(each.name, each.value.toString());
    m_settings.open(uR"(
        select section, name, case when value like 'pbkdf2$%' then '已设置' else value end as value, s.usual,
               coalesce(r.says, '') as says, coalesce(r.fits, '') like 'pbkdf2%' as is_code
        from (
            select shezdm as section, shezmc as name, shurz as value, quesz as usual from gsetup
            union all
            select RootItemName, ChildItemName, ChildItemInputValue, ChildItemDefaultValue from S_ConfigList
            union all
            select f.runtitle, d.shezmc, d.shurz, r.usual from dj_gsetup d join djlxfa f using (djlx)
            join setting_rule r on r.store = 'dj_gsetup' and (r.section, r.name) = (f.runtitle, d.shezmc)
            union all
            select section, name, coalesce(cast(:own as jsonb) ->> name, usual), usual
            from setting_rule where section = :computer) s
        left join setting_rule r using (section, name)
        where name !~ '密钥|appID|appSecret|TYSHXYDM' and value not like 'rsa:%' and section <> '对外接口'
            and section || ' ' || name ilike '%' || :wanted || '%'
        order by section collate "zh-x-icu", name collate "zh-x-icu")"_s,
        { { u"wanted"_s, m_wanted->text().trimmed() }, { u"computer"_s, ofThisComputer }, { u"own"_s, asText(own) } });
    m_settings.locate(current);
}

void ShopSettings::change()
{
    if (m_settings.isEmpty())
        return;
    const QString section = m_settings.text(u"section"), name = m_settings.text(u"name"),
                  before = m_settings.text(u"value"), says = m_settings.text(u"says");
    const auto keep = [&](const QString &typed) {
        if (typed == before)
            return;
        const QString known = m_settings.text(u"value");
        read();
        joined(known, typed, m_settings.text(u"value"));
        store(section, name, typed.isEmpty() ? m_settings.text(u"usual") : typed);
    };
    const QString label = says.isEmpty() ? name : u"%1（%2）"_s.arg(name, says);
    if (const QStringList values = fieldValues(m_session, name); !values.isEmpty())
        askChoice(this, label, values, before, keep);
    else
        askText(this, u"修改设置"_s, label, before, keep);
    read();
}

void ShopSettings::store(const QString &section, const QString &name, const QString &value)
{
    if (const QString fault = faultOfPaymentAddress(value); name == u"支付服务地址" && !fault.isEmpty())
        throw Refused(fault);
    if (name == u"图片存储路径" && !value.isEmpty())
        checkFolder(value);
    if (name.contains(u"折扣") && name.endsWith(u"扣率")) // also the lowest that cashiers may give
        confirmRate(QApplication::activeWindow(), value.toDouble(), leastMeant);
    const bool isCode = m_settings.value(u"is_code").toBool();
    if (section == ofThisComputer) {
        m_session.database().call(
            u"check_setting"_s, { { u"section"_s, section }, { u"name"_s, name }, { u"value"_s, value } });
        m_session.ini().set(section, name, value);
        m_session.ini().save();
    } else {
        m_session.changeSetting(section, name, isCode && !value.isEmpty() ? storedPassword(value) : value);
    }
    if (name == u"零售收款后直接减库存" && value == u"是")
        tellOfWaitingSales();
    m_session.log(windowTitle(),
        isCode ? section + u'/' + name : u"%1/%2: %3 → %4"_s.arg(section, name, m_settings.text(u"value"), value));
}

// Those paid until now still wait for the daily close, which nobody would think of any more.
void ShopSettings::tellOfWaitingSales()
{
    const int waiting = m_session.database().run(u"select count(*) from pos_mast"_s).first().value(0).toInt();
    if (waiting > 0)
        tellSoon(this, u"还有 %1 张以前收款的小票没有减库存，请再做一次零售日清"_s.arg(waiting));
}
