#pragma once

class QWidget;

// A frame around windows that is asked before each of their commands but the way out.
class CommandCheck
{
public:
    virtual ~CommandCheck() = default;
    virtual void checkCommand(const QWidget *window) const = 0; // throws when the user may not give it any more
};
