#include "client/shell/administration/PaymentTerminal.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/GridRows.h"
#include "client/shell/PaymentService.h"
#include "client/shell/Secrets.h"
#include "client/shell/Services.h"
#include "client/shell/SettingField.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

using namespace Qt::StringLiterals;

namespace {

const QString section = u"支付设置"_s, provider = u"商户支付类型设置"_s;

struct Line
{
    QString name, caption, hint = {};
    QString refusal = {}; // when the user leaves it empty
};

const QList<Line> typed{ { u"app_id"_s, u"app_id(应用ID)"_s, u"//岚拓软件提供"_s, u"应用ID不能为空!"_s },
    { u"code"_s, u"激活码/code"_s, u"//客户网页收钱吧后台里门店管理里有生成激活码生成，12天内有效"_s,
        u"激活码不能为空!"_s },
    { u"device_id"_s, u"设备号/device_id"_s,
        u"//device_id命名规则为：线下门店场景：品牌名称+支付场景+门店收银机编号 。\n例如：药店简称+pos+001"_s,
        u"设备号不能为空!"_s },
    { u"remark"_s, u"设备位置/remark"_s, u"//一般填写收款的位置，例如：大厅收款台"_s, u"设备位置不能为空!"_s } };
const QList<Line> given{ { u"terminal_sn"_s, u"终端号/terminal_sn"_s },
    { u"terminal_key"_s, u"终端密钥/terminal_key"_s }, { u"merchant_sn"_s, u"商户号/merchant_sn"_s },
    { u"merchant_name"_s, u"商户名/merchant_name"_s }, { u"store_sn"_s, u"门店号/store_sn"_s },
    { u"store_name"_s, u"门店名/store_name"_s } };

} // namespace

TFrmshouqianba_Options::TFrmshouqianba_Options(Session &session)
    : m_session(session)
    , m_terminals(session.database())
    , m_account(session.database())
    , m_fields(new FieldGroup(this))
{
    placePayments(session);
    setCommands({ { .caption = u"退出(&Q)"_s, .work = [this] { close(); } } });
    auto *const pages = new QTabWidget;
    pages->addTab(makeActivation(), u"收钱吧激活设备"_s);
    pages->addTab(makeList(), u"查看激活设备"_s);
    pages->addTab(makeAccount(), u"付呗商户账号"_s);
    m_said = new MemoField(u"mmo1"_s);
    m_said->setReadOnly(true);
    m_said->setFixedHeight(84);

    makeProvider();
    setContent(pages);
    add(m_said);

    const Rows rows = session.database().run(
        u"select * from S_ConfigPay_shouqianba where clientid = :id"_s, { { u"id"_s, session.clientId() } });
    if (session.setting(section, provider) == u"收钱吧")
        show(rows.first().values());
    if (m_fields->text(u"app_id").isEmpty())
        m_fields->setText(u"app_id", session.setting(section, u"默认应用ID"_s));
    m_fields->setText(u"clientid", session.clientId());
    setFocusProxy(m_fields->field(u"app_id")->widget());
    keepTyped([this] { return m_fields->hasChanges() || m_provider->hasChanges(); });
}

void TFrmshouqianba_Options::makeProvider()
{
    m_provider = new ChoiceField(u"cbb_PayName"_s);
    QStringList names;
    for (const Rows::Row row : m_session.database().run(
             u"select FieldDictValue from S_Info_FieldDictList where FieldName = 'PayName' order by RowID"_s))
        names += row.text(u"FieldDictValue");
    m_provider->setValues(names);
    m_provider->Field::setText(m_session.setting(section, provider));
    m_provider->setFixedSize(160, look::field);
    auto *const save = new QPushButton(u"保存"_s);
    connect(save, &QPushButton::clicked, this, [this] { commanded(this, [this] { this->save(); }); });

    QHBoxLayout &line = addStrip();
    line.addWidget(look::makeLabel(provider));
    line.addWidget(m_provider);
    line.addWidget(save);
    line.addStretch();
    line.addWidget(look::makeLabel(simulationNote(u"VZ_PayNew"_s), look::Text::Note));
}

