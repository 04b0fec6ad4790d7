#pragma once

#include "platform/data/Errors.h"
#include "platform/data/Rows.h"
#include "platform/data/Values.h"

#include <QHash>
#include <functional>
#include <memory>

struct pg_conn;

struct Connection
{
    QString host; // a name, an address, or the folder of a local socket
    int port = 5432;
    QString database;
    QString user;
    QString password;
    std::function<void()> wake = {}; // called before a lost connection is taken up again; may start the server
    QString program = {}; // its fingerprint, while the database fits it
};

struct Query
{
    QString sql; // with :names
    Values values = {};
};

// A connection to the shop's database. Every value travels as a parameter, never inside the text.
class Database
{
public:
    explicit Database(const Connection &connection);
    ~Database();
    Database(const Database &) = delete;
    Database &operator=(const Database &) = delete;

    // One statement with :names. A name without a value is a fault, a value without a name isn't.
    Rows run(const QString &sql, const Values &values = {});
    // Several in one trip to the server, which may be far away: all of them or none. While it works, `meanwhile` can do
    // what needs no database. When that throws, what it throws comes after the answer, which is lost then.
    QList<Rows> runTogether(const QList<Query> &queries, const std::function<void()> &meanwhile = {});
    // What it has answered before, until somebody changes what such answers come from. Only for tables that tell their
    // clients (tell_clients).
    Rows recall(const QString &sql, const Values &values = {});
    QList<Rows> recallTogether(const QList<Query> &queries); // the unknown ones in one trip
    // Nobody waits for it, and the work goes on when it fails.
    using OnFailure = std::function<void(const DatabaseFault &)>;
    void runAside(const Query &query, const OnFailure &onFailure = {});

    // A database function, by the names of its inputs. Its outputs are the columns of the answer.
    // Refusals arrive as Refused, with code and text.
    Rows call(const QString &function, const Values &values = {});

    // The same, with as many of the values as the function declares.
    Rows callDeclared(const QString &function, const Values &values);
    const QStringList &inputsOf(const QString &function);

    // All or nothing. Inside another one it is a savepoint: a failure takes back only the inner part.
    void transaction(const std::function<void()> &work);
    bool inTransaction() const { return m_depth > 0; }
    // Work that will never end, after a failed check, holds a transaction: takes it back, so that the next one counts.
    void abandon();

    // Many rows at once, in the order of the columns. Returns how many.
    qint64 copyIn(const QString &table, const QStringList &columns, const QList<QVariantList> &rows);
    // The same from text in the server's copy format; `options` as behind "with".
    qint64 copyIn(const QString &target, const QString &options, const QByteArray &text);
    // Several statements at once, without values.
    void runScript(const QByteArray &sql);

    // Asked every 50 ms while the server works; false cancels the statement. It must not use the database.
    std::function<bool(int milliseconds)> whileWaiting;
    bool isBusy() const { return m_busy; } // with a statement, while events go on
    std::function<void()>
        afterWaiting; // once, when the answer has come to a statement that whileWaiting was asked about

    const Connection &connection() const { return m_connection; }
    QString installedProgram(); // fingerprint of the one that has last brought the database up to date
    // From now on, and for all connections made after this one, a newer program's changes are told as such.
    void expectProgram(const QString &fingerprint) { m_connection.program = fingerprint; }
    bool isAway() const; // it was out of reach when it was last needed
    // How often this client has waited for the server: on a slow line that is how long its user waits.
    int roundTrips() const { return m_roundTrips; }
    // How often an answer was lost: what the server has done then is seen only when it is asked.
    int lostAnswers() const { return m_lostAnswers; }

    // How often the server has told of something on this channel (`notify`), also while this connection was lost and
    // nobody knows. It tells with each answer, and by itself in between: this looks at the socket only. What is
    // remembered of the database is void when the number is another one.
    int notices(const QString &channel);
    // What this client's own work has told there with a text. It must not use the database.
    std::function<void(const QString &channel, const QString &text)> onTold;

    // Takes a name for itself as long as it is connected, and again after a lost connection. False: another one has it.
    // Two windows may hold the same; it is free when both have let it go.
    bool hold(const QString &name);
    void letGo(const QString &name); // events rest, so that a window can do it that is being deleted

private:
    class Call;
    void connect();
    void finishConnecting();
    void takeOver(int lostProcess);
    void ensureAlive();
    bool isLost();
    pg_conn *server() const { return m_server.get(); }
    void send(const QList<Query> &queries);
    QList<Rows> heard(qsizetype count);
    void hearRest();
    void hearNotices();
    void startAlone();
    std::shared_ptr<struct pg_result> answer();
    void checkConnection(bool isSilent = false);
    void check(struct pg_result *result) const;
    bool isOutdated() const;

    Connection m_connection;
    std::unique_ptr<pg_conn, void (*)(pg_conn *)> m_server;
    QHash<QString, QStringList> m_inputs;
    QList<OnFailure> m_unheard; // of what runs aside
    QHash<QString, Rows> m_recalled;
    int m_recalledAt = 0; // notice
    QStringList m_held;
    QHash<QString, int> m_notices; // by channel
    int m_depth = 0;
    int m_roundTrips = 0;
    int m_lostAnswers = 0;
    bool m_busy = false;
    bool m_committing = false;
    bool m_broken = false; // the transaction under way was lost with its connection
};

// How a value is written for the server; null for an invalid one.
QByteArray serverText(const QVariant &value);
// `name` as a quoted identifier, in lower case, as unquoted ones are.
QString quotedName(const QString &name);
