#include "platform/data/SideQuery.h"

#include "platform/data/Soon.h"

#include <atomic>
#include <condition_variable>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

constexpr std::chrono::seconds rest(10); // after it the connection is given back
const QString longest = u"600s"_s; // that a statement may take

Rows answerOf(Database &database, const SideQuery::Question &question)
{
    Rows rows;
    database.transaction([&] {
        if (question.before.isEmpty())
            database.run(u"set transaction read only"_s);
        else
            database.run(question.before, question.values);
        rows = database.run(question.statement, question.values);
    });
    return rows;
}

} // namespace

// Outlives its owner while a connection is being made: that can't be stopped, and nobody waits for it.
struct SideQuery::Worker
{
    Connection connection;
    std::thread thread;
    std::atomic<bool> isStopped = false; // what runs now

    std::mutex lock; // of these
    std::condition_variable wakeUp;
    SideQuery *owner;
    QList<Task> waiting;
    int running = -1; // its place
    bool isEnding = false;
    bool isConnecting = false;

    void work();
    std::unique_ptr<Database> connected(std::unique_lock<std::mutex> &held);
};

void SideQuery::Worker::work()
{
    std::unique_ptr<Database> database;
    std::unique_lock held(lock);
    const auto hasWork = [this] { return isEnding || !waiting.isEmpty(); };
    for (;;) {
        if (!wakeUp.wait_for(held, rest, hasWork)) {
            database.reset();
            wakeUp.wait(held, hasWork);
        }
        if (isEnding)
            return;
        const Task task = waiting.takeFirst();
        running = task.place;
        isStopped = false;

        Rows rows;
        std::exception_ptr problem;
        try {
            if (!database)
                database = connected(held);
            held.unlock();
            rows = answerOf(*database, task.question);
        } catch (...) {
            problem = std::current_exception();
        }
        if (!held.owns_lock())
            held.lock();
        running = -1;
        if (isEnding)
            return;
        soon(owner, [=, owner = owner] { owner->finish(task, rows, problem); });
    }
}

std::unique_ptr<Database> SideQuery::Worker::connected(std::unique_lock<std::mutex> &held)
{
    isConnecting = true;
    held.unlock();
    std::unique_ptr<Database> database;
    std::exception_ptr problem;
    try {
        database = std::make_unique<Database>(connection);
        database->run(u"set statement_timeout = '%1'"_s.arg(longest));
        database->whileWaiting = [this](int) { return !isStopped; };
    } catch (...) {
        problem = std::current_exception();
    }
    held.lock();
    isConnecting = false;
    if (problem)
        std::rethrow_exception(problem);
    return database;
}

SideQuery::SideQuery(const Connection &connection, QObject *parent)
    : QObject(parent)
    , m_worker(std::make_shared<Worker>())
{
    m_worker->owner = this;
    m_worker->connection = connection;
    m_worker->connection.wake = {}; // the client's own connection sees to the server
    m_worker->thread = std::thread([worker = m_worker] { worker->work(); });
}

SideQuery::~SideQuery()
{
    std::unique_lock held(m_worker->lock);
    m_worker->isEnding = m_worker->isStopped = true;
    const bool isConnecting = m_worker->isConnecting;
    held.unlock();
    m_worker->wakeUp.notify_all();
    if (isConnecting)
        m_worker->thread.detach();
    else
        m_worker->thread.join();
}

void SideQuery::ask(int place, const Question &question, const Answer &then)
{
    m_wanted.insert(place, ++m_serial);
    const std::lock_guard held(m_worker->lock);
    m_worker->waiting.removeIf([=](const Task &task) { return task.place == place; });
    m_worker->waiting.append({ place, m_serial, question, then });
    if (m_worker->running == place)
        m_worker->isStopped = true;
    m_worker->wakeUp.notify_all();
}

void SideQuery::stop()
{
    m_wanted.clear();
    const std::lock_guard held(m_worker->lock);
    m_worker->waiting.clear();
    m_worker->isStopped = true;
}

void SideQuery::finish(const Task &task, const Rows &rows, const std::exception_ptr &problem)
{
    if (m_wanted.value(task.place) != task.serial)
        return;
    m_wanted.remove(task.place);
    if (!problem)
        task.then(rows);
    else if (onFailed)
        onFailed(task.place, problem);
}
