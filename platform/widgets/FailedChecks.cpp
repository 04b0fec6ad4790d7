#include "platform/widgets/FailedChecks.h"

#include "platform/widgets/Guard.h"
#include "platform/widgets/Progress.h"

#include <QApplication>
#include <QEventLoop>
#include <QThread>
#include <csignal>

namespace {

constexpr int mostFailures = 20; // each keeps its part of the stack

std::function<void()> takeBackWork;
QtMessageHandler messagesBefore = nullptr;
std::string complaint = "a check failed";
int failures = 0;

void hear(QtMsgType type, const QMessageLogContext &context, const QString &text)
{
    if (type == QtFatalMsg)
        complaint = text.toStdString();
    messagesBefore(type, context, text);
}

// The check itself has called this, so it may do whatever any function may.
void goOn(int)
{
    if (!qApp || QThread::currentThread() != qApp->thread() || ++failures > mostFailures)
        return; // the program ends
    guarded(QApplication::activeWindow(), [] { throw std::logic_error(complaint); });
    guarded(QApplication::activeWindow(), takeBackWork);
    Progress::giveUpAll();
    Kept::giveUpAll(); // the windows can be closed
    QEventLoop().exec();
    std::_Exit(EXIT_FAILURE); // the user has left; nothing below can go on
}

} // namespace

FailedChecks::FailedChecks(std::function<void()> takeBack)
{
    takeBackWork = std::move(takeBack);
    messagesBefore = qInstallMessageHandler(hear);
    std::signal(SIGABRT, goOn);
}

FailedChecks::~FailedChecks()
{
    std::signal(SIGABRT, SIG_DFL);
    qInstallMessageHandler(messagesBefore);
}