QWidget *TFrmshouqianba_Options::makeActivation()
{
    auto *const page = new QWidget;
    auto *const lines = new QGridLayout(page);
    lines->setContentsMargins(look::dialogEdge, look::labelGap, look::dialogEdge, look::labelGap);
    lines->setHorizontalSpacing(look::labelGap);
    lines->setVerticalSpacing(look::dialogStep - look::dialogField);
    const auto add = [&](const Line &line, int row, int column, bool isTyped) {
        auto *const field = new TextField(line.name);
        field->setCaption(line.caption);
        field->setReadOnly(!isTyped);
        field->setFixedSize(300, look::dialogField);
        if (line.name == u"terminal_key")
            field->setEchoMode(QLineEdit::Password);
        m_fields->add(field);
        lines->addWidget(look::makeLabel(line.caption), row, column, Qt::AlignRight);
        lines->addWidget(field, row, column + 1);
        if (!line.hint.isEmpty())
            lines->addWidget(look::makeLabel(line.hint, look::Text::Note), row, 2, 1, 3);
    };
    lines->addWidget(look::makeLabel(u"收钱吧商户账号设置"_s, look::Text::Heading), 0, 0, 1, 3);
    for (const Line &line : typed)
        add(line, lines->rowCount(), 0, true);
    add({ u"clientid"_s, u"clientid/客户端id"_s, u"//系统自动生成不用管"_s }, lines->rowCount(), 0, false);
    auto *const activate = new QPushButton(u"开始激活设备"_s);
    connect(activate, &QPushButton::clicked, this, [this] { commanded(this, [this] { this->activate(); }); });
    m_fields->onEnd = [activate] { activate->setFocus(); };
    const int row = lines->rowCount();
    lines->addWidget(activate, row, 1, Qt::AlignLeft);
    lines->addWidget(look::makeLabel(u"//一个设备号只能激活一次，请不要重复激活"_s, look::Text::Note), row, 2, 1, 3);
    lines->addWidget(look::makeLabel(u"当前设备收钱吧终端激活信息"_s, look::Text::Heading), lines->rowCount(), 0, 1, 3);
    const int below = lines->rowCount();
    for (int i = 0; i < given.size(); ++i) // two beside each other
        add(given.at(i), below + i / 2, i % 2 * 2, false);
    lines->setRowStretch(lines->rowCount(), 1);
    lines->setColumnStretch(4, 1);
    return page;
}

QWidget *TFrmshouqianba_Options::makeList()
{
    m_terminals.open(u"select * from S_ConfigPay_shouqianba order by LastModifyDateTime"_s);
    m_terminals.setTarget(u"S_ConfigPay_shouqianba"_s, { u"clientid"_s });
    auto *const grid = new Grid;
    grid->setMayAppend(false);
    grid->setMultiSelect(true);
    grid->setDataset(&m_terminals);
    auto *const commands = new Commands(grid);
    grid->addAction(commands->add({ .caption = u"导出数据(Grid)方法一(F6)"_s,
        .work = [this, grid] { exportGrid(m_session, *grid, u"收钱吧支付设置"_s); } }));
    applyLayout(*grid, m_session,
        { KeptLayout::Lists, u"S_ConfigPay_shouqianba"_s, u"收钱吧支付设置"_s, { u"shouqianba_terminal_key"_s } });
    return grid;
}

// The second provider knows the shop, not each till.
QWidget *TFrmshouqianba_Options::makeAccount()
{
    auto *const form = new FieldForm({ { .name = u"AppID"_s, .caption = u"应用ID:"_s, .width = 2 },
                                         { .name = u"SecretKey"_s, .caption = u"支付密钥:"_s, .width = 2 },
                                         { .name = u"MerchantID"_s, .caption = u"商户号:"_s, .width = 2 },
                                         { .name = u"cashier_id"_s, .caption = u"收银员号:"_s, .width = 2 } },
        FieldForm::Dialog);
    FieldGroup &fields = form->fields();
    auto *const secret = static_cast<TextField *>(fields.field(u"SecretKey"));
    secret->setEchoMode(QLineEdit::Password);
    const Values key{ { u"PayName"_s, u"付呗"_s }, { u"PayType"_s, u"刷卡支付"_s } };
    m_account.open(u"select * from S_ConfigMobilePay where PayName = :PayName and PayType = :PayType"_s, key);
    m_account.setTarget(u"S_ConfigMobilePay"_s);
    m_account.onNewRow = [this, key] { m_account.set(key); };
    for (Field *const field : fields.fields())
        if (field != secret)
            field->setText(m_account.text(field->name()));
    if (!m_account.text(u"SecretKey").isEmpty())
        secret->setPlaceholderText(u"已保存，不改请留空"_s);
    auto *const save = new QPushButton(u"保存账号"_s);
    connect(save, &QPushButton::clicked, this, [this, &fields] { commanded(this, [&] { storeAccount(fields); }); });
    fields.onEnd = [save] { save->setFocus(); };
    keepTyped(fields);

    auto *const page = new QWidget;
    auto *const lines = new QVBoxLayout(page);
    form->setMaximumWidth(760);
    form->setFixedHeight(4 * look::dialogStep + 3 * look::dialogEdge);
    lines->addWidget(form);
    lines->addWidget(save, 0, Qt::AlignLeft);
    lines->addStretch();
    return page;
}

