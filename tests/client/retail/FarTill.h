/*
 * Passes bytes between a PostgreSQL client and its server over Unix sockets, so that a test can
 * break the connection at a chosen moment. The test's thread arms a loss or a cut; the line's own
 * thread takes one client at a time, connects to the server for it and looks for the armed text in
 * what it carries. FarTill points a till's database at the line instead of the server.
 */
#pragma once

#include "tests/client/retail/OpenTill.h"

#include <atomic>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>

// Stands between client and server, and once, when it is told to, keeps back the answer to a call.
class Line
{
public:
    Line(const QString &server, const QString &folder)
        : m_server(server + u"/.s.PGSQL.5432"_s)
    {
        m_listener = socket(AF_UNIX, SOCK_STREAM, 0);
        const sockaddr_un place = address(folder + u"/.s.PGSQL.5432"_s);
        bind(m_listener, reinterpret_cast<const sockaddr *>(&place), sizeof place);
        listen(m_listener, 5);
        m_thread = std::thread([this] { run(); });
    }
    ~Line()
    {
        // This wakes the thread from accept(), which then fails and ends its loop. The join also
        // waits for carry(), so the client's connection has to be closed before the line goes.
        shutdown(m_listener, SHUT_RDWR);
        m_thread.join();
        close(m_listener);
    }

    // The function whose next answer is lost.
    void lose(const QByteArray &function)
    {
        m_function = function;
        // Set after m_function, which is a plain member: the other thread reads the name only when
        // it sees this flag.
        m_loses = true;
    }
    bool hasLost() const { return !m_loses; }
    // Once that function has answered, the server is out of reach.
    void cutAfter(const QByteArray &function)
    {
        m_function = function;
        m_cuts = true;
    }
    // The connection is lost at the n-th question from now on, which the server has still got, or hasn't. It may be out
    // of reach then.
    void cutAt(int question, bool isAnswered, bool isAway)
    {
        m_isAnswered = isAnswered;
        m_isAway = isAway;
        // Set last, since it arms the cut, and carry() reads the two flags above when it has
        // counted down to 0. With 1 it is the very next piece from the client.
        m_left = question;
    }
    bool hasBeenCut() const { return m_left == 0; }
    bool isCut() const { return m_isCut; }
    void mend() { m_isCut = false; }

private:
    static sockaddr_un address(const QString &path)
    {
        sockaddr_un address{ .sun_family = AF_UNIX, .sun_path = {} };
        qstrncpy(address.sun_path, path.toUtf8(), sizeof address.sun_path);
        return address;
    }

    void run()
    {
        for (int client; (client = accept(m_listener, nullptr, nullptr)) >= 0; close(client)) {
            if (m_isCut)
                continue;
            const int server = socket(AF_UNIX, SOCK_STREAM, 0);
            const sockaddr_un place = address(m_server);
            if (connect(server, reinterpret_cast<const sockaddr *>(&place), sizeof place) == 0)
                carry(client, server);
            close(server);
        }
    }

    void carry(int client, int server)
    {
        QByteArray piece(1 << 16, '\0');
        pollfd ends[] = { { client, POLLIN, 0 }, { server, POLLIN, 0 } };
        for (bool isLost = false, isLast = false;;) {
            poll(ends, 2, -1);
            const bool isAnswer = ends[1].revents;
            const ssize_t size = read(isAnswer ? server : client, piece.data(), piece.size());
            if (size <= 0 || (isAnswer && isLost))
                return;
            if (!isAnswer && m_left > 0 && --m_left == 0) {
                m_isCut = m_isAway.load();
                // Reads on to ReadyForQuery, so that the server has finished with the question
                // before the client notices the loss.
                if (m_isAnswered && send(server, piece.constData(), size, MSG_NOSIGNAL) == size)
                    for (ssize_t heard; (heard = read(server, piece.data(), piece.size())) > 0;) // 0: it was a farewell
                        if (piece.first(heard).contains(QByteArray("Z\0\0\0\5", 5)))
                            break;
                return;
            }
            if (!isAnswer && m_loses && piece.first(size).contains(m_function))
                isLost = m_loses.exchange(false);
            if (!isAnswer && m_cuts && piece.first(size).contains(m_function))
                isLast = m_cuts.exchange(false);
            // Only an answer that ends in ReadyForQuery with status I, outside a transaction, cuts
            // the line. Within a transaction the status is T, and the cut waits for its end. The
            // flag is up before the client gets the answer.
            m_isCut = isAnswer && isLast && piece.first(size).endsWith(QByteArray("Z\0\0\0\5I", 6));
            if (send(isAnswer ? client : server, piece.constData(), size, MSG_NOSIGNAL) != size)
                return;
            if (m_isCut)
                return;
        }
    }

    QString m_server;
    QByteArray m_function;
    std::atomic_bool m_loses = false, m_cuts = false, m_isCut = false, m_isAnswered = false, m_isAway = false;
    std::atomic_int m_left = 0;
    int m_listener;
    std::thread m_thread;
};

// A till behind such a line.
struct FarTill
{
    FarTill(Connection server, const QString &folder, bool opens = true)
        : line(std::make_unique<Line>(server.host, place.path()))
    {
        server.host = place.path();
        database = std::make_unique<Database>(server);
        cashier = std::make_unique<AtTheTill>(*database, folder);
        if (opens)
            cashier->open();
    }

    // The order matters: destruction runs backwards, so the till and its database are gone before
    // the line joins its thread, and the folder with the socket goes last.
    QTemporaryDir place;
    std::unique_ptr<Line> line;
    std::unique_ptr<Database> database;
    std::unique_ptr<AtTheTill> cashier;
};
