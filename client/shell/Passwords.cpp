#include "client/shell/Passwords.h"

#include "client/shell/Session.h"
#include "exchange/parcel/HexCipher.h"
#include "platform/data/CodePage.h"
#include "platform/widgets/Progress.h"

#include <QDeadlineTimer>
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

// Whoever mistypes doesn't notice it; four digits are safe from guessing. Esc leaves the wait, but the next answer
// waits for the rest of it.
QDeadlineTimer endOfWait(0);

void waitAfterGuesses()
{
    if (endOfWait.hasExpired())
        return;
    Progress progress(nullptr, u"多次输入错误，请稍候再试..."_s, Progress::CanCancel);
    progress.showNow();
    progress.waitFor([] { return endOfWait.hasExpired(); });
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

bool passwordFits(const Session &session, const PasswordQuestion &asked, const QString &stored, const QString &typed)
{
    waitAfterGuesses();
    if (passwordFits(stored, typed, session.setting(u"系统信息"_s, u"职员密码密钥"_s)))
        return true;
    static size_t lastGuess = 0; // nobody finds a password in it
    const size_t guess = qHash(asked.whose + u'\n' + typed);
    if (typed.trimmed().isEmpty() || guess == lastGuess) // an impatient Enter is no new one
        return false;
    lastGuess = guess;
    const QString line = u"口令错误: "_s + asked.whose;
    const QDateTime since = session.now().addSecs(-10 * 60);
    const Rows wrong = session.database().run(uR"(
        select count(*) from S_Logs where OperationDate >= :day and OperationDate || OperationTime > :since
          and UserOperation = :line)"_s,
        { { u"day"_s, since.toString(u"yyyy-MM-dd"_s) }, { u"since"_s, since.toString(u"yyyy-MM-ddHH:mm:ss"_s) },
            { u"line"_s, line } });
    session.log(asked.window, line);
    endOfWait.setRemainingTime(std::chrono::seconds(qBound(0, wrong.first().value(0).toInt() - 2, 10)));
    waitAfterGuesses();
    return false;
}
