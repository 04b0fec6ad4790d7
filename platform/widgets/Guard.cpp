#include "platform/widgets/Guard.h"

#include "platform/widgets/Message.h"

#include <QApplication>
#include <QDebug>
#include <exception>
#include <new>

using namespace Qt::StringLiterals;

namespace {

FaultLog &faultLog()
{
    static FaultLog log = [](const QString &text, const QString &details) { qWarning().noquote() << text << details; };
    return log;
}

// What a window proposes before the program is closed.
QString beforeClosing(const QWidget *at)
{
    while (at && !at->property("beforeClosing").isValid())
        at = at->parentWidget();
    return at ? u'\n' + at->property("beforeClosing").toString() : QString();
}

void showFault(QWidget *at, const QString &text, const QString &details, QWidget *back)
{
    logFault(text, details);
    tellSoon(at, text, back, Sign::Error);
}

} // namespace

void logFault(const QString &text, const QString &details)
{
    try {
        faultLog()(text, details);
    } catch (const std::exception &fault) {
        qWarning().noquote() << text << details << fault.what();
    }
}

void setFaultLog(FaultLog log) { faultLog() = std::move(log); }

QWidget *refusedAt(const QWidget *at)
{
    QWidget *const typed = at ? at->window()->focusWidget() : nullptr;
    return typed && typed->property("invalid").toBool() ? typed : nullptr;
}

QString caughtText()
{
    try {
        throw;
    } catch (const Refused &refused) {
        return refused.text;
    } catch (const DatabaseFault &fault) {
        return fault.text;
    } catch (const std::bad_alloc &) {
        return u"内存不足,请关闭一些窗口后再试!"_s;
    } catch (const std::exception &) {
        return u"程序出现错误,刚才的操作没有完成!"_s;
    }
}

void showCaught(QWidget *at, QWidget *back)
{
    if (QWidget *const refused = refusedAt(at))
        back = refused;
    const QString text = caughtText();
    try {
        throw;
    } catch (const Refused &refused) {
        if (!text.isEmpty())
            tellSoon(at, text, back, Sign::Warning, refused.title);
    } catch (const DatabaseFault &fault) {
        const bool isOutdated = fault.sqlState == outdatedProgram;
        showFault(at, isOutdated ? text + beforeClosing(at) : text, fault.details, back);
    } catch (const std::exception &fault) {
        showFault(at, text, QString::fromLocal8Bit(fault.what()), back);
    }
}
