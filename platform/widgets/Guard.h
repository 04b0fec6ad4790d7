#pragma once

#include "platform/data/Errors.h"

#include <functional>

class QWidget;

// Shows the exception that is being handled: a refusal unless it has no text, a fault after writing it down.
void showCaught(QWidget *at, QWidget *back);

// Every handler, connected lambda and overridden Qt function does its work in here, because an exception must not cross
// Qt. False says that the work wasn't finished. `back` gets the focus after the message.
template <class Work> bool guarded(QWidget *at, Work &&work, QWidget *back = nullptr)
{
    try {
        work();
        return true;
    } catch (...) {
        showCaught(at, back);
        return false;
    }
}

// Where faults are written; by default to the program's standard error.
using FaultLog = std::function<void(const QString &text, const QString &details)>;
void setFaultLog(FaultLog log);
