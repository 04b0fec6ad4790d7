#include "client/shell/Passwords.h"

#include "exchange/parcel/HexCipher.h"
#include "platform/data/CodePage.h"

#include <QPasswordDigestor>
#include <QRandomGenerator>
#include <QStringList>

using namespace Qt::StringLiterals;

namespace {

constexpr auto form = "pbkdf2"_L1;
constexpr int rounds = 120'000;

QByteArray hashed(const QString &password, const QByteArray &salt, int rounds)
{
    return QPasswordDigestor::deriveKeyPbkdf2(QCryptographicHash::Sha256, password.toUtf8(), salt, rounds, 32)
        .toBase64();
}

// As long as the longer one takes, so that time tells nothing.
bool isSame(const QByteArray &one, const QByteArray &other)
{
    int difference = one.size() != other.size();
    for (qsizetype i = 0; i < qMin(one.size(), other.size()); ++i)
        difference |= one.at(i) ^ other.at(i);
    return difference == 0;
}

bool oldFormFits(const QString &stored, const QString &typed, const QString &key)
{
    try {
        return !key.isEmpty() && isSame(Decrypt(stored.toLatin1(), key.toLatin1()), toCodePage(typed));
    } catch (const std::exception &) {
        return false; // no such text
    }
}

} // namespace

QString storedPassword(const QString &password)
{
    QByteArray salt(16, Qt::Uninitialized);
    QRandomGenerator::system()->generate(
        reinterpret_cast<quint32 *>(salt.data()), reinterpret_cast<quint32 *>(salt.data() + salt.size()));
    return QStringList{ form, QString::number(rounds), QString::fromLatin1(salt.toBase64()),
        QString::fromLatin1(hashed(password.trimmed(), salt, rounds)) }
        .join(u'$');
}

bool isOldForm(const QString &stored) { return !stored.startsWith(form); }

bool passwordFits(const QString &stored, const QString &typed, const QString &oldKey)
{
    const QString password = typed.trimmed();
    if (stored.trimmed().isEmpty() || password.isEmpty())
        return false;
    if (isOldForm(stored))
        return oldFormFits(stored.trimmed(), password, oldKey);
    const QStringList parts = stored.trimmed().split(u'$');
    return parts.size() == 4
        && isSame(
            hashed(password, QByteArray::fromBase64(parts[2].toLatin1()), qBound(1, parts[1].toInt(), 10'000'000)),
            parts[3].toLatin1());
}
