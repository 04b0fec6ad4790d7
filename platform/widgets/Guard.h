#pragma once

#include "platform/data/Errors.h"
#include "platform/data/Soon.h"

#include <QPointer>
#include <QWidget>
#include <functional>

// The field or cell with the focus whose text was refused. It keeps the focus: without it the text would be taken, and
// refused, once more. Null when there is none.
QWidget *refusedAt(const QWidget *at);

// What the exception that is being handled says to the user; nothing when it only ends the work.
QString caughtText();

// Shows the exception that is being handled: a refusal unless it has no text, a fault after writing it down.
void showCaught(QWidget *at, QWidget *back);

// Every handler, connected lambda and overridden Qt function does its work in here, because an exception must not cross
// Qt. A window that is closed meanwhile is only deleted when all its handlers have ended. False says that the work
// wasn't finished. `back` gets the focus after the message.
template <class Work> bool guarded(QWidget *at, Work &&work, QWidget *back = nullptr)
{
    const Kept kept(at);
    const QPointer<QWidget> stillAt(at), stillBack(back);
    try {
        work();
        return true;
    } catch (...) {
        showCaught(stillAt, stillBack);
        return false;
    }
}

// Where faults are written; by default to the program's standard error.
using FaultLog = std::function<void(const QString &text, const QString &details)>;
void setFaultLog(FaultLog log);
void logFault(const QString &text, const QString &details);
