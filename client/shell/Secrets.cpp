#include "client/shell/Secrets.h"

#include "client/shell/Session.h"
#include "shared/parcel/Errors.h"
#include "shared/parcel/Rsa.h"

using namespace Qt::StringLiterals;

namespace {

const QString mark = u"rsa:"_s, keySection = u"系统信息"_s, keyName = u"设置密钥"_s;

std::optional<RsaKeys> keysOf(const Session &session)
{
    const QByteArrayList parts = session.setting(keySection, keyName).toLatin1().split(' ');
    return parts.size() == 3 ? std::optional(RsaKeys{ parts.at(0), parts.at(1), parts.at(2) }) : std::nullopt;
}

RsaKeys keysFor(Session &session)
{
    if (!keysOf(session)) {
        const RsaKeys made = newRsaKeys();
        session.database().run(uR"(
            insert into S_ConfigList (RootItemName, ChildItemName, ChildItemInputValue, ChildItemType)
            values (:section, :name, :keys, '字符型')
            on conflict (RootItemName, ChildItemName) do update set ChildItemInputValue = excluded.ChildItemInputValue
            where S_ConfigList.ChildItemInputValue = '')"_s,
            { { u"section"_s, keySection }, { u"name"_s, keyName },
                { u"keys"_s,
                    QString::fromLatin1(made.modulus + ' ' + made.publicExponent + ' ' + made.privateExponent) } });
        session.readSettings(); // another workstation may have been first
    }
    return keysOf(session).value();
}

} // namespace

QString enciphered(Session &session, const QString &text)
{
    if (text.isEmpty())
        return {};
    const RsaKeys keys = keysFor(session);
    return mark + QString::fromLatin1(RsaEncrypt(text.toUtf8(), keys.publicExponent, keys.modulus));
}

QString deciphered(const Session &session, const QString &stored)
{
    if (!stored.startsWith(mark))
        return stored; // typed into the table by hand
    const std::optional<RsaKeys> keys = keysOf(session);
    return keys
        ? QString::fromUtf8(RsaDecrypt(stored.sliced(mark.size()).toLatin1(), keys->privateExponent, keys->modulus))
        : QString();
}

QString secretSetting(const Session &session, const QString &section, const QString &name)
{
    return deciphered(session, session.setting(section, name));
}

void storeSecretSetting(Session &session, const QString &section, const QString &name, const QString &text)
{
    const QString stored = enciphered(session, text);
    session.database().run(uR"(
        insert into S_ConfigList (RootItemName, ChildItemName, ChildItemInputValue, ChildItemDefaultValue, ChildItemType)
        values (:section, :name, :text, :text, '字符型')
        on conflict (RootItemName, ChildItemName) do update set ChildItemInputValue = excluded.ChildItemInputValue)"_s,
        { { u"section"_s, section }, { u"name"_s, name }, { u"text"_s, stored } });
    session.readSettings();
}
