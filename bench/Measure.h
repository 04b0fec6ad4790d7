#pragma once

#include "platform/widgets/Look.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QTextStream>

using namespace Qt::StringLiterals;

// Windows as the shop sees them, drawn unseen where there is no display.
class BenchApplication : public QApplication
{
public:
    BenchApplication(int &argc, char **argv)
        : QApplication((chooseScreen(), argc), argv)
    {
        applyLook(*this);
    }

private:
    static void chooseScreen()
    {
        if (qEnvironmentVariableIsEmpty("DISPLAY"))
            qputenv("QT_QPA_PLATFORM", "offscreen");
    }
};

// All times are milliseconds.
inline double timed(const std::function<void()> &work)
{
    QElapsedTimer time;
    time.start();
    work();
    return time.nsecsElapsed() / 1e6;
}

inline double middle(QList<double> times)
{
    std::sort(times.begin(), times.end());
    return times.at(times.size() / 2);
}

// The middle one of several runs.
inline double measured(const std::function<void(int round)> &work)
{
    QList<double> times;
    for (int round = 0; round < 7; ++round)
        times += timed([&] { work(round); });
    return middle(times);
}

inline void report(const QString &what, double ours, double bare)
{
    QTextStream(stdout) << what.leftJustified(44) << QString::number(ours, 'f', 1).rightJustified(8) << " ms"
                        << QString::number(bare, 'f', 1).rightJustified(9) << " ms bare"
                        << QString::number(ours / bare, 'f', 2).rightJustified(8) << " x\n";
}

// How often the user waited for the server.
inline void reportTrips(const QString &what, int trips)
{
    QTextStream(stdout) << what.leftJustified(44) << QString::number(trips).rightJustified(8) << " round trips\n";
}

inline int megabytes()
{
    QFile status(u"/proc/self/status"_s);
    if (status.open(QIODevice::ReadOnly))
        for (const QByteArray &line : status.readAll().split('\n'))
            if (line.startsWith("VmRSS:"))
                return line.simplified().split(' ').at(1).toInt() / 1024;
    return 0;
}
