#include "client/shell/Secrets.h"

#include "client/shell/KeyFile.h"
#include "client/shell/Session.h"
#include "platform/data/DataFolder.h"

using namespace Qt::StringLiterals;

namespace {

const QString mark = u"rsa:"_s, keyFile = u"Settings.key"_s;

RsaKeys sharedKeys(const Session &session)
{
    if (const auto keys = keysIn(keyFile))
        return *keys;
    // Older versions kept it beside what it enciphers.
    const QString section = u"系统信息"_s, name = u"设置密钥"_s;
    if (const QByteArrayList parts = session.setting(section, name).toLatin1().split(' '); parts.size() == 3) {
        const RsaKeys keys{ parts.at(0), parts.at(1), parts.at(2) };
        storeKeys(keyFile, keys);
        session.database().run(u"delete from S_ConfigList where RootItemName = :section and ChildItemName = :name"_s,
            { { u"section"_s, section }, { u"name"_s, name } });
        return keys;
    }
    throw Refused(u"这台电脑没有设置密钥，不能读取加密的设置。\n请把最先设置的那台电脑上的 %1 复制到：%2"_s.arg(
        keyFile, dataFolder()));
}

// New ones would make unreadable what another workstation has stored.
RsaKeys keysToStore(const Session &session)
{
    const bool isFirst
        = session.database()
              .run(u"select from S_ConfigList where starts_with(ChildItemInputValue, :mark) limit 1"_s, { { u"mark"_s, mark } })
              .isEmpty();
    return isFirst ? keysMadeIn(keyFile) : sharedKeys(session);
}

} // namespace

QString enciphered(Session &session, const QString &text)
{
    if (text.isEmpty())
        return {};
    const RsaKeys keys = keysToStore(session);
    return mark + QString::fromLatin1(RsaEncrypt(text.toUtf8(), keys.publicExponent, keys.modulus));
}

QString deciphered(const Session &session, const QString &stored)
{
    if (!stored.startsWith(mark))
        return stored; // typed into the table by hand
    const RsaKeys keys = sharedKeys(session);
    return QString::fromUtf8(RsaDecrypt(stored.sliced(mark.size()).toLatin1(), keys.privateExponent, keys.modulus));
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
