#pragma once

#include "platform/widgets/Guard.h"

class QWidget;

// A frame around windows that is asked before each of their commands but the way out.
class CommandCheck
{
public:
    virtual ~CommandCheck() = default;
    virtual void checkCommand(const QWidget *window) const = 0; // throws when the user may not give it any more
};

void checkCommand(const QWidget *window); // asks each frame that it stands in

// guarded(), for what a button or an entry does that isn't among the Commands of its window.
template <class Work> bool commanded(QWidget *at, Work &&work, QWidget *back = nullptr)
{
    return guarded(
        at,
        [&] {
            checkCommand(at);
            work();
        },
        back);
}
