#include "client/ServerLogin.h"

#include "client/shell/KeyFile.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/FieldGroup.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QFormLayout>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

const QString section = u"数据库登录"_s, enciphered = u"rsa:"_s, keyFile = u"Software_Set.key"_s;

} // namespace

// The server may be given with its port, as name:port.
Connection serverOf(const IniFile &ini)
{
    const QString server = ini.value(section, u"servername");
    QString password = ini.value(section, u"password");
    if (password.startsWith(enciphered)) {
        const auto keys = keysIn(keyFile);
        password = keys ? QString::fromUtf8(
                       RsaDecrypt(password.mid(enciphered.size()).toLatin1(), keys->privateExponent, keys->modulus))
                        : QString();
    }
    return { .host = server.section(u':', 0, 0).trimmed(),
        .port = server.section(u':', 1, 1).isEmpty() ? 5432 : server.section(u':', 1, 1).toInt(),
        .database = ini.value(section, u"aliasesname"),
        .user = ini.value(section, u"username"),
        .password = password };
}

void setServer(IniFile &ini, const Connection &connection)
{
    ini.set(section, u"servername"_s,
        connection.port == 5432 ? connection.host : connection.host + u':' + QString::number(connection.port));
    ini.set(section, u"aliasesname"_s, connection.database);
    ini.set(section, u"username"_s, connection.user);
    const RsaKeys pair = connection.password.isEmpty() ? RsaKeys() : keysMadeIn(keyFile);
    ini.set(section, u"password"_s,
        connection.password.isEmpty() ? QString()
                                      : enciphered
                + QString::fromLatin1(RsaEncrypt(connection.password.toUtf8(), pair.publicExponent, pair.modulus)));
    ini.save();
}

void keepSecret(IniFile &ini)
{
    const QString password = ini.value(section, u"password");
    if (!password.isEmpty() && !password.startsWith(enciphered))
        setServer(ini, serverOf(ini));
}

bool hasLostServer(const IniFile &ini) { return ini.section(section).isEmpty() && keysIn(keyFile).has_value(); }

TFrmServerConfigTools::TFrmServerConfigTools(IniFile &ini, QWidget *at)
    : Dialog(at, u"服务器配置工具"_s)
{
    const Connection now = serverOf(ini);
    auto *const form = new QFormLayout;
    auto *const fields = new FieldGroup(this);
    const auto row = [&](const QString &caption, const QString &text) {
        auto *const label = new QLabel(caption);
        look::setText(label, look::Text::Label);
        auto *const edit = new TextField(QString());
        edit->setText(text);
        edit->setCaption(caption);
        fields->add(edit);
        edit->setFixedSize(280, look::dialogField);
        form->addRow(label, edit);
        return edit;
    };
    m_host = row(u"服务器"_s, now.port == 5432 ? now.host : now.host + u':' + QString::number(now.port));
    m_database = row(u"数据库"_s, now.database);
    m_user = row(u"用户名"_s, now.user);
    m_password = row(u"密码"_s, now.password);
    m_password->setEchoMode(QLineEdit::Password);
    for (TextField *const field : { m_host, m_user }) // the kept one is for that server and that user only
        field->onEdited = [this] {
            if (!m_password->isModified())
                m_password->setText({});
        };
    content()->addLayout(form);

    addButton(u"测试连接"_s, [this] {
        Database{ typed() };
        tell(this, u"连接成功!"_s, Sign::Info);
    });
    QPushButton *const save = addConfirm(u"保存"_s, [this, &ini, fields] {
        if (m_host->text().isEmpty()
            && !ask(this, u"没有填写服务器，将使用这台电脑自己的数据库，确定吗？"_s, { .sign = Sign::Warning })) {
            fields->focus(*m_host);
            throw Refused();
        }
        for (Field *const field : fields->fields())
            if (field->text().isEmpty() && field != m_password && !m_host->text().isEmpty()) {
                fields->focus(*field);
                throw Refused(field->caption() + u"不能为空！"_s);
            }
        setServer(ini, typed());
    });
    addCancel();
    fields->onEnd = [save] { save->click(); };
}

Connection TFrmServerConfigTools::typed() const
{
    const QString port = m_host->text().section(u':', 1, 1);
    return { .host = m_host->text().section(u':', 0, 0),
        .port = port.isEmpty() ? 5432 : port.toInt(),
        .database = m_database->text(),
        .user = m_user->text(),
        .password = m_password->QLineEdit::text() };
}
