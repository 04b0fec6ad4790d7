#pragma once

#include <QObject>
#include <functional>

// Runs the work when the handler that is at work has ended, as long as `at` lives. Call it from any thread. While a
// box only shows how far a statement or a loop is (see Progress), the work waits for its end: it would find the
// database busy, or open a question in the middle of a transaction.
void soon(QObject *at, const std::function<void()> &work);

// Events go on while work waits for a dialog, a service or a slow statement, and one of them may close what the work
// is in. As long as a Kept lives, neither the object nor what it belongs to is deleted later; with qApp nothing is.
class Kept
{
public:
    explicit Kept(QObject *object);
    ~Kept();
    Kept(const Kept &) = delete;
    Kept &operator=(const Kept &) = delete;

    static void giveUpAll(); // the work that needs them will never end
};

// As long as one lives, no timer fires either.
class Standstill
{
public:
    Standstill();
    ~Standstill();

private:
    const Kept m_all;
};
