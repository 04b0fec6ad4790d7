#pragma once

#include "exchange/parcel/Parcel.h"

#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

// A small node on this machine, both root and user node. It answers what the test tells it to, and remembers what it
// was asked. It shares no code with those who talk to it but the parcel.
class TestNode
{
public:
    struct Request
    {
        QByteArray head; // of HTTP, as it came
        QByteArray body;
        TParcel task;
        QByteArray proxyTarget; // behind the task, when it is for another node
    };

    TestNode();
    ~TestNode();

    static inline const QByteArray Key = "p39k@2t7v^6-2hb11m&=qy";
    struct Ports
    {
        int addresses;
        int messages;
        int tasks;
    };
    const Ports ports;

    // The reply to a task. Without one the task succeeds; the user check wants "anna" with "secret".
    void answerTasks(const std::function<TParcel(const TParcel &task)> &answer);
    // Changes the bytes of a reply on their way. Nothing left: no reply at all.
    void mangleReplies(const std::function<QByteArray(const QByteArray &reply)> &mangle);
    void mangleAddresses(const std::function<QByteArray(const QByteArray &reply)> &mangle);
    // What is sent as soon as somebody connects for messages; empty: nothing.
    void setRegistration(const TParcel &registration);
    void keepFiles(); // answers tasks with the next one
    TParcel moveFile(const TParcel &task);
    QByteArray file(const QString &name) const;
    void answerMessages(const std::function<TParcel(const TParcel &message)> &answer); // no goods: no answer
    void knowNode(const QByteArray &nodeId, const TParcel &whereabouts);

    void sendMessage(const QByteArray &bytes);
    void sendMessage(const TParcel &message) { sendMessage(message.SaveToStringWithLength()); }
    void cut(); // all connections, at once

    QList<Request> tasks() const;
    Request lastTask() const { return tasks().last(); }
    QList<TParcel> messages() const;
    int addressQueries() const { return m_addressQueries; }
    int taskConnections() const { return m_taskConnections; }
    void forget();
    void rememberNothing() { m_remembers = false; }

    static TParcel registration();
    static QByteArray httpReply(const QByteArray &body);
    static TParcel failure(const QByteArray &code, const QByteArray &text);

private:
    using Talk = void (TestNode::*)(int socket);
    void listenOn(int listener, Talk talk);
    void talkAddresses(int socket);
    void talkMessages(int socket);
    void talkTasks(int socket);
    QByteArray replyTo(const Request &request);
    template <class Member> Member copyOf(const Member &member) const;

    mutable std::mutex m_lock;
    std::function<TParcel(const TParcel &)> m_answer;
    std::function<QByteArray(const QByteArray &)> m_mangle;
    std::function<QByteArray(const QByteArray &)> m_mangleAddress;
    std::function<TParcel(const TParcel &)> m_answerMessage;
    TParcel m_registration = registration();
    std::map<QByteArray, TParcel> m_nodes;
    QMap<QString, QByteArray> m_files;
    QList<Request> m_tasks;
    std::atomic<bool> m_remembers = true;
    QList<TParcel> m_messages;
    std::atomic<int> m_addressQueries = 0;
    std::atomic<int> m_taskConnections = 0;

    std::atomic<bool> m_ended = false;
    int m_listeners[3];
    QList<int> m_sockets;
    QList<int> m_messageSockets;
    std::vector<std::thread> m_talks;
    std::thread m_listening[3];
};