void TFrmshouqianba_Options::storeAccount(FieldGroup &fields)
{
    fields.collect();
    Field *const secret = fields.field(u"SecretKey");
    for (const Field *const field : fields.fields())
        if (field != secret && field->hasChanges())
            m_account.set(field->name(), field->text());
    if (!secret->text().isEmpty())
        m_account.set(u"SecretKey", enciphered(m_session, secret->text()));
    else if (const QString old = m_account.text(u"SecretKey"), text = deciphered(m_session, old); text == old)
        m_account.set(u"SecretKey", enciphered(m_session, text)); // somebody has typed it into the table
    m_account.post();
    for (Field *const field : fields.fields())
        if (field != secret)
            field->setText(m_account.text(field->name()));
    secret->setStored();
    tell(this, u"付呗商户账号保存成功！"_s, Sign::Info);
}

void TFrmshouqianba_Options::show(const Values &terminal)
{
    for (Field *const field : m_fields->fields())
        if (const QString column = u"shouqianba_"_s + field->name(); terminal.contains(column))
            field->setText(terminal.value(column).toString());
}

void TFrmshouqianba_Options::save()
{
    m_session.database().transaction([this] { keepSetting(m_session, section, provider, *m_provider); });
    m_provider->setStored();
    tell(this, u"保存商户支付类型设置成功！"_s, Sign::Info);
}

void TFrmshouqianba_Options::activate()
{
    TParcel request;
    for (const Line &line : typed) {
        if (m_fields->text(line.name).isEmpty())
            throw Refused(line.refusal);
        if (line.name != u"remark")
            request.set(line.name, m_fields->text(line.name));
    }
    requireKey(m_session);
    requirePayments(m_session);
    if (m_answer.text(u"msg_code") != u"200" || request.text(u"code") != m_activated)
        m_answer = askService(this, { u"VZ_PayNew"_s, u"shouqianba_Activate"_s, request });
    m_activated = request.text(u"code");
    const TParcel reply = m_answer;
    const QString said = u"返回信息："_s + reply.text(u"msg_info");
    m_said->Field::setText(u"返回码:"_s + reply.text(u"msg_code") + u'\n' + said);
    if (reply.text(u"msg_code") != u"200") {
        m_said->appendPlainText(said);
        throw Refused(u"激活失败,请注意不要重复激活!--"_s + reply.text(u"msg_info"));
    }
    Values terminal{ { u"clientid"_s, m_session.clientId() } };
    QStringList columns;
    const auto keep = [&](const QString &name, const QString &text) {
        terminal.set(u"shouqianba_"_s + name, text);
        columns += u"shouqianba_%1 = :shouqianba_%1"_s.arg(name);
    };
    for (const QString &name : { u"app_id"_s, u"device_id"_s, u"remark"_s })
        keep(name, m_fields->text(name));
    for (const Line &line : given) {
        const QString text = reply.text(line.name);
        const bool isSecret = line.name == u"terminal_key";
        keep(line.name, isSecret ? enciphered(m_session, text) : text);
        if (!isSecret)
            m_said->appendPlainText(line.name + u"："_s + text);
    }
    Database &database = m_session.database();
    database.transaction([&] {
        database.run(
            u"insert into S_ConfigPay_shouqianba (clientid) values (:clientid) on conflict do nothing"_s, terminal);
        database.run(u"update S_ConfigPay_shouqianba set LastModifyDateTime = now(), "_s + columns.join(u", "_s)
                + u" where clientid = :clientid"_s,
            terminal);
    });
    m_answer = {};
    show(terminal);
    m_fields->setStored();
    const QString simulated = simulationNote(u"VZ_PayNew"_s);
    tell(this,
        simulated.isEmpty() ? u"设备激活成功,激活终端密钥已经保持到数据库里！"_s
                            : u"模拟的设备激活成功，还不能收款。\n"_s + simulated,
        simulated.isEmpty() ? Sign::Info : Sign::Warning);
}
