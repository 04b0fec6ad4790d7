#pragma once

#include <QObject>
#include <functional>

// Runs the work when the handler that is at work has ended, as long as `at` lives. Call it from any thread. While a
// box only shows how far a statement or a loop is (see Progress), the work waits for its end: it would find the
// database busy, or open a question in the middle of a transaction.
void soon(QObject *at, const std::function<void()> &work);

// As long as one lives, no timer fires either, and nothing is deleted later.
class Standstill
{
public:
    Standstill();
    ~Standstill();
    Standstill(const Standstill &) = delete;
    Standstill &operator=(const Standstill &) = delete;
};
