#pragma once

#include "platform/data/Database.h"

#include <QObject>

// Statements that run beside the window, one after the other, on a connection of their own that is given back when it
// rests. The window stays alive meanwhile, and can stop them. It asks and gets its answers in its own thread.
class SideQuery : public QObject
{
public:
    struct Question
    {
        QString statement;
        Values values = {};
        // Fills what the statement reads, in the same transaction. Without it nothing can be written.
        QString before = {};
    };
    using Answer = std::function<void(const Rows &rows)>;

    explicit SideQuery(const Connection &connection, QObject *parent = nullptr);
    ~SideQuery() override;

    // A question takes the place of an earlier one with the same number, also of one that is under way.
    void ask(int place, const Question &question, const Answer &then);
    void stop(); // nobody gets an answer
    bool isBusy() const { return !m_wanted.isEmpty(); }

    std::function<void(int place, const std::exception_ptr &problem)> onFailed;

private:
    struct Task
    {
        int place;
        int serial;
        Question question;
        Answer then;
    };
    struct Worker;
    void finish(const Task &task, const Rows &rows, const std::exception_ptr &problem);

    std::shared_ptr<Worker> m_worker;
    QHash<int, int> m_wanted; // by place, the question whose answer is still of use
    int m_serial = 0;
};
