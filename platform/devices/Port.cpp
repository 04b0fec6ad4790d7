#include "platform/devices/Port.h"

#include "platform/data/Errors.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFileInfo>
#include <QProcess>
#include <QSerialPort>
#include <QStandardPaths>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int patience = 900; // milliseconds

[[noreturn]] void refuseMissing(const QString &port)
{
    throw Refused(u"没有找到设备“%1”，请检查 POSdevice.INI 里的端口，以及设备是否接好、已打开。"_s.arg(port));
}

[[noreturn]] void refuseSilent(const QString &port)
{
    throw Refused(u"设备“%1”没有响应，请检查是否缺纸、电源是否打开、数据线是否接好。"_s.arg(port));
}

// Where the system keeps what people call LPT1 or COM1; other names stay as they are.
QString deviceOf(const QString &port)
{
    const QString name = port.endsWith(u':') ? port.chopped(1) : port;
    bool isNumbered = false;
    const int number = name.mid(3).toInt(&isNumbered);
    if (!isNumbered || number < 1)
        return name;
    if (name.startsWith(u"COM", Qt::CaseInsensitive))
        return u"/dev/ttyS%1"_s.arg(number - 1);
    if (!name.startsWith(u"LPT", Qt::CaseInsensitive))
        return name;
    const QString parallel = u"/dev/lp%1"_s.arg(number - 1);
    return QFileInfo::exists(parallel) ? parallel : u"/dev/usb/lp%1"_s.arg(number - 1);
}

QSerialPort *lineOf(const QString &device)
{
    return qApp->findChild<QSerialPort *>(device, Qt::FindDirectChildrenOnly);
}

bool isSerial(const QString &device)
{
    if (lineOf(device))
        return true; // nobody can open it a second time
    const int file = device.startsWith(u"/dev/") ? open(device.toLocal8Bit(), O_WRONLY | O_NONBLOCK | O_NOCTTY) : -1;
    const bool answer = file >= 0 && isatty(file);
    if (file >= 0)
        close(file);
    return answer;
}

// Lines stay open: closing one would cut off what is still on its way.
void sendToLine(const QString &port, const QString &device, const QByteArray &bytes, int baud)
{
    QSerialPort *line = lineOf(device);
    if (!line) {
        line = new QSerialPort(device, qApp);
        line->setObjectName(device);
    }
    if (!line->isOpen() && !line->open(QIODevice::WriteOnly))
        refuseMissing(port);
    line->setBaudRate(baud);
    if (line->write(bytes) == bytes.size() && (line->bytesToWrite() == 0 || line->waitForBytesWritten(patience)))
        return;
    delete line;
    refuseSilent(port);
}

void sendToFile(const QString &port, const QString &path, const QByteArray &bytes)
{
    // Waiting here would be without an end: for a printer that is switched off, or a pipe that nobody reads.
    const int flags = O_WRONLY | O_TRUNC | O_NONBLOCK | O_NOCTTY | O_CLOEXEC;
    const int file = open(path.toLocal8Bit(), path.startsWith(u"/dev/") ? flags : flags | O_CREAT, 0644);
    if (file < 0)
        refuseMissing(port);
    const auto closed = qScopeGuard([file] { close(file); });

    const QDeadlineTimer deadline(patience);
    for (qsizetype sent = 0; sent < bytes.size();) {
        const ssize_t taken = write(file, bytes.constData() + sent, size_t(bytes.size() - sent));
        if (taken > 0) {
            sent += taken;
            continue;
        }
        pollfd ready{ file, POLLOUT, 0 };
        if (errno != EAGAIN || poll(&ready, 1, int(deadline.remainingTime())) <= 0)
            refuseSilent(port);
    }
}

} // namespace

void sendTo(const QString &port, const QByteArray &bytes, int baud)
{
    const QString name = port.trimmed(), device = deviceOf(name);
    if (name.isEmpty())
        throw Refused(u"还没有设置设备的端口。"_s);
    if (isSerial(device))
        sendToLine(name, device, bytes, baud);
    else if (device.contains(u'/') || device.contains(u'.'))
        sendToFile(name, device, bytes);
    else
        sendToPrinter(name, bytes);
}

void sendToPrinter(const QString &printer, const QByteArray &bytes)
{
    const QString name = printer.isEmpty() ? u"默认打印机"_s : printer;
    QStringList arguments{ u"-o"_s, u"raw"_s };
    if (!printer.isEmpty())
        arguments << u"-d"_s << printer;

    QProcess lp;
    lp.start(u"lp"_s, arguments);
    if (!lp.waitForStarted(patience))
        refuseMissing(name);
    lp.write(bytes);
    lp.closeWriteChannel();
    if (!lp.waitForFinished(patience)) {
        lp.kill();
        lp.waitForFinished(patience);
        refuseSilent(name);
    }
    if (lp.exitCode() != 0)
        refuseMissing(name);
}
