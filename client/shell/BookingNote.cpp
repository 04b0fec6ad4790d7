#include "client/shell/BookingNote.h"

#include "client/shell/Session.h"
#include "client/shell/text/Pieces.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Files.h"

#include <QCoreApplication>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

QString fileOf(const QString &clientId) { return dataFolder() + u"/最后一笔-"_s + clientId + u".txt"_s; }

void note(const Session &session, const QString &what, const QString &key)
{
    overwriteFile(fileOf(session.clientId()), (key + u'\n' + session.time() + u' ' + what.simplified()).toUtf8());
}

} // namespace

void bookNoted(Session &session, const QString &what, const std::function<void()> &work)
{
    const QString key = NewGuid();
    note(session, what, key);
    try {
        session.database().transaction([&] {
            session.database().runAside({ u"select call_once(:key)"_s, { { u"key"_s, key } } });
            work();
        });
    } catch (const ConnectionLost &) {
        throw;
    } catch (...) {
        forgetBooking(session); // its user is told why
        throw;
    }
    // Its user sees the end as soon as events go on.
    QTimer::singleShot(0, qApp, [file = fileOf(session.clientId()), key] {
        if (readFile(file).value_or(QByteArray()).startsWith(key.toUtf8()))
            overwriteFile(file, {});
    });
}

BillNote::BillNote(const Session &session, const QString &what, const QString &serial)
    : m_session(session)
{
    note(session, what, serial);
}

BillNote::~BillNote() { forgetBooking(m_session); }

void forgetBooking(const Session &session) { overwriteFile(fileOf(session.clientId()), {}); }

static QString whatBecameOf(Session &session, const QString &file)
{
    const QString noted = QString::fromUtf8(readFile(file).value_or(QByteArray()));
    const Values key{ { u"key"_s, noted.section(u'\n', 0, 0) } };
    if (noted.trimmed().isEmpty())
        return {};
    const QList<Rows> answers = session.database().runTogether({
        { u"select from tmp_pos_mast where lshh = :key for update"_s, key }, // the server may still be at it
        { u"select is_paid(:key) or call_once(:key) is not null as booked, "
          "(mobile_order(:key)).order_sn is not null as moving"_s,
            key },
    });
    overwriteFile(file, {});
    const Rows::Row now = answers.last().first();
    const QString what = noted.section(u'\n', 1, 1);
    if (now.value(u"booked").toBool())
        return u"上次程序中断时，这一笔已经入账，请不要重复办理：\n"_s + what;
    if (now.value(u"moving").toBool())
        return {}; // the retail windows go on with what is paid by phone
    return u"上次程序中断时，这一笔没有入账：\n%1\n如果已经收了钱或付了钱，请重新录入。"_s.arg(what);
}

QString whatBecameOfBooking(Session &session)
{
    QStringList told;
    for (const QString &clientId : session.workstations())
        told += whatBecameOf(session, fileOf(clientId));
    told.removeAll(QString());
    return told.join(u"\n\n"_s);
}
