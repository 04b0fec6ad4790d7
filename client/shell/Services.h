#pragma once

#include "exchange/parcel/Parcel.h"
#include "platform/data/Errors.h"

#include <chrono>

class QWidget;
class Session;

// One question to a service outside the shop: payments, the drug trace platform, the database of medical devices.
struct ServiceCall
{
    QString service, function;
    TParcel request = {};
    QString doing = QStringLiteral("正在等待应答..."); // said after a second
    std::chrono::milliseconds limit = std::chrono::seconds(10); // then nobody has answered
};

// Answers once, in the main thread, and only while `at` lives; the window goes on working. It never throws. The reply
// tells how it went: `msg_code` as the service has it, `msg_info` in words. Who isn't there, or says nothing within the
// limit, answers with an empty msg_code. What comes later is dropped: what matters is asked for again.
//
//     callService(this, { u"VZ_PayNew"_s, u"shouqianba_query"_s, request }, [this](const TParcel &reply) { ... });
void callService(QObject *at, const ServiceCall &call, const std::function<void(const TParcel &reply)> &answered);

// The same for a command that can't go on without the answer. What is typed meanwhile arrives afterwards, and 取消 ends
// the command. Never inside a transaction.
TParcel askService(QWidget *at, const ServiceCall &call);

// The drug trace platform, whose functions begin with drugtrace_lsyd_. What it refuses is told in its own words. The
// refusal has the code that the platform gave; without one nobody knows whether it has heard the question.
TParcel askTracePlatform(QWidget *at, const QString &function, const TParcel &request);
void checkTraceReply(const TParcel &reply); // refuses so, for those who call it without waiting
// The refusal, with the place where the company's name is kept when that is what the platform complains about.
Refused withCompanyAdvice(const Refused &refused, const QString &place = {});

// Where services live, from the settings of the shop; again when these change. Those that have no place yet answer by
// simulation.
void placeServices(const Session &session);
// A place is a web address, to which the request goes as a JSON object; a file with answers, see RecordedAnswers.h; or
// empty for a library beside the program that has the service's name.
void placeService(const QString &service, const QString &place);
// For the window to show while answers only come from a file; else empty.
QString simulationNote(const QString &service);
// Such answers are there to be looked at: nothing of them gets into the books. Called before something is kept.
void refuseSimulated(const QString &service);

// Gets a line for each question: which function, what code came back, and after how long. Never what was asked.
void setServiceLog(const std::function<void(const QString &line)> &log);

// Something else in its place, until the end of the run. It is called in a thread of its own.
using Service = std::function<TParcel(const QString &function, const TParcel &request)>;
void installService(const QString &service, const Service &replacement);
