#pragma once

#include "platform/data/Errors.h"

#include <QPointer>
#include <functional>

class QWidget;

// Shows the exception that is being handled: a refusal unless it has no text, a fault after writing it down.
void showCaught(QWidget *at, QWidget *back);

// A handler of a window. While it waits for a dialog or a slow statement, events go on and the window may be closed: it
// is only deleted when all its handlers have ended.
class Handler
{
public:
    Handler(QWidget *at, QWidget *back);
    ~Handler();
    Handler(const Handler &) = delete;
    Handler &operator=(const Handler &) = delete;

    void showCaught() const;
    static void giveUpAll(); // those that run now will never end

private:
    const QPointer<QWidget> m_at, m_back;
};

// Every handler, connected lambda and overridden Qt function does its work in here, because an exception must not cross
// Qt. False says that the work wasn't finished. `back` gets the focus after the message.
template <class Work> bool guarded(QWidget *at, Work &&work, QWidget *back = nullptr)
{
    const Handler handler(at, back);
    try {
        work();
        return true;
    } catch (...) {
        handler.showCaught();
        return false;
    }
}

// Where faults are written; by default to the program's standard error.
using FaultLog = std::function<void(const QString &text, const QString &details)>;
void setFaultLog(FaultLog log);
