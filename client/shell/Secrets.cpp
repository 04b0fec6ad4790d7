#include "client/shell/Secrets.h"

#include "client/shell/KeyFile.h"
#include "client/shell/Session.h"
#include "exchange/parcel/Fish.h"
#include "platform/data/DataFolder.h"

#include <QPasswordDigestor>

using namespace Qt::StringLiterals;

namespace {

const QString mark = u"rsa:"_s, keyFile = u"Settings.key"_s;
const QString section = u"系统信息"_s, name = u"设置密钥"_s; // modulus, public exponent, and the private one locked

TFish lockOf(const Session &session, const QByteArray &modulus)
{
    const QByteArray password = session.database().connection().password.toUtf8();
    TFish lock;
    lock.InitialiseString(
        QPasswordDigestor::deriveKeyPbkdf2(QCryptographicHash::Sha256, password, modulus, 120'000, 32));
    return lock;
}

bool fit(const RsaKeys &keys)
{
    const QByteArray text = "?";
    return RsaDecrypt(RsaEncrypt(text, keys.publicExponent, keys.modulus), keys.privateExponent, keys.modulus) == text;
}

// As older versions left it.
bool isOpen(const RsaKeys &keys)
{
    return std::all_of(keys.privateExponent.begin(), keys.privateExponent.end(), isdigit);
}

// Nothing when it was locked with another password.
std::optional<RsaKeys> unlocked(const Session &session, RsaKeys keys)
{
    try {
        if (!isOpen(keys))
            keys.privateExponent = lockOf(session, keys.modulus).DecString(keys.privateExponent);
        return fit(keys) ? std::optional(keys) : std::nullopt;
    } catch (const ParcelError &) {
        return std::nullopt;
    }
}

// For the other workstations; again each time, since the password may be a new one.
void share(const Session &session, const RsaKeys &keys)
{
    const bool hasPassword = !session.database().connection().password.isEmpty();
    const QByteArray locked = hasPassword
        ? keys.modulus + ' ' + keys.publicExponent + ' ' + lockOf(session, keys.modulus).EncString(keys.privateExponent)
        : QByteArray();
    session.database().run(uR"(
        insert into S_ConfigList (RootItemName, ChildItemName, ChildItemInputValue, ChildItemType) values (:section, :name, :keys, '字符型')
        on conflict (RootItemName, ChildItemName) do update set ChildItemInputValue = excluded.ChildItemInputValue)"_s,
        { { u"section"_s, section }, { u"name"_s, name }, { u"keys"_s, QString::fromLatin1(locked) } });
}

std::optional<RsaKeys> shopKeys(const Session &session)
{
    const auto own = keysIn(keyFile);
    const Rows rows = session.database().run(
        u"select ChildItemInputValue from S_ConfigList where RootItemName = :section and ChildItemName = :name"_s,
        { { u"section"_s, section }, { u"name"_s, name } });
    const QByteArrayList shared = rows.first().text(u"ChildItemInputValue").toLatin1().split(' ');
    if (shared.size() != 3 || (own && own->modulus == shared.at(0)))
        return own;
    const RsaKeys stored{ shared.at(0), shared.at(1), shared.at(2) };
    const auto keys = unlocked(session, stored);
    if (keys)
        storeKeys(keyFile, *keys);
    if (keys && isOpen(stored))
        share(session, *keys);
    return keys;
}

[[noreturn]] void refuseWithoutKey()
{
    throw Refused(u"这台电脑没有设置密钥，不能读取加密的设置。\n请把最先设置的那台电脑上的 %1 复制到：%2"_s.arg(
        keyFile, dataFolder()));
}

// New ones would make unreadable what another workstation has stored.
RsaKeys keysToStore(Session &session)
{
    std::optional<RsaKeys> keys;
    Database &database = session.database();
    database.transaction([&] {
        database.run(u"lock table S_ConfigList in share row exclusive mode"_s); // two may be the first
        keys = shopKeys(session);
        const Rows secrets
            = database.run(u"select from S_ConfigList where starts_with(ChildItemInputValue, :mark) "
                           "union all select from S_ConfigMobilePay where starts_with(SecretKey, :mark)"_s,
                { { u"mark"_s, mark } });
        if (!keys && !secrets.isEmpty())
            refuseWithoutKey();
        if (!keys)
            keys = keysMadeIn(keyFile);
        share(session, *keys);
    });
    return *keys;
}

} // namespace

void requireKey(Session &session) { keysToStore(session); }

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
    const auto keys = shopKeys(session);
    if (!keys)
        refuseWithoutKey();
    return QString::fromUtf8(RsaDecrypt(stored.sliced(mark.size()).toLatin1(), keys->privateExponent, keys->modulus));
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
}
