#pragma once

#include "tests/client/sweeps/Walk.h"

// What must hold in every window and can be seen by looking at it. All looks share one walk: LooksSweep.
class Look
{
public:
    explicit Look(Walk &sweep)
        : walk(sweep)
    {
    }
    virtual ~Look() = default;

    virtual void see(QWidget &window) = 0; // as in Walk; it leaves the window as it was

protected:
    Walk &walk;
};

std::unique_ptr<Look> comesAlong(Walk &walk);
std::unique_ptr<Look> farServer(Walk &walk);
std::unique_ptr<Look> plainWords(Walk &walk);
std::unique_ptr<Look> keyboard(Walk &walk);
std::unique_ptr<Look> nothingCut(Walk &walk);
std::unique_ptr<Look> staysMarked(Walk &walk);
