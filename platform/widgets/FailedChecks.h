#pragma once

#include <functional>

// A failed check of a library, an index out of range say, ends a program at once, with everything that isn't saved.
// While this lives the user is told instead, and goes on: the work that failed stays where it was and never ends.
// `takeBack` undoes what it holds, as a transaction.
class FailedChecks
{
public:
    explicit FailedChecks(std::function<void()> takeBack);
    ~FailedChecks();
    FailedChecks(const FailedChecks &) = delete;
    FailedChecks &operator=(const FailedChecks &) = delete;
};
